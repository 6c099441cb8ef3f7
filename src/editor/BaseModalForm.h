#pragma once
// The dialog that the editor's tools derive from: a caption bar, and a bottom row of buttons placed by their Tag.
// A tool's place, and the values that the user accepted, are there again the next time.
//
//     const TOwned<TMyToolForm> form(Create<TMyToolForm>(Application));
//     form->Setup(editor);
//     if (form->ShowModal() == mrOk) ...
#include "editor/MEnvEditor.h"
#include "ui/forms/BaseForms.h"
#include "vcl/Registry.h"

class TQuickBtn;

constexpr TColor ToolTextColor = 0xE0DCD6;

class TMEBaseModalForm : public TTvBaseVectorForm {
public:
    void Build() override;
    void Shutdown() override;

protected:
    TMEnvEditor* Editor = nullptr;

    // The bottom row: Tags up to 100 stand at the left, others from the right edge inwards.
    enum { ResetTag = 100, AcceptTag = 101, PreviewTag = 102 };
    TQuickBtn* MakeBottomButton(const wchar_t* name, const wchar_t* caption, int tag, int width);

    void LoadSaveSettings(bool save);                     // Name is the section
    virtual void SaveToolSettings(bool, TRegIniFile&) {}  // the tool's own values
    void FitHeight(const TControl& lowest);               // of the controls

private:
    void FormCreate(TObject*);
    void FormKeyDown(TObject*, uint16_t& key, TShiftState shift);
    void AlignBottomRow(TWinControl*, TControl* control, int& left, int& top, int& width, int& height, TRect& alignRect,
                        TAlignInfo info);
};
