#include "tools/StretchForm.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/buttons/QuickCombo.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/VectorPanel.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/ToolControls.h"
#include "tools/Stretch.h"
#include "ui/forms/SaveToReg.h"

// ---- Controls

void TMEStretchToolForm::Build() {
    TMEAmountToolForm::Build();
    SetClip(nullptr, L"Time stretcher / pitch shifter", L"MEStretchToolForm", L"time stretch / pitch shift");
    SetClientSize(334, 300);
    TimePanel = MakeFoldingPanel(this, L"TimePanel", L"Amount", BelowCaption + 32 + AmountHeight);
    MakeToolLabel(this, TimePanel, L"", {10, BelowCaption, 74, 20}, L"Method");
    MakeMethodCombo(TimePanel, {86, BelowCaption, 160, 20});
    StretchModeSelect->OnChange = Bind<&TMEStretchToolForm::StretchModeSelectChange>(this);
    InsBox = MakeToolCheckBox(this, TimePanel, L"InsBox", {256, BelowCaption, 70, 20}, L"Insert", true);
    InsBox->SetHint(L"|Insert or paste over");
    MakeAmountControls(TimePanel, BelowCaption + 32);
    MakeFormantPanel();
    MakeBottomRow();
}

void TMEStretchToolForm::MakeFormantPanel() {
    FormantPanel = MakeFoldingPanel(this, L"FormantPanel", L"Formant preservation", BelowCaption + 124);
    const auto slider = [&](const wchar_t* name, int top, int limit, const wchar_t* caption, const wchar_t* hint) {
        MakeToolLabel(this, FormantPanel, L"", {10, top + 4, 74, 18}, caption);
        return MakeToolSlider(this, FormantPanel, name, {86, top, 160, 26}, {-limit, limit, 0, true}, hint);
    };
    FPCoarseWheel =
        slider(L"FPCoarseWheel", BelowCaption, 12, L"Factor coarse", L"|Envelope factor coarse (semitones)");
    FPFineWheel = slider(L"FPFineWheel", BelowCaption + 36, 100, L"fine", L"|Envelope factor fine (cents)");
    MakeToolLabel(this, FormantPanel, L"", {252, BelowCaption + 20, 26, 18}, L"mul");
    FPMulWheel = MakeMulWheel(this, FormantPanel, L"FPMulWheel", {278, BelowCaption + 8, 44, 44},
                              L"|Envelope factor multiplicator");
    const int row = BelowCaption + 72;
    MakeToolLabel(this, FormantPanel, L"", {10, row + 12, 74, 18}, L"Order");
    FPOrderWheel =
        MakeToolWheel(this, FormantPanel, L"FPOrderWheel", {86, row, 44, 44}, {8, 512, 128}, L"|Envelope order");
    MakeToolButton(this, FormantPanel, L"CopyFromPitchBtn", {212, row + 12, 110, 20}, L"Copy from pitch",
                   Bind<&TMEStretchToolForm::CopyFromPitchBtnClick>(this));
    int tag = FormantCoarseTag;
    for (TCustomWheel* const wheel :
         std::initializer_list<TCustomWheel*>{FPCoarseWheel, FPFineWheel, FPMulWheel, FPOrderWheel}) {
        wheel->Tag = tag++;
        wheel->OnChange = Bind<&TMEStretchToolForm::CFWheelRelease>(this);
    }
    FormantPanel->SetCollapsed(true);
}

void TMEStretchToolForm::StretchModeSelectChange(TObject*) {
    const int method = StretchMethod();
    FormantPanel->SetShowDisabled(method != smE3Generic && method != smE2Generic);
}

void TMEStretchToolForm::CopyFromPitchBtnClick(TObject*) {
    FPCoarseWheel->SetValueEx(PitchCoarseWheel->Value(), true);
    FPFineWheel->SetValueEx(PitchFineWheel->Value(), true);
    FPMulWheel->SetValueEx(PitchMulWheel->Value(), true);
}

void TMEStretchToolForm::CFWheelRelease(TObject* sender) {
    const auto& wheel = *static_cast<TCustomWheel*>(sender);
    if (wheel.Tag == FormantCoarseTag) return ShowStatus(SignedUnitToText(wheel.Value(), TIntervalUnit::Semitone, 0));
    if (wheel.Tag == FormantFineTag) return ShowStatus(SignedUnitToText(wheel.Value(), TIntervalUnit::Cent, 0));
    if (wheel.Tag == OrderTag) return ShowStatus(IntToStr(Round(44100.0 / wheel.Value())) + L"Hz");
    TMEAmountToolForm::CFWheelRelease(sender);
}

void TMEStretchToolForm::ResetBtnClick(TObject*) {
    ResetAmounts();
    for (TCustomSelector* const control : std::initializer_list<TCustomSelector*>{
             FPCoarseWheel, FPFineWheel, FPMulWheel, FPOrderWheel, StretchModeSelect})
        control->ResetToDefault();
    InsBox->SetDownNotify(true, true);
}

void TMEStretchToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({PitchCoarseWheel, PitchFineWheel, PitchMulWheel, TimeMulWheel, StretchModeSelect, InsBox,
                        FPCoarseWheel, FPFineWheel, FPMulWheel, FPOrderWheel, TimePanel, FormantPanel},
                       ini, SettingsSection(), save);
}

// ---- What it does

int TMEStretchToolForm::Change(TWAVSample& sample, int first, int last) {
    const TStretchSettings settings = {
        .Method = StretchMethod(),
        .Time = TimeFactor(Clip && Editor->HasSelection() ? SelectionMs() : 0),
        .Pitch = PitchFactor(),
        .Formant = IntervalFactor(FPCoarseWheel->Value(), FPFineWheel->Value(), FPMulWheel->Value()),
        .FormantOrder = FPOrderWheel->Value(),
        .Insert = InsBox->Down(),
        .FadeEdges = FadesEdges(sample),
    };
    return Clip ? PasteStretched(sample, first, *Clip, settings) : StretchRange(sample, first, last, settings);
}

void ShowPasteStretch(TMEnvEditor& editor) {
    const TOwned<TMEStretchToolForm> form(Create<TMEStretchToolForm>(Application));
    form->SetClip(ClipboardAudio(), L"Paste stretch", L"MEPasteStretchToolForm", L"paste stretch");
    RunTool(*form, editor);
}
