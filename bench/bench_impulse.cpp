// How long an impulse of the greatest length and rate takes to prepare, as a hall and as a recorded chord.
#include <cmath>
#include <cstdio>
#include <numbers>

#include "core/Units.h"
#include "engine/DSP_Convolver.h"
#include "Measuring.h"
#include "plugin/ImpulseBuilder.h"

// Makes a minute of stereo at 192 kHz, either decaying noise or two steady sines, and times how it
// becomes an impulse and reaches the engine. Both sources are built with and without
// self-convolution. BuildImpulse is timed with an empty TKnownImpulse and then with the one left
// by the turn before, and its result goes on to SetImpulse.
static std::shared_ptr<const TWAVSample> MakeSource(bool isChord) {
    constexpr int Rate = 192000, Seconds = 60;
    auto sample = std::make_shared<TWAVSample>(2, sfFloat32, Rate * Seconds, false);
    sample->SampleRate = sample->StoredRate = Rate;
    for (int i = 0; i < sample->Length; ++i) {
        // With angle at 2 pi t, the factors 220 and 330 are frequencies in Hz. The noise falls to
        // exp(-10) by the end.
        const double t = double(i) / Rate, angle = 2 * std::numbers::pi * t;
        for (int c = 0; c < 2; ++c)
            sample->FloatPtr(i)[c] = isChord ? float(0.3 * (std::sin(220 * angle) + std::sin(330 * angle)))
                                             : float(Noise() * std::exp(-t / 6));
    }
    return sample;
}

int main() {
    const TUnitsUser units({CoreUnits()});
    for (const bool isChord : {false, true}) {
        TImpulseSettings settings;
        settings.Source = MakeSource(isChord);
        settings.HostRate = settings.Source->SampleRate;
        for (const float selfConvolution : {0.0f, 1.0f}) {
            settings.SelfConvAmount = selfConvolution;
            // New objects for each setting, so nothing is carried over from the one before.
            TWAVSample impulse;
            TConvolver engine;
            TKnownImpulse known;
            // The assignment sits in the argument and so clears known in each of the five turns.
            // This has to run before the next measurement, which relies on known being filled.
            const double first = BestSeconds(5, [&] { BuildImpulse(settings, impulse, known = {}); });
            const double build = BestSeconds(5, [&] { BuildImpulse(settings, impulse, known); });
            // The engine stays the same for the three turns, so the later ones replace an impulse
            // that it already has.
            const double handover = BestSeconds(3, [&] { engine.SetImpulse(impulse); });
            std::printf(
                "%s of 60 s at 192 kHz%s: %.0f ms, %.0f ms the first time, and %.0f ms until the engine plays it\n",
                isChord ? "a chord" : "a hall", selfConvolution > 0 ? " with self-convolution" : "", build * 1000,
                first * 1000, handover * 1000);
        }
    }
}
