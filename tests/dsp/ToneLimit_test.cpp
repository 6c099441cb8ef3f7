// Against plain sums in double precision.
#include "dsp/ToneLimit.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <random>
#include <vector>

using std::numbers::pi;
using TFrames = std::vector<float>;  // interleaved stereo

// How many times louder the tone comes out that the sum of both answers loudest.
static double LoudestAnswer(const TFrames& impulse, float gain, const TFrames& base, double rate, double around) {
    double loudest = 0;
    const double seconds = double(impulse.size() / 2) / rate;
    for (double f = around - 2 / seconds; f < around + 2 / seconds; f += 0.05 / seconds)
        for (size_t c = 0; c < 2; ++c) {
            const std::complex<double> turn = std::polar(1.0, -2 * pi * f / rate);
            std::complex<double> sum, phase = 1;
            for (size_t i = c; i < impulse.size(); i += 2, phase *= turn)
                sum += (double(gain) * impulse[i] + (base.empty() ? 0 : base[i])) * phase;
            loudest = std::max(loudest, std::abs(sum) * 44100 / rate);
        }
    return loudest;
}

TEST(ToneLimit, IsReachedByTheLoudestToneWhereverItLies) {
    for (const double rate : {44100.0, 96000.0, 192000.0})
        for (const double tone : {41.2, 220.3, 1000.17, 9000.4})
            for (const double decay : {0.0, 3.0})
                for (const double seconds : {0.31, 0.5}) {
                    TFrames impulse(2 * size_t(seconds * rate)), other(impulse.size());
                    std::minstd_rand random;
                    std::uniform_real_distribution noise(-0.5, 0.5);
                    for (size_t i = 0; i < impulse.size(); i += 2) {  // the tone is on the right alone
                        const double t = double(i / 2) / rate;
                        impulse[i + 1] = float(std::exp(-decay * t) * std::sin(2 * pi * tone * t));
                        other[i] = float(std::exp(-10 * t) * noise(random));
                        other[i + 1] = float(0.005 * std::cos(2 * pi * tone * t + 1));
                    }
                    const auto decibels = [&](float gain, const TFrames& base) {
                        return 20 * std::log10(LoudestAnswer(impulse, gain, base, rate, tone) / 100);
                    };
                    const float alone = ToneLimitedGain(impulse, rate, 10, 100);
                    EXPECT_NEAR(decibels(alone, {}), 0, 0.5) << tone << " Hz of " << rate << ", " << decay;
                    const float more = ToneLimitedGain(impulse, rate, 10, 100, other);
                    EXPECT_NEAR(decibels(more, other), 0, 0.5) << tone << " Hz of " << rate << ", " << decay;
                    EXPECT_EQ(ToneLimitedGain(impulse, rate, alone / 2, 100), alone / 2) << "all that was wanted";
                }
}

TEST(ToneLimit, LeavesAloneWhatIsNoTone) {
    TFrames offset(2 * 44100, 0.1f), click = {0.5f, 0.5f};
    EXPECT_EQ(ToneLimitedGain(offset, 44100, 1, 1000), 1);
    EXPECT_EQ(ToneLimitedGain(click, 44100, 1, 1), 1);
    EXPECT_EQ(ToneLimitedGain(TFrames(2000), 44100, 1, 1), 1);
}
