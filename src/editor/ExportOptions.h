#pragma once
// What the user can choose for files in compressed formats.
#include "editor/BaseModalForm.h"

class TQuickCombo;
class TQuickLabel;
class TVectorPanel;
class TVectorSlider;

// A slider with its value, in a panel above the button that accepts.
class TMEEncoderForm : public TMEBaseModalForm {
public:
    void Build() override;

protected:
    TVectorPanel* OptionsBox = nullptr;
    TQuickLabel *BitrateCaptionLabel = nullptr, *BitrateLabel = nullptr;
    TVectorSlider* BitrateWheel = nullptr;

    void Show(TMEnvEditor& editor);  // the last settings, and the form as high as its controls
    virtual void BitrateWheelChange(TObject* sender) = 0;
    virtual TControl* LastControl() const;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void WheelChange(TObject* sender) { BitrateWheelChange(sender); }
};

class TMEOggOptionsForm : public TMEEncoderForm {
public:
    enum TMode { OggVorbis, WavPack, FLAC };
    void Setup(TMEnvEditor& editor, TMode mode);

    float GetQuality() const;  // as the format's writer takes it
    int GetBitDepth() const;   // 16 or 24; 0 where there is no choice

    void Build() override;

protected:
    void BitrateWheelChange(TObject* sender) override;
    TControl* LastControl() const override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void SetRange(int min, int max, int value);
    TMode Mode = OggVorbis;
    TQuickLabel* BitDepthLabel = nullptr;
    TQuickCombo* BitDepthBox = nullptr;
};

class TMEMP3OptionsForm : public TMEEncoderForm {
public:
    void Setup(TMEnvEditor& editor);
    int GetBitrate() const;  // in kbit/s

    void Build() override;

protected:
    void BitrateWheelChange(TObject* sender) override;
};
