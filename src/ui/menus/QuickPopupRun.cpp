#include "ui/menus/QuickPopupRun.h"

#include <algorithm>

#include "ui/HostCommands.h"
#include "ui/InterfaceSettings.h"
#include "ui/menus/NewMenu.h"
#include "ui/menus/QuickPopupWindow.h"
#include "vcl/Application.h"

static TQuickPopupRun* openRun = nullptr;
static TWeakRef<TNewMenu>* trackingBar = nullptr;  // exists between start and stop

void StartQuickPopupRun() {
    trackingBar = new TWeakRef<TNewMenu>;
    IsGestureBlocked = [](TWinControl* control) {
        return IsQuickPopupMenuOpen() && !dynamic_cast<TQuickPopupMenuWindow*>(control) && !CloseQuickPopupOnGesture();
    };
}

void StopQuickPopupRun() {
    CloseQuickPopupMenu();
    IsGestureBlocked = nullptr;
    delete trackingBar;
    trackingBar = nullptr;
}

void SetTrackingMenuBar(TNewMenu* bar) {
    if (trackingBar) *trackingBar = bar;
}

TNewMenu* TrackingMenuBar() {
    return trackingBar ? trackingBar->Get() : nullptr;
}

// ---- The open menu

TQuickPopupMenu* GetOpenQuickPopupMenu() {
    return openRun ? openRun->Menu() : nullptr;
}

bool CloseQuickPopupMenu() {
    TQuickPopupMenu* const menu = GetOpenQuickPopupMenu();
    if (menu) menu->CloseWindow(nullptr);
    return menu;
}

bool CloseQuickPopupOnGesture() {
    const TQuickPopupMenu* const menu = GetOpenQuickPopupMenu();
    return menu && menu->Options().Has(poClickAnyOutside) && CloseQuickPopupMenu();
}

void ReactivateMenuOwner() {
    if (openRun) openRun->ReactivateOwner();
}

void SendMenuKey(int virtualKey) {
    if (!openRun) return;
    TMessage key = {WM_KEYDOWN, WPARAM(virtualKey), 1};
    openRun->HandleKey(key);
}

int QuickPopupMenuKey(int code, int delta) {
    if (!IsQuickPopupMenuOpen()) return 0;
    struct TKey {
        int Code, Key;
    };
    static constexpr TKey keys[] = {{hcPlay, VK_RETURN},      {hcStop, VK_ESCAPE}, {hcRewind, VK_UP},
                                    {hcFastForward, VK_DOWN}, {hcZoomOut, VK_UP},  {hcZoomIn, VK_DOWN},
                                    {hcLeft, VK_LEFT},        {hcRight, VK_RIGHT}};
    if (code == hcWheel || code == hcJog || code == hcMove || code == hcMoveToRegion) {
        if (delta) SendMenuKey(delta > 0 ? VK_DOWN : VK_UP);
        return 1;
    }
    const auto key = std::ranges::find(keys, code, &TKey::Code);
    if (key == std::end(keys)) return 0;
    if (delta > 0) SendMenuKey(key->Key);
    return 1;
}

// ---- Opening

// For users who need it, what doesn't fit or is read badly is told by the hint.
static void HintAtCaptions(TMenuItem* parent) {
    for (int i = 0; i < parent->Count(); i++) {
        TMenuItem* const item = parent->Items(i);
        const String& caption = item->Caption();
        if (item->Enabled() && item->Visible() && item->Hint.empty() && caption.size() > 1 && caption[0] != L'-') {
            item->Hint = caption;
            std::erase(item->Hint, L'&');
        }
        HintAtCaptions(item);
    }
}

void RunQuickPopupMenu(TQuickPopupMenu* menu, int x, int y, TComponent* popupComponent, TMenuItem* item) {
    const TCallScope scope;
    const TWeakRef lives(menu);
    TWeakRef wanted(item ? item : menu->Items());
    CloseQuickPopupMenu();
    if (!lives || !wanted || !menu->Windows().empty()) return;
    if (popupComponent) menu->PopupComponent = popupComponent;
    menu->PopupPoint = {x, y};
    auto* const owner = item ? dynamic_cast<TQuickPopupMenu*>(item->GetParentMenu()) : menu;
    if (owner && popupComponent) owner->PopupComponent = popupComponent;
    if (owner) owner->DoPopup(owner);
    if (lives && !item && menu->StartItem) wanted = menu->StartItem;
    if (!lives || !wanted || !wanted->Enabled()) return;
    TQuickPopupRun run(menu, wanted);
    if (item && menu->OnSelectItem) menu->OnSelectItem(menu, item);
    if (!lives || !wanted) return;
    if (GlobalHighVisibility) HintAtCaptions(wanted);
    run.Run(x, y);
}

// Closes the menu when the application is left or a title bar is pressed.
static void CloseFromHook() {
    const TCallScope scope;
    try {
        CloseQuickPopupMenu();
    } catch (...) {
        Application->HandleException(nullptr);
    }
}

static LRESULT CALLBACK WatchMessages(int code, WPARAM wParam, LPARAM lParam) {
    if (code == HC_ACTION && reinterpret_cast<const CWPSTRUCT*>(lParam)->message == WM_ACTIVATEAPP) CloseFromHook();
    return CallNextHookEx(nullptr, code, wParam, lParam);
}

static bool IsFramePress(WPARAM message) {
    return message == WM_NCLBUTTONDOWN || message == WM_NCRBUTTONDOWN || message == WM_NCMBUTTONDOWN;
}

static LRESULT CALLBACK WatchMouse(int code, WPARAM wParam, LPARAM lParam) {
    if (code == HC_ACTION && IsFramePress(wParam)) CloseFromHook();
    return CallNextHookEx(nullptr, code, wParam, lParam);
}

TQuickPopupRun::TQuickPopupRun(TQuickPopupMenu* menu, TMenuItem* rootItems)
    : FMenu(menu),
      Guard([this] {
          if (FMenu) FMenu->CloseWindow(nullptr);
      }),
      Outer(openRun),
      ActiveWindow(GetActiveWindow()) {
    openRun = this;
    menu->Begin(rootItems);
    Screen->SetCursor(crArrow);
}

TQuickPopupRun::~TQuickPopupRun() {
    if (MessageHook) UnhookWindowsHookEx(MessageHook);
    if (MouseHook) UnhookWindowsHookEx(MouseHook);
    if (CaretWindow) ShowCaret(CaretWindow);
    openRun = Outer;
    try {
        if (FMenu) FMenu->End();  // tells the handlers of a menu that an error closes
    } catch (...) {
        Application->HandleException(nullptr);
    }
    if (!Outer) Screen->SetCursor(crDefault);
}

void TQuickPopupRun::Run(int x, int y) {
    TQuickPopupMenuWindow* const window = OpenQuickPopupWindow(FMenu, FMenu->RootItems(), x, y, 0);
    if (!window || !IsOpen()) return;
    if (GetCapture() && !TrackingMenuBar()) SetCapture(window->Handle());
    MessageHook = SetWindowsHookExW(WH_CALLWNDPROC, WatchMessages, nullptr, GetCurrentThreadId());
    MouseHook = SetWindowsHookExW(WH_MOUSE, WatchMouse, nullptr, GetCurrentThreadId());
    if (const HWND focus = GetFocus(); focus && HideCaret(focus)) CaretWindow = focus;
    Loop();
}

void TQuickPopupRun::ReactivateOwner() {
    if (ActiveWindow && GetActiveWindow() != ActiveWindow) SetActiveWindow(ActiveWindow);
}

// ---- The loop

void TQuickPopupRun::Loop() {
    while (IsOpen()) {
        try {
            MSG message;
            if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE))
                Handle(message);
            else
                Application->Idle();
            LayOutWhatChanged();
        } catch (...) {
            Application->HandleException(FMenu);
        }
    }
}

void TQuickPopupRun::LayOutWhatChanged() {
    for (size_t i = 0; FMenu && i < FMenu->Windows().size(); i++) FMenu->Windows()[i]->LayOutIfPending();
}

void TQuickPopupRun::Handle(MSG& message) {
    if (message.message == WM_QUIT) {  // for the host's own loop
        PostQuitMessage(int(message.wParam));
        return FMenu->CloseWindow(nullptr);
    }
    bool isHandled = false;
    if (Application->OnMessage) Application->OnMessage(message, isHandled);
    if (isHandled || !IsOpen()) return isHandled ? void() : Dispatch(message);
    if (message.message == WM_CLOSE || IsFramePress(message.message)) FMenu->CloseWindow(nullptr);
    constexpr UINT helpKey = 77;  // posted for F1 while a menu is open
    if (message.message == helpKey) return ShowHelp();
    if (message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST) {
        TMessage key = {message.message, message.wParam, message.lParam};
        return HandleKey(key);
    }
    if (message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSEHWHEEL) return HandleMouse(message);
    Dispatch(message);
}

void TQuickPopupRun::Dispatch(MSG& message) {
    TranslateMessage(&message);
    DispatchMessageW(&message);
}

void TQuickPopupRun::ShowHelp() {
    if (!(KeyboardShiftState() * TShiftState{ssShift, ssCtrl, ssAlt}).IsEmpty()) return;
    int context = 0;
    if (const auto* window = FMenu->DeepestWindow()) {
        if (window->Hot()) context = window->Hot()->HelpContext;
        for (const TMenuItem* item = window->Items(); item && !context; item = item->Parent())
            context = item->HelpContext;
    }
    if (!context) context = FMenu->HelpContext;
    if (context) Application->HelpContext(context);
}
