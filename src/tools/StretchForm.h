#pragma once
#include "tools/LengthForms.h"

class TQuickBtn;
class TVectorCheckBox;

// Stretches the selection; with a clip, stretches that one and pastes it.
class TMEStretchToolForm : public TMEAmountToolForm {
public:
    TVectorPanel *TimePanel = nullptr, *FormantPanel = nullptr;
    TVectorCheckBox* InsBox = nullptr;
    TVectorSlider *FPCoarseWheel = nullptr, *FPFineWheel = nullptr;
    TVectorWheel *FPMulWheel = nullptr, *FPOrderWheel = nullptr;

    void Build() override;

protected:
    int Change(TWAVSample& sample, int first, int last) override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;
    void CFWheelRelease(TObject* sender) override;

private:
    enum { FormantCoarseTag = FirstOwnTag, FormantFineTag, FormantMulTag, OrderTag };
    void MakeFormantPanel();
    void StretchModeSelectChange(TObject*);
    void CopyFromPitchBtnClick(TObject*);
};

void ShowPasteStretch(TMEnvEditor& editor);
