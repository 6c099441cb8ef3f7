#pragma once
// Messages: those of Windows, and those that controls send each other.
//
// Every control, with a window or without, gets both through Dispatch. To handle one, override it:
//
//     void TKnob::Dispatch(TMessage& message) {
//         switch (message.Msg) {
//             case CM_MOUSEENTER: SetHot(true); break;          // then what the base does
//             case WM_GETDLGCODE: message.Result = DLGC_WANTARROWS; return;  // instead of it
//         }
//         TWinControl::Dispatch(message);
//     }
#include "vcl/Windows.h"

#ifndef WM_TABLET_QUERYSYSTEMGESTURESTATUS
#define WM_TABLET_QUERYSYSTEMGESTURESTATUS 0x02CC
#endif

struct TMessage {
    UINT Msg = 0;
    WPARAM WParam = 0;
    LPARAM LParam = 0;
    LRESULT Result = 0;

    // Of the messages that carry a point in LParam
    int X() const { return int16_t(LOWORD(LParam)); }
    int Y() const { return int16_t(HIWORD(LParam)); }
    // Of the wheel messages: Windows' and CM_MOUSEWHEEL, which are alike
    int WheelDelta() const { return int16_t(HIWORD(WParam)); }
};

// Takes one out of the thread's queue. WM_QUIT comes whatever the range, but is meant for the host's loop.
inline bool TakeMessage(MSG& message, HWND window, UINT first, UINT last, UINT flags = 0) {
    if (!PeekMessageW(&message, window, first, last, PM_REMOVE | flags)) return false;
    if (message.message != WM_QUIT) return true;
    PostQuitMessage(int(message.wParam));
    return false;
}

inline bool IsWheel(UINT message) {
    return message == WM_MOUSEWHEEL || message == WM_MOUSEHWHEEL;
}
// Of a message of the mouse: only those of the wheel carry it like that.
inline POINT ScreenPointOf(const MSG& message) {
    POINT p = {int16_t(LOWORD(message.lParam)), int16_t(HIWORD(message.lParam))};
    if (!IsWheel(message.message)) ClientToScreen(message.hwnd, &p);
    return p;
}

// ---- What controls tell each other. W and L are the message's parameters.
enum : UINT {
    CM_BASE = 0xB000,
    CM_ACTIVATE,               // a form became the active one
    CM_DEACTIVATE,             //
    CM_DIALOGKEY,              // W key, L key data: Escape, Enter, Tab, arrows; answer 1 to take it
    CM_DIALOGCHAR,             // W character, L key data: Alt and a letter; answer 1 to take it
    CM_FOCUSCHANGED,           // L the control that has the focus now
    CM_PARENTFONTCHANGED,      //
    CM_PARENTCOLORCHANGED,     // W whether L is the colour to take; else the parent's own
    CM_PARENTSHOWHINTCHANGED,  //
    CM_PARENTTABLETOPTIONSCHANGED,
    CM_HITTEST,            // L the point as in a mouse message; HTNOWHERE lets the mouse through
    CM_VISIBLECHANGED,     // W the new value
    CM_ENABLEDCHANGED,     //
    CM_COLORCHANGED,       //
    CM_FONTCHANGED,        //
    CM_CURSORCHANGED,      //
    CM_TEXTCHANGED,        //
    CM_SHOWINGCHANGED,     // the window is to appear or to disappear
    CM_MOUSEENTER,         // of every control: L is 0; its parents hear of it with L the control
    CM_MOUSELEAVE,         //
    CM_MOUSEWHEEL,         // like WM_MOUSEWHEEL, the low word of W being a TShiftState
    CM_CONTROLCHANGE,      // W a child control, L whether it was inserted
    CM_CONTROLLISTCHANGE,  // the same before it has a window, and to the parents, too
    CM_DESIGNHITTEST,      //
    CM_RELEASE,            // frees a form, once nothing of it runs any more
    CM_RECREATEWND,        //
    CM_CHILDKEY,           // W key, L the control: its parents may take a key first
    CM_WANTSPECIALKEY,     // W key; answer 1 to get it instead of the dialog
    CM_GESTURE,            // L a TGestureEventInfo*
};

// A key that Windows sent to a parent comes back to the control as CN_BASE + message.
enum : UINT {
    CN_BASE = 0xBC00,
    CN_KEYDOWN = CN_BASE + WM_KEYDOWN,
    CN_KEYUP = CN_BASE + WM_KEYUP,
    CN_CHAR = CN_BASE + WM_CHAR,
    CN_SYSKEYDOWN = CN_BASE + WM_SYSKEYDOWN,
    CN_SYSCHAR = CN_BASE + WM_SYSCHAR,
};
