// Element-wise arithmetic on real values, thresholds and statistics.
#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "loops.h"

// ---- Each operation for both precisions
#define ARITHMETIC(suffix, T)                                                                \
    IppStatus ippsAdd_##suffix(const T* a, const T* b, T* dst, int len) {                    \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = a[i] + b[i]; }, a, b, dst);                           \
    }                                                                                        \
    IppStatus ippsAddC_##suffix(const T* src, T value, T* dst, int len) {                    \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = src[i] + value; }, src, dst);                         \
    }                                                                                        \
    IppStatus ippsSub_##suffix(const T* a, const T* b, T* dst, int len) {                    \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = b[i] - a[i]; }, a, b, dst);                           \
    }                                                                                        \
    IppStatus ippsMul_##suffix(const T* a, const T* b, T* dst, int len) {                    \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = a[i] * b[i]; }, a, b, dst);                           \
    }                                                                                        \
    IppStatus ippsMulC_##suffix(const T* src, T value, T* dst, int len) {                    \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = src[i] * value; }, src, dst);                         \
    }                                                                                        \
    IppStatus ippsAddProduct_##suffix(const T* a, const T* b, T* srcDst, int len) {          \
        return ForEach(                                                                      \
            len, [=](int i) { srcDst[i] += a[i] * b[i]; }, a, b, srcDst);                    \
    }                                                                                        \
    IppStatus ippsSqr_##suffix(const T* src, T* dst, int len) {                              \
        return ippsMul_##suffix(src, src, dst, len);                                         \
    }                                                                                        \
    IppStatus ippsAbs_##suffix(const T* src, T* dst, int len) {                              \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = std::fabs(src[i]); }, src, dst);                      \
    }                                                                                        \
    IppStatus ippsSqrt_##suffix(const T* src, T* dst, int len) {                             \
        return ForEach(                                                                      \
            len, [=](int i) { dst[i] = std::sqrt(src[i]); }, src, dst);                      \
    }                                                                                        \
    IppStatus ippsAdd_##suffix##_I(const T* src, T* srcDst, int len) {                       \
        return ippsAdd_##suffix(src, srcDst, srcDst, len);                                   \
    }                                                                                        \
    IppStatus ippsSub_##suffix##_I(const T* src, T* srcDst, int len) {                       \
        return ippsSub_##suffix(src, srcDst, srcDst, len);                                   \
    }                                                                                        \
    IppStatus ippsMul_##suffix##_I(const T* src, T* srcDst, int len) {                       \
        return ippsMul_##suffix(src, srcDst, srcDst, len);                                   \
    }                                                                                        \
    IppStatus ippsAddC_##suffix##_I(T value, T* srcDst, int len) {                           \
        return ippsAddC_##suffix(srcDst, value, srcDst, len);                                \
    }                                                                                        \
    IppStatus ippsMulC_##suffix##_I(T value, T* srcDst, int len) {                           \
        return ippsMulC_##suffix(srcDst, value, srcDst, len);                                \
    }                                                                                        \
    IppStatus ippsSubCRev_##suffix##_I(T value, T* srcDst, int len) {                        \
        return ForEach(                                                                      \
            len, [=](int i) { srcDst[i] = value - srcDst[i]; }, srcDst);                     \
    }                                                                                        \
    IppStatus ippsSqr_##suffix##_I(T* srcDst, int len) {                                     \
        return ippsSqr_##suffix(srcDst, srcDst, len);                                        \
    }                                                                                        \
    IppStatus ippsAbs_##suffix##_I(T* srcDst, int len) {                                     \
        return ippsAbs_##suffix(srcDst, srcDst, len);                                        \
    }                                                                                        \
    IppStatus ippsSqrt_##suffix##_I(T* srcDst, int len) {                                    \
        return ippsSqrt_##suffix(srcDst, srcDst, len);                                       \
    }                                                                                        \
    IppStatus ippsThreshold_LT_##suffix##_I(T* srcDst, int len, T level) {                   \
        return ForEach(                                                                      \
            len, [=](int i) { srcDst[i] = srcDst[i] < level ? level : srcDst[i]; }, srcDst); \
    }                                                                                        \
    IppStatus ippsThreshold_GT_##suffix##_I(T* srcDst, int len, T level) {                   \
        return ForEach(                                                                      \
            len, [=](int i) { srcDst[i] = srcDst[i] > level ? level : srcDst[i]; }, srcDst); \
    }
ARITHMETIC(32f, Ipp32f)
ARITHMETIC(64f, Ipp64f)

IppStatus ippsSubCRev_32f(const Ipp32f* src, Ipp32f value, Ipp32f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = value - src[i]; }, src, dst);
}
IppStatus ippsDiv_32f_A24(const Ipp32f* a, const Ipp32f* b, Ipp32f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = a[i] / b[i]; }, a, b, dst);
}
IppStatus ippsDiv_32f_A11(const Ipp32f* a, const Ipp32f* b, Ipp32f* dst, int len) {
    return ippsDiv_32f_A24(a, b, dst, len);
}
IppStatus ippsDiv_32f_A21(const Ipp32f* a, const Ipp32f* b, Ipp32f* dst, int len) {
    return ippsDiv_32f_A24(a, b, dst, len);
}
IppStatus ippsDiv_64f_A53(const Ipp64f* a, const Ipp64f* b, Ipp64f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = a[i] / b[i]; }, a, b, dst);
}
IppStatus ippsDivCRev_32f_I(Ipp32f value, Ipp32f* srcDst, int len) {
    return ForEach(
        len, [=](int i) { srcDst[i] = value / srcDst[i]; }, srcDst);
}
IppStatus ippsAddProductC_32f(const Ipp32f* src, Ipp32f value, Ipp32f* srcDst, int len) {
    return ForEach(
        len, [=](int i) { srcDst[i] += src[i] * value; }, src, srcDst);
}

#define BITWISE(name, operation)                                           \
    IppStatus ipps##name##C_32u_I(Ipp32u value, Ipp32u* srcDst, int len) { \
        return ForEach(                                                    \
            len, [=](int i) { srcDst[i] operation value; }, srcDst);       \
    }
BITWISE(And, &=)
BITWISE(Or, |=)
BITWISE(Xor, ^=)

// ---- Thresholds with a source of their own or given values
IppStatus ippsThreshold_LT_32f(const Ipp32f* src, Ipp32f* dst, int len, Ipp32f level) {
    return ForEach(
        len, [=](int i) { dst[i] = src[i] < level ? level : src[i]; }, src, dst);
}
IppStatus ippsThreshold_GT_32f(const Ipp32f* src, Ipp32f* dst, int len, Ipp32f level) {
    return ForEach(
        len, [=](int i) { dst[i] = src[i] > level ? level : src[i]; }, src, dst);
}
IppStatus ippsThreshold_LTVal_32f_I(Ipp32f* srcDst, int len, Ipp32f level, Ipp32f value) {
    return ForEach(
        len, [=](int i) { srcDst[i] = srcDst[i] < level ? value : srcDst[i]; }, srcDst);
}
IppStatus ippsThreshold_GTVal_32f_I(Ipp32f* srcDst, int len, Ipp32f level, Ipp32f value) {
    return ForEach(
        len, [=](int i) { srcDst[i] = srcDst[i] > level ? value : srcDst[i]; }, srcDst);
}
template <class T>
static IppStatus Between(const T* src, T* dst, int len, T levelLT, T valueLT, T levelGT, T valueGT) {
    return ForEach(
        len, [=](int i) { dst[i] = src[i] < levelLT   ? valueLT
                                   : src[i] > levelGT ? valueGT
                                                      : src[i]; }, src, dst);
}
IppStatus ippsThreshold_LTValGTVal_32f(const Ipp32f* src, Ipp32f* dst, int len, Ipp32f levelLT, Ipp32f valueLT,
                                       Ipp32f levelGT, Ipp32f valueGT) {
    return Between(src, dst, len, levelLT, valueLT, levelGT, valueGT);
}
IppStatus ippsThreshold_LTValGTVal_32f_I(Ipp32f* srcDst, int len, Ipp32f levelLT, Ipp32f valueLT, Ipp32f levelGT,
                                         Ipp32f valueGT) {
    return ippsThreshold_LTValGTVal_32f(srcDst, srcDst, len, levelLT, valueLT, levelGT, valueGT);
}

template <class T>
static IppStatus Below(const T* src, T* dst, int len, T level, T value) {
    return ForEach(
        len, [=](int i) { dst[i] = src[i] < level ? value : src[i]; }, src, dst);
}
template <class T>
static IppStatus Above(const T* src, T* dst, int len, T level, T value) {
    return ForEach(
        len, [=](int i) { dst[i] = src[i] > level ? value : src[i]; }, src, dst);
}
IppStatus ippsThreshold_LTVal_32f(const Ipp32f* src, Ipp32f* dst, int len, Ipp32f level, Ipp32f value) {
    return Below(src, dst, len, level, value);
}
IppStatus ippsThreshold_LTVal_64f(const Ipp64f* src, Ipp64f* dst, int len, Ipp64f level, Ipp64f value) {
    return Below(src, dst, len, level, value);
}
IppStatus ippsThreshold_LTVal_64f_I(Ipp64f* srcDst, int len, Ipp64f level, Ipp64f value) {
    return Below(srcDst, srcDst, len, level, value);
}
IppStatus ippsThreshold_GTVal_32f(const Ipp32f* src, Ipp32f* dst, int len, Ipp32f level, Ipp32f value) {
    return Above(src, dst, len, level, value);
}
IppStatus ippsThreshold_LT_32s(const Ipp32s* src, Ipp32s* dst, int len, Ipp32s level) {
    return Below(src, dst, len, level, level);
}
IppStatus ippsThreshold_LT_32s_I(Ipp32s* srcDst, int len, Ipp32s level) {
    return Below(srcDst, srcDst, len, level, level);
}
IppStatus ippsThreshold_GT_32s(const Ipp32s* src, Ipp32s* dst, int len, Ipp32s level) {
    return Above(src, dst, len, level, level);
}
IppStatus ippsThreshold_GT_32s_I(Ipp32s* srcDst, int len, Ipp32s level) {
    return Above(srcDst, srcDst, len, level, level);
}
IppStatus ippsThreshold_LTValGTVal_32s(const Ipp32s* src, Ipp32s* dst, int len, Ipp32s levelLT, Ipp32s valueLT,
                                       Ipp32s levelGT, Ipp32s valueGT) {
    return Between(src, dst, len, levelLT, valueLT, levelGT, valueGT);
}
IppStatus ippsThreshold_LTValGTVal_32s_I(Ipp32s* srcDst, int len, Ipp32s levelLT, Ipp32s valueLT, Ipp32s levelGT,
                                         Ipp32s valueGT) {
    return ippsThreshold_LTValGTVal_32s(srcDst, srcDst, len, levelLT, valueLT, levelGT, valueGT);
}

#define THRESHOLD_OF_MAGNITUDES(name, comparison)                                                 \
    IppStatus ippsThreshold_##name##_32f(const Ipp32f* src, Ipp32f* dst, int len, Ipp32f level) { \
        if (const IppStatus status = Check(len, src, dst)) return status;                         \
        if (level < 0) return ippStsBadArgErr;                                                    \
        return ForEach(len, [=](int i) {                                                          \
            const Ipp32f x = src[i];                                                              \
            dst[i] = std::fabs(x) comparison level ? (x < 0 ? -level : level) : x;                \
        });                                                                                       \
    }                                                                                             \
    IppStatus ippsThreshold_##name##_32f_I(Ipp32f* srcDst, int len, Ipp32f level) {               \
        return ippsThreshold_##name##_32f(srcDst, srcDst, len, level);                            \
    }
THRESHOLD_OF_MAGNITUDES(LTAbs, <)
THRESHOLD_OF_MAGNITUDES(GTAbs, >)

// ---- Statistics
// Several running results, so that the loop becomes vector code without reordering a single comparison chain.
template <class T, class Better>
static IppStatus Extreme(const T* src, int len, T* result, Better better) {
    if (const IppStatus status = Check(len, src, result)) return status;
    constexpr int lanes = 64 / sizeof(T);
    T best[lanes];
    std::fill_n(best, lanes, src[0]);
    int i = 0;
    for (; i + lanes <= len; i += lanes)
        for (int k = 0; k < lanes; ++k) best[k] = better(src[i + k], best[k]) ? src[i + k] : best[k];
    for (; i < len; ++i) best[0] = better(src[i], best[0]) ? src[i] : best[0];
    for (int k = 1; k < lanes; ++k) best[0] = better(best[k], best[0]) ? best[k] : best[0];
    *result = best[0];
    return ippStsNoErr;
}

// Both at once, for floats. A comparison with what isn't a number is never better.
static IppStatus MinMax(const Ipp32f* src, int len, Ipp32f* min, Ipp32f* max) {
    if (const IppStatus status = Check(len, src, min, max)) return status;
    constexpr int Vectors = 4;
    __m128 low[Vectors], high[Vectors];
    std::fill_n(low, Vectors, _mm_set1_ps(src[0]));
    std::fill_n(high, Vectors, _mm_set1_ps(src[0]));
    int i = 0;
    for (; i + 4 * Vectors <= len; i += 4 * Vectors)
        for (int k = 0; k < Vectors; ++k) {
            const __m128 x = _mm_loadu_ps(src + i + 4 * k);
            low[k] = _mm_min_ps(x, low[k]);
            high[k] = _mm_max_ps(x, high[k]);
        }
    float lows[4 * Vectors], highs[4 * Vectors];
    std::memcpy(lows, low, sizeof lows);
    std::memcpy(highs, high, sizeof highs);
    for (int k = 0; k < 4 * Vectors; ++k) {
        lows[0] = lows[k] < lows[0] ? lows[k] : lows[0];
        highs[0] = highs[k] > highs[0] ? highs[k] : highs[0];
    }
    for (; i < len; ++i) {
        lows[0] = src[i] < lows[0] ? src[i] : lows[0];
        highs[0] = src[i] > highs[0] ? src[i] : highs[0];
    }
    *min = lows[0];
    *max = highs[0];
    return ippStsNoErr;
}

template <class T>
static IppStatus Max(const T* src, int len, T* max) {
    return Extreme(src, len, max, [](T a, T b) { return a > b; });
}
template <class T>
static IppStatus Min(const T* src, int len, T* min) {
    return Extreme(src, len, min, [](T a, T b) { return a < b; });
}
template <class T>
static IppStatus MinMax(const T* src, int len, T* min, T* max) {
    if (const IppStatus status = Check(len, src, min, max)) return status;
    // In pieces that stay in the cache between the two passes.
    constexpr int piece = 4096;
    T low = src[0], high = src[0];
    for (int i = 0; i < len; i += piece) {
        T pieceLow, pieceHigh;
        Min(src + i, std::min(piece, len - i), &pieceLow);
        Max(src + i, std::min(piece, len - i), &pieceHigh);
        low = pieceLow < low ? pieceLow : low;
        high = pieceHigh > high ? pieceHigh : high;
    }
    *min = low;
    *max = high;
    return ippStsNoErr;
}
// The magnitude of the smallest integer saturates.
template <class T>
static IppStatus MaxAbs(const T* src, int len, T* max) {
    T low, high;
    if (const IppStatus status = MinMax(src, len, &low, &high)) return status;
    if (!max) return ippStsNullPtrErr;
    *max = T(std::min<int64_t>(std::max(-int64_t(low), int64_t(high)), std::numeric_limits<T>::max()));
    return ippStsNoErr;
}
template <class T>
static IppStatus MinAbs(const T* src, int len, T* min) {
    if (const IppStatus status = Check(len, src, min)) return status;
    int64_t least = std::numeric_limits<T>::max();
    for (int i = 0; i < len; ++i) least = std::min(least, std::abs(int64_t(src[i])));
    *min = T(least);
    return ippStsNoErr;
}

#define EXTREMES(suffix, T)                                                \
    IppStatus ippsMax_##suffix(const T* src, int len, T* max) {            \
        return Max(src, len, max);                                         \
    }                                                                      \
    IppStatus ippsMin_##suffix(const T* src, int len, T* min) {            \
        return Min(src, len, min);                                         \
    }                                                                      \
    IppStatus ippsMinMax_##suffix(const T* src, int len, T* min, T* max) { \
        return MinMax(src, len, min, max);                                 \
    }
EXTREMES(16s, Ipp16s)
EXTREMES(32s, Ipp32s)
EXTREMES(64f, Ipp64f)
IppStatus ippsMinMax_32f(const Ipp32f* src, int len, Ipp32f* min, Ipp32f* max) {
    return MinMax(src, len, min, max);
}
IppStatus ippsMin_32f(const Ipp32f* src, int len, Ipp32f* min) {
    Ipp32f max;
    return MinMax(src, len, min, &max);
}
IppStatus ippsMax_32f(const Ipp32f* src, int len, Ipp32f* max) {
    Ipp32f min;
    return MinMax(src, len, &min, max);
}
IppStatus ippsMinMax_8u(const Ipp8u* src, int len, Ipp8u* min, Ipp8u* max) {
    return MinMax(src, len, min, max);
}
IppStatus ippsMinMax_16u(const Ipp16u* src, int len, Ipp16u* min, Ipp16u* max) {
    return MinMax(src, len, min, max);
}
IppStatus ippsMinMax_32u(const Ipp32u* src, int len, Ipp32u* min, Ipp32u* max) {
    return MinMax(src, len, min, max);
}
IppStatus ippsMinAbs_16s(const Ipp16s* src, int len, Ipp16s* min) {
    return MinAbs(src, len, min);
}
IppStatus ippsMinAbs_32s(const Ipp32s* src, int len, Ipp32s* min) {
    return MinAbs(src, len, min);
}
IppStatus ippsMaxAbs_16s(const Ipp16s* src, int len, Ipp16s* max) {
    return MaxAbs(src, len, max);
}
IppStatus ippsMaxAbs_32s(const Ipp32s* src, int len, Ipp32s* max) {
    return MaxAbs(src, len, max);
}

// Summed in doubles whatever the hint says: it costs next to nothing.
template <class T>
static IppStatus Sum(const T* src, int len, T* sum) {
    if (const IppStatus status = Check(len, src, sum)) return status;
    double part[8] = {};
    int i = 0;
    for (; i + 8 <= len; i += 8)
        for (int k = 0; k < 8; ++k) part[k] += double(src[i + k]);
    for (; i < len; ++i) part[0] += double(src[i]);
    *sum = T(((part[0] + part[1]) + (part[2] + part[3])) + ((part[4] + part[5]) + (part[6] + part[7])));
    return ippStsNoErr;
}
IppStatus ippsSum_32f(const Ipp32f* src, int len, Ipp32f* sum, IppHintAlgorithm) {
    return Sum(src, len, sum);
}
IppStatus ippsSum_64f(const Ipp64f* src, int len, Ipp64f* sum) {
    return Sum(src, len, sum);
}
