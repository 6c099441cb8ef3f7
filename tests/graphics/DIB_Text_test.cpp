/*
 * Draws short texts into a 32-bit bitmap and checks where their ink lands by scanning the raw
 * pixels for anything that isn't zero. The font system is started once before the first test and
 * shut down after the last, while each test gets its own font and a cleared bitmap. The tests
 * compare the box around the ink with the clip rectangle, with the measured rectangle and with the
 * moved origin. The last one draws a glowing text, which sizes its bitmap itself.
 */
#include <gtest/gtest.h>

#include "graphics/DIB.h"
#include "graphics/QuickFont.h"

namespace {

class TextsInBitmaps : public testing::Test {
protected:
    static void SetUpTestSuite() { InitQuickFont(); }
    static void TearDownTestSuite() { DoneQuickFont(); }
    void SetUp() override {
        Font.SetName(L"P_Large");
        Bitmap.FillRect(Bitmap.GetBoundsRect(), TPixel(), 256);
    }
    TQuickFont Font;
    TDIB Bitmap{200, 60, 32};

    // The box starts inside out, so the first inked pixel sets all four sides. Right and bottom
    // lie one past the ink. A bitmap without ink gives back the starting box, which for 200 x 60
    // pixels is Nothing.
    static TRect Inked(const TDIB& bitmap) {
        TRect box{bitmap.GetWidth(), bitmap.GetHeight(), 0, 0};
        for (int y = 0; y < bitmap.GetHeight(); ++y)
            for (int x = 0; x < bitmap.GetWidth(); ++x)
                if (reinterpret_cast<const uint32_t*>(bitmap.ReadRow(y))[x])
                    box = {std::min(box.Left, x), std::min(box.Top, y), std::max(box.Right, x + 1),
                           std::max(box.Bottom, y + 1)};
        return box;
    }
    const TRect Nothing{200, 60, 0, 0};
};

}  // namespace

TEST_F(TextsInBitmaps, StayInsideTheClipRectangle) {
    Bitmap.SetClip({20, 12, 45, 24});
    TRect rect{5, 5, 190, 50};
    Bitmap.DrawText(Font, L"Normalise", rect, 0, TPixel(0xFFFFFFFF), 272);
    EXPECT_EQ(rect, (TRect{5, 5, 190, 50})) << "only measuring changes it";
    const TRect first = Inked(Bitmap);
    EXPECT_GE(first.Left, 20);
    EXPECT_GE(first.Top, 12);
    // The text is wider than the clip, so its ink is cut exactly at the edge.
    EXPECT_EQ(first.Right, 45);

    // With the clip flag also inside the text's own rectangle; outside of the clip rectangle there is nothing.
    Bitmap.ResetClipRect();
    Bitmap.FillRect(Bitmap.GetBoundsRect(), TPixel(), 256);
    rect = {5, 5, 40, 50};
    Bitmap.DrawText(Font, L"Normalise", rect, QFT_Clip, TPixel(0xFFFFFFFF), 272);
    EXPECT_EQ(Inked(Bitmap).Right, 40);
    // The flag narrows the clip only for the one call.
    EXPECT_EQ(Bitmap.GetClipRect(), Bitmap.GetBoundsRect());
    // Lies wholly to the right of the bitmap, so the measure comes out empty, and the clip must
    // still be restored.
    rect = {300, 5, 400, 50};
    Bitmap.DrawText(Font, L"Normalise", rect, QFT_Clip | QFT_MeasureLines, TPixel(0xFFFFFFFF), 272);
    EXPECT_EQ(rect, TRect());
    EXPECT_EQ(Bitmap.GetClipRect(), Bitmap.GetBoundsRect());
}

TEST_F(TextsInBitmaps, AreMeasuredWhereTheyAreDrawn) {
    for (double offset : {0.0, 3.0}) {
        // A shifted font must move the measured box along with the ink.
        Font.YOffset = offset;
        TRect rect{30, 8, 190, 50};
        Bitmap.SetClip({10, 6, 200, 60});
        Bitmap.DrawText(Font, L"Wave", rect, QFT_MeasureInk, TPixel(0xFFFFFFFF), 0);
        EXPECT_EQ(Inked(Bitmap), Nothing) << "without opacity there is only the measure";
        TRect drawn{30, 8, 190, 50};
        Bitmap.DrawText(Font, L"Wave", drawn, 0, TPixel(0xFFFFFFFF), 256);
        const TRect ink = Inked(Bitmap);
        EXPECT_NEAR(ink.Left, rect.Left, 1);
        EXPECT_EQ(ink.Top, rect.Top);
        EXPECT_NEAR(ink.Right, rect.Right, 1);
        EXPECT_EQ(ink.Bottom, rect.Bottom);
        // Ink left from this round would widen the next box.
        Bitmap.FillRect(Bitmap.GetBoundsRect(), TPixel(), 256);
    }
}

TEST_F(TextsInBitmaps, FollowTheDrawingOriginAndTheFontsColour) {
    Font.SetColor(0x0000FF);  // red
    Bitmap.MoveOrigin(50, 10);
    TRect rect{0, 0, 100, 40};
    // White leaves the font's own colour as it is.
    Bitmap.DrawText(Font, L"IIII", rect, 0, TPixel(0xFFFFFFFF), 256);
    Bitmap.MoveOrigin(-50, -10);
    const TRect ink = Inked(Bitmap);
    EXPECT_GE(ink.Left, 50);
    EXPECT_LE(ink.Left, 53);
    int red = 0, other = 0;
    for (int x = 0; x < 200; ++x) {
        // Four rows below the top of the ink this crosses the stems of the letters. A sum above
        // 500 takes at least two pixels, as each adds 255 at most.
        const TPixel pixel(reinterpret_cast<const uint32_t*>(Bitmap.ReadRow(ink.Top + 4))[x]);
        red += pixel.Red();
        other += pixel.Green() + pixel.Blue();
    }
    EXPECT_GT(red, 500);
    EXPECT_EQ(other, 0);
}

TEST_F(TextsInBitmaps, AGlowingTextHasRoomForItsHalo) {
    TDIB label(4, 4, 32);
    // Far larger than the text, so it sets no limit and the label's size comes from the text and
    // its halo.
    TRect rect{0, 0, 10000, 10000};
    label.RenderGlowText(Font, L"Copied 12 ms", rect, 0, TPixel(0xFFFFFFFF), TPixel(0xFF000000), 256, 6);
    int width, height;
    Font.MeasureText(L"Copied 12 ms", width, height);
    EXPECT_NEAR(label.GetWidth(), width + 4, 1);
    const TRect ink = Inked(label);
    EXPECT_LE(ink.Left, 1);
    EXPECT_GE(ink.Right, label.GetWidth() - 1);
    // An empty text must still leave a bitmap at least one pixel wide.
    label.RenderGlowText(Font, L"", rect, 0, TPixel(0xFFFFFFFF), TPixel(0xFF000000), 256, 6);
    EXPECT_GE(label.GetWidth(), 1);
}
