#pragma once
// Colours as four floats, in the order of a pixel's bytes: blue, green, red, alpha. Gradients calculate with them.
#include "graphics/Pixels.h"
#include "vcl/SysUtils.h"

struct TColorFloats {
    float Channel[4];
};

inline TColorFloats ColorToFloats(TPixel c) {  // 0..255
    return {{float(c.Blue()), float(c.Green()), float(c.Red()), float(c.Alpha())}};
}
inline void MulFloats4(TColorFloats& v, float factor) {
    for (float& c : v.Channel) c *= factor;
}
inline TColorFloats ColorToFloats128(TPixel c) {  // 0..32640, as BuildGradientRamp takes them
    TColorFloats v = ColorToFloats(c);
    MulFloats4(v, 128);
    return v;
}
inline TPixel FloatsToColor(const TColorFloats& v) {
    const auto byte = [](float c) { return Round(c < 0 ? 0 : c < 255 ? c : 255); };
    return TPixel(byte(v.Channel[2]), byte(v.Channel[1]), byte(v.Channel[0]), byte(v.Channel[3]));
}
inline TColorFloats SetFloats3(float x) {
    return {{x, x, x, 0}};
}
inline void AddFloats4(TColorFloats& v, const TColorFloats& w) {
    for (int i = 0; i < 4; ++i) v.Channel[i] += w.Channel[i];
}
inline void SubFloats4(TColorFloats& v, const TColorFloats& w) {
    for (int i = 0; i < 4; ++i) v.Channel[i] -= w.Channel[i];
}
inline void AddScalar3(TColorFloats& v, float x) {
    for (int i = 0; i < 3; ++i) v.Channel[i] += x;
}
