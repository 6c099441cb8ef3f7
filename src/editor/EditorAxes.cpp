#include "editor/EditorAxes.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "dsp/SoundProcs_Texts.h"

// ---- Time

double TEditorAxes::TimeToSamples(double time) const {
    const TWAVSample* sample = AxisSample();
    if (!sample) return time;
    return TempoMode ? sample->BeatsToFrames(time, DefaultTempo) : sample->MsToFrames(time * 500);
}

double TEditorAxes::SamplesToTime(double frames) const {
    const TWAVSample* sample = AxisSample();
    if (!sample) return frames;
    return TempoMode ? sample->FramesToBeats(frames, DefaultTempo) : sample->FramesToMs(frames) * 0.002;
}

// ---- Pixels

// Far outside of every window, with room to add widths to it.
static int HoldPixel(int64_t pixel) {
    return int(std::clamp<int64_t>(pixel, -(1 << 28), 1 << 28));
}

int TEditorAxes::TimeToPixel(double time) const {
    return HoldPixel(Round64(std::clamp(time * PixelsPerTime, -1e18, 1e18)) - ScrollOffset);
}

int TEditorAxes::LevelToPixel(double level) const {
    return HoldPixel(Round64(std::clamp(LevelBaseRow - level * PixelsPerLevel, -1e18, 1e18)));
}

static bool SetScale(double span, int pixels, double& perPixel, double& pixelsPer) {
    const double scale = span / pixels;
    if (pixels <= 0 || !(scale > 0) || !std::isfinite(scale) || !std::isfinite(1 / scale)) return false;
    perPixel = scale;
    pixelsPer = 1 / scale;
    return true;
}

bool TEditorAxes::SetTimeScale(double span, int pixels) {
    return SetScale(span, pixels, TimePerPixel, PixelsPerTime);
}
bool TEditorAxes::SetLevelScale(double span, int rows) {
    return SetScale(span, rows, LevelPerPixel, PixelsPerLevel);
}

// ---- Grid

void TEditorAxes::SetGridUnits(int divisor) {
    TEditorAxis& axis = Axes[axTime];
    if (axis.Kind != 1) return;
    if (TempoMode) {
        axis.BeatLength = 1;
        axis.BarLength = StepsPerBar / StepsPerBeat;
        axis.FineStep = 1.0 / StepsPerBeat;
    } else {
        axis.BeatLength = 2;  // a second
        axis.BarLength = 0;
        axis.FineStep = axis.BeatLength / 10;
    }
    if (divisor >= 1) axis.FineStep /= divisor;
}

// By how many fine steps the grid goes: so many that its lines lie far enough apart, and that they fall together with
// those of beats and bars.
static int64_t FindMultiplier(int64_t beats, int64_t bars, double stepPixels, double leastPixels) {
    const int64_t most = std::max(beats, bars);
    if (most <= 0 || !(stepPixels > 0)) return 0;
    const auto isWide = [&](int64_t k) { return stepPixels * double(k) >= leastPixels; };
    const auto fits = [](int64_t count, int64_t k) { return count % k == 0 || k % count == 0; };
    const auto isGood = [&](int64_t k) {
        return isWide(k) && fits(std::max<int64_t>(beats, 1), k) && fits(std::max<int64_t>(bars, 1), k);
    };
    if (isGood(most)) {
        int64_t k = 1;
        while (!isGood(k)) k++;
        return k;
    }
    constexpr int64_t limit = int64_t(1) << 40;
    int64_t k = most;
    while (k < limit && !isGood(k)) k *= 2;
    if (k < limit) return k;
    k = most;  // bars that aren't whole beats have no common lines
    while (k < limit && !isWide(k)) k *= 2;
    return k;
}

static double ValidStep(double step) {
    return step > 0 ? step : 65536;
}

static int LineStrength(double pixels) {
    return std::min(80, Round(32 * (std::log2(std::max(1.0, pixels)) - 5)));
}

void TEditorAxes::UpdateGridSteps() {
    for (const TAxisIndex index : {axTime, axLevel}) {
        TEditorAxis& axis = Axes[index];
        if (!axis.GridFlag) continue;
        const double mostSteps = 1 << 20;
        const auto count = [mostSteps](double length, double step) {
            return Round64(std::clamp(length / ValidStep(step), 0.0, mostSteps));
        };
        const double step = axis.FineStep;
        const int64_t k =
            FindMultiplier(count(axis.BeatLength, step), count(axis.BarLength, step),
                           step * (index == axTime ? PixelsPerTime : PixelsPerLevel), index == axTime ? 12 : 8);
        axis.GridStep = axis.SecondStep = ValidStep(step * double(k));
        const bool isCoarse = axis.GridFlag == 2 && k > 1;
        if (isCoarse) axis.GridStep = axis.SecondStep = ValidStep(axis.BeatLength);
        axis.BeatSubdivision = int(std::max<int64_t>(1, count(axis.BeatLength, axis.GridStep)));
        axis.BarSubdivision = axis.BarLength != 0 ? int(std::max<int64_t>(1, count(axis.BarLength, axis.GridStep))) : 0;
        if (isCoarse) axis.GridStep = ValidStep(axis.FineStep);
        if (index == axTime) {
            axis.BeatStrength = LineStrength(TimeToPixelLength(axis.BeatLength));
            axis.BarStrength = LineStrength(TimeToPixelLength(axis.BarLength));
        }
    }
}

double TEditorAxes::SnapToAxisStep(TAxisIndex axis, double value) const {
    const TEditorAxis& a = Axes[axis];
    return a.Snappable ? std::nearbyint(value / a.GridStep) * a.GridStep : value;
}

// ---- Texts

String TEditorAxes::BarBeatTickText(double beats, bool isLength) const {
    const TEditorAxis& axis = Axes[axTime];
    const double size = std::min(std::fabs(beats), 1e15);
    const int64_t beatsPerBar = axis.BeatLength > 0 ? std::max(1, Round(axis.BarLength / axis.BeatLength)) : 1;
    const auto whole = int64_t(size);
    const auto tick = int64_t((size - double(whole)) * TicksPerBeat);
    const int first = isLength ? 0 : 1;
    return (beats < 0 ? L"-" : L"") + PadInt(whole / beatsPerBar + first, 3, L'0') + L":" +
           PadInt(whole % beatsPerBar + first, 2, L'0') + L":" + PadInt(tick, 3, L'0');
}

String NoteText(int note) {
    return NoteNames[size_t(note + 1200) % 12] + IntToStr((note + 1200) / 12 - 100);
}

static String FrequencyText(double frequency, double sampleRate) {
    if (!(frequency > 0)) return L"DC";
    if (frequency >= sampleRate * 0.5) return L"Above Nyquist";
    const int note = Round(std::log2(frequency / 440) * 12 + 57);
    return (note > 11 ? NoteText(note) + L" / " : L"") + IntToStr(Round(frequency)) + L"Hz";
}

String TEditorAxes::AxisText(TAxisIndex index, double value, bool isLength) const {
    const TEditorAxis& axis = Axes[index];
    const TWAVSample* sample = AxisSample();
    const auto timeText = [&] {
        const double time = index == axTime ? value : value * TotalTime;
        return TempoMode ? BarBeatTickText(time - axis.GridOffset, isLength) : FormatTimeText(time / 2);
    };
    switch (axis.ValueFormat) {
        case TValueFormat::Percent:
            return PercentToText(float(value));
        case TValueFormat::Number:
            return FloatToStrF(value, 2);
        case TValueFormat::Time:
            return timeText();
        case TValueFormat::Note: {
            const double range = index == axTime ? TotalTime : 1;
            return NoteText(int(std::clamp(value * range / std::max(axis.SecondStep, 0.0001), -1200.0, 1e6)));
        }
        case TValueFormat::Samples:
            return sample ? IntToStr(Round64(TimeToSamples(value))) : String();
        case TValueFormat::Decibels:
            return GainToText(float(value));
        case TValueFormat::DoubledDecibels:
            return GainToText(float(value * 2));
        case TValueFormat::Frequency:
            if (!sample) return {};
            return FrequencyText(SpectrumFrequency((value + 1) * 0.5) * sample->SampleRate * 0.5, sample->SampleRate);
        case TValueFormat::Pan:
            return PanToText(float(value));
        case TValueFormat::TimeAndPercent:
            return timeText() + L" - " + PercentToText(float(value));
        case TValueFormat::Milliseconds:
            return sample ? FormatTimeText(sample->FramesToMs(TimeToSamples(value)) / 1000) : String();
        case TValueFormat::BarBeatTick:
            return sample ? BarBeatTickText(sample->FramesToBeats(TimeToSamples(value), DefaultTempo), isLength)
                          : String();
    }
    return {};
}
