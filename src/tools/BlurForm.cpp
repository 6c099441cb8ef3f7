#include "tools/BlurForm.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/VectorPanel.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

constexpr int FormWidth = 330, EditorHeight = 150;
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

    EnvPanel = MakeFoldingPanel(this, L"EnvPanel", L"Impulse", EditorHeight + 34);
    EnvPanel->OnMouseDown = Bind<&TMEBlurToolForm::EnvPanelMouseDown>(this);
    EnvEditor = Make<TMEnvEditor>(this, EnvPanel, L"EnvEditor", {6, 28, FormWidth - 16, EditorHeight});
    EnvEditor->PanelFlags = pfGlobal;
    EnvEditor->ViewGradient = false;
    EnvEditor->Look->UseToolColors();
    EnvEditor->OnShowHint = Bind<&TMEBlurToolForm::ShowHint>(this);
    MakeBottomRow();
}

void TMEBlurToolForm::ShowEditorState() {
    EnvEditor->SetSlideDown(false);
    EnvEditor->SetSnapDown(true);
    const bool isNew = !keptShape;
    if (isNew) {
        keptShape = CreateEnvelope<TMMap>();
        keptShape->Flags = 0;
    }
    Shape = keptShape;
    EnvEditor->SetEnvelope(Shape.get());
    if (isNew) ResetImpulse();
    EnvPanel->SetCollapsed(true);

    int first, last;
    Editor->GetSelectionFrames(first, last);
    UseOutsideBox->SetShowDisabled(first == 0 && last == Editor->Sample->Length - 1);
    if (!Editor->SettingsPath.empty()) EnvEditor->SettingsPath = Editor->SettingsPath + L"\\" + Name;
}

void TMEBlurToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({AmountWheel, DelayWheel, MixWheel, UseOutsideBox, EnvPanel}, ini, SettingsSection(), save);
    EnvEditor->LoadSaveSettings(save);
}

// ---- What it does

void TMEBlurToolForm::Process(TWAVSample& sample, int first, int last) {
    Blur(sample, first, last, *Shape,
         {.Length = BlurLength(double(AmountWheel->Value()) / FullAmount),
          .Offset = double(DelayWheel->Value()) / FullOffset,
          .Mix = double(MixWheel->Value()) / FullMix,
          .UseOutside = UseOutsideBox->Down()});
}

void TMEBlurToolForm::ResetBtnClick(TObject*) {
    for (TVectorSlider* const slider : {AmountWheel, DelayWheel, MixWheel}) slider->ResetToDefault();
    UseOutsideBox->SetDownNotify(true, true);
    ResetImpulse();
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

// ---- The curve

// A click on the caption asks for another one.
void TMEBlurToolForm::EnvPanelMouseDown(TObject*, TMouseButton button, TShiftState, int, int y) {
    if (button == mbLeft && y < EnvPanel->CaptionRect().Bottom) EnvEditor->Menus->OpenMenu->Click();
}

void TMEBlurToolForm::ResetImpulse() {
    EnvEditor->Undo->SaveEnvUndo(L"reset");
    {
        const TEditorEdit edit(*EnvEditor, MEUpdate_All, false);
        Shape->StreamFile(EditorFolder(DataFolder) + L"Maps\\Blur - Default.znv", false);
        Shape->StoreDefault();
    }
    EnvEditor->Files->EnvelopeReloaded();
}
