// An open popup menu and the mouse.
#include <algorithm>
#include <cstdlib>

#include "core/Rects.h"
#include "core/WinTools.h"
#include "graphics/DIBmp.h"
#include "ui/menus/NewMenu.h"
#include "ui/menus/QuickPopupRun.h"
#include "ui/menus/QuickPopupWindow.h"
#include "vcl/Application.h"
#include "vcl/HostReport.h"

struct TQuickPopupRun::TMouseInput {
    MSG& Message;
    const TPoint Screen;
    TQuickPopupMenuWindow* const Window;  // the menu's window there
    const TShiftState Pointer;            // which kind of pointer it is

    TMenuItem* Item() const {
        return Window ? Window->ItemAt(Screen.X - Window->Left(), Screen.Y - Window->Top()) : nullptr;
    }
};

static bool IsFar(TPoint a, TPoint b, int distance) {
    return std::abs(a.X - b.X) > distance || std::abs(a.Y - b.Y) > distance;
}

void TQuickPopupRun::HandleMouse(MSG& message) {
    const auto [x, y] = ScreenPointOf(message);
    const TPoint p = {x, y};
    const TShiftState pointer = KeysToShiftState(message.wParam) * TShiftState{ssTouch, ssPen, ssCommand};
    const TMouseInput input = {message, p, FMenu->WindowAt(p), pointer};
    if (!IsWheel(message.message) && IsForScrollBar(input)) return Dispatch(message);
    switch (message.message) {
        case WM_MOUSEMOVE:
            return MoveMouse(input);
        case WM_LBUTTONDOWN:
            return PressButton(input, mbLeft);
        case WM_RBUTTONDOWN:
            return PressButton(input, mbRight);
        case WM_LBUTTONUP:
        case WM_LBUTTONDBLCLK:
            return ReleaseButton(input, mbLeft, message.message == WM_LBUTTONDBLCLK);
        case WM_RBUTTONUP:
        case WM_RBUTTONDBLCLK:
            return ReleaseButton(input, mbRight, message.message == WM_RBUTTONDBLCLK);
        case WM_MBUTTONDOWN:
        case WM_XBUTTONDOWN:
            if (input.Window) return;
            FMenu->CloseWindow(nullptr);
            return PassClickOn(input);
        case WM_MOUSEWHEEL:
            return TurnWheel(input);
    }
}

bool TQuickPopupRun::IsForScrollBar(const TMouseInput& input) const {
    if (const TControl* const capture = GetCaptureControl())
        return std::ranges::any_of(FMenu->Windows(), [&](auto* window) { return window->ScrollBar == capture; });
    if (!input.Window || !input.Window->IsScrollable()) return false;
    const TPoint p = {input.Screen.X - input.Window->Left(), input.Screen.Y - input.Window->Top()};
    return PtInRectEx(input.Window->ScrollBar->BoundsRect(), p);
}

void TQuickPopupRun::MoveMouse(const TMouseInput& input) {
    if (FMenu->FIgnoreUp && IsFar(input.Screen, FMenu->FOpenPoint, 16)) FMenu->FIgnoreUp = false;
    const bool hasMoved = input.Screen != LastMouse;
    LastMouse = input.Screen;
    if (!input.Window || !hasMoved) {
        const TNewMenu* const bar = TrackingMenuBar();
        if (bar && FindControl(input.Message.hwnd) == bar) Dispatch(input.Message);
        return;
    }
    if (IsDragPending) return DragItem(input);
    const TWeakRef window(input.Window);
    const TWeakRef item(input.Item());
    FMenu->SetMouseWindow(window);
    if (!window || !IsOpen() || item == window->Hot()) return;
    window->SetHot(item, false, true);
    if (IsOpen()) FMenu->HoverOver(item);
}

void TQuickPopupRun::DragItem(const TMouseInput& input) {
    if (!IsFar(input.Screen, DragStart, 8)) return;
    IsDragPending = false;
    TMenuItem* const item = input.Window->Hot();
    if (!CanSelectItem(item) || !MenuItemFlags(item).Has(qmfDraggable)) return;
    TPoint place;
    if (!input.Window->RenderItem(item, FMenu->DragImage, place)) return;
    FMenu->DragOffset = {input.Screen.X - place.X + 1, input.Screen.Y - place.Y + 1};
    FMenu->FNoFlash = true;
    FMenu->SelectItem(item);
}

void TQuickPopupRun::PressButton(const TMouseInput& input, TMouseButton button) {
    if (!input.Window) {
        FMenu->CloseWindow(nullptr);
        return PassClickOn(input);
    }
    input.Window->ScrollBar->Stop();
    IsMouseDown = true;
    IsDragPending = button == mbLeft && MenuItemFlags(input.Item()).Has(qmfDraggable);
    DragStart = input.Screen;
}

void TQuickPopupRun::ReleaseButton(const TMouseInput& input, TMouseButton button, bool isDouble) {
    if (!isDouble) {
        ReleaseCapture();
        if (FMenu->FIgnoreUp) {
            FMenu->FIgnoreUp = false;
            return;
        }
    }
    IsDragPending = false;
    if (!input.Window) {
        if (!IsMouseDown && !isDouble) return;
        return FMenu->CloseWindow(nullptr);
    }
    TMenuItem* const item = input.Item();
    if (!item || MenuItemFlags(item).Has(qmfNoClick)) return;
    TShiftState shift = input.Pointer + (button == mbLeft ? ssLeft : ssRight);
    if (isDouble) shift += ssDouble;
    FMenu->SelectItem(item, shift);
}

void TQuickPopupRun::TurnWheel(const TMouseInput& input) {
    TQuickPopupMenuWindow* const window = FMenu->DeepestWindow();
    if (!window || !FMenu->Options().Has(poScrollOnMouseWheel)) return;
    const int delta = int16_t(HIWORD(input.Message.wParam));
    if (window->IsScrollable())
        window->ScrollBar->ScrollBy(-delta * window->ScrollBar->LineSize / WHEEL_DELTA);
    else if (const int notch = WheelNotch(window, delta))
        window->WheelStep(-notch);
}

// The click that closed the menu does its work where it happened, unless it was on what had opened the menu.
void TQuickPopupRun::PassClickOn(const TMouseInput& input) {
    if (!FMenu || FMenu->Running() || FMenu->Options().Has(poEatClicks)) return;
    const TComponent* const opener = FMenu->PopupComponent;
    if (opener && !FMenu->Options().Has(poClickAnyOutside) && FindDragTarget(input.Screen, true) == opener) return;
    MSG message = input.Message;
    if (FindControl(message.hwnd) == nullptr || !IsWindowVisible(message.hwnd)) {  // it had gone to the menu
        POINT p = {input.Screen.X, input.Screen.Y};
        message.hwnd = WindowFromPoint(p);
        if (GetWindowThreadProcessId(message.hwnd, nullptr) != GetCurrentThreadId()) return;
        ScreenToClient(message.hwnd, &p);
        message.lParam = MAKELPARAM(p.x, p.y);
    }
    const WPARAM keys = message.wParam | PointerToKeys(input.Pointer);
    const std::vector<MSG> behind = TakePostedMouse();  // its release may be among them
    PostMessageW(message.hwnd, WM_MOUSEMOVE, keys, message.lParam);
    PostMessageW(message.hwnd, message.message, keys, message.lParam);
    for (const MSG& m : behind) PostMessageW(m.hwnd, m.message, m.wParam, m.lParam);
}
