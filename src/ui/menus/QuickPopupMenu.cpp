// The open menu: its windows, the chosen item, the delays of the mouse. Its message loop is in QuickPopupRun.cpp.
#include "ui/menus/QuickPopupMenu.h"

#include <algorithm>

#include "core/Rects.h"
#include "core/WinTools.h"
#include "graphics/DIBmp.h"
#include "ui/InterfaceSettings.h"
#include "ui/menus/QuickPopupRun.h"
#include "ui/menus/QuickPopupWindow.h"
#include "ui/QuickTimers.h"

constexpr int subMenuDelay = 300, closeDelay = 450;  // milliseconds

TQuickPopupMenu::TQuickPopupMenu() = default;
TQuickPopupMenu::~TQuickPopupMenu() = default;

void TQuickPopupMenu::Init() {
    TPopupMenu::Init();
    FHoverTimer = Create<TQuickTimer>(this);
    FHoverTimer->OnTimer = Bind<&TQuickPopupMenu::HoverTimerFired>(this);
}

void TQuickPopupMenu::Shutdown() {
    FRunning = false;
    for (const auto windows = std::move(FWindows); TQuickPopupMenuWindow * window : windows) window->Free();
    TPopupMenu::Shutdown();
}

TMenuItem* TQuickPopupMenu::CreateMenuItem() {
    return Create<TQuickMenuItem>(nullptr);
}

void TQuickPopupMenu::DoPopup(TObject* sender) {
    FNoFlash = false;
    StartItem = nullptr;
    TPopupMenu::DoPopup(sender);
}

void TQuickPopupMenu::Popup(int x, int y) {
    RunQuickPopupMenu(this, x, y);
}

void TQuickPopupMenu::SetOptions(TQuickPopupOptions options) {
    FOptions = options;
    UpdateAlphas();
}

void TQuickPopupMenu::ItemChanged(TMenuItem* item) {
    // The open menu may show items of another one.
    if (const TQuickPopupMenu* const open = GetOpenQuickPopupMenu())
        for (TQuickPopupMenuWindow* window : open->FWindows)
            if (window->Items() == item || window->Items() == item->Parent()) window->ItemsChanged();
    TPopupMenu::ItemChanged(item);
}

void TQuickPopupMenu::Begin(TMenuItem* rootItems) {
    FRootItems = rootItems;
    FIgnoreUp = false;
    FRunning = true;
}

void TQuickPopupMenu::End() {
    CloseWindow(nullptr);
    StopHoverTimer();
    FRootItems = nullptr;
}

// ---- Windows

TQuickPopupMenuWindow* TQuickPopupMenu::WindowOf(const TMenuItem* item) const {
    for (TQuickPopupMenuWindow* window : FWindows)
        if (item && window->Items() == item->Parent()) return window;
    return nullptr;
}

TQuickPopupMenuWindow* TQuickPopupMenu::WindowAt(TPoint screenPos) const {
    for (size_t i = FWindows.size(); i-- > 0;)
        if (PtInRectEx(FWindows[i]->BoundsRect(), screenPos)) return FWindows[i];
    return nullptr;
}

void TQuickPopupMenu::CloseWindowsAfter(TQuickPopupMenuWindow* window) {
    const TWeakRef self(this);
    const TWeakRef last(window);
    while (self && last && !FWindows.empty() && FWindows.back() != window) {
        if (std::ranges::find(FWindows, window) == FWindows.end()) return;
        CloseWindow(FWindows.back());
    }
}

void TQuickPopupMenu::CloseWindow(TQuickPopupMenuWindow* window) {
    const TWeakRef self(this);
    if (!window && !FWindows.empty()) window = FWindows.front();
    if (window) {
        const TWeakRef closing(window);
        if (OnCloseWindow) OnCloseWindow(this, window);
        if (self && closing) CloseWindowsAfter(window);
        if (!self) return;
        if (closing && std::erase(FWindows, window)) window->Dismiss();
        if (!self) return;
        if (!FWindows.empty() && FWindows.back()->FOpenSubItem) FWindows.back()->FOpenSubItem = nullptr;
    }
    if (!FWindows.empty() || !FRunning) return;
    FRunning = false;  // first, so that an event may open or close menus
    StopHoverTimer();
    if (TrackingMenuBar()) SetCaptureControl(nullptr);
    if (OnSelectItem) OnSelectItem(this, nullptr);
    if (self && OnCloseMenu) OnCloseMenu(this);
}

void TQuickPopupMenu::SetMouseWindow(TQuickPopupMenuWindow* window) {
    if (window == FMouseWindow) return;
    FMouseWindow = window;
    if (FHoverItem && WindowOf(FHoverItem) != window) StopHoverTimer();
    // The way from the first window to this one lights up again.
    const TWeakRef self(this);
    const TWeakRef target(window);
    for (size_t i = 0; self && target && i < FWindows.size() && i < size_t(window->Level()); i++)
        if (FWindows[i]->FOpenSubItem) FWindows[i]->SetHot(FWindows[i]->FOpenSubItem, false, false);
    if (self) UpdateAlphas();
}

// ---- Delays

void TQuickPopupMenu::StartHoverTimer(TMenuItem* item) {
    FHoverItem = item;
    FHoverTimer->SetInterval(item && item->Count() ? subMenuDelay : closeDelay);
    FHoverTimer->SetEnabled(true);
}

void TQuickPopupMenu::StopHoverTimer() {
    FHoverTimer->SetEnabled(false);
    FHoverItem = nullptr;
}

void TQuickPopupMenu::HoverTimerFired(TObject*) {
    const TWeakRef item = FHoverItem;
    StopHoverTimer();
    if (!item) return;
    if (item->Count())
        SelectItem(item);
    else if (TQuickPopupMenuWindow* const window = WindowOf(item))
        CloseWindowsAfter(window);
}

// The mouse is over another item.
void TQuickPopupMenu::HoverOver(TMenuItem* item) {
    const bool wasClosing = FHoverItem && FHoverItem->Count() == 0;
    if (item && wasClosing && item->Count() == 0) {
        FHoverItem = item;  // the delay goes on
        return;
    }
    StopHoverTimer();
    const TQuickPopupMenuWindow* const window = WindowOf(item);
    const bool opens = window && item->Enabled() && item->Count();
    const bool closes = window && window->FOpenSubItem && window->FOpenSubItem != item;
    if (opens || closes) StartHoverTimer(item);
}

// ---- Choosing

void TQuickPopupMenu::SelectItem(TMenuItem* item, TShiftState shift) {
    if (!CanSelectItem(item)) return;
    if (item->Count() == 0) return ChooseLeaf(item, shift);
    if (shift.Has(ssDouble))
        for (int i = 0; i < item->Count(); i++)
            if (TMenuItem* const child = item->Items(i); child->Default) {
                if (CanSelectItem(child)) ChooseLeaf(child, shift - ssDouble);
                return;
            }
    OpenSubMenu(item);
}

void TQuickPopupMenu::ChooseLeaf(TMenuItem* item, TShiftState shift) {
    const bool isHand = shift.Has(ssTouch) || shift.Has(ssPen);
    const bool closes = !MenuItemFlags(item).Has(qmfNoClose) || !(shift.Has(ssRight) || isHand);
    if (shift.Has(ssDouble)) {
        if (!closes) CloseWindow(nullptr);
        return;
    }
    TQuickPopupMenuWindow* const window = WindowOf(item);
    if (closes && window && FancyAnimationLevel > 0 && !FNoFlash) window->FlashItem(item);
    Deliver(item);
    if (closes) return CloseWindow(nullptr);
    if (!window) return;
    window->InvalidateItems();
    if (!isHand && window->StartItemAnim(item)) window->Recs[size_t(window->IndexOf(item))].HighlightLevel = 0;
}

// The item is clicked by a message, so that its handler runs when this menu's loop has ended.
void TQuickPopupMenu::Deliver(TMenuItem* item) {
    PostMessageW(MenuCommandWindow(), WM_COMMAND, item->Command(), 0);
}

void TQuickPopupMenu::OpenSubMenu(TMenuItem* item) {
    TQuickPopupMenuWindow* const window = WindowOf(item);
    if (window && window->FOpenSubItem != item) {
        const TWeakRef self(this);
        const TWeakRef parent(window);
        const TWeakRef opening(item);
        CloseWindowsAfter(window);
        if (!self || !parent || !opening) return;
        if (window->StartItemAnim(item)) window->Recs[size_t(window->IndexOf(item))].ArrowLevel = 1;
        const TRect r = window->ItemScreenRect(item);
        const TQuickMenuProp& look = window->Prop;
        OpenQuickPopupWindow(this, item, r.Right + look.Padding.Right, r.Top - look.BorderWidth - look.Padding.Top,
                             window->Level() + 1);
        DropPendingMouseMove(nullptr);
    }
    ReactivateMenuOwner();
}
