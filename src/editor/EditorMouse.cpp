// Which gesture a press begins, and how all of them end.
#include "editor/EditorMouse.h"

#include <cmath>
#include <utility>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/VistaUtil.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "ui/EndlessDrag.h"
#include "vcl/Application.h"

// HotRegion also follows the mouse when nothing is held, so it counts as dragged only while
// DragState says so.
int TEditorMouse::DraggedRegion() const {
    return IsDraggingRegion() ? HotRegion : NoRegion;
}

void TEditorMouse::EnvVisualMouseDown(TObject*, TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbX1 || button == mbX2)
        return HandOverMouseButton(Editor.EnvVisual, Editor.TimeScroller, button, shift, x, y);
    // A second button pressed during a gesture is ignored, which keeps the anchors and Held of the
    // first.
    if (DragState != NotDragging || PointDragging) return;
    // The editor may be gone once the handlers below return, so Held is written only if this
    // reference still finds it.
    const TWeakRef editor(&Editor);
    if (Editor.EditMode != emSample) {
        if (Editor.Envelope) PointsMouseDown(button, shift, x, y);
    } else if (Editor.Sample) {
        SampleMouseDown(button, shift, x, y);
    }
    if (editor) Held = HeldValues();  // a menu may have been open
}

void TEditorMouse::EnvVisualMouseMove(TObject*, TShiftState shift, int x, int y) {
    if (DragState == Panning) return Pan(x, y);
    if (DragState == Zooming) return Zoom();
    // With nothing held both lists are empty and equal, so plain hovering passes. If the held
    // values were changed from outside, the gesture ends here as a release would end it.
    if (!StillHolds()) return EnvVisualMouseUp(nullptr, mbLeft, shift, x, y);
    if (Editor.EditMode != emSample) {
        if (Editor.Envelope) PointsMouseMove(shift, x, y);
    } else if (Editor.Sample) {
        SampleMouseMove(shift, x, y);
    }
    // Taken after the move's own changes, or the next move would mistake them for somebody else's.
    Held = HeldValues();
}

void TEditorMouse::EnvVisualMouseUp(TObject*, TMouseButton, TShiftState shift, int x, int y) {
    ReleaseQuickCapture(Editor.EnvVisual);
    const bool isDragging = DragState != NotDragging || PointDragging;
    if (isDragging && IsEndlessDragging()) {
        if (PointDragging && HotKind == HotIsTension && HasHotPoint()) {  // it has moved with the curve
            Editor.EnvVisual->Update();
            const std::span points = Editor.Painter->VisPoints();
            if (size_t(HotPoint) < points.size() && points[size_t(HotPoint)].HandleX != TMEnvVisPoint::Hidden)
                EndlessDragStart =
                    ToPhysical({Round(points[size_t(HotPoint)].HandleX), Round(points[size_t(HotPoint)].HandleY)});
        }
        EndEndlessDrag();
    }
    // This has to come before Held and StepFlags are reset, since the comparison reads both.
    if (StillHolds()) EndSteps(shift);
    Held.clear();
    RestPoint = NoPoint;
    // Drops a step that was begun but never stored, so a press without a change adds nothing to
    // the history.
    StepFlags = 0;
    if (isDragging) UpdatePointsVisible();
    if (PointDragging) {
        Editor.CurrentTension = std::clamp(Editor.CurrentTension, -1.0f, 1.0f);
        PointDragging = false;
        Editor.Repaint();
        Editor.View->UpdateScrollRanges();
        StopAutoScroll();
    }
    if (DragState != NotDragging) {
        // DragState is cleared first, so whatever is called from here on finds the gesture over;
        // the local copy tells which one it was.
        const int state = std::exchange(DragState, NotDragging);
        StopAutoScroll();
        if (state == Selecting) {
            const TEditorEdit edit(Editor, MEUpdate_Selection, false);  // what plays goes there now
        }
        if (std::exchange(RegionsChanged, false)) Editor.NotifyHost(TMEHostEvent::Regions);
        if (state == DraggingRegionClosely) Editor.View->ZoomTo(SavedViewStart, SavedViewEnd);
        if (state != Selecting && state != Panning && state != MovingSelection) Editor.EnvVisual->Invalidate();
        SetCursorBelow(x, y);
    }
    Editor.View->SetDraftSpectrum(false);
}

// ---- The gesture's step of the history

void TEditorMouse::BeginStep(const String& name, int flags) {
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    StepName = name;
    StepFlags = flags;
}

void TEditorMouse::StoreStep() {
    // Taking the flags leaves 0 behind, so only the first call of a gesture saves and later moves
    // can call this freely.
    if (const int flags = std::exchange(StepFlags, 0)) Editor.Undo->SaveUndo(StepName, flags);
}

bool TEditorMouse::IsResting(int x, int y) {
    // Leaving the spot is final: resting at (10, 20), a move to (11, 20) clears it, and coming
    // back to (10, 20) no longer counts.
    if (RestPoint != TPoint{x, y}) RestPoint = NoPoint;
    return RestPoint != NoPoint;
}

// ---- What the gesture holds

std::vector<double> TEditorMouse::HeldValues() const {
    // Once its step is undone, nothing would lead back from where it goes on to.
    const double undone = StepFlags ? 0 : Editor.Undo->UndoPos();
    // A held point comes before DragState. Its list has two values and three per point, so four
    // points give 14, and adding or removing one shows in the length alone.
    if (PointDragging && Editor.Envelope) {
        std::vector values = {undone, double(Editor.AmpMapIndex)};
        for (const TMEnvPoint& point : Editor.Envelope->Points)
            values.insert(values.end(), {point.Delta, point.Value, point.Tension});
        return values;
    }
    if (!Editor.Sample) return {};
    const TWAVSample& sample = *Editor.Sample;
    switch (DragState) {
        case Selecting:
        case MovingSelection:
            // The undo position is left out: an undo that keeps the selection and length does not
            // end these gestures.
            return {Editor.SelStart, Editor.SelEnd, double(sample.Length)};
        case DraggingRegion:
        case DraggingRegionClosely:
            // An empty list differs from the three values held, so a region that has vanished
            // fails the comparison.
            if (!sample.IsRegionIndexValid(HotRegion)) return {};
            return {undone, double(sample.GetRegion(HotRegion)->SampleStart),
                    double(sample.GetRegion(HotRegion)->SampleEnd)};
        case TuningTempo:
            return {sample.Tempo, Editor.View->Axes[axTime].GridOffset};
        default:
            return {};
    }
}

// More than a query: it may move HotRegion to the index where the dragged region now stands. If
// region 3 spans 1000 to 2000 and one before it goes, the search finds those bounds at 2.
// HeldValues reads HotRegion, which is why the loop counts with the member itself.
bool TEditorMouse::StillHolds() {
    if (HeldValues() == Held) return true;
    if (!IsDraggingRegion() || !Editor.Sample || HotRegion == LoopIndex) return false;
    // Others may have come or gone before it.
    for (HotRegion = Editor.Sample->RegionCount() - 1; HotRegion >= 0; HotRegion--)
        if (HeldValues() == Held) return true;
    HotRegion = NoRegion;
    return false;
}

void TEditorMouse::SetCursorBelow(int x, int y) {
    if (Editor.Frozen)
        Editor.EnvVisual->SetCursor(crCross);
    else if (Editor.EditMode == emSample)
        HitTestRegions(x, y);
    else
        HitTestPoints(x, y);
}

void TEditorMouse::UpdatePointsVisible() {
    // The two flags should be opposites, so equal ones mean the points are out of date.
    if (Editor.PointsVisible != Editor.Frozen) return;
    Editor.PointsVisible = !Editor.Frozen;
    Editor.Repaint();
}

void TEditorMouse::FlashFreezeBtn() {
    Editor.FreezeBtn->ToggleLight();
}

// ---- The pointer

TPoint TEditorMouse::ToPhysical(TPoint p) const {
    p = Editor.EnvVisual->ClientToScreen(p);
    TopWindowLogicalToPhysical(Editor.EnvVisual, p);
    return p;
}

void TEditorMouse::PlacePointer(TPoint p) {
    p = ToPhysical(p);
    (WinApiEntries.SetPhysicalCursorPos ? WinApiEntries.SetPhysicalCursorPos : SetCursorPos)(p.X, p.Y);
}

void TEditorMouse::NudgeCursor() {
    const TControl* const holder = GetCaptureControl();
    // While another control has the capture the cursor is left to it. Without the :: this method
    // would call itself.
    if (!holder || holder == Editor.EnvVisual) ::NudgeCursor();
}
