#pragma once
// Colours as four floats, in the order of a pixel's bytes: blue, green, red, alpha. Gradients calculate with them.
#include <algorithm>
#include <array>

#include "graphics/Pixels.h"
#include "vcl/SysUtils.h"

using TColorFloats = std::array<float, 4>;

inline void MulFloats4(TColorFloats& v, float factor) {
    for (float& c : v) c *= factor;
}
inline TColorFloats ColorToFloats(TPixel c) {  // 0..255
    return {float(c.Blue()), float(c.Green()), float(c.Red()), float(c.Alpha())};
}
inline TColorFloats ColorToFloats128(TPixel c) {  // 128 * 0..255, the units of gradient tables
    TColorFloats v = ColorToFloats(c);
    MulFloats4(v, 128);
    return v;
}
inline TPixel FloatsToColor(const TColorFloats& v) {
    const auto byte = [&](int channel) { return Round(std::clamp(v[size_t(channel)], 0.f, 255.f)); };
    return TPixel(byte(2), byte(1), byte(0), byte(3));
}
inline TColorFloats SetFloats3(float x) {  // alpha 0
    return {x, x, x, 0};
}
inline void AddFloats4(TColorFloats& v, const TColorFloats& w) {
    for (size_t i = 0; i < 4; ++i) v[i] += w[i];
}
inline void SubFloats4(TColorFloats& v, const TColorFloats& w) {
    for (size_t i = 0; i < 4; ++i) v[i] -= w[i];
}
inline void AddScalar3(TColorFloats& v, float x) {
    for (size_t i = 0; i < 3; ++i) v[i] += x;
}
