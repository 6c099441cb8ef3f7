#include "tools/BlurForm.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/VectorPanel.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

constexpr int FormWidth = 330;
constexpr int FullAmount = 10000, FullOffset = 1000, FullMix = 256;
enum { AmountTag, OffsetTag, MixTag };

static constinit std::shared_ptr<TMMap> keptShape;

void StopBlur() {
    keptShape.reset();
}

// ---- Controls

void TMEBlurToolForm::Build() {
    TMEAudioToolForm::Build();
    Name = L"MEBlurToolForm";
    SetCaption(L"Blur");
    SetClientSize(FormWidth, 330);
    OptionsBox = MakeToolPanel(this, L"OptionsBox", L"Options", 132);
    const auto slider = [&](const wchar_t* name, int top, const wchar_t* caption, const TToolRange& range,
                            const wchar_t* hint, int tag) {
        MakeToolLabel(this, OptionsBox, L"", {10, top + 4, 52, 18}, caption);
        TVectorSlider* const s = MakeToolSlider(this, OptionsBox, name, {64, top, 206, 26}, range, hint);
        s->Tag = tag;
        return s;
    };
    AmountWheel =
        slider(L"AmountWheel", BelowCaption, L"Amount", {0, FullAmount, FullAmount / 2}, L"|Blur amount", AmountTag);
    DelayWheel = slider(L"DelayWheel", BelowCaption + 34, L"Offset", {-2 * FullOffset, 2 * FullOffset, 0, true},
                        L"|Time offset", OffsetTag);
    DelayWheel->SetPauses({-1500, -1000, -500, 0, 500, 1000, 1500});
    UseOutsideBox = MakeToolCheckBox(this, OptionsBox, L"UseOutsideBox", {8, BelowCaption + 70, 230, 20},
                                     L"Use data outside selection", true);
    MixWheel =
        MakeToolSlider(this, OptionsBox, L"MixWheel", {286, BelowCaption - 2, 26, 76}, {0, FullMix, FullMix}, L"|Mix");
    MixWheel->Tag = MixTag;
    MakeToolLabel(this, OptionsBox, L"", {288, BelowCaption + 74, 30, 18}, L"Mix");
    for (TVectorSlider* const s : {AmountWheel, DelayWheel, MixWheel})
        s->OnChange = Bind<&TMEBlurToolForm::CFWheelRelease>(this);

    Impulse.Build(this, L"EnvPanel");
    MakeBottomRow();
}

void TMEBlurToolForm::ShowEditorState() {
    Impulse.Show(*Editor, keptShape, L"Blur - Default.znv");
    int first, last;
    Editor->GetSelectionFrames(first, last);
    UseOutsideBox->SetShowDisabled(first == 0 && last == Editor->Sample->Length - 1);
}

void TMEBlurToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({AmountWheel, DelayWheel, MixWheel, UseOutsideBox, Impulse.Panel}, ini, SettingsSection(), save);
    Impulse.Editor->LoadSaveSettings(save);
}

// ---- What it does

TBlurSettings TMEBlurToolForm::Settings() const {
    return {.Length = BlurLength(double(AmountWheel->Value()) / FullAmount),
            .Offset = double(DelayWheel->Value()) / FullOffset,
            .Mix = double(MixWheel->Value()) / FullMix,
            .UseOutside = UseOutsideBox->Down()};
}

void TMEBlurToolForm::Process(TWAVSample& sample, int first, int last) {
    Blur(sample, first, last, *Impulse.Shape, Settings());
}

TEditorTools::TSurroundings TMEBlurToolForm::Surroundings() const {
    const TBlurSettings settings = Settings();
    if (!settings.UseOutside) return {};
    return {.BeforeMs = settings.Length * (0.5 + std::max(settings.Offset, 0.0)),
            .BehindMs = settings.Length * (0.5 - std::min(settings.Offset, 0.0))};
}

void TMEBlurToolForm::ResetBtnClick(TObject*) {
    for (TVectorSlider* const slider : {AmountWheel, DelayWheel, MixWheel}) slider->ResetToDefault();
    UseOutsideBox->SetDownNotify(true, true);
    Impulse.Reset();
}

void TMEBlurToolForm::CFWheelRelease(TObject* sender) {
    const auto& slider = *static_cast<TVectorSlider*>(sender);
    if (slider.Tag == AmountTag)
        ShowStatus(IntToStr(Round64(BlurLength(double(slider.Value()) / FullAmount))) + L"ms");
    else if (slider.Tag == OffsetTag)
        ShowStatus(IntToStr(slider.Value() / 10) + L"%");
    else
        ShowStatus(IntToStr(slider.Value() * 100 / FullMix) + L"%");
}
