/*
 * Draws a panel from back to front: the background, then for the two sober styles the border line,
 * the focus glow outside it, and the caption band with its text and arrow. Paint works out the
 * glow and the line colour once and hands them on, so that frame and caption match. The caption's
 * outline is built once as a renderer path, which is then both stroked and filled. Renderer
 * options and the clip rectangle are put back after use, since later drawing shares them.
 */
#include <numbers>

#include "controls/Shades.h"
#include "controls/VectorPanel.h"
#include "core/Rects.h"
#include "kelvara/IAggRenderer.h"

constexpr float HalfPixel = 0.70710678118f;

void TVectorPanel::Paint() {
    if (!QuickCanvas().DIB || Width() <= 0 || Height() <= 0) return;
    TDIB& dib = *QuickCanvas().DIB;
    PaintBackground(dib);
    if (FStyle != psSober && FStyle != psSoberFocus) return;
    // Border and glow lie outside the client area, so a clip wholly below the caption needs the
    // background only.
    if (dib.RectCoversClip({0, FCaptionRect.Bottom, Width(), Height()})) return;
    const float glow = FStyle == psSoberFocus ? FFocusFade : 0;
    const TColor line = BorderColor(glow);
    PaintFrame(dib, line, glow);
    if (FCaptionRect.Height() > 0 && dib.IntersectsClipRect(FCaptionRect)) PaintCaption(dib, line);
}

void TVectorPanel::PaintBackground(TDIB& dib) {
    const int alpha = ScrollOptions.Has(sbParentAlphaAlt) ? 256 : FAlpha;
    if (alpha <= 0) return;
    const TRect all = GetClientRect();
    if (GradColor == clNone) return dib.FillRect(all, PixelOf(BackColor), alpha);
    // Scales the colour's own alpha: 128 with a panel alpha of 128 gives 64. The cap at 256 keeps
    // the result within a byte.
    const auto faded = [alpha](TColor c) { return WithAlpha(c, int(c >> 24) * std::min(alpha, 256) / 256); };
    IAggRenderer& r = *dib.GetRenderer();
    r.NoLine();
    r.LinearGradient(all.Left, 0, all.Right, 0, aggFill);
    dib.SetRendererGradient(faded(BackColor), faded(BackColor2), 0, 0, aggFill);
    r.Rectangle(all.Left, all.Top, all.Right, all.Bottom);
}

// The border stands out from both the panel and its surroundings, less so while it glows.
TColor TVectorPanel::BorderColor(float glow) const {
    const TColor around = ColorToRGB(GetParentBackColor(this));
    // Without glow both are 1. At full glow soft is 1/3, so a share of 50 becomes 17, while fading
    // is -1 and turns its share round; it passes zero at half glow.
    const float soft = 1 - 2 * glow / 3, fading = 1 - 2 * glow;
    if (FBorderStyle == bsOpaqueSingle)
        return ShadeColorOpaque(around, BackColor, Round(soft * 50), Round(float(BorderDarken) * fading));
    return ShadeColorOpaque(BackColor, around, Round(float(BorderDarken) * soft), Round(fading * 50));
}

void TVectorPanel::PaintFrame(TDIB& dib, TColor line, float glow) {
    const int thin = Metrics().ThinLineWidth;
    TRect r = GetClientRect();
    InflateRectBy(r, thin);
    if (FBorderStyle != bsNone) {
        // The wider border gets a second line around the first, at 64 of 256 strength.
        if (BorderStyleWidth(FBorderStyle) == 2) {
            TRect outer = r;
            InflateRectBy(outer, thin);
            dib.FrameRoundRect(outer, 2 * thin, thin, OpaquePixelOf(line), 64, true, true, true, true);
        }
        dib.FrameRect(r, OpaquePixelOf(line), 256, thin);
    }
    // The rectangle has already grown by the thin line, so the rest of Outset is left for the
    // glow: with 6 and 1, reach is 5.
    const int alpha = Round(glow * 256), reach = Outset - thin;
    if (alpha <= 0 || reach <= 0) return;
    InflateRectBy(r, reach);
    const TPixel color = OpaquePixelOf(GlowColor == clNone ? clWhite : GlowColor);
    dib.FrameRoundRect(r, reach + Metrics().LineWidth, reach, color, alpha, true, true, true, true);
}

// The band's right end is slanted and rounded off; as the panel folds it becomes straight.
void TVectorPanel::AddCaptionPath(TDIB& dib, const TRectF& band) {
    IAggRenderer& r = *dib.GetRenderer();
    // Its top and left sides lie beyond the panel's edge, where the clip rectangle hides their line.
    const float beyond = ScrollOptions.Has(sbSolidBorder) ? 0 : 5 * Metrics().ThinLineWidthF;
    const float left = band.Left - beyond, top = band.Top - beyond, height = band.Height();
    r.BeginPath();
    r.MoveTo(left, top);
    r.LineTo(band.Right, top);
    // Goes straight down to the band's real top first, or the slant would begin above it.
    if (beyond > 0) r.LineTo(band.Right, band.Top);
    if (ScrollOptions.Has(sbFullCaption)) {
        r.LineTo(band.Right, band.Bottom);
    } else {
        // Fully open with height 20, slant is 10 and bend 0.25: the line runs to 7.5 left and 15
        // down, and the curve ends 15 left at the bottom. With open at 0 all these points fall on
        // the right edge.
        const float open = 1 - CaptionGrowth(), slant = height / 2 * open, bend = 0.25f * open;
        r.LineTo(band.Right - slant * (1 - bend), band.Top + height * (1 - bend));
        r.CubicTo(band.Right - slant, band.Bottom, band.Right - slant, band.Bottom, band.Right - slant - height * bend,
                  band.Bottom);
    }
    r.LineTo(left, band.Bottom);
    r.ClosePath();
}

void TVectorPanel::PaintCaption(TDIB& dib, TColor line) {
    const float thin = Metrics().ThinLineWidthF;
    const TRectF band = {float(FCaptionRect.Left) + thin, float(FCaptionRect.Top) + thin,
                         float(FCaptionRect.Right) - thin, float(FCaptionRect.Bottom) - thin};
    if (FBorderStyle != bsNone) {
        IAggRenderer& r = *dib.GetRenderer();
        AddCaptionPath(dib, band);
        const TRect clip = dib.GetClipRect();
        if (dib.IntersectClipRect(FCaptionRect)) {
            r.SetLineColor(Opaque(line));
            r.SetStrokeParams(thin, thin + HalfPixel);
            r.SetDrawOption(aggJoinBevel);
            r.DrawPath(aggStrokePath);
            r.SetDrawOption(aggJoinRound);
            // An alpha byte below 0xFF makes the colour translucent, and only then is the
            // compositing mode changed.
            const bool isTranslucent = CaptionColor < 0xFF000000;
            r.SetFillColor(CaptionColor);
            if (isTranslucent) r.SetCompositing(aggCaption);
            r.DrawPath(aggFillPath);
            if (isTranslucent) r.SetCompositing(aggNormal);
        }
        // Done outside the condition, so that the old clip also returns when the intersection was
        // empty.
        dib.SetClipRect(clip);
    }
    // Up to three dots appear as the panel folds: a factor of 0.4 gives one, 1 gives three.
    const String text = Caption() + String(size_t(Round(3 * CollapseFactor)), L'.');
    TRectD place = {band.Left + float(FTextLeft), band.Top, double(Width()), band.Bottom};
    dib.DrawTextF(QuickFont(), text, place, QFT_ShowAmpersand | QFT_VCenter, QuickFont().GetRGBAColor(), 272);

    if (!ScrollOptions.Has(sbCollapsible)) return;
    const int middle = (FCaptionRect.Top + FCaptionRect.Bottom) / 2;
    // Folding turns the arrow by half a turn, from 0.5 to 1.5 pi, while its alpha rises from 80 to
    // 255.
    DrawDropArrow(dib, float(Width() - middle), float(middle), 0.9f * float(middle), 1,
                  thin * (CollapseFactor / 3 + 4.0f / 3), (CollapseFactor + 0.5f) * float(std::numbers::pi),
                  WithAlpha(ColorOf(QuickFont().GetRGBAColor()), Round(175 * CollapseFactor) + 80), daOutline);
}
