/*
 * Builds four dialogs that rework an envelope's curve: level scaling, decimation, smoothing and a
 * filter. Build makes the controls with their ranges and binds their handlers. Change then reads
 * the controls' whole numbers, turns them into the parameters of the tool and applies these to the
 * curve it is given. The dialogs for scaling and filtering also have to prepare themselves in
 * ShowEditorState, after the base class has done so: one takes its center from the envelope, the
 * other needs an impulse shape before Change can run.
 */
#include "tools/PointToolForms.h"

#include "controls/buttons/QuickBtn.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

// The control values that stand for 1.0: levels are counted in steps of 1/8192, other amounts in
// steps of 1/1000.
constexpr int FullLevel = 8192, FullAmount = 1000;
constexpr int FormWidth = 330, RowHeight = 36, Top = 10;

// Places a label and a slider in a row counted from 0. With a row height of 42, row 2 begins at 10
// + 2 * 42 = 94.
static TVectorSlider* MakeRow(TMEBaseModalForm* form, TVectorPanel* panel, const wchar_t* name, int row,
                              const wchar_t* caption, const TToolRange& range, const wchar_t* hint,
                              int rowHeight = RowHeight) {
    const int top = Top + row * rowHeight;
    MakeToolLabel(form, panel, L"", {10, top + 4, 66, 18}, caption);
    return MakeToolSlider(form, panel, name, {78, top, 240, 26}, range, hint);
}

// The full value must be the one the control's range was built with. It needn't be the end of the
// range: the multiplier goes to 16384, which is 2 with FullLevel.
static double Fraction(const TCustomWheel* wheel, int full = FullAmount) {
    return double(wheel->Value()) / full;
}

// Takes a TObject because handlers pass on their sender. The cast is unchecked, so this must be
// bound to wheels and sliders and not to buttons.
static String PercentOf(TObject* wheel, int full = FullAmount) {
    return PercentToText(float(Fraction(static_cast<TCustomWheel*>(wheel), full)));
}

// ---- Level scaling

void TMEScaleToolForm::Build() {
    TMEEnvelopeToolForm::Build();
    Name = L"MEScaleToolForm";
    SetCaption(L"Level scaling");
    SetClientSize(FormWidth, 200);
    TVectorPanel* const panel = MakeToolPanel(this, L"OptionsBox", L"", 182);
    constexpr int rowHeight = 42;  // there are marks above and below
    CenterWheel = MakeRow(this, panel, L"CenterWheel", 0, L"Center", {0, FullLevel, 0}, L"|Center", rowHeight);
    CenterWheel->SetPauses({2048, 4096, 6144});
    MulWheel = MakeRow(this, panel, L"MulWheel", 1, L"Multiply", {-2 * FullLevel, 2 * FullLevel, FullLevel, true},
                       L"|Multiplier", rowHeight);
    // Steps of 2048 are quarters: from -1.75 to 1.75, without the ends of the range.
    MulWheel->SetPauses(
        {-14336, -12288, -10240, -8192, -6144, -4096, -2048, 0, 2048, 4096, 6144, 8192, 10240, 12288, 14336});
    OfsWheel = MakeRow(this, panel, L"OfsWheel", 2, L"Offset", {-FullLevel, FullLevel, 0, true}, L"|Offset", rowHeight);
    OfsWheel->SetPauses({-6144, -4096, -2048, 0, 2048, 4096, 6144});
    MakeToolLabel(this, panel, L"", {10, 147, 66, 18}, L"Tension");
    TensionWheel =
        MakeToolWheel(this, panel, L"TensionWheel", {78, 134, 44, 44}, {-FullLevel, FullLevel, 0, true}, L"|Tension");
    // The list's type is spelled out because sliders and a wheel are mixed, from which the
    // compiler can't deduce a common one.
    for (TCustomWheel* const wheel :
         std::initializer_list<TCustomWheel*>{CenterWheel, MulWheel, OfsWheel, TensionWheel})
        wheel->OnChange = Bind<&TMEScaleToolForm::TensionWheelChange>(this);
    MakeBottomRow();
}

void TMEScaleToolForm::ShowEditorState() {
    TMEEnvelopeToolForm::ShowEditorState();
    // The envelope's own offset becomes the default too, so that Reset returns to it and not to
    // the 0 from Build. An offset of 0.5 gives 4096.
    CenterWheel->SetDefaultValue(Round(Editor->Envelope->Offset * FullLevel));
    CenterWheel->SetValue(CenterWheel->DefaultValue());
}

void TMEScaleToolForm::Change(TCustomMEnvelope& curve) {
    // The default settings are neutral in factor, offset and tension: 8192 gives a factor of 1,
    // the other two are 0. A multiplier of 12288 gives 1.5.
    ScaleLevels(curve, {.Center = Fraction(CenterWheel, FullLevel),
                        .Factor = Fraction(MulWheel, FullLevel),
                        .Offset = Fraction(OfsWheel, FullLevel),
                        .Tension = Fraction(TensionWheel, FullLevel)});
}

void TMEScaleToolForm::TensionWheelChange(TObject* sender) {
    UpdateSoon();
    ShowStatus(PercentOf(sender, FullLevel));
}

void TMEScaleToolForm::ResetBtnClick(TObject*) {
    for (TCustomWheel* const wheel :
         std::initializer_list<TCustomWheel*>{CenterWheel, TensionWheel, MulWheel, OfsWheel})
        wheel->ResetToDefault();
}

void TMEScaleToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    // The center is left out, since ShowEditorState takes it from the envelope and would overwrite
    // a stored value.
    StoreControlValues({TensionWheel, MulWheel, OfsWheel}, ini, SettingsSection(), save);
}

// ---- Decimation

void TMEDecimateToolForm::Build() {
    TMEEnvelopeToolForm::Build();
    Name = L"MEDecimateToolForm";
    SetCaption(L"Decimate");
    SetClientSize(FormWidth, 80);
    TVectorPanel* const panel = MakeToolPanel(this, L"OptionsBox", L"", 46);
    AmtWheel =
        MakeRow(this, panel, L"AmtWheel", 0, L"Threshold", {0, FullAmount, FullAmount / 2}, L"|Decimation threshold");
    AmtWheel->OnChange = Bind<&TMEDecimateToolForm::AmtWheelChange>(this);
    MakeBottomRow();
}

void TMEDecimateToolForm::Change(TCustomMEnvelope& curve) {
    // The fraction becomes a tolerance here; the smoothing and filter tools pass theirs on as it
    // is.
    curve.Decimate(DecimationTolerance(Fraction(AmtWheel)));
}

void TMEDecimateToolForm::AmtWheelChange(TObject*) {
    UpdateSoon();
    ShowStatus(PercentOf(AmtWheel));
}

void TMEDecimateToolForm::ResetBtnClick(TObject*) {
    AmtWheel->ResetToDefault();
}

void TMEDecimateToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({AmtWheel}, ini, SettingsSection(), save);
}

// ---- Smoothing

void TMESmoothToolForm::Build() {
    TMEEnvelopeToolForm::Build();
    Name = L"MESmoothToolForm";
    SetCaption(L"Smooth up");
    SetClientSize(FormWidth, 200);
    constexpr TToolRange amount = {0, FullAmount, FullAmount / 2}, slope = {0, FullAmount, FullAmount / 2, true};
    // The sliders are shorter than those of MakeRow to leave room at the right: they end at 246,
    // the link button fills 246 to 270, and the slope knobs begin at 274.
    constexpr int timeWidth = 168, wheelLeft = 274, wheelSize = 40, secondWheel = 70;
    TVectorPanel* const times = MakeToolPanel(this, L"TimesBox", L"", 118);
    const auto time = [&](const wchar_t* name, int top, const wchar_t* caption, const wchar_t* hint) {
        MakeToolLabel(this, times, L"", {10, top + 4, 66, 18}, caption);
        return MakeToolSlider(this, times, name, {78, top, timeWidth, 26}, amount, hint);
    };
    MakeToolLabel(this, times, L"", {wheelLeft + 2, 4, 40, 14}, L"SLOPE");
    AttWheel = time(L"AttWheel", 27, L"Attack", L"|Attack time");
    AttSlopeWheel =
        MakeToolWheel(this, times, L"AttSlopeWheel", {wheelLeft, 20, wheelSize, wheelSize}, slope, L"|Attack slope");
    DecWheel = time(L"DecWheel", 77, L"Release", L"|Release time");
    DecSlopeWheel = MakeToolWheel(this, times, L"DecSlopeWheel", {wheelLeft, secondWheel, wheelSize, wheelSize}, slope,
                                  L"|Release slope");
    LinkBox = Make<TQuickBtn>(this, times, L"LinkBox", {246, 53, 24, 24});
    LinkBox->SetStyle(FS_VectorTransparent);
    LinkBox->SetOptions({tbHighlight, tbTextCenterGlyph, tbNoAutoMargins});
    LinkBox->SetFXType(FX_Blend);
    LinkBox->SetSpacing(0);
    LinkBox->QuickFont().SetName(L"P_CvGlyphs");
    LinkBox->QuickFont().SetColor(ToolTextColor);
    LinkBox->SetCaption(L"F");
    // Linked from the start. Pressing the button later moves no control by itself; a pair becomes
    // equal when one of its two is moved next.
    LinkBox->SetDown(true);
    LinkBox->SetHint(L"|Link attack & release controls");
    for (TCustomWheel* const wheel :
         std::initializer_list<TCustomWheel*>{AttWheel, DecWheel, AttSlopeWheel, DecSlopeWheel})
        wheel->OnChange = Bind<&TMESmoothToolForm::AttWheelChange>(this);

    TVectorPanel* const options = MakeToolPanel(this, L"OptionsBox", L"", 82);
    OfsWheel = MakeRow(this, options, L"OfsWheel", 0, L"Offset", {-FullAmount, FullAmount, 0, true}, L"|Time offset");
    DecimateWheel = MakeRow(this, options, L"DecimateWheel", 1, L"Decimation", amount, L"|Decimation threshold");
    for (TCustomWheel* const wheel : {OfsWheel, DecimateWheel})
        wheel->OnChange = Bind<&TMESmoothToolForm::DecimateWheelChange>(this);
    MakeBottomRow();
}

void TMESmoothToolForm::Change(TCustomMEnvelope& curve) {
    // The time offset isn't a fraction like the others: it is a quarter of the slider's value, so
    // that 1000 gives 250.
    SmoothCurve(curve, {.Attack = Fraction(AttWheel),
                        .Release = Fraction(DecWheel),
                        .AttackSlope = Fraction(AttSlopeWheel),
                        .ReleaseSlope = Fraction(DecSlopeWheel),
                        .Offset = double(OfsWheel->Value()) / 4,
                        .Decimation = Fraction(DecimateWheel)});
}

// Copies a moved control's value to its partner while the link is on. The two of a pair have the
// same range, so the value fits unchanged. A slope is linked to the other slope and not to a time.
void TMESmoothToolForm::AttWheelChange(TObject* sender) {
    const std::pair<TCustomWheel*, TCustomWheel*> pairs[] = {{AttWheel, DecWheel}, {AttSlopeWheel, DecSlopeWheel}};
    for (const auto& [attack, release] : pairs) {
        if (!LinkBox->Down()) break;
        if (sender == attack) release->SetValue(attack->Value());
        if (sender == release) attack->SetValue(release->Value());
    }
    // Linked or not, the change ends in the common handler, which shows the value of the control
    // that was moved.
    DecimateWheelChange(sender);
}

void TMESmoothToolForm::DecimateWheelChange(TObject* sender) {
    UpdateSoon();
    ShowStatus(PercentOf(sender));
}

void TMESmoothToolForm::ResetBtnClick(TObject*) {
    // Resetting with the link on does no harm, because both controls of a pair have the same
    // default, 500.
    LinkBox->SetDown(true);
    for (TCustomWheel* const wheel : std::initializer_list<TCustomWheel*>{AttWheel, AttSlopeWheel, DecWheel,
                                                                          DecSlopeWheel, OfsWheel, DecimateWheel})
        wheel->ResetToDefault();
}

void TMESmoothToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({LinkBox, AttWheel, AttSlopeWheel, DecWheel, DecSlopeWheel, OfsWheel, DecimateWheel}, ini,
                       SettingsSection(), save);
}

// ---- Filter

static constinit std::shared_ptr<TMMap> keptImpulse;

// Lets go of the impulse at a chosen time; otherwise it would be held until the static objects are
// destroyed at the program's end. Calling it again, or without an impulse, does nothing.
void StopEnvFilter() {
    keptImpulse.reset();
}

void TMEEnvFilterToolForm::Build() {
    TMEEnvelopeToolForm::Build();
    Name = L"MEEnvFilterToolForm";
    SetCaption(L"Filter");
    SetClientSize(FormWidth, 330);
    constexpr TToolRange amount = {0, FullAmount, FullAmount / 2};
    TVectorPanel* const panel = MakeToolPanel(this, L"OptionsBox", L"", 118);
    WidthWheel = MakeRow(this, panel, L"WidthWheel", 0, L"Width", amount, L"|Envelope width");
    OfsWheel = MakeRow(this, panel, L"OfsWheel", 1, L"Offset", {-FullAmount, FullAmount, 0, true}, L"|Time offset");
    DecimateWheel = MakeRow(this, panel, L"DecimateWheel", 2, L"Decimation", amount, L"|Decimation threshold");
    for (TVectorSlider* const slider : {WidthWheel, OfsWheel, DecimateWheel})
        slider->OnChange = Bind<&TMEEnvFilterToolForm::WheelChange>(this);
    Impulse.Build(this, L"ImpulseBox");
    MakeBottomRow();
}

void TMEEnvFilterToolForm::ShowEditorState() {
    TMEEnvelopeToolForm::ShowEditorState();
    Impulse.Show(*Editor, keptImpulse, L"Env filter - Default.znv");
    // Bound after Show, so that filling the editor for the first time doesn't count as an edit.
    Impulse.Editor->OnEndUpdate = Bind<&TMEEnvFilterToolForm::ImpulseEdited>(this);
}

// The shape is dereferenced without a check, so Impulse.Show must have provided one. Unlike in the
// smoothing tool, the offset is a fraction here, from -1 to 1.
void TMEEnvFilterToolForm::Change(TCustomMEnvelope& curve) {
    FilterCurve(curve, *Impulse.Shape,
                {.Width = Fraction(WidthWheel), .Offset = Fraction(OfsWheel), .Decimation = Fraction(DecimateWheel)});
}

void TMEEnvFilterToolForm::ResetBtnClick(TObject*) {
    for (TVectorSlider* const slider : {WidthWheel, OfsWheel, DecimateWheel}) slider->ResetToDefault();
    // The impulse is a setting of this tool too, so it is reset along with the sliders.
    Impulse.Reset();
}

void TMEEnvFilterToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    // The list names the impulse's panel, not its shape, which is kept apart from these values.
    StoreControlValues({WidthWheel, OfsWheel, DecimateWheel, Impulse.Panel}, ini, SettingsSection(), save);
}
