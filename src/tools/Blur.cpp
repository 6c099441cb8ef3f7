#include "tools/Blur.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "sample/DSP_FFTFilter.h"

double BlurLength(double amount) {
    constexpr double shortest = 50, growth = 89.8, scale = 112.049545;
    return shortest + scale * (std::pow(growth, amount) - 1);
}

void Blur(TWAVSample& sample, int first, int last, const TMMap& shape, const TBlurSettings& settings) {
    if (sample.IsEmpty() || settings.Mix <= 0) return;
    const int length = std::max(Round(sample.MsToFrames(settings.Length)), 1);
    std::vector<float> gains(static_cast<size_t>(length));
    shape.RenderSingles(gains.data(), length, 0);
    if (std::ranges::all_of(gains, [](float gain) { return gain == 0; })) return;  // nothing was drawn

    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings filtering = filter.SetNoiseImpulse(length, true, gains);
    filtering.SilenceBefore = filtering.SilenceAfter = !settings.UseOutside;
    filtering.WetGain = float(settings.Mix);
    filtering.DryGain = float(1 - settings.Mix);
    const auto blur = [&] {
        filter.Filter(first, last, filtering);
        return filter.WetSample().GetRMS(0, last - first) * filter.GetNormFactor();
    };

    // As loud as it was. An offset then only moves the sound: what it leaves in the range gets no louder by that, and
    // the rounding of a sound that has gone doesn't stay in its place.
    constexpr float rounding = 1e-5f;
    float level = blur(), loudest = level;
    if (const int offset = int(settings.Offset * length)) {
        filtering.Delay += offset;
        level = blur();
        loudest = std::max(loudest, level);
    }
    const float dry = sample.GetRMS(first, last);
    filter.WetSample().Amplify(0, last - first, level > dry * rounding ? dry / loudest : 0);
    filter.Mix(first, last);
}
