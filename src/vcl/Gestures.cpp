// Windows' own touch gestures, as events of the control below the fingers.
#include "vcl/WinControls.h"

// Answers to WM_TABLET_QUERYSYSTEMGESTURESTATUS
static constexpr struct {
    TTabletOption Option;
    LRESULT Flag;
    bool SetsFlag;  // the option itself, not its absence
} tabletFlags[] = {
    {toPressAndHold, 0x1, false},    {toPenTapFeedback, 0x8, false},      {toPenBarrelFeedback, 0x10, false},
    {toTouchUIForceOn, 0x100, true}, {toTouchUIForceOff, 0x200, true},    {toTouchSwitch, 0x8000, false},
    {toFlicks, 0x10000, false},      {toSmoothScrolling, 0x80000, false}, {toFlickFallbackKeys, 0x100000, false},
};

LRESULT TWinControl::TabletStatus(TPoint screenPos) {
    TControl* child = ControlAtPos(ScreenToClient(screenPos), false);
    const TTabletOptions options = (child ? child : this)->Touch().TabletOptions;
    LRESULT status = 0;
    for (const auto& entry : tabletFlags)
        if (options.Has(entry.Option) == entry.SetsFlag) status |= entry.Flag;
    return status;
}

void TWinControl::ConfigureGestures(TMessage& message) {
    const auto& notify = *reinterpret_cast<const GESTURENOTIFYSTRUCT*>(message.LParam);
    TControl* child = ControlAtPos(ScreenToClient({notify.ptsLocation.x, notify.ptsLocation.y}), false);
    TInteractiveGestures gestures;
    TInteractiveGestureOptions options;
    (child ? child : this)->DoGetGestureOptions(gestures, options);

    DWORD pan = GC_PAN;
    if (options.Has(igoPanSingleFingerHorizontal)) pan |= GC_PAN_WITH_SINGLE_FINGER_HORIZONTALLY;
    if (options.Has(igoPanSingleFingerVertical)) pan |= GC_PAN_WITH_SINGLE_FINGER_VERTICALLY;
    if (options.Has(igoPanGutter)) pan |= GC_PAN_WITH_GUTTER;
    if (options.Has(igoPanInertia)) pan |= GC_PAN_WITH_INERTIA;
    constexpr DWORD allPan = GC_PAN | GC_PAN_WITH_SINGLE_FINGER_VERTICALLY | GC_PAN_WITH_SINGLE_FINGER_HORIZONTALLY |
                             GC_PAN_WITH_GUTTER | GC_PAN_WITH_INERTIA;
    const auto config = [&](DWORD id, TInteractiveGesture gesture, DWORD want, DWORD all) {
        return gestures.Has(gesture) ? GESTURECONFIG{id, want, all & ~want} : GESTURECONFIG{id, 0, all};
    };
    GESTURECONFIG configs[] = {config(GID_ZOOM, igZoom, GC_ZOOM, GC_ZOOM), config(GID_PAN, igPan, pan, allPan),
                               config(GID_ROTATE, igRotate, GC_ROTATE, GC_ROTATE),
                               config(GID_TWOFINGERTAP, igTwoFingerTap, GC_TWOFINGERTAP, GC_TWOFINGERTAP),
                               config(GID_PRESSANDTAP, igPressAndTap, GC_PRESSANDTAP, GC_PRESSANDTAP)};
    SetGestureConfig(FHandle, 0, UINT(std::size(configs)), configs, sizeof configs[0]);
    DefaultHandler(message);
}

void TWinControl::HandleGesture(TMessage& message) {
    GESTUREINFO info{};
    info.cbSize = sizeof info;
    const auto handle = HGESTUREINFO(message.LParam);
    if (!GetGestureInfo(handle, &info) || info.dwID < GID_ZOOM || info.dwID > GID_PRESSANDTAP)
        return DefaultHandler(message);
    const TPoint screen{info.ptsLocation.x, info.ptsLocation.y};
    const auto arguments = DWORD(info.ullArguments);

    TControl* child = ControlAtPos(ScreenToClient(screen), false);
    bool handled = false;
    for (TWeakRef<TControl> control(child ? child : this); control && !handled;) {
        TGestureEventInfo event;
        event.GestureID = igiZoom + int(info.dwID - GID_ZOOM);
        event.Location = control->ScreenToClient(screen);
        event.Flags = TSet<TGestureFlag>::FromBits(info.dwFlags);
        if (info.dwID == GID_ROTATE) event.Angle = GID_ROTATE_ANGLE_FROM_ARGUMENT(arguments);
        if (info.dwID != GID_ROTATE) event.Distance = int(arguments);
        event.TapLocation = {event.Location.X + int16_t(LOWORD(arguments)),
                             event.Location.Y + int16_t(HIWORD(arguments))};
        handled = control->Perform(CM_GESTURE, 0, LPARAM(&event));
        if (!control) break;
        TInteractiveGestures gestures;
        TInteractiveGestureOptions options;
        control->DoGetGestureOptions(gestures, options);
        if (!options.Has(igoParentPassthrough)) break;
        control = control->Parent();
    }
    if (!handled) return DefaultHandler(message);
    CloseGestureInfoHandle(handle);
    message.Result = 0;
}
