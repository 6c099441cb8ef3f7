// Pictures of samples: what a column shows must be what the sample holds there.
#include "editor/HQWAVScope.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <numbers>
#include <random>

#include "graphics/DIB.h"

namespace {

// Paints samples as peaks, lines, dots and spectrograms into small bitmaps and compares the pixels
// with what the sample's frames demand. MakeBursts and MakeTone supply signals whose picture can
// be worked out, and TPicture starts black, so that light in its green channel shows what was
// painted. Each test gives Scope a sample and its settings first and then calls the Paint methods
// with a position, a zoom and a place in the bitmap. Odd zooms, empty samples and enormous values
// are tried as well.
constexpr TPixel White(0xFFFFFFFF);

struct TPicture : TDIB {
    TPicture(int width, int height) : TDIB(width, height, 32) { FillRect(GetBoundsRect(), TPixel(0xFF000000)); }
    int Green(int x, int y) const { return ColorGreen(GetPixel(x, y)); }
    // Both pictures must have the same size, as only this one's is asked for. Rows are compared
    // separately and by their pixels alone, so bytes behind the end of a row don't count.
    bool operator==(const TPicture& other) const {
        for (int y = 0; y < GetHeight(); ++y)
            if (std::memcmp(ReadRow(y), other.ReadRow(y), size_t(GetWidth()) * 4) != 0) return false;
        return true;
    }
};

struct TScopeTest : testing::Test {
    const TOwned<THQWAVScope> Scope{Create<THQWAVScope>(nullptr)};
};

// Noise whose loudness changes abruptly and often, different in the two channels.
std::unique_ptr<TWAVSample> MakeBursts(int length, int format) {
    auto sample = std::make_unique<TWAVSample>(2, format, length, true);
    // A fixed seed gives the same noise in each run, so a failure can be repeated.
    std::minstd_rand random(3);
    std::uniform_real_distribution<float> noise(-1, 1);
    float low = 0, high = 0;
    for (int i = 0; i < length; ++i) {
        // 997 is prime and so no multiple of the mipmap's block: the jumps in loudness fall at
        // ever different places within the blocks.
        if (i % 997 == 0) {
            low = noise(random);
            high = noise(random);
        }
        for (int c = 0; c < 2; ++c)
            sample->SetSample(i, c, std::lerp(low, high, std::fabs(noise(random))) * (c ? 0.3F : 0.9F));
    }
    return sample;
}

std::unique_ptr<TWAVSample> MakeTone(double frequency, int length) {
    auto sample = std::make_unique<TWAVSample>(1, sfFloat32, length, true);
    sample->SampleRate = 48000;
    for (int i = 0; i < length; ++i)
        sample->SetSample(i, 0, float(0.5 * std::sin(2 * std::numbers::pi * frequency * i / 48000)));
    return sample;
}

}  // namespace

TEST_F(TScopeTest, EachColumnReachesFromTheSmallestToTheLargestOfItsFrames) {
    constexpr int columns = 300, height = 401, middle = 200, scale = 190;
    for (const int format : {sfInt16, sfFloat32})
        for (const double samplesPerPixel : {7.3, 90.0, 300.7, 2500.0}) {
            const double frame = 1 / samplesPerPixel;
            const auto sample = MakeBursts(int(columns * samplesPerPixel), format);
            Scope->Sample = sample.get();
            Scope->MipMapBlock = 96;
            for (const int channel : {0, 1, THQWAVScope::AllChannels}) {
                TPicture dib(columns, height);
                Scope->PaintPeaks(dib, 0, samplesPerPixel, middle, scale, White, 256, channel);
                // Full scale reaches from row 10 to row 390. A negative channel stands for both,
                // so the extremes are then taken over the two together.
                const auto rows = [&](double from, double to) {  // of the frames between two columns
                    float low = 1, high = -1;
                    for (int i = std::max(int(std::ceil(from * samplesPerPixel)), 0);
                         i <= std::min(to * samplesPerPixel, sample->Length - 1.0); ++i)
                        for (int c = 0; c < 2; ++c)
                            if (channel < 0 || channel == c) {
                                low = std::min(low, sample->GetSample(i, c));
                                high = std::max(high, sample->GetSample(i, c));
                            }
                    return std::pair{middle - high * scale, middle - low * scale};
                };
                for (int x = 2; x < columns - 2; ++x) {
                    // The inner span holds frames that surely belong to this column, and the
                    // column must cover them. At 7.3 frames per pixel it is 0.5 * 7.3 - 2.5 = 1.15
                    // frames long, so there is at least one. The outer span includes the
                    // neighbours that a column may join up with; nothing may be lit beyond it.
                    const auto [top, bottom] = rows(x + 0.5 + frame, x + 1 - 1.5 * frame);
                    const auto [outerTop, outerBottom] = rows(x - 1 - frame, x + 1.5 + frame);
                    // A column left dark keeps first at 401 and fails, as the top is at most 390.
                    int first = height, last = 0, litFirst = height, litLast = 0;
                    for (int y = 0; y < height; ++y) {
                        // Only well lit rows count as covered, but even a faint one counts as too
                        // far out.
                        if (dib.Green(x, y) > 100) first = std::min(first, y), last = y;
                        if (dib.Green(x, y) > 0) litFirst = std::min(litFirst, y), litLast = y;
                    }
                    ASSERT_LE(first, top + 1.6) << x << " at " << samplesPerPixel << " channel " << channel;
                    ASSERT_GE(last, bottom - 1.6) << x << " at " << samplesPerPixel << " channel " << channel;
                    ASSERT_GE(litFirst, outerTop - 1.6) << x << " at " << samplesPerPixel << " channel " << channel;
                    ASSERT_LE(litLast, outerBottom + 1.6) << x << " at " << samplesPerPixel << " channel " << channel;
                }
            }
        }
}

TEST_F(TScopeTest, APartOfTheViewLooksAsItDoesInTheWholeOne) {
    const auto sample = MakeBursts(50000, sfInt16);
    Scope->Sample = sample.get();
    for (const double samplesPerPixel : {0.2, 3.0, 250.0}) {
        constexpr int width = 200, height = 60;
        const auto paint = [&](TDIB& dib) {
            // Moves frame 20000 to the left edge: at 250 frames per pixel x is -80. The sample
            // then ends at column 120, so this zoom tests the empty part behind the end as well.
            const int64_t x = -int64_t(20000 / samplesPerPixel);
            Scope->PaintPeaks(dib, x, samplesPerPixel, 30, 30, White);
            Scope->PaintLine(dib, x, samplesPerPixel, 30, 30, TPixel(0xFFFF0000));
            Scope->PaintDots(dib, x, samplesPerPixel, 30, 30, 2, TPixel(0xFF00FF00));
        };
        TPicture whole(width, height), parts(width, height);
        paint(whole);
        for (int from = 0; from < width; from += 40) {
            parts.SetClipRect({from, 0, from + 40, height});
            paint(parts);
        }
        // The first column of a part joins up with the one before, as well as it can.
        int different = 0;
        // Green tells the three layers apart: peaks and dots are bright in it, the red line is
        // dark. Of 12000 pixels fewer than 20 may differ clearly, which leaves room for the joints
        // between the five parts.
        for (int x = 0; x < width; ++x)
            for (int y = 0; y < height; ++y) different += std::abs(whole.Green(x, y) - parts.Green(x, y)) > 40;
        EXPECT_LT(different, 20) << samplesPerPixel;
    }
}

TEST_F(TScopeTest, ADamagedPictureLeavesTheColoursThatThereAre) {
    const String name = L"colours.bmp";
    TDIB picture(3, 1, 24);
    picture.FillRect(picture.GetBoundsRect(), TPixel(0x123456));
    picture.SaveToFile(name);
    Scope->LoadGradient(name);
    std::filesystem::resize_file(name, 14);  // a header with nothing behind it
    EXPECT_THROW(Scope->LoadGradient(name), EInvalidGraphic);
    std::filesystem::resize_file(name, 0);
    EXPECT_THROW(Scope->LoadGradient(name), EInvalidGraphic);
    // Removed before the assertion, which would leave the test and the file behind. The three
    // colours of the first loading must have survived both failures.
    std::filesystem::remove(name);
    ASSERT_EQ(Scope->Gradient.size(), 3u);
    EXPECT_EQ(Scope->Gradient[2].Value, 0xFF123456);
}

TEST_F(TScopeTest, AToneLightsTheRowOfItsFrequency) {
    constexpr int rows = 240, width = 40;
    const auto sample = MakeTone(1000, 48000);
    Scope->Sample = sample.get();
    // A grey ramp makes the green value equal to the index of the colour, so the brightest row is
    // the strongest frequency.
    for (int i = 0; i < 256; ++i) Scope->Gradient.push_back(TPixel(i, i, i, 255));
    Scope->DynamicRange = 120;
    Scope->SetFFTSize(4096);
    for (const double curve : {0.0, 1.0})
        for (const bool reassigned : {false, true}) {
            TValueMapping frequencies;
            frequencies.Setup(440 * std::exp2(-33.0 / 12), 24000, curve);
            Scope->Reassigned = reassigned;
            Scope->SetFrequencyScale(rows, frequencies);
            TPicture dib(width, rows);
            Scope->PaintSpectrogram(dib, 0, 48000.0 / width, 0, rows);
            // The scale runs from 0 at the lowest frequency to 1 at the highest, while rows count
            // from the top: 1 gives row 0 and 0 gives row 239.
            const double expected = rows - 1 - frequencies.FromValue(1000) * (rows - 1);
            // Near the ends of the sample half a window of 2048 frames reaches beyond it. A column
            // has 1200 frames, so leaving out five on each side is ample.
            for (int x = 5; x < width - 5; ++x) {
                int brightest = 0;
                for (int y = 0; y < rows; ++y)
                    if (dib.Green(x, y) > dib.Green(x, brightest)) brightest = y;
                ASSERT_NEAR(brightest + 0.5, expected, 0.7) << "curve " << curve << " reassigned " << reassigned;
                for (int y = 0; y < rows; ++y)
                    if (std::abs(y - expected) > 4) {
                        ASSERT_LT(dib.Green(x, y), dib.Green(x, brightest) - 60) << y << " reassigned " << reassigned;
                    }
            }
        }
}

TEST_F(TScopeTest, OneAndManyThreadsPaintTheSameSpectrogram) {
    const auto sample = MakeBursts(60000, sfInt16);
    sample->ClearRange(20000, 39999);
    Scope->Sample = sample.get();
    // Green falls while the index rises, so the first colour is the one with 255.
    for (int i = 0; i < 256; ++i) Scope->Gradient.push_back(TPixel(i, 255 - i, i, 255));
    for (const bool reassigned : {false, true}) {
        Scope->Reassigned = reassigned;
        Scope->SetFFTSize(512, 128);
        TPicture alone(300, 100), together(300, 100);
        Scope->SetThreading(0);
        Scope->PaintSpectrogram(alone, -10, 180, 0, 100);
        Scope->SetThreading(1);
        // Threads may finish in another order each time, so a single equal picture would prove
        // little.
        for (int i = 0; i < 20; ++i) {
            Scope->PaintSpectrogram(together, -10, 180, 0, 100);
            ASSERT_TRUE(alone == together);
        }
        // Column 150 shows frame (150 + 10) * 180 = 28800, thousands of frames from either end of
        // the cleared range and so out of reach of a window of 512.
        for (int y = 0; y < 100; ++y) EXPECT_EQ(alone.Green(150, y), 255) << "silence has the first colour";
    }
}

TEST_F(TScopeTest, ViewsThatShowNothingAreHarmless) {
    TPicture dib(50, 20);
    const auto paint = [&](int64_t x, double samplesPerPixel) {
        Scope->PaintPeaks(dib, x, samplesPerPixel, 10, 10, White);
        Scope->PaintLine(dib, x, samplesPerPixel, 10, 10, White);
        Scope->PaintDots(dib, x, samplesPerPixel, 10, 10, 2, White);
        Scope->PaintSpectrogram(dib, x, samplesPerPixel, 0, 20);
    };
    Scope->SetFFTSize(4);
    EXPECT_EQ(Scope->FFTSize(), 16);
    // No sample is set yet, so this is the case of a scope with nothing to show.
    paint(0, 1);
    TWAVSample empty(1, sfFloat32, 0, true), loud(1, sfFloat32, 100, true);
    Scope->Sample = &empty;
    paint(0, 1);
    Scope->PaintWave(dib, dib.GetBoundsRect(), White);
    Scope->PaintRegions(dib, dib.GetBoundsRect());
    for (int i = 0; i < 100; ++i) loud.SetSample(i, 0, i % 2 ? 1.0F : -1.0F);
    Scope->Sample = &loud;
    for (const double samplesPerPixel : {0.0, -1.0, double(NAN)}) paint(0, samplesPerPixel);
    paint(60, 1);  // to the right of what can be seen
    // The sample swings between full scale up and down, so any of these calls that painted it
    // would leave light here.
    for (int y = 0; y < 20; ++y)
        for (int x = 0; x < 50; ++x) ASSERT_EQ(dib.Green(x, y), 0);
    // These positions go beyond 32 bits. Some of the views may show something, so the picture
    // isn't compared; the calls just have to return.
    for (const int64_t x : {int64_t(-5000000000), int64_t(-100), int64_t(49), int64_t(5000000000)})
        for (const double samplesPerPixel : {1e-6, 1.0, 1e9}) paint(x, samplesPerPixel);
}

TEST_F(TScopeTest, FramesFarAboveFullScaleArePaintedAsTheLoudest) {
    TWAVSample sample(1, sfFloat32, 5000, true);
    // The square of 1e20 exceeds the range of a float, and 3e38 is close to its end, where even a
    // sum of two overflows.
    for (const float value : {1e20f, 3e38f}) {
        for (int i = 0; i < sample.Length; ++i) sample.SetSample(i, 0, i % 2 ? value : 0);
        Scope->Sample = &sample;
        for (const bool withGradient : {false, true}) {
            Scope->Gradient.clear();
            for (int i = 0; withGradient && i < 256; ++i) Scope->Gradient.push_back(TPixel(i, i, i, 255));
            for (const bool reassigned : {false, true}) {
                TValueMapping frequencies;
                frequencies.Setup(50, 22050, 1);
                Scope->Reassigned = reassigned;
                Scope->SetFFTSize(512);
                Scope->SetFrequencyScale(100, frequencies);
                TPicture dib(60, 100);
                Scope->PaintSpectrogram(dib, 0, 60, 0, 100);
                // Frames that alternate between a value and 0 swing at half the sample rate, so
                // the top row has to get the last colour. Without a gradient, or reassigned, the
                // painting only has to come to its end.
                EXPECT_TRUE(!withGradient || reassigned || dib.Green(30, 0) == 255);
                Scope->PaintPeaks(dib, 0, 60, 50, 50, White);
                Scope->PaintLine(dib, 0, 0.2, 50, 50, White);
            }
        }
    }
}

TEST_F(TScopeTest, TheSpectrumsResolutionFollowsTheControlsHeight) {
    Scope->SetBounds(0, 0, 10, 100);
    Scope->SetSpectrumMode(1);
    EXPECT_EQ(Scope->Bands(), 151);
    // The bands belong to the spectrum, so leaving its mode gives them up.
    Scope->SetSpectrumMode(0);
    EXPECT_EQ(Scope->Bands(), 0);
}
