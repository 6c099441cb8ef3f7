/*
 * Sends each row operation to the table of functions chosen for this processor, and holds the few
 * loops that exist only once. Callers see plain functions; those with a table entry just pass
 * their arguments on. Tinting of 24-bit rows and the two column functions don't go through the
 * table, as they work on single bytes or on pixels that don't lie side by side.
 */
#include "graphics/PixelRows.h"

#include <algorithm>
#include <cstring>

#include "graphics/PixelRowsTable.h"

// Chosen once, when the program's static objects are set up. The AVX2 table is taken only if the
// processor has both AVX2 and FMA; with either one missing it is the SSE2 table.
static const TPixelRows& rows = (__builtin_cpu_init(), __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma"))
                                    ? PixelRowsAVX2
                                    : PixelRowsSSE2;

void BlendPremulRow32(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch) {
    rows.BlendPremulRow32(src, dst, width, height, srcPitch, dstPitch);
}
void BlendPremulRow32Alpha(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch,
                           int alpha) {
    rows.BlendPremulRow32Alpha(src, dst, width, height, srcPitch, dstPitch, alpha);
}
void LerpRow32(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch,
               int factor) {
    rows.LerpRow32(src, dst, width, height, srcPitch, dstPitch, factor);
}
void ScaleRow32(const uint8_t* src, uint8_t* dst, int count, uint16_t factor) {
    rows.ScaleRow32(src, dst, count, factor);
}
void TintRow32(const uint8_t* src, uint8_t* dst, int count, const TLanes& add, const TLanes& mul) {
    rows.TintRow32(src, dst, count, add, mul);
}
void AddPatternRow32(const uint8_t* src, uint8_t* dst, int count, const TPattern& pattern) {
    rows.AddPatternRow32(src, dst, count, pattern);
}
void SubPatternRow32(const uint8_t* src, uint8_t* dst, int count, const TPattern& pattern) {
    rows.SubPatternRow32(src, dst, count, pattern);
}
void FillPatternRow32(const TPattern& pattern, uint8_t* dst, int count) {
    rows.FillPatternRow32(pattern, dst, count);
}
void AddGrayRow32(const uint8_t* src, uint8_t* dst, int count, const int32_t* values) {
    rows.AddGrayRow32(src, dst, count, values);
}
void WeightedColorRow32(const uint8_t* src, uint8_t* dst, int count, const float* weights,
                        const std::array<TLanes, 4>& add) {
    rows.WeightedColorRow32(src, dst, count, weights, add);
}
void MixRow32(const uint8_t* first, const uint8_t* second, uint8_t* dst, int count, int a, int b) {
    rows.MixRow32(first, second, dst, count, a, b);
}
void CoverRow32(uint8_t* dst, const int32_t* alphas, int count, TPixel color, TPixel channels) {
    rows.CoverRow32(dst, alphas, count, color, channels);
}
void AddCoverRow32(uint8_t* dst, const int32_t* alphas, int count, TPixel color) {
    rows.AddCoverRow32(dst, alphas, count, color);
}
void SubCoverRow32(uint8_t* dst, const int32_t* alphas, int count, TPixel color) {
    rows.SubCoverRow32(dst, alphas, count, color);
}

// Here add counts whole byte steps, where TintRow32 counts 256ths: 200 with mul 128 and add 10
// gives 100 + 10 = 110, and TintRow32 needs add 2560 for the same. The fourth lane of add and mul
// is ignored.
void TintRow24(const uint8_t* src, uint8_t* dst, int count, const TLanes& add, const TLanes& mul) {
    for (int i = 0; i < count; ++i)
        for (size_t c = 0; c < 3; ++c, ++src, ++dst) *dst = uint8_t(std::min(255, (*src * mul[c] >> 8) + add[c]));
}
void CopyRows32(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch) {
    rows.CopyRows32(src, dst, width, height, srcPitch, dstPitch);
}
void FillRows32(uint8_t* dst, uint32_t value, int width, int height, int64_t pitch) {
    rows.FillRows32(dst, value, width, height, pitch);
}
void FillStrided32(uint8_t* dst, uint32_t value, int count, int64_t stride) {
    // The stride is in bytes and may be negative; memcpy makes no demand on the alignment of dst.
    for (; count > 0; --count, dst += stride) std::memcpy(dst, &value, sizeof value);
}

void CoverColumn32(uint8_t* dst, const int32_t* alphas, int count, TPixel color, int64_t stride) {
    const __m128i c = ColorToLanes(color.Value), full = _mm_set1_epi16(256);
    for (int i = 0; i < count; ++i, dst += stride) {
        const int alpha = std::clamp(alphas[i], 0, 256);
        // Alpha 0 would give back the same pixel, so the work is saved.
        if (alpha == 0) continue;
        uint32_t pixel;
        std::memcpy(&pixel, dst, sizeof pixel);
        const __m128i a = _mm_set1_epi16(short(alpha));
        // The weights add up to 256, so a lane reaches at most 255 * 256 = 65280 and fits 16 bits
        // without a sign. Destination 100, colour 200 and alpha 64 give (100 * 192 + 200 * 64) /
        // 256 = 125; alpha 256 gives exactly the colour.
        const __m128i sum =
            _mm_add_epi16(_mm_mullo_epi16(ColorToLanes(pixel), _mm_sub_epi16(full, a)), _mm_mullo_epi16(c, a));
        pixel = LanesToColor(_mm_srli_epi16(sum, 8));
        std::memcpy(dst, &pixel, sizeof pixel);
    }
}
