/*
 * Shows a plug-in's window that belongs to another process. Position, size and window handles pass
 * through the block in bsPlugin, while opening, closing and toggling are questions sent with Ask.
 * Open writes the place, asks, and then reads back the window that the other side entered. For a
 * detached editor a small panel fills the host's window, and its size counts as the editor's.
 */
#include "hosting/BridgedEditor.h"

#include "controls/text/QuickLabels.h"
#include "vcl/Building.h"

// ---- The panel
constexpr int PanelWidth = 353, PanelHeight = 186;

void TDetachedPanel::AfterCreation() {
    TWPControlForm::AfterCreation();
    TLoading loading(this);
    Build();
    loading.Finish();
    ApplyMainDispMetrics(this);
}

void TDetachedPanel::Build() {
    SetBounds(0, 0, PanelWidth, PanelHeight);
    SetColor(TColor(3880753));
    int top = 52;
    for (const wchar_t* text :
         {L"This plugin's editor window is detached.", L"If you don't see it, click the button below to show it."}) {
        auto* const label = Make<TQuickLabel>(this, L"", {8, top, PanelWidth - 16, 18});
        label->SetOptions({loTransparent, loNoClicks, loVCenter});
        label->SetAlignment(taCenter);
        label->QuickFont().SetName(L"P_Normal");
        label->QuickFont().SetColor(TColor(13486271));
        label->SetCaption(text);
        top += 20;
    }
    // Centred: (353 - 72) / 2 puts the left edge at 140.
    ShowEditorBtn = Make<TSysBtn>(this, L"ShowEditorBtn", {(PanelWidth - 72) / 2, 106, 72, 24});
    ShowEditorBtn->SetSysCommand(TSysCommand::scNone);
    ShowEditorBtn->SetStyle(FS_Sober);
    ShowEditorBtn->SetCaption(L"Toggle");
    ShowEditorBtn->SetHint(L"|Show plugin editor");
    ShowEditorBtn->SetColor(TColor(3354410));
    ShowEditorBtn->QuickFont().SetName(L"P_Normal");
    ShowEditorBtn->QuickFont().SetColor(TColor(12828601));
}

// ---- The editor
bool TBridgedEditor::Open(TWinControl* control, HWND parentWindow, int x, int y, bool detached) {
    TBaseAudioPluginEditor::Open(control, parentWindow, x, y, detached);
    // A detached window asked for at 0, 0 has no place of its own yet, so it returns to where
    // Close last found it.
    if (detached && x == 0 && y == 0) MoveTo(LastPlace.X, LastPlace.Y);
    {
        // The view ends with this scope, before Ask: the other side may want to resize the block
        // while it works on the question.
        const TBridgeData::TView view(Bridged.Bridge().Data(bsPlugin));
        TPluginBlock* block = view.At<TPluginBlock>(0);
        if (!block) return false;
        block->ParentWindow = reinterpret_cast<intptr_t>(parentWindow);
        block->EditorX = X;
        block->EditorY = Y;
    }
    // A failed question gives an empty message, whose Code is 0.
    const bool answered = Bridged.Ask(prEditorOpen, reinterpret_cast<intptr_t>(parentWindow), detached ? 2 : 0).Code;
    // An answer alone isn't enough; the other side must also have entered its window in the block.
    IsOpen = answered && GetWindowHandle();
    if (!IsOpen) return false;
    if (detached) {
        Panel.reset(Create<TDetachedPanel>(nullptr));
        Panel->ShowEditorBtn->OnClick = Bind<&TBridgedEditor::ToggleWindow>(this);
        Panel->ShowInWindow(parentWindow);
    }
    return UpdateSize();
}

void TBridgedEditor::Close() {
    // Asked before the block is read, so that the position below is the one left after closing.
    Bridged.Ask(prEditorClose);
    {
        const TBridgeData::TView view(Bridged.Bridge().Data(bsPlugin));
        if (TPluginBlock* block = view.At<TPluginBlock>(0)) {
            // The panel exists only for a detached editor; the position of an embedded one isn't
            // worth keeping. Panel must therefore be reset after this.
            if (Panel) LastPlace = {block->EditorX, block->EditorY};
            block->ParentWindow = block->EditorWindow = 0;
        }
    }
    Panel.reset();
    TBaseAudioPluginEditor::Close();
}

bool TBridgedEditor::UpdateSize() {
    // The host lays out the panel here, not the detached window, so the block's size doesn't
    // matter.
    if (Panel) {
        Width = Panel->Width();
        Height = Panel->Height();
        return IsOpen;
    }
    const TBridgeData::TView view(Bridged.Bridge().Data(bsPlugin));
    if (const TPluginBlock* block = view.At<TPluginBlock>(0)) {
        X = block->EditorX;
        Y = block->EditorY;
        Width = block->EditorWidth;
        Height = block->EditorHeight;
    }
    return IsOpen;
}

HWND TBridgedEditor::GetWindowHandle() {
    const TBridgeData::TView view(Bridged.Bridge().Data(bsPlugin));
    const TPluginBlock* block = view.At<TPluginBlock>(0);
    return block ? reinterpret_cast<HWND>(block->EditorWindow) : nullptr;
}

void TBridgedEditor::SetVisible(bool value) {
    TBaseAudioPluginEditor::SetVisible(value);
    if (!IsOpen) return;
    if (Panel)
        Panel->SetVisible(value);
    else  // without waiting for the other process
        ShowWindowAsync(GetWindowHandle(), value ? SW_SHOWNA : SW_HIDE);
}
