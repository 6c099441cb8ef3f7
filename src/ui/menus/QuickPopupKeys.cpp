// An open popup menu and the keyboard.
#include <algorithm>

#include "ui/menus/NewMenu.h"
#include "ui/menus/QuickPopupRun.h"
#include "ui/menus/QuickPopupWindow.h"

void TQuickPopupRun::HandleKey(TMessage& key) {
    if (!IsOpen()) return;
    FMenu->StopHoverTimer();
    IsDragPending = false;
    if (key.Msg == WM_SYSKEYUP && key.WParam == VK_MENU) return FMenu->CloseWindow(nullptr);
    if (key.Msg == WM_KEYDOWN && FMenu->DeepestWindow()) PressKey(key);
}

// Digits and letters as they are, those of the numeric pad as digits; 0 for other keys.
static wchar_t AccelOf(WPARAM key) {
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9) return wchar_t(L'0' + key - VK_NUMPAD0);
    return (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z') ? wchar_t(key) : 0;
}

// A key that is held down goes on through the items, but chooses nothing more and doesn't close what it has opened.
void TQuickPopupRun::PressKey(TMessage& key) {
    TQuickPopupMenuWindow* const window = FMenu->DeepestWindow();
    const bool isRepeated = WasKeyDown(key.LParam), isArrow = key.WParam >= VK_PRIOR && key.WParam <= VK_DOWN;
    if (isRepeated && !isArrow) return;
    switch (key.WParam) {
        case VK_RETURN:
            if (window->Hot() && !MenuItemFlags(window->Hot()).Has(qmfNoClick)) FMenu->SelectItem(window->Hot());
            break;
        case VK_ESCAPE:
        case VK_F3:
            FMenu->CloseWindow(window);
            break;
        case VK_UP:
        case VK_DOWN:
        case VK_HOME:
        case VK_END:
        case VK_PRIOR:
        case VK_NEXT:
            MoveHot(int(key.WParam));
            break;
        case VK_LEFT:
            GoLeft(key);
            break;
        case VK_RIGHT:
            GoRight(key);
            break;
        default:
            if (const wchar_t character = AccelOf(key.WParam)) SelectByAccel(character);
    }
}

void TQuickPopupRun::MoveHot(int key) {
    TQuickPopupMenuWindow* const window = FMenu->DeepestWindow();
    const TMenuItem* const items = window->Items();
    const int count = items ? items->Count() : 0;
    if (count == 0) return;
    const int direction = key == VK_DOWN || key == VK_NEXT || key == VK_HOME ? 1 : -1;
    const bool fromEdge = key == VK_HOME || key == VK_END || !window->Hot();
    int index = fromEdge ? (direction > 0 ? -1 : count) : items->IndexOf(window->Hot());
    for (int steps = key == VK_PRIOR || key == VK_NEXT ? 8 : 1; steps > 0; steps--)
        for (int i = 0; i < count; i++) {
            index = (index + direction + count) % count;
            if (CanSelectItem(items->Items(index))) break;
        }
    if (CanSelectItem(items->Items(index))) window->SetHot(items->Items(index), true, true);
}

// The menu has nothing more on that side: the neighbouring one of the bar opens.
static void ForwardToMenuBar(const TMessage& key) {
    if (TNewMenu* const bar = TrackingMenuBar()) bar->Perform(key.Msg, key.WParam, key.LParam);
}

void TQuickPopupRun::GoLeft(TMessage& key) {
    TQuickPopupMenuWindow* const window = FMenu->DeepestWindow();
    if (window->Level() > 0 && (window->ColumnCount() == 1 || !window->Hot())) return FMenu->CloseWindow(window);
    TMenuItem* const next = window->NeighbourInColumn(window->Hot(), -1);
    if (next && next != window->Hot())
        window->SetHot(next, true, true);
    else
        ForwardToMenuBar(key);
}

void TQuickPopupRun::GoRight(TMessage& key) {
    TQuickPopupMenuWindow* const window = FMenu->DeepestWindow();
    TMenuItem* const hot = window->Hot();
    if (hot && hot->Count() && CanSelectItem(hot)) return FMenu->SelectItem(hot);
    TMenuItem* const next = window->NeighbourInColumn(hot, 1);
    if (next && next != hot)
        window->SetHot(next, true, true);
    else
        ForwardToMenuBar(key);
}

void TQuickPopupRun::SelectByAccel(wchar_t character) {
    TQuickPopupMenuWindow* const window = FMenu->DeepestWindow();
    const TMenuItem* const items = window->Items();
    const int count = items ? items->Count() : 0;
    const int start = window->Hot() ? items->IndexOf(window->Hot()) + 1 : 0;
    TMenuItem* first = nullptr;
    int matches = 0;
    const auto search = [&](auto fits) {
        for (int i = 0; i < count; i++) {
            TMenuItem* const item = items->Items((start + i) % count);
            if (!CanSelectItem(item) || !fits(*item)) continue;
            if (++matches == 1) first = item;
        }
    };
    const auto hotkeyOf = [](const TMenuItem& item) {
        return MenuItemFlags(&item).Has(qmfNormalCaption) ? wchar_t(0) : GetHotkey(item.Caption());
    };
    search([&](const TMenuItem& item) { return hotkeyOf(item) == character; });
    if (matches == 0)
        search([&](const TMenuItem& item) {
            return !hotkeyOf(item) && AnsiUpperCase(item.Caption().substr(0, 1)) == String(1, character);
        });
    if (!first) return;
    const bool choose = matches == 1 || first == window->Hot();
    const TWeakRef item(first);
    window->SetHot(first, true, true);
    if (choose && item && IsOpen()) FMenu->SelectItem(item);
}
