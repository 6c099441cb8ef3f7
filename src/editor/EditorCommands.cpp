#include "editor/EditorParts.h"
void TEditorCommands::WDelMenuClick(TObject*) {}
void TEditorCommands::DeselMenuClick(TObject*) {}
void TEditorCommands::SelZoomMenuClick(TObject*) {}
void TEditorCommands::EditMenuClick(TObject*) {}
void TEditorCommands::PasteMixEnvelope(TWAVSample&, int&, int&) {}
void TEditorCommands::PasteMixSpectral(TWAVSample&, int, int&) {}
void TEditorCommands::WAV16IMenuClick(TObject*) {}
void TEditorCommands::NewMenuClick(TObject*) {}
void TEditorCommands::ClearSample() {}
void TEditorCommands::NormalizeMenuClick(TObject*) {}
void TEditorCommands::GetNoiseThresMenuClick(TObject*) {}
void TEditorCommands::ScratchMenuClick(TObject*) {}
void TEditorCommands::SelectAmpEnvelope(int) {}
void TEditorCommands::UpdateAmpEnvelopeLayer() {}
void TEditorCommands::MixdownAmpEnvelopes(bool) {}
void TEditorCommands::EditVolSelChange(TObject*) {}
void TEditorCommands::EditVolSelPaintCell(TObject*, int, float, TRect) {}
