#include "core/Rects.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

bool RectsOverlap(const TRect& a, const TRect& b) {
    return a.Left < b.Right && b.Left < a.Right && a.Top < b.Bottom && b.Top < a.Bottom;
}
bool PtInRectEx(const TRect& r, TPoint p) {
    return r.Left <= p.X && p.X < r.Right && r.Top <= p.Y && p.Y < r.Bottom;
}
bool IsRectEmptyEx(const TRect& r) {
    return r.Left >= r.Right || r.Top >= r.Bottom;
}

void ClearPoint(TPoint& p) {
    p = {};
}
void ClearRect(TRect& r) {
    r = {};
}
void SetPointTo(TPoint& p, int x, int y) {
    p = {x, y};
}
void SetRectTo(TRect& r, int left, int top, int right, int bottom) {
    r = {left, top, right, bottom};
}

void OffsetRectBy(TRect& r, int dx, int dy) {
    r = {r.Left + dx, r.Top + dy, r.Right + dx, r.Bottom + dy};
}
void InflateRectXY(TRect& r, int dx, int dy) {
    r = {r.Left - dx, r.Top - dy, r.Right + dx, r.Bottom + dy};
}
void InflateRectBy(TRect& r, int d) {
    InflateRectXY(r, d, d);
}

void ClipRectTo(TRect& r, const TRect& bounds) {
    r = {std::max(r.Left, bounds.Left), std::max(r.Top, bounds.Top), std::min(r.Right, bounds.Right),
         std::min(r.Bottom, bounds.Bottom)};
    if (IsRectEmptyEx(r)) r = {r.Left, r.Top, r.Left, r.Top};
}

void TransposeRect(TRect& r) {
    r = {r.Top, r.Left, r.Bottom, r.Right};
}
void ScaleRect(TRect& r, int mul, int div) {
    r = {mul * r.Left / div, mul * r.Top / div, mul * r.Right / div, mul * r.Bottom / div};
}

bool RectChangeStrip(TRect& strip, const TRect& a, const TRect& b) {
    strip = {std::min(a.Left, b.Left), std::min(a.Top, b.Top), std::max(a.Right, b.Right),
             std::max(a.Bottom, b.Bottom)};
    if (a.Top == b.Top && a.Bottom == b.Bottom) {
        if (a.Left == b.Left)
            strip.Left = std::min(a.Right, b.Right);
        else if (a.Right == b.Right)
            strip.Right = std::max(a.Left, b.Left);
        else
            return false;
        return true;
    }
    if (a.Left != b.Left || a.Right != b.Right) return false;
    if (a.Top == b.Top)
        strip.Top = std::min(a.Bottom, b.Bottom);
    else if (a.Bottom == b.Bottom)
        strip.Bottom = std::max(a.Top, b.Top);
    else
        return false;
    return true;
}

float DistanceToRect(int x, int y, const TRect& r) {
    const float dx = float(std::max({r.Left - x, x - r.Right, 0}));
    const float dy = float(std::max({r.Top - y, y - r.Bottom, 0}));
    return dx == 0 ? dy : dy == 0 ? dx : std::sqrt(dx * dx + dy * dy);
}

namespace {

// One axis of a snap: the edges of the window as it is and as it will be.
struct TSnapAxis {
    int MovingLow, MovingHigh;
    int32_t &MovedLow, &MovedHigh;
    int& Limit;

    bool Try(int edge, int target) {
        const int difference = target - edge;
        if (std::abs(difference) >= Limit) return false;
        Limit = std::abs(difference);
        MovedLow = MovingLow + difference;
        MovedHigh = MovingHigh + difference;
        return true;
    }
    // Outside, edge to edge.
    bool Touch(int low, int high) {
        const bool first = Try(MovingLow, high);
        return Try(MovingHigh, low) || first;
    }
    // Side by side, in line.
    void Align(int low, int high) {
        Try(MovingLow, low);
        Try(MovingHigh, high);
    }
};

}  // namespace

bool SnapRectTo(TRect& moved, const TRect& moving, const TRect& target, int& snapX, int& snapY) {
    TRect reach = target;
    InflateRectXY(reach, snapX, snapY);
    if (!RectsOverlap(moving, reach)) return false;
    TSnapAxis x{moving.Left, moving.Right, moved.Left, moved.Right, snapX};
    TSnapAxis y{moving.Top, moving.Bottom, moved.Top, moved.Bottom, snapY};
    const bool beside = x.Touch(target.Left, target.Right);
    if (beside) y.Align(target.Top, target.Bottom);
    const bool above = y.Touch(target.Top, target.Bottom);
    if (above) x.Align(target.Left, target.Right);
    return beside || above;
}
