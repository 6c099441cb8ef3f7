#pragma once
#include "tools/Amp.h"
#include "tools/ToolForms.h"

class TQuickCombo;
class TVectorPanel;
class TVectorSlider;
class TVectorWheel;
struct TParams_VectorWheel;

class TMEAmpToolForm : public TMEAudioToolForm {
public:
    TVectorPanel* PatternBox = nullptr;
    TVectorSlider *VolWheel = nullptr, *LVolWheel = nullptr, *RVolWheel = nullptr;
    TVectorWheel *PanWheel = nullptr, *SSWheel = nullptr;
    TQuickCombo* CircPanBox = nullptr;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"amp"; }
    void Process(TWAVSample& sample, int first, int last) override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    TAmpSettings Settings() const;
    void CFWheelRelease(TObject* sender);
    void PanWheelAdjustParams(TObject*, TParams_VectorWheel& params);
    void SSWheelAdjustParams(TObject*, TParams_VectorWheel& params);
};
