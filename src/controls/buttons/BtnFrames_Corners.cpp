// The corners of vector frames: their shapes, and the room that they take from the content.
#include <algorithm>
#include <cmath>

#include "controls/buttons/BtnFrames.h"
#include "core/AllTools.h"
#include "kelvara/IAggRenderer.h"

namespace {

// The path kinds of TDIB::AddRoundRectPath.
enum : uint8_t {
    // These numbers go into TCornerGeometry::Kind as they are, so they must agree with what
    // AddRoundRectPath expects. They can't be renumbered here alone.
    pkStraight = 0,
    pkEllipse = 1,
    pkArrowOutH = 2,
    pkArrowOutV = 3,
    pkArrowInH = 4,
    pkArrowInV = 5,
    pkSkewH = 8,
    pkSkewV = 9,
    pkAltSkewH = 10,
    pkAltSkewV = 11,
    pkPadCut = 12,
    pkPadSoft = 13
};

// One corner before it is fitted to its neighbours. A negative radius marks a hollow corner, for
// which GetCornerGeometry moves the straight edge inwards. The defaults make a square corner.
struct TCornerShape {
    double RadiusX = 0, RadiusY = 0;
    uint8_t Kind = pkStraight;
    double Factor = 1;
};

// Shares of half the frame's height (or width, for the upright variants). ArrowIn is used for the
// radius in ShapeOf and again in InsetOf, so that the content gives way by as much as the arrow
// cuts in.
constexpr double ArrowIn = 0.37091717720031736, ArrowOut = 0.824260393778483;

// The radii may be larger than the frame has room for, because FitCorners reduces them afterwards.
// Here a and d are half the width and half the height, and m is the smaller of them.
TCornerShape ShapeOf(TBtnCornerStyle style, double width, double height, const TDispMetrics& metrics) {
    const double a = width / 2, d = height / 2, m = std::min(a, d);
    // One scaled pixel less than half the shorter side, but never negative, since a negative
    // radius would mean a hollow corner.
    const double pad = std::max(m - metrics.Scale(1), 0.0);
    const auto even = [](double radius, uint8_t kind, double factor) {
        return TCornerShape{radius, radius, kind, factor};
    };
    switch (style) {
        case BC_Rounded_Light:
            // The light and medium radii depend only on the display's scale, not on the size of
            // the frame.
            return even(metrics.ScaleFactor / 3, pkEllipse, 1);
        case BC_Rounded_Medium:
            return even(3.5 * metrics.ScaleFactor, pkEllipse, 1);
        case BC_Rounded_Full:
        case BC_Rounded_Full_MoreRoom:
            return even(m, pkEllipse, 1);
        case BC_Rounded_Full_H:
            // The radius follows the height even in a narrow frame. With all four corners like
            // this at 10 by 20 it is 10, two of them need 20 of a width of 10, and FitCorners
            // halves them to 5.
            return even(d, pkEllipse, 1);
        case BC_Rounded_Full_V:
            return even(a, pkEllipse, 1);
        case BC_Rounded_Rel_Light:
            return even(m / 16, pkEllipse, 1);
        case BC_Balloon_Light:
            return even(m / 3, pkEllipse, 0);
        case BC_Balloon_Medium:
            return even(2 * m / 3, pkEllipse, 0);
        case BC_Balloon_Full:
            return {a, d, pkEllipse, 0.5};
        case BC_CRT:
            return {a, d, pkEllipse, 0};
        case BC_Pad_Soft:
            return even(pad, pkPadCut, 0.92);
        case BC_Pad_Light:
            return even(pad, pkPadSoft, 0.92);
        case BC_Pad_Medium:
            return even(pad, pkPadSoft, 0.84);
        case BC_Pad_Full:
            return even(pad, pkPadSoft, 0.76);
        case BC_Pad_Cut:
            return even(0.4 * m, pkPadCut, 1.0 / 3);
        case BC_Bulge_H:
            return {double(metrics.Scale(4)), m, pkEllipse, 2.0 / 3};
        case BC_Bulge_V:
            return {m, double(metrics.Scale(4)), pkEllipse, 2.0 / 3};
        case BC_Drop_H:
            // The limit of half the width keeps two such corners from meeting, so that the full
            // radius down survives FitCorners.
            return {std::min(2 * d / 3, a), d, pkEllipse, 1};
        case BC_Drop_V:
            return {a, std::min(2 * a / 3, d), pkEllipse, 1};
        case BC_Bean:
            return {a, d, pkEllipse, 0.15};
        case BC_Bean_H:
            return {std::min(2 * d / 3, a), d, pkEllipse, 0.15};
        case BC_Bean_V:
            return {a, std::min(2 * a / 3, d), pkEllipse, 0.15};
        case BC_Bean_Alt_H:
            return {std::min<double>(m, metrics.ScaleF(11)), std::min<double>(d, metrics.ScaleF(11)), pkEllipse, 0.15};
        case BC_Cushion_Light_H:
            return {std::min(0.4 * d, a), d, pkEllipse, 0};
        case BC_Cushion_Medium_H:
            return {std::min(0.5 * d, a), d, pkEllipse, 0.1};
        case BC_Drop_In_H:
            return {-std::min(2 * d / 3, a), d, pkEllipse, 1};
        case BC_Arrow_In_H:
            // With d = 20 the depth is 7.42, which is rounded to -7 and becomes -6.85 with the
            // added 0.15. InsetOf takes the rounded 7 from the content.
            return {Round(-ArrowIn * d) + 0.15, d, pkArrowInH, 0.45};
        case BC_Arrow_In_V:
            return {a, Round(-ArrowIn * a) + 0.15, pkArrowInV, 0.45};
        case BC_Arrow_Out_H:
            return {double(Round(ArrowOut * d)), d, pkArrowOutH, 0.225};
        case BC_Arrow_Out_V:
            return {a, double(Round(ArrowOut * a)), pkArrowOutV, 0.225};
        case BC_Skew_H:
            // The radius down is the whole height, so the skew keeps its size only if the other
            // corner on that side has no radius down. Two of them would need twice the height, and
            // FitCorners would halve them.
            return {0.6590990320875273 * height, height, pkSkewH, 0.3};
        case BC_Skew_V:
            return {width, 0.6590990320875273 * width, pkSkewV, 0.3};
        case BC_AltSkew_H:
            return {0.7121320427833697 * height, height, pkAltSkewH, 0.3};
        case BC_AltSkew_V:
            return {width, 0.7121320427833697 * width, pkAltSkewV, 0.3};
        case BC_SharpSkew_H:
            return {height / 2, height, pkStraight, 1};
        case BC_SharpSkew_V:
            return {width, width / 2, pkStraight, 1};
        // BC_Square and BC_KeepPath end here, with radii of 0.
        default:
            return {};
    }
}

// What a corner takes from the content, across and down.
TPointD InsetOf(TBtnCornerStyle style, double width, double height) {
    // Less than the radius, as a curve leaves room beside it: a BC_Rounded_Full frame of 40 by 20
    // has a radius of 10 but gives up only 2.5 on each side. Styles that aren't listed, such as
    // BC_Rounded_Medium, take nothing.
    const double a = width / 2, d = height / 2, m = std::min(a, d);
    switch (style) {
        case BC_Rounded_Full:
            return {m / 4, m / 4};
        case BC_Rounded_Full_MoreRoom:
            return {m / 10, m / 10};
        case BC_Rounded_Full_H:
        case BC_Arrow_Out_H:
            return {d / 4, 0};
        case BC_Rounded_Full_V:
        case BC_Arrow_Out_V:
            return {0, a / 3};
        case BC_Drop_H:
            return {m / 6, 0};
        case BC_Drop_V:
            return {0, m / 6};
        case BC_Drop_In_H:
            return {2 * m / 3, 0};
        case BC_Arrow_In_H:
            return {double(Round(ArrowIn * d)), 0};
        case BC_Arrow_In_V:
            return {0, double(Round(ArrowIn * a))};
        case BC_Skew_H:
        case BC_AltSkew_H:
        case BC_SharpSkew_H:
            return {0.3 * height, 0};
        case BC_Skew_V:
        case BC_AltSkew_V:
        case BC_SharpSkew_V:
            return {0, 0.3 * width};
        default:
            return {};
    }
}

}  // namespace

TCornerGeometry GetCornerGeometry(const TBtnFrameParams& params) {
    const TRectF r = params.Rect();
    // An inverted rectangle counts as one without extent, so its size can't turn ordinary radii
    // negative.
    const double width = std::max(r.Width(), 0.0f), height = std::max(r.Height(), 0.0f);
    TCornerGeometry g = {r.Left, r.Top, r.Right, r.Bottom, {}, {}, {}, {}};
    for (size_t i = 0; i < 4; ++i) {
        const TCornerShape shape = ShapeOf(params.Corners[i], width, height, *params.Metrics);
        const auto rx = g.RadiusX[i] = float(shape.RadiusX);
        const auto ry = g.RadiusY[i] = float(shape.RadiusY);
        g.Factor[i] = float(shape.Factor);
        g.Kind[i] = shape.Kind;
        // Hollow corners reach outwards from a straight edge that lies further in.
        const bool isLeft = i == 0 || i == 3, isTop = i < 2;
        // Measured from the original edge and not from the one already moved, so two hollow
        // corners on one side don't add up: the deeper one decides. A radius of -6.85 moves a left
        // edge from 0 to 6.85.
        if (rx < 0 && isLeft) g.Left = std::max(g.Left, r.Left - rx);
        if (rx < 0 && !isLeft) g.Right = std::min(g.Right, r.Right + rx);
        if (ry < 0 && isTop) g.Top = std::max(g.Top, r.Top - ry);
        if (ry < 0 && !isTop) g.Bottom = std::min(g.Bottom, r.Bottom + ry);
    }
    // Only now are the edges final. Hollow corners have made the sides shorter, and the radii must
    // fit what is left.
    FitCorners(g);
    return g;
}

// One factor for all corners, taken from the tightest side, keeps their proportions. If radii of 8
// and 12 share a side of 10, the factor is 0.5 and they become 4 and 6, while the radii of the
// other sides are halved too.
void FitCorners(TCornerGeometry& g) {
    float factor = 1;
    const auto fit = [&factor](float a, float b, float side) {
        // Hollow corners use up nothing of the side between the moved edges.
        const float sum = std::max(a, 0.0f) + std::max(b, 0.0f);
        if (sum > side) factor = std::min(factor, std::max(side, 0.0f) / sum);
    };
    fit(g.RadiusX[0], g.RadiusX[1], g.Right - g.Left);
    fit(g.RadiusX[3], g.RadiusX[2], g.Right - g.Left);
    fit(g.RadiusY[0], g.RadiusY[3], g.Bottom - g.Top);
    fit(g.RadiusY[1], g.RadiusY[2], g.Bottom - g.Top);
    if (factor == 1) return;
    // Negative radii keep their size, because the edges have already been moved by exactly that
    // much.
    for (float* radii : {g.RadiusX, g.RadiusY})
        for (int i = 0; i < 4; ++i) radii[i] *= radii[i] > 0 ? factor : 1;
}

void AddBtnFramePath(const TBtnFrameParams& params, TDIB& dib) {
    dib.AddRoundRectPath(GetCornerGeometry(params));
}

// Replaces the rectangle in Params by the content's. Each side gives up the larger inset of its
// two corners. All insets come from the size at the start, so the order of the four sides doesn't
// matter.
void InsetForCorners(TBtnFrameParams& params) {
    const TRectF r = params.Rect();
    std::array<TPointD, 4> inset;
    for (size_t i = 0; i < 4; ++i) inset[i] = InsetOf(params.Corners[i], r.Width(), r.Height());
    // A trace more than the inset, so that a rectangle on whole pixels doesn't round back outwards.
    constexpr double trace = 1.0 / 65536;
    params.Left += float(std::max(inset[0].X, inset[3].X) + trace);
    params.Top += float(std::max(inset[0].Y, inset[1].Y) + trace);
    params.Right -= float(std::max(inset[1].X, inset[2].X) + trace);
    params.Bottom -= float(std::max(inset[2].Y, inset[3].Y) + trace);
}

// The test needs the frame as the renderer's current path, so any path that was begun there before
// is replaced.
bool HitTestBtnFrame(const TBtnFrameParams& params, TDIB& dib, float x, float y) {
    AddBtnFramePath(params, dib);
    return dib.GetRenderer()->HitTest(x, y, 0);
}

TEdgeExtent GetFrameEdgeExtent(const TBtnFrameParams& params, TFrameEdge edge) {
    const TCornerGeometry g = GetCornerGeometry(params);
    const auto inset = [&](size_t corner) {
        switch (params.Corners[corner]) {
            case BC_Bean:
            case BC_Bean_H:
            case BC_Bean_V:
            case BC_Bean_Alt_H:
                // BC_Bean has half the width as its radius. Subtracted on both sides it would
                // leave a straight part of length 0, so for beans the edge counts in full.
                return 0.0f;
            case BC_Arrow_Out_H:
                return g.RadiusX[corner] * 0.85f;
            default:
                return g.RadiusX[corner];
        }
    };
    if (edge == TFrameEdge::Right) return {params.Top + inset(1), params.Bottom - inset(2)};
    return {params.Left + inset(3), params.Right - inset(2)};
}
