#pragma once
// What all knobs and sliders do, without their look. The user turns them
//   - by dragging: the pointer vanishes and moves without end; Ctrl makes it fine
//   - by the wheel: Ctrl half steps, Shift double ones, Alt from pause to pause
//   - by holding the button above or below the middle (wwIncMode), by the extra buttons, by touch and gestures
//   - back to the default value by a middle click, Alt and a click, or two taps
// A pause is a value where a drag rests for a moment; Shift or Ctrl at the press passes them by.
//
// Descendants paint ShownPosition, which glides after the value, and Light, the glow of a pressed or hovered control.
#include "controls/knobs/WheelMotion.h"
#include "controls/Selectors.h"

enum TWheelOption {
    wwAutoSize,
    wwCentered,           // shows the value from the middle of the range
    wwRight,              // shows it from the end
    wwEndless,            // beyond Max comes Min
    wwPause,              // the default value is the only pause
    wwRulerPauses,        // pauses at the big marks of the ruler
    wwRulerPauses_Small,  // at all marks
    wwShowDisabled,       // never lights up, and looks as if it were off
    wwNoMouseRelocation,
    wwSmoothing,       // ShownPosition glides; set when loaded, for ranges above 32
    wwTweakSmoothing,  // also while dragging
    wwBorder,
    wwNoPress,
    wwKnobBeforeMask,
    wwBigLine,
    wwShadow,
    wwIncMode,
    wwSliderIncMode,
    wwNeedRelease,     // OnRelease also when a drag ends where it began
    wwDelayedChange,   // OnRelease also when a drag rests for 60 ms
    wwNoVisSmoothing,  // strips of pictures show whole frames
    wwInvalidateHandle,
    wwFixedMoveSpeed,  // touch and pen move as slowly as the mouse
    wwFlipOrientation,
    wwNoRightClick,
};
using TWheelOptions = TSet<TWheelOption>;

class TCustomWheel : public TCustomSelector {
public:
    TWheelOptions Options() const { return FOptions; }
    void SetOptions(TWheelOptions value);
    int MoveSpeed = 32;                             // a pixel moves the value by a 16th of this, a wheel notch by half
    int SlowMotionDiv = 4;                          // 1..256: with Ctrl so many times finer
    void FitMoveSpeed(float pixels, float ranges);  // so that a drag over so many pixels covers so many ranges
    TWeakRef<TCustomWheel> LinkedWheel;             // turned by the other direction of a drag
    TMouseButton MouseButton() const { return FMouseButton; }
    void SetMouseButton(TMouseButton value);
    int HotSideX() const { return FHotSideX; }  // takes the mouse so many pixels beyond its sides
    int HotSideY() const { return FHotSideY; }
    void SetHotSideX(int value);
    void SetHotSideY(int value);

    const std::vector<int>& Pauses() const { return FPauses; }
    virtual void SetPauses(std::span<const int> values);
    void SetPauses(std::initializer_list<int> values) { SetPauses(std::span(values.begin(), values.size())); }
    bool IsAtPause() const;

    // ---- For descendants
    void Init() override;
    void Loaded() override;
    void Shutdown() override;
    void SetDefaultValue(int value) override;
    void SetLimit(int index, int value) override;
    void SetValueEx(int value, bool notify) override;
    void UpdateClientArea() override;
    void ChangeScale(int m, int d) override;
    void Dispatch(TMessage& message) override;

    virtual void BeginDrag();
    virtual void DragBy(double pixels, TShiftState shift);  // at 96 per inch
    virtual void SetFinePosition(double position);          // what is shown, 0..1
    virtual int PauseMarkMode() { return 0; }  // 0: shows no pauses, 1: bypassed by this press, 2: shows them
    virtual void PositionChanged() { Invalidate(); }
    virtual void SetPressed(bool value);
    virtual int RepeatInterval(bool first);                 // of side stepping, in milliseconds
    virtual void RepeatStep(int& interval);                 // one side step
    virtual int SideStepAt(int position);                   // positive: steps up when held there, the faster the larger
    virtual void StepByWheel(int steps);                    // 8: a notch
    virtual int ValueAtPoint(int, int, int&) { return 0; }  // vpTake, vpDrag

    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;
    void DoTouch() override;
    void DoGesture(const TGestureEventInfo& info, bool& handled) override;

protected:
    enum TValueAtPoint { vpTake = 1, vpDrag = 2 };
    enum class TDragState { None, Drag, SideStepping, ButtonStepping, Touch };

    // For painting
    double ShownPosition = 0;                          // 0..1
    float Light = 0;                                   // 0..1
    double WheelScale() const { return FWheelScale; }  // 1 / range, where an endless one counts Max + 1 as its end
    double ValueFraction() const { return (double(Value()) - Min()) * FWheelScale; }
    double FractionOf(int value) const { return (double(value) - Min()) * FWheelScale; }
    bool Pressed() const { return FPressed; }
    bool IgnorePauses() const { return FIgnorePauses; }
    bool CanLight() const { return !FOptions.Has(wwShowDisabled); }
    TFXWhen FXWhen = FX_OnPress;  // published by descendants
    TFXBlink FXBlink = FX_NoBlink;
    TTrackBarOrientation Orientation = trVertical;

    // For side stepping
    TDragState DragState() const { return FDragState; }
    bool IsSideStepping() const {
        return FDragState == TDragState::SideStepping || FDragState == TDragState::ButtonStepping;
    }
    int StartValue = NoDefault;  // of a drag; while side stepping the value at which to stop. NoDefault: none

    void UpdateShownPosition();
    void SetValueFromDrag(int64_t value, bool notify, bool smooth);
    void SetLight(bool value);

private:
    TWheelRange Range() const;  // with the pauses that count now
    bool IsVertical() const { return (Orientation == trVertical) != FOptions.Has(wwFlipOrientation); }
    void SmoothTick();
    void StopSmoothing();
    void LightTick();

    bool IsResetPress(TMouseButton button, TShiftState shift) const;
    void ResetByPress(TMouseButton button, TShiftState shift, int x, int y);
    bool TakeValueAtPoint(int x, int y);  // False: the press ends with that
    bool StartDrag(TShiftState shift, int x, int y);
    bool StartSideStepping(bool byButton, TShiftState shift, int x, int y);
    void EndPress(int x, int y);
    void EndLook();
    void DragAcross(double up, double right, TShiftState shift);
    void RepeatTick(TObject*);
    void DelayedChangeTick(TObject*);
    void SetHotSide(int value);
    void StepToPause(bool up);
    void TouchDown();
    void TouchMove();
    void GestureDrag(const TGestureEventInfo& info);

    TWheelOptions FOptions{wwAutoSize};
    std::vector<int> FPauses;
    double FWheelScale = 0;
    int FHotSideX = 0, FHotSideY = 0;
    TMouseButton FMouseButton = mbLeft;
    bool LightTarget = false, IsMouseOver = false;

    // The press that is going on
    TWheelDrag Drag;
    TDragState FDragState = TDragState::None;
    bool FPressed = false, FIgnorePauses = false;
    bool IsSnapping = false;        // the shown position jumps to the value that is being set
    TShiftState FineMask;           // the keys and buttons that make it fine
    int HotSide = 0;                // what SideStepAt said
    TCursor OwnCursor = crDefault;  // while HotSide isn't 0 another one tells the direction
    bool IsSettingCursor = false;
    float TouchX = 0, TouchY = 0;
    double GestureLast = 0;
};
