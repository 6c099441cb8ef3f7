#pragma once
// A real FFT made ready: which passes it takes, and their factors. See real_fft.h for what they do.
#include <cstddef>

// The roots exp(-2 pi i k / 2^order), each as the product of one from two short tables.
class FftRoots {
public:
    struct Root {
        double re, im;
    };
    FftRoots(int order, Root* memory);
    static size_t Size(int order) { return (size_t(1) << order / 2) + (size_t(1) << (order - order / 2)); }

    Root Get(size_t k) const {
        const Root a = fine[k & mask], b = coarse[k >> fineBits];
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }

private:
    int fineBits;
    size_t mask;
    Root *fine, *coarse;
};

struct FftPass {
    int radix;
    size_t stride;
    size_t factors;  // here and below: where they begin in the plan's factors
};

template <class T>
struct FftPlan {
    size_t half;  // the number of complex values that are transformed
    T forwardScale, inverseScale;
    const T* factors;
    size_t factorCount;

    size_t first, last, alone;
    int lastRadix, middleCount;
    FftPass middle[12];

    // Real and imaginary parts of what is being transformed lie this far apart: not at a power of two, or they would
    // fight for the same places in the cache. The work memory holds two such arrays.
    size_t Distance() const { return half + 192 / sizeof(T); }
    size_t WorkCount() const { return 4 * Distance(); }
};

// One build of the transform. In a spectrum, bin i is at bins[2i] for all but the first and the last, which are real
// and stand apart. Source and destination may be the same.
template <class T>
struct FftCode {
    void (*arrange)(FftPlan<T>& plan);  // from its size alone, all but the factors
    void (*fill)(const FftPlan<T>& plan, T* factors, const FftRoots& roots);
    void (*forward)(const FftPlan<T>& plan, const T* signal, T* bins, T& first, T& last, T* work);
    void (*inverse)(const FftPlan<T>& plan, const T* bins, T first, T last, T* signal, T* work);
};
extern const FftCode<float> fftSse2_32f, fftAvx2_32f;
extern const FftCode<double> fftSse2_64f, fftAvx2_64f;
