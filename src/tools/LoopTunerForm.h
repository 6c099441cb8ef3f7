#pragma once
#include "tools/LoopTuner.h"
#include "tools/ToolForms.h"

class TVectorPanel;
class TVectorWheel;

class TMELoopToolForm : public TMELiveToolForm {
public:
    TVectorPanel *CFPanel = nullptr, *BlurPanel = nullptr;
    TVectorWheel *CFWheel = nullptr, *TensionWheel = nullptr, *SnapWheel = nullptr;
    TVectorWheel *BlurOrderWheel = nullptr, *BlurWheel = nullptr, *AmpWheel = nullptr;

    void Build() override;

protected:
    void ShowEditorState() override;
    void Update(bool change, bool withUndo) override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    TLoopTuning Settings() const;
    void CFWheelRelease(TObject* sender);
    void ShowTuned();
    void SelectLoop();

    std::unique_ptr<TLoopTuner> Tuner;
    int LoopStart = 0, LoopEnd = 0;
    double SelStart = -1, SelEnd = -1;
    bool ScrollsAgain = false;  // the view follows the play position when the dialog has ended
};

void RunLoopTuner(TMEnvEditor& editor);  // plays the loop while the dialog is open
