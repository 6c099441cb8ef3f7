#pragma once
// What the user does to a whole curve: the wheels and boxes of an envelope and of an LFO, and the commands of the
// envelope's menu and of the lanes over a sample. Single points are dragged by TEditorMouse.
#include <span>

#include "editor/MEnvEditor.h"

class TQuickPopupMenuWindow;

class TEnvelopeCommands {
public:
    explicit TEnvelopeCommands(TMEnvEditor& editor) : Editor(editor) {}

    int MenuPoint = -1;  // the point that PointMenu was opened for

    // After an edit of the whole curve: shows it; over a sample its lane is chosen again.
    void EnvelopeEdited();

    // ---- The wheels and boxes of EnvPanel and LFOPanel
    void EnvAttWheelChange(TObject* sender);
    void EnvAttWheelMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);
    void EnvRelWheelMouseUp(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);
    void EnvTempoBtnClick(TObject* sender);
    void LFOTensionWheelChange(TObject* sender);
    void LFOTempoBtnClick(TObject* sender);
    void LFOEnableBtnClick(TObject* sender);
    void UpdateDecayWheel();
    void UpdateLFOPauses();

    // ---- Menu of an envelope; some of it serves the lanes, too
    void EnvOptionsMenuPopup(TObject* sender);
    void EnvResetMenuClick(TObject* sender);
    void EnvSmoothResetMenuClick(TObject* sender);
    void LFOBipolarTensionMenuClick(TObject* sender);
    void LFOFrozenMenuClick(TObject* sender);
    void MakeAllLoopMenuClick(TObject* sender);
    void InsPointAtMarkerMenuClick(TObject* sender);
    void FlipMenuClick(TObject* sender);
    void NormLevelsMenuClick(TObject* sender);
    void SmoothUpAMenuClick(TObject* sender);
    void MakePointsSmoothMenuClick(TObject* sender);

    // ---- Lanes
    void CancelVolMapMenuClick(TObject* sender);
    void CancelAmpEnvelopes() { CancelVolMapMenuClick(nullptr); }
    void VolMapAddPointsMenuClick(TObject* sender);
    void VolMapAddPointsRMenuClick(TObject* sender);
    void MixVolMapMenuClick(TObject* sender);

    // ---- Menu of a point
    void PointMenuPopup(TObject* sender);
    void PointMenuOpenWindow(TObject* sender, TQuickPopupMenuWindow* window);
    void PtDeleteMenuClick(TObject* sender);
    void PtCurve0MenuClick(TObject* sender);
    void PtArpNextMenuClick(TObject* sender);
    void PtSusMenuClick(TObject* sender);
    void PtCopyValueMenuClick(TObject* sender);
    void PtPasteValueMenuClick(TObject* sender);
    void PtTypeInValueMenuClick(TObject* sender);
    void TakeSharedItems();  // undo and the background's look, from the menu of samples

private:
    template <class Change>
    void ChangeCurve(const wchar_t* name, Change change);
    template <class Change>
    void ChangePoint(const wchar_t* name, Change change);
    void SetSettingsFlags(const wchar_t* name, TMEUpdate update, int flags);
    void ChangeLFOFlags(const wchar_t* name, TMEUpdate update, int flags);
    void AddPointsAt(std::span<const std::pair<double, double>> ranges);
    bool HasMenuPoint() const;

    TMEnvEditor& Editor;
};
