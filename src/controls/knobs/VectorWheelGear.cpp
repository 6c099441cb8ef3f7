// The gear of a knob: a disc whose teeth, bumps or dents come out with the light.
//
// It is painted in passes: an outline in a darker colour, the shadow that falls below it, the body. Each builds the
// path anew, a little larger for the outline.
#include <algorithm>
#include <cmath>

#include "controls/knobs/VectorWheelPainter.h"
#include "controls/Shades.h"

// Turns the room left by the rail, InsideRail, into the gear's path, then paints shadow, outline
// and body from it. A path method derives every radius afresh from InsideRail, Light and the
// knob's settings, so building again with other arguments is harmless, but the fields keep the
// values of the last build. GearRadius, GearReach, CapRadius and PointerTo come out of this as
// by-products for texture, cap and pointer. Therefore the rail must have run before, and the body
// must be built last. The texture and the rim light work on the path that is still in the
// renderer.
constexpr float Pi = 3.14159265f;
constexpr TColor ShadowColor = 0x48000000;

void TVectorWheelPainter::PaintGear() {
    const float outline = Knob.GearTexture == VWGT_Plain ? 0 : LineWidth;
    // Half the shadow size, because the scale acts on the whole height of the gear, twice
    // GearReach. With GearReach 40 and a shadow size of 0.2, stretch is 0.1: 80 becomes 88, so the
    // shadow ends 8 lower, which is GearReach times 0.2. Pressing shortens it to 0.8 of that.
    const float stretch = Knob.GearShadowSize / 2 * (Knob.Pressed() ? 0.8f : 1);
    if (outline > 0) PaintGearOutline(outline);
    if (stretch > 0 && BuildGear(outline, 0, stretch)) {
        // The fixed point is the top of the gear's reach, so the stretched copy grows downwards
        // and nothing shows above the body. GearReach is valid here because BuildGear has just set
        // it. The transform has to be taken back before the body is filled.
        DIB.RendererScaleAt(CX, CY - GearReach, 1, 1 + stretch, 0, 0);
        if (!IsCapAlone) FillPath(ShadowColor);
        DIB.TranslateRenderer();
    }
    // Built even for the cap alone, since the cap needs the radii set here. No growth and no
    // stretch: in DentedPath both change CapRadius, so the values left behind must be those of the
    // plain body.
    const bool hasBody = BuildGear(outline, 0, 0);
    ReachGear();
    if (!hasBody || IsCapAlone) return;
    UseGearTexture();
    // Fills the path of the last BuildGear; UseGearTexture sets paint and must not begin a path of
    // its own.
    FillPath();
    if (Knob.GearTexture == VWGT_BevelledGlossy) PaintRimLight();
}

void TVectorWheelPainter::PaintGearOutline(float outline) {
    // The build comes first in the condition, so the radii are set even when nothing is painted.
    if (!BuildGear(outline, outline, 0) || IsCapAlone) return;
    // A ring is enough, as the body covers everything within GearRadius. It starts slightly inside
    // that radius so that no seam shows between the two.
    if (IsPlainGear) return Disc(GearRadius - 0.20710678f, GearRadius + outline + 0.5f, Knob.GearOutlineColor, 1);
    // A gauge fills its whole circle: it mustn't show between the teeth.
    if (Knob.GearStyle() == VWG_Cog && (Knob.RailStyle == VWR_Gauge || Knob.RailStyle == VWR_FlatGauge))
        Disc(0, PlainGearRadius + outline + 0.5f, Knob.GearOutlineColor, 1);
    // Lies under the hole that BuildGear cuts. The hole of this path has the radius CapRadius -
    // outline, and the disc is a little larger, so its edge vanishes under the outline.
    if (Knob.CapStyle == VWC_GearGlass)
        DIB.FillArc(CX - 0.5f, CY - 0.5f, 0, CapRadius - outline + 0.70710678f, TPixel(0xFF000000), 1, true);
    FillPath(Knob.GearOutlineColor);
}

void TVectorWheelPainter::ReachGear() {
    // Adding almost a half makes the later rounding go outwards: with CX 50 and GearReach 40.2 the
    // edges are 9 and 91.
    const float reach = GearReach + 0.49999997f;
    Reach(reach);
    // Uses the full shadow size even while the knob is pressed, so the measured area doesn't
    // change with the press.
    const auto shadow = int(std::lrint(CY + GearReach * (1 + Knob.GearShadowSize) + 0.49999997f));
    UniteWith({0, 0, 0, shadow});
}

// False when there is nothing to draw. Grown: by how much the path is wider than the body.
bool TVectorWheelPainter::BuildGear(float outline, float grown, float stretch) {
    // What False means differs by style: for bumps there is no gear at all, for teeth and dents a
    // plain circle takes the place of the path.
    IsPlainGear = false;
    switch (Knob.GearStyle()) {
        case VWG_Smooth:
            if (!SmoothPath(outline, grown, stretch)) return false;
            break;
        case VWG_Cog:
            IsPlainGear = !CogPath(outline, grown, stretch);
            break;
        default:
            IsPlainGear = !DentedPath(outline, grown, stretch);
    }
    if (IsPlainGear) CirclePath(GearRadius + grown);
    if (Knob.CapStyle == VWC_GearGlass || Knob.CapStyle == VWC_GearOutline) {  // the cap is a hole in the gear
        // The hole shrinks by what the path grows, so the outline also shows as a rim inside:
        // CapRadius 20 grown by 1 leaves a hole of 19. With a hole the path is no mere circle, and
        // PaintGearOutline must not take its shortcut.
        const float hole = std::max(CapRadius - grown, 0.f);
        Renderer.AddEllipse(CX, CY, hole, hole, true);
        IsPlainGear = false;
    }
    return true;
}

float TVectorWheelPainter::WholeUnlessPlain(float radius) const {
    return Knob.GearTexture == VWGT_Plain ? radius : std::nearbyint(radius);
}

// Rounded bumps
bool TVectorWheelPainter::SmoothPath(float outline, float grown, float stretch) {
    // With InsideRail 40, DentSize 0.1 and outline 1, depth is 4 and the radius 37 - 1 = 36.
    // Without a longer pointer bump GearReach is 4 + 36 + 1 = 41, whatever the light.
    const float depth = InsideRail * Knob.DentSize, pointed = Knob.PointerDentSize;
    float radius = GearRadius = std::nearbyint(InsideRail - depth * 2 / 3) - outline;
    GearReach = std::max(0.f, depth * pointed) + depth + radius + outline;
    CapRadius = PlainCapRadius = WholeUnlessPlain(0.8f * radius * Knob.CapSize);
    if (radius <= 0) return false;

    // Distances of control points, not of the curve: a quadratic curve goes about half as far. A
    // depth of 4 gives 4 unlit and 8 lit, so the bumps rise by about 2 and 4. PointerTo halves the
    // value for the same reason.
    const float bump = depth * std::exp2(Light), inner = 0.5f * std::exp2(-Knob.DentGap);
    const int count = 2 * DentCount();
    const float step = 2 * Pi / float(count);
    PointerTo = bump * (pointed + 1) / 2 + radius - 1;
    radius += grown;
    // A share of a step by which both ends of a bump move outwards and the valleys narrow: 0.1
    // makes bumps 1.2 steps wide and valleys 0.8. Growth is a length and becomes an angle when
    // divided by the radius, which is above 0 here.
    const float gap = Knob.DentGap / 4 + grown / 4 / (radius * step) + GearReach * stretch * 0.375f / (step * radius);
    float before = 0;
    Renderer.BeginPath();
    for (int i = 0; i <= count; i++) {
        const bool isOdd = i & 1;
        // Curves that end at an odd index are bumps. The first runs from -0.5 to 0.5 steps, so it
        // is centred on the pointer's angle and alone gets the pointer's extra height. The last
        // index lands a full turn after the start.
        const float angle = (float(i) + (isOdd ? gap : -gap) - 0.5f) * step + Pointer;
        const float control = radius + (isOdd ? bump : -bump * inner) + (i < 2 ? bump * pointed : 0);
        const TSpot to = At(angle, radius);
        if (i == 0) {
            MoveTo(to);
        } else {
            const TSpot middle = At((before + angle) / 2, control);
            Renderer.QuadTo(middle.X, middle.Y, to.X, to.Y);
        }
        before = angle;
    }
    Renderer.ClosePath();
    return true;
}

// Square teeth
bool TVectorWheelPainter::CogPath(float outline, float grown, float stretch) {
    const float size = std::clamp(Knob.DentSize, 0.f, 0.75f), depth = std::nearbyint(size * InsideRail / 2);
    const float pointed = Knob.PointerDentSize, gap = Knob.DentGap;
    GearRadius = PlainGearRadius = std::nearbyint(InsideRail - depth) - outline;
    GearReach = std::max(0.f, 2 * depth * pointed) + depth + GearRadius + outline;
    PlainCapRadius = WholeUnlessPlain(GearRadius * Knob.CapSize - depth);
    // The square makes the teeth start slowly: at depth 4 a light of 0.5 gives 2, full light 8. As
    // GearRadius loses the same amount, ordinary tips stay at PlainGearRadius: with 35, the disc
    // shrinks to 27 and the teeth reach 35 again.
    const float tooth = 2 * depth * Light * Light;
    GearRadius -= tooth;  // the teeth come out of the disc and leave the rail alone
    CapRadius = PlainCapRadius - 0.3f * tooth;
    PointerTo = GearRadius + tooth * (pointed + 1);
    // Without light there are no teeth, and BuildGear draws a circle with the GearRadius set
    // above.
    if (tooth <= 0 || GearRadius <= 0) return false;

    const int count = 4 * DentCount();
    const float step = 2 * Pi / float(count), radius = GearRadius + grown;
    const float widened =
        grown / (radius * step) + (DentCount() >= 2 ? GearReach * stretch * 1.5f / (step * radius) : 0);
    const auto place = [&](int i) {
        // Four corners make a tooth: foot, tip, tip, foot. With gap 0 they lie at -1.5, -0.5, 0.5
        // and 1.5 steps around the pointer. A gap of 0.4 gives -1.3, -0.7, 0.7 and 1.3, so the
        // flanks get steeper; -0.4 gives -1.7, -0.7, 0.7 and 1.7, so the space between teeth
        // narrows.
        const float a = i & 2 ? 0 : gap >= 0 ? -widened : gap - widened, b = !(i & 1) && gap >= 0 ? gap : 0;
        const float height = (i % 4 == 1 || i % 4 == 2 ? tooth : 0) + (i == 1 || i == 2 ? tooth * pointed : 0);
        return TEdge{(float(i) - (gap - widened) / 2 - 1.5f + a + b) * step + Pointer, radius + height};
    };
    Renderer.BeginPath();
    MoveTo(At(place(0).Angle, place(0).Radius));
    for (int i = 1; i <= count; i++) {
        // The modulo brings the last arc back exactly to the first corner.
        const TEdge edge = place(i % count);
        // Flanks are almost straight.
        const float bend = place(i).Radius + (i == 3 ? tooth * pointed : 0) + (i & 1 ? 8 * tooth : 0);
        ArcTo(bend, false, false, At(edge.Angle, edge.Radius));
    }
    Renderer.ClosePath();
    return true;
}

// A disc with dents
bool TVectorWheelPainter::DentedPath(float outline, float grown, float stretch) {
    const float depth = InsideRail * Knob.DentSize, pointed = Knob.PointerDentSize;
    GearRadius = InsideRail - outline;
    GearReach = std::max(0.f, depth * pointed) + GearRadius + outline + LineWidth;
    PlainCapRadius = WholeUnlessPlain((GearRadius - depth) * Knob.CapSize);
    GearRadius += Light * LineWidth;
    const int count = 2 * DentCount();
    const float step = 2 * Pi / float(count), radius = std::max(GearRadius + grown, 1.f);
    // Width of a dent in steps. It grows with the light, while outline and shadow narrow it, since
    // a wider path eats into the dents from both sides. At 0 or below the dents are closed and a
    // circle is drawn.
    const float open = (Knob.DentGap + 1) * Light - grown / (radius * step) - GearReach * stretch / (step * radius);
    CapRadius = PlainCapRadius - depth * std::max(open, 0.f) / 2;
    const float dent = 2 * depth * Light, half = 0.5f - open / 2;
    PointerTo = dent * pointed / 2 + GearRadius;
    if (half >= 0.5f) return false;

    float before = 0;
    Renderer.BeginPath();
    for (int i = 0; i <= count; i++) {
        const bool isOdd = i & 1;
        const float angle = (float(i) + (isOdd ? half : -half) - 0.5f) * step + Pointer;
        // The first arc is centred on the pointer and gets the extra height at both ends. The last
        // index is the same spot as the first, so it needs the height too, or the path would end
        // with a step.
        const float edge = radius + (i < 2 || i == count ? dent * pointed / 2 : 0);
        const TSpot to = At(angle, edge);
        if (i == 0) {
            MoveTo(to);
        } else if (isOdd) {
            ArcTo(edge, false, false, to);
        } else {
            const TSpot middle = At((before + angle) / 2, radius - dent);
            Renderer.QuadTo(middle.X, middle.Y, to.X, to.Y);
        }
        before = angle;
    }
    Renderer.ClosePath();
    return true;
}

// ---- Textures

void TVectorWheelPainter::UseGearTexture() {
    const TColor highlight = Knob.GearHighlightColor;
    const float radius = GearRadius, top = CY - radius;
    const auto shade = [this](float from, float to, float curve, int flags) {
        Shade(GearColor, from, to, curve, flags, aggFill);
    };
    const auto three = [this](int first, TColor second, TColor third, float curve1, float curve2, int flags) {
        DIB.SetRendererGradient3(BrightenColor(GearColor, first), second, third, 128, curve1, curve2, flags, aggFill);
    };
    const auto radial = [&](float size) { Renderer.RadialGradient(CX, top, size * radius, aggFill); };
    const float dark = (1 - Light) * (1 - Light), luma = ShadeFactor(GearColor);
    switch (Knob.GearTexture) {
        case VWGT_AltGlossy:
            radial(2);
            return shade(48, -40, -0.5f, 1);
        case VWGT_BrightGlossy:
            radial(2);
            return shade(48 * luma, -40 * luma, 0, 1);
        case VWGT_HardGlossy:
            Renderer.RadialGradient(CX, CY - 1.1f * radius, radius, aggFill);
            return shade(72, -48, 0, 0);
        case VWGT_SmoothGlossy:
            Renderer.RadialGradientEx(CX, top, 2.4f * radius, nullptr, 1.3333333, aggFill);
            return three(80, BrightenColor(GearColor, -48), BrightenColor(highlight, 16), 0, 0.4f, 0);
        case VWGT_MidGlossy:
            Renderer.LinearGradient(CX, top, CX, CY + radius, aggFill);
            return three(-40, BrightenColor(GearColor, 40), BrightenColor(GearColor, -40), dark, -dark, 1);
        case VWGT_LinearGlossy:
            Renderer.LinearGradient(CX, CY, CX, top, aggFill);
            return shade(-40, 48, 0.5f - 0.25f * Light, 1);
        case VWGT_UnderColor:
            radial(2.6f);
            return three(64, WithAlpha(BrightenColor(GearColor, -56), 0xD0), highlight, 0, 0, 0);
        case VWGT_Glass:
            radial(2.6f);
            return three(64, BrightenColor(GearColor, -56), highlight, 0, 0, 1);
        case VWGT_Glow: {
            const TSpot centre = At(Pointer, radius);
            // Shifts the blend by the pointer's direction: pointing up gives -20 and a weight of
            // 210, sideways 230, down 250.
            const auto side = int(std::lrint((std::fabs(Pointer * 2 / Pi - 1) - 1) * 20));
            Renderer.RadialGradient(centre.X, centre.Y, radius, aggFill);
            return DIB.SetRendererGradient(BlendColor(GearColor, FillColor, side + 230), BrightenColor(GearColor, -40),
                                           0, 1, aggFill);
        }
        case VWGT_Plain:
            return Renderer.SetFillColor(GearColor);
        case VWGT_BevelledGlossy:
            radial(2.6f);
            return three(72, BrightenColor(GearColor, -64), highlight, 0.2f, -0.2f, 2);
        default:
            radial(1.5f);
            return shade(48, -40, 0, 0);
    }
}

void TVectorWheelPainter::PaintRimLight() {
    const TRect clip = DIB.GetClipRect();
    const auto bottom = int(std::lrint(CY - GearRadius / 2));
    // Limits the light to the upper part: with CY 50 and GearRadius 40 it fades from 10 to 30 and
    // is cut there. It strokes the path left by the body.
    if (DIB.IntersectClipRect({clip.Left, clip.Top, clip.Right, bottom})) {
        const float width = std::max(LineWidth / 2, 1.f);
        const TColor light = BrightenColor(GearColor, 88);
        Renderer.SetStrokeParams(width, width);
        Renderer.LinearGradient(CX, CY - GearRadius, CX, bottom, aggLine);
        DIB.SetRendererGradient(Opaque(light), WithAlpha(light, 0), -0.7f, 0, aggLine);
        Renderer.DrawPath(aggStrokePath);
    }
    // Put back in either case, also when the intersection was empty.
    DIB.SetClipRect(clip);
}
