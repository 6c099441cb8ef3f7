// What the editor shows: a sample or an envelope, and what follows from it for times and panels.
#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"

// ---- Samples

void TMEnvEditor::SetSample(TWAVSample* sample) {
    // EndWork runs while Sample still points to the old sample. With none shown there is nothing
    // to end.
    if (Sample) EndWork();
    AttachSample(sample);
}

void TMEnvEditor::AttachSample(TWAVSample* sample) {
    // Written as !(rate > 0), the test also turns away NaN, and isfinite turns away infinity. Such
    // a sample counts as none, so the one shown before is detached too.
    if (!sample || !(sample->SampleRate > 0) || !std::isfinite(sample->SampleRate)) return DetachSample();
    AmpMaps.CreateMaps(View->TotalTime);
    if (!Scope) CreateScope();
    const TRedrawLock lock(this);
    {
        // The inner block ends this edit while Sample is still the old one. The assignments below
        // must stay after it.
        const TEditorEdit edit(*this, MEUpdate_Selection, false);
        SetSelection(-1, -1);
    }
    Painter->Forget();
    EditMode = emSample;
    Sample = sample;
    Scope->Sample = sample;
    View->UsesTimeScroller = true;
    View->UsesLevelScroller = false;
    ArrangeControls();
    SyncRegionLock();
    Mouse->HotRegion = NoRegion;
    Look->LevelGradient.clear();
    Commands->SelectAmpEnvelope(AmpMapIndex);
    View->UpdateTimeBase();
    View->ResetZoom();
    View->ModeChanged();
    View->UpdateScrollRanges();
}

// Nothing may remember the sample or its lanes: the owner frees it next. The chosen lane stays chosen.
void TMEnvEditor::DetachSample() {
    // This stands before the early return, so the maps are freed even when no sample is shown.
    AmpMaps.FreeMaps();
    if (!Sample) return;
    Painter->Forget();
    Mouse->HotRegion = NoRegion;
    SelStart = SelEnd = -1;
    Sample = nullptr;
    Envelope = nullptr;  // was a lane
    if (Scope) Scope->Sample = nullptr;
    Repaint();
}

// AttachSample calls this only while there is no scope. The scope then outlives its samples:
// DetachSample clears just its Sample pointer.
void TMEnvEditor::CreateScope() {
    Scope.reset(Create<THQWAVScope>(nullptr));
    Scope->SetThreading(Scope->ThreadingFlags | 1);
    Scope->DynamicRange = 120;
    Scope->MipMapBlock = std::abs(Scope->MipMapBlock);
    View->ApplyScopeOptions();
    BuildGradientMenu();
    Tools->BuildScriptsMenu();
}

// ---- Envelopes

void TMEnvEditor::SetEnvelope(TCustomMEnvelope* envelope) {
    if (Envelope) EndWork();
    // The undo history is dropped for any envelope given here, even null or the one already shown.
    // AttachEnvelope itself leaves the history alone.
    Undo->ClearUndo();
    AttachEnvelope(envelope);
}

void TMEnvEditor::AttachEnvelope(TCustomMEnvelope* envelope) {
    const TRedrawLock lock(this);
    if (envelope != Envelope) Painter->Forget();
    Envelope = envelope;
    // The casts give null for a null envelope, so none of the branches is taken and EditMode keeps
    // its last value.
    if (dynamic_cast<TMEnvelope*>(envelope))
        EditMode = emEnvelope;
    else if (dynamic_cast<TMLFO*>(envelope))
        EditMode = emLFO;
    else if (dynamic_cast<TMMap*>(envelope))
        EditMode = emMap;
    if (Sample) return;  // a lane: the layout stays that of the sample

    Envelopes->TakeSharedItems();
    View->UpdateTimeRange();
    if (envelope) {
        View->SetSnapKind(0);
        View->UsesTimeScroller = envelope->Flags & 0x20;
        View->UsesLevelScroller = envelope->Flags & 0x40;
        if (Look->ZeroLineFromEnvelope) Look->ZeroLevel = envelope->Offset;
        ShowEnvelopeSettings();
    }
    Envelopes->UpdateDecayWheel();
    // ArrangeControls reads EditMode and both Uses...Scroller flags, so they have to be set by
    // now.
    ArrangeControls();
    View->ResetZoom();
}

// Copies the state of the envelope into the controls of its own panel. A TMMap matches neither
// branch, so nothing changes for it.
void TMEnvEditor::ShowEnvelopeSettings() {
    const auto showBoxes = [this](TVectorCheckBox* enable, TVectorCheckBox* tempo, TVectorCheckBox* global) {
        enable->SetDown(Envelope->Enabled != 0);
        tempo->SetVisible(Envelope->Flags & 0x01);
        tempo->SetDown(Envelope->SettingsFlags & TCustomMEnvelope::esfTempoTime);
        global->SetVisible(Envelope->Flags & 0x02);
        global->SetDown(Envelope->SettingsFlags & TCustomMEnvelope::esfGlobal);
    };
    if (auto* envelope = dynamic_cast<TMEnvelope*>(Envelope)) {
        showBoxes(EnvEnableBtn, EnvTempoBtn, EnvGlobalBtn);
        const bool hasWheels = envelope->Flags & 0x08;
        for (TVectorWheel* wheel : {EnvAttWheel, EnvDecWheel, EnvSusWheel, EnvRelWheel}) {
            // Tag is the index into Parameters, 0 to 3 as set in the envWheels table.
            wheel->SetValue(envelope->Parameters[wheel->Tag]);
            wheel->SetVisible(hasWheels);
        }
        for (TControl* label : {EnvAttLabel, EnvDecLabel, EnvSusLabel, EnvRelLabel}) label->SetVisible(hasWheels);
    } else if (auto* lfo = dynamic_cast<TMLFO*>(Envelope)) {
        showBoxes(LFOEnableBtn, LFOTempoBtn, LFOGlobalBtn);
        LFOSpeedWheel->SetValue(lfo->Speed);
        LFOTensionWheel->SetValue(lfo->LFOTension);
        LFOSkewWheel->SetValue(lfo->Skew);
        LFOPWWheel->SetValue(lfo->PulseWidth);
    }
}

// ---- Times
