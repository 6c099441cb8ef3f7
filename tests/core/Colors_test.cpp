/*
 * Compares packed colour routines, which treat several channels in one integer, with arithmetic
 * done channel by channel. The first test sweeps all byte values against amounts at and around the
 * limits, so a carry from one channel into its neighbour would show. The others check shades,
 * luma, blending sums and the conversion to hue and back on chosen colours. The routines share no
 * state, so the tests can run in any order.
 */
#include "core/Colors.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

// The packed routines against the plain arithmetic of a channel, over every byte and a spread of amounts.
TEST(Colors, PackedArithmeticEqualsPlainArithmetic) {
    const auto clamped = [](int x) { return std::clamp(x, 0, 255); };
    for (int x = 0; x < 256; x++)
        for (const int n : {-32768, -300, -17, 0, 1, 127, 128, 255, 256, 300, 2047, 32767}) {
            // Gives the second channel a value unlike its neighbours: x = 0 makes 31, x = 40 makes
            // 311 & 255 = 55.
            const int y = (x * 7 + 31) & 255;
            const TColor c = MakeColor(x, y, 255 - x, 200);
            EXPECT_EQ(BrightenColor(c, n), MakeColor(clamped(x + n), clamped(y + n), clamped(255 - x + n), 200));
            if (n < 0) continue;
            // These stay unclamped because a 16-bit word can hold them: 255 * 32767 >> 8 is 32639.
            const int red = x * n >> 8, green = y * n >> 8, blue = (255 - x) * n >> 8, top = 200 * n >> 8;
            EXPECT_EQ(ScaleColor(c, n), MakeColor(clamped(red), clamped(green), clamped(blue), 200));
            EXPECT_EQ(ScaleColorAndAlpha(c, n), MakeColor(clamped(red), clamped(green), clamped(blue), clamped(top)));
            EXPECT_EQ(ScaleColorToWords(c, n),
                      uint64_t(red) | uint64_t(green) << 16 | uint64_t(blue) << 32 | uint64_t(top) << 48);
            if (n > 2047) continue;
            // Rounds down for negative differences too, as an arithmetic shift does: -255 * 1 /
            // 256 becomes -1, not 0.
            const auto blend = [&](int a, int b) { return clamped(b + int(std::floor((a - b) * n / 256.0))); };
            const TColor other = MakeColor(y, x, 90, 7);
            EXPECT_EQ(BlendColor(c, other, n), MakeColor(blend(x, y), blend(y, x), blend(255 - x, 90), 7));
        }
}

TEST(Colors, ShadesKeepWithinTheirColour) {
    TColor dark, light;
    const float spread = MakeShadePair(0xFFFFFF, dark, light, 64);
    // A quarter of white: 255 * 64 / 256 = 63.75. The dark shade is 255 - 64 = 191, or 0xBF, and
    // the light one is held at white.
    EXPECT_NEAR(spread, 63.75, 0.01);
    EXPECT_EQ(dark, 0xBFBFBFu);
    EXPECT_EQ(light, 0xFFFFFFu);
    TShadePair pair;
    pair.Init(0x808080, 64);
    EXPECT_EQ(pair.Shade(-1), pair.Dark);
    EXPECT_EQ(pair.Shade(0), 0x808080u);
    EXPECT_EQ(ShadeColorOpaque(0x808080, 0xFFFFFF, 128, 0), 0xFF404040u + 0x000000u);
    EXPECT_EQ(MatchColorLuma(0xFFFFFF, 0x404040, 256), 0xFFFFFFu);
    EXPECT_EQ(MatchColorLuma(0x404040, 0xFFFFFF, 256), 0x404040u);
    // 0x80 is the neutral value here, so the first colour comes back, with its top byte cleared.
    EXPECT_EQ(AddColorsCentered(0xFF8010F0, 0xFF808080), 0x8010F0u);
    // 0x80 + 0x80 and 0xF0 + 0x80 stop at 0xFF, and 0x10 + 0x80 gives 0x90 without a carry.
    EXPECT_EQ(AddColorsSaturated(0x8010F0, 0x808080), 0xFF90FFu);
    EXPECT_EQ(MultiplyColors(0x128010F0, 0x808080), 0x128010F0u);
}

TEST(Colors, HueSurvivesTheWayThereAndBack) {
    // The odd step varies all three channels and keeps the sweep to about four thousand colours,
    // each of which must return exactly.
    for (TColor c = 0; c < 0x1000000; c += 4099) {
        float h, l, s;
        ColorToHLS(c, h, l, s);
        EXPECT_EQ(HLSToColor(h, l, s), c);
    }
    EXPECT_EQ(HLSToColor(0, 0.5f, 1), 0x0000FFu);
    EXPECT_EQ(HLSToColor(1 / 3.0f, 0.5f, 1), 0x00FF00u);
    EXPECT_EQ(TintColorHLS(0x808080, 0x0000FF, 0), 0x808080u);
}
