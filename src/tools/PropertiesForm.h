#pragma once
#include "controls/buttons/QuickCombo.h"
#include "editor/BaseModalForm.h"
#include "tools/SampleProperties.h"

class TQuickEdit;
class TQuickLabel;
class TQuickMemo;
class TQuickVectorMIDIKb;
class TVectorCheckBox;
class TVectorPanel;

void EditSampleProperties(TMEnvEditor& editor);  // with the dialog below

// Only shows and reads texts and selections, except for the tempo detections for songs: these change the sample at
// once, with an undo step, and stay.
class TMEWAVPropForm : public TMEBaseModalForm {
public:
    TSampleProperties GetProperties() const;

    TVectorPanel *InfoPanel = nullptr, *FormatPanel = nullptr, *SamplerPanel = nullptr, *TempoPanel = nullptr;
    TQuickEdit *NameEdit = nullptr, *SmpRateEdit = nullptr, *FineTuneEdit = nullptr, *TempoEdit = nullptr,
               *NumBeatsEdit = nullptr;
    TQuickMemo* InfoEdit = nullptr;
    TQuickCombo *FormatSel = nullptr, *NumChansSel = nullptr;
    TQuickCombo *MiddleNoteSel = nullptr, *LowNoteSel = nullptr, *HighNoteSel = nullptr;
    TVectorCheckBox *ResampleBox = nullptr, *TempoSyncBox = nullptr;
    TQuickLabel* BeatLengthLabel = nullptr;
    TVectorPanel* KBInnerBox = nullptr;
    TQuickVectorMIDIKb* MIDIKb = nullptr;
    TQuickPopupMenu *SmpRateSetMenu = nullptr, *TempoLimitMenu = nullptr, *TempoDetectMenu = nullptr;

    void Build() override;
    void DoShow() override;

protected:
    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void BuildMenus();
    void BuildInfo();
    void BuildFormat();
    void BuildTempo();
    void BuildSampler();
    void TintMenu(TObject*, TQuickPopupMenuWindow* window);

    void SmpRateEditChange(TObject*);
    void SetRateMenuClick(TObject* item);

    // ---- Tuning
    TTuning GetTuning() const;
    void ShowTuning(TTuning tuning);
    void MiddleNoteSelGetItemFlags(TObject*, int index, TCIFlags& flags);
    void MiddleNoteSelChange(TObject*);
    void MIDIKbLayerChange(TObject*);
    void MIDIKbNoteOn(TObject*, int note, int);
    void PitchDefBtnClick(TObject*);
    void PitchDetectBtnClick(TObject*);
    void RoundPitchBtnClick(TObject*);

    // ---- Tempo and length follow each other
    void TempoEditChange(TObject*);
    void NumBeatsEditChange(TObject*);
    void BPMDefBtnClick(TObject*);
    void TempoSyncBoxClick(TObject*);
    void RoundTempoBtnClick(TObject* sender);
    void LimitTempoMenuClick(TObject* item);
    void TempoDetect1MenuClick(TObject*);  // estimates
    void TempoDetect2MenuClick(TObject*);  // follows the beats
    void TempoDetect3MenuClick(TObject*);  // looks for one tempo
    template <class Detect>
    void DetectTempo(Detect detect);

    double SelLength = 0;  // frames of the selection
};
