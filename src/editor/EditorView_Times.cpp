// Times and levels as the user reads them, and the places that they snap to.
#include <algorithm>
#include <cmath>

#include "controls/scrolling/QuickScroller.h"
#include "editor/EditorParts.h"

// Turns times and levels into the text the user reads and the positions that edits snap to, and
// rebuilds the time axis when the shown object, the format or the host's timing changes.
// UpdateTimeBase is the hub: it renews TotalTime and TempoMode first, since the format, the grid
// and the downbeat that follow depend on them. SnapTime then works from the axis fields that
// SetLayerEx and UpdateDownbeat have filled. ChangeTimeBase wraps a change of length and carries
// lanes, selection and zoom across it.
void TEditorView::TFSMenuClick(TObject* sender) {
    SetTimeFormat(int(static_cast<TComponent*>(sender)->Tag));
}

void TEditorView::SetTimeFormat(int format) {
    Editor.TimeFormat = format;
    UpdateTimeBase();
    { const TEditorEdit edit(Editor, MEUpdate_Selection); }
    Editor.NotifyHost(TMEHostEvent::ViewOptions);
}

int TEditorView::EffectiveTimeFormat() const {
    // A negative TimeFormat means automatic: bars and beats (2) in tempo mode, otherwise
    // milliseconds (1). A format of 0 or more wins even without a tempo.
    return Editor.TimeFormat >= 0 ? Editor.TimeFormat : TempoMode ? 2 : 1;
}

void TEditorView::ApplyTimeFormat() {
    constexpr TValueFormat formats[] = {TValueFormat::Samples, TValueFormat::Milliseconds, TValueFormat::BarBeatTick};
    SetLayer(axTime, 1, formats[std::min(EffectiveTimeFormat(), 2)], 0.0625, 4, 0, 0);
}

String TEditorView::ValueText(TAxisIndex axis, double value, bool isLength) {
    value = std::clamp(value, 0.0, axis == axTime ? std::max(TotalTime, 0.0) : 1.0);
    String text;
    if (Editor.OnGetValueHint) Editor.OnGetValueHint(&Editor, value, axis, text);
    // A handler that leaves the text empty declines, and the built-in text follows. It gets levels
    // as 0 to 1, because the bipolar mapping comes later: 0.25 then reads as -0.5.
    if (!text.empty()) return text;
    if (axis == axLevel && BipolarLevels) value = 2 * value - 1;
    return AxisText(axis, value, isLength);
}

String TEditorView::PointText(const String& prefix, double time, double level) {
    const String timeText = ValueText(axTime, time);
    return timeText.empty() ? timeText : L"^^" + ValueText(axLevel, level) + L"^" + prefix + timeText;
}

// ---- Snapping

double TEditorView::SnapTime(double time, TShiftState shift) {
    if (!IsSnapActive(shift) || !Axes[axTime].Snappable) return time;
    // Kinds 1, 3 and 4 dereference the sample, so without one the choice goes back to the grid
    // before the switch reads it.
    if (!Editor.Sample && Editor.SnapKind != 0) SetSnapKind(0);
    const auto toStep = [time](double step, double offset) {
        // Rounds to whole steps counted from the offset: time 1.3 with step 0.5 and offset 0.1 is
        // 2.4 steps away, so it lands on 1.1. A step that is zero, negative or not finite leaves
        // the time alone.
        return step > 0 && std::isfinite(step) ? std::nearbyint((time - offset) / step) * step + offset : time;
    };
    switch (Editor.SnapKind) {
        case 1:
            return SnapToRegions(time);
        case 2:
            return toStep(SamplesToTime(1), Axes[axTime].GridOffset);
        case 3: {
            int frame = Round(std::clamp(TimeToSamples(time), 0.0, 2147483646.0));
            if (frame > 0 && frame < Editor.Sample->Length) frame = Editor.Sample->SnapToZeroCrossing(frame);
            return SamplesToTime(frame);
        }
        case 4:
            return toStep(SamplesToTime(Editor.Sample->GetRootPeriod()), 0);
        default:
            return toStep(Axes[axTime].GridStep, Axes[axTime].GridOffset);
    }
}

// To the nearest edge within twelve pixels; the loop and the ends of the sample count, too.
double TEditorView::SnapToRegions(double time) const {
    const int dragged = Editor.Mouse->DraggedRegion();
    if (dragged != NoRegion && Editor.Slide) return time;
    double best = std::fabs(time - TotalTime) < std::fabs(time) ? TotalTime : 0;
    const auto offer = [&](double edge) {
        if (std::fabs(time - edge) < std::fabs(time - best)) best = edge;
    };
    for (int i = Editor.Sample->RegionCount() - 1; i >= LoopIndex; i--) {
        const TWAVRegion& region = *Editor.Sample->GetRegion(i);
        // A dragged region must not be caught by its own edges.
        if (i == dragged || region.SampleStart < 0) continue;
        offer(SamplesToTime(region.SampleStart));
        // SampleEnd is the last frame inside, so the edge lies one later: a region from 100 to 199
        // offers 100 and 200.
        if (!region.IsMarker()) offer(SamplesToTime(double(region.SampleEnd) + 1));
    }
    return std::fabs(time - best) * PixelsPerTime <= 12 ? best : time;
}

// ---- Changes of tempo and rate

static void ScaleLanes(TEditVol& lanes, double factor) {
    // Lanes in state 2 need no scaling; UpdateLaneLengths resets them to the new length instead.
    if (factor == 1 || !lanes.HasMaps() || lanes.NeutralState(15) == 2) return;
    for (int i = 0; i < TEditVol::NumMaps; i++) {
        lanes.Map(i).ScaleTimes(factor);
        lanes.Map(i).Prepare();
    }
}

void TEditorView::ChangeTimeBase(const std::function<void()>& change) {
    const TQuickScroller& bar = *Editor.TimeScroller;
    // Read before the change runs, because UpdateTimeBase overwrites TotalTime. If a length of 8
    // becomes 4, the factor is 0.5 and a selection from 2 to 6 becomes 1 to 3.
    const double start = bar.Position(), end = start + bar.SelLength(), oldLength = TotalTime;
    Editor.Markers->Clear();
    change();
    UpdateTimeBase();
    const double factor = TotalTime / oldLength;
    ScaleLanes(Editor.AmpMaps, factor);
    UpdateScrollRanges();
    if (Editor.HasSelection()) Editor.SetSelection(Editor.SelStart * factor, Editor.SelEnd * factor);
    ZoomTo(start * factor, end * factor);
    Editor.TimeScroller->StopSmoothing(true);
}

// ---- What follows from the object that is shown

void TEditorView::UpdateTimeRange() {
    if (Editor.Sample) {
        TempoMode = Editor.Sample->IsLoop && Editor.Sample->Tempo >= 10 && Editor.Sample->Tempo <= 999;
        // An empty sample counts as one frame, so that ratios of lengths never divide by zero
        // here.
        TotalTime = SamplesToTime(std::max(Editor.Sample->Length, 1));
        SamplesPerPixel = TimePerPixel / SamplesToTime(1);
        // Has to come before WasEmpty takes the new state, or the step from empty to filled would
        // go unnoticed.
        IsFilled |= WasEmpty && !Editor.Sample->IsEmpty();
        WasEmpty = Editor.Sample->IsEmpty();
        UpdateLaneLengths();
    } else if (Editor.Envelope) {
        BipolarLevels = Editor.Envelope->IsBipolar();
        TempoMode = Editor.Envelope->SettingsFlags & TCustomMEnvelope::esfTempoTime;
        TotalTime = Editor.Envelope->FixedLength;
    }
    Editor.Look->LevelGradient.clear();
}

// The lanes span the sample. Drawn points stay where they are.
void TEditorView::UpdateLaneLengths() {
    // Comparing the first map is enough, as all maps are given the same length below.
    if (!Editor.AmpMaps.HasMaps() || Editor.AmpMaps.Map(0).FixedLength == TotalTime) return;
    const TEditorEdit edit(Editor, MEUpdate_Points);
    if (Editor.AmpMaps.NeutralState(15) == 2) return Editor.AmpMaps.ResetMaps(TotalTime, 15);
    for (int i = 0; i < TEditVol::NumMaps; i++) Editor.AmpMaps.Map(i).FixedLength = TotalTime;
}

void TEditorView::SetHostTimeInfo(int stepsPerBar, int stepsPerBeat, int ticksPerBeat) {
    // One bad count rejects the whole set, so the fields remain usable as divisors.
    if (stepsPerBar < 1 || stepsPerBeat < 1 || ticksPerBeat < 1) return;
    StepsPerBar = stepsPerBar;
    StepsPerBeat = stepsPerBeat;
    TicksPerBeat = ticksPerBeat;
    UpdateTimeBase();
}

void TEditorView::UpdateTimeBase() {
    UpdateTimeRange();
    if (Editor.Sample) ApplyTimeFormat();
    Editor.NotifyHost(TMEHostEvent::TimeBase);
    // The host's answer to this event is the divisor itself.
    SetGridUnits(int(Editor.NotifyHost(TMEHostEvent::GridDivisor)));
    UpdateGridSteps();
    UpdateDownbeat();
    Editor.Repaint();
    Editor.Envelopes->UpdateLFOPauses();
}

void TEditorView::UpdateDownbeat() {
    double offset = 0;
    if (Axes[axTime].Kind == 1 && TempoMode && Editor.Sample && Editor.Sample->GetDownbeatPos() != 0)
        offset = SamplesToTime(Editor.Sample->GetDownbeatPos());
    if (Axes[axTime].GridOffset == offset) return;
    Axes[axTime].GridOffset = offset;
    Editor.Repaint();
}

void TEditorView::SetLayer(int layer, int kind, TValueFormat format, double step, int subdivisions, int flag,
                           int option) {
    SetLayerEx(layer, kind, format, step, subdivisions, 0, flag, option);
}

void TEditorView::SetLayerEx(int layer, int kind, TValueFormat format, double step, int subdivisions, int bars,
                             int flag, int option) {
    TEditorAxis& axis = Axes[layer];
    axis.Kind = kind;
    axis.ValueFormat = format;
    axis.GridFlag = kind == 1 ? 1 : flag;
    axis.GridStep = axis.SecondStep = axis.FineStep = step;
    axis.BeatSubdivision = subdivisions;
    axis.BarSubdivision = bars;
    axis.BeatLength = step * subdivisions;
    axis.BarLength = step * bars;
    axis.Option = option;
    // With a step of zero SnapTime hands times back unchanged.
    axis.Snappable = step > 0;
    UpdateGridSteps();
}
