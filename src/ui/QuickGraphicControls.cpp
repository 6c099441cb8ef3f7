/*
 * Keeps a windowless control's place, hot area and look in step with the window it lies on, and
 * draws it into a device context on request. A change of bounds invalidates the old place, stores
 * the new one, marks the parent's paint list stale and invalidates again. The hot area follows
 * from size and margins and is recalculated after moves, aligning and margin changes. Dispatch
 * answers what quick controls treat differently and leaves the rest to TControl, in some cases
 * calling it first because the follow-up needs its result.
 */
#include "core/Rects.h"
#include "graphics/DIBmp.h"
#include "ui/QuickControls.h"
#include "vcl/Application.h"

static const TControl* contextMenuControl;  // had the last press of the right button; only to compare with

TQuickGraphicControl::TQuickGraphicControl() : TQuickControl(*this, qfSolid | qfTouchTarget) {}

void TQuickGraphicControl::Loaded() {
    TControl::Loaded();
    LoadQuickFont();
}

void TQuickGraphicControl::Shutdown() {
    ShutdownQuick();
    // A later control could get the same address and would then pass for the one that was pressed.
    if (contextMenuControl == this) contextMenuControl = nullptr;
    TControl::Shutdown();
}

void TQuickGraphicControl::SetQuickFlags(int flags) {
    const bool hadMargins = HotMargins();
    TQuickControl::SetQuickFlags(flags);
    ControlStyle.Put(csNoStdEvents, !Solid());
    if (hadMargins != HotMargins()) UpdateClientArea();
}

// ---- Place

void TQuickGraphicControl::UpdateClientArea() {
    const TRect m = HotMargins() ? Margins() : TRect{};
    // With margins of 2 and a size of 100 by 20 this gives {-2, -2, 102, 22}; without hot margins
    // it is the plain client rectangle.
    HotClientRect = {-m.Left, -m.Top, Width() + m.Right, Height() + m.Bottom};
}

void TQuickGraphicControl::SetBounds(int left, int top, int width, int height) {
    if (left == Left() && top == Top() && width == Width() && height == Height()) return;
    // The message and the aligning below can run code that destroys this control, so members are
    // touched afterwards only if the reference still holds.
    const TWeakRef self(this);
    // Has to come before the bounds change, because the area is worked out from the current Left
    // and Top.
    if (Visible()) InvalidateQuickControl(this);
    UpdateBoundsRect({left, top, left + width, top + height});
    Perform(WM_WINDOWPOSCHANGED);
    RequestAlign();
    if (!self) return;
    if (Parent()) {
        ResetPaintList(Parent());
        if (Visible()) InvalidateQuickControl(this);
    }
    if (!IsLoading()) Resize();
}

void TQuickGraphicControl::SetZOrder(bool topMost) {
    TControl::SetZOrder(topMost);
    ResetParentPaintList(this);
}

void TQuickGraphicControl::RequestAlign() {
    TControl::RequestAlign();
    UpdateClientArea();
}

void TQuickGraphicControl::ChangeScale(int m, int d) {
    if (m == d) return TControl::ChangeScale(m, d);
    ScaleQuickFont(m, d);
    // Right and bottom are scaled as distances from the control's edges. With a width of 100, a
    // right side of 104 and a scale of 3/2, the 4 becomes 6, and a new width of 150 gives 156.
    const TRect hot = {MulDiv(HotClientRect.Left, m, d), MulDiv(HotClientRect.Top, m, d),
                       MulDiv(HotClientRect.Right - Width(), m, d), MulDiv(HotClientRect.Bottom - Height(), m, d)};
    TControl::ChangeScale(m, d);
    // Set last, since any call of UpdateClientArea on the way derives the rectangle from Margins()
    // again.
    HotClientRect = {hot.Left, hot.Top, Width() + hot.Right, Height() + hot.Bottom};
}

// ---- Painting

void TQuickGraphicControl::Invalidate() {
    InvalidateRect(GetRect_Outside());
}

void TQuickGraphicControl::InvalidateRect(TRect rect) {
    if (!Parent()) return;
    // Clipped in the control's own coordinates first; only then is it moved into those of the
    // parent, which the paint list uses.
    ClipRectTo(rect, GetRect_Outside());
    OffsetRectBy(rect, Left(), Top());
    InvalidateInBufferRoot(Parent(), this, rect);
}

void TQuickGraphicControl::InvalidateControl(bool, bool) {
    InvalidateQuickControl(this);
}

void TQuickGraphicControl::PaintOn(HDC dc) {
    TRect clip;
    if (FPaintAlpha <= 0 || GetClipBox(dc, &AsRECT(clip)) <= NULLREGION) return;
    ClipRectTo(clip, {0, 0, Width(), Height()});
    if (IsRectEmptyEx(clip)) return;
    const TScratchDIB buffer(clip.Width(), clip.Height());
    const TRect all = {0, 0, clip.Width(), clip.Height()};
    if (Transparent() || FPaintAlpha < 256) {
        const HDC below = buffer->GetDC();
        SelectClipRgn(below, nullptr);
        // Lets the parent draw in its own coordinates: with Left 30 and clip.Left 5, its x of 35
        // lands on pixel 0 of the buffer.
        SetWindowOrgEx(below, Left() + clip.Left, Top() + clip.Top, nullptr);
        const TRect behind = {Left() + clip.Left, Top() + clip.Top, Left() + clip.Right, Top() + clip.Bottom};
        FillPlainRect(below, behind, Parent()->GetBackColor());
        Parent()->PaintWindow(below);
        SetWindowOrgEx(below, 0, 0, nullptr);
        // GDI may still hold drawing calls back, and the control is about to work on the same
        // pixels directly.
        GdiFlush();
    }
    PaintControlToDIB(this, *buffer, -clip.Left, -clip.Top);
    buffer->DrawToDC(dc, clip.Left, clip.Top, all);
}

// ---- Messages

static void SetCursorNow(TControl* control) {
    const TControl* const captured = GetCaptureControl();
    if (captured ? captured == control : FindControlAtCursor() == control)
        SetCursor(Screen->Cursors(control->Cursor()));
}

void TQuickGraphicControl::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_PAINT:
            if (message.WParam && !IsDestroying()) PaintOn(reinterpret_cast<HDC>(message.WParam));
            return;
        case WM_WINDOWPOSCHANGED:
            TControl::Dispatch(message);
            UpdateClientArea();
            return;
        case WM_RBUTTONDOWN:
            // A press that Windows made from a touch isn't remembered, so it doesn't entitle the
            // control to a context menu below.
            if (!IsEmulatedTouchMouse(this, KeysToShiftState(message.WParam))) contextMenuControl = this;
            break;
        case WM_CONTEXTMENU:
            if (contextMenuControl == this) break;
            // Reported as handled, without reaching TControl, when the last right press went
            // elsewhere.
            message.Result = 1;
            return;
        case CM_HITTEST:
            message.Result = Solid() ? HTCLIENT : HTNOWHERE;
            return;
        case CM_VISIBLECHANGED:
            ResetParentPaintList(this);
            break;
        case CM_CURSORCHANGED:
            SetCursorNow(this);
            return;
        case CM_PARENTFONTCHANGED:
            TControl::Dispatch(message);
            if (!IsLoading()) InheritQuickFont();
            return;
        case CM_DESIGNHITTEST:
            // Only the part below the top quarter is hit: at a height of 40, Y must be at least
            // 11.
            message.Result = HasQuickFlag(qfDesignHit) && message.Y() > Height() / 4;
            return;
        case CM_PARENTTABLETOPTIONSCHANGED:
            TControl::Dispatch(message);
            DropFlickGestures(*this);
            return;
    }
    TControl::Dispatch(message);
}
