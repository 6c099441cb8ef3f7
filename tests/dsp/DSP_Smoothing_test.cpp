/*
 * Feeds jumps and pulses into the smoothers and checks how far they have come after the time they
 * were set up for. Parameters are set up once and are separate from the running state, which has
 * to be reset to a start value before the first step. The weighted form is also compared with its
 * formula, and the attack and release follower runs over a block in place.
 */
#include "dsp/DSP_Smoothing.h"

#include <gtest/gtest.h>

#include <cmath>

// How far a jump from 3 to 4 has come after each step.
static std::vector<double> Jump(const TSmootherParams& params, int steps) {
    TSmootherState state;
    ResetSmoother(state, 3);
    // Entry i holds the progress after i + 1 steps, from 0 at the start to 1 on arrival, so
    // values[299] belongs to a time of 300.
    std::vector<double> result;
    for (int i = 0; i < steps; i++) result.push_back(SmoothValue(params, state, 4) - 3);
    return result;
}

TEST(DSP_Smoothing, JumpsArriveInTime) {
    struct {
        TSmoothMode mode;
        double factor, arrived;  // after the time for which the smoother was made
    } const cases[] = {
        {TSmoothMode::OnePole, 0, 0.99},    {TSmoothMode::ThreeStages, 0, 0.986}, {TSmoothMode::TwoStages, 0, 0.989},
        {TSmoothMode::Stages, 1, 0.99},     {TSmoothMode::Stages, 3, 0.986},      {TSmoothMode::Stages, 0, 1},
        {TSmoothMode::Weighted, 0.9, 0.99}, {TSmoothMode::Weighted, 0, 0.99},
    };
    for (const auto& c : cases) {
        TSmootherParams params;
        SetupSmoother(params, c.mode, 300, c.factor);
        const auto values = Jump(params, 3000);
        EXPECT_NEAR(values[299], c.arrived, 0.004) << int(c.mode) << ' ' << c.factor;
        EXPECT_NEAR(values.back(), 1, 1e-3);
    }
    TSmootherParams off;
    SetupSmoother(off, TSmoothMode::OnePole, 0);
    EXPECT_EQ(Jump(off, 1)[0], 1);
}

// The weights in their textbook form, as quotients of differences of logarithms.
TEST(DSP_Smoothing, WeightedFormMatchesItsDefinitionAndSurvivesEqualPoles) {
    const double factor = 0.9, c0 = 1 - 4.8 / 200, c1 = c0 * factor, c2 = c1 * factor;
    const double l0 = std::log(c0), l1 = std::log(c1), l2 = std::log(c2);
    const double w0 = 1 / (-1 / l2 + 2 / l1 - 1 / l0);
    const double w1 = w0 * (l2 * (l0 - l1) / ((l2 - l1) * l1) - l0 / l1), w2 = w0 * (-(l0 - l1) / (l2 - l1));
    TSmootherParams params;
    SetupSmoother(params, TSmoothMode::Weighted, 200, factor);
    double s0 = 0, s1 = 0, s2 = 0;
    for (const double value : Jump(params, 400)) {
        s0 = s0 * c0 + 1, s1 = s1 * c1 + 1, s2 = s2 * c2 + 1;
        EXPECT_NEAR(value, w0 * s0 + w1 * s1 + w2 * s2, 1e-10);
    }
    // At a factor of 1 the three logarithms are equal and the quotients above become 0 / 0, so
    // here only a steady rise and the arrival are checked.
    for (const double equal : {0.9999, 0.999999, 1.0, 2.0}) {
        SetupSmoother(params, TSmoothMode::Weighted, 1000, equal);
        const auto values = Jump(params, 6000);
        for (size_t i = 1; i < values.size(); i++) ASSERT_GE(values[i], values[i - 1] - 1e-5) << equal;
        EXPECT_NEAR(values.back(), 1, 1e-3) << equal;
    }
}

TEST(DSP_Smoothing, FollowerRisesAndFallsInItsOwnTimesAndReachesSilence) {
    TAttackRelease follower;
    // An attack of 0 takes the pulse at once; a release of 100 leaves 1% after 100 values, about
    // 0.955 per value.
    SetupAttackRelease(follower, 0, 100);
    std::vector<float> block(5000);
    block[0] = 1;
    SmoothARBlockMono(follower, block.data(), int(block.size()));
    EXPECT_EQ(block[0], 1);
    EXPECT_NEAR(block[100], 0.01, 1e-6);
    // Multiplying alone would stall in float at the smallest denormal, as 0.955 of it rounds back
    // to itself; the value must become exactly 0.
    EXPECT_EQ(follower.Value, 0);
}
