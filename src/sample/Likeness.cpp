#include "sample/Likeness.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "sample/DSP_FFTFilter.h"

static void CopyStart(TWAVSample& copy, const TWAVSample& sample) {
    constexpr double longest = 60000;
    const int count = std::min(sample.Length, Round(sample.MsToFrames(longest)));
    copy.SetFormat(1, sfFloat32);
    copy.SampleRate = copy.StoredRate = sample.SampleRate;
    if (!copy.Allocate(count, false)) throw EOutOfMemory();
    if (count > 0) sample.ReadFrames(copy.FloatPtr(), 0, count - 1, 1, sfFloat32);
}

// Convolved with one that runs backwards, a sound peaks where both are alike.
double ShareOf(const TWAVSample& earlier, const TWAVSample& sound) {
    TWAVSample pattern, target;
    CopyStart(pattern, earlier);
    CopyStart(target, sound);
    constexpr int rate = 4;
    target.MatchFormat(pattern, rate);
    pattern.Reverse(0, pattern.Length - 1);
    const double level = target.GetRMS(0, target.Length - 1), energy = level * level * target.Length;
    TFFTFilter filter;
    filter.SetTarget(target);
    const TFilterSettings settings = filter.SetImpulse(pattern, TImpulseNorm::Energy);
    int first = 0, last = target.Length - 1;
    filter.Filter(first, last, settings);
    const TWAVSample& alike = filter.WetSample();
    const double peak = alike.GetPeak(0, alike.Length - 1) * filter.GetNormFactor();
    return energy > 0 ? peak * peak / energy : 0;
}
