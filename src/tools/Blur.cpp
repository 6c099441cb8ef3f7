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
    constexpr int seed = INT32_MAX;  // always the same noise: what was previewed is what one gets
    const int length = std::max(Round(sample.MsToFrames(settings.Length)), 1);
    TWAVSample noise(sample.Channels, sfFloat32, length, true);
    noise.SampleRate = noise.StoredRate = sample.SampleRate;
    noise.GenerateNoise(0, length - 1, true, 1, seed);
    std::vector<float> gains(static_cast<size_t>(length));
    shape.RenderSingles(gains.data(), length, 0);
    noise.MultiplyByCurve(0, length - 1, gains);
    if (noise.GetPeak(0, length - 1) == 0) return;  // nothing was drawn

    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings filtering = filter.SetImpulse(noise, TImpulseNorm::Level);
    filtering.AddTail = false;
    filtering.SilenceBefore = filtering.SilenceAfter = !settings.UseOutside;
    filtering.WetGain = float(settings.Mix);
    filtering.DryGain = float(1 - settings.Mix);
    filtering.Delay = int(settings.Offset * length) - length / 2;  // the middle of the noise stands for now
    filter.Filter(first, last, filtering);
    filter.Mix(first, last);
}
