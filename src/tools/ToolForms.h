#pragma once
// What the dialogs have in common that change the sample or a curve.
//
// To add a tool, copy the pattern of Amp:
//   1. Amp.h, Amp.cpp: a plain function of (sample, range, settings), tried by tests without a window.
//   2. AmpForm.h, AmpForm.cpp: the dialog. Build makes the controls (editor/ToolControls.h), Process reads them and
//      calls the function, SaveToolSettings names what is remembered.
//   3. editor/EditorTools.h: its name among the TToolId. editor/EditorMenus.h and EditorMenus_Items.cpp: its menu
//      command and shortcut.
//   4. Units.cpp: one row of the table, which brings the command to life.
//
// Tools for audio leave the editor's sample alone until the user accepts; Preview plays a copy. Live tools show their
// result in the editor at every change, always from the state that the dialog found.
#include "editor/BaseModalForm.h"
#include "editor/EditorTools.h"
#include "vcl/ExtCtrls.h"

class TMEAudioToolForm : public TMEBaseModalForm {
public:
    void Apply(bool accepted);
    void TakeBack() override { Apply(false); }

    void Shutdown() override;

protected:
    virtual const wchar_t* UndoName() const = 0;
    virtual int UndoFlags() const { return 0; }
    virtual void Process(TWAVSample& sample, int first, int last) = 0;  // the editor's sample, or a copy to preview
    virtual TEditorTools::TSurroundings Surroundings() const { return {}; }  // what else is heard in the range
    // Processes the editor's sample without clicks at the range's edges.
    virtual void ProcessEditor(int first, int last);

    void MakeBottomRow();
    void PrevBtnClick(TObject*) override;
};

class TMELiveToolForm : public TMEBaseModalForm {
public:
    void Setup(TMEnvEditor& editor);
    void Apply(bool accepted);
    void TakeBack() override { Apply(false); }
    void ShowTrial(bool value) override;

    void Build() override;

protected:
    // Puts back what was there before the dialog; then an undo step, if it is to stay; then the change, if there is
    // one.
    virtual void Update(bool change, bool withUndo) = 0;
    void UpdateNow();       // after a change of a control
    void ScheduleUpdate();  // the same 50 ms after the last one, for slow tools
    void UpdateSoon();      // the one or the other, by how long the last update took

    void MakeBottomRow();

    TSampleOrigin Origin;  // of the sample that the dialog found

private:
    void UpdateFromOrigin(bool change, bool withUndo);
    void UpdateTimerTimer(TObject*) { UpdateNow(); }
    TTimer* UpdateTimer = nullptr;
    bool IsReady = false, IsSlow = false;
};

// A live tool for the editor's curve.
class TMEEnvelopeToolForm : public TMELiveToolForm {
protected:
    virtual const wchar_t* UndoName() const = 0;
    virtual void Change(TCustomMEnvelope& curve) = 0;  // a copy, which the editor takes over

    void ShowEditorState() override;
    void Update(bool change, bool withUndo) override;

private:
    std::unique_ptr<TCustomMEnvelope> Backup;
};

// Lets the user work with a dialog that has been made for an editor. False when he cancelled it.
template <class TToolForm>
bool RunTool(TToolForm& form, TMEnvEditor& editor) {
    form.Setup(editor);
    if (!form.HasEditor()) return false;  // it had to tell something, and the host went on meanwhile
    const bool accepted = form.ShowModal() == mrOk && form.HasEditor();
    if (form.HasEditor()) form.Apply(accepted);
    return accepted;
}

// What the rows of the tool table call.
template <class TToolForm>
void ShowTool(TMEnvEditor& editor) {
    RunTool(*TOwned<TToolForm>(Create<TToolForm>(Application)), editor);
}
