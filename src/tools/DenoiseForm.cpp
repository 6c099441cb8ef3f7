#include "tools/DenoiseForm.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/buttons/QuickBtn.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "core/WinTools.h"
#include "dsp/EQCurves.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "graphics/SoftLines.h"
#include "ui/forms/SaveToReg.h"

constexpr int FormWidth = 584, PanelHeight = 302, RepairHeight = 61, SliderWidth = 200, Full = 1000;
constexpr double CurveRange = 48, LowestLevel = 120;  // in dB
constexpr TPixel ProfileColor{0xFF40E840};
enum { ThresholdTag, AmountTag, ClipTag, ClickTag };

static constinit TKeptCurve keptCurve;
static constinit TNoiseProfile noiseProfile;  // learned last, for all dialogs
static double noiseRate = 0;                  // of the sample that it comes from: its levels belong to frequencies

// ---- Controls

void TMEDenoiseToolForm::Build() {
    TMEFrequencyToolForm::Build();
    Name = L"MEDenoiseToolForm";
    SetCaption(L"Clean up (denoise)");
    SetClientSize(FormWidth, 475);
    OptionsBox = MakeToolPanel(this, L"DenPanel", L"Denoiser", PanelHeight);
    MakeCurveEditor({8, 28, FormWidth - 18, 204});
    EnvEditor->Look->EnvColors[0] = BrightenPixel(TPixel(0xFF9FA8AD), 64);
    EnvEditor->Look->EnvColors[1] = BrightenPixel(EnvEditor->Look->EnvColors[0], 16);
    EnvEditor->Look->UpdateColors();
    EnvEditor->OnEndUpdate = Bind<&TMEDenoiseToolForm::CurveEdited>(this);

    const auto box = [&](TVectorPanel* panel, const wchar_t* name, bool checked, const wchar_t* hint) {
        TVectorCheckBox* const result = MakeToolCheckBox(this, panel, name, {FormWidth - 30, 5, 18, 18}, L"", checked);
        result->SetHint(hint);
        result->SetAnchors({akTop, akRight});
        result->OnClick = Bind<&TMEDenoiseToolForm::UseBoxClick>(this);
        return result;
    };
    const auto slider = [&](TVectorPanel* panel, const wchar_t* name, const wchar_t* label, int left, int top,
                            int value, int tag, const wchar_t* hint) {
        TQuickLabel* const text = MakeToolLabel(this, panel, L"", {left, top + 4, 66, 18}, label);
        TVectorSlider* const result =
            MakeToolSlider(this, panel, name, {left + 66, top, SliderWidth, 26}, {0, Full, value}, hint);
        result->Tag = tag;
        result->OnChange = Bind<&TMEDenoiseToolForm::SliderChange>(this);
        if (panel == OptionsBox)
            for (TControl* const control : std::initializer_list<TControl*>{text, result})
                control->SetAnchors({akLeft, akBottom});
        return result;
    };
    constexpr int row = PanelHeight - 64, secondRow = PanelHeight - 34, column = 304;
    UseDenBox = box(OptionsBox, L"UseDenBox", true, L"|Enable denoiser");
    MakeScaleWheel(10, row, SliderWidth, 0);
    NoiseOnlyBox =
        MakeToolCheckBox(this, OptionsBox, L"NoiseOnlyBox", {column, row + 4, 140, 18}, L"Output noise only", false);
    NoiseOnlyBox->SetHint(L"|Output noise only");
    NoiseOnlyBox->SetAnchors({akLeft, akBottom});
    NoiseOnlyBox->OnClick = Bind<&TMEDenoiseToolForm::NoiseOnlyBoxClick>(this);
    DenThresWheel =
        slider(OptionsBox, L"DenThresWheel", L"Threshold", 10, secondRow, 500, ThresholdTag, L"|Denoiser threshold");
    DenAmtWheel = slider(OptionsBox, L"DenAmtWheel", L"Amount", column, secondRow, 500, AmountTag, L"|Denoiser amount");

    ClipPanel = MakeToolPanel(this, L"ClipPanel", L"Declipper", RepairHeight);
    UseClipBox = box(ClipPanel, L"UseClipBox", false, L"|Enable declipper");
    ClipSensWheel = slider(ClipPanel, L"ClipSensWheel", L"Threshold", 10, 28, 900, ClipTag, L"|Declipper threshold");
    ClickPanel = MakeToolPanel(this, L"ClickPanel", L"Declicker", RepairHeight);
    UseClickBox = box(ClickPanel, L"UseClickBox", false, L"|Enable declicker");
    ClickSensWheel =
        slider(ClickPanel, L"ClickSensWheel", L"Sensitivity", 10, 28, 250, ClickTag, L"|Declicker sensitivity");

    MakeBottomRow();
    FootPrintBtn = MakeBottomButton(L"FootPrintBtn", L"Acquire noise profile", PreviewTag + 1, 150);
    FootPrintBtn->SetColor(4689223);
    FootPrintBtn->QuickFont().SetColor(13106631);
    FootPrintBtn->SetHint(L"|Acquire noise profile from selection");
    FootPrintBtn->OnClick = Bind<&TMEDenoiseToolForm::FootPrintBtnClick>(this);
    RefreshTimer = Make<TTimer>(this, L"RefreshTimer");
    RefreshTimer->SetEnabled(false);
    RefreshTimer->SetInterval(50);
    RefreshTimer->SetOnTimer(Bind<&TMEDenoiseToolForm::RefreshTimerTimer>(this));
}

int TMEDenoiseToolForm::HeightBelow() const {
    int height = 0;
    for (const TVectorPanel* const panel : {ClipPanel, ClickPanel})
        height += panel->Height() + panel->Margins().Top + panel->Margins().Bottom;
    return height;
}

// Without a profile the denoiser has nothing to go by. The space bar does what can be done.
void TMEDenoiseToolForm::UpdateControls() {
    const bool works = Plugin && Plugin->Loaded, ready = works && (!UseDenBox->Down() || !noiseProfile.empty());
    OkBtn->SetEnabled(ready);
    PrevBtn->SetEnabled(ready);
    FootPrintBtn->SetEnabled(works);
    FootPrintBtn->AccelKey = ready ? 0 : VK_SPACE;
    OptionsBox->SetShowDisabled(!UseDenBox->Down());
    ClipPanel->SetShowDisabled(!UseClipBox->Down());
    ClickPanel->SetShowDisabled(!UseClickBox->Down());
}

void TMEDenoiseToolForm::NoiseOnlyBoxClick(TObject*) {
    UseDenBox->SetDownNotify(true, true);
}

void TMEDenoiseToolForm::SliderChange(TObject* sender) {
    const auto& slider = *static_cast<TVectorSlider*>(sender);
    const int value = slider.Value();
    TVectorCheckBox* const boxes[] = {UseDenBox, UseDenBox, UseClipBox, UseClickBox};
    boxes[slider.Tag]->SetDownNotify(true, true);
    if (slider.Tag == ThresholdTag) ShowStatus(DBToText(float(value * 0.012 - 6)));
    if (slider.Tag == AmountTag) ShowStatus(FloatToStrF(value * 0.037 + 3, 1));
    if (slider.Tag == ClipTag) ShowStatus(DBToText(float(value * 0.009 - 9)));
    if (slider.Tag == ClickTag) ShowStatus(FloatToStrF(value * 0.009 + 1, 1));
}

void TMEDenoiseToolForm::ResetBtnClick(TObject*) {
    for (TVectorSlider* const slider : {ScaleWheel, DenThresWheel, DenAmtWheel, ClipSensWheel, ClickSensWheel})
        slider->ResetToDefault();
    NoiseOnlyBox->SetDownNotify(false, true);
    UseDenBox->SetDownNotify(true, true);
    UseClipBox->SetDownNotify(false, true);
    UseClickBox->SetDownNotify(false, true);
    LoadDefaultCurve();
}

void TMEDenoiseToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    // The boxes last: reading a slider checks its box.
    StoreControlValues(
        {NoiseOnlyBox, DenThresWheel, DenAmtWheel, ClipSensWheel, ClickSensWheel, UseDenBox, UseClipBox, UseClickBox},
        ini, SettingsSection(), save);
    TMEFrequencyToolForm::SaveToolSettings(save, ini);
}

// ---- What it does

static void TellMissingPlugin() {
    HintMessageBox(L"Failed opening Sorrelby plugin - not valid.", 0);
}

void TMEDenoiseToolForm::ShowEditorState() {
    {
        const TWaitCursor wait;
        const TStatusText status(*Editor, L"Opening denoiser...");
        Host = std::make_unique<TARPluginHost>(Editor->Sample->Channels);
        Plugin = std::make_unique<TARPlugin>(*Host, *Editor->Sample, [this](TBridgedPlugin&) { UpdateControls(); });
    }
    if (!Plugin->Loaded) {
        Plugin.reset();
        TellMissingPlugin();
        if (!HasEditor()) return;
    } else if (Plugin->GetProfileSize() != int(noiseProfile.size()) || Editor->Sample->SampleRate != noiseRate) {
        noiseProfile.clear();
    }
    TMEFrequencyToolForm::ShowEditorState();
    SetMinMaxAndSnap({Metrics().Scale(FormWidth), Metrics().Scale(400), 8192, 8192}, {1, 2});
    UpdateControls();
}

void TMEDenoiseToolForm::Process(TWAVSample& sample, int first, int last) {
    if (!Plugin) return;
    const TStatusText status(*Editor, L"Denoising...");
    const auto part = [](const TVectorSlider* slider) { return float(slider->Value()) / Full; };
    Restore(*Plugin, sample, first, last, ShiftedProfile(),
            {.Denoise = UseDenBox->Down(),
             .Declip = UseClipBox->Down(),
             .Declick = UseClickBox->Down(),
             .NoiseOnly = NoiseOnlyBox->Down(),
             .Preview = &sample != Editor->Sample,
             .Threshold = part(DenThresWheel),
             .Amount = part(DenAmtWheel),
             .ClipThreshold = 1 - part(ClipSensWheel),
             .ClickSensitivity = part(ClickSensWheel)});
}

static void Acquire(TMEnvEditor& editor, TARPlugin& plugin) {
    int first, last;
    editor.GetSelectionFrames(first, last);
    TNoiseProfile learned;
    const auto learn = [&] {
        const TStatusText status(editor, L"Analyzing...");
        editor.Sample->ConvertFormat(editor.Sample->Channels, sfFloat32);
        learned = LearnNoise(plugin, *editor.Sample, first, last);
        if (learned.empty()) throw Exception(L"The selection is too short for a noise profile.");
    };
    if (editor.Sample->Format == sfFloat32 && editor.Sample->IsInMemory()) {
        const TWaitCursor wait;
        learn();
    } else {
        editor.Undo->EditAudio(L"acquire noise profile", 0, MEUpdate_All, learn);
    }
    noiseProfile = std::move(learned);
    noiseRate = editor.Sample->SampleRate;
    editor.SetStatusText(L"Noise profile acquired");
}

void TMEDenoiseToolForm::FootPrintBtnClick(TObject*) {
    if (!Plugin || !HasEditor()) return;
    UseDenBox->SetDown(true);
    Acquire(*Editor, *Plugin);
    ModalResult = mrCancel;
}

void AcquireNoise(TMEnvEditor& editor) {
    TARPluginHost host(editor.Sample->Channels);
    TARPlugin plugin(host, *editor.Sample);
    if (plugin.Loaded)
        Acquire(editor, plugin);
    else
        TellMissingPlugin();
}

// ---- The curve, and the profile behind it

TKeptCurve& TMEDenoiseToolForm::KeptCurve() {
    return keptCurve;
}

void StopDenoise() {
    keptCurve.reset();
    noiseProfile = {};
}

String TMEDenoiseToolForm::LevelText(double value) const {
    return L"Profile: " + FloatToStrF((value - 1) * LowestLevel, 2) + L"dB  EQ: " +
           FloatToStrF((value - 0.5) * CurveRange, 2) + L"dB";
}

void TMEDenoiseToolForm::CurveEdited(TObject*, TMEUpdate) {
    RefreshTimer->SetEnabled(false);
    RefreshTimer->SetEnabled(HasCurve());
}

void TMEDenoiseToolForm::RefreshTimerTimer(TObject*) {
    RefreshTimer->SetEnabled(false);
    UpdateBackground();
}

TNoiseProfile TMEDenoiseToolForm::ShiftedProfile() const {
    TNoiseProfile levels = noiseProfile, curve(levels.size());
    if (levels.empty()) return levels;
    ReadEQCurve(Curve(), Curve().Mapping, Curve().Mapping.Max / double(levels.size()), curve);
    for (size_t i = 0; i < levels.size(); i++) levels[i] += float((curve[i] - 0.5) * CurveRange);
    return levels;
}

void TMEDenoiseToolForm::DrawMore(TDIB& picture) {
    if (!noiseProfile.empty()) return DrawProfile(picture, ShiftedProfile());
    TQuickFont font;
    font.SetName(L"P_Normal");
    font.SetHeight(float(std::clamp(Metrics().Scale(14), 1, 1000)));
    TRect rect = {0, 0, picture.GetWidth() - Metrics().Scale(4), picture.GetHeight() - Metrics().Scale(19)};
    picture.DrawText(font, L"Noise profile required", rect, QFT_Right | QFT_Bottom, ProfileColor, 272);
}

// Each column spans the levels of the bins that it covers.
void TMEDenoiseToolForm::DrawProfile(TDIB& picture, const TNoiseProfile& levels) const {
    const int width = picture.GetWidth(), height = picture.GetHeight(), count = int(levels.size());
    const auto rowAt = [&](double bin) {
        const double place = std::clamp(bin, 0.0, count - 1.0);
        const int left = int(place), right = std::min(left + 1, count - 1);
        const double level = std::lerp(levels[size_t(left)], levels[size_t(right)], float(place - left));
        return float(-0.5 - level * height / LowestLevel);
    };
    TWaveSpan span;
    double from = 0;
    for (int x = -1; x <= width && from < count - 1; x++) {
        const double to = Curve().FrequencyAt(double(x + 1) / width) / Curve().Mapping.Max * count - 0.5;
        auto [low, high] = std::minmax({rowAt(from), rowAt(to)});
        for (int bin = int(std::max(from, 0.0)) + 1; bin <= to; bin++) {
            low = std::min(low, rowAt(bin));
            high = std::max(high, rowAt(bin));
        }
        span.UpdateEx(low, high, 2, wsNoReach | (x < 0 ? wsRestart : 0));
        from = to;
        if (x < 0 || x >= width) continue;
        picture.SetPixelMode(TPixelMode::Add);
        DrawSoftVLine(picture, x, span.PrevLo, span.Lo, span.Hi, float(height), ProfileColor, 1, 30);
        picture.SetPixelMode(TPixelMode::Normal);
        DrawSoftVLine(picture, x, span, ProfileColor);
    }
}
