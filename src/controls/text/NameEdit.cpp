/*
 * Opens the modal name dialog for its callers and keeps the lists of recently used names and
 * colours. The shorter functions fill in defaults and end in ShowNameEditEx, which creates a form,
 * prepares and places it, runs it and copies back what was asked for. The recent lists are globals
 * that the form reads while it prepares its menus. StartNameEdit lends the dialog to TQuickCombo
 * as a hook, and StopNameEdit takes it back.
 */
#include "controls/text/NameEdit.h"

#include <algorithm>

#include "controls/buttons/QuickCombo.h"
#include "controls/text/NameEditForm.h"
#include "core/ClipboardTools.h"

TNameColor RecentColors[RecentCount], RecentNames[RecentCount];
String PresetsFileName;

// An entry that is there already moves; else the last one drops out.
static void MoveToFront(TNameColor (&list)[RecentCount], const TNameColor& entry) {
    // The search leaves out the last slot, so "not found" yields that very slot and it gets
    // overwritten. An entry at index 3 shifts 0 to 2 up by one; a new entry shifts 0 to 8 and
    // drops 9.
    TNameColor* const last = std::find(list, list + RecentCount - 1, entry);
    std::move_backward(list, last, last + 1);
    list[0] = entry;
}

bool ShowNameEditEx(int x, int y, const String& caption, String& text, int& color1, int& color2, int& icon,
                    int fontSize, int flags) {
    const TOwned<TNameEditForm> form(Create<TNameEditForm>(nullptr));
    form->SetCaption(caption);
    form->Prepare(text, color1, color2, icon, fontSize, flags);
    form->PlaceAt(x, y);
    const bool hasColor = color1 != NoNameColor, hasIcon = icon != NoNameIcon, accepted = form->Run();
    if (accepted) {
        const bool onlyColor = flags & neColorOnly, onlyIcon = flags & neIconOnly;
        if (!onlyColor && !onlyIcon) text = form->GetText();
        if (hasColor && !onlyIcon) color1 = form->GetColor(0);
        if (flags & neSecondColor && !onlyIcon) color2 = form->GetColor(1);
        if (hasIcon && !onlyColor) icon = form->GetIcon();
    }
    if (hasColor) MoveToFront(RecentColors, {{}, color1, 0});
    // Colour 0 stands for none here, and BuildPresets passes over such entries.
    if (!text.empty()) MoveToFront(RecentNames, {text, hasColor ? color1 : 0, hasIcon ? icon : 0});
    return accepted;
}

bool ShowNameEditColor(int x, int y, const String& caption, String& text, int& color, int fontSize, int flags) {
    int color2 = color, icon = NoNameIcon;
    return ShowNameEditEx(x, y, caption, text, color, color2, icon, fontSize, flags);
}

bool ShowNameEdit(int x, int y, const String& caption, String& text, int fontSize, int flags) {
    int color = NoNameColor;
    return ShowNameEditColor(x, y, caption, text, color, fontSize, flags);
}

double EditAutomationValue(double value) {
    String text = FloatToStr(value);
    double typed;
    const bool accepted = ShowNameEdit(-1, -1, L"Value for automation point", text);
    // The order matters: typed has no value until ParseValueText has succeeded.
    return accepted && ParseValueText(text, typed, true) ? typed : value;
}

// ---- Start and stop

static bool AskNameOfEntry(TControl*, TPoint screenPoint, String& name) {
    return ShowNameEdit(screenPoint.X, screenPoint.Y, L"Name", name);
}

void StartNameEdit() {
    TQuickCombo::AskName = AskNameOfEntry;
}

void StopNameEdit() {
    TQuickCombo::AskName = nullptr;
    std::ranges::fill(RecentColors, TNameColor());
    std::ranges::fill(RecentNames, TNameColor());
    PresetsFileName = {};
}
