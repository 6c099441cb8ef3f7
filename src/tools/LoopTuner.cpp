/*
 * Shortens a loop, crossfades its end into what came before its new start, and can blur it with
 * shifted copies of itself. TuneLoop computes this from a copy of the loop into a TTunedLoop and
 * touches no sample. TLoopTuner puts the result in Next into the sample with Show, which first
 * takes back the one before; RefreshOverview then updates the overview, and Restore brings back
 * the old sound and loop. Positions in a TTunedLoop are frames counted from the old loop's start.
 */
#include "tools/LoopTuner.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/DSP_Tension.h"
#include "dsp/SoundProcs.h"

// Cuts length down to a multiple of as many periods as fit, halving their number until they do.
// With a length of 1000, a period of 300 and 4 periods, 1200 is too long, 600 fits, and the result
// is 600. Without a usable period, or when even one is too long, only the fraction is dropped. The
// result may itself have a fraction, so callers round it.
double SnapToPeriods(double length, double period, int periods) {
    if (period > 0 && std::isfinite(period))
        for (; periods > 0; periods /= 2)
            if (const double unit = periods * period; unit <= length) return std::trunc(length / unit) * unit;
    return std::trunc(length);
}

// ---- The crossfade

namespace {

// A bent raised cosine, from 0 to 1. Long ones are read from a table.
class TFade {
public:
    // Up to 8192 frames there is a value for each position and one for the end; longer fades share
    // 8193 values and are interpolated. The length must be at least 1, since Step divides by it.
    TFade(int length, double tension) : Values(size_t(std::min(length, MostValues)) + 1) {
        TTensionCurve curve;
        SetupBend(curve, tension);
        const size_t last = Values.size() - 1;
        for (size_t i = 0; i <= last; ++i)
            Values[i] = curve.Value(float((1 - std::cos(double(i) / double(last) * std::numbers::pi)) / 2));
        Step = double(last) / length;
    }
    float At(int position) const {
        const double at = position * Step;
        // Stops at the last pair, so that At(length) doesn't read behind the table.
        const size_t i = std::min(size_t(at), Values.size() - 2);
        return Values[i] + (Values[i + 1] - Values[i]) * float(at - double(i));
    }

private:
    static constexpr int MostValues = 8192;
    std::vector<float> Values;
    double Step;
};

// The loop's last frame becomes nearly the one before its start; from there back, its own sound returns.
void FadeEndIntoStart(std::span<float> end, std::span<const float> beforeStart, int channels, int length,
                      double tension) {
    const TFade fade(length, tension);
    // Counts frames back from the end. At 1, the last frame, own is near 0 and other near 1. At
    // length the frame would keep its own sound, so only length - 1 frames change; TuneLoop counts
    // on that for First.
    for (int i = 1; i < length; ++i) {
        const float own = fade.At(i), other = fade.At(length - i);
        float* const frame = end.data() + end.size() - size_t(i) * size_t(channels);
        const float* const source = beforeStart.data() + beforeStart.size() - size_t(i) * size_t(channels);
        for (int c = 0; c < channels; ++c) frame[c] = frame[c] * own + source[c] * other;
    }
}

void Blur(std::span<float> loop, int channels, double period, const TLoopTuning& tuning, std::vector<float>& result) {
    TTensionCurve curve;
    SetupBend(curve, tuning.BlurTension);
    const int order = tuning.BlurOrder, count = int(loop.size());
    std::vector<float> weights(size_t(order), 0.0f);
    double sum = 0;
    // The unshifted copy weighs most: with an order of 4, the curve is read at 1, 0.75, 0.5 and
    // 0.25. Dividing by the sum later makes the gains add up to 1.
    for (int k = 0; k < order; ++k) sum += weights[size_t(k)] = curve.Value(1 - float(k) / float(order));

    // The copies are spread over the loop, but by whole periods where possible, so that they meet
    // in phase.
    const double shift = SnapToPeriods(double(count / channels) / order, period, tuning.Periods);
    result.resize(loop.size());
    float oldPeak = 0, peak = 0;
    PeakAbs(loop.data(), count, oldPeak);
    // Pieces that lie one shift apart are made of the same ones, which are still in the processor's cache.
    constexpr int piece = 2048;
    const int step = std::max(Round(shift), 1) * channels;
    // Each value is made once. With a step of 5000 and 12000 values, the first column does the
    // pieces at 0, 5000 and 10000, the next those at 2048 and 7048.
    for (int column = 0; column < step; column += piece)
        for (int at = column; at < count; at += step) {
            const int values = std::min({piece, step - column, count - at});
            float* const sums = result.data() + at;
            std::fill_n(sums, values, 0.0f);
            for (int k = 0; k < order; ++k) {
                // Copies wrap around the loop, so it stays seamless. With 1000 values, at 100 and
                // a shift of 300 values, reading starts at 800; 200 values come from there and the
                // rest from the loop's beginning. The shift is rounded in frames before it is
                // multiplied, which keeps the channels apart.
                const int from = (at - Round(k * shift) * channels + count) % count,
                          run = std::min(values, count - from);
                const float gain = float(weights[size_t(k)] / sum);
                AddScaled(loop.data() + from, sums, run, gain);
                AddScaled(loop.data(), sums + run, values - run, gain);
            }
            float highest = 0;
            PeakAbs(sums, values, highest);
            peak = std::max(peak, highest);
        }
    // Brings the peak back to its old height, times BlurGain. Silence has no peak to divide by.
    const float gain = float((peak > 0 ? oldPeak / peak : oldPeak) * tuning.BlurGain);
    // The loop is overwritten only here, since every piece above reads the unblurred sound.
    CopyScaled(result.data(), loop.data(), count, gain);
}

}  // namespace

void TuneLoop(std::span<const float> loop, int channels, double rootPeriod, const TLoopTuning& tuning,
              TTunedLoop& result) {
    const int oldLength = int(loop.size()) / channels;
    const double wanted = oldLength * (1 - tuning.Crossfade);
    const int length = std::clamp(Round(SnapToPeriods(wanted, rootPeriod, tuning.Periods)), 1, oldLength);
    // The end stays and the start moves. A loop of 1000 frames with a Crossfade of 0.25 and no
    // period gets a length of 750, a start of 250 and a fade of 250. The fade can't be longer than
    // the sound before the new start, nor reach the loop's first frame.
    const int start = oldLength - length, fade = std::min(start, length - 1);
    const auto values = [channels](int frames) { return size_t(frames) * size_t(channels); };

    const bool blurs = tuning.BlurOrder > 1;
    result.Start = start;
    // The first frame that changes. In the example above it is 751 without blur, as 249 frames are
    // faded, and 1 with blur, where the whole new loop and the 249 frames before it change.
    result.First = (blurs ? start : oldLength) - std::max(fade - 1, 0);
    result.Frames.reserve(loop.size());  // once: fresh memory takes longer than the work
    result.Work.reserve(blurs ? loop.size() : 0);
    result.Frames.assign(loop.begin() + ptrdiff_t(values(result.First)), loop.end());
    const std::span<float> frames = result.Frames;
    if (fade > 1) FadeEndIntoStart(frames, loop.first(values(start)), channels, fade, tuning.Tension);
    if (!blurs) return;

    const std::span<float> newLoop = frames.last(values(length)), lead = frames.first(frames.size() - newLoop.size());
    // Comes after the crossfade, so that the blur wraps around an end that already fits the start.
    Blur(newLoop, channels, rootPeriod, tuning, result.Work);
    // Before the start, the sample's own sound goes over into what the loop repeats.
    for (int i = 1; i < fade; ++i) {
        // Counts back from the new start: the nearest frame is almost the loop's last one, and
        // farther ones keep more of their own sound. Playing into the loop then sounds like its
        // repeat.
        const float own = float(i) / float(fade);
        for (size_t k = values(i); k > values(i - 1); --k) {
            float& value = lead[lead.size() - k];
            value = value * own + newLoop[newLoop.size() - k] * (1 - own);
        }
    }
}

// ---- In a sample

TLoopTuner::TLoopTuner(TWAVSample& sample, int loopStart, int loopEnd)
    : Sample(sample),
      LoopStart(loopStart),
      LoopEnd(loopEnd),
      OldLoop(sample.Loop),
      RootPeriod(sample.GetRootPeriod()),
      Original(size_t(loopEnd - loopStart + 1) * sample.Channels),
      NeedsExchange(sample.Format != sfFloat32 || !sample.IsInMemory()) {
    // The tuning writes floats in memory. For any other sample, a converted copy waits in Other
    // and the sample's own data is left untouched.
    if (NeedsExchange) {
        Other.Assign(sample, spData);
        if (Other.Length != sample.Length) throw EOutOfMemory();
        Other.ConvertFormat(sample.Channels, sfFloat32);
        if (!Other.EnsureInMemory()) throw EOutOfMemory();
    }
    const float* const frames = (NeedsExchange ? Other : sample).FloatPtr(loopStart);
    std::copy_n(frames, Original.size(), Original.begin());
}

// Swaps the data of Sample and Other without copying the audio, so a second call undoes the first.
void TLoopTuner::ExchangeData() {
    TWAVSample held;
    held.Assign(std::move(Sample), spTakeData);
    Sample.Assign(std::move(Other), spTakeData);
    Other.Assign(std::move(held), spTakeData);
    IsExchanged = !IsExchanged;
}

void TLoopTuner::PutBack() {
    // First counts frames, Original holds values of all channels. With no frames shown this copies
    // nothing, and clearing them makes a second call harmless.
    const size_t at = size_t(Shown.First) * Sample.Channels;
    std::copy_n(Original.begin() + ptrdiff_t(at), Shown.Frames.size(), Sample.FloatPtr(LoopStart + Shown.First));
    Shown.Frames.clear();
}

void TLoopTuner::Show() {
    // Has to come first, as PutBack and the copy below write floats into Sample.
    if (NeedsExchange && !IsExchanged) ExchangeData();
    // Read before PutBack clears the shown frames. If the last result began at 600 and the new one
    // begins at 751, the frames from 600 change too, because they get their old sound back.
    FirstChanged = Shown.Frames.empty() ? Next.First : std::min(Shown.First, Next.First);
    PutBack();
    std::ranges::copy(Next.Frames, Sample.FloatPtr(LoopStart + Next.First));
    Sample.SetLoop(LoopStart + Next.Start, LoopEnd);
    // Next gets the emptied buffers of the former result, so their memory serves the next tuning.
    std::swap(Shown, Next);
}

void TLoopTuner::RefreshOverview() {
    for (TWAVMipMap& level : Sample.MipMaps) {
        // Only blocks that hold changed frames are measured again. With blocks of 256, changes
        // from frame 1000 to a LoopEnd of 2000 touch blocks 3 to 7.
        const int size = level.BlockSize, end = std::min(LoopEnd / size + 1, int(level.Minimums.size()));
        for (int i = (LoopStart + FirstChanged) / size; i < end; ++i) {
            TMinMax pair;
            Sample.GetBlockMinMax(i * size, size, level.ChannelMode, pair);
            level.Minimums[size_t(i)] = pair.Min;
            level.Maximums[size_t(i)] = pair.Max;
        }
    }
}

void TLoopTuner::Restore() {
    // Show writes only after the exchange, so the data in Other is still the original and swapping
    // is enough. If nothing was exchanged though it was needed, the sample was never changed.
    if (IsExchanged)
        ExchangeData();
    else if (!NeedsExchange)
        PutBack();
    Sample.Loop = OldLoop;
    Sample.Changed(false);
}
