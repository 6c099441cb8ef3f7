// The pointer of a knob: on the cap, or on the ring between the cap and the edge of the gear.
#include <cmath>

#include "controls/knobs/VectorWheelPainter.h"
#include "controls/Shades.h"

// Draws the pointer along the angle Pointer, in the room between PointerFrom and PointerTo that
// the earlier parts of the painting have set. If the two have crossed, the room counts as 0. Each
// style has one form for the cap and one for the ring of the gear, except that the bevelled and
// the longest line are left out on the ring. Dots and simple lines use the bitmap's own shapes;
// the hole and the lines with gradients go through the renderer and must leave its line ends
// round.
void TVectorWheelPainter::PaintPointer() {
    const float room = std::max(0.f, PointerTo - PointerFrom);
    switch (Knob.PointerStyle) {
        case VWP_None:
            return;
        case VWP_Dot:
        case VWP_GlowDot:
            return PaintDot(room);
        case VWP_Hole:
            return PaintHole(room);
        case VWP_BevelledLine:
            return IsPointerOnCap ? PaintBevelledLine(room) : void();
        case VWP_LongLineArtua:
            return IsPointerOnCap ? PaintArtuaLine() : PaintPointerLine(room);
        case VWP_LongestLine:
            if (!IsPointerOnCap) return;
            [[fallthrough]];
        default:
            return PaintPointerLine(room);
    }
}

void TVectorWheelPainter::PaintDot(float room) {
    float radius, place;
    if (IsPointerOnCap) {
        // With a room of 40 and a LineWidth of 1 the radius is 2.5 and the place 39 - 1.5 - 2.5 =
        // 35, so the dot ends at 37.5. The half is added afterwards, so it doesn't move the dot.
        radius = std::max(LineWidth, std::min(0.0625f * room, 3 * LineWidth));
        place = 0.975f * room - 1.5f * LineWidth - radius;
        radius += 0.5f;
    } else {
        radius = std::max(LineWidth, std::min(0.2f * room, 1.5f * LineWidth)) + 0.5f;
        place = PointerFrom + room * (Knob.GearStyle() == VWG_Smooth ? 0.6f : 0.5f);
    }
    const TSpot centre = At(Pointer, place);
    if (Knob.PointerStyle == VWP_GlowDot && !ShowsOff) {
        const float glow = IsPointerOnCap ? 4 * (radius - 0.5f) + 0.5f : 4 * radius;
        // The glow adds its light to what is below. The mode must be normal again before the dot
        // itself, which has to cover the gear.
        DIB.SetPixelMode(TPixelMode::Add);
        DIB.GlowCircle(centre.X - 0.5f, centre.Y - 0.5f, 0, glow, PixelOf(FillColor), 0.5f, 16);
        DIB.SetPixelMode(TPixelMode::Normal);
    }
    Spot(centre, radius, FillColor, ShowsOff ? 1 / 3.f : 1);
}

void TVectorWheelPainter::PaintPointerLine(float room) {
    constexpr uint32_t BothEnds = 0xFF00FF00, OuterEnd = 0xFF000000;
    const bool isShort = Knob.PointerStyle == VWP_ShortLine;
    float from = PointerFrom, to = PointerFrom + room, width;
    if (IsPointerOnCap) {
        width = std::clamp(0.1f * room, 0.8333333f * LineWidth, 1.1666667f * LineWidth) + 0.5f;
        // Leaves out the inner third: a room of 24 from 0 gives a line from 8 to 23. On the ring
        // more is cut at the outer end, and a room of 20 leaves 8.
        if (isShort) from += room / 3, to -= room / 24;
    } else {
        width = LineWidth * (Knob.PointerStyle == VWP_LongLineArtua ? 3 : 1) + 0.5f;
        if (isShort) from += 0.35f * room, to -= 0.25f * room;
    }
    Line(At(Pointer, from), At(Pointer, to), width, Has(vwPointerWithGearColor) ? Opaque(GearColor) : FillColor,
         Knob.PointerStyle == VWP_LongestLine ? OuterEnd : BothEnds, ShowsOff ? 1 / 3.f : 1);
}

void TVectorWheelPainter::PaintBevelledLine(float room) {
    // This is half the width, as in PaintPointerLine, but the renderer wants the whole, hence the
    // doubling. The square end adds that half again: with LineWidth 1 and a room of 30 from 0 the
    // line stops at 27.5 and shows up to about 28.7.
    const float width = std::clamp(0.1f * room, 0.8333333f * LineWidth, 1.1666667f * LineWidth);
    const TSpot from = At(Pointer, PointerFrom), to = At(Pointer, PointerFrom + room - 2.5f * LineWidth);
    Renderer.SetLineWidth(2 * width);
    Renderer.SetLineOption(aggCapSquare);
    Renderer.LinearGradient(from.X, from.Y, to.X, to.Y, aggLine);
    CapShade(-64, 4, 1, 0, aggLine);
    Renderer.Line(from.X, from.Y, to.X, to.Y);
    Renderer.SetLineOption(aggCapRound);
}

void TVectorWheelPainter::PaintHole(float room) {
    // Grows with the light: a room of 50 gives 7 unlit and 9.9 lit. On the cap the centre moves
    // inwards as the hole grows, so its outer edge stays near 47.
    const float radius = 0.14f * room * std::exp2(Light / 2);
    const TSpot centre =
        At(Pointer, PointerFrom + (IsPointerOnCap ? 0.925f * std::max(0.f, room - radius) : 0.5f * room));
    Renderer.NoLine();
    // The centre is a third of the radius lower and the gradient a third larger, so it ends
    // exactly at the hole's upper edge.
    Renderer.RadialGradient(centre.X, centre.Y + radius / 3, 4 * radius / 3, aggFill);
    CapShade(16, -32, 0, 1, aggFill);
    Renderer.Ellipse(centre.X, centre.Y, radius, radius);
}

// Dark at its root, bright in the middle, and softer at the end
void TVectorWheelPainter::PaintArtuaLine() {
    // Takes the knob's colour itself, so neither the light nor OnAdjustParams changes this line.
    const TColor color = Opaque(Knob.FillColor());
    // Keeps the four points in order even if PointerTo is less than PointerFrom. From 20 to 40
    // they lie at 10, 12, 34 and 38. The square ends make the three pieces overlap, so no seams
    // show.
    const float end = std::max(PointerFrom, PointerTo);
    const TSpot a = At(Pointer, 0.5f * PointerFrom), b = At(Pointer, 0.6f * PointerFrom), c = At(Pointer, 0.85f * end),
                d = At(Pointer, 0.95f * end);
    Renderer.SetLineWidth(float(Knob.Width()) / 19);
    Renderer.SetLineOption(aggCapSquare);
    Renderer.LinearGradient(a.X, a.Y, b.X, b.Y, aggLine);
    Shade(color, 64, 128, 1, 0, aggLine);
    Renderer.Line(a.X, a.Y, b.X, b.Y);
    Renderer.SetLineColor(BrightenColor(color, 16));
    Renderer.Line(b.X, b.Y, c.X, c.Y);
    Renderer.LinearGradient(c.X, c.Y, d.X, d.Y, aggLine);
    Shade(color, 4, -22, 1, 0, aggLine);
    Renderer.Line(c.X, c.Y, d.X, d.Y);
    Renderer.SetLineOption(aggCapRound);
}
