// How fingers turn a knob.
#include <cmath>
#include <utility>

#include "controls/knobs/Wheels.h"
#include "graphics/TouchTools.h"

void TCustomWheel::DoTouch() {
    if (TouchEngine->BatchCount() == 0) return;
    const TTouchContact& contact = TouchEngine->GetContact(0);
    if (!contact.IsMarked()) return;
    if (FDragState == TDragState::None) {
        if (contact.IsDown()) TouchDown();
    } else if (FDragState == TDragState::Touch) {
        if (contact.IsUp())
            EndPress(-1, -1);
        else
            TouchMove();
    }
}

void TCustomWheel::TouchDown() {
    if (KeyboardShiftState().Has(ssAlt) && DefaultValue() != NoDefault) return ResetToDefault();
    TTouchContact& contact = TouchEngine->GetContact(0);
    contact.RestartIfDown();
    TouchX = contact.X;
    TouchY = contact.Y;
    SetPressed(true);
    FDragState = TDragState::Touch;
    BeginDrag();
    if (LinkedWheel) LinkedWheel->BeginDrag();
    if (FXWhen == FX_OnOver) SetLight(true);
}

void TCustomWheel::TouchMove() {
    const TTouchContact& contact = TouchEngine->GetContact(0);
    const double scale = 2 / Metrics().TrueScaleFactor;
    double along = (TouchY - contact.Y) * scale, across = (contact.X - TouchX) * scale;
    TouchX = contact.X;
    TouchY = contact.Y;
    if (!IsVertical()) std::swap(along, across);
    float dx = 0, dy = 0;
    if (!LinkedWheel && contact.GetDelta(dx, dy)) {
        const double beyond = std::fabs(dx) - 12;  // moving sideways makes it finer
        if (beyond > 0) along *= std::exp2(-beyond / 200);
    }
    DragAcross(along, across, {ssTouch});
}

void TCustomWheel::GestureDrag(const TGestureEventInfo& info) {
    const bool isZoom = info.GestureID == igiZoom;
    const double place = isZoom ? info.Distance : info.Angle;
    const TWeakRef self(this);
    if (info.Flags.Has(gfBegin)) {
        SetPressed(true);
        BeginDrag();
        GestureLast = isZoom ? place : 0;
    } else {
        const double pixels = isZoom ? (place - GestureLast) * 0.5 : (GestureLast - place) * 64;
        GestureLast = place;
        DragBy(pixels, {});
    }
    if (!self || !info.Flags.Has(gfEnd)) return;
    SetPressed(false);
    if ((Value() != StartValue || FOptions.Has(wwNeedRelease)) && OnRelease) OnRelease(this);
}

void TCustomWheel::DoGesture(const TGestureEventInfo& info, bool& handled) {
    switch (info.GestureID) {
        case igiZoom:
        case igiRotate:
            handled = true;
            GestureDrag(info);
            break;
        case igiTwoFingerTap:
            handled = true;
            ResetToDefault();
            break;
        default:
            TCustomSelector::DoGesture(info, handled);
    }
}
