// Conversion between number formats.
#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "loops.h"

namespace {

// Callers pass -scale, so a positive scale divides: scale 3 gives 2^-3 = 0.125, without rounding.
double PowerOfTwo(int exponent) {
    return std::ldexp(1.0, exponent);
}

// Three bytes, lowest first.
int Load24(const Ipp8u* bytes) {
    // The inner shifts put the last byte at bits 16 to 23; the outer pair copies bit 23 over the
    // top byte as the sign. Bytes 00 00 80 make 0x800000, then 0x80000000, then -8388608.
    return int(bytes[0] | bytes[1] << 8 | unsigned(bytes[2]) << 24 >> 8) << 8 >> 8;
}
// Drops the top byte, so callers saturate to 24 bits first. -2 is stored as FE FF FF.
void Store24(int value, Ipp8u* bytes) {
    bytes[0] = Ipp8u(value);
    bytes[1] = Ipp8u(value >> 8);
    bytes[2] = Ipp8u(value >> 16);
}

// Callers clamp the value first: the sum with magic rounds properly for magnitudes up to about
// 2^51, and the cast at the end needs a value that int64_t can hold. Rounding towards zero is that
// cast alone.
template <IppRoundMode mode>
inline double RoundTo(double value) {
    // Adding and taking away 1.5 * 2^52 leaves the nearest integer, ties to even, in the SSE unit's own mode.
    constexpr double magic = 6755399441055744.0;
    if constexpr (mode == ippRndNear) return (value + magic) - magic;
    // Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3. The constant is the double just
    // below 0.5; with 0.5 itself, 0.49999999999999994 would add up to 1 instead of being cut to 0.
    if constexpr (mode == ippRndFinancial) value += std::copysign(0.49999999999999994, value);
    return double(int64_t(value));
}

// Scales, rounds and saturates; not-a-number becomes the smallest value, as the processor has it.
template <IppRoundMode mode, class Int, class Float>
inline Int Saturate(Float value, double factor) {
    constexpr double low = std::numeric_limits<Int>::min(), high = std::numeric_limits<Int>::max();
    const double scaled = double(value) * factor;
    // Clamping comes before rounding. Both limits are integers, so rounding can't carry a value
    // past them: for 8 bits, 511 * 0.5 = 255.5 is cut to 255 first. A comparison with not-a-number
    // is false, which selects low.
    return Int(RoundTo<mode>(scaled >= low ? std::min(scaled, high) : low));
}

// The mode is chosen once, outside the loop, so each loop has its rounding compiled in. A mode
// without a case gives ippStsBadArgErr before src, dst or len are looked at.
template <class Float, class Int>
IppStatus ToInteger(const Float* src, Int* dst, int len, IppRoundMode mode, int scale) {
    const double factor = PowerOfTwo(-scale);
    switch (mode) {
        case ippRndZero:
            return ForEach(
                len, [=](int i) { dst[i] = Saturate<ippRndZero, Int>(src[i], factor); }, src, dst);
        case ippRndNear:
            return ForEach(
                len, [=](int i) { dst[i] = Saturate<ippRndNear, Int>(src[i], factor); }, src, dst);
        case ippRndFinancial:
            return ForEach(
                len, [=](int i) { dst[i] = Saturate<ippRndFinancial, Int>(src[i], factor); }, src, dst);
    }
    return ippStsBadArgErr;
}

template <class From, class To>
IppStatus Widen(const From* src, To* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = To(src[i]); }, src, dst);
}

// The integer becomes a Float first and is then multiplied in that type. With scale 15, 16384
// becomes 0.5.
template <class Int, class Float>
IppStatus ToFloat(const Int* src, Float* dst, int len, int scale) {
    const Float factor = Float(PowerOfTwo(-scale));
    return ForEach(
        len, [=](int i) { dst[i] = Float(src[i]) * factor; }, src, dst);
}

template <class From>
IppStatus To24(const From* src, Ipp8u* dst, int len, int scale) {
    const double factor = PowerOfTwo(-scale);
    return ForEach(
        len,
        [=](int i) {
            const double scaled = double(src[i]) * factor;
            // With scale 8, 2147483647 becomes 8388607.996. Without the upper limit it would round
            // to 8388608, whose three bytes read back as -8388608.
            Store24(int(RoundTo<ippRndNear>(scaled >= -8388608 ? std::min(scaled, 8388607.0) : -8388608)), dst + 3 * i);
        },
        src, dst);
}

// Four floats scaled, saturated and rounded to the nearest integers. Not-a-number becomes the smallest value here too.
inline __m128i RoundFour(const Ipp32f* src, float factor, float low, float high) {
    const __m128 scaled = _mm_mul_ps(_mm_loadu_ps(src), _mm_set1_ps(factor));
    // The order of operands matters: both intrinsics return the second one when either is
    // not-a-number, so min passes it on and max replaces it with low. With the operands of min
    // swapped it would end up as high. The conversion rounds in the SSE unit's current mode, by
    // default to nearest with ties to even.
    return _mm_cvtps_epi32(_mm_max_ps(_mm_min_ps(_mm_set1_ps(high), scaled), _mm_set1_ps(low)));
}

// A power of two that floats hold: then products are exact, as in the plain loops.
bool IsFloatScale(int scale) {
    return scale >= -100 && scale <= 100;
}

// How many values were converted; the plain loops take the rest.
int FloatsTo16(const Ipp32f* src, Ipp16s* dst, int len, float factor) {
    int i = 0;
    // Eight values fill one 16-byte store. With len 20 this returns 16 and leaves four.
    for (; i + 8 <= len; i += 8)
        _mm_storeu_si128(
            reinterpret_cast<__m128i*>(dst + i),
            _mm_packs_epi32(RoundFour(src + i, factor, -32768, 32767), RoundFour(src + i + 4, factor, -32768, 32767)));
    return i;
}

int FloatsTo24(const Ipp32f* src, Ipp8u* dst, int len, float factor) {
    const __m128i first = _mm_set1_epi64x(0xFFFFFF), second = _mm_set1_epi64x(0xFFFFFF000000);
    int i = 0;
    // At least one value is left for the plain loop: len 8 gives 4, since a second round would
    // need nine.
    for (; i + 5 <= len; i += 4) {  // the last store reaches two bytes into the next value
        const __m128i values = RoundFour(src + i, factor, -8388608, 8388607);
        // Each 64-bit half holds two integers. The first keeps its low 24 bits; the shift brings
        // the second from bit 32 down to bit 24, and the masks drop the sign bytes. That leaves
        // six packed bytes in each half.
        const __m128i pairs =
            _mm_or_si128(_mm_and_si128(values, first), _mm_and_si128(_mm_srli_epi64(values, 8), second));
        // Each store writes eight bytes, of which six count. Whatever is written next covers the
        // two spare ones, so the stores have to go upwards.
        _mm_storel_epi64(reinterpret_cast<__m128i*>(dst + 3 * i), pairs);
        _mm_storel_epi64(reinterpret_cast<__m128i*>(dst + 3 * i + 6), _mm_unpackhi_epi64(pairs, pairs));
    }
    return i;
}

}  // namespace

IppStatus ippsConvert_16s32f(const Ipp16s* src, Ipp32f* dst, int len) {
    return Widen(src, dst, len);
}
IppStatus ippsConvert_16s32s(const Ipp16s* src, Ipp32s* dst, int len) {
    return Widen(src, dst, len);
}
// Above 2^24 floats skip integers, so 16777217 becomes 16777216.
IppStatus ippsConvert_32s32f(const Ipp32s* src, Ipp32f* dst, int len) {
    return Widen(src, dst, len);
}
IppStatus ippsConvert_32s64f(const Ipp32s* src, Ipp64f* dst, int len) {
    return Widen(src, dst, len);
}
IppStatus ippsConvert_32f64f(const Ipp32f* src, Ipp64f* dst, int len) {
    return Widen(src, dst, len);
}
// Widen narrows here: its cast rounds each double to a float.
IppStatus ippsConvert_64f32f(const Ipp64f* src, Ipp32f* dst, int len) {
    return Widen(src, dst, len);
}

IppStatus ippsConvert_24s32s(const Ipp8u* src, Ipp32s* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Load24(src + 3 * i); }, src, dst);
}
// Every 24-bit integer has an exact float, so nothing is rounded.
IppStatus ippsConvert_24s32f(const Ipp8u* src, Ipp32f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32f(Load24(src + 3 * i)); }, src, dst);
}

IppStatus ippsConvert_16s32f_Sfs(const Ipp16s* src, Ipp32f* dst, int len, int scale) {
    return ToFloat(src, dst, len, scale);
}
IppStatus ippsConvert_16s64f_Sfs(const Ipp16s* src, Ipp64f* dst, int len, int scale) {
    return ToFloat(src, dst, len, scale);
}
IppStatus ippsConvert_32s32f_Sfs(const Ipp32s* src, Ipp32f* dst, int len, int scale) {
    return ToFloat(src, dst, len, scale);
}
IppStatus ippsConvert_32s64f_Sfs(const Ipp32s* src, Ipp64f* dst, int len, int scale) {
    return ToFloat(src, dst, len, scale);
}

// With scale 1, 5 becomes 2.5 and then 2, while 70000 becomes 35000 and then 32767.
IppStatus ippsConvert_32s16s_Sfs(const Ipp32s* src, Ipp16s* dst, int len, int scale) {
    return ToInteger(src, dst, len, ippRndNear, scale);
}
IppStatus ippsConvert_32s24s_Sfs(const Ipp32s* src, Ipp8u* dst, int len, int scale) {
    return To24(src, dst, len, scale);
}
IppStatus ippsConvert_32f24s_Sfs(const Ipp32f* src, Ipp8u* dst, int len, int scale) {
    // Checked up front, because FloatsTo24 reads and writes before To24 is reached.
    if (const IppStatus status = Check(len, src, dst)) return status;
    // Scales outside -100 to 100 leave done at 0, and To24 converts everything in double
    // precision.
    const int done = IsFloatScale(scale) ? FloatsTo24(src, dst, len, float(PowerOfTwo(-scale))) : 0;
    return done < len ? To24(src + done, dst + 3 * done, len - done, scale) : ippStsNoErr;
}
IppStatus ippsConvert_32f8u_Sfs(const Ipp32f* src, Ipp8u* dst, int len, IppRoundMode mode, int scale) {
    return ToInteger(src, dst, len, mode, scale);
}
IppStatus ippsConvert_32f16s_Sfs(const Ipp32f* src, Ipp16s* dst, int len, IppRoundMode mode, int scale) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    // The vector loop rounds to nearest, so the other modes go to ToInteger whole. With len 16 it
    // can take everything, and ToInteger isn't called.
    const bool isPlain = mode == ippRndNear && IsFloatScale(scale);
    const int done = isPlain ? FloatsTo16(src, dst, len, float(PowerOfTwo(-scale))) : 0;
    return done < len ? ToInteger(src + done, dst + done, len - done, mode, scale) : ippStsNoErr;
}
IppStatus ippsConvert_32f32s_Sfs(const Ipp32f* src, Ipp32s* dst, int len, IppRoundMode mode, int scale) {
    return ToInteger(src, dst, len, mode, scale);
}
IppStatus ippsConvert_64f32s_Sfs(const Ipp64f* src, Ipp32s* dst, int len, IppRoundMode mode, int scale) {
    return ToInteger(src, dst, len, mode, scale);
}

IppStatus ippsSwapBytes_16u(const Ipp16u* src, Ipp16u* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = __builtin_bswap16(src[i]); }, src, dst);
}
IppStatus ippsSwapBytes_32u(const Ipp32u* src, Ipp32u* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = __builtin_bswap32(src[i]); }, src, dst);
}
IppStatus ippsSwapBytes_24u(const Ipp8u* src, Ipp8u* dst, int len) {
    return ForEach(
        len,
        [=](int i) {
            // Both outer bytes are read before either is written, since ippsSwapBytes_24u_I passes
            // one array as src and dst.
            const Ipp8u first = src[3 * i], last = src[3 * i + 2];
            dst[3 * i + 1] = src[3 * i + 1];
            dst[3 * i] = last;
            dst[3 * i + 2] = first;
        },
        src, dst);
}
IppStatus ippsSwapBytes_16u_I(Ipp16u* srcDst, int len) {
    return ippsSwapBytes_16u(srcDst, srcDst, len);
}
IppStatus ippsSwapBytes_24u_I(Ipp8u* srcDst, int len) {
    return ippsSwapBytes_24u(srcDst, srcDst, len);
}
IppStatus ippsSwapBytes_32u_I(Ipp32u* srcDst, int len) {
    return ippsSwapBytes_32u(srcDst, srcDst, len);
}
