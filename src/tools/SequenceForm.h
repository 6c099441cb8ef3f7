#pragma once
#include "tools/PatternRow.h"
#include "tools/ToolForms.h"

class TCustomSelector;
class TQuickCombo;
class TQuickLabel;
class TQuickTabSelector;
class TVectorPanel;
class TVectorWheel;

class TMEArpToolForm : public TMEEnvelopeToolForm {
public:
    TVectorPanel* PatternBox = nullptr;
    TQuickCombo* ModeSel = nullptr;
    TVectorWheel *TimeMulWheel = nullptr, *SwingWheel = nullptr, *AttWheel = nullptr, *DecWheel = nullptr;
    TVectorWheel *SusWheel = nullptr, *GateWheel = nullptr;
    TPatternRowBox *StepVisual = nullptr, *BreakVisual = nullptr, *LevelVisual = nullptr;
    TQuickTabSelector* TargetSelect = nullptr;  // the row that LevelVisual shows

    void Build() override;

protected:
    const wchar_t* UndoName() const override { return L"create sequence"; }
    void Change(TCustomMEnvelope& curve) override;
    void Update(bool change, bool withUndo) override;
    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void BuildTiming();
    void BuildPattern();
    std::array<TCustomSelector*, 7> TimingControls() const;
    void ControlChange(TObject*) { UpdateNow(); }
    void PatternChanged();
    void PatternEdited(TObject*) { PatternChanged(); }
    void ShowHint(TObject*, const String& text) { ShowStatus(text); }
    void TargetSelectChange(TObject*);
    void FormMouseWheel(TObject*, TShiftState, int wheelDelta, TPoint, bool& handled);
    void RowResetClick(TObject*);
    void RowRandomizeClick(TObject*);
    void RowHumanizeClick(TObject*);
    void FullResetClick(TObject*);
    void FullRandomizeClick(TObject*);

    TQuickLabel* TimeMulLabel = nullptr;
};
