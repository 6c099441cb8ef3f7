#include "tools/Equalizer.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <vector>

#include "core/WinTools.h"
#include "dsp/DSP_FFT.h"
#include "dsp/EQCurves.h"
#include "sample/DSP_FFTFilter.h"

namespace {

// The curve's values at even steps from 0 Hz to half the sample rate, which needn't be that of its axis; at least one
// for each Hz.
std::vector<float> ReadValues(const TMEQMap& curve, double sampleRate) {
    const int steps = 1 << std::clamp(CeilLog2(Round(2 * sampleRate)), 4, 20);
    std::vector<float> values(size_t(steps) + 1);
    ReadEQCurve(curve, curve.Mapping, sampleRate / 2 / steps, values);
    return values;
}

// Response fills in what the filter does at each step: gains, and phases in a second channel.
template <class Response>
void Filter(TWAVSample& sample, int first, int last, const TMEQMap& curve, bool smooth, float mix, int channels,
            Response&& response) {
    if (sample.IsEmpty()) return;
    const std::vector<float> values = ReadValues(curve, sample.SampleRate);
    TWAVSample steps(channels, sfFloat32, int(values.size()), false);
    for (int i = 0; i < steps.Length; ++i) response(values[size_t(i)], steps.FloatPtr(i));

    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings settings = filter.SetEQCurve(steps, smooth);
    settings.WetGain = mix;
    settings.DryGain = 1 - mix;
    filter.FilterInPlace(first, last, settings);
}

}  // namespace

void Equalize(TWAVSample& sample, int first, int last, const TMEQMap& curve, const TEQSettings& settings) {
    const auto turn = [](float value, float* step) {
        step[0] = 1;
        step[1] = float((2 * value - 1) * std::numbers::pi);
    };
    const auto amplify = [](float value, float* step) { *step = float(EQGain(value)); };
    if (settings.Phases)
        Filter(sample, first, last, curve, settings.Smooth, settings.Mix, 2, turn);
    else
        Filter(sample, first, last, curve, settings.Smooth, settings.Mix, 1, amplify);
}

void FilterByMask(TWAVSample& sample, int first, int last, const TMEQMap& mask, bool smooth, bool rest) {
    Filter(sample, first, last, mask, smooth, 1, 1,
           [rest](float value, float* step) { *step = rest ? 1 - value : value; });
}

bool KeepHarmonics(TMEQMap& curve, double frequency, int width, float level) {
    struct TPlateau {
        double Top, Foot;  // half widths, as parts of the frequency
        float Tension;     // of the slopes
    };
    constexpr std::array<TPlateau, 3> plateaus = {{{0.0025, 0.005, -0.75f}, {0.05, 0.3, -0.5f}, {0.1, 0.45, -0.25f}}};
    const TPlateau& plateau = plateaus.at(size_t(width));
    const double end = curve.SampleRate / 2;
    if (!(frequency > 0 && frequency < end)) return false;

    curve.ClearPoints();
    double before = 0;
    const auto add = [&](double at, float value, uint8_t shape, float tension) {
        const double position = curve.PositionOf(std::min(at, end));
        curve.AddPoint(position - before, value, tension);
        curve.Points.back().Shape = shape;
        before = position;
    };
    add(0, 0, esSingleCurve, 0);
    for (int i = 1; i * frequency < end; ++i) {
        const double center = i * frequency, top = plateau.Top * frequency, foot = plateau.Foot * frequency;
        add(center - foot, 0, esHold, 0);
        add(center - top, level, esDoubleCurve, plateau.Tension);
        add(center + top, level, esHold, 0);
        add(center + foot, 0, esDoubleCurve, plateau.Tension);
    }
    add(end, 0, esSingleCurve, 0);
    curve.Prepare();
    return true;
}
