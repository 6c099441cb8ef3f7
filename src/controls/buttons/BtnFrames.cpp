// The names of borders, plain borders, and the drop-down arrow.
#include "controls/buttons/BtnFrames.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/AllTools.h"
#include "kelvara/IAggRenderer.h"

// ---- Names
static constexpr std::array<TQuickBorderStyleEx, bsOpaqueDoubleAlt + 1> BorderBits = {{
    {},
    {},
    {bsxOldRaised},
    {bsxSingle, bsxOldRounded},
    {bsxSingle, bsxBlackFill},
    {bsxSingle},
    {bsxSingle, bsxOldFlat},
    {bsxSingle, bsxOpaque},
    {bsxSingle, bsxMiter},
    {bsxSingle, bsxOpaque, bsxMiter},
    {bsxSingle, bsxColor},
    {bsxSingle, bsxColor, bsxMiter},
    {bsxSingle, bsxRoom},
    {bsxDouble},
    {bsxDouble, bsxOldFlat},
    {bsxDouble, bsxOpaque},
    {bsxDouble, bsxMiter},
    {bsxDouble, bsxColor},
    {bsxDoubleOutline, bsxOpaque},
    {bsxDoubleAlt, bsxOpaque},
}};

// The style's number is the row in BorderBits, so the rows must keep the order of
// TQuickBorderStyle. A number beyond the last row gives the empty set.
TQuickBorderStyleEx BorderStyleToEx(TQuickBorderStyle style) {
    return style < BorderBits.size() ? BorderBits[style] : TQuickBorderStyleEx();
}

// The first matching row wins. Rows 0 and 1 are both empty, so an empty set comes back as bsNone,
// and bsUnknown results only when no row has exactly these bits.
TQuickBorderStyle BorderExToStyle(TQuickBorderStyleEx bits) {
    const auto found = std::find(BorderBits.begin(), BorderBits.end(), bits);
    return found == BorderBits.end() ? bsUnknown : TQuickBorderStyle(found - BorderBits.begin());
}

// Only the bits for lines count: bsxOldRaised or bsxRoom alone give 0. bsxSingle is looked at
// first, so together with a double bit it still gives 1.
int BorderExWidth(TQuickBorderStyleEx bits) {
    if (bits.Has(bsxSingle)) return 1;
    return (bits * TQuickBorderStyleEx{bsxDouble, bsxDoubleAlt, bsxDoubleOutline}).IsEmpty() ? 0 : 2;
}

// ---- Plain borders. Fill(rectangle, colour) draws into a bitmap or onto a canvas.
template <class Fill>
static void DrawBevel(const TRect& r, TColor topLeft, TColor bottomRight, Fill fill) {
    // The four strips don't overlap, and the top right and bottom left corners belong to the
    // second colour. A rectangle of 4 by 3 gets 3 + 1 + 4 + 2 = 10 pixels, which is its whole rim.
    fill({r.Left, r.Top, r.Right - 1, r.Top + 1}, topLeft);
    fill({r.Left, r.Top + 1, r.Left + 1, r.Bottom - 1}, topLeft);
    fill({r.Left, r.Bottom - 1, r.Right, r.Bottom}, bottomRight);
    fill({r.Right - 1, r.Top, r.Right, r.Bottom - 1}, bottomRight);
}

template <class Fill>
static void DrawBorder(TQuickBorderStyle style, const TRect& r, const TShadePair& shades, Fill fill) {
    // Below two pixels, opposite edges of the bevel would fall on the same pixels.
    if (r.Width() < 2 || r.Height() < 2) return;
    switch (style) {
        case bsRaised:
            DrawBevel(r, shades.Light, shades.Dark, fill);
            // The bevel has already coloured this corner, so the highlight has to come after it.
            fill({r.Left, r.Top, r.Left + 1, r.Top + 1}, shades.Shade(1.75f));
            break;
        case bsSingle:
        case bsDouble:
            DrawBevel(r, shades.Dark, shades.Light, fill);
            fill({r.Right - 1, r.Bottom - 1, r.Right, r.Bottom}, shades.Shade(1.75f));
            break;
        case bsFlatSingle:
        case bsFlatDouble:
            DrawBevel(r, shades.Light, shades.Light, fill);
            break;
        default:
            break;
    }
    if (style == bsBlack) DrawBevel(r, clBlack, clBlack, fill);
    // The inner ring is itself a bevel and needs 2 by 2 pixels: a width of 4 leaves 2 inside, a
    // width of 3 only 1.
    if ((style == bsDouble || style == bsFlatDouble) && r.Width() > 3 && r.Height() > 3)
        DrawBevel({r.Left + 1, r.Top + 1, r.Right - 1, r.Bottom - 1}, clBlack, clBlack, fill);
}

void DrawGdiBorder(TQuickBorderStyle style, TDIB& dib, const TRect& rect, const TShadePair& shades) {
    DrawBorder(style, rect, shades, [&](const TRect& r, TColor color) { dib.FillRect(r, OpaquePixelOf(color)); });
}

void DrawGdiBorderCanvas(TQuickBorderStyle style, TCanvas& canvas, const TRect& rect, const TShadePair& shades) {
    DrawBorder(style, rect, shades, [&](const TRect& r, TColor color) {
        // The brush gets the colour without its alpha byte.
        canvas.Brush().SetColor(color & 0xFFFFFF);
        canvas.FillRect(r);
    });
}

// ---- The arrow
void DrawDropArrow(TDIB& dib, float x, float y, float size, float widthFactor, float curve, float angle, TColor color,
                   int flags) {
    // Whole pixels: a size of 7 gives 4 from base to tip. The base then lies at -1.5 and the tip
    // at 2.5; with the 0.5 that is added below, both fall on pixel boundaries.
    const int pixels = Round(size + 1) / 2;
    const bool isExact = flags & daVector;
    const double half = isExact ? size / 2 : pixels;                            // from the base to the tip
    const double base = isExact ? -half / 2 : -0.5 - double((pixels - 1) / 2);  // where the base lies
    const double width = half * widthFactor, tip = base + half;
    const double turn = angle - 1.5 * std::numbers::pi, c = std::cos(turn), s = std::sin(turn);
    // Unturned it points down.
    const auto at = [&](double along, double across) {
        return TPointD{x + 0.5 + across * c + along * s, y + 0.5 - across * s + along * c};
    };
    IAggRenderer& r = *dib.GetRenderer();
    const auto bend = [&r](TPointD control, TPointD to) {
        r.CubicTo(control.X, control.Y, control.X, control.Y, to.X, to.Y);
    };
    // The width counts from the axis to one side, so the base is twice as long.
    const TPointD start = at(base, width), end = at(base, -width);
    r.BeginPath();
    r.MoveTo(start.X, start.Y);
    bend(at(tip, 0.12 * width), at(tip, 0));
    bend(at(tip, -0.12 * width), end);
    // The path is still open here, so the stroke has the two sides but no base.
    if (flags & daOutline) {
        r.SetLineWidth(curve);
        if (!(flags & daKeepColor)) r.SetLineColor(color);
        r.DrawPath(aggStrokePath);
        return;
    }
    // The base's curve reaches half as far as its control point: with half = 4 and a curve of 0.5
    // the control point is 2 inside, and the base bends in by 1.
    if (curve != 0) {
        const TPointD middle = at(base + half * curve, 0);
        r.QuadTo(middle.X, middle.Y, start.X, start.Y);
    }
    r.ClosePath();
    if (!(flags & daKeepColor)) r.SetFillColor(color);
    r.SetDrawOption(aggJoinBevel);
    r.DrawPath(aggFillPath);
    // The join is a lasting setting of the bitmap's renderer, so the round one is put back for
    // whatever is drawn next.
    r.SetDrawOption(aggJoinRound);
}
