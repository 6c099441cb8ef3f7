/*
 * Joins a borderless form with the buffered painting of TQuickControl. Dispatch takes WM_PAINT for
 * the buffer first, then offers messages to the quick control, and passes the rest to TForm.
 */
#include "ui/forms/PopupWindow.h"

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
    // A minimized or maximized window keeps the command of TForm, since SW_SHOWNOACTIVATE would
    // show it in its normal size.
    return IsShownNoActivate && WindowState() == wsNormal ? SW_SHOWNOACTIVATE : TForm::ShowCommand();
}

void TPopupWindow::Dispatch(TMessage& message) {
    if (message.Msg == WM_PAINT) return PaintBufferedWindow(this, message);
    if (HandleWindowMessage(message)) return;
    if (message.Msg == WM_WINDOWPOSCHANGED) ResetPaintList(this);
    TForm::Dispatch(message);
}
