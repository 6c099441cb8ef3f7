#include "dsp/DSP_FFT.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

using std::numbers::pi;

TEST(DSP_FFT, OrdersCoverTheirLength) {
    for (const auto& [n, order] : std::vector<std::pair<int64_t, int>>{
             {-5, 1}, {1, 1}, {2, 1}, {3, 2}, {1024, 10}, {1025, 11}, {(1ll << 31) + 1, 32}})
        EXPECT_EQ(CeilLog2(n), order);
}

template <class T>
static void CheckAgainstSum(double tolerance) {
    constexpr int n = 64;
    TFFT<T> fft;
    ASSERT_TRUE(fft.Init(6, ippAlgHintNone, IPP_FFT_DIV_INV_BY_N));
    std::mt19937 random(3);
    std::vector<T> signal(n), spectrum(n), back(n);
    for (T& x : signal) x = std::uniform_real_distribution<T>(-1, 1)(random);
    fft.Forward(signal.data(), spectrum.data());
    for (int k = 0; k <= n / 2; k++) {
        double re = 0, im = 0;
        for (int i = 0; i < n; i++) {
            re += signal[i] * std::cos(2 * pi * k * i / n);
            im -= signal[i] * std::sin(2 * pi * k * i / n);
        }
        EXPECT_NEAR(spectrum[k == 0 ? 0 : 2 * k - 1], re, tolerance);
        if (k > 0 && k < n / 2) {
            EXPECT_NEAR(spectrum[2 * k], im, tolerance);
        }
    }
    fft.Inverse(spectrum.data(), back.data());
    for (int i = 0; i < n; i++) EXPECT_NEAR(back[i], signal[i], tolerance);
    // In place, in the object's own buffer.
    std::copy(signal.begin(), signal.end(), fft.SpareBuffer());
    fft.Forward();
    for (int i = 0; i < n; i++) EXPECT_NEAR(fft.SpareBuffer()[i], spectrum[i], tolerance);
}

TEST(DSP_FFT, TransformsEqualTheirSums) {
    CheckAgainstSum<float>(1e-5);
    CheckAgainstSum<double>(1e-12);
}

static std::vector<float> Tone(double bin, int size, int count) {
    std::vector<float> result(count);
    for (int i = 0; i < count; i++) result[i] = float(0.5 * std::cos(2 * pi * bin * i / size + 0.4));
    return result;
}

TEST(DSP_FFT, ToneBetweenTwoBinsIsReportedWhereItIs) {
    constexpr int size = 1024, bins = size / 2 + 1;
    TFFTBank bank;
    bank.SetPhaseOutput(true);
    ASSERT_TRUE(bank.Init(10, 10, ippAlgHintFast, IPP_FFT_NODIV_BY_ANY));
    bank.SetWindows(size, TWindowKind::BlackmanHarris, 0);
    std::vector<float> out(2 * bins);
    std::vector<char> work(bank.GetWorkSize());
    for (const double bin : {10.25, 100.5, 333.9, 500.01}) {
        EXPECT_FALSE(bank.Analyze(Tone(bin, size, size + 1).data(), out.data(), work.data()));
        const int near = int(bin);
        EXPECT_NEAR(out[bins + near], bin, 1e-3);
        EXPECT_NEAR(out[bins + near + 1], bin, 1e-3);
        EXPECT_GT(out[near] + out[near + 1], 1000 * out[near - 8]);
    }
}

// The power of a tone reads the same from the largest FFT alone and from the whole bank; a click that only the small
// windows see apart from their surroundings keeps out of the spectrum beside it.
TEST(DSP_FFT, BankJoinsItsMembersOnOneGrid) {
    constexpr int size = 1024, bins = size / 2 + 1;
    TFFTBank bank;
    bank.Init(10, 7, ippAlgHintFast, IPP_FFT_NODIV_BY_ANY);
    ASSERT_EQ(bank.Count(), 4);
    bank.SetWindows(size, TWindowKind::Kaiser, 16);
    std::vector<char> work(bank.GetWorkSize());
    std::vector<float> joined(bins), single(bins);
    const auto tone = Tone(200, size, size);

    bank.SelectBand(size / 8);
    EXPECT_FALSE(bank.Analyze(tone.data(), joined.data(), work.data()));
    bank.SelectBand(size);
    EXPECT_FALSE(bank.Analyze(tone.data(), single.data(), work.data()));
    EXPECT_NEAR(joined[200] / single[200], 1, 0.05);
    EXPECT_LT(joined[240], joined[200] * 1e-6);

    std::vector<float> click(size);
    click[40] = 1;
    bank.SelectBand(size / 8);
    bank.Analyze(click.data(), joined.data(), work.data());
    bank.SelectBand(size);
    bank.Analyze(click.data(), single.data(), work.data());
    EXPECT_LT(joined[300], single[300] * 1e-3);

    const std::vector<float> silence(size);
    EXPECT_TRUE(bank.Analyze(silence.data(), joined.data(), work.data()));
    EXPECT_EQ(joined, std::vector<float>(bins));
}

TEST(DSP_FFT, WhatCannotBeMadeReportsSilence) {
    TFFT<float> fft;
    EXPECT_FALSE(fft.Init(5, ippAlgHintNone, 3));
    EXPECT_FALSE(fft.IsReady());

    TFFTBank bank;
    EXPECT_TRUE(bank.Init(0, 0, ippAlgHintNone, IPP_FFT_NODIV_BY_ANY));
    EXPECT_EQ(bank.Count(), 0);
    EXPECT_TRUE(bank.Init(5, 7, ippAlgHintNone, 3));
    EXPECT_EQ(bank.Count(), 1);
    bank.SetWindows(32, TWindowKind::Hann, 0);
    std::vector<float> out(17, 1);
    EXPECT_TRUE(bank.Analyze(Tone(3, 32, 32).data(), out.data(), nullptr));
    EXPECT_EQ(out, std::vector<float>(17));
}
