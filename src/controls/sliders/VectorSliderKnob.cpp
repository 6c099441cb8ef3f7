// Handles that are round knobs, and caps with facets.
#include <algorithm>
#include <cmath>

#include "controls/Shades.h"
#include "controls/sliders/VectorSliderPainter.h"

constexpr float Pi = 3.14159265f;

// ---- Round knobs

void TVectorSliderPainter::PaintKnob() {
    // Draws a circle as wide as the box, from its top: shadow, rim, domed face, shine and pointer.
    // The radii are derived from one another, so a change to one moves the parts inside it.
    const TVectorSliderHandleStyle style = Slider.HandleStyle();
    const float x = (Box.Left + Box.Right) / 2, y = Box.Top + BoxWidth / 2;
    float radius = BoxWidth / 2 - Light * float(Round(BoxWidth * 0.05f));
    if (G.IsHorizontal) radius -= 0.5f - Nudge;
    const float ring = std::max(0.8f * LineWidth, 1.4f);
    // For a width of 20, lines of 1 pixel and a full press in a vertical slider: the radius is 10
    // - 1 = 9, the ring 1.4, and this gives 9 - 0.7 - 1 = 7.3.
    float inner = radius - ring / 2 - LineWidth;
    // A knob too small for its rim is left out entirely, before anything is drawn.
    if (inner <= 0) return;
    // This style is a rounded frame around the whole box. It takes the resting colour directly, so
    // HandlePressedColor has no effect on it, and it has neither shadow nor shine.
    if (style == VSH_SimpleEqKnob) {
        const TRect r = {Round(Box.Left), Round(Box.Top), Round(Box.Right), Round(Box.Bottom)};
        DIB.FrameRoundRect(r, Metrics.Scale(2), Metrics.Scale(2), OpaquePixelOf(Slider.HandleColor()), 256, true, true,
                           true, true);
        return PaintKnobPointer(x, y, radius - ring);
    }
    const float side = radius - LineWidth;
    Fill(0x48000000);
    Renderer.BeginPath();
    Renderer.MoveTo(x - side, y);
    // The first arc runs through the bottom to the right, stretched by the shadow; the second
    // comes back through the bottom with the smaller height. Between them lies a crescent, whose
    // upper part the rim then covers.
    Renderer.ArcTo(side, radius + Shadow, 0, false, false, x + side, y);
    Renderer.ArcTo(side, inner, 0, false, true, x - side, y);
    Renderer.ClosePath();
    FillPath();

    const TColor rim = ShadeColorOpaque(HandleColor, RailColor, 80, 60);
    // Shapes drawn by the bitmap itself get a centre half a pixel less than those of Renderer,
    // here and below, so that both kinds lie around the same point.
    DIB.FillCircle(x - 0.5f, y - 0.5f, inner, radius + 0.5f, OpaquePixelOf(rim), 1);
    inner -= ring / 2;
    const bool isChrome = style != VSH_SoftBumpKnob;
    // The centre is the top of the knob and the reach its full diameter, so the light comes from
    // above and fades towards the bottom. Fill and ring have separate gradients, set up one after
    // the other before the circle is drawn.
    Renderer.RadialGradient(x, y - radius, 2 * radius, aggFill);
    DIB.SetRendererShadeGradient(HandleColor, isChrome ? 20 : 24, isChrome ? -32 : -28, isChrome ? 0 : 0.05f, 0,
                                 aggFill);
    Down(y - radius, y, aggLine);
    DIB.SetRendererShadeGradient(HandleColor, isChrome ? 56 : 60, isChrome ? -12 : -8, 0, 0, aggLine);
    DIB.DrawRendererCircle(x, y, inner, ring);
    if (isChrome) {
        const bool turns = style == VSH_ChromeKnob2;
        DIB.SetPixelMode(TPixelMode::Add);
        // Added onto the finished face, so it can just make it lighter. With VSH_ChromeKnob2 the
        // shine turns by a quarter circle as Light goes from 0 to 1; with the other chrome knobs
        // it stays and changes its form a little.
        DIB.DrawShape(x - 0.5f, y - 0.5f, 0, inner + 0.5f + ring, TPixel(0xFFFFFFFF), 0.25f + 0.05f * Light, 2,
                      turns ? 12 : 10, turns ? Light * Pi / 2 : 0, 1, 0.2f, turns ? 0 : -0.2f * Light);
        DIB.SetPixelMode(TPixelMode::Normal);
    }
    Renderer.NoLine();
    PaintKnobPointer(x, y, radius - ring);
}

void TVectorSliderPainter::PaintKnobPointer(float x, float y, float radius) {
    // On a horizontal slider the pointer is an upright line, 0.6 of the radius to either side of
    // the middle; other pointer styles draw nothing there.
    if (G.IsHorizontal) {
        if (Slider.PointerStyle() != VSP_ColorLine) return;
        const float left = Box.Left + float(Round(BoxWidth - ThinWidth) / 2);
        Fill(FillColor);
        return Rect({left, left + ThinWidth}, y - 0.6f * radius, y + 0.6f * radius);
    }
    // Full lines run from rim to rim. The inset ones stop short of it, because the circle is
    // already curving away at the height of their ends.
    const TSpan whole = {x - radius, x + radius}, inset = whole.Grown(-0.2f * radius);
    const float at = PointerPlace(false), centred = PointerPlace(true), width = whole.Width();
    switch (Slider.PointerStyle()) {
        case VSP_CarvedLine:
            return CarvedLine(inset, centred);
        case VSP_FullCarvedLine:
            return CarvedLine(whole, centred);
        case VSP_CarvedLine2:
            return OverlaidLine(inset, centred, 96);
        case VSP_Band:
        case VSP_FullBand:
            Down(at - ThinWidth + 0.5f, at + 2 * ThinWidth - 0.5f);
            Fade(0xA0000000, 0x30000000);
            return Rect(whole.Grown(-0.12f * width), at - ThinWidth, at + 2 * ThinWidth);
        case VSP_SideDots:
            CarvedLine({whole.From, whole.From + 0.15f * width}, centred);
            return CarvedLine({whole.To - 0.15f * width, whole.To}, centred);
        case VSP_ColorLine:
            // The coloured line is a little shorter than its groove, so the groove shows at its
            // ends as well.
            return ColoredLine(inset, inset.Grown(-ThinWidth / 2), at);
        case VSP_ColorDots:
            for (const float dot : {whole.From + 0.15f * width, whole.To - 0.15f * width})
                DIB.FillCircle(dot - 0.5f, at - 0.5f + ThinWidth / 2, 0, 1.5f * ThinWidth + 0.5f, PixelOf(FillColor),
                               1);
            return;
        default:
            return;
    }
}

// ---- Caps with facets

void TVectorSliderPainter::PaintMixer() {
    // Draws a cap from flat pieces: upper and lower slope, a face between them, and slanted sides
    // over their ends. VSH_PointUp shares just the measurements, the shadow and the pointer.
    const TVectorSliderHandleStyle style = Slider.HandleStyle();
    float inset = float(Round(BoxWidth * Slider.HandlePinch)),
          slope = float(Round(BoxHeight * Slider.HandleMiddle / 2));
    // A press narrows the face: along the track when horizontal, across it when vertical.
    if (G.IsHorizontal)
        slope += Light * float(Round(BoxHeight * 0.05f));
    else
        inset += Light * float(Round(BoxWidth * 0.05f));
    // A box of 40 by 20 with HandlePinch 0.1 and HandleMiddle 0.7 gets an inset of 4 and slopes of
    // 7, which leaves a face of 32 by 6.
    const TRectF face = {Box.Left + inset, Box.Top + slope, Box.Right - inset, Box.Bottom - slope};

    // Limited to half the width so that the two lower corners of the shadow cannot pass each
    // other. With the numbers above, corner is 12 and flat 8.
    const float corner = std::min(BoxWidth / 2, 0.2f * BoxWidth + inset), flat = corner - 0.1f * BoxWidth;
    const float end = Box.Bottom + Shadow;
    Fill(0x48000000);
    Renderer.BeginPath();
    Renderer.MoveTo(Box.Left, Box.Bottom);
    Renderer.LineTo(Box.Right, Box.Bottom);
    Renderer.CubicTo(Box.Right, end - Shadow / 3, Box.Right - flat, end, Box.Right - corner, end);
    Renderer.LineTo(Box.Left + corner, end);
    Renderer.CubicTo(Box.Left + flat, end, Box.Left, end - Shadow / 3, Box.Left, Box.Bottom);
    Renderer.ClosePath();
    FillPath();

    if (style == VSH_PointUp) {
        const auto unit = float(Metrics.IntScale);
        // The outline stays two units inside the box at the sides and below, which leaves room for
        // its stroke.
        const float left = Box.Left + 2 * unit, right = Box.Right - 2 * unit, bottom = Box.Bottom - 2 * unit;
        const float shoulder = Box.Top + 0.4f * BoxHeight;
        Renderer.BeginPath();
        Renderer.MoveTo(left, bottom);
        Renderer.LineTo(left, shoulder);
        Renderer.LineTo((Box.Left + Box.Right) / 2, Box.Top + 1);
        Renderer.LineTo(right, shoulder);
        Renderer.LineTo(right, bottom);
        Renderer.ClosePath();
        Renderer.SetLineColor(BrightenColor(HandleColor, -16));
        Renderer.SetLineWidth(LineWidth);
        Down(Box.Top, bottom);
        DIB.SetRendererShadeGradient(HandleColor, -4, -52, 0, 0, aggFill);
        Renderer.DrawPath(aggFillThenStroke);
        // PaintHandle turned lines off for the shapes that follow, so this restores that state
        // before the pointer is drawn.
        Renderer.NoLine();
        return PaintMixerPointer(face, inset);
    }
    const TSpan whole = {Box.Left, Box.Right};
    // The slopes span the full width and reach one pixel under the face, which hides the seam.
    // Their corners are covered later by the side facets, so the order of these calls matters.
    Down(Box.Top, face.Top + 1);
    Shade(8, style == VSH_Flat ? 104 : 96, style == VSH_Flat ? 0 : -0.4f);
    Rect(whole, Box.Top, face.Top + 1);
    Down(face.Bottom - 1, Box.Bottom);
    Shade(-24, -80, 0.25f);
    Rect(whole, face.Bottom - 1, Box.Bottom);
    if (style == VSH_Flat) {
        Fill(Bright(48 * Brightness));
        // One pixel wider than the face, to lie under the side facets, but kept within the box for
        // when there is no inset.
        Rect({std::max(face.Left - 1, Box.Left), face.Top, std::min(face.Right + 1, Box.Right), face.Bottom});
    } else {
        Down(face.Top, face.Bottom);
        Shade(-16, 48, 0.8f);
        Rect(face);
    }
    PaintReflection(face);
    PaintSideFacets(face, inset);
    PaintMixerPointer(face, inset);
}

void TVectorSliderPainter::PaintSideFacets(const TRectF& face, float inset) {
    const bool isFlat = Slider.HandleStyle() == VSH_Flat;
    // A quadratic curve gets halfway to its control point, so with an inset of 6 and HandleBorder
    // 0.5 the bulge is 6 and the edge bends out by 3. PaintMixerPointer lengthens its line by the
    // same inset * HandleBorder to end on that curve.
    const float middle = (face.Top + face.Bottom) / 2, bulge = isFlat ? 0 : 2 * inset * Slider.HandleBorder;
    // Without an inset there are no sides, and the gradient would have no length.
    if (inset > 0) {
        // Way is 1 on the left and -1 on the right; it turns the bulge outwards on both.
        for (const float way : {1.f, -1.f}) {
            const float outer = way > 0 ? Box.Left : Box.Right, edge = way > 0 ? face.Left : face.Right;
            Renderer.LinearGradient(outer, 0, edge, 0, aggFill);
            Shade(isFlat ? -32 : -24, isFlat ? 8 : 24);
            Renderer.BeginPath();
            Renderer.MoveTo(outer, Box.Top);
            Renderer.LineTo(edge, face.Top);
            Renderer.QuadTo(edge - way * bulge, middle, edge, face.Bottom);
            Renderer.LineTo(outer, Box.Bottom);
            Renderer.ClosePath();
            FillPath();
        }
    }
    // A faint veil of white over the upper slope, narrowed to the face at its lower edge, lifts it
    // from the side facets. It comes after them because it lies partly on top.
    Fill(0x1AFFFFFF);
    Renderer.BeginPath();
    Renderer.MoveTo(Box.Left, Box.Top);
    Renderer.LineTo(Box.Right, Box.Top);
    Renderer.LineTo(face.Right - LineWidth, face.Top);
    Renderer.LineTo(face.Left + LineWidth, face.Top);
    Renderer.ClosePath();
    FillPath();
    if (isFlat) return;
    Fill(0x10FFFFFF);
    Rect({face.Left, face.Right}, face.Bottom - 1, face.Bottom);
}

// The filled part of the rail shows in the sloped facets.
void TVectorSliderPainter::PaintReflection(const TRectF& face) {
    if (G.IsHorizontal || !Has(vwReflection) || !Has(vwFillRail) || Slider.RailStyle == VSR_None) return;
    const auto facet = [this](float outer, float inner) {
        // Cuts the facet to the filled part: a facet from 100 to 107 and a filling from 103 to 180
        // leave 103 to 107. The lower facet is passed with its outer edge first too, hence the min
        // and max.
        const float top = std::max(std::min(outer, inner), FillRange.From);
        const float bottom = std::min(std::max(outer, inner), FillRange.To);
        if (top >= bottom) return;
        // The gradient spans the whole facet, not the strip that is left, so the colours stay put
        // while the end of the filling moves across it.
        Down(outer, inner);
        Fade(WithAlpha(FillColor, 0x40), WithAlpha(FillColor, 0), -0.5f);
        Rect({Rail.Left, Rail.Right}, top, bottom);
    };
    facet(Box.Top, face.Top);
    facet(Box.Bottom, face.Bottom);
}

void TVectorSliderPainter::PaintMixerPointer(const TRectF& face, float inset) {
    const TVectorSliderHandleStyle style = Slider.HandleStyle();
    const TVectorSliderPointerStyle pointer = Slider.PointerStyle();
    const auto unit = float(Metrics.IntScale);
    // On a horizontal slider just the full carved line and the coloured line have a form.
    // VSH_PointUp gets its coloured line in black, VSH_Mixer in FillColor, and VSH_Flat gets none.
    if (G.IsHorizontal) {
        const float left = Box.Left + float(Round(BoxWidth - ThinWidth) / 2), middle = (face.Left + face.Right) / 2;
        if (pointer == VSP_FullCarvedLine) {
            Fill(BrightenColor(HandleColor, -48));
            Rect({left - 0.1f * ThinWidth, left + 1.1f * ThinWidth}, face.Top - 2 * ThinWidth,
                 face.Bottom + 2 * ThinWidth);
        } else if (pointer == VSP_ColorLine && style == VSH_PointUp) {
            Fill(0xFF000000);
            Rect({middle - ThinWidth, middle + ThinWidth}, face.Top - 2 * unit, face.Bottom + 2 * unit);
        } else if (pointer == VSP_ColorLine && style == VSH_Mixer) {
            Fill(FillColor);
            Rect({middle - ThinWidth / 2, middle + ThinWidth / 2}, face.Top + unit, face.Bottom - unit);
        }
        return;
    }
    const TSpan span = TSpan{face.Left, face.Right}.Grown(style == VSH_Flat ? 0 : inset * Slider.HandleBorder);
    // How far carved lines run from the face onto the sides: at most two line widths, and nothing
    // if there is no inset.
    const float out = std::min(inset, 2 * ThinWidth), at = PointerPlace(false), centred = PointerPlace(true);
    switch (pointer) {
        case VSP_CarvedLine:
            return CarvedLine(span.Grown(out), centred, 0x30000000);
        case VSP_FullCarvedLine: {
            const TSpan whole = TSpan{Box.Left, Box.Right}.Grown(-out / 2);
            // A dark row above, then the colour at half strength across the whole cap, then at
            // full strength on the face, so the line looks dimmer where it crosses the slanted
            // sides.
            Fill(0x80000000);
            Rect(whole, at - 1, at);
            Fill(WithAlpha(FillColor, 0x80));
            Rect(whole, at, at + ThinWidth);
            Fill(FillColor);
            return Rect(span, at, at + ThinWidth);
        }
        case VSP_CarvedLine2:
            return OverlaidLine(span.Grown(out), centred, 128);
        case VSP_SideDots: {
            const float length = 0.1f * span.Width();
            CarvedLine({span.From - out, span.From + length}, centred, 0x30000000);
            return CarvedLine({span.To - length, span.To + out}, centred, 0x30000000);
        }
        case VSP_ColorLine:
            Fill(FillColor);
            return Rect(span, at, at + ThinWidth);
        default:
            return;
    }
}
