/*
 * Turns pointer movement into deltas without end by moving the pointer across its monitor whenever
 * it leaves an inner area. BeginEndlessDrag fills the shared globals, EndlessDragMove measures
 * from EndlessDragLast and wraps, and EndEndlessDrag puts the pointer back. EndlessDragStart.X is
 * also the mark of a running drag. Positions are in physical pixels, so the caller's point is
 * converted at the start.
 */
#include "ui/EndlessDrag.h"

#include "vcl/WinControls.h"

#include <cstdlib>

#include "core/Rects.h"
#include "core/VistaUtil.h"

TPoint EndlessDragStart = {NoEndlessDrag, 0}, EndlessDragLast, EndlessDragDelta;
TShiftState EndlessDragMode;
int EndlessDragGain = 1;
TRect EndlessDragClip;
double EndlessDragPerpendicular = 0;

static bool IsByTouch() {
    return EndlessDragMode.Has(ssTouch) || EndlessDragMode.Has(ssPen);
}

static bool ReadPointer(TPoint& point) {
    const auto read = WinApiEntries.GetPhysicalCursorPos ? WinApiEntries.GetPhysicalCursorPos : GetCursorPos;
    return read(reinterpret_cast<POINT*>(&point));
}

static bool MovePointer(TPoint point) {
    const auto move = WinApiEntries.SetPhysicalCursorPos ? WinApiEntries.SetPhysicalCursorPos : SetCursorPos;
    return move(point.X, point.Y);
}

void TopWindowLogicalToPhysical(TControl* control, TPoint& point) {
    if (!control) return;
    while (control->Parent()) control = control->Parent();
    if (auto* top = dynamic_cast<TWinControl*>(control))
        LogicalToPhysicalPointSafe(top->ParentWindow() ? top->ParentWindow() : top->Handle(),
                                   reinterpret_cast<POINT&>(point));
}

// The monitor of the point, as far as the pointer may go on it, without a margin in which it turns round.
static TRect WrapArea(TPoint point) {
    RECT clip = {};
    const bool isClipped = GetClipCursor(&clip);
    MONITORINFO monitor = {};
    monitor.cbSize = sizeof monitor;
    const HMONITOR handle = MonitorFromPoint({point.X, point.Y}, MONITOR_DEFAULTTONULL);
    // Without a monitor at the point only the cursor's clip counts. If that is missing too, the
    // area is empty and the pointer is not wrapped. An unclipped monitor of 1920 by 1080 at 0, 0
    // gives 32, 32 to 1888, 1048.
    if (handle && GetMonitorInfoW(handle, &monitor)) {
        if (!isClipped) clip = monitor.rcMonitor;
        IntersectRect(&clip, &clip, &monitor.rcMonitor);
    }
    TRect area = {clip.left, clip.top, clip.right, clip.bottom};
    InflateRectBy(area, -32);
    return area;
}

bool BeginEndlessDrag(TControl* control, TPoint screenPoint, TShiftState mode) {
    if (IsEndlessDragging()) return false;
    TopWindowLogicalToPhysical(control, screenPoint);
    EndlessDragStart = EndlessDragLast = screenPoint;
    EndlessDragDelta = {};
    EndlessDragMode = mode;
    EndlessDragGain = IsByTouch() ? 3 : 1;
    EndlessDragClip = WrapArea(screenPoint);
    // Windows counts these calls, so each successful begin needs its one end, or the pointer stays
    // hidden.
    ShowCursor(FALSE);
    return true;
}

// One step round the area when the position has left it.
static int Wrap(int position, int low, int high) {
    if (high <= low) return position;
    if (position < low) return position + (high - low);
    if (position > high) return position - (high - low);
    return position;
}

static bool IsCloser(TPoint p, TPoint to, TPoint than) {
    const auto distance = [p](TPoint q) { return std::abs(p.X - q.X) + std::abs(p.Y - q.Y); };
    return distance(to) < distance(than);
}

void EndlessDragMove() {
    TPoint point;
    // Cleared before the checks, so a caller that adds the delta adds nothing when no drag runs or
    // the pointer can't be read.
    EndlessDragDelta = {};
    if (!IsEndlessDragging() || !ReadPointer(point)) return;
    // From Y 500 to 490 gives 10, or 30 with a gain of 3.
    EndlessDragDelta = {(EndlessDragLast.X - point.X) * EndlessDragGain,
                        (EndlessDragLast.Y - point.Y) * EndlessDragGain};
    EndlessDragLast = point;
    const TRect& clip = EndlessDragClip;
    if (IsByTouch() || IsRectEmptyEx(clip)) return;
    const TPoint wrapped = {Wrap(point.X, clip.Left, clip.Right), Wrap(point.Y, clip.Top, clip.Bottom)};
    if (wrapped == point) return;
    // Remote sessions and some desktops refuse. The next movement then counts from where the pointer really is, or the
    // value would jump by a whole screen.
    TPoint now;
    // When the pointer is nearer to its new place, the exact wrapped point is kept, so what the
    // hand moved in between counts next time.
    if (MovePointer(wrapped) && ReadPointer(now)) EndlessDragLast = IsCloser(now, wrapped, point) ? wrapped : now;
}

bool EndEndlessDrag() {
    if (!IsEndlessDragging()) return false;
    if (!IsByTouch()) MovePointer(EndlessDragStart);
    ShowCursor(TRUE);
    // Comes after the pointer was put back, since that still needs the X that is overwritten here.
    EndlessDragStart.X = NoEndlessDrag;
    return true;
}
