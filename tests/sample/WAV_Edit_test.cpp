// Edits that move frames, with regions that follow them.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "sample/WAV.h"

// Every frame holds its own number.
static TWAVSample& Numbered(TWAVSample& sample) {
    sample.RegionsLocked = false;
    for (int i = 0; i < sample.Length; ++i)
        for (int c = 0; c < sample.Channels; ++c) sample.FloatPtr(i)[c] = float(i + 1000 * c);
    return sample;
}

static std::vector<std::pair<int, int>> Positions(const TWAVSample& sample) {
    std::vector<std::pair<int, int>> result;
    for (const TWAVRegion& region : sample.Regions) result.emplace_back(region.SampleStart, region.SampleEnd);
    return result;
}
using TPositions = std::vector<std::pair<int, int>>;

TEST(Edit, DeletingTakesTheRegionsAlong) {
    for (const bool locked : {false, true}) {
        TWAVSample sample(1, sfFloat32, 1000, true);
        Numbered(sample).RegionsLocked = locked;
        sample.AddRegion("cut off", 50, 150);
        sample.AddRegion("gone", 180, 300);
        sample.AddRegion("marker", 500, MarkerEnd);
        sample.SetLoop(300, 999);
        sample.DeleteFrames(100, 199);
        EXPECT_EQ(sample.Length, 900);
        EXPECT_EQ(*sample.FloatPtr(99), 99);
        EXPECT_EQ(*sample.FloatPtr(100), 200);
        if (locked) {
            EXPECT_EQ(Positions(sample), (TPositions{{50, 150}, {180, 300}, {500, MarkerEnd}}));
        } else {
            EXPECT_EQ(Positions(sample), (TPositions{{50, 100}, {400, MarkerEnd}}));
            EXPECT_EQ(sample.Loop.SampleStart, 200);
        }
        EXPECT_EQ(sample.Loop.SampleEnd, 899);
    }
}

TEST(Edit, SeveralRangesAreDeletedAtOnce) {
    TWAVSample sample(1, sfFloat32, 1000, true);
    Numbered(sample);
    sample.AddRegion("between", 150, 250);
    sample.AddRegion("gone", 310, 700);
    sample.AddRegion("across", 50, 350);
    sample.AddRegion("marker", 999, MarkerEnd);
    const TFrameRange ranges[] = {{0, 9}, {100, 149}, {300, 399}};
    sample.DeleteRanges(ranges);
    EXPECT_EQ(sample.Length, 840);
    EXPECT_EQ(*sample.FloatPtr(0), 10);
    EXPECT_EQ(*sample.FloatPtr(90), 150);
    EXPECT_EQ(*sample.FloatPtr(240), 400);
    EXPECT_EQ(*sample.FloatPtr(839), 999);
    EXPECT_EQ(Positions(sample), (TPositions{{40, 240}, {90, 190}, {839, MarkerEnd}}));
}

TEST(Edit, InsertingMakesRoomInSoundAndRegions) {
    TWAVSample sample(2, sfFloat32, 100, true);
    Numbered(sample);
    sample.AddRegion("around", 10, 50);
    sample.AddRegion("behind", 30, 40);
    sample.InsertSilence(20, 29);
    EXPECT_EQ(sample.Length, 110);
    EXPECT_EQ(sample.FloatPtr(19)[1], 1019);
    EXPECT_EQ(sample.FloatPtr(20)[0], 0);
    EXPECT_EQ(sample.FloatPtr(29)[1], 0);
    EXPECT_EQ(sample.FloatPtr(30)[0], 20);
    EXPECT_EQ(Positions(sample), (TPositions{{10, 60}, {40, 50}}));
    sample.Crop(30, 39);
    EXPECT_EQ(sample.Length, 10);
    EXPECT_EQ(sample.FloatPtr(9)[0], 29);
    sample.DeleteFrames(5, 2);
    EXPECT_EQ(sample.Length, 10);
}

TEST(Edit, ReversingMirrorsRegions) {
    TWAVSample sample(2, sfFloat32, 20, true);
    Numbered(sample).AddRegion("", 2, 4);
    sample.Reverse(0, 9);
    EXPECT_EQ(sample.FloatPtr(0)[1], 1009);
    EXPECT_EQ(sample.FloatPtr(9)[0], 0);
    EXPECT_EQ(sample.FloatPtr(10)[0], 10);
    EXPECT_EQ(Positions(sample), (TPositions{{5, 7}}));
}

TEST(Edit, OneChannelOfARangeOrOfAll) {
    TWAVSample sample(2, sfFloat32, 10, true);
    Numbered(sample).ExtractChannel(2, 3, 1);
    EXPECT_EQ(sample.FloatPtr(2)[0], 1002);
    EXPECT_EQ(sample.FloatPtr(4)[0], 4);
    sample.ExtractChannel(0, 9, 1);
    EXPECT_EQ(sample.Channels, 1);
    EXPECT_EQ(*sample.FloatPtr(9), 1009);
}

TEST(Edit, PastingInsertsOverwritesAndMixes) {
    TWAVSample source(2, sfFloat32, 4, true);
    Numbered(source).AddRegion("new", 1, 3);
    struct {
        TPasteMode Mode;
        int First, Length;
        std::vector<float> Left;
    } const cases[] = {
        {TPasteMode::Insert, 1, 8, {0, 0, 1, 2, 3, 1, 2, 3}},
        {TPasteMode::Overwrite, 2, 6, {0, 1, 0, 1, 2, 3}},
        {TPasteMode::Mix, 2, 6, {0, 1, 2, 4, 2, 3}},
        {TPasteMode::Insert, 99, 8, {0, 1, 2, 3, 0, 1, 2, 3}},
    };
    for (const auto& test : cases) {
        TWAVSample sample(2, sfFloat32, 4, true);
        int first = test.First, last;
        Numbered(sample).PasteSample(source, first, last, test.Mode);
        ASSERT_EQ(sample.Length, test.Length);
        EXPECT_EQ(last, first + 3);
        for (int i = 0; i < test.Length; ++i) EXPECT_EQ(sample.FloatPtr(i)[0], test.Left[size_t(i)]) << i;
        EXPECT_EQ(Positions(sample), (TPositions{{first + 1, first + 3}}));
    }

    TWAVSample sample(2, sfFloat32, 4, true);
    int first = 1, last = -1;
    sample.PasteFrom(source, 10, first, last, TPasteMode::Insert, true);  // behind the source's end
    EXPECT_EQ(sample.Length, 4);
}

// Joining two halves of a concert must not cost the end of the first one.
TEST(Edit, WhatNoSampleCanHoldIsRefusedAndTheSoundStays) {
    constexpr int most = MaxSampleBytes / 2;
    TWAVSample sample(1, sfInt16, most - 5, false), source(1, sfInt16, 6, true);  // its memory is hardly touched
    for (const int frame : {0, 1, sample.Length - 1}) *sample.Int16Ptr(frame) = int16_t(frame);
    sample.RegionsLocked = false;
    sample.AddRegion("", 2, sample.Length - 1);
    const std::function<void()> edits[] = {
        [&] {
            int first = 1, last;
            sample.PasteSample(source, first, last, TPasteMode::Insert);
        },
        [&] {
            int first = most - 5, last;
            sample.PasteSample(source, first, last, TPasteMode::Overwrite);
        },
        [&] {
            int first = 1, last = INT32_MAX - 1;
            sample.PasteFrom(source, 0, first, last, TPasteMode::Insert, false);
        },
        [&] { sample.InsertSilence(1, 6); },
        [&] { sample.SetLength(most + 1); },
        [&] { sample.ConvertFormat(1, sfFloat32); },
        [&] { TWAVSample(1, sfInt16, most + 1, false); },
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        EXPECT_THROW(edit(), EOutOfMemory);
        ASSERT_EQ(sample.Length, most - 5);
        for (const int frame : {0, 1, sample.Length - 1}) EXPECT_EQ(*sample.Int16Ptr(frame), int16_t(frame));
        EXPECT_EQ(Positions(sample), (TPositions{{2, sample.Length - 1}}));
    }
}

TEST(Edit, PastedSoundGetsTheFormatOfWhatItGoesInto) {
    TWAVSample source(1, sfInt16, 22050, true), sample(2, sfFloat32, 44100, true);
    source.SampleRate = 22050;
    for (int i = 0; i < source.Length; ++i) *source.Int16Ptr(i) = 16384;
    int first = 1000, last;
    sample.PasteSample(source, first, last, TPasteMode::Overwrite);
    EXPECT_EQ(last, 1000 + 44100 - 1);
    EXPECT_EQ(sample.Length, last + 1);
    EXPECT_EQ(sample.GetSample(999, 1), 0);
    EXPECT_NEAR(sample.GetSample(20000, 1), 0.5, 1e-4);
}

TEST(Edit, SilenceBetweenTonesIsCutOut) {
    constexpr int Tone = 10000, Gap = 44100;
    for (const bool cut : {true, false}) {
        TWAVSample sample(1, sfFloat32, 2 * Tone + Gap, true);
        sample.RegionsLocked = false;
        sample.GenerateTone(0, Tone - 1, 1000, 0.25, 0.5f);
        sample.GenerateTone(Tone + Gap, sample.Length - 1, 1000, 0.25, 0.5f);
        const int last = sample.RemoveSilence(0, sample.Length - 1, 0.001f, -1, cut, false);
        EXPECT_EQ(last, sample.Length - 1);
        EXPECT_EQ(sample.Length, cut ? 2 * Tone : 2 * Tone + Gap);
        EXPECT_EQ(Positions(sample), cut ? TPositions({{Tone, MarkerEnd}}) : TPositions());
        EXPECT_NEAR(sample.GetPeak(0, last), 0.5, 1e-3);
    }
}

TEST(Edit, WhatBeginsInTrimmedNoiseBeginsWithTheSound) {
    for (const int marker : {5000, 10000, 10600}) {
        TWAVSample sample(1, sfFloat32, 40000, true);
        sample.RegionsLocked = false;
        sample.GenerateNoise(0, 39999, false, 0.05f, 1);
        sample.GenerateTone(10000, 19999, 1000, 0.25, 0.5f);
        for (const int frame : {0, marker, 30000}) sample.AddRegion("", frame, MarkerEnd);  // the others have no sound
        sample.SetLoop(0, 19999);
        sample.RemoveSilence(0, 39999, 0.06f, -1, false, true);
        ASSERT_EQ(sample.RegionCount(), 1);
        // In the 5 ms before the sound the noise fades in.
        EXPECT_LT(sample.Regions[0].SampleStart, std::max(marker - 10000, 0) + 221);
        EXPECT_EQ(sample.Loop.SampleStart, 0);
    }
}

TEST(Edit, QuietNoiseFadesOutAndIn) {
    constexpr int Fade = 221;  // 5 ms
    TWAVSample sample(1, sfFloat32, 10000, true);
    for (int i = 0; i < sample.Length; ++i) *sample.FloatPtr(i) = i < 2000 || i >= 8000 ? 0.5f : 0.1f;
    EXPECT_EQ(sample.RemoveSilence(0, 9999, 0.2f, -1, false, false), 9999);
    EXPECT_EQ(sample.GetSample(1999, 0), 0.5f);
    EXPECT_NEAR(sample.GetSample(2000 + Fade / 2, 0), 0.05, 0.001);
    EXPECT_NEAR(sample.GetPeak(2000 + Fade, 7999 - Fade), 0, 1e-6);
    EXPECT_NEAR(sample.GetSample(7999, 0), 0.1, 1e-6);
}

TEST(Edit, DisplayLevelsFollowEdits) {
    TWAVSample sample(2, sfInt16, 1000, true);
    sample.SetSample(999, 0, 1);
    sample.SetSample(999, 1, -1);
    const auto last = [&](int mode) {
        const TWAVMipMap& level = *sample.GetMipMap(256, mode);
        return std::pair<int, int>(level.Minimums.at(3), level.Maximums.at(3));
    };
    EXPECT_EQ(last(0), std::pair(0, 16383));
    EXPECT_EQ(last(1), std::pair(-16384, 0));
    EXPECT_EQ(last(BothChannels), std::pair(-16384, 16383));
    sample.SetLength(1100);
    EXPECT_EQ(sample.MipMaps.size(), 3u);
    EXPECT_EQ(sample.GetMipMap(256, 0)->Minimums.size(), 5u);
    EXPECT_EQ(last(0), std::pair(0, 16383));
    sample.ClearRange(999, 999);
    EXPECT_EQ(last(0), std::pair(0, 0));
}

TEST(Edit, WaveformRangesAgreeWithTheFrames) {
    for (const int format : {sfInt16, sfFloat32})
        for (const int channels : {1, 2}) {
            TWAVSample sample(channels, format, 2000, true);
            for (int i = 0; i < sample.Length; ++i)
                for (int c = 0; c < channels; ++c) sample.SetSample(i, c, float(std::sin(i * i * 0.37 + c) * 1.5));
            for (const int mode : {0, 1, BothChannels}) {
                const TWAVMipMap* level = sample.GetMipMap(64, mode);
                for (const auto& [first, count] : {std::pair{0, 2000}, {100, 600}, {65, 10}, {63, 66}, {1990, 500}}) {
                    float min = 9, max = -9;
                    for (int i = first; i < std::min(first + count, sample.Length); ++i)
                        for (int c = 0; c < channels; ++c) {
                            if (channels == 2 && mode != BothChannels && c != mode) continue;
                            min = std::min(min, sample.GetSample(i, c));
                            max = std::max(max, sample.GetSample(i, c));
                        }
                    for (const TWAVMipMap* map : {static_cast<const TWAVMipMap*>(nullptr), level}) {
                        TMinMax pair;
                        WAVRangeMinMax(sample, first, count, mode, pair, map);
                        EXPECT_NEAR(pair.Min, min * 16384, 1);
                        EXPECT_NEAR(pair.Max, max * 16384, 1);
                    }
                }
            }
        }
    TWAVSample loud(1, sfFloat32, 1, true);
    *loud.FloatPtr() = 3;
    TMinMax pair;
    WAVRangeMinMax(loud, 0, 1, 0, pair);
    EXPECT_EQ(pair.Max, 32767);
}
