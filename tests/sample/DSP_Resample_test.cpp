#include "sample/DSP_Resample.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "dsp/SoundProcs_Renderer.h"
#include "sample/DSP_ResampleSteady.h"

using std::numbers::pi;

static void FillWithNoise(TWAVSample& sample) {
    std::mt19937 random(1);
    for (int i = 0; i < sample.Length; ++i)
        for (int c = 0; c < sample.Channels; ++c) sample.SetSample(i, c, float(random() / 4294967296.0 - 0.5));
}

// What a frame position sounds like by the formula, in double precision.
static double Reference(const TWAVSample& sample, double position, int channel, int length, double speed) {
    const double whole = std::floor(position), f = position - whole;
    const auto x = [&](int j) {
        return double(sample.GetSample(std::clamp(int(whole) + j, 0, sample.Length - 1), channel));
    };
    if (length == 1) return x(0) + f * (x(1) - x(0));
    const double cutoff = std::abs(speed) > 1 ? 1 / std::abs(speed) : 1;
    double sum = 0;
    for (int j = 1 - length; j <= length; ++j) {
        const double t = f - j;
        const double window = 0.34 + 0.5 * std::cos(pi * t / length) + 0.16 * std::cos(2 * pi * t / length);
        sum += x(j) * window * (t == 0 ? cutoff : std::sin(pi * cutoff * t) / (pi * t));
    }
    return sum;
}

TEST(Resampler, InterpolatesAsPreciselyAsTheFormula) {
    for (const int format : {sfInt16, sfFloat32})
        for (const int channels : {1, 2})
            for (const int taps : {0, 7, 12, 32, 256})
                for (const double speed : {0.91875, 1.0, 1.3, -0.7, -2.0, 37.5}) {
                    TWAVSample sample(channels, format, 3000, true);
                    FillWithNoise(sample);
                    for (const double offset : {0.0, 0.25}) {
                        TResampler resampler;
                        resampler.SetQuality(taps);
                        resampler.SetSource(sample);
                        resampler.SetSpeed(speed);
                        const double start = (speed < 0 ? 2990 : 0) + offset;
                        resampler.Position = start;
                        float rendered[2 * 79];
                        ASSERT_EQ(resampler.Render(rendered, 79, false), 79);
                        for (int i = 0; i < 79; ++i)
                            for (int c = 0; c < channels; ++c)
                                ASSERT_NEAR(rendered[i * channels + c],
                                            Reference(sample, start + i * speed, c, resampler.KernelLength(), speed),
                                            1.5e-6)
                                    << "taps " << taps << " speed " << speed << " frame " << i;
                    }
                }
}

// Fractions next to 0 and 1 divide by almost nothing.
TEST(Resampler, PositionsNextToAFrameGiveThatFrame) {
    TWAVSample sample(2, sfFloat32, 1000, true);
    FillWithNoise(sample);
    for (const int taps : {3, 12, 256}) {
        TResampler resampler;
        resampler.SetQuality(taps);
        resampler.SetSource(sample);
        for (const double speed : {0.5, 1.5}) {
            resampler.SetSpeed(speed);
            const double at = 500;
            const double positions[] = {at, at + 1e-30, at + 1e-12, std::nextafter(at, 1000), std::nextafter(at, 0)};
            float frames[10];
            ASSERT_EQ(resampler.RenderPositions(frames, positions, true), 5);
            for (int i = 1; i < 5; ++i) EXPECT_NEAR(frames[2 * i], frames[0], 1e-6) << taps << " " << i;
            if (speed < 1) {
                EXPECT_NEAR(frames[0], sample.FloatPtr(500)[0], 1e-6);
            }
        }
    }
}

TEST(Resampler, SpeedOneCopiesTheSource) {
    for (const int format : {sfInt16, sfFloat32}) {
        TWAVSample sample(1, format, 500, true);
        FillWithNoise(sample);
        TResampler resampler;
        resampler.SetSource(sample, false, 100, 399);
        std::vector<float> frames(2 * 400, 9.0f);
        EXPECT_EQ(resampler.Render(frames.data(), 400, true), 300);
        for (int i = 0; i < 300; ++i) ASSERT_EQ(frames[size_t(2 * i + 1)], sample.GetSample(100 + i, 0));

        resampler.SetSource(sample, false, 100, 399);
        resampler.PlayPastEnd = resampler.ZeroOutside = true;
        EXPECT_EQ(resampler.Render(frames.data(), 400, true), 300);
        EXPECT_EQ(frames[599], sample.GetSample(399, 0));
        for (size_t i = 600; i < 800; ++i) ASSERT_NEAR(frames[i], 0, 1e-20);
    }
}

TEST(Resampler, BackwardsThereIsNothingBeforeTheFirstFrame) {
    TWAVSample sample(1, sfFloat32, 500, true);
    std::fill_n(sample.FloatPtr(), 500, 0.7f);
    for (const double speed : {-1.0, -0.3, -4.0}) {
        TResampler resampler;
        resampler.SetSource(sample, false, 100, 399);
        resampler.SetSpeed(speed);
        resampler.Position = 120;
        std::vector<float> frames(200);
        EXPECT_EQ(resampler.Render(frames.data(), 200, false), int(-20 / speed) + 1);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(resampler.Render(frames.data(), 200, false), 0);
    }
}

TEST(Resampler, LongKernelsForHighSpeedsDontStay) {
    TWAVSample sample(1, sfFloat32, 100, true);
    TResampler resampler;
    resampler.SetQuality(12);
    resampler.SetSource(sample);
    resampler.SetSpeed(37.5);
    EXPECT_EQ(resampler.KernelLength(), 40);
    resampler.SetSpeed(-600);
    EXPECT_EQ(resampler.KernelLength(), 512);
    resampler.SetSource(sample);
    EXPECT_EQ(resampler.KernelLength(), 12);
    resampler.SetQuality(1000);
    EXPECT_EQ(resampler.KernelLength(), 512);
}

// A loop sounds like a sample in which the looped part is written out again and again, in both directions.
TEST(Resampler, LoopsHaveNoSeam) {
    constexpr int Length = 400, Start = 120, Passes = 60;
    for (const int loopLength : {1, 3, 50, 200})
        for (const int taps : {1, 3, 12, 64})
            for (const double speed : {0.37, 1.0, 1.7}) {
                TWAVSample sample(2, sfFloat32, Length, true);
                FillWithNoise(sample);
                TWAVSample written(2, sfFloat32, Start + Passes * loopLength + 600, true);
                for (int i = 0; i < written.Length; ++i) {
                    const int from = i < Start ? i : Start + (i - Start) % loopLength;
                    std::copy_n(sample.FloatPtr(from), 2, written.FloatPtr(i));
                }
                sample.SetLoop(Start, Start + loopLength - 1);
                TResampler looped, plain;
                for (TResampler* resampler : {&looped, &plain}) resampler->SetQuality(taps);
                looped.SetSource(sample, true);
                plain.SetSource(written);
                float a[2 * 300], b[2 * 300];
                for (const double direction : {1.0, -1.0}) {
                    looped.SetSpeed(speed * direction);
                    plain.SetSpeed(speed * direction);
                    ASSERT_EQ(looped.Render(a, 300, true), 300);
                    ASSERT_EQ(plain.Render(b, 300, true), 300);
                    for (int i = 0; i < 600; ++i)
                        ASSERT_NEAR(a[i], b[i], 1e-5) << "loop " << loopLength << " taps " << taps << " speed "
                                                      << speed * direction << " frame " << i / 2;
                }
            }
}

TEST(Resampler, ImpossibleLoopsPlayTheRange) {
    TWAVSample sample(1, sfFloat32, 100, true);
    FillWithNoise(sample);
    TResampler resampler;
    resampler.SetSource(sample, true, 0, -1, 50, 20);
    EXPECT_EQ(resampler.LoopStart(), 0);
    EXPECT_EQ(resampler.LoopEnd(), 100);
    float frames[250];
    EXPECT_EQ(resampler.Render(frames, 250, false), 250);
    EXPECT_EQ(frames[249], sample.GetSample(49, 0));

    TWAVSample empty;
    resampler.SetSource(empty, true);
    EXPECT_EQ(resampler.Render(frames, 100, true), 0);
}

// From the first frame to the last, with whatever the kernel meets beyond them.
TEST(Resampler, ConvertingASampleEqualsPlayingIt) {
    for (const auto& [format, channels] : {std::pair{sfInt16, 1}, {sfInt16, 2}, {sfFloat32, 1}, {sfFloat32, 2}})
        for (const int taps : {8, 12, 256})
            for (const bool loop : {false, true})
                for (const double speed : {0.25, 0.91875, 1.7, 300.0}) {
                    TWAVSample sample(channels, format, 9000, true);
                    FillWithNoise(sample);
                    sample.SetLoop(8900, 8999);
                    TResampler player;
                    player.SetQuality(taps);
                    player.SetSource(sample, loop);
                    player.SetSpeed(speed);
                    player.PlayPastEnd = true;
                    TSteadyResampler converter(sample, loop, player.GetKernel(), speed);
                    const int count = int(9000 / speed);
                    std::vector<float> played(size_t(2 * count)), converted(size_t(2 * count));
                    player.Render(played.data(), count, false);
                    converter.Render(converted.data(), count / 3);
                    converter.Render(&converted[size_t(count / 3 * channels)], count - count / 3);
                    for (size_t i = 0; i < played.size(); ++i)
                        ASSERT_NEAR(played[i], converted[i], taps == 8 ? 4e-5 : 6e-6)
                            << "taps " << taps << " speed " << speed << " loop " << loop << " value " << i;
                }
}

// At the output's rate, the time-stretching library's conversion sounds like our own.
TEST(Resampler, LibraryConvertsLikeOurOwnKernels) {
    for (const int format : {sfInt16, sfFloat32})
        for (const int channels : {1, 2})
            for (const bool loop : {false, true}) {
                TWAVSample sample(channels, format, 3000, true);
                for (int i = 0; i < sample.Length; ++i)
                    for (int c = 0; c < channels; ++c)
                        sample.SetSample(i, c, float(0.5 * std::sin(2 * pi * (c + 1) * i / 60)));
                const TAudioRenderer output(48000);
                TResampler library(&output), own;
                library.UseLibrary = true;
                for (TResampler* resampler : {&library, &own}) {
                    resampler->SetQuality(64);
                    resampler->ZeroOutside = true;
                    resampler->SetSource(sample, loop, 0, -1, 600, 2399);
                }
                own.SetSpeed(44100.0 / 48000);
                const int count = loop ? 9000 : 3200;
                std::vector<float> a(2 * count), b(2 * count);
                for (int done = 0; done < count; done += 100) {
                    ASSERT_EQ(library.RenderMapped(&a[2 * done], 100, true), 100);
                    ASSERT_EQ(own.Render(&b[2 * done], 100, true), 100);
                }
                for (int i = 0; i < 2 * count; ++i) ASSERT_NEAR(a[i], b[i], 0.002) << i << " loop " << loop;
                library.Position = own.Position = 1000;
                library.Skip(5);
                own.Skip(5 / own.Speed());
                library.RenderMapped(a.data(), 10, true);
                own.Render(b.data(), 10, true);
                for (int i = 0; i < 20; ++i) ASSERT_NEAR(a[i], b[i], 0.002) << i;
            }
}
