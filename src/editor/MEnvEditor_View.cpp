// Waveform and spectrum, zoom commands and the buttons of the view.
#include <algorithm>
#include <cmath>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"
#include "vcl/Application.h"

// ---- Waveform and spectrum

void TMEnvEditor::SetViewMode(int mode) {
    VisMode = mode;
    ViewModeChanged();
    // Only a waveform alone is drawn fast enough to grow smoothly; a spectrum jumps to its new size.
    const int time = std::abs(TimeScroller->SmoothingTime());
    // The sign switches smooth growing on, the amount is the time. Taking the absolute value first
    // keeps repeated calls from flipping it.
    TimeScroller->SetSmoothingTime(SmoothWaveScrolling && mode != 1 && !DualVisMode ? -time : time);
    ViewNoiseBtn->SetShowDisabled(mode == 1);
    VisModeBtn->SetDown(mode == 1);
}

void TMEnvEditor::ViewModeChanged() {
    if (!Sample) return;
    // Settings come before Repaint, so that the new picture is drawn with them.
    ApplySpectrumSettings(0);
    Commands->UpdateAmpEnvelopeLayer();
    ArrangeButtons();
    Repaint();
    NotifyHost(TMEHostEvent::ViewOptions);
}

// Passes the options on to Scope. A resolution of 0 means that quality and draft mode decide.
void TMEnvEditor::ApplySpectrumSettings(int resolution) {
    if (!Scope) return;
    constexpr int fullResolution = 16384, draftResolution = 1024;
    // Outside the natural view, more than about one and a half bands per row would not be visible:
    // a height of 399 allows at most 600.
    int bands = SpecNatView ? SpecMaxBands : std::min(SpecMaxBands, (EnvVisual->Height() + 1) * 3 / 2);
    // A draft has at most 1024 bands, or 512 when reassigned, as the bool shifts by one.
    if (DraftSpectrum) bands = std::min(bands, 1024 >> int(SpecReassigned));
    if (resolution == 0) resolution = SpecHQ > 0 && !DraftSpectrum ? fullResolution : draftResolution;
    Scope->MaxColumnSpan = resolution;
    Scope->Reassigned = SpecReassigned;
    Scope->NaturalWeighting = SpecNatWeight;
    Scope->SetFFTSize(bands, SpecEnhancedTime && !DraftSpectrum ? 256 : 0);

    // 33 semitones below 440 Hz, about 65.4 Hz.
    const double lowest = 440 * std::exp2(-33 / 12.0);  // a low C
    // The scale ends at half the sample rate, the highest frequency that a sample can hold. It
    // must be set up before Scope receives it in the next line.
    SpectrumScale.Setup(lowest, Sample ? Sample->SampleRate / 2 : 22050, SpecNatView);
    Scope->SetFrequencyScale(EnvVisual->Height(), SpectrumScale);
}

// The frequency at a position as a fraction of the top of the scale, not in Hz.
double TMEnvEditor::SpectrumFrequency(double position) const {
    return SpectrumScale.ToValue(position) / SpectrumScale.Max;
}

void TMEnvEditor::SetDraftSpectrum(bool value) {
    if (value == DraftSpectrum) return;
    DraftSpectrum = value;
    // The flag is kept even if no spectrum is shown, and counts the next time that the settings
    // are applied.
    if (!Sample || VisMode != 1) return;
    ApplySpectrumSettings(0);
    // Only the return to full quality repaints here; TimeScrollerChange, which turns the draft on,
    // invalidates the view itself.
    if (!value) Repaint();
}

void TMEnvEditor::ApplyScopeOptions() {
    if (!Scope) return;
    Scope->FancyPeaks = ScopeFancy;
    Scope->SoftCurve = 1;
}

// ---- Zooming

int TMEnvEditor::AxisZoomFlags() const {
    // Bit 1 allows zooming times, bit 2 levels; FrameMouseWheel tests them one by one. With a
    // sample only times can be zoomed.
    if (!Zoomable || Axes[axTime].Kind == 2) return 0;
    return Sample ? 1 : 3;
}

// Where the mouse is in the part that is shown, from 0 to 1.
double TMEnvEditor::TimeBelowMouse(TPoint screen) const {
    const TPoint p = EnvVisual->ScreenToClient(screen);
    return (PixelToTime(p.X) - TimeScroller->Position()) / TimeScroller->SelLength();
}

void TMEnvEditor::ZoomCommand(TObject* sender) {
    // The senders' tags are these numbers, so the order must match them.
    enum { ZoomIn, ZoomOut, ShowAll, ShowSelection, ShowSelectionStart, ShowSelectionEnd };
    const auto showAround = [this](double centre, double half) {
        TimeScroller->SetSelRange(centre - half, centre + half);
    };
    const int command = int(static_cast<TComponent*>(sender)->Tag);
    switch (command) {
        case ZoomIn:
        case ZoomOut: {
            POINT mouse;
            // A shortcut zooms around the mouse. Started in another way, the mouse is where the
            // command was clicked, so the middle of the view is used, as it is when the position
            // can't be read.
            const bool isAtMouse = RanByShortCut && GetCursorPos(&mouse);
            // The factors are about 0.856 and 1.169. They are inverse to each other, so zooming in
            // and out again restores the length.
            return TimeScroller->ZoomAround(std::exp2(command == ZoomIn ? -0.225 : 0.225),
                                            isAtMouse ? TimeBelowMouse({mouse.x, mouse.y}) : 0.5);
        }
        case ShowAll:
            // Goes up to Max, whereas ZoomTo(-1, -1) ends at MoveMax.
            return TimeScroller->SetSelRange(TimeScroller->Min(), TimeScroller->Max());
        case ShowSelection:
            if (!HasSelection()) return;
            // The lower bound keeps a very short selection from asking for less than the bar can
            // show.
            return showAround((SelStart + SelEnd) / 2, std::max((SelEnd - SelStart) / 2, TimeScroller->SelMin()));
        case ShowSelectionStart:
        case ShowSelectionEnd:
            if (!HasSelection() || !Sample) return;
            // A quarter of the width on either side: in 800 pixels, 200 samples before the edge
            // and 200 after it, thus two pixels per sample.
            return showAround(command == ShowSelectionStart ? SelStart : SelEnd, SamplesToTime(EnvVisual->Width()) / 4);
    }
}

// The plain wheel zooms times, Shift times and levels, Alt levels alone, and Ctrl makes the steps
// four times finer. Levels need bit 2 of AxisZoomFlags.
void TMEnvEditor::FrameMouseWheel(TObject*, TShiftState shift, int wheelDelta, TPoint mousePos, bool& handled) {
    const auto isOver = [mousePos](TControl* control) {
        const TPoint p = control->ScreenToClient(mousePos);
        return control->Visible() && p.X >= 0 && p.Y >= 0 && p.X < control->Width() && p.Y < control->Height();
    };
    // Leaves handled as it was, so that a wheel turned elsewhere can still serve another control.
    if (!isOver(EnvVisual) && !isOver(TimeScroller)) return;
    // The global Mouse of the application, not the editor's member of the same name.
    int lines = ::Mouse->WheelScrollLines();
    if (lines < 0) lines = 3;  // the system scrolls by pages
    const double step = shift.Has(ssCtrl) ? 0.075 / 4 : 0.075;
    // One notch forwards with three lines gives 2 to the power of -0.225, the same step as the
    // ZoomIn command.
    const double factor = std::exp2(-double(wheelDelta) * lines / WHEEL_DELTA * step);
    const int zoomable = AxisZoomFlags();
    if ((shift.Has(ssShift) || shift.Has(ssAlt)) && zoomable & 2) {
        const double level = PixelToLevel(EnvVisual->ScreenToClient(mousePos).Y);
        // The level is negated to match the bar's values; the result is the place below the mouse
        // as a fraction of the visible range, which stays put while zooming.
        LevelScroller->ZoomAround(factor, (-level - LevelScroller->Position()) / LevelScroller->SelLength());
    }
    if (!shift.Has(ssAlt) && zoomable & 1) TimeScroller->ZoomAround(factor, TimeBelowMouse(mousePos));
    handled = true;
}

// ---- Snapping

void TMEnvEditor::SetSnapKind(int kind) {
    constexpr const wchar_t* names[] = {L"Snap to grid", L"Snap to regions", L"Snap to samples",
                                        L"Snap to zero-crossing", L"Snap to pitch period"};
    // The clamp also protects the index into names in the next line.
    SnapKind = std::clamp(kind, 0, int(std::size(names)) - 1);
    SnapBtn->SetHint(String(L"|^d") + names[SnapKind]);
}

bool TMEnvEditor::IsSnapActive(TShiftState shift) const {
    // Alt reverses the button: it suspends snapping that is on and turns on snapping that is off.
    return Snap != shift.Has(ssAlt);
}

// ---- Buttons

void TMEnvEditor::VisModeBtnClick(TObject*) {
    // The button's state serves as the mode: up is 0, the waveform, and down is 1, the spectrum.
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
    // The points are hidden while frozen and come back afterwards.
    PointsVisible = !Frozen;
    UpdateGridColor();
    EnvVisual->SetCursor(Frozen ? crCross : crDefault);
    LevelGradient.clear();
    Repaint();
}

void TMEnvEditor::CFEditingBtnClick(TObject*) {
    SetCrossfadeEditing(CFEditingBtn->Down());
}

void TMEnvEditor::SlideBtnClick(TObject*) {
    // Reads all three buttons whichever was clicked, so the fields match them after each call.
    Slide = SlideBtn->Down();
    Snap = SnapBtn->Down();
    StepMode = StepBtn->Down();
}
