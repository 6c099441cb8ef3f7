// Changing the sample rate, and turning the phase of a sample for a lower peak.
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>

#include "core/AllTools.h"
#include "dsp/SoundProcs.h"
#include "sample/DSP_FFTFilter.h"
#include "sample/DSP_Resample.h"
#include "sample/DSP_ResampleSteady.h"

void TWAVSample::SetSampleRate(double rate, int quality) {
    rate = std::clamp<double>(rate, MinSampleRate, MaxSampleRate);
    if (rate != SampleRate && quality != 0) Resample(rate / SampleRate, quality);
    SampleRate = StoredRate = rate;
}

// A steeper low-pass than the resampler's own: removes what lies above the new Nyquist frequency.
static void LowPassBeforeReduction(TWAVSample& sample, double ratio) {
    const String caption = ThreadProgress().Caption;
    const int points = (1 << std::clamp(CeilLog2(Round64(sample.SampleRate * 2)), 4, 20)) + 1;
    const int pass = Round(points * ratio);
    TWAVSample curve(1, sfFloat32, points, true);
    std::fill_n(curve.FloatPtr(), pass, 1.0f);
    curve.Fade(std::max(0, pass - pass / 32 - 1), pass - 1, 1, 0, fsRaisedCosine, 0);
    TFFTFilter filter;
    filter.SetTarget(sample);
    const TFilterSettings settings = filter.SetEQCurve(curve, false);
    int first = 0, last = sample.Length - 1;
    filter.Filter(first, last, settings);
    filter.Mix(first, last);
    ThreadProgress().Caption = caption;
}

void TWAVSample::Resample(double ratio, int quality, TAudioRenderer* outputRenderer) {
    if (ratio == 1) return;
    if (IsEmpty()) return ScalePositions(ratio);
    RequireMemory();
    const int64_t newLength = Round64(Length * ratio), frameSize = int64_t(Channels) * BytesPerFormat(sfFloat32);
    TFrameBuffer frames;
    RequireLength(double(newLength), Channels);
    if (!frames.Resize(size_t(newLength * frameSize))) throw EOutOfMemory();

    TResampler resampler(outputRenderer);
    std::optional<TWAVSample> filtered;  // a copy: this sample stays as it is if memory runs out later
    if (quality == 10 && ratio < 1) {
        filtered.emplace(*this, true);
        if (filtered->IsEmpty()) throw EOutOfMemory();
        LowPassBeforeReduction(*filtered, ratio);
        resampler.SetLowPass(false);
    }
    const TWAVSample& source = filtered ? *filtered : *this;
    resampler.SetQuality(ResampleQualityTaps[std::clamp(quality, 1, 10) - 1]);
    const bool loop = LoopEnabled && HasLoop() && Loop.SampleStart < Length && Loop.SampleEnd == Length - 1;
    resampler.SetSource(source, loop);
    resampler.SetSpeed(1 / ratio);
    resampler.PlayPastEnd = true;
    std::optional<TSteadyResampler> steady;
    if (resampler.KernelLength() >= TSteadyResampler::MinKernelLength)
        steady.emplace(source, loop, resampler.GetKernel(), 1 / ratio);
    constexpr int Block = 1024;
    for (int done = 0; done < newLength;) {
        const int count = int(std::min<int64_t>(Block, newLength - done));
        float* to = reinterpret_cast<float*>(frames.Get()) + int64_t(done) * Channels;
        if (steady)
            steady->Render(to, count);
        else
            resampler.RenderMapped(to, count, false);
        done += count;
        ReportProgress(this, done, int(newLength));
    }
    const int channels = Channels;
    AttachData(std::move(frames), int(newLength));
    SetFormat(channels, sfFloat32);
    ScalePositions(ratio);
}

// Turns all frequencies by the same angle.
static void TurnPhases(TWAVSample& sound, int points, double angle) {
    TWAVSample curve(2, sfFloat32, points, false);
    for (int i = 0; i < points; ++i) {
        curve.SetSample(i, 0, 1);
        curve.SetSample(i, 1, float(angle));
    }
    TFFTFilter filter;
    filter.SetTarget(sound);
    const TFilterSettings settings = filter.SetEQCurve(curve, false);
    int first = 0, last = sound.Length - 1;
    filter.FilterInPlace(first, last, settings);
}

// Tries 250 angles, and keeps the one with the lowest peak.
float TWAVSample::PhaseRotateForPeak(int first, int last, bool normalize) {
    constexpr int Angles = 250;
    if (!BeginEdit(first, last, true)) return 0;
    const float peak = GetPeak(first, last);
    if (peak == 0) return 0;
    const int points = (1 << std::clamp(CeilLog2(Round64(SampleRate / 64)), 4, 20)) + 1;
    TWAVSample sound(Channels, sfFloat32, last - first + points - 1, true);  // rings out behind the range
    if (sound.IsEmpty()) throw EOutOfMemory();
    sound.SetSampleRate(SampleRate, 0);
    std::copy(FloatPtr(first), FloatPtr(last + 1), sound.FloatPtr());

    // Half a turn reverses all but an offset. At any angle the rest is a mix of itself and of its quarter turn.
    TWAVSample offset(sound, true), turned(sound, true);
    if (offset.IsEmpty() || turned.IsEmpty()) throw EOutOfMemory();
    TurnPhases(offset, points, std::numbers::pi);
    TurnPhases(turned, points, std::numbers::pi / 2);
    float *const along = sound.FloatPtr(), *const across = turned.FloatPtr(), *const steady = offset.FloatPtr();
    const int64_t values = int64_t(sound.Length) * Channels;
    for (int64_t i = 0; i < values; ++i) {
        steady[i] = (steady[i] + along[i]) / 2;
        along[i] -= steady[i];
        across[i] -= steady[i];
    }
    std::array<float, Angles> cosines, sines, peaks{};
    for (size_t k = 0; k < Angles; ++k) {
        const double angle = double(k) * 2 * std::numbers::pi / Angles;
        cosines[k] = float(std::cos(angle));
        sines[k] = float(std::sin(angle));
    }
    const auto turn = [&](int64_t i, size_t k) { return steady[i] + cosines[k] * along[i] + sines[k] * across[i]; };
    float lowest = 0;
    for (int64_t i = 0; i < values; ++i) {
        if (std::abs(steady[i]) + std::hypot(along[i], across[i]) <= lowest) continue;  // raises none of them
        for (size_t k = 0; k < Angles; ++k) peaks[k] = std::max(peaks[k], std::abs(turn(i, k)));
        lowest = *std::min_element(peaks.begin(), peaks.end());
    }
    const size_t best = size_t(std::min_element(peaks.begin(), peaks.end()) - peaks.begin());
    if (best != 0) {
        for (int64_t i = 0; i < values; ++i) along[i] = turn(i, best);
        int destFirst = first;
        if (last == Length - 1) last = -1;  // becomes that of the tail
        PasteFrom(sound, 0, destFirst, last, TPasteMode::Overwrite, false);
        if (first == 0) Fade(0, Round(MsToFrames(0.1)) - 1, 0, 1, fsRaisedCosine, 0);
    }
    if (!normalize) return peaks[best];
    return peak / std::max(Normalize(first, last, 1, false, false, true), DenormalThreshold);
}
