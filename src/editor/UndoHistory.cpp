#include "editor/EditorParts.h"
TUndoItem::~TUndoItem() = default;
TUndoHistory::TUndoHistory(TMEnvEditor& editor) : Editor(editor) {}
TUndoHistory::~TUndoHistory() = default;
void TUndoHistory::SaveUndo(const String&, int) {}
void TUndoHistory::Undo() {}
void TUndoHistory::RestoreUndo(int) {}
void TUndoHistory::ClearUndo() {}
void TUndoHistory::SetUndoDepth(int) {}
void TUndoHistory::TakeBack(const TUndoItem*) {}
TUndoItem* TUndoHistory::UndoItemAt(int) const {
    return nullptr;
}
void TUndoHistory::GetUndoRedoNames(String&, String&) const {}
String TUndoHistory::UndoLevelText() const {
    return {};
}
void TUndoHistory::RenderUndoState(int, TWAVSample&) {}
void TUndoHistory::UndoMenuClick(TObject*) {}
void TUndoHistory::UndoBtnClick(TObject*) {}
void TUndoHistory::UndoBtnMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
void TUndoHistory::UndoBackMenuClick(TObject*) {}
void TUndoHistory::UndoHistMenuClick(TObject*) {}
void TUndoHistory::UndoHistItemClick(TObject*) {}
void TUndoHistory::UndoMixEnvelopeClick(TObject*) {}
void TUndoHistory::UndoMixSpectralClick(TObject*) {}
void TUndoHistory::NoAudioUndoMenuClick(TObject*) {}
