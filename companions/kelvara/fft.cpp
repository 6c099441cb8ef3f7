// The real FFT.
#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <numbers>

#include "loops.h"

template <class T>
struct FFTSpec {
    static constexpr int magic = 0x54464652;
    int mark, order;
    T forwardScale, inverseScale;
    T* Roots() { return reinterpret_cast<T*>(reinterpret_cast<char*>(this) + 64); }
    const T* Roots() const { return const_cast<FFTSpec*>(this)->Roots(); }
};
struct FFTSpec_32f : FFTSpec<float> {};
struct FFTSpec_64f : FFTSpec<double> {};

enum class Layout { Pack, CCS, Perm };

template <class T>
static void Transform(T* data, int size, const T* roots, int order, bool inverse) {
    for (int i = 1, j = 0; i < size; ++i) {
        int bit = size >> 1;
        for (; j & bit; bit >>= 1) j ^= bit;
        j ^= bit;
        if (i < j) {
            std::swap(data[2 * i], data[2 * j]);
            std::swap(data[2 * i + 1], data[2 * j + 1]);
        }
    }
    for (int half = 1; half < size; half *= 2)
        for (int k = 0; k < half; ++k) {
            const size_t root = size_t(k) * ((size_t(1) << order) / (2 * half));
            const T c = roots[2 * root], s = inverse ? -roots[2 * root + 1] : roots[2 * root + 1];
            for (int i = k; i < size; i += 2 * half) {
                T *a = data + 2 * i, *b = a + 2 * half;
                const T re = b[0] * c - b[1] * s, im = b[0] * s + b[1] * c;
                b[0] = a[0] - re, b[1] = a[1] - im;
                a[0] += re, a[1] += im;
            }
        }
}

template <class T>
static IppStatus GetSize(int order, int flag, int* specSize, int* initSize, int* workSize) {
    if (!specSize || !initSize || !workSize) return ippStsNullPtrErr;
    if (order < 1 || order > 24) return ippStsFftOrderErr;
    if (flag != 1 && flag != 2 && flag != 4 && flag != 8) return ippStsFftFlagErr;
    *specSize = 128 + int(sizeof(T) << order);
    *initSize = 0;
    *workSize = 64 + int(sizeof(T) << order);
    return ippStsNoErr;
}

template <class T>
static T* Align(void* memory) {
    return reinterpret_cast<T*>((reinterpret_cast<uintptr_t>(memory) + 63) & ~uintptr_t(63));
}

template <class T, class Spec>
static IppStatus Init(Spec** spec, int order, int flag, Ipp8u* memory) {
    int size;
    if (!spec || !memory) return ippStsNullPtrErr;
    if (const IppStatus status = GetSize<T>(order, flag, &size, &size, &size)) return status;
    Spec* made = Align<Spec>(memory);
    const double n = std::ldexp(1.0, order);
    made->mark = Spec::magic;
    made->order = order;
    made->forwardScale = T(flag == 1 ? 1 / n : flag == 4 ? 1 / std::sqrt(n) : 1);
    made->inverseScale = T(flag == 2 ? 1 / n : flag == 4 ? 1 / std::sqrt(n) : 1);
    for (int k = 0; k < 1 << (order - 1); ++k) {
        made->Roots()[2 * k] = T(std::cos(2 * std::numbers::pi * k / n));
        made->Roots()[2 * k + 1] = T(-std::sin(2 * std::numbers::pi * k / n));
    }
    *spec = made;
    return ippStsNoErr;
}

template <class T, class Spec>
static IppStatus Forward(const T* src, T* dst, const Spec* spec, Ipp8u* work, Layout layout) {
    if (!src || !dst || !spec) return ippStsNullPtrErr;
    if (spec->mark != Spec::magic) return ippStsContextMatchErr;
    const int n = 1 << spec->order, half = n / 2;
    std::unique_ptr<T[]> own;
    T* z = work ? Align<T>(work) : (own.reset(new (std::nothrow) T[n]), own.get());
    if (!z) return ippStsMemAllocErr;
    std::copy_n(src, n, z);
    Transform(z, half, spec->Roots(), spec->order, false);
    const T scale = spec->forwardScale;
    T* bins = layout == Layout::Pack ? dst - 1 : dst;
    for (int k = 1; k < half; ++k) {
        const T *a = z + 2 * k, *b = z + 2 * (half - k), *w = spec->Roots() + 2 * k;
        const T er = (a[0] + b[0]) / 2, ei = (a[1] - b[1]) / 2, dr = (a[1] + b[1]) / 2, di = (b[0] - a[0]) / 2;
        bins[2 * k] = scale * (er + dr * w[0] - di * w[1]);
        bins[2 * k + 1] = scale * (ei + dr * w[1] + di * w[0]);
    }
    const T dc = scale * (z[0] + z[1]), nyquist = scale * (z[0] - z[1]);
    dst[0] = dc;
    if (layout == Layout::Pack) dst[n - 1] = nyquist;
    if (layout == Layout::Perm) dst[1] = nyquist;
    if (layout == Layout::CCS) dst[1] = 0, dst[n] = nyquist, dst[n + 1] = 0;
    return ippStsNoErr;
}

template <class T, class Spec>
static IppStatus Inverse(const T* src, T* dst, const Spec* spec, Ipp8u* work, Layout layout) {
    if (!src || !dst || !spec) return ippStsNullPtrErr;
    if (spec->mark != Spec::magic) return ippStsContextMatchErr;
    const int n = 1 << spec->order, half = n / 2;
    std::unique_ptr<T[]> own;
    T* z = work ? Align<T>(work) : (own.reset(new (std::nothrow) T[n]), own.get());
    if (!z) return ippStsMemAllocErr;
    const T scale = spec->inverseScale;
    const T* bins = layout == Layout::Pack ? src - 1 : src;
    const T dc = src[0], nyquist = src[layout == Layout::Pack ? n - 1 : layout == Layout::Perm ? 1 : n];
    z[0] = scale * (dc + nyquist);
    z[1] = scale * (dc - nyquist);
    for (int k = 1; k < half; ++k) {
        const T *a = bins + 2 * k, *b = bins + 2 * (half - k), *w = spec->Roots() + 2 * k;
        const T er = a[0] + b[0], ei = a[1] - b[1], or_ = a[0] - b[0], oi = a[1] + b[1];
        z[2 * k] = scale * (er - (or_ * -w[1] + oi * w[0]));
        z[2 * k + 1] = scale * (ei + (or_ * w[0] - oi * -w[1]));
    }
    Transform(z, half, spec->Roots(), spec->order, true);
    std::copy_n(z, n, dst);
    return ippStsNoErr;
}

#define FFT_LAYOUT(layout, suffix, T)                                                                             \
    IppStatus ippsFFTFwd_RTo##layout##_##suffix(const T* src, T* dst, const IppsFFTSpec_R_##suffix* spec,         \
                                                Ipp8u* work) {                                                    \
        return Forward(src, dst, spec, work, Layout::layout);                                                     \
    }                                                                                                             \
    IppStatus ippsFFTFwd_RTo##layout##_##suffix##_I(T* srcDst, const IppsFFTSpec_R_##suffix* spec, Ipp8u* work) { \
        return Forward(srcDst, srcDst, spec, work, Layout::layout);                                               \
    }                                                                                                             \
    IppStatus ippsFFTInv_##layout##ToR_##suffix(const T* src, T* dst, const IppsFFTSpec_R_##suffix* spec,         \
                                                Ipp8u* work) {                                                    \
        return Inverse(src, dst, spec, work, Layout::layout);                                                     \
    }                                                                                                             \
    IppStatus ippsFFTInv_##layout##ToR_##suffix##_I(T* srcDst, const IppsFFTSpec_R_##suffix* spec, Ipp8u* work) { \
        return Inverse(srcDst, srcDst, spec, work, Layout::layout);                                               \
    }
#define FFT(suffix, T)                                                                                            \
    IppStatus ippsFFTGetSize_R_##suffix(int order, int flag, IppHintAlgorithm, int* spec, int* init, int* work) { \
        return GetSize<T>(order, flag, spec, init, work);                                                         \
    }                                                                                                             \
    IppStatus ippsFFTInit_R_##suffix(IppsFFTSpec_R_##suffix** spec, int order, int flag, IppHintAlgorithm,        \
                                     Ipp8u* memory, Ipp8u*) {                                                     \
        return Init<T>(spec, order, flag, memory);                                                                \
    }                                                                                                             \
    FFT_LAYOUT(Pack, suffix, T)                                                                                   \
    FFT_LAYOUT(CCS, suffix, T)                                                                                    \
    FFT_LAYOUT(Perm, suffix, T)
FFT(32f, Ipp32f)
FFT(64f, Ipp64f)
