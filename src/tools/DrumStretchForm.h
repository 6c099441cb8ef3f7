#pragma once
#include "tools/LengthForms.h"

class TVectorCheckBox;

// Stretches the selected loop; with a clip, replaces it by that one and fits it in.
class TMEDrumStretchToolForm : public TMEAmountToolForm {
public:
    TVectorPanel *TimePanel = nullptr, *FillingPanel = nullptr, *TailPanel = nullptr;
    TQuickLabel* TempoLabel = nullptr;
    TQuickEdit* TempoEdit = nullptr;
    TVectorCheckBox *InsBox = nullptr, *AutoSliceBox = nullptr;
    TVectorCheckBox *BlurBox = nullptr, *RandBox = nullptr, *LoopBox = nullptr;
    TQuickCombo *FillModeSelect = nullptr, *EnvModeSelect = nullptr;
    TVectorWheel *TransWheel = nullptr, *TailSlopeWheel = nullptr, *TailSmoothWheel = nullptr;

    void Build() override;

protected:
    int Change(TWAVSample& sample, int first, int last) override;
    void ShowEditorState() override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;
    void CFWheelRelease(TObject* sender) override;

private:
    void MakeFillingPanel();
    void MakeTailPanel();
    void BlurBoxClick(TObject*);
    void EnvModeSelectChange(TObject*);
    double FitFactor() const;
    double FittedTempo() const;
    bool KnowsTempo() const;
    double DrumTimeFactor() const;
    bool WholeSample = false;
};

void ShowPasteDrum(TMEnvEditor& editor);
void FitDroppedLoop(TMEnvEditor& editor, std::unique_ptr<TWAVSample> loop);
