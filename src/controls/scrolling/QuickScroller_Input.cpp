// What mouse and keys do to a scroll bar.
#include <algorithm>
#include <cmath>
#include <utility>

#include "controls/scrolling/QuickScrollerParts.h"
#include "core/WinTools.h"
#include "ui/EndlessDrag.h"
#include "vcl/Application.h"

// ---- Keys

void TQuickScroller::KeyDown(uint16_t& key, TShiftState shift) {
    const TWeakRef self(this);
    TQuickBorderedControl::KeyDown(key, shift);
    if (!self) return;
    const double line = std::fabs(FLineSize);
    double target;
    switch (key) {
        case VK_PRIOR:
            target = View.Start - FPageSize;
            break;
        case VK_NEXT:
            target = View.Start + FPageSize;
            break;
        case VK_END:
            target = Range.Max;
            break;
        case VK_HOME:
            target = Range.Min;
            break;
        case VK_LEFT:
            target = View.Start - line;
            break;
        case VK_RIGHT:
            target = View.Start + line;
            break;
        case VK_INSERT:
            target = (Range.Min + Range.Max) / 2;
            break;
        default:
            return;
    }
    key = 0;
    IsKeyPending = true;
    ScrollTo(target);
}

void TQuickScroller::KeyUp(uint16_t& key, TShiftState shift) {
    const TWeakRef self(this);
    TQuickBorderedControl::KeyUp(key, shift);
    if (!self || !IsKeyPending || key < VK_PRIOR || key > VK_INSERT || key == VK_UP || key == VK_DOWN) return;
    IsKeyPending = false;
    Release();
}

// ---- Wheel

// How far one turn of the wheel goes, in lines. The system's setting may be whole pages instead of a number of lines.
static double WheelLines(int delta, double lineSize, double pageSize) {
    const int lines = Mouse->WheelScrollLines();
    const double each = lines >= 0 ? lines : lineSize > 0 ? pageSize / lineSize : 0;
    return delta * each / 120;
}

bool TQuickScroller::DoMouseWheel(TShiftState shift, int wheelDelta, TPoint) {
    const double line = std::fabs(FLineSize);
    const bool isSingle = FOptions.Has(nbPages) || FLineSize >= Range.Max * 0.0625 || FLineSize < 0;
    double lines = isSingle ? WheelNotch(this, wheelDelta) : WheelLines(wheelDelta, line, FPageSize);
    if (lines == 0) return true;
    if (shift.Has(ssDouble)) lines = -lines;  // a horizontal wheel
    const TWeakRef self(this);
    ScrollTo(View.Start - lines * line);
    if (!self) return true;
    if (TQuickScrollerBtn* const arrow = Arrows[lines <= 0]) arrow->ToggleLight();
    Release();
    return true;
}

// ---- Press

void TQuickScroller::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TQuickBorderedControl::MouseDown(button, shift, x, y);
    if (!self || Press != TPress::None || !Handle->Visible()) return;
    const int line = Metrics().LineWidth;
    const TRect handle = Handle->BoundsRect();
    if (FOptions.Has(nbSlideKnobOnly) && !shift.Has(ssCtrl))
        DragOffset = line + Along(handle.Left, handle.Top) - Along(x, y);
    else
        DragOffset = -((FHandleSize - 2 * line) / 2);
    IsOnHandle = false;
    BeginPress(button, shift, x, y, TZone::None);
    if (self && shift.Has(ssTouch)) Handle->SetHot(true);
}

void TQuickScroller::BeginDragFrom(TControl* source, int x, int y) {
    if (Press != TPress::None) return;
    const TPoint p = TranslateControlPoint(this, source, {x, y});
    IsOnHandle = false;
    BeginPress(mbMiddle, {}, p.X, p.Y, TZone::None);
}

void TQuickScroller::BeginPress(TMouseButton button, TShiftState shift, int x, int y, TZone zone) {
    if (button == mbRight && PopupMenu()) return;
    const TWeakRef self(this);
    if (TabStop()) SetFocus();
    if (!self) return;
    if (button == mbX1 || button == mbX2) {
        TQuickScrollerBtn* const arrow = Arrows[(button == mbX2) != IsVertical()];
        if (arrow) HandOver(*arrow, x, y);
        return;
    }
    SetQuickCapture(this);
    const bool isPan = button == mbRight || button == mbMiddle || shift.Has(ssAlt);
    const int along = Along(x, y);
    if (isPan) {
        if (!BeginPan(shift, x, y)) return ReleaseQuickCapture(this);  // another control is being dragged
    } else if (FOptions.Has(nbCanSelect) && shift.Has(ssCtrl)) {
        Press = TPress::NewRange;
        DragOffset = 0;
        Anchor = PixelToValue(along);
    } else if (FOptions.Has(nbCanSelect) && zone == TZone::Start) {
        Press = TPress::StartEdge;
        Anchor = View.End();
    } else if (FOptions.Has(nbCanSelect) && zone == TZone::End) {
        Press = TPress::EndEdge;
        DragOffset += FHandleSize - 2 * Metrics().LineWidth;
        Anchor = View.Start;
    } else {
        Press = TPress::Handle;
        ReversedLast = along;
    }
    if (!FOptions.Has(nbNotPressed)) {
        Handle->SetHot(true);
        Handle->SetDown(true);
    }
    MouseMove(shift, x, y);
}

bool TQuickScroller::BeginPan(TShiftState shift, int x, int y) {
    if (!BeginEndlessDrag(this, ClientToScreen({x, y}), shift)) return false;
    Press = TPress::Pan;
    Anchor = View.Start;
    if (LinkedScroller) {
        LinkedScroller->Anchor = LinkedScroller->View.Start;
    } else {
        PanLength = View.Length;
        Anchor += View.Length / 2;
        ZoomAccum = 0;
    }
    return true;
}

// The press goes on as one on the arrow.
void TQuickScroller::HandOver(TQuickScrollerBtn& arrow, int x, int y) {
    const TWeakRef to(&arrow);
    HandOverMouseButton(this, &arrow, mbLeft, {}, x, y);
    if (to && to->Down()) SetQuickCapture(to);
}

TQuickScrollerBtn* TQuickScroller::ArrowBeside(int x, int y) const {
    const TRect handle = Handle->BoundsRect();
    const int along = Along(x, y);
    if (along < Along(handle.Left, handle.Top)) return Arrows[0];
    return along >= Along(handle.Right, handle.Bottom) ? Arrows[1] : nullptr;
}

// ---- Drag

void TQuickScroller::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    if (Press != TPress::None) {
        Range.IsEndless = false;  // a drag stops at the ends
        Drag(shift, x, y);
        if (!self) return;
        Range.IsEndless = FOptions.Has(nbEndless);
    }
    TQuickBorderedControl::MouseMove(shift, x, y);
}

void TQuickScroller::Drag(TShiftState shift, int x, int y) {
    const int along = Along(x, y);
    const double value = PixelToValue(along + DragOffset);
    switch (Press) {
        case TPress::Handle:
            DragHandle(shift, x, y);
            break;
        case TPress::Pan:
            DragPan(shift);
            break;
        case TPress::NewRange:
            SetSelRange(Anchor, value);
            break;
        case TPress::StartEdge:
            SetSelRange(std::min(value, Anchor - Range.SelMin), Anchor);
            break;
        case TPress::EndEdge:
            SetSelRange(Anchor, std::max(value, Anchor + Range.SelMin));
            break;
        case TPress::None:
            break;
    }
}

void TQuickScroller::DragHandle(TShiftState shift, int x, int y) {
    if (FOptions.Has(nbIncrementalScroll) != shift.Has(ssShift) && !IsOnHandle)
        if (TQuickScrollerBtn* const arrow = ArrowBeside(x, y)) return HandOver(*arrow, x, y);
    const int along = Along(x, y);
    if (!FOptions.Has(nbReversed)) return ScrollTo(PixelToValue(along + DragOffset), true, stSmooth | stFling);
    const int moved = along - ReversedLast;
    ReversedLast = along;
    ScrollTo(View.Start - moved, true, stSmooth | stFling);
}

void TQuickScroller::DragPan(TShiftState shift) {
    EndlessDragMove();
    double along = EndlessDragDelta.X, across = EndlessDragDelta.Y;
    if (IsVertical()) std::swap(along, across);
    const TWeakRef self(this);
    if (LinkedScroller) {
        TQuickScroller& other = *LinkedScroller;
        other.Anchor -= across * other.MoveSpeed;
        other.ScrollTo(other.Anchor, true, stSmooth | stFling);
    } else if (FOptions.Has(nbCanSelect)) {
        return DragZoom(along, IsVertical() ? -across : across, shift.Has(ssCtrl));
    }
    if (!self) return;
    Anchor -= along * MoveSpeed;
    ScrollTo(Anchor, true, stSmooth | stFling);
}

void TQuickScroller::DragZoom(double along, double across, bool keepsCentre) {
    constexpr double MostOctaves = 64;
    ZoomAccum -= across;
    const double octaves = std::clamp(ZoomAccum * MoveSpeed, -MostOctaves, MostOctaves);
    const double whole = Range.Max - Range.Min;
    const double half = std::min(std::max(PanLength * std::exp2(octaves), Range.SelMin), whole) / 2;
    if (!keepsCentre)
        Anchor = std::clamp(Anchor - along * std::min(whole / 4, half) * MoveSpeed, Range.Min - half, Range.Max + half);
    const double centre = std::min(std::max(Anchor, Range.Min + half), Range.Max - half);
    SetSelRange(centre - half, centre + half, true, FSmoothingTime < 0 ? stSmooth : 0);
}

// ---- Release

void TQuickScroller::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    if (Press != TPress::None) EndPress(shift.Has(ssTouch));
    if (self) TQuickBorderedControl::MouseUp(button, shift, x, y);
}

void TQuickScroller::EndPress(bool isTouch) {
    const bool wasPan = Press == TPress::Pan;
    Press = TPress::None;
    IsOnHandle = false;
    if (wasPan) EndEndlessDrag();
    ReleaseQuickCapture(this);
    Handle->SetDown(false);
    LightWhatIsBelowMouse(isTouch);
    const TWeakRef self(this);
    if (wasPan && LinkedScroller) LinkedScroller->Release();
    if (!self) return;
    if (FOptions.Has(nbUpdateOnChange)) Update();
    Release();
}

// While the bar or an arrow holds the mouse, the other parts don't hear that it leaves.
void TQuickScroller::LightWhatIsBelowMouse(bool isTouch) {
    const TControl* const below = isTouch ? nullptr : FindControlAtCursor();
    Handle->SetHot(below && (below == this || below->Parent() == this));
    for (TQuickScrollerBtn* const arrow : Arrows)
        if (arrow) arrow->SetHot(arrow == below);
}

// ---- Messages

void TQuickScroller::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case WM_SIZE:
            TQuickBorderedControl::Dispatch(message);
            if (self) UpdateLayout();
            return;
        case CM_ENABLEDCHANGED:
            TQuickBorderedControl::Dispatch(message);
            if (self) UpdateLayout();
            return;
        case CM_COLORCHANGED:
            Shades.Init(ColorToRGB(Color()), 86);
            SetBtnStyle(FBtnStyle);
            break;
        case CM_MOUSEENTER:
        case CM_MOUSELEAVE:
            // Also of the arrows: the handle shows that the whole bar is below the mouse.
            Handle->SetHot(message.Msg == CM_MOUSEENTER);
            break;
        case WM_GETDLGCODE:
            message.Result = DLGC_WANTARROWS;
            return;
        case WM_SETFOCUS:
            IsKeyPending = false;
            if (TabStop()) Invalidate();
            break;
        case WM_KILLFOCUS:
            TQuickBorderedControl::Dispatch(message);
            if (!self) return;
            if (TabStop()) Invalidate();
            if (std::exchange(IsKeyPending, false)) Release();
            return;
        case WM_CONTEXTMENU:
            CallDefaultContextMenu(this, message);
            message.Result = 1;
            return;
    }
    TQuickBorderedControl::Dispatch(message);
}
