// The marks beside the rail: pauses and ruler.
#include <algorithm>
#include <cmath>

#include "controls/Shades.h"
#include "controls/sliders/VectorSliderPainter.h"

constexpr float Pi = 3.14159265f;

// Takes a fraction of the track. Pauses, ruler marks, the lit span and the band all get their
// places here, so equal fractions land on exactly the same spot.
float TVectorSliderPainter::MarkAt(double position) const {
    const float at = G.At(position);
    return Has(vwSnapRuler) ? float(Round(at)) : at;
}

// ---- Pauses

void TVectorSliderPainter::PaintPauses() {
    const TColor active = Slider.CanLight() ? FillColor : RailColor;
    for (const int pause : Slider.Pauses()) {
        const float at = MarkAt(Slider.FractionOf(pause));
        const TColor color = pause == Slider.Value() ? active : RailColor;
        if (Slider.RulerPan >= 0) PaintPause(at, {RulerLow, -1}, color);
        if (Slider.RulerPan <= 0) PaintPause(at, {RulerHigh, 1}, color);
    }
}

void TVectorSliderPainter::PaintPause(float at, TSide side, TColor color) {
    const float near = float(Metrics.Scale(1));
    switch (Slider.PauseStepStyle) {
        case VSPS_Dot: {
            const auto size = float(Metrics.Scale(3));
            // Unscaled, size is 3, near 1 and radius 2, so out is 2: the centre lies at Edge + 2
            // on the high side and Edge - 3 on the low one. The extra pixel mirrors the two sides.
            const float radius = size / 2 + 0.5f, out = size + near - radius;
            // Counted from pixel centres
            const float across = side.Edge + (side.Sign < 0 ? -out - 1 : out);
            const float along = G.IsHorizontal ? float(G.Turn) + Nudge - 1 - at : at - Nudge;
            DIB.FillCircle(G.IsHorizontal ? along : across, G.IsHorizontal ? across : along, 0, radius, PixelOf(color),
                           1);
            return;
        }
        case VSPS_Bar:
        case VSPS_Ruler: {
            const bool isBar = Slider.PauseStepStyle == VSPS_Bar;
            const auto length = float(Metrics.Scale(isBar ? 1 : 2));
            const float half = isBar ? Metrics.ScaleF(2.5f) : ThinWidth / 2, middle = at - Nudge + 0.5f;
            const float from = side.Edge + side.Sign * near, to = from + side.Sign * length;
            const TRectF r = {std::min(from, to), middle - half, std::max(from, to), middle + half};
            DIB.FillRectF(G.ToControl(r), PixelOf(color), 256);
            return;
        }
        case VSPS_HorseShoe: {
            const float size = float(Metrics.Scale(5)) / 2, radius = size - LineWidth / 2;
            const float across = side.Edge - side.Sign * (size - float(Metrics.Scale(3))), middle = at - Nudge + 0.5f;
            const float turn = side.Sign < 0 ? Pi / 2 : 1.5f * Pi;
            Renderer.NoFill();
            Renderer.SetLineWidth(LineWidth);
            Renderer.SetLineColor(color);
            // The arc is turned by hand: its place is counted back from G.Turn, the radii swap and
            // the start angle gains a quarter turn.
            if (G.IsHorizontal)
                Renderer.Arc(float(G.Turn) - middle, across, 1.5f * radius, radius, turn + Pi / 2, Pi);
            else
                Renderer.Arc(across, middle, radius, 1.5f * radius, turn, Pi);
            Renderer.NoLine();
            return;
        }
        // VSPS_InRuler draws nothing here; LitMarks colours the ruler's own mark instead.
        default:
            return;
    }
}

// ---- Ruler

// Which marks show the value, along the track; an empty span when none does.
TVectorSliderPainter::TSpan TVectorSliderPainter::LitMarks() const {
    const double position = Slider.ValueFraction();
    if (Has(vwFillRuler)) {
        const TWheelOptions options = Slider.Options();
        const float end = MarkAt(position);
        const float start = MarkAt(options.Has(wwCentered) ? 0.5 : options.Has(wwRight) ? 1 : 0);
        return {std::min(start, end), std::max(start, end)};
    }
    const bool isAtPause = Slider.PauseStepStyle == VSPS_InRuler && !Slider.IgnorePauses() && Slider.IsAtPause();
    // The quarter pixel either way absorbs small differences between the value's fraction and the
    // step's Position. {1, 0} is empty because nothing is both >= 1 and <= 0.
    return isAtPause ? TSpan{MarkAt(position) - 0.25f, MarkAt(position) + 0.25f} : TSpan{1, 0};
}

void TVectorSliderPainter::PaintRuler() {
    const TSpan lit = LitMarks();
    PaintRulerSide({RulerLow, -1}, lit);
    PaintRulerSide({RulerHigh, 1}, lit);
}

// Has to follow PaintRail, which widens Rail and may move the ruler's edges. With Rail.Left 20,
// LineWidth 1 and an edge at 8, the low side starts at 18 and has room for 10.
void TVectorSliderPainter::PaintRulerSide(TSide side, TSpan lit) {
    constexpr float Gap = 2;  // lines between rail and ruler
    const TVectorSliderRulerStyle style = Slider.RulerStyle;
    const bool isInwards = style == VSRU_RulerIn || style == VSRU_InterFillIn;
    float start = (side.Sign < 0 ? Rail.Left : Rail.Right) + side.Sign * Gap * LineWidth;
    float room = (side.Edge - start) * side.Sign;
    if (!(room > 0)) return;
    // Starting at the edge with a negative room makes the marks grow towards the rail, while the
    // formulas below and in PaintBand stay the same.
    if (isInwards) {
        start = side.Edge;
        room = -room;
    }
    // Small marks are shortened, except with VSRU_Transparent, which keeps their length and paints
    // them at 96 instead of 256.
    const float small = style == VSRU_Transparent ? 1 : isInwards ? 0.5f : 2 / 3.f;
    for (const TRulerStep& step : Slider.Ruler()) {
        const float length = std::fabs(step.Size) * (step.IsBig() ? 1 : small) * room * side.Sign;
        if (length == 0) continue;
        const float at = MarkAt(step.Position), top = at - (ThinWidth - 1) / 2 - Nudge;
        const TRectF r = {std::min(start, start + length), top, std::max(start, start + length), top + ThinWidth};
        const bool isLit = at >= lit.From && at <= lit.To;
        DIB.FillRectF(G.ToControl(r), PixelOf(isLit ? FillColor : RailColor),
                      !step.IsBig() && style == VSRU_Transparent ? 96 : 256);
    }
    if (style == VSRU_InterFillIn || style == VSRU_InterFill) PaintBand(side, start, room, small);
}

// A soft band whose outer edge follows the lengths of the marks.
void TVectorSliderPainter::PaintBand(TSide side, float start, float room, float factor) {
    const std::vector<TRulerStep>& ruler = Slider.Ruler();
    // The factor of the small marks is used for big ones too, so the band doesn't jut out beside a
    // big mark.
    const auto farEnd = [&](const TRulerStep& step) {
        return start + std::fabs(step.Size) * factor * room * side.Sign;
    };
    const auto lineTo = [&](float x, float y) {
        if (G.IsHorizontal)
            Renderer.LineTo(float(G.Turn) - y, x);
        else
            Renderer.LineTo(x, y);
    };
    Fill(WithAlpha(RailColor, 0x38));
    for (size_t i = 1; i < ruler.size(); i++) {
        // Each piece fills the gap between two neighbours, LineWidth clear of both, and needs the
        // later step to have the smaller coordinate. With both widths 1 and marks at 10 and 20 it
        // runs from 12 to 19.
        const float top = MarkAt(ruler[i].Position) - (ThinWidth - 1) / 2 - Nudge + ThinWidth + LineWidth;
        const float bottom = MarkAt(ruler[i - 1].Position) - (ThinWidth - 1) / 2 - Nudge - LineWidth;
        if (top >= bottom) continue;
        const float upper = farEnd(ruler[i]), lower = farEnd(ruler[i - 1]);
        // The piece begins 1.5 lines from the middle of its mark, so the slanted edge is moved by
        // that much of its slope. With far ends 30 and 40 in the example above, adjust is 10 / (7
        // + 3) * 1.5 = 1.5, and the edge goes from 31.5 to 38.5.
        const float adjust = (lower - upper) / (bottom - top + 3 * LineWidth) * LineWidth * 1.5f;
        Renderer.BeginPath();
        if (G.IsHorizontal)
            Renderer.MoveTo(float(G.Turn) - top, upper + adjust);
        else
            Renderer.MoveTo(upper + adjust, top);
        lineTo(start, top);
        lineTo(start, bottom);
        lineTo(lower - adjust, bottom);
        Renderer.ClosePath();
        FillPath();
    }
}
