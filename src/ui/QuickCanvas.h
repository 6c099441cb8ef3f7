#pragma once
// The canvas of a quick control: what it paints with, and what painting needs to know about it.
//
//     void TKnob::Paint() {
//         const TDispMetrics& metrics = *QuickCanvas().DispMetrics;
//         TDIB& dib = *QuickCanvas().DIB;
//         dib.FillRect({0, 0, Width(), Height()}, OpaquePixelOf(Color()));
//     }
//
// During Paint the bitmap's drawing origin is the control's corner and its clip rectangle the part that is wanted. The
// canvas's handle draws into the same pixels; controls that never use it set qfDIBOnly, which saves time.
#include "graphics/DIB.h"
#include "graphics/QuickDispMetrics.h"
#include "ui/QuickPaintList.h"
#include "vcl/Controls.h"

enum TQuickFlag : int {
    qfNoFlicker = 0x1,         // outside a buffer root: paints through a buffer of its own
    qfPerRect = 0x2,           // paints each rectangle of its visible area by itself, for costly backgrounds
    qfDIBOnly = 0x4,           // draws into the bitmap only, never through the canvas's handle
    qfTransparent = 0x8,       // lets its parent shine through
    qfBufferRoot = 0x10,       // paints itself and everything in it into one buffer
    qfNoOwnPaint = 0x20,       // only its children are painted
    qfOverlay = 0x40,          // paints once more after its children, see IsOverlayPass
    qfEraseBackground = 0x80,  // the window erases its background, as plain windows do
    qfDesignHit = 0x100,       //
    qfSolid = 0x200,           // takes the mouse; without it the mouse goes to what lies below
    qfTouchTarget = 0x400,     // fingers that land beside it are taken for it
    qfPreciseHitTest = 0x800,  // takes the mouse only where it is drawn
    qfNoScroll = 0x1000,       // stays where it is when its parent scrolls its children
    qfHotMargins = 0x2000,     // takes the mouse also in its margins
    qfKeepFocus = 0x4000,      // a form inside another one that doesn't take the focus when it is shown or clicked
};

class TQuickControlCanvasEx : public TControlCanvas {
public:
    TDIB* DIB = nullptr;  // to paint into; null outside Paint
    const TDispMetrics* DispMetrics = &UnscaledMetrics;
    int QuickFlags = 0;          // of the control; SetQuickFlags changes them
    bool IsOverlayPass = false;  // Paint is called a second time, after the children
    TQuickPaintList PaintList;   // used by windowed controls
};

TQuickControlCanvasEx* QuickCanvasOf(const TControl* control);  // null when it has another canvas, or none

int GetControlQuickFlags(const TControl* control);                           // 0 for other controls
const TDispMetrics& GetControlDispMetrics(const TControl* control);          // unscaled for other controls
void SetControlDispMetrics(TControl* control, const TDispMetrics& metrics);  // and of all its children
