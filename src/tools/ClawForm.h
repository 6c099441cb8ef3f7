#pragma once
#include "tools/LengthForms.h"

class TVectorCheckBox;

class TMEClawToolForm : public TMELengthToolForm {
public:
    TVectorPanel *TimePanel = nullptr, *StretchPanel = nullptr;
    TQuickCombo *UnitSelect = nullptr, *TrashSelect = nullptr;
    TVectorCheckBox* SnapBox = nullptr;
    TVectorSlider* TimeMulWheel = nullptr;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"claw machine"; }
    int Change(TWAVSample& sample, int first, int last) override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void TimeMulWheelChange(TObject*);
};
