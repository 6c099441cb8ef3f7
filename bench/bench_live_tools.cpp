// Tools that act while the user turns their controls, on ten minutes of audio: how long a change takes, and for how
// long of that the host waits. A picture of the screen lasts 16 ms.
#include <cstdio>

#include "core/Units.h"
#include "Measuring.h"
#include "tools/LoopTuner.h"
#include "tools/PointTools.h"

namespace {

// The loop begins a second into the sample and end is its last frame: 0.5 s gives 48000 to 71999.
// The longest, 590 s, ends at 28367999, within the 28800000 frames.
void MeasureLoop(TWAVSample& sample, double seconds) {
    const int start = 48000, end = start + int(seconds * sample.SampleRate) - 1;
    const double opened = Now();
    TLoopTuner tuner(sample, start, end);
    std::printf("Loop of %g s: opening %.1f ms\n", seconds, (Now() - opened) * 1000);
    for (const int order : {1, 5, 25}) {
        // Each part keeps its own minimum, so the sum printed below may join the tuning of one
        // change with the showing of another.
        double tuning = 1e9, showing = 1e9;  // the best of several changes
        for (int i = 0; i < 10; i++) {
            const double begin = Now();
            // The crossfade moves from 0.25 to 0.34 over the ten turns, so that each of them asks
            // for something new.
            tuner.Tune({.Crossfade = 0.25 + i * 0.01, .BlurOrder = order});
            const double tuned = Now();
            // Tune and Show are timed apart because the time of Show is what the host has to wait.
            tuner.Show();
            tuning = std::min(tuning, tuned - begin);
            showing = std::min(showing, Now() - tuned);
        }
        std::printf("  %2d copies: %7.2f ms a change, %6.2f ms of them in the lock\n", order, (tuning + showing) * 1000,
                    showing * 1000);
    }
    // The three loop lengths share one sample, so each tuner ends its work on it with Restore.
    tuner.Restore();
}

// Each change works on a copy and thus starts from the same points, whatever ran before. The time
// is that of a single run, without the copying. The change is a plain function pointer, so the
// lambdas passed in can't capture anything.
void MeasureCurve(const char* name, const TCustomMEnvelope& curve, void (*change)(TCustomMEnvelope&)) {
    const auto copy = const_cast<TCustomMEnvelope&>(curve).Clone();
    const double begin = Now();
    change(*copy);
    std::printf("  %-10s %7.2f ms, %d points left\n", name, (Now() - begin) * 1000, copy->Count());
}

}  // namespace

int main() {
    const TUnitsUser units{CoreUnits()};
    TWAVSample sample(2, sfFloat32, 600 * 48000, true);
    sample.SampleRate = sample.StoredRate = 48000;
    // A sawtooth with a period of 997 frames, from -0.5 to just under 0.5, with the second channel
    // 100 frames ahead.
    for (int i = 0; i < sample.Length; i++)
        for (const int channel : {0, 1}) sample.SetSample(i, channel, float((i + channel * 100) % 997) / 997 - 0.5f);
    for (const double seconds : {0.5, 10.0, 590.0}) MeasureLoop(sample, seconds);

    const auto curve = CreateEnvelope<TMEnvelope>();
    constexpr int points = 20000;
    // The levels jump about without a random generator: 7919 leaves 19 modulo 100, so they go 0,
    // 0.19, 0.38 and so on, and repeat after 100 points. The product stays below 159 million,
    // which fits an int.
    for (int i = 0; i < points; i++) curve->AddPoint(1200.0 / points, float(i * 7919 % 100) / 100, 0);
    // The curve is prepared once, when all its points are in and before the first copy is taken.
    curve->Prepare();
    std::printf("A curve of ten minutes with %d points\n", points);
    MeasureCurve("scale", *curve, [](TCustomMEnvelope& c) { ScaleLevels(c, {.Factor = 0.5, .Tension = 0.5}); });
    MeasureCurve("decimate", *curve, [](TCustomMEnvelope& c) { c.Decimate(DecimationTolerance(0.5)); });
    MeasureCurve("smooth", *curve, [](TCustomMEnvelope& c) { SmoothCurve(c, {}); });
    MeasureCurve("filter", *curve, [](TCustomMEnvelope& c) {
        const auto impulse = CreateEnvelope<TMMap>();
        FilterCurve(c, *impulse, {});
    });
    return 0;
}
