/*
 * Compares the peak and RMS lookahead with a direct scan of the window that ends at each checked
 * frame, feeding the signal in blocks of several sizes so that state carried between calls counts,
 * then follows one RMS object from loud audio into silence.
 */
#include "dsp/DSP_Lookahead.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

TEST(Lookahead, EveryBlockSizeGivesTheLevelOfTheWindow) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> uniform(-1, 1);
    std::vector<float> signal(6000);
    for (float& x : signal) x = uniform(random) * (random() % 100 ? 0.1f : 1);
    const int frames = int(signal.size()) / 2;
    for (int length : {1, 2, 7, 441, 2999, 5000})
        for (int block : {1, 13, 500, frames}) {
            TPeakLookahead peak;
            TRMSLookahead rms;
            peak.SetLength(length);
            rms.SetLength(length);
            std::vector<float> peaks(frames), levels(frames), mono(signal.begin(), signal.begin() + frames);
            for (int i = 0; i < frames; i += block) {
                const int count = std::min(block, frames - i);
                peak.ProcessStereo(&signal[2 * i], &peaks[i], count);
                rms.ProcessStereo(&signal[2 * i], &levels[i], count);
            }
            TPeakLookahead inPlace;
            inPlace.SetLength(length);
            inPlace.Process(mono.data(), mono.data(), frames);
            for (int i = 0; i < frames; i += 37) {
                float largest = 0, largestMono = 0;
                double sum = 0;
                for (int k = std::max(i - length + 1, 0); k <= i; ++k) {
                    const float left = signal[2 * k], right = signal[2 * k + 1];
                    largest = std::max({largest, std::abs(left), std::abs(right)});
                    largestMono = std::max(largestMono, std::abs(signal[k]));
                    sum += double(left) * left + double(right) * right;
                }
                ASSERT_EQ(peaks[i], largest);
                ASSERT_EQ(mono[i], largestMono);
                // The divisor is the full length even before that many frames have come, so
                // missing frames count as silence.
                ASSERT_NEAR(levels[i], std::sqrt(sum / length / 2), 1e-6);
            }
        }
}

TEST(Lookahead, SilenceIsSilentAfterLoudAudio) {
    TRMSLookahead rms;
    rms.ChannelsPerFrame = 1;
    rms.SetLength(100);
    std::vector<float> signal(10000, 0.7f), levels(10000);
    std::fill(signal.begin() + 5000, signal.end(), 0.0f);
    rms.Process(signal.data(), levels.data(), 10000);
    EXPECT_FLOAT_EQ(levels[4000], 0.7f);
    // The window at 5098 still holds loud frame 4999; the one at 5099 starts at frame 5000, and
    // its level must be exactly 0, with no rounding left in the sum.
    EXPECT_GT(levels[5098], 0);
    EXPECT_EQ(levels[5099], 0);

    rms.SetLength(100);  // the same length keeps what came before
    rms.Process(signal.data(), levels.data(), 1);
    // One loud frame among 100: sqrt(0.49 / 100) = 0.07.
    EXPECT_FLOAT_EQ(levels[0], 0.07f);
    rms.SetLength(101);
    // The 0.7 just fed would still lie within 101 frames, so a level of 0 shows that a new length
    // drops the history.
    rms.Process(signal.data() + 5000, levels.data(), 1);
    EXPECT_EQ(levels[0], 0);
}
