/*
 * Checks clipping, hit tests, distances, the strip a resize exposes and edge snapping against
 * hand-worked pixel values, with the right and bottom edges exclusive. The snapping test carries
 * the moved rectangle and the tolerances x and y from one call to the next, so its calls depend on
 * their order.
 */
#include "core/Rects.h"

#include <gtest/gtest.h>

TEST(Rects, ClippingAndHits) {
    TRect r{10, 10, 20, 20};
    ClipRectTo(r, {30, 0, 40, 15});
    EXPECT_EQ(r, (TRect{30, 10, 30, 10}));
    const TRect box{0, 0, 10, 10};
    EXPECT_FALSE(PtInRectEx(box, {10, 5}));
    EXPECT_EQ(DistanceToRect(10, 5, box), 0);
    EXPECT_EQ(DistanceToRect(13, 14, box), 5);
    EXPECT_EQ(DistanceToRect(-7, 3, box), 7);
}

TEST(Rects, ResizeRepaintsOnlyTheStrip) {
    struct {
        TRect a, b, strip;
        bool cut;
    } const cases[] = {
        {{0, 0, 100, 50}, {0, 0, 120, 50}, {100, 0, 120, 50}, true},
        {{10, 0, 100, 50}, {0, 0, 100, 50}, {0, 0, 10, 50}, true},
        {{0, 0, 100, 50}, {0, 0, 100, 40}, {0, 40, 100, 50}, true},
        {{0, 5, 100, 50}, {0, 0, 100, 50}, {0, 0, 100, 5}, true},
        {{0, 0, 100, 50}, {0, 0, 120, 60}, {0, 0, 120, 60}, false},
    };
    for (const auto& c : cases) {
        TRect strip;
        // A change in both directions needs more than one strip, so the whole new rectangle comes
        // back with false.
        EXPECT_EQ(RectChangeStrip(strip, c.a, c.b), c.cut);
        EXPECT_EQ(strip, c.strip);
    }
}

// A window 8 pixels from one target and 3 from the next lines up with the second, not with the sum of both.
TEST(Rects, TheNearestSnapWins) {
    const TRect window{108, 100, 208, 200};
    TRect moved = window;
    int x = 10, y = 10;
    EXPECT_TRUE(SnapRectTo(moved, window, {0, 120, 100, 180}, x, y));
    EXPECT_EQ(moved, (TRect{100, 100, 200, 200}));
    EXPECT_TRUE(SnapRectTo(moved, window, {211, 120, 300, 180}, x, y));
    EXPECT_EQ(moved, (TRect{111, 100, 211, 200}));
    // The gap 108 - 103 = 5 exceeds the 3 that the last snap left in x, so nothing moves.
    EXPECT_FALSE(SnapRectTo(moved, window, {0, 120, 103, 180}, x, y));
    EXPECT_EQ(moved, (TRect{111, 100, 211, 200}));
    EXPECT_EQ(x, 3);
    // Beside each other, the tops line up as well.
    moved = window;
    x = y = 10;
    EXPECT_TRUE(SnapRectTo(moved, window, {0, 104, 100, 300}, x, y));
    EXPECT_EQ(moved, (TRect{100, 104, 200, 204}));
}
