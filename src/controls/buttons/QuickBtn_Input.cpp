// What the mouse, fingers and keys do to a button.
#include "controls/buttons/QuickBtn.h"
#include "core/Rects.h"
#include "graphics/TouchTools.h"

void TCustomQuickBtn::SetHot(bool value) {
    const HWND capture = GetCapture();
    const bool isFree = !capture || (Parent() && Parent()->WindowHandle() == capture);
    value = value && Enabled() && isFree;
    if (value == FHot) return;
    FHot = value;
    if (FXWhen == FX_OnOver) SetFXLit(FHot, false);
    if (FOptions.Has(tbOnOver)) Invalidate();
}

bool TCustomQuickBtn::OpensMenu(TMouseButton button) const {
    const bool isExtra = button == mbX1 || button == mbX2;
    return (button == PopupButton || (isExtra && PopupButton == mbLeft)) && (PopupMenu() || BeforePopup);
}

void TCustomQuickBtn::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbLeft && IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    TCustomSelector::MouseDown(button, shift, x, y);
    if (!self) return;
    if (OpensMenu(button)) {
        if (PopupAlign != Popup_Normal) DropDown(PopupMenu(), PopupAlign, false);
        return;
    }
    if (button != mbLeft) return;
    if (FOptions.Has(tbFocusParent) && Parent()) Parent()->SetFocus();
    if (!self) return;

    MayClick = true;
    if (Press == TPress::None) Press = FDown ? TPress::WasDown : TPress::WasUp;
    if (FOptions.Has(tbNoRelease) && Press == TPress::WasDown) {
        Press = TPress::None;
        if (GetCaptureControl() == this) SetCaptureControl(nullptr);
        return;
    }
    SetDown(Press == TPress::WasUp);
    SetHot(true);
    if (FOptions.Has(tbDirectClick)) {
        if (StayDown())
            Press = TPress::None;
        else if (shift.Has(ssTouch) && FXWhen == FX_OnOver)
            ToggleLight();
        Click();
        if (!self) return;
    }
    if (shift.Has(ssTouch)) SetHot(true);
}

void TCustomQuickBtn::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TCustomSelector::MouseMove(shift, x, y);
    if (!self || FOptions.Has(tbNoLostFocus) || Press == TPress::None) return;
    const bool isInside = PtInRectEx(GetClientRect(), {x, y});
    SetDown((Press == TPress::WasDown) != isInside);
    SetHot(isInside);
}

void TCustomQuickBtn::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbLeft && IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    const bool isLost = ControlState.Has(csDragLost);  // somebody else has taken the mouse: nothing was clicked
    const bool isTouch = shift.Has(ssTouch);
    if (button == mbLeft) {
        const bool clicks = MayClick && FHot && !isLost && !FOptions.Has(tbDirectClick);
        MayClick = false;
        if (clicks) {
            if (isTouch && FXWhen == FX_OnOver && !StayDown()) ToggleLight();
            Click();
        }
    }
    if (!self) return;
    TCustomSelector::MouseUp(button, shift, x, y);
    if (!self) return;
    const TPress press = Press;
    if (button != mbLeft && press == TPress::None) return;
    Press = TPress::None;
    if (Enabled()) {
        if (!StayDown())
            SetDown(false);
        else if (isLost && press != TPress::None)
            SetDown(press == TPress::WasDown);
        if (isTouch) SetHot(false);
    }
    ReleaseQuickCapture(this);
}

void TCustomQuickBtn::DoTouch() {
    const TWeakRef self(this);
    TCustomSelector::DoTouch();
    if (!self || !TouchEngine || TouchEngine->BatchCount() == 0) return;
    const TTouchContact& contact = TouchEngine->GetContact(0);
    if (!contact.IsMarked()) return;
    const int x = Round(contact.X), y = Round(contact.Y);
    if (contact.IsDown())
        MouseDown(mbLeft, TouchShiftState(), x, y);
    else if (contact.IsUp())
        MouseUp(mbLeft, TouchShiftState(), x, y);
    else
        MouseMove(TouchShiftState(), x, y);
}

void TCustomQuickBtn::DoContextPopup(TPoint mousePos, bool& handled) {
    if (PopupMenu()) SetHot(false);
    TCustomSelector::DoContextPopup(mousePos, handled);
}

bool TCustomQuickBtn::HandleAccelerator(const TMessage& message) {
    const auto key = wchar_t(message.WParam);
    const bool isRepeat = message.LParam & 0x40000000;
    if (AccelKey == 255 || isRepeat || GetCapture() || key == 0 || !Enabled() || IsHidden()) return false;
    if (key != AccelKey && !IsAccel(key, Caption())) return false;
    if (StayDown())
        SetDownNotify(!FDown, true);
    else
        Click();
    return true;
}

bool TCustomQuickBtn::HitsFrame(const TMessage& message) {
    if (Width() <= 0 || Height() <= 0) return false;
    const TScratchDIB scratch(Width(), Height());
    const TBtnFrameParams frame = GetFrameParams({0, 0, float(Width()), float(Height())});
    return HitTestBtnFrame(frame, *scratch, float(message.X()) + 0.5f, float(message.Y()) + 0.5f);
}

constexpr UINT QuestionOwnMenu = WM_USER + 589;  // "does your menu open with another button than the right one?"

void TCustomQuickBtn::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case CM_DIALOGCHAR:
            if (!HandleAccelerator(message)) break;
            message.Result = 1;
            return;
        case CM_HITTEST:
            if (!PreciseHitTest() || FStyle <= FS_VectorTransparent) break;
            message.Result = HitsFrame(message) ? HTCLIENT : HTNOWHERE;
            return;
        case CM_ENABLEDCHANGED:
            if (!Enabled()) {
                Press = TPress::None;
                MayClick = false;
                SetHot(false);
                SetDownImmediate(false);
            }
            Invalidate();
            break;
        case CM_COLORCHANGED:
            Shades.Init(ColorToRGB(Color()), 86);
            break;
        case CM_MOUSEENTER:
            SetHot(true);
            break;
        case CM_MOUSELEAVE:
            SetHot(false);
            break;
        case WM_CONTEXTMENU:
            TCustomSelector::Dispatch(message);
            message.Result = 1;
            return;
        case QuestionOwnMenu:
            message.Result = PopupMenu() && PopupButton != mbRight;
            return;
    }
    TCustomSelector::Dispatch(message);
}
