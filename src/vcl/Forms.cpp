#include "vcl/Forms.h"

#include <algorithm>

#include "vcl/Building.h"

TForm* GetParentForm(TControl* control, bool topForm) {
    while (control && control->Parent() && (topForm || !dynamic_cast<TForm*>(control))) control = control->Parent();
    return dynamic_cast<TForm*>(control);
}

// ---- Life
void TForm::Init() {
    TWinControl::Init();
    ControlStyle = {csAcceptsControls, csCaptureMouse, csClickEvents, csSetCaption, csDoubleClicks};
    if (!FCanvas) {  // a descendant may have brought its own kind
        auto canvas = std::make_unique<TControlCanvas>();
        canvas->SetControl(this);
        FCanvas = std::move(canvas);
    }
    SetVisible(false);
    SetColor(clBtnFace);
    SetBounds(0, 0, 320, 240);
    Screen->FForms.push_back(this);
}

void TForm::AfterCreation() {
    {
        TLoading loading(this);
        Build();
        loading.Finish();
    }
    if (OnCreate) OnCreate(this);
    if (Visible()) UpdateShowing();
}

void TForm::Shutdown() {
    if (OnDestroy) OnDestroy(this);
    if (Showing() && !Parent()) ShowWindow(WindowHandle(), SW_HIDE);
    std::erase(Screen->FForms, this);
    if (Application->MainForm == this) {
        Application->MainForm = nullptr;
        Application->Terminate();
    }
    TWinControl::Shutdown();
}

void TForm::Release() {
    PostMessageW(Handle(), CM_RELEASE, 0, 0);
}

void TDataModule::AfterCreation() {
    {
        TLoading loading(this);
        Build();
        loading.Finish();
    }
    if (OnCreate) OnCreate(this);
}

void TDataModule::Shutdown() {
    if (OnDestroy) OnDestroy(this);
    TComponent::Shutdown();
}

// ---- The window
void TForm::CreateParams(TCreateParams& params) {
    TWinControl::CreateParams(params);
    if (Parent() || ParentWindow()) return;
    const auto icon = [&](TBorderIcon which, DWORD style) { return BorderIcons.Has(which) ? style : 0; };
    DWORD frame = 0;
    switch (FBorderStyle) {
        case TFormBorderStyle::None:
            break;
        case TFormBorderStyle::Single:
            frame = WS_CAPTION;
            break;
        case TFormBorderStyle::Sizeable:
            frame = WS_CAPTION | WS_THICKFRAME;
            break;
        case TFormBorderStyle::Dialog:
            frame = WS_CAPTION;
            params.ExStyle |= WS_EX_DLGMODALFRAME;
            break;
        case TFormBorderStyle::ToolWindow:
            frame = WS_CAPTION;
            params.ExStyle |= WS_EX_TOOLWINDOW;
            break;
        case TFormBorderStyle::SizeToolWin:
            frame = WS_CAPTION | WS_THICKFRAME;
            params.ExStyle |= WS_EX_TOOLWINDOW;
            break;
    }
    if (frame)
        frame |= icon(biSystemMenu, WS_SYSMENU) | icon(biMinimize, WS_MINIMIZEBOX) | icon(biMaximize, WS_MAXIMIZEBOX);
    params.Style = (params.Style & ~(WS_CHILD | WS_TABSTOP)) | WS_POPUP | frame;
    if (FFormStyle == fsStayOnTop) params.ExStyle |= WS_EX_TOPMOST;
    params.WndParent = OwnerWindow();
}

// A dialog lies above the form that was active, if there is one; everything else above the main window.
HWND TForm::OwnerWindow() {
    TForm* active = FModal ? Screen->ActiveForm() : nullptr;
    if (active && active != this && active->Showing()) return GetAncestor(active->Handle(), GA_ROOT);
    if (Application->MainForm == this) return nullptr;
    return FModal ? Application->DialogOwner() : Application->MainFormHandle();
}

void TForm::CreateWnd() {
    TWinControl::CreateWnd();
    if (Icon) SendMessageW(WindowHandle(), WM_SETICON, ICON_BIG, LPARAM(Icon));
    UpdateGlassFrame();
}

void TForm::SetClientSize(int width, int height) {
    // Without a window the frame's size isn't known from it.
    if (!HandleAllocated() && !Parent() && FBorderStyle != TFormBorderStyle::None) HandleNeeded();
    TWinControl::SetClientSize(width, height);
}

void TForm::SetBorderStyle(TFormBorderStyle style) {
    if (style == FBorderStyle) return;
    FBorderStyle = style;
    RecreateWnd();
}

void TForm::SetFormStyle(TFormStyle style) {
    if (style == FFormStyle) return;
    FFormStyle = style;
    if (HandleAllocated() && !Parent())
        SetWindowPos(WindowHandle(), style == fsStayOnTop ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void TForm::SetWindowState(TWindowState state) {
    if (state == FWindowState) return;
    FWindowState = state;
    if (Showing()) ShowWindow(WindowHandle(), ShowCommand());
}

int TForm::ShowCommand() {
    return FWindowState == wsMaximized   ? SW_SHOWMAXIMIZED
           : FWindowState == wsMinimized ? SW_SHOWMINIMIZED
                                         : SW_SHOWNORMAL;
}

// ---- Showing and closing
void TForm::DoShow() {
    if (OnShow) OnShow(this);
}

void TForm::DoHide() {
    if (OnHide) OnHide(this);
}

void TForm::PlaceInitially() {
    if (FPlaced || Position == poDesigned || Position == poDefault) return;
    FPlaced = true;
    TForm* over = Position == poMainFormCenter    ? Application->MainForm
                  : Position == poOwnerFormCenter ? dynamic_cast<TForm*>(Owner())
                                                  : nullptr;
    TRect area = Screen->MonitorFromWindow(Application->MainFormHandle()).WorkareaRect;
    if (over && over != this) area = over->BoundsRect();
    SetBounds(area.Left + (area.Width() - Width()) / 2, area.Top + (area.Height() - Height()) / 2, Width(), Height());
}

void TForm::ShowingChanged() {
    TWeakRef self(this);
    const bool showing = Showing();
    if (showing)
        DoShow();
    else
        DoHide();
    if (!self || Showing() != showing || !HandleAllocated()) return;
    const HWND window = WindowHandle();
    if (Parent() || ParentWindow()) {
        ShowWindow(window, showing ? (FWindowState == wsNormal ? SW_SHOWNA : ShowCommand()) : SW_HIDE);
    } else if (showing) {
        PlaceInitially();
        ShowWindow(window, ShowCommand());
    } else {
        ShowWindow(window, SW_HIDE);
    }
}

bool TForm::CloseQuery() {
    bool canClose = true;
    if (OnCloseQuery) OnCloseQuery(this, canClose);
    return canClose;
}

void TForm::DoClose(TCloseAction& action) {
    if (OnClose) OnClose(this, action);
}

void TForm::Close() {
    if (FModal) {
        ModalResult = mrCancel;
        return;
    }
    TWeakRef self(this);
    if (!CloseQuery() || !self) return;
    TCloseAction action = caHide;
    DoClose(action);
    if (!self || action == caNone) return;
    if (Application->MainForm == this)
        Application->Terminate();
    else if (action == caHide)
        Hide();
    else if (action == caFree)
        Release();
    else
        SetWindowState(wsMinimized);
}

int TForm::ShowModal() {
    if (Showing() || FModal) throw Exception(L"A window that is visible can't be shown as a dialog");
    const TCallScope scope;
    TWeakRef self(this);
    if (const HWND capture = GetCapture()) SendMessageW(capture, WM_CANCELMODE, 0, 0);
    ReleaseCapture();
    FModal = true;
    if (HandleAllocated()) {
        const HWND owner = OwnerWindow();
        SetWindowLongPtrW(WindowHandle(), GWLP_HWNDPARENT, LONG_PTR(owner));
        if (GetWindowLongPtrW(owner, GWL_EXSTYLE) & WS_EX_TOPMOST)  // for new windows Windows does it
            SetWindowPos(WindowHandle(), HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    }
    ModalResult = mrNone;
    int result = mrNone;
    {
        TModalScope modal(nullptr, [this] { CancelModal(); });
        const auto leave = [&] {
            if (self && Screen->FFocusedForm == this) {
                Screen->FFocusedForm = nullptr;
                Perform(CM_DEACTIVATE);
            }
            modal.Finish();
            if (self) {
                Hide();
                FModal = false;
            }
        };
        try {
            Show();
            while (self && result == mrNone) {
                Application->HandleMessage();
                if (!self) break;
                // A window goes with that of its owner, which may be the host's.
                if (Application->Terminated() || !HandleAllocated()) ModalResult = mrCancel;
                if (ModalResult == mrNone) continue;
                result = ModalResult;
                TCloseAction action = caNone;
                if (Application->Terminated()) break;
                if (CloseQuery()) action = caHide;
                if (self && action != caNone) DoClose(action);
                if (!self) break;
                if (action == caNone) result = ModalResult = mrNone;
                if (action == caFree) Release();
            }
        } catch (...) {
            leave();
            throw;
        }
        leave();
    }
    return result == mrNone ? mrCancel : result;
}

// ---- Messages
void TForm::MouseWheelHandler(TMessage& message) {
    if (FFocusedControl && FFocusedControl != this)
        message.Result = FFocusedControl->Perform(CM_MOUSEWHEEL, message.WParam, message.LParam);
    else
        TWinControl::MouseWheelHandler(message);
}

// Moves the focus with Tab and the arrows.
static bool MovesFocus(TForm* form, WPARAM key) {
    if (GetKeyState(VK_MENU) < 0) return false;
    TWinControl* active = form->ActiveControl();
    switch (key) {
        case VK_TAB:
            if (GetKeyState(VK_CONTROL) < 0) return false;
            form->SelectNext(active, GetKeyState(VK_SHIFT) >= 0, true);
            return true;
        case VK_LEFT:
        case VK_RIGHT:
        case VK_UP:
        case VK_DOWN:
            if (!active || !active->Parent()) return false;
            active->Parent()->SelectNext(active, key == VK_RIGHT || key == VK_DOWN, false);
            return true;
        default:
            return false;
    }
}

void TForm::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_CLOSE:
            Close();
            return;
        case WM_ACTIVATE:
            if (!Parent() && !HIWORD(message.WParam)) SetActive(LOWORD(message.WParam) != WA_INACTIVE);
            message.Result = 0;
            return;
        case WM_SIZE:
            if (message.WParam <= SIZE_MAXIMIZED && Showing())
                FWindowState = message.WParam == SIZE_MAXIMIZED   ? wsMaximized
                               : message.WParam == SIZE_MINIMIZED ? wsMinimized
                                                                  : wsNormal;
            break;
        case WM_GETMINMAXINFO: {
            auto& info = *reinterpret_cast<MINMAXINFO*>(message.LParam);
            const TSizeConstraints& limit = Constraints();
            if (limit.MinWidth > 0) info.ptMinTrackSize.x = limit.MinWidth;
            if (limit.MinHeight > 0) info.ptMinTrackSize.y = limit.MinHeight;
            if (limit.MaxWidth > 0) info.ptMaxTrackSize.x = limit.MaxWidth;
            if (limit.MaxHeight > 0) info.ptMaxTrackSize.y = limit.MaxHeight;
            break;
        }
        case CM_ACTIVATE:
            Activate();
            return;
        case CM_DEACTIVATE:
            Deactivate();
            return;
        case CM_SHOWINGCHANGED:
            ShowingChanged();
            return;
        case CM_RELEASE:
            Free();
            return;
        case CM_DIALOGKEY:
            TWinControl::Dispatch(message);
            if (!message.Result) message.Result = MovesFocus(this, message.WParam);
            return;
    }
    TWinControl::Dispatch(message);
}

void TForm::Paint() {
    if (OnPaint) OnPaint(this);
}

void TForm::PaintWindow(HDC dc) {
    FCanvas->SetHandle(dc);
    Paint();
    FCanvas->SetHandle(nullptr);
}
