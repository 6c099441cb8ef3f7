#include "analysis/DSP_DrumStretching.h"

#include <gtest/gtest.h>

#include "analysis/Signals.h"

class DrumStretcher : public testing::Test {
protected:
    DrumStretcher() : Loop(1, sfFloat32, 44100, true) {
        AddKick(Loop, 0);
        AddSnare(Loop, 0.5);
        Loop.AddRegion("kick", 0, MarkerEnd);
        Loop.AddRegion("snare", 22050, MarkerEnd);
        Loop.Tempo = 120;
        Loop.SetLoop(0, 44099);
        Loop.RegionsLocked = false;
        Stretcher.SetSample(Loop);
    }

    float Level(int first, int count) const { return Loop.GetRMS(first, first + count - 1); }

    TWAVSample Loop;
    TDrumStretcher Stretcher;
};

TEST_F(DrumStretcher, HitsMoveAndTailsGrow) {
    using TTail = TDrumStretcher::TTail;
    using TFade = TDrumStretcher::TFade;
    const TWAVSample original(Loop, true);
    for (const TTail tail : {TTail::Plain, TTail::Granular, TTail::Stretched, TTail::StretchedLog})
        for (const TFade fade : {TFade::None, TFade::CrossFade, TFade::LateCrossFade})
            for (const bool noise : {false, true}) {
                Loop.Assign(original, spAll);
                Stretcher.TailMode = tail;
                Stretcher.FadeMode = fade;
                Stretcher.NoiseTail = noise;
                Stretcher.StretchFactor = 1.5;
                int last = Loop.Length - 1;
                Stretcher.Stretch(0, last);
                SCOPED_TRACE(testing::Message() << int(tail) << " " << int(fade) << " " << noise);
                EXPECT_EQ(last, 66149);
                EXPECT_EQ(Loop.Length, 66150);
                EXPECT_EQ(Loop.Tempo, 80);
                EXPECT_EQ(Loop.Loop.SampleEnd, last);
                ASSERT_EQ(Loop.Regions.size(), 2u);
                EXPECT_EQ(Loop.Regions[1].SampleStart, 33075);
                // Attacks sound as they did, at their new places, unless they were asked to dissolve.
                if (fade == TFade::None && (noise || tail == TTail::Granular)) continue;
                for (const auto& [from, to] : {std::pair(0, 0), {22050, 33075}}) {
                    EXPECT_NEAR(Level(to, 500) / original.GetRMS(from, from + 499), 1, 0.25);
                    EXPECT_GT(Level(to + 500, 2000), 0.5 * original.GetRMS(from + 500, from + 2499));
                }
                EXPECT_LT(Level(32000, 1000), 0.05);  // before the snare
                for (int i = 0; i < Loop.Length; ++i) ASSERT_LT(std::abs(*Loop.FloatPtr(i)), 1.5);
            }
}

TEST_F(DrumStretcher, ManySlicesAddUpToTheWholeLength) {
    for (const double factor : {0.9, 1.25, 2.0}) {
        TWAVSample loop(1, sfFloat32, 100000, true);
        loop.RegionsLocked = false;
        for (int i = 0; i < 97; ++i) loop.AddRegion("", i * 1031, MarkerEnd);
        Stretcher.TailMode = TDrumStretcher::TTail::Plain;
        Stretcher.SetSample(loop);
        Stretcher.StretchFactor = factor;
        int last = loop.Length - 1;
        Stretcher.Stretch(0, last);
        EXPECT_NEAR(loop.Length, 100000 * factor, 1);
    }
}

TEST_F(DrumStretcher, ShorterSlicesAreCutAndFaded) {
    Stretcher.StretchFactor = 0.5;
    int last = Loop.Length - 1;
    Stretcher.Stretch(0, last);
    EXPECT_EQ(last, 22049);
    EXPECT_EQ(Loop.Length, 22050);
    EXPECT_EQ(Loop.Regions[1].SampleStart, 11025);
    EXPECT_LT(std::abs(*Loop.FloatPtr(11024)), 0.01);
    EXPECT_GT(Level(11025, 500), 0.1);
}

TEST_F(DrumStretcher, RegionsAndTheLoopKeepTheirSlices) {
    for (const double factor : {0.5, 2.0}) {
        TWAVSample loop(Loop, true);
        loop.Regions.clear();
        loop.AddRegion("first", 0, 22049);
        loop.AddRegion("second", 22050, 44099);
        loop.SetLoop(0, 22049);
        Stretcher.SetSample(loop);
        Stretcher.StretchFactor = factor;
        int last = loop.Length - 1;
        Stretcher.Stretch(0, last);
        const int middle = int(22050 * factor);
        ASSERT_EQ(loop.Regions.size(), 2u);
        EXPECT_EQ(loop.Regions[0].SampleEnd, middle - 1);
        EXPECT_EQ(loop.Regions[1].SampleStart, middle);
        EXPECT_EQ(loop.Regions[1].SampleEnd, last);
        EXPECT_EQ(loop.Loop.SampleEnd, middle - 1);
    }
}

TEST_F(DrumStretcher, PitchAndLengthAreIndependent) {
    Stretcher.PitchFactor = 1.5;
    int last = Loop.Length - 1;
    Stretcher.Stretch(0, last);
    EXPECT_EQ(Loop.Length, 44100);
    EXPECT_GT(Level(22050, 500), 0.1);
    EXPECT_GT(Level(0, 500), 0.1);
}

// Slices about as long as the detector's window have no room to measure a decay in.
TEST_F(DrumStretcher, ShortSlicesStaySound) {
    for (int length = 1; length < 1200; length += 37) {
        TWAVSample slice(2, sfFloat32, length, true);
        for (int i = 0; i < length; ++i) slice.SetSample(i, 0, float(0.5 * Sine(700, i / Rate)));
        Stretcher.SetSample(slice);
        for (const double factor : {3.0, 0.4}) {
            Stretcher.StretchFactor = factor;
            Stretcher.LoopCrossfade = factor > 1 ? 0.5 : -1;
            int last = slice.Length - 1;
            Stretcher.Stretch(0, last);
            EXPECT_EQ(slice.Length, last + 1);
            for (int i = 0; i < slice.Length; ++i) ASSERT_LT(std::abs(slice.GetSample(i, 0)), 2) << length;
        }
    }
}

TEST_F(DrumStretcher, ALengthThatNoSampleHasIsRefusedAtOnce) {
    const TWAVSample original(Loop, true);
    for (const bool keepLength : {false, true})
        for (const double factor : {30000.0, 1e9, 1e300, double(INFINITY)}) {
            Stretcher.KeepLength = keepLength;
            Stretcher.StretchFactor = factor;
            int last = Loop.Length - 1;
            EXPECT_THROW(Stretcher.Stretch(0, last), Exception) << factor;
            ASSERT_EQ(Loop.Length, original.Length);
            EXPECT_EQ(Loop.Tempo, 120);
            EXPECT_TRUE(std::equal(Loop.FloatPtr(), Loop.FloatPtr(Loop.Length), original.FloatPtr()));
        }
}

TEST_F(DrumStretcher, KeptLengthLetsTailsSoundOn) {
    Stretcher.KeepLength = true;
    Stretcher.StretchFactor = 1.3;
    int last = Loop.Length - 1;
    Stretcher.Stretch(0, last);
    EXPECT_EQ(last, 44099);
    EXPECT_EQ(Loop.Length, 44100);
    EXPECT_EQ(Loop.Tempo, 120);
    EXPECT_EQ(Loop.Regions[1].SampleStart, 22050);
    EXPECT_GT(Level(22050, 500), 0.1);
}
