/*
 * Builds the controls of tool windows in one common look: panels, labels, sliders, wheels, combo
 * boxes, check boxes, buttons and text fields. Each function makes the control through Make with
 * the form, a name and bounds, styles it and returns it for the caller to wire up. Fonts and
 * colours are set here alone, from ToolTextColor and ToolFormColor, so a change of style belongs
 * here and not with the callers.
 */
#include "editor/ToolControls.h"

#include "controls/buttons/CheckBoxes.h"
#include "controls/buttons/QuickCombo.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/text/QuickMemo.h"
#include "controls/VectorPanel.h"
#include "editor/BaseModalForm.h"

TVectorPanel* MakeToolPanel(TMEBaseModalForm* form, const wchar_t* name, const wchar_t* caption, int height) {
    // Begins at the form's present height, below what is already there, and takes the form's full
    // width.
    auto* const panel = Make<TVectorPanel>(form, name, {0, form->Height(), form->Width(), height});
    panel->SetAlign(alTop);
    panel->SetAlignWithMargins(true);
    // Only a panel with a caption has a margin of 1 at the bottom. The caption may be empty but
    // not null, since its first character is read.
    panel->SetMargins({1, 0, 1, *caption ? 1 : 0});
    panel->SetStyle(psSober);
    panel->SetCaption(caption);
    panel->QuickFont().SetName(L"P_Normal");
    panel->QuickFont().SetColor(ToolTextColor);
    return panel;
}

TVectorPanel* MakeFoldingPanel(TMEBaseModalForm* form, const wchar_t* name, const wchar_t* caption, int height) {
    TVectorPanel* const panel = MakeToolPanel(form, name, caption, height);
    // Added to the scroll options that the panel already has, so these remain in force.
    panel->ScrollOptions += sbCollapsible;
    return panel;
}

TQuickLabel* MakeToolLabel(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                           const wchar_t* caption) {
    auto* const label = Make<TQuickLabel>(form, parent, name, bounds);
    label->SetOptions({loTransparent, loNoClicks, loVCenter});
    label->QuickFont().SetName(L"P_Normal");
    label->QuickFont().SetColor(ToolTextColor);
    label->SetCaption(caption);
    return label;
}

// What sliders and wheels have in common. The limits go in before the values that must lie between
// them, and the default is also the starting value. A centred range adds its options to those of
// the control, so any that were set before the call are kept.
static void SetRange(TCustomWheel& wheel, const TToolRange& range, const wchar_t* hint) {
    wheel.SetMin(range.Min);
    wheel.SetMax(range.Max);
    wheel.SetDefaultValue(range.Default);
    wheel.SetValue(range.Default);
    wheel.SetHint(hint);
    if (range.Centred) wheel.SetOptions(wheel.Options() + wwCentered + wwPause);
}

TVectorSlider* MakeToolSlider(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                              const TToolRange& range, const wchar_t* hint) {
    auto* const slider = Make<TVectorSlider>(form, parent, name, bounds);
    // The longer side decides; square bounds make a horizontal slider.
    slider->Orientation = bounds.Width >= bounds.Height ? trHorizontal : trVertical;
    slider->SetHandleSize(18);
    if (slider->Orientation == trHorizontal) {  // the line on a fader's cap would lie along the rail
        slider->SetHandleStyle(VSH_ChromeKnob);
        slider->SetPointerStyle(VSP_ColorLine);
    }
    slider->SetRulerSmallSteps(1);
    SetRange(*slider, range, hint);
    // The speed follows the length of the rail: a slider of 120 by 20 pixels passes 120, whichever
    // way it lies.
    slider->FitMoveSpeed(float(std::max(bounds.Width, bounds.Height)), 1);
    return slider;
}

TVectorWheel* MakeToolWheel(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                            const TToolRange& range, const wchar_t* hint) {
    auto* const wheel = Make<TVectorWheel>(form, parent, name, bounds);
    wheel->SetRailColor(0x28201A);
    wheel->SetStyles(VWR_FlatGauge, VWG_Cog, VWC_SoftBump, VWP_LongLine);
    wheel->VectorOptions = {vwFillRuler, vwFillRail};
    SetRange(*wheel, range, hint);
    // A wheel has no rail whose length could set the speed, so it gets a fixed 200, whatever its
    // size.
    wheel->FitMoveSpeed(200, 1);
    return wheel;
}

TQuickCombo* MakeToolCombo(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                           std::vector<String> items, int defaultValue) {
    auto* const combo = Make<TQuickCombo>(form, parent, name, bounds);
    // The items come first, so that the default and the value refer to a list that is there. The
    // function has its own copy of the list and can move it on.
    combo->SetItems(std::move(items));
    combo->SetDefaultValue(defaultValue);
    combo->SetValue(defaultValue);
    combo->QuickFont().SetName(L"P_Normal");
    combo->QuickFont().SetColor(ToolTextColor);
    combo->SetStyle(FS_Sober);
    combo->SetColor(ToolFormColor);
    return combo;
}

TVectorCheckBox* MakeToolCheckBox(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name,
                                  const TBounds& bounds, const wchar_t* caption, bool isChecked) {
    auto* const box = Make<TVectorCheckBox>(form, parent, name, bounds);
    box->SetCaption(caption);
    box->QuickFont().SetName(L"P_Normal");
    box->QuickFont().SetColor(ToolTextColor);
    box->SetCheckSize(13);
    box->SetFXType(FX_Blend);
    // The caller can attach a handler only after this returns, so setting the first state can't
    // run one of his.
    box->SetDown(isChecked);
    return box;
}

// The common base of both kinds of button. It sets neither a click handler nor a menu: the two
// functions below add the one or the other.
static TQuickBtn* MakeButton(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                             const wchar_t* caption) {
    auto* const button = Make<TQuickBtn>(form, parent, name, bounds);
    button->SetStyle(FS_Sober);
    // Buttons are brighter than the form by the same 24 by which text fields are darker.
    button->SetColor(BrightenColor(ToolFormColor, 24));
    button->SetStayDown(false);
    button->SetFXType(FX_Blend);
    button->FXWhen = FX_OnOver;
    button->SetOptions({tbTextCenterUpper});
    button->QuickFont().SetName(L"P_Normal");
    button->QuickFont().SetColor(ToolTextColor);
    button->SetCaption(caption);
    return button;
}

TQuickBtn* MakeToolButton(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                          const wchar_t* caption, const TNotifyEvent& onClick) {
    TQuickBtn* const button = MakeButton(form, parent, name, bounds, caption);
    button->OnClick = onClick;
    return button;
}

TQuickBtn* MakeToolMenuButton(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                              const wchar_t* caption, TQuickPopupMenu* menu) {
    TQuickBtn* const button = MakeButton(form, parent, name, bounds, caption);
    // Replaces the options from MakeButton, which is why tbTextCenterUpper is named again; without
    // it the caption would lose its place.
    button->SetOptions({tbTextCenterUpper, tbDownArrow, tbDirectClick});
    button->PopupAlign = Popup_Bottom;
    // Popup menus usually belong to the right mouse button; here the left one opens the menu, as
    // the button has no click handler of its own.
    button->PopupButton = mbLeft;
    button->SetPopupMenu(menu);
    return button;
}

// Separate from MakeToolEdit so that other fields derived from TQuickCustomMemo can get the same
// look. It leaves their options alone.
void StyleToolText(TQuickCustomMemo& field) {
    field.SetStyle(psSoberFocus);
    field.SetColor(BrightenColor(ToolFormColor, -24));
    field.SetScrollerColor(ToolFormColor);
    field.QuickFont().SetName(L"P_Normal");
    field.QuickFont().SetColor(ToolTextColor);
}

TQuickEdit* MakeToolEdit(TMEBaseModalForm* form, TWinControl* parent, const wchar_t* name, const TBounds& bounds,
                         bool isNumerical) {
    auto* const field = Make<TQuickEdit>(form, parent, name, bounds);
    field->SetOptions({qmSingleLine, qmNoUnfocus, qmAutoYOffset});
    // Extends the options set just above; passing qmNumerical by itself would drop the single line
    // and the rest.
    if (isNumerical) field->SetOptions(field->Options() + qmNumerical);
    StyleToolText(*field);
    return field;
}
