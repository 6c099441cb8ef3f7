// Lines, discs and round rectangles. With HALVORIN_SHEETS set to a folder, a sheet that shows them all is saved there.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

#include "graphics/DIBmp.h"
#include "graphics/SoftLines.h"
#include "support/GuardedBytes.h"

namespace {
constexpr TPixel white(0xFFFFFFFF), orange(0xFFFFA030), blue(0xFF4090FF), dark(0xFF202428);

struct TShape {
    const char* Name;
    std::function<void(TDIB&, float x, float y, float s)> Draw;  // in a square of 48 * s around (x, y)
};

const std::vector<TShape>& Shapes() {
    // A reference to a vector that is never deleted, so no destructor runs at exit. It is filled
    // in the first call and shared by the sheet and the clipping test.
    static const std::vector<TShape>& shapes = *new std::vector<TShape>{
        {"disc", [](TDIB& d, float x, float y, float s) { d.FillCircle(x, y, 0, 20 * s, orange, 1); }},
        {"half disc", [](TDIB& d, float x, float y, float s) { d.FillCircle(x, y, 0, 12.5f * s, orange, 0.5f); }},
        {"thin ring", [](TDIB& d, float x, float y, float s) { d.FillCircle(x, y, 19 * s, 20 * s, orange, 1); }},
        {"ring", [](TDIB& d, float x, float y, float s) { d.FillCircle(x, y, 8 * s, 20 * s, blue, 1); }},
        {"subpixel", [](TDIB& d, float x, float y, float s) { d.FillCircleSubpixel(x, y, 0, 6 * s, white, 1); }},
        {"glow", [](TDIB& d, float x, float y, float s) { d.GlowCircle(x, y, 10 * s, 22 * s, orange, 1, 3); }},
        {"linear glow", [](TDIB& d, float x, float y, float s) { d.GlowCircle(x, y, 10 * s, 22 * s, blue, 1, 0); }},
        {"spot", [](TDIB& d, float x, float y, float s) { d.NoiseCircle(x, y, 22 * s, 0.6f, white, 1, 4); }},
        {"arc", [](TDIB& d, float x, float y, float s) { d.FillArc(x, y, 8 * s, 20 * s, blue, 1, false); }},
        {"steep arc", [](TDIB& d, float x, float y, float s) { d.FillArc(x, y, 8 * s, 20 * s, blue, 1, true); }},
        {"metal", [](TDIB& d, float x, float y, float s) {
             d.DrawShape(x, y, 0, 20 * s, white, 0.8f, 2, 0, 0.5f, 0, 0, 0.2f);
         }},
        {"lobes", [](TDIB& d, float x, float y, float s) {
             d.DrawShape(x, y, 8 * s, 20 * s, white, 1, 12, 1, 0, 0, 0, -0.3f);
         }},
        {"grooves", [](TDIB& d, float x, float y, float s) {
             d.DrawShape(x, y, 0, 20 * s, white, 1, 2, 0x1C, 0, 0.4f / s, 0.5f, 0.5f);
         }},
        {"hourglass", [](TDIB& d, float x, float y, float s) {
             d.DrawShape(x, y, 0, 20 * s, white, 1, 1, 0x20, 0, 0, 0, 0);
         }},
        {"sector", [](TDIB& d, float x, float y, float s) {
             const int size = int(48 * s);
             // The mask is a ring from 12 to 20 units with edges one pixel soft. Its value is the
             // distance to the nearer edge plus a half: at s = 1, radius 16 gives 255 and radius
             // 20 gives 127.
             TDIB mask(size, size, 8);
             for (int v = 0; v < size; ++v)
                 for (int u = 0; u < size; ++u) {
                     const float r = std::hypot(float(u - size / 2), float(v - size / 2));
                     mask.GetScanLine(v)[u] =
                         uint8_t(255 * std::clamp(std::min(20 * s - r, r - 12 * s) + 0.5f, 0.f, 1.f));
                 }
             // The mask can only sit on whole pixels, while the angles turn around the exact
             // centre. The angles from 4 to 6 radians are left out.
             d.FillShapeFromMask(mask, int(x) - size / 2, int(y) - size / 2, x, y, 4, 6, orange, 1);
         }},
        {"lines", [](TDIB& d, float x, float y, float s) {
             for (int i = 0; i < 12; ++i) {
                 // 0.5236 is a twelfth of a full turn. The lines start at a quarter of the radius,
                 // so they don't meet in the middle.
                 const float a = float(i) * 0.5236f, dx = std::cos(a) * 20 * s, dy = std::sin(a) * 20 * s;
                 d.DrawLineAA(x + dx / 4, y + dy / 4, x + dx, y + dy, 0, white);
             }
         }},
        {"wide lines", [](TDIB& d, float x, float y, float s) {
             for (int i = 0; i < 12; ++i) {
                 const float a = float(i) * 0.5236f, dx = std::cos(a) * 20 * s, dy = std::sin(a) * 20 * s;
                 d.DrawLineAA(x + dx / 4, y + dy / 4, x + dx, y + dy, 2, white);
             }
         }},
        {"thick line", [](TDIB& d, float x, float y, float s) {
             d.DrawLineF(x - 16 * s, y - 14 * s, x + 16 * s, y + 10 * s, 3 * s, blue, 0, 1);
             d.DrawLineFSubpixel(x - 16 * s, y + 16 * s, x + 16 * s, y + 18 * s, s, white, 0xFF00FF00, 1);
         }},
        {"round rectangle", [](TDIB& d, float x, float y, float s) {
             // These rectangles take whole pixels, so centre and size are cut to integers. The
             // four flags choose the corners that are rounded; one is left square to show the
             // difference.
             const int r = int(20 * s), cx = int(x), cy = int(y);
             d.FillRoundRect({cx - r, cy - r / 2, cx + r, cy + r / 2}, r / 3, blue, 128, true, true, false, true);
         }},
        {"round frame", [](TDIB& d, float x, float y, float s) {
             const int r = int(20 * s), cx = int(x), cy = int(y);
             d.FrameRoundRect({cx - r, cy - r / 2, cx + r, cy + r / 2}, r / 3, int(2 * s), white, 128, true, true,
                              false, true);
         }},
        {"round gradient", [](TDIB& d, float x, float y, float s) {
             const int r = int(20 * s), cx = int(x), cy = int(y);
             d.GradientRoundRect({cx - r, cy - r, cx + r, cy + r}, r / 3, white, blue, 256, true, true, false, true);
         }},
        {"wave", [](TDIB& d, float x, float y, float s) {
             TWaveSpan span;
             for (int i = int(-20 * s); i < int(20 * s); ++i) {
                 // The square makes the wave steeper towards both ends, up to sin(8) at 20 * s.
                 // Dividing by s twice keeps its form the same at each scale.
                 const auto wave = [&](float at) { return y - 18 * s * std::sin(at * at * 0.02f / s / s); };
                 const float low = wave(float(i)), high = wave(float(i) + 1);
                 // Each column spans the curve from its left to its right edge. The span remembers
                 // the column before, so columns must be drawn from left to right, and the first
                 // one has to restart it.
                 span.UpdateEx(low, high, 0, i == int(-20 * s) ? wsRestart : 0);
                 DrawSoftVLine(d, int(x) + i, span, orange, 2);
             }
         }},
    };
    return shapes;
}

void DrawSheet(TDIB& sheet, float s) {
    sheet.FillRect(sheet.GetBoundsRect(), dark);
    int i = 0;
    for (const TShape& shape : Shapes()) {
        const float cell = 48 * s;
        // Six cells in a row, filled by rows: shape 7 goes to column 1 of row 1, and its centre is
        // (72, 72) at s = 1. The sheet has four rows, so there is room for 24 shapes.
        shape.Draw(sheet, (float(i % 6) + 0.5f) * cell, (float(i / 6) + 0.5f) * cell, s);
        ++i;
    }
}

// Gives the painted area for colours with a blue of 255 on black: two pixels covered by half count
// as one.
double Sum(const TDIB& dib) {  // of the blue channel, in full pixels
    double sum = 0;
    for (int y = 0; y < dib.GetHeight(); ++y)
        for (int x = 0; x < dib.GetWidth(); ++x) sum += ColorBlue(dib.GetPixel(x, y));
    return sum / 255;
}

// The caller owns the bitmap.
TDIB* Black() {
    auto* const dib = new TDIB(64, 64, 32);
    dib->FillRect(dib->GetBoundsRect(), TPixel());
    return dib;
}
double Painted(const std::function<void(TDIB&)>& draw) {
    const std::unique_ptr<TDIB> dib(Black());
    draw(*dib);
    return Sum(*dib);
}
}  // namespace

TEST(Shapes, SheetForTheEye) {
    // Nothing is compared here, so without a folder to save to the test is skipped.
    const wchar_t* folder = _wgetenv(L"HALVORIN_SHEETS");
    if (!folder) GTEST_SKIP();
    for (const int s : {1, 2}) {
        TDIB sheet(288 * s, 192 * s, 32);
        DrawSheet(sheet, float(s));
        sheet.SaveToFile(String(folder) + L"\\shapes" + IntToStr(s) + L"00.png");
    }
}

// A control repaints the part of itself that changed: it must fit what is around it.
TEST(Shapes, AClippedShapeIsAPartOfTheWholeOne) {
    for (const int depth : {24, 32})
        for (const TShape& shape : Shapes()) {
            TDIB whole(64, 64, depth), part(64, 64, depth);
            // The background has to be filled before the clip is set, or it would be missing
            // outside the clip.
            for (TDIB* dib : {&whole, &part}) dib->FillRect(dib->GetBoundsRect(), dark);
            // Off the pixel grid and at an odd scale, so that edges have partial coverage and a
            // shifted start would show.
            shape.Draw(whole, 31.3f, 30.6f, 1.2f);
            const TRect clip = {25, 20, 60, 33};
            part.SetClip(clip);
            shape.Draw(part, 31.3f, 30.6f, 1.2f);
            int differences = 0;
            for (int y = 0; y < 64; ++y)
                for (int x = 0; x < 64; ++x) {
                    const bool inside = x >= clip.Left && x < clip.Right && y >= clip.Top && y < clip.Bottom;
                    // Outside the clip nothing may have changed, so the background is expected
                    // there. Only the three colour channels are compared, as a 24-bit bitmap has
                    // no alpha.
                    const TColor expected = inside ? whole.GetPixel(x, y) : ColorOf(dark) & 0xFFFFFF;
                    const TColor got = part.GetPixel(x, y);
                    for (int c = 0; c < 24; c += 8)
                        differences += std::abs(int(got >> c & 255) - int(expected >> c & 255)) > 1;
                }
            EXPECT_EQ(differences, 0) << shape.Name << " at " << depth << " bits";
        }
}

// Positions come from curves, files and mice; the pixels end where memory can't be touched.
TEST(Shapes, NoCoordinateLeavesTheBitmapOrHangs) {
    // Comes before the bitmap, so that the pixels are allocated while it is in force and are
    // released before it ends.
    const GuardedAllocations guarded;
    const float infinity = std::numeric_limits<float>::infinity();
    // Eleven values in three places make 1331 combinations. NaN fails every ordered comparison,
    // the huge ones don't fit an int, and 1e-30 is a divisor close to zero. There is nothing to
    // compare: the test passes if it gets to its end.
    const float values[] = {NAN, infinity, -infinity, 1e30f, -1e30f, 1e7f, -3e9f, -20, 0, 17.5f, 1e-30f};
    TDIB dib(19, 11, 32);
    for (const float a : values)
        for (const float b : values)
            for (const float c : values) {
                dib.FillCircle(a, b, c, 5, white, 1);
                dib.FillCircle(5, a, b, c, white, 1);
                dib.GlowCircle(a, 5, b, c, white, 1, 2);
                dib.GlowCircle(5, 5, 2, 9, white, a, b);
                dib.NoiseCircle(a, 5, b, c, white, 1, 2);
                dib.FillArc(a, 5, b, c, white, 1, true);
                dib.DrawShape(a, 5, b, c, white, 1, 2, 0, 0, 1, 1, 0);
                dib.DrawShape(5, 5, 0, 8, white, 1, a, 0x18, b, c, 1, c);
                dib.DrawLineAA(a, b, c, 5, 2, white);
                dib.DrawLineF(a, b, c, 5, 2, white, 0, 1);
                dib.DrawLineF(5, 5, a, 8, b, white, 0x1000, c);
                DrawSoftVLine(dib, 7, a, b, c, 5, white, 1, 256);
                DrawSoftVLine(dib, 7, 5, a, b, c, white, 1, 256);
            }
    // From a rectangle turned inside out, over an empty one, to radii and thicknesses far larger
    // than the bitmap.
    for (const int size : {-5, 0, 1, 2, 1000000}) {
        dib.FillRoundRect({2, 2, 2 + size, 9}, size, white, 200, true, true, true, true);
        dib.FrameRoundRect({2, 2, 12, 2 + size}, 3, size, white, 200, true, false, true, true);
        dib.GradientRoundRect({2, 2, 2 + size, 9}, 3, white, blue, 200, true, true, true, false);
    }
}

TEST(Shapes, AreasAreThoseOfGeometry) {
    const float pi = 3.14159265f;
    for (const float r : {3.f, 7.5f, 20.f}) {
        // Edges are soft, and the area matches a radius half a pixel smaller than the one given,
        // hence r + 0.5. The tolerance grows with the circumference: 4 * r is about 0.64 pixels
        // along the edge.
        EXPECT_NEAR(Painted([&](TDIB& d) { d.FillCircle(31.3f, 32.1f, 0, r + 0.5f, white, 1); }), pi * r * r, 4 * r)
            << r;
        // The fifth number is half the width. The ends are round, so the area is a rectangle of
        // length by r plus a disc of diameter r: for r = 3, 61.2 + 7.1.
        EXPECT_NEAR(Painted([&](TDIB& d) { d.DrawLineF(20, 31, 40, 35, r / 2 + 0.5f, white, 0, 1); }),
                    std::hypot(20, 4) * r + pi * r * r / 4, r)
            << r;
    }
    // A thin line paints one pixel's worth per step along its longer axis, not per unit of length:
    // 40 across and 20 up give 40, though the line is 44.7 long.
    for (const float y : {10.f, 20.5f, 55.f})
        EXPECT_NEAR(Painted([&](TDIB& d) { d.DrawLineAA(10, 30, 50, y, 0, white); }), std::max(40.f, std::abs(y - 30)),
                    0.7);
    // Curves of any steepness are as thick as the vertical distance between their columns asks for.
    EXPECT_NEAR(Painted([&](TDIB& d) { DrawSoftVLine(d, 5, 10.25f, 10.25f, 30.5f, 30.5f, white); }), 21.25, 0.02);
    // Slanted edges count by their mean: (10 + 14) / 2 = 12 and (30 + 24) / 2 = 27, and the line's
    // own width adds 1, which makes 16. In the same way the level case above is 30.5 - 10.25 + 1 =
    // 21.25.
    EXPECT_NEAR(Painted([&](TDIB& d) { DrawSoftVLine(d, 5, 10, 14, 30, 24, white); }), 16, 0.1);
}

TEST(Shapes, ThinLinesHitTheirPixels) {
    const std::unique_ptr<TDIB> dib(Black());
    // A line without length paints nothing.
    dib->DrawLineAA(0.5f, 0.5f, 0.5f, 0.5f, 0, white);
    EXPECT_EQ(Sum(*dib), 0);
    // The end point is left out: from 3 to 9 the pixels 3 to 8 are painted, so joined lines don't
    // paint their common point twice.
    dib->DrawLineAA(3, 2, 9, 2, 0, white);
    EXPECT_EQ(Sum(*dib), 6);
    EXPECT_EQ(dib->GetPixel(3, 2), 0xFFFFFFu);
    EXPECT_EQ(dib->GetPixel(8, 2), 0xFFFFFFu);
    // A wide translucent line is nowhere brighter than its alpha.
    const std::unique_ptr<TDIB> wide(Black());
    wide->DrawLineF(10, 20, 40, 20, 5, white, 0, 0.5f);
    EXPECT_NEAR(int(wide->GetPixel(25, 20) & 0xFF), 128, 1);
    // Trims stop at the middle: a dot remains.
    EXPECT_LT(Painted([](TDIB& d) { d.DrawLineF(10, 10, 14, 10, 3, white, 0xFF00FF00, 1); }),
              Painted([](TDIB& d) { d.FillCircle(12, 10, 0, 3.6f, white, 1); }));
}

// Where two parts overlapped, a translucent rectangle would show a cross or dots.
TEST(Shapes, TranslucentRoundRectanglesArePaintedOnce) {
    // Returns the brightest blue value. White at 100 of 256 on black gives about 100; a pixel
    // painted twice would reach about 160.
    const auto shades = [](const std::function<void(TDIB&)>& draw) {
        const std::unique_ptr<TDIB> dib(Black());
        draw(*dib);
        int most = 0;
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x) most = std::max(most, ColorBlue(dib->GetPixel(x, y)));
        return most;
    };
    for (const bool round : {false, true})
        for (const int thickness : {1, 3, 9, 12, 30}) {
            const TRect rect = {5, 6, 40, 31};
            EXPECT_LE(shades([&](TDIB& d) { d.FillRoundRect(rect, 9, white, 100, round, true, round, true); }), 100);
            EXPECT_LE(
                shades([&](TDIB& d) { d.FrameRoundRect(rect, 9, thickness, white, 100, round, true, true, round); }),
                100)
                << thickness;
            EXPECT_LE(
                shades([&](TDIB& d) { d.GradientRoundRect(rect, 9, white, white, 100, round, true, true, true); }),
                101);
        }
    // Without round corners there is no soft edge, so the area must be exact.
    EXPECT_EQ(Painted([](TDIB& d) {
                  d.FillRoundRect({5, 6, 40, 31}, 9, white, 256, false, false, false, false);
              }),
              35 * 25);
}

TEST(Shapes, ASectorLeavesOutExactlyItsAngles) {
    TDIB mask(64, 64, 8);
    for (int y = 0; y < 64; ++y) std::fill_n(mask.GetScanLine(y), 64, uint8_t(255));
    const float pi = 3.14159265f;
    // The share of the mask that remains, out of 64 * 64 = 4096 pixels.
    const auto painted = [&](float from, float to) {
        return Painted([&](TDIB& d) { d.FillShapeFromMask(mask, 0, 0, 31.5f, 31.5f, from, to, white, 1); }) / 4096;
    };
    // Leaving out a full turn must leave nothing, not even a faint ray where start and end meet.
    // Equal angles, on the other hand, leave out nothing.
    EXPECT_EQ(painted(1, 1 + 2 * pi), 0);  // no seam
    EXPECT_EQ(painted(1, 1), 1);
    // Starting at 3 or 5, the half turn passes the angles pi and 2 * pi, where a comparison of
    // plain angles would break.
    for (const float from : {0.f, 1.f, 3.f, 5.f}) EXPECT_NEAR(painted(from, from + pi), 0.5, 0.01) << from;
    EXPECT_NEAR(painted(pi / 2, pi), 0.75, 0.01);
}

TEST(WaveSpan, NeighbouringColumnsJoin) {
    TWaveSpan span;
    span.UpdateEx(10, 10, 1, wsRestart);
    span.UpdateEx(20, 22, 1, 0);  // reaches back to row 10
    EXPECT_EQ(span.Lo, 10);
    EXPECT_EQ(span.Hi, 22);
    // PrevHi still belongs to the column before, as Lo was stretched back to it.
    EXPECT_EQ(span.PrevHi, 10);
    // With this flag the gap from 22 to 30 stays open.
    span.UpdateEx(30, 31, 1, wsNoReach);
    EXPECT_EQ(span.Lo, 30);
    // A thin line gets no thinner than nothing.
    EXPECT_NEAR(span.UpdateEx(5, 5.2f, -1, wsRestart), -0.1f, 1e-5);
    // -0.1 is minus half the height of 0.2: taking that off both ends lets them meet instead of
    // cross.
    EXPECT_NEAR(span.Lo, span.Hi, 1e-5);
    // 255 acts as a negative width and thins the line by a quarter pixel.
    EXPECT_EQ(span.UpdateEx(5, 6, 255, wsRestart), -0.25f);
    span.Update(3, 7, 0.5f, wsRestart);
    // Update stores the widened ends: 3 - 0.5 and 7 + 0.5.
    EXPECT_EQ(span.PrevLo, 2.5f);
    EXPECT_EQ(span.PrevHi, 7.5f);
}
