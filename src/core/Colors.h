#pragma once
// Colour arithmetic: the shades, tints and blends from which the user interface derives its look.
//
// A colour holds red in its lowest byte, then green, blue and a top byte (alpha, or 0). The routines that painting
// calls for every pixel work on all four bytes at once; their truncation is part of the result.
#include <emmintrin.h>

#include "vcl/Types.h"

constexpr int ColorRed(TColor c) {
    return c & 255;
}
constexpr int ColorGreen(TColor c) {
    return c >> 8 & 255;
}
constexpr int ColorBlue(TColor c) {
    return c >> 16 & 255;
}
constexpr TColor MakeColor(int red, int green, int blue, int top = 0) {
    return TColor(red) | TColor(green) << 8 | TColor(blue) << 16 | TColor(top) << 24;
}

// ---- Luminance
constexpr int Luma16(TColor c) {
    return ColorRed(c) * 19595 + ColorGreen(c) * 38470 + ColorBlue(c) * 7471;
}
constexpr int ColorLuma(TColor c) {
    return Luma16(c) >> 16;
}  // 0..255

// ---- Colours as four 16-bit lanes
inline __m128i ColorToLanes(TColor c) {
    return _mm_unpacklo_epi8(_mm_cvtsi32_si128(int(c)), _mm_setzero_si128());
}
inline TColor LanesToColor(__m128i lanes) {
    return TColor(_mm_cvtsi128_si32(_mm_packus_epi16(lanes, lanes)));
}
inline __m128i RGBLanes(int value) {
    return _mm_setr_epi16(value, value, value, 0, 0, 0, 0, 0);
}

// Adds Amount to red, green and blue; the top byte stays.
inline TColor BrightenColor(TColor c, int amount) {
    return LanesToColor(_mm_adds_epi16(ColorToLanes(c), RGBLanes(int16_t(amount))));
}
// Each byte * factor / 256 as a lane; factor up to 32767.
inline __m128i ScaleLanes(TColor c, __m128i factors) {
    return _mm_mulhi_epu16(_mm_slli_epi16(ColorToLanes(c), 8), factors);
}
inline TColor ScaleColorAndAlpha(TColor c, int factor) {
    return LanesToColor(ScaleLanes(c, _mm_set1_epi16(factor)));
}
inline TColor ScaleColor(TColor c, int factor) {
    return (ScaleColorAndAlpha(c, factor) & 0xFFFFFF) | (c & 0xFF000000);
}
// The same without packing, for sums over several colours: four 16-bit values, red lowest.
inline uint64_t ScaleColorToWords(TColor c, int factor) {
    return uint64_t(_mm_cvtsi128_si64(ScaleLanes(c, _mm_set1_epi16(factor))));
}
inline uint64_t MulColorToWords(TColor c, int factor) {  // the low 16 bits of each byte * factor
    return uint64_t(_mm_cvtsi128_si64(_mm_mullo_epi16(ColorToLanes(c), _mm_set1_epi16(factor))));
}
// From B (Amount 0) to A (256), up to 2047; the top byte is B's.
inline TColor BlendColor(TColor a, TColor b, int amount) {
    const __m128i from = ColorToLanes(b);
    const __m128i distance = _mm_slli_epi16(_mm_sub_epi16(ColorToLanes(a), from), 4);
    return LanesToColor(_mm_add_epi16(from, _mm_mulhi_epi16(distance, RGBLanes(amount * 16))));
}

// ---- Channel by channel
TColor AddColorsCentered(TColor a, TColor b);   // a + b - 128; top byte 0
TColor AddColorsSaturated(TColor a, TColor b);  // a + b; top byte 0
TColor MultiplyColors(TColor a, TColor b);      // a * b / 128; the top byte is A's

// ---- Shades
// A darker and a lighter variant; bright colours get a larger spread. Returns the spread; Amount is at most 128.
float MakeShadePair(TColor c, TColor& dark, TColor& light, int amount);
void MakeShadePair2(TColor c, TColor& dark, TColor& light, int darkAmount, int lightAmount);

struct TShadePair {
    TColor Base = 0, Dark = 0, Light = 0;
    float Amount = 0;

    void Init(TColor color, int amount);
    TColor Shade(float factor) const;  // from Dark (-1) to Light (1)
};

// C darkened to the darker of two targets: its own luminance less A/256 of it, Ref's less B/256 of that. Opaque.
TColor ShadeColorOpaque(TColor c, TColor ref, int a, int b);
// C with Scale/256 of Target's luminance.
TColor MatchColorLuma(TColor target, TColor c, int scale);

// ---- Hue, lightness, saturation, all 0..1
void RGBToHLS(float r, float g, float b, float& h, float& l, float& s);
void HLSToRGB(float h, float l, float s, float& r, float& g, float& b);
void ColorToHLS(TColor c, float& h, float& l, float& s);
TColor HLSToColor(float h, float l, float s);
// Tint's hue at Base's lightness, with Tint's saturation but at most Limit.
TColor TintColorHLS(TColor base, TColor tint, float limit);
