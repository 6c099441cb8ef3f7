/*
 * Implements the block routines with SSE2, four lanes at a time, and finishes what doesn't fill a
 * step value by value. Transform and Fold carry the loops for operations on single values and on
 * frames, so most arithmetic routines only supply a lambda. The others rearrange channels, convert
 * samples or search for levels with loops of their own. The resampling defaults are the only state
 * shared between calls.
 */
#include "dsp/SoundProcs.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "vcl/SysUtils.h"

int DefaultResampleQuality = 4;
int DefaultResampleTaps = ResampleQualityTaps[4 - 1];

void SetDefaultResampleQuality(int quality) {
    // Out of range values go to the nearest end: 0 becomes 1 and 11 becomes 10. Quality and taps
    // are set together because the second is derived from the first; quality 4 means 12 taps.
    DefaultResampleQuality = std::clamp(quality, 1, int(std::size(ResampleQualityTaps)));
    DefaultResampleTaps = ResampleQualityTaps[DefaultResampleQuality - 1];
}

namespace {

// dst[i] = op(src[i], dst[i]), sixteen values a step. The rest goes through the same operation in one lane, so that
// results don't depend on where a value lies in its block.
template <class Op>
inline void Transform(const float* src, float* dst, int count, Op op) {
    // All sixteen results are computed before the first store, so src and dst may be the same
    // block. Of 21 values one step takes sixteen and the single lane the other five.
    int i = 0;
    for (; i + 16 <= count; i += 16) {
        const __m128 a = op(_mm_loadu_ps(src + i), _mm_loadu_ps(dst + i));
        const __m128 b = op(_mm_loadu_ps(src + i + 4), _mm_loadu_ps(dst + i + 4));
        const __m128 c = op(_mm_loadu_ps(src + i + 8), _mm_loadu_ps(dst + i + 8));
        const __m128 d = op(_mm_loadu_ps(src + i + 12), _mm_loadu_ps(dst + i + 12));
        _mm_storeu_ps(dst + i, a);
        _mm_storeu_ps(dst + i + 4, b);
        _mm_storeu_ps(dst + i + 8, c);
        _mm_storeu_ps(dst + i + 12, d);
    }
    for (; i < count; i++) _mm_store_ss(dst + i, op(_mm_load_ss(src + i), _mm_load_ss(dst + i)));
}

// Clears the sign bit only, so a NaN stays a NaN.
inline __m128 Magnitude(__m128 x) {
    return _mm_and_ps(x, _mm_castsi128_ps(_mm_set1_epi32(0x7FFFFFFF)));
}
// From L0 R0 L1 R1 and L2 R2 L3 R3 this takes L0 L1 L2 L3, and Odds takes the right values.
inline __m128 Evens(__m128 a, __m128 b) {
    return _mm_shuffle_ps(a, b, _MM_SHUFFLE(2, 0, 2, 0));
}
inline __m128 Odds(__m128 a, __m128 b) {
    return _mm_shuffle_ps(a, b, _MM_SHUFFLE(3, 1, 3, 1));
}

// dst[i] = op(left, right) of frame i. In place is safe: the values written lie before those still to be read.
template <class Op>
inline void Fold(const float* src, float* dst, int frames, Op op) {
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
        const __m128 a = _mm_loadu_ps(src + 2 * i), b = _mm_loadu_ps(src + 2 * i + 4);
        _mm_storeu_ps(dst + i, op(Evens(a, b), Odds(a, b)));
    }
    for (; i < frames; i++) _mm_store_ss(dst + i, op(_mm_load_ss(src + 2 * i), _mm_load_ss(src + 2 * i + 1)));
}

}  // namespace

void AddScaled(const float* src, float* dst, int count, float gain) {
    const __m128 g = _mm_set1_ps(gain);
    Transform(src, dst, count, [g](__m128 s, __m128 d) { return _mm_add_ps(d, _mm_mul_ps(s, g)); });
}

void CopyScaled(const float* src, float* dst, int count, float gain) {
    const __m128 g = _mm_set1_ps(gain);
    Transform(src, dst, count, [g](__m128 s, __m128) { return _mm_mul_ps(s, g); });
}

void AddStereoFrames(const float* src, float* dst, int frames) {
    Transform(src, dst, 2 * frames, [](__m128 s, __m128 d) { return _mm_add_ps(s, d); });
}

void ApplyGainCurveStereo(const float* src, float* dst, const float* gains, int frames) {
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
        const __m128 g = _mm_loadu_ps(gains + i);
        const __m128 a = _mm_loadu_ps(src + 2 * i), b = _mm_loadu_ps(src + 2 * i + 4);
        // Doubling g0 g1 g2 g3 gives g0 g0 g1 g1 here and g2 g2 g3 g3 below, one gain for both
        // channels of a frame.
        _mm_storeu_ps(dst + 2 * i, _mm_mul_ps(a, _mm_unpacklo_ps(g, g)));
        _mm_storeu_ps(dst + 2 * i + 4, _mm_mul_ps(b, _mm_unpackhi_ps(g, g)));
    }
    for (; i < frames; i++) {
        dst[2 * i] = src[2 * i] * gains[i];
        dst[2 * i + 1] = src[2 * i + 1] * gains[i];
    }
}

void StereoToMonoScaled(const float* src, float* dst, int frames, float gain) {
    const __m128 g = _mm_set1_ps(gain);
    Fold(src, dst, frames, [g](__m128 left, __m128 right) { return _mm_mul_ps(_mm_add_ps(left, right), g); });
}

void MonoToStereoInPlace(float* buffer, int frames) {
    // Runs from the end, since the output is twice as long and would overwrite mono values still
    // to be read. With 6 frames the first step reads values 2 to 5 and writes 4 to 11; frames 1
    // and 0 follow singly.
    int i = frames;
    for (; i >= 4; i -= 4) {
        const __m128 x = _mm_loadu_ps(buffer + i - 4);
        _mm_storeu_ps(buffer + 2 * i - 4, _mm_unpackhi_ps(x, x));
        _mm_storeu_ps(buffer + 2 * i - 8, _mm_unpacklo_ps(x, x));
    }
    while (--i >= 0) buffer[2 * i] = buffer[2 * i + 1] = buffer[i];
}

void TSplitStereoBuffer::Alloc(int frames) {
    // A new allocation replaces the former one, so pointers copied from Left or Right before are
    // no longer valid. Right starts directly behind Left, without any padding for alignment.
    Memory = std::make_unique<float[]>(2 * size_t(frames));
    Left = Memory.get();
    Right = Left + frames;
}

void TSplitStereoBuffer::Free() {
    Memory.reset();
    Left = Right = nullptr;
}

void SplitInt16Stereo(const int16_t* src, const TSplitStereoBuffer& pair, int frames, float scale) {
    const __m128 factor = _mm_set1_ps(scale);
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
        const __m128i x = _mm_loadu_si128(reinterpret_cast<const __m128i*>(src + 2 * i));
        // Each 32-bit lane holds left in its low half and right in its high half. Shifting left up
        // and down again extends its sign: 0x0005FFFE gives left -2 and right 5.
        const __m128i left = _mm_srai_epi32(_mm_slli_epi32(x, 16), 16), right = _mm_srai_epi32(x, 16);
        _mm_storeu_ps(pair.Left + i, _mm_mul_ps(_mm_cvtepi32_ps(left), factor));
        _mm_storeu_ps(pair.Right + i, _mm_mul_ps(_mm_cvtepi32_ps(right), factor));
    }
    for (; i < frames; i++) {
        pair.Left[i] = src[2 * i] * scale;
        pair.Right[i] = src[2 * i + 1] * scale;
    }
}

void SplitStereo32(const float* src, const TSplitStereoBuffer& pair, int frames) {
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
        const __m128 a = _mm_loadu_ps(src + 2 * i), b = _mm_loadu_ps(src + 2 * i + 4);
        _mm_storeu_ps(pair.Left + i, Evens(a, b));
        _mm_storeu_ps(pair.Right + i, Odds(a, b));
    }
    for (; i < frames; i++) {
        pair.Left[i] = src[2 * i];
        pair.Right[i] = src[2 * i + 1];
    }
}

void JoinStereo32(const TSplitStereoBuffer& pair, float* dst, int frames) {
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
        const __m128 left = _mm_loadu_ps(pair.Left + i), right = _mm_loadu_ps(pair.Right + i);
        _mm_storeu_ps(dst + 2 * i, _mm_unpacklo_ps(left, right));
        _mm_storeu_ps(dst + 2 * i + 4, _mm_unpackhi_ps(left, right));
    }
    for (; i < frames; i++) {
        dst[2 * i] = pair.Left[i];
        dst[2 * i + 1] = pair.Right[i];
    }
}

void FloatToInt16Block(const float* src, int16_t* dst, int count, float scale) {
    const __m128 factor = _mm_set1_ps(scale);
    int i = 0;
    for (; i + 8 <= count; i += 8) {
        // The conversion follows the current SSE rounding mode, by default to nearest with ties to
        // even: 2.5 becomes 2 and 3.5 becomes 4. The pack below then saturates, so 40000 ends as
        // 32767.
        const __m128i a = _mm_cvtps_epi32(_mm_mul_ps(_mm_loadu_ps(src + i), factor));
        const __m128i b = _mm_cvtps_epi32(_mm_mul_ps(_mm_loadu_ps(src + i + 4), factor));
        _mm_storeu_si128(reinterpret_cast<__m128i*>(dst + i), _mm_packs_epi32(a, b));
    }
    // Uses the same conversion and the bounds of the saturating pack, so that the last values
    // round like those in full steps.
    for (; i < count; i++) dst[i] = int16_t(std::clamp(_mm_cvtss_si32(_mm_set_ss(src[i] * scale)), -32768, 32767));
}

void Int16ToFloatBlock(const int16_t* src, float* dst, int count, float scale) {
    const __m128 factor = _mm_set1_ps(scale);
    int i = 0;
    for (; i + 8 <= count; i += 8) {
        const __m128i x = _mm_loadu_si128(reinterpret_cast<const __m128i*>(src + i));
        // Each sample is doubled into both halves of a lane; the arithmetic shift then leaves it
        // as a sign-extended 32-bit integer.
        const __m128i low = _mm_srai_epi32(_mm_unpacklo_epi16(x, x), 16);
        const __m128i high = _mm_srai_epi32(_mm_unpackhi_epi16(x, x), 16);
        _mm_storeu_ps(dst + i, _mm_mul_ps(_mm_cvtepi32_ps(low), factor));
        _mm_storeu_ps(dst + i + 4, _mm_mul_ps(_mm_cvtepi32_ps(high), factor));
    }
    for (; i < count; i++) dst[i] = src[i] * scale;
}

void PeakAbs(const float* src, int count, float& peak) {
    __m128 a = _mm_setzero_ps(), b = a, c = a, d = a;
    int i = 0;
    for (; i + 16 <= count; i += 16) {
        // The running maximum must be the second operand: max returns that one when either is a
        // NaN, so NaNs are passed over instead of wiping out the peak.
        a = _mm_max_ps(Magnitude(_mm_loadu_ps(src + i)), a);
        b = _mm_max_ps(Magnitude(_mm_loadu_ps(src + i + 4)), b);
        c = _mm_max_ps(Magnitude(_mm_loadu_ps(src + i + 8)), c);
        d = _mm_max_ps(Magnitude(_mm_loadu_ps(src + i + 12)), d);
    }
    // The upper lanes of the loaded value are 0 and leave those of a alone.
    for (; i < count; i++) a = _mm_max_ps(Magnitude(_mm_load_ss(src + i)), a);
    a = _mm_max_ps(_mm_max_ps(a, b), _mm_max_ps(c, d));
    // Folds the four lanes to two and then to one. Peak is overwritten, not combined with what it
    // held before.
    a = _mm_max_ps(a, _mm_movehl_ps(a, a));
    peak = _mm_cvtss_f32(_mm_max_ss(a, _mm_shuffle_ps(a, a, 1)));
}

void PeakAbsStereo(const float* src, float* dst, int frames) {
    Fold(src, dst, frames, [](__m128 left, __m128 right) { return _mm_max_ps(Magnitude(left), Magnitude(right)); });
}

bool IsSilentBlock(const float* src, int count, float threshold) {
    // Floats that aren't negative sort like their bit patterns: 0.5 is 0x3F000000 and 1 is
    // 0x3F800000. A NaN's magnitude lies above infinity in this order and so counts as loud, while
    // a value equal to the threshold is still silent.
    const __m128i limit = _mm_set1_epi32(std::bit_cast<int32_t>(threshold));
    const auto louder = [limit](__m128 x) { return _mm_cmpgt_epi32(_mm_castps_si128(Magnitude(x)), limit); };
    int i = 0;
    for (; i + 16 <= count; i += 16) {
        const __m128i a = _mm_or_si128(louder(_mm_loadu_ps(src + i)), louder(_mm_loadu_ps(src + i + 4)));
        const __m128i b = _mm_or_si128(louder(_mm_loadu_ps(src + i + 8)), louder(_mm_loadu_ps(src + i + 12)));
        if (_mm_movemask_epi8(_mm_or_si128(a, b))) return false;
    }
    for (; i < count; i++)
        if (_mm_movemask_epi8(louder(_mm_load_ss(src + i)))) return false;
    return true;
}

void MinBlock(const float* src, float* dst, int count) {
    // When either side is a NaN, min gives its second operand, so dst keeps what it had.
    Transform(src, dst, count, [](__m128 s, __m128 d) { return _mm_min_ps(s, d); });
}

void ClipAbsBlock(float* buffer, int count, float max) {
    const __m128 limit = _mm_set1_ps(max), signs = _mm_set1_ps(-0.0f);
    Transform(buffer, buffer, count, [=](__m128 x, __m128) {
        // Limits the magnitude and puts the sign back: with a max of 1, -3 becomes -1. The limit
        // is the second operand, so a NaN comes out as max with its own sign.
        return _mm_or_ps(_mm_and_ps(x, signs), _mm_min_ps(_mm_andnot_ps(signs, x), limit));
    });
}

bool IsAllNumbers(const float* src, int64_t count) {
    constexpr int32_t exponent = 0x7F800000;
    constexpr int64_t block = 65536;
    for (int64_t first = 0; first < count; first += block) {
        // Infinities and NaNs are exactly the floats with all exponent bits set, so the masked
        // maximum reaches that pattern only if one is present. It is tested after each block of
        // 65536 values, which ends the search early in long buffers; an empty one passes.
        int32_t highest = 0;
        for (int64_t i = first; i < std::min(first + block, count); ++i)
            highest = std::max(highest, std::bit_cast<int32_t>(src[i]) & exponent);
        if (highest == exponent) return false;
    }
    return true;
}

void SilenceBeyond(float* buffer, int64_t count, float max) {
    // The comparison fails for a NaN too, which therefore becomes 0, as does a magnitude of
    // exactly max.
    for (int64_t i = 0; i < count; ++i) buffer[i] = std::fabs(buffer[i]) < max ? buffer[i] : 0;
}

void FlushDenormals64(double* buffer, int count) {
    // A NaN fails both comparisons and stays.
    for (int i = 0; i < count; i++)
        if (buffer[i] < DenormalThreshold && buffer[i] > -DenormalThreshold) buffer[i] = 0;
}

void TFixedPos::SetStep(double step) {
    // Splitting one 64-bit number rounds the whole part down and keeps the fraction positive:
    // -0.25 becomes position -1 and fraction 0xC0000000, which is 0.75. AdvanceBy joins the halves
    // again, so steps backwards need no case of their own. The whole part must fit into 32 bits.
    const int64_t fixed = Round64(step * 4294967296.0);
    StepPosition = int32_t(fixed >> 32);
    StepFraction = uint32_t(fixed);
}
