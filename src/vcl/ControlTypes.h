#pragma once
// The small types of controls and their events.
#include "vcl/Components.h"

// ---- Place in the parent
enum TAlign { alNone, alTop, alBottom, alLeft, alRight, alClient, alCustom };
enum TAnchorKind { akLeft, akTop, akRight, akBottom };
using TAnchors = TSet<TAnchorKind>;
enum TAlignment { taLeftJustify, taRightJustify, taCenter };

struct TSizeConstraints {  // 0: no limit
    int MinWidth = 0, MinHeight = 0, MaxWidth = 0, MaxHeight = 0;
};

// ---- What a control is, and what it is doing
enum TControlStyleElement {
    csAcceptsControls,
    csCaptureMouse,       // holds the mouse while a button is down
    csClickEvents,        // a release over the control is a click
    csSetCaption,         // without a caption it shows its name
    csOpaque,             // covers its parent wholly
    csDoubleClicks,       // the second press comes as a double click
    csNoStdEvents,        // takes no mouse and key events
    csNoDesignVisible,    //
    csDesignInteractive,  //
    csTouch,              // handles touch itself: mouse messages that stand for touch are not for it
    csQuickTransparent,   // set instead of csOpaque on controls that let their parent shine through
};
using TControlStyle = TSet<TControlStyleElement>;

enum TControlStateElement {
    csLButtonDown,
    csClicked,
    csDragLost,  // somebody took the mouse during a press, so that its release means nothing
    csAlignmentNeeded,
    csFocusing,
    csCreating,
    csPaintCopy,  // is painting into somebody else's bitmap
    csDestroyingHandle,
    csAligning,
};
using TControlState = TSet<TControlStateElement>;

// ---- Mouse and keys
enum TMouseButton { mbLeft, mbRight, mbMiddle, mbX1, mbX2 };
enum TShiftElement {
    ssShift,
    ssAlt,
    ssCtrl,
    ssLeft,
    ssRight,
    ssMiddle,
    ssDouble,   // a double click; with the wheel: a horizontal one
    ssTouch,    // comes from a finger
    ssPen,      // comes from a pen
    ssCommand,  // the system's own touch handling made it
};
using TShiftState = TSet<TShiftElement>;

using TMouseEvent = TMethod<void(TObject* sender, TMouseButton button, TShiftState shift, int x, int y)>;
using TMouseMoveEvent = TMethod<void(TObject* sender, TShiftState shift, int x, int y)>;
using TMouseWheelEvent =
    TMethod<void(TObject* sender, TShiftState shift, int wheelDelta, TPoint screenPos, bool& handled)>;
using TMouseActivateEvent = TMethod<void(TObject* sender, TMouseButton button, TShiftState shift, int x, int y,
                                         int hitTest, int& answer)>;                 // answer: MA_ACTIVATE ...
using TKeyEvent = TMethod<void(TObject* sender, uint16_t& key, TShiftState shift)>;  // key := 0 takes it
using TKeyPressEvent = TMethod<void(TObject* sender, wchar_t& key)>;
using TContextPopupEvent = TMethod<void(TObject* sender, TPoint mousePos, bool& handled)>;  // (-1, -1): by key
using TCanResizeEvent = TMethod<void(TObject* sender, int& width, int& height, bool& resize)>;

using TCursor = int16_t;  // an index of Screen's cursors
constexpr TCursor crDefault = 0, crNone = -1, crArrow = -2, crCross = -3, crIBeam = -4, crSizeNESW = -6, crSizeNS = -7,
                  crSizeNWSE = -8, crSizeWE = -9, crUpArrow = -10, crHourGlass = -11, crNo = -18, crAppStart = -19,
                  crHelp = -20, crHandPoint = -21, crSizeAll = -22, crSize = -22;

// ---- Touch
enum TInteractiveGesture { igZoom, igPan, igRotate, igTwoFingerTap, igPressAndTap };
using TInteractiveGestures = TSet<TInteractiveGesture>;
enum TInteractiveGestureOption {
    igoPanSingleFingerHorizontal,
    igoPanSingleFingerVertical,
    igoPanInertia,
    igoPanGutter,
    igoParentPassthrough,  // what isn't handled goes to the parent
};
using TInteractiveGestureOptions = TSet<TInteractiveGestureOption>;
enum TTabletOption {
    toPressAndHold,
    toPenTapFeedback,
    toPenBarrelFeedback,
    toTouchUIForceOn,
    toTouchUIForceOff,
    toTouchSwitch,
    toFlicks,
    toSmoothScrolling,
    toFlickFallbackKeys
};
using TTabletOptions = TSet<TTabletOption>;
enum TGestureFlag { gfBegin, gfInertia, gfEnd };

constexpr int igiZoom = 259, igiPan = 260, igiRotate = 261, igiTwoFingerTap = 262, igiPressAndTap = 263;

struct TGestureEventInfo {
    int GestureID = 0;  // igiZoom ...
    TPoint Location;    // client coordinates
    TSet<TGestureFlag> Flags;
    double Angle = 0;    // igiRotate, in radians
    int Distance = 0;    // between two fingers
    TPoint TapLocation;  // igiPressAndTap
};
using TGestureEvent = TMethod<void(TObject* sender, const TGestureEventInfo& info, bool& handled)>;

struct TTouchManager {
    TInteractiveGestures InteractiveGestures;
    TInteractiveGestureOptions InteractiveGestureOptions;
    TTabletOptions TabletOptions{toPressAndHold};
    bool ParentTabletOptions = true;
};
