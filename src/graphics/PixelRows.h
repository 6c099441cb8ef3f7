#pragma once
// The inner loops of all painting: plain rows of pixels, which know nothing of bitmaps and clipping.
//
// A 32-bit pixel is four bytes: blue, green, red, alpha. All four go through the same arithmetic; its truncation is
// part of the result. Counts are pixels and may be 0, pitches are bytes and may be negative. Source and destination may
// be the same, but must not overlap otherwise.
#include <array>
#include <cstdint>

#include "graphics/Pixels.h"

using TLanes = std::array<uint16_t, 4>;  // one value per channel: blue, green, red, alpha
using TPattern = std::array<TPixel, 4>;  // pixel k of a row takes entry k mod 4

// ---- Source over destination, several rows. s: source byte, d: destination byte, a: the source pixel's alpha.
// d = s + (d + 1) * (255 - a) / 256; the source is premultiplied.
void BlendPremulRow32(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch);
// The same with the source (and its alpha) * alpha / 256 first.
void BlendPremulRow32Alpha(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch,
                           int alpha);
// From the destination (factor 0) to the source (256), whatever the pixels' alpha.
void LerpRow32(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch, int factor);

void CopyRows32(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch);
void FillRows32(uint8_t* dst, uint32_t value, int width, int height, int64_t pitch);

// ---- One row
void ScaleRow32(const uint8_t* src, uint8_t* dst, int count, uint16_t factor);                      // s * factor / 256
void TintRow32(const uint8_t* src, uint8_t* dst, int count, const TLanes& add, const TLanes& mul);  // (s*mul+add)/256
void TintRow24(const uint8_t* src, uint8_t* dst, int count, const TLanes& add, const TLanes& mul);  // s*mul/256 + add
void AddPatternRow32(const uint8_t* src, uint8_t* dst, int count, const TPattern& pattern);
void SubPatternRow32(const uint8_t* src, uint8_t* dst, int count, const TPattern& pattern);
void FillPatternRow32(const TPattern& pattern, uint8_t* dst, int count);
void AddGrayRow32(const uint8_t* src, uint8_t* dst, int count, const int32_t* values);  // values: one per pixel
// s * weight / 16384 + add / 64. Weights: one per pixel; add: lanes for pixel k mod 4.
void WeightedColorRow32(const uint8_t* src, uint8_t* dst, int count, const float* weights,
                        const std::array<TLanes, 4>& add);
inline void FillDWords(uint8_t* dst, uint32_t value, int count) {
    FillRows32(dst, value, count, 1, 0);
}
// first * a + second * b, to the nearest; a and b: 0 to 65536 for 0 to 1.
void MixRow32(const uint8_t* first, const uint8_t* second, uint8_t* dst, int count, int a, int b);
void FillStrided32(uint8_t* dst, uint32_t value, int count, int64_t stride);  // a column

// ---- One colour with an alpha of 0..256 for each pixel, limited to that range. Channels: which bytes change.
void CoverRow32(uint8_t* dst, const int32_t* alphas, int count, TPixel color, TPixel channels);  // blends
void AddCoverRow32(uint8_t* dst, const int32_t* alphas, int count, TPixel color);                // adds color*alpha
void SubCoverRow32(uint8_t* dst, const int32_t* alphas, int count, TPixel color);
void CoverColumn32(uint8_t* dst, const int32_t* alphas, int count, TPixel color, int64_t stride);
