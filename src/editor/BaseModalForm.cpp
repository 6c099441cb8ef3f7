#include "editor/BaseModalForm.h"

#include <algorithm>

#include "controls/buttons/SysBtn.h"
#include "controls/VectorPanel.h"
#include "editor/EditorMenus.h"
#include "editor/EditorTools.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"
#include "vcl/Building.h"

constexpr TColor caption = 3880753;

void TMEBaseModalForm::Build() {
    TTvBaseVectorForm::Build();
    SetColor(ToolFormColor);
    NewCaption->SetActiveColor(caption);
    NewCaption->SetInactiveColor(caption);
    if (MaxBtn) MaxBtn->SetMargins({0, 1, -2, 1});
    Position = poScreenCenter;
    ScreenSnap = true;
    SnapBuffer = 8;
    OnCreate = Bind<&TMEBaseModalForm::FormCreate>(this);
    OnContextPopup = Bind<&TMEBaseModalForm::FormContextPopup>(this);
    OnAlignPosition = Bind<&TMEBaseModalForm::AlignBottomRow>(this);
}

// Accept has to be in reach also when all panels are open.
void TMEBaseModalForm::ScaleToScreen() {
    constexpr int bottomRow = 24, borders = 16;
    int height = bottomRow + borders;
    for (int i = 0; i < ControlCount(); i++)
        if (const TControl& control = *Controls(i); control.Align() == alTop) height += control.Height();
    const int room = Screen->WorkAreaRect().Height();
    int ppi = PopupMetrics.PPI;
    while (ppi > 96 && MulDiv(height, ppi, 96) > room) ppi -= ppi > 192 ? 48 : 24;  // its steps
    if (ppi == PopupMetrics.PPI) return ApplyPopupDispMetrics(this);
    SmallerMetrics.SetPPI(ppi, PopupMetrics.TruePPI);
    SetControlDispMetrics(this, SmallerMetrics);
    const TPaintListLock lock(this);
    ScaleBy(SmallerMetrics.PPI, 96);
}

void TMEBaseModalForm::FormCreate(TObject*) {
    ScaleToScreen();
    ApplyBorderPreset(3);
}

void TMEBaseModalForm::Setup(TMEnvEditor& editor) {
    Editor = &editor;
    editor.Tools->AddDialog(*this);
    ShowEditorState();
    if (FitsContent) FitHeight();
    LoadSaveSettings(false);
}

bool TMEBaseModalForm::HasEditor() const {
    return Editor && Editor->Tools->HasDialog(*this);
}

void TMEBaseModalForm::CancelModal() {
    if (HasEditor()) TakeBack();
    TTvBaseVectorForm::CancelModal();
}

void TMEBaseModalForm::ShowStatus(const String& text) {
    if (HasEditor()) Editor->SetStatusText(text);
}

void TMEBaseModalForm::Shutdown() {
    LoadSaveSettings(true);
    TTvBaseVectorForm::Shutdown();
}

void TMEBaseModalForm::Resize() {
    TTvBaseVectorForm::Resize();
    if (auto* const button = dynamic_cast<TQuickBtn*>(MaxBtn)) button->SetCaption(GetMaximized() ? L"p" : L"o");
}

// What can't be seen isn't cut or deleted.
TPopupMenu* TMEBaseModalForm::GetPopupMenu() {
    const auto* const panel = InnerEditor ? dynamic_cast<TVectorPanel*>(InnerEditor->Parent()) : nullptr;
    if (!panel || panel->Collapsed()) return nullptr;
    return InnerEditor->Sample ? InnerEditor->Menus->WAVOptionsMenu : InnerEditor->Menus->EnvOptionsMenu;
}

// ---- The bottom row

TQuickBtn* TMEBaseModalForm::MakeBottomButton(const wchar_t* name, const wchar_t* caption, int tag, int width) {
    auto* const button = Make<TSysBtn>(this, name, {0, 0, width, 24});
    button->Tag = tag;
    button->SetAlign(alCustom);
    button->SetStyle(FS_Sober);
    button->SetFXType(FX_Blend);
    button->FXWhen = FX_OnOver;
    button->SetOptions(button->Options() + tbTextCenterUpper);
    button->SetCaption(caption);
    button->SetColor(BrightenColor(ToolFormColor, 40));
    button->QuickFont().SetName(L"P_Normal");
    button->QuickFont().SetColor(ToolTextColor);
    button->SetSysCommand(tag == AcceptTag ? TSysCommand::scModalOk : TSysCommand::scNone);
    if (tag == AcceptTag) {
        button->AccelKey = VK_RETURN;
        button->SetMargins({4, 0, 0, 0});
    }
    if (tag == PreviewTag) {
        button->AccelKey = VK_SPACE;
        FocusesFirst = false;  // a text field would take the key
        button->OnClick = Bind<&TMEBaseModalForm::PrevBtnClick>(this);
    }
    if (tag == ResetTag) button->OnClick = Bind<&TMEBaseModalForm::ResetBtnClick>(this);
    return button;
}

void TMEBaseModalForm::AlignBottomRow(TWinControl*, TControl* control, int& left, int& top, int& width, int&,
                                      TRect& alignRect) {
    if (control->Tag < 90 || control->Tag > 130) return;
    top = alignRect.Top - Metrics().LineWidth;
    if (control->Tag <= ResetTag) {
        left = alignRect.Left;
        alignRect.Left += width;
    } else {
        left = alignRect.Right - width;
        alignRect.Right = left - control->Margins().Left;
    }
}

void TMEBaseModalForm::AlignControls(TControl* control, TRect& rect) {
    TTvBaseVectorForm::AlignControls(control, rect);
    if (FitsContent && !IsFitting && !IsLoading() && !IsDestroying()) FitHeight();
}

void TMEBaseModalForm::FitHeight() {
    int bottom = 0;
    for (int i = 0; i < ControlCount(); i++)
        if (const TControl& control = *Controls(i); control.Visible())
            bottom = std::max(bottom, control.Top() + control.Height());
    const TBounds now = GetInnerBounds();
    const int height = bottom + Metrics().LineWidth * 3 - GetInnerRect().Top;
    if (height == now.Height) return;
    IsFitting = true;
    SetResizable();
    SetInnerBounds(KeepPlace, KeepPlace, now.Width, height);
    FixSizeToCurrent();
    // A panel that opens at the bottom of the screen doesn't push the buttons out of it.
    if (height > now.Height) BringIntoView();
    IsFitting = false;
}

// All of it, on the nearest monitor: the host waits for an answer.
void TMEBaseModalForm::BringIntoView() {
    if (GetMaximized()) return;
    const TRect area = Screen->MonitorFromRect(BoundsRect()).WorkareaRect;
    int width = Width(), height = Height();
    if (IsSizable()) {
        width = std::min(width, area.Width());
        height = std::min(height, area.Height());
        FitSize(width, height);
    }
    SetBounds(std::max(std::min(Left(), area.Right - width), area.Left),
              std::max(std::min(Top(), area.Bottom - height), area.Top), width, height);
}

// ---- Settings

void TMEBaseModalForm::LoadSaveSettings(bool save) {
    if (!Editor || Editor->SettingsPath.empty()) return;
    try {
        TRegIniFile ini(Editor->SettingsPath);
        if (save) {
            SetMaximized(false);
            SaveFormPlacement(this, ini, L"Tools", IsSizable() ? pfPosition | pfSize : pfPosition);
        } else {
            LoadFormPlacement(this, ini, L"Tools", true);
        }
        if (!save || ModalResult == mrOk) SaveToolSettings(save, ini);
        if (!save) BringIntoView();
    } catch (const Exception&) {  // then it opens as it is described
    }
}
