#include "plugin/ImpulseBuilder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

#include "core/AllTools.h"
#include "dsp/DSP_FFT.h"
#include "dsp/DSP_Lookahead.h"
#include "dsp/EQCurves.h"
#include "dsp/SoundProcs.h"
#include "sample/DSP_FFTFilter.h"
#include "sample/ImpulseRate.h"

TValueMapping MakeEQScale() {
    TValueMapping scale;
    scale.Setup(440 * std::exp2(-21.0 / 12), 22050, 1, 0);
    return scale;
}

static bool IsSilentFrame(const float* frame) {
    return std::fabs(frame[0]) < DenormalThreshold && std::fabs(frame[1]) < DenormalThreshold;
}

// Brings the loudest 300 ms to a level that is the same for every impulse.
static void NormalizeLoudness(TWAVSample& sample) {
    TRMSLookahead detector;
    detector.SetLength(Round(sample.MsToFrames(300)));
    std::vector<float> levels(4096);
    float loudest = 0;
    for (int done = 0; done < sample.Length;) {
        const int count = std::min(sample.Length - done, int(levels.size()));
        detector.ProcessStereo(sample.FloatPtr(done), levels.data(), count);
        float peak;
        PeakAbs(levels.data(), count, peak);
        loudest = std::max(loudest, peak);
        done += count;
    }
    if (loudest > 0) sample.Amplify(0, sample.Length - 1, 0.05f / loudest);
}

static void FilterWhole(TFFTFilter& filter, TWAVSample& sample, const TFilterSettings& settings) {
    int first = 0, last = sample.Length - 1;
    filter.Filter(first, last, settings);
    filter.Mix(first, last);
    filter.AppendTail(first, last);
    ThreadProgress().Caption.clear();
}

// Mixes in the impulse convolved with itself.
static void SelfConvolve(TWAVSample& sample, float amount) {
    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings settings = filter.SetImpulse(sample, TImpulseNorm::Energy);
    settings.AddTail = false;
    settings.WetGain = amount * 0.5f;
    settings.DryGain = 1 - settings.WetGain;
    FilterWhole(filter, sample, settings);
}

void FillEQCurve(TWAVSample& curve, const TMMap& map, double step) {
    const std::span gains(curve.FloatPtr(), size_t(curve.Length));
    ReadEQCurve(map, MakeEQScale(), step, gains);
    for (float& gain : gains) gain = float(EQGain(gain));
}

// The dry part is in the curve: mixed in afterwards, its phase would differ from that of the equalised one.
static void ApplyEQ(TWAVSample& sample, const TMMap& map, float stretch, float mix) {
    if (mix <= 0) return;
    const int size = 1 << std::clamp(CeilLog2(Round(2 * sample.SampleRate)), 4, 20);
    TWAVSample curve(1, sfFloat32, size + 1, false);
    if (curve.IsEmpty()) throw EOutOfMemory();
    // The stretched impulse plays at the host's rate: the curve is read where each frequency will end up.
    FillEQCurve(curve, map, sample.SampleRate / (size * 2.0 * stretch));
    for (int i = 0; i < curve.Length; ++i) *curve.FloatPtr(i) = 1 + mix * (*curve.FloatPtr(i) - 1);
    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings settings = filter.SetEQCurve(curve, true, TFilterPhase::Minimum);
    settings.AddTail = true;
    FilterWhole(filter, sample, settings);
}

static void ShapeImpulse(const TImpulseSettings& settings, TWAVSample& sample) {
    if (settings.Normalize) NormalizeLoudness(sample);
    settings.Envelopes.ApplyToSample(sample);
    if (!sample.Regions.empty()) {
        const TWAVRegion& region = *sample.GetRegion(0);
        sample.Crop(region.SampleStart, std::min(region.SampleEnd, sample.Length - 1));
    }
    const int limit = Round(sample.MsToFrames(60000));
    if (sample.Length > limit) sample.DeleteFrames(limit, sample.Length - 1);
    if (settings.SelfConvAmount != 0) SelfConvolve(sample, settings.SelfConvAmount);
    SetImpulseRate(sample, settings.HostRate * settings.ImpulseStretch);

    double gain = 44100 / settings.HostRate;  // with more frames a second it would sound louder
    float constant;
    if (settings.EQMap.IsConstant(constant))
        gain *= 1 + settings.EQMix * (EQGain(constant) - 1);
    else
        ApplyEQ(sample, settings.EQMap, settings.ImpulseStretch, settings.EQMix);
    if (gain != 1) sample.Amplify(0, sample.Length - 1, float(gain));

    int length = sample.Length;
    while (length > 0 && IsSilentFrame(sample.FloatPtr(length - 1))) --length;
    sample.SetLength(length);
}

static void RequireFinite(const TWAVSample& sample) {
    const float* const values = sample.FloatPtr();
    if (!std::all_of(values, values + int64_t(sample.Length) * 2, [](float x) { return std::isfinite(x); }))
        throw Exception(L"The impulse has values that are no sound. The reverb keeps the one before.");
}

TPreparedImpulse BuildImpulse(const TImpulseSettings& settings, TWAVSample& sample) {
    sample.Assign(*settings.Source, spAll);
    if (sample.Length != settings.Source->Length) throw EOutOfMemory();
    sample.ConvertFormat(2, sfFloat32);
    if (!sample.IsEmpty()) {
        ShapeImpulse(settings, sample);
        RequireFinite(sample);
    }

    // Long silence at the start costs nothing when the engine's block layout produces it.
    TPreparedImpulse result;
    result.TailFrames = settings.PreDelayFrames + sample.Length;
    int silent = 0;
    while (silent < sample.Length && IsSilentFrame(sample.FloatPtr(silent))) ++silent;
    int total = settings.PreDelayFrames + silent;
    if (total >= 512) {
        result.HeadOffset = int(std::bit_floor(unsigned(total)));
        total -= result.HeadOffset;
    }
    if (silent > total)
        sample.DeleteFrames(0, silent - total - 1);
    else if (silent < total)
        sample.InsertSilence(0, total - silent - 1);
    return result;
}
