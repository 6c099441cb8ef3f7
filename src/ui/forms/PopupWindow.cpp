#include "ui/forms/PopupWindow.h"

#include "graphics/TouchTools.h"

TPopupWindow::TPopupWindow() : TQuickControl(*this, qfSolid) {}

void TPopupWindow::Init() {
    TForm::Init();
    SetBorderStyle(TFormBorderStyle::None);
    Position = poDesigned;
    SetBufferRoot(this, true);
}

void TPopupWindow::Shutdown() {
    ShutdownQuick();
    TForm::Shutdown();
}

void TPopupWindow::CreateWnd() {
    TForm::CreateWnd();
    ConfigureQuickWindow(WindowHandle(), QuickFlags(), true);
}

void TPopupWindow::ShowNoActivate() {
    IsShownNoActivate = true;
    SetVisible(true);
}

int TPopupWindow::ShowCommand() {
    return IsShownNoActivate && WindowState() == wsNormal ? SW_SHOWNOACTIVATE : TForm::ShowCommand();
}

void TPopupWindow::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_ERASEBKGND:
            message.Result = 1;
            return;
        case WM_PAINT:
            PaintBufferedWindow(this, message);
            return;
        case WM_GESTURENOTIFY:
            if (!IsGestureBlocked || !IsGestureBlocked(this)) break;
            BlockGestures(WindowHandle());
            return;
        case WM_TOUCH:
            if (TouchEngine) TouchEngine->HandleTouch(*this, message.WParam, message.LParam);
            break;
        case WM_WINDOWPOSCHANGED:
            ResetPaintList(this);
            break;
        case CM_CONTROLCHANGE: {
            auto* const child = reinterpret_cast<TControl*>(message.WParam);
            if (message.LParam && child->Parent() == this) SetControlDispMetrics(child, Metrics());
            ResetPaintList(this);
            break;
        }
    }
    TForm::Dispatch(message);
}
