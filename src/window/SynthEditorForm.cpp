// How the window lives, and what its buttons do.
#include "window/SynthEditorForm.h"

#include <windows.h>

#include <algorithm>
#include <bit>
#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/text/QuickLabels.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/WinTools.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "plugin/ImpulseBuilder.h"
#include "sample/DSP_FFTFilter.h"
#include "ui/AnimClock.h"
#include "ui/LayeredAnims.h"
#include "ui/menus/QuickPopupMenu.h"
#include "ui/WallpaperPanels.h"
#include "vcl/ExtCtrls.h"
#include "vcl/HostReport.h"
#include "window/EditorHints.h"
#include "window/WindowColors.h"

constexpr UINT wmNews = WM_USER + 333;  // WParam: which

// ---- Life

void TSynthEditorForm::AfterCreation() {
    TForm::AfterCreation();
    ApplyMainDispMetrics(SynthPanel);
    EqualizerView = std::make_unique<TFrequencyView>(Reverb.GetImpulse(),
                                                     EditorFolder(DataFolder) + L"Spectrum gradients\\Furnace.bmp");
    EqualizerView->Scale = MakeEQScale();
    EqualizerView->InHz = true;
    EqualizerView->Tint(EnvEditor->Look->BaseColor);
    WAVEditor->LoadSaveSettings(false);
    EnvEditor->LoadSaveSettings(false);
    EnvEditor->SetEnvelope(&Reverb.GetEQMap());
    TabSelChange(nullptr);
    PaintBackground();
    LayOutTools();
    // The panel gets its window when it is shown: a host that only renders may have no display. A window of one of the
    // system's classes takes the news, as no class of our own may be left behind.
    const HWND window =
        CreateWindowExW(0, L"STATIC", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, ModuleInstance(), nullptr);
    if (!window) throw EOSError(GetLastError());
    SetWindowLongPtrW(window, GWLP_USERDATA, LONG_PTR(this));
    SetWindowLongPtrW(window, GWLP_WNDPROC, LONG_PTR(&TSynthEditorForm::HandleNews));
    NewsWindow = window;
}

void TSynthEditorForm::Shutdown() {
    if (const HWND window = NewsWindow.exchange(nullptr)) DestroyWindow(window);
    ShowIn(nullptr);
    WAVEditor->LoadSaveSettings(true);
    EnvEditor->LoadSaveSettings(true);
    EnvEditor->SetEnvelope(nullptr);
    TForm::Shutdown();
}

void TSynthEditorForm::ShowIn(HWND hostWindow) {
    const TAnimTickMethod tick = Bind<&TSynthEditorForm::EditorTick>(this);
    // A dialog has disabled the windows that there were, not the one that the panel moves to.
    if (hostWindow != SynthPanel->ParentWindow()) EndInput(nullptr);
    if (hostWindow) {
        SynthPanel->ShowInWindow(hostWindow);
        AnimClockRegister(tick, false);
        ForwardHintsOf(this);
    } else {
        AnimClockUnregister(tick);
        StopHintsOf(this);
        if (!SynthPanel->ParentWindow()) return;
        EnableWindow(Handle(), FALSE);  // a host may hand the focus on to the panel wherever that is
        SynthPanel->AttachToWindow(nullptr, this);
    }
}

void TSynthEditorForm::EndInput(TObject*) {
    EndNestedLoops(*this);
    if (GetCapture() && OwnsControl(GetCaptureControl())) ReleaseCapture();  // the control hears that it lost the mouse
    while (!HeldKeys.empty()) ReleaseKey(HeldKeys.back());
    if (ScrubBtn->Down()) Reverb.GetPreview().ResumeSpeed();
}

void TSynthEditorForm::EndWork() {
    EndInput(nullptr);
    Reverb.StopRecording();
    for (TMEnvEditor* const editor : {WAVEditor, EnvEditor}) {
        editor->Files->EndPreview();
        editor->Tools->ReleaseDialogs();
    }
}

// What is still at work below a call of the host's may yet open a menu or a dialog.
void TSynthEditorForm::Leave() {
    EndWork();
    ShowIn(nullptr);
    auto* const timer = Create<TTimer>(this);
    timer->SetInterval(10);
    timer->SetOnTimer(Bind<&TSynthEditorForm::EndInput>(this));
}

void TSynthEditorForm::ShowTrials(bool value) {
    for (TMEnvEditor* const editor : {WAVEditor, EnvEditor}) {
        editor->Tools->ShowTrials(value);
        editor->Files->ShowPreview(value);
    }
}

void TSynthEditorForm::Post(TPlugNews news) {
    const HWND window = NewsWindow;
    if (window && !Posted[int(news)].exchange(true)) PostMessageW(window, wmNews, WPARAM(news), 0);
}

LRESULT CALLBACK TSynthEditorForm::HandleNews(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != wmNews || wParam >= NumNews) return DefWindowProcW(window, message, wParam, lParam);
    if (WaitsForReport(window, message, wParam, lParam)) return 0;
    const TCallScope scope;
    auto& self = *reinterpret_cast<TSynthEditorForm*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    self.Posted[wParam] = false;
    self.Reverb.HandleNews(TPlugNews(wParam));
    return 0;
}

void TSynthEditorForm::SynthPanelRemote(const TMessage& message) {
    if (WaitsForReport(SynthPanel->WindowHandle(), message.Msg, message.WParam, message.LParam)) return;
    const int value = int(message.WParam);  // all that a program of 32 bits can send
    if (message.Msg == wmRecord) return RecBtn->SetDownNotify(value != 0, true);
    if (message.Msg == wmPlay) {
        if (value < 0) return Reverb.ButtonClicked(TPlugButton::Stop);
        if (value > 0 || WAVEditor->Mouse->DragState != Selecting) PlayBtn->SetDownNotify(value > 0, true);
        return;
    }
    // Nothing is selected below a dialog, which works on what there was.
    if (value ? !Application->ModalLevel() : ScrubStart != -1) SetScrubbing(value != 0);
}

bool TSynthEditorForm::OwnsControl(const TComponent* component) const {
    for (const TComponent* c = component; c; c = c->Owner())
        if (c == this) return true;
    return false;
}

void TSynthEditorForm::SetRecording(bool recording) {
    RecBtn->SetDown(recording);
    WAVEditor->SetEnabled(!recording && !EQPanel->Visible());
    EnableTools(!recording);
    for (TControl* const control :
         std::initializer_list<TControl*>{SmpRateLabel, NameLabel, SelLabel, FormatIcon, NumChansIcon})
        control->SetEnabled(!recording);
}

// ---- Knobs and buttons

void TSynthEditorForm::WheelChange(TObject* sender) {
    Reverb.KnobMoved(TKnob(static_cast<TVectorWheel*>(sender)->Tag));
}

void TSynthEditorForm::ButtonClick(TObject* sender) {
    const auto button = TPlugButton(static_cast<TQuickBtn*>(sender)->Tag);
    const TWeakRef self(this);
    Reverb.ButtonClicked(button);
    if (self && button == TPlugButton::KeyboardInput) TabSelChange(nullptr);
}

void TSynthEditorForm::SyncKbInput(bool on) {
    KbInputBtn->SetDown(on);
    TabSelChange(nullptr);
}

void TSynthEditorForm::CFEditingBtnClick(TObject*) {
    WAVEditor->SetCrossfadeEditing(CFEditingBtn->Down());
}
void TSynthEditorForm::VisBtnClick(TObject*) {
    WAVEditor->View->SetMode(WAVEditor->VisMode ^ 1);
}

// A recording lies in no file: there, too, the host shows the folder of impulses.
void TSynthEditorForm::Browse(String name) {
    if (name.empty()) name = Reverb.GetImpulseFolder();
    RemoveTrailingBackslash(name);
    Reverb.GetHost().ShowInBrowser(name);
}
void TSynthEditorForm::BrowseBtnClick(TObject*) {
    Browse(Reverb.GetImpulse().FileName);
}
void TSynthEditorForm::BrowseBtnMouseDown(TObject*, TMouseButton button, TShiftState, int, int) {
    if (button == mbRight) Browse({});
}

void TSynthEditorForm::UpdateUndoHint() {
    ShowButtonText(ToolButtons[UndoBtn], StripHintCodes(WAVEditor->Undo->LastUndoName), true);
}

// The text rises from the button.
void TSynthEditorForm::ShowButtonText(TQuickBtn* button, const String& text, bool light) {
    if (light) button->ToggleLight();
    if (SynthPanel->ParentWindow() != WindowHandle())  // else nobody sees it
        AnimateText(button->ClientToScreen({button->Width() - 2, button->Height() / 2 - 1}), text);
}

// ---- Latency

void TSynthEditorForm::SetLatencyMenuClick(TObject* sender) {
    const int kind = int(static_cast<TMenuItem*>(sender)->Tag);
    if (kind == LatencyReset) return Reverb.SetLatency(0);
    const TWeakRef self(this);
    const double framesPerUnit = kind == LatencyInMs ? Reverb.GetSampleRate() / 1000 : 1;
    const std::optional<String> text =
        Reverb.GetHost().PromptText(kind == LatencyInMs ? L"Latency (ms)" : L"Latency (samples)",
                                    RoundToText(Reverb.GetLatency() / framesPerUnit, 2));
    if (!self || !text) return;
    const double typed = StrToAmount(*text, kind == LatencyInMs ? 0 : INFINITY);  // nobody means parts of a sample
    Reverb.SetLatency(Round(std::min(typed * framesPerUnit, 1e9)));
}

void TSynthEditorForm::LatencyBtnMouseWheel(TObject*, TShiftState shift, int wheelDelta, TPoint, bool& handled) {
    Reverb.SetLatency(Reverb.GetLatency() + WheelNotches(LatencyBtn, wheelDelta) * (shift.Has(ssCtrl) ? 1 : 10));
    handled = true;
}

// ---- The editors

void TSynthEditorForm::EditorEndUpdate(TObject*, TMEUpdate flags) {
    Reverb.EndImpulseEdit(flags);
    if (flags & (MEUpdate_Waveform | MEUpdate_Format) && EqualizerView) DrawEqualizerView();
}

intptr_t TSynthEditorForm::EditorEvent(TObject* sender, TMEHostEvent event, int index, intptr_t value) {
    if (!SynthPanel || !KbInputBtn) return 0;  // not built yet
    switch (event) {
        case TMEHostEvent::Play:
            Reverb.GetPreview().SetLooping(value > 0 && index > 0);
            if (value > 0)
                PlayBtn->SetDownNotify(true, true);
            else
                Reverb.ButtonClicked(TPlugButton::Stop);  // the next play begins where the user is
            return 0;
        case TMEHostEvent::AutoScroll: {
            const bool wasOn = !NoAutoScrollBtn->Down();
            NoAutoScrollBtn->SetDownNotify(value == 0, true);
            return wasOn;
        }
        case TMEHostEvent::EndWork:
            EndWork();
            return 0;
        case TMEHostEvent::ViewOptions: {
            const auto& editor = *static_cast<TMEnvEditor*>(sender);
            VisBtn->SetDown(editor.VisMode == 1);
            CFEditingBtn->SetDown(editor.CrossfadeEditing);
            return 0;
        }
        case TMEHostEvent::PreviewSample:
            Reverb.GetPreview().PlayOnce(std::unique_ptr<TWAVSample>(reinterpret_cast<TWAVSample*>(value)));
            return 1;
        case TMEHostEvent::PlayPosition:
            return Round(Reverb.GetStatus().PreviewPosition);
        default:
            return 0;
    }
}

// The impulse becomes what the equaliser does, so that this can be edited as a sample.
void TSynthEditorForm::EQIntoImpulseMenuClick(TObject*) {
    const double rate = Reverb.GetSampleRate();
    const int size = 1 << std::clamp(CeilLog2(Round(rate * 0.1)), 4, 20);
    TWAVSample curve(1, sfFloat32, size + 1, true);
    if (curve.IsEmpty()) throw EOutOfMemory();
    FillEQCurve(curve, Reverb.GetEQMap(), rate / (2.0 * size));
    TWAVSample target(1, sfFloat32, 0, false);
    target.SampleRate = target.StoredRate = rate;
    TFFTFilter filter;
    filter.SetTarget(target);
    filter.SetEQCurve(curve, false, TFilterPhase::Minimum);
    TWAVSample impulse(filter.GetImpulse(), true);
    impulse.Amplify(0, impulse.Length - 1, float(rate / 44100));  // the reverb plays longer ones softer
    impulse.Comment = String(FromEqualizer) + MadeHere;

    EndWork();
    WAVEditor->Undo->EditAudio(L"EQ into impulse", ufSettings, MEUpdate_All, [&] {
        WAVEditor->Sample->Assign(impulse, spAll);
        WAVEditor->View->Refresh();
        Reverb.SetForImpulse(false, {{TKnob::Dry, 0},
                                     {TKnob::Wet, 1000},
                                     {TKnob::PreDelay, RowOf(TKnob::PreDelay).Default},
                                     {TKnob::SelfConv, RowOf(TKnob::SelfConv).Default},
                                     {TKnob::Stretch, RowOf(TKnob::Stretch).Default},
                                     {TKnob::EQMix, 0}});
    });
}
