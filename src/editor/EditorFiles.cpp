#include "editor/EditorFiles.h"

TEditorFiles::TEditorFiles(TMEnvEditor& editor) : Editor(editor), DragWAV(Create<TDropFileSource>(nullptr)) {}
TEditorFiles::~TEditorFiles() = default;
bool TEditorFiles::LoadFile(const String&) {
    return false;
}
void TEditorFiles::LoadSampleMenuClick(TObject*) {}
void TEditorFiles::FileMenuClick(TObject*) {}
void TEditorFiles::SaveSampleMenuClick(TObject*) {}
void TEditorFiles::SaveSample24BitWavMenuClick(TObject*) {}
void TEditorFiles::SaveRegions0MenuClick(TObject*) {}
void TEditorFiles::SaveDisplayMenuClick(TObject*) {}
void TEditorFiles::SaveSampleAs(int) {}
void TEditorFiles::StateFileDialog(bool) {}
void TEditorFiles::OpenMenuClick(TObject*) {}
void TEditorFiles::SaveMenuClick(TObject*) {}
void TEditorFiles::CopyMenuClick(TObject*) {}
void TEditorFiles::PasteMenuClick(TObject*) {}
bool TEditorFiles::CanPasteState() const {
    return false;
}
void TEditorFiles::EnvelopeReloaded() {}
void TEditorFiles::DragSampleOut(const String&, const String&) {}
