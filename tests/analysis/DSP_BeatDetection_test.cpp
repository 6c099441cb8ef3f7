#include "analysis/DSP_BeatDetection.h"

#include <gtest/gtest.h>

#include "analysis/DSP_SpectralPrint.h"
#include "analysis/Signals.h"

TEST(BeatDetector, DrumLoopIsCutAtItsHitsAndTheyAreNamed) {
    struct {
        double Start;
        void (*Add)(TWAVSample&, double);
        const char* Name;
    } constexpr hits[] = {{0, AddKick, "Kick"},     {0.3, AddHat, "HiHat"},  {0.5, AddSnare, "Snare"},
                          {0.8, AddHat, "HiHat"},   {1.0, AddKick, "Kick"},  {1.25, AddKick, "Kick"},
                          {1.5, AddSnare, "Snare"}, {1.75, AddHat, "HiHat"}, {1.98, AddHat, nullptr}};
    for (const int channels : {1, 2}) {
        TWAVSample loop(1, sfFloat32, 2 * 44100, true);
        for (const auto& hit : hits) hit.Add(loop, hit.Start);
        loop.ConvertFormat(channels, channels == 2 ? sfInt16 : sfFloat32, false, true);
        loop.AddRegion("old beat", 1000, MarkerEnd);
        loop.Regions[size_t(loop.AddRegion("a region", 500, 2000))].Kind = rkRegion;

        TBeatDetector detector;
        detector.Analyze(loop);
        detector.Detect();
        detector.ApplySlices(loop, 0, loop.Length - 1);
        std::vector<int> starts;
        for (const TWAVRegion& region : loop.Regions)
            if (region.Kind == rkBeat) starts.push_back(region.SampleStart);
        ASSERT_EQ(starts.size(), std::size(hits) - 1);  // the last is too close to the end
        TSpectralPrint print;
        for (size_t i = 0; i < starts.size(); ++i) {
            EXPECT_NEAR(starts[i] / Rate, hits[i].Start, 0.003);
            print.Analyze(loop, starts[i], starts[i] + 8820);
            EXPECT_STREQ(print.Classify(), hits[i].Name) << "at " << hits[i].Start;
        }
    }
}

TEST(BeatDetector, TuningDecidesHowMuchIsFound) {
    TWAVSample loop(1, sfFloat32, 44100, true);
    AddKick(loop, 0.2);
    AddHat(loop, 0.24);  // closer than two slices may be
    AddSnare(loop, 0.5);
    TBeatDetector detector;
    detector.Analyze(loop);
    detector.Detect();
    EXPECT_EQ(detector.Slices.size(), 2u);
    detector.Band0.Gain = detector.Band1.Gain = 0;
    detector.Detect();
    EXPECT_TRUE(detector.Slices.empty());
}

TEST(BeatDetector, SilenceAndShortSamplesHaveNoSlices) {
    for (const int length : {0, 1, 50, 44100}) {
        TWAVSample sample(2, sfInt16, length, true);
        TBeatDetector detector;
        detector.Analyze(sample);
        detector.Detect();
        EXPECT_TRUE(detector.Slices.empty());
        TSpectralPrint print;
        print.Analyze(sample, 0, length - 1);
        EXPECT_STREQ(print.Classify(), "Kick");
    }
}
