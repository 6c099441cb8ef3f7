#pragma once
// The mouse and fingers in the editor's view.
//
// A press begins a gesture, moves carry it on, and the release ends it, as does losing the mouse to somebody else. Its
// step of the history is stored when it begins. Over a sample the gestures are about the selection, regions and tempo
// (EditorMouse.cpp); where a curve is edited, about its points (EditorMouse_Points.cpp). The arithmetic stands in
// RegionDrag.h and PointEditing.h.
#include "editor/PointEditing.h"
#include "editor/RegionDrag.h"

// DragState: what the mouse or a finger is doing in the view, unless it holds a point.
enum TDragState {
    NotDragging = -1,
    Selecting = 1,
    Panning = 2,
    MovingSelection = 3,
    DraggingRegion = 4,
    DraggingRegionClosely = 5,  // in a view that is zoomed in meanwhile
    TuningTempo = 6,
    Zooming = 12,
    TouchPanning = 30,
    TouchZooming = 31,
    TapZooming = 32,
};

// HotKind: what of the curve is below the mouse, or being edited.
enum THotKind { LFOPhase = -10, HotIsPoint = 0, HotIsTension = 1, DrawingSteps = 2, ErasingSteps = 3 };

class TEditorMouse {
public:
    explicit TEditorMouse(TMEnvEditor& editor) : Editor(editor) {}
    ~TEditorMouse() { StopAutoScroll(); }

    int DragState = NotDragging;
    double AnchorTime = 0;     // where the selection under way began
    int HotRegion = NoRegion;  // below the mouse, LoopIndex for the loop
    bool HotRegionEnd = false;
    int DraggedRegion() const;

    int HotPoint = -1;  // below the mouse, or held
    int HotKind = HotIsPoint;
    bool PointDragging = false;
    int ActiveWheelTag = -1;  // the wheel of EnvPanel that is held

    void EnvVisualMouseDown(TObject*, TMouseButton button, TShiftState shift, int x, int y);
    void EnvVisualMouseMove(TObject*, TShiftState shift, int x, int y);
    void EnvVisualMouseUp(TObject*, TMouseButton button, TShiftState shift, int x, int y);
    void EnvVisualGesture(TObject*, const TGestureEventInfo& info, bool& handled);

    void HitTestRegions(int x, int y);
    void HitTestPoints(int x, int y);
    void UpdatePointsVisible();
    void SetSampleTempo(double tempo, int flags);  // 1: selects the bar that is dragged, 2: even if it's the same

    void NudgeCursor();                   // what is below the mouse has changed
    void UpdateAutoScroll(int x, int y);  // beyond the view's edges it scrolls; MaxInt leaves an axis as it is
    void StopAutoScroll();

private:
    TMEnvEditor& Editor;
};
