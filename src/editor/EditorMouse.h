#pragma once
// The mouse and fingers in the editor's view.
//
// A press begins a gesture, moves carry it on, and the release ends it, as does losing the mouse to somebody else. Its
// step of the history is stored before its first change: a press alone leaves everything as it is. Over a sample the
// gestures are about the selection, regions and tempo (EditorMouse_Sample.cpp); where a curve is edited, about its
// points (EditorMouse_Points.cpp). The arithmetic stands in RegionDrag.h and PointEditing.h.
//
// The host may undo, trim or slice in the midst of a gesture. It then goes on if that has left what it holds as it was,
// and ends otherwise.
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

    int HotPoint = -1;   // below the mouse, or held
    bool DeletePoint();  // below the mouse, if it can go. False: there is none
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
    static constexpr TPoint NoPoint = {INT_MIN, INT_MIN};
    enum TTempoFlags { stSelectBar = 1, stAlways = 2 };

    void BeginStep(const String& name, int flags);
    void StoreStep();
    bool IsResting(int x, int y);
    std::vector<double> HeldValues() const;
    bool StillHolds();

    bool IsDraggingRegion() const { return DragState == DraggingRegion || DragState == DraggingRegionClosely; }
    void SetCursorBelow(int x, int y);
    void PlacePointer(TPoint p);  // in the view's pixels
    TPoint ToPhysical(TPoint p) const;
    void FlashFreezeBtn();

    // EditorMouse_Scrolling.cpp
    void BeginScroll(TQuickScroller* scroller, int x, int y);  // the bar takes the drag from here
    void BeginPan(TShiftState shift, int x, int y);
    void Pan(int x, int y);
    void Zoom();
    void ShowPanCursor();
    void AutoScrollTick();
    void HidePoints();
    void BeginTouch(int state, TPoint location);
    void TouchPan(const TGestureEventInfo& info);
    void TouchZoom(const TGestureEventInfo& info);
    void PressAndTap(const TGestureEventInfo& info);

    // EditorMouse_Sample.cpp
    void SampleMouseDown(TMouseButton button, TShiftState shift, int x, int y);
    void SampleMouseMove(TShiftState shift, int x, int y);
    void ShowRegionStatus();
    void BeginSelecting(TShiftState shift, int x, int y);
    void Select(TShiftState shift, int x);
    void BeginMovingSelection(int x, int y);
    void MoveSelection(TShiftState shift, int x);
    void ChangeSelection(double a, double b);
    void ToggleRegionSelection();
    void BeginRegionDrag(int x, int y);
    void ZoomInAround(double time);
    void DragRegion(TShiftState shift, int x);
    void BeginTempoTuning(int x, int y);
    bool SetFirstDownbeat(int x, int y);
    void TuneTempo(int x);

    // EditorMouse_Points.cpp
    void PointsMouseDown(TMouseButton button, TShiftState shift, int x, int y);
    void PointsMouseMove(TShiftState shift, int x, int y);
    void PressBesidePoints(TMouseButton button, TShiftState shift, int x, int y);
    void PressPoint(TMouseButton button, TShiftState shift, int x, int y);
    void ShowPointStatus();
    void ShowReadout(int x);
    void BeginSteps(TMouseButton button, TShiftState shift, int x, int y);
    void DrawSteps(TShiftState shift, int x, int y);
    void EndSteps(TShiftState shift);
    void AddPoint(TShiftState shift, int x, int y);
    void DeleteHotPoint();
    void ResetTension();
    void OpenPointMenu();
    void BeginPointDrag(TShiftState shift, int x, int y);
    void DragPoint(TShiftState shift, int x, int y);
    void DragTension(TShiftState shift);
    void DragPhase(TShiftState shift, int x);
    void ResetPhase();
    bool HasHotPoint() const;
    TMEnvPoint& HeldPoint() const;
    void RepaintAroundHotPoint();
    double LevelAt(int y) const;  // within the curve's range

    TMEnvEditor& Editor;

    String StepName;  // of the gesture's step until it is stored
    int StepFlags = 0;
    TPoint RestPoint = NoPoint;  // where the pointer has been since a point or region was taken
    std::vector<double> Held;    // as the gesture has left it

    // Where the gesture began; times and levels below it then. Levels are negative, as the scroll bar has them.
    TPoint AnchorPoint;
    double AnchorLevel = 0, GestureTime = 0, GestureLevel = 0;
    double ZoomSpanTime = 0, ZoomSpanLevel = 0;  // what the view showed
    int ZoomWay = 0;                             // pixels moved down since
    double SavedViewStart = 0, SavedViewEnd = 0;
    bool RegionsChanged = false;
    int AutoScrollX = 0, AutoScrollY = 0;  // pixels beyond the edges

    TPoint HotPixel;
    double DragRefTime = 0;      // below the mouse when the point last moved
    double TensionSideways = 0;  // by touch
    TStepPen StepPen;
};

void RegisterEditorCursors();  // for the curve, its steps, points and tensions
