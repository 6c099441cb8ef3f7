// Waveform and spectrum, zoom commands and the buttons of the view.
#include <algorithm>
#include <cmath>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"
#include "vcl/Application.h"

// ---- Waveform and spectrum

void TEditorView::SetMode(int mode) {
    Editor.VisMode = mode;
    ModeChanged();
    // Only a waveform alone is drawn fast enough to grow smoothly; a spectrum jumps to its new size.
    const int time = std::abs(Editor.TimeScroller->SmoothingTime());
    Editor.TimeScroller->SetSmoothingTime(SmoothWaveScrolling && mode != 1 && !Editor.DualVisMode ? -time : time);
    Editor.ViewNoiseBtn->SetShowDisabled(mode == 1);
    Editor.VisModeBtn->SetDown(mode == 1);
}

void TEditorView::ModeChanged() {
    if (!Editor.Sample) return;
    ApplySpectrumSettings(0);
    Editor.Commands->UpdateAmpEnvelopeLayer();
    Editor.ArrangeButtons();
    Editor.Repaint();
    Editor.NotifyHost(TMEHostEvent::ViewOptions);
}

void TEditorView::ApplySpectrumSettings(int resolution) {
    if (!Editor.Scope) return;
    constexpr int fullResolution = 16384, draftResolution = 1024;
    int bands = Editor.SpecNatView ? Editor.SpecMaxBands
                                   : std::min(Editor.SpecMaxBands, (Editor.EnvVisual->Height() + 1) * 3 / 2);
    if (DraftSpectrum) bands = std::min(bands, 1024 >> int(Editor.SpecReassigned));
    if (resolution == 0) resolution = Editor.SpecHQ > 0 && !DraftSpectrum ? fullResolution : draftResolution;
    Editor.Scope->MaxColumnSpan = resolution;
    Editor.Scope->Reassigned = Editor.SpecReassigned;
    Editor.Scope->NaturalWeighting = Editor.SpecNatWeight;
    Editor.Scope->SetFFTSize(bands, Editor.SpecEnhancedTime && !DraftSpectrum ? 256 : 0);

    const double lowest = 440 * std::exp2(-33 / 12.0);  // a low C
    SpectrumScale.Setup(lowest, Editor.Sample ? Editor.Sample->SampleRate / 2 : 22050, Editor.SpecNatView);
    Editor.Scope->SetFrequencyScale(Editor.EnvVisual->Height(), SpectrumScale);
}

const TWAVSample* TEditorView::AxisSample() const {
    return Editor.Sample;
}

double TEditorView::SpectrumFrequency(double position) const {
    return SpectrumScale.ToValue(position) / SpectrumScale.Max;
}

void TEditorView::SetDraftSpectrum(bool value) {
    if (value == DraftSpectrum) return;
    DraftSpectrum = value;
    if (!Editor.Sample || Editor.VisMode != 1) return;
    ApplySpectrumSettings(0);
    if (!value) Editor.Repaint();
}

void TEditorView::ApplyScopeOptions() {
    if (!Editor.Scope) return;
    Editor.Scope->FancyPeaks = Editor.ScopeFancy;
    Editor.Scope->SoftCurve = 1;
}

// ---- Zooming

int TEditorView::AxisZoomFlags() const {
    if (!Zoomable || Axes[axTime].Kind == 2) return 0;
    return Editor.Sample ? 1 : 3;
}

// Where the mouse is in the part that is shown, from 0 to 1.
double TEditorView::TimeBelowMouse(TPoint screen) const {
    const TPoint p = Editor.EnvVisual->ScreenToClient(screen);
    return (PixelToTime(p.X) - Editor.TimeScroller->Position()) / Editor.TimeScroller->SelLength();
}

void TEditorView::ZoomCommand(TObject* sender) {
    enum { ZoomIn, ZoomOut, ShowAll, ShowSelection, ShowSelectionStart, ShowSelectionEnd };
    const auto showAround = [this](double centre, double half) {
        Editor.TimeScroller->SetSelRange(centre - half, centre + half);
    };
    const int command = int(static_cast<TComponent*>(sender)->Tag);
    switch (command) {
        case ZoomIn:
        case ZoomOut: {
            POINT mouse;
            double place = RanByShortCut && GetCursorPos(&mouse) ? TimeBelowMouse({mouse.x, mouse.y}) : 0.5;
            if (!(place >= 0 && place <= 1)) place = 0.5;  // what lies there isn't shown
            return Editor.TimeScroller->ZoomAround(std::exp2(command == ZoomIn ? -0.225 : 0.225), place);
        }
        case ShowAll:
            return Editor.TimeScroller->SetSelRange(Editor.TimeScroller->Min(), Editor.TimeScroller->Max());
        case ShowSelection:
            if (!Editor.HasSelection()) return;
            return showAround((Editor.SelStart + Editor.SelEnd) / 2,
                              std::max((Editor.SelEnd - Editor.SelStart) / 2, Editor.TimeScroller->SelMin()));
        case ShowSelectionStart:
        case ShowSelectionEnd:
            if (!Editor.HasSelection() || !Editor.Sample) return;
            return showAround(command == ShowSelectionStart ? Editor.SelStart : Editor.SelEnd,
                              SamplesToTime(Editor.EnvVisual->Width()) / 4);
    }
}

void TEditorView::FrameMouseWheel(TObject*, TShiftState shift, int wheelDelta, TPoint mousePos, bool& handled) {
    const auto isOver = [mousePos](TControl* control) {
        const TPoint p = control->ScreenToClient(mousePos);
        return control->Visible() && p.X >= 0 && p.Y >= 0 && p.X < control->Width() && p.Y < control->Height();
    };
    if (!isOver(Editor.EnvVisual) && !isOver(Editor.TimeScroller)) return;
    int lines = ::Mouse->WheelScrollLines();
    if (lines < 0) lines = 3;  // the system scrolls by pages
    const double step = shift.Has(ssCtrl) ? 0.075 / 4 : 0.075;
    const double factor = std::exp2(-double(wheelDelta) * lines / WHEEL_DELTA * step);
    const int zoomable = AxisZoomFlags();
    if ((shift.Has(ssShift) || shift.Has(ssAlt)) && zoomable & 2) {
        const double level = PixelToLevel(Editor.EnvVisual->ScreenToClient(mousePos).Y);
        Editor.LevelScroller->ZoomAround(
            factor, (-level - Editor.LevelScroller->Position()) / Editor.LevelScroller->SelLength());
    }
    if (!shift.Has(ssAlt) && zoomable & 1) Editor.TimeScroller->ZoomAround(factor, TimeBelowMouse(mousePos));
    handled = true;
}

// ---- Snapping

void TEditorView::SetSnapKind(int kind) {
    constexpr const wchar_t* names[] = {L"Snap to grid", L"Snap to regions", L"Snap to samples",
                                        L"Snap to zero-crossing", L"Snap to pitch period"};
    Editor.SnapKind = std::clamp(kind, 0, int(std::size(names)) - 1);
    Editor.SnapBtn->SetHint(String(L"|^d") + names[Editor.SnapKind]);
}

bool TEditorView::IsSnapActive(TShiftState shift) const {
    return Editor.Snap != shift.Has(ssAlt);
}
