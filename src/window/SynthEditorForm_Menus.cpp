// The tool buttons and what the window adds to the editor's menus.
#include "controls/CheckBoxes.h"
#include "core/WinTools.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "graphics/DIBmp.h"
#include "ui/QuickPopupWindow.h"
#include "ui/WallpaperPanels.h"
#include "window/SynthEditorForm.h"

namespace {

using TItem = TQuickMenuItem* TEditorMenuItems::*;

// What a tool button does: it opens a menu, or runs an item by the left and another one by the right button.
struct TToolAction {
    TItem Menu, Left, Right;
};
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
    if (!item || !item->OnClick) return false;
    item->OnClick(item);
    return true;
}

void TSynthEditorForm::ToolClick(TObject* sender) {
    const auto tool = static_cast<TQuickBtn*>(sender)->Tag;
    if (tool == UndoBtn) {
        WAVEditor->Undo->Undo();
        UpdateUndoHint();
    } else if (const TItem item = toolActions[tool].Left) {
        RunItem((*WAVEditor->Menus).*item);
    }
}

void TSynthEditorForm::ToolMouseDown(TObject* sender, TMouseButton button, TShiftState, int, int) {
    if (button != mbRight) return;
    if (const TItem item = toolActions[static_cast<TQuickBtn*>(sender)->Tag].Right) RunItem((*WAVEditor->Menus).*item);
}

void TSynthEditorForm::LogoBtnMouseDown(TObject*, TMouseButton, TShiftState, int, int) {}

void TSynthEditorForm::NoEmbedAudioMenuClick(TObject*) {}

void TSynthEditorForm::SynthPanelMouseWheel(TObject* sender, TShiftState shift, int wheelDelta, TPoint pos,
                                            bool& handled) {
    WAVEditor->FrameMouseWheel(sender, shift, wheelDelta, pos, handled);
}

// ---- Dragging the sample out

void TSynthEditorForm::DragBtnMouseDown(TObject*, TMouseButton, TShiftState, int x, int y) {
    SetDragStartPoint(x, y);
}

void TSynthEditorForm::DragBtnMouseMove(TObject*, TShiftState, int, int) {}
