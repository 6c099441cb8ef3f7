/*
 * Keeps a list of lines in a button and lets one be chosen from a menu, with the wheel or with the
 * extra mouse buttons. The value counts only the lines that can be chosen, so ValueToLine and
 * LineToValue translate between it and an index in FItems. Each of these ways ends in SetValueEx,
 * which updates the caption before it stores the value and calls OnChange. A handler may destroy
 * the combo, which is why several methods hold a weak reference and test it before they go on.
 */
#include "controls/buttons/QuickCombo.h"

#include <algorithm>

#include "vcl/Application.h"

bool (*TQuickCombo::AskName)(TControl* control, TPoint screenPoint, String& name) = nullptr;

// All combos share one menu; its items belong to the one that opened it last.
static TWeakRef<TQuickPopupMenu> listMenu;
static const TQuickCombo* listOwner;  // only to compare with

void TQuickCombo::Init() {
    TCustomQuickBtn::Init();
    SetOptions(Options() + TTransBtnOptions{tbShowPressed, tbOnOver, tbBorder, tbDownArrow});
    Options2 = {};
    SetStyle(FS_Glass);
    SetDefaultValue(NoDefault);
}

void TQuickCombo::Loaded() {
    TCustomQuickBtn::Loaded();
    PopupAlign = Popup_Normal;
}

void TQuickCombo::Shutdown() {
    // The items left in the shared menu are bound to this combo, so they have to go before it
    // does. When another combo has opened the menu since, the items belong to that one and stay.
    if (listOwner == this && listMenu) listMenu->Items()->Clear();
    TCustomQuickBtn::Shutdown();
}

// ---- Items and values

void TQuickCombo::SetItems(std::vector<String> items) {
    FItems = std::move(items);
    ItemsChanged();
}

void TQuickCombo::SetItem(int line, const String& text) {
    if (line < 0 || line >= int(FItems.size())) return;
    FItems[size_t(line)] = text;
    ItemsChanged();
}

void TQuickCombo::ItemsChanged() {
    TTransBtnOptions options = Options();
    options.Put(tbDownArrow, FItems.size() > 1);
    SetOptions(options);
    UseDropDownLook();
    SetMax(std::max(ItemCount() - 1, 0));
    SetValue(Value());
}

static bool IsEntry(const String& line) {
    return MenuCaptionKind(line) == mckNormal;
}

int TQuickCombo::ItemCount() const {
    return int(std::ranges::count_if(FItems, IsEntry));
}

int TQuickCombo::ValueToLine(int value) const {
    int last = 0;
    for (int line = 0; line < int(FItems.size()); line++) {
        if (!IsEntry(FItems[size_t(line)])) continue;
        last = line;
        if (value-- <= 0) break;
    }
    return last;
}

int TQuickCombo::LineToValue(int line) const {
    const int end = std::min(line + 1, int(FItems.size()));
    return line - int(std::count_if(FItems.begin(), FItems.begin() + std::max(end, 0),
                                    [](const String& text) { return !IsEntry(text); }));
}

void TQuickCombo::SetValueEx(int value, bool notify) {
    value = std::clamp(value, Min(), std::max(Min(), Max()));
    const TWeakRef self(this);
    if (!Options().Has(tbNoText)) {
        const size_t line = size_t(ValueToLine(value));
        String text;
        // Doubles each ampersand, R&B to R&&B, since a single one marks the access key in a
        // caption. OnGetText comes afterwards, and its text is used as it stands.
        for (const wchar_t c : line < FItems.size() ? FItems[line] : String()) text.append(c == L'&' ? 2 : 1, c);
        if (OnGetText) OnGetText(this, value, text);
        if (!self) return;
        SetCaption(text);
    }
    if (Options().Has(tbGlyphFromValue)) SetILIndex(value);
    // Tested only here, so that caption and glyph are brought up to date even when the value is
    // the same.
    if (value == FValue) return;
    FValue = value;
    if (notify && OnChange) OnChange(this);
}

// ---- The list

void TQuickCombo::ListItems(TStringList& list) const {
    for (size_t line = 0; line < FItems.size(); line++) list.AddObject(FItems[line], reinterpret_cast<TObject*>(line));
    if (Options2.Has(tbSorted)) list.Sort();
}

void TQuickCombo::FillMenu(TQuickMenuItem& items, const TNotifyEvent& onClick) {
    struct TNoGroups {
        // The destructor puts the backslash back however the method is left, by an exception too.
        // Until then an entry that contains one isn't split into submenus.
        ~TNoGroups() { MenuPathSeparator = L'\\'; }
    } const noGroups;
    MenuPathSeparator = 0;
    TStringList list;
    ListItems(list);
    items.AddStrings(list, TQuickMenuItem::gsSubMenus, 0, onClick, Bind<&TQuickCombo::PrepareMenuItem>(this),
                     TQuickMenuItem::asUseObjects);
}

void TQuickCombo::PrepareMenuItem(TQuickMenuItem* item) {
    if (item->IsLine()) return;
    const int line = int(item->Tag);
    if (line < int(Hints.size())) item->Hint = Hints[size_t(line)];
    item->Default = line == GetValueLine();
    if (!OnGetItemFlags) return;
    TCIFlags flags;
    OnGetItemFlags(this, line, flags);
    if (flags.Has(CIDisabled)) item->SetEnabled(false);
    if (flags.Has(CIHidden)) item->SetVisible(false);
    if (flags.Has(CIBreak)) item->Break = mbBarBreak;
    if (flags.Has(CIChecked)) item->SetChecked(true);
    if (flags.Has(CICheckable)) item->AutoCheck = true;
}

void TQuickCombo::MenuItemClick(TObject* item) {
    SetValueEx(LineToValue(int(static_cast<TQuickMenuItem*>(item)->Tag)), true);
}

void TQuickCombo::OpenList() {
    if (FItems.size() < 2) return;
    if (!listMenu) {
        listMenu = Create<TQuickPopupMenu>(Application);
        listMenu->AutoHotkeys = listMenu->AutoLineReduction = maManual;
        listMenu->SetOptions(listMenu->Options() + poHideGutter + poHideSubArrows);
    }
    // The menu is shared, so the items, handler and alignment left by the combo that used it last
    // are replaced on each opening.
    listMenu->Items()->Clear();
    listOwner = this;
    listMenu->OnOpenWindow = OnOpenWindow;
    listMenu->Alignment = Options().Has(tbLeftPopupAlign) ? paRight : paLeft;
    FillMenu(static_cast<TQuickMenuItem&>(*listMenu->Items()), Bind<&TQuickCombo::MenuItemClick>(this));
    DropDown(listMenu, PopupAlign == Popup_Top ? Popup_Top : Popup_Bottom, true);
}

// ---- Mouse

void TQuickCombo::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbLeft && IsEmulatedTouchMouse(this, shift)) {
        ControlState -= csClicked;
        return;
    }
    const int count = ItemCount();
    if (button == mbX1 || button == mbX2) {
        // A step of count - 1 modulo count is one back: of 3 entries, value 0 goes to 2.
        if (count) SetValueEx((Value() + (button == mbX1 ? 1 : count - 1)) % count, true);
    } else if (button == mbMiddle || (shift.Has(ssAlt) && DefaultValue() != NoDefault)) {
        const TWeakRef self(this);
        ResetToDefault();
        if (self) MouseUp(button, shift, x, y);
        if (!self) return;
        if (GetCaptureControl() == this) SetCaptureControl(nullptr);
        Flash();
    } else if (button == mbLeft) {
        OpenList();
    } else {
        TCustomQuickBtn::MouseDown(button, shift, x, y);
    }
}

void TQuickCombo::MouseUp(TMouseButton button, TShiftState, int, int) {
    if (button == mbRight && Options().Has(tbCanEdit)) EditItem();
}

int TQuickCombo::StepInList(int direction) const {
    TStringList list;
    ListItems(list);
    std::vector<int> values;  // in the order in which the list shows them
    for (int i = 0; i < list.Count(); i++)
        if (IsEntry(list[i])) values.push_back(LineToValue(int(reinterpret_cast<intptr_t>(list.GetObject(i)))));
    const int count = int(values.size());
    // Steps in the order shown: when the list has the values 2, 0, 1, one step on from 0 gives 1.
    // There must be an entry, as the remainder is taken by count; DoMouseWheel sees to that.
    const int at = int(std::ranges::find(values, Value()) - values.begin());
    return values[size_t((at + direction + count) % count)];
}

bool TQuickCombo::DoMouseWheel(TShiftState, int wheelDelta, TPoint) {
    const int notch = GetCapture() || ItemCount() == 0 ? 0 : WheelNotch(this, wheelDelta);
    if (notch == 0) return true;
    const TWeakRef self(this);
    SetValueEx(StepInList(-notch), true);
    if (self) Flash();
    return true;
}

void TQuickCombo::EditItem() {
    if (!AskName) return;
    const TWeakRef self(this);
    // Taken before the dialog opens, so the name goes to the line that was chosen then.
    const int line = GetValueLine();
    String text = line < int(FItems.size()) ? FItems[size_t(line)] : String();
    if (!AskName(this, ClientToScreen({Metrics().Scale(32), Height() / 2}), text) || !self) return;
    if (OnAcceptEdit) OnAcceptEdit(this, text);
    if (self) SetItem(line, text);
}
