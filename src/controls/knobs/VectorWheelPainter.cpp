// The frame of a painting, and what all its parts draw with.
#include "controls/knobs/VectorWheelPainter.h"

#include <algorithm>
#include <cmath>

#include "controls/Shades.h"
#include "core/Rects.h"
#include "graphics/DIBmp.h"

// Reads the knob once into fields and then paints its parts from below to above, each part leaving
// radii for the next. The rail sets InsideRail, the gear makes its own radii and those of the cap
// from it, and the pointer comes last. Measure and PaintCapAlone run the same sequence with a flag
// set; neither resets its flag, so a painter serves for one such task. Whatever lies outside the
// control is gathered in Outside, which starts as the control's rectangle. The helpers below place
// points by angle and radius and share the renderer's current path and paint.
static TColor LitColor(TColor color, TColor lit, float light) {
    return BlendColor(lit, color, int(std::lrint(light * 256)));
}

// Initialisers rely on the order of the members in the class: Angles before Pointer, R before CY,
// RailColor before DarkRail, LineWidth before RimWidth. CY is R, not half the height, so a knob of
// 100 by 120 has its circle at the top, with its centre at 50, 50.
TVectorWheelPainter::TVectorWheelPainter(TVectorWheel& knob, TDIB& target)
    : Knob(knob),
      DIB(target),
      Renderer(*target.GetRenderer()),
      Angles(knob.Angles()),
      Outside(GetControlLocalRect(&knob)),
      R(float(std::min(knob.Width(), knob.Height())) / 2),
      CX(float(knob.Width()) / 2),
      CY(R),
      LineWidth(knob.Metrics().LineWidthF),
      ThinWidth(knob.Metrics().ThinLineWidthF),
      HalfLine(0.75f * knob.Metrics().HalfLineFactor),
      Light(knob.Light),
      Pointer(Angles.At(float(knob.ShownPosition))),
      FillColor(knob.FillColor()),
      RailColor(Opaque(knob.RailColor())),
      DarkRail(ShadeByLuma(RailColor, -80)),
      GearColor(knob.GearColor()),
      ShowsOff(!knob.CanLight()),
      IsPointerOnCap(knob.GearStyle() == VWG_None || Has(vwPointerOnCap)),
      RimWidth(std::max(0.9f * LineWidth, 1.4f)) {
    // At a pause the colour stays, so that the user sees the pause.
    if (Light > 0 && (knob.IgnorePauses() || !knob.IsAtPause()))
        FillColor = LitColor(FillColor, knob.FillPressedColor(), Light);
    FillColor = Opaque(FillColor);
}

void TVectorWheelPainter::Paint() {
    // Measuring then returns the control's own rectangle.
    if (R < 4 * LineWidth) return;  // there is no room for its parts
    // The handler sees the colour after the light was blended in, and its answer is used as it is.
    // Measuring doesn't call it.
    if (Knob.OnAdjustParams && !IsMeasuring) {
        TParams_VectorWheel params = {FillColor};
        Knob.OnAdjustParams(&Knob, params);
        FillColor = params.FillColor;
    }
    const TColor cap = Knob.CapColor(), lit = Knob.CapPressedColor();
    // Without a pressed colour of its own the cap keeps its colour in any light. This is computed
    // here, not in the constructor, because PaintCapAlone changes Light in between.
    CapColor = Opaque(lit == clDefault ? cap : LitColor(cap, lit, Light));
    if (!IsCapAlone) PaintPauses();
    // Rail and gear run for the cap alone too: they skip their drawing but set the radii on which
    // the cap depends.
    PaintRail();
    if (Knob.GearStyle() != VWG_None) PaintGear();
    PlaceCap();
    PaintCapShadow();
    PaintCap();
    if (!IsCapAlone) PaintPointer();
}

TRect TVectorWheelPainter::Measure() {
    IsMeasuring = true;
    Paint();
    return Outside;
}

void TVectorWheelPainter::PaintCapAlone(bool isLit) {
    IsCapAlone = true;
    // Affects gear and cap; FillColor was already blended in the constructor with the knob's own
    // light.
    Light = isLit;
    Paint();
}

// ---- Drawing helpers

TVectorWheelPainter::TSpot TVectorWheelPainter::At(float angle, float radius) const {
    // Y grows downwards in the bitmap, hence the minus: angles grow counterclockwise, and a
    // quarter turn lies straight above the centre.
    return {CX + radius * std::cos(angle), CY - radius * std::sin(angle)};
}

void TVectorWheelPainter::Disc(float inner, float outer, TColor color, float alpha) {
    DIB.FillCircle(CX - 0.5f, CY - 0.5f, inner, outer, PixelOf(color), alpha);
}

void TVectorWheelPainter::Spot(TSpot centre, float radius, TColor color, float alpha) {
    DIB.FillCircle(centre.X - 0.5f, centre.Y - 0.5f, 0, radius, PixelOf(color), alpha);
}

void TVectorWheelPainter::Line(TSpot from, TSpot to, float halfWidth, TColor color, uint32_t trims, float alpha) {
    DIB.DrawLineF(from.X - 0.5f, from.Y - 0.5f, to.X - 0.5f, to.Y - 0.5f, halfWidth, PixelOf(color), trims, alpha);
}

void TVectorWheelPainter::Sheen(float inner, float outer, TColor color, float alpha, const TSheen& s) {
    DIB.DrawShape(CX - 0.5f, CY - 0.5f, inner, outer, PixelOf(color), alpha, s.Lobes, s.Flags, s.Angle, s.RingRate,
                  s.RingDepth, s.Contrast);
}

void TVectorWheelPainter::ArcTo(float radius, bool isLarge, bool clockwise, TSpot to) {
    Renderer.ArcTo(radius, radius, 0, isLarge, clockwise, to.X, to.Y);
}

void TVectorWheelPainter::CirclePath(float radius, bool reverse) {
    Renderer.BeginPath();
    Renderer.AddEllipse(CX, CY, radius, radius, reverse);
}

void TVectorWheelPainter::PiePath(float radius, float from, float to) {
    constexpr float Turn = 6.2831853f;
    // An arc whose ends coincide has no defined course, so a full turn needs a real circle.
    if (std::fabs(from - to) > Turn - 1e-4f) return CirclePath(radius);
    Renderer.BeginPath();
    MoveTo(At(from, radius));
    // The sign of the span gives the direction. From 225 to -45 degrees is 270 degrees, so the
    // large arc is taken, clockwise.
    ArcTo(radius, std::fabs(from - to) > Turn / 2, from > to, At(to, radius));
    LineTo({CX, CY});
    Renderer.ClosePath();
}

void TVectorWheelPainter::FillPath(TColor color) {
    Renderer.SetFillColor(color);
    FillPath();
}

void TVectorWheelPainter::FillCircle(float radius) {
    CirclePath(radius);
    FillPath();
}

void TVectorWheelPainter::Shade(TColor color, float from, float to, float curve, int flags, int paint) {
    DIB.SetRendererShadeGradient(color, from, to, curve, flags, paint);
}

void TVectorWheelPainter::Reach(float radius) {
    // Rounds to the nearest pixel; a caller that needs every touched pixel adds nearly a half to
    // the radius.
    const auto edge = [](float v) { return int(std::lrint(v)); };
    UniteWith({edge(CX - radius), edge(CY - radius), edge(CX + radius), edge(CY + radius)});
}

void TVectorWheelPainter::UniteWith(const TRect& r) {
    Outside = {std::min(Outside.Left, r.Left), std::min(Outside.Top, r.Top), std::max(Outside.Right, r.Right),
               std::max(Outside.Bottom, r.Bottom)};
}

// ---- Pause marks

void TVectorWheelPainter::PaintPauses() {
    // Mode 0 has no marks. Mode 1 reserves their room but draws none, so the size stays the same
    // as with marks.
    const int mode = Knob.PauseMarkMode();
    if (mode == 0) return;
    const float base = R + 2 * LineWidth, thickness = PauseThickness();
    // Rounded up: a thickness of 2.6 and a LineWidth of 1 need 4.6, so each side grows by 5.
    const auto reach = int(std::lrint(thickness + 2 * LineWidth + 0.49999997f));
    InflateRectBy(Outside, reach);
    if (mode == 1 || IsMeasuring) return;
    for (const int pause : Knob.Pauses()) {
        const float angle = Angles.At(float(Knob.FractionOf(pause)));
        const TColor color = pause == Knob.Value() && !ShowsOff ? FillColor : DarkRail;
        PaintPause(angle, base, thickness, color);
    }
}

float TVectorWheelPainter::PauseThickness() const {
    switch (Knob.PauseStepStyle) {
        case VWPS_Arc:
            return 2 * HalfLine;
        case VWPS_Arrow:
            return 0.1f * R;
        case VWPS_Ruler:
            return HalfLine + 0.5f + 2 * LineWidth;
        default:
            // Dots take a tenth of R, up to five line widths, but are never thinner than a line.
            // With LineWidth 1 and HalfLine 0.75, an R of 40 gives 4, and an R of 10 gives 1.5.
            return 2 * HalfLine > 0.1f * R ? 2 * HalfLine : std::min(5 * LineWidth, 0.1f * R);
    }
}

void TVectorWheelPainter::PaintPause(float angle, float base, float thickness, TColor color) {
    // The added halves suit the bitmap's shapes and are taken off again where a position is
    // computed, so the marks stay between base and base + thickness.
    const float width = HalfLine + 0.5f, dot = thickness / 2 + 0.5f, middle = base + thickness / 2;
    switch (Knob.PauseStepStyle) {
        case VWPS_Arc:
            Renderer.SetLineWidth(thickness);
            Renderer.SetLineColor(color);
            Renderer.BeginPath();
            MoveTo(At(angle - 0.05f, middle));
            // Counterclockwise, because it goes from the smaller angle to the larger.
            ArcTo(middle, false, false, At(angle + 0.05f, middle));
            return Renderer.DrawPath(aggStrokePath);
        case VWPS_Arrow:
            Renderer.BeginPath();
            MoveTo(At(angle, base + thickness));
            LineTo(At(angle - 0.1f, base));
            ArcTo(base, false, false, At(angle + 0.1f, base));
            Renderer.ClosePath();
            return FillPath(color);
        case VWPS_Ruler:
            return Line(At(angle, base + width - 0.5f), At(angle, base + thickness - width + 0.5f), width, color);
        default:
            return Spot(At(angle, base + dot - 0.5f), dot, color, 1);
    }
}
