#include "tools/EqualizerForm.h"

#include <array>

#include "controls/buttons/CheckBoxes.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "dsp/EQCurves.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"
#include "ui/WallpaperPanels.h"

constexpr int FullMix = 256;
constexpr int FormWidth = 681, PanelHeight = 327;

static constinit std::array<TKeptCurve, 2> keptCurves;  // by the mode

// ---- Controls

void TMEEQToolForm::Build() {
    TMEFrequencyToolForm::Build();
    Name = L"MEEQToolForm";
    SetCaption(L"Equalizer");
    SetClientSize(FormWidth, 379);
    OptionsBox = MakeToolPanel(this, L"OptionsBox", L"Envelope", PanelHeight);
    MakeCurveEditor({8, 28, 626, 259});
    EnvEditor->Look->EnvColors[0] = BrightenPixel(TPixel(0xFF2B3439), 172);
    EnvEditor->Look->EnvColors[1] = BrightenPixel(EnvEditor->Look->EnvColors[0], 16);
    EnvEditor->Look->UpdateColors();
    EnvEditor->OnResize = Bind<&TMEEQToolForm::EnvEditorResized>(this);

    constexpr int row = PanelHeight - 34;
    MakeScaleWheel(10, row, 112, FullMix);
    SmoothBox = MakeToolCheckBox(this, OptionsBox, L"SmoothBox", {204, row + 4, 66, 18}, L"Smooth", true);
    SmoothBox->SetHint(L"|Smooth up final envelope to reduce ringing");
    PhasesBox = MakeToolCheckBox(this, OptionsBox, L"PhasesBox", {272, row + 4, 64, 18}, L"Phases", false);
    PhasesBox->SetHint(L"|Edit phases instead of magnitudes");
    MakeOptionsMenu();
    OptionsBtn = MakeToolMenuButton(this, OptionsBox, L"OptionsBtn", {340, row + 3, 24, 20}, L"", OptionsMenu);
    OptionsBtn->SetHint(L"|Set");
    for (TControl* const control : std::initializer_list<TControl*>{SmoothBox, PhasesBox, OptionsBtn})
        control->SetAnchors({akLeft, akBottom});

    MixWheel = MakeToolSlider(this, OptionsBox, L"MixWheel", {642, 24, 26, 251}, {0, FullMix, FullMix}, L"|Mix");
    MixWheel->SetAnchors({akTop, akRight});
    MixWheel->OnChange = Bind<&TMEEQToolForm::CFWheelRelease>(this);
    MixLabel = MakeToolLabel(this, OptionsBox, L"MixLabel", {638, row + 4, 34, 18}, L"Mix");
    MixLabel->SetOptions(MixLabel->Options() + loHCenter);
    MixLabel->SetAnchors({akRight, akBottom});
    MakeBottomRow();
}

void TMEEQToolForm::MakeOptionsMenu() {
    OptionsMenu = Make<TQuickPopupMenu>(this, L"OptionsMenu");
    AddQuickMenuItem(OptionsMenu->Items(), -1, L"-Filter unharmonics", {});
    int width = 0;
    for (const wchar_t* const caption :
         {L"Filter unharmonics - narrow", L"Filter unharmonics - normal", L"Filter unharmonics - wide"}) {
        TQuickMenuItem* const item =
            AddQuickMenuItem(OptionsMenu->Items(), -1, caption, Bind<&TMEEQToolForm::RobotizeBtnClick>(this));
        item->Hint = L"|Filter unharmonics (based on middle note)";
        item->Tag = width++;
    }
}

// As high as the curve.
void TMEEQToolForm::EnvEditorResized(TObject*) {
    UpdateBackground();
    if (!MixWheel) return;
    const int margin = Metrics().Scale(4);
    MixWheel->SetBounds(MixWheel->Left(), EnvEditor->Top() - margin, MixWheel->Width(),
                        EnvEditor->EnvVisual->Height() + 2 * margin);
}

void TMEEQToolForm::Setup(TMEnvEditor& editor, TMode mode) {
    Mode = mode;
    if (mode == SpectralMask) {
        SetCaption(L"Spectral mask");
        for (TControl* const control : std::initializer_list<TControl*>{MixWheel, MixLabel, PhasesBox, PrevBtn})
            control->Hide();
        PrevBtn->SetEnabled(false);
        OptionsBtn->SetLeft(PhasesBox->Left());
        EnvEditor->SetWidth(OptionsBox->Width() - 2 * EnvEditor->Left());
    }
    TMEFrequencyToolForm::Setup(editor);
}

// ---- What it does

void TMEEQToolForm::Process(TWAVSample& sample, int first, int last) {
    const TStatusText status(*Editor, L"Computing impulse...");
    Equalize(sample, first, last, Curve(),
             {.Phases = PhasesBox->Down(), .Smooth = IsSmooth(), .Mix = float(MixWheel->Value()) / FullMix});
}

bool TMEEQToolForm::IsSmooth() const {
    return SmoothBox->Down();
}

std::unique_ptr<TMEQMap> TMEEQToolForm::CopyCurve() const {
    auto copy = std::make_unique<TMEQMap>();
    copy->SampleRate = Curve().SampleRate;
    copy->Mapping = Curve().Mapping;
    copy->FixedLength = Curve().FixedLength;
    copy->Assign(Curve());
    return copy;
}

void TMEEQToolForm::ResetBtnClick(TObject*) {
    ScaleWheel->ResetToDefault();
    MixWheel->ResetToDefault();
    LoadDefaultCurve();
}

void TMEEQToolForm::RobotizeBtnClick(TObject* sender) {
    if (!HasEditor()) return;
    ResetBtnClick(nullptr);
    ScaleWheel->SetValueEx(0, true);
    SmoothBox->SetDownNotify(false, true);

    constexpr int lowestNote = 12;
    const double frequency = NoteToFreq(std::max(Editor->Sample->RootNote, lowestNote));
    if (frequency >= Editor->Sample->SampleRate / 2) return ShowStatus(L"The middle note is too high.");
    EnvEditor->Undo->SaveEnvUndo(L"filter unharmonics");
    const TEditorEdit edit(*EnvEditor, MEUpdate_Points);
    KeepHarmonics(Curve(), frequency, int(static_cast<TComponent*>(sender)->Tag), PhasesBox->Down() ? 1 : 0.5f);
    EnvEditor->Files->EnvelopeReloaded();
}

void TMEEQToolForm::ShowEditorState() {
    TMEFrequencyToolForm::ShowEditorState();
    Background->HasBrightMiddle = true;
}

void TMEEQToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({ScaleWheel, MixWheel, SmoothBox, PhasesBox}, ini, SettingsSection(), save);
    TMEFrequencyToolForm::SaveToolSettings(save, ini);
}

// ---- The curve

TKeptCurve& TMEEQToolForm::KeptCurve() {
    return keptCurves[Mode];
}

const wchar_t* TMEEQToolForm::DefaultCurveFile() const {
    return Mode == Equalizing ? L"EQ - default.znv" : L"Spectral mask - default.znv";
}

String TMEEQToolForm::LevelText(double value) const {
    if (Mode == SpectralMask) return GainToText(float(value));
    if (!PhasesBox->Down()) return GainToText(float(EQGain(value)));
    const double half = 2 * value - 1;  // of a turn
    return FloatToStrF(half * std::numbers::pi, 2) + L"rad  " + IntToStr(Round(half * 180)) + L"\u00B0";
}

void TMEEQToolForm::CFWheelRelease(TObject*) {
    ShowStatus(IntToStr(MixWheel->Value() * 100 / FullMix) + L"%");
}

// ---- The editor's spectral mixes

namespace {

class TSpectralMask : public TSpectralMixTool {
public:
    explicit TSpectralMask(const TMEEQToolForm& form) : Curve(form.CopyCurve()), IsSmooth(form.IsSmooth()) {}
    void FilterRange(TWAVSample& sample, int first, int last, bool rest) override {
        FilterByMask(sample, first, last, *Curve, IsSmooth, rest);
    }

private:
    const std::unique_ptr<TMEQMap> Curve;
    const bool IsSmooth;
};

std::unique_ptr<TSpectralMixTool> DrawSpectralMask(TMEnvEditor& editor) {
    const TOwned<TMEEQToolForm> form(Create<TMEEQToolForm>(Application));
    form->Setup(editor, TMEEQToolForm::SpectralMask);
    if (form->ShowModal() != mrOk || !form->HasEditor()) return nullptr;
    return std::make_unique<TSpectralMask>(*form);
}

}  // namespace

void StartEqualizer() {
    OpenSpectralMixTool = DrawSpectralMask;
}

void StopEqualizer() {
    OpenSpectralMixTool = nullptr;
    for (TKeptCurve& curve : keptCurves) curve.reset();
}
