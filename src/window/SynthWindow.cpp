/*
 * Puts the form behind the interface through which the reverb talks to its window. Calls are
 * passed on to the form, or straight to the editor for sample, view and undo. The tab and a few
 * buttons are not stored like the others, so they are told apart here before the general path. The
 * class stays local to this file, and callers get it through CreateSynthWindow as an IPlugWindow.
 */
#include "window/SynthWindow.h"

#include <algorithm>
#include <utility>

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/scrolling/QuickScroller.h"
#include "editor/EditorParts.h"
#include "formats/SmpLoader.h"
#include "ui/WallpaperPanels.h"
#include "window/SynthEditorForm.h"

namespace {

// BeginEdit hands the reverb's flags to the editor as a plain number, so both sets must have equal
// values. A change on one side stops the build here.
static_assert(int(efCurves) == (MEUpdate_Points | MEUpdate_Tensions) && int(efWaveform) == MEUpdate_Waveform &&
              int(efFormat) == MEUpdate_Format && int(efView) == MEUpdate_Selection &&
              int(efRegions) == MEUpdate_Regions && int(efAll) == MEUpdate_All);

// The form as the reverb knows it.
class TSynthWindow final : public IPlugWindow {
public:
    explicit TSynthWindow(IReverb& reverb)
        : Form(Create<TSynthEditorForm>(nullptr, reverb)), Editor(*Form->WAVEditor) {}

    void* ShowIn(void* hostWindow) override {
        Form->ShowIn(HWND(hostWindow));
        // As in the VCL, Handle() makes the window if there is none yet, while WindowHandle() just
        // reports it. Without a host window nothing is created for the answer.
        return hostWindow ? Form->SynthPanel->Handle() : Form->SynthPanel->WindowHandle();
    }
    void Leave() override { Form->Leave(); }
    double DisplayScale() const override { return Form->SynthPanel->Metrics().ScaleFactor; }
    bool IsModalDialogOpen() const override { return Application->ModalLevel() > 0; }
    void Post(TPlugNews news) override { Form->Post(news); }

    int KnobValue(TKnob knob) const override {
        return knob == TKnob::Tab ? Form->TabSel->Value() : Form->Knobs[size_t(knob)]->Value();
    }
    void SetKnob(TKnob knob, int value, bool notify) override {
        // Knobs has no entry for the tab, so it must be sorted out before the index is used.
        // TabSelChange is called by hand to bring panels and menus in line, and notify plays no
        // part for the tab.
        if (knob != TKnob::Tab) return Form->Knobs[size_t(knob)]->SetValueEx(value, notify);
        Form->TabSel->SetDown(value != 0);
        Form->TabSelChange(nullptr);
    }
    bool IsDown(TPlugButton button) const override {
        // NoEmbed is a flag without a button. ButtonOf would answer with LogoBtn for it.
        return button == TPlugButton::NoEmbed ? Form->NoEmbed : ButtonOf(button)->Down();
    }
    void SetDown(TPlugButton button, bool down, bool notify) override;
    void SetRecording(bool recording) override { Form->SetRecording(recording); }
    void UpdateInfo() override {
        Form->UpdateInfoText();
        Form->UpdateLatencyText();
    }
    bool EditorCommand(int command, int value) override { return Form->EditorCommand(command, value); }

    void EndWork() override { Form->EndWork(); }
    void ShowTrials(bool value) override { Form->ShowTrials(value); }
    // The editor gets the address of the reverb's map, so this has to be called again when another
    // map takes its place.
    void EqualizerReplaced() override { Form->EnvEditor->SetEnvelope(&Form->Reverb.GetEQMap()); }
    void SetSample(TWAVSample* sample) override { Editor.SetSample(sample); }
    TLoadedSample ReadFile(const String& fileName) override;
    void ReplaceSample(const TLoadedSample& loaded) override { Editor.Files->ReplaceSample(loaded); }
    const TSampleOrigin& Origin() const override { return Editor.Origin(); }
    void SetOrigin(TSampleOrigin origin) override { Editor.SetOrigin(std::move(origin)); }
    TEditVol& AmpEnvelopes() override { return Editor.AmpMaps; }
    void SetHostTempo(double tempo) override { Editor.View->DefaultTempo = tempo; }
    double HostTempo() const override { return Editor.View->DefaultTempo; }
    // Reads three numbers, so info must point to at least that many.
    void SetHostTimeInfo(const int32_t* info) override { Editor.View->SetHostTimeInfo(info[0], info[1], info[2]); }

    void ClearUndo() override { Editor.Undo->ClearUndo(); }
    void SaveUndoAudio(const String& name) override { Editor.Undo->SaveUndoAudio(name, ufSettings); }
    void SaveReplaced(const String& name) override { Editor.Undo->SaveReplaced(name); }
    void BeginEdit(uint16_t flags) override { Editor.BeginEdit(flags); }
    void EndEdit() override { Editor.EndEdit(true); }
    void SetStatusText(const String& text) override { Editor.SetStatusText(text); }

    TSavedView View() const override;
    void SetView(const TSavedView& view) override;
    bool GetPlayRange(int& first, int& last) const override;
    double PlayStart() const override { return Editor.GetPlayStart(); }
    void PlayPositionMoved() override { Form->PlayPositionMoved(); }
    double StepLength() const override { return Editor.View->Axes[axTime].GridStep; }
    double SamplesToTime(double frames) const override { return Editor.View->SamplesToTime(frames); }
    double TimeToSamples(double time) const override { return Editor.View->TimeToSamples(time); }

private:
    TQuickBtn* ButtonOf(TPlugButton button) const;

    // Must stay before Editor: members are made in this order, and Editor refers to an object that
    // Form owns.
    const TOwned<TSynthEditorForm> Form;
    TMEnvEditor& Editor;
};

// There is no default, so a compiler that checks switches over enums can report a new button that
// has no case. NoEmbed and Logo both end at LogoBtn.
TQuickBtn* TSynthWindow::ButtonOf(TPlugButton button) const {
    switch (button) {
        case TPlugButton::Play:
            return Form->PlayBtn;
        case TPlugButton::Stop:
            return Form->StopBtn;
        case TPlugButton::Record:
            return Form->RecBtn;
        case TPlugButton::Scrub:
            return Form->ScrubBtn;
        case TPlugButton::Trigger:
            return Form->TrigImpBtn;
        case TPlugButton::Normalize:
            return Form->NormBtn;
        case TPlugButton::NoAutoScroll:
            return Form->NoAutoScrollBtn;
        case TPlugButton::KeyboardInput:
            return Form->KbInputBtn;
        case TPlugButton::NoEmbed:
        case TPlugButton::Logo:
            break;
    }
    return Form->LogoBtn;
}

// NoEmbed and Logo ignore notify: the one is stored, the other just lit. KeyboardInput without
// notice goes through SyncKbInput, and with notice it takes the same path as the rest.
void TSynthWindow::SetDown(TPlugButton button, bool down, bool notify) {
    if (button == TPlugButton::NoEmbed)
        Form->NoEmbed = down;
    else if (button == TPlugButton::Logo)
        Form->LogoBtn->SetLit(down);
    else if (button == TPlugButton::KeyboardInput && !notify)
        Form->SyncKbInput(down);
    else
        ButtonOf(button)->SetDownNotify(down, notify);
}

TLoadedSample TSynthWindow::ReadFile(const String& fileName) {
    TLoadResult result;
    TLoadedSample loaded = Editor.Files->ReadSample(fileName, result);
    // The warning is shown here, but the result is still returned, so the caller must test Sample
    // before using it.
    if (!loaded.Sample) Form->Reverb.GetHost().ShowWarning(L"Error", LoadFailure(result));
    return loaded;
}

// What plays isn't cut off by a selection that the mouse is still making.
bool TSynthWindow::GetPlayRange(int& first, int& last) const {
    if (!Editor.GetSelectionFrames(first, last)) return false;
    if (Editor.Mouse->DragState != Selecting) return true;
    // While the mouse is selecting, the whole sample is the range and the answer is false, as
    // without a selection. The last frame is included: 1000 frames give 0 to 999.
    first = 0;
    last = Editor.Sample->Length - 1;
    return false;
}

TSavedView TSynthWindow::View() const {
    const TQuickScroller& bar = *Editor.TimeScroller;
    // The visible part is kept as start and end, not as start and length, since SetView passes
    // both to ZoomTo. A bar at 200 with a length of 300 gives 200 and 500.
    return {Editor.SelStart, Editor.SelEnd, bar.Position(), bar.Position() + bar.SelLength(), Editor.NoiseLevel};
}

void TSynthWindow::SetView(const TSavedView& view) {
    Editor.View->Refresh();
    Editor.SetSelection(view.SelStart, view.SelEnd);
    Editor.View->ZoomTo(view.ViewStart, view.ViewEnd);
    Editor.SetEnvDisplayLevel(view.EnvDisplayLevel);
}

}  // namespace

// The caller owns the window. The form goes on using the reverb, so the reverb must outlive it.
std::unique_ptr<IPlugWindow> CreateSynthWindow(IReverb& reverb) {
    return std::make_unique<TSynthWindow>(reverb);
}
