// Windows of controls: how they come, go, and take messages.
#include "vcl/WinControls.h"

#include <algorithm>

#include "vcl/Forms.h"
#include "vcl/HeldKeys.h"
#include "vcl/HostReport.h"

// ---- Window classes: one for each style that somebody asked for. They must go before the DLL does.
static std::vector<UINT> classStyles;

static String ClassNameOf(UINT style) {
    return L"HalvorinControl" + IntToStr(style);
}

static void RegisterWindowClass(UINT style) {
    if (std::find(classStyles.begin(), classStyles.end(), style) != classStyles.end()) return;
    const String name = ClassNameOf(style);
    WNDCLASSW wndClass{};
    wndClass.style = style;
    wndClass.lpfnWndProc = TWinControl::MainWndProc;
    wndClass.hInstance = ModuleInstance();
    wndClass.lpszClassName = name.c_str();
    if (!RegisterClassW(&wndClass)) throw EOSError(GetLastError());
    classStyles.push_back(style);
}

void UnregisterWindowClasses() {
    for (const UINT style : classStyles) UnregisterClassW(ClassNameOf(style).c_str(), ModuleInstance());
    classStyles.clear();
}

TWinControl* FindControl(HWND window) {
    if (!window || GetClassLongPtrW(window, GCLP_WNDPROC) != ULONG_PTR(&TWinControl::MainWndProc)) return nullptr;
    return reinterpret_cast<TWinControl*>(GetWindowLongPtrW(window, GWLP_USERDATA));
}

// ---- Life of a window
HWND TWinControl::Handle() {
    HandleNeeded();
    return FHandle;
}

void TWinControl::HandleNeeded() {
    if (FHandle || IsDestroying()) return;
    if (Parent()) Parent()->HandleNeeded();
    // The parent may have made this one's.
    if (!FHandle) CreateHandle();
}

void TWinControl::CreateParams(TCreateParams& params) {
    params.Caption = Caption();
    params.Style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN;
    if (!Enabled()) params.Style |= WS_DISABLED;
    if (FTabStop) params.Style |= WS_TABSTOP;
    params.X = Left();
    params.Y = Top();
    params.Width = Width();
    params.Height = Height();
    params.WndParent = Parent() ? Parent()->Handle() : FParentWindow;
}

void TWinControl::CreateWindowHandle(const TCreateParams& params) {
    RegisterWindowClass(params.ClassStyle);
    // MainWndProc stores the handle.
    if (!CreateWindowExW(params.ExStyle, ClassNameOf(params.ClassStyle).c_str(), params.Caption.c_str(), params.Style,
                         params.X, params.Y, params.Width, params.Height, params.WndParent, nullptr, ModuleInstance(),
                         this))
        throw EOSError(GetLastError());
}

void TWinControl::CreateWnd() {
    TCreateParams params;
    CreateParams(params);
    if ((params.Style & WS_CHILD) && !params.WndParent) {
        // Waits, hidden, for a parent.
        params.Style = (params.Style & ~WS_CHILD) | WS_POPUP;
        params.ExStyle |= WS_EX_TOOLWINDOW;
    }
    CreateWindowHandle(params);
}

void TWinControl::CreateHandle() {
    if (FHandle) return;
    ControlState += csCreating;
    try {
        CreateWnd();
    } catch (...) {
        ControlState -= csCreating;
        throw;
    }
    ControlState -= csCreating;
    if (!FParent) return;
    // Into its place among the siblings: the next one above that has a window
    const auto& siblings = FParent->FWinControls;
    auto above = std::find(siblings.begin(), siblings.end(), this);
    while (above != siblings.end() && (*above == this || !(*above)->FHandle)) ++above;
    SetWindowPos(FHandle, above == siblings.end() ? HWND_TOP : (*above)->FHandle, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void TWinControl::DestroyWnd() {
    if (FHandle) DestroyWindow(FHandle);
    FHandle = nullptr;
}

void TWinControl::DestroyHandle() {
    if (!FHandle) return;
    for (TWinControl* child : std::vector(FWinControls)) child->DestroyHandle();
    ControlState += csDestroyingHandle;
    DestroyWnd();
    ControlState -= csDestroyingHandle;
    FShowing = false;
}

void TWinControl::RecreateWnd() {
    if (!FHandle) return;
    const bool focused = Focused();
    DestroyHandle();
    UpdateControlState();
    if (focused && FHandle) ::SetFocus(FHandle);
}

void TWinControl::SetParentWindow(HWND window) {
    if (FParent || window == FParentWindow) return;
    FParentWindow = window;
    if (FHandle && window && (GetWindowLongPtrW(FHandle, GWL_STYLE) & WS_CHILD))
        ::SetParent(FHandle, window);
    else
        DestroyHandle();
    UpdateControlState();
}

void TWinControl::Shutdown() {
    RemoveFocus(true);
    DestroyHandle();
    while (ControlCount()) Controls(ControlCount() - 1)->Free();
    TControl::Shutdown();
}

// ---- Showing
void TWinControl::UpdateControlState() {
    TWinControl* control = this;
    while (control->FParent) {
        control = control->FParent;
        if (!control->FShowing) return;
    }
    UpdateShowing();
}

void TWinControl::UpdateShowing() {
    const bool show = Visible() && !IsDestroying() && !IsLoading() && (FParent || FParentWindow || !NeedsParent());
    TWeakRef self(this);
    if (show) {
        if (!FHandle) CreateHandle();
        for (TWinControl* child : std::vector(FWinControls)) {
            if (!self) return;
            if (child->FParent == this) child->UpdateShowing();
        }
    }
    if (!self || !FHandle || show == FShowing) return;
    FShowing = show;
    Perform(CM_SHOWINGCHANGED);
}

// ---- Messages
LRESULT CALLBACK TWinControl::MainWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_NCCREATE) {
        auto* created = static_cast<TWinControl*>(reinterpret_cast<CREATESTRUCTW*>(lParam)->lpCreateParams);
        created->FHandle = window;
        SetWindowLongPtrW(window, GWLP_USERDATA, LONG_PTR(created));
    }
    auto* control = reinterpret_cast<TWinControl*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (!control) return DefWindowProcW(window, message, wParam, lParam);
    const TCallScope scope(control);
    if (WithholdsInput(window, message, wParam, lParam)) return 0;
    if (control->OfferKey(message, wParam, lParam)) return message >= CN_BASE;  // whoever asks hears of it
    TMessage m{message, wParam, lParam};
    control->HandleFromWindows(m);
    if (message == WM_NCDESTROY) {
        SetWindowLongPtrW(window, GWLP_USERDATA, 0);
        control->FHandle = nullptr;
        control->FShowing = false;
        // Somebody else destroyed his window with ours in it.
        if (!control->ControlState.Has(csDestroyingHandle)) control->FParentWindow = nullptr;
    }
    return m.Result;
}

void TWinControl::HandleFromWindows(TMessage& message) {
    const bool isOffered = message.Msg == CN_KEYDOWN || message.Msg == CN_SYSKEYDOWN;
    if (isOffered && !WasKeyDown(message.LParam)) KeepKey(message.WParam, true);  // unless the host gets it
    // The host hears of Alt, but not of what it is held for here: its release would open the host's menu.
    if (IsWheel(message.Msg) || (message.Msg == CN_SYSKEYDOWN && message.WParam != VK_MENU))
        DefWindowProcW(FHandle, WM_SYSKEYDOWN, 0, LPARAM(KF_ALTDOWN) << 16);
    try {
        WndProc(message);
    } catch (...) {
        if (message.Msg >= CN_BASE) message.Result = 1;  // a key whose command failed has been used all the same
        Application->HandleException(this);
    }
}

void TWinControl::DefaultHandler(TMessage& message) {
    if (FHandle && message.Msg < CM_BASE)
        message.Result = DefWindowProcW(FHandle, message.Msg, message.WParam, message.LParam);
}

// The child without a window to which a mouse message belongs gets it; false when it is this control's own.
bool TWinControl::IsControlMouseMsg(TMessage& message) {
    TControl* control = nullptr;
    if (GetCapture() == FHandle) {
        TControl* captured = GetCaptureControl();
        if (captured && captured->Parent() == this && !dynamic_cast<TWinControl*>(captured)) control = captured;
    } else {
        control = ControlAtPos({message.X(), message.Y()}, false);
    }
    if (!control) return false;
    const LPARAM pos = MAKELPARAM(message.X() - control->Left(), message.Y() - control->Top());
    message.Result = control->Perform(message.Msg, message.WParam, pos);
    return true;
}

void TWinControl::WndProc(TMessage& message) {
    const bool mouse = message.Msg >= WM_MOUSEFIRST && message.Msg <= WM_MOUSELAST && !IsWheel(message.Msg);
    TWeakRef self(this);
    if (message.Msg == WM_SETFOCUS) {
        TForm* form = GetParentForm(this);
        if (form && !form->SetFocusedControl(this)) return;
    }
    if (message.Msg == WM_KILLFOCUS && !FindControl(HWND(message.WParam))) ForgetKeptKeys();
    if (message.Msg == WM_KILLFOCUS && ControlState.Has(csFocusing)) return;
    if (!mouse) return TControl::WndProc(message);
    const UINT kind = message.Msg;
    if (kind == WM_MOUSEMOVE) {
        TRACKMOUSEEVENT track{sizeof track, TME_LEAVE, FHandle, 0};
        TrackMouseEvent(&track);
        Application->UpdateMouseControl();
        if (!self) return;
    }
    if (IsControlMouseMsg(message)) {
        if (message.Result == 0 && self && FHandle)
            DefWindowProcW(FHandle, message.Msg, message.WParam, message.LParam);
    } else {
        TControl::WndProc(message);
    }
    // A released button ended a capture: who is below the mouse now?
    if (self && (kind == WM_LBUTTONUP || kind == WM_RBUTTONUP || kind == WM_MBUTTONUP))
        Application->UpdateMouseControl();
}

static TCursor CursorAt(TWinControl* window) {
    if (Screen->Cursor() != crDefault) return Screen->Cursor();
    TControl* control = GetCaptureControl();
    if (!control || control->Parent() != window)
        control = window->ControlAtPos(window->ScreenToClient(Mouse->CursorPos()), false);
    for (control = control ? control : window; control; control = control->Parent())
        if (control->Cursor() != crDefault) return control->Cursor();
    return crDefault;
}

void WindowLostCapture(TWinControl* window);

void TWinControl::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_PAINT:
            PaintHandler(message);
            return;
        case WM_ERASEBKGND: {
            const TRect client = GetClientRect();
            FillRect(HDC(message.WParam), &AsRECT(client), Brush().Handle());
            message.Result = 1;
            return;
        }
        case WM_SETCURSOR:
            if (HWND(message.WParam) != FHandle || LOWORD(message.LParam) != HTCLIENT) break;
            ::SetCursor(Screen->Cursors(CursorAt(this)));
            message.Result = 1;
            return;
        case WM_MOUSELEAVE:
            Application->UpdateMouseControl();
            break;
        case WM_DESTROY:
            // The host may destroy its window with ours in it, at any time.
            if (!IsDestroying() && GetCapture() == FHandle) ReleaseCapture();
            break;
        case WM_CAPTURECHANGED:
            WindowLostCapture(this);
            break;
        case WM_CONTEXTMENU:
            if (message.LParam != -1) {
                TControl* child = ControlAtPos(ScreenToClient({message.X(), message.Y()}), false);
                if (child) message.Result = child->Perform(WM_CONTEXTMENU, 0, message.LParam);
                if (message.Result) return;
            }
            break;

        case WM_WINDOWPOSCHANGING: {
            auto& pos = *reinterpret_cast<WINDOWPOS*>(message.LParam);
            if (!(pos.flags & SWP_NOSIZE) && !ControlState.Has(csCreating) && !CheckNewSize(pos.cx, pos.cy))
                pos.flags |= SWP_NOSIZE;
            break;
        }
        case WM_WINDOWPOSCHANGED:
            if (!FHandle || !message.LParam) return;
            // The default sends WM_SIZE and WM_MOVE: the new bounds must be known then.
            if (!IsIconic(FHandle)) UpdateBounds();
            break;
        case WM_SIZE: {
            TWeakRef self(this);
            DefaultHandler(message);
            if (IsIconic(FHandle)) return;
            Realign();
            if (self && !IsLoading()) Resize();
            return;
        }

        case CN_KEYDOWN:
        case CN_KEYUP:
        case CN_CHAR:
        case CN_SYSKEYDOWN:
        case CN_SYSCHAR:
            message.Result = TakesKeyFirst(message);
            return;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN:
            if (DoKeyDown(message)) return;
            break;
        case WM_KEYUP:
        case WM_SYSKEYUP:
            if (DoKeyUp(message)) return;
            break;
        case WM_CHAR:
            if (DoKeyPress(message)) return;
            break;
        case CM_DIALOGKEY:
        case CM_DIALOGCHAR:
            Broadcast(message);
            return;

        case WM_GESTURENOTIFY:
            ConfigureGestures(message);
            return;
        case WM_GESTURE:
            HandleGesture(message);
            return;
        case WM_TABLET_QUERYSYSTEMGESTURESTATUS:
            message.Result = TabletStatus({message.X(), message.Y()});
            return;

        case CM_VISIBLECHANGED:
            if (!Visible()) RemoveFocus(false);
            UpdateControlState();
            return;
        case CM_SHOWINGCHANGED:
            SetWindowPos(
                FHandle, nullptr, 0, 0, 0, 0,
                SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | (FShowing ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
            return;
        case CM_ENABLEDCHANGED:
            if (!Enabled()) RemoveFocus(false);
            if (FHandle) EnableWindow(FHandle, Enabled());
            break;
        case CM_COLORCHANGED:
            TControl::Dispatch(message);
            NotifyControls(CM_PARENTCOLORCHANGED);
            return;
        case CM_FONTCHANGED:
            TControl::Dispatch(message);
            NotifyControls(CM_PARENTFONTCHANGED);
            return;
        case CM_PARENTSHOWHINTCHANGED:
            TControl::Dispatch(message);
            NotifyControls(CM_PARENTSHOWHINTCHANGED);
            return;
        case CM_PARENTTABLETOPTIONSCHANGED:
            if (Touch().ParentTabletOptions && Parent()) Touch().TabletOptions = Parent()->Touch().TabletOptions;
            NotifyControls(CM_PARENTTABLETOPTIONSCHANGED);
            return;
        case CM_TEXTCHANGED:
            if (FHandle) SetWindowTextW(FHandle, Caption().c_str());
            break;
        case CM_CONTROLLISTCHANGE:
            if (Parent()) Parent()->Perform(message.Msg, message.WParam, message.LParam);
            return;
        case CM_RECREATEWND:
            RecreateWnd();
            return;
        case WM_MOUSEACTIVATE: {
            TControl* child = ControlAtPos(ScreenToClient(Mouse->CursorPos()), false);
            TControl* target = child ? child : this;
            if (!target->OnMouseActivate) break;
            const TPoint p = target->ScreenToClient(Mouse->CursorPos());
            const UINT press = HIWORD(message.LParam);
            const TMouseButton button = press == WM_RBUTTONDOWN ? mbRight : press == WM_MBUTTONDOWN ? mbMiddle : mbLeft;
            int answer = 0;
            target->OnMouseActivate(target, button, KeyboardShiftState(), p.X, p.Y, LOWORD(message.LParam), answer);
            if (!answer) break;
            message.Result = answer;
            return;
        }
    }
    TControl::Dispatch(message);
}
