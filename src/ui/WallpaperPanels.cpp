#include "ui/WallpaperPanels.h"

#include <utility>

#include "core/Rects.h"
#include "vcl/Application.h"
#include "vcl/HeldKeys.h"

// ---- TWPControl

TWPControl::TWPControl() {
    ControlStyle += csAcceptsControls;
    Tiler.Bitmap = &FWallPaper;
    Tiler.Owner = this;
}

void TWPControl::Init() {
    TExtraQuickCustomControl::Init();
    FWallPaper.OnChange = Bind<&TWPControl::WallPaperChanged>(this);
    SetParentShowHint(false);
    SetShowHint(true);
}

void TWPControl::SetBorder(const TRect& border) {
    Tiler.Border = border;
    Invalidate();
}

void TWPControl::SetWindowBorder(const TRect& border) {
    FWindowBorder = border;
    Tiler.Offset = {-border.Left, -border.Top};
}

void TWPControl::CreateParams(TCreateParams& params) {
    TExtraQuickCustomControl::CreateParams(params);
    params.ClassStyle &= ~UINT(CS_HREDRAW | CS_VREDRAW);
}

void TWPControl::Paint() {
    if (OnPaint)
        OnPaint(this);
    else if (QuickCanvas().DIB)
        Tiler.PaintToDIB(*QuickCanvas().DIB, Width(), Height(), FillAlpha);
    else
        Tiler.PaintToDC(QuickCanvas().Handle(), Width(), Height());
}

void TWPControl::ChangeScale(int m, int d) {
    if (m != d && !FWallPaper.GetEmpty()) FWallPaper.SetDPI(Metrics().PPI);
    ScaleRect(Tiler.Border, m, d);
    Tiler.Offset = {m * Tiler.Offset.X / d, m * Tiler.Offset.Y / d};
    TExtraQuickCustomControl::ChangeScale(m, d);
}

// Forms that touch the right or the bottom edge stay there; sizable ones that touch the other edge may grow instead.
static void FollowEdges(TWinControl& child, ISnappingForm& form, TPoint oldSize, TPoint newSize) {
    const TRect bounds = child.BoundsRect();
    const bool isSizable = form.CanFollowBySize();
    const bool sizesH = isSizable && form.FollowOptions().Has(wpSnapHResize);
    const bool sizesV = isSizable && form.FollowOptions().Has(wpSnapVResize);
    TRect r = bounds;
    if (bounds.Left == 0 && sizesH) {
        r.Right += newSize.X - oldSize.X;
    } else if (bounds.Right == oldSize.X) {
        if (sizesH) {
            r.Right = newSize.X;
            form.SnapBounds(WMSZ_LEFT, r);
        }
        OffsetRectBy(r, newSize.X - r.Right, 0);
    }
    if (bounds.Top == 0 && sizesV) {
        r.Bottom += newSize.Y - oldSize.Y;
    } else if (bounds.Bottom == oldSize.Y) {
        if (sizesV) {
            r.Bottom = newSize.Y;
            form.SnapBounds(WMSZ_TOP, r);
        }
        OffsetRectBy(r, 0, newSize.Y - r.Bottom);
    }
    if (r == bounds) return;
    int width = r.Width(), height = r.Height();
    form.FitSize(width, height);
    child.SetBounds(r.Left, r.Top, width, height);
}

void TWPControl::SnapChildrenTo(int width, int height) {
    struct TUnlock {
        ~TUnlock() {
            if (IsLocked) LockWindowUpdate(nullptr);
        }
        bool IsLocked = false;
    } lock;
    const TPoint oldSize = {Width(), Height()};
    const std::vector<TWinControl*> children = WinControls();
    const TWeakRef self(this);
    for (auto it = children.rbegin(); it != children.rend() && self; ++it) {
        auto* const form = dynamic_cast<ISnappingForm*>(*it);
        if (!form || (*it)->Parent() != this || (*it)->Align() != alNone || !form->CanFollowPanel()) continue;
        if (!lock.IsLocked && form->FollowOptions().Has(wpNoFlickerSizing))
            lock.IsLocked = LockWindowUpdate(WindowHandle());
        FollowEdges(**it, *form, oldSize, {width, height});
    }
}

void TWPControl::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_ERASEBKGND:
            message.Result = 1;
            return;
        case WM_NCCALCSIZE: {
            TRect& r = *reinterpret_cast<TRect*>(message.LParam);
            const TRect& b = FWindowBorder;
            r = {r.Left + b.Left, r.Top + b.Top, r.Right - b.Right, r.Bottom - b.Bottom};
            message.Result = 0;
            return;
        }
        case WM_NCPAINT:
            if (FWindowBorder != TRect{})
                PaintWallpaperFrame(*this, reinterpret_cast<HRGN>(message.WParam), Tiler, 1, Color());
            message.Result = 0;
            return;
        case WM_MOVE: {
            const TWeakRef self(this);
            TExtraQuickCustomControl::Dispatch(message);
            if (self && OnMove) OnMove(this);
            return;
        }
        case WM_WINDOWPOSCHANGING: {
            const TWeakRef self(this);
            TExtraQuickCustomControl::Dispatch(message);
            const auto& pos = *reinterpret_cast<const WINDOWPOS*>(message.LParam);
            if (self && Options.Has(wpSnapChildren) && !(pos.flags & SWP_NOSIZE) &&
                (pos.cx != Width() || pos.cy != Height()))
                SnapChildrenTo(pos.cx, pos.cy);
            return;
        }
    }
    TExtraQuickCustomControl::Dispatch(message);
}

// ---- TWPControlForm

void TWPControlForm::Init() {
    TWPControl::Init();
    SetBufferRoot(this, true);
}

// The focus stays in the host's window: in one that isn't seen it would take the user's keys.
void TWPControlForm::AttachToWindow(HWND window, TWinControl* control) {
    const HWND own = WindowHandle(), focus = GetFocus();
    const bool hasFocus = own && focus && (focus == own || IsChild(own, focus));
    HadFocus = hasFocus || Application->ModalLevel() > 0;  // a dialog would have given it back
    const HWND host = hasFocus ? GetAncestor(own, GA_PARENT) : nullptr;
    SetParent(nullptr);
    SetParentWindow(control ? control->Handle() : window);
    if (host) ::SetFocus(host);
}

void TWPControlForm::ShowInWindow(HWND window) {
    if (!window) Hide();
    SetParent(nullptr);
    SetParentWindow(window);
    if (!window) return;
    Show();
    if (std::exchange(HadFocus, false) && GetFocus() == window) ::SetFocus(Handle());
}

// The host's window gets a key that nobody here has used in place of the default procedure: that one turns to the main
// window for Alt and Alt+F4, as the host's own would do once more.
void TWPControlForm::DefaultHandler(TMessage& message) {
    const bool isKey = message.Msg == WM_KEYDOWN || message.Msg == WM_KEYUP || message.Msg == WM_SYSKEYDOWN ||
                       message.Msg == WM_SYSKEYUP;
    const HWND host = isKey && HandleAllocated() ? GetAncestor(WindowHandle(), GA_PARENT) : nullptr;
    if (!host)
        TWPControl::DefaultHandler(message);
    else if (!IsKeyKept(message.WParam))
        message.Result = SendMessageW(host, message.Msg, message.WParam, message.LParam);
}

// Swallowed while some window holds the mouse: a drag isn't to be disturbed.
static bool IsMouseHeld() {
    return GetCapture() != nullptr;
}

void TWPControlForm::WheelToHovered(TMessage& message) {
    if (message.Result || IsForwardingWheel) return;
    if (!IsMouseHeld()) {
        const TWeakRef self(this);
        {
            struct TForwarding {
                ~TForwarding() {
                    if (Panel) Panel->IsForwardingWheel = false;
                }
                const TWeakRef<TWPControlForm>& Panel;
            } const forwarding{self};
            IsForwardingWheel = true;
            ForwardMouseToDragTarget(this, message, true);
        }
        if (!self) return;
        if (!message.Result)
            DoMouseWheel(TShiftState::FromBits(LOWORD(message.WParam)), message.WheelDelta(),
                         {message.X(), message.Y()});
    }
    message.Result = 1;
}

void TWPControlForm::MouseWheelHandler(TMessage& message) {
    if (message.Result) return;
    if (!IsMouseHeld()) {
        const TWeakRef self(this);
        ForwardMouseToDragTarget(this, message, false);
        if (self && !message.Result) TWPControl::MouseWheelHandler(message);
    }
    message.Result = 1;
}

void TWPControlForm::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case CN_KEYDOWN:
        case CN_SYSKEYDOWN:
        case CN_KEYUP: {
            const WPARAM key = message.WParam;  // whoever takes it leaves 0 in its place
            TWPControl::Dispatch(message);
            if (self && !message.Result)
                message.Result = message.Msg == CN_KEYUP ? DoKeyUp(message) : DoKeyDown(message);
            if (message.Result) return;
            if (!WasKeyDown(message.LParam)) KeepKey(key, false);
            message.Result = IsKeyKept(key);
            return;
        }
        case CM_MOUSEWHEEL:
            WheelToHovered(message);
            return;
    }
    TWPControl::Dispatch(message);
}
