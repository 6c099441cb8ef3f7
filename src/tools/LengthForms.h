#pragma once
// What the dialogs have in common that change the length of the selection.
#include <memory>

#include "tools/ToolForms.h"

class TQuickCombo;
class TQuickEdit;
class TQuickLabel;
class TVectorPanel;
class TVectorSlider;
class TVectorWheel;

// The selection ends up on the new sound.
class TMELengthToolForm : public TMEAudioToolForm {
protected:
    virtual int Change(TWAVSample& sample, int first, int last) = 0;  // returns the new last frame
    void Process(TWAVSample& sample, int first, int last) override { Change(sample, first, last); }
    void ProcessEditor(int first, int last) override;
    virtual bool SelectsResult() const { return Editor->HasSelection(); }
    bool IsPreview(const TWAVSample& sample) const { return &sample != Editor->Sample; }
    bool FadesEdges(const TWAVSample& sample) const { return Editor->CrossfadeEditing && !IsPreview(sample); }

    // The ways to stretch, and the one that is chosen as a TStretchMode.
    TQuickCombo* MakeMethodCombo(TVectorPanel* panel, const TBounds& bounds);
    int StretchMethod() const;
    TQuickCombo* StretchModeSelect = nullptr;
};

// With the wheels and fields for time and pitch. Another sound, the clip, can take part: it then comes into the sample.
class TMEAmountToolForm : public TMELengthToolForm {
public:
    // Before Setup. The name is that of the stored settings.
    void SetClip(std::unique_ptr<TWAVSample> clip, const wchar_t* caption, const wchar_t* name,
                 const wchar_t* undoName);

protected:
    enum { CoarseTag, FineTag, MulTag, TimeTag, FirstOwnTag };
    const wchar_t* UndoName() const override { return ClipUndoName; }
    int UndoFlags() const override;
    bool SelectsResult() const override { return Clip || TMELengthToolForm::SelectsResult(); }

    static constexpr int AmountHeight = 124;  // what the controls take of the panel
    void MakeAmountControls(TVectorPanel* panel, int top);
    void ShowEditorState() override;
    void ResetAmounts();
    virtual void CFWheelRelease(TObject* sender);

    double SelectionMs() const;             // of the whole selection, also while a part of it is previewed
    double SourceMs() const;                // of what is stretched: the clip or the selection
    double TimeFactor(double fitMs) const;  // without a length in the field, the source is fitted to this one; 0: no
    double PitchFactor() const;

    std::unique_ptr<TWAVSample> Clip;
    const wchar_t* ClipUndoName = L"";
    TVectorSlider *PitchCoarseWheel = nullptr, *PitchFineWheel = nullptr;
    TVectorWheel *PitchMulWheel = nullptr, *TimeMulWheel = nullptr;
    TQuickLabel* TimeLabel = nullptr;
    TQuickEdit* TimeEdit = nullptr;
};

TVectorWheel* MakeMulWheel(TMEBaseModalForm* form, TVectorPanel* panel, const wchar_t* name, const TBounds& bounds,
                           const wchar_t* hint);
double PositiveNumber(const TQuickEdit& field);  // 0 when there is none

// The audio on the clipboard. Raises when there is none, or nothing that can be read.
std::unique_ptr<TWAVSample> ClipboardAudio();
