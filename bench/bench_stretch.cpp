// Stretching and analysing a whole song: how many times faster than it plays.
#include <cmath>
#include <cstdio>
#include <random>

#include "analysis/DSP_BeatDetection.h"
#include "analysis/DSP_PitchDetection.h"
#include "analysis/DSP_Stretching.h"
#include "analysis/DSP_TempoDetection2.h"
#include "analysis/DSP_TempoDetection3.h"
#include "core/Units.h"
#include "Measuring.h"

// Composes a song of three minutes in memory, stretches its first minute with four pairs of time
// and pitch, then runs the tempo, beat and pitch detectors over all of it. Measure divides the
// length of the sound by the time taken: 180 s done in 0.5 s print 360 x real time. Stretchers and
// detectors are created within the timed action, so their setup counts and no run profits from an
// earlier one.
template <class Action>
static void Measure(const char* name, double seconds, Action action) {
    const double best = BestSeconds(3, action);
    std::printf("%-44s %6.2f s %8.0f x real time\n", name, best, seconds / best);
}

// Chords, a bass and drums at 100 BPM.
static void Compose(TWAVSample& song) {
    std::mt19937 random(1);
    for (int i = 0; i < song.Length; ++i) {
        // A beat of 0.6 s makes 100 BPM; the hiss comes twice as often.
        const double t = i / song.SampleRate, beat = std::fmod(t, 0.6), half = std::fmod(t, 0.3);
        // Four chords of 2.4 s, each a semitone above the last: at 5 s, floor(5 / 2.4) = 2 gives
        // 110 * 2^(2/12), about 123.5 Hz.
        const double root = 110 * std::exp2(std::floor(std::fmod(t, 9.6) / 2.4) / 12);
        double value = std::exp(-10 * beat) * std::sin(350 * beat);
        value += std::exp(-60 * half) * (double(random()) / 0x1p32 - 0.5);
        for (const double ratio : {1.0, 2.0, 2.52, 3.0}) value += 0.1 * std::sin(6.283185 * root * ratio * t);
        song.SetSample(i, 0, float(0.4 * value));
        song.SetSample(i, 1, float(0.3 * value));
    }
}

int main() {
    const TUnitsUser units({CoreUnits()});
    constexpr int minute = 60 * 44100;
    TWAVSample song(2, sfFloat32, 3 * minute, true);
    Compose(song);
    for (const auto& [time, pitch] : {std::pair(1.0, 1.5), {0.5, 1.0}, {2.0, 1.0}, {2.0, 1.5}}) {
        // Two channels of the stretched length: time 2.0 needs 10584000 floats.
        std::vector<float> output(size_t(2 * minute * time));
        char name[64];
        std::snprintf(name, sizeof name, "a minute of stereo, time %.1f, pitch %.1f", time, pitch);
        // 60 is the length of the source, whatever the length of the result.
        Measure(name, 60, [&, time = time, pitch = pitch] {
            TTimeStretcher stretcher;
            stretcher.Init(256, 2, 44100, smE3Generic);
            stretcher.StretchBlock(song.FloatPtr(), output.data(), minute, int(minute * time), pitch, 2, true);
        });
    }
    Measure("three minutes: tempo, constant", 180, [&] { TTempoDetectorEx().Detect(song); });
    Measure("three minutes: tempo, variable", 180, [&] { TTempoDetector(song).Detect(TTempoMarkers::None); });
    Measure("three minutes: slices", 180, [&] {
        TBeatDetector detector;
        detector.Analyze(song);
        detector.Detect();
    });
    Measure("three minutes: pitch", 180, [&] { TPitchDetector(song).Detect(false); });
}
