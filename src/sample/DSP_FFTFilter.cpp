/*
 * Filters sound by multiplying spectra block by block. Setting an impulse or a curve leaves the
 * response, its latency and its level factor in the object; filtering then brings the target to
 * the same rate and asks a block convolver for one stretch of wet frames after another. One path
 * collects these in a buffer for a later mix, the other puts them straight back into the target.
 * In both, the latency tells how far before a wet frame the reading has to begin. The target is
 * set first, since making a response reads its sample rate.
 */
#include "sample/DSP_FFTFilter.h"

#include <windows.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>

#include "core/AllTools.h"
#include "core/WinTools.h"
#include "dsp/DSP_FFT.h"
#include "dsp/SoundProcs.h"

static constexpr int ResampleQuality = 9;

void TFFTFilter::ShowCaption(const String& text) const {
    ThreadProgress().Caption = CaptionPrefix + text;
}

static String ResamplingCaption(double rate) {
    return L"Resampling to " + IntToStr(Round64(rate)) + L"Hz";
}

// ---- Impulses

TFilterSettings TFFTFilter::SetImpulse(const TWAVSample& impulse, TImpulseNorm norm) {
    Norm = norm;
    Impulse.Assign(impulse, spAll);
    if (Impulse.Length != impulse.Length) throw EOutOfMemory();
    PrepareImpulse();
    // The silence cut off the start comes back as delay: of 1000 frames with 100 silent ones in
    // front 900 remain, and the latency is 100 + 899 = 999, the same as without the cut.
    ImpulseLatency = ImpulseStart + Impulse.Length - 1;
    return {};
}

TFilterSettings TFFTFilter::SetNoiseImpulse(int length, bool wide, std::span<const float> shape) {
    TWAVSample noise(wide ? Target->Channels : 1, sfFloat32, length, false), channel(1, sfFloat32, length, false);
    noise.SampleRate = noise.StoredRate = Target->SampleRate;
    for (int c = 0; c < noise.Channels; ++c) {
        // The seeds are fixed: 0 for the shared channel, 1 and up for wide noise, so that its
        // channels differ.
        const int seed = wide + c;
        channel.GenerateNoise(0, length - 1, true, 1, seed);
        for (int i = 0; i < length; ++i) noise.FloatPtr(i)[c] = *channel.FloatPtr(i);
    }
    noise.MultiplyByCurve(0, length - 1, shape);
    TFilterSettings settings = SetImpulse(noise, TImpulseNorm::Energy);
    settings.AddTail = false;
    // Half the length comes off the latency, so a wet frame hears about as much of what follows as
    // of what came before. Length 1000: 999 - 500 = 499 frames before it, 500 behind it.
    settings.Delay = -length / 2;
    return settings;
}

// Brings the impulse to the higher of the two rates, cuts silence off its ends and measures it.
void TFFTFilter::PrepareImpulse() {
    ImpulseStart = 0;
    NormFactor = 1;
    if (Impulse.IsEmpty()) return;
    Impulse.ConvertFormat(Impulse.Channels, sfFloat32);
    const double rate = std::max(Impulse.SampleRate, Target->SampleRate), ratio = Impulse.SampleRate / rate;
    ShowCaption(ResamplingCaption(rate));
    Impulse.SetSampleRate(rate, ResampleQuality);
    ReportProgressText(Target, CaptionPrefix + L"Computing impulse...", 0, 0);
    int last = Impulse.Length - 1;
    Impulse.TrimSilence(ImpulseStart, last, 0);

    double size = 0;
    for (int c = 0; c < Impulse.Channels; ++c) {
        double sum = 0;
        for (int i = 0; i < Impulse.Length; ++i) {
            const double x = Impulse.FloatPtr(i)[c];
            sum += Norm == TImpulseNorm::DCGain ? x : x * x;
        }
        // The largest channel sets one factor for them all, which keeps their balance. The first
        // is taken as it is because a plain sum may be negative, which a start value of 0 would
        // hide.
        size = c ? std::max(size, sum) : sum;
    }
    if (Norm != TImpulseNorm::DCGain) size = std::sqrt(size);
    // A size of 0 can't be divided by and keeps factor 1. With Energy, going from 22050 to 44100
    // Hz about doubles the sum of squares E: sqrt(0.5) / sqrt(2E) is half of 1 / sqrt(E), which
    // makes up for twice as many products in each wet frame.
    NormFactor = size == 0 ? 1 : float(std::sqrt(ratio) / size);
}

// How many of the first Limit values hold, together, less than 32-bit rounding adds to the Limit values behind them.
// Smooth curves have short responses: without their ends they are filtered several times faster.
template <class TIterator>
static int InaudibleStart(TIterator values, int limit) {
    const auto square = [](double sum, float x) { return sum + double(x) * x; };
    const double bound = std::accumulate(values, values + limit + 1, 0.0, square) * 0x1p-44;
    double sum = 0;
    // Where all values are 0 the sum never exceeds the bound and limit comes back, so the value at
    // index limit itself is not dropped.
    for (int i = 0; i < limit; ++i)
        if ((sum = square(sum, values[i])) > bound) return i;
    return limit;
}

// The phases that belong to the gains when the response has no part before its centre: the logarithm of the spectrum is
// then that of a signal which begins at 0, too.
static std::vector<double> MinimumPhases(const TWAVSample& curve, int order) {
    constexpr double silence = 1e-5;  // relative to the loudest: a gain of 0 has no logarithm
    const int size = 1 << order, half = size / 2;
    TFFT<double> fft;
    if (!fft.Init(order, ippAlgHintAccurate, IPP_FFT_DIV_INV_BY_N)) throw EOutOfMemory();
    // Gains below a hundred-thousandth of the peak are raised to that: a peak of 2 gives 2e-5. The
    // 1e-30 keeps the logarithm finite for a curve of zeros.
    const double floor = std::max(double(curve.GetPeak(0, half)) * silence, 1e-30);
    std::vector<double> points(static_cast<size_t>(size));
    // In the packed order the real part of bin k lies at 2k - 1 and its imaginary part, which
    // stays 0 here, behind it. Bin 0 has its real part alone, which the clamp moves from -1 to 0.
    for (int k = 0; k <= half; ++k)
        points[size_t(std::clamp(2 * k - 1, 0, size - 1))] = std::log(std::max<double>(curve.GetSample(k, 0), floor));
    fft.Inverse(points.data(), points.data());
    // Folds the mirrored half at negative times onto the positive one: frames 1 to half - 1 count
    // twice, while 0 and half have no partner. The real part of the spectrum survives this, and
    // the imaginary part that appears is the phase.
    for (int i = 1; i < half; ++i) points[size_t(i)] *= 2;
    std::fill(points.begin() + half + 1, points.end(), 0.0);
    fft.Forward(points.data(), points.data());
    std::vector<double> phases(size_t(half) + 1);
    for (int k = 1; k < half; ++k) phases[size_t(k)] = points[size_t(2 * k)];
    return phases;
}

TFilterSettings TFFTFilter::SetEQCurve(TWAVSample& curve, bool smooth, TFilterPhase phase) {
    constexpr TFilterSettings settings = {.AddTail = false, .SilenceBefore = false, .SilenceAfter = false};
    Norm = TImpulseNorm::Energy;
    NormFactor = 1;
    // Freed before the length check, so that after a wrong length the filter calls find an empty
    // impulse and leave the sound as it is.
    Impulse.FreeData(true);
    const bool isMinimum = phase == TFilterPhase::Minimum;
    if (smooth && !isMinimum) SmoothCurveGaussian(curve, 1.0 / 128);
    // A curve of 4097 points gives order 13, size 8192 and half 4096, which fits. With 4096 points
    // half is 4096 too, one point is lacking and the curve is refused.
    const int order = CeilLog2(int64_t(curve.Length) - 1) + 1, size = 1 << order, half = size / 2;
    if (curve.Length != half + 1) {
        // A message box on any thread but the user interface's would hold up the work.
        if (ThreadProgress().Hook)
            DebugMessage(L"Wrong EQ length.", true);
        else
            OutputDebugStringW(L"Wrong EQ length.");
        return settings;
    }
    TFFT<float> fft;
    if (!fft.Init(order, ippAlgHintAccurate, IPP_FFT_DIV_INV_BY_N)) throw EOutOfMemory();

    std::vector<double> phases;
    if (isMinimum) phases = MinimumPhases(curve, order);
    std::vector<float> points(static_cast<size_t>(size));
    for (int k = 0; k <= half; ++k) {
        const double gain = curve.GetSample(k, 0);
        if (k == 0 || k == half) {
            points[k ? size_t(size) - 1 : 0] = float(gain);
        } else {
            const double angle = isMinimum ? phases[size_t(k)] : curve.Channels == 2 ? curve.GetSample(k, 1) : 0;
            const std::complex<double> value = std::polar(1.0, angle);
            points[size_t(2 * k - 1)] = float(gain * value.real());
            points[size_t(2 * k)] = float(gain * value.imag());
        }
    }
    fft.Inverse(points.data(), points.data());

    // The response is centred and faded to both sides.
    std::vector<float> window(size_t(size) + 2);
    MakeWindow(window.data(), size + 2, TWindowKind::Hann);
    // The transform leaves time 0 at frame 0 and the times before it in the upper half. Swapping
    // the halves puts time 0 at index half, under the middle of the window.
    std::rotate(points.begin(), points.begin() + half, points.end());
    ippsMul_32f_I(window.data() + 1, points.data(), size);
    if (smooth && isMinimum) {
        const double deviation = 0.03 * Target->SampleRate;
        for (int i = 0; i < half; ++i) points[size_t(half + i)] *= float(std::exp(-0.5 * std::pow(i / deviation, 2)));
    }
    // Minimum phase drops the whole half before the centre. The limits half and half - 1 spare the
    // frame at index half, so at least one frame remains.
    const int before = isMinimum ? half : InaudibleStart(points.begin(), half),
              after = InaudibleStart(points.rbegin(), half - 1);

    Impulse.Reset(true);
    Impulse.SetFormat(1, sfFloat32);
    Impulse.SetSampleRate(Target->SampleRate, 0);
    if (!Impulse.Allocate(size - before - after, false)) throw EOutOfMemory();
    std::copy(points.begin() + before, points.end() - after, Impulse.FloatPtr());
    // What was cut before the centre has no part in this, as it shortens the impulse and shifts
    // its centre alike. Size 8192 with 3000 frames cut behind: 4095 - 3000 = 1095 frames are heard
    // before the current one.
    ImpulseLatency = (size - 1) / 2 - after;
    return settings;
}

void SmoothCurveGaussian(TWAVSample& curve, double width) {
    if (curve.IsEmpty()) return;
    width = std::max(width, 1.0 / 256);
    const int points = (1 << CeilLog2(Round(512 / width))) + 1;
    const double deviation = points * width * 0.25;
    TWAVSample lowPass(1, sfFloat32, points, false);
    for (int i = 0; i < points; ++i) *lowPass.FloatPtr(i) = float(std::exp(-0.5 * std::pow(i / deviation, 2)));
    TFFTFilter filter;
    filter.SetTarget(curve);
    const TFilterSettings settings = filter.SetEQCurve(lowPass, false);

    // Both ends go on as they are while it is smoothed.
    const int length = curve.Length;
    // The curve moves to the middle of three equal stretches, and the outer ones take its first
    // and last value. Silence there would pull its ends towards 0.
    curve.InsertSilence(0, length - 1);
    curve.InsertSilence(2 * length, 3 * length - 1);
    for (int c = 0; c < curve.Channels; ++c)
        for (int i = 0; i < length; ++i) {
            curve.SetSample(i, c, curve.GetSample(length, c));
            curve.SetSample(2 * length + i, c, curve.GetSample(2 * length - 1, c));
        }
    int first = 0, last = 3 * length - 1;
    filter.Filter(first, last, settings);
    filter.Mix(first, last);
    curve.Crop(length, 2 * length - 1);
}

// ---- Filtering

void TFFTFilter::PrepareTarget(int& first, int& last) {
    if (Impulse.IsEmpty() || !Target->ClipRange(first, last)) return;
    if (!Target->EnsureInMemory()) throw EOutOfMemory();
    const double rate = std::max(Impulse.SampleRate, Target->SampleRate), ratio = rate / Target->SampleRate;
    ShowCaption(ResamplingCaption(rate));
    Target->ConvertFormat(Impulse.Channels, sfFloat32, true);
    Target->SetSampleRate(rate, ResampleQuality);
    first = Round(first * ratio);
    // The end is converted as the start of the next frame, less one: at twice the rate frames 100
    // to 199 become 200 to 399, not 200 to 398.
    last = Round((last + 1.0) * ratio) - 1;  // with all frames that the last one became
    Target->ClampRange(first, last);
}

// The block size with the least work for Count frames, none smaller than 32768 more than the part of the impulse.
static int BlockOrder(int partLength, int64_t count) {
    const auto work = [&](int order) {
        const int64_t size = int64_t(1) << order, step = size - partLength + 1;
        return (count + step - 1) / step * size * order;
    };
    // A part of 32768 frames and a count of 1000000: order 16 takes 31 blocks with a step of
    // 32769, order 17 takes 11 with a step of 98305. As 11 * 131072 * 17 is less than 31 * 65536 *
    // 16, order 17 wins.
    const int order = CeilLog2(int64_t(partLength) + 32768);
    return order < 24 && work(order + 1) < work(order) ? order + 1 : order;
}

// Overlap-save: of each block of the convolution, the first frames are wrapped around and thrown away.
class TFFTFilter::TBlocks {
public:
    // The impulse is split evenly, not into full parts and a rest: 10000000 frames with a longest
    // part of 8388608 become two of 5000000. An empty one would lead to a division by 0, so
    // callers turn it away first.
    TBlocks(const TWAVSample& target, const TWAVSample& impulse, int longestPart, int64_t frames)
        : Target(target),
          Impulse(impulse),
          Parts((impulse.Length + longestPart - 1) / longestPart),
          PartLength((impulse.Length + Parts - 1) / Parts),
          Size(1 << BlockOrder(PartLength, frames)),
          Step(Size - PartLength + 1) {
        if (!FFT.Init(CeilLog2(int64_t(Size)), ippAlgHintAccurate, IPP_FFT_DIV_INV_BY_N)) throw EOutOfMemory();
        Response.resize(size_t(Size) * size_t(impulse.Channels) * size_t(Parts));
        Input.resize(size_t(Size) * size_t(target.Channels));
        Sum.resize(Input.size());
        for (int part = 0; part < Parts; ++part) {
            const int first = part * PartLength;
            for (int c = 0; c < impulse.Channels; ++c) std::fill_n(ResponseOf(part, c), Size, 0.0f);
            impulse.ReadChannels({ResponseOf(part, 0), ResponseOf(part, 1)}, first, first + PartLength - 1);
            for (int c = 0; c < impulse.Channels; ++c) FFT.Forward(ResponseOf(part, c), ResponseOf(part, c));
        }
    }

    // Step wet frames for each channel; the first one needs the target's frames from Pos on. Only Heard is not silent.
    std::array<const void*, 2> Filter(int64_t pos, int64_t heardFirst, int64_t heardLast) {
        const int channels = Target.Channels;
        // Part 0 goes with the latest sound and so reads furthest on. For an impulse of 10 frames
        // in two parts of 5, part 0 reads from pos + 5 and part 1 from pos.
        pos += Impulse.Length;
        for (int part = 0; part < Parts; ++part) {
            pos -= PartLength;  // later parts are heard of earlier sound
            Target.ReadChannels({InputOf(0), InputOf(channels - 1)}, int(pos), int(pos + Size - 1));
            // With pos at -100 and sound heard from 0 on, the first 100 frames of the block are
            // cleared, in the copy and not in the target.
            const int64_t before = std::clamp<int64_t>(heardFirst - pos, 0, Size),
                          inside = std::clamp<int64_t>(heardLast - pos + 1, 0, Size);
            for (int c = 0; c < channels; ++c) {
                float* const x = InputOf(c);
                std::fill(x, x + before, 0.0f);
                std::fill(x + inside, x + Size, 0.0f);
                FFT.Forward(x, x);
                // The first part overwrites the sum, which spares clearing it; later ones are
                // multiplied in place and added. Since the sum is a spectrum, one inverse
                // transform per channel does for all parts.
                ippsMulPack_32f(x, ResponseOf(part, c), part ? x : SumOf(c), Size);
                if (part) ippsAdd_32f_I(x, SumOf(c), Size);
            }
        }
        for (int c = 0; c < channels; ++c) FFT.Inverse(SumOf(c), SumOf(c));
        // Skips the PartLength - 1 wrapped frames, which leaves Step frames. The pointers lead
        // into Sum, and the next call overwrites it.
        return {SumOf(0) + PartLength - 1, SumOf(channels - 1) + PartLength - 1};
    }

private:
    float* InputOf(int channel) { return Input.data() + size_t(channel) * size_t(Size); }
    float* SumOf(int channel) { return Sum.data() + size_t(channel) * size_t(Size); }
    float* ResponseOf(int part, int channel) {
        const int row = part * Impulse.Channels + std::min(channel, Impulse.Channels - 1);
        return Response.data() + size_t(row) * size_t(Size);
    }

    const TWAVSample &Target, &Impulse;
    TFFT<float> FFT;
    std::vector<float> Response, Input, Sum;
    // Members are initialised in the order of their declaration, and Parts, PartLength, Size and
    // Step are each computed from earlier ones: keep this order.
    const int Parts, PartLength;

public:
    const int Size, Step;
};

constexpr int64_t Everywhere = int64_t(1) << 40;

float TFFTFilter::Filter(int& first, int& last, const TFilterSettings& settings) {
    // Freed first, so that after an early return Mix and AppendTail find Wet empty and do nothing.
    Wet.FreeData(true);
    Settings = settings;
    Latency = ImpulseLatency + settings.Delay;
    if (Impulse.IsEmpty() || !Target->ClipRange(first, last)) return 0;
    PrepareTarget(first, last);
    ShowCaption(L"Filtering...");
    // These are reading positions. Range 0 to 999 with latency 99: reading starts at -99 and
    // without a tail ends at 900, for 1000 wet frames; with a tail it ends at 999, for 1099. A
    // negative latency adds no tail.
    const int64_t start = int64_t(first) - Latency,
                  end = int64_t(last) - (settings.AddTail ? std::min(Latency, 0) : Latency);
    TBlocks blocks(*Target, Impulse, LongestPart, end - start + 1);
    const int step = blocks.Step;
    Wet.SetFormat(Target->Channels, sfFloat32);
    if (!Wet.Allocate((end - start + step) / step * step, false)) throw EOutOfMemory();
    float peak = 0;
    for (int64_t pos = start; pos <= end; pos += step) {
        const int wetFirst = int(pos - start), wetLast = wetFirst + step - 1;
        Wet.WriteChannels(
            blocks.Filter(pos, settings.SilenceBefore ? first : -Everywhere, settings.SilenceAfter ? last : Everywhere),
            wetFirst, wetLast);
        ReportProgress(Target, wetFirst, Wet.Length);
        if (settings.StopLevel > 0) {
            peak = std::max(peak, Wet.GetPeak(wetFirst, wetLast));
            // The blocks behind this one are not written then, so after -1 the wet signal is not
            // ready for Mix.
            if (peak >= settings.StopLevel) return -1;
        }
    }
    return peak;
}

// What no sample can hold of a tail is cut off.
static int TailEnd(const TWAVSample& target, int last, int latency) {
    return int(std::min(int64_t(last) + latency, (MaxSampleBytes >> target.FrameShift) - 1));
}

// From the end backwards, since most impulses only need what lies before. Where one needs frames behind, too, as many
// blocks wait until their place isn't read any more.
void TFFTFilter::FilterInPlace(int& first, int& last, const TFilterSettings& settings) {
    if (Impulse.IsEmpty() || !Target->ClipRange(first, last)) return;
    PrepareTarget(first, last);
    ShowCaption(L"Filtering...");
    const int latency = ImpulseLatency + settings.Delay, rangeFirst = first, rangeLast = last;
    if (settings.AddTail && latency > 0) {
        last = TailEnd(*Target, last, latency);
        if (last >= Target->Length) Target->InsertSilence(Target->Length, last);
    }
    const int frames = last - first + 1, channels = Target->Channels;
    TBlocks blocks(*Target, Impulse, LongestPart, frames);
    const int step = blocks.Step, count = (frames - 1) / step + 1;
    // The frames that the impulse needs behind the current one, in blocks rounded up. 1001 frames
    // with latency 500 need 500, so with a step of 50000 one block waits; with latency 1000 none
    // does.
    const int waiting = std::min((std::max(Impulse.Length - 1 - latency, 0) + step - 1) / step, count - 1);
    TWAVSample wet(channels, sfFloat32, (waiting + 1) * step, false);
    if (wet.IsEmpty()) throw EOutOfMemory();

    const int fade = std::min(settings.FadeFrames, frames / 2);
    const auto fadeEnds = [&](float* block, int from, int blockFrames) {
        for (int i = 0; i < blockFrames; ++i) {
            const int toEnd = std::min(from + i, frames - 1 - from - i);
            if (toEnd >= fade) continue;
            const auto gain = float(0.5 - 0.5 * std::cos(std::numbers::pi * toEnd / fade));
            for (int c = 0; c < channels; ++c) block[i * channels + c] *= gain;
        }
    };
    const auto mix = [&](int index) {
        const int from = index * step, blockFrames = std::min(step, frames - from);
        float* const block = wet.FloatPtr(index % (waiting + 1) * step);
        float* const mixed = Target->FloatPtr(first + from);
        if (from < fade || from + blockFrames > frames - fade) fadeEnds(block, from, blockFrames);
        // The dry gain ends with the range, not with the tail: with a range of 1000 frames, a
        // block of 400 that starts at frame 800 has 200 dry ones.
        const int dry = std::clamp(rangeLast - first - from + 1, 0, blockFrames) * channels;
        if (settings.DryGain == 0)
            std::fill_n(mixed, dry, 0.0f);
        else if (settings.DryGain != 1)
            CopyScaled(mixed, mixed, dry, settings.DryGain);
        AddScaled(block, mixed, blockFrames * channels, settings.WetGain * NormFactor);
    };
    // Below 0 nothing is filtered and the waiting blocks are mixed. Five blocks, one waiting:
    // first 4 is filtered, then 3 filtered and 4 mixed, and at the end pass -1 mixes block 0.
    for (int i = count - 1; i >= -waiting; --i) {
        if (i >= 0) {
            const int at = i % (waiting + 1) * step;
            wet.WriteChannels(blocks.Filter(int64_t(first) + int64_t(i) * step - latency,
                                            settings.SilenceBefore ? rangeFirst : -Everywhere,
                                            settings.SilenceAfter ? rangeLast : Everywhere),
                              at, at + step - 1);
            ReportProgress(Target, count - 1 - i, count);
        }
        // Block i - 1, the next to be filtered, reads no further than the end of block i + waiting
        // - 1, so this one may be overwritten now.
        if (i + waiting < count) mix(i + waiting);
    }
    Target->Changed(false);
}

void TFFTFilter::Mix(int first, int last) {
    if (Wet.IsEmpty() || !Target->ClipRange(first, last)) return;
    ReportProgressText(Target, CaptionPrefix + L"Mixing...", 0, 0);
    // Kept for AppendTail, which therefore comes after Mix.
    WetGain = Settings.WetGain * NormFactor;
    float* const mixed = Target->FloatPtr(first);
    const int values = (last - first + 1) * Target->Channels;
    if (Settings.DryGain != 0 && Settings.DryGain != 1) CopyScaled(mixed, mixed, values, Settings.DryGain);
    (Settings.DryGain == 0 ? CopyScaled : AddScaled)(Wet.FloatPtr(), mixed, values, WetGain);
    Target->Changed(false);
}

void TFFTFilter::AppendTail(int first, int& last) {
    if (Wet.IsEmpty() || !Settings.AddTail || !Target->ClipRange(first, last)) return;
    // Range 0 to 999 with latency 99: the tail is frames 1000 to 1098 and starts at frame 1000 of
    // Wet.
    const int behind = last + 1;
    last = TailEnd(*Target, last, Latency);
    if (last < behind) return;
    if (last >= Target->Length) Target->InsertSilence(Target->Length, last);
    AddScaled(Wet.FloatPtr(behind - first), Target->FloatPtr(behind), (last - behind + 1) * Target->Channels, WetGain);
    Target->Changed(false);
}
