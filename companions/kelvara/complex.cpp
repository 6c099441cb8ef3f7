// Arithmetic on complex values and on packed spectra.
#include <cmath>

#include "elementary.h"
#include "kernels.h"
#include "loops.h"

template <class C>
static inline C Product(C a, C b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}

#define COMPLEX_FUNCTIONS(suffix, R, realSuffix, C)                                                                    \
    IppStatus ippsMagnitude_##suffix(const C* src, R* dst, int len) {                                                  \
        return ForEach(                                                                                                \
            len, [=](int i) { dst[i] = R(std::sqrt(double(src[i].re) * src[i].re + double(src[i].im) * src[i].im)); }, \
            src, dst);                                                                                                 \
    }                                                                                                                  \
    IppStatus ippsPhase_##suffix(const C* src, R* dst, int len) {                                                      \
        return ForEach(                                                                                                \
            len, [=](int i) { dst[i] = Atan2(src[i].im, src[i].re); }, src, dst);                                      \
    }                                                                                                                  \
    IppStatus ippsPowerSpectr_##suffix(const C* src, R* dst, int len) {                                                \
        return ForEach(                                                                                                \
            len, [=](int i) { dst[i] = src[i].re * src[i].re + src[i].im * src[i].im; }, src, dst);                    \
    }                                                                                                                  \
    IppStatus ippsConj_##suffix(const C* src, C* dst, int len) {                                                       \
        return ForEach(                                                                                                \
            len,                                                                                                       \
            [=](int i) {                                                                                               \
                dst[i] = {src[i].re, -src[i].im};                                                                      \
            },                                                                                                         \
            src, dst);                                                                                                 \
    }                                                                                                                  \
    IppStatus ippsConj_##suffix##_I(C* srcDst, int len) {                                                              \
        return ippsConj_##suffix(srcDst, srcDst, len);                                                                 \
    }
COMPLEX_FUNCTIONS(32fc, Ipp32f, 32f, Ipp32fc)
COMPLEX_FUNCTIONS(64fc, Ipp64f, 64f, Ipp64fc)

IppStatus ippsMul_32fc(const Ipp32fc* a, const Ipp32fc* b, Ipp32fc* dst, int len) {
    if (const IppStatus status = Check(len, a, b, dst)) return status;
    BestKernels().multiply(a, b, dst, len);
    return ippStsNoErr;
}
IppStatus ippsMul_64fc(const Ipp64fc* a, const Ipp64fc* b, Ipp64fc* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Product(a[i], b[i]); }, a, b, dst);
}
IppStatus ippsMul_32fc_I(const Ipp32fc* src, Ipp32fc* srcDst, int len) {
    return ippsMul_32fc(src, srcDst, srcDst, len);
}
IppStatus ippsMul_64fc_I(const Ipp64fc* src, Ipp64fc* srcDst, int len) {
    return ippsMul_64fc(src, srcDst, srcDst, len);
}
IppStatus ippsAddProduct_32fc(const Ipp32fc* a, const Ipp32fc* b, Ipp32fc* srcDst, int len) {
    if (const IppStatus status = Check(len, a, b, srcDst)) return status;
    BestKernels().multiplyAdd(a, b, srcDst, len);
    return ippStsNoErr;
}
IppStatus ippsAddProduct_64fc(const Ipp64fc* a, const Ipp64fc* b, Ipp64fc* srcDst, int len) {
    return ForEach(
        len,
        [=](int i) {
            const Ipp64fc product = Product(a[i], b[i]);
            srcDst[i] = {srcDst[i].re + product.re, srcDst[i].im + product.im};
        },
        a, b, srcDst);
}

IppStatus ippsMul_32f32fc(const Ipp32f* a, const Ipp32fc* b, Ipp32fc* dst, int len) {
    return ForEach(
        len,
        [=](int i) {
            dst[i] = {a[i] * b[i].re, a[i] * b[i].im};
        },
        a, b, dst);
}
IppStatus ippsMul_32f32fc_I(const Ipp32f* src, Ipp32fc* srcDst, int len) {
    return ippsMul_32f32fc(src, srcDst, srcDst, len);
}

#define SPLIT_AND_JOIN(complexSuffix, realSuffix, C, R)                                \
    IppStatus ippsCplxToReal_##complexSuffix(const C* src, R* re, R* im, int len) {    \
        return ForEach(                                                                \
            len,                                                                       \
            [=](int i) {                                                               \
                const C value = src[i];                                                \
                re[i] = value.re;                                                      \
                im[i] = value.im;                                                      \
            },                                                                         \
            src, re, im);                                                              \
    }                                                                                  \
    IppStatus ippsRealToCplx_##realSuffix(const R* re, const R* im, C* dst, int len) { \
        if (!re && !im) return ippStsNullPtrErr;                                       \
        if (!im)                                                                       \
            return ForEach(                                                            \
                len,                                                                   \
                [=](int i) {                                                           \
                    dst[i] = {re[i], 0};                                               \
                },                                                                     \
                dst);                                                                  \
        if (!re)                                                                       \
            return ForEach(                                                            \
                len,                                                                   \
                [=](int i) {                                                           \
                    dst[i] = {0, im[i]};                                               \
                },                                                                     \
                dst);                                                                  \
        return ForEach(                                                                \
            len,                                                                       \
            [=](int i) {                                                               \
                dst[i] = {re[i], im[i]};                                               \
            },                                                                         \
            dst);                                                                      \
    }
SPLIT_AND_JOIN(16sc, 16s, Ipp16sc, Ipp16s)
SPLIT_AND_JOIN(32fc, 32f, Ipp32fc, Ipp32f)
SPLIT_AND_JOIN(64fc, 64f, Ipp64fc, Ipp64f)

// R0, then the complex bins, then the real bin of half the sampling rate when len is even.
template <class C, class T>
static IppStatus MulPack(const T* a, const T* b, T* dst, int len, IppStatus (*multiply)(const C*, const C*, C*, int)) {
    if (const IppStatus status = Check(len, a, b, dst)) return status;
    const T first = a[0] * b[0], last = a[len - 1] * b[len - 1];
    const auto bins = [](auto* values) {
        using Complex = std::conditional_t<std::is_const_v<std::remove_pointer_t<decltype(values)>>, const C, C>;
        return reinterpret_cast<Complex*>(values + 1);
    };
    if (len > 2) multiply(bins(a), bins(b), bins(dst), (len - 1) / 2);
    if (len % 2 == 0) dst[len - 1] = last;
    dst[0] = first;
    return ippStsNoErr;
}
IppStatus ippsMulPack_32f(const Ipp32f* a, const Ipp32f* b, Ipp32f* dst, int len) {
    return MulPack(a, b, dst, len, ippsMul_32fc);
}
IppStatus ippsMulPack_64f(const Ipp64f* a, const Ipp64f* b, Ipp64f* dst, int len) {
    return MulPack(a, b, dst, len, ippsMul_64fc);
}
IppStatus ippsMulPack_32f_I(const Ipp32f* src, Ipp32f* srcDst, int len) {
    return ippsMulPack_32f(src, srcDst, srcDst, len);
}
IppStatus ippsMulPack_64f_I(const Ipp64f* src, Ipp64f* srcDst, int len) {
    return ippsMulPack_64f(src, srcDst, srcDst, len);
}

// ---- Sums, products with a constant, parts
IppStatus ippsAdd_64fc(const Ipp64fc* a, const Ipp64fc* b, Ipp64fc* dst, int len) {
    return ForEach(
        len,
        [=](int i) {
            dst[i] = {a[i].re + b[i].re, a[i].im + b[i].im};
        },
        a, b, dst);
}
IppStatus ippsAdd_64fc_I(const Ipp64fc* src, Ipp64fc* srcDst, int len) {
    return ippsAdd_64fc(src, srcDst, srcDst, len);
}
IppStatus ippsAddC_32fc(const Ipp32fc* src, Ipp32fc value, Ipp32fc* dst, int len) {
    return ForEach(
        len,
        [=](int i) {
            dst[i] = {src[i].re + value.re, src[i].im + value.im};
        },
        src, dst);
}
IppStatus ippsMulC_64fc(const Ipp64fc* src, Ipp64fc value, Ipp64fc* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Product(src[i], value); }, src, dst);
}
IppStatus ippsMulC_64fc_I(Ipp64fc value, Ipp64fc* srcDst, int len) {
    return ippsMulC_64fc(srcDst, value, srcDst, len);
}

// ---- Whole spectra of real signals
// Bins: where in the half bin i would begin, less 2i. Last: where that of half the sampling rate is, if len is even.
// From the middle outwards nothing is overwritten that is still to be read.
template <class C, class T>
static IppStatus Complete(const T* half, C* dst, int len, int bins, int last) {
    if (const IppStatus status = Check(len, half, dst)) return status;
    const T first = half[0], middle = len % 2 ? 0 : half[last];
    for (int i = (len - 1) / 2; i > 0; --i) {
        const C bin = {half[2 * i + bins], half[2 * i + bins + 1]};
        dst[i] = bin;
        dst[len - i] = {bin.re, -bin.im};
    }
    dst[0] = {first, 0};
    if (len % 2 == 0) dst[len / 2] = {middle, 0};
    return ippStsNoErr;
}

#define SPECTRUM(layout, suffix, T, bins, last)                                              \
    IppStatus ippsConj##layout##_##suffix(const T* src, Ipp##suffix* dst, int len) {         \
        return Complete(src, dst, len, bins, last);                                          \
    }                                                                                        \
    IppStatus ippsConj##layout##_##suffix##_I(Ipp##suffix* srcDst, int len) {                \
        return ippsConj##layout##_##suffix(reinterpret_cast<const T*>(srcDst), srcDst, len); \
    }
#define PARTS_AND_SPECTRA(suffix, T)                                                        \
    IppStatus ippsReal_##suffix(const Ipp##suffix* src, T* dst, int len) {                  \
        return ForEach(                                                                     \
            len, [=](int i) { dst[i] = src[i].re; }, src, dst);                             \
    }                                                                                       \
    IppStatus ippsImag_##suffix(const Ipp##suffix* src, T* dst, int len) {                  \
        return ForEach(                                                                     \
            len, [=](int i) { dst[i] = src[i].im; }, src, dst);                             \
    }                                                                                       \
    IppStatus ippsConjFlip_##suffix(const Ipp##suffix* src, Ipp##suffix* dst, int len) {    \
        if (const IppStatus status = Check(len, src, dst)) return status;                   \
        for (int i = 0, k = len - 1; i <= k; ++i, --k) { /* both at once, for src == dst */ \
            const Ipp##suffix a = src[i], b = src[k];                                       \
            dst[i] = {b.re, -b.im};                                                         \
            dst[k] = {a.re, -a.im};                                                         \
        }                                                                                   \
        return ippStsNoErr;                                                                 \
    }                                                                                       \
    SPECTRUM(Ccs, suffix, T, 0, len)                                                        \
    SPECTRUM(Pack, suffix, T, -1, len - 1)                                                  \
    SPECTRUM(Perm, suffix, T, len % 2 ? -1 : 0, 1)
PARTS_AND_SPECTRA(32fc, Ipp32f)
PARTS_AND_SPECTRA(64fc, Ipp64f)
