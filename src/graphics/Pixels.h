#pragma once
// Colours as bitmaps hold them, and geometry in fractions of a pixel.
//
// Two byte orders meet in painting. A TPixel is 0xAARRGGBB: what lies in a bitmap and what all its drawing operations
// take. A TColor (core/Colors.h) is 0xAABBGGRR: the colours of controls, and of the vector renderer. Neither turns into
// the other by itself: PixelOf and ColorOf convert.
#include <array>
#include <cstdint>

#include "core/Colors.h"

struct TPixel {
    uint32_t Value = 0;

    constexpr TPixel() = default;
    constexpr explicit TPixel(uint32_t argb) : Value(argb) {}
    constexpr TPixel(int red, int green, int blue, int alpha)
        : Value(uint32_t(alpha) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue)) {}
    constexpr int Blue() const { return Value & 255; }
    constexpr int Green() const { return Value >> 8 & 255; }
    constexpr int Red() const { return Value >> 16 & 255; }
    constexpr int Alpha() const { return Value >> 24; }
    constexpr int Byte(int channel) const { return Value >> (channel * 8) & 255; }  // 0 blue, 1 green, 2 red, 3 alpha
    constexpr bool operator==(const TPixel&) const = default;
};

constexpr uint32_t ExchangeRedBlue(uint32_t c) {
    return (c & 0xFF00FF00) | (c & 255) << 16 | (c >> 16 & 255);
}
constexpr TPixel PixelOf(TColor c) {  // the top byte stays
    return TPixel(ExchangeRedBlue(c));
}
constexpr TPixel OpaquePixelOf(TColor c) {
    return TPixel(ExchangeRedBlue(c) | 0xFF000000);
}
constexpr TColor ColorOf(TPixel p) {  // the top byte stays
    return ExchangeRedBlue(p.Value);
}

template <class T>
struct TRectOf {
    T Left = 0, Top = 0, Right = 0, Bottom = 0;
    constexpr T Width() const { return Right - Left; }
    constexpr T Height() const { return Bottom - Top; }
    bool operator==(const TRectOf&) const = default;
};
using TRectF = TRectOf<float>;
using TRectD = TRectOf<double>;

struct TPointD {
    double X = 0, Y = 0;
};
using TQuad = std::array<TPointD, 4>;  // clockwise from the top left corner
