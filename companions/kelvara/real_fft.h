/*
 * Computes forward and inverse FFTs of real signals in vector code, driven by a plan. Arrange must
 * run first: it picks the passes and gives each table of factors its offset. Fill then writes the
 * factors, and the transforms read them through plan.factors in exactly that order, so a change to
 * a loop in one of these places needs the same change in the others. Data moves from the signal
 * through two alternating buffers in the work area to the bins, or back. The first and the last
 * bin, both real, travel separately as first and last.
 */
#pragma once
// The real FFT itself, for one kind of vector. Included by fft_sse2.cpp and fft_avx2.cpp, which instantiate it; being
// in an unnamed namespace, what one of them compiles is never run for the other.
//
// N real values are M = N/2 complex ones: their transform Z is untangled into the spectrum by
//     X[i] = (Z[i] + conj Z[M-i]) / 2 - i w^i (Z[i] - conj Z[M-i]) / 2     with w = exp(-2 pi i / N).
// Z is computed in passes that sort as they go (Stockham): with s the product of the radices done so far, a pass of
// radix R takes R values that lie M/R apart and puts the results s apart. Real and imaginary parts are kept in two
// separate arrays, so that all passes but the first and the last are plain vector code:
//     first    radix = vector width; splits the source into real and imaginary parts, and transposes
//     middle   s is a multiple of the vector width
//     last     transforms q and its mirror image s - q at once and untangles both in registers
// The inverse runs the same passes backwards. Backwards each does the inverse of its step; swapping the roles of real
// and imaginary parts makes that a forward transform again, so there is only one set of butterflies.
#include <cstddef>
#include <cstring>
#include <utility>

#include "fft_plan.h"

#define INLINE [[gnu::always_inline]] inline

namespace {

// ---- Vectors: what differs between their kinds
template <class T, int width>
struct Vector;

// A kind of vector supplies shuffles between interleaved complex values and separate parts, plus
// the reversal and transposition that the passes need. The names and meanings must match in each
// specialization, as RealFft uses them blindly.
template <>
struct Vector<float, 4> {
    typedef float V __attribute__((vector_size(16)));
    // The order in which Split delivers values.
    static constexpr int order[] = {0, 1, 2, 3};

    INLINE static void Split(V a, V b, V& re, V& im) {
        // With a = r0 i0 r1 i1 and b = r2 i2 r3 i3, re becomes r0 r1 r2 r3 and im becomes i0 i1 i2
        // i3.
        re = __builtin_shufflevector(a, b, 0, 2, 4, 6);
        im = __builtin_shufflevector(a, b, 1, 3, 5, 7);
    }
    // The inverse of Split.
    INLINE static void Join(V re, V im, V& a, V& b) { JoinInOrder(re, im, a, b); }
    INLINE static void SplitInOrder(V a, V b, V& re, V& im) { Split(a, b, re, im); }
    INLINE static void JoinInOrder(V re, V im, V& a, V& b) {
        a = __builtin_shufflevector(re, im, 0, 4, 1, 5);
        b = __builtin_shufflevector(re, im, 2, 6, 3, 7);
    }
    INLINE static V Reverse(V a) { return __builtin_shufflevector(a, a, 3, 2, 1, 0); }
    INLINE static void Transpose(V* v) {
        // Interleaving first pairs equal positions of two rows: a is v0[0] v1[0] v0[1] v1[1], and
        // c is the same for v2 and v3. Joining their lower halves then gives column 0.
        const V a = __builtin_shufflevector(v[0], v[1], 0, 4, 1, 5),
                b = __builtin_shufflevector(v[0], v[1], 2, 6, 3, 7);
        const V c = __builtin_shufflevector(v[2], v[3], 0, 4, 1, 5),
                d = __builtin_shufflevector(v[2], v[3], 2, 6, 3, 7);
        v[0] = __builtin_shufflevector(a, c, 0, 1, 4, 5);
        v[1] = __builtin_shufflevector(a, c, 2, 3, 6, 7);
        v[2] = __builtin_shufflevector(b, d, 0, 1, 4, 5);
        v[3] = __builtin_shufflevector(b, d, 2, 3, 6, 7);
    }
};

template <>
struct Vector<double, 2> {
    typedef double V __attribute__((vector_size(16)));
    static constexpr int order[] = {0, 1};

    // For two lanes, splitting and joining are the same 2 by 2 transposition, which undoes itself.
    INLINE static void Split(V a, V b, V& re, V& im) { JoinInOrder(a, b, re, im); }
    INLINE static void Join(V re, V im, V& a, V& b) { JoinInOrder(re, im, a, b); }
    INLINE static void SplitInOrder(V a, V b, V& re, V& im) { Split(a, b, re, im); }
    INLINE static void JoinInOrder(V re, V im, V& a, V& b) {
        a = __builtin_shufflevector(re, im, 0, 2);
        b = __builtin_shufflevector(re, im, 1, 3);
    }
    INLINE static V Reverse(V a) { return __builtin_shufflevector(a, a, 1, 0); }
    INLINE static void Transpose(V* v) {
        const V a = v[0];
        v[0] = __builtin_shufflevector(a, v[1], 0, 2);
        v[1] = __builtin_shufflevector(a, v[1], 1, 3);
    }
};

#ifdef __AVX2__
template <>
struct Vector<float, 8> {
    typedef float V __attribute__((vector_size(32)));
    // Lane n of a split vector holds complex value order[n], so lane 2 holds value 4. First and
    // Fill both go by this table; it must change together with the shuffles in Split.
    static constexpr int order[] = {0, 1, 4, 5, 2, 3, 6, 7};

    INLINE static void Split(V a, V b, V& re, V& im) {
        // Each shuffle stays within the 128-bit halves, which saves the extra step of crossing
        // them. The price is the order 0 1 4 5 2 3 6 7, harmless as long as Join or the store
        // positions undo it.
        re = __builtin_shufflevector(a, b, 0, 2, 8, 10, 4, 6, 12, 14);
        im = __builtin_shufflevector(a, b, 1, 3, 9, 11, 5, 7, 13, 15);
    }
    INLINE static void Join(V re, V im, V& a, V& b) {
        a = __builtin_shufflevector(re, im, 0, 8, 1, 9, 4, 12, 5, 13);
        b = __builtin_shufflevector(re, im, 2, 10, 3, 11, 6, 14, 7, 15);
    }
    INLINE static void JoinInOrder(V re, V im, V& a, V& b) {
        V low, high;
        // For parts in natural order, Join leaves values 0 1 4 5 in low and 2 3 6 7 in high.
        // Exchanging the middle 128-bit halves puts 0 to 3 in a and 4 to 7 in b.
        Join(re, im, low, high);
        a = __builtin_shufflevector(low, high, 0, 1, 2, 3, 8, 9, 10, 11);
        b = __builtin_shufflevector(low, high, 4, 5, 6, 7, 12, 13, 14, 15);
    }
    INLINE static void SplitInOrder(V a, V b, V& re, V& im) {
        // Rearranges the halves beforehand, so that the order Split produces comes out as 0 to 7.
        Split(__builtin_shufflevector(a, b, 0, 1, 2, 3, 8, 9, 10, 11),
              __builtin_shufflevector(a, b, 4, 5, 6, 7, 12, 13, 14, 15), re, im);
    }
    INLINE static V Reverse(V a) { return __builtin_shufflevector(a, a, 7, 6, 5, 4, 3, 2, 1, 0); }
    INLINE static void Transpose(V* v) {
        // Three rounds: interleave single values, then pairs, then join halves. After the second,
        // fours[0] holds element 0 of rows 0 to 3 in its lower half and element 4 in its upper
        // half, so the last round completes columns i and i + 4 together.
        V pairs[8], fours[8];
        for (int i = 0; i < 8; i += 2) {
            pairs[i] = __builtin_shufflevector(v[i], v[i + 1], 0, 8, 1, 9, 4, 12, 5, 13);
            pairs[i + 1] = __builtin_shufflevector(v[i], v[i + 1], 2, 10, 3, 11, 6, 14, 7, 15);
        }
        for (int i = 0; i < 8; i += 4)
            for (int k = 0; k < 2; ++k) {
                fours[i + 2 * k] = __builtin_shufflevector(pairs[i + k], pairs[i + k + 2], 0, 1, 8, 9, 4, 5, 12, 13);
                fours[i + 2 * k + 1] =
                    __builtin_shufflevector(pairs[i + k], pairs[i + k + 2], 2, 3, 10, 11, 6, 7, 14, 15);
            }
        for (int i = 0; i < 4; ++i) {
            v[i] = __builtin_shufflevector(fours[i], fours[i + 4], 0, 1, 2, 3, 8, 9, 10, 11);
            v[i + 4] = __builtin_shufflevector(fours[i], fours[i + 4], 4, 5, 6, 7, 12, 13, 14, 15);
        }
    }
};

template <>
struct Vector<double, 4> {
    typedef double V __attribute__((vector_size(32)));
    // Again the order that comes from staying within 128-bit halves: a holds values 0 and 1, b
    // holds 2 and 3, and their real parts come out as 0 2 1 3.
    static constexpr int order[] = {0, 2, 1, 3};

    // Swapping the odd lanes of a with the even lanes of b is its own inverse, so Join serves for
    // both directions.
    INLINE static void Split(V a, V b, V& re, V& im) { Join(a, b, re, im); }
    INLINE static void Join(V re, V im, V& a, V& b) {
        a = __builtin_shufflevector(re, im, 0, 4, 2, 6);
        b = __builtin_shufflevector(re, im, 1, 5, 3, 7);
    }
    INLINE static void JoinInOrder(V re, V im, V& a, V& b) {
        V low, high;
        Join(re, im, low, high);
        a = __builtin_shufflevector(low, high, 0, 1, 4, 5);
        b = __builtin_shufflevector(low, high, 2, 3, 6, 7);
    }
    INLINE static void SplitInOrder(V a, V b, V& re, V& im) {
        Split(__builtin_shufflevector(a, b, 0, 1, 4, 5), __builtin_shufflevector(a, b, 2, 3, 6, 7), re, im);
    }
    INLINE static V Reverse(V a) { return __builtin_shufflevector(a, a, 3, 2, 1, 0); }
    INLINE static void Transpose(V* v) {
        V a, b, c, d;
        Join(v[0], v[1], a, b);
        Join(v[2], v[3], c, d);
        v[0] = __builtin_shufflevector(a, c, 0, 1, 4, 5);
        v[1] = __builtin_shufflevector(b, d, 0, 1, 4, 5);
        v[2] = __builtin_shufflevector(a, c, 2, 3, 6, 7);
        v[3] = __builtin_shufflevector(b, d, 2, 3, 6, 7);
    }
};
#endif

// A plain value, for transforms too short for vectors.
template <class T>
struct Vector<T, 1> {
    typedef T V;
    static constexpr int order[] = {0};

    // With one lane, a is already the real part and b the imaginary part, so nothing needs
    // shuffling.
    INLINE static void Split(V a, V b, V& re, V& im) { re = a, im = b; }
    INLINE static void Join(V re, V im, V& a, V& b) { a = re, b = im; }
    INLINE static void SplitInOrder(V a, V b, V& re, V& im) { re = a, im = b; }
    INLINE static void JoinInOrder(V re, V im, V& a, V& b) { a = re, b = im; }
    INLINE static V Reverse(V a) { return a; }
    INLINE static void Transpose(V*) {}
};

// ---- Complex values, each part a vector
template <class V>
struct Complex {
    // V may also be a plain number: the last pass uses that for the values that mirror themselves.
    V re, im;
};
template <class V>
INLINE Complex<V> operator+(Complex<V> a, Complex<V> b) {
    return {a.re + b.re, a.im + b.im};
}
template <class V>
INLINE Complex<V> operator-(Complex<V> a, Complex<V> b) {
    return {a.re - b.re, a.im - b.im};
}
template <class V, class W>
INLINE Complex<V> operator*(Complex<V> a, Complex<W> b) {
    // The second factor may have plain numbers as its parts. The middle passes rely on this: one
    // factor is spread over all lanes of a.
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <class V>
INLINE Complex<V> Conj(Complex<V> a) {
    return {a.re, -a.im};
}
template <class V>
INLINE Complex<V> MinusI(Complex<V> a) {  // -i a
    return {a.im, -a.re};
}

template <class V, class T>
INLINE V Load(const T* p) {
    V v;
    // Copying through memcpy permits addresses that are not aligned to the vector, such as those
    // from bin 1 on in the last pass.
    std::memcpy(&v, p, sizeof v);
    return v;
}
template <class V, class T>
INLINE void Store(T* p, V v) {
    std::memcpy(p, &v, sizeof v);
}

// ---- Butterflies: a[k] becomes the sum of a[j] exp(-2 pi i j k / radix)
template <int radix, class T, class V>
INLINE void Butterfly(Complex<V>* a) {
    using C = Complex<V>;
    if constexpr (radix == 1) {
        return;
    } else if constexpr (radix == 2) {
        const C sum = a[0] + a[1], difference = a[0] - a[1];
        a[0] = sum;
        a[1] = difference;
    } else if constexpr (radix == 4) {
        // The factors of a radix 4 step are 1, -i, -1 and i, so additions suffice. The input 0 1 0
        // 0 gives t2 = 1 and t3 = -i, hence the results 1, -i, -1, i.
        const C t0 = a[0] + a[2], t1 = a[0] - a[2], t2 = a[1] + a[3], t3 = MinusI(a[1] - a[3]);
        a[0] = t0 + t2;
        a[1] = t1 + t3;
        a[2] = t0 - t2;
        a[3] = t1 - t3;
    } else {
        static_assert(radix == 8);
        constexpr T half = T(0.70710678118654752440);
        // Two transforms of four over the even and the odd inputs, combined as results k and k +
        // 4. Before that, odd[k] is turned by k eighths of a circle.
        C even[4] = {a[0], a[2], a[4], a[6]}, odd[4] = {a[1], a[3], a[5], a[7]};
        Butterfly<4, T>(even);
        Butterfly<4, T>(odd);
        // This is the product with (1 - i) / sqrt(2), which needs two multiplications instead of
        // four; odd[3] likewise takes (-1 - i) / sqrt(2).
        odd[1] = {(odd[1].re + odd[1].im) * half, (odd[1].im - odd[1].re) * half};
        odd[2] = MinusI(odd[2]);
        odd[3] = {(odd[3].im - odd[3].re) * half, (odd[3].im + odd[3].re) * -half};
        for (int k = 0; k < 4; ++k) {
            a[k] = even[k] + odd[k];
            a[k + 4] = even[k] - odd[k];
        }
    }
}

// A complex array as two arrays.
template <class T>
struct Split {
    // Points into the work area and owns nothing. Put can be const because it changes the values,
    // not the pointers.
    T *re, *im;

    template <class V>
    INLINE Complex<V> Get(size_t i) const {
        return {Load<V>(re + i), Load<V>(im + i)};
    }
    template <class V>
    INLINE void Put(size_t i, Complex<V> value) const {
        Store(re + i, value.re);
        Store(im + i, value.im);
    }
};

template <class T, int width>
struct RealFft {
    using Lanes = Vector<T, width>;
    using V = typename Lanes::V;
    using C = Complex<V>;
    using Scalar = Complex<T>;
    using Plan = FftPlan<T>;

    // ---- First pass
    static void First(const Plan& plan, const T* src, Split<T> dst) {
        // Each round handles width neighbouring values of p at once, which comes out even because
        // Fits guarantees that step is a multiple of width. The source index is doubled since real
        // and imaginary parts alternate there.
        const size_t step = plan.half / width;
        const T* twiddles = plan.factors + plan.first;
        for (size_t p = 0; p < step; p += width) {
            C a[width];
            for (int j = 0; j < width; ++j) {
                const T* from = src + 2 * (p + step * j);
                Lanes::Split(Load<V>(from), Load<V>(from + width), a[j].re, a[j].im);
            }
            Butterfly<width, T>(a);
            V re[width], im[width];
            // Result 0 has the factor 1, so none is stored for it. The others take a vector of
            // real parts followed by one of imaginary parts.
            re[0] = a[0].re, im[0] = a[0].im;
            for (int k = 1; k < width; ++k, twiddles += 2 * width) {
                const C b = a[k] * C{Load<V>(twiddles), Load<V>(twiddles + width)};
                re[k] = b.re, im[k] = b.im;
            }
            // Before this, vector k holds result k for several p; afterwards vector i holds all
            // results for the one p in lane i. That p is order[i] further on, so with eight lanes
            // vector 2 goes to 8 * (p + 4).
            Lanes::Transpose(re);
            Lanes::Transpose(im);
            for (int i = 0; i < width; ++i) dst.Put(width * (p + Lanes::order[i]), C{re[i], im[i]});
        }
    }

    // Undoes First step by step: load, transpose, multiply, butterfly. It reads the same factors
    // without conjugating them, because the parts arrive with their roles swapped.
    static void FirstBackwards(const Plan& plan, Split<T> src, T* dst) {
        const size_t step = plan.half / width;
        const T* twiddles = plan.factors + plan.first;
        for (size_t p = 0; p < step; p += width) {
            V re[width], im[width];
            for (int i = 0; i < width; ++i) {
                const C b = src.template Get<V>(width * (p + Lanes::order[i]));
                re[i] = b.re, im[i] = b.im;
            }
            Lanes::Transpose(re);
            Lanes::Transpose(im);
            C a[width];
            a[0] = {re[0], im[0]};
            for (int k = 1; k < width; ++k, twiddles += 2 * width)
                a[k] = C{re[k], im[k]} * C{Load<V>(twiddles), Load<V>(twiddles + width)};
            Butterfly<width, T>(a);
            for (int j = 0; j < width; ++j) {
                T* to = dst + 2 * (p + step * j);
                V low, high;
                Lanes::Join(a[j].im, a[j].re, low, high);  // the roles change back here
                Store(to, low);
                Store(to + width, high);
            }
        }
    }

    // ---- Middle passes
    template <int radix, bool backwards>
    static void Middle(const Plan& plan, const FftPass& pass, Split<T> src, Split<T> dst) {
        // Forward, inputs lie apart from each other and results s apart. With half = 256, s = 8
        // and radix 8, p = 1 reads from 8 + q + 32 * j and writes to 64 + q + 8 * k.
        const size_t s = pass.stride, apart = plan.half / radix;
        const T* twiddles = plan.factors + pass.factors;
        for (size_t p = 0; p < apart / s; ++p, twiddles += 2 * (radix - 1)) {
            Scalar w[radix];
            // The factors depend on p and k but not on q, so one set of plain numbers serves the
            // whole inner loop.
            for (int k = 1; k < radix; ++k) w[k] = {twiddles[2 * k - 2], twiddles[2 * k - 1]};
            const size_t spread = s * p, together = s * p * radix;
            for (size_t q = 0; q < s; q += width) {
                C a[radix];
                // Backwards the two index patterns trade places and the factors come before the
                // butterfly, not after it.
                if constexpr (backwards) {
                    a[0] = src.template Get<V>(together + q);
                    for (int k = 1; k < radix; ++k) a[k] = src.template Get<V>(together + q + s * k) * w[k];
                    Butterfly<radix, T>(a);
                    for (int j = 0; j < radix; ++j) dst.Put(spread + q + apart * j, a[j]);
                } else {
                    for (int j = 0; j < radix; ++j) a[j] = src.template Get<V>(spread + q + apart * j);
                    Butterfly<radix, T>(a);
                    dst.Put(together + q, a[0]);
                    for (int k = 1; k < radix; ++k) dst.Put(together + q + s * k, a[k] * w[k]);
                }
            }
        }
    }

    template <bool backwards>
    static void Middle(const Plan& plan, const FftPass& pass, Split<T> src, Split<T> dst) {
        // Arrange produces no radix other than 8, 4 and 2, so the last branch needs no test.
        if (pass.radix == 8)
            Middle<8, backwards>(plan, pass, src, dst);
        else if (pass.radix == 4)
            Middle<4, backwards>(plan, pass, src, dst);
        else
            Middle<2, backwards>(plan, pass, src, dst);
    }

    // ---- Last pass. Bin i is at bins[2i], from bin 1 on.
    template <int radix>
    static void Last(const Plan& plan, Split<T> src, T* bins, T& first, T& last) {
        const size_t s = plan.half / radix;
        // The half belongs to the untangling formula. Bins 0 and half below have it cancelled
        // already and take the full scale.
        const T scale = plan.forwardScale / 2;
        const T* twiddles = plan.factors + plan.last;
        // Covers q = 1 to s / 2; the mirrored vectors cover s / 2 to s - 1. Fits makes s / 2 a
        // multiple of width, so no vector runs past the middle. For s = 1 the loop does not run.
        for (size_t q = 1; q <= s / 2; q += width) {
            C a[radix], b[radix];
            for (int j = 0; j < radix; ++j) a[j] = src.template Get<V>(q + s * j);
            Butterfly<radix, T>(a);
            // Loads the mirror images of the lanes in a, in descending order. With s = 64 and
            // eight lanes, q = 1 takes 1 to 8 for a[0] and 56 to 63 for b[0].
            for (int j = 0; j < radix; ++j) b[j] = src.template Get<V>(s * (j + 1) - q - (width - 1));
            Butterfly<radix, T>(b);
            for (int k = 0; k < radix; ++k, twiddles += 2 * width) {
                // Bin half - (q + s * k) equals (s - q) + s * (radix - 1 - k), which is why the
                // partner of a[k] is found in b at the opposite end.
                const C z = a[k], mirrored = b[radix - 1 - k];
                const C other = {Lanes::Reverse(mirrored.re), -Lanes::Reverse(mirrored.im)};
                const C u = {Load<V>(twiddles), Load<V>(twiddles + width)};
                const C sum = z + other, turned = (z - other) * u;
                // The same two terms yield both bins: x is twice bin i, and the conjugate of y is
                // twice bin half - i. Hence the negated imaginary part and the reversal before the
                // second store.
                const C x = sum + turned, y = sum - turned;
                const size_t i = q + s * k;
                V low, high;
                Lanes::JoinInOrder(x.re * scale, x.im * scale, low, high);
                Store(bins + 2 * i, low);
                Store(bins + 2 * i + width, high);
                Lanes::JoinInOrder(Lanes::Reverse(y.re * scale), Lanes::Reverse(y.im * -scale), low, high);
                T* back = bins + 2 * (plan.half - i - (width - 1));
                Store(back, low);
                Store(back + width, high);
            }
        }
        // q = 0 mirrors itself.
        const T* alone = plan.factors + plan.alone;
        Scalar a[radix];
        for (int j = 0; j < radix; ++j) a[j] = {src.re[s * j], src.im[s * j]};
        Butterfly<radix, T>(a);
        for (int k = 1; k <= radix / 2; ++k) {
            const Scalar u = {alone[2 * k], alone[2 * k + 1]};
            const Scalar sum = a[k] + Conj(a[radix - k]), turned = (a[k] - Conj(a[radix - k])) * u;
            const Scalar x = sum + turned, y = sum - turned;
            T *to = bins + 2 * s * k, *back = bins + 2 * s * (radix - k);
            // For k = radix / 2 both pointers name the same bin, and both results agree but for
            // rounding. With radix 1 the loop is skipped, as no such bin exists.
            back[0] = y.re * scale, back[1] = -y.im * scale;
            to[0] = x.re * scale, to[1] = x.im * scale;
        }
        // Bins 0 and half are the sum and the difference of the two parts of a[0], so both are
        // real. They do not go into bins, whose first two places stay untouched.
        first = (a[0].re + a[0].im) * plan.forwardScale;
        last = (a[0].re - a[0].im) * plan.forwardScale;
    }

    template <int radix>
    static void LastBackwards(const Plan& plan, const T* bins, T first, T last, Split<T> dst) {
        const size_t s = plan.half / radix;
        // Nothing is halved here: z comes out doubled. Together with the unscaled transform of
        // half values this makes the result N times the signal, which inverseScale has to allow
        // for.
        const T scale = plan.inverseScale;
        const T* twiddles = plan.factors + plan.last;
        // The parts change roles here; FirstBackwards changes them back.
        for (size_t q = 1; q <= s / 2; q += width) {
            C a[radix], b[radix];
            for (int k = 0; k < radix; ++k, twiddles += 2 * width) {
                const size_t i = q + s * k;
                const T *from = bins + 2 * i, *back = bins + 2 * (plan.half - i - (width - 1));
                C x, mirrored;
                Lanes::SplitInOrder(Load<V>(from), Load<V>(from + width), x.re, x.im);
                Lanes::SplitInOrder(Load<V>(back), Load<V>(back + width), mirrored.re, mirrored.im);
                const C other = {Lanes::Reverse(mirrored.re), -Lanes::Reverse(mirrored.im)};
                // The stored factors are those of the forward direction; conjugating them undoes
                // its turn.
                const C u = {Load<V>(twiddles), -Load<V>(twiddles + width)};
                const C sum = x + other, turned = (x - other) * u;
                const C z = sum + turned, y = sum - turned;
                // Storing the imaginary part as the real one lets the forward butterflies compute
                // an inverse: swapping the parts before and after a forward transform gives the
                // inverse one.
                a[k] = {z.im * scale, z.re * scale};
                b[radix - 1 - k] = {Lanes::Reverse(y.im * -scale), Lanes::Reverse(y.re * scale)};
            }
            Butterfly<radix, T>(a);
            for (int j = 0; j < radix; ++j) dst.Put(q + s * j, a[j]);
            Butterfly<radix, T>(b);
            for (int j = 0; j < radix; ++j) dst.Put(s * (j + 1) - q - (width - 1), b[j]);
        }
        const T* alone = plan.factors + plan.alone;
        Scalar a[radix];
        // Undoes the sum and difference of the forward pass, doubled like the other values and
        // with the parts already swapped: first + last belongs to the real part and lands in the
        // imaginary place.
        a[0] = {(first - last) * scale, (first + last) * scale};
        for (int k = 1; k <= radix / 2; ++k) {
            const T *from = bins + 2 * s * k, *back = bins + 2 * s * (radix - k);
            const Scalar x = {from[0], from[1]}, other = {back[0], -back[1]};
            const Scalar u = {alone[2 * k], -alone[2 * k + 1]};
            const Scalar sum = x + other, turned = (x - other) * u;
            const Scalar z = sum + turned, y = sum - turned;
            a[radix - k] = {y.im * -scale, y.re * scale};
            a[k] = {z.im * scale, z.re * scale};
        }
        Butterfly<radix, T>(a);
        for (int j = 0; j < radix; ++j) dst.re[s * j] = a[j].re, dst.im[s * j] = a[j].im;
    }

    // ---- Whole transforms
    static Split<T> Buffer(const Plan& plan, T* work, int which) {
        // The work area consists of four arrays, Distance() apart: real and imaginary parts of
        // buffer 0, then those of buffer 1.
        const size_t distance = plan.Distance();
        return {work + 2 * which * distance, work + (2 * which + 1) * distance};
    }

    static void Forward(const Plan& plan, const T* signal, T* bins, T& first, T& last, T* work) {
        // Names the buffer that holds the latest result; each middle pass writes to the other one
        // and flips it. The signal is read completely before the first bin is written, so the two
        // may share memory.
        int current = 0;
        First(plan, signal, Buffer(plan, work, 0));
        for (int i = 0; i < plan.middleCount; ++i, current ^= 1)
            Middle<false>(plan, plan.middle[i], Buffer(plan, work, current), Buffer(plan, work, current ^ 1));
        const Split<T> z = Buffer(plan, work, current);
        if (plan.lastRadix == 4)
            Last<4>(plan, z, bins, first, last);
        else if (plan.lastRadix == 2)
            Last<2>(plan, z, bins, first, last);
        else
            Last<1>(plan, z, bins, first, last);
    }

    static void Inverse(const Plan& plan, const T* bins, T first, T last, T* signal, T* work) {
        int current = 0;
        const Split<T> z = Buffer(plan, work, 0);
        if (plan.lastRadix == 4)
            LastBackwards<4>(plan, bins, first, last, z);
        else if (plan.lastRadix == 2)
            LastBackwards<2>(plan, bins, first, last, z);
        else
            LastBackwards<1>(plan, bins, first, last, z);
        // The passes run in reverse order, since each undoes the step that came last in Forward.
        // Their number decides which buffer FirstBackwards reads.
        for (int i = plan.middleCount; i-- > 0; current ^= 1)
            Middle<true>(plan, plan.middle[i], Buffer(plan, work, current), Buffer(plan, work, current ^ 1));
        FirstBackwards(plan, Buffer(plan, work, current), signal);
    }

    // ---- Making a plan
    // Chooses the passes and lays out their factors, in the order in which they are read.
    static void Arrange(Plan& plan) {
        // Needs half to be a power of two and at least width. For half = 1024 and eight lanes,
        // left is 128: the last pass takes 4, and middle passes of radix 8 and 4 take the
        // remaining 32.
        size_t left = plan.half / width, stride = width, end = 0;
        // Counts complex factors but returns an offset in plain numbers, two for each factor, and
        // moves the end behind them.
        const auto reserve = [&end](size_t count) { return std::exchange(end, end + 2 * count); };
        plan.first = reserve(left * (width - 1));
        plan.lastRadix = left >= 4 ? 4 : int(left);
        left /= plan.lastRadix;
        plan.middleCount = 0;
        while (left > 1) {
            // 16 is taken as 4 * 4 instead of 8 * 2, so a radix 2 pass appears only if 2 is all
            // that was left at the start.
            const int radix = left == 2 ? 2 : left == 4 || left == 16 ? 4 : 8;
            plan.middle[plan.middleCount++] = {radix, stride, reserve(plan.half / stride / radix * (radix - 1))};
            stride *= radix;
            left /= radix;
        }
        // By now stride has grown to half / lastRadix, the s of the last pass.
        plan.last = reserve(stride / 2 * plan.lastRadix);
        plan.alone = reserve(plan.lastRadix / 2 + 1);
        plan.factorCount = end;
    }

    static void Fill(const Plan& plan, T* factors, const FftRoots& roots) {
        const size_t half = plan.half;
        // Stores the root that is numerator / denominator of a full turn, as an index among 2 *
        // half steps: for half = 256, 3 / 32 becomes 3 * 16 = 48. The imaginary part goes distance
        // places behind the real one.
        const auto put = [&](T* to, int distance, size_t numerator, size_t denominator) {
            const FftRoots::Root root = roots.Get(numerator * (2 * half / denominator));
            to[0] = T(root.re);
            to[distance] = T(root.im);
        };

        T* to = factors + plan.first;
        // The lanes follow order, since the products in the first pass have their p in the order
        // that Split delivers.
        for (size_t p = 0; p < half / width; p += width)
            for (int k = 1; k < width; ++k, to += 2 * width)
                for (int lane = 0; lane < width; ++lane) put(to + lane, width, (p + Lanes::order[lane]) * k, half);

        // Here one p serves a whole vector, so the parts of each factor are stored side by side,
        // not in blocks.
        for (int i = 0; i < plan.middleCount; ++i) {
            const FftPass& pass = plan.middle[i];
            to = factors + pass.factors;
            for (size_t p = 0; p < half / pass.stride / pass.radix; ++p)
                for (int k = 1; k < pass.radix; ++k, to += 2) put(to, 1, p * k, half / pass.stride);
        }

        // Here the factors are turned by another quarter: -i w^i
        const size_t stride = half / plan.lastRadix;
        // These lanes are in natural order, unlike those of the first pass, because the last pass
        // loads from separate arrays.
        to = factors + plan.last;
        for (size_t q = 1; q <= stride / 2; q += width)
            for (int k = 0; k < plan.lastRadix; ++k, to += 2 * width)
                for (int lane = 0; lane < width; ++lane)
                    put(to + lane, width, q + lane + stride * k + half / 2, 2 * half);
        to = factors + plan.alone;
        for (int k = 0; k <= plan.lastRadix / 2; ++k, to += 2) put(to, 1, stride * k + half / 2, 2 * half);
    }
};

// The widest vectors that still fit: the first pass needs width squared values, the last one two vectors in each part.
template <class T, int widest>
struct RealFftOfAnySize {
    // With eight lanes half must be at least 64, with four 32 and with two 16. Shorter transforms
    // go to narrower vectors: floats step from 8 to 4 to 1 lanes, doubles from 4 to 2 to 1.
    static bool Fits(const FftPlan<T>& plan) {
        return plan.half >= size_t(widest) * widest && plan.half >= size_t(8) * widest;
    }
    using Narrower = RealFftOfAnySize<T, (widest * sizeof(T) > 16 ? widest / 2 : 1)>;

    // The width is not recorded in the plan. All four functions derive it from the same test on
    // plan.half, so half must not change after this call, or the factors would be read in the
    // wrong layout.
    static void Arrange(FftPlan<T>& plan) { Fits(plan) ? RealFft<T, widest>::Arrange(plan) : Narrower::Arrange(plan); }
    static void Fill(const FftPlan<T>& plan, T* factors, const FftRoots& roots) {
        if (Fits(plan))
            RealFft<T, widest>::Fill(plan, factors, roots);
        else
            Narrower::Fill(plan, factors, roots);
    }
    static void Forward(const FftPlan<T>& plan, const T* signal, T* bins, T& first, T& last, T* work) {
        if (Fits(plan))
            RealFft<T, widest>::Forward(plan, signal, bins, first, last, work);
        else
            Narrower::Forward(plan, signal, bins, first, last, work);
    }
    static void Inverse(const FftPlan<T>& plan, const T* bins, T first, T last, T* signal, T* work) {
        if (Fits(plan))
            RealFft<T, widest>::Inverse(plan, bins, first, last, signal, work);
        else
            Narrower::Inverse(plan, bins, first, last, signal, work);
    }
};
// Ends the recursion: plain values have no minimum to check, so this takes any size that is left.
template <class T>
struct RealFftOfAnySize<T, 1> : RealFft<T, 1> {};

template <class T, int widest>
constexpr FftCode<T> MakeFftCode() {
    using Code = RealFftOfAnySize<T, widest>;
    // A table of functions, so that callers can choose the code for a processor at run time. The
    // order must match the members of FftCode.
    return {Code::Arrange, Code::Fill, Code::Forward, Code::Inverse};
}

}  // namespace
