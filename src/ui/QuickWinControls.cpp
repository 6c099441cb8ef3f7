/*
 * Ties a control that has its own window to the quick painting system. Changes of place, order,
 * alignment or visibility reset the paint list, and mostly invalidate the affected area as well.
 * Painting goes through the buffer root: invalidation and Update are directed to it, and
 * PaintWindow lends a device context to the canvas for the length of one Paint. Window settings
 * that depend on the quick flags are applied both when the flags change and when the window is
 * created. The derived classes add buffered painting, hit testing for mouse and touch, and dropped
 * files.
 */
#include "vcl/Windows.h"

#include <shellapi.h>

#include <algorithm>
#include <climits>

#include "core/Rects.h"
#include "ui/QuickControls.h"
#include "ui/TouchHitTest.h"
#include "vcl/Forms.h"

TQuickWinControl::TQuickWinControl() : TQuickControl(*this, qfSolid) {}

void TQuickWinControl::Loaded() {
    TWinControl::Loaded();
    LoadQuickFont();
}

void TQuickWinControl::Shutdown() {
    ShutdownQuick();
    TWinControl::Shutdown();
}

// ---- The window

void TQuickWinControl::SetQuickFlags(int flags) {
    TQuickControl::SetQuickFlags(flags);
    // The flags decide about clipping and touch. Without a window this does nothing, and CreateWnd
    // makes up for it.
    UpdateWindowStyle();
}

void TQuickWinControl::CreateWnd() {
    TWinControl::CreateWnd();
    UpdateWindowStyle();
}

void TQuickWinControl::UpdateWindowStyle() {
    if (HandleAllocated())
        ConfigureQuickWindow(WindowHandle(), QuickFlags(),
                             ControlStyle.Has(csAcceptsControls) || HasQuickFlag(qfTouchTarget));
}

void ConfigureQuickWindow(HWND window, int quickFlags, bool takesTouch) {
    // A buffer root paints what its children show, so they mustn't be cut out of it.
    const LONG_PTR style = GetWindowLongPtrW(window, GWL_STYLE);
    const LONG_PTR wanted = quickFlags & qfBufferRoot ? style & ~LONG_PTR(WS_CLIPCHILDREN) : style | WS_CLIPCHILDREN;
    if (style != wanted) SetWindowLongPtrW(window, GWL_STYLE, wanted);
    if (takesTouch) RegisterTouchHitTesting(window);
}

// ---- Place

void TQuickWinControl::SetBounds(int left, int top, int width, int height) {
    if (left == Left() && top == Top() && width == Width() && height == Height()) return;
    if (!HandleAllocated() || IsIconic(WindowHandle())) return TWinControl::SetBounds(left, top, width, height);
    // SetWindowPos and the alignment send messages, and a handler may free this control. It is
    // checked after both, before any member is touched.
    const TWeakRef self(this);
    // Marks the old place while the control still has its old bounds; the call at the end marks
    // the new one.
    if (Visible()) InvalidateQuickControl(this);
    unsigned flags = SWP_NOZORDER | SWP_NOACTIVATE;
    // A transparent control has its surroundings in its pixels, and copying them would carry the
    // old background to the new place.
    if (Transparent()) flags |= SWP_NOCOPYBITS;
    if (width == Width() && height == Height()) flags |= SWP_NOSIZE;
    SetWindowPos(WindowHandle(), nullptr, left, top, width, height, flags);
    if (!self) return;
    UpdateBoundsRect({left, top, left + width, top + height});
    RequestAlign();
    if (!self) return;
    ResetPaintList(this);
    if (Visible()) InvalidateQuickControl(this);
}

void TQuickWinControl::SetZOrder(bool topMost) {
    TWinControl::SetZOrder(topMost);
    ResetPaintList(this);
    InvalidateQuickControl(this);
}

void TQuickWinControl::AlignControls(TControl* control, TRect& rect) {
    const TWeakRef self(this);
    // The paint list stays locked while the children are placed, and is reset once when the lock
    // is off.
    ++QuickCanvas().PaintList.LockCount;
    TWinControl::AlignControls(control, rect);
    // If aligning freed the control, its canvas is gone too, and the count with it.
    if (!self) return;
    --QuickCanvas().PaintList.LockCount;
    ResetPaintList(this);
}

static void Include(TRect& all, const TControl& control) {
    TRect r = control.BoundsRect();
    if (control.AlignWithMargins()) {
        const TRect& m = control.Margins();
        // Margins widen the box: 10, 10, 50, 30 with margins of 3 counts as 7, 7, 53, 33.
        r = {r.Left - m.Left, r.Top - m.Top, r.Right + m.Right, r.Bottom + m.Bottom};
    }
    all = {std::min(all.Left, r.Left), std::min(all.Top, r.Top), std::max(all.Right, r.Right),
           std::max(all.Bottom, r.Bottom)};
}

TRect TQuickWinControl::GetChildrenBounds(bool fromZero) {
    // The box starts inside out, so that the first child replaces every side, and it stays so when
    // no child counts. With fromZero, right and bottom are at least 0: a single child from -80 to
    // -20 gives a right side of 0 instead of -20.
    const int low = fromZero ? 0 : INT_MIN + 1;
    TRect all = {INT_MAX, INT_MAX, low, low};
    for (int i = 0; i < ControlCount(); i++)
        if (Controls(i)->Visible() && !(GetControlQuickFlags(Controls(i)) & qfNoScroll)) Include(all, *Controls(i));
    return all;
}

// Unlike GetChildrenBounds, this also counts hidden children and those with qfNoScroll. Without
// children the result is inside out.
TRect GetChildrenMarginBounds(const TWinControl* control) {
    TRect all = {INT_MAX, INT_MAX, INT_MIN + 1, INT_MIN + 1};
    for (int i = 0; i < control->ControlCount(); i++) Include(all, *control->Controls(i));
    return all;
}

void TQuickWinControl::ChangeScale(int m, int d) {
    ScaleQuickFont(m, d);
    TWinControl::ChangeScale(m, d);
}

void TQuickWinControl::KillFocusToForm() {
    if (!Focused()) return;
    if (TForm* form = GetParentForm(this, false))
        form->FocusControl(nullptr);
    else
        ::SetFocus(nullptr);
}

// ---- Painting

void TQuickWinControl::Invalidate() {
    InvalidateWinRect(this, GetRect_Outside());
}

void TQuickWinControl::InvalidateOutside(const TRect* rect) {
    if (!HandleAllocated()) return;
    TRect r = GetRect_Outside();
    if (rect) ClipRectTo(r, *rect);
    InvalidateInBufferRoot(this, this, r);
}

void TQuickWinControl::Update() {
    TWinControl* const root = FindBufferRoot(this);
    // The inherited method is named outright here, as root->Update() would call this one again
    // without end.
    if (root == this)
        TWinControl::Update();
    else
        root->Update();
}

// ---- Messages

void TQuickWinControl::Dispatch(TMessage& message) {
    if (HandleWindowMessage(message)) return;
    switch (message.Msg) {
        case CM_PARENTFONTCHANGED:
            TWinControl::Dispatch(message);
            // While loading, the font is left alone; Loaded sees to it at the end.
            if (!IsLoading()) InheritQuickFont();
            return;
        case CM_VISIBLECHANGED: {
            const TWeakRef self(this);
            TWinControl::Dispatch(message);
            if (!self) return;
            // The parent's list is reset, since a control that appears or vanishes changes what
            // can be seen of the others there.
            ResetParentPaintList(this);
            InvalidateQuickControl(this);
            return;
        }
        case CM_PARENTTABLETOPTIONSCHANGED:
            TWinControl::Dispatch(message);
            DropFlickGestures(*this);
            return;
    }
    TWinControl::Dispatch(message);
}

// ---- TQuickCustomControl

void TQuickCustomControl::PaintWindow(HDC dc) {
    if (HasQuickFlag(qfNoOwnPaint)) return;
    // The canvas only borrows the device context, and gives it up after Paint because it belongs
    // to the caller.
    QuickCanvas().SetHandle(dc);
    Paint();
    QuickCanvas().SetHandle(nullptr);
}

void TQuickCustomControl::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_PAINT:
            PaintBufferedWindow(this, message);
            return;
        case WM_NCHITTEST:
            // HTTRANSPARENT passes the mouse on to a window of the same thread that lies beneath.
            message.Result = Solid() ? HTCLIENT : HTTRANSPARENT;
            return;
        case WM_TOUCHHITTESTING: {
            TTouchProximity nearest(message.LParam);
            const TPoint origin = GetClientOrigin();
            // The control's own area is offered before its children. Take lets a later candidate
            // win a tie, so a child beats the control it lies on.
            if (Solid() && HasQuickFlag(qfTouchTarget)) nearest.Take({0, 0, Width(), Height()}, origin);
            nearest.TakeChildren(*this);
            message.Result = nearest.Answer();
            return;
        }
    }
    TQuickWinControl::Dispatch(message);
}

// ---- TExtraQuickCustomControl

void TExtraQuickCustomControl::SetOnDropFiles(const TDropFilesEvent& handler) {
    // Tells an existing window at once whether it accepts files, and an empty handler turns that
    // off. For a window created later, CreateWnd does it.
    FOnDropFiles = handler;
    if (HandleAllocated()) DragAcceptFiles(WindowHandle(), bool(handler));
}

void TExtraQuickCustomControl::CreateWnd() {
    TQuickCustomControl::CreateWnd();
    if (FOnDropFiles) DragAcceptFiles(WindowHandle(), TRUE);
}

void TExtraQuickCustomControl::DropFiles(void* dropHandle) {
    const auto drop = static_cast<HDROP>(dropHandle);
    // Frees the drop handle on every way out: no files, no handler, or an exception from the
    // handler.
    struct TFinish {
        ~TFinish() { DragFinish(Drop); }
        const HDROP Drop;
    } const finish{drop};
    const UINT count = DragQueryFileW(drop, UINT(-1), nullptr, 0);
    if (count == 0 || !FOnDropFiles) return;
    TStringList files;
    for (UINT i = 0; i < count; i++) {
        // The first call returns the length without the closing zero, the second needs room for
        // it: a name of 8 characters is read with a size of 9.
        String name(DragQueryFileW(drop, i, nullptr, 0), 0);
        DragQueryFileW(drop, i, name.data(), UINT(name.size()) + 1);
        files.Add(name);
    }
    TPoint point;
    DragQueryPoint(drop, &AsPOINT(point));
    FOnDropFiles(files, point);
}

void TExtraQuickCustomControl::Dispatch(TMessage& message) {
    if (message.Msg != WM_DROPFILES) return TQuickCustomControl::Dispatch(message);
    DropFiles(reinterpret_cast<void*>(message.WParam));
    message.Result = 0;
}
