#pragma once
// The body of DSP_Convolver_Spectrum, written once for any vector width and compiled once for each instruction set.
// Include it only there: all of it is local to the including file, so that no file can get another's instructions.
//
// The transform splits the ring modulo t^n = w^2 into the rings modulo t^(n/2) = w and t^(n/2) = -w, and so on down
// to single numbers. Each ring ("node") has one factor w for all of its elements. The second of two sibling nodes has
// i times the factor of the first, so one factor serves both. Nodes are visited depth first, which keeps the work of
// long blocks inside the processor's first cache.

namespace {

// V is the vector type of the including file.
constexpr int W = sizeof(V) / sizeof(float);
constexpr int LeafSize = W * W;  // complex numbers that are transformed in registers
constexpr int LeafFactors = W / 2;

struct TComplex {
    V Re, Im;
};

inline V Load(const float* data) {
    return *reinterpret_cast<const V*>(data);
}
inline void Store(float* data, V value) {
    *reinterpret_cast<V*>(data) = value;
}
inline TComplex LoadPair(const float* data) {
    return {Load(data), Load(data + W)};
}
inline void StorePair(float* data, const TComplex& value) {
    Store(data, value.Re);
    Store(data + W, value.Im);
}
inline V Spread(float value) {
    return V{} + value;
}
inline TComplex SpreadPair(const float* factor) {
    return {Spread(factor[0]), Spread(factor[1])};
}

// a, b := a + w*b, a - w*b
inline void Split(TComplex& a, TComplex& b, const TComplex& w) {
    const V two = Spread(2.0f);
    const V re = a.Re + w.Re * b.Re - w.Im * b.Im;
    const V im = a.Im + w.Re * b.Im + w.Im * b.Re;
    b = {two * a.Re - re, two * a.Im - im};
    a = {re, im};
}
// The same for numbers without an imaginary part.
inline void SplitReal(TComplex& a, TComplex& b, const TComplex& w) {
    const V re = w.Re * b.Re, im = w.Im * b.Re, old = a.Re;
    a = {old + re, im};
    b = {old - re, -im};
}
// a, b := a + i*w*b, a - i*w*b
inline void SplitSecond(TComplex& a, TComplex& b, const TComplex& w) {
    const V two = Spread(2.0f);
    const V re = a.Re - w.Re * b.Im - w.Im * b.Re;
    const V im = a.Im + w.Re * b.Re - w.Im * b.Im;
    b = {two * a.Re - re, two * a.Im - im};
    a = {re, im};
}

// The way back, twice too large: undo Split and SplitSecond.
inline void Join(TComplex& a, TComplex& b, const TComplex& w) {
    const V re = a.Re - b.Re, im = a.Im - b.Im;
    a = {a.Re + b.Re, a.Im + b.Im};
    b = {w.Re * re + w.Im * im, w.Re * im - w.Im * re};
}
inline void JoinSecond(TComplex& a, TComplex& b, const TComplex& w) {
    const V re = a.Re - b.Re, im = a.Im - b.Im;
    a = {a.Re + b.Re, a.Im + b.Im};
    b = {w.Re * im - w.Im * re, -(w.Re * re) - w.Im * im};
}

inline void Transpose(__m128 (&x)[4]) {
    _MM_TRANSPOSE4_PS(x[0], x[1], x[2], x[3]);
}
#ifdef __AVX2__
inline void Transpose(__m256 (&x)[8]) {
    __m256 pair[8], four[8];
#pragma GCC unroll 4
    for (int i = 0; i < 8; i += 2) {
        pair[i] = _mm256_unpacklo_ps(x[i], x[i + 1]);
        pair[i + 1] = _mm256_unpackhi_ps(x[i], x[i + 1]);
    }
#pragma GCC unroll 2
    for (int i = 0; i < 8; i += 4) {
        four[i] = _mm256_shuffle_ps(pair[i], pair[i + 2], 0x44);
        four[i + 1] = _mm256_shuffle_ps(pair[i], pair[i + 2], 0xEE);
        four[i + 2] = _mm256_shuffle_ps(pair[i + 1], pair[i + 3], 0x44);
        four[i + 3] = _mm256_shuffle_ps(pair[i + 1], pair[i + 3], 0xEE);
    }
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        x[i] = _mm256_permute2f128_ps(four[i], four[i + 4], 0x20);
        x[i + 4] = _mm256_permute2f128_ps(four[i], four[i + 4], 0x31);
    }
}
#endif
#ifdef __AVX512F__
inline void Transpose(__m512 (&x)[16]) {
    __m512 pair[16], four[16];
#pragma GCC unroll 16
    for (int i = 0; i < 16; i += 2) {
        pair[i] = _mm512_unpacklo_ps(x[i], x[i + 1]);
        pair[i + 1] = _mm512_unpackhi_ps(x[i], x[i + 1]);
    }
    // Number 4*i + j now holds column j of every group of four columns, for the rows from 4*i.
#pragma GCC unroll 4
    for (int i = 0; i < 16; i += 4) {
        four[i] = _mm512_shuffle_ps(pair[i], pair[i + 2], 0x44);
        four[i + 1] = _mm512_shuffle_ps(pair[i], pair[i + 2], 0xEE);
        four[i + 2] = _mm512_shuffle_ps(pair[i + 1], pair[i + 3], 0x44);
        four[i + 3] = _mm512_shuffle_ps(pair[i + 1], pair[i + 3], 0xEE);
    }
#pragma GCC unroll 4
    for (int j = 0; j < 4; ++j) {
        const __m512 a = _mm512_shuffle_f32x4(four[j], four[j + 4], 0x88);
        const __m512 b = _mm512_shuffle_f32x4(four[j], four[j + 4], 0xDD);
        const __m512 c = _mm512_shuffle_f32x4(four[j + 8], four[j + 12], 0x88);
        const __m512 d = _mm512_shuffle_f32x4(four[j + 8], four[j + 12], 0xDD);
        x[j] = _mm512_shuffle_f32x4(a, c, 0x88);
        x[j + 8] = _mm512_shuffle_f32x4(a, c, 0xDD);
        x[j + 4] = _mm512_shuffle_f32x4(b, d, 0x88);
        x[j + 12] = _mm512_shuffle_f32x4(b, d, 0xDD);
    }
}
#endif
inline __attribute__((always_inline)) void Transpose(TComplex (&x)[W]) {
    V re[W], im[W];
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) re[i] = x[i].Re, im[i] = x[i].Im;
    Transpose(re);
    Transpose(im);
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) x[i] = {re[i], im[i]};
}

// All levels over W vectors, beginning with nodes of 2*Half vectors. Factor(i) gives the factors, one for each two
// siblings: number 0 for the first level, 1 for the second, 2 and 3 for the third.
template <int Half, bool FromReal, class TFactor>
inline __attribute__((always_inline)) void SplitVectors(TComplex (&x)[W], TFactor factor) {
    constexpr int Nodes = W / 2 / Half;
#pragma GCC unroll 16
    for (int node = 0; node < Nodes; ++node) {
        const TComplex w = factor(Nodes / 2 + node / 2);
#pragma GCC unroll 16
        for (int i = node * 2 * Half; i < node * 2 * Half + Half; ++i)
            if (node % 2)
                SplitSecond(x[i], x[i + Half], w);
            else if (FromReal)
                SplitReal(x[i], x[i + Half], w);
            else
                Split(x[i], x[i + Half], w);
    }
    if constexpr (Half > 1) SplitVectors<Half / 2, false>(x, factor);
}
template <int Half, class TFactor>
inline __attribute__((always_inline)) void JoinVectors(TComplex (&x)[W], TFactor factor) {
    constexpr int Nodes = W / 2 / Half;
    if constexpr (Half > 1) JoinVectors<Half / 2>(x, factor);
#pragma GCC unroll 16
    for (int node = 0; node < Nodes; ++node) {
        const TComplex w = factor(Nodes / 2 + node / 2);
#pragma GCC unroll 16
        for (int i = node * 2 * Half; i < node * 2 * Half + Half; ++i)
            if (node % 2)
                JoinSecond(x[i], x[i + Half], w);
            else
                Join(x[i], x[i + Half], w);
    }
}

// Factors of a leaf: those of the levels inside a vector, one for each lane, then those of the levels across vectors.
constexpr int LeafRecord = LeafFactors * 2 * W + LeafFactors * 2;
// Factors of a larger node: two numbers, filled up so that what follows stays aligned.
constexpr int NodeRecord = W;

template <bool FromReal>
inline __attribute__((always_inline)) void ForwardLeaf(const float* source, float* spectrum, const float*& factors) {
    TComplex x[W];
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i)
        if (FromReal)
            x[i] = {Load(source + i * W), V{}};
        else
            x[i] = LoadPair(source + i * 2 * W);
    const float* lanes = factors;
    const float* single = lanes + LeafFactors * 2 * W;
    SplitVectors<W / 2, FromReal>(x, [=](int i) { return SpreadPair(single + 2 * i); });
    Transpose(x);
    SplitVectors<W / 2, false>(x, [=](int i) { return LoadPair(lanes + 2 * W * i); });
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) StorePair(spectrum + i * 2 * W, x[i]);
    factors += LeafRecord;
}

// Stores samples: the first half of the product goes out with what overlapped from the block before.
struct TOutput {
    float *Overlap, *Out;
    void operator()(int index, const TComplex& value) const {
        Store(Out + index, value.Re + Load(Overlap + index));
        Store(Overlap + index, value.Im);
    }
};

template <class TStore>
inline __attribute__((always_inline)) void InverseLeaf(const float* spectrum, const float*& factors, TStore store) {
    factors -= LeafRecord;
    const float* lanes = factors;
    const float* single = lanes + LeafFactors * 2 * W;
    TComplex x[W];
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) x[i] = LoadPair(spectrum + i * 2 * W);
    JoinVectors<W / 2>(x, [=](int i) { return LoadPair(lanes + 2 * W * i); });
    Transpose(x);
    JoinVectors<W / 2>(x, [=](int i) { return SpreadPair(single + 2 * i); });
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) store(i * W, x[i]);
}

// Two levels in one pass over memory.
template <bool FromReal>
inline void SplitFour(const float* source, float* data, int size, const float* factors) {
    const TComplex w1 = SpreadPair(factors), w2 = SpreadPair(factors + 2);
    const int quarter = size / 4;
    for (int i = 0; i < quarter; i += W) {
        TComplex x[4];
#pragma GCC unroll 4
        for (int k = 0; k < 4; ++k)
            if (FromReal)
                x[k] = {Load(source + i + k * quarter), V{}};
            else
                x[k] = LoadPair(source + 2 * (i + k * quarter));
        if (FromReal) {
            SplitReal(x[0], x[2], w1);
            SplitReal(x[1], x[3], w1);
        } else {
            Split(x[0], x[2], w1);
            Split(x[1], x[3], w1);
        }
        Split(x[0], x[1], w2);
        SplitSecond(x[2], x[3], w2);
#pragma GCC unroll 4
        for (int k = 0; k < 4; ++k) StorePair(data + 2 * (i + k * quarter), x[k]);
    }
}
template <class TStore>
inline void JoinFour(const float* data, int size, const float* factors, TStore store) {
    const TComplex w1 = SpreadPair(factors), w2 = SpreadPair(factors + 2);
    const int quarter = size / 4;
    for (int i = 0; i < quarter; i += W) {
        TComplex x[4];
#pragma GCC unroll 4
        for (int k = 0; k < 4; ++k) x[k] = LoadPair(data + 2 * (i + k * quarter));
        Join(x[0], x[1], w2);
        JoinSecond(x[2], x[3], w2);
        Join(x[0], x[2], w1);
        Join(x[1], x[3], w1);
#pragma GCC unroll 4
        for (int k = 0; k < 4; ++k) store(i + k * quarter, x[k]);
    }
}

void ForwardNode(float* data, int size, const float*& factors) {
    if (size == LeafSize) return ForwardLeaf<false>(data, data, factors);
    SplitFour<false>(data, data, size, factors);
    factors += NodeRecord;
    for (int k = 0; k < 4; ++k) ForwardNode(data + k * size / 2, size / 4, factors);
}
void InverseNode(float* data, int size, const float*& factors) {
    const auto inPlace = [data](int index, const TComplex& value) { StorePair(data + 2 * index, value); };
    if (size == LeafSize) return InverseLeaf(data, factors, inPlace);
    for (int k = 3; k >= 0; --k) InverseNode(data + k * size / 2, size / 4, factors);
    factors -= NodeRecord;
    JoinFour(data, size, factors, inPlace);
}

// An odd number of levels begins with a single one.
bool IsOdd(int size) {
    int levels = 0;
    while (size > LeafSize) size /= 2, ++levels;
    return levels % 2;
}

void Forward(const float* block, float* spectrum, int size, const float* factors) {
    if (size == LeafSize) return ForwardLeaf<true>(block, spectrum, factors);
    const int parts = IsOdd(size) ? 2 : 4, part = size / parts;
    if (parts == 4)
        SplitFour<true>(block, spectrum, size, factors);
    else
        for (int i = 0; i < part; i += W) {
            TComplex a = {Load(block + i), V{}}, b = {Load(block + part + i), V{}};
            SplitReal(a, b, SpreadPair(factors));
            StorePair(spectrum + 2 * i, a);
            StorePair(spectrum + 2 * (part + i), b);
        }
    factors += NodeRecord;
    for (int k = 0; k < parts; ++k) ForwardNode(spectrum + 2 * k * part, part, factors);
}

void Inverse(float* spectrum, float* overlap, float* out, int size, const float* factors) {
    const TOutput output{overlap, out};
    if (size == LeafSize) return InverseLeaf(spectrum, factors, output);
    const int parts = IsOdd(size) ? 2 : 4, part = size / parts;
    for (int k = parts - 1; k >= 0; --k) InverseNode(spectrum + 2 * k * part, part, factors);
    factors -= NodeRecord;
    if (parts == 4) return JoinFour(spectrum, size, factors, output);
    for (int i = 0; i < part; i += W) {
        TComplex a = LoadPair(spectrum + 2 * i), b = LoadPair(spectrum + 2 * (part + i));
        Join(a, b, SpreadPair(factors));
        output(i, a);
        output(part + i, b);
    }
}

// The sums of a few bins stay in registers while all partitions pass by.
void MultiplyAdd(const float* const* inputs, const float* const* impulse, int count, float* sum, int size) {
    constexpr int Step = 4;
    for (int i = 0; i < 2 * size; i += Step * 2 * W) {
        TComplex total[Step] = {};
        for (int k = 0; k < count; ++k) {
            const float *x = inputs[k] + i, *h = impulse[k] + i;
#pragma GCC unroll 4
            for (int s = 0; s < Step; ++s) {
                const TComplex a = LoadPair(x + s * 2 * W), b = LoadPair(h + s * 2 * W);
                total[s].Re = total[s].Re + a.Re * b.Re - a.Im * b.Im;
                total[s].Im = total[s].Im + a.Re * b.Im + a.Im * b.Re;
            }
        }
#pragma GCC unroll 4
        for (int s = 0; s < Step; ++s) StorePair(sum + i + s * 2 * W, total[s]);
    }
}

}  // namespace
