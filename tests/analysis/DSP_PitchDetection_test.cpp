#include "analysis/DSP_PitchDetection.h"

#include <gtest/gtest.h>

#include "analysis/Signals.h"

static double Note(int note, double t) {
    const double frequency = 440 * std::exp2((note - 69) / 12.0);
    double value = 0;
    for (int h = 1; h < 6; ++h) value += 0.2 / h * Sine(frequency * h, t);
    return value;
}

TEST(PitchDetector, ScaleComesOutAsItsNotes) {
    constexpr int notes[] = {60, 62, 64, 65, 67, 69, 71, 72};
    constexpr const char* names[] = {"C5", "D5", "E5", "F5", "G5", "A5", "B5", "C6"};
    for (const double detune : {0.0, 0.3}) {
        TWAVSample melody(2, sfFloat32, 4 * 44100, true);
        for (int i = 0; i < 8; ++i) {  // without gaps
            const double length = i == 5 ? 0.55 : 0.5, bend = std::exp2(detune / 12);
            AddSound(melody, i * 0.5, length, [&](double t) { return Note(notes[i], t * bend) * std::exp(-2 * t); });
        }
        for (int i = 0; i < melody.Length; ++i) melody.SetSample(i, 1, melody.GetSample(i, 0));
        melody.AddRegion("old", 5, MarkerEnd);
        TPitchDetector detector(melody);
        const float pitch = detector.Detect(true);
        EXPECT_NEAR(detector.TuningOffset, detune, 0.03);
        EXPECT_NEAR(pitch - detune, std::round(pitch - detune), 0.05);
        ASSERT_EQ(melody.Regions.size(), 8u);
        for (int i = 0; i < 8; ++i) {
            EXPECT_EQ(melody.Regions[i].Name, names[i]);
            EXPECT_NEAR(melody.Regions[i].SampleStart / Rate, i * 0.5, 0.05);
            EXPECT_NEAR(melody.Regions[i].SampleEnd / Rate, i * 0.5 + 0.5, 0.05);
        }
    }
}

TEST(PitchDetector, PitchOfASingleSound) {
    TWAVSample tone(1, sfFloat32, 5292, true);
    AddSound(tone, 0, 1, [](double t) { return Note(69, t); });
    tone.AddRegion("mine", 5, MarkerEnd);
    EXPECT_NEAR(TPitchDetector(tone).Detect(false), 57, 0.05);
    EXPECT_EQ(tone.Regions.size(), 1u);

    TWAVSample silence(1, sfInt16, 44100, true), empty(1, sfInt16, 0, true);
    EXPECT_EQ(TPitchDetector(silence).Detect(false), -13);
    EXPECT_EQ(TPitchDetector(empty).Detect(true), -1);
}
