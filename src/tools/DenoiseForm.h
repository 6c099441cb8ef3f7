#pragma once
#include "tools/FrequencyToolForm.h"
#include "tools/Restoration.h"

class TVectorCheckBox;

// Takes noise, clipped peaks and clicks out of the selection. The noise is learned from a selection that holds nothing
// else; the curve raises and lowers it by frequency.
class TMEDenoiseToolForm : public TMEFrequencyToolForm {
public:
    TVectorPanel *ClipPanel = nullptr, *ClickPanel = nullptr;
    TVectorCheckBox *UseDenBox = nullptr, *NoiseOnlyBox = nullptr, *UseClipBox = nullptr, *UseClickBox = nullptr;
    TVectorSlider *DenThresWheel = nullptr, *DenAmtWheel = nullptr, *ClipSensWheel = nullptr, *ClickSensWheel = nullptr;
    TQuickBtn* FootPrintBtn = nullptr;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"clean up (denoise)"; }
    void Process(TWAVSample& sample, int first, int last) override;
    void ResetBtnClick(TObject*) override;
    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;
    int HeightBelow() const override;

    TKeptCurve& KeptCurve() override;
    const wchar_t* DefaultCurveFile() const override { return L"Denoiser - default.znv"; }
    String LevelText(double value) const override;
    void DrawMore(TDIB& picture) override;

private:
    void UpdateControls();
    void UseBoxClick(TObject*) { UpdateControls(); }
    void NoiseOnlyBoxClick(TObject*);
    void SliderChange(TObject* sender);
    void FootPrintBtnClick(TObject*);
    void CurveEdited(TObject*, TMEUpdate);
    void RefreshTimerTimer(TObject*);
    TNoiseProfile ShiftedProfile() const;  // by the curve
    void DrawProfile(TDIB& picture, const TNoiseProfile& levels) const;

    TTimer* RefreshTimer = nullptr;
    std::unique_ptr<TARPluginHost> Host;
    std::unique_ptr<TARPlugin> Plugin;  // null when it can't be used
};

void AcquireNoise(TMEnvEditor& editor);  // from the selection, without the dialog
void StopDenoise();                      // forgets the noise and the curve
