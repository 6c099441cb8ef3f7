/*
 * Checks that glyph cursors take the place of the screen's cursors while they are registered, and
 * that the standard arrow returns afterwards. The font library is started before the glyphs are
 * registered and shut down after they are unregistered. Hot spots are read back from Windows.
 */
#include "graphics/QuickCursors.h"

#include <gtest/gtest.h>

#include "graphics/FontLibrary.h"
#include "graphics/QuickDispMetrics.h"
#include "vcl/Application.h"

// GetIconInfo hands out two bitmaps that the caller must delete. Their handles in the result are
// dead, so use only the hot spot.
static ICONINFO InfoOf(HCURSOR cursor) {
    ICONINFO info = {};
    EXPECT_TRUE(GetIconInfo(cursor, &info));
    DeleteObject(info.hbmMask);
    DeleteObject(info.hbmColor);
    return info;
}

TEST(QuickCursors, AreInstalledWithTheirHotSpotsAndNeverInvisible) {
    const HCURSOR standard = Screen->Cursors(crArrow);
    InitQuickFont();
    RegisterGlyphCursors();
    for (const int index : {200, 203, 205, 213, int(crDefault), int(crHandPoint), int(crSizeAll)})
        EXPECT_NE(Screen->Cursors(index), nullptr) << index;
    EXPECT_NE(Screen->Cursors(crArrow), standard);
    const ICONINFO arrow = InfoOf(Screen->Cursors(crArrow)), sizeAll = InfoOf(Screen->Cursors(crSizeAll));
    EXPECT_LE(arrow.xHotspot, 4u);
    EXPECT_LE(arrow.yHotspot, 3u);
    EXPECT_EQ(sizeAll.xHotspot, sizeAll.yHotspot) << "in the middle";
    EXPECT_NEAR(sizeAll.xHotspot, 12, 2);

    // A character without a picture leaves what was there.
    const HCURSOR before = Screen->Cursors(crCross);
    EXPECT_EQ(CreateGlyphCursor(L'!', crCross), nullptr);
    EXPECT_EQ(Screen->Cursors(crCross), before);
    UnregisterGlyphCursors();
    EXPECT_EQ(Screen->Cursors(crArrow), standard);
    DoneQuickFont();
}
