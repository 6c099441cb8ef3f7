#pragma once
#include "tools/Blur.h"
#include "tools/ImpulsePanel.h"
#include "tools/ToolForms.h"

class TVectorCheckBox;
class TVectorPanel;
class TVectorSlider;

class TMEBlurToolForm : public TMEAudioToolForm {
public:
    TVectorPanel* OptionsBox = nullptr;
    TVectorSlider *AmountWheel = nullptr, *DelayWheel = nullptr, *MixWheel = nullptr;
    TVectorCheckBox* UseOutsideBox = nullptr;
    TImpulsePanel Impulse;  // the curve that the noise follows

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"blur"; }
    void Process(TWAVSample& sample, int first, int last) override;
    TEditorTools::TSurroundings Surroundings() const override;
    void ResetBtnClick(TObject*) override;
    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void CFWheelRelease(TObject* sender);
    TBlurSettings Settings() const;
};

void StopBlur();  // forgets the curve
