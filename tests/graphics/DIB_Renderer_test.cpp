// What controls rely on when they draw on a bitmap through its renderer.
#include <gtest/gtest.h>

#include "core/Colors.h"
#include "graphics/AggRenderer.h"
#include "graphics/DIB.h"

namespace {

// Opacity is in the top byte and red in the lowest. GetPixel returns colours without the top byte,
// so Red reads back as 0x0000FF.
constexpr TColor Red = 0xFF0000FF, White = 0xFFFFFFFF;

// Each test gets a black bitmap of 40 x 20 pixels. Rows of 32-bit pixels have no padding, so one
// fill covers them all.
class DIB_Renderer : public testing::Test {
protected:
    DIB_Renderer() {
        BindAggRenderer();
        std::fill_n(reinterpret_cast<uint32_t*>(Bitmap.GetBits()), 40 * 20, 0);
    }
    // Green alone is enough, as the tests that use it draw only in greys.
    int Gray(int x, int y) const { return ColorGreen(Bitmap.GetPixel(x, y)); }

    TDIB Bitmap{40, 20, 32};
};

TEST_F(DIB_Renderer, DrawsFromTheOriginAndInsideTheClipRectangleOfTheBitmap) {
    Bitmap.MoveOrigin(10, 5);
    // The clip rectangle counts from the moved origin: 2 to 8 becomes columns 12 to 17. The
    // rectangle's own height ends it after row 8.
    Bitmap.SetClip({2, 0, 8, 40});
    IAggRenderer& r = *Bitmap.GetRenderer();
    r.SetFillColor(Red);
    r.Rectangle(0, 0, 30, 4);
    EXPECT_EQ(Bitmap.GetPixel(12, 5), 0x0000FFu);
    EXPECT_EQ(Bitmap.GetPixel(17, 8), 0x0000FFu);
    for (const TPoint outside : {TPoint{11, 5}, {18, 5}, {12, 4}, {12, 9}})
        EXPECT_EQ(Bitmap.GetPixel(outside.X, outside.Y), 0u) << outside.X << ", " << outside.Y;

    // Both go on to hold when they change.
    Bitmap.MoveOrigin(10, 0);
    // Moves add up, so the origin is now (20, 5). The clip covers columns 20 to 24, and the
    // rectangle's row 3 is row 8 of the bitmap.
    Bitmap.SetClip({0, 0, 5, 5});
    r.Rectangle(-10, 3, 30, 4);
    EXPECT_EQ(Bitmap.GetPixel(20, 8), 0x0000FFu);
    EXPECT_EQ(Bitmap.GetPixel(25, 8), 0u);
}

TEST_F(DIB_Renderer, LeavesCopiesOfTheBitmapAlone) {
    // One copy is made before the renderer is fetched and one after, so the shared pixels must be
    // separated when drawing, not just in GetRenderer.
    TDIB before;
    before.Assign(&Bitmap);
    IAggRenderer& r = *Bitmap.GetRenderer();
    TDIB between;
    between.Assign(&Bitmap);
    r.SetFillColor(White);
    r.Rectangle(0, 0, 40, 20);
    EXPECT_EQ(Gray(5, 5), 255);
    EXPECT_EQ(before.GetPixel(5, 5), 0u);
    EXPECT_EQ(between.GetPixel(5, 5), 0u);

    // Nor does it draw into a bitmap whose picture this one takes over.
    TDIB other(40, 20, 32);
    other.FillRect(other.GetBoundsRect(), TPixel());
    Bitmap.Assign(&other);
    r.Rectangle(0, 0, 40, 20);
    EXPECT_EQ(Gray(5, 5), 255);
    EXPECT_EQ(other.GetPixel(5, 5), 0u);
}

TEST_F(DIB_Renderer, FollowsTheBitmapToNewPixels) {
    IAggRenderer& r = *Bitmap.GetRenderer();
    r.SetFillColor(White);
    Bitmap.SetSize(400, 300, 32);
    r.Rectangle(390, 290, 1000, 1000);
    EXPECT_EQ(Gray(399, 299), 255);
    Bitmap.SetSize(10, 10, 24);  // nothing to draw into
    // Only has to return without harm.
    r.Rectangle(0, 0, 400, 300);
}

TEST_F(DIB_Renderer, TurnsTheFrameOfAHorizontalSliderOntoItsSide) {
    IAggRenderer& r = *Bitmap.GetRenderer();
    r.SetFillColor(White);
    // A quarter turn takes (x, y) to (40 - y, x). The rectangle from (2, 10) to (6, 30) therefore
    // covers columns 10 to 29 and rows 2 to 5.
    Bitmap.RendererRotateAt(0, 40, 1.5707963267948966f, 0, -40);
    r.Rectangle(2, 10, 6, 30);  // of a frame 20 wide and 40 high
    Bitmap.TranslateRenderer();
    EXPECT_EQ(Gray(40 - 10 - 1, 2), 255);
    EXPECT_EQ(Gray(10, 5), 255);
    EXPECT_EQ(Gray(9, 3), 0);
    EXPECT_EQ(Gray(15, 6), 0);
}

TEST_F(DIB_Renderer, GradientsRunAsTheirCallersSay) {
    IAggRenderer& r = *Bitmap.GetRenderer();
    // Sets only the direction, left to right over 40 pixels; the calls below set the colours.
    r.LinearGradient(0, 0, 40, 0, aggFill);
    const auto row = [&] {
        r.Rectangle(0, 0, 40, 20);
        return std::array{Gray(0, 3), Gray(10, 3), Gray(20, 3), Gray(39, 3)};
    };
    const auto expect = [&](const std::array<int, 4>& expected) {
        const auto got = row();
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(got[i], expected[i], 2) << i;
    };
    // Colours are taken at pixel centres: column 10 gives 10.5 / 40 * 255 = 67.
    Bitmap.SetRendererGradient(0xFF000000, White, 0, 0, aggFill);
    expect({3, 67, 131, 252});
    Bitmap.SetRendererGradient3(White, 0xFF000000, White, 128, 0, 0, 0, aggFill);
    expect({249, 121, 6, 249});
    // The shade is added to the base colour and the sum is limited to a byte. Column 10 gives 128
    // - 200 + 0.2625 * 400 = 33, and the ends stop at 0 and 255.
    Bitmap.SetRendererShadeGradient(0xFF808080, -200, 200, 0, 0, aggFill);
    expect({0, 33, 133, 255});
    // All of these are splits that callers may come to.
    for (const int split : {-5, 0}) {
        Bitmap.SetRendererGradient3(White, 0xFF000000, White, split, 0, 0, 0, aggFill);
        expect({3, 67, 131, 252});
    }
    // With the split past the end, the last colour drops out.
    for (const int split : {256, 1000}) {
        Bitmap.SetRendererGradient3(0xFF000000, White, 0xFF000000, split, 0, 0, 0, aggFill);
        expect({3, 67, 131, 252});
    }
    // The base grey 32 holds up to 128 of 255 and then brightens by up to 100, so column 20 is
    // barely past the split with 34.
    Bitmap.SetRendererGradientTail(0xFF202020, 0, 100, 128, 0, aggFill);
    expect({32, 32, 34, 131});
    // No room is left for the tail, so the base colour fills the whole row.
    for (const int split : {255, 256, 1000}) {
        Bitmap.SetRendererGradientTail(0xFF202020, 0, 100, split, 0.5f, aggFill);
        expect({32, 32, 32, 32});
    }
}

TEST_F(DIB_Renderer, RectanglesHaveTheCornersAskedFor) {
    IAggRenderer& r = *Bitmap.GetRenderer();
    r.SetFillColor(White);
    TCornerGeometry shape = {4, 2, 36, 18, {}, {}, {1, 1, 1, 1}, {}};
    Bitmap.AddRoundRectPath(shape);
    EXPECT_TRUE(r.HitTest(4.1, 2.1, 0));
    EXPECT_TRUE(r.HitTest(35.9, 17.9, 0));
    EXPECT_FALSE(r.HitTest(3.9, 10, 0));

    // An ellipse whose radius is 8 at the top left, a chamfer at the bottom right.
    shape.RadiusX[0] = shape.RadiusY[0] = shape.RadiusX[2] = shape.RadiusY[2] = 8;
    shape.Kind[0] = 1;
    // Must replace the earlier outline: the point of the second check below lies within the square
    // corner.
    Bitmap.AddRoundRectPath(shape);
    // The corner's centre is (12, 10), and the arc crosses the diagonal at 8 * 0.707 from it,
    // between the two points.
    EXPECT_TRUE(r.HitTest(12 - 8 * 0.70, 10 - 8 * 0.70, 0));
    EXPECT_FALSE(r.HitTest(12 - 8 * 0.72, 10 - 8 * 0.72, 0));
    // The chamfer runs from (36, 10) to (28, 18), where x + y = 46. The points add up to 45.8 and
    // 46.2.
    EXPECT_TRUE(r.HitTest(31.9, 13.9, 0));
    EXPECT_FALSE(r.HitTest(32.1, 14.1, 0));

    // Every kind stays a closed shape around the middle.
    for (int kind = 0; kind <= 14; ++kind) {
        for (uint8_t& k : shape.Kind) k = uint8_t(kind);
        for (int i = 0; i < 4; ++i) shape.RadiusX[i] = shape.RadiusY[i] = 7, shape.Factor[i] = 0.4f;
        Bitmap.AddRoundRectPath(shape);
        EXPECT_TRUE(r.HitTest(20, 10, 0)) << kind;
        EXPECT_FALSE(r.HitTest(20, 19, 0)) << kind;
    }
}

TEST_F(DIB_Renderer, ControlsPaintWithoutTheLibrary) {
    UnbindAggRenderer();
    TDIB bitmap(10, 10, 32);
    IAggRenderer* r = bitmap.GetRenderer();
    // Without the library there is still an object to call, so controls needn't check for null.
    ASSERT_TRUE(r);
    bitmap.SetRendererGradient(Red, White, 0, 0, aggFill);
    r->Rectangle(0, 0, 10, 10);
    bitmap.DrawRendererCircle(5, 5, 3, 1);
    // Undoes the unbinding for whatever runs next.
    BindAggRenderer();
}

}  // namespace
