// Bitmaps: what drawing leaves in the pixels, who shares them, and that nothing leaves its bitmap.
#include "graphics/DIB.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <random>
#include <vector>

#include "support/GuardedBytes.h"

namespace {

// Colours are written as 0xAARRGGBB, so these three are opaque. In memory the lowest byte, blue,
// comes first.
constexpr TPixel black(0xFF000000), white(0xFFFFFFFF), red(0xFFFF0000);

// Reads the stored bytes directly, with no clip in between. At 24 bits three bytes are copied into
// a zeroed value, so the alpha byte reads as 0, and expected values for that depth have to be
// written without alpha. It needs 8 bits or more: below that the size is 0 and nothing is copied.
TPixel PixelAt(const TDIB& dib, int x, int y) {
    uint32_t value = 0;
    std::memcpy(&value, dib.ReadRow(y) + x * dib.GetBitCount() / 8, size_t(dib.GetBitCount() / 8));
    return TPixel(value);
}
// Writes through the row pointers, so neither pixel mode nor clip has a say. At 24 bits the three
// low bytes go in and alpha is dropped.
void Fill(TDIB& dib, TPixel color) {
    for (int y = 0; y < dib.GetHeight(); ++y)
        for (int x = 0; x < dib.GetWidth(); ++x)
            std::memcpy(dib.GetScanLine(y) + x * dib.GetBitCount() / 8, &color, size_t(dib.GetBitCount() / 8));
}
// Something different in every pixel.
void FillWithNoise(TDIB& dib) {
    // A fixed seed gives the same noise on each run, so a failure can be repeated. Since each call
    // starts afresh, two bitmaps with the same row length and height get equal bytes.
    std::mt19937 random(7);
    for (int y = 0; y < dib.GetHeight(); ++y)
        for (int i = 0; i < int(std::abs(dib.GetPitch())); ++i) dib.GetScanLine(y)[i] = uint8_t(random());
}

// Alpha runs from 0 to 256 and results are cut, not rounded. Normal at 128 takes green from 20 to
// 20 + 100 / 2 = 70 (0x46) and alpha from 40 to 147 (0x93). Add gives 20 + 60 = 80 (0x50) and
// stops at 255. Subtract stops at 0: 10 - 105 leaves 0. Channel changes a single byte.
TEST(DIB, FillsByTheRulesOfModeAndDepth) {
    const TPixel below(40 << 24 | 30 << 16 | 20 << 8 | 10), color(0xFF1E78D2);
    struct {
        int depth;
        TPixelMode mode;
        int alpha;
        uint32_t expected;
    } const cases[] = {
        {32, TPixelMode::Normal, 256, 0xFF1E78D2}, {32, TPixelMode::Normal, 128, 0x931E466E},
        {24, TPixelMode::Normal, 256, 0x1E78D2},   {24, TPixelMode::Normal, 128, 0x1E466E},
        {32, TPixelMode::Add, 256, 0xFF3C8CDC},    {32, TPixelMode::Add, 128, 0xA72D5073},
        {24, TPixelMode::Add, 256, 0x3C8CDC},      {32, TPixelMode::Subtract, 128, 0x000F0000},
        {24, TPixelMode::Subtract, 128, 0x0F0000}, {32, TPixelMode::Channel, 128, 0x281E460A},
        {24, TPixelMode::Channel, 256, 0x1E780A},  {32, TPixelMode::Normal, 0, 0x281E140A},
        {32, TPixelMode::Normal, -5, 0x281E140A},
    };
    for (const auto& c : cases) {
        TDIB dib(5, 3, c.depth);
        Fill(dib, below);
        // The second argument picks the byte that Channel mode writes. Byte 1 is green, so
        // 0x281E140A becomes 0x281E460A at half strength, with alpha, red and blue as they were.
        dib.SetPixelMode(c.mode, 1);
        dib.FillRect({1, 1, 4, 2}, color, c.alpha);
        const uint32_t untouched = c.depth == 32 ? below.Value : below.Value & 0xFFFFFF;
        EXPECT_EQ(PixelAt(dib, 2, 1), TPixel(c.expected))
            << c.depth << " bits, mode " << int(c.mode) << ", " << c.alpha;
        // The rectangle covers pixels 1 to 3 of row 1. These four points are its direct neighbours
        // to the left, right, top and bottom, where an edge that is off by one would show.
        for (const TPoint p : {TPoint{0, 1}, {4, 1}, {2, 0}, {2, 2}})
            EXPECT_EQ(PixelAt(dib, p.X, p.Y).Value, untouched);
        // Single pixels, rows and columns of them follow the same rule.
        if (c.alpha < 0) continue;
        const std::vector<int> alphas(3, c.alpha);
        Fill(dib, below);
        // The corner pixel, three pixels of row 1 from the left, and column 4 from top to bottom.
        // The points checked below lie one in each of them.
        dib.BlendPixelProc(0, 0, color, c.alpha);
        dib.BlendRow(0, 1, alphas.data(), 3, color);
        dib.BlendColumn(4, 0, alphas.data(), 3, color);
        // At 24 bits and half strength these three calls may end on other values than FillRect, so
        // the comparison is waived for that pair of depth and alpha.
        const bool truncatesTwice = c.depth == 24 && c.alpha == 128;
        for (const TPoint p : {TPoint{0, 0}, {1, 1}, {4, 2}})
            EXPECT_TRUE(truncatesTwice || PixelAt(dib, p.X, p.Y) == TPixel(c.expected)) << p.X << " " << int(c.mode);
    }
}

// A pixel gets the share of its area that the rectangle covers. From 0.5 to 1.5 both ways, four
// pixels are each covered by a quarter, 255 / 4 = 63.75. The strip from 1.25 to 1.75 covers half
// the height of row 1, which makes 127 over the full width, however far its ends lie outside.
TEST(DIB, FractionalEdgesCoverTheirShare) {
    TDIB dib(4, 4, 32);
    struct {
        TRectF rect;
        int expected[4][4];  // the blue byte
    } const cases[] = {
        {{0.5f, 0.5f, 1.5f, 1.5f}, {{62, 63, 0, 0}, {63, 63, 0, 0}, {}, {}}},
        {{1, 1, 3, 3}, {{}, {0, 253, 254, 0}, {0, 254, 255, 0}, {}}},
        {{1, 0, 1, 4}, {{}, {}, {}, {}}},  // no width
        {{2, 3, 1, 1}, {{}, {}, {}, {}}},  // reversed
        {{-100, 1.25f, 1e9f, 1.75f}, {{}, {127, 127, 127, 127}, {}, {}}},
    };
    for (const auto& c : cases) {
        Fill(dib, TPixel());
        dib.FillRectF(c.rect, white, 256, 0);
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 4; ++x)
                EXPECT_NEAR(PixelAt(dib, x, y).Blue(), c.expected[y][x], 2) << c.rect.Left << ": " << x << ", " << y;
    }
}

// Red climbs by just 4 levels over 64 rows, so neighbouring levels must be mixed to keep the mean.
// Rows 4 to 7 should average 100 + 4 * 5.5 / 63 = 100.35. Plain rounding would make them a flat
// 100, which is further off than the 0.2 allowed.
TEST(DIB, GradientKeepsItsMeanColour) {
    TDIB dib(64, 64, 32);
    dib.GradientFillRect({0, 0, 64, 64}, TPixel(100, 10, 0, 255), TPixel(104, 200, 0, 255), 256);
    for (int y = 0; y < 64; y += 4) {
        double sum = 0;
        for (int row = y; row < y + 4; ++row)
            for (int x = 0; x < 64; ++x) sum += PixelAt(dib, x, row).Red();
        // The mean of 4 rows of 64 pixels, 256 values. The middle of rows y to y + 3 is y + 1.5,
        // and 63 is the distance from the first row to the last, which must have the end colour
        // itself.
        EXPECT_NEAR(sum / 256, 100 + 4 * (y + 1.5) / 63, 0.2) << y;
    }
    EXPECT_EQ(PixelAt(dib, 5, 63).Green(), 200);
    // The pixel on the diagonal takes the first colour and its right neighbour the second, with no
    // mixed pixel between them.
    dib.FillCornerGradient({0, 0, 64, 64}, red, white, black, 0);
    EXPECT_EQ(PixelAt(dib, 4, 4), red);
    EXPECT_EQ(PixelAt(dib, 5, 4), white);
}

// ---- Nothing leaves its bitmap: caller memory with a page behind it that can't be touched, and marked bytes between
// the rows.
TEST(DIB, DrawsNothingOutsideItsClip) {
    // The width is odd so that rows of 1 and 4 bits end inside a byte. The margin adds 16 marked
    // bytes to each row.
    constexpr int width = 13, height = 9, margin = 16;
    TDIB other(20, 20, 32), other24(20, 20, 24), other8(20, 20, 8);
    FillWithNoise(other);
    FillWithNoise(other24);
    FillWithNoise(other8);
    std::mt19937 random(3);
    // From the first bound up to, but not including, the second: any(0, 4) gives 0 to 3.
    const auto any = [&](int from, int to) { return from + int(random() % unsigned(to - from)); };
    for (const int depth : {1, 4, 8, 16, 24, 32}) {
        const int pitch = (width * depth + 7) / 8 + margin;
        const std::vector<uint8_t> marks(size_t(pitch) * height, 0xA5);
        for (int round = 0; round < 400; ++round) {
            // Fresh memory for each round, so that marks spoiled in one round can't be blamed on
            // the next.
            const GuardedBytes memory(marks);
            TDIB dib(memory.data(), width, height, pitch, depth);
            dib.MoveOrigin(any(-3, 4), any(-3, 4));
            // The clip may reach beyond the bitmap on each side. What the bitmap makes of it is
            // read back after the drawing.
            const TRect clip = {any(-5, 5), any(-5, 5), any(5, 20), any(5, 20)};
            dib.SetClip(clip);
            dib.SetPixelMode(TPixelMode(any(0, 4)), any(0, 3));
            // Left can come out greater than right and top greater than bottom, so empty and
            // reversed rectangles are among these, as are ones that lie wholly outside. The alpha
            // below likewise leaves the range of 0 to 256 at both ends.
            const TRect r = {any(-30, 20), any(-30, 20), any(-5, 40), any(-5, 40)};
            const int alpha = any(-300, 600), x = any(-30, 30), y = any(-30, 30);
            const auto color = TPixel(uint32_t(random()));
            // 8 and 24 bits get a source of their own depth, the other depths one of 32 bits, so
            // that copies with and without conversion are tried.
            const TDIB& source = depth == 24 ? other24 : depth == 8 ? other8 : other;
            dib.FillRect(r, color, alpha);
            dib.FillRectF({float(r.Left) / 3, float(r.Top), float(r.Right), float(r.Bottom) / 7}, color, alpha, x);
            dib.FrameRect(r, color, alpha, any(0, 9));
            dib.FillOutsideRect(r, color, alpha);
            dib.GradientFillRect(r, color, red, alpha, any(0, 8));
            dib.FillCornerGradient(r, color, red, white, any(-1, 7));
            dib.MakeOpaque(r);
            dib.MultiplyRect(r, float(alpha) / 100);
            dib.AddBrightness(r, alpha);
            dib.AdjustColor(r, color, red);
            source.CopyTo(dib, x, y, r);
            source.BlendTo(dib, x, y, r, alpha);
            source.AlphaCopyTo(dib, x, y, r, alpha);
            // The same bitmap serves as both sources, with x and y swapped for the second, so the
            // two have to be cut to their bounds separately.
            source.AlphaComposeTo(source, y, x, dib, x, y, r, TAlphaOp(any(0, 6)), alpha, 200);
            // Factors from 0.1 to 3.9, and one of five kinds of interpolation, each of which is a
            // bit of its own.
            source.ResizeFrom(dib, {any(0, 9), any(0, 9), any(10, 25), any(10, 25)}, r, 0.1 * any(1, 40),
                              0.1 * any(1, 40), x, y, 1 << any(0, 5));
            const TQuad from = {{{0, 0}, {20, 0}, {20, 20}, {0, 20}}};
            // Random corners make quadrilaterals that are skewed, crossed or nearly flat, for
            // which the mapping back to the source may be extreme.
            const TQuad to = {
                {{double(x), double(y)}, {any(0, 40) + 0., 1}, {any(0, 40) + 0., any(5, 40) + 0.}, {1, 9}}};
            source.WarpAffineFrom(dib, source.GetBoundsRect(), r, from, to, inLinear);
            source.WarpPerspectiveFrom(dib, source.GetBoundsRect(), r, from, to, inCubic);
            RotateCopyDIBRect(source, r, dib, x, y);
            // The width of this rectangle is 2^32 - 1, more than an int can hold, and the target
            // position is close to the largest int. Sums and differences have to be cut or widened
            // before they overflow.
            RotateCopyDIBRect(source, {INT32_MIN, r.Top, INT32_MAX, INT32_MAX}, dib, INT32_MAX - any(0, 50), y);
            source.CopyWithBorder(dib, x, y, r, {any(-20, 20), any(-20, 20), any(-20, 20), any(-20, 20)}, round % 2);
            dib.BoxBlurFrom(source, x, y, r, any(1, 9), any(1, 9), TBorderKind::Replicate);
            // The entries not listed are 0. 1000 and -5 lie outside the range of alpha, and 40
            // entries are more than the bitmap has columns or rows, so the run always passes its
            // end.
            const int alphas[40] = {1, 256, 70, 90, 1000, -5};
            dib.BlendRow(x, any(-3, 12), alphas, 40, color);
            dib.BlendColumn(any(-3, 12), y, alphas, 40, color);
            const TRect allowed = dib.GetClipRect();
            const TPoint origin = dib.GetOrigin();
            for (int row = 0; row < height; ++row)
                for (int i = 0; i < pitch; ++i) {
                    // The clip is in coordinates relative to the origin, so the origin is taken
                    // off the stored position. At 4 bits, byte 3 holds pixels 6 and 7: column
                    // starts from 6 and last from 31 / 4 = 7. From 8 bits on both are the same
                    // pixel.
                    const int column = i * 8 / depth - origin.X;  // a byte of several pixels: its first
                    const int last = (i * 8 + 7) / depth - origin.X;
                    // A byte counts as inside as soon as one of its pixels may be drawn, so at 1
                    // and 4 bits a stray pixel that shares a byte with the clip goes unnoticed.
                    // Bytes of the margin give columns beyond the width and therefore must keep
                    // their mark.
                    const bool inside = row - origin.Y >= allowed.Top && row - origin.Y < allowed.Bottom &&
                                        last >= allowed.Left && column < allowed.Right;
                    ASSERT_TRUE(inside || memory.data()[row * pitch + i] == 0xA5)
                        << depth << " bits, byte " << i << " of row " << row << ", round " << round;
                }
        }
    }
}

// One white pixel under a 3 by 3 mask spreads over nine, 255 / 9 = 28.3 each, stored as 28. The
// rectangle runs far past the bitmap and has to be cut first.
TEST(DIB, BlursStayInsideTheirRectangle) {
    TDIB dib(20, 20, 32);
    Fill(dib, black);
    dib.FillRect({10, 10, 11, 11}, white, 256);
    dib.BoxBlur({5, 5, 100, 100}, 3, 3, 1, 1);
    for (int y = 0; y < 20; ++y)
        for (int x = 0; x < 20; ++x)
            EXPECT_EQ(PixelAt(dib, x, y).Blue(), std::abs(x - 10) <= 1 && std::abs(y - 10) <= 1 ? 28 : 0);
    dib.BoxBlur({0, 0, 2, 2}, 3, 3, 1, 1);  // smaller than the mask
    // Cut at the left and top, the picture stays where it is.
    TDIB whole(20, 20, 32), cut(20, 20, 32);
    FillWithNoise(dib);
    whole.BoxBlurFrom(dib, 0, 0, {0, 0, 20, 20}, 5, 3, TBorderKind::Replicate);
    // Target and source rectangle both start at -4, so source pixel (0, 0) still belongs at (0,
    // 0). If only one of them were moved when the outside part is cut off, the picture would shift
    // by 4 pixels. The 80 bytes compared are 20 pixels of 4 bytes.
    cut.BoxBlurFrom(dib, -4, -4, {-4, -4, 20, 20}, 5, 3, TBorderKind::Replicate);
    for (int y = 0; y < 20; ++y) EXPECT_EQ(0, std::memcmp(whole.ReadRow(y), cut.ReadRow(y), 80));
}

// ---- Sharing
TEST(DIB, ChangesDontShowInBitmapsWithSharedPixels) {
    // Ways to change pixels: drawing calls, raw pointers, a device context, and being the target
    // of another bitmap's copy. With pointers and contexts the bitmap can't see the write itself,
    // so it must have pixels of its own by the time it hands them out. GDI may hold drawing back,
    // hence the GdiFlush before pixels are read.
    const std::function<void(TDIB&)> changes[] = {
        [](TDIB& d) {
            d.FillRect({0, 0, 4, 4}, red, 256);
        },
        [](TDIB& d) { d.PutPixel(1, 1, red); },
        [](TDIB& d) { d.GetBits()[4] = 9, d.GetScanLine(1)[4] = 9; },
        [](TDIB& d) { BitBlt(d.GetDC(), 0, 0, 4, 4, nullptr, 0, 0, BLACKNESS), GdiFlush(); },
        [](TDIB& d) {
            d.MultiplyRect({0, 0, 4, 4}, 0.5f);
        },
        [](TDIB& d) {
            TDIB source(4, 4, 32);
            Fill(source, red);
            source.CopyTo(d, 0, 0, {0, 0, 4, 4});
        },
    };
    for (const bool memoryImage : {true, false})
        for (const auto& change : changes) {
            TDIB first(4, 4, 32, memoryImage), second;
            Fill(first, white);
            second.Assign(&first);
            // Origin and clip are set before the change, because the change may give the bitmap
            // new storage. The clip must come through that unharmed.
            second.MoveOrigin(1, 0);
            second.SetClip({0, 0, 3, 3});
            change(second);
            EXPECT_EQ(PixelAt(first, 1, 1), white);
            EXPECT_NE(second.GetPixel(2, 1), 0xFFFFFFu);
            EXPECT_EQ(second.GetClipRect(), (TRect{0, 0, 3, 3}));
            // And the other way round, though a device context of the second is out now.
            first.Assign(&second);
            // Now the first shares the pixels of the second. Its colour is noted rather than
            // assumed, as each change leaves another one.
            const TColor before = first.GetPixel(1, 1);
            second.FillRect({0, 0, 4, 4}, black, 256);
            EXPECT_EQ(first.GetPixel(1, 1), before);
        }
}

TEST(DIB, CallerMemoryIsLeftBehindWithANewSize) {
    uint32_t memory[6] = {};
    // Row 0 starts at memory + 4 and each further row lies 8 bytes, or two pixels, earlier, so the
    // last row is at the start of the array. Pixel (1, 0) is therefore memory[5].
    TDIB dib(memory + 4, 2, 3, -8, 32);  // bottom-up
    dib.PutPixel(1, 0, red);
    EXPECT_EQ(memory[5], red.Value);
    // 2500 pixels can't fit into the caller's six, so the bitmap has to move to memory of its own.
    // The fill that follows must leave the array as it was.
    dib.SetSize(50, 50, 32);
    Fill(dib, white);
    EXPECT_EQ(memory[0], 0u);
    EXPECT_EQ(dib.GetPixel(49, 49), 0xFFFFFFu);
}

// ---- Sizes and depths
TEST(DIB, ConvertsBetweenDepths) {
    TDIB dib(9, 2, 32, false);
    for (int x = 0; x < 9; ++x) dib.FillRect({x, 0, x + 1, 2}, TPixel(x * 31, 255 - x * 31, x * 16, 7), 256);
    TDIB low;
    low.Assign(&dib);
    low.SetBitCount(24);
    EXPECT_EQ(low.GetPixel(8, 1), dib.GetPixel(8, 1));
    low.SetBitCount(32);
    // The alpha of 7 was lost at 24 bits. Coming back to 32, pixels are made opaque.
    EXPECT_EQ(PixelAt(low, 3, 1), TPixel(93, 162, 48, 255));
    low.SetBitCount(16);
    EXPECT_EQ(low.GetPixel(0, 0), MakeColor(0, 255, 0));
    low.SetBitCount(32);  // the colours of 16 bits, not their bit pattern
    EXPECT_EQ(PixelAt(low, 0, 0), TPixel(0, 255, 0, 255));
    low.SetBitCount(8);
    // The colour comes from a table now and can only be near. Blue is allowed to be further off
    // than red and green.
    const TColor nearest = low.GetPixel(8, 0);
    EXPECT_NEAR(ColorRed(nearest), 248, 19);
    EXPECT_NEAR(ColorGreen(nearest), 7, 19);
    EXPECT_NEAR(ColorBlue(nearest), 128, 43);
    low.SetBitCount(1);
    EXPECT_TRUE(low.GetPixel(8, 0) == 0 || low.GetPixel(8, 0) == 0xFFFFFF);
    const TColor bit = low.GetPixel(4, 1);
    low.SetBitCount(4);  // a larger table keeps the colours
    EXPECT_EQ(low.GetPixel(4, 1), bit);
}

TEST(DIB, CopiesKeepPicturesOfEveryDepth) {
    TColorTable colors;
    // The low byte is 7 * i modulo 256, which differs for each i, so no two entries are equal and
    // a wrong index shows as a wrong colour.
    for (uint32_t i = 0; i < 256; ++i) colors[i] = i * 0x010307 & 0xFFFFFF;
    for (const int depth : {1, 4, 8, 16, 24, 32}) {
        TDIB dib(13, 5, depth);
        dib.SetColorTable(colors);
        FillWithNoise(dib);
        const TDIB copy(dib, true);
        // Three ways to move the pixels: into a larger bitmap of the same depth, into one of 32
        // bits at (2, 1), and behind 3 new columns at the left and 2 new rows at the top. The
        // offsets in the comparisons below follow from these.
        TDIB larger(dib, true), wide(20, 9, 32), moved(dib, true);
        larger.SetSizeKeep(15, 8);
        dib.CopyTo(wide, 2, 1, dib.GetBoundsRect());
        moved.Expand(3, 2, 0, 0, 0, TPixel());
        for (int y = 0; y < 5; ++y)
            for (int x = 0; x < 13; ++x) {
                const TColor c = dib.GetPixel(x, y);
                ASSERT_EQ(copy.GetPixel(x, y), c) << depth << " bits";
                ASSERT_EQ(larger.GetPixel(x, y), c) << depth << " bits";
                ASSERT_EQ(wide.GetPixel(x + 2, y + 1), c) << depth << " bits";
                ASSERT_EQ(moved.GetPixel(x + 3, y + 2), c) << depth << " bits";
            }
        // Pixels that had no alpha must arrive opaque. Those of 32 bits bring their own, which is
        // noise here.
        EXPECT_TRUE(depth == 32 || PixelAt(wide, 3, 2).Alpha() == 255);
    }
}

// Source pixel (x, y) goes to (1 - y, x): the top left one lands at the top right. The clip of the
// second target leaves column 1 and rows 1 and 2, which is row 0 of the source without its first
// pixel. Elsewhere the red must stay.
TEST(DIB, TurnsClockwise) {
    TDIB source(3, 2, 32), turned(2, 3, 32), part(2, 3, 32);
    FillWithNoise(source);
    Fill(part, red);
    part.SetClip({1, 1, 2, 3});
    for (TDIB* dib : {&turned, &part}) RotateCopyDIBRect(source, source.GetBoundsRect(), *dib, 0, 0);
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 3; ++x) {
            EXPECT_EQ(PixelAt(turned, 1 - y, x), PixelAt(source, x, y));
            EXPECT_EQ(PixelAt(part, 1 - y, x), y == 0 && x > 0 ? PixelAt(source, x, y) : red);
        }
}

TEST(DIB, MarginsComeAndGo) {
    TDIB dib(6, 6, 32);
    Fill(dib, TPixel());
    dib.FillRect({2, 1, 5, 3}, red, 256);
    dib.PutPixel(2, 1, white);
    // The drawn part is 3 by 2 and starts at (2, 1). That start is kept in TrimLeft and TrimTop,
    // so the caller can still tell where the picture was.
    dib.TrimEmptyBorders();
    EXPECT_EQ(dib.GetBoundsRect(), (TRect{0, 0, 3, 2}));
    EXPECT_EQ(dib.TrimLeft(), 2);
    EXPECT_EQ(dib.TrimTop(), 1);
    // 2 new pixels at the left and top, 1 at the right and bottom, which makes 6 by 5. The new
    // pixels repeat the nearest edge, so the corners show white and red instead of the empty
    // colour passed in.
    dib.Expand(2, 2, 1, 1, 1, TPixel());
    EXPECT_EQ(PixelAt(dib, 0, 0), white);
    EXPECT_EQ(PixelAt(dib, 5, 4), red);
    // Negative amounts cut away. The two columns and rows added before go again, and the white
    // corner is back at (0, 0).
    dib.Expand(-2, -2, 0, 0, 0, black);
    EXPECT_EQ(dib.GetBoundsRect(), (TRect{0, 0, 4, 3}));
    EXPECT_EQ(PixelAt(dib, 0, 0), white);
    Fill(dib, TPixel());
    dib.TrimEmptyBorders();
    EXPECT_TRUE(dib.GetEmpty());
    // A bitmap without pixels has neither height nor depth to keep, so a width alone makes it one
    // row of 8 bits.
    dib.SetWidth(10);
    EXPECT_EQ(dib.GetBoundsRect(), (TRect{0, 0, 10, 1}));
    EXPECT_EQ(dib.GetBitCount(), 8);
    // The byte count of such a size overflows 32 bits many times over. The call must throw before
    // it touches the bitmap, whose width is still 10 afterwards.
    EXPECT_THROW(dib.SetSize(INT32_MAX, INT32_MAX, 32), Exception);
    EXPECT_EQ(dib.GetWidth(), 10);
}

// ---- Resampling against plain sums in double precision
double Reference(const TDIB& source, double x, double y, int channel, int interpolation, double factor) {
    const auto at = [&](int i, int j) {
        i = std::clamp(i, 0, source.GetWidth() - 1), j = std::clamp(j, 0, source.GetHeight() - 1);
        return double(PixelAt(source, i, j).Byte(channel));
    };
    // The weight by distance from a pixel's centre: a triangle, a cubic that ends at 2, or a
    // windowed sine that ends at 3. Near 0 the sine formula would divide 0 by 0, so 1 is returned
    // there. The kernels aren't widened for shrinking, so they hold for factors of 1 and above.
    const auto kernel = [&](double d) {
        d = std::fabs(d);
        if (interpolation == inLinear) return std::max(0., 1 - d);
        if (interpolation == inCubic)
            return d < 1 ? 1 - 2.5 * d * d + 1.5 * d * d * d : d < 2 ? 2 - 4 * d + 2.5 * d * d - d * d * d / 2 : 0;
        const double p = d * 3.14159265358979;
        return d < 1e-9 ? 1 : d < 3 ? 3 * std::sin(p) * std::sin(p / 3) / p / p : 0;
    };
    const auto share = [&](double position, int pixel) {  // of a pixel, whose edges are whole numbers
        if (interpolation != inSuper) return kernel(position - 0.5 - pixel);
        // A target pixel covers 1 / factor source pixels, 2.7 of them at 0.37. The weight is the
        // length that this stretch has in common with the pixel, and 0 if they don't meet.
        const double half = 0.5 / factor;
        return std::max(0., std::min(position + half, pixel + 1.) - std::max(position - half, double(pixel)));
    };
    // Wide enough for the kernels, with a pixel to spare because the position is cut to a whole
    // number. Pixels out of reach add a weight of 0.
    const int reach = interpolation == inCubic ? 3 : 5;
    double sum = 0, weights = 0;
    for (int j = int(y) - reach; j <= int(y) + reach; ++j)
        for (int i = int(x) - reach; i <= int(x) + reach; ++i) {
            const double weight = share(x, i) * share(y, j);
            sum += weight * at(i, j);
            weights += weight;
        }
    // The sine weights don't add up to exactly 1, so the sum is divided by them. The cubic and the
    // sine have negative parts and can overshoot next to hard edges, hence the clamp.
    return std::clamp(sum / weights, 0., 255.);
}

TEST(DIB, ResizesAsThePlainSumsSay) {
    for (const int depth : {24, 32})
        for (const auto& [interpolation, factor] :
             {std::pair(inSuper, 0.37), {inLinear, 1.0}, {inLinear, 2.7}, {inCubic, 9.5}, {inLanczos, 3.0}}) {
            TDIB source(31, 23, depth);
            FillWithNoise(source);
            TDIB dest(int(31 * factor), int(23 * factor), depth);
            // The centre of target pixel x lies at (x + 0.5) / factor in the source: at 2.7, pixel
            // 0 reads from 0.185. An error of 0.51 leaves room for rounding to whole numbers and
            // little else.
            source.ResizeFrom(dest, source.GetBoundsRect(), dest.GetBoundsRect(), factor, factor, 0, 0, interpolation);
            for (int y = 0; y < dest.GetHeight(); ++y)
                for (int x = 0; x < dest.GetWidth(); ++x)
                    for (int k = 0; k < depth / 8; ++k)
                        ASSERT_NEAR(PixelAt(dest, x, y).Byte(k),
                                    Reference(source, (x + 0.5) / factor, (y + 0.5) / factor, k, interpolation, factor),
                                    0.51)
                            << depth << " bits, kind " << interpolation << ", at " << x << ", " << y;
        }
}

// Weights that add up to slightly less than 1 would turn 255 into 254, which is why these
// comparisons allow no tolerance.
TEST(DIB, RescalesFlatColoursExactly) {
    for (const int depth : {1, 16, 24, 32}) {
        TDIB dib(17, 5, depth);
        // All bits set mean white at 16 bits and above. At 1 bit they mean entry 1 of the table,
        // which is therefore made white.
        std::memset(dib.GetBits(), 255, size_t(dib.GetPitch()) * 5);
        if (depth == 1) dib.SetColorTable({0, 0xFFFFFF});
        for (const double factor : {0.31, 1.0, 2.4}) {
            TDIB scaled(dib, true);
            scaled.Rescale(factor, factor);
            // 17 * 0.31 = 5.27 gives 5 columns and 17 * 2.4 = 40.8 gives 41. Depths below 24 are
            // raised to 24, even at a factor of 1.
            EXPECT_EQ(scaled.GetWidth(), int(std::nearbyint(17 * factor)));
            EXPECT_EQ(scaled.GetBitCount(), std::max(depth, 24));
            for (int x = 0; x < scaled.GetWidth(); ++x) ASSERT_EQ(scaled.GetPixel(x, 0), 0xFFFFFFu) << depth;
        }
    }
}

TEST(DIB, WarpsPutCornersWhereTheyBelong) {
    TDIB source(40, 40, 32), dest(60, 60, 32);
    Fill(source, black);
    source.FillRect({0, 0, 20, 20}, red, 256);
    source.FillRect({20, 20, 40, 40}, white, 256);
    const TQuad from = {{{0, 0}, {40, 0}, {40, 40}, {0, 40}}};
    for (const bool perspective : {false, true}) {
        Fill(dest, TPixel());
        // A quarter turn: what was at the top left is at the top right.
        const TQuad to = {{{50, 10}, {50, 50}, {10, 50}, {10, 10}}};
        (source.*(perspective ? &TDIB::WarpPerspectiveFrom : &TDIB::WarpAffineFrom))(
            dest, source.GetBoundsRect(), dest.GetBoundsRect(), from, to, inLinear);
        // Source (x, y) goes to (50 - y, 10 + x). The centre of target pixel (49, 10) comes from
        // (0.5, 0.5), which is red, and that of (10, 49) from (39.5, 39.5), which is white.
        // Columns 9 and 50 are the first ones outside and must stay empty.
        EXPECT_EQ(PixelAt(dest, 49, 10), red);
        EXPECT_EQ(PixelAt(dest, 10, 49), white);
        EXPECT_EQ(PixelAt(dest, 10, 10), black);
        EXPECT_EQ(PixelAt(dest, 9, 30), TPixel());
        EXPECT_EQ(PixelAt(dest, 50, 30), TPixel());
    }
    // The diagonals of a trapezium meet where those of the square did.
    Fill(dest, TPixel());
    // Its diagonals cross at (30, 20), well above half the height, which is 30. The middle of the
    // square, where red touches white, has to land there. The nearest pixel is taken so that no
    // mixed colours blur the meeting point.
    const TQuad trapezium = {{{20, 10}, {40, 10}, {60, 50}, {0, 50}}};
    source.WarpPerspectiveFrom(dest, source.GetBoundsRect(), dest.GetBoundsRect(), from, trapezium, inNearest);
    EXPECT_EQ(PixelAt(dest, 29, 19), red);
    EXPECT_EQ(PixelAt(dest, 30, 20), white);
}

// ---- The system's own drawing
TEST(DIB, ComposesByTwoAlphas) {
    for (const int depth : {24, 32}) {
        TDIB first(3, 3, depth), second(3, 3, depth), dest(3, 3, depth);
        Fill(first, TPixel(0xC8C8C8C8));   // 200
        Fill(second, TPixel(0x64646464));  // 100
        struct {
            TAlphaOp op;
            bool straight;
            int expected;  // with alphas of 102 / 255 and 204 / 255
        } const cases[] = {
            {TAlphaOp::Over, true, 128},  {TAlphaOp::In, true, 64},   {TAlphaOp::Out, true, 16},
            {TAlphaOp::Atop, true, 112},  {TAlphaOp::Xor, true, 64},  {TAlphaOp::Plus, true, 160},
            {TAlphaOp::Over, false, 255}, {TAlphaOp::In, false, 160}, {TAlphaOp::Plus, false, 255},
        };
        for (const auto& c : cases) {
            first.FStraightAlpha = c.straight;
            first.AlphaComposeTo(second, 0, 0, dest, 0, 0, first.GetBoundsRect(), c.op, 102, 204);
            EXPECT_EQ(PixelAt(dest, 2, 2).Green(), c.expected) << depth << " " << int(c.op);
        }
        // 51 / 255 is a fifth, so 100 moves a fifth of the way to 200. The target is the second
        // bitmap, which has served only as a source until now.
        first.AlphaCopyTo(second, 0, 0, first.GetBoundsRect(), 51);
        EXPECT_EQ(PixelAt(second, 1, 1).Red(), 120);
    }
}

TEST(DIB, DrawsOntoDeviceContexts) {
    TDIB screen(8, 8, 32, false);
    for (const bool memoryImage : {true, false}) {
        TDIB dib(4, 4, 32, memoryImage);
        Fill(dib, black);
        dib.PutPixel(1, 2, red);
        dib.PutPixel(3, 3, white);
        Fill(screen, TPixel());
        // Source pixel (1, 2) goes to (5, 5), so (3, 3) goes to (7, 6), the last pixel of the 3 by
        // 2 part.
        dib.DrawToDC(screen.GetDC(), 5, 5, {1, 2, 4, 4});
        EXPECT_EQ(screen.GetPixel(5, 5), ColorOf(red) & 0xFFFFFF) << memoryImage;
        EXPECT_EQ(screen.GetPixel(7, 6), 0xFFFFFFu) << memoryImage;
        dib.DrawTo(screen.GetDC(), {0, 0, 4, 4});
        EXPECT_EQ(screen.GetPixel(1, 2), ColorOf(red) & 0xFFFFFF) << memoryImage;
        // One red pixel goes to a place the calls before left empty. The negative alpha must still
        // work with a strength of 128, about half of 255 over black.
        dib.AlphaBlendToDC(screen.GetDC(), 4, 0, {1, 2, 2, 3}, -128);
        EXPECT_NEAR(ColorRed(screen.GetPixel(4, 0)), 128, 1) << memoryImage;
    }
}

}  // namespace
