/*
 * Draws a horizontal scroll strip and turns mouse input into a position from 0 to Max. Dragging
 * the handle sets the position at once, while the arrows and the track beside the handle move
 * Target and let Glide approach it on the animation clock. Both ways end in MoveTo, which alone
 * changes FPosition and calls OnChange. Exact keeps the unrounded position between frames.
 */
#include "ui/menus/MenuScroller.h"

#include <algorithm>
#include <cmath>

#include "ui/AnimClock.h"
#include "ui/RepeatTimer.h"

void TMenuScroller::Init() {
    TQuickGraphicControl::Init();
    SetQuickFlags(QuickFlags() | qfDIBOnly);
    ControlStyle -= csDoubleClicks;
}

// ---- Where it stands

void TMenuScroller::SetRange(int max) {
    Max = std::max(max, 0);
    // Clamps the old position to the new range and ends a running glide.
    SetPosition(FPosition);
}

void TMenuScroller::SetPosition(int position) {
    Stop();
    MoveTo(float(std::clamp(position, 0, Max)));
    Target = FPosition;
}

void TMenuScroller::ScrollTo(int position) {
    Target = std::clamp(position, 0, Max);
    // Without the clock it jumps straight to the target.
    if (!AnimClockRegister(Bind<&TMenuScroller::Glide>(this), true)) SetPosition(Target);
}

void TMenuScroller::Stop() {
    AnimClockUnregister(Bind<&TMenuScroller::Glide>(this));
    Target = FPosition;
}

void TMenuScroller::Glide() {
    float rest = Exact - float(Target);
    // The distance shrinks by a power of the elapsed frames, so skipped frames don't slow the
    // glide.
    rest *= float(std::pow(AnimDecayPerFrame(350), AnimClockElapsedFrames()));
    // The decay alone would only creep towards zero; under half a pixel counts as arrived.
    if (std::abs(rest) < 0.5f) {
        rest = 0;
        AnimClockUnregister(Bind<&TMenuScroller::Glide>(this));
    }
    MoveTo(float(Target) + rest);
}

void TMenuScroller::MoveTo(float position) {
    Exact = position;
    const int rounded = int(std::lround(position));
    if (rounded == FPosition) return;
    FPosition = rounded;
    Invalidate();
    if (OnChange) OnChange(this);
}

// ---- The mouse

TRect TMenuScroller::HandleRect() {
    const int width = std::min(TrackWidth() / 4 + 2, 128);
    // A strip 446 wide has a track of 400 and a handle of 102. At half of Max the handle starts at
    // 23 + 298 / 2 = 172.
    const int left = ArrowsWidth + (Max ? int(int64_t(TrackWidth() - width) * FPosition / Max) : 0);
    return {left, 0, left + width, Height()};
}

void TMenuScroller::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    TQuickGraphicControl::MouseDown(button, shift, x, y);
    if (button != mbLeft) return;
    const TRect handle = HandleRect();
    if (x >= handle.Left && x < handle.Right) {
        Stop();
        Grab = x - handle.Left;
        Invalidate();
        return;
    }
    const bool isArrow = x < ArrowsWidth || x >= Width() - ArrowsWidth;
    PressStep = (isArrow ? LineSize : PageSize) * (x < handle.Left ? -1 : 1);
    // Adds to Target, not to the current position, so repeats during a glide add up: two steps of
    // 50 from 0 aim at 100.
    ScrollBy(PressStep);
    StartRepeatTimer(300, Bind<&TMenuScroller::RepeatStep>(this));
    Invalidate();
}

void TMenuScroller::RepeatStep(TObject*) {
    SetRepeatInterval(100);
    ScrollBy(PressStep);
}

void TMenuScroller::MouseMove(TShiftState shift, int x, int y) {
    TQuickGraphicControl::MouseMove(shift, x, y);
    const int room = TrackWidth() - HandleRect().Width();
    // Reverses the formula in HandleRect; SetPosition clamps drags past the ends. A very short
    // track leaves no room to divide by.
    if (Grab >= 0 && room > 0) SetPosition(int(int64_t(x - Grab - ArrowsWidth) * Max / room));
}

void TMenuScroller::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    Grab = -1;
    PressStep = 0;
    StopRepeatTimerOf(this);
    Invalidate();
    TQuickGraphicControl::MouseUp(button, shift, x, y);
}

// ---- Painting

void TMenuScroller::Paint() {
    TDIB& dib = *QuickCanvas().DIB;
    dib.FillRect({0, 0, Width(), Height()}, OpaquePixelOf(Color()));
    TRect handle = HandleRect();
    const int gap = Metrics().Scale(3);
    handle = {handle.Left, gap, handle.Right, Height() - gap};
    dib.FillRoundRect(handle, handle.Height() / 2, OpaquePixelOf(HandleColor), Grab >= 0 ? 256 : 176, true, true, true,
                      true);
    const auto drawArrow = [&](int left, float direction, bool isPressed, bool isUseful) {
        const float alpha = !isUseful ? 0.28f : isPressed ? 1 : 0.85f;
        const float x = float(left) + float(ArrowsWidth - 1) / 2, y = float(Height() - 1) / 2;
        const float wing = Metrics().ScaleF(3), line = Metrics().ScaleF(1);
        for (const float side : {-1.0f, 1.0f})
            dib.DrawLineF(x - direction * wing / 2, y + side * wing, x + direction * wing / 2, y, line,
                          OpaquePixelOf(HandleColor), 0, alpha);
    };
    drawArrow(0, -1, PressStep<0, FPosition> 0);
    drawArrow(Width() - ArrowsWidth, 1, PressStep > 0, FPosition < Max);
}
