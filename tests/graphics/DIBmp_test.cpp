/*
 * Checks bitmaps that hold a strip of frames side by side, and the helpers built around them. The
 * number given to SetILCount decides where GetGlyphRect puts a frame, and DrawMode decides whether
 * DrawGlyphTo copies or blends it. A bitmap list takes its default size from the frames of its
 * glyph. Scratch bitmaps come from a shared pool, so what is acquired has to be released, and the
 * pool is flushed at the end.
 */
#include "graphics/DIBmp.h"

#include <gtest/gtest.h>

#include "graphics/BmpLists.h"

TEST(GlyphStrips, FramesLieWhereTheStripHasThem) {
    const auto frame = [](int width, int count, int index) {
        TDIBmp strip(width, 16, 32);
        strip.SetILCount(count);
        return strip.GetGlyphRect(index);
    };
    // A positive count divides the strip: 100 / 4 = 25, so frame 3 starts at 75. With 102 / 4 =
    // 25.5 the frame width becomes 26.
    EXPECT_EQ(frame(100, 4, 3), (TRect{75, 0, 100, 16}));
    EXPECT_EQ(frame(102, 4, 1), (TRect{26, 0, 52, 16}));
    // A negative count is the width of a frame, 16 here, which puts frame 2 at 32. With a count of
    // 0 the whole strip is one frame.
    EXPECT_EQ(frame(160, -16, 2), (TRect{32, 0, 48, 16}));
    EXPECT_EQ(frame(160, -16, -5), (TRect{5, 0, 21, 16}));  // an offset
    EXPECT_EQ(frame(30, 0, 0), (TRect{0, 0, 30, 16}));
    TDIBmp strip(160, 16, 32);
    for (const auto& [count, frames] : {std::pair(-16, 10), {4, 4}, {0, 1}}) {
        strip.SetILCount(count);
        EXPECT_EQ(strip.GetGlyphCount(), frames);
    }
}

TEST(GlyphStrips, BlendOnlyInAlphaMode) {
    TDIBmp strip(4, 1, 32);
    // Alpha 0x80 and red 0x40, already multiplied by alpha. Blending over white gives 0x40 + 255 *
    // 127 / 255 = 0x40 + 0x7F, while a plain copy gives 0x40.
    strip.FillRect(strip.GetBoundsRect(), TPixel(0x80400000));
    for (const int depth : {24, 32}) {
        TDIB target(4, 1, depth);
        for (const auto& [mode, expected] :
             {std::pair(dmNormal, 0x40), {dmTransparent, 0x40}, {dmAlphaBlend, 0x40 + 0x7F}}) {
            target.FillRect(target.GetBoundsRect(), TPixel(0xFFFFFFFF));
            strip.DrawMode = mode;
            strip.DrawGlyphTo(target, 0, 0, strip.GetGlyphRect(0));
            EXPECT_EQ(ColorRed(target.GetPixel(2, 0)), expected) << depth;
        }
    }
}

TEST(BitmapList, KnowsTheSizeOfItsFrames) {
    const TOwned<TDIBmpList> list(Create<TDIBmpList>(nullptr));
    list->Glyph().SetSize(64, 16, 32);
    list->Glyph().SetILCount(4);
    EXPECT_EQ(list->DefaultWidth, 16);
    EXPECT_EQ(list->DefaultHeight, 16);
    const TDIBmp nothing;
    // A bitmap without pixels has no frame size to offer, so the defaults stay at 16 instead of
    // falling to 0.
    list->SetGlyph(&nothing);
    EXPECT_EQ(list->DefaultWidth, 16);
}

TEST(ScratchBitmaps, AreReusedWithoutTracesOfTheLastBorrower) {
    TDIB* const first = AcquireScratchDIB(10, 10);
    TDIB* const second = AcquireScratchDIB(10, 10);
    EXPECT_NE(first, second);
    first->MoveOrigin(3, 4);
    first->SetPixelMode(TPixelMode::Subtract);
    ReleaseScratchDIB(first);
    TDIB* const again = AcquireScratchDIB(20, 5);
    EXPECT_EQ(again, first);
    // The pool may hand out more than was asked for. The clip is what limits the borrower to 20 by
    // 5, so sizes should be taken from there.
    EXPECT_GE(again->GetWidth(), 20);
    EXPECT_EQ(again->GetClipRect(), (TRect{0, 0, 20, 5}));
    EXPECT_EQ(again->GetPixelMode(), TPixelMode::Normal);
    again->FillRect({0, 0, 20, 5}, TPixel(0xFF102030));
    EXPECT_EQ(again->GetPixel(19, 4), 0x302010u);

    // Flushing may drop only what nobody has borrowed. Both bitmaps are still out, and their
    // pixels must survive.
    FlushScratchDIBPool();  // in the middle of painting
    EXPECT_EQ(again->GetPixel(19, 4), 0x302010u);
    ReleaseScratchDIB(again);
    ReleaseScratchDIB(second);
    FlushScratchDIBPool();
}
