#pragma once
// All parts of the editor, for units that use several of them.
//
// Classes below the includes stand in for parts that are being written. Their members are what the frame calls. Whoever
// lands a part removes its stand-in and includes its header instead; the frame then creates and calls the real one.
#include "editor/EditorCommands.h"
#include "editor/EditorDrops.h"
#include "editor/EditorFiles.h"
#include "editor/EditorMenus.h"
#include "editor/EditorPainter.h"
#include "editor/EditorRegions.h"
#include "editor/EnvelopeCommands.h"
#include "editor/HQWAVScope.h"
#include "editor/MEnvEditor.h"
#include "editor/UndoHistory.h"

// DragState: what the mouse or a finger is doing in the view.
constexpr int Selecting = 1, TuningTempo = 6;
constexpr int LFOPhase = -10;  // HotKind

class TEditorMouse {
public:
    explicit TEditorMouse(TMEnvEditor&) {}
    int DragState = -1;        // a gesture in the view, -1 none
    int HotRegion = NoRegion;  // below the mouse
    double AnchorTime = 0;     // where the selection under way began
    int HotPoint = -1;         // the envelope's point that is held or below the mouse
    int HotKind = 0;           // what of it: 0 the point, from 1 on its tension, LFOPhase
    bool PointDragging = false;
    int ActiveWheelTag = -1;  // the wheel of EnvPanel that is held
    int DraggedRegion() const { return NoRegion; }
    void NudgeCursor() {}
    void StopAutoScroll() {}

    void EnvVisualMouseDown(TObject*, TMouseButton, TShiftState, int, int) {}
    void EnvVisualMouseMove(TObject*, TShiftState, int, int) {}
    void EnvVisualMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
    void EnvVisualGesture(TObject*, const TGestureEventInfo&, bool&) {}
};
