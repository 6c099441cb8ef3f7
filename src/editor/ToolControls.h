#pragma once
// The controls of dialogs, with their common look. Bounds at 96 PPI; the form owns them.
#include "vcl/Building.h"

class TMEBaseModalForm;
class TQuickBtn;
class TQuickCombo;
class TQuickCustomMemo;
class TQuickEdit;
class TQuickLabel;
class TQuickPopupMenu;
class TVectorCheckBox;
class TVectorPanel;
class TVectorSlider;
class TVectorWheel;

constexpr TColor ToolFormColor = 6051405, ToolTextColor = 0xE0DCD6;

// How a slider or wheel counts. Centred: it shows the value from the middle, and rests there.
struct TToolRange {
    int Min, Max, Default;
    bool Centred = false;
};

// Panels lie below each other under the caption bar. One with a caption has it in a band at the top, and controls from
// BelowCaption on.
constexpr int BelowCaption = 33;
TVectorPanel* MakeToolPanel(TMEBaseModalForm* form, const wchar_t* name, const wchar_t* caption, int height);
TVectorPanel* MakeFoldingPanel(TMEBaseModalForm* form, const wchar_t* name, const wchar_t* caption, int height);
TQuickLabel* MakeToolLabel(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                           const wchar_t* caption);
TVectorSlider* MakeToolSlider(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                              const TToolRange& range, const wchar_t* hint);
TVectorWheel* MakeToolWheel(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                            const TToolRange& range, const wchar_t* hint);
TQuickCombo* MakeToolCombo(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                           std::vector<String> items, int defaultValue);
TVectorCheckBox* MakeToolCheckBox(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name,
                                  const TBounds& bounds, const wchar_t* caption, bool isChecked);
// A button that acts at once, or opens a menu.
TQuickBtn* MakeToolButton(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                          const wchar_t* caption, const TNotifyEvent& onClick);
TQuickBtn* MakeToolMenuButton(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                              const wchar_t* caption, TQuickPopupMenu* menu);
// One line of text. The form's Enter and Escape work in it, too.
TQuickEdit* MakeToolEdit(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                         bool isNumerical);
void StyleToolText(TQuickCustomMemo& field);
