#include "editor/EditorMouse.h"

int TEditorMouse::DraggedRegion() const {
    return DragState == DraggingRegion || DragState == DraggingRegionClosely ? HotRegion : NoRegion;
}
void TEditorMouse::EnvVisualMouseDown(TObject*, TMouseButton, TShiftState, int, int) {}
void TEditorMouse::EnvVisualMouseMove(TObject*, TShiftState, int, int) {}
void TEditorMouse::EnvVisualMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
void TEditorMouse::EnvVisualGesture(TObject*, const TGestureEventInfo&, bool&) {}
void TEditorMouse::HitTestRegions(int, int) {}
void TEditorMouse::HitTestPoints(int, int) {}
void TEditorMouse::UpdatePointsVisible() {}
void TEditorMouse::SetSampleTempo(double, int) {}
void TEditorMouse::NudgeCursor() {}
void TEditorMouse::UpdateAutoScroll(int, int) {}
void TEditorMouse::StopAutoScroll() {}
