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

int TEditorMouse::DraggedRegion() const {
    return IsDraggingRegion() ? HotRegion : NoRegion;
}

void TEditorMouse::EnvVisualMouseDown(TObject*, TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbX1 || button == mbX2)
        return HandOverMouseButton(Editor.EnvVisual, Editor.TimeScroller, button, shift, x, y);
    if (DragState != NotDragging || PointDragging) return;
    if (Editor.EditMode != emSample) {
        if (Editor.Envelope) PointsMouseDown(button, shift, x, y);
    } else if (Editor.Sample) {
        SampleMouseDown(button, shift, x, y);
    }
}

void TEditorMouse::EnvVisualMouseMove(TObject*, TShiftState shift, int x, int y) {
    if (DragState == Panning) return Pan(x, y);
    if (DragState == Zooming) return Zoom();
    if (Editor.EditMode != emSample) {
        if (Editor.Envelope) PointsMouseMove(shift, x, y);
    } else if (Editor.Sample) {
        SampleMouseMove(shift, x, y);
    }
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
    EndSteps(shift);
    RestPoint = NoPoint;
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
    if (const int flags = std::exchange(StepFlags, 0)) Editor.Undo->SaveUndo(StepName, flags);
}

bool TEditorMouse::IsResting(int x, int y) {
    if (RestPoint != TPoint{x, y}) RestPoint = NoPoint;
    return RestPoint != NoPoint;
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
    if (Editor.PointsVisible != Editor.Frozen) return;
    Editor.PointsVisible = !Editor.Frozen;
    Editor.Repaint();
}

void TEditorMouse::FlashFreezeBtn() {
    Editor.FreezeBtn->SetFXLit(false, true);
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
    if (!holder || holder == Editor.EnvVisual) ::NudgeCursor();
}
