// The frame of a painting, and the rail.
#include "controls/sliders/VectorSliderPainter.h"

#include <algorithm>
#include <cmath>

#include "controls/Shades.h"
#include "graphics/DIBmp.h"

// Slider and target are held by reference and must outlive the painter. Rail and the ruler's edges
// are copies, because painting changes them: a second Paint on the same object would widen or
// shift them again. Nudge is 0 for an odd ThinWidth and 0.5 for an even one, and needs ThinWidth
// declared before it.
TVectorSliderPainter::TVectorSliderPainter(TVectorSlider& slider, TDIB& target)
    : Slider(slider),
      DIB(target),
      Renderer(*target.GetRenderer()),
      Metrics(slider.Metrics()),
      G(slider.Geometry()),
      LineWidth(Metrics.LineWidthF),
      ThinWidth(Metrics.ThinLineWidthF),
      Nudge(Round(ThinWidth) & 1 ? 0 : 0.5f),
      Light(slider.Light),
      Position(slider.ShownPosition),
      Rail(G.Rail),
      RulerLow(G.RulerLow),
      RulerHigh(G.RulerHigh) {
    Rail.Top -= Nudge;
    Rail.Bottom -= Nudge;
}

// The order carries state: PaintGauge needs BoxHeight from PlaceHandle, and the marks need Rail,
// RailColor and the ruler's edges as PaintRail leaves them. The handle comes last, to lie on top.
void TVectorSliderPainter::Paint() {
    PlaceHandle();
    TakeColors();
    Renderer.NoLine();
    // The quarter turn is meant for the rail alone, which is drawn as if the track ran downwards.
    // Marks and handle turn their own coordinates.
    if (G.IsHorizontal) DIB.RendererRotateAt(0, float(Slider.Width()), 1.57079633f, 0, float(-Slider.Width()));
    PaintRail();
    if (G.IsHorizontal) DIB.TranslateRenderer();
    if (Slider.PauseMarkMode() == 2) PaintPauses();
    if (Slider.RulerStyle != VSRU_None) PaintRuler();
    PaintHandle();
}

TPoint TVectorSliderPainter::PaintHandleAlone() {
    // Both are set first because PlaceHandle and TakeColors read them; they aren't put back
    // afterwards.
    Light = 0;
    Position = 0;
    PlaceHandle();
    const TPoint corner = {Round(Box.Left), Round(Box.Top)};
    TakeColors();
    PaintHandle();
    return corner;
}

void TVectorSliderPainter::PlaceHandle() {
    Box = G.ToControl(G.HandleAt(Position, Has(vwSnapHandle)));
    BoxTop = Box.Top;
    BoxWidth = Box.Width();
    BoxHeight = Box.Height();
}

void TVectorSliderPainter::TakeColors() {
    const bool looksOff = !Slider.CanLight();
    FillColor = looksOff ? BrightenColor(Slider.FillColor(), -96) : Slider.FillColor();
    // At a pause the colour stays, so that the user sees the pause.
    if (Light > 0 && (Slider.IgnorePauses() || !Slider.IsAtPause()))
        FillColor = BlendColor(Slider.FillPressedColor(), FillColor, Round(Light * 256));
    const TWheelOptions options = Slider.Options();
    const auto origin = options.Has(wwCentered) ? TSliderGeometry::TFillOrigin::Middle
                        : options.Has(wwRight)  ? TSliderGeometry::TFillOrigin::Max
                                                : TSliderGeometry::TFillOrigin::Min;
    FillRange = G.Fill(Position, origin, Has(vwSnapRuler));
    TParams_VectorSlider params = {Opaque(FillColor), FillRange.From, FillRange.To, G.Shadow};
    // The handler may change the colour, both ends and the shadow. It sees the ends before Nudge
    // is taken off, which then puts the fill on the same grid as Rail.
    if (Slider.OnAdjustParams) Slider.OnAdjustParams(&Slider, params);
    FillColor = params.FillColor;
    FillRange = {params.FillFrom - Nudge, params.FillTo - Nudge};
    Shadow = params.ShadowSize;
    RailColor = ShadeByLuma(Opaque(Slider.RailColor()), -80);
}

// ---- Drawing helpers

void TVectorSliderPainter::Capsule(const TRectF& r, float bulge) {
    // A quadratic curve goes only halfway to its control point, so a bulge of 4 adds 2 beyond each
    // end of r. Even a bar of no length therefore shows as a lens.
    const float middle = (r.Left + r.Right) / 2;
    Renderer.BeginPath();
    Renderer.MoveTo(r.Left, r.Top);
    Renderer.QuadTo(middle, r.Top - bulge, r.Right, r.Top);
    Renderer.LineTo(r.Right, r.Bottom);
    Renderer.QuadTo(middle, r.Bottom + bulge, r.Left, r.Bottom);
    Renderer.ClosePath();
    FillPath();
}

// Each corner is a quadratic curve with the corner itself as its control point. Keep x and y
// within half the width and height, or the straight edges run backwards.
void TVectorSliderPainter::RoundedPath(const TRectF& r, float x, float y) {
    Renderer.BeginPath();
    Renderer.MoveTo(r.Left, r.Top + y);
    Renderer.QuadTo(r.Left, r.Top, r.Left + x, r.Top);
    Renderer.LineTo(r.Right - x, r.Top);
    Renderer.QuadTo(r.Right, r.Top, r.Right, r.Top + y);
    Renderer.LineTo(r.Right, r.Bottom - y);
    Renderer.QuadTo(r.Right, r.Bottom, r.Right - x, r.Bottom);
    Renderer.LineTo(r.Left + x, r.Bottom);
    Renderer.QuadTo(r.Left, r.Bottom, r.Left, r.Bottom - y);
    Renderer.ClosePath();
    FillPath();
}

void TVectorSliderPainter::Around(const TRectF& r, float from, float to) {
    // The lower limit keeps the ratio below finite when both ends meet.
    const float radius = std::max(std::fabs(to - from), 0.01f);
    Renderer.RadialGradientEx((r.Left + r.Right) / 2, from, radius, nullptr, r.Width() / radius, aggFill);
}

// HandleColor and Brightness must be set before, as both start at 0: with no Brightness every
// level becomes 0 and the gradient is flat.
void TVectorSliderPainter::Shade(float from, float to, float curve, int paint) {
    DIB.SetRendererShadeGradient(HandleColor, from * Brightness, to * Brightness, curve, 0, paint);
}

void TVectorSliderPainter::Shade3(float from, float middle, float to, float curve1, float curve2) {
    DIB.SetRendererGradient3(Bright(from * Brightness), Bright(middle * Brightness), Bright(to * Brightness), 128,
                             curve1, curve2, 0, aggFill);
}

// ---- Rail

void TVectorSliderPainter::PaintRail() {
    // Half of the growth goes to each side: from size 4 to 8 at Light 0.5, each side gains 1. This
    // happens before the style is looked at, so the ruler's start moves out even with VSR_None.
    const float widening = Light * float(Slider.RailPressedSize - Slider.RailSize) / 2;
    Rail.Left -= widening;
    Rail.Right += widening;
    switch (Slider.RailStyle) {
        case VSR_None:
            return;
        case VSR_Line:
            return PaintLineRail();
        case VSR_Carved:
            return PaintCarvedRail();
        default:
            return PaintGauge();
    }
}

void TVectorSliderPainter::PaintLineRail() {
    const float bulge = std::min(4 * LineWidth, float(Round(Rail.Width() / 2)));
    Fill(RailColor);
    Capsule(Rail, bulge);
    if (!Has(vwFillRail)) return;
    TRectF r = {Rail.Left, FillRange.From, Rail.Right, FillRange.To};
    TColor color = FillColor;
    if (Slider.OnAdjustFilling) {
        TColor pressed = Slider.FillPressedColor();
        // The handler gets whole pixels, cut towards zero, so 10.5 arrives as 10. Only Top and
        // Bottom are taken back; the fill keeps the rail's width.
        TRect whole = {int(r.Left), int(r.Top), int(r.Right), int(r.Bottom)};
        Slider.OnAdjustFilling(&Slider, color, pressed, whole);
        r.Top = float(whole.Top);
        r.Bottom = float(whole.Bottom);
    }
    // Capsule would draw a lens even for an empty fill.
    if (r.Top == r.Bottom) return;
    Fill(color);
    Capsule(r, bulge);
}

void TVectorSliderPainter::PaintGauge() {
    const TVectorSliderRailStyle style = Slider.RailStyle;
    const float half = Rail.Width() / 2, outline = LineWidth * Slider.RailOutline;
    const TRectF outer = {Rail.Left - outline, Rail.Top - outline, Rail.Right + outline, Rail.Bottom + outline};
    Fill(style == VSR_GaugeDarkCenterAlt ? ShadeByLuma(RailColor, -160) : RailColor);
    if (style == VSR_Gauge) {
        // At least half the rail's width, so that the curved ends, half + outline high, are over
        // before the rail begins.
        const float beyond = std::max(float(Round(0.15f * BoxHeight)), half);
        Renderer.RoundedRect(outer.Left, outer.Top - beyond, outer.Right, outer.Bottom + beyond, half + outline);
    } else {
        Capsule(outer, LineWidth);
    }
    if (Rail.Left < Rail.Right) {
        const int depth = style == VSR_GaugeDarkCenter ? 255 : style == VSR_GaugeDarkCenterAlt ? 170 : 32;
        // Starts again from the slider's own colour, because TakeColors has already shaded
        // RailColor.
        Fill(ShadeByLuma(Opaque(Slider.RailColor()), -depth));
        Capsule(Rail, LineWidth);
    }
    if (!Has(vwFillRail)) return;
    Fill(FillColor);
    Capsule({Rail.Left, FillRange.From, Rail.Right, FillRange.To}, LineWidth);
}

void TVectorSliderPainter::PaintCarvedRail() {
    const auto across = float(G.IsHorizontal ? Slider.Height() : Slider.Width());
    const auto beyond = float(Round(across * 0.15f));
    Fill(RailColor);
    // Uses G.Rail rather than Rail, so the plate stays put while a press widens the rail.
    Renderer.RoundedRect(0, G.Rail.Top + G.Handle.Top - beyond, across, G.Rail.Bottom + G.Handle.Bottom + beyond - 1,
                         beyond);
    RailColor = ShadeByLuma(RailColor, 120);  // also of the marks
    Fill(RailColor);
    Capsule(Rail, 2 * LineWidth);
    if (Has(vwFillRail)) {
        Fill(FillColor);
        Capsule({Rail.Left, FillRange.From, Rail.Right, FillRange.To}, 2 * LineWidth);
    }
    // Pulls the edges towards the rail for the pauses and the ruler, which are painted later and
    // start from them.
    RulerLow += 3 * LineWidth;
    RulerHigh -= 3 * LineWidth;
}
