#include "editor/EditorMenus.h"

#include "vcl/Building.h"

void TEditorMenus::Build() {
    PointMenu = Make<TQuickPopupMenu>(&Editor, L"PointMenu");
    EnvOptionsMenu = Make<TQuickPopupMenu>(&Editor, L"EnvOptionsMenu");
    WAVOptionsMenu = Make<TQuickPopupMenu>(&Editor, L"WAVOptionsMenu");
    RegionMenu = Make<TQuickPopupMenu>(&Editor, L"RegionMenu");
}
void TEditorMenus::UpdateMenuUndoItems() {}
void TEditorMenus::WAVOptionsMenuPopup(TObject*) {}
void TEditorMenus::WAVOptionsMenuOpenWindow(TObject*, TQuickPopupMenuWindow*) {}
void TEditorMenus::SnapMenuClick(TObject*) {}
void TEditorMenus::SnapZCMenuClick(TObject*) {}
void TEditorMenus::ViewSpecMenuClick(TObject*) {}
void TEditorMenus::ViewDualMenuClick(TObject*) {}
void TEditorMenus::ViewScrollerAboveMenuClick(TObject*) {}
void TEditorMenus::ViewGradientMenuClick(TObject*) {}
void TEditorMenus::SpecNatScaleMenuClick(TObject*) {}
void TEditorMenus::SpecDraftMenuClick(TObject*) {}
void TEditorMenus::N16bands7Click(TObject*) {}
void TEditorMenus::ScopeChan0MenuClick(TObject*) {}
void TEditorMenus::ScopeFancyMenuClick(TObject*) {}
void TEditorMenus::LockRegionsMenuClick(TObject*) {}
