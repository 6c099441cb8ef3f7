// Routines around quick controls and their neighbours.
#include "core/Rects.h"
#include "ui/QuickControls.h"
#include "vcl/Application.h"

void SetControlQuickFlags(TControl* control, int flags) {
    if (auto* quick = dynamic_cast<TQuickControl*>(control)) quick->SetQuickFlags(flags);
}

// ---- Display scale

static void ApplyDispMetrics(TWinControl* control, const TDispMetrics& metrics) {
    // Compares addresses, not contents. The test keeps a window from being scaled twice: at 144
    // PPI a width of 100 becomes 150, and a second round would make it 225.
    if (&GetControlDispMetrics(control) == &metrics) return;
    SetControlDispMetrics(control, metrics);
    if (metrics.PPI == 96) return;
    // Held until the method returns, thus during the whole of ScaleBy.
    const TPaintListLock lock(control);
    control->ScaleBy(metrics.PPI, 96);
}

void ApplyMainDispMetrics(TWinControl* control) {
    ApplyDispMetrics(control, MainMetrics);
}
void ApplyPopupDispMetrics(TWinControl* control) {
    ApplyDispMetrics(control, PopupMetrics);
}

// ---- Mouse, touch and gestures

TControl* QuickCaptureControl = nullptr;

void SetQuickCapture(TControl* control) {
    if (GetCaptureControl() != control) SetCaptureControl(control);
    // Noted after the capture has changed hands. The former holder may run EndLostDrag meanwhile,
    // which clears the mark only if it is its own.
    QuickCaptureControl = control;
}

void ReleaseQuickCapture(TControl* control) {
    if (control != QuickCaptureControl) return;
    QuickCaptureControl = nullptr;
    SetCaptureControl(nullptr);
}

TPoint TranslateControlPoint(TControl* target, TControl* source, TPoint p) {
    // Goes by way of the screen, so the two needn't be related. With the source at (100, 50) and
    // the target at (80, 40), the point (5, 5) becomes (25, 15).
    return target->ScreenToClient(source->ClientToScreen(p));
}

void RelayGestureEvent(TControl* target, TControl* source, TGestureEventInfo info, bool& handled) {
    // info is a copy, so the caller's event keeps its own coordinates.
    info.Location = TranslateControlPoint(target, source, info.Location);
    if (info.GestureID == igiPressAndTap) info.TapLocation = TranslateControlPoint(target, source, info.TapLocation);
    target->DoGesture(info, handled);
}

void ForwardMouseToDragTarget(TControl* control, TMessage& message, bool asControlMessage) {
    // Wheel messages carry screen coordinates, which is what FindDragTarget gets here.
    const TPoint point = {message.X(), message.Y()};
    TControl* const target = FindDragTarget(point, false);
    // Passing the message to the control itself could lead straight back here.
    if (!target || target == control) return;
    if (asControlMessage)
        message.Result = target->Perform(CM_MOUSEWHEEL, message.WParam, message.LParam);
    else if (target->DoMouseWheel(TShiftState::FromBits(LOWORD(message.WParam)), message.WheelDelta(), point))
        message.Result = 1;
}

int WheelNotches(const void* receiver, int wheelDelta) {
    constexpr DWORD pause = 500;  // milliseconds; then a new turn begins
    static const void* last;
    static DWORD lastTime;
    static int sum;
    const DWORD now = GetTickCount();
    // A rest counts only for the same receiver, in the same direction and without a long pause.
    // The unsigned time difference also holds when GetTickCount wraps.
    if (receiver != last || now - lastTime > pause || (sum < 0) != (wheelDelta < 0)) sum = 0;
    last = receiver;
    lastTime = now;
    sum += wheelDelta;
    // Three turns of 40 give 0, 0 and 1. One of 300 gives 2 and leaves 60 for the next call;
    // backwards the same happens with negative numbers.
    const int notches = sum / WHEEL_DELTA;
    sum %= WHEEL_DELTA;
    return notches;
}

int WheelNotch(const void* receiver, int wheelDelta) {
    // Surplus notches are dropped, not saved: 300 gives 1, and only the rest of 60 is kept.
    return std::clamp(WheelNotches(receiver, wheelDelta), -1, 1);
}

void CallDefaultContextMenu(TControl* control, const TMessage& message) {
    TMessage copy = message;
    // The qualified name passes by all overrides of Dispatch. The handler works on a copy, so the
    // caller's message gets no result from it.
    control->TControl::Dispatch(copy);
}

// Only windows that are registered for it get WM_TOUCH. In all others, whose gestures it would end, fingers come as the
// mouse alone.
bool IsEmulatedTouchMouse(TControl* control, TShiftState shift) {
    // ssCommand beside ssTouch is the mark that TouchShiftState sets, so events with that state
    // are not taken for emulated ones.
    if (!control->ControlStyle.Has(csTouch) || !shift.Has(ssTouch) || shift.Has(ssCommand)) return false;
    auto* const own = dynamic_cast<TWinControl*>(control);
    // A control without a window gets its input through its parent's, so that one is asked.
    const TWinControl* const window = own ? own : control->Parent();
    return window && IsTouchWindow(window->WindowHandle(), nullptr);
}

TShiftState TouchShiftState() {
    return KeyboardShiftState() + TShiftState{ssLeft, ssTouch, ssCommand};
}

bool IsTouchTargetChild(const TControl* control) {
    constexpr int needed = qfSolid | qfTouchTarget;
    // Both flags are needed; one of them alone doesn't equal the mask.
    return (GetControlQuickFlags(control) & needed) == needed && control->Visible() && control->Enabled();
}

// Null until somebody sets it, so callers must test it first, as HandleWindowMessage does.
bool (*IsGestureBlocked)(TWinControl* control) = nullptr;

void BlockGestures(HWND window) {
    // The identifier 0 with GC_ALLGESTURES in the last field, the one for blocking, turns off all
    // gestures of the window at once.
    GESTURECONFIG all = {0, 0, GC_ALLGESTURES};
    SetGestureConfig(window, 0, 1, &all, sizeof all);
}

// Where flicks stand for keys, the control leaves them to the system.
void DropFlickGestures(TControl& control) {
    TTouchManager& touch = control.Touch();
    if (!touch.TabletOptions.Has(toFlickFallbackKeys)) return;
    touch.InteractiveGestures = {};
    touch.InteractiveGestureOptions -= igoParentPassthrough;
}

// ---- Place and look

TColor GetParentBackColor(const TControl* control) {
    return control->Parent() ? control->Parent()->GetBackColor() : 0xFF000000;
}

void SetBoundsNoAnchor(TControl* control, int left, int top, int width, int height) {
    // The detour is needed only while the parent's alignment is disabled.
    if (!control->Parent() || !control->Parent()->AlignDisabled()) return control->SetBounds(left, top, width, height);
    struct TMoving {
        explicit TMoving(TControl* control)
            : Control(control), State(control->ControlState), Move(control->AnchorMove) {
            control->AnchorMove = true;
            control->ControlState += csAligning;
        }
        ~TMoving() {
            // SetBounds may run code that frees the control; the weak reference is then null and
            // nothing is written.
            if (!Control) return;
            Control->AnchorMove = Move;
            // Only this one flag is put back, so that other changes of the state during SetBounds
            // remain.
            Control->ControlState.Put(csAligning, State.Has(csAligning));
        }
        const TWeakRef<TControl> Control;
        const TControlState State;
        const bool Move;
    } const moving(control);
    control->SetBounds(left, top, width, height);
}

TRect GetControlLocalRect(const TControl* control) {
    return {0, 0, control->Width(), control->Height()};
}

static bool IsWindowShown(const TWinControl* control) {
    // IsWindowVisible is also false when a window further up is hidden, but stays true for one
    // that is merely covered.
    return control->HandleAllocated() && IsWindowVisible(control->WindowHandle());
}

bool IsGraphicControlHidden(const TControl* control) {
    // Such a control has no window of its own, so its parent's decides; without a parent it counts
    // as hidden.
    return control->IsLoading() || !control->Parent() || !control->Visible() || !IsWindowShown(control->Parent());
}

bool IsWinControlHidden(const TWinControl* control) {
    return control->IsLoading() || !control->Visible() || !IsWindowShown(control);
}

bool IsScrollableChild(const TControl* control) {
    // Aligned children get their place from the alignment, so scrolling leaves them out even
    // without qfNoScroll.
    return !(GetControlQuickFlags(control) & qfNoScroll) && control->Align() == alNone;
}
