#include "ui/forms/CustomForms.h"

#include <algorithm>

#include "core/Rects.h"
#include "core/WinTools.h"
#include "ui/TouchHitTest.h"

constexpr UINT WM_ENDSIZINGLOCK = WM_USER + 364;

TCustomWPForm::TCustomWPForm() : TQuickControl(*this, qfSolid) {}

void TCustomWPForm::Init() {
    TForm::Init();
    ControlStyle += csOpaque;
    SetBorderStyle(TFormBorderStyle::None);
    SetBufferRoot(this, true);
    Touch().InteractiveGestures = {igPressAndTap};
    Touch().InteractiveGestureOptions = {igoParentPassthrough};
    SnapBuffer = 8;
}

void TCustomWPForm::Loaded() {
    TForm::Loaded();
    LoadQuickFont();
}

void TCustomWPForm::Shutdown() {
    ShutdownQuick();
    InvalidateBehind();
    TForm::Shutdown();
}

// ---- The window

void TCustomWPForm::SetQuickFlags(int flags) {
    TQuickControl::SetQuickFlags(flags);
    UpdateWindowStyle();
}

void TCustomWPForm::CreateWindowHandle(const TCreateParams& params) {
    TForm::CreateWindowHandle(params);
    UpdateWindowStyle();
}

void TCustomWPForm::UpdateWindowStyle() {
    if (!HandleAllocated()) return;
    const LONG_PTR style = GetWindowLongPtrW(WindowHandle(), GWL_EXSTYLE);
    const LONG_PTR wanted = Solid() ? style & ~LONG_PTR(WS_EX_TRANSPARENT) : style | WS_EX_TRANSPARENT;
    if (style != wanted) SetWindowLongPtrW(WindowHandle(), GWL_EXSTYLE, wanted);
    ConfigureQuickWindow(WindowHandle(), QuickFlags(), true);
}

void TCustomWPForm::UpdateFrame() {
    if (HandleAllocated())
        SetWindowPos(WindowHandle(), nullptr, 0, 0, 0, 0,
                     SWP_FRAMECHANGED | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void TCustomWPForm::SetZOrder(bool topMost) {
    if (Parent()) {
        TForm::SetZOrder(topMost);
        ResetParentPaintList(this);
    } else if (HandleAllocated()) {
        SetWindowPos(WindowHandle(), topMost ? HWND_TOP : HWND_BOTTOM, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | (FShowNoActivate ? SWP_NOACTIVATE : 0));
    }
}

void TCustomWPForm::AlignControls(TControl* control, TRect& rect) {
    const TWeakRef self(this);
    TForm::AlignControls(control, rect);
    if (self) ResetPaintList(this);
}

void TCustomWPForm::Invalidate() {
    InvalidateAll();
}

void TCustomWPForm::InvalidateClipped(TRect rect) {
    ClipRectTo(rect, GetRect_Outside());
    InvalidateInBufferRoot(this, this, rect);
}

void TCustomWPForm::InvalidateAll() {
    InvalidateClipped(GetRect_Outside());
}

// What the parent shows here comes from the buffer of a window further up, of which Windows doesn't know.
void TCustomWPForm::InvalidateBehind() {
    if (!Parent() || !Parent()->HandleAllocated()) return;
    ResetPaintList(Parent());
    TPoint offset;
    const TWinControl* const root = FindBufferRoot(Parent(), offset);
    TRect r = BoundsRect();
    OffsetRectBy(r, offset.X, offset.Y);
    if (root->HandleAllocated())
        RedrawWindow(root->WindowHandle(), &AsRECT(r), nullptr, RDW_INVALIDATE | RDW_NOCHILDREN);
}

// ---- Frame

void TCustomWPForm::SelectNCBorder(bool useNormal) {
    UseNormalBorder = useNormal;
    FNCBorder = useNormal ? FWindowBorder : MaximizedBorder;
}

void TCustomWPForm::SetWindowBorder(const TRect& border) {
    HandleNeeded();  // only a window knows what lies inside its frame
    const TRect old = GetClientRect();
    FWindowBorder = border;
    SelectNCBorder(UseNormalBorder);
    UpdateFrame();
    if (IsScaling) return;
    if (GetMaximized()) {
        // With this, Windows puts the maximized frame just outside of the screen.
        WINDOWPLACEMENT placement{};
        placement.length = sizeof placement;
        if (!HandleAllocated() || !GetWindowPlacement(WindowHandle(), &placement)) return;
        placement.ptMaxPosition = {1 - GetSystemMetrics(SM_CXFRAME), 1 - GetSystemMetrics(SM_CYFRAME)};
        placement.showCmd = Showing() ? SW_SHOWMAXIMIZED : SW_HIDE;
        SetWindowPlacement(WindowHandle(), &placement);
        return;
    }
    const TRect now = GetClientRect();
    const int dw = old.Width() - now.Width(), dh = old.Height() - now.Height();
    SetBounds(Left() - dw / 2, Top() - dh / 2, Width() + dw, Height() + dh);
}

// ---- Limits

void TCustomWPForm::SetMinMax(const TRect& minMax) {
    const int most = Metrics().Scale(8192);
    FMinMax = {minMax.Left, minMax.Top, std::min(minMax.Right, most), std::min(minMax.Bottom, most)};
    CaptionSize = {minMax.Left, minMax.Top};
}

void TCustomWPForm::SetSizingSnap(TPoint snap) {
    FSizingSnap = {std::max(snap.X, 1), std::max(snap.Y, 1)};
}

void TCustomWPForm::SetMinMaxAndSnap(const TRect& minMax, TPoint snap) {
    if (minMax == FMinMax && snap == FSizingSnap) return;
    SetMinMax(minMax);
    SetSizingSnap(snap);
    ApplySizeLimits();
}

void TCustomWPForm::ApplySizeLimits() {
    const TBounds b = GetNormalInnerBounds();
    SetNormalInnerBounds(b.Left, b.Top, SnapInnerWidth(b.Width), SnapInnerHeight(b.Height));
}

static int SnapLength(int length, int least, int most, int grid) {
    return std::min(std::max(length - (length - least) % grid, least), most);
}
int TCustomWPForm::SnapInnerWidth(int width) const {
    return SnapLength(width, FMinMax.Left, FMinMax.Right, FSizingSnap.X);
}
int TCustomWPForm::SnapInnerHeight(int height) const {
    return SnapLength(height, FMinMax.Top, FMinMax.Bottom, FSizingSnap.Y);
}

void TCustomWPForm::SetResizable() {
    const int most = Metrics().Scale(8192);
    SetMinMax({0, 0, most, most});
}

void TCustomWPForm::FixSizeToCurrent() {
    const TRect inner = GetInnerRect();
    FMinMax = {inner.Width(), inner.Height(), inner.Width(), inner.Height()};
}

bool TCustomWPForm::IsSizable() const {
    return !GetMaximized() && (FMinMax.Left != FMinMax.Right || FMinMax.Top != FMinMax.Bottom);
}

void TCustomWPForm::LimitSize(int& width, int& height) const {
    if (FMinMax.Left == FMinMax.Right && FMinMax.Top == FMinMax.Bottom) return;
    const int w = FrameWidth(), h = FrameHeight();
    width = std::min(std::max(width, w + CaptionSize.X), w + FMinMax.Right);
    height = std::min(std::max(height, h + CaptionSize.Y), h + FMinMax.Bottom);
}

bool TCustomWPForm::CanResize(int& width, int& height) {
    if (!TForm::CanResize(width, height)) return false;
    if (!IsScaling) LimitSize(width, height);  // else the limits are still those of the old scale
    return true;
}

void TCustomWPForm::FitSize(int& width, int& height) {
    width = SnapInnerWidth(width - FrameWidth()) + FrameWidth();
    height = SnapInnerHeight(height - FrameHeight()) + FrameHeight();
}

// ---- Bounds

TBounds TCustomWPForm::GetInnerBounds() {
    const TRect inner = GetInnerRect();
    return {Left() + FNCBorder.Left, Top() + FNCBorder.Top, inner.Width(), inner.Height()};
}

void TCustomWPForm::SetInnerBounds(int left, int top, int width, int height) {
    SetBounds(left == KeepPlace ? Left() : left - FNCBorder.Left, top == KeepPlace ? Top() : top - FNCBorder.Top,
              width + FrameWidth(), height + FrameHeight());
}

// What the window says about its state, maximized only.
static bool GetMaximizedPlacement(HWND window, WINDOWPLACEMENT& placement) {
    placement = {};
    placement.length = sizeof placement;
    return window && GetWindowPlacement(window, &placement) && placement.showCmd == SW_SHOWMAXIMIZED;
}

bool TCustomWPForm::IsPlacementMaximized() {
    WINDOWPLACEMENT placement;
    return GetMaximizedPlacement(WindowHandle(), placement);
}

TBounds TCustomWPForm::GetNormalInnerBounds() {
    WINDOWPLACEMENT placement;
    if (GetMaximizedPlacement(WindowHandle(), placement)) {
        const RECT& r = placement.rcNormalPosition;
        const TRect& b = FWindowBorder;
        return {int(r.left) + b.Left, int(r.top) + b.Top, int(r.right - r.left) - b.Left - b.Right,
                int(r.bottom - r.top) - b.Top - b.Bottom};
    }
    TBounds bounds = GetInnerBounds();
    if (GetCaptionized()) bounds.Width = RestoreSize.X, bounds.Height = RestoreSize.Y;
    return bounds;
}

void TCustomWPForm::SetNormalInnerBounds(int left, int top, int width, int height) {
    WINDOWPLACEMENT placement;
    if (GetMaximizedPlacement(WindowHandle(), placement)) {
        RECT& r = placement.rcNormalPosition;
        const TRect& b = FWindowBorder;
        if (left != KeepPlace) r.left = left - b.Left;
        if (top != KeepPlace) r.top = top - b.Top;
        r.right = r.left + b.Left + width + b.Right;
        r.bottom = r.top + b.Top + height + b.Bottom;
        placement.showCmd = Showing() ? SW_SHOWNA : SW_HIDE;
        SetWindowPlacement(WindowHandle(), &placement);
        return;
    }
    if (GetCaptionized()) {
        RestoreSize = {width, height};
        const TRect inner = GetInnerRect();
        width = inner.Width(), height = inner.Height();
    }
    SetInnerBounds(left, top, width, height);
}

TBounds TCustomWPForm::GetNormalBounds() {
    const TBounds b = GetNormalInnerBounds();
    const TRect& frame = IsPlacementMaximized() ? FWindowBorder : FNCBorder;
    return {b.Left - frame.Left, b.Top - frame.Top, b.Width + frame.Left + frame.Right,
            b.Height + frame.Top + frame.Bottom};
}

void TCustomWPForm::SetNormalBounds(int left, int top, int width, int height) {
    const TRect& frame = IsPlacementMaximized() ? FWindowBorder : FNCBorder;
    SetNormalInnerBounds(left == KeepPlace ? left : left + frame.Left, top == KeepPlace ? top : top + frame.Top,
                         width - frame.Left - frame.Right, height - frame.Top - frame.Bottom);
}

// ---- State

bool TCustomWPForm::GetCaptionized() {
    return CaptionSize.Y < FMinMax.Top && GetInnerRect().Height() <= CaptionSize.Y;
}

void TCustomWPForm::SaveRestoreSize() {
    if (GetCaptionized()) return;
    const TRect inner = GetInnerRect();
    RestoreSize = {inner.Width(), inner.Height()};
}

void TCustomWPForm::SetCaptionizedEx(bool value, bool keepRight) {
    if (value == GetCaptionized()) return;
    const TWeakRef self(this);
    SetMaximized(false);
    if (!self) return;
    if (value) SaveRestoreSize();
    const TPoint size = value ? CaptionSize : RestoreSize;
    const TBounds inner = GetInnerBounds();
    SetInnerBounds(keepRight ? inner.Left + inner.Width - size.X : KeepPlace, KeepPlace, size.X, size.Y);
}

void TCustomWPForm::SetMaximized(bool value) {
    if (value == GetMaximized()) return;
    const TWeakRef self(this);
    const TPoint restore = RestoreSize;
    const TWeakRef<TWinControl> parent(Visible() ? Parent() : nullptr);
    if (parent) DisableRedraw(parent);
    SetWindowState(value ? wsMaximized : wsNormal);
    if (self) RestoreSize = restore;
    if (parent) EnableRedraw(parent, RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
}

int TCustomWPForm::ShowCommand() {
    if (!FShowNoActivate) return TForm::ShowCommand();
    return WindowState() == wsNormal      ? SW_SHOWNOACTIVATE
           : WindowState() == wsMinimized ? SW_SHOWMINNOACTIVE
                                          : SW_SHOWMAXIMIZED;
}

void TCustomWPForm::ShowNoActivate() {
    FShowNoActivate = true;
    Show();
}

void TCustomWPForm::FocusIfParented() {
    if (!HasQuickFlag(qfKeepFocus) && Parent() && Visible()) SetFocus();
}

void TCustomWPForm::FocusSiblingOnHide() {
    if (!Parent()) return;
    const auto& siblings = Parent()->WinControls();
    const auto other = std::find_if(siblings.rbegin(), siblings.rend(),
                                    [this](TWinControl* control) { return control != this && control->Visible(); });
    if (other != siblings.rend()) ::SetFocus((*other)->Handle());
}

void DeactivateSiblings(TWinControl* parent, TCustomWPForm* except) {
    std::vector<TWeakRef<TCustomWPForm>> forms;
    for (TWinControl* control : parent->WinControls())
        if (auto* form = dynamic_cast<TCustomWPForm*>(control)) forms.emplace_back(form);
    for (const auto& form : forms) {
        if (!form || form == except || !form->Active()) continue;
        form->Perform(WM_NCACTIVATE, 0);
        if (form) form->Perform(WM_ACTIVATE, WA_INACTIVE);
        if (form) form->Deactivate();
    }
}

// ---- Scale

void TCustomWPForm::ChangeScale(int m, int d) {
    if (m == d) return;
    const TWeakRef self(this);
    const TRect place = BoundsRect();
    const TPoint caption = CaptionSize;
    const auto scale = [=](TPoint p) { return TPoint{m * p.X / d, m * p.Y / d}; };
    if (GetCaptionized()) RestoreSize = scale(RestoreSize);
    DisableAlign();
    IsScaling = true;
    ScaleQuickFont(m, d);
    TForm::ChangeScale(m, d);
    if (!self) return;
    if (!Parent()) SetBounds(place.Left, place.Top, Width(), Height());  // inside another one it moves along
    if (!self) return;
    TRect minMax = FMinMax, border = FWindowBorder;
    ScaleRect(minMax, m, d);
    ScaleRect(border, m, d);
    SetMinMax(minMax);
    CaptionSize = scale(caption);
    SetWindowBorder(border);
    if (!self) return;
    SnapBuffer = m * SnapBuffer / d;
    IsScaling = false;
    EnableAlign();
    if (self) SaveRestoreSize();
}

// ---- Messages

void TCustomWPForm::ShowingChanging(TMessage& message) {
    if (Showing() && UseNormalBorder && FWindowBorder != TRect{} && !Parent() && !ParentWindow()) FramePending = true;
    const bool stopsAnimation =
        BorderStyle() != TFormBorderStyle::None && Application->MainForm == this && GetMinimizeAnimation();
    if (stopsAnimation) SetMinimizeAnimation(false);
    TForm::Dispatch(message);
    if (stopsAnimation) SetMinimizeAnimation(true);
}

LRESULT TCustomWPForm::TouchHitTest(LPARAM input) {
    TTouchProximity nearest(input);
    const TPoint origin = GetClientOrigin();
    const TRect r = {0, 0, Width(), Height()};
    const TRect& b = FNCBorder;
    if (Solid() && HasQuickFlag(qfTouchTarget)) {
        nearest.Take(r, origin);
    } else if (IsSizable() && b != TRect{}) {
        if (FMinMax.Top != FMinMax.Bottom) {
            nearest.Take({r.Left, r.Top, r.Right, r.Top + b.Top}, origin);
            nearest.Take({r.Left, r.Bottom - b.Bottom, r.Right, r.Bottom}, origin);
        }
        if (FMinMax.Left != FMinMax.Right) {
            nearest.Take({r.Left, r.Top, r.Left + b.Left, r.Bottom}, origin);
            nearest.Take({r.Right - b.Right, r.Top, r.Right, r.Bottom}, origin);
        }
    }
    nearest.TakeChildren(*this);
    return nearest.Answer();
}

void TCustomWPForm::MouseWheelHandler(TMessage& message) {
    if (message.Result) return;
    const TWeakRef self(this);
    if (Options.Has(wpWheelOnCapture) || !GetCapture())
        ForwardMouseToDragTarget(this, message, true);
    else
        message.Result = 1;
    if (self && !message.Result) TForm::MouseWheelHandler(message);
}

void TCustomWPForm::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    if (HandleWindowMessage(message)) return;
    switch (message.Msg) {
        case WM_PAINT:
            PaintBufferedWindow(this, message);
            return;
        case WM_NCHITTEST:
            message.Result = FrameHitTest({message.X(), message.Y()});
            return;
        case WM_NCCALCSIZE:
            if (UseNormalBorder) {
                TRect& r = *reinterpret_cast<TRect*>(message.LParam);
                const TRect& b = FNCBorder;
                r = {r.Left + b.Left, r.Top + b.Top, r.Right - b.Right, r.Bottom - b.Bottom};
            }
            message.Result = 0;
            return;
        case WM_GETMINMAXINFO: {
            TForm::Dispatch(message);
            auto& info = *reinterpret_cast<MINMAXINFO*>(message.LParam);
            info.ptMinTrackSize = {FrameWidth() + CaptionSize.X, FrameHeight() + CaptionSize.Y};
            info.ptMaxTrackSize = {FrameWidth() + FMinMax.Right, FrameHeight() + FMinMax.Bottom};
            return;
        }
        case WM_SIZING: {
            TRect& r = *reinterpret_cast<TRect*>(message.LParam);
            SnapBounds(int(message.WParam), r);
            message.Result = TRUE;
            const bool isSized = r.Width() != Width() || r.Height() != Height();
            if (isSized && Options.Has(wpNoFlickerSizing) && Parent() && LockWindowUpdate(Parent()->Handle()))
                PostMessageW(WindowHandle(), WM_ENDSIZINGLOCK, 0, 0);
            return;
        }
        case WM_ENDSIZINGLOCK:
            LockWindowUpdate(nullptr);
            if (Parent()) Parent()->Update();
            return;
        case WM_WINDOWPOSCHANGING:
            PositionChanging(message);
            return;
        case WM_WINDOWPOSCHANGED:
            InvalidateBehind();
            TForm::Dispatch(message);  // now the size is known
            if (self && HandleAllocated() && !IsIconic(WindowHandle()) && !IsZoomed(WindowHandle())) SaveRestoreSize();
            return;
        case WM_SETCURSOR: {
            const bool isOwn = HWND(message.WParam) == WindowHandle();
            TForm::Dispatch(message);
            if (int16_t(LOWORD(message.LParam)) != HTERROR || (!isOwn && !Application->ModalLevel())) return;
            ::SetCursor(Screen->Cursors(crDefault));
            message.Result = 1;
            return;
        }
        case WM_TOUCHHITTESTING:
            message.Result = TouchHitTest(message.LParam);
            return;
        case CM_SHOWINGCHANGED:
            ShowingChanging(message);
            return;
    }
    TForm::Dispatch(message);
}
