#pragma once
// All parts of the editor, for units that use several of them.
//
// Classes below the includes stand in for parts that are being written. Their members are what the frame calls. Whoever
// lands a part removes its stand-in and includes its header instead; the frame then creates and calls the real one.
#include "editor/HQWAVScope.h"
#include "editor/MEnvEditor.h"

class TEditorPainter {
public:
    explicit TEditorPainter(TMEnvEditor&) {}
    void EnvVisualPaint(TObject*) {}
    void Forget() {}  // the sample or envelope that was painted last is going away: no hit tests with it
};

// DragState: what the mouse or a finger is doing in the view.
constexpr int Selecting = 1, TuningTempo = 6;

class TEditorMouse {
public:
    explicit TEditorMouse(TMEnvEditor&) {}
    int DragState = -1;        // a gesture in the view, -1 none
    int HotRegion = NoRegion;  // below the mouse
    double AnchorTime = 0;     // where the selection under way began
    int DraggedRegion() const { return NoRegion; }
    void NudgeCursor() {}
    void StopAutoScroll() {}

    void EnvVisualMouseDown(TObject*, TMouseButton, TShiftState, int, int) {}
    void EnvVisualMouseMove(TObject*, TShiftState, int, int) {}
    void EnvVisualMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
    void EnvVisualGesture(TObject*, const TGestureEventInfo&, bool&) {}

    // The wheels and boxes of EnvPanel and LFOPanel
    void EnvAttWheelChange(TObject*) {}
    void EnvAttWheelMouseDown(TObject*, TMouseButton, TShiftState, int, int) {}
    void EnvRelWheelMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
    void EnvTempoBtnClick(TObject*) {}
    void LFOTensionWheelChange(TObject*) {}
    void LFOTempoBtnClick(TObject*) {}
    void LFOEnableBtnClick(TObject*) {}
    void UpdateDecayWheel() {}
};

class TUndoHistory {
public:
    explicit TUndoHistory(TMEnvEditor&) {}
    void SaveUndo(const String&, int) {}
    void ClearUndo() {}
    void SetUndoDepth(int) {}
    void UndoBtnClick(TObject*) {}
    void UndoBtnMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
};

class TEditorMenus {
public:
    explicit TEditorMenus(TMEnvEditor&) {}
    TQuickPopupMenu *WAVOptionsMenu = nullptr, *EnvOptionsMenu = nullptr;
    TQuickMenuItem *LockRegionsMenu = nullptr, *DisSetMenu = nullptr, *ScriptsMenu = nullptr;
    void Build() {}  // while the frame is being built: makes the menus, which the frame owns
};

class TEditorCommands {
public:
    explicit TEditorCommands(TMEnvEditor&) {}
    void SelectAmpEnvelope(int) {}
    void UpdateAmpEnvelopeLayer() {}
    void EditVolSelChange(TObject*) {}
    void EditVolSelPaintCell(TObject*, int, float, TRect) {}
};

class TEditorRegions {
public:
    explicit TEditorRegions(TMEnvEditor&) {}
};

class TEditorFiles {
public:
    explicit TEditorFiles(TMEnvEditor&) {}
    void StateFileDialog(bool) {}
};
