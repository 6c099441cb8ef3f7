#include "tools/ConvolutionReverbForm.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/VectorPanel.h"
#include "core/Rects.h"
#include "editor/EditorFolders.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

constexpr int FullLevel = 256;
constexpr int FormWidth = 330, ImpulseHeight = 174;
enum { DelayTag, DryTag, WetTag };

static constinit String lastImpulse;  // the file that the next dialog begins with

void StopConvolutionReverb() {
    lastImpulse = String();
}

static String DefaultImpulse() {
    return ReverbImpulseFolder() + L"Default.wav";
}

// ---- Controls

void TMEReverbToolForm::Build() {
    TMEAudioToolForm::Build();
    Name = L"MEReverbToolForm";
    SetCaption(L"Convolution reverb");
    SetClientSize(FormWidth, 400);
    OptionsBox = MakeToolPanel(this, L"OptionsBox", L"Options", 183);

    const auto slider = [&](const wchar_t* name, int row, const wchar_t* caption, const TToolRange& range,
                            const wchar_t* hint) {
        const int top = BelowCaption + row * 32;
        MakeToolLabel(this, OptionsBox, L"", {10, top + 4, 66, 18}, caption);
        TVectorSlider* const s = MakeToolSlider(this, OptionsBox, name, {78, top, 240, 26}, range, hint);
        s->Tag = row;
        s->OnChange = Bind<&TMEReverbToolForm::CFWheelRelease>(this);
        return s;
    };
    DelayWheel = slider(L"DelayWheel", DelayTag, L"Offset", {-1000, 1000, 0, true}, L"|Time offset");
    DelayWheel->SetPauses({-500, 0, 500});
    DryWheel = slider(L"DryWheel", DryTag, L"Dry", {0, FullLevel, FullLevel}, L"|Mix");
    WetWheel = slider(L"WetWheel", WetTag, L"Wet", {0, FullLevel, FullLevel / 4}, L"|Mix");
    UseOutsideBox = MakeToolCheckBox(this, OptionsBox, L"UseOutsideBox", {10, BelowCaption + 100, 240, 18},
                                     L"Use data outside selection", true);
    AddTailBox =
        MakeToolCheckBox(this, OptionsBox, L"AddTailBox", {10, BelowCaption + 122, 240, 18}, L"Add tail", true);
    MakeImpulseEditor();
    MakeBottomRow();
}

void TMEReverbToolForm::MakeImpulseEditor() {
    ImpulsePanel = MakeFoldingPanel(this, L"ImpulsePanel", L"Impulse", ImpulseHeight);
    ImpulsePanel->OnMouseDown = Bind<&TMEReverbToolForm::ImpulsePanelMouseDown>(this);

    WAVEditor = Make<TMEnvEditor>(this, ImpulsePanel, L"WAVEditor", {6, 28, FormWidth - 14, ImpulseHeight - 34});
    InnerEditor = WAVEditor;
    WAVEditor->PanelFlags = pfGlobal;
    WAVEditor->SetSlideDown(false);
    WAVEditor->SetSnapDown(false);
    WAVEditor->TimeScrollerHeight = 15;
    WAVEditor->Look->UseToolColors();
    WAVEditor->ViewGradient = true;
    WAVEditor->ViewRegions = false;
    WAVEditor->OnEndUpdate = Bind<&TMEReverbToolForm::ImpulseChanged>(this);
    WAVEditor->OnDispatcher = Bind<&TMEReverbToolForm::FilterHostEvent>(this);
    WAVEditor->OnShowHint = Bind<&TMEReverbToolForm::ShowHint>(this);
}

// ---- Life

void TMEReverbToolForm::ShowEditorState() {
    int first, last;
    Editor->GetSelectionFrames(first, last);
    UseOutsideBox->SetShowDisabled(first == 0 && last == Editor->Sample->Length - 1);
    if (!Editor->SettingsPath.empty()) WAVEditor->SettingsPath = Editor->SettingsPath + L"\\" + Name;

    WAVEditor->SetSample(Impulse.get());
    if (lastImpulse.empty() || !WAVEditor->Files->LoadFile(lastImpulse)) WAVEditor->Files->LoadFile(DefaultImpulse());
    WAVEditor->Undo->ClearUndo();
    constexpr int spectrum = 1;
    WAVEditor->View->SetMode(spectrum);
    ImpulsePanel->SetCollapsed(true);
}

void TMEReverbToolForm::Shutdown() {
    if (!Impulse->IsEmpty() && !Impulse->FileName.empty()) lastImpulse = Impulse->FileName;
    TMEAudioToolForm::Shutdown();
    WAVEditor->SetSample(nullptr);
}

void TMEReverbToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({DelayWheel, DryWheel, WetWheel, UseOutsideBox, AddTailBox, ImpulsePanel}, ini,
                       SettingsSection(), save);
    WAVEditor->LoadSaveSettings(save);
}

// ---- What it does

void TMEReverbToolForm::Process(TWAVSample& sample, int first, int last) {
    const TStatusText status(*Editor, L"Computing impulse...");
    WAVEditor->Commands->MixdownAmpEnvelopes(true);
    AddReverb(sample, first, last, *Impulse,
              {.Dry = float(DryWheel->Value()) / FullLevel,
               .Wet = float(WetWheel->Value()) / FullLevel,
               .Offset = double(DelayWheel->Value()),
               .UseOutside = UseOutsideBox->Down(),
               .AddTail = AddTailBox->Down(),
               .ClickFree = Editor->CrossfadeEditing});
}

TEditorTools::TSurroundings TMEReverbToolForm::Surroundings() const {
    if (!UseOutsideBox->Down()) return {};
    const double delay = DelayWheel->Value();
    return {.BeforeMs = std::max(Impulse->FramesToMs(Impulse->Length) + delay, 0.0),
            .BehindMs = AddTailBox->Down() ? 0 : std::max(-delay, 0.0)};  // the tail would be mixed with it
}

void TMEReverbToolForm::ResetBtnClick(TObject*) {
    for (TVectorSlider* const slider : {DelayWheel, DryWheel, WetWheel}) slider->ResetToDefault();
    for (TVectorCheckBox* const box : {UseOutsideBox, AddTailBox}) box->SetDownNotify(true, true);
    WAVEditor->Files->LoadFile(DefaultImpulse());
}

void TMEReverbToolForm::CFWheelRelease(TObject* sender) {
    const auto& slider = *static_cast<TVectorSlider*>(sender);
    if (slider.Tag == DelayTag) return ShowStatus(IntToStr(slider.Value()) + L"ms");
    ShowStatus(IntToStr(slider.Value() * 100 / FullLevel) + L"%");
}

// ---- The impulse

// A click on the caption asks for another one.
void TMEReverbToolForm::ImpulsePanelMouseDown(TObject*, TMouseButton button, TShiftState, int x, int y) {
    if (button == mbLeft && PtInRectEx(ImpulsePanel->CaptionRect(), {x, y}))
        WAVEditor->Files->LoadSampleMenuClick(nullptr);
}

void TMEReverbToolForm::ImpulseChanged(TObject*, TMEUpdate flags) {
    if (!(flags & MEUpdate_Format)) return;
    const String name = Impulse->GetDisplayName();
    ImpulsePanel->SetCaption(name.empty() ? String(L"Impulse") : L"Impulse - " + name);
}

// Its previews are heard; but it has no business with the host's buttons.
intptr_t TMEReverbToolForm::FilterHostEvent(TObject*, TMEHostEvent event, int index, intptr_t value) {
    return event == TMEHostEvent::PreviewSample && HasEditor() ? Editor->NotifyHost(event, index, value) : 0;
}
