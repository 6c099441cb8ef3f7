// Rectangles with round corners.
#include <algorithm>

#include "graphics/DIB.h"

namespace {
// Draws only inside a rectangle for a scope.
class TNarrowClip {
public:
    // Old is set before the clip is narrowed, so it holds what the destructor has to put back.
    TNarrowClip(TDIB& dib, const TRect& rect) : Dib(dib), Old(dib.GetClipRect()) {
        Visible = Dib.IntersectClipRect(rect, 0);
    }
    // A copy would restore the old clip a second time, perhaps in the middle of another scope.
    TNarrowClip(const TNarrowClip&) = delete;
    TNarrowClip& operator=(const TNarrowClip&) = delete;
    // Restores even when nothing was visible. Nested clips must end in reverse order, which scopes
    // see to.
    ~TNarrowClip() { Dib.SetClip(Old, 0); }
    explicit operator bool() const { return Visible; }

private:
    TDIB& Dib;
    const TRect Old;
    bool Visible;
};

// The corner squares of a rectangle, with a radius cut to what fits, and which of them are round.
// Callers paint the parts between the squares themselves and must use this Radius, not the one
// they were given.
struct TCorners {
    TRect Rect;
    int Radius;
    bool TopLeft, TopRight, BottomLeft, BottomRight;

    // At most half the shorter side, so the squares can't overlap: 20 by 9 with a radius of 8
    // gives 4. The inner max keeps the upper limit from falling below 0 for a rectangle turned
    // inside out, which clamp doesn't allow.
    TCorners(const TRect& rect, int radius, bool topLeft, bool topRight, bool bottomLeft, bool bottomRight)
        : Rect(rect),
          Radius(std::clamp(radius, 0, std::max(std::min(rect.Width(), rect.Height()) / 2, 0))),
          TopLeft(topLeft),
          TopRight(topRight),
          BottomLeft(bottomLeft),
          BottomRight(bottomRight) {}

    // Paint(square, centre x, centre y, round, top) for each corner, clipped to its square.
    template <class Paint>
    void ForEach(TDIB& dib, Paint&& paint) const {
        if (Radius == 0) return;
        // Here right and bottom are where the far squares begin, not the rectangle's edges.
        const int left = Rect.Left, top = Rect.Top, right = Rect.Right - Radius, bottom = Rect.Bottom - Radius;
        const auto corner = [&](int x, int y, int cx, int cy, bool round) {
            const TRect square = {x, y, x + Radius, y + Radius};
            if (TNarrowClip clip(dib, square); clip) paint(square, float(cx), float(cy), round);
        };
        // Circles are centred on pixels, hence the 1 less on the far sides. From 0 to 20 with
        // radius 4 the centres are 4 and 15, each 4 away from the outermost pixel, 0 or 19.
        corner(left, top, left + Radius, top + Radius, TopLeft);
        corner(right, top, right - 1, top + Radius, TopRight);
        corner(left, bottom, left + Radius, bottom - 1, BottomLeft);
        corner(right, bottom, right - 1, bottom - 1, BottomRight);
    }
};
}  // namespace

// Three rectangles and four corner squares cover the area without overlap, so a translucent colour
// comes out even. With radius 0 the first rectangle is everything.
void TDIB::FillRoundRect(const TRect& rect, int radius, TPixel color, int alpha, bool topLeft, bool topRight,
                         bool bottomLeft, bool bottomRight) {
    const TCorners corners(rect, radius, topLeft, topRight, bottomLeft, bottomRight);
    const auto [left, top, right, bottom] = rect;
    const int r = corners.Radius;
    FillRect({left, top + r, right, bottom - r}, color, alpha);
    FillRect({left + r, top, right - r, top + r}, color, alpha);
    FillRect({left + r, bottom - r, right - r, bottom}, color, alpha);
    corners.ForEach(*this, [&](const TRect& square, float cx, float cy, bool round) {
        // The full circle is drawn each time, and the clip set by ForEach leaves a quarter of it.
        // Its opacity is a fraction: an alpha of 256 becomes 1.
        if (round)
            FillCircle(cx, cy, 0, float(r + 1), color, float(alpha) / 256);
        else
            FillRect(square, color, alpha);
    });
}

void TDIB::FrameRoundRect(const TRect& rect, int radius, int thickness, TPixel color, int alpha, bool topLeft,
                          bool topRight, bool bottomLeft, bool bottomRight) {
    const int size = std::min(rect.Width(), rect.Height());
    if (size <= 0 || thickness <= 0) return;
    // The sides of a frame that fills its rectangle would be painted twice where they meet.
    if (size == 1 || thickness * 2 >= size)
        return FillRoundRect(rect, radius, color, alpha, topLeft, topRight, bottomLeft, bottomRight);
    const TCorners corners(rect, radius, topLeft, topRight, bottomLeft, bottomRight);
    const auto [left, top, right, bottom] = rect;
    // The upright sides begin below both the corner and the top band, hence the larger of the two;
    // end is the part of a band that lies beside the corners. Radius 8 and thickness 2 give 8 and
    // 2, radius 2 and thickness 5 give 5 and 2.
    const int r = corners.Radius, side = std::max(r, thickness), end = std::min(r, thickness);
    FillRect({left, top + side, left + thickness, bottom - side}, color, alpha);
    FillRect({right - thickness, top + side, right, bottom - side}, color, alpha);
    FillRect({left + r, top, right - r, top + end}, color, alpha);
    FillRect({left + r, bottom - end, right - r, bottom}, color, alpha);
    // A band thicker than the radius goes on below the corner squares, and there it spans the full
    // width: with radius 2 and thickness 5 these are rows 2 to 4.
    if (end < thickness) {
        FillRect({left, top + end, right, top + thickness}, color, alpha);
        FillRect({left, bottom - thickness, right, bottom - end}, color, alpha);
    }
    corners.ForEach(*this, [&](const TRect& square, float cx, float cy, bool round) {
        // A ring as thick as the sides, so that it meets them: radius 8 and thickness 2 make it
        // reach from 7 to 9.
        if (round) return FillCircle(cx, cy, float(r + 1 - thickness), float(r + 1), color, float(alpha) / 256);
        // Two strips along the edges; the one upright leaves out what the other has.
        const bool isTop = square.Top == top, isLeft = square.Left == left;
        const int across = isTop ? top : bottom - thickness, upright = isLeft ? left : right - thickness;
        // A strip thicker than the square reaches out of it. The clip cuts that off, or the bands
        // above would be painted twice.
        FillRect({square.Left, across, square.Right, across + thickness}, color, alpha);
        FillRect(
            {upright, isTop ? across + thickness : square.Top, upright + thickness, isTop ? square.Bottom : across},
            color, alpha);
    });
}

void TDIB::GradientRoundRect(const TRect& rect, int radius, TPixel top, TPixel bottom, int alpha, bool topLeft,
                             bool topRight, bool bottomLeft, bool bottomRight) {
    const TCorners corners(rect, radius, topLeft, topRight, bottomLeft, bottomRight);
    const int r = corners.Radius;
    // One gradient seen through several windows: nothing is painted twice, and no seam shows.
    const auto gradient = [&](const TRect& part) {
        if (TNarrowClip clip(*this, part); clip) GradientFillRect(rect, top, bottom, alpha, 1);
    };
    // The middle part takes the full height and the two side parts what lies between the corners;
    // the squares are left for ForEach.
    gradient({rect.Left + r, rect.Top, rect.Right - r, rect.Bottom});
    gradient({rect.Left, rect.Top + r, rect.Left + r, rect.Bottom - r});
    gradient({rect.Right - r, rect.Top + r, rect.Right, rect.Bottom - r});

    // Neither end colour is reached in full: over 3 rows from 0 to 100 a channel takes 25, 50 and
    // 75. The 1 added to the height also rules out a division by zero.
    const auto colorAt = [&](int y) {
        const auto mix = [&](int a, int b) { return a + (b - a) * (y - rect.Top + 1) / (rect.Height() + 1); };
        return TPixel(mix(top.Red(), bottom.Red()), mix(top.Green(), bottom.Green()), mix(top.Blue(), bottom.Blue()),
                      mix(top.Alpha(), bottom.Alpha()));
    };
    corners.ForEach(*this, [&](const TRect& square, float cx, float cy, bool round) {
        if (!round) return gradient(square);
        // A circle has one colour, so the corner is drawn again for each row with just that row
        // visible. The row's clip lies within the square's and gives it back after each turn.
        for (int y = square.Top; y < square.Bottom; ++y)
            if (TNarrowClip row(*this, {square.Left, y, square.Right, y + 1}); row)
                FillCircle(cx, cy, 0, float(r + 1), colorAt(y), float(alpha) / 256);
    });
}
