#pragma once
#include "tools/ConvolutionReverb.h"
#include "tools/ToolForms.h"

class TVectorCheckBox;
class TVectorPanel;
class TVectorSlider;

// The convolution reverb. Its impulse is shown, and can be edited, in an editor of its own.
class TMEReverbToolForm : public TMEAudioToolForm {
public:
    TVectorPanel *OptionsBox = nullptr, *ImpulsePanel = nullptr;
    TVectorSlider *DelayWheel = nullptr, *DryWheel = nullptr, *WetWheel = nullptr;
    TVectorCheckBox *UseOutsideBox = nullptr, *AddTailBox = nullptr;
    TMEnvEditor* WAVEditor = nullptr;

    void Build() override;
    void Shutdown() override;

protected:
    const wchar_t* UndoName() const override { return L"reverb"; }
    void Process(TWAVSample& sample, int first, int last) override;
    TEditorTools::TSurroundings Surroundings() const override;
    void ProcessEditor(int first, int last) override { Process(*Editor->Sample, first, last); }
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;
    void ShowEditorState() override;

private:
    void MakeImpulseEditor();
    void CFWheelRelease(TObject* sender);
    void ImpulsePanelMouseDown(TObject*, TMouseButton button, TShiftState shift, int x, int y);
    void ImpulseChanged(TObject*, TMEUpdate flags);
    intptr_t FilterHostEvent(TObject*, TMEHostEvent event, int index, intptr_t value);
    void ShowHint(TObject*, const String& text) { ShowStatus(text); }

    const std::unique_ptr<TWAVSample> Impulse = std::make_unique<TWAVSample>();
};

void StopConvolutionReverb();  // forgets the last impulse
