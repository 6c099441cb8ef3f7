#include "tools/DrumStretchForm.h"

#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/buttons/QuickCombo.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/text/QuickMemo.h"
#include "controls/VectorPanel.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "tools/DrumStretch.h"
#include "ui/forms/SaveToReg.h"

// ---- Controls

void TMEDrumStretchToolForm::Build() {
    TMEAmountToolForm::Build();
    SetClip(nullptr, L"Drum(loop) stretcher", L"MEDrumStretchToolForm", L"Drum(loop) stretch");
    SetClientSize(334, 400);
    const int below = BelowCaption + AmountHeight + 2;
    TimePanel = MakeFoldingPanel(this, L"TimePanel", L"Amount", below + 32);
    MakeAmountControls(TimePanel, BelowCaption);
    AutoSliceBox = MakeToolCheckBox(this, TimePanel, L"AutoSliceBox", {8, below, 74, 20}, L"Auto-slice", false);
    AutoSliceBox->SetHint(L"|Slice up before stretching");
    InsBox = MakeToolCheckBox(this, TimePanel, L"InsBox", {84, below, 86, 20}, L"Insert tails", true);
    TempoLabel = MakeToolLabel(this, TimePanel, L"TempoLabel", {170, below, 84, 20}, L"tempo");
    TempoEdit = MakeToolEdit(this, TimePanel, L"TempoEdit", {256, below, 66, 20}, true);
    TempoEdit->SetHint(L"|Target tempo");
    MakeFillingPanel();
    MakeTailPanel();
    MakeBottomRow();
}

void TMEDrumStretchToolForm::MakeFillingPanel() {
    FillingPanel = MakeFoldingPanel(this, L"FillingPanel", L"Filling", BelowCaption + 58);
    MakeToolLabel(this, FillingPanel, L"", {10, BelowCaption, 74, 20}, L"Method");
    FillModeSelect = MakeToolCombo(this, FillingPanel, L"FillModeSelect", {86, BelowCaption, 160, 20},
                                   {L"None", L"Echo grains", L"Stretch", L"Pogo"}, 1);
    FillModeSelect->SetHint(L"|Filling method");
    const int row = BelowCaption + 27;
    BlurBox = MakeToolCheckBox(this, FillingPanel, L"BlurBox", {8, row, 70, 20}, L"Blur", true);
    RandBox = MakeToolCheckBox(this, FillingPanel, L"RandBox", {84, row, 130, 20}, L"Random presence", false);
    LoopBox = MakeToolCheckBox(this, FillingPanel, L"LoopBox", {256, row, 70, 20}, L"Loop", false);
    BlurBox->OnClick = Bind<&TMEDrumStretchToolForm::BlurBoxClick>(this);
}

void TMEDrumStretchToolForm::MakeTailPanel() {
    TailPanel = MakeFoldingPanel(this, L"TailPanel", L"Tail envelope", BelowCaption + 84);
    MakeToolLabel(this, TailPanel, L"", {10, BelowCaption, 74, 20}, L"Method");
    EnvModeSelect = MakeToolCombo(this, TailPanel, L"EnvModeSelect", {86, BelowCaption, 160, 20},
                                  {L"None", L"Smooth fade", L"Append"}, 1);
    EnvModeSelect->SetHint(L"|Envelope method");
    EnvModeSelect->OnChange = Bind<&TMEDrumStretchToolForm::EnvModeSelectChange>(this);
    const auto wheel = [&](const wchar_t* name, int left, int width, const wchar_t* caption, const TToolRange& range,
                           const wchar_t* hint, int tag) {
        MakeToolLabel(this, TailPanel, L"", {left, BelowCaption + 42, width, 18}, caption);
        TVectorWheel* const w =
            MakeToolWheel(this, TailPanel, name, {left + width, BelowCaption + 30, 44, 44}, range, hint);
        w->Tag = tag;
        w->OnChange = Bind<&TMEDrumStretchToolForm::CFWheelRelease>(this);
        return w;
    };
    TransWheel =
        wheel(L"TransWheel", 10, 56, L"Transient", {0, 1000, 700}, L"|Transient detection factor", FirstOwnTag);
    TailSlopeWheel =
        wheel(L"TailSlopeWheel", 116, 52, L"Tail slope", {0, 2000, 1000}, L"|Tail slope adjustment", FirstOwnTag + 1);
    TailSmoothWheel =
        wheel(L"TailSmoothWheel", 218, 60, L"smoothing", {50, 2000, 250}, L"|Tail slope smoothing", FirstOwnTag + 2);
    TailPanel->SetCollapsed(true);
}

void TMEDrumStretchToolForm::ShowEditorState() {
    TMEAmountToolForm::ShowEditorState();
    int first, last;
    Editor->GetSelectionFrames(first, last);
    const TWAVSample& sample = *Editor->Sample;
    WholeSample = first == 0 && last >= sample.Length - 1;  // also when it is empty
    const bool hasTempo = WholeSample && sample.Tempo > 0;
    TempoLabel->SetCaption(L"tempo \uE5A0(" + IntToStr(Round64(sample.Tempo)) + L"BPM)");
    TempoLabel->SetVisible(hasTempo);
    TempoEdit->SetVisible(hasTempo);
    constexpr double oneHit = 1500;  // no longer than this: not worth slicing
    AutoSliceBox->SetDown(SourceMs() > oneHit && !(Clip ? *Clip : sample).HasManyRegions());
    if (Clip) MatchLevel(*Clip, sample, first, last);
}

void TMEDrumStretchToolForm::BlurBoxClick(TObject*) {
    RandBox->SetShowDisabled(!BlurBox->Down());
}

// Without an envelope the filling is all there is: only this one sounds like the original.
void TMEDrumStretchToolForm::EnvModeSelectChange(TObject*) {
    if (EnvModeSelect->Value() != 0) return;
    FillModeSelect->SetValueEx(2, true);
    BlurBox->SetDownNotify(false, true);
}

void TMEDrumStretchToolForm::CFWheelRelease(TObject* sender) {
    const auto& wheel = *static_cast<TCustomWheel*>(sender);
    if (wheel.Tag < FirstOwnTag) return TMEAmountToolForm::CFWheelRelease(sender);
    ShowStatus(IntToStr((wheel.Value() - wheel.Min()) * 100 / (wheel.Max() - wheel.Min())) + L"%");
}

void TMEDrumStretchToolForm::ResetBtnClick(TObject*) {
    ResetAmounts();
    TempoEdit->SetText(L"");
    for (TCustomSelector* const control : std::initializer_list<TCustomSelector*>{
             FillModeSelect, EnvModeSelect, TransWheel, TailSlopeWheel, TailSmoothWheel})
        control->ResetToDefault();
    for (TVectorCheckBox* const box : {InsBox, BlurBox}) box->SetDownNotify(true, true);
    for (TVectorCheckBox* const box : {RandBox, LoopBox, AutoSliceBox}) box->SetDownNotify(false, true);
}

void TMEDrumStretchToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues(
        {EnvModeSelect, PitchCoarseWheel, PitchFineWheel, PitchMulWheel, TimeMulWheel, InsBox, FillModeSelect, BlurBox,
         RandBox, LoopBox, TransWheel, TailSlopeWheel, TailSmoothWheel, TimePanel, FillingPanel, TailPanel},
        ini, SettingsSection(), save);
}

// ---- What it does

// How much longer a clip becomes in the selection. One that is longer already keeps its length, and what follows makes
// room.
double TMEDrumStretchToolForm::FitFactor() const {
    return Clip && Editor->HasSelection() ? std::max(SelectionMs() / SourceMs(), 1.0) : 1;
}

// The tempo before the user's own changes. A clip that has none takes that of the sample.
double TMEDrumStretchToolForm::FittedTempo() const {
    return Clip && Clip->Tempo > 0 ? Clip->Tempo / FitFactor() : Editor->Sample->Tempo;
}

// A clip that doesn't tell its tempo has one when it is fitted into the bars of the sample, or when the user says so.
bool TMEDrumStretchToolForm::KnowsTempo() const {
    const bool fits = Editor->HasSelection() && SourceMs() <= SelectionMs();
    return Clip->Tempo > 0 || fits || PositiveNumber(*TempoEdit) > 0;
}

double TMEDrumStretchToolForm::DrumTimeFactor() const {
    const bool fits = Clip && Editor->HasSelection();
    const double time = TimeFactor(fits ? SourceMs() * FitFactor() : 0);
    const double tempo = WholeSample ? PositiveNumber(*TempoEdit) : 0;
    return tempo > 0 && FittedTempo() > 0 ? time * FittedTempo() / tempo : time;
}

int TMEDrumStretchToolForm::Change(TWAVSample& sample, int first, int last) {
    TDrumStretcher stretcher;
    stretcher.StretchFactor = DrumTimeFactor();
    stretcher.PitchFactor = PitchFactor();
    stretcher.TailMode = TDrumStretcher::TTail(FillModeSelect->Value());
    stretcher.FadeMode = TDrumStretcher::TFade(EnvModeSelect->Value());
    stretcher.DecayFactor = float((std::pow(3, 2 - TailSlopeWheel->Value() * 0.001) - 1) / 2);
    stretcher.BodyThreshold = float(TransWheel->Value()) * 0.001f;
    stretcher.TailSmoothMs = float(TailSmoothWheel->Value()) * 0.1f;
    stretcher.NoiseTail = BlurBox->Down();
    stretcher.WideNoise = RandBox->Down();
    stretcher.KeepLength = !InsBox->Down();
    if (LoopBox->Down()) stretcher.LoopCrossfade = 0.5;
    stretcher.AdjustTempo = WholeSample;
    if (Clip) {
        if (WholeSample) sample.SetTempo(KnowsTempo() ? FittedTempo() * FitFactor() : 0, sample.IsLoop);
        return ReplaceDrums(sample, first, last, *Clip, AutoSliceBox->Down(), stretcher);
    }
    if (!AutoSliceBox->Down()) return StretchDrums(sample, first, last, stretcher);
    TFrameRange range;
    const auto selection = Editor->Tools->MakePreviewSample(SelectionMs() / 1000, {}, range);
    return StretchDrums(sample, first, last, stretcher, selection.get());
}

void ShowPasteDrum(TMEnvEditor& editor) {
    const TOwned<TMEDrumStretchToolForm> form(Create<TMEDrumStretchToolForm>(Application));
    form->SetClip(ClipboardAudio(), L"Paste replace drum", L"MEPasteReplaceDrumToolForm", L"paste replace drum");
    RunTool(*form, editor);
}

void FitDroppedLoop(TMEnvEditor& editor, std::unique_ptr<TWAVSample> loop) {
    editor.NotifyHost(TMEHostEvent::StopPlayback);
    const TOwned<TMEDrumStretchToolForm> form(Create<TMEDrumStretchToolForm>(Application));
    form->SetClip(std::move(loop), L"Drop replace drum", L"MEDropReplaceDrumToolForm", L"drop replace drum");
    RunTool(*form, editor);
}
