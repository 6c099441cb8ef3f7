// The equaliser and the convolution reverb on ten minutes of stereo audio. bench_filters.sh does the same with other
// programs.
#include <cmath>
#include <cstdio>

#include "core/Units.h"
#include "formats/Units.h"
#include "formats/WAVFiles.h"
#include "Measuring.h"
#include "tools/ConvolutionReverb.h"
#include "tools/Equalizer.h"

// Fills ten minutes of sound and a two-second decaying impulse with noise, then times the
// equaliser and the reverb on them, the best of three turns each. Both WAV files are written
// before the first turn, so they hold the plain noise. The sample is not filled again between the
// turns.
int main() {
    const TUnitsUser units{CoreUnits(), FormatUnits()};
    constexpr int rate = 44100;
    TWAVSample sample(2, sfFloat32, 600 * rate, false), impulse(2, sfFloat32, 2 * rate, false);
    for (int i = 0; i < sample.Length * 2; i++) sample.FloatPtr()[i] = Noise() * 0.5f;
    // The index counts interleaved values, 176400 in all, so the noise falls to exp(-4.41), about
    // 0.012, at the end.
    for (int i = 0; i < impulse.Length * 2; i++) impulse.FloatPtr()[i] = Noise() * std::exp(-i / 40000.0f);
    SaveWAVFile(sample, L"tenminutes.wav");
    SaveWAVFile(impulse, L"impulse.wav");

    const auto curve = CreateEnvelope<TMEQMap>();
    curve->ShowOnAxis(rate, 1);
    // Three points make a narrow dip, down to 0 at 1000 Hz and back to 0.5 at 900 and 1100 Hz.
    for (const auto& [frequency, value] : {std::pair(900.0, 0.5f), {1000.0, 0.0f}, {1100.0, 0.5f}})
        curve->InsertPoint(curve->PositionOf(frequency), value, 0);
    const int last = sample.Length - 1;
    const auto report = [](const char* what, double seconds) { std::printf("%-24s %6.0f ms\n", what, seconds * 1000); };
    report("equaliser", BestSeconds(3, [&] { Equalize(sample, 0, last, *curve, {}); }));
    report("reverb, 2 s", BestSeconds(3, [&] { AddReverb(sample, 0, last, impulse, {.AddTail = false}); }));
}
