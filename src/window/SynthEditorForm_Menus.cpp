// The tool buttons and what the window adds to the editor's menus.
#include "controls/buttons/CheckBoxes.h"
#include "controls/text/QuickLabels.h"
#include "core/WinTools.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "graphics/DIBmp.h"
#include "ui/menus/QuickPopupWindow.h"
#include "ui/WallpaperPanels.h"
#include "window/KnobMenu.h"
#include "window/SynthEditorForm.h"

namespace {

using TItem = TQuickMenuItem* TEditorMenuItems::*;

// What a tool button does: it opens a menu, or runs an item by the left and another one by the right button.
struct TToolAction {
    // Pointers to members, so the table can be constant and is applied to an editor's Menus when
    // needed. Null means that the tool has no such item.
    TItem Menu, Left, Right;
};
// A row is found by the tool's number, which is the button's Tag and its index in ToolButtons, so
// the order must match those numbers. A row too many doesn't compile, but a missing one at the end
// silently becomes three nulls. Undo, save and drag have no Left item because the handlers below
// treat them by number.
constexpr TToolAction toolActions[TSynthEditorForm::NumTools] = {
    {&TEditorMenuItems::FileMenu, nullptr, nullptr},
    {&TEditorMenuItems::FormatMenu, nullptr, nullptr},
    {&TEditorMenuItems::EditMenu, nullptr, nullptr},
    {&TEditorMenuItems::ToolsMenu, nullptr, nullptr},
    {&TEditorMenuItems::RegionsMenu, nullptr, nullptr},
    {&TEditorMenuItems::ViewMenu, nullptr, nullptr},
    {&TEditorMenuItems::SnapMenu, nullptr, nullptr},
    {&TEditorMenuItems::SelectMenu, nullptr, nullptr},
    {&TEditorMenuItems::ZoomMenu, nullptr, nullptr},
    {&TEditorMenuItems::UndoHistMenu, nullptr, nullptr},
    {nullptr, &TEditorMenuItems::NormalizeMenu, &TEditorMenuItems::NormalizeRegionsMenu},
    {nullptr, &TEditorMenuItems::FadeInMenu, &TEditorMenuItems::DeclickInMenu},
    {nullptr, &TEditorMenuItems::FadeOutMenu, &TEditorMenuItems::DeclickOutMenu},
    {&TEditorMenuItems::ScriptsMenu, nullptr, nullptr},
    {nullptr, &TEditorMenuItems::StretchMenu, nullptr},
    {nullptr, &TEditorMenuItems::ReverbMenu, nullptr},
    {nullptr, &TEditorMenuItems::BlurMenu, nullptr},
    {nullptr, &TEditorMenuItems::EqualizeMenu, nullptr},
    {nullptr, nullptr, nullptr},  // save
    {nullptr, nullptr, nullptr},  // drag
};

}  // namespace

// Items without a handler belong to tools that aren't there.
static bool RunItem(TMenuItem* item) {
    // A missing item and an item without a handler both count as not run, so callers can pass
    // table entries without testing them.
    if (!item || !item->OnClick) return false;
    item->OnClick(item);
    return true;
}

// Undo and save are handled before the table is asked. Tools that just open a menu have no Left
// item, so a click does nothing here.
void TSynthEditorForm::ToolClick(TObject* sender) {
    const auto tool = static_cast<TQuickBtn*>(sender)->Tag;
    if (tool == UndoBtn) {
        WAVEditor->Undo->Undo();
        UpdateUndoHint();
    } else if (tool == SaveAsBtn) {
        WAVEditor->Files->SaveSampleAs(1);
    } else if (const TItem item = toolActions[tool].Left) {
        RunItem((*WAVEditor->Menus).*item);
    }
}

void TSynthEditorForm::ToolMouseDown(TObject* sender, TMouseButton button, TShiftState, int x, int y) {
    const auto tool = static_cast<TQuickBtn*>(sender)->Tag;
    // Stands before the test for the right button because dragging starts with the left one. On
    // this button the right one copies instead.
    if (tool == DragBtn && button != mbMiddle) return DragBtnMouseDown(x, y, button == mbRight);
    if (button != mbRight) return;
    // The script tool has no Right item in the table, as its right button repeats a script and
    // doesn't run a menu item.
    if (tool == ScriptBtn) return WAVEditor->Tools->RunLastScript();
    if (const TItem item = toolActions[tool].Right) RunItem((*WAVEditor->Menus).*item);
}

void TSynthEditorForm::ToolMouseUp(TObject*, TMouseButton button, TShiftState, int, int) {
    // The sender isn't looked at, so this handler fits just a button whose right button means
    // saving.
    if (button == mbRight) WAVEditor->Files->SaveSampleAs(3);  // WavPack
}

// A button whose menu item has no handler yet is grey as well.
void TSynthEditorForm::EnableTools(bool value) {
    for (size_t i = 0; i < NumTools; i++) {
        const TItem item = toolActions[i].Left;
        // Tools without a Left item follow value alone. For the others the test matches RunItem,
        // so a button that would do nothing is grey.
        ToolButtons[i]->SetEnabled(value && (!item || ((*WAVEditor->Menus).*item)->OnClick));
    }
}

// ---- The editor's main menu

// A button shows only its own part of it.
void TSynthEditorForm::WAVOptionsMenuPopup(TObject* sender) {
    TEditorMenus& menus = *WAVEditor->Menus;
    // The editor's handler may end with this form destroyed. The weak reference tells, and after
    // that no member may be touched.
    const TWeakRef self(this);
    menus.WAVOptionsMenuPopup(sender);
    if (!self) return;
    // Set after the editor's own handler, so that what it does to the items doesn't undo these
    // states. Edited audio can't be left on disk, so the choice is grey once the sample is
    // modified.
    NoEmbedAudioMenu->SetChecked(NoEmbed);
    NoEmbedAudioMenu->SetEnabled(!WAVEditor->Origin().Modified);
    // What is being recorded can't be edited.
    for (TQuickMenuItem* const menu : {menus.FormatMenu, menus.EditMenu, menus.ToolsMenu, menus.RegionsMenu})
        menu->SetEnabled(!RecBtn->Down());
    // Finds the part that belongs to the button: with the first tool button as opener this is
    // FileMenu, with VisBtn it is DisSetMenu. Other openers get no part here, and the menu keeps
    // the start item it had.
    TComponent* const opener = menus.WAVOptionsMenu->PopupComponent;
    TMenuItem* shown = opener == VisBtn ? menus.DisSetMenu : nullptr;
    for (size_t i = 0; i < NumTools; i++)
        if (opener == ToolButtons[i] && toolActions[i].Menu) shown = menus.*toolActions[i].Menu;
    if (!shown) return;
    menus.WAVOptionsMenu->StartItem = shown;
    shown->Click();  // as if it had been opened in the whole menu: it is filled
}

void TSynthEditorForm::WAVOptionsMenuOpenWindow(TObject* sender, TQuickPopupMenuWindow* window) {
    WAVEditor->Menus->WAVOptionsMenuOpenWindow(sender, window);
    // This part holds just the picture, whose item is exactly as large as the picture itself.
    if (window->Items() == AboutMenu) window->Prop.SetCompactLayout();
}

// They come before the recent files, which the editor makes anew at each opening.
void TSynthEditorForm::AddFileMenuItems() {
    TEditorMenus& menus = *WAVEditor->Menus;
    // This and the next line replace the editor's handlers, so both methods call the editor's
    // version first.
    menus.WAVOptionsMenu->OnPopup = Bind<&TSynthEditorForm::WAVOptionsMenuPopup>(this);
    menus.WAVOptionsMenu->OnOpenWindow = Bind<&TSynthEditorForm::WAVOptionsMenuOpenWindow>(this);
    menus.SpecEnhancedTimeMenu->ShortCut = scNone;  // "T" triggers the impulse here
    // The undo items go through the form so that the hint of the undo button is renewed after
    // them.
    menus.UndoMenu->OnClick = Bind<&TSynthEditorForm::UndoMenuClick>(this);
    menus.UndoBackMenu->OnClick = Bind<&TSynthEditorForm::UndoBackMenuClick>(this);

    // Counting up keeps the new items in order before the recent files. If those stood at 7, the
    // line, the choice, the second line and About take 7 to 10, and the recent files move to 11.
    int index = menus.LastFilesMenu->MenuIndex();
    const auto add = [&](const wchar_t* caption) { return AddQuickMenuItem(menus.FileMenu, index++, caption, {}); };
    add(L"-");
    NoEmbedAudioMenu = add(L"Leave unedited audio data on disk");
    NoEmbedAudioMenu->Hint = L"|Don't embed audio data when possible";
    // The item changes its own check, and NoEmbedAudioMenuClick then reads the new state from it.
    NoEmbedAudioMenu->AutoCheck = true;
    NoEmbedAudioMenu->OnClick = Bind<&TSynthEditorForm::NoEmbedAudioMenuClick>(this);
    add(L"-");
    AboutMenu = add(L"About");
    TQuickMenuItem* const picture = AddQuickMenuItem(AboutMenu, 0, L"About", {});
    picture->OnMeasureItem = Bind<&TSynthEditorForm::AboutPicMenuMeasureItem>(this);
    picture->OnDrawItem = Bind<&TSynthEditorForm::AboutPicMenuDrawItem>(this);

    AddQuickMenuItem(EnvEditor->Menus->EnvOptionsMenu->Items(), -1, L"Turn EQ into impulse response",
                     Bind<&TSynthEditorForm::EQIntoImpulseMenuClick>(this));
}

void TSynthEditorForm::NoEmbedAudioMenuClick(TObject*) {
    // Stored before the reverb is told, because the window's IsDown answers from this field.
    NoEmbed = NoEmbedAudioMenu->Checked();
    Reverb.ButtonClicked(TPlugButton::NoEmbed);
}

void TSynthEditorForm::UndoMenuClick(TObject* sender) {
    WAVEditor->Undo->UndoMenuClick(sender);
    UpdateUndoHint();
}
void TSynthEditorForm::UndoBackMenuClick(TObject* sender) {
    WAVEditor->Undo->UndoBackMenuClick(sender);
    UpdateUndoHint();
}

void TSynthEditorForm::AboutPicMenuMeasureItem(TObject*, TCanvas*, int& width, int& height) {
    width = AboutPicture().GetWidth();
    height = AboutPicture().GetHeight();
}
void TSynthEditorForm::AboutPicMenuDrawItem(TObject*, TCanvas* canvas, const TRect& rect, bool) {
    // On a canvas of another kind, or without a DIB, nothing is drawn.
    if (auto* quick = dynamic_cast<TQuickControlCanvasEx*>(canvas); quick && quick->DIB)
        AboutPicture().CopyTo(*quick->DIB, rect.Left, rect.Top, AboutPicture().GetBoundsRect());
}

void TSynthEditorForm::LogoBtnMouseDown(TObject*, TMouseButton button, TShiftState, int, int) {
    if (button != mbRight) return;
    const TPoint p = Mouse->CursorPos();
    // LogoBtn is neither VisBtn nor a tool button, so WAVOptionsMenuPopup leaves the choice of
    // AboutMenu alone.
    RunQuickPopupMenu(WAVEditor->Menus->WAVOptionsMenu, p.X, p.Y, LogoBtn, AboutMenu);
    DropPendingMouseMessage(nullptr);
}

// ---- The line about the sample

void TSynthEditorForm::SampleLabelMouseDown(TObject* sender, TMouseButton button, TShiftState, int x, int y) {
    if (button != mbRight) return;
    const TEditorMenus& menus = *WAVEditor->Menus;
    // The other labels run the properties item directly, while SelLabel opens the time formats at
    // the mouse, which needs screen coordinates.
    if (sender != SelLabel) return void(RunItem(menus.WAVPropMenu));
    const TPoint p = SelLabel->ClientToScreen({x, y});
    RunQuickPopupMenu(menus.WAVOptionsMenu, p.X, p.Y, SelLabel, menus.TimeFormatMenu);
}

void TSynthEditorForm::FormatIconClick(TObject*) {
    const TEditorMenus& menus = *WAVEditor->Menus;
    // Serves both icons: their states become the four checks, then one command is run. With
    // FormatIcon up and NumChansIcon down, 16 bit and stereo are checked. UpdateInfoText
    // afterwards sets the icons from the sample, so a conversion that didn't happen leaves no
    // wrong icon.
    menus.WAV16IMenu->SetChecked(!FormatIcon->Down());
    menus.WAV32FMenu->SetChecked(FormatIcon->Down());
    menus.WAVMonoMenu->SetChecked(!NumChansIcon->Down());
    menus.WAVStereoMenu->SetChecked(NumChansIcon->Down());
    WAVEditor->Commands->WAV16IMenuClick(menus.WAV16IMenu);
    UpdateInfoText();  // also when nothing has changed
}

void TSynthEditorForm::SynthPanelMouseWheel(TObject* sender, TShiftState shift, int wheelDelta, TPoint pos,
                                            bool& handled) {
    WAVEditor->View->FrameMouseWheel(sender, shift, wheelDelta, pos, handled);
}

// ---- Dragging the sample out

void TSynthEditorForm::DragBtnMouseDown(int x, int y, bool copy) {
    const TEditorMenus& menus = *WAVEditor->Menus;
    // The left button just notes the point; DragBtnMouseMove decides later whether this is a drag.
    if (!copy) return SetDragStartPoint(x, y);
    if (WAVEditor->Sample->IsEmpty()) return;
    WAVEditor->Commands->EditMenuCommand(menus.WCopyMenu);
    ShowButtonText(ToolButtons[DragBtn], L"Sent to clipboard", false);
}

void TSynthEditorForm::DragBtnMouseMove(TObject*, TShiftState, int x, int y) {
    if (!IsDragStarted(ToolButtons[DragBtn], x, y, -1) || WAVEditor->Sample->IsEmpty()) return;
    THostLink& host = Reverb.GetHost();
    // The destructor takes the host's dragging state back on every way out, also when an exception
    // other than the caught kind leaves the method.
    struct TDragging {
        explicit TDragging(THostLink& host) : Host(host) { Host.SetDragging(true); }
        ~TDragging() { Host.SetDragging(false); }
        THostLink& Host;
    } const dragging(host);
    try {
        WAVEditor->Files->DragSampleOut(host.ExportFolder(), host.MakeExportName({}));
    } catch (const Exception&) {  // the drop didn't happen; the file dialogs tell more
    }
}
