#pragma once
// How the anti-aliased shapes are drawn: row by row, four pixels at a time, from a function that says how strongly each
// pixel is covered. What follows is private to them.
#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "graphics/DIB.h"

using TFloats4 = __m128;  // four floats, for four neighbouring pixels; has the usual operators

inline TFloats4 Sqrt(TFloats4 v) {
    return _mm_sqrt_ps(v);
}
inline TFloats4 Min(TFloats4 v, float limit) {
    return _mm_min_ps(v, _mm_set1_ps(limit));
}
inline TFloats4 Max(TFloats4 v, float limit) {  // the limit for a NaN
    return _mm_max_ps(v, _mm_set1_ps(limit));
}
inline TFloats4 Abs(TFloats4 v) {
    return _mm_andnot_ps(_mm_set1_ps(-0.f), v);
}
inline TFloats4 Choose(TFloats4 mask, TFloats4 yes, TFloats4 no) {
    return _mm_or_ps(_mm_and_ps(mask, yes), _mm_andnot_ps(mask, no));
}
inline TFloats4 Floor(TFloats4 v) {  // within the range of integers
    const TFloats4 whole = _mm_cvtepi32_ps(_mm_cvttps_epi32(v));
    return whole - _mm_and_ps(_mm_cmpgt_ps(whole, v), _mm_set1_ps(1));
}
TFloats4 Exp2(TFloats4 v);  // both to about 1e-7
TFloats4 Atan(TFloats4 v);

// To the nearest integer, for coordinates that may be anything.
inline int RoundCoordinate(float v) {
    return v > -1e6f ? Round(std::min(v, 1e6f)) : -1000000;
}

// The pixels that a shape of this size around (CX, CY) can touch, cut to the clip rectangle. False when there are none.
inline bool ShapeBox(const TDIB& dib, float cx, float cy, float halfWidth, float halfHeight, TRect& box) {
    box = {RoundCoordinate(cx - (halfWidth + 0.5f)) + 1, RoundCoordinate(cy - (halfHeight + 0.5f)) + 1,
           RoundCoordinate(cx + halfWidth + 0.5f), RoundCoordinate(cy + halfHeight + 0.5f)};
    return dib.ClipRect(box);
}

// What a shape is painted with: a coverage of 1 gives Color at Alpha (1 is opaque).
class TInk {
public:
    TInk(const TDIB& dib, TPixel color, float alpha) : Color(color), Scale(std::max(alpha, 0.f) * 256) {
        // Faint light would come out in steps of the alpha. Grey light is added exactly: white at an alpha of v + 1
        // adds v.
        const uint32_t grey = color.Blue() * 0x01010101u;
        if (dib.GetBitCount() == 32 && dib.GetPixelMode() == TPixelMode::Add && color.Value == grey) {
            Scale = std::max(alpha, 0.f) * float(color.Blue());
            Color = TPixel(0xFFFFFFFF);
            Offset = 1;
        }
    }
    __m128i Alphas(TFloats4 coverage) const {
        const TFloats4 scaled = Min(Max(coverage * Scale, 0), float(256 - Offset));
        return _mm_add_epi32(_mm_cvtps_epi32(scaled), _mm_set1_epi32(Offset));
    }

    TPixel Color;

private:
    float Scale;
    int Offset = 0;
};

// CoverageOf gets the columns of four pixels and returns their coverage.
template <class CoverageOf>
void PaintRow(TDIB& dib, int y, int left, int right, const TInk& ink, CoverageOf&& coverageOf) {
    alignas(16) int alphas[256];
    for (int x = left; x < right; x += 256) {
        const int count = std::min(right - x, 256);
        TFloats4 columns = float(x) + _mm_setr_ps(0, 1, 2, 3);
        for (int i = 0; i < count; i += 4, columns += 4.f)
            _mm_store_si128(reinterpret_cast<__m128i*>(alphas + i), ink.Alphas(coverageOf(columns)));
        dib.BlendRow(x, y, alphas, count, ink.Color);
    }
}

// Draws once for each colour channel, a third of a pixel apart: sharper on screens whose pixels are three stripes.
template <class Draw>
void PaintSubpixels(TDIB& dib, Draw&& draw) {
    for (int channel = 0; channel < 3; ++channel) {
        dib.SetPixelMode(TPixelMode::Channel, channel);
        draw(float(channel - 1) / 3);
    }
    dib.SetPixelMode(TPixelMode::Normal);
}
