#include "graphics/QuickAnimTimers.h"

#include <gtest/gtest.h>

TEST(QuickAnimTimers, FramesKeepStepWithTheDisplay) {
    EXPECT_EQ(FrameIntervalOfCompositor(0, 60, 1), 16);
    EXPECT_EQ(FrameIntervalOfCompositor(1, 60, 1), 33);
    EXPECT_EQ(FrameIntervalOfCompositor(0, 144, 1), 12);  // every second frame
    EXPECT_EQ(FrameIntervalOfCompositor(0, 0, 1), 0);     // a compositor that doesn't know
    EXPECT_EQ(FrameIntervalOfCompositor(0, 24, 1), 0);    // too slow to follow
    EXPECT_EQ(FrameIntervalOfDisplay(0, 240), 16);
    EXPECT_EQ(FrameIntervalOfDisplay(0, 75), 13);
    EXPECT_EQ(FrameIntervalOfDisplay(0, 30), 0);
    EXPECT_NE(GetAnimFrameInterval(0), 0);
}
