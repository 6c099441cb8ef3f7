// The rail of a knob in its eleven styles, and the value on it.
#include <algorithm>
#include <cmath>

#include "controls/knobs/VectorWheelPainter.h"
#include "controls/Shades.h"

// Draws the rail and the value on it, and decides how much room is left for the gear. Each style
// sets InsideRail before it returns, even when the cap is painted alone and the drawing is
// skipped, because the gear builds on it. Gauges fill a pie under the gear, the line is a bare
// arc, and rulers put marks or segments between the gear and the edge. Values run clockwise, so
// angles fall as values rise, and Angles.End - Angles.Start is the part of the circle that the
// rail leaves open.
constexpr float Pi = 3.14159265f;

void TVectorWheelPainter::PaintRail() {
    switch (Knob.RailStyle) {
        case VWR_None:
            InsideRail = std::nearbyint(R * Knob.GearSize);
            break;
        case VWR_Gauge:
        case VWR_FlatGauge:
            return PaintGauge();
        case VWR_Line:
            return PaintLineRail();
        case VWR_SolidRulerIn:
        case VWR_SolidRulerOut:
            return PaintSolidRuler();
        default:
            return PaintRuler();
    }
}

// What a gear gets of the room within a ring.
float TVectorWheelPainter::RoomInside(float ring) const {
    // The second term keeps two line widths free even for a large gear: a ring of 48 with
    // LineWidth 1 gives 43 at a GearSize of 0.9, but 46 at 1.
    return std::min(std::nearbyint(ring * Knob.GearSize), ring - 2 * LineWidth);
}

// ---- Gauges: a ring that fills up

void TVectorWheelPainter::PaintGauge() {
    const float radius = R - ThinWidth, edge = radius + ThinWidth + 0.5f, gap = Angles.End - Angles.Start;
    const bool isFlat = Knob.RailStyle == VWR_FlatGauge;
    InsideRail = RoomInside(radius);
    if (IsCapAlone) return;
    // Two plain discs do here; the ghost belongs to the other branch and isn't painted.
    if (isFlat && Angles.IsFullTurn()) {
        Disc(radius - 0.20710678f, edge, DarkRail, 1);
        Disc(0, radius + 0.5f, RailColor, 1);
    } else {
        PiePath(radius, Angles.Start, Angles.At(1));
        // With an opening of up to 36 degrees the outline is a disc or ring around the whole
        // circle instead of a stroke along the pie.
        if (gap <= Pi / 5) {
            Disc(Angles.IsFullTurn() ? radius - 0.20710678f : 0, edge, DarkRail, 1);
        } else {
            Renderer.SetStrokeParams(ThinWidth, ThinWidth + 0.70710678f);
            Renderer.SetLineColor(DarkRail);
            Renderer.DrawPath(aggStrokePath);
        }
        if (isFlat) {
            Renderer.SetFillColor(RailColor);
        } else {
            Renderer.RadialGradientEx(CX, CY + radius, 2 * radius, nullptr, 1.5, aggFill);
            Shade(RailColor, 0, -12, 0, 1, aggFill);
        }
        // Fills the pie built above and covers the inner half of the stroke. It has to come before
        // PaintGhost, which begins another path.
        FillPath();
        PaintGhost(radius);
    }
    // Follows ShownPosition like the pointer does, so the two move together; the rulers take
    // ValueFraction.
    const auto [from, to] = Angles.Fill(float(Knob.ShownPosition), Knob.Options(), 0.2356194f);
    PiePath(radius, from, to);
    FillPath(ShowsOff ? WithAlpha(FillColor, 0x60) : FillColor);
}

void TVectorWheelPainter::PaintGhost(float radius) {
    if (!Knob.OnGhostVectorCircle || IsMeasuring) return;
    TColor color = 0;
    float from = 0, to = 0, pointer = Pointer;
    // All values start at 0, and if the handler leaves them so, the pie has no extent.
    Knob.OnGhostVectorCircle(&Knob, color, from, to, pointer);
    PiePath(radius, from, to);
    // Gives a colour without alpha a faint one, 0x20 of 0xFF.
    FillPath(color | 0x20000000);
}

// ---- A plain ring

void TVectorWheelPainter::PaintLineRail() {
    // At least one pixel and at most two line widths, in whole pixels: with LineWidth 1 an R of 15
    // gives 1, an R of 50 gives 2.
    const float width = std::nearbyint(0.05f * R < 1 ? 1 : std::min(2 * LineWidth, 0.05f * R)), radius = R - width;
    InsideRail = RoomInside(radius);
    if (IsCapAlone) return;
    // No opening means a full ring, which an arc with coinciding ends can't draw.
    if (Angles.End <= Angles.Start) return Disc(radius + 0.5f, R + 0.5f, DarkRail, 1);
    const float middle = radius + width / 2;
    Renderer.SetLineWidth(width);
    Renderer.SetLineColor(DarkRail);
    Renderer.BeginPath();
    MoveTo(At(Angles.Start, middle));
    // The test is on the opening, not on the arc: an opening of 90 degrees leaves an arc of 270,
    // so the large one is wanted.
    ArcTo(middle, Angles.End - Angles.Start <= Pi, true, At(Angles.End, middle));
    Renderer.DrawPath(aggStrokePath);
}

// ---- Rulers

// Between which angles the marks are lit.
TVectorWheelPainter::TSpan TVectorWheelPainter::ActiveSpan() const {
    const auto value = float(Knob.ValueFraction());
    if (Has(vwFillRuler)) {
        const auto [from, to] = Angles.Fill(value, Knob.Options(), 0);
        // Sorted, since Fill may return the larger angle first and TSpan.Has needs Low below High.
        return {std::min(from, to), std::max(from, to)};
    }
    const bool isLit = Knob.PauseStepStyle == VWPS_InRuler && !Knob.IgnorePauses() && Knob.IsAtPause();
    // At a pause the span is a single angle; the tolerance in TSpan.Has lets the mark there match.
    // The default span has Low above High and so matches no mark.
    return isLit ? TSpan{Angles.At(value), Angles.At(value)} : TSpan{};
}

// From where the marks grow, between the gear and the outer radius.
float TVectorWheelPainter::RulerInnerRadius(float margin, float outer) const {
    float radius = std::min(outer, InsideRail + margin);
    const bool hasTeeth = Knob.GearStyle() == VWG_Smooth || Knob.GearStyle() == VWG_Cog;
    // Bumps and teeth leave space at the edge of the gear, so the marks may begin deeper:
    // InsideRail 40 and DentSize 0.1 move them in by 1.
    if (hasTeeth) radius += 1 - InsideRail * Knob.DentSize / 2;
    return std::clamp(radius, 0.f, outer);
}

void TVectorWheelPainter::PlaceInsideRuler() {
    // Whichever leaves more room: an R of 50 gives 48 with LineWidth 1, but 47 with LineWidth 2,
    // where two line widths would take too much.
    const float large = R - 2 * LineWidth, small = std::nearbyint(0.93333333f * R);
    InsideRail = std::nearbyint((large > small ? large : std::min(small, R - 1)) * Knob.GearSize);
}

void TVectorWheelPainter::PaintRuler() {
    PlaceInsideRuler();
    const TVectorWheelRailStyle style = Knob.RailStyle;
    const float width = HalfLine + 0.5f, outer = R - width + 0.5f;
    const float inner = RulerInnerRadius(width + 1.5f * LineWidth - 0.5f, outer);
    TMarks marks;
    if (style == VWR_RulerOut || style == VWR_InterFill) {
        // With outer 50, inner 40 and width 1, big marks are 10 long and small ones 4.8. In the
        // other branch marks start at the outer radius and lengths are negative, so they grow
        // inwards; small ones are then -6.
        marks = {inner, outer - inner, std::max(outer + 0.4f * (inner - outer + 2 * width) - 2 * width, inner) - inner};
    } else {
        // Reaches far below the gear, to two thirds of InsideRail, or to one third under a glass
        // cap.
        const float deep = InsideRail / 3 * (Knob.CapStyle == VWC_GearGlass ? 1 : 2) - outer;
        marks = {outer,
                 style == VWR_RulerIn       ? deep
                 : style == VWR_InterFillIn ? inner - outer
                                            : std::min(inner - outer + 2, 0.f),
                 std::max(outer + 0.5f * (inner - outer + 2 * width) - 2 * width, inner) - outer};
    }
    if (!IsCapAlone) PaintMarks(marks, width);
    // After the marks, whose inner ends it covers. It also runs for the cap alone, because it
    // replaces InsideRail.
    if (style == VWR_RulerInArtua) PaintRulerDisc();
}

void TVectorWheelPainter::PaintMarks(const TMarks& marks, float width) {
    const TSpan active = ActiveSpan();
    const bool fillsGaps = Knob.RailStyle == VWR_InterFillIn || Knob.RailStyle == VWR_InterFill;
    // On a full turn the last mark falls on the first and would be drawn twice. The test for an
    // empty ruler keeps the unsigned count from wrapping.
    const size_t count = Knob.Ruler().size() - (Angles.IsFullTurn() && !Knob.Ruler().empty());
    Renderer.SetFillColor(WithAlpha(DarkRail, 0x38));
    TEdge previous = {};
    for (size_t i = 0; i < count; i++) {
        const TRulerStep& mark = Knob.Ruler()[i];
        const float angle = Angles.At(mark.Position), size = std::fabs(mark.Size);
        const float length = size * (mark.IsBig() ? marks.Big : marks.Small);
        Line(At(angle, marks.Start + length), At(angle, marks.Start), width,
             active.Has(angle) && !ShowsOff ? FillColor : DarkRail);
        if (!fillsGaps) continue;
        const TEdge edge = {angle, marks.Start + size * marks.Small + width / 3};
        if (i > 0) SegmentPath(previous, edge, marks.Start - width / 3, marks.Start, width + LineWidth * 2 / 3);
        if (i > 0) FillPath();
        previous = edge;
    }
}

// Between two marks, with a gap on each side.
void TVectorWheelPainter::SegmentPath(TEdge a, TEdge b, float base, float gapRadius, float gap) {
    // The gap is a length, so each radius needs its own angle: a gap of 2 is 0.05 at radius 40 and
    // 0.1 at 20. The lower bound of 1 prevents a division by zero.
    const float aGap = gap / std::max(b.Radius, 1.f), bGap = aGap, baseGap = gap / std::max(gapRadius, 1.f);
    // Expects a at the larger angle. If the gaps eat up the segment, the path is left empty, so
    // that the caller's FillPath doesn't fill the previous segment again.
    if (a.Angle - b.Angle <= 2 * std::max(aGap, baseGap)) return Renderer.BeginPath();
    const TSpot q1 = At(a.Angle - baseGap, base), q2 = At(a.Angle - aGap, a.Radius), q3 = At(b.Angle + bGap, b.Radius),
                q4 = At(b.Angle + baseGap, base);
    const bool isLarge = a.Angle - b.Angle > Pi;
    Renderer.BeginPath();
    MoveTo(q1);
    if (q2 != q1) LineTo(q2);
    // The ends may have different radii, so the arc takes their mean. It goes out clockwise and
    // comes back counterclockwise along the base.
    ArcTo((a.Radius + b.Radius) / 2, isLarge, true, q3);
    if (q4 != q3) LineTo(q4);
    ArcTo(base, isLarge, false, q1);
    Renderer.ClosePath();
}

void TVectorWheelPainter::PaintRulerDisc() {
    const float radius = R - ThinWidth;
    InsideRail = RoomInside(radius);
    if (IsCapAlone) return;
    Renderer.RadialGradientEx(CX, CY + radius, 2 * radius, nullptr, 1.5, aggFill);
    Shade(Opaque(Knob.RailRingColor()), 60, 0, 0, 1, aggFill);
    FillCircle(0.9f * radius);
}

void TVectorWheelPainter::PaintSolidRuler() {
    PlaceInsideRuler();
    if (IsCapAlone) return;
    const float inner = RulerInnerRadius(2.5f * LineWidth, R);
    const bool isOut = Knob.RailStyle == VWR_SolidRulerOut;
    // Outwards, small marks get two thirds of the height: with R 50 and inner 38, big is 12 and
    // small 8. Inwards, big marks have no height and small ones the full 12, so segments taper
    // towards the big marks.
    const float big = isOut ? R - inner : 0, small = isOut ? std::max(R + (inner - R) / 3, inner) - inner : R - inner;
    const TSpan active = Has(vwFillRuler) ? ActiveSpan() : TSpan{};
    TEdge previous = {};
    // Takes the last mark on a full turn too, unlike PaintMarks: its segment closes the ring.
    for (size_t i = 0; i < Knob.Ruler().size(); i++) {
        const TRulerStep& mark = Knob.Ruler()[i];
        const TEdge edge = {Angles.At(mark.Position), inner + (mark.IsBig() ? big : small) * std::fabs(mark.Size)};
        if (i > 0) {
            // True as soon as segment and span overlap by more than the tolerance, so a segment
            // that is partly reached is lit as a whole, and one that merely touches the end isn't.
            const bool isActive = previous.Angle > active.Low + 1e-4f && active.High > edge.Angle + 1e-4f;
            SegmentPath(previous, edge, inner, inner, LineWidth * 2 / 3);
            FillPath(isActive && !ShowsOff ? FillColor : DarkRail);
        }
        previous = edge;
    }
}
