#include "editor/EnvelopeCommands.h"

void TEnvelopeCommands::EnvelopeEdited() {}
void TEnvelopeCommands::EnvAttWheelChange(TObject*) {}
void TEnvelopeCommands::EnvAttWheelMouseDown(TObject*, TMouseButton, TShiftState, int, int) {}
void TEnvelopeCommands::EnvRelWheelMouseUp(TObject*, TMouseButton, TShiftState, int, int) {}
void TEnvelopeCommands::EnvTempoBtnClick(TObject*) {}
void TEnvelopeCommands::LFOTensionWheelChange(TObject*) {}
void TEnvelopeCommands::LFOTempoBtnClick(TObject*) {}
void TEnvelopeCommands::LFOEnableBtnClick(TObject*) {}
void TEnvelopeCommands::UpdateDecayWheel() {}
void TEnvelopeCommands::EnvOptionsMenuPopup(TObject*) {}
void TEnvelopeCommands::EnvResetMenuClick(TObject*) {}
void TEnvelopeCommands::EnvSmoothResetMenuClick(TObject*) {}
void TEnvelopeCommands::LFOBipolarTensionMenuClick(TObject*) {}
void TEnvelopeCommands::LFOFrozenMenuClick(TObject*) {}
void TEnvelopeCommands::MakeAllLoopMenuClick(TObject*) {}
void TEnvelopeCommands::InsPointAtMarkerMenuClick(TObject*) {}
void TEnvelopeCommands::FlipMenuClick(TObject*) {}
void TEnvelopeCommands::NormLevelsMenuClick(TObject*) {}
void TEnvelopeCommands::SmoothUpAMenuClick(TObject*) {}
void TEnvelopeCommands::MakePointsSmoothMenuClick(TObject*) {}
void TEnvelopeCommands::CancelVolMapMenuClick(TObject*) {}
void TEnvelopeCommands::VolMapAddPointsMenuClick(TObject*) {}
void TEnvelopeCommands::VolMapAddPointsRMenuClick(TObject*) {}
void TEnvelopeCommands::MixVolMapMenuClick(TObject*) {}
void TEnvelopeCommands::PointMenuPopup(TObject*) {}
void TEnvelopeCommands::PointMenuOpenWindow(TObject*, TQuickPopupMenuWindow*) {}
void TEnvelopeCommands::PtDeleteMenuClick(TObject*) {}
void TEnvelopeCommands::PtCurve0MenuClick(TObject*) {}
void TEnvelopeCommands::PtArpNextMenuClick(TObject*) {}
void TEnvelopeCommands::PtSusMenuClick(TObject*) {}
void TEnvelopeCommands::PtCopyValueMenuClick(TObject*) {}
void TEnvelopeCommands::PtPasteValueMenuClick(TObject*) {}
void TEnvelopeCommands::PtTypeInValueMenuClick(TObject*) {}
