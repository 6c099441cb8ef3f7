/*
 * Creates stretching and resampling objects through the library and checks which requests are
 * refused. The resampler pulls its input through a callback, which here computes a sine for
 * whatever position it is asked for. Its output can therefore be compared with the same sine at
 * fractional positions.
 */
#include "dsp/ElastiqueAPI.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

TEST(ElastiqueAPI, RefusedObjectsAreNull) {
    ASSERT_NE(LoadElastiqueLibrary(), nullptr);
    EXPECT_NE(CreateElastiquePro(256, 2, 44100, 0), nullptr);
    EXPECT_EQ(CreateElastiquePro(256, 3, 44100, 0), nullptr);
    EXPECT_EQ(CreateElastiqueProV3(0, 1, 44100, 0, 0.1f), nullptr);
}

// The input is a sine of 1 kHz at 48 kHz in the left channel, its negative in the right one, from frame 0 on.
class TSineInput : public TElastiqueResampleSourceInputProvider {
public:
    // One cycle takes 48 frames. Positions before frame 0 are silent, since the source may ask for
    // frames ahead of its read position.
    static double Value(double position) { return position < 0 ? 0 : std::sin(position * 6.283185307179586 / 48); }
    void fillNextInputBlock(int64_t lReadPosition, int32_t iNumFrames, float** arrayOfChannels) override {
        for (int i = 0; i < iNumFrames; ++i) {
            arrayOfChannels[0][i] = float(Value(double(lReadPosition + i)));
            arrayOfChannels[1][i] = -arrayOfChannels[0][i];
        }
    }
};

TEST(ElastiqueAPI, ResampleSourceReadsBetweenTheFramesOfItsInput) {
    for (const double targetRate : {44100.0, 96000.0, 48000.0}) {
        TSineInput input;
        const auto source = CreateElastiqueResampleSource(input, 2, 48000, float(targetRate), 1, 0.1f, 11050, 0);
        ASSERT_NE(source, nullptr);
        // The quarter frame makes even equal rates read between two input frames.
        double position = 5000.25;
        source->SetReadPosition(position);
        for (const int count : {1, 700, 64}) {
            std::vector<float> left(count), right(count);
            float* const out[2] = {left.data(), right.data()};
            // The position is set only once, so the later calls must go on seamlessly. At 96000,
            // 64 output frames move it on by 32 input frames.
            const double next = source->RenderFrames(out, count);
            EXPECT_NEAR(next, position + count * 48000 / targetRate, 1e-6);
            for (int i = 0; i < count; ++i) {
                ASSERT_NEAR(left[i], TSineInput::Value(position + i * 48000 / targetRate), 1e-3);
                ASSERT_EQ(right[i], -left[i]);
            }
            position = next;
        }
    }
}
