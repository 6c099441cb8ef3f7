#include "core/Colors.h"

#include <algorithm>

#include "vcl/SysUtils.h"

template <class Op>
static TColor ByChannel(TColor a, TColor b, Op op) {
    const auto channel = [&](int shift) {
        return std::clamp(op(int(a >> shift & 255), int(b >> shift & 255)), 0, 255);
    };
    return MakeColor(channel(0), channel(8), channel(16));
}

TColor AddColorsCentered(TColor a, TColor b) {
    return ByChannel(a, b, [](int x, int y) { return x + y - 128; });
}
TColor AddColorsSaturated(TColor a, TColor b) {
    return ByChannel(a, b, [](int x, int y) { return x + y; });
}
TColor MultiplyColors(TColor a, TColor b) {
    return ByChannel(a, b, [](int x, int y) { return x * y >> 7; }) | (a & 0xFF000000);
}

float MakeShadePair(TColor c, TColor& dark, TColor& light, int amount) {
    const float spread = float(Luma16(c) * amount) * 0x1p-24f;
    dark = BrightenColor(c, -Round(spread));
    light = BrightenColor(c, Round(spread));
    return spread;
}

void MakeShadePair2(TColor c, TColor& dark, TColor& light, int darkAmount, int lightAmount) {
    const float luma = float(Luma16(c)) * 0x1p-24f;
    dark = BrightenColor(c, -Round(luma * float(darkAmount)));
    light = BrightenColor(c, Round(luma * float(lightAmount)));
}

void TShadePair::Init(TColor color, int amount) {
    Base = color;
    Amount = MakeShadePair(color, Dark, Light, amount);
}

TColor TShadePair::Shade(float factor) const {
    return BrightenColor(Base, Round(Amount * factor));
}

static uint32_t Luma14(TColor c) {
    return ColorRed(c) * 4899 + ColorGreen(c) * 9617 + ColorBlue(c) * 1868;
}

TColor ShadeColorOpaque(TColor c, TColor ref, int a, int b) {
    const uint32_t luma = Luma14(c), target = std::min(luma * (256 - a), Luma14(ref) * (256 - b));
    return BrightenColor(c, -int((luma * 256 - target) >> 22)) | 0xFF000000;
}

TColor MatchColorLuma(TColor target, TColor c, int scale) {
    // Full white times 256 needs all 32 bits.
    const int wanted = int(uint32_t(Luma16(target)) * uint32_t(scale) >> 8);
    return BrightenColor(c, (wanted - Luma16(c)) / 65536);
}

void RGBToHLS(float r, float g, float b, float& h, float& l, float& s) {
    const float max = std::max({r, g, b}), min = std::min({r, g, b}), range = max - min;
    l = (max + min) * 0.5f;
    h = s = 0;
    if (range == 0) return;
    s = range / (l < 0.5f ? max + min : 2 - max - min);
    const auto distance = [&](float channel) { return ((max - channel) / 6 + range / 2) / range; };
    if (r == max)
        h = distance(b) - distance(g);
    else if (g == max)
        h = 1 / 3.0f + distance(r) - distance(b);
    else
        h = 2 / 3.0f + distance(g) - distance(r);
    if (h < 0) h += 1;
    if (h > 1) h -= 1;
}

void HLSToRGB(float h, float l, float s, float& r, float& g, float& b) {
    if (!(s > 0)) {
        r = g = b = l;
        return;
    }
    const float high = l <= 0.5f ? l * (1 + s) : l + s - l * s, low = 2 * l - high;
    const auto channel = [=](float hue) {
        if (hue < 0) hue += 1;
        if (hue > 1) hue -= 1;
        if (hue < 1 / 6.0f) return low + (high - low) * hue * 6;
        if (hue < 0.5f) return high;
        if (hue < 2 / 3.0f) return low + (high - low) * (2 / 3.0f - hue) * 6;
        return low;
    };
    r = channel(h + 1 / 3.0f);
    g = channel(h);
    b = channel(h - 1 / 3.0f);
}

void ColorToHLS(TColor c, float& h, float& l, float& s) {
    constexpr float scale = 1 / 255.0f;
    RGBToHLS(float(ColorRed(c)) * scale, float(ColorGreen(c)) * scale, float(ColorBlue(c)) * scale, h, l, s);
}

TColor HLSToColor(float h, float l, float s) {
    float r, g, b;
    HLSToRGB(h, l, s, r, g, b);
    return MakeColor(Round(r * 255), Round(g * 255), Round(b * 255));
}

TColor TintColorHLS(TColor base, TColor tint, float limit) {
    float hue, lightness, saturation, unused;
    ColorToHLS(base, unused, lightness, unused);
    ColorToHLS(tint, hue, unused, saturation);
    return HLSToColor(hue, lightness, std::min(saturation, limit));
}
