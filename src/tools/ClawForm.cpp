#include "tools/ClawForm.h"

#include <algorithm>

#include "controls/buttons/CheckBoxes.h"
#include "controls/buttons/QuickCombo.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/VectorPanel.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "tools/Claw.h"
#include "tools/Stretch.h"
#include "ui/forms/SaveToReg.h"

constexpr int FullAmount = 1000;

void TMEClawToolForm::Build() {
    TMELengthToolForm::Build();
    Name = L"MEClawToolForm";
    SetCaption(L"Claw machine");
    SetClientSize(300, 200);
    TimePanel = MakeFoldingPanel(this, L"TimePanel", L"Block extraction", BelowCaption + 84);
    MakeToolLabel(this, TimePanel, L"", {10, BelowCaption, 80, 20}, L"Period");
    UnitSelect = MakeToolCombo(this, TimePanel, L"UnitSelect", {94, BelowCaption, 120, 20},
                               {L"1/4 beat", L"1/2 beat", L"Beat", L"2 beats", L"4 beats", L"8 beats", L"16 beats"}, 2);
    MakeToolLabel(this, TimePanel, L"", {10, BelowCaption + 26, 80, 20}, L"Trash every");
    TrashSelect =
        MakeToolCombo(this, TimePanel, L"TrashSelect", {94, BelowCaption + 26, 120, 20},
                      {L"1/4", L"2/4", L"3/4", L"4/4", L"-", L"1/3", L"2/3", L"3/3", L"-", L"1/2", L"2/2"}, 3);
    SnapBox = MakeToolCheckBox(this, TimePanel, L"SnapBox", {92, BelowCaption + 52, 160, 20}, L"Snap to markers", true);

    StretchPanel = MakeFoldingPanel(this, L"StretchPanel", L"Compensation stretching", BelowCaption + 64);
    MakeToolLabel(this, StretchPanel, L"", {10, BelowCaption, 80, 20}, L"Method");
    MakeMethodCombo(StretchPanel, {94, BelowCaption, 120, 20});
    MakeToolLabel(this, StretchPanel, L"", {10, BelowCaption + 30, 80, 18}, L"Amount");
    TimeMulWheel = MakeToolSlider(this, StretchPanel, L"TimeMulWheel", {94, BelowCaption + 26, 194, 26},
                                  {0, FullAmount, 0}, L"|Compensation");
    TimeMulWheel->OnChange = Bind<&TMEClawToolForm::TimeMulWheelChange>(this);
    MakeBottomRow();
}

void TMEClawToolForm::TimeMulWheelChange(TObject*) {
    ShowStatus(IntToStr(TimeMulWheel->Value() / 10) + L"%");
}

void TMEClawToolForm::ResetBtnClick(TObject*) {
    for (TCustomSelector* const control :
         std::initializer_list<TCustomSelector*>{UnitSelect, TrashSelect, TimeMulWheel, StretchModeSelect})
        control->ResetToDefault();
    SnapBox->SetDownNotify(true, true);
}

void TMEClawToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({UnitSelect, TrashSelect, SnapBox, TimeMulWheel, StretchModeSelect, TimePanel, StretchPanel},
                       ini, SettingsSection(), save);
}

int TMEClawToolForm::Change(TWAVSample& sample, int first, int last) {
    constexpr double periods[] = {0.25, 0.5, 1, 2, 4, 8, 16};
    constexpr struct {
        int Removed, Blocks;
    } cuts[] = {{1, 4}, {2, 4}, {3, 4}, {4, 4}, {1, 3}, {2, 3}, {3, 3}, {1, 2}, {2, 2}};
    const auto& cut = cuts[std::clamp(TrashSelect->Value(), 0, int(std::size(cuts)) - 1)];
    double firstBeat = Editor->View->TimeToSamples(Editor->View->Axes[axTime].GridOffset);
    if (IsPreview(sample) && Editor->HasSelection()) firstBeat -= Editor->View->TimeToSamples(Editor->SelStart);

    last = ExtractBlocks(sample, first, last,
                         {.Period = periods[std::clamp(UnitSelect->Value(), 0, int(std::size(periods)) - 1)],
                          .Blocks = cut.Blocks,
                          .Removed = cut.Removed,
                          .FirstBeat = firstBeat,
                          .SnapToMarkers = SnapBox->Down()});
    if (TimeMulWheel->Value() == 0) return last;
    const double lost = double(cut.Blocks) / (cut.Blocks - 1) - 1;
    return StretchRange(sample, first, last,
                        {.Method = StretchMethod(),
                         .Time = 1 + lost * TimeMulWheel->Value() / FullAmount,
                         .FadeEdges = FadesEdges(sample)});
}
