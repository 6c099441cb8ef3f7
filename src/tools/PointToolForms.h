#pragma once
// The dialogs of PointTools.h.
#include "tools/ImpulsePanel.h"
#include "tools/PointTools.h"
#include "tools/ToolForms.h"

class TCustomWheel;
class TQuickBtn;
class TVectorSlider;
class TVectorWheel;

class TMEScaleToolForm : public TMEEnvelopeToolForm {
public:
    TVectorSlider *CenterWheel = nullptr, *MulWheel = nullptr, *OfsWheel = nullptr;
    TVectorWheel* TensionWheel = nullptr;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"scale levels"; }
    void Change(TCustomMEnvelope& curve) override;
    void ShowEditorState() override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void TensionWheelChange(TObject* sender);
};

class TMEDecimateToolForm : public TMEEnvelopeToolForm {
public:
    TVectorSlider* AmtWheel = nullptr;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"decimate points"; }
    void Change(TCustomMEnvelope& curve) override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void AmtWheelChange(TObject*);
};

class TMESmoothToolForm : public TMEEnvelopeToolForm {
public:
    TVectorSlider *AttWheel = nullptr, *DecWheel = nullptr, *OfsWheel = nullptr, *DecimateWheel = nullptr;
    TVectorWheel *AttSlopeWheel = nullptr, *DecSlopeWheel = nullptr;
    TQuickBtn* LinkBox = nullptr;  // down: attack and release move together

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"smooth up"; }
    void Change(TCustomMEnvelope& curve) override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void AttWheelChange(TObject* sender);
    void DecimateWheelChange(TObject* sender);
};

class TMEEnvFilterToolForm : public TMEEnvelopeToolForm {
public:
    TVectorSlider *WidthWheel = nullptr, *OfsWheel = nullptr, *DecimateWheel = nullptr;
    TImpulsePanel Impulse;

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"filter"; }
    void Change(TCustomMEnvelope& curve) override;
    void ShowEditorState() override;
    void ResetBtnClick(TObject*) override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void WheelChange(TObject*) { UpdateSoon(); }
    void ImpulseEdited(TObject*, TMEUpdate) { UpdateSoon(); }
};

void StopEnvFilter();  // forgets the impulse
