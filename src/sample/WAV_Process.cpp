// Operations that change values in place, and measuring.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numbers>
#include <random>

#include "core/AllTools.h"
#include "core/DSP_IPP.h"
#include "dsp/DSP_Mixing.h"
#include "dsp/DSP_Smoothing.h"
#include "dsp/SoundProcs.h"
#include "dsp/SoundProcs_Edges.h"
#include "sample/WAV.h"

// ---- Gain and channels

void TWAVSample::Amplify(int first, int last, float gain) {
    if (!BeginEdit(first, last, true)) return;
    CopyScaled(FloatPtr(first), FloatPtr(first), (last - first + 1) * Channels, gain);
    Changed(false);
}

void TWAVSample::MultiplyByCurve(int first, int last, std::span<const float> gains) {
    if (first < 0) gains = gains.subspan(std::min(gains.size(), size_t(-int64_t(first))));
    if (!BeginEdit(first, last, true)) return;
    const int count = int(std::min<int64_t>(last - first + 1, int64_t(gains.size())));
    float* frames = FloatPtr(first);
    if (Channels == 2)
        ApplyGainCurveStereo(frames, frames, gains.data(), count);
    else
        for (int i = 0; i < count; ++i) frames[i] *= gains[size_t(i)];
    Changed(false);
}

void TWAVSample::ApplyStereoMatrix(int first, int last, const TStereoMatrix& matrix) {
    const float others[] = {matrix.LR, matrix.RL, matrix.StepLL, matrix.StepRR, matrix.StepLR, matrix.StepRL};
    if (matrix.LL == matrix.RR && std::all_of(std::begin(others), std::end(others), [](float x) { return x == 0; }))
        return Amplify(first, last, matrix.LL);
    if (!BeginEdit(first, last, true)) return;
    ConvertFormat(2, sfFloat32);
    MatrixStereo(FloatPtr(first), FloatPtr(first), last - first + 1, matrix);
    Changed(false);
}

void TWAVSample::RemoveDCOffset(int first, int last) {
    if (!BeginEdit(first, last, true)) return;
    const int count = last - first + 1;
    for (int c = 0; c < Channels; ++c) {
        float* values = FloatPtr(first) + c;
        double sum = 0;
        for (int64_t i = 0; i < count; ++i) sum += values[i * Channels];
        const float mean = float(sum / count);
        for (int64_t i = 0; i < count; ++i) values[i * Channels] -= mean;
    }
    Changed(false);
}

void TWAVSample::Invert(int first, int last) {
    if (!BeginEdit(first, last)) return;
    const int64_t values = int64_t(last - first + 1) * Channels;
    if (Format == sfInt16)
        for (int16_t *x = Int16Ptr(first), *end = x + values; x < end; ++x) *x = int16_t(std::min(-*x, 32767));
    else
        for (float *x = FloatPtr(first), *end = x + values; x < end; ++x) *x = -*x;
    Changed(false);
}

void TWAVSample::SwapChannels(int first, int last) {
    if (Channels != 2 || !BeginEdit(first, last)) return;
    for (int i = first; i <= last; ++i)
        if (Format == sfInt16)
            std::swap(Int16Ptr(i)[0], Int16Ptr(i)[1]);
        else
            std::swap(FloatPtr(i)[0], FloatPtr(i)[1]);
    Changed(false);
}

// ---- Generators
//
// A script makes thousands of short sounds: only long ones tell how far they are.

void TWAVSample::GenerateNoise(int first, int last, bool gaussian, float amount, int seed) {
    if (!BeginEdit(first, last, true)) return;
    const int frames = last - first + 1;
    float block[4096];
    for (int c = 0; c < Channels; ++c) {
        unsigned state = seed == AnySeed ? std::random_device()() : unsigned(seed);
        for (int done = 0; done < frames;) {
            const int count = std::min(int(std::size(block)), frames - done);
            if (gaussian)
                ippsRandGauss_Direct_32f(block, count, 0, amount, &state);
            else
                ippsRandUniform_Direct_32f(block, count, -amount, amount, &state);
            for (int i = 0; i < count; ++i) FloatPtr(first + done + i)[c] = block[i];
            done += count;
            if (done % 65536 == 0)
                ReportProgressText(this, L"Generating noise...", int((int64_t(c) * frames + done) / Channels), frames);
        }
    }
    Changed(false);
}

void TWAVSample::GenerateTone(int first, int last, double freq, double phase, float magnitude) {
    if (!BeginEdit(first, last, true)) return;
    const double step = freq / SampleRate;
    const bool isHeard = step >= 0 && step < 0.5;  // the rate holds no other tones
    for (int i = first; i <= last; ++i) {
        const double cycles = phase + step * (i - first), angle = 2 * std::numbers::pi * (cycles - std::floor(cycles));
        std::fill_n(FloatPtr(i), Channels, isHeard ? float(magnitude * std::sin(angle)) : 0.0f);
        const int done = i - first + 1;
        if (done % 65536 == 0) ReportProgressText(this, L"Generating a tone...", done, last - first + 1);
    }
    Changed(false);
}

// ---- Fades

void TWAVSample::Fade(int first, int last, float fromGain, float toGain, int shape, float tension) {
    CrossFade(nullptr, 0, first, last, fromGain, toGain, shape, tension);
}

namespace {

// How far a fade has come, 0..1, at the position 0..1. One object serves one fade from its start on.
class TFadeCurve {
public:
    TFadeCurve(int shape, double tension, int frames, bool falls) : Shape(shape), Tension(tension), Falls(falls) {
        if (Shape <= fsWeighted) SetupSmoother(Smoother, TSmoothMode(Shape), frames - 1, Tension);
        if (Tension == 0) Tension = 10;
    }

    double At(double v) {
        switch (Shape) {
            case fsOnePole:
            case fsWeighted:
                return v + SmoothValue(Smoother, State, 1) * (1 - v);
            case fsExponential: {
                const double bend = std::abs(Tension), x = Falls ? 1 - v : v;
                const double bent =
                    Tension < 0 ? std::log1p(x * bend) / std::log1p(bend) : std::expm1(x * std::log1p(bend)) / bend;
                return Falls ? 1 - bent : bent;
            }
            case fsRaisedCosine:
                return (std::cos((1 - v) * std::numbers::pi) + 1) / 2;
            default:
                return v;
        }
    }

private:
    int Shape;
    double Tension;
    bool Falls;
    TSmootherParams Smoother;
    TSmootherState State;
};

}  // namespace

void TWAVSample::CrossFade(const TWAVSample* source, int sourceFirst, int first, int last, float fromGain, float toGain,
                           int shape, float tension) {
    int from = first, to = last;  // the curve spans the whole range
    if (!BeginEdit(from, to, true)) return;
    if (source) ConvertFormat(std::max(Channels, source->Channels), sfFloat32);
    const double frames = double(last) - first + 1;
    const bool isShort = (shape & fsSoftWhenShort) && FramesToMs(frames) <= 50;
    TFadeCurve curve(isShort ? fsRaisedCosine : shape & 0xFF, tension, int(frames), toGain < fromGain);
    TWAVMapView view;
    for (int i = from; i <= to; ++i) {
        const double v = curve.At((double(i) - first + 1) / (frames + 1));
        const float gain = float(fromGain + v * (toGain - fromGain));
        float* frame = FloatPtr(i);
        for (int c = 0; c < Channels; ++c) frame[c] *= gain;
        const int64_t at = int64_t(sourceFirst) + i - first;
        if (!source || at < 0 || at >= source->Length) continue;
        for (int c = 0; c < Channels; ++c)
            frame[c] += source->GetMappedSample(view, int(at), std::min(c, source->Channels - 1)) * (1 - gain);
    }
    Changed(false);
}

void TWAVSample::SweepFade(int first, int last, bool fadeOut, double amount) {
    if (!BeginEdit(first, last, true) || first == last) return;
    SweepFadeRange(FloatPtr(fadeOut ? last : first), Round(SampleRate), last - first + 1, Channels, fadeOut, amount);
    Changed(false);
}

// ---- Measuring

// Calls Use(values, count) for the values of the range, block by block, as floats. Reads samples in their files, too.
template <class TUse>
static void ForEachBlock(const TWAVSample& sample, int first, int last, const TUse& use) {
    constexpr int Block = 4096;
    float converted[2 * Block];
    TWAVMapView view;
    for (; first <= last; first += Block) {
        const int count = std::min(Block, last - first + 1), values = count * sample.Channels;
        const uint8_t* frames = view.GetFrames(sample, first, first + count - 1);
        if (!frames) return;
        if (sample.Format == sfInt16) {
            Int16ToFloatBlock(reinterpret_cast<const int16_t*>(frames), converted, values, 1.0f / 32768);
            use(converted, values);
        } else {
            use(reinterpret_cast<const float*>(frames), values);
        }
    }
}

float TWAVSample::GetPeak(int first, int last) const {
    if (!ClipRange(first, last)) return 0;
    float peak = 0;
    ForEachBlock(*this, first, last, [&](const float* values, int count) {
        float found;
        PeakAbs(values, count, found);
        peak = std::max(peak, found);
    });
    return peak;
}

float TWAVSample::GetRMS(int first, int last) const {
    if (!ClipRange(first, last)) return 0;
    double sum = 0;
    ForEachBlock(*this, first, last, [&](const float* values, int count) {
        double even = 0, odd = 0;
        for (int i = 0; i + 1 < count; i += 2) {
            even += double(values[i]) * values[i];
            odd += double(values[i + 1]) * values[i + 1];
        }
        if (count & 1) even += double(values[count - 1]) * values[count - 1];
        sum += even + odd;
    });
    return float(std::sqrt(sum / (double(last - first + 1) * Channels)));
}

bool TWAVSample::IsMonoContent() const {
    bool same = true;
    if (Channels == 2)
        ForEachBlock(*this, 0, Length - 1, [&](const float* values, int count) {
            for (int i = 0; same && i < count; i += 2) same = values[i] == values[i + 1];
        });
    return same;
}

int TWAVSample::FindZeroCrossing(int frame, int from, int to) const {
    if (IsEmpty()) return frame;
    if (from < 0) {
        const int reach = Round(SampleRate * 0.05);
        from = int(std::max<int64_t>(0, int64_t(frame) - reach));
        to = int(std::min<int64_t>(Length - 1, int64_t(frame) + reach));
    }
    int at = frame;
    ClampPos(at);
    from = std::clamp(from, 0, at);
    to = std::clamp(to, at, Length - 1);
    TWAVMapView view;
    const uint8_t* frames = view.GetFrames(*this, from, to);
    if (!frames) return frame;
    const auto find = Channels > 1 ? ::FindZeroCrossingStereo : ::FindZeroCrossing;
    return at + find(frames + (int64_t(at - from) << FrameShift), from - at, to - at, Format != sfInt16);
}

// ---- Level

float TWAVSample::Normalize(int first, int last, float target, bool onlyReduce, bool byRMS, bool toFloat) {
    if (!BeginEdit(first, last, toFloat)) return 0;
    const float level = byRMS ? GetRMS(first, last) : GetPeak(first, last);
    if (!(level > 0) || (onlyReduce && target >= level)) return level;
    const int64_t values = int64_t(last - first + 1) * Channels;
    // The gain for the very loudest would be so small that the processor takes it for 0: they need two.
    const float firstGain = level > 1 / FLT_MIN ? 0x1p-64f : 1, gain = target / (level * firstGain);
    if (firstGain != 1) CopyScaled(FloatPtr(first), FloatPtr(first), int(values), firstGain);
    if (Format == sfInt16)
        for (int16_t *x = Int16Ptr(first), *end = x + values; x < end; ++x)
            *x = int16_t(Round(std::clamp(float(*x) * gain, -32768.0f, 32767.0f)));
    else
        CopyScaled(FloatPtr(first), FloatPtr(first), int(values), gain);
    Changed(false);
    return level;
}

void TWAVSample::LimitToNumbers() {
    const int64_t values = int64_t(Length) * Channels;
    if (Format == sfInt16 || !IsInMemory() || IsAllNumbers(FloatPtr(), values)) return;
    for (float *x = FloatPtr(), *end = x + values; x < end; ++x)
        *x = std::isnan(*x) ? 0 : std::clamp(*x, -FLT_MAX, FLT_MAX);
    Changed(false);
}

void TWAVSample::TrimSilence(int& first, int& last, float threshold) {
    if (!BeginEdit(first, last)) return;
    const int oldFirst = first, oldLast = last;
    while (first < last && GetFramePeak(first) <= threshold) ++first;
    while (last > first && GetFramePeak(last) <= threshold) --last;
    DeleteFrames(last + 1, oldLast);
    DeleteFrames(oldFirst, first - 1);
}
