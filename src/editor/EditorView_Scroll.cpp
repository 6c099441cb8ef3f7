// The part of times and levels that the view shows. The scroll bars own it; here it becomes pixels.
#include <algorithm>
#include <cmath>
#include <utility>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"

// A glide that has come within a pixel of its end is there.
static void StopWhenArrived(TQuickScroller& bar, int pixels) {
    const double perUnit = pixels / bar.GetShownSelLength();
    const auto pixel = [&](double value) { return Round64(value * perUnit); };
    if (pixel(bar.GetShownPosition()) == pixel(bar.Position()) && pixel(bar.SelLength()) == pixels)
        bar.StopSmoothing(false);
}

void TEditorView::TimeScrollerChange(TObject*) {
    int width = Editor.EnvVisual->Width() - ViewMargins.Left - ViewMargins.Right;
    if (width <= 0 || !(Editor.TimeScroller->GetShownSelLength() > 0)) return;
    StopWhenArrived(*Editor.TimeScroller, width);
    // The last point of a curve of fixed length lies on the last pixel.
    if (!Editor.Sample && Editor.Envelope && Editor.Envelope->FixedLength != TCustomMEnvelope::NoFixedLength) width--;

    const double oldScale = TimePerPixel;
    if (!SetTimeScale(Editor.TimeScroller->GetShownSelLength(), width)) return;
    const bool isZoomed = TimePerPixel != oldScale;
    if (isZoomed) {
        if (IsMouseHeldBy(*Editor.TimeScroller)) SetDraftSpectrum(true);
        UpdateGridSteps();
        Editor.TimeScroller->SetLineSize(width * TimePerPixel / 8);
        Editor.TimeScroller->SetPageSize(width * TimePerPixel / 2);
        if (Editor.Sample) SamplesPerPixel = TimePerPixel / SamplesToTime(1);
        UpdateScrollRanges();
        Editor.EnvVisual->Invalidate();
    }
    const int64_t oldOffset = ScrollOffset;
    ViewStartTime = Editor.TimeScroller->GetShownPosition() - ViewMargins.Left * TimePerPixel;
    ScrollOffset = Round64(std::clamp(ViewStartTime * PixelsPerTime, -1e18, 1e18));
    if (isZoomed || ScrollOffset == oldOffset) return;
    const int64_t moved =
        std::clamp<int64_t>(oldOffset - ScrollOffset, -Editor.EnvVisual->Width(), Editor.EnvVisual->Width());
    ScrollControlArea(&Editor, Editor.EnvVisual->BoundsRect(), int(moved), 0,
                      Editor.OnPaintGrid ? sfInvalidate : sfKeepUpdates, Editor.EnvVisual);
    if (Editor.Mouse->DragState != TuningTempo) Editor.Mouse->NudgeCursor();
}

// By the control itself or one inside it. Whoever took the quick capture may be gone: its address alone counts.
bool IsMouseHeldBy(const TWinControl& control) {
    for (const TControl* holder = GetCaptureControl(); holder; holder = holder->Parent())
        if (holder == &control) return true;
    if (!QuickCaptureControl) return false;
    return QuickCaptureControl == &control ||
           std::ranges::find(control.GraphicControls(), QuickCaptureControl) != control.GraphicControls().end() ||
           std::ranges::any_of(control.WinControls(), [](const TWinControl* each) { return IsMouseHeldBy(*each); });
}

void TEditorView::TimeScrollerRelease(TObject*) {
    SetDraftSpectrum(false);
}

// The level bar's values are negative levels, so that it counts downwards.
void TEditorView::LevelScrollerChange(TObject*) {
    const int height = Editor.EnvVisual->Height() - ViewMargins.Top - ViewMargins.Bottom;
    if (height <= 0 || !(Editor.LevelScroller->GetShownSelLength() > 0)) return;
    StopWhenArrived(*Editor.LevelScroller, height);
    const double oldRow = LevelBaseRow, oldScale = PixelsPerLevel;
    if (!SetLevelScale(Editor.LevelScroller->GetShownSelLength(), height - 1)) return;
    LevelViewStart = -Editor.LevelScroller->GetShownPosition() + ViewMargins.Top * LevelPerPixel;
    LevelBaseRow = LevelViewStart * PixelsPerLevel;
    UpdateGridSteps();
    Editor.LevelScroller->SetLineSize((height - 1) * LevelPerPixel / 8);
    Editor.LevelScroller->SetPageSize((height - 1) * LevelPerPixel / 2);
    Editor.EnvVisual->Invalidate();
    if (LevelBaseRow != oldRow || PixelsPerLevel != oldScale) Editor.Mouse->NudgeCursor();
}

void TEditorView::UpdateLevelView() {
    LevelScrollerChange(nullptr);
}

static void SetLimits(TQuickScroller& bar, double min, double max, double shortest, double moveMin, double moveMax) {
    if (bar.Min() != min || bar.Max() != max || bar.SelMin() != shortest) bar.SetLimits(min, max, shortest);
    if (bar.MoveMin() != moveMin || bar.MoveMax() != moveMax) bar.SetMoveRange(moveMin, moveMax);
}

void TEditorView::UpdateScrollRanges() {
    if (Editor.Width() <= 0 || IsUpdatingRanges) return;
    IsUpdatingRanges = true;  // new limits may change the view, which asks for new limits
    const TQuickScroller& times = *Editor.TimeScroller;
    // Who sees all of a sample also sees what an edit adds to it.
    const bool growsInView = Editor.Sample && TotalTime > times.Max() && times.Position() <= TimePerPixel &&
                             times.Position() + times.SelLength() >= times.Max() - TimePerPixel;
    if (Editor.Sample) {
        // Who has zoomed in goes on seeing as much when the sample becomes shorter.
        if (TotalTime < times.Max())
            Editor.TimeScroller->ScrollTo(std::min(times.Position(), TotalTime - times.SelLength()), false, 0);
        SetLimits(*Editor.TimeScroller, 0, TotalTime, Editor.Width() * SamplesToTime(1) / 16, 0, TotalTime);
        SetLimits(*Editor.LevelScroller, -1, 0, MinLevelSpan, -1, 0);
    } else if (Editor.Envelope) {
        constexpr double endless = 7200;
        const double last = Editor.Envelope->TotalLength() + (Editor.EditMode == emLFO);
        const bool isFixed = Editor.Envelope->FixedLength != TCustomMEnvelope::NoFixedLength;
        const double max = isFixed ? Editor.Envelope->FixedLength : endless;
        SetLimits(*Editor.TimeScroller, 0, max, std::min(Axes[axTime].FineStep, max), 0,
                  isFixed ? max : std::min(max, std::max({last * 1.25, last + 1, 2.0})));
        const bool isBounded = Editor.Envelope->MaxValue < TCustomMEnvelope::NoFixedLength;
        const double top = isBounded ? Editor.Envelope->MaxValue : endless;
        SetLimits(*Editor.LevelScroller, -top, 0, std::min(top, MinLevelSpan), isBounded ? -top : -1, 0);
    }
    IsUpdatingRanges = false;
    if (growsInView) ZoomTo(-1, -1);
    if (std::exchange(IsFilled, false)) {
        ZoomTo(-1, -1);
        Editor.TimeScroller->StopSmoothing(true);
    }
    if (Editor.TimeScroller->SelLength() > 0 && !IsShowingTimes) {
        IsShowingTimes = true;
        TimeScrollerChange(nullptr);
        IsShowingTimes = false;
    }
}

void TEditorView::Refresh() {
    const bool wasTempoMode = TempoMode;
    UpdateTimeRange();
    if (TempoMode != wasTempoMode) UpdateTimeBase();
    UpdateScrollRanges();
    Editor.SetSelection(Editor.SelStart, Editor.SelEnd);  // what lies behind the end now would change unseen
    Editor.Repaint();
}

void TMEnvEditor::Repaint() {
    if (!EditVolSel) return;  // not built yet
    EnvVisual->Invalidate();
    if (Sample) TimeScroller->Invalidate();
}

// ---- Zooming

void TEditorView::ZoomTo(double a, double b) {
    if (b == -1) a = Editor.TimeScroller->Min(), b = Editor.TimeScroller->MoveMax();
    Editor.TimeScroller->SetSelRange(a, b);
}

void TEditorView::ZoomLevelTo(double a, double b) {
    if (a == -1)
        return Editor.LevelScroller->SetSelRange(Editor.LevelScroller->MoveMin(), Editor.LevelScroller->MoveMax());
    Editor.LevelScroller->SetSelRange(-a, -b);
}

void TEditorView::ZoomToEnvelope() {
    if (Editor.Sample || !Editor.Envelope || UsesTimeScroller) return;
    const double width = std::max(Editor.EnvVisual->Width(), 2);
    ZoomTo(0, TotalTime * width / (width - 1));
}

void TEditorView::ResetZoom() {
    if (UsesTimeScroller)
        ZoomTo(-1, -1);
    else
        ZoomToEnvelope();
    Editor.TimeScroller->StopSmoothing(true);
    ZoomLevelTo(-1, -1);
    Editor.LevelScroller->StopSmoothing(true);
}

void TEditorView::ScrollSelectionIntoView(bool force) {
    if (!Editor.HasSelection() || (!force && !Editor.Markers->CanFollow())) return;
    const double start = Editor.TimeScroller->Position(), length = Editor.TimeScroller->SelLength();
    if (Editor.SelStart < start)
        Editor.TimeScroller->ScrollTo(Editor.SelStart);
    else if (Editor.SelEnd > start + length)
        Editor.TimeScroller->ScrollTo(std::min(Editor.SelEnd - length, Editor.SelStart));
}
