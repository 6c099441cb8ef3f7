// Wheels and boxes of a curve, and what can be done to all of it.
#include "editor/EnvelopeCommands.h"

#include <algorithm>

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "core/AllTools.h"
#include "editor/EditorParts.h"

// Changes the whole curve, as one step of the history.
template <class Change>
void TEnvelopeCommands::ChangeCurve(const wchar_t* name, Change change) {
    if (!Editor.Envelope) return;
    // Saved before the edit starts, so that the history holds the curve as it was. The inner block
    // ends the edit before EnvelopeEdited selects the lane again or repaints.
    Editor.Undo->SaveEnvUndo(name);
    {
        const TEditorEdit edit(Editor, MEUpdate_Curve, false);
        change(*Editor.Envelope);
        Editor.Envelope->Prepare();
    }
    EnvelopeEdited();
}

void TEnvelopeCommands::EnvelopeEdited() {
    if (Editor.Sample)
        Editor.Commands->SelectAmpEnvelope(Editor.AmpMapIndex);
    else
        Editor.Repaint();
}

// ---- Wheels

void TEnvelopeCommands::EnvAttWheelChange(TObject* sender) {
    // The cast gives null for a missing envelope as well as for one of another type, so one test
    // covers both.
    auto* const envelope = dynamic_cast<TMEnvelope*>(Editor.Envelope);
    if (!envelope) return;
    const auto& wheel = *static_cast<TVectorWheel*>(sender);
    constexpr int sustainWheel = 2;
    {
        const TEditorEdit edit(Editor, MEUpdate_ADSR);
        // The wheel's Tag is the index into Parameters. The painter compares the same numbers in
        // ApplyHeldWheel and reads the factors renewed here, so the tags and both places have to
        // agree.
        envelope->Parameters[wheel.Tag] = wheel.Value();
        envelope->UpdateFactors();
    }
    // The sustain wheel reads as a share of its maximum, the others as a factor with 100% in the
    // middle: at half of the maximum the first shows 50% and the others 100%.
    Editor.SetStatusText(wheel.Tag == sustainWheel ? IntToStr(wheel.Value() * 100 / wheel.Max()) + L"%"
                                                   : FloatToStrF(wheel.Value() * 200.0 / wheel.Max(), 2) + L"%");
    Editor.EnvEnableBtn->SetDownNotify(true, true);
}

// While a wheel is held, the view shows which section it moves.
void TEnvelopeCommands::EnvAttWheelMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int, int) {
    auto* const wheel = static_cast<TVectorWheel*>(sender);
    const bool opensMenu = button == mbRight && wheel->GetPopupMenu();
    // These presses don't count as holding the wheel, so the view keeps its normal look.
    if (opensMenu || button == mbMiddle || shift.Has(ssAlt) || shift.Has(ssMiddle)) return;
    Editor.Mouse->ActiveWheelTag = int(wheel->Tag);
    Editor.Repaint();
}

void TEnvelopeCommands::EnvRelWheelMouseUp(TObject*, TMouseButton, TShiftState, int, int) {
    // A tag of -1 means that no wheel is held. A release after a press that was ignored above ends
    // here without a repaint.
    if (Editor.Mouse->ActiveWheelTag < 0) return;
    Editor.Mouse->ActiveWheelTag = -1;
    Editor.Repaint();
}

void TEnvelopeCommands::UpdateDecayWheel() {
    if (Editor.Envelope && Editor.Envelope->AttackEnd >= 0)
        Editor.EnvDecWheel->SetPauses({16, 32, 64, 128});
    else
        Editor.EnvDecWheel->SetPauses({128});
}

void TEnvelopeCommands::LFOTensionWheelChange(TObject* sender) {
    auto* const lfo = dynamic_cast<TMLFO*>(Editor.Envelope);
    if (!lfo) return;
    const auto& wheel = *static_cast<TVectorWheel*>(sender);
    constexpr int speedWheel = 4;  // followed by the others
    {
        const TEditorEdit edit(Editor, MEUpdate_LFOParam);
        // Listed in the order of the wheel tags: 4 is Speed, 5 LFOTension, 6 Skew and 7
        // PulseWidth. Any other tag would index outside the array, so a new wheel needs its entry
        // here.
        int* const parameters[] = {&lfo->Speed, &lfo->LFOTension, &lfo->Skew, &lfo->PulseWidth};
        *parameters[wheel.Tag - speedWheel] = wheel.Value();
        lfo->Prepare();
    }
    if (wheel.Tag == speedWheel) {
        // Half a tick, in beats: with 24 ticks to a beat it is 0.5 / 24, about 0.021. It is added
        // to the text in bars and beats alone.
        const double period = TMLFO::SpeedToPeriod(lfo->Speed), halfTick = 0.5 / Editor.View->TicksPerBeat;
        const TEditorAxis& axis = Editor.View->Axes[axTime];
        // Limits the text to 999 bars. BarLength can be 0, as SetLayer leaves it, and the limit is
        // then 999 beats instead of nothing.
        const double longest = 999 * std::max(axis.BarLength, 1.0);
        Editor.SetStatusText(L"Phase: " +
                             (lfo->SettingsFlags & TCustomMEnvelope::esfTempoTime
                                  ? Editor.View->BarBeatTickText(std::min(period + halfTick, longest), true)
                                  : Editor.View->ValueText(axTime, period)));
    } else {
        Editor.SetStatusText(IntToStr(wheel.Value() * 100 / wheel.Max()) + L"%");
    }
    Editor.LFOEnableBtn->SetDownNotify(true, true);
}

// ---- Boxes

void TEnvelopeCommands::SetSettingsFlags(const wchar_t* name, TMEUpdate update, int flags) {
    // The callers have to make sure that there is an envelope; it is used unchecked here. The
    // flags are stored in eight bits, so higher ones would be lost.
    Editor.Undo->SaveEnvUndo(name);
    const TEditorEdit edit(Editor, update, false);
    Editor.Envelope->SettingsFlags = uint8_t(flags);
    Editor.Envelope->Prepare();
}

void TEnvelopeCommands::EnvTempoBtnClick(TObject*) {
    if (!Editor.Envelope) return;
    // The new flags come from the two buttons alone; other setting bits are cleared.
    SetSettingsFlags(L"change sync", MEUpdate_TempoBased,
                     (Editor.EnvTempoBtn->Down() ? TCustomMEnvelope::esfTempoTime : 0) |
                         (Editor.EnvGlobalBtn->Down() ? TCustomMEnvelope::esfGlobal : 0));
    // UpdateTimeRange takes TempoMode from the sync flag when no sample is shown, so the time base
    // is rebuilt once the flag has its new value.
    Editor.View->UpdateTimeBase();
    Editor.EnvEnableBtn->SetDownNotify(true, true);
}

void TEnvelopeCommands::ChangeLFOFlags(const wchar_t* name, TMEUpdate update, int flags) {
    SetSettingsFlags(name, update, flags);
    Editor.View->UpdateTimeBase();
    Editor.LFOEnableBtn->SetDownNotify(true, true);
}

void TEnvelopeCommands::LFOTempoBtnClick(TObject*) {
    if (!Editor.Envelope) return;
    // The bits that the two buttons stand for. They are rebuilt from the buttons, and the rest,
    // such as the frozen state, is kept.
    constexpr int shown = TCustomMEnvelope::esfTempoTime | TCustomMEnvelope::esfGlobal;
    ChangeLFOFlags(L"change sync", MEUpdate_TempoBased | MEUpdate_Global,
                   (Editor.Envelope->SettingsFlags & ~shown) |
                       (Editor.LFOTempoBtn->Down() ? TCustomMEnvelope::esfTempoTime : 0) |
                       (Editor.LFOGlobalBtn->Down() ? TCustomMEnvelope::esfGlobal : 0));
}

void TEnvelopeCommands::LFOBipolarTensionMenuClick(TObject*) {
    if (!Editor.Envelope) return;
    const int others = Editor.Envelope->SettingsFlags & ~TCustomMEnvelope::esfWholeRange;
    // The item is the inverse of the flag: checked means that esfWholeRange is absent.
    const bool isBipolar = Editor.Menus->LFOBipolarTensionMenu->Checked();
    ChangeLFOFlags(L"change bipolar LFO tension", MEUpdate_Global,
                   others | (isBipolar ? 0 : TCustomMEnvelope::esfWholeRange));
}

// A frozen LFO stands still at its phase, the same for all notes; thawed, it stays a global one.
void TEnvelopeCommands::LFOFrozenMenuClick(TObject*) {
    if (!Editor.Envelope) return;
    int flags = Editor.Envelope->SettingsFlags & ~TCustomMEnvelope::esfFrozen;
    if (Editor.Menus->LFOFrozenMenu->Checked()) {
        flags |= TCustomMEnvelope::esfFrozen | TCustomMEnvelope::esfGlobal;
        // The button has to follow the flag. LFOTempoBtnClick reads the button, and would
        // otherwise drop the global flag at the next click on either box.
        Editor.LFOGlobalBtn->SetDown(true);
    }
    ChangeLFOFlags(L"change frozen LFO", MEUpdate_TempoBased | MEUpdate_Global, flags);
}

void TEnvelopeCommands::LFOEnableBtnClick(TObject* sender) {
    if (!Editor.Envelope) return;
    Editor.Undo->SaveEnvUndo(L"change enabled");
    const TEditorEdit edit(Editor, MEUpdate_Enable);
    Editor.Envelope->Enabled = static_cast<TVectorCheckBox*>(sender)->Down() ? -1 : 0;
}

// ---- The whole curve

void TEnvelopeCommands::EnvResetMenuClick(TObject*) {
    ChangeCurve(L"reset", [](TCustomMEnvelope& curve) { curve.Clear(); });
}

void TEnvelopeCommands::NormLevelsMenuClick(TObject*) {
    ChangeCurve(L"normalize levels", [](TCustomMEnvelope& curve) { curve.NormalizeValues(0, 1); });
}

void TEnvelopeCommands::MakeAllLoopMenuClick(TObject*) {
    ChangeCurve(L"make all loop", [](TCustomMEnvelope& curve) { curve.LoopWhole(); });
}

void TEnvelopeCommands::FlipMenuClick(TObject*) {
    ChangeCurve(L"flip vertically", [](TCustomMEnvelope& curve) { curve.InvertValues(); });
}

void TEnvelopeCommands::MakePointsSmoothMenuClick(TObject*) {
    ChangeCurve(L"turn all points smooth", [](TCustomMEnvelope& curve) {
        for (TMEnvPoint& point : curve.Points) {
            point.Shape = esSmooth;
            point.Tension = 0;
        }
    });
    Editor.CurrentShape = esSmooth;
    Editor.CurrentTension = 0;
}

void TEnvelopeCommands::SmoothUpAMenuClick(TObject*) {
    ChangeCurve(L"smooth up abrupt changes", [](TCustomMEnvelope& curve) { curve.SoftenSteps(); });
    if (Editor.Envelope) Editor.AttachEnvelope(Editor.Envelope);  // it may have become longer
}

void TEnvelopeCommands::InsPointAtMarkerMenuClick(TObject*) {
    ChangeCurve(L"insert point(s) at marker(s)", [this](TCustomMEnvelope& curve) {
        const double length = curve.TotalLength();
        // Markers of other kinds and those beyond the curve are passed over; both ends count as
        // inside.
        for (const TPlayMarker& marker : Editor.Markers->List)
            if (marker.Kind == 0 && marker.Pos1 >= 0 && marker.Pos1 <= length) curve.SplitAt(marker.Pos1);
    });
}

// Points at equal distances that follow the curve as it is.
void TEnvelopeCommands::EnvSmoothResetMenuClick(TObject*) {
    ChangeCurve(L"prepare for smooth editing", [this](TCustomMEnvelope& curve) {
        // The new points are built in a copy, because the old curve must stay intact while ValueAt
        // samples it. Assign replaces it at the very end.
        const std::unique_ptr<TCustomMEnvelope> smooth = curve.Clone();
        smooth->Clear();
        // Taken between the two calls: after Clear it is the length of a reset curve, and after
        // ClearPoints there are no points left to measure.
        const double length = smooth->TotalLength();
        smooth->ClearPoints();
        const auto follow = [&](double time) {
            smooth->AddPointAtTime(time, float(curve.ValueAt(time) + curve.Offset), 0);
        };
        follow(0);
        const TEditorAxis& axis = Editor.View->Axes[axTime];
        // One point per beat, unless a beat is longer than a quarter of the curve. With a length
        // of 2 and beats of 1, 1 is more than 0.5, so the fine step is used.
        const double step = axis.BeatLength > length / 4 ? axis.FineStep : axis.BeatLength;
        constexpr int mostPoints = 4096;
        // A step of zero would never reach the end, and a tiny one would flood the curve. Both
        // fail this test and leave just the two ends. Multiplying by i keeps rounding errors from
        // adding up.
        if (step > length / mostPoints)
            for (int i = 1; i * step < length; i++) follow(i * step);
        if (length > 0) follow(length);
        // Starts at 1, since the first point has no segment before it to shape.
        for (int i = 1; i < smooth->Count(); i++) smooth->Points[size_t(i)].Shape = esSmooth;
        smooth->Prepare();
        curve.Assign(*smooth);
    });
}

// ---- Lanes

void TEnvelopeCommands::CancelVolMapMenuClick(TObject*) {
    Editor.Undo->SaveEnvUndo(L"cancel envelope");
    {
        const TEditorEdit edit(Editor, MEUpdate_Points);
        constexpr int allLanes = 15;
        Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, allLanes);
    }
    Editor.Commands->SelectAmpEnvelope(-1);
}

// At both ends of each range and half way between them, so that a part can be moved without the rest.
void TEnvelopeCommands::AddPointsAt(std::span<const std::pair<double, double>> ranges) {
    std::vector<double> times;
    // A range from 1 to 3 gives 1, 2 and 3. Times past the end are pulled back to it.
    for (const auto& [start, end] : ranges)
        for (const double time : {start, (start + end) / 2, end})
            times.push_back(std::min(time, Editor.View->TotalTime));
    // SplitAtAll gets the times in ascending order. Ranges that touch leave equal times in the
    // list.
    std::ranges::sort(times);
    // When every time has its point already, this returns before the undo is saved, so that
    // repeating the command adds no empty step to the history.
    if (std::ranges::all_of(times, [&](double time) { return Editor.Envelope->FindPointAtTime(time) >= 0; })) return;
    Editor.Undo->SaveEnvUndo(L"add points");
    const TEditorEdit edit(Editor, MEUpdate_Points);
    Editor.Envelope->SplitAtAll(times);
    Editor.Envelope->Prepare();
}

void TEnvelopeCommands::VolMapAddPointsMenuClick(TObject*) {
    if (!Editor.Envelope || !Editor.HasSelection()) return;
    const std::pair selection{Editor.SelStart, Editor.SelEnd};
    // The span refers to the local pair, which is enough because AddPointsAt uses it during the
    // call alone.
    AddPointsAt({&selection, 1});
}

void TEnvelopeCommands::VolMapAddPointsRMenuClick(TObject*) {
    if (!Editor.Envelope || !Editor.Sample || Editor.Sample->Regions.empty()) return;
    // Each end is taken one frame further, as the edge behind the last frame, so that a region and
    // one that follows directly meet at the same time.
    std::vector<std::pair<double, double>> ranges;
    for (int i = 0; i < Editor.Sample->RegionCount(); i++)
        ranges.emplace_back(Editor.View->SamplesToTime(Editor.Sample->GetRegion(i)->SampleStart),
                            Editor.View->SamplesToTime(Editor.Sample->GetRegionEnd(i) + 1.0));
    AddPointsAt(ranges);
}

void TEnvelopeCommands::MixVolMapMenuClick(TObject*) {
    Editor.Commands->MixdownAmpEnvelopes(true);
}

// An LFO in tempo rests at whole and simple fractions of beats.
void TEnvelopeCommands::UpdateLFOPauses() {
    const auto* lfo = dynamic_cast<TMLFO*>(Editor.Envelope);
    if (!lfo) return;
    std::vector<int> pauses;
    // Without tempo the list stays empty and is still handed over, so that the wheel isn't left
    // with the pauses of an earlier LFO.
    if (lfo->SettingsFlags & TCustomMEnvelope::esfTempoTime)
        for (const double beats : {64.0, 32.0, 16.0, 8.0, 4.0, 2.0, 1.0, 0.75, 0.5, 0.25})
            pauses.push_back(Round(TMLFO::PeriodToSpeed(beats)));
    Editor.LFOSpeedWheel->SetPauses(pauses);
}
