// Vector forms follow the mouse: where they are held, and what moves then.
#include <algorithm>
#include <cstdlib>

#include "core/Rects.h"
#include "core/WinTools.h"
#include "ui/forms/VectorForms.h"

int TVectorForm::GetSizingZone(int x, int y) {
    const int elsewhere = Options.Has(wpNoMoveFromClient) ? NoZone : 0;
    if (!HasSizableFrame()) return elsewhere;
    const TRect& b = WindowBorder();
    const TRect& limits = MinMax();
    x -= b.Left, y -= b.Top;
    const int width = Width() - b.Left - b.Right, height = Height() - b.Top - b.Bottom;
    if (PtInRectEx({0, 0, width, height}, {x, y})) return elsewhere;
    const int corner = Metrics().Scale(12);
    const int cornerX = std::min(corner, width / 4), cornerY = std::min(corner, height / 4);
    int zone = 0;
    if (limits.Left != limits.Right) zone += x >= width - cornerX ? 2 : x < cornerX ? 1 : 0;
    if (limits.Top != limits.Bottom) zone += y >= height - cornerY ? 6 : y < cornerY ? 3 : 0;
    if (x >= width - cornerX && y >= height - cornerY) zone |= GripZone;
    return zone;
}

void TVectorForm::SetSizingCursor(int zone) {
    static constexpr TCursor cursors[] = {crSize,     crDefault,  crSizeWE, crSizeWE,   crSizeNS,
                                          crSizeNWSE, crSizeNESW, crSizeNS, crSizeNESW, crSizeNWSE};
    SetCursor(zone >= msMoving && zone <= 8 ? cursors[zone + 1] : crDefault);
}

// Which corner the mouse holds while it sizes
static bool HoldsRight(int zone) {
    return zone == WMSZ_RIGHT || zone == WMSZ_TOPRIGHT || zone == WMSZ_BOTTOMRIGHT;
}
static bool HoldsLeft(int zone) {
    return zone == WMSZ_LEFT || zone == WMSZ_TOPLEFT || zone == WMSZ_BOTTOMLEFT;
}
static bool HoldsTop(int zone) {
    return zone == WMSZ_TOP || zone == WMSZ_TOPLEFT || zone == WMSZ_TOPRIGHT;
}
static bool HoldsBottom(int zone) {
    return zone >= WMSZ_BOTTOM;
}

void TVectorForm::BeginMoveSize(TControl* control, TShiftState shift, int x, int y, int zone) {
    if (MoveState != msIdle) {
        if (control != this) SetCaptureControl(nullptr);
        return;
    }
    const TWeakRef self(this);
    const TPoint p = control->ClientToScreen({x, y});
    const int code = zone & 0xFF;
    if (zone < 0) {
        // refused
    } else if (zone & GripZone && GetCaptionized()) {
        SetCaptionizedEx(false, false);
        if (!self) return;
    } else if (code > 0) {
        if (HasSizableFrame()) {
            MoveState = SizingZone = code;
            MoveOffset = {p.X - Left() - (HoldsRight(code) ? Width() : 0),
                          p.Y - Top() - (HoldsBottom(code) ? Height() : 0)};
            SetSizingCursor(code);
            SetMoveSizeActive(true);
        }
    } else if (Options.Has(wpMovable) && WindowState() == wsNormal) {
        MoveOffset = {p.X - Left(), p.Y - Top()};
        MoveState = shift.Has(ssTouch) ? msMoving : msPending;
    }
    if (MoveState == msIdle)
        SetCaptureControl(nullptr);
    else if (control != this)
        SetQuickCapture(this);
}

void TVectorForm::MoveSizeTo(TControl* control, TShiftState shift, int x, int y) {
    if (MoveState == msIdle) return;
    const TWeakRef self(this);
    const TPoint p = control->ClientToScreen({x, y});
    const TPoint corner = {p.X - MoveOffset.X, p.Y - MoveOffset.Y};
    if (MoveState == msPending) {
        if (std::abs(corner.X - Left()) < TwoTruePixels && std::abs(corner.Y - Top()) < TwoTruePixels) return;
        MoveState = msMoving;
        return;
    }
    if (MoveState == msMoving) {
        TPoint place = corner;
        SnapPosition(place);
        SetBounds(place.X, place.Y, Width(), Height());
    } else {
        const int zone = MoveState;
        TRect r = BoundsRect();
        if (HoldsLeft(zone)) r.Left = corner.X;
        if (HoldsRight(zone)) r.Right = corner.X;
        if (HoldsTop(zone)) r.Top = corner.Y;
        if (HoldsBottom(zone)) r.Bottom = corner.Y;
        if (shift.Has(ssShift)) {  // a square
            if (zone == WMSZ_BOTTOMLEFT || zone == WMSZ_BOTTOMRIGHT) r.Bottom = r.Top + r.Width();
            if (zone == WMSZ_TOPLEFT || zone == WMSZ_TOPRIGHT) r.Top = r.Bottom - r.Width();
        }
        SnapBounds(zone, r);
        int left = r.Left, top = r.Top;
        ClampPosition(left, top, r.Width(), r.Height());
        SetBounds(left, top, r.Right - left, r.Bottom - top);
    }
    if (self && Options.Has(wpNoFlickerSizing)) PumpPaintMessages(256);
    if (self) SetSizingCursor(MoveState);
}

void TVectorForm::EndMoveSize() {
    if (MoveState == msIdle) return;
    const bool wasSized = MoveState > msPending;
    MoveState = msIdle;
    if (wasSized) {
        SetCursor(crDefault);
        SetMoveSizeActive(false);
        SaveRestoreSize();
    } else {
        SetSizingCursor(msIdle);
    }
    ReleaseQuickCapture(this);
}

void TVectorForm::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    const bool isTouchDoubleTap = shift.Has(ssDouble) && shift.Has(ssTouch);
    if (button == mbLeft && MoveState == msIdle && !isTouchDoubleTap)
        BeginMoveSize(this, shift, x, y, GetSizingZone(x, y));
    if (self) TUnpaintedWPForm::MouseDown(button, shift, x, y);
}

void TVectorForm::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    if (MoveState != msIdle) {
        MoveSizeTo(this, shift, x, y);
    } else {
        const int zone = GetSizingZone(x, y);
        SetSizingCursor(zone < 0 ? int(msIdle) : zone & 0xFF);
    }
    if (self) TUnpaintedWPForm::MouseMove(shift, x, y);
}

void TVectorForm::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    EndMoveSize();
    if (self) TUnpaintedWPForm::MouseUp(button, shift, x, y);
}

void TVectorForm::DoGesture(const TGestureEventInfo& info, bool& handled) {
    const TWeakRef self(this);
    const TPoint p = info.Location;
    if (info.GestureID == igiPan) {
        if (info.Flags.Has(gfBegin)) {
            const int edge = std::min(Width() / 3, Metrics().TrueScale(96));
            BeginMoveSize(this, {ssTouch}, p.X, p.Y,
                          p.X < edge              ? WMSZ_TOPLEFT
                          : p.X >= Width() - edge ? WMSZ_TOPRIGHT
                                                  : 0);
        } else {
            MoveSizeTo(this, {ssTouch}, p.X, p.Y);
        }
        if (self && info.Flags.Has(gfEnd)) EndMoveSize();
        handled = true;
    } else if (info.GestureID == igiTwoFingerTap) {
        handled = true;
        if (info.Distance >= Metrics().TrueScaleRounded(125))
            Close();
        else if (CanGrowToFullSize())
            SetMaximized(!GetMaximized());
    }
    if (self && !handled) TUnpaintedWPForm::DoGesture(info, handled);
}
