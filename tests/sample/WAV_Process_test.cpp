// Changing values, measuring, sample rates and the filter that works on whole samples.
#include <gtest/gtest.h>

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <numbers>

#include "dsp/DSP_Mixing.h"
#include "sample/DSP_FFTFilter.h"

TEST(Process, FadesReachTheirShape) {
    TWAVSample sample(1, sfFloat32, 100, true);
    const auto fadeOnes = [&](int shape, float tension, float from, float to) {
        std::fill_n(sample.FloatPtr(), 100, 1.0f);
        sample.Fade(0, 99, from, to, shape, tension);
    };
    fadeOnes(2, 0, 0, 1);
    for (int i = 0; i < 100; ++i) ASSERT_NEAR(*sample.FloatPtr(i), (i + 1) / 101.0, 1e-6);
    fadeOnes(0x102, 0, 0, 1);  // short enough for the raised cosine
    EXPECT_NEAR(*sample.FloatPtr(0), (1 - std::cos(std::numbers::pi / 101)) / 2, 1e-6);
    for (const int shape : {0, 1, 2, 3, 4})
        for (const float tension : {0.5f, 10.0f, -10.0f}) {
            if (shape == 1 && tension != 0.5f) continue;
            fadeOnes(shape, tension, 1, 0);
            EXPECT_GT(*sample.FloatPtr(0), 0.85) << shape;
            EXPECT_LT(*sample.FloatPtr(99), 0.15) << shape;
            for (int i = 1; i < 100; ++i) ASSERT_LE(*sample.FloatPtr(i), *sample.FloatPtr(i - 1) + 1e-6) << shape;
        }
}

TEST(Process, CrossFadeTakesOverAMonoSource) {
    TWAVSample sample(2, sfFloat32, 99, true), source(1, sfInt16, 200, true);
    for (int i = 0; i < 200; ++i) source.SetSample(i, 0, 0.5f);
    sample.CrossFade(&source, 100, 0, 98, 1, 0, fsLinear, 0);
    EXPECT_NEAR(sample.GetSample(49, 0), 0.25, 1e-6);
    EXPECT_NEAR(sample.GetSample(98, 1), 0.495, 1e-6);
}

TEST(Process, NormalizingSetsAndReportsTheLevel) {
    TWAVSample sample(1, sfInt16, 10, true);
    *sample.Int16Ptr(3) = 16383;
    EXPECT_FLOAT_EQ(sample.Normalize(0, 9, 0.9f, true, false, false), 16383 / 32768.0f);
    EXPECT_EQ(*sample.Int16Ptr(3), 16383);
    sample.Normalize(0, 9, 1, false, false, false);
    EXPECT_EQ(*sample.Int16Ptr(3), 32767);
    sample.Normalize(0, 9, 0.5f, false, true, true);
    EXPECT_NEAR(sample.GetRMS(0, 9), 0.5, 1e-6);
    sample.SetSample(3, 0, FLT_MAX);
    sample.SetSample(4, 0, -FLT_MAX / 2);
    sample.Normalize(0, 9, 1, false, false, true);
    EXPECT_NEAR(sample.GetSample(3, 0), 1, 1e-6);
    EXPECT_NEAR(sample.GetSample(4, 0), -0.5, 1e-6);
}

TEST(Process, EmptySamplesStayEmpty) {
    TWAVSample sample;
    EXPECT_EQ(sample.GetPeak(0, 10), 0);
    EXPECT_EQ(sample.GetRMS(0, 10), 0);
    EXPECT_EQ(sample.Normalize(0, 10, 1, false, false, true), 0);
    EXPECT_EQ(sample.PhaseRotateForPeak(0, 10, true), 0);
    int first = 0, last = 5;
    sample.TrimSilence(first, last, 0);
    sample.Amplify(0, 5, 2);
    sample.Fade(0, 5, 0, 1, fsRaisedCosine, 0);
    sample.Reverse(0, 5);
    sample.RemoveDCOffset(0, 5);
    sample.SetSampleRate(96000, 9);
    EXPECT_TRUE(sample.IsEmpty());
}

TEST(Process, RangesEndWhereTheSampleDoes) {
    using TEdit = std::function<void(TWAVSample&, int, int)>;
    const std::pair<const char*, TEdit> edits[] = {
        {"DeleteFrames", [](auto& s, int a, int b) { s.DeleteFrames(a, b); }},
        {"Crop", [](auto& s, int a, int b) { s.Crop(a, b); }},
        {"ClearRange", [](auto& s, int a, int b) { s.ClearRange(a, b); }},
        {"Reverse", [](auto& s, int a, int b) { s.Reverse(a, b); }},
        {"ExtractChannel", [](auto& s, int a, int b) { s.ExtractChannel(a, b, 1); }},
        {"RemoveSilence", [](auto& s, int a, int b) { s.RemoveSilence(a, b, 0.5f, 1, false, false); }},
        {"Amplify", [](auto& s, int a, int b) { s.Amplify(a, b, 2); }},
        {"RemoveDCOffset", [](auto& s, int a, int b) { s.RemoveDCOffset(a, b); }},
        {"Invert", [](auto& s, int a, int b) { s.Invert(a, b); }},
        {"SwapChannels", [](auto& s, int a, int b) { s.SwapChannels(a, b); }},
        {"GenerateNoise", [](auto& s, int a, int b) { s.GenerateNoise(a, b, false, 1, 1); }},
        {"SweepFade", [](auto& s, int a, int b) { s.SweepFade(a, b, true, 0.5); }},
        {"Normalize", [](auto& s, int a, int b) { s.Normalize(a, b, 1, false, false, true); }},
        {"TrimSilence", [](auto& s, int a, int b) { s.TrimSilence(a, b, 0.2f); }},
    };
    TWAVSample original(2, sfFloat32, 100, true);
    for (int i = 0; i < 200; ++i) original.FloatPtr()[i] = float(i % 37) / 100;
    const auto after = [&](const TEdit& edit, int first, int last) {
        TWAVSample sample(original, true);
        edit(sample, first, last);
        return std::vector<float>(sample.FloatPtr(), sample.FloatPtr() + sample.Length * sample.Channels);
    };
    const std::vector<float> untouched = after([](TWAVSample&, int, int) {}, 0, 0);
    for (const auto& [name, edit] : edits) {
        for (const auto& [first, last] : {std::pair{50, 10}, {100, 2000}, {-20, -1}})
            EXPECT_EQ(after(edit, first, last), untouched) << name << " " << first;
        EXPECT_EQ(after(edit, -5, 10), after(edit, 0, 10)) << name;
        EXPECT_EQ(after(edit, 90, 2000), after(edit, 90, 99)) << name;
    }
    EXPECT_EQ(original.GetPeak(50, 10), 0);
    EXPECT_EQ(original.GetRMS(100, 200), 0);
}

TEST(Process, TrimmingKeepsTheSound) {
    TWAVSample sample(1, sfFloat32, 100, true);
    for (int i = 10; i < 90; ++i) *sample.FloatPtr(i) = 0.5f;
    int first = 0, last = 99;
    sample.TrimSilence(first, last, 0);
    EXPECT_EQ(first, 10);
    EXPECT_EQ(last, 89);
    EXPECT_EQ(sample.Length, 80);
}

TEST(Process, SimpleOperations) {
    TWAVSample sample(2, sfInt16, 4, true);
    sample.Int16Ptr(1)[0] = -32768;
    sample.Invert(0, 3);
    EXPECT_EQ(sample.Int16Ptr(1)[0], 32767);
    EXPECT_FALSE(sample.IsMonoContent());
    sample.SwapChannels(1, 1);
    EXPECT_EQ(sample.Int16Ptr(1)[1], 32767);
    sample.RemoveDCOffset(0, 3);
    EXPECT_NEAR(sample.GetSample(0, 1), -0.25, 1e-4);
    const float gains[] = {9, 9, 0, 2};
    const float before = sample.GetSample(1, 1);
    sample.MultiplyByCurve(-2, 3, gains);
    EXPECT_EQ(sample.GetSample(0, 1), 0);
    EXPECT_EQ(sample.GetSample(1, 1), 2 * before);

    TWAVSample mono(1, sfFloat32, 2, true);
    *mono.FloatPtr() = 1;
    mono.ApplyStereoMatrix(0, 1, {.LL = 0.5f, .RR = 0.5f});
    EXPECT_EQ(mono.Channels, 1);
    mono.ApplyStereoMatrix(0, 1, {.LL = 1, .RR = 0.5f});
    EXPECT_EQ(mono.Channels, 2);
    EXPECT_EQ(mono.GetSample(0, 1), 0.25f);

    TWAVSample noise(2, sfFloat32, 50000, true);
    noise.GenerateNoise(0, 49999, true, 0.25f, 7);
    EXPECT_TRUE(noise.IsMonoContent());
    EXPECT_NEAR(noise.GetRMS(0, 49999), 0.25, 0.01);
    noise.GenerateTone(0, 49999, 441, 0, 0.5f);
    for (int i = 0; i < 50000; i += 99)
        ASSERT_NEAR(noise.GetSample(i, 1), 0.5 * std::sin(2 * std::numbers::pi * i / 100), 1e-4);

    TWAVSample tone(1, sfFloat32, 200000, true);
    tone.SampleRate = 48000;
    tone.GenerateTone(0, 199999, 435, 0.25, 0.5f);  // long enough for a seam to tick
    for (int i = 0; i < 200000; i += 101)
        ASSERT_NEAR(tone.GetSample(i, 0), 0.5 * std::cos(2 * std::numbers::pi * 435 * i / 48000), 1e-7) << i;
    tone.GenerateTone(0, 199999, 30000, 0, 0.5f);  // more than the rate holds
    EXPECT_EQ(tone.GetPeak(0, 199999), 0);
}

// ---- Sample rates

TEST(Process, ANewRateKeepsPitchLengthAndRegions) {
    for (const int quality : {1, 2, 6, 7, 9, 10}) {
        TWAVSample sample(2, sfFloat32, 44100, true);
        sample.GenerateTone(0, 44099, 1000, 0, 0.5f);
        sample.AddRegion("", 10000, 19999);
        sample.SetSampleRate(22050, quality);
        ASSERT_EQ(sample.Length, 22050);
        EXPECT_EQ(sample.Regions[0].SampleStart, 5000);
        EXPECT_EQ(sample.Regions[0].SampleEnd, 9999);
        for (int i = 1000; i < 21000; ++i)
            ASSERT_NEAR(sample.GetSample(i, 1), 0.5 * std::sin(2 * std::numbers::pi * i / 22.05),
                        quality == 1 ? 0.01 : 1e-4)
                << "quality " << quality << " frame " << i;
        sample.SetSampleRate(11025, 0);
        EXPECT_EQ(sample.Length, 22050);
    }
}

TEST(Process, ASweepSurvivesTwoConversions) {
    // From 20 Hz to 20 kHz: nothing of it may get lost or come back as an alias.
    constexpr int Length = 2 * 44100;
    TWAVSample original(1, sfFloat32, Length, true);
    for (int i = 0; i < Length; ++i) {
        const double x = double(i) / Length;
        const double edge = std::min({1.0, x * 20, (1 - x) * 20});
        *original.FloatPtr(i) = float(0.5 * edge * std::sin(2 * std::numbers::pi * (20 + 9990 * x) * 2 * x));
    }
    for (const auto& [quality, allowed] : {std::pair{6, 0.02}, {7, 1e-3}, {9, 2e-5}}) {
        TWAVSample sample(original, true);
        sample.SetSampleRate(48000, quality);
        EXPECT_EQ(sample.Length, 96000);
        sample.SetSampleRate(44100, quality);
        ASSERT_EQ(sample.Length, Length);
        double worst = 0;
        for (int i = 0; i < Length; ++i)
            worst = std::max(worst, std::abs(double(*sample.FloatPtr(i)) - *original.FloatPtr(i)));
        EXPECT_LT(worst, allowed) << "quality " << quality;
    }
}

// What is above the new Nyquist frequency must vanish, not fold down.
TEST(Process, NothingAliasesIntoALowerRate) {
    for (const auto& [quality, allowed] : {std::pair{6, 1e-3}, {9, 5e-5}, {10, 5e-5}}) {
        TWAVSample sample(1, sfFloat32, 44100, true);
        sample.GenerateTone(0, 44099, 13000, 0, 0.5f);
        sample.SetSampleRate(22050, quality);
        EXPECT_LT(sample.GetPeak(2000, 20000), allowed) << "quality " << quality;
    }
}

// ---- Filtering

static void Fill(TWAVSample& sample, int seed) {
    for (int i = 0; i < sample.Length; ++i)
        for (int c = 0; c < sample.Channels; ++c)
            sample.SetSample(i, c, float(std::sin(double(i) * (i + seed) * 0.37 + c)));
}

TEST(FFTFilter, EqualsDirectConvolution) {
    struct {
        int ImpulseChannels, SampleChannels, ImpulseLength, Zeros, First, Last;
    } const cases[] = {
        {1, 1, 1, 0, 0, 39999}, {2, 1, 50, 0, 0, 39999},  {1, 2, 700, 100, 200, 39999},
        {2, 2, 3000, 0, 0, 99}, {2, 2, 50, 10, 500, 900},
    };
    for (const auto& test : cases)
        for (const int longestPart : {1 << 23, 333}) {
            TWAVSample impulse(test.ImpulseChannels, sfFloat32, test.ImpulseLength, true);
            TWAVSample sample(test.SampleChannels, sfFloat32, 40000, true);
            Fill(impulse, 3);
            if (test.ImpulseLength == 1) *impulse.FloatPtr() = 1;
            for (int i = 0; i < test.Zeros; ++i) std::fill_n(impulse.FloatPtr(i), test.ImpulseChannels, 0.0f);
            Fill(sample, 5);
            TWAVSample original(sample, true);

            TFFTFilter filter;
            filter.SetTarget(sample);
            filter.LongestPart = longestPart;
            TFilterSettings settings = filter.SetImpulse(impulse, TImpulseNorm::Energy);
            settings.DryGain = 0.25f;
            int first = test.First, last = test.Last;
            filter.Filter(first, last, settings);
            filter.Mix(first, last);
            filter.AppendTail(first, last);
            ASSERT_EQ(last, test.Last + test.ImpulseLength - 1);
            ASSERT_EQ(sample.Length, std::max(40000, last + 1));
            ASSERT_EQ(sample.Channels, std::max(test.ImpulseChannels, test.SampleChannels));

            double energy = 0;
            for (int c = 0; c < impulse.Channels; ++c) {
                double sum = 0;
                for (int i = 0; i < impulse.Length; ++i) sum += std::pow(impulse.GetSample(i, c), 2);
                energy = std::max(energy, sum);
            }
            for (int n = test.First; n <= last; n += n < 1000 || n > last - 1000 ? 7 : 997)
                for (int c = 0; c < sample.Channels; ++c) {
                    const int from = std::min(c, original.Channels - 1), with = std::min(c, impulse.Channels - 1);
                    double sum = 0;
                    for (int k = 0; k < impulse.Length; ++k)
                        if (n - k >= test.First && n - k <= test.Last)
                            sum += double(impulse.GetSample(k, with)) * original.GetSample(n - k, from);
                    double expected = sum / std::sqrt(energy);
                    if (n <= test.Last) expected += 0.25 * original.GetSample(n, from);
                    if (n > test.Last && n < original.Length) expected += original.GetSample(n, from);
                    ASSERT_NEAR(sample.GetSample(n, c), expected, 3e-5) << "frame " << n;
                }
        }
}

// Many blocks, which must not read what others have written; also where the wet signal comes early or late.
TEST(FFTFilter, InPlaceGivesTheSame) {
    TWAVSample impulse(2, sfFloat32, 3000, true), original(2, sfFloat32, 300000, true);
    Fill(impulse, 3);
    Fill(original, 5);
    for (const bool isWide : {false, true})  // in parts, then
        for (const int delay : {0, 5000, -1500, -60000, -400000}) {
            TWAVSample samples[] = {TWAVSample(original, true), TWAVSample(original, true)};
            int ends[2];
            for (const bool inPlace : {false, true}) {
                TFFTFilter filter;
                filter.SetTarget(samples[inPlace]);
                if (inPlace && isWide) filter.LongestPart = 1000;
                TFilterSettings settings = filter.SetImpulse(impulse, TImpulseNorm::Energy);
                settings.Delay = delay;
                settings.AddTail = settings.SilenceBefore = settings.SilenceAfter = isWide;
                settings.DryGain = 0.5f;
                int first = 1000, last = 298999;
                if (inPlace) {
                    filter.FilterInPlace(first, last, settings);
                } else {
                    filter.Filter(first, last, settings);
                    filter.Mix(first, last);
                    const int end = last;
                    filter.AppendTail(first, last);
                    last = std::max(last, end);
                }
                ends[inPlace] = last;
            }
            SCOPED_TRACE(delay);
            ASSERT_EQ(ends[0], ends[1]);
            ASSERT_EQ(samples[0].Length, samples[1].Length);
            float worst = 0;
            for (int i = 0; i < samples[0].Length * 2; ++i)
                worst = std::max(worst, std::abs(samples[0].FloatPtr()[i] - samples[1].FloatPtr()[i]));
            EXPECT_LT(worst, 1e-5f);
        }
}

TEST(FFTFilter, ReachesTheLastFrameOfATargetThatItResamples) {
    TWAVSample impulse(1, sfFloat32, 10, true), sample(1, sfFloat32, 1000, true);
    *impulse.FloatPtr() = 1;
    impulse.SampleRate = 48000;
    sample.SampleRate = 8000;
    TFFTFilter filter;
    filter.SetTarget(sample);
    const TFilterSettings settings = filter.SetImpulse(impulse, TImpulseNorm::Energy);
    int first = 0, last = 999;
    filter.Filter(first, last, settings);
    EXPECT_EQ(sample.Length, 6000);
    EXPECT_EQ(last, 5999);
}

TEST(FFTFilter, AFlatCurveChangesNothing) {
    TWAVSample curve(1, sfFloat32, 1025, true), sample(2, sfFloat32, 50000, true);
    std::fill_n(curve.FloatPtr(), 1025, 1.0f);
    Fill(sample, 1);
    TWAVSample original(sample, true);
    for (const bool smooth : {false, true}) {
        TFFTFilter filter;
        filter.SetTarget(sample);
        const TFilterSettings settings = filter.SetEQCurve(curve, smooth);
        int first = 0, last = 49999;
        filter.Filter(first, last, settings);
        filter.Mix(first, last);
        ASSERT_EQ(curve.Length, 1025);
        for (int i = 0; i < 50000; i += 7)
            ASSERT_NEAR(sample.GetSample(i, 1), original.GetSample(i, 1), smooth ? 1e-3 : 2e-6) << i;
    }
}

TEST(FFTFilter, ACurveOfWrongLengthFiltersNothing) {
    TWAVSample curve(1, sfFloat32, 1000, true), sample(1, sfFloat32, 100, true);
    Fill(sample, 1);
    TFFTFilter filter;
    filter.SetTarget(sample);
    const TFilterSettings settings = filter.SetEQCurve(curve, false);
    int first = 0, last = 99;
    filter.Filter(first, last, settings);
    filter.Mix(first, last);
    EXPECT_EQ(sample.GetSample(50, 0), float(std::sin(50 * 51 * 0.37)));
}

TEST(FFTFilter, StopsWhenItGetsTooLoud) {
    TWAVSample impulse(1, sfFloat32, 1, true), sample(1, sfFloat32, 200000, true);
    *impulse.FloatPtr() = 1;
    Fill(sample, 1);
    for (const auto& [level, result] : {std::pair{0.5f, -1.0f}, {2.0f, 1.0f}, {-1.0f, 0.0f}}) {
        TFFTFilter filter;
        filter.SetTarget(sample);
        TFilterSettings settings = filter.SetImpulse(impulse, TImpulseNorm::Energy);
        settings.StopLevel = level;
        int first = 0, last = 199999;
        EXPECT_NEAR(filter.Filter(first, last, settings), result, 1e-3);
    }
}

TEST(Process, TurningThePhaseLowersThePeak) {
    // Harmonics that all peak at the same moment.
    TWAVSample sample(1, sfFloat32, 20000, true);
    for (int i = 0; i < 20000; ++i)
        for (int k = 1; k < 12; ++k)
            *sample.FloatPtr(i) += float(std::cos(2 * std::numbers::pi * 220 * k * i / 44100) / 20 / k);
    TWAVSample turned(sample, true);
    const float peak = sample.GetPeak(0, 19999), best = turned.PhaseRotateForPeak(0, 19999, false);
    EXPECT_LT(best, peak * 0.9);
    EXPECT_NEAR(turned.GetPeak(0, turned.Length - 1), best, 1e-5);
    EXPECT_NEAR(sample.PhaseRotateForPeak(0, 19999, true), peak / best, 0.1);
    EXPECT_NEAR(sample.GetPeak(0, 19999), 1, 1e-4);

    // What rings out behind the end is sound too, however the length falls into the filter's blocks.
    for (const int length : {25000, 32768, 39000, 65537}) {
        TWAVSample tone(1, sfFloat32, length, true);
        tone.GenerateNoise(0, length - 1, false, 0.5f, 3);
        tone.PhaseRotateForPeak(0, length - 1, false);
        EXPECT_LT(tone.GetPeak(0, tone.Length - 1), 1) << length;
    }
}
