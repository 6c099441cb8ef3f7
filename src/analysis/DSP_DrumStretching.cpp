#include "analysis/DSP_DrumStretching.h"

#include <algorithm>
#include <cmath>

#include "analysis/DSP_Stretching.h"
#include "core/AllTools.h"
#include "dsp/DSP_Smoothing.h"
#include "dsp/SoundProcs.h"
#include "dsp/SoundProcs_Windows.h"
#include "sample/DSP_FFTFilter.h"
#include "sample/DSP_Resample.h"

static constexpr float Quietest = 0x1p-20f;

void TDrumStretcher::SetSample(TWAVSample& sample) {
    Sample = &sample;
    Lookahead.SetLength(std::max(1, Round(sample.MsToFrames(LookaheadMs))));
}

// Works from the end to the start, so that the slices that are still to come stay where they are.
void TDrumStretcher::Stretch(int first, int& last) {
    if (!Sample->ClipRange(first, last)) return;
    RequireRoom(first, last);
    Sample->ConvertFormat(Sample->Channels, sfFloat32);
    if (!Sample->EnsureInMemory()) throw EOutOfMemory();
    const int oldLast = last, loopEnd = Sample->Loop.SampleEnd;
    // Rounding the places, not the lengths, keeps a bar a bar. Counted from the start, so that a preview has the same.
    const auto placeOf = [&](int frame) { return Round((frame - first) * StretchFactor); };
    for (int sliceLast = last; sliceLast >= first;) {
        const int start = SliceStart(first, sliceLast);
        const int newLast = start + std::max(placeOf(sliceLast + 1) - placeOf(start), 1) - 1;
        StretchSlice(start, sliceLast, newLast);
        if (!KeepLength) last += newLast - sliceLast;
        sliceLast = start - 1;
    }
    if (AdjustTempo && !KeepLength) {
        Sample->Tempo /= StretchFactor;
        if (Sample->HasLoop() && loopEnd == oldLast) Sample->Loop.SampleEnd = last;
    }
    Sample->Changed(false);
}

// Before anything has changed: the first slices could take minutes. A slice is made at its new pitch before it gets its
// place, and with KeepLength that is all that grows.
void TDrumStretcher::RequireRoom(int first, int last) const {
    if (!KeepLength) {
        const double count = double(last) - first + 1;
        RequireLength(Sample->Length + count * (StretchFactor - 1), Sample->Channels);
    }
    for (int sliceLast = last; sliceLast >= first;) {
        const int start = SliceStart(first, sliceLast);
        const double length = (sliceLast - start + 1) * StretchFactor;
        RequireLength(length * std::max(PitchFactor, 1.0), Sample->Channels);
        sliceLast = start - 1;
    }
}

// The last region or marker that begins in the range.
int TDrumStretcher::SliceStart(int first, int last) const {
    int start = first;
    for (const TWAVRegion& region : Sample->Regions)
        if (region.SampleStart <= last) start = std::max(start, region.SampleStart);
    return start;
}

// Makes the slice that ends at Last end at NewLast, with silence or by cutting it off. Regions that end there follow;
// they are found while no later region can have moved to the same place.
void TDrumStretcher::MoveEnd(int last, int newLast) {
    if (KeepLength || newLast == last) return;
    if (newLast > last) Sample->InsertSilence(last + 1, newLast);
    for (int i = LoopIndex; i < Sample->RegionCount(); ++i) {
        int& end = Sample->GetRegion(i)->SampleEnd;
        if (end == last) end = newLast;
    }
    if (newLast < last) Sample->DeleteFrames(newLast + 1, last);
}

void TDrumStretcher::StretchSlice(int first, int last, int newLast) {
    const int length = last - first + 1;
    if (length <= Lookahead.Length) {
        MoveEnd(last, newLast);
        Sample->SweepFade(first, KeepLength ? last : std::min(last, newLast), true, 0.5);
        return;
    }
    TWAVSample slice(Sample->Channels, sfFloat32, std::max(1, Round((newLast - first + 1) * PitchFactor)), true);
    if (slice.IsEmpty()) throw EOutOfMemory();
    slice.SampleRate = Sample->SampleRate;
    std::copy_n(Sample->FloatPtr(first), std::min(slice.Length, length) * slice.Channels, slice.FloatPtr());

    if (slice.Length > length) Lengthen(slice, first, length);
    if (PitchFactor != 1) ShiftPitch(slice);
    if (LoopCrossfade >= 0)
        CloseLoop(slice);
    else if (FadeOutEnd)
        slice.SweepFade(0, slice.Length - 1, true, 0.5);

    MoveEnd(last, newLast);
    Sample->ClearRange(first, KeepLength ? last : newLast);
    int pastedLast = first + slice.Length - 1;
    if (KeepLength) pastedLast = std::min(pastedLast, Sample->Length - 1);
    Sample->PasteFrom(slice, 0, first, pastedLast, TPasteMode::Mix, false);
}

// ---- Levels

static void Follow(std::span<float> values, double attack, double release) {
    if (values.empty()) return;
    TAttackRelease follower;
    SetupAttackRelease(follower, attack, release);
    follower.Value = values[0];
    SmoothARBlockMono(follower, values.data(), int(values.size()));
}

// The level detector looks back; moved by its window it looks ahead instead, so that attacks aren't late.
std::vector<float> TDrumStretcher::MeasureLevels(const TWAVSample& slice, int length) {
    std::vector<float> levels(length);
    Lookahead.Reset();
    if (slice.Channels == 2)
        Lookahead.ProcessStereo(slice.FloatPtr(), levels.data(), length);
    else
        Lookahead.Process(slice.FloatPtr(), levels.data(), length);
    const int window = std::min(Lookahead.Length, length - 1);
    std::move(levels.begin() + window, levels.end(), levels.begin());
    std::fill(levels.end() - window, levels.end(), levels[length - 1 - window]);
    Follow(levels, slice.MsToFrames(2), slice.MsToFrames(20));
    for (float& level : levels) level = std::max(level, Quietest);
    return levels;
}

// Measures the slice's first Length frames, and continues their decay up to its new end.
TDrumStretcher::TEnvelope TDrumStretcher::MeasureEnvelope(const TWAVSample& slice, int length) {
    std::vector<float> levels = MeasureLevels(slice, length);
    const int valid = std::max(0, length - Lookahead.Length - 1);

    const int attackEnd = std::min(valid, Round(length * (2 / 3.0)));
    const float threshold = *std::max_element(levels.begin(), levels.begin() + attackEnd + 1) * BodyThreshold;
    int bodyEnd = attackEnd;
    while (bodyEnd > 0 && levels[bodyEnd] < threshold) --bodyEnd;
    if (levels[bodyEnd] < threshold) bodyEnd = attackEnd;

    const int window = std::min(Round(slice.MsToFrames(220)), length - 1) / 11;
    const int decayEnd = std::min(valid, length - window - 1);
    const int decayStart = std::min(length - 6 * window - 1, decayEnd);
    const double drop = 20 * std::log10(double(levels[decayStart]) / levels[decayEnd]);
    const double decay = decayEnd > decayStart ? std::max(0.0, drop / (decayEnd - decayStart) * DecayFactor) : 0;
    levels.resize(slice.Length);
    for (int i = decayEnd + 1; i < slice.Length; ++i)
        levels[i] = levels[decayEnd] * float(std::pow(10, -decay * (i - decayEnd) / 20));
    return {std::move(levels), bodyEnd, decayEnd};
}

// ---- Longer slices

// Slice holds the old slice, which is Length frames long and begins at frame First of the sample, and silence behind
// it.
void TDrumStretcher::Lengthen(TWAVSample& slice, int first, int length) {
    TEnvelope envelope = MeasureEnvelope(slice, length);
    int bodyEnd = envelope.BodyEnd;
    const int decayEnd = envelope.DecayEnd, end = slice.Length - 1;
    const auto fadeIn = [&] {
        if (FadeMode != TFade::None) slice.Fade(0, bodyEnd, 0, 1, fsExponential, 10);
    };
    fadeIn();
    FillTail(slice, length);
    if (NoiseTail) {
        if (TailMode == TTail::Granular) fadeIn();
        Blur(slice);
    }

    // What brings the tail to the level that the slice should have.
    TWAVSample gains(1, sfFloat32, slice.Length, false);
    if (gains.IsEmpty()) throw EOutOfMemory();
    gains.SampleRate = slice.SampleRate;
    const std::vector<float> levels = MeasureLevels(slice, slice.Length);
    for (int i = 0; i <= end; ++i) *gains.FloatPtr(i) = std::min(envelope.Levels[i] / levels[i], 4.0f);
    if (CurveStretch > 1) {
        const TWAVSample source(gains, true);
        TResampler resampler;
        resampler.SetQuality(3);
        resampler.SetSource(source, false, bodyEnd);
        resampler.SetSpeed(1 / CurveStretch);
        resampler.Render(gains.FloatPtr(bodyEnd), slice.Length - bodyEnd, false);
    }
    const std::span curve(gains.FloatPtr(), size_t(slice.Length));
    Follow(curve.subspan(bodyEnd), slice.MsToFrames(10), slice.MsToFrames(10));
    for (int pass = 0; pass < 3; ++pass)
        Follow(curve.subspan(decayEnd), slice.MsToFrames(TailSmoothMs), slice.MsToFrames(TailSmoothMs));

    if (FadeMode == TFade::None) {
        slice.MultiplyByCurve(0, end, curve);
        Sample->ClearRange(first, first + length - 1);
    } else {
        if (FadeMode == TFade::LateCrossFade) bodyEnd = std::max(bodyEnd, decayEnd - Round(slice.MsToFrames(20)));
        gains.ClearRange(0, bodyEnd - 1);
        gains.Fade(bodyEnd, decayEnd, 0, 1, fsRaisedCosine, 0);
        slice.MultiplyByCurve(0, end, curve);
        Sample->Fade(first + bodyEnd, first + decayEnd, 1, 0, fsRaisedCosine, 0);
    }
    AddScaled(Sample->FloatPtr(first), slice.FloatPtr(), (decayEnd + 1) * slice.Channels, 1);
}

void TDrumStretcher::FillTail(TWAVSample& slice, int length) const {
    if (TailMode == TTail::Granular) return FillWithGrains(slice, length);
    slice.SweepFade(0, length - 1, true, 1);
    if (TailMode != TTail::Plain) FillByStretching(slice, length);
}

void TDrumStretcher::FillWithGrains(TWAVSample& slice, int length) const {
    const int channels = slice.Channels, start = std::min(Round(slice.MsToFrames(40)), length / 2);
    const int count = length / 2 * 2 - start, hop = std::max(count / 2, 1);
    if (count < 2) return;
    TWAVSample grain(channels, sfFloat32, count, false);
    if (grain.IsEmpty()) throw EOutOfMemory();
    std::copy_n(slice.FloatPtr(start), count * channels, grain.FloatPtr());
    std::vector<float> window(count);
    MakeWindow(window.data(), count, TWindowKind::Hann);
    grain.MultiplyByCurve(0, count - 1, window);

    slice.ClearRange(0, length - 1);
    for (int pos = -hop - hop / 2; pos < slice.Length; pos += hop) {
        grain.Reverse(0, count - 1);
        const int from = std::max(0, -pos), to = std::min(count, slice.Length - pos);
        if (from < to) AddScaled(grain.FloatPtr(from), slice.FloatPtr(pos + from), (to - from) * channels, 1);
    }
    if (FadeMode == TFade::None) slice.SweepFade(0, slice.Length - 1, false, 1);
}

void TDrumStretcher::FillByStretching(TWAVSample& slice, int length) const {
    const bool logarithmic = TailMode == TTail::StretchedLog;
    const int blockSize = logarithmic ? std::clamp(Round(slice.MsToFrames(1)), 1, 256) : 256;
    TTimeStretcher stretcher;
    if (!stretcher.Init(blockSize, slice.Channels, slice.SampleRate, smE3Generic)) return;
    ThreadProgress().Caption = L"Stretching...";
    stretcher.ProgressTotal = slice.Length;

    TWAVSample factors(1, sfFloat32, 0, false);
    if (logarithmic) {  // reads quickly at first, then ever more slowly
        const double blocks = double(slice.Length) / blockSize;
        const double sourceBlocks = std::max(length - slice.MsToFrames(40), 1.0) / blockSize;
        factors.Allocate(Round(blocks + 0.49999999999999994), false);
        double last = 0;
        for (int i = 0; i < factors.Length; ++i) {
            const double place = std::log(1 + 2 * (i + 1) / blocks) / std::log(3) * sourceBlocks;
            *factors.FloatPtr(i) = float(1 / std::clamp(place - last, 0.01, 10.0));
            last = place;
        }
        stretcher.FactorSample = &factors;
    }
    const std::vector<float> source(slice.FloatPtr(), slice.FloatPtr(length));
    stretcher.StretchBlock(source.data(), slice.FloatPtr(), length, slice.Length, 1, slice.Channels, true);
}

// Convolves it with noise, whose middle stands for the moment itself.
void TDrumStretcher::Blur(TWAVSample& slice) const {
    std::vector<float> window(std::max(2, slice.Length));
    MakeWindow(window.data(), int(window.size()), TWindowKind::Hann);
    int first = 0, last = slice.Length - 1;
    slice.MultiplyByCurve(first, last, window);

    TFFTFilter filter;
    filter.SetTarget(slice);
    const int length = std::clamp(Round(slice.MsToFrames(5000)), 1, slice.Length);
    filter.Filter(first, last, filter.SetNoiseImpulse(length, WideNoise));
    filter.Mix(first, last);
}

// ---- The finished slice

void TDrumStretcher::ShiftPitch(TWAVSample& slice) const {
    TWAVSample shifted(slice.Channels, sfFloat32, std::max(1, Round(slice.Length / PitchFactor)), true);
    if (shifted.IsEmpty()) throw EOutOfMemory();
    TResampler resampler;
    resampler.SetQuality(256);
    resampler.SetSource(slice);
    resampler.SetSpeed(PitchFactor);
    resampler.Render(shifted.FloatPtr(), shifted.Length, false);
    slice.Assign(std::move(shifted), spTakeData);
}

// The end becomes what comes before the frame at which the crossfade is as long: played round, it has no seam.
void TDrumStretcher::CloseLoop(TWAVSample& slice) const {
    const int length = slice.Length, start = Round(length * LoopCrossfade), count = std::min(length - start, start);
    for (int i = 1; i <= count; ++i) {
        const float part = float(i) / float(count);
        for (int c = 0; c < slice.Channels; ++c) {
            float& frame = slice.FloatPtr(length - i)[c];
            frame = frame * part + slice.FloatPtr(start - i)[c] * (1 - part);
        }
    }
}
