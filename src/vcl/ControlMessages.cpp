// What controls make of messages: mouse, wheel, context menus, hints, touch.
#include <bit>

#include "vcl/Forms.h"
#include "vcl/Menus.h"

// Runs the handlers on the caller's stack before it returns, and one of them may destroy the
// control. After WndProc just the local m is read, so the result still comes back; a caller that
// goes on using the control holds a TWeakRef over the call, as SetVisible does.
LRESULT TControl::Perform(UINT message, WPARAM wParam, LPARAM lParam) {
    const TCallScope scope;
    TMessage m{message, wParam, lParam};
    WndProc(m);
    return m.Result;
}

// ---- Capture
static TWeakRef<TControl> captureControl;

// A remembered control counts only as long as Windows agrees that its window has the capture; a
// control without a window is checked by its parent's. If the two disagree the answer is null,
// even if another of our windows has the mouse by now.
TControl* GetCaptureControl() {
    TControl* control = captureControl;
    if (control) {
        const auto* windowed = dynamic_cast<TWinControl*>(control);
        const TWinControl* window = windowed ? windowed : control->Parent();
        return window && window->WindowHandle() && GetCapture() == window->WindowHandle() ? control : nullptr;
    }
    // Nobody was remembered, but one of our windows may have called SetCapture directly.
    return FindControl(GetCapture());
}

void SetCaptureControl(TControl* control) {
    const TCallScope scope;
    // Nobody is to hear of a loss that is meant.
    captureControl = nullptr;
    if (!control) {
        // ReleaseCapture sends WM_CAPTURECHANGED before it returns. As captureControl is null
        // already, WindowLostCapture would stop at its first check and not treat this as a drag
        // that was lost.
        ReleaseCapture();
        return;
    }
    auto* windowed = dynamic_cast<TWinControl*>(control);
    TWinControl* window = windowed ? windowed : control->Parent();
    // With neither a window nor a parent there is nothing to capture with, and captureControl
    // stays null.
    if (!window) return;
    SetCapture(window->Handle());
    // Remembered only after SetCapture, which tells the previous window of its loss at once: until
    // then WindowLostCapture has to find null.
    captureControl = control;
    control->ControlState -= csDragLost;  // which belonged to an earlier drag
}

// The window lost the capture to somebody else.
void WindowLostCapture(TWinControl* window) {
    // A window may lose the capture on its own account or on that of a windowless child, so both
    // are compared. Other windows' losses leave the remembered control alone.
    TControl* control = captureControl;
    if (!control || (control != window && control->Parent() != window)) return;
    // Cleared before CaptureLost is called: if that captures the mouse anew, clearing it
    // afterwards would wipe out the new capture.
    captureControl = nullptr;
    // Without csClicked the coming release makes no Click, and with csDragLost MouseButtonUp
    // leaves out MouseUp. The next press takes csDragLost away again.
    control->ControlState -= TControlState{csClicked, csLButtonDown};
    control->ControlState += csDragLost;
    control->CaptureLost();
}

// ---- Mouse
static TShiftState PointerShiftState() {
    // The signature with which Windows marks messages that stand for a finger or a pen
    const LPARAM info = GetMessageExtraInfo();
    // The extra info belongs to the message that the thread took last, so it is gone once a
    // message is posted anew; hence the bits of KeysForLater. The low byte is masked out of the
    // comparison: 0xFF515780 is a finger, 0xFF515702 a pen, 0xFF515701 a pen with ssCommand.
    if ((info & 0xFFFFFF00) != 0xFF515700) return {};
    if (info & 0x80) return {ssTouch};
    return info & 1 ? TShiftState{ssPen, ssCommand} : TShiftState{ssPen};
}

// What a posted message would lose: bits that Windows doesn't use, below those of the wheel and the extra buttons
constexpr WPARAM waitedKey = 0x800, altKey = 0x1000, penCommandKey = 0x2000, touchKey = 0x4000, penKey = 0x8000;

// A finger goes before a pen and carries no ssCommand. A pen with ssCommand gives 0x8000 | 0x2000
// = 0xA000, a plain mouse 0.
WPARAM PointerToKeys(TShiftState shift) {
    if (shift.Has(ssTouch)) return touchKey;
    if (!shift.Has(ssPen)) return 0;
    return shift.Has(ssCommand) ? penKey | penCommandKey : penKey;
}

// Freezes what could no longer be asked when the message is handled at last. A left press (0x0001)
// by finger with Alt held becomes 0x0001 | 0x0800 | 0x4000 | 0x1000 = 0x5801, from which
// KeysToShiftState reads ssLeft, ssTouch and ssAlt again.
WPARAM KeysForLater(WPARAM keys) {
    const TShiftState shift = KeysToShiftState(keys);
    return keys | waitedKey | PointerToKeys(shift) | (shift.Has(ssAlt) ? altKey : 0);
}

bool HasWaited(WPARAM keys) {
    return keys & waitedKey;
}

// Clears just our five bits, so 0x5801 becomes 0x0001. The high word, with the wheel's distance or
// the number of an extra button, stays.
WPARAM PlainKeys(WPARAM keys) {
    return keys & ~(waitedKey | altKey | penCommandKey | touchKey | penKey);
}

TShiftState KeysToShiftState(WPARAM keys) {
    // Starts with what Windows says of the present message; the bits of a message that has waited
    // are added to it, since by then Windows may say nothing.
    TShiftState shift = PointerShiftState();
    if (keys & touchKey) shift += ssTouch;
    if (keys & penKey) shift += ssPen;
    if (keys & penCommandKey) shift += ssCommand;
    shift.Put(ssShift, keys & MK_SHIFT);
    shift.Put(ssCtrl, keys & MK_CONTROL);
    shift.Put(ssLeft, keys & MK_LBUTTON);
    shift.Put(ssRight, keys & MK_RBUTTON);
    shift.Put(ssMiddle, keys & MK_MBUTTON);
    // Mouse messages have no flag for Alt. For a fresh one the keyboard state still fits; for one
    // that has waited Alt may have changed since, so the stored bit decides, also when it says
    // that Alt was up.
    shift.Put(ssAlt, HasWaited(keys) ? keys & altKey : GetKeyState(VK_MENU) < 0);
    return shift;
}

// GetKeyState is negative while a key is down. It tells the state as of the last message that the
// thread took, not that of this very moment.
TShiftState KeyboardShiftState() {
    TShiftState shift;
    shift.Put(ssShift, GetKeyState(VK_SHIFT) < 0);
    shift.Put(ssCtrl, GetKeyState(VK_CONTROL) < 0);
    shift.Put(ssAlt, GetKeyState(VK_MENU) < 0);
    shift.Put(ssLeft, GetKeyState(VK_LBUTTON) < 0);
    shift.Put(ssRight, GetKeyState(VK_RBUTTON) < 0);
    shift.Put(ssMiddle, GetKeyState(VK_MBUTTON) < 0);
    return shift;
}

TShiftState KeyDataToShiftState(LPARAM keyData) {
    TShiftState shift;
    shift.Put(ssShift, GetKeyState(VK_SHIFT) < 0);
    shift.Put(ssCtrl, GetKeyState(VK_CONTROL) < 0);
    // Bit 29 of a key message is set while Alt is held. Mouse buttons are left out here, unlike in
    // KeyboardShiftState.
    shift.Put(ssAlt, (keyData & 0x20000000) || GetKeyState(VK_MENU) < 0);  // with Ctrl the message doesn't tell
    return shift;
}

// Buttons that were added to a press, which makes drags finer: neither going down nor up are they a press of their own.
static TSet<TMouseButton> addedButtons;

// Together with MouseButtonUp this gives a left double click the order MouseDown, Click, MouseUp,
// DblClick, MouseDown with ssDouble, MouseUp. Handlers and a change of capture may destroy the
// control, hence the checks of self between the steps.
void TControl::MouseButtonDown(TMessage& message, TMouseButton button, TShiftState extra) {
    TWeakRef self(this);
    const TShiftState buttons = KeysToShiftState(message.WParam) * TShiftState{ssLeft, ssRight, ssMiddle};
    // Has to come before SetCaptureControl below, after which the first press would find this
    // control capturing too. With left held and right pressed, the keys hold two buttons, 2 > 1,
    // and right is marked, so that MouseButtonUp swallows its release. A button pressed alone
    // loses an old mark.
    addedButtons.Put(button, GetCaptureControl() == this && std::popcount(buttons.ToBits()) > 1);
    ControlState -= csDragLost;
    if (button == mbLeft) {
        // Captured before any event, so that the release arrives here even if the mouse has left
        // the control by then.
        if (ControlStyle.Has(csCaptureMouse)) SetCaptureControl(this);
        if (!self) return;
        ControlState += csLButtonDown;
        // The release after a double click is no further click.
        if (!extra.Has(ssDouble))
            ControlState.Put(csClicked, ControlStyle.Has(csClickEvents));
        else if (ControlStyle.Has(csClickEvents))
            DblClick();
        if (!self) return;
    }
    if (!ControlStyle.Has(csNoStdEvents))
        MouseDown(button, KeysToShiftState(message.WParam) + extra, message.X(), message.Y());
}

void TControl::MouseButtonUp(TMessage& message, TMouseButton button) {
    TWeakRef self(this);
    if (addedButtons.Has(button)) {
        addedButtons -= button;
        // Dispatch passes a right release to DefaultHandler only while the result is 0.
        message.Result = 1;  // no context menu either
        return;
    }
    if (button == mbLeft) {
        ControlState -= csLButtonDown;
        // Given back before Click, so that whatever a click handler opens finds the mouse free.
        if (ControlStyle.Has(csCaptureMouse) && GetCaptureControl() == this) SetCaptureControl(nullptr);
        if (self && ControlState.Has(csClicked)) {
            // Taken away before the call: a handler that runs a message loop of its own must not
            // find the click still pending.
            ControlState -= csClicked;
            const TRect client = GetClientRect();
            // While captured the mouse may be anywhere, with negative coordinates too; a release
            // outside is no click. PtInRect leaves out the right and bottom edges: at a width of
            // 75, x = 74 clicks and x = 75 doesn't.
            if (PtInRect(&AsRECT(client), {message.X(), message.Y()})) Click();
        }
    }
    if (!self) return;
    // Asked only after Click, so that a loss during the handler counts too. The mark is used up
    // here, whether MouseUp follows or not.
    const bool lost = ControlState.Has(csDragLost);
    ControlState -= csDragLost;
    if (!lost && !ControlStyle.Has(csNoStdEvents))
        MouseUp(button, KeysToShiftState(message.WParam), message.X(), message.Y());
}

void TControl::WndProc(TMessage& message) {
    switch (message.Msg) {
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDBLCLK:
        case WM_MBUTTONDBLCLK:
        case WM_XBUTTONDBLCLK:
            // The distance between the two messages is 2 for each of these buttons, so one
            // subtraction serves them all: 0x203 becomes 0x201, 0x206 becomes 0x204. Done ahead of
            // Dispatch, so that overrides of it see an ordinary press.
            if (!ControlStyle.Has(csDoubleClicks)) message.Msg -= WM_LBUTTONDBLCLK - WM_LBUTTONDOWN;
            break;
    }
    Dispatch(message);
}

void TControl::Dispatch(TMessage& message) {
    const auto extraButton = [&] { return HIWORD(message.WParam) == XBUTTON2 ? mbX2 : mbX1; };
    switch (message.Msg) {
        case WM_LBUTTONDOWN:
            MouseButtonDown(message, mbLeft, {});
            return;
        case WM_LBUTTONDBLCLK:
            MouseButtonDown(message, mbLeft, {ssDouble});
            return;
        case WM_RBUTTONDOWN:
            MouseButtonDown(message, mbRight, {});
            return;
        case WM_RBUTTONDBLCLK:
            MouseButtonDown(message, mbRight, {ssDouble});
            return;
        case WM_MBUTTONDOWN:
            MouseButtonDown(message, mbMiddle, {});
            return;
        case WM_MBUTTONDBLCLK:
            MouseButtonDown(message, mbMiddle, {ssDouble});
            return;
        case WM_XBUTTONDOWN:
            MouseButtonDown(message, extraButton(), {});
            return;
        case WM_XBUTTONDBLCLK:
            MouseButtonDown(message, extraButton(), {ssDouble});
            return;
        case WM_LBUTTONUP:
            MouseButtonUp(message, mbLeft);
            return;
        case WM_RBUTTONUP:
            MouseButtonUp(message, mbRight);
            if (!message.Result) DefaultHandler(message);  // Windows makes the context menu's message of it
            return;
        case WM_MBUTTONUP:
            MouseButtonUp(message, mbMiddle);
            return;
        case WM_XBUTTONUP:
            MouseButtonUp(message, extraButton());
            return;
        case WM_MOUSEMOVE:
            if (!ControlStyle.Has(csNoStdEvents)) MouseMove(KeysToShiftState(message.WParam), message.X(), message.Y());
            return;
        case WM_MOUSEWHEEL:
        case WM_MOUSEHWHEEL: {
            TShiftState shift = KeysToShiftState(LOWORD(message.WParam));
            if (message.Msg == WM_MOUSEHWHEEL) shift += ssDouble;
            // From here on the low word holds the bits of a TShiftState and no longer MK_ flags:
            // read it with WheelShiftState, not with KeysToShiftState. The high word is still the
            // wheel's distance.
            message.WParam = MAKEWPARAM(shift.ToBits(), HIWORD(message.WParam));
            // Climbs to the parents itself: the default would do it again.
            MouseWheelHandler(message);
            return;
        }
        case CM_MOUSEWHEEL:
            // A control that doesn't handle the wheel passes the message to its parent, and so on
            // up to the first that does. The position is in screen coordinates and can be handed
            // on unchanged.
            if (DoMouseWheel(WheelShiftState(message), message.WheelDelta(), {message.X(), message.Y()}))
                message.Result = 1;
            else if (FParent)
                message.Result = FParent->Perform(CM_MOUSEWHEEL, message.WParam, message.LParam);
            return;
        case WM_CONTEXTMENU:
            HandleContextMenu(message);
            return;

        case CM_HITTEST:
            message.Result = HTCLIENT;
            return;
        case CM_MOUSEENTER:
        case CM_MOUSELEAVE: {
            TWeakRef self(this);
            // The parents hear of it first, with the child in LParam; each passes it on with
            // itself there. Because of that LParam only the control that the mouse really entered
            // or left, which gets 0, fires its event.
            if (FParent) FParent->Perform(message.Msg, 0, LPARAM(this));
            const TNotifyEvent& event = message.Msg == CM_MOUSEENTER ? OnMouseEnter : OnMouseLeave;
            if (self && !message.LParam && event) event(this);
            return;
        }
        case CM_VISIBLECHANGED:
            // The area counts as visible even if the control was just hidden, for what lay below
            // must be painted now. Only a control that is shown may claim to cover its background.
            InvalidateControl(true, FVisible && ControlStyle.Has(csOpaque));
            return;
        case CM_ENABLEDCHANGED:
        case CM_TEXTCHANGED:
        case CM_COLORCHANGED:
        case CM_FONTCHANGED:
            Invalidate();
            return;
        case CM_CURSORCHANGED:
            if (Application->MouseControl() == this || GetCaptureControl() == this) {
                auto* windowed = dynamic_cast<TWinControl*>(this);
                TWinControl* window = windowed ? windowed : FParent;
                // Makes the window choose its cursor now; otherwise the old one would stay until
                // the mouse moves.
                if (window) window->Perform(WM_SETCURSOR, WPARAM(window->WindowHandle()), HTCLIENT);
            }
            return;
        case CM_PARENTCOLORCHANGED:
            if (FParentColor && FParent) {
                // The sender can put a colour into LParam by a nonzero WParam; otherwise the
                // parent is asked. SetColor ends FParentColor, so it is set again afterwards.
                SetColor(message.WParam ? TColor(message.LParam) : FParent->Color());
                FParentColor = true;
            }
            return;
        case CM_PARENTFONTCHANGED:
            if (!FParentFont || !FParent) return;
            // Assigning reports through FontChanged, which clears FParentFont; the flag is
            // restored below. Without a font of its own there is nothing to copy, as Font() takes
            // the parent's when it is first asked.
            if (FFont)
                FFont->Assign(FParent->Font());
            else
                Perform(CM_FONTCHANGED);
            FParentFont = true;
            return;
        case CM_PARENTSHOWHINTCHANGED:
            // Written directly, because SetShowHint would end FParentShowHint.
            if (FParentShowHint && FParent) FShowHint = FParent->ShowHint();
            return;
        case CM_GESTURE: {
            bool handled = false;
            // LParam is a pointer into the sender's memory, so this message is for Perform and
            // must not be posted.
            DoGesture(*reinterpret_cast<const TGestureEventInfo*>(message.LParam), handled);
            message.Result = handled;
            return;
        }
    }
    DefaultHandler(message);
}

void TControl::DefaultHandler(TMessage&) {}

void TControl::Click() {
    if (OnClick) OnClick(this);
}

void TControl::DblClick() {
    if (OnDblClick) OnDblClick(this);
}

void TControl::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (OnMouseDown) OnMouseDown(this, button, shift, x, y);
}

void TControl::MouseMove(TShiftState shift, int x, int y) {
    if (OnMouseMove) OnMouseMove(this, shift, x, y);
}

void TControl::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    if (OnMouseUp) OnMouseUp(this, button, shift, x, y);
}

bool TControl::DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) {
    bool handled = false;
    if (OnMouseWheel) OnMouseWheel(this, shift, wheelDelta, screenPos, handled);
    return handled;
}

void TControl::MouseWheelHandler(TMessage& message) {
    TForm* form = GetParentForm(this, false);
    // The comparison with this keeps a form from calling itself for ever. A form, or a control
    // without one, starts CM_MOUSEWHEEL at itself.
    if (form && form != this)
        form->MouseWheelHandler(message);
    else
        message.Result = Perform(CM_MOUSEWHEEL, message.WParam, message.LParam);
}

// ---- Context menu
void TControl::DoContextPopup(TPoint mousePos, bool& handled) {
    if (OnContextPopup) OnContextPopup(this, mousePos, handled);
}

void TControl::HandleContextMenu(TMessage& message) {
    if (message.Result || IsLoading()) return;
    // The menu key and Shift+F10 send -1 instead of a position. Handlers then get (-1, -1), and
    // the menu opens at the control's top left corner.
    const bool byKey = message.LParam == -1;
    TPoint screen{message.X(), message.Y()};
    TPoint client{-1, -1};
    if (!byKey) {
        client = ScreenToClient(screen);
        const TRect inside = GetClientRect();
        // Outside the client area, on a scroll bar for example, neither the event nor our menu is
        // wanted.
        if (!PtInRect(&AsRECT(inside), AsPOINT(client))) return DefaultHandler(message);
    }
    TWeakRef self(this);
    bool handled = false;
    DoContextPopup(client, handled);
    message.Result = handled;
    // A handler may have shown a menu itself or destroyed the control; in both cases no member may
    // be used any more.
    if (handled || !self) return;
    TPopupMenu* menu = GetPopupMenu();
    if (!menu || !menu->AutoPopup) return DefaultHandler(message);
    if (byKey) screen = ClientToScreen({0, 0});
    // Set before Popup, so that the menu's own handlers can already ask for which control it
    // opened.
    menu->PopupComponent = this;
    message.Result = 1;
    menu->Popup(screen.X, screen.Y);
}

// ---- Touch
void TControl::DoTouch() {
    if (OnTouch) OnTouch(this);
}

void TControl::DoGesture(const TGestureEventInfo& info, bool& handled) {
    if (OnGesture) OnGesture(this, info, handled);
}

void TControl::DoGetGestureOptions(TInteractiveGestures& gestures, TInteractiveGestureOptions& options) {
    gestures = FTouch.InteractiveGestures;
    options = FTouch.InteractiveGestureOptions;
}

// ---- Finding controls
TControl* FindDragTarget(TPoint screenPos, bool allowDisabled) {
    TWinControl* window = nullptr;
    // The nearest of our windows at or above the one that is there
    for (HWND at = WindowFromPoint(AsPOINT(screenPos)); at && !window; at = GetAncestor(at, GA_PARENT))
        window = FindControl(at);
    if (!window) return nullptr;
    // Controls without a window are unknown to Windows, so the window that was found has to look
    // for them itself. If none is there, the window is the answer.
    TControl* child = window->ControlAtPos(window->ScreenToClient(screenPos), allowDisabled);
    return child ? child : window;
}

TControl* FindControlAtCursor() {
    return FindDragTarget(Mouse->CursorPos(), true);
}

String GetLongHint(const String& hint) {
    // Only the first bar divides: "Save|Saves the file" has it at 4 and gives "Saves the file",
    // "a|b|c" gives "b|c", and "Save|" gives an empty string.
    const size_t bar = hint.find(L'|');
    return bar == String::npos ? hint : hint.substr(bar + 1);
}
