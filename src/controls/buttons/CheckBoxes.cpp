/*
 * Sets up toggling buttons with a mark and paints that mark as a lamp, a ring or a bar.
 * PaintContent builds a short-lived TCheckMark from the box's current light, colours and line
 * width, and Draw picks the shape by style. Colour setters therefore need only store their value
 * and ask for a repaint. The size takes another path: UpdateCheckSize turns FCheckSize, or the
 * height and font, into GlyphSize, and has to run again after these change. The light blends the
 * colours and, in some styles, also moves, turns or resizes parts of the mark.
 */
#include "controls/buttons/CheckBoxes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/AllTools.h"
#include "kelvara/IAggRenderer.h"

void TQuickCheckBox::Init() {
    TQuickBtn::Init();
    SetStyle(FS_Plain);
    SetTextAlign(ttaBitmapRight);
    SetSpacing(4);
    PopupAlign = Popup_Normal;
}

// ---- Drawn marks
void TVectorCheckBox::Init() {
    TQuickCheckBox::Init();
    SetStyle(FS_VectorTransparent);
    SetExtraColor(clNone);
    SetOptions(Options() + tbTransparent);
    UpdateCheckSize();
}

void TVectorCheckBox::Loaded() {
    // Drops the glyph whatever the style; TCustomQuickBtn::Loaded does so only for vector frames.
    DropGlyph();
    TQuickCheckBox::Loaded();
    UpdateCheckSize();
}

void TVectorCheckBox::ChangeScale(int m, int d) {
    TQuickCheckBox::ChangeScale(m, d);
    // A size of 0 stays 0, so automatic sizing survives scaling. The division truncates: 15 scaled
    // by 144/96 becomes 22.
    FCheckSize = m * FCheckSize / d;
    UpdateCheckSize();
}

void TVectorCheckBox::UpdateCheckSize() {
    // The automatic size is the font's box, but at least a quarter of the height and at most all
    // of it. With a box of 13, a height of 40 gives 13, 80 gives 20 and 10 gives 10. A size set by
    // hand is not limited here.
    const int size = FCheckSize ? FCheckSize : std::min(Height(), std::max(Height() / 4, QuickFont().GetBoxSize(1)));
    GlyphSize = {size, size};
    // Only this style has a halo, and GetRect_Outside derives its width from GlyphSize, so a new
    // size changes the area the box covers.
    if (FCheckStyle == VCS_Pendrak) ResetParentPaintList(this);
    Invalidate();
}

void TVectorCheckBox::SetCheckSize(int size) {
    FCheckSize = size;
    UpdateCheckSize();
}

void TVectorCheckBox::SetCheckStyle(TVectorCheckBoxCheckStyle style) {
    // The first call runs while GetRect_Outside still answers for the old style, the second once
    // it answers for the new one. The two areas differ when VCS_Pendrak comes or goes.
    Invalidate();
    FCheckStyle = style;
    ResetParentPaintList(this);
    Invalidate();
}

TRect TVectorCheckBox::GetRect_Outside() {
    const int halo = FCheckStyle == VCS_Pendrak ? GlyphSize.X / 2 : 0;  // around the mark, wherever it is
    return {-halo, -halo, Width() + halo, Height() + halo};
}

void TVectorCheckBox::SetCheckOffColor(TColor color) {
    FOffColor = color;
    Invalidate();
}

void TVectorCheckBox::SetCheckOnColor(TColor color) {
    FOnColor = color;
    Invalidate();
}

void TVectorCheckBox::SetCheckGlossColor(TColor color) {
    FGlossColor = color;
    Invalidate();
}

namespace {

constexpr TPixel White(0xFFFFFFFF), Black(0xFF000000);

// What all marks are drawn from. Discs count from pixel centres, the renderer from pixel edges.
class TCheckMark {
public:
    // Rim is two sevenths of the radius, rounded, but at least 2 and then at most three lines.
    // With a line of 1, a mark of 21 pixels gets a rim of 3, and one of 35 is also held at 3
    // instead of 5.
    TCheckMark(TDIB& dib, const TRect& rect, const TDispMetrics& metrics, const TVectorCheckBox& box, TColor rim)
        : Dib(dib),
          R(*dib.GetRenderer()),
          G(rect),
          CX(float(rect.Left + rect.Right) / 2),
          CY(float(rect.Top + rect.Bottom) / 2),
          Radius(float(std::min(rect.Width(), rect.Height())) / 2),
          Line(metrics.LineWidthF),
          Rim(std::min(3 * Line, std::max(2.0f, float(Round(Radius * 2 / 7))))),
          Light(box.Light()),
          Amount(box.LightLevel() / 48),
          Off(box.CheckOffColor()),
          On(box.CheckOnColor()),
          Lamp(BlendColor(On, Off, Amount) | 0xFF000000),
          RimColor(OpaquePixelOf(BrightenColor(Lamp, -176))),
          Gloss(BlendColor(box.CheckGlossColor(), BrightenColor(Off, ColorLuma(Off)), Amount) | 0xFF000000),
          OwnRim(rim) {}

    void Draw(TVectorCheckBoxCheckStyle style);

private:
    // Radii worked out for tiny marks can fall below zero: a negative inner one becomes a full
    // disc, and an outer one that is not positive draws nothing.
    void Ring(float inner, float outer, TPixel color, float alpha) {
        if (outer > 0) Dib.FillCircle(CX - 0.5f, CY - 0.5f, std::max(inner, 0.0f), outer, color, alpha);
    }
    void Disc(float radius, TPixel color) { Ring(0, radius, color, 1); }
    TColor LitShade(int added) const { return BrightenColor(Lamp, Round(160 * Light) + added); }

    void RoundLamp(TVectorCheckBoxCheckStyle style);
    void LampBody(float radius);
    void CrescentLamp();
    void FlatRing(bool isRound);
    void Bar(bool isVertical);

    // Members are initialised in this order, whatever the order of the constructor's list. Rim
    // reads Radius and Line, Lamp reads On, Off and Amount, and RimColor reads Lamp, so moving one
    // before its sources would use unset values.
    TDIB& Dib;
    IAggRenderer& R;
    const TRect G;
    const float CX, CY, Radius, Line, Rim, Light;
    const int Amount;  // of the light, up to 256
    const TColor Off, On, Lamp;
    const TPixel RimColor;
    const TColor Gloss, OwnRim;
};

// A ball that is lit from below, with a highlight in its upper part.
void TCheckMark::LampBody(float m) {
    if (m <= 0) return;
    // The gradient is centred near the ball's lower edge, and its radius of 2 * m just reaches the
    // top.
    R.RadialGradientEx(CX, CY + m + 0.5, 2 * m, nullptr, 1, aggFill);
    Dib.SetRendererGradient(Lamp, Gloss, 1.4f, 0, aggFill);
    R.Ellipse(CX, CY, 0.95 * m, m);
    m -= 0.22f;
    // The highlight's centre moves down by as much as its vertical radius shrinks, so its bottom
    // stays put. With m at 10, lower is 0.65 and the ellipse runs from CY - 9.35 to CY + 10.
    const float lower = std::max(0.5f, 0.065f * m);
    if (m <= lower) return;
    R.RadialGradientEx(CX, CY - m + 0.5, 2 * m, nullptr, 1.4, aggFill);
    Dib.SetRendererGradient(Lamp, Gloss, 0.1f, 0, aggFill);
    R.Ellipse(CX, CY + lower, 0.95 * m, m - lower);
}

void TCheckMark::RoundLamp(TVectorCheckBoxCheckStyle style) {
    const bool grows = style == VCS_Pendrak, isThin = style == VCS_RoundLed3;
    // With a radius of 10 and a rim of 3, outer is 10.5, edge 8.75 and m 7. For VCS_Pendrak m
    // grows with the light, to 10 at an Amount of 256.
    const float outer = Radius + 0.5f, edge = outer - std::max(Rim / 2 + 0.25f, 1.5f);
    const float m = Radius - Rim + (grows ? Rim * float(Amount) / 256 : 0);
    // An own rim colour replaces the three layers with one ring, except in VCS_Pendrak, which
    // ignores it.
    if (OwnRim == clNone || grows) {
        // The ring starts about 0.7 pixels inside the disc drawn next, so no gap opens between
        // them.
        Ring(m - 0.60710678118f, isThin ? m + 0.3f : edge + 0.5f, RimColor, 0.8f);
        Disc(m + 0.1f, OpaquePixelOf(BrightenColor(Lamp, -8)));
        if (isThin)
            Ring(edge + 0.2f, Radius + 1, Black, 0.3f);
        else
            Ring(edge, outer, White, 0.3f);
    } else {
        Ring(m - 0.60710678118f, edge + 0.5f, OpaquePixelOf(OwnRim), 0.8f);
    }
    if (grows) {
        // With the numbers above the halo runs from 12.55 to 14.3, beyond the mark's radius of 10.
        // GetRect_Outside reserves the room for it.
        const float halo = outer + edge - (Radius - Rim) + 0.3f;
        Ring(halo, halo + outer - edge, White, 0.2f);
    }
    LampBody(m - 1);
    if (!grows) return;
    const float w = float(G.Width()), h = float(G.Height());
    // The bar in the off colour fades in with the light, as Amount is its opacity.
    Dib.FillRectF({CX - 0.1f * w, CY - 0.3f * h, CX - 0.5f + 0.1f * w, CY - 0.5f + 0.3f * h}, OpaquePixelOf(Off),
                  Amount, 2);
}

void TCheckMark::CrescentLamp() {
    const float outer = Radius + 0.5f, edge = outer - std::max(Rim / 2 + 0.25f, 1.5f);
    float n = Radius - Rim;
    Ring(n - 0.80710678118f, edge + 0.5f, RimColor, 0.8f);
    Disc(n - 0.1f, OpaquePixelOf(BrightenColor(Lamp, -8)));
    Ring(edge, outer, White, 0.3f);
    n -= 1;
    const float body = n - 0.22f, thickness = std::max(1.0f, Radius / 7);
    // Both ellipse radii and the crescent's inner arc must stay positive; smaller marks keep just
    // their rim and disc.
    if (body <= 0 || n <= thickness) return;
    const TColor lit = LitShade(64);
    R.LinearGradient(CX, CY - n, CX, CY + body, aggFill);
    Dib.SetRendererGradient(Lamp, lit, 0, 0, aggFill);
    R.Ellipse(CX, CY, 0.95 * body, body);

    const float top = n - thickness / 2, inner = n - thickness;
    R.LinearGradient(CX, CY - top, CX, CY - top / 2, aggFill);
    // The mask clears the top byte, the alpha, so the highlight fades out in its own colour and
    // not towards black.
    Dib.SetRendererGradient(lit, lit & 0xFFFFFF, 0, 0, aggFill);
    R.BeginPath();
    R.MoveTo(CX - n, CY);
    // The outer arc runs over the top from left to right and the inner one returns with the
    // opposite sweep, so the path encloses only the band between them.
    R.ArcTo(n, n, 0, false, true, CX + n, CY);
    R.LineTo(CX + inner, CY);
    R.ArcTo(inner, inner, 0, false, false, CX - inner, CY);
    R.ClosePath();
    R.DrawPath(aggFillPath);
}

// A ring with a dot; the square one turns into a circle as it lights.
void TCheckMark::FlatRing(bool isRound) {
    const float size = 2 * Radius, stroke = std::max(1.2f, size / 10);
    // Negative, so the outline draws in as the light rises: with a line of 1, by one pixel on each
    // side at full light.
    const float w = float(Round(0.8f * Line)), reach = -Light * w;
    if (isRound) {
        R.BeginPath();
        R.AddEllipse(CX, CY, float(G.Width()) / 2 + reach, float(G.Height()) / 2 + reach, true);
    } else {
        TCornerGeometry shape = {float(G.Left) - reach,
                                 float(G.Top) - reach,
                                 float(G.Right) + reach,
                                 float(G.Bottom) + reach,
                                 {},
                                 {},
                                 {},
                                 {}};
        for (size_t i = 0; i < 4; ++i) {
            shape.RadiusX[i] = (shape.Right - shape.Left) / 2;
            shape.RadiusY[i] = (shape.Bottom - shape.Top) / 2;
            // The radii already span half of each side; the light moves this factor from 0.5 to 1
            // to round the shape. Meanwhile it turns, by 45 degrees at full light.
            shape.Factor[i] = 0.5f + 0.5f * Light;
            shape.Kind[i] = 1;
        }
        Dib.AddRoundRectPath(shape);
        if (Light > 0) Dib.RendererRotateAt(CX, CY, Light * float(std::numbers::pi) / 4, 0, 0);
    }
    // The amount runs from 64 to 256, so even the unlit ring carries a quarter of the on colour.
    R.SetLineColor(BlendColor(On, Off, Round(192 * Light + 64)) | 0xFF000000);
    R.SetStrokeParams(0, stroke);
    R.DrawPath(aggStrokePath);
    R.SetDrawOption(aggJoinRound);
    Dib.TranslateRenderer();
    // For a size of 20 and a line of 1 the dot grows from 3.7 to 4.5 while it fades in. In very
    // small marks the radius turns negative and Ring skips it.
    Ring(0, (size - 5 * stroke - 2 * w) / 2 * (0.2f * Light + 0.8f) + 0.5f, OpaquePixelOf(On), Light);
}

void TCheckMark::Bar(bool isVertical) {
    TRectF bar = {float(G.Left), float(G.Top), float(G.Right), float(G.Bottom)};
    // Moving both edges halfway towards the centre halves the bar across: 0 to 20 becomes 4.75 to
    // 14.75.
    if (isVertical)
        bar.Left = (bar.Left + CX - 0.5f) / 2, bar.Right = (bar.Right + CX - 0.5f) / 2;
    else
        bar.Top = (bar.Top + CY - 0.5f) / 2, bar.Bottom = (bar.Bottom + CY - 0.5f) / 2;
    // Each call takes half a line off every side, which leaves the rim and then the darker layer
    // showing around the lit core.
    const auto shrink = [&] {
        const float d = Line / 2;
        bar = {bar.Left + d, bar.Top + d, bar.Right - d, bar.Bottom - d};
    };
    Dib.FillRectF(bar, RimColor, 256, 2);
    shrink();
    Dib.FillRectF(bar, OpaquePixelOf(BrightenColor(Lamp, -8)), 256, 2);
    shrink();
    if (bar.Width() <= 0 || bar.Height() <= 0) return;
    const TColor lit = LitShade(32);
    R.LinearGradient(bar.Left, bar.Top, bar.Right, bar.Bottom, aggFill);
    Dib.SetRendererGradient(Lamp, lit, 0, 0, aggFill);
    R.Rectangle(bar.Left, bar.Top, bar.Right, bar.Bottom);
    Dib.SetRendererGradient(lit, lit & 0xFFFFFF, 0, 0, aggFill);
    R.Rectangle(bar.Left, bar.Top, bar.Right, bar.Bottom);
}

void TCheckMark::Draw(TVectorCheckBoxCheckStyle style) {
    // The fills must not be outlined; FlatRing sets its own line afterwards.
    R.NoLine();
    switch (style) {
        case VCS_RoundLed:
        case VCS_RoundLed3:
        case VCS_Pendrak:
            return RoundLamp(style);
        case VCS_RoundLed2:
            return CrescentLamp();
        case VCS_Flat:
        case VCS_FlatRound:
            return FlatRing(style == VCS_FlatRound);
        case VCS_RectangleLed:
        case VCS_RectangleLedVert:
            return Bar(style == VCS_RectangleLedVert);
    }
}

}  // namespace

void TVectorCheckBox::PaintContent(const TRect& rect) {
    if (rect.Width() <= 0 || rect.Height() <= 0) return;
    TCheckMark(*QuickCanvas().DIB, rect, Metrics(), *this, ExtraColor()).Draw(FCheckStyle);
}
