#include "dsp/SoundProcs_Windows.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "core/DSP_IPP.h"

using std::numbers::pi;

// The Bessel function by its integral.
static double I0(double x) {
    double sum = 0;
    for (int i = 0; i < 1000; i++) sum += std::exp(x * std::cos(pi * (i + 0.5) / 1000));
    return sum / 1000;
}

// Each window as a function of x = -1..1 over its length, in the closed forms that need no sum of cosines.
TEST(SoundProcs_Windows, ShapesAndSums) {
    ASSERT_TRUE(BindIppFunctions());
    constexpr int n = 65;
    struct {
        TWindowKind kind;
        double param;
        std::function<double(double)> shape;
    } const cases[] = {
        {TWindowKind::Hann, 0, [](double x) { return std::pow(std::cos(pi * x / 2), 2); }},
        {TWindowKind::Hamming, 0, [](double x) { return 0.07672 + 0.92328 * std::pow(std::cos(pi * x / 2), 2); }},
        {TWindowKind::Triangle, 0, [](double x) { return 1 - std::fabs(x); }},
        {TWindowKind::Gaussian, 0.4, [](double x) { return std::exp(-x * x / 0.32); }},
        {TWindowKind::Kaiser, 9,
         [](double x) {
             const double beta = 9.0 * (n - 1) / n;
             return I0(beta * std::sqrt(1 - x * x)) / I0(beta);
         }},
        {TWindowKind::Tukey, 1, [](double) { return 1; }},
        {TWindowKind::Blackman, 0, [](double x) { return std::pow(std::cos(pi * x / 2), 2); }},
    };
    for (const auto& c : cases) {
        std::vector<float> window(n);
        const double returned = MakeWindow(window.data(), n, c.kind, c.param);
        double sum = 0;
        for (int i = 0; i < n; i++) {
            EXPECT_NEAR(window[i], c.shape(2.0 * i / (n - 1) - 1), 1e-6) << int(c.kind) << " at " << i;
            sum += window[i];
        }
        EXPECT_NEAR(returned, sum, 1e-9);
    }
}

// The windows for analysis are worth their side lobes: nothing of a tone may show up far from it.
TEST(SoundProcs_Windows, SideLobesStayDown) {
    constexpr int n = 128;
    struct {
        TWindowKind kind;
        double decibels, lobe;  // the highest side lobe, from so many bins on
    } const cases[] = {{TWindowKind::BlackmanHarris, -91, 4.1},
                       {TWindowKind::BlackmanNuttall, -96, 4.1},
                       {TWindowKind::FlatTop, -85, 5.1}};
    for (const auto& c : cases) {
        std::vector<float> window(n);
        const double sum = MakeWindow(window.data(), n, c.kind, 0);
        for (double bin = c.lobe; bin < n / 2; bin += 0.13) {
            double re = 0, im = 0;
            for (int i = 0; i < n; i++) {
                re += window[i] * std::cos(2 * pi * bin * i / n);
                im += window[i] * std::sin(2 * pi * bin * i / n);
            }
            EXPECT_LT(20 * std::log10(std::hypot(re, im) / sum), c.decibels) << int(c.kind) << " bin " << bin;
        }
    }
}
