#include "tools/AmpForm.h"

#include "controls/buttons/QuickCombo.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

constexpr int Unit = 256;  // of all the wheels' values
enum { SeparationTag, PanTag, VolumeTag, LeftTag, RightTag };
constexpr TColor VolumeColor = 0x30A8FF, LeftColor = 0xFFB060, RightColor = 0x70E090, SeparatedColor = 0x8755FF;

void TMEAmpToolForm::Build() {
    TMEAudioToolForm::Build();
    Name = L"MEAmpToolForm";
    SetCaption(L"Amp");
    SetClientSize(330, 200);
    PatternBox = MakeToolPanel(this, L"PatternBox", L"", 194);

    const auto slider = [&](const wchar_t* name, int row, const wchar_t* caption, const wchar_t* hint, int tag,
                            TColor color) {
        const int top = 10 + row * 36;
        MakeToolLabel(this, PatternBox, L"", {10, top + 4, 66, 18}, caption);
        TVectorSlider* const s =
            MakeToolSlider(this, PatternBox, name, {78, top, 240, 26}, {-2 * Unit, 2 * Unit, Unit, true}, hint);
        s->SetFillColor(color);
        s->SetPauses({-Unit, 0, Unit});
        s->Tag = tag;
        s->OnChange = Bind<&TMEAmpToolForm::CFWheelRelease>(this);
        return s;
    };
    VolWheel = slider(L"VolWheel", 0, L"Left / Right", L"|Volume", VolumeTag, VolumeColor);
    LVolWheel = slider(L"LVolWheel", 1, L"Left", L"|Left channel volume", LeftTag, LeftColor);
    RVolWheel = slider(L"RVolWheel", 2, L"Right", L"|Right channel volume", RightTag, RightColor);

    const auto wheel = [&](const wchar_t* name, int left, const wchar_t* caption, const wchar_t* hint, int tag) {
        MakeToolLabel(this, PatternBox, L"", {left, 140, 66, 18}, caption);
        TVectorWheel* const w =
            MakeToolWheel(this, PatternBox, name, {left + 66, 124, 44, 44}, {-Unit, Unit, 0, true}, hint);
        w->Tag = tag;
        w->OnChange = Bind<&TMEAmpToolForm::CFWheelRelease>(this);
        return w;
    };
    PanWheel = wheel(L"PanWheel", 10, L"Panning", L"|Panning", PanTag);
    SSWheel = wheel(L"SSWheel", 200, L"Stereo sep", L"|Stereo separation", SeparationTag);
    PanWheel->OnAdjustParams = Bind<&TMEAmpToolForm::PanWheelAdjustParams>(this);
    SSWheel->OnAdjustParams = Bind<&TMEAmpToolForm::SSWheelAdjustParams>(this);
    CircPanBox = MakeToolCombo(this, PatternBox, L"CircPanBox", {10, 168, 90, 18}, {L"Circular", L"Triangular"}, 0);
    CircPanBox->SetHint(L"|Panning law");
    MakeBottomRow();
}

// ---- What it does

TAmpSettings TMEAmpToolForm::Settings() const {
    const auto position = [](const TCustomWheel* wheel) { return double(wheel->Value()) / Unit; };
    return {.Volume = VolumeSliderGain(position(VolWheel)),
            .LeftVolume = VolumeSliderGain(position(LVolWheel)),
            .RightVolume = VolumeSliderGain(position(RVolWheel)),
            .Pan = position(PanWheel),
            .Separation = position(SSWheel),
            .LinearPan = CircPanBox->Value() == 1};
}

void TMEAmpToolForm::Process(TWAVSample& sample, int first, int last) {
    Amp(sample, first, last, Settings());
}

void TMEAmpToolForm::ResetBtnClick(TObject*) {
    for (TCustomSelector* control :
         std::initializer_list<TCustomSelector*>{LVolWheel, VolWheel, RVolWheel, PanWheel, SSWheel, CircPanBox})
        control->ResetToDefault();
}

void TMEAmpToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({SSWheel, PanWheel, VolWheel, LVolWheel, RVolWheel, CircPanBox}, ini, SettingsSection(), save);
}

// ---- What the user sees meanwhile

void TMEAmpToolForm::CFWheelRelease(TObject* sender) {
    const auto& wheel = *static_cast<TCustomWheel*>(sender);
    const auto position = float(wheel.Value()) / Unit;
    if (wheel.Tag == SeparationTag) return ShowStatus(SeparationToText(position));
    if (wheel.Tag == PanTag) return ShowStatus(PanToText(position));
    ShowStatus(L"^^" + GainToText(float(VolumeSliderGain(position))) + L"^" + PercentToText(position));
}

void TMEAmpToolForm::PanWheelAdjustParams(TObject*, TParams_VectorWheel& params) {
    const int pan = PanWheel->Value();
    params.FillColor = 0xFF000000 | (pan < 0 ? LeftColor : pan > 0 ? RightColor : VolumeColor);
}

void TMEAmpToolForm::SSWheelAdjustParams(TObject*, TParams_VectorWheel& params) {
    const int separation = SSWheel->Value();
    if (separation >= 0) params.FillColor = 0xFF000000 | (separation ? SeparatedColor : VolumeColor);
}
