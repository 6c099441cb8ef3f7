#include "ui/forms/VectorForms.h"

#include <algorithm>
#include <cmath>

#include "core/VistaUtil.h"
#include "ui/AnimClock.h"
#include "ui/forms/NewCaption.h"
#include "ui/InterfaceSettings.h"

// ---- The right click that cancels a dialog. Windows doesn't give its frame's clicks to a form that only has a
// message loop of its own, so a hook of the thread looks for them while a dialog is active.

static HHOOK rightClickHook = nullptr;
static const void* rightClickOwner = nullptr;  // the form that installed it; only to compare with

static LRESULT CALLBACK RightClickProc(int code, WPARAM message, LPARAM data) {
    if (code == HC_ACTION && message == WM_NCRBUTTONDOWN) {
        // Its own frame: the title bar of a file dialog above it is none of its business.
        const HWND clicked = reinterpret_cast<const MOUSEHOOKSTRUCT*>(data)->hwnd;
        auto* const form = dynamic_cast<TUnpaintedWPForm*>(FindControl(clicked));
        if (form && form->RightClickCancels && form->IsModal()) form->ModalResult = mrCancel;
    }
    return CallNextHookEx(rightClickHook, code, message, data);
}

void StopRightClickHook() {
    if (rightClickHook) UnhookWindowsHookEx(rightClickHook);
    rightClickHook = nullptr;
    rightClickOwner = nullptr;
}

static void StartRightClickHook(const void* owner) {
    if (!rightClickHook) rightClickHook = SetWindowsHookExW(WH_MOUSE, RightClickProc, nullptr, GetCurrentThreadId());
    rightClickOwner = owner;
}

// ---- TUnpaintedWPForm

int TUnpaintedWPForm::ShowModal() {
    if (FormStyle() == fsStayOnTop) SetFormStyle(fsNormal);
    return TCustomWPForm::ShowModal();
}

void TUnpaintedWPForm::SetFocus() {
    if (!Active() && HandleAllocated() && Parent()) ::SetFocus(WindowHandle());
    TCustomWPForm::SetFocus();
}

void TUnpaintedWPForm::GetTabOrderList(std::vector<TWinControl*>& list) {
    if (!Parent() || Screen->ActiveControl() != this) TCustomWPForm::GetTabOrderList(list);
}

void TUnpaintedWPForm::DoShow() {
    const TWeakRef self(this);
    TCustomWPForm::DoShow();
    if (!self || !Parent() || HasQuickFlag(qfKeepFocus)) return;
    FocusIfParented();
    if (!self) return;
    if (TForm* const form = GetParentForm(Parent(), false)) form->SetActiveControl(this);
}

void TUnpaintedWPForm::DoHide() {
    const TWeakRef self(this);
    TCustomWPForm::DoHide();
    if (self) FocusSiblingOnHide();
}

void TUnpaintedWPForm::Shutdown() {
    if (rightClickOwner == this) StopRightClickHook();
    CaptionBar = nullptr;
    TCustomWPForm::Shutdown();
}

void TUnpaintedWPForm::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case WM_MOUSEACTIVATE:
            if (!Active()) FocusIfParented();
            message.Result = MA_ACTIVATE;
            return;
        case CM_TEXTCHANGED:
            TCustomWPForm::Dispatch(message);
            if (self && CaptionBar) CaptionBar->SetCaption(Caption());
            return;
        case CM_ACTIVATE:
            TCustomWPForm::Dispatch(message);
            if (self && Application->ModalLevel() == 1) StartRightClickHook(this);
            return;
        case CM_DEACTIVATE:
            TCustomWPForm::Dispatch(message);
            if (Application->ModalLevel() == 1) StopRightClickHook();
            return;
    }
    TCustomWPForm::Dispatch(message);
}

// ---- TWPForm

TWPForm::TWPForm() {
    Tiler.Owner = this;
}

void TWPForm::SetBmp(TDIBmp* bitmap) {
    Tiler.Bitmap = bitmap;
    FramePending = true;
    InvalidateAll();
}

void TWPForm::SetBorder(const TRect& border) {
    Tiler.Border = border;
    InvalidateAll();
}

void TWPForm::SetWindowBorder(const TRect& border) {
    Tiler.Offset = {-border.Left, -border.Top};
    TUnpaintedWPForm::SetWindowBorder(border);
}

void TWPForm::Paint() {
    TDIB* const dib = QuickCanvas().DIB;
    if (!dib) return;
    if (Options.Has(wpPlainBackground)) {
        dib->FillRect(dib->GetClipRect(), OpaquePixelOf(ColorToRGB(Color())));
    } else {
        TWPTiler inside = Tiler;
        inside.Border = NCBorder();
        inside.PaintToDIB(*dib, Width(), Height(), 256);
    }
    TUnpaintedWPForm::Paint();
}

void TWPForm::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case WM_NCACTIVATE:
            TUnpaintedWPForm::Dispatch(message);
            if (self && CaptionBar) CaptionBar->SetActiveLevel(message.WParam ? 1 : 0);
            return;
        case WM_NCPAINT:
            if (FramePending) {
                FramePending = false;
                RedrawWindow(WindowHandle(), nullptr, nullptr,
                             RDW_FRAME | RDW_UPDATENOW | RDW_ALLCHILDREN | RDW_INVALIDATE);
                if (!self) return;
            }
            PaintWallpaperFrame(*this, reinterpret_cast<HRGN>(message.WParam), Tiler, FrameCount,
                                CaptionBar ? CaptionBar->ActiveColor() : Color());
            message.Result = 0;
            return;
    }
    TUnpaintedWPForm::Dispatch(message);
}

// ---- TVectorForm

TVectorForm::TVectorForm() = default;

void TVectorForm::Init() {
    TUnpaintedWPForm::Init();
    SetQuickFlags(QuickFlags() | qfPerRect | qfDIBOnly);
    Touch().ParentTabletOptions = false;
    Touch().InteractiveGestures = {};
    Touch().InteractiveGestureOptions = {};
    UpdateFrameColors();
}

void TVectorForm::Shutdown() {
    AnimClockUnregisterObject(this);
    TUnpaintedWPForm::Shutdown();
}

void TVectorForm::CreateParams(TCreateParams& params) {
    TUnpaintedWPForm::CreateParams(params);
    params.ClassStyle |= CS_HREDRAW | CS_VREDRAW;
}

void TVectorForm::CreateHandle() {
    if (HandleAllocated()) return;
    TUnpaintedWPForm::CreateHandle();
    SelectNCBorder(UseNormalBorder);
}

void TVectorForm::SetStyle(TVectorFormStyle style) {
    FStyle = style;
    InvalidateAll();
}

TRect TVectorForm::GetInnerRect() {
    const TRect& b = NCBorder();
    return {b.Left, b.Top, Width() - b.Right, Height() - b.Bottom};
}

void TVectorForm::SaveRestoreSize() {
    if (MoveState == msIdle) TUnpaintedWPForm::SaveRestoreSize();
}

void TVectorForm::SetMaximized(bool value) {
    ShowLevel = 1;
    TUnpaintedWPForm::SetMaximized(value);
}

// ---- Frame

void TVectorForm::ApplyBorderPreset(int preset) {
    struct TPreset {  // at 96 pixels per inch
        int Border, CaptionX, CaptionY;
        bool IsSizable;
        int MaximizedBorder;
    };
    static constexpr TPreset presets[] = {
        {0, 0, 0, false, 0},    //
        {1, 2, 2, false, 0},    //
        {4, -2, -2, false, 0},  //
        {7, -5, -4, false, 0},  //
        {6, -2, -2, true, 0},   //
        {6, -2, -2, true, 4},
    };
    if (preset < 0 || preset >= int(std::size(presets))) return;
    const TPreset& p = presets[preset];
    const auto scaled = [this](int value) { return int(std::lround(Metrics().ScaleF(float(value)))); };
    FrameOffsets[0] = {scaled(p.CaptionX), scaled(p.CaptionY)};
    const int maximized = scaled(p.MaximizedBorder), normal = scaled(p.Border);
    MaximizedBorder = {maximized, maximized, maximized, maximized};
    FrameOffsets[1] = {-maximized, -maximized};
    if (!Options.Has(wpNoMaximizedBorder))
        FrameOffsets[1] = {FrameOffsets[1].X + scaled(2), FrameOffsets[1].Y + scaled(1)};
    SetWindowBorder({normal, normal, normal, normal});
    if (p.IsSizable)
        SetResizable();
    else
        FixSizeToCurrent();
}

void TVectorForm::SelectNCBorder(bool useNormal) {
    TUnpaintedWPForm::SelectNCBorder(useNormal);
    if (!HandleAllocated()) return;
    const TWeakRef self(this);
    const TPoint offset = FrameOffsets[IsPlacementMaximized()];
    const TPoint origin = {NCBorder().Left, NCBorder().Top + (CaptionBar ? offset.Y : 0)};
    const TPoint moved = {origin.X - ContentOrigin.X, origin.Y - ContentOrigin.Y};
    ContentOrigin = origin;
    DisableAlign();
    if (moved != TPoint{} && !IsScaling)
        ScrollChildren(this, moved.X, moved.Y, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (!self) return;
    if (CaptionBar) CaptionBar->SetMargins({offset.X, offset.Y, offset.X, 0});
    SetPadding(NCBorder());
    EnableAlign();
    if (self) UpdateGlass(false);
}

// How far the caption bar begins below the frame's inner edge; negative where it reaches into the frame.
int TVectorForm::CaptionOverlap() const {
    return CaptionBar ? CaptionBar->Top() - NCBorder().Top : 0;
}

void TVectorForm::SetWindowBorder(const TRect& border) {
    const TWeakRef self(this);
    const bool autoSize = AutoSize();
    SetAutoSize(false);
    // What lies below the caption bar keeps its place on the screen.
    TBounds inner = GetNormalInnerBounds();
    inner.Top += CaptionOverlap();
    inner.Height -= CaptionOverlap();
    FWindowBorder = border;
    if (HandleAllocated())
        SelectNCBorder(UseNormalBorder);
    else
        HandleNeeded();
    if (!self) return;
    if (!IsScaling) {
        inner.Top -= CaptionOverlap();
        inner.Height += CaptionOverlap();
        SetNormalInnerBounds(inner.Left, inner.Top, inner.Width, inner.Height);
    }
    if (self) SetAutoSize(autoSize);
}

void TVectorForm::ChangeScale(int m, int d) {
    if (m == d) return;
    PixelsPerInch = m * PixelsPerInch / d;
    for (TPoint& offset : FrameOffsets) offset = {m * offset.X / d, m * offset.Y / d};
    TUnpaintedWPForm::ChangeScale(m, d);
}

// ---- Messages

void TVectorForm::Activate() {
    const TWeakRef self(this);
    TUnpaintedWPForm::Activate();
    if (self) UpdateGlass(false);
}

void TVectorForm::Deactivate() {
    const TWeakRef self(this);
    TUnpaintedWPForm::Deactivate();
    if (self) UpdateGlass(false);
}

void TVectorForm::UpdateGlass(bool force) {
    if (!HandleAllocated()) return;
    TGlassFrame frame = GlassFrame();
    frame.Enabled = CanHaveGlass() && !IsPlacementMaximized() && !Parent() && !Options.Has(wpNoGlass) &&
                    (force || FancyAnimationLevel >= 1);
    if (frame.Enabled && !frame.SheetOfGlass) {
        const TRect& b = NCBorder();
        frame.Left = b.Left, frame.Right = b.Right, frame.Bottom = b.Bottom;
        frame.Top = CaptionBar ? CaptionBar->Top() + CaptionBar->Height() : b.Top;
    }
    SetGlassFrame(frame);
    const bool wasExtended = FGlassExtended;
    FGlassExtended = TForm::GlassExtended();
    if (FGlassExtended || wasExtended) TForm::UpdateGlassFrame();
}

void TVectorForm::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case WM_NCCALCSIZE:  // the frame is part of the client area
            message.Result = 0;
            return;
        case WM_NCHITTEST:
            message.Result = HTCLIENT;
            return;
        case WM_CAPTURECHANGED:
            if (HWND(message.LParam) != WindowHandle()) EndMoveSize();
            if (!self) return;
            break;
        case WM_TABLET_QUERYSYSTEMGESTURESTATUS: {
            // A pen or finger on the frame drags at once: no press and hold, flicks or feedback.
            constexpr LRESULT dragOnly = 0x198319;
            POINT screen = {message.X(), message.Y()};
            if (WinApiEntries.PhysicalToLogicalPoint) WinApiEntries.PhysicalToLogicalPoint(WindowHandle(), &screen);
            const TPoint p = ScreenToClient({int(screen.x), int(screen.y)});
            if (GetSizingZone(p.X, p.Y) == 0 || ControlAtPos(p, true, true)) break;
            message.Result = dragOnly;
            return;
        }
        case WM_NCACTIVATE:
            TUnpaintedWPForm::Dispatch(message);
            if (!self) return;
            StartFocusAnim();
            if (message.WParam && Active() && IsModal() && FancyAnimationLevel >= 2) StartShowAnim();
            return;
        case CM_SHOWINGCHANGED:
            TUnpaintedWPForm::Dispatch(message);
            if (self) AnimateShowing();
            return;
        case CM_COLORCHANGED:
            UpdateFrameColors();
            break;
    }
    TUnpaintedWPForm::Dispatch(message);
}

// ---- TChildVectorForm

void TChildVectorForm::Init() {
    TVectorForm::Init();
    SetTabStop(true);
    Options += wpNoFlickerSizing;
}

void TChildVectorForm::DoEnter() {
    const TWeakRef self(this);
    TVectorForm::DoEnter();
    if (self && Parent() && !Active()) Perform(WM_ACTIVATE, WA_ACTIVE);
}

void TChildVectorForm::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    if (message.Msg == WM_ACTIVATE && Parent()) {
        const bool isActive = LOWORD(message.WParam) != WA_INACTIVE;
        message.Result = 0;
        if (isActive) DeactivateSiblings(Parent(), this);
        if (!self) return;
        FActive = isActive;
        if (!isActive) return;
        Activate();
        if (self) Perform(WM_NCACTIVATE, TRUE);
        if (self && HandleAllocated() && IsWindowVisible(WindowHandle())) BringToFront();
        return;
    }
    TVectorForm::Dispatch(message);
    if (message.Msg == WM_SIZE && self && Parent())
        SetAnchors(message.WParam == SIZE_MAXIMIZED ? TAnchors{akLeft, akTop, akRight, akBottom}
                                                    : TAnchors{akLeft, akTop});
}
