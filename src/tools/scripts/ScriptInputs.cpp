#include "tools/scripts/ScriptInputs.h"

#include <cmath>

#include "controls/buttons/QuickCombo.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/text/QuickLabels.h"
#include "controls/text/QuickMemo.h"
#include "core/AllTools.h"
#include "vcl/Building.h"

namespace scripting {

// ---- Values

void TInput::SetMin(double value) {
    Min = value;
    if (Min > Max) SetMax(Min);
}
void TInput::SetMax(double value) {
    Max = value;
    if (Min > Max) SetMin(Max);
}
void TInput::SetValueEx(double value, int) {
    Value = std::max(std::min(value, Max), Min);
}
int TInput::GetValueAsInt() const {
    return int(std::clamp(std::nearbyint(Value), -2147483648.0, 2147483647.0));
}

// ---- Their controls

constexpr TColor CaptionColor = 12828601, EditColor = 4274994, EditTextColor = 15986665;

template <class T>
static T* MakeControl(TScriptDialog& dialog, TPoint place, const TBounds& bounds) {
    return Make<T>(&dialog, dialog.VarScrollbox, L"",
                   {place.X + bounds.Left, place.Y + bounds.Top, bounds.Width, bounds.Height});
}

// The dialog has its final scale already when a script adds to it.
static void Scale(const TScriptDialog& dialog, std::initializer_list<TControl*> controls) {
    if (dialog.Metrics().PPI == 96) return;
    for (TControl* const control : controls) control->ChangeScale(dialog.Metrics().PPI, 96);
}

static TQuickLabel* MakeLabel(TScriptDialog& dialog, TPoint place, const String& caption) {
    auto* const label = MakeControl<TQuickLabel>(dialog, place, {0, 10, 94, 19});
    label->SetOptions({loTransparent, loNoClicks, loVCenter, loEndEllipsis});
    label->SetAlignment(taRightJustify);
    label->QuickFont().SetName(L"P_NormalBold");
    label->QuickFont().SetColor(CaptionColor);
    label->SetCaption(caption);
    return label;
}

// ---- Knob and field

constexpr int Travel = 0x40000;

TKnobInput::TKnobInput(TScriptDialog& dialog, const String& name, TPoint place, double value, double min, double max)
    : TInput(name) {
    TQuickLabel* const label = MakeLabel(dialog, place, name);
    Edit = MakeControl<TQuickEdit>(dialog, place, {100, 10, 65, 19});
    Edit->SetColor(EditColor);
    Edit->QuickFont().SetName(L"P_Normal");
    Edit->QuickFont().SetColor(EditTextColor);
    Edit->SetTabStop(true);
    Edit->SetOptions(Edit->Options() + qmNoUnfocus);
    Edit->OnChange = Bind<&TKnobInput::EditChanged>(this);

    Knob = MakeControl<TVectorWheel>(dialog, place, {172, 3, 32, 32});
    Knob->SetHint(L"|" + name + L" value");
    Knob->SetMax(Travel);
    Knob->FitMoveSpeed(200, 1);
    Knob->SetHotSideX(1);
    Knob->SetHotSideY(6);
    Knob->SetStyles(VWR_FlatGauge, VWG_Cog, VWC_SoftBump, VWP_LongLine);
    Knob->SetRailColor(0x49433A);
    Knob->SetFillColor(0xFFB030);
    Knob->SetFillPressedColor(0xFF8000);
    Knob->SetGearColor(0xFF4D483F);
    Knob->SetCapColor(0x4D4740);
    Knob->SetCapPressedColor(0x58514A);
    Knob->OnChange = Bind<&TKnobInput::KnobChanged>(this);
    Scale(dialog, {label, Edit, Knob});

    SetMin(min);
    SetMax(max);
    SetValueEx(value, ifAll);
    Knob->SetDefaultValue(Knob->Value());
}

// The value may lie beyond the knob's travel, when it was typed or set by the script.
void TKnobInput::SetValueEx(double value, int shown) {
    TInput::SetValueEx(value, shown);
    if (Updating) return;
    Updating = true;
    const double position = Max > Min ? (Value - Min) / (Max - Min) : 0;
    if (shown & ifControl) Knob->SetValue(int(std::lround(position * Travel)));
    Value = value;
    if (shown & ifText) Edit->SetTextSilent(ValueText());
    Updating = false;
}

// Counts, milliseconds and the like are whole more often than not.
String TKnobInput::ValueText() const {
    return Max - Min < 10 ? FloatToStrF(Value, 3) : RoundToText(Value, 3);
}

void TKnobInput::KnobChanged(TObject*) {
    SetValueEx(double(Knob->Value()) / Travel * (Max - Min) + Min, ifText);
    Edit->SetFocus();
}
void TKnobInput::EditChanged(TObject*) {
    SetValueEx(StrToFloatDef(Edit->Text(), 0), ifControl);
}

void TKnobInput::SetDefaultValue(double value) {  // a fraction of the travel
    TInput::SetDefaultValue(value);
    Knob->SetDefaultValue(int(std::lround(std::clamp(value, 0.0, 1.0) * Travel)));
}

// ---- List

TComboInput::TComboInput(TScriptDialog& dialog, const String& name, TPoint place, int index, const String& valueList)
    : TInput(name) {
    TQuickLabel* const label = MakeLabel(dialog, place, name);
    TStringList items;
    items.SetCommaText(valueList);
    std::vector<String> lines;
    for (int i = 0; i < items.Count(); i++) lines.push_back(items[i]);

    Combo = MakeControl<TQuickCombo>(dialog, place, {100, 8, 104, 23});
    Combo->SetItems(lines);
    Combo->SetCursor(crHandPoint);
    Combo->SetHint(L"|" + name + L" value");
    Combo->SetFXType(FX_Blend);
    Combo->SetStyle(FS_Sober);
    Combo->SetSpacing(3);
    Combo->SetTextAlign(ttaLeft);
    Combo->SetColor(3091238);
    Combo->QuickFont().SetName(L"P_NormalBold");
    Combo->QuickFont().SetColor(11380895);
    Combo->SetDefaultValue(index);
    Combo->OnChange = Bind<&TComboInput::ComboChanged>(this);
    Scale(dialog, {label, Combo});

    SetMin(0);
    SetMax(std::max(items.Count() - 1, 0));
    SetDefaultValue(index);
    SetValueEx(index, ifAll);
}

void TComboInput::SetValueEx(double value, int shown) {
    TInput::SetValueEx(value, shown);
    Value = std::clamp(Value, 0.0, std::max(double(Combo->Items().size()) - 1, 0.0));  // Min and Max may lie outside
    if (shown & ifControl) Combo->SetValue(int(Value));
}
void TComboInput::ComboChanged(TObject*) {
    SetValueEx(Combo->Value(), ifText);
}

}  // namespace scripting
