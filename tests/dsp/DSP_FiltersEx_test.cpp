#include "dsp/DSP_FiltersEx.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

static double Gain(const TBiquad& f, double w) {
    const std::complex<double> z = std::polar(1.0, -w);
    return std::abs((f.B0 + z * (f.B1 + z * f.B2)) / (1.0 + z * (f.A1 + z * f.A2)));
}

// What each type promises at direct current, at its own frequency and at half the sample rate.
TEST(DSP_FiltersEx, EachTypeHasItsResponse) {
    constexpr double w = 0.3, q = 0.8, a = 1.5;  // a: +7 dB
    struct {
        TBiquadType type;
        double low, centre, high;
    } const cases[] = {
        {TBiquadType::LowPass, 1, q, 0},      {TBiquadType::HighPass, 0, q, 1},
        {TBiquadType::BandPass, 0, 1, 0},     {TBiquadType::Notch, 1, 0, 1},
        {TBiquadType::AllPass, 1, 1, 1},      {TBiquadType::Peaking, 1, a * a, 1},
        {TBiquadType::LowShelf, a * a, a, 1}, {TBiquadType::HighShelf, 1, a, a * a},
    };
    for (const auto& c : cases) {
        TBiquad filter;
        filter.Type = c.type;
        filter.Setup(a, std::sin(w) / (2 * q), 2 * std::sqrt(a), std::cos(w));
        EXPECT_NEAR(Gain(filter, 0), c.low, 1e-9) << int(c.type);
        EXPECT_NEAR(Gain(filter, w), c.centre, 1e-9) << int(c.type);
        EXPECT_NEAR(Gain(filter, std::numbers::pi), c.high, 1e-9) << int(c.type);
    }
}

TEST(DSP_FiltersEx, BlocksJoinAndDecayToSilence) {
    TBiquad filter;
    filter.Setup(1, 0.5, 2, 0);
    EXPECT_DOUBLE_EQ(filter.B1, 2 / 3.0);
    EXPECT_DOUBLE_EQ(filter.A2, 1 / 3.0);
    std::vector<float> whole(200), parts(200);
    whole[0] = parts[0] = 1;
    TBiquadState one, two;
    filter.Process(one, whole.data(), whole.data(), 200);
    filter.Process(two, parts.data(), parts.data(), 3);
    filter.Process(two, parts.data() + 3, parts.data() + 3, 197);
    EXPECT_EQ(whole, parts);
    EXPECT_EQ(one.Y1, 0);
    EXPECT_EQ(one.Y2, 0);
}
