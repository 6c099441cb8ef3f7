#include "analysis/DSP_TempoDetection3.h"

#include <gtest/gtest.h>

#include "analysis/Signals.h"

TEST(TempoDetectorEx, TempoOfClicks) {
    for (const double bpm : {70.0, 93.5, 120.0}) {
        TWAVSample clicks(2, sfFloat32, 20 * 44100, true);
        AddClicks(clicks, bpm);
        for (int i = 0; i < clicks.Length; ++i) clicks.SetSample(i, 1, -clicks.GetSample(i, 0));
        TTempoDetectorEx detector;
        detector.Detect(clicks);
        EXPECT_NEAR(detector.Tempo, bpm, 0.02);
        EXPECT_EQ(clicks.Tempo, 0);  // for the caller to decide
        detector.ApplyTempo(TTempoDetectorEx::TApply::Downbeat);
        EXPECT_EQ(clicks.Tempo, detector.Tempo);
        EXPECT_TRUE(clicks.IsLoop);
        ASSERT_EQ(clicks.Regions.size(), 1u);
        const double beats = (clicks.Regions[0].SampleStart / Rate - 0.1) * bpm / 60;  // since the first click
        EXPECT_NEAR(beats, std::round(beats), 0.02);
    }
}

TEST(TempoDetectorEx, AShortLoopNeedNotBeWholeBeatsLong) {
    for (const double seconds : {1.5, 2.7, 4.3, 5.5}) {
        TWAVSample loop(1, sfFloat32, int(seconds * 44100), true);
        for (int hit = 0; hit / 1.5 < seconds; ++hit) (hit % 2 ? AddSnare : AddKick)(loop, hit / 1.5);
        TTempoDetectorEx detector;
        detector.Detect(loop);
        EXPECT_NEAR(detector.Tempo, 90, 0.1) << seconds << " s";
        EXPECT_EQ(loop.Tempo, 0);
    }
}

TEST(TempoDetectorEx, SyncopesOfAWellCutLoopAreNoBeats) {
    for (const double tempo : {113.1, 127.7, 135.0}) {
        const double beat = 60 / tempo;
        TWAVSample loop(1, sfFloat32, int(8 * beat * 44100), true);
        for (const double kick : {0.0, 0.5, 2.5, 4.0, 4.5, 6.5}) AddKick(loop, kick * beat);
        for (const double snare : {1.0, 1.75, 2.25, 3.0, 5.0, 5.75, 6.25, 7.0}) AddSnare(loop, snare * beat);
        for (int hat = 0; hat < 32; ++hat) AddHat(loop, hat * beat / 4);
        TTempoDetectorEx detector;
        detector.Detect(loop);
        EXPECT_NEAR(detector.Tempo, tempo, 0.1);
    }
}

// A person plays it: fewer beats meet more of the hits that aren't late.
TEST(TempoDetectorEx, ALoopWithAGrooveHasTheTempoOfItsLength) {
    for (const double tempo : {97.0, 110.0, 126.0}) {
        const double beat = 60 / tempo;
        TWAVSample loop(1, sfFloat32, Round(8 * beat * Rate), true);
        for (int i = 0; i < 8; ++i) (i % 2 ? AddSnare : AddHat)(loop, i * beat + Groove[i]);
        for (const double kick : {0.0, 2.67, 5.33}) AddKick(loop, kick * beat), AddHat(loop, kick * beat);
        TTempoDetectorEx detector;
        detector.Detect(loop);
        EXPECT_NEAR(detector.Tempo, tempo, 0.01);
    }
}

TEST(TempoDetectorEx, NothingToFindLeavesTheSampleAlone) {
    for (const int length : {0, 1, 40000, 100000}) {
        TWAVSample sample(2, sfInt16, length, true);
        sample.Tempo = 77;
        TTempoDetectorEx detector;
        detector.Detect(sample);
        EXPECT_EQ(detector.Tempo, 0);
        detector.ApplyTempo(TTempoDetectorEx::TApply::PadToBar);
        EXPECT_EQ(sample.Tempo, 77);
        EXPECT_EQ(sample.Length, length);
    }
}

TEST(TempoDetectorEx, DamagedFramesDontEndTheSearch) {
    TWAVSample clicks(1, sfFloat32, 20 * 44100, true);
    AddClicks(clicks, 93.5);
    *clicks.FloatPtr(400000) = NAN;
    *clicks.FloatPtr(500000) = INFINITY;
    TTempoDetectorEx detector;
    detector.Detect(clicks);
    EXPECT_NEAR(detector.Tempo, 93.5, 0.02);
}
