#include "vcl/Menus.h"

#include <algorithm>

#include "vcl/Application.h"
#include "vcl/HostReport.h"
#include "vcl/WinControls.h"

// ---- Items by their number in WM_COMMAND
static std::map<uint16_t, TMenuItem*> commands;

static uint16_t NewCommand(TMenuItem* item) {
    static uint16_t last = 0;
    if (commands.size() == UINT16_MAX) throw Exception(L"There are too many menu items");
    do ++last;
    while (last == 0 || commands.contains(last));
    commands[last] = item;
    return last;
}

bool DispatchMenuCommand(uint16_t command) {
    const auto item = commands.find(command);
    if (item == commands.end()) return false;
    item->second->Click();
    return true;
}

namespace {
class TCommandWindow : public TWinControl {
public:
    void Dispatch(TMessage& message) override {
        if (message.Msg != WM_COMMAND) return TWinControl::Dispatch(message);
        if (!WaitsForReport(WindowHandle(), message.Msg, message.WParam, message.LParam))
            DispatchMenuCommand(LOWORD(message.WParam));
    }
};
}  // namespace

static TWeakRef<TCommandWindow> commandWindow;

HWND MenuCommandWindow() {
    if (!commandWindow) {
        commandWindow = Create<TCommandWindow>(Application);
        commandWindow->SetParentWindow(HWND_MESSAGE);
    }
    return commandWindow->Handle();
}

// ---- Items
void TMenuItem::Init() {
    TComponent::Init();
    FCommand = NewCommand(this);
}

void TMenuItem::Shutdown() {
    commands.erase(FCommand);
    if (FParent) FParent->Remove(this);
    Clear();
    TComponent::Shutdown();
}

void TMenuItem::Changed() {
    if (TMenu* menu = GetParentMenu()) menu->ItemChanged(this);
}

void TMenuItem::SetCaption(const String& caption) {
    if (caption == FCaption) return;
    FCaption = caption;
    Changed();
}

void TMenuItem::SetChecked(bool value) {
    if (value == FChecked) return;
    FChecked = value;
    if (value && RadioItem && FParent)
        for (TMenuItem* other : FParent->FItems)
            if (other != this && other->RadioItem && other->GroupIndex == GroupIndex) other->FChecked = false;
    Changed();
}

void TMenuItem::SetEnabled(bool value) {
    if (value == FEnabled) return;
    FEnabled = value;
    Changed();
}

void TMenuItem::SetVisible(bool value) {
    if (value == FVisible) return;
    FVisible = value;
    Changed();
}

TMenu* TMenuItem::GetParentMenu() const {
    const TMenuItem* root = this;
    while (root->FParent) root = root->FParent;
    return root->FMenu;
}

void TMenuItem::Insert(int index, TMenuItem* item) {
    if (item->FParent) throw Exception(L"A menu item can't be in two menus");
    for (const TMenuItem* above = this; above; above = above->FParent)
        if (above == item) throw Exception(L"A menu item can't contain itself");
    FItems.insert(FItems.begin() + std::clamp(index, 0, Count()), item);
    item->FParent = this;
    Changed();
}

void TMenuItem::Delete(int index) {
    if (index < 0 || index >= Count()) return;
    FItems[size_t(index)]->FParent = nullptr;
    FItems.erase(FItems.begin() + index);
    if (!IsDestroying()) Changed();
}

void TMenuItem::Remove(TMenuItem* item) {
    Delete(IndexOf(item));
}

void TMenuItem::Clear() {
    while (!FItems.empty()) {
        TMenuItem* item = FItems.back();
        Delete(Count() - 1);
        item->Free();
    }
}

int TMenuItem::IndexOf(const TMenuItem* item) const {
    const auto found = std::find(FItems.begin(), FItems.end(), item);
    return found == FItems.end() ? -1 : int(found - FItems.begin());
}

// What its menu was opened for, which several windows may share.
static const TComponent* CallerOf(const TMenuItem& item) {
    TMenu* const menu = item.GetParentMenu();
    const auto* const popup = dynamic_cast<TPopupMenu*>(menu);
    return popup && popup->PopupComponent ? popup->PopupComponent.Get() : menu;
}

void TMenuItem::Click() {
    if (!FEnabled) return;
    const TCallScope scope(CallerOf(*this));
    if (AutoCheck) SetChecked(RadioItem || !FChecked);
    if (OnClick) OnClick(this);
}

bool TMenuItem::IsLine() const {
    return FCaption == L"-";
}

bool TMenuItem::CanRunByShortCut() const {
    if (!FVisible) return false;
    for (const TMenuItem* item = FParent; item; item = item->FParent)
        if (!item->FVisible || !item->FEnabled) return false;
    return true;
}

void TMenuItem::RethinkHotkeys() {
    TMenuAutoFlag mode = maParent;
    for (const TMenuItem* item = this; item && mode == maParent; item = item->FParent) mode = item->AutoHotkeys;
    const TMenu* menu = GetParentMenu();
    if (mode == maParent) mode = menu ? menu->AutoHotkeys : maAutomatic;
    if (mode != maAutomatic) return;
    String taken;
    for (const TMenuItem* item : FItems)
        if (const wchar_t key = GetHotkey(item->FCaption)) taken += key;
    for (TMenuItem* item : FItems) {
        if (!item->FVisible || item->IsLine() || !item->TakesHotkey() || GetHotkey(item->FCaption)) continue;
        for (size_t i = 0; i < item->FCaption.size(); ++i) {
            const wchar_t key = AnsiUpperCase(item->FCaption.substr(i, 1))[0];
            const bool usable = (key >= L'A' && key <= L'Z') || (key >= L'0' && key <= L'9');
            if (!usable || taken.find(key) != String::npos) continue;
            taken += key;
            item->FCaption.insert(i, 1, L'&');
            break;
        }
    }
}

// ---- Menus
void TMenu::Init() {
    TComponent::Init();
    FItems = CreateMenuItem();
    InsertComponent(FItems);
    FItems->FMenu = this;
}

void TMenu::ItemChanged(TMenuItem* item) {
    if (OnChange) OnChange(item);
}

TMenuItem* TMenu::CreateMenuItem() {
    return Create<TMenuItem>(nullptr);
}

template <class Test>
static TMenuItem* FindIn(TMenuItem* parent, const Test& test) {
    for (int i = 0; i < parent->Count(); ++i) {
        TMenuItem* item = parent->Items(i);
        if (test(item)) return item;
        if (TMenuItem* below = FindIn(item, test)) return below;
    }
    return nullptr;
}

TMenuItem* TMenu::FindItem(TShortCut shortCut) const {
    return shortCut ? FindIn(FItems, [&](TMenuItem* item) { return item->ShortCut == shortCut; }) : nullptr;
}

bool RanByShortCut = false;

bool TMenu::IsShortCut(TMessage& key) {
    const TShortCut shortCut = ::ShortCut(LOWORD(key.WParam), KeyDataToShiftState(key.LParam));
    TMenuItem* item = FindItem(shortCut);
    if (!item) return false;
    // Opening its menus may change the item, as it would for the mouse.
    TWeakRef found(item);
    std::vector<TWeakRef<TMenuItem>> parents;
    for (TMenuItem* parent = item->Parent(); parent && parent != FItems; parent = parent->Parent())
        parents.emplace_back(parent);
    for (size_t i = parents.size(); i-- > 0;)
        if (parents[i]) parents[i]->Click();
    if (!found || !found->Enabled() || !found->CanRunByShortCut()) return false;
    RanByShortCut = true;
    found->Click();
    return true;
}

void TPopupMenu::DoPopup(TObject* sender) {
    if (OnPopup) OnPopup(sender);
}

bool TPopupMenu::IsShortCut(TMessage& key) {
    const TShortCut shortCut = ::ShortCut(LOWORD(key.WParam), KeyDataToShiftState(key.LParam));
    if (!FindItem(shortCut)) return false;
    TWeakRef self(this);
    DoPopup(this);
    return self && TMenu::IsShortCut(key);
}
