#include "tools/ToolForms.h"

#include <chrono>
#include <utility>

#include "core/WinTools.h"
#include "editor/ClickFree.h"
#include "editor/EditorParts.h"

constexpr double PreviewSeconds = 5;
constexpr int UpdateDelay = 50;
constexpr std::chrono::milliseconds QuickUpdate(16);  // a picture of the screen

// ---- Audio

void TMEAudioToolForm::MakeBottomRow() {
    MakeResetButton();
    MakeAcceptButton();
    MakePreviewButton();
}

void TMEAudioToolForm::PrevBtnClick(TObject*) {
    if (!HasEditor()) return;
    const TWaitCursor wait;
    TFrameRange range;
    std::unique_ptr<TWAVSample> copy = Editor->Tools->MakePreviewSample(PreviewSeconds, Surroundings(), range);
    const int behind = copy->Length - 1 - range.Last;
    const double rate = copy->SampleRate;
    Process(*copy, range.First, range.Last);
    const double ratio = copy->SampleRate / rate;  // it may have been brought to an impulse's
    copy->SetLength(copy->Length - Round(behind * ratio));
    copy->DeleteFrames(0, Round(range.First * ratio) - 1);
    ShowStatus({});
    Editor->Tools->PlayPreviewSample(std::move(copy));
}

void TMEAudioToolForm::Apply(bool accepted) {
    if (!accepted) return;
    Editor->Undo->EditAudio(UndoName(), UndoFlags(), MEUpdate_All, [this] {
        int first, last;
        Editor->GetSelectionFrames(first, last);
        ProcessEditor(first, last);
        Editor->View->Refresh();
    });
    ShowStatus({});
}

void TMEAudioToolForm::ProcessEditor(int first, int last) {
    Editor->CrossfadeEdges(CaptureEdges, nullptr, first, last);
    Process(*Editor->Sample, first, last);
    Editor->CrossfadeEdges(FadeBack | ceFadeSample, nullptr, first, last);
}

void TMEAudioToolForm::Shutdown() {
    if (Editor) Editor->Tools->PlayPreviewSample(nullptr);
    TMEBaseModalForm::Shutdown();
}

// ---- Live

void TMELiveToolForm::Build() {
    TMEBaseModalForm::Build();
    UpdateTimer = Make<TTimer>(this, L"UpdateTimer");
    UpdateTimer->SetEnabled(false);
    UpdateTimer->SetInterval(UpdateDelay);
    UpdateTimer->SetOnTimer(Bind<&TMELiveToolForm::UpdateTimerTimer>(this));
}

void TMELiveToolForm::MakeBottomRow() {
    MakeResetButton();
    MakeAcceptButton();
}

void TMELiveToolForm::Setup(TMEnvEditor& editor) {
    Origin = editor.Origin();
    TMEBaseModalForm::Setup(editor);
    IsReady = true;
    UpdateNow();
}

void TMELiveToolForm::Apply(bool accepted) {
    if (!std::exchange(IsReady, false)) return;  // taken back already
    UpdateTimer->SetEnabled(false);
    UpdateFromOrigin(accepted, accepted);
}

void TMELiveToolForm::UpdateFromOrigin(bool change, bool withUndo) {
    Editor->SetOrigin(Origin);
    Update(change, withUndo);
    if (!change) Editor->SetOrigin(Origin);
}

void TMELiveToolForm::ShowTrial(bool value) {
    if (!IsReady) return;
    if (value) return UpdateNow();
    UpdateFromOrigin(false, false);
}

// While the settings are read, each of them reports a change: one update at the end will do.
void TMELiveToolForm::UpdateNow() {
    UpdateTimer->SetEnabled(false);
    if (!IsReady || !HasEditor()) return;
    const auto start = std::chrono::steady_clock::now();
    UpdateFromOrigin(true, false);
    if (!IsReady && HasEditor()) return UpdateFromOrigin(false, false);  // the host has closed it meanwhile
    IsSlow = std::chrono::steady_clock::now() - start > QuickUpdate;
}

void TMELiveToolForm::UpdateSoon() {
    if (IsSlow)
        ScheduleUpdate();
    else
        UpdateNow();
}

void TMELiveToolForm::ScheduleUpdate() {
    UpdateTimer->SetEnabled(false);
    UpdateTimer->SetEnabled(IsReady);
}

// ---- Curves

void TMEEnvelopeToolForm::ShowEditorState() {
    Backup = Editor->Envelope->Clone();
}

void TMEEnvelopeToolForm::Update(bool change, bool withUndo) {
    const TWaitCursor wait;
    const std::unique_ptr<TCustomMEnvelope> changed = Backup->Clone();
    if (change) Change(*changed);
    {
        const TEditorEdit edit(*Editor, MEUpdate_Curve, false);
        Editor->Envelope->Assign(*Backup);
        if (withUndo) Editor->Undo->SaveEnvUndo(UndoName());
        Editor->Envelope->Assign(*changed);
        Editor->Envelope->Prepare();
    }
    Editor->Envelopes->EnvelopeEdited();
}
