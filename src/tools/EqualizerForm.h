#pragma once
#include "tools/Equalizer.h"
#include "tools/FrequencyToolForm.h"

class TQuickLabel;
class TQuickMenuItem;
class TQuickPopupMenu;
class TVectorCheckBox;

// The equaliser. As a spectral mask it only lets the user draw how much of each frequency is meant.
class TMEEQToolForm : public TMEFrequencyToolForm {
public:
    TVectorSlider* MixWheel = nullptr;
    TQuickLabel* MixLabel = nullptr;
    TVectorCheckBox *SmoothBox = nullptr, *PhasesBox = nullptr;
    TQuickBtn* OptionsBtn = nullptr;
    TQuickPopupMenu* OptionsMenu = nullptr;

    enum TMode { Equalizing, SpectralMask };
    void Setup(TMEnvEditor& editor, TMode mode = Equalizing);
    std::unique_ptr<TMEQMap> CopyCurve() const;
    bool IsSmooth() const;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"equalize"; }
    void Process(TWAVSample& sample, int first, int last) override;
    void ResetBtnClick(TObject*) override;
    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

    TKeptCurve& KeptCurve() override;
    const wchar_t* DefaultCurveFile() const override;
    String LevelText(double value) const override;

private:
    void MakeOptionsMenu();
    void EnvEditorResized(TObject*);
    void CFWheelRelease(TObject*);
    void RobotizeBtnClick(TObject* sender);

    TMode Mode = Equalizing;
};

void StartEqualizer();  // brings the editor's spectral mixes to life
void StopEqualizer();   // frees the kept curves
