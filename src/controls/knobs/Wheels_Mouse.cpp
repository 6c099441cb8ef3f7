// How the mouse turns a knob.
#include <algorithm>
#include <cmath>

#include "controls/knobs/Wheels.h"
#include "ui/EndlessDrag.h"
#include "ui/RepeatTimer.h"
#include "vcl/WinControls.h"

// The result borrows FPauses, so it is for immediate use and mustn't outlive a call of SetPauses.
// The divisor is kept at 1 or more because the drag divides by units derived from it.
TWheelRange TCustomWheel::Range() const {
    return {Min(),
            Max(),
            FOptions.Has(wwEndless),
            MoveSpeed,
            std::clamp(SlowMotionDiv, 1, 256),
            FIgnorePauses ? std::span<const int>() : std::span<const int>(FPauses)};
}

// ---- Press

bool TCustomWheel::IsResetPress(TMouseButton button, TShiftState shift) const {
    // The middle button counts as a reset even without a default value, so it never begins a drag.
    if (button == mbMiddle) return true;
    const bool isDoubleTap = button == mbLeft && shift.Has(ssDouble) && shift.Has(ssTouch);
    return DefaultValue() != NoDefault && (shift.Has(ssAlt) || isDoubleTap);
}

void TCustomWheel::ResetByPress(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    ResetToDefault();
    // No drag state is set yet, so this MouseUp skips EndPress and only gives the base class the
    // counterpart of its MouseDown. Handlers may destroy the control at each step, hence the
    // repeated checks of self.
    if (self) MouseUp(button, shift, x, y);
    if (!self) return;
    ControlState += csDragLost;  // the press is over: its real release means nothing
    SetCaptureControl(nullptr);
}

bool TCustomWheel::TakeValueAtPoint(int x, int y) {
    int value = 0;
    const int answer = ValueAtPoint(x, y, value);
    // Without vpTake nothing was picked, and the press goes on as an ordinary one.
    if (!(answer & vpTake)) return true;
    const TWeakRef self(this);
    SetValueEx(value, true);
    if (self) MouseMove({}, x, y);
    if (!self) return false;
    FIgnorePauses = false;
    if (OnRelease) OnRelease(this);
    if (!self || !(answer & vpDrag)) return false;
    // The Ctrl key or right button that picked the value is still held and would make the
    // following drag fine. EndLook restores the mask.
    FineMask = {};
    // A hot side would make MouseDown start side stepping instead of the drag that vpDrag asks
    // for.
    SetHotSide(0);
    return true;
}

void TCustomWheel::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    TCustomSelector::MouseDown(button, shift, x, y);
    // A second button during a press is ignored, and so is the right button where a popup menu
    // needs it.
    if (!self || FDragState != TDragState::None || (button == mbRight && PopupMenu())) return;
    if (IsResetPress(button, shift)) return ResetByPress(button, shift, x, y);

    // This must be settled before BeginDrag, which builds its position from the pauses that Range
    // reports.
    FIgnorePauses = shift.Has(ssShift) || shift.Has(ssCtrl);
    // The left Ctrl key away from the hot sides doesn't pick, because there it stands for a fine
    // drag.
    const bool picks = button == mbRight || (shift.Has(ssCtrl) && (HotSide != 0 || GetKeyState(VK_RCONTROL) < 0));
    if (picks && !TakeValueAtPoint(x, y)) {
        if (self) FIgnorePauses = false;
        return;
    }
    if (button != mbLeft) SetQuickCapture(this);
    if (FIgnorePauses && PauseMarkMode() > 0) PositionChanged();
    SetPressed(true);
    EndlessDragPerpendicular = 0;

    const bool byButton = button == mbX1 || button == mbX2;
    if (byButton) {
        // The extra buttons step by 1, or with Shift by 32 scaled pixels' worth, which SideStepOf
        // turns into a shorter interval.
        const int steps = shift.Has(ssShift) ? int(std::lrint(32 * Metrics().ScaleFactor)) : 1;
        SetHotSide(button == mbX1 ? -steps : steps);
    } else if (shift.Has(ssShift) || (shift.Has(ssTouch) && Touch().TabletOptions.Has(toPressAndHold))) {
        SetHotSide(0);
    }
    const bool started = HotSide ? StartSideStepping(byButton, shift, x, y) : StartDrag(shift, x, y);
    if (self && started && FXWhen == FX_OnOver) SetLight(true);
}

bool TCustomWheel::StartDrag(TShiftState shift, int x, int y) {
    // FDragState is set only after this succeeds: EndPress ends the endless drag by that state and
    // would otherwise end the one of another knob. On refusal EndLook takes back what MouseDown
    // has changed.
    if (!BeginEndlessDrag(this, ClientToScreen({x, y}), shift)) {  // another knob is being dragged
        EndLook();
        return false;
    }
    if (FOptions.Has(wwFixedMoveSpeed)) EndlessDragGain = 1;
    FDragState = TDragState::Drag;
    ControlStyle += csDoubleClicks;
    BeginDrag();
    if (LinkedWheel) LinkedWheel->BeginDrag();
    return true;
}

bool TCustomWheel::StartSideStepping(bool byButton, TShiftState shift, int x, int y) {
    if (byButton) {
        if (!BeginEndlessDrag(this, ClientToScreen({x, y}), shift)) {  // which hides the pointer
            SetHotSide(0);
            EndLook();
            return false;
        }
        StartValue = NoDefault;
    }
    FIgnorePauses = true;
    FDragState = byButton ? TDragState::ButtonStepping : TDragState::SideStepping;
    ControlStyle -= csDoubleClicks;  // quick clicks count singly
    // With FDragState already set, SideStepAt uses the wide zone, so a press that began at the
    // edge of the core still steps by at least 1. It also clears StartValue, which the branch
    // above does for the buttons.
    if (!byButton) SetHotSide(SideStepAt(IsVertical() ? y : x));
    const TWeakRef self(this);
    int interval = RepeatInterval(true);
    RepeatStep(interval);
    // What the step told may have ended the press.
    if (!self || !IsSideStepping()) return false;
    StartRepeatTimer(interval, Bind<&TCustomWheel::RepeatTick>(this));
    return true;
}

// ---- Drag

void TCustomWheel::BeginDrag() {
    // EndPress compares with this value to decide whether the drag has brought news.
    StartValue = Value();
    // The pauses and speeds of this range must hold for the whole drag, since the position already
    // contains the stretches of the pauses below the value.
    Drag.Begin(Range(), Value());
}

void TCustomWheel::DragBy(double pixels, TShiftState shift) {
    // A motion of 0 must not restart the delay timer, and one that isn't finite would spoil the
    // drag's position for all later moves.
    if (pixels == 0 || !std::isfinite(pixels)) return;
    const int64_t value = Drag.Move(Range(), pixels, !(shift * FineMask).IsEmpty());
    const TWeakRef self(this);
    SetValueFromDrag(value, true, shift.Has(ssTouch) || FOptions.Has(wwTweakSmoothing));
    // Each move starts the 60 ms anew, so the tick comes only once the drag rests.
    if (self && FOptions.Has(wwDelayedChange)) StartRepeatTimer(60, Bind<&TCustomWheel::DelayedChangeTick>(this));
}

void TCustomWheel::DelayedChangeTick(TObject*) {
    // Stopping first makes the tick happen once per rest and leaves nothing to do after the
    // handler, which may destroy the control.
    StopRepeatTimer();
    if (OnRelease) OnRelease(this);
}

void TCustomWheel::DragAcross(double up, double right, TShiftState shift) {
    const TWeakRef self(this);
    DragBy(up, shift);
    if (self && LinkedWheel) LinkedWheel->DragBy(right, shift);
}

void TCustomWheel::MouseMove(TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    if (FDragState == TDragState::Drag) {
        // This refreshes the shared EndlessDragDelta, which is then brought to 96 pixels per inch,
        // the measure that DragBy expects.
        EndlessDragMove();
        const double scale = Metrics().TrueScaleFactor;
        double along = EndlessDragDelta.Y / scale, across = -EndlessDragDelta.X / scale;
        if (!IsVertical()) std::swap(along, across);
        if ((EndlessDragMode.Has(ssTouch) || EndlessDragMode.Has(ssPen)) && !LinkedWheel) {
            // Moving sideways makes it finer.
            EndlessDragPerpendicular += across;
            // The first 12 pixels sideways are free, and each further 100 halve the speed: at gain
            // 1, 112 pixels off the line leave half of it. A linked wheel rules this out, as it
            // uses the sideways motion itself.
            const double beyond = std::fabs(EndlessDragPerpendicular / EndlessDragGain) - 12;
            if (beyond > 0) along *= std::exp2(-beyond / 100);
        }
        DragAcross(along, across, shift);
    } else if (FDragState == TDragState::None || FDragState == TDragState::SideStepping) {
        // While an extra button steps, neither branch applies, so moving the pointer can't replace
        // the speed that the button set.
        SetHotSide(SideStepAt(IsVertical() ? y : x));
    }
    if (self) TCustomSelector::MouseMove(shift, x, y);
}

// ---- Release

void TCustomWheel::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const TWeakRef self(this);
    if (FDragState != TDragState::None) EndPress(x, y);
    if (self) TCustomSelector::MouseUp(button, shift, x, y);
}

// Everything that a press has changed, but the value.
void TCustomWheel::EndLook() {
    SetPressed(false);
    if (FIgnorePauses && PauseMarkMode() > 0) PositionChanged();
    FIgnorePauses = false;
    // The button stays the same; the call rebuilds FineMask, which TakeValueAtPoint may have
    // emptied.
    SetMouseButton(FMouseButton);
    ReleaseQuickCapture(this);
}

void TCustomWheel::EndPress(int x, int y) {
    // The kind of press is read before the state is cleared. Clearing it early means that a
    // MouseUp from a handler below finds no press to end a second time.
    const bool wasStepping = IsSideStepping();
    const bool byTouch = FDragState == TDragState::Touch || (!wasStepping && EndlessDragMode.Has(ssTouch));
    if (FDragState == TDragState::Drag || FDragState == TDragState::ButtonStepping) EndEndlessDrag();
    FDragState = TDragState::None;
    // Side stepping is reported without a comparison, because StartValue then holds a stopping
    // point or nothing.
    bool isNews = wasStepping || FOptions.Has(wwNeedRelease) || Value() != StartValue;
    if (wasStepping)
        StopRepeatTimerFor(Bind<&TCustomWheel::RepeatTick>(this));
    else if (StopRepeatTimerFor(Bind<&TCustomWheel::DelayedChangeTick>(this)))
        isNews = true;  // an earlier tick may have told another value
    // This is decided before any handler runs. The linked wheel takes part only in drags, where
    // StartDrag had it note its own StartValue.
    const bool linkedIsNews = LinkedWheel && !wasStepping && LinkedWheel->Value() != LinkedWheel->StartValue;
    StartValue = NoDefault;
    EndLook();
    const bool isOver = FindControlAtCursor() == this;
    // After a touch no pointer hovers over the control, so neither the direction cursor nor the
    // hover light may stay.
    SetHotSide(isOver && !byTouch ? SideStepAt(IsVertical() ? y : x) : 0);
    if (FXWhen == FX_OnOver && (byTouch || !isOver)) SetLight(false);

    const TWeakRef self(this);
    if (isNews && OnRelease) OnRelease(this);
    if (self && linkedIsNews && LinkedWheel && LinkedWheel->OnRelease) LinkedWheel->OnRelease(LinkedWheel);
}

// ---- Side stepping

int TCustomWheel::SideStepAt(int position) {
    // Asking for the side also removes the stopping value, so this mustn't be called during a
    // drag, whose start value it would erase.
    StartValue = NoDefault;
    if (!FOptions.Has(wwIncMode) || !IsVertical()) return 0;
    return SideStepsAt(position, HotClientRect.Top, HotClientRect.Bottom, Metrics().Scale(4), Metrics().InvScaleFactor,
                       FDragState != TDragState::None);
}

void TCustomWheel::SetHotSide(int value) {
    HotSide = value;
    const TCursor up = IsVertical() ? 202 : 201, down = IsVertical() ? 203 : 200;
    // Dispatch would otherwise take the direction cursor for the control's own and restore it
    // later.
    IsSettingCursor = true;
    SetCursor(value == 0 ? OwnCursor : value > 0 ? up : down);
    IsSettingCursor = false;
}

int TCustomWheel::RepeatInterval(bool first) {
    // Small ranges step slowly, with a longer first wait, so that a short click changes the value
    // by a single step. The difference is taken in 64 bits because it may exceed an int.
    if (int64_t(Max()) - Min() > 32) return 30;
    return first ? 240 : 60;
}

void TCustomWheel::RepeatStep(int& interval) {
    // The timer keeps running in the middle zone, so stepping resumes when the pointer returns to
    // a side.
    if (HotSide == 0) return;
    const TSideStep step = SideStepOf(HotSide, MoveSpeed, interval, Metrics().TrueScaleFactor);
    interval = step.Interval;
    int64_t target = int64_t(Value()) + step.Step;
    if (StartValue != NoDefault) {
        // From 10 with a step of 8 and a stop at 15 the target 18 becomes 15, and further steps
        // stay there. A value already beyond the stop isn't pulled back.
        if (step.Step > 0 && Value() <= StartValue) target = std::min<int64_t>(target, StartValue);
        if (step.Step < 0 && Value() >= StartValue) target = std::max<int64_t>(target, StartValue);
    }
    const bool smooth = FOptions.Has(wwTweakSmoothing);
    const TWeakRef self(this);
    SetValueFromDrag(target, true, smooth);
    if (self && !smooth) StopSmoothing();
}

void TCustomWheel::RepeatTick(TObject*) {
    const TWeakRef self(this);
    // Each tick starts from the base interval again; passing on the shortened one would make the
    // stepping faster and faster.
    int interval = RepeatInterval(false);
    RepeatStep(interval);
    if (self && IsSideStepping()) SetRepeatInterval(interval);
}

// ---- Wheel

bool TCustomWheel::DoMouseWheel(TShiftState shift, int wheelDelta, TPoint) {
    // The answer is true even when nothing changes, so the wheel message counts as handled.
    if (FDragState != TDragState::None || GetCapture()) return true;
    const int notch = WheelNotch(this, wheelDelta);
    if (notch == 0) return true;
    const bool up = (notch > 0) == (Orientation == trVertical);
    const TWeakRef self(this);
    // Without Alt a notch is 8 steps, 16 with Shift and 4 with Ctrl; both together cancel out to
    // 8. The notch gives only the direction, not the amount.
    if (shift.Has(ssAlt))
        StepToPause(up);
    else
        StepByWheel((up ? 8 : -8) * (shift.Has(ssShift) ? 2 : 1) / (shift.Has(ssCtrl) ? 2 : 1));
    if (self && OnRelease) OnRelease(this);
    return true;
}

void TCustomWheel::StepByWheel(int steps) {
    // At speed 32 the 8 steps of a notch make 8 * 32 / 16 = 16 values, cut short at a pause on the
    // way.
    SetValueFromDrag(WheelStepTarget(Range(), Value(), steps), true, true);
}

void TCustomWheel::StepToPause(bool up) {
    SetValueFromDrag(NextPause(Range(), Value(), up), true, true);
}

// ---- The pointer comes and goes

void TCustomWheel::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case CM_CURSORCHANGED:
            if (!IsSettingCursor) OwnCursor = Cursor();
            break;
        case CM_MOUSEENTER:
            if (message.LParam) break;
            IsMouseOver = Enabled();
            // While another window holds the mouse, passing over the control doesn't light it; a
            // capture by the parent doesn't count as foreign.
            if (FXWhen == FX_OnOver && (!GetCapture() || (Parent() && GetCapture() == Parent()->Handle())))
                SetLight(IsMouseOver);
            break;
        case CM_MOUSELEAVE:
            if (message.LParam) break;
            IsMouseOver = false;
            if (FXWhen == FX_OnOver) {
                Invalidate();
                // A pressed control stays lit when the pointer leaves; EndPress then switches the
                // light off if the pointer hasn't come back.
                SetLight(FPressed);
            }
            SetHotSide(0);
            break;
    }
    TCustomSelector::Dispatch(message);
}
