#include "tools/SequenceForm.h"

#include "controls/buttons/QuickCombo.h"
#include "controls/buttons/QuickTabSelector.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/VectorPanel.h"
#include "core/Colors.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

constexpr int StepWidth = 16, RowWidth = TSequencePattern::StepCount * StepWidth, Edge = 10;
constexpr int BreakHeight = 6 * StepWidth + 2, FullTime = 1000;
constexpr double ArpTimeMulTable[] = {0.125, 0.25, 0.5, 0.75, 1, 1.25, 1.5, 1.75, 2, 3, 4};  // beats

static constinit TSequencePattern pattern;  // stays until the next dialog

void TMEArpToolForm::Build() {
    TMEEnvelopeToolForm::Build();
    Name = L"MEArpToolForm";
    SetCaption(L"Create sequence");
    SetClientSize(RowWidth + 2 * Edge + 4, 410);
    PatternBox = MakeToolPanel(this, L"PatternBox", L"Pattern", 380);
    BuildTiming();
    BuildPattern();
    OnMouseWheel = Bind<&TMEArpToolForm::FormMouseWheel>(this);
    MakeBottomButton(L"FullResetBtn", L"Reset", ResetTag - 1, 60)->OnClick =
        Bind<&TMEArpToolForm::FullResetClick>(this);
    MakeBottomButton(L"FullRandBtn", L"Randomize", ResetTag, 84)->OnClick =
        Bind<&TMEArpToolForm::FullRandomizeClick>(this);
    MakeAcceptButton();
}

void TMEArpToolForm::BuildTiming() {
    ModeSel =
        MakeToolCombo(this, PatternBox, L"ModeSel", {Edge, BelowCaption + 14, 92, 20}, {L"Normal", L"Ping-pong"}, 0);
    ModeSel->Hints = {L"No chord (flat)"};
    ModeSel->SetHint(L"|Mode");
    ModeSel->OnChange = Bind<&TMEArpToolForm::ControlChange>(this);
    int left = Edge + 110;
    TQuickLabel* label = nullptr;
    const auto wheel = [&](const wchar_t* name, const wchar_t* caption, const TToolRange& range, const wchar_t* hint) {
        TVectorWheel* const w =
            MakeToolWheel(this, PatternBox, name, {left + 11, BelowCaption + 2, 44, 44}, range, hint);
        w->OnChange = Bind<&TMEArpToolForm::ControlChange>(this);
        label = MakeToolLabel(this, PatternBox, L"", {left, BelowCaption + 47, 66, 18}, caption);
        label->SetOptions(label->Options() + loHCenter);
        left += 67;
        return w;
    };
    SwingWheel = wheel(L"SwingWheel", L"Swing", {0, FullTime, 0}, L"|Swing");
    AttWheel = wheel(L"AttWheel", L"Attack", {0, 900, 0}, L"|Attack time");
    DecWheel = wheel(L"DecWheel", L"Decay", {0, 900, 500}, L"|Decay time");
    SusWheel = wheel(L"SusWheel", L"Sustain", {0, FullTime, 800}, L"|Sustain level");
    GateWheel = wheel(L"GateWheel", L"Gate", {100, FullTime, 550}, L"|Gate time");
    TimeMulWheel =
        wheel(L"TimeMulWheel", L"Time mul", {0, int(std::size(ArpTimeMulTable)) - 1, 2}, L"|Time multiplicator");
    TimeMulLabel = label;
}

void TMEArpToolForm::BuildPattern() {
    int top = BelowCaption + 74;
    const auto row = [&](const wchar_t* name, int height, int index) {
        auto* const box = Make<TPatternRowBox>(this, PatternBox, name, {Edge, top, RowWidth, height});
        box->Pattern = &pattern;
        box->SetRow(index);
        box->QuickFont().SetName(L"P_CvGlyphs");
        box->OnChange = Bind<&TMEArpToolForm::PatternEdited>(this);
        box->OnShowHint = Bind<&TMEArpToolForm::ShowHint>(this);
        top += height + 6;
        return box;
    };
    StepVisual = row(L"StepVisual", StepWidth + 6, prState);
    BreakVisual = row(L"BreakVisual", BreakHeight, prBreak);
    LevelVisual = row(L"LevelVisual", 105, prAttack);  // odd: there is a line in the middle

    TargetSelect = Make<TQuickTabSelector>(this, PatternBox, L"TargetSelect", {Edge, top, 320, 20});
    TargetSelect->SetBtnStyle(FS_Sober);
    TargetSelect->SetColor(ToolFormColor);
    TargetSelect->QuickFont().SetName(L"P_Normal");
    TargetSelect->QuickFont().SetColor(ToolTextColor);
    TargetSelect->SetTabs({PatternRows[prAttack].Name, PatternRows[prDecay].Name, PatternRows[prSustain].Name,
                           PatternRows[prRelease].Name});
    TargetSelect->SetTabIndex(0);
    TargetSelect->OnChange = Bind<&TMEArpToolForm::TargetSelectChange>(this);
    const auto button = [&](const wchar_t* name, int right, int width, const wchar_t* caption,
                            const TNotifyEvent& click) {
        MakeToolButton(this, PatternBox, name, {Edge + RowWidth - right, top, width, 20}, caption, click);
    };
    button(L"ResetBtn", 182, 46, L"Reset", Bind<&TMEArpToolForm::RowResetClick>(this));
    button(L"RandBtn", 134, 68, L"Randomize", Bind<&TMEArpToolForm::RowRandomizeClick>(this));
    button(L"HumanizeBtn", 64, 64, L"Humanize", Bind<&TMEArpToolForm::RowHumanizeClick>(this));
}

std::array<TCustomSelector*, 7> TMEArpToolForm::TimingControls() const {
    return {ModeSel, TimeMulWheel, SwingWheel, AttWheel, DecWheel, SusWheel, GateWheel};
}

void TMEArpToolForm::ShowEditorState() {
    TMEEnvelopeToolForm::ShowEditorState();
    const bool hasLength = Editor->Envelope->FixedLength != TCustomMEnvelope::NoFixedLength;
    TimeMulWheel->SetVisible(!hasLength);
    TimeMulLabel->SetVisible(!hasLength);
    if (!(Editor->Envelope->Flags & TCustomMEnvelope::efStepMarks)) {
        BreakVisual->SetVisible(false);
        const int top = BreakVisual->Top();
        LevelVisual->SetBounds(LevelVisual->Left(), top, LevelVisual->Width(),
                               LevelVisual->Top() + LevelVisual->Height() - top);
    }
    TargetSelectChange(nullptr);
}

void TMEArpToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({ModeSel, TimeMulWheel, SwingWheel, AttWheel, DecWheel, SusWheel, GateWheel}, ini,
                       SettingsSection(), save);
}

// ---- What it does

void TMEArpToolForm::Change(TCustomMEnvelope& curve) {
    const auto part = [](const TCustomSelector* wheel) { return double(wheel->Value()) / FullTime; };
    CreateSequence(curve, pattern,
                   {.PingPong = ModeSel->Value() == 1,
                    .StepBeats = ArpTimeMulTable[TimeMulWheel->Value()],
                    .Swing = part(SwingWheel),
                    .Attack = part(AttWheel),
                    .Decay = part(DecWheel),
                    .Sustain = part(SusWheel),
                    .Gate = part(GateWheel)});
}

// The curve is in beats now, and of another length.
void TMEArpToolForm::Update(bool change, bool withUndo) {
    TMEEnvelopeToolForm::Update(change, withUndo);
    if (!Editor->Sample) Editor->Files->EnvelopeReloaded();
}

void TMEArpToolForm::PatternChanged() {
    for (TControl* const row : {StepVisual, BreakVisual, LevelVisual}) row->Invalidate();
    UpdateNow();
}

// ---- Buttons and tabs

void TMEArpToolForm::TargetSelectChange(TObject*) {
    LevelVisual->SetRow(prAttack + std::max(TargetSelect->TabIndex(), 0));
    TargetSelect->TextPressedColor = ScaleColor(TPatternRowBox::RowColor(LevelVisual->Row()), 300);
    TargetSelect->Arrange();
}

void TMEArpToolForm::FormMouseWheel(TObject*, TShiftState, int wheelDelta, TPoint, bool& handled) {
    handled = true;
    if (!GetCaptureControl()) TargetSelect->StepTab(-WheelNotches(TargetSelect, wheelDelta));
}

void TMEArpToolForm::RowResetClick(TObject*) {
    pattern.ResetRow(LevelVisual->Row());
    PatternChanged();
}

void TMEArpToolForm::RowRandomizeClick(TObject*) {
    pattern.RandomizeRow(LevelVisual->Row());
    PatternChanged();
}

void TMEArpToolForm::RowHumanizeClick(TObject*) {
    pattern.HumanizeRow(LevelVisual->Row());
    PatternChanged();
}

void TMEArpToolForm::FullResetClick(TObject*) {
    pattern = {};
    for (TCustomSelector* const control : TimingControls()) control->ResetToDefault();
    PatternChanged();
}

void TMEArpToolForm::FullRandomizeClick(TObject*) {
    for (int row = 0; row < prCount; ++row) pattern.RandomizeRow(row);
    PatternChanged();
}
