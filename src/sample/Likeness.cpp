#include "sample/Likeness.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/AllTools.h"
#include "dsp/ToneLimit.h"
#include "sample/DSP_FFTFilter.h"

static int CountStart(const TWAVSample& sample) {
    constexpr double longest = 60000;
    return std::min(sample.Length, Round(sample.MsToFrames(longest)));
}

static void CopyStart(TWAVSample& copy, const TWAVSample& sample) {
    const int count = CountStart(sample);
    copy.SetFormat(1, sfFloat32);
    copy.SampleRate = copy.StoredRate = sample.SampleRate;
    if (!copy.Allocate(count, false)) throw EOutOfMemory();
    if (count > 0) sample.ReadFrames(copy.FloatPtr(), 0, count - 1, 1, sfFloat32);
}

static double EnergyOf(const TWAVSample& sample) {
    const int count = CountStart(sample);
    const double level = sample.GetRMS(0, count - 1);
    return level * level * count;
}

// How much of the sound's energy is the earlier one: 0 to 1. Convolved with one that runs backwards, a sound peaks
// where both are alike.
static double ShareOf(const TWAVSample& earlier, const TWAVSample& sound) {
    TWAVSample pattern, target;
    CopyStart(pattern, earlier);
    CopyStart(target, sound);
    constexpr int onlyRate = 4;
    target.MatchFormat(pattern, onlyRate);
    pattern.Reverse(0, pattern.Length - 1);
    const double energy = EnergyOf(target);
    TFFTFilter filter;
    filter.SetTarget(target);
    const TFilterSettings settings = filter.SetImpulse(pattern, TImpulseNorm::Energy);
    int first = 0, last = target.Length - 1;
    filter.Filter(first, last, settings);
    const TWAVSample& alike = filter.WetSample();
    const double peak = alike.GetPeak(0, alike.Length - 1) * filter.GetNormFactor();
    return energy > 0 ? peak * peak / energy : 0;
}

// A chord over a room may have little of its energy, and yet come back a hundred times louder.
bool IsHeardIn(const TWAVSample& earlier, const TWAVSample& sound) {
    constexpr double least = 0.25, louder = 2.5, harmless = 8;  // an equaliser's impulse has a tone of 1, any room more
    const double share = ShareOf(earlier, sound);
    if (share < least) return false;
    const double gain = std::sqrt(share * EnergyOf(sound) / EnergyOf(earlier) * earlier.SampleRate /
                                  sound.SampleRate);  // of the earlier one
    const auto tone = [](const TWAVSample& of) { return LoudestTone(of, 0, CountStart(of) - 1); };
    return tone(sound) <= std::max(louder * std::max(gain, 1.0) * tone(earlier), harmless);
}

double LoudestTone(const TWAVSample& sound, int first, int last) {
    if (!sound.ClipRange(first, last)) return 0;
    std::vector<float> frames(2 * size_t(last - first + 1));
    sound.ReadFrames(frames.data(), first, last, 2, sfFloat32);
    constexpr float most = 1e9f;
    return 1 / ToneLimitedGain(frames, sound.SampleRate, most, 1);
}
