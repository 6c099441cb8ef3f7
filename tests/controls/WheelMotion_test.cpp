// How far the mouse must move for a value.
#include "controls/knobs/WheelMotion.h"

#include <gtest/gtest.h>

#include <vector>

// Works out values from mouse pixels, wheel steps and side-stepping in plain numbers, with no
// window. A TWheelDrag is started with Begin and then fed each movement through Move, which
// returns the value so far and carries fractions and time spent in a pause over to the next call.
// WheelStepTarget, NextPause and the side-stepping functions get all they need as arguments.
TEST(WheelMotion, DragsReachTheValuesThatUsersAreUsedTo) {
    const std::vector<int> none, middle = {500}, ends = {0, 3};
    const TWheelRange plain = {0, 1000, false, 48, 16, none}, paused = {0, 1000, false, 48, 16, middle};
    const TWheelRange slow = {0, 1000, false, 16, 4, middle}, endless = {0, 99, true, 16, 4, none};
    const TWheelRange endlessPaused = {0, 9, true, 16, 4, ends};
    struct TCase {
        const char* Name;
        const TWheelRange& Range;
        int From;
        std::vector<double> Pixels;
        bool IsFine;
        int64_t To;
    };
    // At speed 48 a pixel is worth 48 / 16 = 3, so 10 pixels go from 500 to 530. Fine movement
    // divides that by 16 again: 1.875, which gives 502, also when it comes in ten parts. A pause
    // holds the value for 20 pixels, unless the drag starts on it.
    const TCase cases[] = {
        {"up", plain, 500, {10}, false, 530},
        {"fine", plain, 500, {10}, true, 502},
        {"many small moves add up", plain, 500, {1, 1, 1, 1, 1, 1, 1, 1, 1, 1}, true, 502},
        {"into a pause", paused, 470, {10}, false, 500},
        {"resting there", paused, 470, {10, 19.9}, false, 500},
        {"out of it", paused, 470, {10, 20, 1}, false, 503},
        {"down through it", paused, 530, {-10, -20, -1}, false, 497},
        {"starting there, up at once", paused, 500, {1}, false, 503},
        {"and down at once", paused, 500, {-1}, false, 497},
        {"and back", slow, 500, {-5, 5}, false, 500},
        {"beyond the end counts", plain, 990, {20, -10}, false, 1020},
        {"over the seam", endless, 95, {10}, false, 5},
        {"and back over it", endless, 5, {-10}, false, 95},
        {"round with pauses", endlessPaused, 5, {10, 40}, false, 5},
    };
    for (const TCase& c : cases) {
        TWheelDrag drag;
        drag.Begin(c.Range, c.From);
        int64_t value = c.From;
        // A range with ends doesn't limit the result: 990 + 60 - 30 gives 1020, so the way beyond
        // the end has to be taken back first.
        for (const double pixels : c.Pixels) value = drag.Move(c.Range, pixels, c.IsFine);
        EXPECT_EQ(value, c.To) << c.Name;
    }
}

TEST(WheelMotion, AnEndlessDragInOneDirectionMeetsEveryValueInOrder) {
    const std::vector<int> pauses = {0, 3};
    const TWheelRange range = {0, 9, true, 16, 4, pauses};
    TWheelDrag drag;
    drag.Begin(range, 5);
    int64_t last = 5;
    // These are 500 pixels, or ten rounds of 50: ten values at one pixel each and two pauses of
    // 20. A move is worth a quarter of a value, so it can't skip one.
    for (int i = 0; i < 2000; i++) {
        const int64_t value = drag.Move(range, 0.25, false) % 10;
        EXPECT_TRUE(value == last || value == (last + 1) % 10) << last << " to " << value;
        last = value;
    }
}

TEST(WheelMotion, WheelStopsAtPausesAndAlwaysMoves) {
    const std::vector<int> pauses = {200, 500};
    const auto step = [&](int speed, int from, int steps) {
        return WheelStepTarget({0, 1000, false, speed, 4, pauses}, from, steps);
    };
    // 48 * 8 / 16 = 24. From 490 that would be 514, but the pause at 500 stops it; a pause it
    // starts on doesn't.
    EXPECT_EQ(step(48, 0, 8), 24);
    EXPECT_EQ(step(48, 490, 8), 500);
    EXPECT_EQ(step(48, 500, 8), 524);
    EXPECT_EQ(step(4096, 1000, -8), 500);  // the nearer one
    EXPECT_EQ(step(4, 10, 8), 12);
    // Half a value is made a whole one, so a turn always moves.
    EXPECT_EQ(step(1, 10, -8), 9);
    // The product doesn't fit in 32 bits, yet the step must still stop at the first pause.
    EXPECT_EQ(step(INT32_MAX, 0, 16), 200);

    const TWheelRange range = {0, 1000, false, 48, 4, pauses}, round = {0, 1000, true, 48, 4, pauses};
    EXPECT_EQ(NextPause(range, 200, true), 500);
    EXPECT_EQ(NextPause(range, 500, true), 1000);
    EXPECT_EQ(NextPause(range, 200, false), 0);
    EXPECT_EQ(NextPause(round, 500, true), 200);
    EXPECT_EQ(NextPause(round, 200, false), 500);
    EXPECT_EQ(NextPause({0, 1000, true, 48, 4, {}}, 77, true), 77);
}

TEST(WheelMotion, SideSteppingGetsFasterOutwards) {
    // A control of 48 pixels: an eighth starts it, a third keeps it going.
    EXPECT_EQ(SideStepsAt(0, 0, 48, 4, 1, false), 6);
    EXPECT_EQ(SideStepsAt(6, 0, 48, 4, 1, false), 0);
    EXPECT_EQ(SideStepsAt(15, 0, 48, 4, 1, true), 1);
    EXPECT_EQ(SideStepsAt(24, 0, 48, 4, 1, true), 0);
    EXPECT_EQ(SideStepsAt(47, 0, 48, 4, 1, false), -6);
    EXPECT_EQ(SideStepsAt(33, 0, 48, 4, 1, true), -1);

    double slower = 0;
    for (const int out : {1, 20, 40, 80, 160, 100000}) {
        const TSideStep step = SideStepOf(-out, 48, 30, 1);
        EXPECT_LT(step.Step, 0);
        EXPECT_GE(step.Interval, 6);
        // Step and interval may both vary, so only their quotient shows that going further out
        // never gets slower.
        const double speed = -double(step.Step) / step.Interval;
        EXPECT_GE(speed, slower) << out;
        slower = speed;
    }
}
