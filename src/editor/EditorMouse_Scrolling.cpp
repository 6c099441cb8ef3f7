// Moving the view by mouse and by touch, and by dragging something beyond its edges.
#include <algorithm>
#include <cmath>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"
#include "ui/AnimClock.h"
#include "ui/EndlessDrag.h"

// Moves and zooms the view by mouse, by touch and while something is dragged past the edges. A
// gesture notes at its start what lay below the pointer, and later events compute the view from
// those values instead of adding up small steps. DragState keeps gestures apart, so a touch begins
// just when nothing else is running. Automatic scrolling runs on the animation clock between mouse
// moves, with AutoScrollX and AutoScrollY as its speeds. AxisZoomFlags decides which axes take
// part.
constexpr int ZoomsTimes = 1, ZoomsLevels = 2;  // AxisZoomFlags

void TEditorMouse::BeginScroll(TQuickScroller* scroller, int x, int y) {
    if (Editor.Frozen) FlashFreezeBtn();
    scroller->BeginDragFrom(Editor.EnvVisual, x, y);
}

void TEditorMouse::HidePoints() {
    Editor.PointsVisible = false;
    Editor.Repaint();
}

void TEditorMouse::BeginPan(TShiftState shift, int x, int y) {
    AnchorPoint = {x, y};
    AnchorTime = Editor.TimeScroller->Position();
    AnchorLevel = Editor.LevelScroller->Position();
    GestureTime = Editor.View->PixelToTime(x);
    // The level bar runs downwards while levels grow upwards, so its positions are negated levels.
    GestureLevel = -Editor.View->PixelToLevel(y);
    ZoomSpanTime = Editor.TimeScroller->SelLength();
    ZoomSpanLevel = Editor.LevelScroller->SelLength();
    ZoomWay = 0;
    // Zooming by mouse needs a double press and a level axis that can zoom; otherwise the press
    // pans.
    const bool zooms = shift.Has(ssDouble) && Editor.View->AxisZoomFlags() & ZoomsLevels;
    // If the endless drag does not start, DragState stays as it was and the points remain visible.
    if (zooms && !BeginEndlessDrag(Editor.EnvVisual, Editor.EnvVisual->ClientToScreen({x, y}), shift)) return;
    DragState = zooms ? Zooming : Panning;
    if (Editor.EditMode != emSample) HidePoints();
    ShowPanCursor();
}

void TEditorMouse::ShowPanCursor() {
    constexpr TCursor cursors[] = {crDefault, crSizeWE, crSizeNS, crSizeAll};
    // The flags serve as the index: 0 for no axis, 1 for times, 2 for levels, 3 for both.
    Editor.EnvVisual->SetCursor(cursors[Editor.View->AxisZoomFlags() & 3]);
}

void TEditorMouse::Pan(int x, int y) {
    const int axes = Editor.View->AxisZoomFlags();
    // Counts from the press: with 5 as the old position and 0.01 per pixel, 40 pixels to the left
    // scroll to 5.4.
    if (axes & ZoomsTimes) Editor.TimeScroller->ScrollTo(AnchorTime + (AnchorPoint.X - x) * Editor.View->TimePerPixel);
    if (axes & ZoomsLevels)
        Editor.LevelScroller->ScrollTo(AnchorLevel + (AnchorPoint.Y - y) * Editor.View->LevelPerPixel);
}

// Each 100 pixels downwards double what is shown. What lay below the mouse stays there.
void TEditorMouse::Zoom() {
    EndlessDragMove();
    ZoomWay -= EndlessDragDelta.Y;
    // 100 gives 2 and -50 about 0.71. The limits keep the factor finite and above 0 on a very long
    // drag.
    const double factor = std::exp2(std::clamp(ZoomWay / 100.0, -64.0, 64.0));
    const auto zoom = [factor](TQuickScroller& bar, double span, double anchor) {
        // The factor refers to the span at the press, but ZoomAround works on the present one. If
        // 4 was shown then and 6 now, a factor of 2 asks for 8 / 6. The anchor is passed as a
        // share of the visible range; an empty range would divide by zero.
        if (bar.SelLength() > 0)
            bar.ZoomAround(factor * span / bar.SelLength(), (anchor - bar.Position()) / bar.SelLength());
    };
    const int axes = Editor.View->AxisZoomFlags();
    if (axes & ZoomsTimes) zoom(*Editor.TimeScroller, ZoomSpanTime, GestureTime);
    if (axes & ZoomsLevels) zoom(*Editor.LevelScroller, ZoomSpanLevel, GestureLevel);
}

// ---- Beyond the edges

void TEditorMouse::UpdateAutoScroll(int x, int y) {
    // Gives how far a position lies past the edge, with a border of 3 pixels inside. For a size of
    // 200, position 1 gives -2, 196 gives 0 and 197 gives 1.
    const auto beyond = [](int position, int size) {
        constexpr int border = 3;
        if (position < border) return position - border;
        return position >= size - border ? position - size + border + 1 : 0;
    };
    const int axes = Editor.View->AxisZoomFlags();
    // INT_MAX means that the caller has no position for this axis, whose speed then stays as it
    // is.
    if (x != INT_MAX) AutoScrollX = axes & ZoomsTimes ? beyond(x, Editor.EnvVisual->Width()) : 0;
    if (y != INT_MAX) AutoScrollY = axes & ZoomsLevels ? beyond(y, Editor.EnvVisual->Height()) : 0;
    if (AutoScrollX || AutoScrollY)
        AnimClockRegister(Bind<&TEditorMouse::AutoScrollTick>(this), false);
    else
        StopAutoScroll();
}

void TEditorMouse::StopAutoScroll() {
    AutoScrollX = AutoScrollY = 0;
    AnimClockUnregister(Bind<&TEditorMouse::AutoScrollTick>(this));
}

// The farther beyond, the faster.
void TEditorMouse::AutoScrollTick() {
    const double elapsed = double(AnimClockElapsedFrames()) * AnimClockFramePeriod();
    const auto scroll = [elapsed](TQuickScroller& bar, int speed, double perPixel) {
        constexpr double pixelsPerMs = 0.0125, most = 16;
        // Being 10 pixels beyond for 16 ms scrolls by 10 * 16 * 0.0125 = 2 pixels. The limit of 16
        // is reached at 80 pixels and also stops a late tick from leaping.
        const double step = std::min(std::abs(speed) * elapsed * pixelsPerMs, most);
        if (speed) bar.ScrollTo(bar.Position() + (speed < 0 ? -step : step) * perPixel);
    };
    const int speedY = AutoScrollY;  // scrolling moves the mouse, which may end it all
    scroll(*Editor.TimeScroller, AutoScrollX, Editor.View->TimePerPixel);
    scroll(*Editor.LevelScroller, speedY, Editor.View->LevelPerPixel);
}

// ---- Touch

void TEditorMouse::EnvVisualGesture(TObject*, const TGestureEventInfo& info, bool& handled) {
    if (!Editor.Sample && !Editor.Envelope) return;
    handled = true;
    switch (info.GestureID) {
        case igiPan:
            return TouchPan(info);
        case igiZoom:
            return TouchZoom(info);
        case igiTwoFingerTap:
            // Ignored while another gesture runs, whose starting values would no longer fit the
            // changed view.
            if (DragState != NotDragging || PointDragging) return;
            if (Editor.View->AxisZoomFlags() & ZoomsTimes) Editor.View->ZoomTo(-1, -1);
            if (Editor.View->AxisZoomFlags() & ZoomsLevels) Editor.View->ZoomLevelTo(-1, -1);
            return;
        case igiPressAndTap:
            return PressAndTap(info);
        default:
            handled = false;
    }
}

void TEditorMouse::BeginTouch(int state, TPoint location) {
    DragState = state;
    GestureTime = Editor.View->PixelToTime(location.X);
    GestureLevel = -Editor.View->PixelToLevel(location.Y);
}

void TEditorMouse::TouchPan(const TGestureEventInfo& info) {
    if (info.Flags.Has(gfBegin) && DragState == NotDragging && !PointDragging) {
        BeginTouch(TouchPanning, info.Location);
        HidePoints();
    }
    // Events of a pan that could not begin, because something else was being dragged, end here.
    if (DragState != TouchPanning) return;
    const int axes = Editor.View->AxisZoomFlags();
    // Finds the left edge at which the touched time lies below the finger: time 3 at pixel 200
    // with 0.01 per pixel puts the start at 1.
    if (axes & ZoomsTimes) Editor.TimeScroller->ScrollTo(GestureTime - info.Location.X * Editor.View->TimePerPixel);
    if (axes & ZoomsLevels) Editor.LevelScroller->ScrollTo(GestureLevel - info.Location.Y * Editor.View->LevelPerPixel);
    if (!info.Flags.Has(gfEnd)) return;
    DragState = NotDragging;
    UpdatePointsVisible();
}

void TEditorMouse::TouchZoom(const TGestureEventInfo& info) {
    if (info.Flags.Has(gfBegin) && DragState == NotDragging && !PointDragging) {
        BeginTouch(TouchZooming, info.Location);
        // Span times distance stays constant during the gesture. Showing 4 with the fingers 100
        // pixels apart gives 400, so at 200 pixels 2 are shown. The minimum of 1 avoids a division
        // by zero.
        ZoomSpanTime = Editor.TimeScroller->SelLength() * std::max(info.Distance, 1);
        Editor.View->SetDraftSpectrum(true);
        HidePoints();
    }
    if (DragState != TouchZooming) return;
    const int axes = Editor.View->AxisZoomFlags();
    if (axes & ZoomsTimes) {
        const double span = ZoomSpanTime / std::max(info.Distance, 1);
        // Without a sample there is an envelope, as EnvVisualGesture has checked.
        const bool isFixed = !Editor.Sample && Editor.Envelope->FixedLength != TCustomMEnvelope::NoFixedLength;
        const int width = std::max(Editor.EnvVisual->Width() - Editor.View->ViewMargins.Left -
                                       Editor.View->ViewMargins.Right - (isFixed ? 1 : 0),
                                   1);
        // Keeps the time first touched below the middle of the gesture, also when the fingers
        // wander.
        const double start = GestureTime - info.Location.X * span / width;
        Editor.TimeScroller->SetSelRange(start, start + span);
    }
    if (axes & ZoomsLevels) Editor.LevelScroller->ScrollTo(GestureLevel - info.Location.Y * Editor.View->LevelPerPixel);
    if (!info.Flags.Has(gfEnd)) return;
    DragState = NotDragging;
    Editor.View->SetDraftSpectrum(false);
    UpdatePointsVisible();
}

// One finger stays and another one taps beside it: to the left of it this spans what will be shown, to the right it
// selects.
void TEditorMouse::PressAndTap(const TGestureEventInfo& info) {
    const bool begins = info.Flags.Has(gfBegin), ends = info.Flags.Has(gfEnd);
    if (begins && DragState == NotDragging && !PointDragging && info.TapLocation != info.Location) {
        if (info.TapLocation.X < info.Location.X || Editor.EditMode != emSample)
            BeginTouch(TapZooming, info.Location);
        else
            EnvVisualMouseDown(nullptr, mbLeft, {ssCtrl, ssLeft}, info.TapLocation.X, info.TapLocation.Y);
        if (!ends) return;
    }
    // Outside of zooming the gesture acts as a mouse: the resting finger supplies the moves, and
    // the end of the gesture releases the button.
    if (DragState != TapZooming) {
        EnvVisualMouseMove(nullptr, {ssCtrl}, info.Location.X, info.Location.Y);
        if (ends) EnvVisualMouseUp(nullptr, mbLeft, {}, info.Location.X, info.Location.Y);
        return;
    }
    if (!ends) return;
    DragState = NotDragging;
    // The braces matter: with a list std::minmax returns values, while with two arguments it would
    // return references to temporaries that are gone by the next line.
    const auto [from, to] = std::minmax({GestureTime, Editor.View->PixelToTime(info.Location.X)});
    // GestureLevel was stored negated for the scroll bar, so it is turned back into a level here.
    const auto [low, high] = std::minmax({-GestureLevel, Editor.View->PixelToLevel(info.Location.Y)});
    const int axes = Editor.View->AxisZoomFlags();
    if (axes & ZoomsTimes) Editor.View->ZoomTo(from, to);
    if (axes & ZoomsLevels) Editor.View->ZoomLevelTo(high, low);
}
