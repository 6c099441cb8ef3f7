#include "editor/EditorParts.h"
void TEditorRegions::AddRegionPrompt(int, int, bool, bool) {}
void TEditorRegions::AddRgnMenuClick(TObject*) {}
void TEditorRegions::AddDownbeatMenuClick(TObject*) {}
void TEditorRegions::DelRegionsMenuClick(TObject*) {}
void TEditorRegions::RenameRegionsMenuClick(TObject*) {}
void TEditorRegions::AutoRenameRegionsMenuClick(TObject*) {}
void TEditorRegions::AssignRegionsMenuClick(TObject*) {}
void TEditorRegions::RegionsToWMenuClick(TObject*) {}
void TEditorRegions::AutoRoughMenuClick(TObject*) {}
void TEditorRegions::GridSmallMenuClick(TObject*) {}
void TEditorRegions::BeatDetectMenuClick(TObject*) {}
void TEditorRegions::PitchSliceMenuClick(TObject*) {}
void TEditorRegions::ZXCheckRegionsMenuClick(TObject*) {}
void TEditorRegions::NormalizeRegionsMenuClick(TObject*) {}
void TEditorRegions::DeclickInRegionsMenuClick(TObject*) {}
void TEditorRegions::RegionMenuPopup(TObject*) {}
void TEditorRegions::RegionMenuOpenWindow(TObject*, TQuickPopupMenuWindow*) {}
void TEditorRegions::RgnDelMenuClick(TObject*) {}
void TEditorRegions::RgnCloneMenuClick(TObject*) {}
void TEditorRegions::RgnChangeMenuClick(TObject*) {}
void TEditorRegions::RgnSetNameMenuClick(TObject*) {}
void TEditorRegions::RgnQuickSetNameMenuClick(TObject*) {}
void TEditorRegions::RgnQName1MenuClick(TObject*) {}
void TEditorRegions::RgnQSetNameCancelMenuClick(TObject*) {}
void TEditorRegions::RgnSetNoteMenuClick(TObject*) {}
void TEditorRegions::DefaultNoteMenuClick(TObject*) {}
void TEditorRegions::SetRegionType0MenuClick(TObject*) {}
void TEditorRegions::LoopNMenuClick(TObject*) {}
void TEditorRegions::RgnSelMenuClick(TObject*) {}
void TEditorRegions::RgnZoomMenuClick(TObject*) {}
