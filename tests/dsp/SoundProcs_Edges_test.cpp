/*
 * Covers what happens at the edges of a cut piece of sound: finding a good frame to cut at, fading
 * the edge, and removing a constant offset. The search returns an offset from the start frame, for
 * float and 16-bit samples alike. The fade works on interleaved frames from either end, and the
 * high pass keeps its state between blocks.
 */
#include "dsp/SoundProcs_Edges.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

TEST(SoundProcs_Edges, FindsTheNearestCrossingOfBothChannels) {
    // Left and right per frame; the search starts at frame 10.
    struct {
        const char* what;
        int leftChange, rightChange;  // frames where a channel turns from -0.5 to 0.5, 99: never
        int offset;
    } const cases[] = {
        {"both channels before", 8, 8, -2},
        {"both channels behind", 15, 15, 4},
        {"one channel only", 8, 99, -2},
    };
    for (const auto& c : cases) {
        std::vector<float> frames(40);
        std::vector<int16_t> samples(40);
        for (int i = 0; i < 20; i++) {
            frames[2 * i] = i < c.leftChange ? -0.5f : 0.5f;
            frames[2 * i + 1] = i < c.rightChange ? -0.5f : 0.5f;
        }
        for (int i = 0; i < 40; i++) samples[i] = int16_t(frames[i] * 32768);
        // Frame 10 starts at value 20, and the limits -10 to 9 span the 20 frames of the buffer.
        EXPECT_EQ(FindZeroCrossingStereo(&frames[20], -10, 9, true), c.offset) << c.what;
        EXPECT_EQ(FindZeroCrossingStereo(&samples[20], -10, 9, false), c.offset) << c.what;
    }
    std::vector<float> mono(20, 0.5f);
    mono[13] = 0.2f;
    EXPECT_EQ(FindZeroCrossing(&mono[10], -10, 9, true), 3);  // without a crossing, the quietest frame
    mono[9] = -0.5f;
    EXPECT_EQ(FindZeroCrossing(&mono[10], -10, 9, true), 0);
    // With a lower limit of 0 the negative frame 9 is out of sight, so the quietest frame wins
    // again.
    EXPECT_EQ(FindZeroCrossing(&mono[10], 0, 9, true), 3);
}

// A cut in the middle of a loud tone must neither click nor touch what lies further inside.
TEST(SoundProcs_Edges, FadesOnlyTheEdgeAndToSilence) {
    for (const bool backwards : {false, true}) {
        constexpr int count = 4000, rate = 44100;
        std::vector<float> frames(2 * count);
        for (int i = 0; i < count; i++)
            frames[2 * i] = frames[2 * i + 1] = float(std::cos(2 * std::numbers::pi * 50 * i / rate));
        // Leading silence is skipped, so the forward fade begins at frame 100, where the tone is
        // at about 0.76. The lengths are 5 ms forwards and 40 ms backwards at 44100 Hz.
        const int skipped = backwards ? 0 : 100, length = backwards ? 1764 : 221;
        for (int i = 0; i < 2 * skipped; i++) frames[i] = 0;
        const std::vector<float> old = frames;
        // Counts frames from the edge being faded, so the same checks serve both directions.
        const auto at = [&](int i) { return 2 * (backwards ? count - 1 - i : i); };
        SweepFadeRange(&frames[at(0)], rate, count, 2, backwards, 1);
        EXPECT_LT(std::fabs(frames[at(skipped)]), 0.01);
        for (int i = 0; i < skipped; i++) EXPECT_EQ(frames[at(i)], 0);
        for (int i = skipped + length; i < count; i++) ASSERT_EQ(frames[at(i)], old[at(i)]) << i;
        for (int i = 0; i < count; i++) ASSERT_EQ(frames[at(i)], frames[at(i) + 1]);
        // The tone itself moves by at most 0.007 per frame, so a larger jump can only come from
        // the fade.
        for (int i = skipped + 1; i < count; i++) ASSERT_LT(std::fabs(frames[at(i)] - frames[at(i - 1)]), 0.1) << i;
    }
}

TEST(SoundProcs_Edges, DriftDisappears) {
    THighPass state{.Stiffness = 0.1f, .Retention = 0.5f};
    std::vector<float> block(1000, 0.7f);
    HighPassBlock(state, block.data(), block.data(), 1000);
    EXPECT_NEAR(block.back(), 0, 1e-6);
    std::fill(block.begin(), block.end(), 0.0f);
    // The second run starts from the state the first one left and must bring it to exactly 0, not
    // just close to it.
    HighPassBlock(state, block.data(), block.data(), 1000);
    EXPECT_EQ(state.Position, 0);
    EXPECT_EQ(state.Velocity, 0);
}
