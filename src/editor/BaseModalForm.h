#pragma once
// The dialog that the editor's tools derive from: a caption bar, and a bottom row of buttons placed by their Tag.
// A tool's place, and the values that the user accepted, are there again the next time.
//
// The host may close the editor or load another project while a dialog is open: it then closes as if cancelled, and
// HasEditor tells whether there is still something to work on.
//
//     const TOwned<TMyToolForm> form(Create<TMyToolForm>(Application));
//     form->Setup(editor);
//     if (form->ShowModal() == mrOk && form->HasEditor()) ...
//
// Tools that change or preview the sample or a curve: tools/ToolForms.h. Their controls: ToolControls.h.
#include "editor/MEnvEditor.h"
#include "ui/forms/BaseForms.h"
#include "vcl/Registry.h"

class TQuickBtn;

class TMEBaseModalForm : public TTvBaseVectorForm {
public:
    void Setup(TMEnvEditor& editor);  // shows what the editor holds, and the user's last values
    bool HasEditor() const;
    // What the editor shows of a change that isn't accepted yet
    virtual void TakeBack() {}       // for good
    virtual void ShowTrial(bool) {}  // hides it for a while

    void CancelModal() override;  // takes back at once: the loop may end only after the editor is gone
    void Build() override;
    void Shutdown() override;
    void Resize() override;
    void AlignControls(TControl* control, TRect& rect) override;
    TPopupMenu* GetPopupMenu() override;

    TWeakRef<TMEnvEditor> InnerEditor;  // lies in one of its panels; its shortcuts work in the whole dialog

protected:
    TWeakRef<TMEnvEditor> Editor;
    TQuickBtn *ResetBtn = nullptr, *OkBtn = nullptr, *PrevBtn = nullptr;

    // The bottom row: Tags up to 100 stand at the left, others from the right edge inwards. Enter accepts, the space
    // bar previews, unless a text field has use for the key.
    enum { ResetTag = 100, AcceptTag = 101, PreviewTag = 102 };
    TQuickBtn* MakeBottomButton(const wchar_t* name, const wchar_t* caption, int tag, int width);
    void MakeResetButton() { ResetBtn = MakeBottomButton(L"ResetBtn", L"Reset", ResetTag, 60); }
    void MakeAcceptButton() { OkBtn = MakeBottomButton(L"OkBtn", L"Accept", AcceptTag, 70); }
    void MakePreviewButton() { PrevBtn = MakeBottomButton(L"PrevBtn", L"Preview", PreviewTag, 70); }
    virtual void ResetBtnClick(TObject*) {}
    virtual void PrevBtnClick(TObject*) {}

    virtual void ShowEditorState() {}                     // what Setup does before it reads the settings
    void LoadSaveSettings(bool save);                     // Name is the section
    virtual void SaveToolSettings(bool, TRegIniFile&) {}  // the tool's own values
    String SettingsSection() const { return L"Tools\\" + Name; }
    void ShowStatus(const String& text);  // in the status line of the editor
    bool FitsContent = true;  // as high as its controls, also when panels fold; False for forms that the user sizes

private:
    void FitHeight();
    void BringIntoView();
    void ScaleToScreen();
    void FormCreate(TObject*);
    void FormContextPopup(TObject*, TPoint, bool& handled) { handled = true; }
    void AlignBottomRow(TWinControl*, TControl* control, int& left, int& top, int& width, int& height,
                        TRect& alignRect);
    bool IsFitting = false;
    TDispMetrics SmallerMetrics;  // where the usual ones would make it higher than the screen
};
