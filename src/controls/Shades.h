#pragma once
// Lighter and darker variants of a colour, for light and shadow on controls.
#include "core/AllTools.h"
#include "core/Colors.h"

// All channels move by amount / 256 of the colour's luminance, so that bright colours change more than dark ones.
inline TColor ShadeByLuma(TColor color, int amount) {
    return BrightenColor(color, int(MulDiv64(Luma16(color), amount, 256 << 16)));
}

constexpr TColor WithAlpha(TColor color, int alpha) {
    return (color & 0xFFFFFF) | TColor(alpha) << 24;
}
constexpr TColor Opaque(TColor color) {
    return color | 0xFF000000;
}
