/*
 * Builds the dialogs that ask for the quality of a compressed export, one for Ogg Vorbis, WavPack
 * and FLAC and one for MP3. Build creates the controls and must run before Setup, which adapts
 * them to the format and ends in Show. Show fits the panel's height, hands over to the base form
 * and writes the value's text; later slider changes write it through the same virtual method. The
 * getters turn the slider's whole number into what the encoder takes.
 */
#include "editor/ExportOptions.h"

#include <cmath>

#include "controls/buttons/QuickCombo.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"
#include "vcl/Building.h"

constexpr int FormWidth = 163, PanelTop = 26;

// ---- What they have in common

void TMEEncoderForm::Build() {
    TMEBaseModalForm::Build();
    SetClientSize(FormWidth, 168);
    OptionsBox = Make<TVectorPanel>(this, L"OptionsBox", {0, PanelTop, FormWidth, 110});
    OptionsBox->SetAlign(alTop);
    OptionsBox->SetAlignWithMargins(true);
    OptionsBox->SetMargins({1, 0, 1, 8});
    BitrateCaptionLabel = MakeToolLabel(this, OptionsBox, L"BitrateCaptionLabel", {10, 8, 90, 16}, L"Quality");
    BitrateLabel = MakeToolLabel(this, OptionsBox, L"BitrateLabel", {91, 8, 60, 16}, L"");
    BitrateLabel->SetAlignment(taRightJustify);

    BitrateWheel = MakeToolSlider(this, OptionsBox, L"BitrateWheel", {8, 28, 145, 26}, {0, 10000, 5000}, L"");
    BitrateWheel->SetRulerSmallSteps(0);  // each format has marks of its own
    // WheelChange forwards to the virtual method, so each format writes its own text.
    BitrateWheel->OnChange = Bind<&TMEEncoderForm::WheelChange>(this);
    MakeAcceptButton();
}

TControl* TMEEncoderForm::LastControl() const {
    return BitrateWheel;
}

void TMEEncoderForm::Show(TMEnvEditor& editor) {
    const TControl& last = *LastControl();
    // The last control decides the height: at scale 1 the slider ends at 54 and gives 75, the bit
    // depth box of FLAC ends at 84 and gives 105.
    OptionsBox->SetHeight(last.Top() + last.Height() + int(21 * Metrics().ScaleFactor));
    TMEBaseModalForm::Setup(editor);
    // The label is built empty, so its text is written here without waiting for the slider to
    // move.
    BitrateWheelChange(nullptr);
}

void TMEEncoderForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({BitrateWheel}, ini, SettingsSection(), save);
}

// ---- Ogg Vorbis, WavPack, FLAC

void TMEOggOptionsForm::Build() {
    TMEEncoderForm::Build();
    Name = L"MEOggOptionsForm";
    SetCaption(L"Ogg Vorbis export");
    BitrateWheel->MoveSpeed = 400;
    SetRange(0, 10000, 5000);
    BitDepthLabel = MakeToolLabel(this, OptionsBox, L"BitDepthLabel", {10, 66, 60, 18}, L"Bit depth");
    BitDepthBox = Make<TQuickCombo>(this, OptionsBox, L"BitDepthBox", {77, 66, 76, 18});
    BitDepthBox->SetItems({L"16Bit int", L"24Bit int"});
    BitDepthBox->Hints = {L"16Bit integer format", L"24Bit integer format"};
    BitDepthBox->SetDefaultValue(0);
    BitDepthBox->QuickFont().SetName(L"P_Normal");
    BitDepthBox->QuickFont().SetColor(ToolTextColor);
    BitDepthBox->SetStyle(FS_Sober);
    BitDepthBox->SetColor(Color());
}

void TMEOggOptionsForm::SetRange(int min, int max, int value) {
    BitrateWheel->SetMin(min);
    BitrateWheel->SetMax(max);
    BitrateWheel->SetDefaultValue(value);
    BitrateWheel->SetValue(value);
}

void TMEOggOptionsForm::Setup(TMEnvEditor& editor, TMode mode) {
    // Must be set before Show, whose LastControl and text depend on it.
    Mode = mode;
    // Ogg Vorbis relies on the name, caption and range that Build left, so it needs a form not yet
    // set up for another format.
    if (mode != OggVorbis) {
        const bool isFLAC = mode == FLAC;
        Name = isFLAC ? L"MEFlacOptionsForm" : L"MEWVOptionsForm";  // each format has its own settings
        SetCaption(isFLAC ? L"FLAC export" : L"WavPack export");
        if (isFLAC) BitrateCaptionLabel->SetCaption(L"Compression level");
        BitrateWheel->MoveSpeed = 16;
        // The top value of WavPack, 25, stands for lossless; those below are numbers of bits.
        isFLAC ? SetRange(0, 8, 5) : SetRange(1, 25, 25);
        BitrateWheel->BuildRulerSteps(1, BitrateWheel->Max() - BitrateWheel->Min());
        BitrateWheel->AddRulerStep(BitrateWheel->Max() - 1, -1);
    }
    BitDepthLabel->SetVisible(mode == FLAC);
    BitDepthBox->SetVisible(mode == FLAC);
    Show(editor);
}

TControl* TMEOggOptionsForm::LastControl() const {
    // The cast gives both branches a common type.
    return Mode == FLAC ? static_cast<TControl*>(BitDepthBox) : BitrateWheel;
}

float TMEOggOptionsForm::GetQuality() const {
    // FLAC gives a share of the maximum, 5 of 8 being 0.625. WavPack gives 0 for lossless and
    // otherwise the negative number of bits, so 4 becomes -4. Ogg Vorbis gives a negative
    // fraction: 5000 becomes -0.5.
    const int value = BitrateWheel->Value(), max = BitrateWheel->Max();
    if (Mode == FLAC) return float(value) / float(max);
    if (Mode == WavPack) return value == max ? 0 : float(-value);
    return float(-value) / 10000;
}

int TMEOggOptionsForm::GetBitDepth() const {
    return Mode != FLAC ? 0 : BitDepthBox->Value() ? 24 : 16;
}

void TMEOggOptionsForm::BitrateWheelChange(TObject*) {
    const int value = BitrateWheel->Value();
    // The sign is turned back, so the user sees a positive quality.
    if (Mode == OggVorbis) return BitrateLabel->SetCaption(FloatToStrF(-GetQuality(), 2));
    if (Mode == FLAC) return BitrateLabel->SetCaption(IntToStr(value));
    // Only WavPack gets this far.
    const bool lossless = value == BitrateWheel->Max();
    BitrateLabel->SetCaption(lossless ? String(L"lossless") : IntToStr(value) + (value < 2 ? L"bit" : L"bits"));
    BitrateWheel->SetFillColor(lossless ? 0xFFCC4E : 0x0000FF);
    BitrateWheel->SetFillPressedColor(lossless ? 0xDEA840 : 0x4080FF);
}

void TMEOggOptionsForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    // This list replaces the one of the base class, so the slider has to be named again. The bit
    // depth goes along even where its box is hidden.
    StoreControlValues({BitrateWheel, BitDepthBox}, ini, SettingsSection(), save);
}

// ---- MP3

void TMEMP3OptionsForm::Build() {
    TMEEncoderForm::Build();
    Name = L"MEMP3OptionsForm";
    SetCaption(L"MP3 export");
    BitrateCaptionLabel->SetCaption(L"Bitrate");
    BitrateWheel->SetMin(32);
    BitrateWheel->SetMax(320);
    BitrateWheel->SetDefaultValue(160);
    BitrateWheel->SetValue(160);
    BitrateWheel->MoveSpeed = 16;
}

void TMEMP3OptionsForm::Setup(TMEnvEditor& editor) {
    BitrateWheel->AddRulerSteps({40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224}, 1);
    // The list above lacks both ends of the range, 32 and 320.
    BitrateWheel->AddRulerStep(BitrateWheel->Min(), -1);
    BitrateWheel->AddRulerStep(BitrateWheel->Max(), -1);
    BitrateWheel->SetPausesFromRuler(1000);
    Show(editor);
}

int TMEMP3OptionsForm::GetBitrate() const {
    return BitrateWheel->Value();
}

void TMEMP3OptionsForm::BitrateWheelChange(TObject*) {
    BitrateLabel->SetCaption(IntToStr(BitrateWheel->Value()) + L"kbps");
}
