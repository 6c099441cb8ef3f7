/*
 * Gives a caption bar button its effect on the form that owns it. A click runs the command chosen
 * with SetSysCommand, then the inherited click; a double click closes the form if the command is
 * the system menu's, and a right click can toggle the captionized state. As these steps can
 * destroy the form and the button with it, the handlers hold a TWeakRef and stop once it is empty.
 */
#include "controls/buttons/SysBtn.h"

#include "core/Rects.h"
#include "ui/forms/CustomForms.h"

void TSysBtn::Init() {
    TQuickBtn::Init();
    SetStayDown(false);
    // FCommand starts with this value anyway; the call is needed for csDoubleClicks, which
    // SetSysCommand derives from the command.
    SetSysCommand(TSysCommand::scSystemMenu);
}

void TSysBtn::SetSysCommand(TSysCommand command) {
    FCommand = command;
    ControlStyle.Put(csDoubleClicks, command == TSysCommand::scSystemMenu);
}

void TSysBtn::Execute() {
    auto* const form = dynamic_cast<TForm*>(Owner());
    auto* const framed = dynamic_cast<TCustomWPForm*>(Owner());
    switch (FCommand) {
        case TSysCommand::scMinimize:
            // Only if the owner is itself owned by Application; otherwise the command does
            // nothing.
            if (Owner() && Owner()->Owner() == Application) Application->Minimize();
            break;
        case TSysCommand::scMaximize:
            if (framed) framed->SetMaximized(!framed->GetMaximized());
            break;
        case TSysCommand::scCaptionize:
            if (framed) framed->SetCaptionizedEx(!framed->GetCaptionized(), true);
            break;
        case TSysCommand::scHelp:
            // Posted, not sent, so this call returns before the form handles the message.
            if (form) PostMessage(form->Handle(), WM_SYSCOMMAND, SC_CONTEXTHELP, 0);
            break;
        case TSysCommand::scClose:
            if (form) form->Close();
            break;
        case TSysCommand::scModalOk:
            if (form) form->ModalResult = mrOk;
            break;
        case TSysCommand::scNone:
        case TSysCommand::scSystemMenu:
            break;
    }
}

void TSysBtn::Click() {
    const TWeakRef self(this);
    Execute();
    if (self) TQuickBtn::Click();
}

void TSysBtn::DblClick() {
    const TWeakRef self(this);
    TQuickBtn::DblClick();
    // Self comes first: the inherited call may have destroyed the button, and Owner() with it.
    auto* const form = self ? dynamic_cast<TForm*>(Owner()) : nullptr;
    if (form && FCommand == TSysCommand::scSystemMenu) form->Close();
}

void TSysBtn::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    // Kept from before the events, so a handler that changes the command doesn't affect the rest
    // of this release.
    const TSysCommand command = FCommand;
    if (auto* const form = dynamic_cast<TCustomWPForm*>(Owner());
        form && button == mbRight && command == TSysCommand::scCaptionize)
        form->SetCaptionizedEx(!form->GetCaptionized(), false);
    if (self) TQuickBtn::MouseUp(button, shift, x, y);
    if (!self || (command != TSysCommand::scMaximize && command != TSysCommand::scCaptionize)) return;
    // The window has moved away from below the mouse, or the button to it.
    POINT cursor;
    // x and y date from before the form changed, so the position is read anew to find whether the
    // button is still hot.
    if (!GetCursorPos(&cursor)) return;
    SetHot(PtInRectEx(GetClientRect(), ScreenToClient({cursor.x, cursor.y})));
    RestartLight();
}

// Execute reaches the form through Owner(), so owner must be the form to act on, not the bar.
TControl* MakeCaptionButton(TComponent* owner, TWinControl* bar, const TSysButton& button) {
    auto* const b = Make<TSysBtn>(owner, bar, button.Name, {0, 0, 21, 21});
    b->SetStyle(FS_SoberOutlineTransparent);
    b->SetAllCorners(BC_Bean);
    b->SetFXType(FX_Blend);
    b->FXWhen = FX_OnOver;
    b->SetOptions(button.IsMenu ? TTransBtnOptions{tbDirectClick, tbTransparent, tbDownArrow}
                                : TTransBtnOptions{tbTransparent});
    b->SetHotMargins(true);
    b->SetSpacing(button.IsMenu ? 5 : 1);
    b->SetColor(button.Color);
    b->QuickFont().SetName(button.IsMenu ? L"P_LargeTitleBar" : L"P_CvGlyphs");
    b->QuickFont().SetColor(0xD3CFC9);
    b->SetCaption(button.Glyph);
    b->SetCursor(crHandPoint);
    b->SetHint(button.Hint);
    b->SetSysCommand(button.Command);
    b->AccelKey = button.AccelKey;
    if (button.IsMenu) {
        b->PopupAlign = Popup_Bottom;
        b->PopupButton = mbLeft;
    }
    return b;
}
