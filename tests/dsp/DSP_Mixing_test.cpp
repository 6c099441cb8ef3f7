/*
 * Compares stereo gain code with values worked out by hand or by a plain reference loop. A pan, a
 * volume and a separation become a matrix of four gains, which the block routines then apply to
 * interleaved frames, either with fixed gains or with a step added per frame. The last test chains
 * the parts as playback does: a ramp carries the matrix from block to block, a second ramp carries
 * the volume, and the output may move only a little from one frame to the next.
 */
#include "dsp/DSP_Mixing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

TEST(DSP_Mixing, PanAndWidthGiveTheirGains) {
    const float root2 = std::sqrt(2.0f);
    struct {
        float pan, volume, separation;
        bool linear;
        // LR is the share of the right input in the left output, RL that of the left input in the
        // right output. At pan 0.5 with the linear law, a quarter of the left input moves over: LL
        // 0.5, RL 0.25.
        float ll, rr, lr, rl;
    } const cases[] = {
        {0, 0.8f, 0, false, 0.8f, 0.8f, 0, 0},        {-1, 1, 0, false, root2 / 2, 0, root2 / 2, 0},
        {1, 1, 0, false, 0, root2 / 2, 0, root2 / 2}, {0.5f, 1, 0, true, 0.5f, 0.75f, 0, 0.25f},
        {0, 1, 1, false, 0.5f, 0.5f, 0.5f, 0.5f},     {0, 1, -1, false, 1.5f, 1.5f, -0.5f, -0.5f},
        {0.3f, 0, 0.7f, false, 0, 0, 0, 0},
    };
    for (const auto& c : cases) {
        TStereoMatrix m;
        m.SetPanSeparation(c.pan, c.volume, c.separation, c.linear);
        EXPECT_NEAR(m.LL, c.ll, 1e-6);
        EXPECT_NEAR(m.RR, c.rr, 1e-6);
        EXPECT_NEAR(m.LR, c.lr, 1e-6);
        EXPECT_NEAR(m.RL, c.rl, 1e-6);
    }
}

static std::vector<float> Noise(int count, unsigned seed) {
    std::mt19937 random(seed);
    std::vector<float> result(count);
    for (float& x : result) x = std::uniform_real_distribution<float>(-1, 1)(random);
    return result;
}

// Every form of the matrix, odd lengths, in place and apart, against the definition in double precision.
TEST(DSP_Mixing, BlocksEqualTheMatrixOfEachFrame) {
    // The last form starts with RL at 0 but steps it by 0.1, so a routine that picks its path by
    // the start gains alone would lose this share; at frame 7 it is already 0.7.
    const TStereoMatrix forms[] = {
        {.LL = 0.7f, .RR = -0.2f},
        {.LL = 1, .RR = 1},
        {.LL = 0, .RR = 0},
        {.LL = 0.7f, .RR = 0.2f, .LR = 0.1f, .RL = -0.4f},
        {.LL = 0.7f,
         .RR = 0.2f,
         .LR = 0.1f,
         .RL = 0,
         .StepLL = 0.01f,
         .StepRR = -0.02f,
         .StepLR = 0.001f,
         .StepRL = 0.1f},
    };
    for (const TStereoMatrix& m : forms)
        for (const int frames : {0, 1, 2, 7, 64}) {
            // One spare frame lies behind the end, so that a write past the last frame shows up,
            // even with 0 frames.
            const auto src = Noise(2 * frames + 2, 1), old = Noise(2 * frames + 2, 2);
            auto apart = old, added = old, inPlace = src;
            const bool ramped = m.StepLL != 0;
            EXPECT_EQ(MatrixStereo(src.data(), apart.data(), frames, m), ramped);
            EXPECT_EQ(MatrixStereoAdd(src.data(), added.data(), frames, m), ramped);
            MatrixStereo(inPlace.data(), inPlace.data(), frames, m);
            for (int i = 0; i < frames; i++) {
                const double l = src[2 * i], r = src[2 * i + 1];
                // Frame 0 gets the start gain without a step. In the ramped form, LL at frame 3 is
                // 0.7 + 3 * 0.01 = 0.73.
                const double left = (m.LL + double(i) * m.StepLL) * l + (m.LR + double(i) * m.StepLR) * r;
                const double right = (m.RR + double(i) * m.StepRR) * r + (m.RL + double(i) * m.StepRL) * l;
                EXPECT_NEAR(apart[2 * i], left, 1e-6);
                EXPECT_NEAR(apart[2 * i + 1], right, 1e-6);
                EXPECT_NEAR(added[2 * i], left + old[2 * i], 1e-6);
                EXPECT_NEAR(added[2 * i + 1], right + old[2 * i + 1], 1e-6);
                EXPECT_EQ(inPlace[2 * i], apart[2 * i]);
                EXPECT_EQ(inPlace[2 * i + 1], apart[2 * i + 1]);
            }
            EXPECT_EQ(apart[2 * frames], old[2 * frames]);
            EXPECT_EQ(added[2 * frames], old[2 * frames]);
        }
}

TEST(DSP_Mixing, RampsStopAtTheLimitAndEndInSilence) {
    float step, start, current = 0;
    // Going from 0 to 1 in 100 frames would take steps of 0.01; the limit of 0.001 lets the gain
    // come only as far as 0.1.
    ComputeGainRamp(step, current, start, 1, 0.001f, 100);
    EXPECT_FLOAT_EQ(step, 0.001f);
    EXPECT_FLOAT_EQ(current, 0.1f);
    current = 0.5f;
    // Going from 0.5 to 0 takes steps of 0.005, right at the limit. The gain must then be exactly
    // 0, since a tiny rest would keep a silent channel running.
    ComputeGainRamp(step, current, start, 0, 0.5f / 100 - 1e-10f, 100);
    EXPECT_EQ(current, 0);
    EXPECT_FLOAT_EQ(step, -0.5f / 100);
}

// What a user hears when knobs jump during playback: with a constant input on one side, the outputs are the gains.
TEST(DSP_Mixing, JumpsOfPanWidthAndVolumeNeitherClickNorLeaveAResidue) {
    constexpr float maxStep = 0.001f;
    for (const int side : {0, 1}) {
        std::mt19937 random(7);
        const auto pick = [&](float low) { return std::uniform_real_distribution<float>(low, 1)(random); };
        TStereoRamp ramp;
        float volume = 1;
        // Before the first block the input counts as passed through unchanged, so the first frame
        // is also held to one step.
        float last[2] = {side == 0 ? 1.0f : 0.0f, side == 1 ? 1.0f : 0.0f};
        for (int block = 0; block < 400; block++) {
            const bool ending = block >= 380;
            if (block % 7 == 0) ramp.Target.SetPanSeparation(pick(-1), pick(0), pick(-1), block % 2);
            // This has to follow the random target, because blocks 385, 392 and 399 pick one too
            // and would bring the sound back.
            if (ending) ramp.Target.SetPan(0, 0, false);
            const int frames = 1 + int(random() % 512);
            std::vector<float> buffer(2 * frames);
            for (int i = 0; i < frames; i++) buffer[2 * i + side] = 1;
            MatrixStereo(buffer.data(), buffer.data(), frames, ramp.Ramp(frames, maxStep));
            const float knob = ending ? 0.0f : 1.0f;
            MixRamped(buffer.data(), buffer.data(), frames, knob, volume, maxStep);
            // While the volume fades too, both steps add up.
            const float limit = ending ? 3 * maxStep : maxStep * 1.0002f;
            for (int i = 0; i < 2 * frames; i++) {
                // The last values outlive the block, so the joins between blocks are checked like
                // any other frame.
                ASSERT_LE(std::fabs(buffer[i] - last[i % 2]), limit) << "block " << block << " value " << i;
                last[i % 2] = buffer[i];
            }
            if (block == 399) {
                for (const float x : buffer) ASSERT_EQ(x, 0);
            }
        }
        EXPECT_EQ(volume, 0);
        EXPECT_EQ(ramp.Reached.LL, 0);
    }
}
