// The value of a knob, the position that it shows, and its light.
#include "controls/knobs/Wheels.h"

#include <algorithm>
#include <cmath>

#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"

void TCustomWheel::Init() {
    TCustomSelector::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker);
    ControlStyle += csTouch;
    Touch().InteractiveGestures = {igZoom, igRotate, igTwoFingerTap};
    Touch().InteractiveGestureOptions = {igoParentPassthrough};
    Touch().TabletOptions = {toPressAndHold};
    SetMouseButton(mbLeft);
    SetLimit(1, 65536);
    UpdateBoundsRect({Left(), Top(), Left() + 29, Top() + 29});
    UpdateClientArea();
}

void TCustomWheel::Loaded() {
    TCustomSelector::Loaded();
    if (int64_t(Max()) - Min() > 32) FOptions += wwSmoothing;
    // SetLimit leaves the shown position alone while loading, so it is brought up to date here.
    UpdateShownPosition();
}

void TCustomWheel::Shutdown() {
    // An owner that is going, too, can't be told any more.
    if (Owner() && Owner()->IsDestroying()) OnChange = OnRelease = {}, OnMouseUp = {};
    // A press still going on is ended like a real release, which stops its timer and the endless
    // drag before the base class shuts down.
    if (FDragState != TDragState::None) MouseUp(mbLeft, {}, 0, 0);
    TCustomSelector::Shutdown();
}

// ---- Settings

void TCustomWheel::SetOptions(TWheelOptions value) {
    if (value == FOptions) return;
    const bool pauseChanged = value.Has(wwPause) != FOptions.Has(wwPause);
    FOptions = value;
    // This needs the new FOptions, since SetDefaultValue looks at wwPause there to make the
    // default value the pause.
    if (pauseChanged) SetDefaultValue(DefaultValue());
    // Setting Min to itself recomputes FWheelScale, which depends on wwEndless.
    SetLimit(0, Min());
    Invalidate();
}

void TCustomWheel::SetDefaultValue(int value) {
    TCustomSelector::SetDefaultValue(value);
    if (FOptions.Has(wwPause) && value != NoDefault) SetPauses({value});
}

void TCustomWheel::SetLimit(int index, int value) {
    TCustomSelector::SetLimit(index, value);
    // An endless range has one step more, from Max back to Min: 0..359 gets 1/360, so that 359
    // isn't shown at the same place as 0. An empty range gets the scale 0 instead of a division by
    // zero.
    const double range = double(Max()) - Min() + FOptions.Has(wwEndless);
    FWheelScale = range > 0 ? 1 / range : 0;
    if (!IsLoading()) UpdateShownPosition();
}

void TCustomWheel::FitMoveSpeed(float pixels, float ranges) {
    // This inverts the drag, where a pixel at 96 per inch moves MoveSpeed / 16 values. A range of
    // 0..127 over 200 pixels at scale 1 gives 127 * 16 / 200, rounded to 10. With 0 pixels the
    // result isn't finite and MoveSpeed stays.
    const double speed = (double(Max()) - Min()) * 16 * Metrics().TrueScaleFactor * ranges / pixels;
    if (std::isfinite(speed)) MoveSpeed = int(std::lrint(std::clamp(speed, 1.0, 1e9)));
}

void TCustomWheel::SetMouseButton(TMouseButton value) {
    FMouseButton = value;
    // Besides Ctrl, the button opposite to the main one makes a drag fine. EndLook calls this with
    // the unchanged button just to restore the mask.
    FineMask = {ssCtrl, value == mbLeft ? ssRight : ssLeft};
}

void TCustomWheel::SetPauses(std::span<const int> values) {
    FPauses.assign(values.begin(), values.end());
    // TWheelDrag::Move stops at the first pause above its position and NextPause searches by
    // halves, so both rely on ascending order. Duplicates stay, and each holds a drag for a
    // stretch of its own.
    std::sort(FPauses.begin(), FPauses.end());
    Invalidate();
}

bool TCustomWheel::IsAtPause() const {
    return std::find(FPauses.begin(), FPauses.end(), Value()) != FPauses.end();
}

void TCustomWheel::SetHotSideX(int value) {
    FHotSideX = value;
    UpdateClientArea();
}

void TCustomWheel::SetHotSideY(int value) {
    FHotSideY = value;
    UpdateClientArea();
}

void TCustomWheel::UpdateClientArea() {
    TCustomSelector::UpdateClientArea();
    HotClientRect.Left -= FHotSideX;
    HotClientRect.Right += FHotSideX;
    HotClientRect.Top -= FHotSideY;
    HotClientRect.Bottom += FHotSideY;
}

void TCustomWheel::ChangeScale(int m, int d) {
    FHotSideX = FHotSideX * m / d;
    FHotSideY = FHotSideY * m / d;
    TCustomSelector::ChangeScale(m, d);
}

// ---- Value and shown position

void TCustomWheel::SetValueEx(int value, bool notify) {
    value = ClampToRange(value, Min(), Max());
    const bool changed = value != FValue;
    FValue = value;
    UpdateShownPosition();
    if (changed && notify && OnChange) OnChange(this);
}

void TCustomWheel::SetValueFromDrag(int64_t value, bool notify, bool smooth) {
    // UpdateShownPosition reads this flag from within SetValueEx and then jumps instead of
    // gliding.
    IsSnapping = !smooth;
    // The limit is applied while the value still has 64 bits, so a far drag can't overflow the int
    // that SetValueEx takes.
    const auto limit = FOptions.Has(wwEndless) ? WrapToRange : ClampToRange;
    SetValueEx(limit(value, Min(), Max()), notify);
    IsSnapping = false;
}

void TCustomWheel::UpdateShownPosition() {
    const double position = ValueFraction();
    if (position == ShownPosition) return;
    const bool smooth =
        FOptions.Has(wwSmoothing) && !IsSnapping && UISmoothingFactor > 0 && !IsGraphicControlHidden(this);
    // If the clock doesn't take the tick, the position jumps. A jump during a glide needs no
    // unregistering: the next tick finds no distance left and ends the glide itself.
    if (!smooth || !AnimClockRegister(Bind<&TCustomWheel::SmoothTick>(this), false)) SetFinePosition(position);
}

void TCustomWheel::SetFinePosition(double position) {
    ShownPosition = position;
    PositionChanged();
}

void TCustomWheel::SmoothTick() {
    const bool isEndless = FOptions.Has(wwEndless);
    double position = ShownPosition;
    // One round for each elapsed frame keeps the speed of the glide the same when ticks come late.
    for (int frames = AnimClockElapsedFrames(); frames > 0; frames--) {
        double distance = ValueFraction() - position;
        // A distance of 0.9 becomes -0.1, so the glide passes the seam between Max and Min instead
        // of crossing the whole range.
        if (isEndless) distance -= std::nearbyint(distance);  // the short way round
        if (std::fabs(distance) < 0.0005) return StopSmoothing();
        position += distance * AnimSmoothCoef;
        position = isEndless ? position - std::floor(position) : std::clamp(position, 0.0, 1.0);
    }
    SetFinePosition(position);
}

void TCustomWheel::StopSmoothing() {
    if (AnimClockUnregister(Bind<&TCustomWheel::SmoothTick>(this))) SetFinePosition(ValueFraction());
}

// ---- Light

void TCustomWheel::SetPressed(bool value) {
    if (value == FPressed) return;
    FPressed = value;
    // A hover light without blinking ignores the press here; MouseDown, EndPress and the pointer's
    // coming and going switch it.
    if (FXWhen == FX_OnPress || (FXWhen == FX_OnOver && FXBlink != FX_NoBlink)) SetLight(value);
}

void TCustomWheel::SetLight(bool value) {
    if ((value && !CanLight()) || value == LightTarget) return;
    LightTarget = value;
    // Without animation the light jumps, but the tick is still registered: it repaints, turns a
    // blinking light round and unregisters itself when done.
    if (FancyAnimationLevel < 1) Light = value;
    if (AnimClockRegister(Bind<&TCustomWheel::LightTick>(this), true)) return;
    Light = value;
    PositionChanged();
}

void TCustomWheel::LightTick() {
    const bool byDemand = FXWhen == FX_OnDemand;
    bool isDone = false;
    if (LightTarget) {
        Light = (Light - 1) * float(AnimDecayPerFrame(300)) + 1;
        // The light only approaches 1, so blinking turns round at 63/64, and a steady light counts
        // as done at 2047/2048. A press holds a blinking light on, except with FX_OnDemand, where
        // the press has no say.
        if (Light >= 0.984375f && FXBlink != FX_NoBlink && (!FPressed || byDemand))
            LightTarget = false;
        else
            isDone = Light >= 0.99951171875f;
    } else {
        Light *= float(AnimDecayPerFrame(900));
        const bool blinks = (FXBlink == FX_BlinkOnOver && IsMouseOver) || (FPressed && !byDemand);
        if (Light <= 0.015625f && CanLight() && blinks)
            LightTarget = true;
        else
            isDone = Light <= 0.00048828125f;
    }
    if (isDone) {
        // The last small remainder is dropped, so the light rests at exactly 0 or 1.
        Light = LightTarget;
        AnimClockUnregister(Bind<&TCustomWheel::LightTick>(this));
    }
    PositionChanged();
}
