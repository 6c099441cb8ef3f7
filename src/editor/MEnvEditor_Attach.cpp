// What the editor shows: a sample or an envelope, and what follows from it for times and panels.
#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"

// ---- Samples

void TMEnvEditor::AttachSample(TWAVSample* sample) {
    if (!sample || !(sample->SampleRate > 0) || !std::isfinite(sample->SampleRate)) return DetachSample();
    AmpMaps.CreateMaps(TotalTime);
    if (!Scope) CreateScope();
    const TRedrawLock lock(this);
    {
        const TEditorEdit edit(*this, MEUpdate_Selection, false);
        SetSelection(-1, -1);
    }
    Painter->Forget();
    EditMode = emSample;
    Sample = sample;
    Scope->Sample = sample;
    UsesTimeScroller = true;
    UsesLevelScroller = false;
    ArrangeControls();
    SyncRegionLock();
    Mouse->HotRegion = NoRegion;
    LevelGradient.clear();
    ApplyTimeFormat();
    Commands->SelectAmpEnvelope(AmpMapIndex);
    UpdateTimeBase();
    ResetZoom();
    ViewModeChanged();
    UpdateScrollRanges();
}

// Nothing may remember the sample or its lanes: the owner frees it next. The chosen lane stays chosen.
void TMEnvEditor::DetachSample() {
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

void TMEnvEditor::CreateScope() {
    Scope.reset(Create<THQWAVScope>(nullptr));
    Scope->SetThreading(Scope->ThreadingFlags | 1);
    Scope->DynamicRange = 120;
    Scope->MipMapBlock = std::abs(Scope->MipMapBlock);
    ApplyScopeOptions();
    BuildGradientMenu();
    BuildScriptsMenu();
}

// ---- Envelopes

void TMEnvEditor::SetEnvelope(TCustomMEnvelope* envelope) {
    Undo->ClearUndo();
    AttachEnvelope(envelope);
}

void TMEnvEditor::AttachEnvelope(TCustomMEnvelope* envelope) {
    const TRedrawLock lock(this);
    if (envelope != Envelope) Painter->Forget();
    Envelope = envelope;
    if (dynamic_cast<TMEnvelope*>(envelope))
        EditMode = emEnvelope;
    else if (dynamic_cast<TMLFO*>(envelope))
        EditMode = emLFO;
    else if (dynamic_cast<TMMap*>(envelope))
        EditMode = emMap;
    if (Sample) return;  // a lane: the layout stays that of the sample

    UpdateTimeRange();
    if (envelope) {
        SetSnapKind(0);
        UsesTimeScroller = envelope->Flags & 0x20;
        UsesLevelScroller = envelope->Flags & 0x40;
        if (ZeroLineFromEnvelope) ZeroLevel = envelope->Offset;
        ShowEnvelopeSettings();
    }
    Envelopes->UpdateDecayWheel();
    ArrangeControls();
    ResetZoom();
}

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

// An LFO in tempo rests at whole and simple fractions of beats.
void TMEnvEditor::UpdateLFOPauses() {
    const auto* lfo = dynamic_cast<TMLFO*>(Envelope);
    if (!lfo) return;
    std::vector<int> pauses;
    if (lfo->SettingsFlags & TCustomMEnvelope::esfTempoTime)
        for (const double beats : {64.0, 32.0, 16.0, 8.0, 4.0, 2.0, 1.0, 0.75, 0.5, 0.25})
            pauses.push_back(Round(TMLFO::PeriodToSpeed(beats)));
    LFOSpeedWheel->SetPauses(pauses);
}

// ---- Times

void TMEnvEditor::UpdateTimeRange() {
    if (Sample) {
        TempoMode = Sample->IsLoop && Sample->Tempo >= 10 && Sample->Tempo <= 999;
        TotalTime = SamplesToTime(std::max(Sample->Length, 1));
        SamplesPerPixel = TimePerPixel / SamplesToTime(1);
        UpdateLaneLengths();
    } else if (Envelope) {
        BipolarLevels = Envelope->IsBipolar();
        TempoMode = Envelope->SettingsFlags & TCustomMEnvelope::esfTempoTime;
        TotalTime = Envelope->FixedLength;
    }
    LevelGradient.clear();
}

// The lanes span the sample. Drawn points stay where they are.
void TMEnvEditor::UpdateLaneLengths() {
    if (!AmpMaps.HasMaps() || AmpMaps.Map(0).FixedLength == TotalTime) return;
    const TEditorEdit edit(*this, MEUpdate_Points);
    if (AmpMaps.NeutralState(15) == 2) return AmpMaps.ResetMaps(TotalTime, 15);
    for (int i = 0; i < TEditVol::NumMaps; i++) AmpMaps.Map(i).FixedLength = TotalTime;
}

void TMEnvEditor::SetHostTimeInfo(int stepsPerBar, int stepsPerBeat, int ticksPerBeat) {
    if (stepsPerBar < 1 || stepsPerBeat < 1 || ticksPerBeat < 1) return;
    StepsPerBar = stepsPerBar;
    StepsPerBeat = stepsPerBeat;
    TicksPerBeat = ticksPerBeat;
    UpdateTimeBase();
}

void TMEnvEditor::UpdateTimeBase() {
    UpdateTimeRange();
    NotifyHost(TMEHostEvent::TimeBase);
    SetGridUnits(int(NotifyHost(TMEHostEvent::GridDivisor)));
    UpdateGridSteps();
    UpdateDownbeat();
    Repaint();
    UpdateLFOPauses();
}

void TMEnvEditor::UpdateDownbeat() {
    double offset = 0;
    if (Axes[axTime].Kind == 1 && TempoMode && Sample && Sample->GetDownbeatPos() != 0)
        offset = SamplesToTime(Sample->GetDownbeatPos());
    if (Axes[axTime].GridOffset == offset) return;
    Axes[axTime].GridOffset = offset;
    Repaint();
}

void TMEnvEditor::SetLayer(int layer, int kind, TValueFormat format, double step, int subdivisions, int flag,
                           int option) {
    SetLayerEx(layer, kind, format, step, subdivisions, 0, flag, option);
}

void TMEnvEditor::SetLayerEx(int layer, int kind, TValueFormat format, double step, int subdivisions, int bars,
                             int flag, int option) {
    TEditorAxis& axis = Axes[layer];
    axis.Kind = kind;
    axis.ValueFormat = format;
    axis.GridFlag = kind == 1 ? 1 : flag;
    axis.GridStep = axis.SecondStep = axis.FineStep = step;
    axis.BeatSubdivision = subdivisions;
    axis.BarSubdivision = bars;
    axis.BeatLength = step * subdivisions;
    axis.BarLength = step * bars;
    axis.Option = option;
    axis.Snappable = step > 0;
    UpdateGridSteps();
}
