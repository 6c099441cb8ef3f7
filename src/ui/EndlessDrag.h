#pragma once
// A drag without limits, for knobs, sliders, zooming and scrubbing: the pointer is hidden and only its movement counts.
// Near the edge of its monitor it jumps to the opposite one. At the end it shows up again where it was pressed.
//
//     mouse down: if (!BeginEndlessDrag(this, screenPoint, shift)) return;   // somebody else is dragging
//     mouse move: EndlessDragMove();  value += EndlessDragDelta.Y;
//     mouse up:   EndEndlessDrag();
//
// There is one drag in the process at a time. UI thread only.
#include "vcl/Controls.h"

constexpr int NoEndlessDrag = INT32_MAX;  // EndlessDragStart.X while nobody drags

extern TPoint EndlessDragStart;          // where the pointer will show up again, in physical pixels; may be moved
extern TPoint EndlessDragLast;           // the pointer after the last move
extern TPoint EndlessDragDelta;          // what the last move was: positive is left and up
extern TShiftState EndlessDragMode;      // how it began; with ssTouch or ssPen the pointer is never moved
extern int EndlessDragGain;              // 1, by touch 3; may be changed during the drag
extern TRect EndlessDragClip;            // the pointer jumps when it leaves this
extern double EndlessDragPerpendicular;  // what a knob gathered of the movement across its own direction

bool BeginEndlessDrag(TControl* control, TPoint screenPoint, TShiftState mode);  // False while another drag runs
void EndlessDragMove();
bool EndEndlessDrag();  // False when no drag runs

inline bool IsEndlessDragging() {
    return EndlessDragStart.X != NoEndlessDrag;
}

// From a screen point as the control's window sees it to physical pixels.
void TopWindowLogicalToPhysical(TControl* control, TPoint& point);
