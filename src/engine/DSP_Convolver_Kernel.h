#pragma once
// The body of DSP_Convolver_Spectrum, written once for any vector width and compiled once for each instruction set.
// Include it only there: all of it is local to the including file, so that no file can get another's instructions.
//
// How the transform works. A block of B samples is a polynomial x0 + x1*t + x2*t^2 + ... in which t^B counts as i.
// Where t^n = w^2, t^(n/2) is either w or -w. Put in, each leaves a polynomial of half the length:
//
//     lower half + w * upper half        where t^(n/2) =  w
//     lower half - w * upper half        where t^(n/2) = -w
//
// That is one Split. Each half is a "node", which is split in the same way until every node is a single number, the
// polynomial's value at one t. Values can be multiplied one by one, and Join goes back up. All numbers of a node share
// the factor w. The sibling of a node with factor w has i*w, as -w^2 = (i*w)^2: one stored factor serves both, the
// sibling through SplitSecond and JoinSecond.
//
// How it is made fast. Nodes are visited depth first, which keeps the work of long blocks inside the processor's first
// cache, and the factors lie in memory in that order. Large nodes take two Splits in one pass over memory (SplitFour).
// A node of W*W numbers is a "leaf": it fits into W vectors and goes all the way down in registers. First whole vectors
// are split from each other; then the vectors are transposed, so that the numbers still to be split from each other
// lie in different vectors again.
//
// Complex numbers are stored as a vector of real parts followed by one of imaginary parts.
#include "engine/DSP_Convolver_Transpose.h"

namespace {

// V is the vector type of the including file.
constexpr int W = sizeof(V) / sizeof(float);
constexpr int LeafSize = W * W;
constexpr int LeafFactors = W / 2;  // for the splits down to W nodes: 1 + 1 + 2 + 4...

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

// a, b := a + w*b, a - w*b. With a fused multiply-add, 2*a - (a + w*b) is cheaper than a second product.
inline void Split(TComplex& a, TComplex& b, const TComplex& w) {
    const V two = Spread(2.0f);
    const V re = a.Re + w.Re * b.Re - w.Im * b.Im;
    const V im = a.Im + w.Re * b.Im + w.Im * b.Re;
    b = {two * a.Re - re, two * a.Im - im};
    a = {re, im};
}
// The same for samples, which have no imaginary part.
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

inline __attribute__((always_inline)) void Transpose(TComplex (&x)[W]) {
    V re[W], im[W];
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) re[i] = x[i].Re, im[i] = x[i].Im;
    Transpose(re);
    Transpose(im);
#pragma GCC unroll 16
    for (int i = 0; i < W; ++i) x[i] = {re[i], im[i]};
}

// Splits W vectors from each other, beginning with nodes of 2*Half vectors. Factor(i) gives the factors, one for each
// two siblings: number 0 for the first level, 1 for the second, 2 and 3 for the third.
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

// Factors of a leaf: first those for after the transposition, where each lane belongs to another node and has its own,
// then those for before it, which all lanes share.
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

// Two levels in one pass over memory: a node becomes four.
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

// How many nodes the first pass makes. All later ones make four, so an odd number of levels begins with a single one.
int FirstParts(int size) {
    int levels = 0;
    while (size > LeafSize) size /= 2, ++levels;
    return levels % 2 ? 2 : 4;
}

void Forward(const float* block, float* spectrum, int size, const float* factors) {
    if (size == LeafSize) return ForwardLeaf<true>(block, spectrum, factors);
    const int parts = FirstParts(size), part = size / parts;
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
    const int parts = FirstParts(size), part = size / parts;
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
