#pragma once
// The arithmetic of knobs and sliders: how far the mouse must move for a value.
//
// A drag has a position of its own, finer than the value. At a pause (a detent) the value rests while the position
// crosses a stretch of 20 pixels. Pauses are in ascending order; to pass them by, leave them out.
#include <cstdint>
#include <span>

struct TWheelRange {
    int Min = 0, Max = 0;
    bool IsEndless = false;  // beyond Max comes Min
    int MoveSpeed = 32;      // a pixel moves the value by a 16th of this
    int SlowMotionDiv = 4;   // at least 1
    std::span<const int> Pauses;
};

// Results may lie outside of the range.
class TWheelDrag {
public:
    void Begin(const TWheelRange& range, int value);
    int64_t Move(const TWheelRange& range, double pixels, bool isFine);

private:
    double Position = 0;  // in 1 / (16 * SlowMotionDiv) of a value, plus the stretches of the pauses passed
    bool StartsAtPause = false;
};

// The mouse wheel: 8 steps are a notch. Never jumps over a pause.
int64_t WheelStepTarget(const TWheelRange& range, int value, int steps);
int NextPause(const TWheelRange& range, int value, bool up);  // or the end of the range

// Side stepping: a button held near the low or the high end of a control steps its value. Positive at the low end, the
// larger the farther out; 0 in the middle. An eighth of the control starts it, a third keeps it going.
int SideStepsAt(int position, int low, int high, int minimumZone, float unscale, bool isStepping);

struct TSideStep {
    int Step, Interval;  // the change of the value, and the time until the next step
};
TSideStep SideStepOf(int hotSide, int moveSpeed, int interval, float trueScale);
