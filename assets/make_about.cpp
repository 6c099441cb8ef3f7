// Makes "About.png", the picture behind the product's name: how a room answers a single clap. It is drawn at twice the
// usual size, for fine screens.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <random>

#include "graphics/DIB.h"
#include "graphics/QuickFont.h"
#include "graphics/Units.h"

namespace {
constexpr int Width = 720, Height = 320, Middle = 116;

// Mixes each channel on its own, from a at share 0 to b at share 1: red 159 and 61 give 110
// halfway. The result is always opaque.
TPixel Mix(TPixel a, TPixel b, double share) {
    const auto mix = [=](int x, int y) { return int(std::lround(x + (y - x) * share)); };
    return {mix(a.Red(), b.Red()), mix(a.Green(), b.Green()), mix(a.Blue(), b.Blue()), 255};
}

// The direct sound, a few early reflections, and the tail that they melt into.
double Level(int bar, std::minstd_rand& random) {
    // Drawn before the early returns, so that each bar uses up one number and the tail doesn't
    // change when the rules for the first bars do.
    const double noise = std::uniform_real_distribution(0.45, 1.0)(random);
    if (bar == 0) return 1;
    // Bars 3, 7 and 11 are the reflections, at 0.72, 0.64 and 0.56; those between stay at 0.06.
    if (bar < 12) return bar % 4 == 3 ? 0.78 - bar * 0.02 : 0.06;
    return 0.72 * noise * std::exp(-(bar - 12) / 22.0);
}

void DrawSound(TDIB& picture) {
    constexpr TPixel green(0xFF9FF146), blue(0xFF3DD4FF);
    // (720 - 80) / 8 makes 80 bars.
    constexpr int left = 40, step = 8, bars = (Width - 2 * left) / step;
    // A fixed seed gives the same bars on every run.
    std::minstd_rand random(7);
    for (int i = 0; i < bars; ++i) {
        // The tallest bar reaches 76 to either side of Middle, from 40 to 192, and so ends above
        // the words.
        const float x = float(left + i * step) + 1.5F, half = std::max(1.0F, float(76 * Level(i, random)));
        const double share = double(i) / bars;
        picture.DrawLineF(x, Middle - half, x, Middle + half, 2, Mix(green, blue, share), 0, float(1 - 0.6 * share));
    }
}

void DrawWords(TDIB& picture) {
    const auto draw = [&](const wchar_t* font, float height, const wchar_t* text, TPoint place, int flags,
                          TPixel color) {
        TQuickFont look;
        look.SetName(font);
        look.SetHeight(height);
        // The right edge keeps the same margin of 40 that the bars have on the left.
        TRect rect{place.X, place.Y, Width - 40, place.Y + 60};
        picture.DrawText(look, text, rect, flags | QFT_VCenter, color, 256);
    };
    constexpr TPixel bright(0xFFE4E9ED), dim(0xFF8A959F);
    draw(L"CvLogos.cvfont", 100, L"\xF019", {34, 218}, QFT_Left, bright);
    draw(L"P_Normal", 24, L"Stereo convolution reverb", {40, 206}, QFT_Right, bright);
    draw(L"P_Normal", 20, L"Version " PRODUCT_VERSION, {40, 236}, QFT_Right, dim);
}
}  // namespace

int main(int argc, char** argv) try {
    if (argc != 2) throw Exception(L"usage: make_about PICTURE");
    const TUnitsUser units({CoreUnits(), GraphicsUnits()});
    TDIB picture(Width, Height, 32);
    picture.GradientFillRect(picture.GetBoundsRect(), TPixel(0xFF363F49), TPixel(0xFF20262C), 256);
    DrawSound(picture);
    DrawWords(picture);
    picture.MakeOpaque(picture.GetBoundsRect());
    // Twice the usual 96, so the picture counts as 360 by 160 at normal size.
    picture.StoreDPI(192);
    picture.SaveToPNGFile(AnsiToString(argv[1]));
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_about: %s\n", error.what());
    return 1;
}
