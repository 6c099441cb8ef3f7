// Waveform and spectrum, zoom commands and the buttons of the view.
#include "controls/QuickBtn.h"
#include "controls/QuickScroller.h"
#include "editor/EditorParts.h"

double TMEnvEditor::SpectrumFrequency(double position) const {
    return SpectrumScale.ToValue(position);
}

void TMEnvEditor::SetViewMode(int mode) {
    VisMode = mode;
    ViewModeChanged();
    VisModeBtn->SetDown(mode == 1);
}

void TMEnvEditor::ViewModeChanged() {
    if (!Sample) return;
    ApplySpectrumSettings(0);
    Repaint();
    Commands->UpdateAmpEnvelopeLayer();
    NotifyHost(TMEHostEvent::ViewOptions);
}

void TMEnvEditor::ApplySpectrumSettings(int) {}

void TMEnvEditor::ApplyScopeOptions() {
    if (!Scope) return;
    Scope->FancyPeaks = ScopeFancy;
    Scope->SoftCurve = 1;
}

void TMEnvEditor::SetDraftSpectrum(bool value) {
    if (value == DraftSpectrum) return;
    DraftSpectrum = value;
    if (!Sample || VisMode != 1) return;
    ApplySpectrumSettings(0);
    if (!value) Repaint();
}

int TMEnvEditor::AxisZoomFlags() const {
    if (!Zoomable || Axes[axTime].Kind == 2) return 0;
    return Sample ? 1 : 3;
}

void TMEnvEditor::ZoomCommand(TObject*) {}
void TMEnvEditor::FrameMouseWheel(TObject*, TShiftState, int, TPoint, bool&) {}

void TMEnvEditor::SetSnapKind(int kind) {
    SnapKind = kind;
}
bool TMEnvEditor::IsSnapActive(TShiftState shift) const {
    return Snap != shift.Has(ssAlt);
}

void TMEnvEditor::VisModeBtnClick(TObject*) {
    SetViewMode(VisModeBtn->Down());
}
void TMEnvEditor::ViewNoiseBtnClick(TObject*) {
    ViewNoise = ViewNoiseBtn->Down();
    Repaint();
}
void TMEnvEditor::ViewPointsBtnClick(TObject*) {
    ViewPoints = ViewPointsBtn->Down();
    Repaint();
}
void TMEnvEditor::FreezeBtnClick(TObject*) {
    Frozen = FreezeBtn->Down();
    PointsVisible = !Frozen;
    UpdateGridColor();
    LevelGradient.clear();
    Repaint();
}
void TMEnvEditor::CFEditingBtnClick(TObject*) {
    SetCrossfadeEditing(CFEditingBtn->Down());
}
void TMEnvEditor::SlideBtnClick(TObject*) {
    Slide = SlideBtn->Down();
    Snap = SnapBtn->Down();
    StepMode = StepBtn->Down();
}
