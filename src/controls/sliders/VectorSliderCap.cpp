// Handles that look like fader caps: a flat band between two bevels, with a mark on it.
#include <algorithm>
#include <cmath>

#include "controls/Shades.h"
#include "controls/sliders/VectorSliderPainter.h"
#include "graphics/DIBmp.h"

// Works out the colours for the current Light, which is 0 at rest and grows with a press, then
// hands over to the painter of the style. HandleColor and Brightness must be set before that,
// because the cap, mixer and knob code shade with them. An empty range has no handle.
void TVectorSliderPainter::PaintHandle() {
    if (Slider.Max() <= Slider.Min()) return;
    // The picture shows the handle at rest, so it serves just while Light rounds to 0 of 256
    // parts; during a press or its fading the handle is drawn anew.
    if (Slider.HandleSprite && Round(Light * 256) == 0) {
        const TDIBmp& sprite = *Slider.HandleSprite;
        sprite.BlendTo(DIB, Round(Box.Left) + Slider.SpriteOffset.X, Round(Box.Top) + Slider.SpriteOffset.Y,
                       sprite.GetBoundsRect());
        return;
    }
    const TColor pressed = Slider.HandlePressedColor();
    HandleColor = Slider.HandleColor();
    // With clNone the colour stays the same in a press, and only the shape reacts.
    if (pressed != clNone) HandleColor = BlendColor(pressed, HandleColor, Round(Light * 256));
    HandleColor = Opaque(HandleColor);
    // Weighted lightness of the handle, about 1 for a grey of 142 (1.8 * 142 / 256) and 0 for
    // black. Lights and grooves are multiplied by it, so they stay weak on dark handles.
    Brightness = 1.8f / 256 *
                 (0.299f * float(ColorRed(HandleColor)) + 0.587f * float(ColorGreen(HandleColor)) +
                  0.114f * float(ColorBlue(HandleColor)));
    Renderer.NoLine();
    switch (Slider.HandleStyle()) {
        case VSH_None:
            return;
        case VSH_Classic:
        case VSH_ClassicAlt:
        case VSH_ClassicChromed:
            return PaintCap();
        case VSH_Mixer:
        case VSH_Flat:
        case VSH_PointUp:
            return PaintMixer();
        default:
            return PaintKnob();
    }
}

// ---- Lines across a handle

// Thin lines lie on whole pixels; carved ones are twice as thick and lie around the middle.
float TVectorSliderPainter::PointerPlace(bool isCentred) const {
    // For a height of 21 and lines of 1 pixel this is 20 / 2 = 10 below the top, with 10 pixels
    // left on each side; the centred place is one further, so a carved line covers 10 to 12.
    // BoxTop is used since PaintCap moves Box.Top during a press.
    const float at = BoxTop + float(Round(BoxHeight - ThinWidth) / 2);
    return isCentred ? at + float(Round(ThinWidth + 0.5f) / 2) : at;
}

void TVectorSliderPainter::CarvedLine(TSpan across, float at, TColor lower) {
    // The gradient ends half a pixel inside the strip, at the middle of the outer pixel rows. With
    // lines of 1 pixel the upper row thus gets the pure dark colour and the lower row the pure
    // second one.
    Down(at - ThinWidth + 0.5f, at + ThinWidth - 0.5f);
    Fade(0xB0000000, lower);
    Rect(across, at - ThinWidth, at + ThinWidth);
}

void TVectorSliderPainter::OverlaidLine(TSpan across, float at, float darkness) {
    Down(at - ThinWidth + 0.5f, at + ThinWidth - 0.5f);
    Renderer.SetCompositing(aggOverlay);
    // Under overlay a middle grey leaves the ground as it is, so the shading around it darkens the
    // upper half and lightens the lower one while the handle's own colours stay visible.
    DIB.SetRendererShadeGradient(0xFF808080, -darkness * Brightness, 48 * Brightness, 0, 0, aggFill);
    Rect(across, at - ThinWidth, at + ThinWidth);
    // Later shapes share this renderer, so the mode has to be put back.
    Renderer.SetCompositing(aggNormal);
}

void TVectorSliderPainter::ColoredLine(TSpan groove, TSpan line, float at) {
    // Dark greys under hard light act as a multiplication: 0x30 leaves about 38% of the ground's
    // brightness, 0x60 about 75%. The groove shows one line width above the coloured line and half
    // of one below it.
    Renderer.SetCompositing(aggHardLight);
    Down(at - ThinWidth + 0.5f, at + 1.5f * ThinWidth - 0.5f);
    Fade(0xFF303030, 0xFF606060);
    Rect(groove, at - ThinWidth, at + 1.5f * ThinWidth);
    Renderer.SetCompositing(aggNormal);
    Fill(FillColor);
    Rect(line, at, at + ThinWidth);
}

// ---- The cap

void TVectorSliderPainter::PaintCap() {
    const bool isChromed = Slider.HandleStyle() == VSH_ClassicChromed;
    const bool opens = Slider.PointerStyle() == VSP_Opening || Slider.PointerStyle() == VSP_Opening2;
    Stroke = std::max(ThinWidth, 1.2f);
    Pinch = std::max(float(Round(BoxWidth * Slider.HandlePinch)) - 0.5f, 0.f);
    float border = float(Round(BoxWidth * Slider.HandleBorder)) - 0.1f;
    // Half of the bevelled part: a height of 20 with HandleMiddle 0.7 gives 7 at each end and
    // leaves a band of 6.
    float bevel = float(Round(BoxHeight * Slider.HandleMiddle * 0.5f));
    // A press makes it smaller.
    if (!isChromed) {
        bevel += Light;
        border += Light * float(Round(BoxWidth * 0.05f));
    }
    // An opening slit needs room, so here the band grows with the press.
    if (opens) bevel -= Light * 2 * LineWidth;
    // Taken before Box shrinks: the band keeps its place while the outer ends of the cap draw in
    // towards it.
    const float bandTop = Box.Top + bevel, bandBottom = Box.Bottom - bevel;
    const float shrinking = Light * (float(Round(BoxHeight * 0.05f)) - (opens ? LineWidth : 0));
    Box.Top += shrinking;
    Box.Bottom -= shrinking;

    const float corner = std::min(BoxHeight, BoxWidth) * Slider.HandleCornerSize;
    const float side = Stroke / 2 + border + LineWidth, end = Stroke / 2 + LineWidth;
    const TRectF inner = {Box.Left + side, Box.Top + end, Box.Right - side, Box.Bottom - end};
    // At most half the width, or the curves of the left and right corner would cross.
    const float wide = std::min(corner * Slider.HandleCornerAspect, inner.Width() / 2);

    const float soft = Metrics.ScaleF(2), third = Metrics.ScaleF(1 / 3.f), half = Metrics.ScaleF(0.5f);
    Fill(0x48000000);
    RoundedPath({Box.Left + third, Box.Top, Box.Right - third, Box.Bottom + Shadow - 0.3f},
                1.25f * wide + border + soft, border + soft + 1.25f * corner);
    Box = {Box.Left + LineWidth, Box.Top + LineWidth, Box.Right - LineWidth, Box.Bottom - LineWidth};
    const float in = std::min(border, 0.5f);
    const TRectF body = {Box.Left + in, Box.Top - half, Box.Right - in, Box.Bottom + half};
    Down(body.Top, body.Bottom);
    Shade(0, -48, -0.5f);
    RoundedPath(body, 1.2f * wide + border + half, border + half + 1.2f * corner);

    const TSpan band = {inner.Left + Pinch - Stroke / 2, inner.Right - Pinch + Stroke / 2};
    Down(bandTop, bandBottom);
    Shade(isChromed ? 60 : 56, isChromed ? 24 : -8);
    // Reaches one pixel under each bevel, so that no gap shows where their smoothed edges meet the
    // band.
    Rect(band, bandTop - 1, bandBottom + 1);

    // Edge is 0 for now; Narrow sets it from Outer, so it has to be called before PaintBevel.
    TBevel upper = {inner, 0, bandTop, 1, wide, corner, Pinch, 0, 0}, lower = upper;
    lower.Inner = bandBottom;
    lower.Way = -1;
    for (TBevel* b : {&upper, &lower}) {
        b->Narrow(-Stroke / 2);
        // Takes back what Narrow did to Inner: the outline grows by half a stroke on the outside,
        // but the end at the band stays. With a stroke of 1.2 and the band at 20, the first pass
        // ends at 20 and the second, narrowed by a full stroke, at 18.8. What remains visible of
        // the first pass is a rim around the second.
        b->Inner -= b->Way * Stroke / 2;
        b->Rounding = Stroke / 2;
        for (b->Pass = 0; b->Pass < 2; b->Pass++) {
            PaintBevel(*b);
            b->Narrow(Stroke);
            b->Rounding = 0;
        }
    }
    PaintCapPointer(band, {body.Left, body.Right}, bandBottom - bandTop + Stroke);
}

void TVectorSliderPainter::TBevel::Narrow(float by) {
    Outer = {Outer.Left + by, Outer.Top + by, Outer.Right - by, Outer.Bottom - by};
    Inner -= Way * by;
    Corner = std::max(Corner - by, 0.f);
    CornerLength = std::max(CornerLength - by, 0.f);
    Pinch = std::max(Pinch - by, 0.f);
    Edge = Way > 0 ? Outer.Top : Outer.Bottom;
}

// Pass 0 colours the rim and pass 1 the face inside it. The gradients start at the cap's outer
// edge and run to the band, which means upwards in the lower bevel, so the first shade belongs to
// the outer edge in both.
void TVectorSliderPainter::UseBevelPaint(const TBevel& b) {
    const bool isTop = b.Way > 0, isInner = b.Pass == 1;
    const float start = isTop ? b.Edge : b.Edge - 0.5f, near = isTop ? 0 : 0.5f;
    switch (Slider.HandleStyle()) {
        case VSH_ClassicChromed:
            Down(start, b.Inner + near);
            if (isTop) return isInner ? Shade3(-16, 88, 8, -0.1f, 0.1f) : Shade(60, 80);
            return isInner ? Shade3(64, -16, -96, 0.2f, -0.4f) : Shade(96, -20, -1);
        case VSH_ClassicAlt: {
            const float end = b.Inner - b.Way * 0.8f * b.Pinch;
            if (isInner)
                Around(b.Outer, b.Edge, end);
            else
                Down(start, end + near);
            if (isTop) return isInner ? Shade(16, 80, 0.5f) : Shade(60, 84, 1);
            return isInner ? Shade(24, -96, 0.5f) : Shade(24, -64);
        }
        default:
            Down(start, b.Inner - b.Way * b.Pinch / 3 + near);
            if (isTop) return isInner ? Shade(5, 80) : Shade(48, 92);
            return isInner ? Shade(-5, -89) : Shade(22, -64);
    }
}

void TVectorSliderPainter::PaintBevel(const TBevel& b) {
    // With HandleMiddle near 0, or after narrowing, a bevel may have no length left; its path
    // would turn inside out.
    if ((b.Inner - b.Edge) * b.Way <= 0) return;
    UseBevelPaint(b);
    const TRectF& r = b.Outer;
    // Way is 1 for the upper bevel and -1 for the lower, so one path serves both, mirrored.
    const float side = b.Edge + b.Way * b.CornerLength;
    Renderer.BeginPath();
    Renderer.MoveTo(r.Left, side);
    Renderer.QuadTo(r.Left, b.Edge, r.Left + b.Corner, b.Edge);
    Renderer.HorLineTo(r.Right - b.Corner);
    Renderer.QuadTo(r.Right, b.Edge, r.Right, side);
    Renderer.QuadTo(r.Right - b.Rounding, b.Inner, r.Right - b.Pinch, b.Inner);
    Renderer.HorLineTo(r.Left + b.Pinch);
    Renderer.QuadTo(r.Left + b.Rounding, b.Inner, r.Left, side);
    Renderer.ClosePath();
    FillPath();
}

// ---- Its pointer

void TVectorSliderPainter::PaintCapPointer(TSpan band, TSpan full, float bandHeight) {
    // Filled lines start at the whole-pixel place, carved ones lie around the centred one. Pointer
    // styles without a case here leave the cap bare.
    const float at = PointerPlace(false), centred = PointerPlace(true);
    const TSpan grown = band.Grown(Pinch / 2);
    switch (Slider.PointerStyle()) {
        case VSP_CarvedLine:
            return CarvedLine(grown, centred);
        case VSP_FullCarvedLine:
            return CarvedLine(full, centred);
        case VSP_CarvedLine2:
            return OverlaidLine(grown, centred, 96);
        case VSP_Band:
        case VSP_FullBand: {
            const float half =
                std::min(float(Round(BoxHeight * (1 - Slider.HandleMiddle) * 0.1f)), float(Metrics.IntScale));
            Down(at - half + 0.5f, at + half + ThinWidth - 0.5f);
            Fade(0xE0000000, 0x78000000, -0.5f);
            return Rect(Slider.PointerStyle() == VSP_Band ? band.Grown(-0.12f * band.Width()) : full, at - half,
                        at + half + ThinWidth);
        }
        case VSP_SideDots: {
            const float length = 0.1f * band.Width(), out = Pinch / 4;
            CarvedLine({band.From - out, band.From + length}, centred);
            return CarvedLine({band.To - length, band.To + out}, centred);
        }
        case VSP_Grid:
            return PaintGrid(band, at + ThinWidth, bandHeight);
        case VSP_Holes:
            return PaintHoles(band, at + ThinWidth / 2);
        case VSP_ColorLine:
            return ColoredLine(grown, band, at);
        case VSP_Opening:
        case VSP_Opening2:
            return PaintOpening(full, at + ThinWidth / 2, bandHeight);
        default:
            return;
    }
}

// A slit from which the light shines.
void TVectorSliderPainter::PaintOpening(TSpan full, float at, float bandHeight) {
    // With lines of 1 pixel and a band of 30 the slit is 1.5 pixels high at rest and 5.5 at full
    // light: 0.75 + max(3 - 1, 1) = 2.75 to each side.
    const float half = 0.75f * ThinWidth + Light * std::max(bandHeight * 0.1f - ThinWidth, ThinWidth);
    Down(at - half + 0.5f, at + half - 0.5f);
    Fade(0xA0000000, 0x80000000);
    Rect(full, at - half, at + half);
    const int alpha = Round(Light * 255);
    if (alpha <= 0) return;
    // The glow fades to the same colour with alpha 0, so its hue stays while it gets weaker.
    const TColor lit = WithAlpha(FillColor, alpha), dark = WithAlpha(FillColor, 0);
    const float middle = (full.From + full.To) / 2;
    const auto glow = [&](int compositing, float y, float reach, float curve) {
        Renderer.SetCompositing(compositing);
        // The last factor stretches the circle to half the slit's length, so the light reaches its
        // ends at whatever height.
        Renderer.RadialGradientEx(middle, y, reach, nullptr, full.Width() / 2 / reach, aggFill);
        Fade(lit, dark, curve);
        Rect(full, at - reach, at + reach);
    };
    const float inner = 0.7f * half;
    // The wide glow falls on the cap around the slit and comes first; the bright core is then laid
    // over it.
    if (Slider.PointerStyle() == VSP_Opening2) glow(aggHardLight, at + ThinWidth / 2, 6 * inner, -0.4f);
    glow(aggScreen, at, inner, 0);
    Renderer.SetCompositing(aggNormal);
}

void TVectorSliderPainter::PaintGrid(TSpan band, float at, float bandHeight) {
    // A row takes two line widths, so the grid fills about half of the band: 20.25 / 4 gives 5
    // rows, 10 pixels in all, starting 5 above the given place. A very low band gets no rows.
    const int rows = Round((bandHeight + 2 * Light + 0.25f) / (4 * ThinWidth));
    const TSpan across = band.Grown(-0.1f * band.Width());
    const auto fill = [&](TPixelMode mode, float amount, float top, float height) {
        DIB.SetPixelMode(mode);
        DIB.FillRectF({across.From, top, across.To, top + height},
                      PixelOf(BrightenColor(0, Round(amount * Brightness))), 256, 2);
    };
    float top = at - float(Round(float(rows) * ThinWidth));
    for (int i = 0; i < rows; i++, top += 2 * ThinWidth) {
        fill(TPixelMode::Subtract, 48, top, ThinWidth);
        fill(TPixelMode::Add, 16, top + ThinWidth, 1);
    }
    // The pixel mode belongs to the bitmap and would affect whatever is drawn next.
    DIB.SetPixelMode(TPixelMode::Normal);
}

void TVectorSliderPainter::PaintHoles(TSpan band, float at) {
    const float middle = (band.From + band.To) / 2, distance = 0.28f * band.Width(), radius = 0.35f * distance;
    Shade(-48, 80, 0.3f);
    for (int i = -1; i <= 1; i++) {
        const float x = middle + float(i) * distance;
        // The gradient's centre lies half a radius higher and it reaches 1.5 radii, exactly to the
        // lower rim. So the dark part sits above and the light edge below, which makes the hole
        // look sunk. The colours are set once, before the loop.
        Renderer.RadialGradient(x, at - radius / 2, 1.5f * radius, aggFill);
        Renderer.Ellipse(x, at, radius, radius);
    }
}
