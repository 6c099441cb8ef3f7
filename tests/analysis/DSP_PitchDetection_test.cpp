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

// ---- Notes of half a second each, as different voices play them

// Low strings: the fundamental is weak, and the level of single moments wavers.
static double Bass(double phase, double t) {
    double value = 0;
    for (int h = 1; h < 12; ++h) value += (h == 1 ? 0.15 : 1.0 / h) * Sine(h, phase) * std::exp(-(1 + 0.4 * h) * t);
    return 0.4 * value;
}
static double Flute(double phase, double) {
    return 0.4 * Sine(1, phase) + 0.1 * Sine(2, phase);
}
// Half a semitone up and down, as strong as singers do it; the harmonics around the third are the loudest.
static double Voice(double phase, double t) {
    double value = 0;
    for (int h = 1; h < 16; ++h) value += Sine(h, phase) / (1 + (h - 3) * (h - 3));
    return 0.2 * value * std::min(1.0, t / 0.05) * (1 + 0.15 * Sine(5.5, t));
}

struct TVoice {
    const char* Name;
    double (*Sound)(double phase, double t);
    double Vibrato;  // semitones
    std::vector<int> Notes;
};

TEST(PitchDetector, BassHighNotesAndVibratoComeOutAsPlayed) {
    const TVoice voices[] = {{"bass", Bass, 0, {28, 28, 31, 33, 40, 38, 34, 28}},
                             {"flute", Flute, 0, {84, 91, 96, 95, 100, 103, 107, 108}},
                             {"voice", Voice, 0.5, {60, 62, 64, 65, 67, 72, 71, 60}},
                             {"low voice", Voice, 0.5, {45, 47, 48, 50, 52, 50, 48, 45}}};
    for (const TVoice& voice : voices) {
        TWAVSample melody(2, sfFloat32, 4 * 44100, true);
        for (int i = 0; i < 8; ++i) {
            double phase = 0;
            AddSound(melody, i * 0.5, 0.5, [&](double t) {
                const double pitch = voice.Notes[i] + voice.Vibrato * Sine(5.5, t);
                phase += 440 * std::exp2((pitch - 69) / 12) / Rate;
                return voice.Sound(phase, t) * std::min(1.0, (0.5 - t) / 0.01);
            });
        }
        // Channels of opposite polarity aren't silence.
        for (int i = 0; i < melody.Length; ++i) melody.SetSample(i, 1, -melody.GetSample(i, 0));
        TPitchDetector detector(melody);
        for (int time = 0; time < 2; ++time) {
            detector.Detect(false);
            ASSERT_EQ(detector.Segments.size(), 8u) << voice.Name;
            for (int i = 0; i < 8; ++i) {
                EXPECT_NEAR(detector.Segments[i].Pitch, voice.Notes[i], 0.15) << voice.Name << ", note " << i;
                EXPECT_NEAR(detector.Segments[i].First / Rate, i * 0.5, 0.06) << voice.Name << ", note " << i;
            }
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
