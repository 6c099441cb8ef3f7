// The cap of a knob in its many looks.
#include <cmath>

#include "controls/knobs/VectorWheelPainter.h"
#include "controls/Shades.h"
#include "graphics/DIBmp.h"

constexpr float Pi = 3.14159265f;
constexpr TColor White = 0xFFFFFFFF, Black = 0xFF000000;

// The weights add up to 1/256, so black gives 0, a grey of 69 about 1 and white about 3.7. The
// bevelled caps multiply their shades by this, which keeps the relief of dark caps faint and that
// of bright ones strong.
float ShadeFactor(TColor c) {
    return (float(ColorRed(c)) * 0.00116796873f + float(ColorGreen(c)) * 0.0022929688f +
            float(ColorBlue(c)) * 0.0004453125f) *
           3.7037037f;
}

// ---- Place

void TVectorWheelPainter::PlaceCap() {
    // With a gear, CapRadius is taken as it stands and must be set before this call. The looks
    // read the radii set here and some move the ends of the pointer afterwards, so this has to run
    // before PaintCap.
    if (HasGear()) {
        FaceRadius = CapRadius - LineWidth - RimWidth / 2 - 0.0416667f;
        RimRadius = CapRadius + 0.7916667f;
        PointerFrom = CapRadius - LineWidth / 2;
    } else {
        PlainCapRadius = InsideRail * Knob.CapSize;
        // A plain radius of 20 with a DentSize of 0.1 sinks by 2, so the cap goes from 20 at rest
        // to 18 when fully lit. With a negative DentSize it grows to 22 instead, and measuring
        // takes that 22 whatever the light is.
        const float sinking = std::nearbyint(PlainCapRadius * Knob.DentSize);
        // It is measured where it is largest.
        const float moved = IsMeasuring ? std::max(-sinking, -sinking * Light) : -sinking * Light;
        CapRadius = moved + std::nearbyint(PlainCapRadius);
        FaceRadius = CapRadius + 0.125f - LineWidth - 0.16666667f - RimWidth / 2;
        RimRadius = CapRadius + 0.125f + 1 / 3.f;
        if (Knob.CapStyle != VWC_Nothing) Disc(FaceRadius, RimRadius, Knob.GearOutlineColor, 1);
    }
    if (!IsPointerOnCap) return;
    // A pointer on the cap runs from the centre to the edge of the face, unless the look changes
    // either end later.
    PointerFrom = 0;
    PointerTo = FaceRadius;
}

void TVectorWheelPainter::PaintCapShadow() {
    Reach(RimRadius + 0.49999997f);
    // Caps that aren't there, or lie in the gear, cast none.
    static constexpr auto Flat = {VWC_None,        VWC_Nothing,  VWC_GearOutline, VWC_GearBumpIn,
                                  VWC_GearBumpOut, VWC_GearHole, VWC_GearGlow,    VWC_GearGlass};
    const bool isFlat = std::find(Flat.begin(), Flat.end(), Knob.CapStyle) != Flat.end();
    // The shadow is as wide as the cap but reaches deeper: a width of 20 and a CapShadowSize of
    // 0.2 give a depth of 24, so 4 show below the cap.
    const float width = CapRadius - LineWidth, depth = width * (Knob.CapShadowSize + 1);
    if (!(Knob.CapShadowSize > 0) || isFlat || width <= 0) return;
    // The depth is counted before the check for a cap alone, so the extent includes the shadow
    // even where it is not drawn.
    UniteWith({0, 0, 0, int(std::lrint(depth + CY + 0.49999997f))});
    if (IsCapAlone) return;
    Renderer.BeginPath();
    MoveTo({CX - width, CY});
    Renderer.ArcTo(width, depth, 0, false, false, CX + width, CY);
    Renderer.ClosePath();
    FillPath(0x48000000);
}

bool TVectorWheelPainter::PaintCapImage() {
    // A picture fits one end of the light only: kind 1 at 0 or below, kind 2 at 1 or above. For
    // the light in between, PaintCap goes on to draw the cap with vectors.
    const bool fits = Knob.CapImageKind == 1 ? Light <= 0 : Knob.CapImageKind == 2 && Light >= 1;
    if (!fits || !Knob.CapImage || IsMeasuring || IsCapAlone) return false;
    const TDIBmp& image = *Knob.CapImage;
    const TPoint origin = image.GetOrigin();
    // Shifting by the negative origin puts the picture's origin at 0, 0 of the target.
    image.BlendTo(DIB, -origin.X, -origin.Y,
                  {-origin.X, -origin.Y, image.GetWidth() - origin.X, image.GetHeight() - origin.Y});
    return true;
}

// ---- Looks

void TVectorWheelPainter::PaintCap() {
    if (PaintCapImage()) return;
    switch (Knob.CapStyle) {
        case VWC_None:
            return Disc(CapRadius + 0.5f - 1.5f * LineWidth, CapRadius + 0.5f, Black, 0.5f);
        case VWC_Nothing:
        case VWC_GearOutline:
            // There is no face here to end the pointer, so it runs on to just beyond the cap's
            // radius.
            if (IsPointerOnCap) PointerTo = CapRadius + 0.8333333f * LineWidth;
            return;
        case VWC_GearBumpIn:
        case VWC_GearBumpOut:
        case VWC_GearHole:
        case VWC_GearGlow:
            return PaintGearCap();
        case VWC_GearGlass:
            return PaintGearGlass();
        case VWC_Bevelled:
            return PaintBevel();
        case VWC_BevelledArtua:
            return PaintArtuaBevel();
        case VWC_GearChrome:
        case VWC_Chrome:
        case VWC_Chrome4:
        case VWC_Chrome6:
            return PaintChrome();
        case VWC_Chrome2:
        case VWC_Chrome3:
        case VWC_Chrome5:
            return PaintLayeredChrome();
        case VWC_ColorRing:
        case VWC_LEDRing:
            return PaintColoredRing();
        case VWC_Flat:
            PaintDarkRim();
            Renderer.SetFillColor(CapColor);
            return FillCircle(FaceRadius + RimWidth / 2);
        // What is left are the three soft bumps, which PaintBump tells apart itself.
        default:
            return PaintBump();
    }
}

void TVectorWheelPainter::PaintDarkRim() {
    // Without a gear PlaceCap has already drawn a ring between these same radii in the outline
    // colour. The Artua bevel gets the dark ring on top of that one.
    if (HasGear() || Knob.CapStyle == VWC_BevelledArtua) Disc(FaceRadius, RimRadius, Black, 0.6f);
}

void TVectorWheelPainter::Face(float radius) {
    // The gradients for fill and line are those last set in the renderer, so callers prepare both
    // before they come here.
    DIB.DrawRendererCircle(CX, CY, radius, RimWidth);
}

void TVectorWheelPainter::PaintBump() {
    PaintDarkRim();
    const float top = CY - CapRadius;
    Renderer.LinearGradient(CX, top, CX, CY, aggLine);
    if (Knob.CapStyle == VWC_SofterBump) {
        CapShade(48, -32, 0, 0, aggLine);
        Renderer.RadialGradientEx(CX, top, 2 * CapRadius, nullptr, 2, aggFill);
        CapShade(12, -20, 0, 1, aggFill);
        return Face(FaceRadius - RimWidth / 2);
    }
    if (HasGear())
        CapShade(52, -12, 0, 0, aggLine);
    else
        CapShade(60, -8, 0, 0, aggLine);
    if (Knob.CapStyle == VWC_SoftBump2) {
        // The centre of this gradient is at the bottom edge, and its dark shade comes first. In
        // the other branch the centre is at the top and the light shade comes first, so both caps
        // are lit from above.
        Renderer.RadialGradientEx(CX, CY + CapRadius, 2 * CapRadius, nullptr, 1.3333333, aggFill);
        CapShade(-28, 24, 0.25f, 0, aggFill);
    } else {
        Renderer.RadialGradient(CX, top, 2 * CapRadius, aggFill);
        CapShade(24, -28, 0.05f, 0, aggFill);
    }
    Face(FaceRadius - RimWidth / 2);
}

// Caps that belong to the gear's surface
void TVectorWheelPainter::PaintGearCap() {
    const float top = CY - CapRadius, face = FaceRadius - RimWidth / 2;
    if (Knob.CapStyle == VWC_GearGlow) {
        const float edge = CapRadius + 0.5f, inner = edge - 1.5f * LineWidth;
        DIB.SetPixelMode(TPixelMode::Add);
        DIB.FillArc(CX - 0.5f, CY - 0.5f, 0, inner + 0.5f, PixelOf(White), 0.2f + 0.05f * Light, true);
        // Adding black would change nothing, so the mode must be normal again before the dark ring
        // is drawn.
        DIB.SetPixelMode(TPixelMode::Normal);
        return Disc(inner, edge, Black, 0.5f);
    }
    if (Knob.CapStyle == VWC_GearHole) {
        // The shades run the other way than on a bump: the fill is darkest at the top, and the
        // line goes from dark at the top to light at the bottom, which makes the face look sunken.
        Renderer.RadialGradientEx(CX, CY - face, 2 * face, nullptr, 2, aggFill);
        CapShade(-32, -8, 0, 0, aggFill);
        Renderer.LinearGradient(CX, top, CX, CY + CapRadius, aggLine);
        CapShade(-44, 8, 0, 0, aggLine);
        return Face(face);
    }
    Renderer.RadialGradientEx(CX, top, 2 * CapRadius, nullptr, 1.3, aggFill);
    CapShade(24, -28, 0, 1, aggFill);
    Renderer.LinearGradient(CX, top, CX, CY, aggLine);
    if (Knob.CapStyle == VWC_GearBumpIn)
        CapShade(-12, -16, 1, 0, aggLine);
    else
        CapShade(64, -18, -0.5f, 0, aggLine);
    Face(face + LineWidth);
}

// How far the pointer is from the horizontal: 1 up or down, -1 sideways, softly.
static float Uprightness(float pointer) {
    // Straight up, pi/2, gives 0 - 1 = -1; right, 0, and left, pi, give 1 - 1 = 0; straight down,
    // -pi/2, gives 2 - 1 = 1. Values above 0 are then rounded off, so that 0.5 becomes 0.75.
    const float y = std::fabs(pointer * 2 / Pi - 1) - 1;
    return y > 0 ? 1 - (1 - y) * (1 - y) : y;
}

// Shaded from top to bottom; how much brighter each end is
void TVectorWheelPainter::BevelFace(float fillTop, float fillBottom, float lineTop, float lineBottom) {
    PaintDarkRim();
    // All four amounts are meant for a grey of about 69, where k is 1, and scale with the
    // brightness of the cap.
    const float k = ShadeFactor(CapColor), top = CY - CapRadius, bottom = CY + CapRadius;
    Renderer.LinearGradient(CX, top, CX, bottom, aggFill);
    CapShade(fillTop * k, fillBottom * k, -0.5f, 0, aggFill);
    Renderer.LinearGradient(CX, top, CX, bottom, aggLine);
    CapShade(lineTop * k, lineBottom * k, -0.5f, 0, aggLine);
    Face(FaceRadius - RimWidth / 2);
}

void TVectorWheelPainter::PaintBevel() {
    BevelFace(8, -16, 44, -32);
    const float k = ShadeFactor(CapColor);

    // A facet in the pointer's direction, which catches the light as it turns
    const auto light = int(std::lrint(k * Uprightness(Pointer) * 44)), dark = int(std::lrint(-96 * k));
    const TColor facet = WithAlpha(BrightenColor(CapColor, 32 - light), 0x60);
    // This comes to 3/2 pi - 2 * Pointer, so the gradient turns twice as fast as the pointer and
    // against it. Up stays up, while for a pointer at 0 or pi it points down.
    const float direction = Pi / 2 - (Pointer * 2 / Pi - 1) * Pi, radius = CapRadius - LineWidth;
    const TSpot from = At(direction, CapRadius), to = At(direction, -CapRadius);
    Renderer.LinearGradient(from.X, from.Y, to.X, to.Y, aggFill);
    DIB.SetRendererGradient(facet, BrightenColor(facet, dark), 0, 1, aggFill);
    Renderer.BeginPath();
    // The path is a segment of the circle, 1.25 radians to each side of the pointer and closed by
    // a chord. That chord lies cos(1.25), about 0.31 of the radius, from the centre, which is
    // where a pointer on the cap begins.
    MoveTo(At(Pointer - 1.25f, radius));
    ArcTo(radius, false, false, At(Pointer + 1.25f, radius));
    Renderer.ClosePath();
    FillPath();
    if (IsPointerOnCap) PointerFrom = 0.31f * radius;
}

void TVectorWheelPainter::PaintArtuaBevel() {
    BevelFace(12, -56, 20, -43);
    const float k = ShadeFactor(CapColor);
    const auto shade = [](float amount) { return int(std::lrint(amount)); };
    const TColor facet = BrightenColor(CapColor, 32 - shade(k * Uprightness(Pointer) * 44));
    const float radius = CapRadius - LineWidth, rim = 0.8f * radius;
    // Both paths below share these two points. The first bulges outwards from their chord, from
    // about 0.43 to 0.97 of the radius at the pointer; the second takes the long way round the
    // circle of radius rim and fills the rest of the face.
    const TSpot start = At(Pointer - 1, rim), end = At(Pointer + 1, rim), light = At(Pointer, CapRadius);
    Renderer.RadialGradientEx(light.X, light.Y, CapRadius, nullptr, 1.5, aggFill);
    DIB.SetRendererGradient(facet, BrightenColor(facet, shade(-16 * k)), 0, 1, aggFill);
    Renderer.BeginPath();
    MoveTo(start);
    ArcTo(0.69f * radius, false, false, end);
    Renderer.ClosePath();
    FillPath();

    const TColor face = BrightenColor(CapColor, shade(-8 * k));
    Renderer.RadialGradientEx(CX, CY, rim, nullptr, 1.5, aggFill);
    DIB.SetRendererGradient(face, BrightenColor(face, shade(6 * k)), 0, 1, aggFill);
    Renderer.BeginPath();
    MoveTo(start);
    ArcTo(rim, true, true, end);
    Renderer.ClosePath();
    FillPath();
    // This is about the middle of the facet, so the pointer begins on it and not at the centre.
    if (IsPointerOnCap) PointerFrom = 0.71f * radius;
}

void TVectorWheelPainter::PaintGearGlass() {
    // The edge is a twentieth of the plain radius but no wider than the line, and 1 where that
    // twentieth is less than a pixel: a radius of 40 gives 2 if LineWidth allows it, a radius of
    // 12 gives 1.
    const float edge = 0.05f * PlainCapRadius < 1 ? 1 : std::min(LineWidth, 0.05f * PlainCapRadius);
    const float face = CapRadius - std::nearbyint(edge) - 1;
    const TColor light = BrightenColor(CapColor, 32);
    Renderer.RadialGradient(CX, CY, 0.9f * face, aggFill);
    DIB.SetRendererGradient(WithAlpha(BlendColor(FillColor, light, 128), 0xA0), WithAlpha(light, 0xC0), 0, 1, aggFill);
    FillCircle(face);
    DIB.SetPixelMode(TPixelMode::Add);
    Sheen(face + 0.5f - 1.3f * LineWidth, face + 0.5f, FillColor, 0.6f + 0.1f * Light,
          {5, 4, Pi / 2 - Pointer, 1, 0.2f, 0.3f});
    DIB.SetPixelMode(TPixelMode::Normal);

    const float half = (face + 0.5f) / 2;  // of the reflection
    Renderer.SetCompositing(aggOverlay);
    // The white fades out at 0.3 of half above the centre, while the ellipse goes on to 0.2 of
    // half below it. So the lower edge of the reflection does not show.
    Renderer.LinearGradient(CX, CY - 1.5f * half, CX, CY - 0.3f * half, aggFill);
    DIB.SetRendererGradient(WithAlpha(White, 0x30), WithAlpha(White, 0), 0.2f, 0, aggFill);
    Renderer.BeginPath();
    Renderer.AddEllipse(CX, CY - 0.8f * half, 1.2f * half, half, false);
    FillPath();
    // The compositing mode stays in the renderer, so it must go back to normal or later fills
    // would be overlaid too.
    Renderer.SetCompositing(aggNormal);
}

// A bump with a sheen
void TVectorWheelPainter::PaintChrome() {
    PaintDarkRim();
    const TVectorWheelCapStyle style = Knob.CapStyle;
    const float top = CY - CapRadius, face = FaceRadius - RimWidth / 2, rate = std::min(1.f, 1.6f / LineWidth);
    Renderer.RadialGradient(CX, top, 2 * CapRadius, aggFill);
    if (style == VWC_GearChrome) {
        // This look has no stroked rim, so its fill goes out to the full radius that face and rim
        // take up together in the others.
        const float full = FaceRadius + RimWidth / 2;
        CapShade(20, -32, 0, 0, aggFill);
        FillCircle(full);
        DIB.SetPixelMode(TPixelMode::Add);
        Sheen(0, full + 0.5f, White, 0.5f + 0.15f * Light, {2, 26, Pi / 7, rate, 0.15f + 0.15f * Light, 0});
        Disc(full + 0.5f - 1.5f * LineWidth, full + 0.6f, White, 0.08f + 0.03f * Light);
        return DIB.SetPixelMode(TPixelMode::Normal);
    }
    if (style == VWC_Chrome4) {
        CapShade(20, -32, 0, 0, aggFill);
        Renderer.LinearGradient(CX, top, CX, CY, aggLine);
        CapShade(56, -12, 0, 0, aggLine);
    } else {
        // Only VWC_Chrome and VWC_Chrome6 get here. The first shades towards the highlight colour
        // of the gear, the second stays with the cap's own colour.
        const TColor second = style == VWC_Chrome ? Knob.GearHighlightColor : CapColor;
        DIB.SetRendererGradient(BrightenColor(CapColor, 20), BrightenColor(second, -32), 0, 0, aggFill);
        Renderer.LinearGradient(CX, top, CX, CY, aggLine);
        DIB.SetRendererGradient(BrightenColor(CapColor, 56), BrightenColor(second, -12), 0, 0, aggLine);
    }
    Face(face);
    DIB.SetPixelMode(TPixelMode::Add);
    const float edge = face + 0.5f + RimWidth;
    if (style == VWC_Chrome4)
        Sheen(0, edge, White, 0.4f + 0.05f * Light, {2, 30, Pi / 4 - 0.09f * Light, rate, 0.2f, -0.1f * Light});
    else
        Sheen(0, edge, White, 0.25f + 0.05f * Light, {2, 10, 0, 1, 0.2f, -0.2f * Light});
    DIB.SetPixelMode(TPixelMode::Normal);
}

// A disc with a sheen, and another one on its rim
void TVectorWheelPainter::PaintLayeredChrome() {
    PaintDarkRim();
    const float full = FaceRadius + RimWidth / 2 + 0.5f, rate = std::min(1.f, 1.6f / LineWidth);
    if (Knob.CapStyle == VWC_Chrome3) {
        Disc(0, FaceRadius + 0.5f, BrightenColor(CapColor, -16), 1);
        Sheen(0, full - 1.3333333f * LineWidth,
              BrightenColor(Knob.GearHighlightColor, int(std::lrint(16 * Light)) + 34), 1,
              {2, 12, Pi / 3 - 0.09f * Light, 1, 0.2f, -0.1f * Light});
        // The rim is stroked last, over the edge where disc and sheen end, and this look leaves
        // before the pointer is shortened.
        Renderer.LinearGradient(CX, CY - CapRadius, CX, CY, aggLine);
        CapShade(16, -28, 0, 0, aggLine);
        Renderer.SetLineWidth(RimWidth);
        CirclePath(FaceRadius);
        return Renderer.DrawPath(aggStrokePath);
    }
    Disc(0, full, CapColor, 1);
    // The rim is a whole number of pixels wide: a LineWidth of 1 and a plain radius of 40 give 2.4
    // + 0.5, rounded to 3. The inner sheens reach one LineWidth beyond this radius, under the
    // rim's own sheen, so no gap opens between them.
    const float inner = full - std::nearbyint(std::max(2 * LineWidth, 0.06f * PlainCapRadius) + 0.5f);
    if (Knob.CapStyle == VWC_Chrome2) {
        DIB.SetPixelMode(TPixelMode::Add);
        // Here white is added to the colour below, so the disc has to be painted first. The other
        // look paints brightened cap colours in normal mode.
        Sheen(0, inner + LineWidth, White, 0.2f + 0.04f * Light, {3, 5, 0, rate, 0.1f, 0.2f - 0.2f * Light});
        Sheen(inner, full, White, 0.25f + 0.05f * Light, {5, 4, 0, 1, 0.2f, 0.1f});
        DIB.SetPixelMode(TPixelMode::Normal);
    } else {
        Sheen(0, inner + LineWidth, BrightenColor(CapColor, 48), 1, {2, 36, 0, 1, 0.2f, 0.4f * Light});
        Sheen(inner, full, BrightenColor(CapColor, int(std::lrint(32 * Light)) + 96), 0.7f, {6, 5, 0, 1, 0.2f, 0.3f});
    }
    if (IsPointerOnCap) PointerTo = inner - 0.5f;
}

void TVectorWheelPainter::PaintColoredRing() {
    PaintDarkRim();
    const float full = FaceRadius + RimWidth / 2 + 0.5f;
    if (Knob.CapStyle == VWC_LEDRing) {
        // The glow goes from 2/3 at rest to 1 when fully lit, so the ring keeps its colour without
        // light.
        const float inner = full - 2 * LineWidth, glow = Light / 3 + 2 / 3.f;
        Disc(0, full, CapColor, 1);
        DIB.SetPixelMode(TPixelMode::Add);
        Sheen(0, inner + LineWidth, FillColor, 0.9f * glow, {3, 10, 0, 1, 0.2f, 0});
        Sheen(inner, full, FillColor, glow, {5, 0, 2.1f * Pi - Pointer, 1, 0.2f, 0});
        return DIB.SetPixelMode(TPixelMode::Normal);
    }
    const auto tinted = [this](float amount) { return BlendColor(FillColor, CapColor, int(std::lrint(amount))); };
    // The ring widens with the light, from 1.33 to 2.33 times LineWidth, by moving its inner edge
    // towards the centre.
    const float inner = full - LineWidth * (Light + 1.3333333f);
    Disc(0, full - 0.5f, BrightenColor(CapColor, -48), 1);
    Sheen(0, full, tinted(64 * Light), 1, {2, 12, Pi / 3, 1, 0.2f, 0});
    // The amount goes from 64 at rest to 160 when lit, and that of the face only from 0 to 64, so
    // the ring stands out from the face at any light.
    Disc(inner, full, tinted(96 * Light + 64), 1);
    // Taken from the moving inner edge, the end of the pointer draws back as the ring widens and
    // keeps its distance.
    if (IsPointerOnCap) PointerTo = inner - 0.5f - LineWidth;
}
