// The part of times and levels that the view shows. The scroll bars own it; here it becomes pixels.
#include <algorithm>
#include <cmath>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"

// A glide that has come within a pixel of its end is there.
static void StopWhenArrived(TQuickScroller& bar, int pixels) {
    // Pixels per unit at the scale shown now, so that both ends are compared in whole pixels.
    // Callers have checked that the shown length is above 0.
    const double perUnit = pixels / bar.GetShownSelLength();
    const auto pixel = [&](double value) { return Round64(value * perUnit); };
    // The start must round to the same pixel and the final length must fill the width. At 800
    // pixels and a shown length of 10, a final length of 10.005 gives 800.4 and counts as arrived;
    // 10.01 gives 800.8, rounds to 801 and glides on.
    if (pixel(bar.GetShownPosition()) == pixel(bar.Position()) && pixel(bar.SelLength()) == pixels)
        bar.StopSmoothing(false);
}

// Turns the bar's shown range, which may still be gliding, into scale and offset. A new scale
// repaints the whole view; with the same scale the picture is only shifted.
void TMEnvEditor::TimeScrollerChange(TObject*) {
    int width = EnvVisual->Width() - ViewMargins.Left - ViewMargins.Right;
    // The scale comes from a division, so width and length must be above 0. Written as a negation,
    // the test turns NaN away, too.
    if (width <= 0 || !(TimeScroller->GetShownSelLength() > 0)) return;
    StopWhenArrived(*TimeScroller, width);
    // The last point of a curve of fixed length lies on the last pixel.
    if (!Sample && Envelope && Envelope->FixedLength != TCustomMEnvelope::NoFixedLength) width--;

    const double oldScale = TimePerPixel;
    if (!SetTimeScale(TimeScroller->GetShownSelLength(), width)) return;
    const bool isZoomed = TimePerPixel != oldScale;
    if (isZoomed) {
        // Draft quality lasts until TimeScrollerRelease ends it.
        if (IsScrollerHeld()) SetDraftSpectrum(true);
        UpdateGridSteps();
        // A line is an eighth of the visible time and a page is half of it, so both must follow
        // each new scale.
        TimeScroller->SetLineSize(width * TimePerPixel / 8);
        TimeScroller->SetPageSize(width * TimePerPixel / 2);
        if (Sample) SamplesPerPixel = TimePerPixel / SamplesToTime(1);
        UpdateScrollRanges();
        EnvVisual->Invalidate();
    }
    const int64_t oldOffset = ScrollOffset;
    // The bar's position belongs to the first pixel after the left margin. With a margin of 10
    // pixels at 0.01 per pixel, the view starts 0.1 earlier.
    ViewStartTime = TimeScroller->GetShownPosition() - ViewMargins.Left * TimePerPixel;
    // The clamp keeps the value inside the range of int64_t, and the difference of two such
    // offsets fits as well.
    ScrollOffset = Round64(std::clamp(ViewStartTime * PixelsPerTime, -1e18, 1e18));
    // After a zoom everything is invalidated already, and shifting old pixels of another scale
    // would be wrong.
    if (isZoomed || ScrollOffset == oldOffset) return;
    // Positive when the view goes back in time, which moves the picture to the right. A shift by
    // the full width already replaces everything, so the clamp loses nothing and the value fits an
    // int.
    const int64_t moved = std::clamp<int64_t>(oldOffset - ScrollOffset, -EnvVisual->Width(), EnvVisual->Width());
    ScrollControlArea(this, EnvVisual->BoundsRect(), int(moved), 0, OnPaintGrid ? sfInvalidate : 0);
    if (Mouse->DragState != TuningTempo) Mouse->NudgeCursor();
}

// By its own surface, its handle or an arrow. Whoever took the mouse may be gone: its address alone counts.
bool TMEnvEditor::IsScrollerHeld() const {
    if (!QuickCaptureControl) return false;
    return QuickCaptureControl == TimeScroller ||
           std::ranges::find(TimeScroller->GraphicControls(), QuickCaptureControl) !=
               TimeScroller->GraphicControls().end();
}

// Ends the draft that TimeScrollerChange began while the bar was held; SetDraftSpectrum then
// repaints if a spectrum is shown.
void TMEnvEditor::TimeScrollerRelease(TObject*) {
    SetDraftSpectrum(false);
}

// The level bar's values are negative levels, so that it counts downwards.
void TMEnvEditor::LevelScrollerChange(TObject*) {
    const int height = EnvVisual->Height() - ViewMargins.Top - ViewMargins.Bottom;
    if (height <= 0 || !(LevelScroller->GetShownSelLength() > 0)) return;
    StopWhenArrived(*LevelScroller, height);
    // One less than the height, so that the two ends of the range lie on the first and the last
    // row: 200 rows have 199 steps between them.
    if (!SetLevelScale(LevelScroller->GetShownSelLength(), height - 1)) return;
    // The sign turns the bar's value back into a level, and the top margin shows levels above it.
    // A position of -1 puts level 1 just below the margin.
    LevelViewStart = -LevelScroller->GetShownPosition() + ViewMargins.Top * LevelPerPixel;
    // The row of level 0, counted from the top of the view: a start at level 1.1 with 200 pixels
    // per level gives 220.
    LevelBaseRow = LevelViewStart * PixelsPerLevel;
    UpdateGridSteps();
    LevelScroller->SetLineSize((height - 1) * LevelPerPixel / 8);
    LevelScroller->SetPageSize((height - 1) * LevelPerPixel / 2);
    // Levels have no shortcut like the one for times: each change repaints in full.
    EnvVisual->Invalidate();
    Mouse->NudgeCursor();
}

// Works out the level view again from the bar's present values. The handler does not use its
// sender, so null will do.
void TMEnvEditor::UpdateLevelView() {
    LevelScrollerChange(nullptr);
}

// Touches the bar only where something differs, as new limits can change the view and lead back
// here. Min and max bound the range, shortest bounds the zoom, and the move range may be narrower
// than the limits.
static void SetLimits(TQuickScroller& bar, double min, double max, double shortest, double moveMin, double moveMax) {
    if (bar.Min() != min || bar.Max() != max || bar.SelMin() != shortest) bar.SetLimits(min, max, shortest);
    if (bar.MoveMin() != moveMin || bar.MoveMax() != moveMax) bar.SetMoveRange(moveMin, moveMax);
}

void TMEnvEditor::UpdateScrollRanges() {
    if (Width() <= 0 || IsUpdatingRanges) return;
    IsUpdatingRanges = true;  // new limits may change the view, which asks for new limits
    if (Sample) {
        // The closest zoom gives one sample about 16 pixels: at a width of 800, the shortest range
        // is 50 samples.
        SetLimits(*TimeScroller, 0, TotalTime, Width() * SamplesToTime(1) / 16, 0, TotalTime);
        SetLimits(*LevelScroller, -1, 0, MinLevelSpan, -1, 0);
    } else if (Envelope) {
        constexpr double endless = 7200;
        const double last = Envelope->TotalLength() + (EditMode == emLFO);
        const bool isFixed = Envelope->FixedLength != TCustomMEnvelope::NoFixedLength;
        const double max = isFixed ? Envelope->FixedLength : endless;
        // The shortest range may not exceed the whole one, hence the min. Without a fixed length,
        // scrolling ends a little after the curve: a last time of 10 gives 12.5, and 0.5 gives 2,
        // but no more than max.
        SetLimits(*TimeScroller, 0, max, std::min(Axes[axTime].FineStep, max), 0,
                  isFixed ? max : std::min(max, std::max({last * 1.25, last + 1, 2.0})));
        // An unbounded envelope may be zoomed out to the endless limit, while its move range stays
        // at levels 0 to 1.
        const bool isBounded = Envelope->MaxValue < TCustomMEnvelope::NoFixedLength;
        const double top = isBounded ? Envelope->MaxValue : endless;
        SetLimits(*LevelScroller, -top, 0, std::min(top, MinLevelSpan), isBounded ? -top : -1, 0);
    }
    IsUpdatingRanges = false;
    // The view is worked out once more with the new limits. TimeScrollerChange may call this
    // method again, and IsShowingTimes stops the two from calling each other without end.
    if (TimeScroller->SelLength() > 0 && !IsShowingTimes) {
        IsShowingTimes = true;
        TimeScrollerChange(nullptr);
        IsShowingTimes = false;
    }
}

void TMEnvEditor::RefreshView() {
    UpdateTimeRange();
    UpdateScrollRanges();
    Repaint();
}

void TMEnvEditor::Repaint() {
    if (!EditVolSel) return;  // not built yet
    EnvVisual->Invalidate();
    if (Sample) TimeScroller->Invalidate();
}

// ---- Zooming

void TMEnvEditor::ZoomTo(double a, double b) {
    // An end of -1 asks for everything up to MoveMax, not Max, so an envelope of open length shows
    // its curve with some room and not the endless range.
    if (b == -1) a = TimeScroller->Min(), b = TimeScroller->MoveMax();
    TimeScroller->SetSelRange(a, b);
}

void TMEnvEditor::ZoomLevelTo(double a, double b) {
    if (a == -1) return LevelScroller->SetSelRange(LevelScroller->MoveMin(), LevelScroller->MoveMax());
    // Levels are negated for the bar: 0.8 and 0.2 become -0.8 and -0.2, which rise if a is the
    // upper level.
    LevelScroller->SetSelRange(-a, -b);
}

void TMEnvEditor::ZoomToEnvelope() {
    if (Sample || !Envelope || UsesTimeScroller) return;
    // At least 2, since the next line divides by width - 1. A width of 500 stretches a total of 10
    // to about 10.02.
    const double width = std::max(EnvVisual->Width(), 2);
    ZoomTo(0, TotalTime * width / (width - 1));
}

void TMEnvEditor::ResetZoom() {
    if (UsesTimeScroller)
        ZoomTo(-1, -1);
    else
        ZoomToEnvelope();
    // Must follow the zoom, as it is the glide just begun that has to end here.
    TimeScroller->StopSmoothing(true);
    ZoomLevelTo(-1, -1);
    LevelScroller->StopSmoothing(true);
}
