// Makes the colours of spectrograms: one bitmap for each gradient, the quietest colour on the left.
//
// Every gradient rises evenly in lightness, as the eye sees it, so that equal steps in level look equal and no line
// appears that isn't in the sound. Colours are mixed in OKLab for that.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <vector>

#include "graphics/DIB.h"

namespace {
constexpr int Width = 256, Height = 24;

struct TStop {
    double Position, Hue, Chroma;  // hue in degrees; chroma as a part of what a screen can show
};
struct TGradientRecipe {
    const wchar_t* File;
    double Darkest, Lightest;  // 0..1
    std::vector<TStop> Stops;
};

// Hues run past 360 where a gradient crosses red: from 330 to 388 they rise by 58 degrees, whereas
// 28 in place of 388 would lead back through all the others. Each recipe needs two stops or more,
// at rising positions from 0 to 1, because TintAt divides by the distance between neighbours.
const TGradientRecipe Recipes[] = {
    {L"Spectrum gradients\\Furnace",
     0.06,
     0.985,
     {{0, 290, 0.5}, {0.22, 330, 0.75}, {0.42, 388, 0.95}, {0.66, 412, 1}, {0.86, 455, 0.95}, {1, 465, 0.4}}},
    {L"Spectrum gradients\\Glacier",
     0.06,
     0.985,
     {{0, 280, 0.5}, {0.35, 264, 0.8}, {0.7, 235, 0.95}, {0.88, 205, 0.8}, {1, 195, 0.3}}},
    {L"Spectrum gradients\\Aurora",
     0.06,
     0.97,
     {{0, 285, 0.5}, {0.25, 292, 0.7}, {0.45, 250, 0.8}, {0.6, 195, 0.9}, {0.8, 150, 0.8}, {1, 112, 0.6}}},
    {L"Spectrum gradients\\Orchid",
     0.06,
     0.98,
     {{0, 275, 0.5}, {0.35, 295, 0.85}, {0.65, 335, 0.85}, {0.85, 365, 0.8}, {1, 420, 0.4}}},
    {L"Spectrum gradients\\Meadow",
     0.06,
     0.985,
     {{0, 200, 0.4}, {0.4, 160, 0.85}, {0.7, 135, 0.85}, {0.9, 112, 0.9}, {1, 105, 0.4}}},
    {L"Spectrum gradients\\Graphite", 0.06, 0.985, {{0, 260, 0.06}, {1, 260, 0.06}}},
    {L"Artwork\\EQ", 0.16, 0.9, {{0, 262, 0.16}, {0.35, 255, 0.3}, {0.7, 225, 0.55}, {1, 200, 0.6}}},
};

using TLinear = std::array<double, 3>;  // red, green, blue

// From OKLab to linear sRGB. Values outside 0..1 are left as they are, since they tell IsOnScreen
// that the colour can't be shown.
TLinear FromOKLab(double lightness, double a, double b) {
    const auto cube = [](double x) { return x * x * x; };
    const double l = cube(lightness + 0.3963377774 * a + 0.2158037573 * b),
                 m = cube(lightness - 0.1055613458 * a - 0.0638541728 * b),
                 s = cube(lightness - 0.0894841775 * a - 1.2914855480 * b);
    return {4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
            -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
            -0.0041960863 * l - 0.7034186147 * m + 1.7076147010 * s};
}
bool IsOnScreen(const TLinear& color) {
    // The small margin absorbs rounding, which could otherwise refuse white or black.
    return std::ranges::all_of(color, [](double x) { return x >= -1e-6 && x <= 1 + 1e-6; });
}

// The colour without its lightness.
struct TTint {
    double A, B;
    TTint operator*(double factor) const { return {A * factor, B * factor}; }
};

// As much of a tint as a screen can show, 1 at most.
double LargestShare(double lightness, const TTint& tint) {
    const auto fits = [&](double share) { return IsOnScreen(FromOKLab(lightness, share * tint.A, share * tint.B)); };
    if (fits(1)) return 1;
    // Halves the range 30 times. Share 0 is a plain grey and fits, so "most" always holds a share
    // that can be shown, and returning it rather than tooMuch keeps the colour within bounds.
    double most = 0, tooMuch = 1;
    for (int i = 0; i < 30; ++i) {
        const double middle = (most + tooMuch) / 2;
        (fits(middle) ? most : tooMuch) = middle;
    }
    return most;
}

TTint TintAt(const TGradientRecipe& recipe, double position, double lightness) {
    // Leaves out the first stop, so that there is one before the result, and falls back on the
    // last. In Furnace, position 0.5 lies between the stops at 0.42 and 0.66.
    const auto next = std::find_if(recipe.Stops.begin() + 1, recipe.Stops.end() - 1,
                                   [=](const TStop& stop) { return stop.Position >= position; });
    const TStop &a = next[-1], &b = *next;
    // For that position it is 0.08 / 0.24, a third of the way: hue 396, which is 36 degrees, and
    // chroma 0.967.
    const double at = (position - a.Position) / (b.Position - a.Position);
    const double hue = std::lerp(a.Hue, b.Hue, at) * std::numbers::pi / 180;
    // A chroma of 0.4 is beyond sRGB at any hue, so LargestShare finds the edge of what can be
    // shown, and the recipe's chroma is a part of that.
    const TTint strongest = {0.4 * std::cos(hue), 0.4 * std::sin(hue)};
    return strongest * (LargestShare(lightness, strongest) * std::lerp(a.Chroma, b.Chroma, at));
}

// What a screen can show has edges, which would be seen as lines.
void Soften(std::array<TTint, Width>& tints) {
    constexpr int reach = 9, passes = 3;
    for (int pass = 0; pass < passes; ++pass) {
        // Averages are taken from a copy; otherwise columns already softened would leak into those
        // to their right.
        const auto old = tints;
        for (int x = 0; x < Width; ++x) {
            // Near the ends the window shrinks on both sides alike: column 3 averages 7 columns
            // and column 0 only itself, so the outermost tints stay as they were.
            const int around = std::min({reach, x, Width - 1 - x});
            TTint sum = {0, 0};
            for (int i = x - around; i <= x + around; ++i) sum = {sum.A + old[size_t(i)].A, sum.B + old[size_t(i)].B};
            tints[size_t(x)] = sum * (1.0 / (2 * around + 1));
        }
    }
}

TPixel Encode(const TLinear& color) {
    const auto encode = [](double x) {
        // Cuts off what the margin in IsOnScreen lets through, so that the bytes stay within
        // 0..255.
        x = std::clamp(x, 0.0, 1.0);
        // The sRGB curve: a linear 0.5 becomes 188, not 128.
        return int(std::lround(255 * (x <= 0.0031308 ? 12.92 * x : 1.055 * std::pow(x, 1 / 2.4) - 0.055)));
    };
    return {encode(color[0]), encode(color[1]), encode(color[2]), 255};
}

void Paint(TDIB& picture, const TGradientRecipe& recipe) {
    // Column 0 gets exactly Darkest and column 255 exactly Lightest.
    const auto lightness = [&](int x) { return std::lerp(recipe.Darkest, recipe.Lightest, double(x) / (Width - 1)); };
    std::array<TTint, Width> tints;
    for (int x = 0; x < Width; ++x) tints[size_t(x)] = TintAt(recipe, double(x) / (Width - 1), lightness(x));
    Soften(tints);
    for (int x = 0; x < Width; ++x) {
        // Softening may carry a tint from its neighbours into a column that can't show it, so it
        // is limited once more. Only the tint gives way; the lightness keeps its even rise.
        const TTint tint = tints[size_t(x)] * LargestShare(lightness(x), tints[size_t(x)]);
        picture.FillRect({x, 0, x + 1, Height}, Encode(FromOKLab(lightness(x), tint.A, tint.B)));
    }
}
}  // namespace

int main(int argc, char** argv) try {
    if (argc != 2) throw Exception(L"usage: make_gradients DATA_FOLDER");
    for (const TGradientRecipe& recipe : Recipes) {
        TDIB picture(Width, Height, 24);
        Paint(picture, recipe);
        picture.SaveToFile(AnsiToString(argv[1]) + L"\\" + recipe.File + L".bmp");
    }
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_gradients: %s\n", error.what());
    return 1;
}
