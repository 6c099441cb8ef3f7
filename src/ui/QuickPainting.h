#pragma once
// How quick controls come to the screen.
//
// The nearest window upwards with qfBufferRoot is a control's buffer root. It paints itself and all quick controls in
// it into one bitmap and copies that to the screen; their own windows never paint. A control asks for painting with
// Invalidate or InvalidateRect; only its visible part gets painted, together with what shines through or lies above it.
// Without a root above it, a window is its own.
//
// Rectangles are in client coordinates of the control that is named first.
#include "ui/QuickCanvas.h"
#include "vcl/WinControls.h"

// ---- Buffer roots
TWinControl* FindBufferRoot(TControl* control, TPoint& offset);  // adds the control's place in its root
TWinControl* FindBufferRoot(TControl* control);
void SetBufferRoot(TWinControl* control, bool value);
bool IsBufferedChild(const TControl* control);  // paints in the buffer of a root above it, if there is one

// ---- Asking for painting
void InvalidateQuickControl(TControl* control);  // all of it, also where it has just been; for moves and the like
void InvalidateWinRect(TWinControl* control, const TRect& rect);
void InvalidateInBufferRoot(TWinControl* window, TControl* child, TRect rect);  // a child's part, or the window's own
void SetControlPaintAlpha(TControl* control, int alpha);  // 256 opaque, 1 to 255 translucent, 0 invisible

// ---- Paint lists
void ResetPaintList(TControl* control);  // something in its root has changed place, order or look
void ResetParentPaintList(TControl* control);
void RebuildPaintListIfStale(TWinControl* root);
void LockPaintList(TWinControl* control);  // around many changes: also keeps the control from aligning its children
void UnlockPaintList(TWinControl* control);
class TPaintListLock {
public:
    explicit TPaintListLock(TWinControl* control) : Control(control) { LockPaintList(control); }
    TPaintListLock(const TPaintListLock&) = delete;
    TPaintListLock& operator=(const TPaintListLock&) = delete;
    ~TPaintListLock() {
        if (Control) UnlockPaintList(Control);
    }

private:
    const TWeakRef<TWinControl> Control;
};

// ---- Painting
// Handles WM_PAINT of a window. With a device context in WParam it paints there, whatever is invalid.
void PaintBufferedWindow(TWinControl* control, TMessage& message);
// A windowless control alone, its corner at (X, Y).
void PaintControlToDIB(TControl* control, TDIB& dib, int x, int y);
// What the control's root shows, with the control's corner at (X, Y) and the windows of their own inside it; only
// inside the bitmap's clip rectangle.
void PaintWinControlToDIB(TControl* control, TDIB& dib, int x, int y);

void FillPlainRect(HDC dc, const TRect& rect, TColor color);

// ---- Scrolling
enum TScrollFlags : int {
    sfKeepUpdates = 1,  // what waits for painting moves along
    sfInvalidate = 2,   // paints the area anew instead of moving its pixels
    sfWholeRect = 4,    // also where other controls lie above
};
// The child is the windowless one that fills the area, if it isn't the control's own.
void ScrollControlArea(TWinControl* control, TRect rect, int dx, int dy, int flags, const TControl* child = nullptr);
// Moves the children that scroll (not aligned, no qfNoScroll). Flags are those of SetWindowPos.
void ScrollChildren(TWinControl* control, int dx, int dy, unsigned flags);
