#include "plugin/ImpulseBuilder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string_view>
#include <vector>

#include "core/AllTools.h"
#include "dsp/DSP_FFT.h"
#include "dsp/DSP_Lookahead.h"
#include "dsp/EQCurves.h"
#include "dsp/SoundProcs.h"
#include "dsp/ToneLimit.h"
#include "plugin/Knobs.h"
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

// How many times louder than the input a steady tone may come out at full wet level, when it is to be so many decibels
// louder at the level that the knob has by default.
static double ToneLimit(double decibels) {
    return std::pow(10, decibels / 20) / WetLevel(RowOf(TKnob::Wet).Default);
}

static std::span<const float> FramesOf(const TWAVSample& sample) {
    return {sample.FloatPtr(), size_t(sample.Length) * 2};
}

// Brings the loudest 300 ms to a level that is the same for every impulse.
static float LoudnessGain(const TWAVSample& source) {
    TRMSLookahead detector;
    detector.SetLength(Round(source.MsToFrames(300)));
    std::vector<float> frames(2 * 4096), levels(4096);
    float loudest = 0;
    for (int done = 0; done < source.Length;) {
        const int count = std::min(source.Length - done, int(levels.size()));
        source.ReadFrames(frames.data(), done, done + count - 1, 2, sfFloat32);
        detector.ProcessStereo(frames.data(), levels.data(), count);
        float peak;
        PeakAbs(levels.data(), count, peak);
        loudest = std::max(loudest, peak);
        done += count;
    }
    return loudest > 0 ? 0.05f / loudest : 1;
}

static void FilterWhole(TFFTFilter& filter, TWAVSample& sample, const TFilterSettings& settings) {
    int first = 0, last = sample.Length - 1;
    filter.FilterInPlace(first, last, settings);
    ThreadProgress().Caption.clear();
}

// Mixes in the impulse convolved with itself, half and half at the full amount. What the impulse answers loudest gains
// most by that: there is less of it where a tone would get far too loud.
static void SelfConvolve(const TImpulseSettings& settings, TWAVSample& sample, TKnownImpulse& known) {
    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings mix = filter.SetImpulse(sample, TImpulseNorm::Energy);
    mix.AddTail = false;
    mix.WetGain = settings.SelfConvAmount * 0.5f;
    mix.DryGain = 1 - mix.WetGain;
    const std::span frames = FramesOf(sample);
    const size_t content =
        std::hash<std::string_view>()({reinterpret_cast<const char*>(frames.data()), frames.size_bytes()});
    if (known.Convolved == content) {
        mix.WetGain *= known.ConvolvedPart;
        return FilterWhole(filter, sample, mix);
    }

    int first = 0, last = sample.Length - 1;
    filter.Filter(first, last, mix);
    TWAVSample& convolved = filter.WetSample();
    if (convolved.IsEmpty()) return;  // silence
    // Asked for the full amount: with less, tones are no louder. Both halves are taken whole, thus twice as loud.
    const float whole = filter.GetNormFactor();
    const double loudest = ToneLimit(18) / (settings.Normalize ? 1 : known.Gain);
    known.ConvolvedPart =
        ToneLimitedGain(FramesOf(convolved).first(frames.size()), sample.SampleRate, whole, 2 * loudest, frames) /
        whole;
    known.Convolved = content;
    if (known.ConvolvedPart < 1) convolved.Amplify(0, last, known.ConvolvedPart);
    filter.Mix(first, last);
    ThreadProgress().Caption.clear();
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

// NORMALIZE makes impulses equally loud, except those that would answer a tone far louder than it comes in.
static void LearnGain(const TImpulseSettings& settings, const TWAVSample& heard, TKnownImpulse& known) {
    if (known.Source.lock() == settings.Source && known.First == settings.First && known.Last == settings.Last) return;
    const float gain =
        ToneLimitedGain(FramesOf(heard), heard.SampleRate, LoudnessGain(*settings.Source), ToneLimit(12));
    known = {.Source = settings.Source, .First = settings.First, .Last = settings.Last, .Gain = gain};
}

// The source may be an hour long: only what is heard of it is copied.
static void CopyHeardFrames(const TImpulseSettings& settings, TWAVSample& sample, TKnownImpulse& known) {
    const TWAVSample& source = *settings.Source;
    int first = settings.First, last = settings.Last;
    if (!source.ClipRange(first, last)) {
        first = 0;
        last = source.Length - 1;
    }
    const int count = Round(std::min(last - first + 1.0, source.MsToFrames(60000)));
    if (!sample.Allocate(count, false)) throw EOutOfMemory();
    source.ReadFrames(sample.FloatPtr(), first, first + count - 1, 2, sfFloat32);
    if (settings.Normalize || settings.SelfConvAmount != 0) LearnGain(settings, sample, known);
    if (settings.Normalize) sample.Amplify(0, count - 1, known.Gain);
    settings.Envelopes.ApplyToSample(sample, first, source.Length);
}

static void ShapeImpulse(const TImpulseSettings& settings, TWAVSample& sample, TKnownImpulse& known) {
    if (settings.SelfConvAmount != 0) SelfConvolve(settings, sample, known);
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
    if (!IsAllNumbers(sample.FloatPtr(), int64_t(sample.Length) * 2))
        throw Exception(L"The impulse has values that are no sound. The reverb keeps the one before.");
}

TPreparedImpulse BuildImpulse(const TImpulseSettings& settings, TWAVSample& sample, TKnownImpulse& known) {
    sample.Assign(*settings.Source, spRate);
    sample.SetFormat(2, sfFloat32);
    if (!settings.Source->IsEmpty()) {
        CopyHeardFrames(settings, sample, known);
        ShapeImpulse(settings, sample, known);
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
