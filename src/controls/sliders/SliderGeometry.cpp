/*
 * Computes the places of rail, handle, ruler and shadow from a slider's look, and converts between
 * positions, track places and control places. MeasureSlider does the work once, in an order that
 * matters: the handle first, then the rail that leaves room for it, then the pan of the rail, and
 * last the way of the values and the painted outside. The methods of the result only read it. They
 * work in the downward track, and ToControl turns a rectangle for a horizontal slider.
 */
#include "controls/sliders/SliderGeometry.h"

#include <algorithm>
#include <cmath>

#include "vcl/SysUtils.h"

// The whole pixel that holds all of a fraction
static int CeilEdge(float x) {
    return Round(x + 0.49999997f);
}

// Gives value the lowest bit of other: 18 beside 25 becomes 19. A handle as odd or even as the
// control is wide has the same whole number of pixels free on both sides.
static int WithParityOf(int value, int other) {
    return (value & ~1) | (other & 1);
}

// Depends on the order of the enum: whatever stands from VSH_SoftBumpKnob on, VSH_PointUp
// included, becomes as wide as it is long.
static bool IsKnob(TVectorSliderHandleStyle style) {
    return style == VSH_None || style >= VSH_SoftBumpKnob;
}

// How far the marks of pauses lie outside.
static int PauseMargin(TVectorSliderPauseStepStyle style, const TDispMetrics& m) {
    switch (style) {
        case VSPS_Dot:
            return m.Scale(3) + m.Scale(1);
        case VSPS_Bar:
            return m.Scale(1) + m.Scale(1);
        case VSPS_Ruler:
            return m.Scale(2) + m.Scale(1);
        case VSPS_HorseShoe:
            return m.Scale(3);
        default:
            return 0;
    }
}

// The rail gives way to a ruler on one side.
static void PanRail(TSliderGeometry& g, const TSliderLook& look, float across, float line, float margin) {
    const float pan = std::clamp(look.RulerPan, -1.f, 1.f), half = g.Handle.Right;
    const float room = across - float(look.RailSize) - 2 * look.RailOutline - 6 * line - 2 * margin;
    const float shift = pan * room / 2, middle = g.Middle();
    // The target is the mirror image of the new middle, which is why the rail moves by middle -
    // target. With across 60, a shift of 10 and a handle 18 wide, the target is 20 and the rail's
    // middle goes from 30 to 40. The limits keep the handle inside the control.
    const float target = std::max(std::min(middle - shift, across - half - margin), half + margin);
    const auto moved = float(Round(shift));
    if (pan < 0)
        g.RulerLow = pan <= -1 ? across : std::fabs(moved);
    else
        g.RulerHigh = pan >= 1 ? 0 : across - std::max(moved, 0.f);
    // The ruler's reach is already set here, so RulerPan still acts on it when the rail stays.
    if (look.KeepsRailCentred) return;
    const auto by = float(Round(middle - target));
    g.Rail.Left += by;
    g.Rail.Right += by;
}

static void MeasureOutside(TSliderGeometry& g, const TSliderLook& look, const TDispMetrics& metrics) {
    TRect& outside = g.OutsideRect;
    // The shadow falls downwards in the control. Upright, the handle at the smallest value can
    // touch the lower edge, so the whole shadow hangs out; lying, it counts from the handle's
    // lower side.
    const int shadowEnd = g.IsHorizontal ? CeilEdge(g.Middle() + g.Handle.Right + g.Shadow)
                                         : look.Height + std::max(0, CeilEdge(g.Shadow));
    outside = {0, 0, look.Width, std::max(look.Height, shadowEnd)};
    const int margin = PauseMargin(look.PauseMarks, metrics);
    if (margin == 0) return;
    // A pan of 0 passes both tests and gets the margin on both sides.
    if (look.RulerPan >= 0) (g.IsHorizontal ? outside.Top : outside.Left) = -margin;
    if (look.RulerPan > 0) return;
    if (g.IsHorizontal)
        outside.Bottom = std::max(outside.Bottom, look.Height + margin);
    else
        outside.Right = look.Width + margin;
}

TSliderGeometry MeasureSlider(const TSliderLook& look, const TDispMetrics& metrics) {
    TSliderGeometry g;
    g.IsHorizontal = look.IsHorizontal;
    g.Turn = look.IsHorizontal ? look.Width : 0;
    const int across = look.IsHorizontal ? look.Height : look.Width;
    const int along = look.IsHorizontal ? look.Width : look.Height;

    const int length = std::max(look.HandleSize, 0);
    const int width = IsKnob(look.HandleStyle)
                          ? length
                          : std::max(WithParityOf(Round(float(length) * look.HandleSizeAspect), across), 0);
    // With an odd thin line the middle is a pixel and not an edge: length 30 gives -14 to 16, with
    // an even one -15 to 15.
    const int top = -((length - (metrics.ThinLineWidth & 1)) / 2);
    g.Handle = {float(-width) / 2, float(top), float(width) / 2, float(top + length)};
    g.Shadow = float(Round(float(std::max(width, length)) * look.ShadowSize));

    const float side = float(across - look.RailSize) / 2;
    const int plate = look.IsCarved ? std::max(0, Round(float(across) * 0.15f)) : 0;
    // The ends are where the handle just fits. Without a plate, along 200 and a handle from -14 to
    // 16 give a rail from 14 to 185; the origin is then 184, where the handle covers 170 to 200.
    g.Rail = {side, float(plate - top), side + float(look.RailSize), float(along - (top + length) - plate + 1)};
    g.RulerHigh = float(across);
    // Needs Handle and Rail complete, as it reads the handle's half width and the rail's middle.
    PanRail(g, look, float(across), metrics.LineWidthF, look.IsCarved ? float(metrics.Scale(3)) : 0);

    g.Origin = g.Rail.Bottom - 1;
    g.Span = std::min(g.Rail.Top - g.Origin, 0.f);  // 0: too short for its handle
    MeasureOutside(g, look, metrics);
    return g;
}

double TSliderGeometry::PositionAt(double alongTrack) const {
    // A span of 0 would divide by zero; such a slider reports 0.
    return Span < 0 ? std::clamp((alongTrack - Origin) / Span, 0.0, 1.0) : 0;
}

TRectF TSliderGeometry::HandleAt(double position, bool snap) const {
    const float x = Middle(), y = snap ? float(Round(At(position))) : At(position);
    return {x + Handle.Left, y + Handle.Top, x + Handle.Right, y + Handle.Bottom};
}

TRectF TSliderGeometry::ToControl(const TRectF& r) const {
    if (!IsHorizontal) return r;
    const auto width = float(Turn);
    // The track's top, the largest value, comes to the right. Bottom and Top change places so that
    // Left stays the smaller: in a width of 200, 170 to 200 becomes 0 to 30.
    return {width - r.Bottom, r.Left, width - r.Top, r.Right};
}

TSliderGeometry::TFill TSliderGeometry::Fill(double position, TFillOrigin origin, bool snap) const {
    const float end = At(position);
    TFill fill = {end, Origin};
    if (origin == TFillOrigin::Max) fill = {Origin + Span, end};
    if (origin == TFillOrigin::Middle) {
        const float middle = Origin + Span / 2;
        fill = {std::min(middle, end), std::max(middle, end)};
    }
    if (snap) fill = {float(Round(fill.From)), float(Round(fill.To))};
    // Makes To exclusive, so the pixel of the end itself is filled. It comes after the rounding to
    // keep whole edges whole.
    fill.To += 1;
    return fill;
}
