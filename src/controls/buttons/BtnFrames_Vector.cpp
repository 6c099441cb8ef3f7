// Frames with gradients, soft outlines and light.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "controls/buttons/BtnFrames.h"
#include "controls/Shades.h"
#include "kelvara/IAggRenderer.h"

namespace {

constexpr float HalfPixel = 0.70710678118f;  // how far a line reaches below what is drawn over it

TColor Brighten(TColor c, float amount) {
    return BrightenColor(c, Round(amount));
}
// By how much the shades of a colour move: bright colours more than dark ones.
float ShadeUnit(TColor c) {
    // The three weights add up to 1/256, so black gives 0, a grey of 128 gives 1.93 and white
    // 3.83. A shade of -22 units is thus about -84 on white and nothing on black. Alpha doesn't
    // count.
    return (float(ColorRed(c)) * 0.0011679687f + float(ColorGreen(c)) * 0.0022929688f +
            float(ColorBlue(c)) * 0.0004453125f) *
           3.85f;
}

TRectF Grown(const TRectF& r, float d) {
    return {r.Left - d, r.Top - d, r.Right + d, r.Bottom + d};
}

// A range check: it relies on the outline styles standing next to each other in TBtnFrameStyle.
bool IsOutlineStyle(TBtnFrameStyle style) {
    return style >= FS_SoberOutline && style <= FS_SoberOutlineFill;
}
// For these styles SetUpStyle makes the alpha of the face 255 * Light, so at 0 there would be
// nothing to see.
bool IsFadedOut(TBtnFrameStyle style, float light) {
    return light <= 0 && (style == FS_SoberOutlineTransparent || style == FS_SoberOutlineSwitch ||
                          style == FS_SoberOutlineFill || style == FS_SoberPlainFadeIn);
}

// Draws a single frame and is then done with. SetUpStyle and SetUpOutline turn style, light and
// border bits into colours and widths; AddPath leaves one path in the renderer; DrawOutline and
// Fill then draw that same path again and again, with other stroke widths and paints. Since path,
// paints and stroke settings live in the renderer, the order of these calls matters, and whatever
// starts another path has to come before AddPath or after the face.
class TVectorFrame {
public:
    // Members are initialised in the order of their declaration. Unit reads Face, and EdgeWidth
    // reads Line, so Face and Line have to stay declared before them.
    TVectorFrame(TBtnFrameParams& params, TDIB& dib)
        : Params(params),
          Dib(dib),
          R(*dib.GetRenderer()),
          Style(params.Style),
          Border(params.BorderEx),
          Light(std::clamp(params.Light, 0.0f, 1.0f)),
          Line(params.Metrics->LineWidthF),
          Outer(params.Rect()),
          Face(Opaque(params.Color)),
          Unit(ShadeUnit(Face)),
          EdgeWidth(Line),
          Margin(float(params.Metrics->LineWidth)) {}

    void Draw();

private:
    bool IsDouble() const {
        return !(Border * TQuickBorderStyleEx{bsxDouble, bsxDoubleAlt, bsxDoubleOutline}).IsEmpty();
    }
    void SetUpStyle();
    void SetUpPad();
    void SetUpOutline();
    TColor OutlineFor(TColor face) const;
    void AddPath();
    void DrawOutline();
    void DrawInnerLine(TColor color, float reach);

    void Fill();
    void FillBorderless();
    void FillOutlineStyle();
    void FillPadHalves();
    void FillPadHalf(bool isUpper, TColor color, float light);
    void DrawPad(TColor color, float fillLight, float lineLight, const TRectF& content);
    void DarkenArrowArea();

    // Paints. Shades are those of a colour, from the first to the last entry.
    void LineShades(float from, float to, float curve, int flags = 0) {
        Dib.SetRendererShadeGradient(Face, from, to, curve, flags, aggLine);
    }
    void FillShades(float from, float to, float curve, int flags = 0) {
        Dib.SetRendererShadeGradient(Face, from, to, curve, flags, aggFill);
    }
    // Sets only where the gradient runs; its colours come from LineShades and FillShades. The run
    // is half an edge longer at both ends, since the edge lies outside the path.
    void Vertical() {
        for (const int target : {aggLine, aggFill})
            R.LinearGradient(Path.Left, Path.Top - EdgeWidth / 2, Path.Left, Path.Bottom + EdgeWidth / 2, target);
    }
    // An ellipse through the corners of the rectangle: its half axes are those of the rectangle
    // times the root of 2. For a content of 40 by 20 without an edge the radius is 14.1 and the
    // ratio 2. The minimum of 0.5 keeps the ratio from dividing by zero.
    void Radial(const TRectF& content) {
        const float a = std::max(content.Width() / 2 - EdgeWidth / 2, 0.5f),
                    d = std::max(content.Height() / 2 - EdgeWidth / 2, 0.5f);
        for (const int target : {aggLine, aggFill})
            R.RadialGradientEx((content.Left + content.Right) / 2, (content.Top + content.Bottom) / 2,
                               d * std::numbers::sqrt2, nullptr, a / d, target);
    }
    void FillAndEdge() { R.DrawPath(aggStrokeThenFill); }

    TBtnFrameParams& Params;
    TDIB& Dib;
    IAggRenderer& R;
    const TBtnFrameStyle Style;
    const TQuickBorderStyleEx Border;
    const float Light, Line;
    const TRectF Outer;
    // Path is the rectangle of the shared path, inside the face's own edge. Content is what the
    // caller gets back. Both are set by AddPath.
    TRectF Path, Content;

    TColor Face;
    float Unit;
    // Lift counts in units and is multiplied by Unit where it is used; TopShade and BottomShade
    // have that factor in them already.
    float Lift = 0, TopShade = 0, BottomShade = 0;
    // In 1/256: how much darker than the face, or than the backdrop, the outline is to be.
    int FaceContrast = 60, BackContrast = 60;
    float EdgeWidth;  // of the face's own edge; 0 without one
    float Margin;     // that the outline takes

    std::optional<TColor> Outline;
    TColor OutlineTop = 0;  // where it is a gradient
    bool HasGradientOutline = false;
    // Both serve the second line of double borders. OutlineReach is how far that line extends from
    // the face's edge, and InnerOffset how far it is moved down; an offset of 0 means there is no
    // moved line.
    float OutlineReach = 0, InnerOffset = 0;
};

// Starts from the defaults of the constructor, so a case sets only what differs. An EdgeWidth of 0
// sends the style to FillBorderless. Some values follow Light gradually, while those that ask
// isLit jump as soon as it is above 0.
void TVectorFrame::SetUpStyle() {
    const float y = Unit;
    const bool isLit = Light > 0;
    switch (Style) {
        case FS_SoberCombo:
        case FS_DistinctArrow:
            Lift = 16 * Light;
            FaceContrast = BackContrast = 50;
            TopShade = (Lift + 19.7f) * y;
            BottomShade = (Lift + 43.44f) * y;
            break;
        case FS_SoberDarkBottom:
            FaceContrast = Border.Has(bsxGradient) ? 85 : 35;
            TopShade = (isLit ? -26 : -22) * y;
            BottomShade = (isLit ? -18 : 18.4f) * y;
            if (isLit) {
                EdgeWidth += 0.2f * Line;
            } else {
                Lift = -5;
                // A thin edge is brought up to 1.1 pixels, but only while unlit; lit, it grows by
                // a fifth of a line instead.
                EdgeWidth = std::max(EdgeWidth, 1.1f);
            }
            break;
        case FS_SoberFlat:
            TopShade = (isLit ? -14 : 14.4f) * y;
            if (!isLit) break;
            Face = Brighten(Face, -5 * y);
            FaceContrast = 35;
            break;
        case FS_SoberLight:
            if (isLit) {
                Face = Brighten(Face, 10 * y * Light);
                // The face is brightened with the old unit first. Only then does the unit grow, up
                // to one and a half times, and TopShade below uses the larger one.
                Unit *= 0.5f * Light + 1;
            }
            TopShade = 14.4f * Unit;
            break;
        case FS_SoberLightFill:
            // The factor goes from 256 (unchanged) to 384, one and a half times, at full light.
            Face = ScaleColorAndAlpha(Face, 256 + Round(128 * Light));
            EdgeWidth = 0;
            break;
        case FS_SoberGlass:
            // A thin line may leave no edge at all, and the face is then drawn without one.
            EdgeWidth = std::max(Line - 0.6071068f, 0.0f);
            Face = Brighten(Face, 20 * Light);
            TopShade = 14.4f * y;
            break;
        case FS_SoberPlain:
            Face = Brighten(Face, -5 * Light * y);
            EdgeWidth = 0;
            break;
        case FS_Pad:
            SetUpPad();
            break;
        case FS_TitleBar:
            EdgeWidth = Margin = 0;
            break;
        case FS_DigiWheel:
        case FS_SoberSunken:
            TopShade = -20 * y;
            break;
        case FS_SoberOutline:
        case FS_SoberOutlineColor:
        case FS_SoberOutlineTransparent:
        case FS_SoberOutlineSwitch:
        case FS_SoberOutlineFill:
            // FS_SoberOutline fades from an alpha of 255 down to 95 as it lights up. The styles
            // after FS_SoberOutlineColor do the reverse and come in from 0, and
            // FS_SoberOutlineColor itself stays opaque.
            if (Style == FS_SoberOutline) Face = WithAlpha(Face, 255 - Round(160 * Light));
            if (Style > FS_SoberOutlineColor) Face = WithAlpha(Face, Round(255 * Light));
            EdgeWidth = Border.Has(bsxDouble) ? Params.Metrics->ScaleF(1.6f) - HalfPixel : Line - 0.4071068f;
            // These styles are nothing but a line, and no separate outline is drawn around it that
            // would need room.
            Margin = 0;
            break;
        case FS_SoberPlainFadeIn:
            Face = WithAlpha(Face, Round(255 * Light));
            EdgeWidth = 0;
            break;
        case FS_Channel:
            BackContrast = 70;
            Lift = isLit ? 0 : -5;
            EdgeWidth += isLit ? 0.2f * Line : 0;
            TopShade = (isLit ? -23.6f : -19.4f) * y;
            BottomShade = (isLit ? -20.4f : 11.2f) * y;
            break;
        case FS_PanelTab:
            EdgeWidth = 0;
            if (!isLit) FaceContrast = 43;
            break;
        case FS_ColorBtn:
            TopShade = 14.4f * y;
            break;
        case FS_Pad2Color:
            FaceContrast = Border.Has(bsxGradient) ? 85 : 35;
            Lift = -5;
            TopShade = -22 * y;
            BottomShade = 18.4f * y;
            EdgeWidth = std::max(EdgeWidth, 1.1f);
            break;
        default:
            // The ordinary look of FS_Sober and of the styles without a case. Lit, the shades turn
            // dark at once and the edge gets a tenth of a line wider.
            if (isLit) {
                TopShade = -22 * y;
                BottomShade = -18 * y;
                FaceContrast = 35;
                EdgeWidth += 0.1f * Line;
            } else {
                Lift = -5;
                TopShade = -6 * y;
                BottomShade = 18.4f * y;
            }
    }
}

void TVectorFrame::SetUpPad() {
    if (IsDouble()) {
        // The edge of a double pad grows with the longer side: at a length of 101 and a line of 1
        // it is 1 + 4 = 5.
        EdgeWidth = Line + float(Round((std::max(Outer.Width(), Outer.Height()) - Line) * 0.04f));
        // Set directly, because Draw doesn't call SetUpOutline for FS_Pad.
        Outline = Brighten(Face, -Unit * (18 * Light + 6));
    } else {
        // The part that depends on light is a whole number of pixels and is 0 for thin lines: with
        // a line of 1 the edge stays at 1.15, with a line of 3 it goes from 3.15 to 4.15.
        EdgeWidth = Line + float(Round(Line - float(Round(0.8f * Line)))) * Light + 0.15f;
        Outline = Brighten(Face, -Unit * (4 * Light + 20));
    }
    OutlineReach = Line;
}

// The outline is as strong as the face needs it to stand out: translucent black, or a darker background.
TColor TVectorFrame::OutlineFor(TColor face) const {
    TColor back = Opaque(Params.BackColor);
    // With bsxColor the roles change: the line becomes a darker shade of the face instead of the
    // backdrop.
    if (Border.Has(bsxColor)) std::swap(face, back);
    const auto luma = [](TColor c) { return int64_t(ColorRed(c)) * 4899 + ColorGreen(c) * 9617 + ColorBlue(c) * 1868; };
    const int64_t behind = luma(back);
    // The smaller term wins, so on a backdrop that isn't black the alpha is at least BackContrast.
    // White on white with contrasts of 60 gives an alpha of 60; a black face on white gives 256,
    // limited to 255. On a black backdrop the result is 0 and the line disappears.
    const int64_t darker = behind * 256 - std::min(luma(face) * (256 - FaceContrast), behind * (256 - BackContrast));
    // The weights of luma add up to 2^14 and the contrasts count in 1/256, so a shift by 22 leads
    // back to steps of a colour channel: 59 for white on white with contrasts of 60.
    if (Border.Has(bsxOpaque) || Border.Has(bsxColor)) return Opaque(BrightenColor(back, -int(darker >> 22)));
    return WithAlpha(clBlack, int(std::min<int64_t>(darker / std::max<int64_t>(behind, 1), 255)));
}

void TVectorFrame::SetUpOutline() {
    if (Border.IsEmpty()) {
        // Without a border the face may use the room that was reserved for one.
        Margin = 0;
        return;
    }
    // bsxRoom keeps the margin but draws nothing in it. bsxBlackFill paints the whole frame black
    // now, and the smaller face covers all but the margin later. This needs a path of its own,
    // which is why AddPath has to come afterwards.
    if (Border.Has(bsxRoom) || Border.Has(bsxBlackFill)) {
        if (!Border.Has(bsxBlackFill)) return;
        R.SetFillColor(Opaque(clBlack));
        AddBtnFramePath(Params, Dib);
        R.DrawPath(aggFillPath);
        return;
    }
    Outline = OutlineFor(Brighten(Face, TopShade));
    HasGradientOutline = Border.Has(bsxGradient);
    // BottomShade goes with the upper end: LineShades gets it as the first entry, and Vertical
    // begins at the top. The outline has to follow the edge that it surrounds.
    if (HasGradientOutline) OutlineTop = OutlineFor(Brighten(Face, BottomShade));
    OutlineReach = Line;
    if (!IsDouble()) return;
    // The margin is that of two lines even when, lit, only one of them is drawn, so the content
    // doesn't move as the light changes.
    Margin = 2 * float(Params.Metrics->LineWidth);
    if (Border.Has(bsxDoubleOutline)) {
        OutlineReach = 2 * Line;
    } else if (Light <= 0 || Style == FS_SoberCombo || Style == FS_DistinctArrow || Style == FS_Pad2Color) {
        // The second line is moved down by InnerOffset. Offset and reach add up to two lines in
        // both variants: 0.25 + 1.75 or 0.8 + 1.2.
        OutlineReach = (Border.Has(bsxDoubleAlt) ? 1.2f : 1.75f) * Line;
        InnerOffset = (Border.Has(bsxDoubleAlt) ? 0.8f : 0.25f) * Line;
    }
}

void TVectorFrame::AddPath() {
    // The path is further in than the frame by edge and margin, because the edge and the outline
    // are stroked around it. The rectangle is also needed with BC_KeepPath, where the renderer's
    // own path stays but the gradients still have to be placed.
    Path = Grown(Outer, -(EdgeWidth + Margin));
    TBtnFrameParams inner = Params;
    if (Params.Corners[0] != BC_KeepPath) {
        inner.SetRect(Path);
        AddBtnFramePath(inner, Dib);
    }
    // EdgeWidth plays no part here, so the content stays where it is when light makes the edge
    // wider. The corners are measured one line further in than the margin, and the line is given
    // back afterwards: with square corners the content ends up inset by the margin, apart from the
    // trace that InsetForCorners adds.
    inner.SetRect(Grown(Outer, -(Line + Margin)));
    if (Params.Corners[0] != BC_KeepPath) InsetForCorners(inner);
    Content = Grown(inner.Rect(), Line);
}

void TVectorFrame::DrawInnerLine(TColor color, float reach) {
    R.SetLineColor(color);
    R.SetStrokeParams(OutlineReach + EdgeWidth, OutlineReach + reach);
    R.DrawPath(aggStrokePath);
}

// From the outside inwards: the second line comes first, the main outline covers a part of it, and
// the face drawn by Fill later covers the inner side of both.
void TVectorFrame::DrawOutline() {
    if (!Outline) return;
    TColor color = *Outline;
    const int alpha = int(color >> 24);
    if (Border.Has(bsxDoubleOutline)) {
        const TColor back = Opaque(Params.BackColor);
        DrawInnerLine(BrightenColor(back, ColorLuma(back) * 120 / 256), InnerOffset + 4 + HalfPixel);
    } else if (InnerOffset > 0) {
        // Only this line is moved. The shift has to be undone before the main outline and the face
        // are drawn from the same path.
        R.Translate(0, InnerOffset);
        DrawInnerLine(WithAlpha(color, alpha * 3 / 8), InnerOffset + HalfPixel);
        Dib.TranslateRenderer();
        // Two translucent lines lie on top of each other, so the main one gets weaker to make up
        // for it: an alpha of 60 becomes 45, with 22 for the line below. An opaque one needs no
        // such correction.
        if (alpha < 255) color = WithAlpha(color, alpha * 3 / 4);
    }
    if (Border.Has(bsxMiter)) R.SetDrawOption(aggJoinMiter);
    R.SetLineColor(color);
    const bool isLitCombo = Light > 0 && (Style == FS_SoberCombo || Style == FS_DistinctArrow);
    // Replaces the plain line colour set above. A lit combo runs from the outline's colour at the
    // top to a dark shade of the face at the bottom; otherwise the two colours from SetUpOutline
    // are used.
    if (isLitCombo || HasGradientOutline) {
        const TColor top = isLitCombo ? color : OutlineTop, bottom = isLitCombo ? Brighten(Face, -48 * Unit) : color;
        Dib.SetRendererGradient(top, bottom, 0, 0, aggLine);
        R.LinearGradient(Outer.Left, Outer.Top, Outer.Left, Outer.Bottom, aggLine);
    }
    // The line is stroked around the face's edge and is a little wider than it looks, so that no
    // gap shows where the edge meets it.
    R.SetStrokeParams(Line + EdgeWidth, Line + HalfPixel);
    R.DrawPath(aggStrokePath);
}

// ---- The face
void TVectorFrame::FillBorderless() {
    if (Style == FS_TitleBar) {
        Radial(Content);
        // Unlit, both ends are at -24 units and the bar looks plain. At full light they are 40 and
        // 0, a glow that fades out.
        FillShades((64 * Light - 24) * Unit, (Light - 1) * 24 * Unit, 0.4f);
    } else {
        R.SetFillColor(Face);
    }
    R.DrawPath(aggFillPath);
}

void TVectorFrame::FillOutlineStyle() {
    R.SetDrawOption(aggJoinMiter);
    const float lit = -Light * Line;  // lit, the line lies further in
    // When the shorter side has no more than two lines, the lines of opposite sides would meet.
    if (std::min(Path.Width(), Path.Height()) <= 2 * Line) return;
    // The backdrop's colour goes below the line, with the alpha of the face, so both fade in
    // together.
    if (Style == FS_SoberOutlineFill) {
        R.SetStrokeParams(lit, -1);
        R.SetLineColor(WithAlpha(Params.BackColor, int(Face >> 24)));
        R.DrawPath(aggStrokePath);
    }
    R.SetStrokeParams(EdgeWidth + lit, EdgeWidth + HalfPixel);
    R.SetLineColor(Face);
    R.DrawPath(aggStrokePath);
}

void TVectorFrame::DrawPad(TColor color, float fillLight, float lineLight, const TRectF& content) {
    // Taken from the colour passed in and not from Unit, since the halves of FS_Pad2Color have
    // colours other than Face.
    const float y = ShadeUnit(color);
    Radial(content);
    // One end goes from 24 to 48 units with the light, and the other stays at -6. Radial has to
    // place the gradient for both paints, as the line's shades below use it too.
    Dib.SetRendererShadeGradient(color, (24 * fillLight + 24) * y, -6 * y, 1.0f / 3, 0, aggFill);
    if (Border.Has(bsxDouble))
        Dib.SetRendererShadeGradient(color, (132 * lineLight + 56) * y,
                                     (Style == FS_Pad ? 26 - 26 * lineLight : -26 * lineLight) * y, 0, 1, aggLine);
    else
        Dib.SetRendererShadeGradient(color, (lineLight * (Border.Has(bsxSingle) ? 172 : 32) + 32) * y,
                                     (11 * lineLight - 14) * y, 0, 1, aggLine);
    FillAndEdge();
}

void TVectorFrame::DarkenArrowArea() {
    const TDispMetrics& m = *Params.Metrics;
    const TRectF inner = Grown(Outer, float(-m.IntScale));
    // The darker area ends 13 scaled pixels before the right side, so that strip keeps the
    // gradient of the face. It is painted over the finished face.
    const TRect area = {Round(inner.Left), Round(inner.Top), Round(inner.Right) - m.Scale(13), Round(inner.Bottom)};
    if (area.Width() <= 0 || area.Height() <= 0) return;
    const TPixel dark = OpaquePixelOf(BrightenColor(Params.Color, -16));
    Dib.GradientRoundRect(area, m.Scale(2), dark, dark, 256, true, true, true, true);
}

void TVectorFrame::FillPadHalf(bool isUpper, TColor color, float light) {
    const float middle = (Outer.Top + Outer.Bottom) / 2;
    TRectF r = Outer;
    if (isUpper)
        r.Bottom = middle;
    else
        r.Top = middle - Line - 1;
    r = Grown(r, -(Line + Margin + Line));
    // The gradient is centred on this rectangle, before the half is extended towards the middle.
    // In a frame 40 high, with line and margin of 1, the halves are 3 to 17 and 21 to 37 here;
    // extended, they end at 18.5 and begin at 19.5.
    const TRectF content = r;
    (isUpper ? r.Bottom : r.Top) += (isUpper ? 1.5f : -1.5f) * Line;
    r.Left -= 0.5f * Line;
    if (r.Width() <= 0 || r.Height() <= 0) return;
    TBtnFrameParams half = Params;
    half.SetRect(r);
    TCornerGeometry shape = GetCornerGeometry(half);
    // The two corners at the middle of the frame become straight cuts of twice the size. Together
    // they may now be too large for the half, so FitCorners has to run once more.
    for (const size_t i : isUpper ? std::array<size_t, 2>{2, 3} : std::array<size_t, 2>{0, 1}) {
        shape.RadiusX[i] *= 2;
        shape.RadiusY[i] *= 2;
        shape.Kind[i] = 0;
    }
    FitCorners(shape);
    // This replaces the path of the whole frame, so the face must be finished by now.
    Dib.AddRoundRectPath(shape);
    DrawPad(color, Light, light, content);
    R.SetDrawOption(aggJoinRound);
}

void TVectorFrame::FillPadHalves() {
    const int inset = Params.Metrics->IntScale, row = Round((Outer.Top + Outer.Bottom) / 2);
    const int left = Round(Outer.Left) + inset, right = Round(Outer.Right) - 2 * inset;
    // Two rows across the middle, one slightly darker than the face and one in its colour, form
    // the groove between the halves.
    Dib.FillRect({left, row, right, row + 1}, OpaquePixelOf(BrightenColor(Face, -8)));
    Dib.FillRect({left, row + 1, right, row + 2}, OpaquePixelOf(Face));
    // At either end of the light only one pad is there: the lower one at 0, the upper one at 1.
    // Between them both are drawn, with line lights that add up to 1, such as 0.75 above and 0.25
    // below at a light of 0.25.
    if (Light > 0) FillPadHalf(true, Opaque(Params.Color), 1 - Light);
    if (Light < 1) FillPadHalf(false, Opaque(Params.ExtraColor), Light);
}

void TVectorFrame::Fill() {
    if (EdgeWidth <= 0) return FillBorderless();
    const float y = Unit;
    const bool isLit = Light > 0;
    // The edge reaches a little below the face, which is drawn over it, so nothing shines through
    // between them. The cases share this setting, except for the outline styles, which set their
    // own.
    R.SetStrokeParams(EdgeWidth, EdgeWidth + HalfPixel);
    switch (Style) {
        case FS_SoberCombo:
        case FS_DistinctArrow:
            Vertical();
            LineShades(BottomShade, TopShade, 0);
            FillShades((Lift + 9) * y, (Lift - 9) * y, 0);
            R.SetDrawOption(aggJoinMiter);
            FillAndEdge();
            if (Style == FS_DistinctArrow) DarkenArrowArea();
            return;
        case FS_SoberFlat:
        case FS_SoberLight:
        case FS_ColorBtn:
        case FS_SoberGlass: {
            const bool isGlass = Style == FS_SoberGlass;
            // Glass lets the backdrop through a face with an alpha of 192, and its edge gets
            // stronger with the light, from a third of TopShade to five sixths.
            R.SetFillColor(isGlass ? WithAlpha(Face, 0xC0) : Face);
            R.SetLineColor(Brighten(Face, TopShade * (isGlass ? 0.5f * Light + 1.0f / 3 : 1)));
            R.SetDrawOption(aggJoinMiter);
            return FillAndEdge();
        }
        case FS_Pad:
            return DrawPad(Face, Light, Light, Content);
        case FS_DigiWheel: {
            const float d = std::max(Content.Height() / 2 - EdgeWidth / 2, 0.5f),
                        a = std::max(Content.Width() / 2 - EdgeWidth / 2, 0.5f);
            // The centre is in the middle of the left side and the ratio is doubled, so the
            // gradient crosses the whole width instead of spreading from the middle.
            R.RadialGradientEx(Content.Left, (Content.Top + Content.Bottom) / 2, d * std::numbers::sqrt2, nullptr,
                               2 * a / d, aggFill);
            FillShades(18, 0, 0);
            R.SetLineColor(Brighten(Face, TopShade));
            R.SetDrawOption(aggJoinMiter);
            R.DrawPath(aggStrokePath);
            return R.DrawPath(aggFillPath);
        }
        case FS_SoberSunken: {
            // The light moves fill and edge by the same amount, so the contrast between them
            // stays.
            const float lit = -4 * Light * y;
            Radial(Content);
            FillShades(lit + 6 * y, lit, 0, 1);
            R.SetLineColor(Brighten(Face, lit + TopShade));
            R.SetDrawOption(aggJoinMiter);
            return FillAndEdge();
        }
        case FS_SoberOutline:
        case FS_SoberOutlineColor:
        case FS_SoberOutlineTransparent:
        case FS_SoberOutlineSwitch:
        case FS_SoberOutlineFill:
            return FillOutlineStyle();
        case FS_Channel:
            Vertical();
            LineShades(BottomShade, TopShade, isLit ? -0.1f : 0);
            // The lit face is darker and has no Lift; it also keeps the round joins, while the
            // unlit one gets mitered ones.
            if (isLit)
                FillShades(-6.4f * y, -13.6f * y, 0.2f);
            else
                FillShades((Lift + 5.4f) * y, (Lift - 5.4f) * y, 0);
            if (!isLit) R.SetDrawOption(aggJoinMiter);
            return FillAndEdge();
        case FS_Pad2Color:
            Vertical();
            LineShades(BottomShade, TopShade, -0.2f);
            FillShades((Lift + 9) * y, (Lift - 9) * y, 0.1f);
            R.SetDrawOption(aggJoinMiter);
            FillAndEdge();
            // The halves come last, on top of the face, because they replace its path.
            return FillPadHalves();
        default:
            Vertical();
            LineShades(BottomShade, TopShade, isLit ? -0.1f : -0.2f);
            if (isLit)
                FillShades(-4 * y, -16 * y, 0.2f);
            else
                FillShades((Lift + 9) * y, (Lift - 9) * y, 0.1f);
            if (!isLit) R.SetDrawOption(aggJoinMiter);
            FillAndEdge();
    }
}

void TVectorFrame::Draw() {
    // Such a style consists of its line alone. Without a border there is nothing to draw, and
    // Params keeps the full rectangle.
    if (IsOutlineStyle(Style) && Border.IsEmpty()) return;
    // Nothing is visible, but the content still has to stay clear of the corners.
    if (IsFadedOut(Style, Light)) return InsetForCorners(Params);
    // A pad goes from ExtraColor to Color as it lights up: a red of 100 unlit and 200 lit gives
    // 125 at a light of 0.25. An ExtraColor of black counts as none, and the pad keeps Color.
    if (Style == FS_Pad && (Params.ExtraColor & 0xFFFFFF)) {
        const auto mix = [&](int lit, int unlit) { return Round(float(lit) * Light + float(unlit) * (1 - Light)); };
        const TColor a = Params.Color, b = Params.ExtraColor;
        Face = MakeColor(mix(ColorRed(a), ColorRed(b)), mix(ColorGreen(a), ColorGreen(b)),
                         mix(ColorBlue(a), ColorBlue(b)), 255);
        // Unit belongs to the old face and has to follow each change of colour before SetUpStyle
        // derives the shades from it.
        Unit = ShadeUnit(Face);
    }
    if (Style == FS_Pad2Color) {
        // The frame around the two pads has a fixed dark colour; Color and ExtraColor are those of
        // the pads, see FillPadHalves.
        Face = MakeColor(0x3A, 0x42, 0x47, 255);
        Unit = ShadeUnit(Face);
    }
    // SetUpOutline needs the shades and contrasts from here, and AddPath needs the final EdgeWidth
    // and Margin, so these three can't change places.
    SetUpStyle();
    if (Style != FS_Pad && Style != FS_TitleBar && !IsOutlineStyle(Style)) SetUpOutline();
    AddPath();
    // If edge and margin use up the whole frame, nothing is drawn, but the caller still gets the
    // content's rectangle.
    if (Path.Width() > 0 && Path.Height() > 0) {
        DrawOutline();
        Fill();
        R.SetDrawOption(aggJoinRound);
    }
    // Only at the end, because the steps above still read colours, corners and the outer rectangle
    // from Params.
    Params.SetRect(Content);
}

}  // namespace

// For an empty or inverted rectangle nothing is drawn and Params stays unchanged.
void DrawBtnFrame(TBtnFrameParams& params, TDIB& dib) {
    if (params.Right > params.Left && params.Bottom > params.Top) TVectorFrame(params, dib).Draw();
}
