// Times and levels as the user reads them, and the places that they snap to.
#include <algorithm>
#include <cmath>

#include "editor/EditorParts.h"

// Writes times and levels as text and moves times to the places they snap to. Texts go through
// ValueText, which limits the value, asks the OnGetValueHint handler first and falls back on
// AxisText. SnapTime chooses by SnapKind between steps of a fixed size, zero crossings and,
// through SnapToRegions, the edges of regions. A new time format reaches the axis through
// ApplyTimeFormat.
void TMEnvEditor::TFSMenuClick(TObject* sender) {
    SetTimeFormat(int(static_cast<TComponent*>(sender)->Tag));
}

void TMEnvEditor::SetTimeFormat(int format) {
    TimeFormat = format;
    ApplyTimeFormat();
    UpdateTimeBase();
    { const TEditorEdit edit(*this, MEUpdate_Selection); }
    NotifyHost(TMEHostEvent::ViewOptions);
}

int TMEnvEditor::EffectiveTimeFormat() const {
    // A negative format means automatic: 2 (bars and beats) in tempo mode, otherwise 1
    // (milliseconds).
    return TimeFormat >= 0 ? TimeFormat : TempoMode ? 2 : 1;
}

void TMEnvEditor::ApplyTimeFormat() {
    constexpr TValueFormat formats[] = {TValueFormat::Samples, TValueFormat::Milliseconds, TValueFormat::BarBeatTick};
    SetLayer(axTime, 1, formats[std::min(EffectiveTimeFormat(), 2)], 0.0625, 4, 0, 0);
}

String TMEnvEditor::ValueText(TAxisIndex axis, double value, bool isLength) {
    // The inner max keeps the upper bound from falling below the lower one, which std::clamp does
    // not allow.
    value = std::clamp(value, 0.0, axis == axTime ? std::max(TotalTime, 0.0) : 1.0);
    String text;
    // The handler gets the level from 0 to 1, before it is made bipolar below, and its text wins
    // unless it is empty.
    if (OnGetValueHint) OnGetValueHint(this, value, axis, text);
    if (!text.empty()) return text;
    // Maps 0 to 1 onto -1 to 1: 0.25 is shown as -0.5.
    if (axis == axLevel && BipolarLevels) value = 2 * value - 1;
    return AxisText(axis, value, isLength);
}

String TMEnvEditor::PointText(const String& prefix, double time, double level) {
    const String timeText = ValueText(axTime, time);
    // An empty time text leaves the whole text empty, without a lone level.
    return timeText.empty() ? timeText : L"^^" + ValueText(axLevel, level) + L"^" + prefix + timeText;
}

// ---- Snapping

double TMEnvEditor::SnapTime(double time, TShiftState shift) {
    if (!IsSnapActive(shift) || !Axes[axTime].Snappable) return time;
    // The other kinds work on a sample, so without one the setting itself goes back to the grid.
    if (!Sample && SnapKind != 0) SetSnapKind(0);
    const auto toStep = [time](double step, double offset) {
        // With a step of 0.25 and an offset of 0.1, 0.7 is 2.4 steps, rounds to 2 and gives 0.6. A
        // step that is 0 or not finite leaves the time as it is.
        return step > 0 && std::isfinite(step) ? std::nearbyint((time - offset) / step) * step + offset : time;
    };
    switch (SnapKind) {
        case 1:
            return SnapToRegions(time);
        case 2:
            return toStep(SamplesToTime(1), Axes[axTime].GridOffset);
        case 3: {
            int frame = Round(std::clamp(TimeToSamples(time), 0.0, 2147483646.0));
            // The two ends of the sample stay where they are, so that they can be reached exactly.
            if (frame > 0 && frame < Sample->Length) frame = Sample->SnapToZeroCrossing(frame);
            return SamplesToTime(frame);
        }
        case 4:
            return toStep(SamplesToTime(Sample->GetRootPeriod()), 0);
        default:
            return toStep(Axes[axTime].GridStep, Axes[axTime].GridOffset);
    }
}

// To the nearest edge within twelve pixels; the loop and the ends of the sample count, too.
double TMEnvEditor::SnapToRegions(double time) const {
    const int dragged = Mouse->DraggedRegion();
    if (dragged != NoRegion && Slide) return time;
    // Begins with the nearer end of the sample, which the edges of the regions must then beat.
    double best = std::fabs(time - TotalTime) < std::fabs(time) ? TotalTime : 0;
    const auto offer = [&](double edge) {
        if (std::fabs(time - edge) < std::fabs(time - best)) best = edge;
    };
    for (int i = Sample->RegionCount() - 1; i >= LoopIndex; i--) {
        const TWAVRegion& region = *Sample->GetRegion(i);
        // A dragged region would otherwise snap to its own old edges. A negative start marks a
        // place that is not set.
        if (i == dragged || region.SampleStart < 0) continue;
        offer(SamplesToTime(region.SampleStart));
        // SampleEnd is the last frame inside, so the edge lies one further. Markers have no second
        // edge.
        if (!region.IsMarker()) offer(SamplesToTime(double(region.SampleEnd) + 1));
    }
    return std::fabs(time - best) * PixelsPerTime <= 12 ? best : time;
}
