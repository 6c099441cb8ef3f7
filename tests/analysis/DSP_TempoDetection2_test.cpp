#include "analysis/DSP_TempoDetection2.h"

#include <gtest/gtest.h>

#include "analysis/Signals.h"

TEST(TempoDetector, TempoOfClicks) {
    for (const double bpm : {70.0, 93.5, 120.0}) {
        TWAVSample clicks(2, sfFloat32, 20 * 44100, true);
        AddClicks(clicks, bpm);
        for (int i = 0; i < clicks.Length; ++i) clicks.SetSample(i, 1, -clicks.GetSample(i, 0));
        TTempoDetector detector(clicks);
        for (int time = 0; time < 2; ++time) {
            detector.Detect(TTempoMarkers::None);
            EXPECT_NEAR(clicks.Tempo, bpm, 0.05);
        }
        EXPECT_TRUE(clicks.IsLoop);
        EXPECT_TRUE(clicks.Regions.empty());
    }
}

TEST(TempoDetector, BeatsAreNumberedFromTheFirstBar) {
    TWAVSample drums(1, sfFloat32, 20 * 44100, true);
    for (int beat = 0; beat < 32; ++beat) (beat % 2 ? AddSnare : AddKick)(drums, 0.3 + beat * 0.6);
    for (int bar = 0; bar < 8; ++bar) AddKick(drums, 0.3 + bar * 2.4);  // the accent
    TTempoDetector(drums).Detect(TTempoMarkers::Beats);
    EXPECT_NEAR(drums.Tempo, 100, 0.05);
    ASSERT_EQ(drums.Regions.size(), 32u);
    EXPECT_EQ(drums.Regions[0].Name, "001:01");
    EXPECT_EQ(drums.Regions[30].Name, "008:03");
    for (int beat = 0; beat < 32; ++beat) {
        const TWAVRegion& marker = drums.Regions[beat];
        EXPECT_NEAR(marker.SampleStart / Rate, 0.3 + beat * 0.6, 0.003);
        EXPECT_EQ(marker.Kind, beat % 4 ? rkBeat : rkDownbeat);
    }
}

// Loud ones, as in dance music: they carry the most treble, but the drums the beat. The same played quietly.
TEST(TempoDetector, HiHatsBetweenTheBeatsAreNoBeats) {
    for (const float level : {1.0f, 0.02f}) {
        TWAVSample drums(1, sfFloat32, 20 * 44100, true);
        for (int beat = 0; beat < 40; ++beat) {
            (beat % 2 ? AddSnare : AddKick)(drums, 0.1 + beat * 0.48);
            for (int hat = 0; hat < 2; ++hat) AddHat(drums, 0.34 + beat * 0.48);
        }
        for (int i = 0; i < drums.Length; ++i) *drums.FloatPtr(i) *= level;
        TTempoDetector(drums).Detect(TTempoMarkers::Beats);
        EXPECT_NEAR(drums.Tempo, 125, 0.1);
        ASSERT_GE(drums.Regions.size(), 36u);
        for (const TWAVRegion& marker : drums.Regions) {
            const double beat = (marker.SampleStart / Rate - 0.1) / 0.48;
            EXPECT_NEAR(beat, std::round(beat), 0.05);
        }
    }
}

// A loop is played again and again until its tempo is clear; what is found past its end isn't marked.
TEST(TempoDetector, ShortLoops) {
    TWAVSample loop(1, sfFloat32, 2 * 44100, true);
    for (int hit = 0; hit < 4; ++hit) (hit % 2 ? AddSnare : AddKick)(loop, hit * 0.5);
    TTempoDetector(loop).Detect(TTempoMarkers::Onsets);
    EXPECT_NEAR(loop.Tempo, 120, 0.1);
    EXPECT_EQ(loop.Regions.size(), 4u);
}

// The hits between the beats are as loud as those on them; where the loop begins tells which are which.
TEST(TempoDetector, BeatsOfALoopWithSyncopes) {
    struct {
        double Tempo;
        std::string Kicks, Snares, Hats;  // one character for each quarter of a beat
    } const loops[] = {
        {120, "x..x..x.x..x..x.", "", "x.x.x.x.x.x.x.x."},
        {125, "x...x...x...x...", "..x...x...x...x.", "..x...x...x...x."},
        {90, "x..x..x..x..x.x.", "....x.......x...", "..x...x...x...x."},
    };
    for (const auto& loop : loops) {
        const double step = 15 / loop.Tempo;
        TWAVSample sample(1, sfFloat32, int(double(loop.Kicks.size()) * step * Rate), true);
        for (size_t i = 0; i < loop.Kicks.size(); ++i) {
            const double start = double(i) * step;
            if (loop.Kicks[i] == 'x') AddKick(sample, start);
            if (i < loop.Snares.size() && loop.Snares[i] == 'x') AddSnare(sample, start);
            if (i < loop.Hats.size() && loop.Hats[i] == 'x') AddHat(sample, start);
        }
        TTempoDetector(sample).Detect(TTempoMarkers::Beats);
        EXPECT_NEAR(sample.Tempo, loop.Tempo, 1) << loop.Kicks;
        EXPECT_FALSE(sample.Regions.empty());
        for (const TWAVRegion& marker : sample.Regions) {
            const double beat = marker.SampleStart / Rate / step / 4;
            EXPECT_NEAR(beat, std::round(beat), 0.05) << loop.Kicks;
        }
    }
}

// Played by a person, who is early or late by up to 12 ms, with the only kick on the third beat.
TEST(TempoDetector, ALoopWithAGrooveKeepsItsLengthAndItsBar) {
    for (const double bpm : {97.0, 126.0, 140.0})
        for (const double silence : {0.0, 0.7}) {  // before and behind, in a room
            TWAVSample loop(1, sfFloat32, Round((8 * 60 / bpm + 2 * silence) * Rate), true);
            loop.GenerateNoise(0, loop.Length - 1, false, 0.005f, 1);
            for (int beat = 0; beat < 8; ++beat) {
                const double start = silence + beat * 60 / bpm + Groove[beat];
                AddSnare(loop, start);
                if (beat % 4 == 2) AddKick(loop, start);
            }
            TTempoDetector(loop).Detect(TTempoMarkers::Beats);
            EXPECT_NEAR(loop.Tempo, bpm, silence ? 0.01 * bpm : 0.01);
            ASSERT_GE(loop.Regions.size(), 8u);
            EXPECT_EQ(loop.Regions[0].Name, "001:01");
            EXPECT_NEAR(loop.Regions[0].SampleStart / Rate, silence, 0.005);
        }
}

TEST(TempoDetector, ALoopThatBeginsSoftlyHasAllOfItsBeats) {
    const std::function<double(double)> gains[] = {
        [](double t) { return t < 2 ? 0.04 : 1; },
        [](double t) { return t < 2 ? 0.01 : 1; },
        [](double t) { return 0.005 + t / 4; },
        [](double t) { return std::pow(0.01, 1 - t / 4); },
    };
    for (const auto& gain : gains) {
        TWAVSample loop(1, sfFloat32, 4 * 44100, true);
        for (int beat = 0; beat < 8; ++beat) (beat % 2 ? AddSnare : AddKick)(loop, beat * 0.5);
        for (int i = 0; i < loop.Length; ++i) *loop.FloatPtr(i) *= float(gain(i / Rate));
        TTempoDetector(loop).Detect(TTempoMarkers::Beats);
        EXPECT_NEAR(loop.Tempo, 120, 0.1);
        ASSERT_EQ(loop.Regions.size(), 8u) << &gain - gains;
        EXPECT_NEAR(loop.Regions[0].SampleStart / Rate, 0, 0.005);
    }
}

// It begins as suddenly as a drum, and may fill the loop up to whole bars.
TEST(TempoDetector, CrackleBeforeALoopHasNoBeats) {
    struct {
        double Seconds;
        int Beats;  // that follow
        float FirstHit;
    } const cases[] = {{0.5, 8, 0.2f}, {0.5, 7, 1}, {2, 8, 1}};
    for (const auto& [seconds, beats, firstHit] : cases) {
        TWAVSample loop(1, sfFloat32, Round((seconds + beats * 0.5) * Rate), true);
        for (double t = 0; t < seconds - 0.1; t += 0.23) AddHat(loop, t);
        loop.Amplify(0, loop.Length - 1, 0.05f);
        AddKick(loop, seconds);
        loop.Amplify(Round(seconds * Rate), loop.Length - 1, firstHit);
        for (int beat = 1; beat < beats; ++beat) (beat % 2 ? AddSnare : AddKick)(loop, seconds + beat * 0.5);
        TTempoDetector(loop).Detect(TTempoMarkers::Beats);
        ASSERT_FALSE(loop.Regions.empty());
        EXPECT_NEAR(loop.Regions[0].SampleStart / Rate, seconds, 0.005) << beats;
    }
}

TEST(TempoDetector, TheBeatBehindALoopIsNotMarked) {
    for (const double bpm : {101.0, 114.0, 127.0}) {
        TWAVSample loop(1, sfFloat32, Round(8 * 60 / bpm * Rate), true);
        for (int beat = 0; beat < 8; ++beat) {
            (beat % 2 ? AddSnare : AddKick)(loop, beat * 60 / bpm);
            AddHat(loop, (beat + 0.5) * 60 / bpm);
        }
        TTempoDetector(loop).Detect(TTempoMarkers::Beats);
        EXPECT_EQ(loop.Regions.size(), 8u) << bpm;

        // What begins softly, over hiss, seems to begin earlier.
        std::mt19937 random(1);
        for (int i = 0; i < loop.Length; ++i) {
            float& x = *loop.FloatPtr(i);
            x *= float(std::min(std::fmod(i / Rate, 30 / bpm) / 0.04, 1.0));
            x += std::uniform_real_distribution(-0.004f, 0.004f)(random);
        }
        TTempoDetector(loop).Detect(TTempoMarkers::Beats);
        for (const TWAVRegion& marker : loop.Regions) EXPECT_LT(marker.SampleStart, loop.Length - 0.1 * Rate) << bpm;
    }
}

TEST(TempoDetector, ALoopNeedNotBeWholeBeatsLong) {
    for (const double bpm : {93.5, 120.0, 140.0})
        for (const double seconds : {4.3, 7.1, 9.77}) {
            TWAVSample clicks(1, sfFloat32, int(seconds * 44100), true);
            AddClicks(clicks, bpm);
            TTempoDetector(clicks).Detect(TTempoMarkers::None);
            EXPECT_NEAR(clicks.Tempo, bpm, 0.3) << seconds;
        }
}

// The next bar's first hit begins in it.
TEST(TempoDetector, ALoopThatWasCutLateHasTheTempoOfItsBeats) {
    for (const double bpm : {90.0, 115.0, 140.0}) {
        TWAVSample loop(1, sfFloat32, Round((8 * 60 / bpm + 0.02) * Rate), true);
        for (int beat = 0; beat <= 8; ++beat) (beat % 2 ? AddSnare : AddKick)(loop, beat * 60 / bpm);
        TTempoDetector(loop).Detect(TTempoMarkers::None);
        EXPECT_NEAR(loop.Tempo, bpm, 0.1);
    }
}

TEST(TempoDetector, NothingToFindLeavesTheSampleAlone) {
    for (const int length : {0, 1, 3000, 100000}) {
        TWAVSample sample(2, sfInt16, length, true);
        if (length) sample.AddRegion("mine", 0, MarkerEnd);
        sample.Tempo = 77;
        for (const auto markers : {TTempoMarkers::Onsets, TTempoMarkers::Beats, TTempoMarkers::Downbeat})
            TTempoDetector(sample).Detect(markers);
        EXPECT_EQ(sample.Tempo, 77);
        EXPECT_FALSE(sample.IsLoop);
        EXPECT_EQ(sample.Regions.size(), length ? 1u : 0u);
    }
}
