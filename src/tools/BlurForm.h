#pragma once
#include "tools/Blur.h"
#include "tools/ToolForms.h"

class TVectorCheckBox;
class TVectorPanel;
class TVectorSlider;

class TMEBlurToolForm : public TMEAudioToolForm {
public:
    TVectorPanel *OptionsBox = nullptr, *EnvPanel = nullptr;
    TVectorSlider *AmountWheel = nullptr, *DelayWheel = nullptr, *MixWheel = nullptr;
    TVectorCheckBox* UseOutsideBox = nullptr;
    TMEnvEditor* EnvEditor = nullptr;  // of the curve that the noise follows

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"blur"; }
    void Process(TWAVSample& sample, int first, int last) override;
    void ResetBtnClick(TObject*) override;
    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void CFWheelRelease(TObject* sender);
    void EnvPanelMouseDown(TObject*, TMouseButton button, TShiftState, int x, int y);
    void ShowHint(TObject*, const String& text) { ShowStatus(text); }
    void ResetImpulse();

    std::shared_ptr<TMMap> Shape;  // all dialogs share it; it stays as it was drawn, also after Cancel
};

void StopBlur();  // forgets the curve
