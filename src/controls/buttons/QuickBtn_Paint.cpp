// Frame, caption and drop-down arrow of buttons.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "controls/buttons/QuickBtn.h"
#include "core/AllTools.h"
#include "ui/InterfaceSettings.h"

// Both go to DrawTextF as its alpha. PaintCaption uses the first for enabled text and for the two
// passes of engraved disabled text, the second for disabled text on vector and glass frames.
constexpr int OpaqueText = 272, DisabledText = 100;

static bool IsOneOf(TBtnFrameStyle style, std::initializer_list<TBtnFrameStyle> styles) {
    return std::find(styles.begin(), styles.end(), style) != styles.end();
}

TColor TCustomQuickBtn::FontColor() const {
    auto& self = const_cast<TCustomQuickBtn&>(*this);  // makes the font when there is none
    return ColorOf(self.QuickFont().GetRGBAColor()) & 0xFFFFFF;
}

TBtnFrameParams TCustomQuickBtn::GetFrameParams(const TRectF& rect) const {
    TBtnFrameParams p;
    p.Style = FStyle;
    p.Color = Shades.Base;
    p.ExtraColor = FExtraColor;
    p.BackColor = ColorToRGB(IsOneOf(FStyle, {FS_SoberOutline, FS_SoberOutlineColor, FS_SoberOutlineTransparent,
                                              FS_SoberOutlineSwitch, FS_SoberOutlineFill})
                                 ? FExtraColor
                                 : GetParentBackColor(this));
    // Only FX_Blend passes through values between 0 and 1; otherwise the frame jumps from one to
    // the other along with FDown.
    p.Light = FFXType == FX_Blend ? Light() : float(FDown);
    p.SetRect(rect);
    p.Corners = FCorners;
    p.BorderEx = FBorderEx;
    p.Metrics = &Metrics();
    if (FStyle == FS_SoberOutlineSwitch && !FDown) p.Color = FontColor();
    if (IsOneOf(FStyle, {FS_Pad, FS_TitleBar, FS_SoberOutlineColor, FS_Pad2Color})) {
        const TColor dark = BrightenColor(FontColor(), -144);
        // The weight counts in 256ths for the first colour: at Light 0 the frame is dark, at 0.25
        // it takes 64 parts of its own colour and at 1 it is all its own. FS_Pad2Color runs its
        // second colour the other way, from its own to dark.
        p.Color = BlendColor(p.Color, dark, Round(p.Light * 256));
        if (FStyle == FS_Pad2Color) p.ExtraColor = BlendColor(p.ExtraColor, dark, Round((1 - p.Light) * 256));
    }
    return p;
}

// The shift of the content while the button is down: 0 or 1 pixel sideways, and downwards half the
// line width, rounded up. Line widths 1, 2 and 3 give 1, 1 and 2. PaintButton applies it after the
// frame, which therefore stays where it is.
TPoint TCustomQuickBtn::GetPressOffset() const {
    if (!FOptions.Has(tbShowPressed) || !FDown) return {};
    const bool sideways = !IsVectorFrame(FStyle) || IsOneOf(FStyle, {FS_DistinctArrow, FS_ColorBtn, FS_Pad2Color});
    return {sideways, (Metrics().LineWidth + 1) / 2};
}

void TCustomQuickBtn::Paint() {
    if (!QuickCanvas().DIB) return;
    PaintButton({0, 0, Width(), Height()});
    if (OnPaint) OnPaint(this);
}

// ---- Caption
TColor TCustomQuickBtn::CaptionColor() const {
    const TColor font = FontColor(), face = Shades.Base;
    if (FStyle == FS_SoberOutlineSwitch) return FDown ? face : font;
    const bool isOutline = IsOneOf(FStyle, {FS_SoberOutlineColor, FS_SoberOutlineTransparent, FS_SoberOutlineFill});
    if (!isOutline && !IsOneOf(FStyle, {FS_Pad, FS_TitleBar, FS_Pad2Color})) return font;
    // An outline button that stays down keeps its caption lit even when the pointer has left it
    // and Light() has dropped.
    const bool staysLit = isOutline && FDown && StayDown() && FXWhen == FX_OnOver;
    const float light = staysLit ? 1 : Light();
    const TColor lit = isOutline ? face : BrightenColor(face, -68);
    // With tbLightenCaption the font colour plays no part: the lit colour is only brightened, by
    // 16 at light 0.5 and by 32 at 1.
    if (FOptions.Has(tbLightenCaption)) return BrightenColor(lit, Round(light * 32));
    return BlendColor(lit, font, Round(light * 256));
}

TColor TCustomQuickBtn::HighlightedColor(TColor color) const {
    const bool isFrameless = FStyle == FS_Transparent || FStyle == FS_VectorTransparent;
    const bool showsLight = isFrameless && FFXType != FX_None;  // nothing else does
    // With FX_OnPress the light itself answers the press, so FDown doesn't set the full amount at
    // once and the highlight follows Light().
    const bool isDown = FDown && !(showsLight && FXWhen == FX_OnPress);
    const bool isOpen = FOptions.Has(tbDownArrow) && FDown && FStyle != FS_Pad && FStyle != FS_Pad2Color;
    float amount = isOpen;
    if (FOptions.Has(tbHighlight)) {
        if (isDown || (FHot && FOptions.Has(tbOnOver))) amount = 1;
        if (showsLight) amount = std::max(amount, Light());
    }
    // An FExtraColor of 0 means that there is none. The weight of 352 then goes past the caption
    // colour: a channel of 160 on a face of 96 becomes 160 + 64 * 96 / 256 = 184.
    const bool hasOwn = FExtraColor && isFrameless;
    const TColor highlight = hasOwn ? FExtraColor : BlendColor(color, Shades.Base, 352);  // away from the face
    return BlendColor(highlight, color, Round(amount * 256));
}

// Returns the rectangle as DrawTextF leaves it in the lambda's own copy, and PaintButton compares
// its right edge with the arrow. When OnPaintCaption has drawn the text, the result is empty.
TRectD TCustomQuickBtn::PaintCaption(const TRectF& content, const TRect& glyph, TColor color) {
    if (OnPaintCaption) {
        OnPaintCaption(this);
        return {};
    }
    TRectD r = {content.Left + FSpacing, content.Top + FSpacing, content.Right - FSpacing, content.Bottom - FSpacing};
    int flags = QFT_MeasureLines | (FOptions.Has(tbTextMidEllipsis) ? QFT_MiddleEllipsis : QFT_EndEllipsis);
    if (FOptions.Has(tbTextFillWidth)) flags |= QFT_FillWidth;
    const int centred = FOptions.Has(tbTextCenterGlyph)   ? QFT_VCenterGlyphs
                        : FOptions.Has(tbTextCenterUpper) ? QFT_VCenterCapitals
                                                          : QFT_VCenter;
    switch (FTextAlign) {
        case ttaTopLeft:
        case ttaTop:
        case ttaTopRight:
            flags |= FTextAlign == ttaTop ? QFT_Center : FTextAlign == ttaTopRight ? QFT_Right : QFT_Left;
            r.Bottom = glyph.Top - FSpacing;
            break;
        case ttaBottomLeft:
        case ttaBottom:
        case ttaBottomRight:
            flags |= QFT_Bottom;
            flags |= FTextAlign == ttaBottom ? QFT_Center : FTextAlign == ttaBottomRight ? QFT_Right : QFT_Left;
            break;
        case ttaRight:
            flags |= QFT_Right | centred;
            break;
        case ttaLeft:
            flags |= QFT_Left | centred;
            break;
        case ttaBitmapLeft:
            flags |= QFT_Right | centred;
            r.Right = glyph.Left - FSpacing;
            break;
        case ttaBitmapRight:
            flags |= QFT_Left | centred;
            r.Left = glyph.Right + FSpacing;
            break;
        default:
            flags |= QFT_Center | centred;
    }
    TDIB& dib = *QuickCanvas().DIB;
    const auto draw = [&](TRectD place, TColor c, int alpha) {
        dib.DrawTextF(QuickFont(), Caption(), place, flags, OpaquePixelOf(c), alpha);
        return place;
    };
    if (Enabled() && !FOptions.Has(tbShowDisabled)) return draw(r, HighlightedColor(color), OpaqueText);
    if (IsVectorFrame(FStyle) || FStyle == FS_Glass) return draw(r, color, DisabledText);
    TColor dark, light;
    MakeShadePair2(Shades.Base, dark, light, 96, 60);
    const double dx = Metrics().ScaleF(1.0f / 3), dy = (Metrics().LineWidth + 1) / 2;
    // Disabled text looks engraved: the light copy goes first, shifted down and right, and the
    // dark one covers it except at the edge. In reverse order the light copy would lie on top. The
    // unshifted rectangle is the one returned.
    draw({r.Left + dx, r.Top + dy, r.Right + dx, r.Bottom + dy}, light, OpaqueText);
    return draw(r, dark, OpaqueText);
}

// ---- The drop-down arrow
struct TCustomQuickBtn::TArrow {
    bool IsShown = false;
    // X and Y are the middle of the arrow. Angle is in radians, counted so that 1.5 pi points
    // down, 2 pi right and 2.5 pi up.
    float Size = 0, X = 0, Y = 0, Angle = 0, Light = 0;
    TRectF TextRoom;  // what it leaves to the caption
};

// Runs before the caption is drawn, because TextRoom decides where the text may go. PaintArrow
// comes after it, once the real extent of the text is known.
TCustomQuickBtn::TArrow TCustomQuickBtn::PrepareArrow(const TRectF& c) {
    constexpr auto pi = float(std::numbers::pi);
    TArrow a;
    a.TextRoom = c;
    a.IsShown = FOptions.Has(tbDownArrow) && Enabled();
    if (!a.IsShown) return a;
    const TDispMetrics& m = Metrics();
    const bool isVector = IsVectorFrame(FStyle), isBelow = FTextAlign == ttaBitmapTop, hasText = !Caption().empty();
    a.Light = FOptions.Has(tbShowDisabled) ? 0 : Light();
    a.Angle = 1.5f * pi;  // down
    int margin = m.Scale(4);
    if (isVector) {
        a.Size = float(Round(std::min(QuickFont().GetTextHeightF() + 1, m.ScaleF(9))));
        margin = FSpacing;
        // In the light it turns towards where the menu opens.
        const float turn = PopupAlign == Popup_Right ? pi / 2 : PopupAlign == Popup_Top ? pi : 0;
        if (FancyAnimationLevel >= 1 && !isBelow) a.Angle += a.Light * turn;
    } else {
        a.Size = m.ScaleF(c.Height() > m.ScaleF(16) ? 8 : 6);
    }
    const int half = Round((a.Size + 1) / 2);
    a.X = (c.Left + c.Right) / 2;
    a.Y = (c.Top + c.Bottom) / 2;
    if (hasText && isBelow) {
        a.TextRoom.Bottom -= 2.0f * float(FSpacing) + a.Size / 2;
        a.Y = c.Bottom - a.Size / 2 - float(FSpacing);
    } else if (hasText) {
        const float width = a.Size + float(margin - m.LineWidth), dark = 1 - a.Light;
        // A left-aligned caption has the whole width while the button is dark and gives way
        // quickly as the light comes: at Light 0.5 dark cubed is 0.125, so 87.5% of the arrow's
        // width is already taken off. Other captions leave the arrow its room at all times.
        a.TextRoom.Right -= FTextAlign == ttaLeft ? width * (1 - dark * dark * dark) : width;
        if (FTextAlign == ttaRight) a.TextRoom.Right = float(Round(c.Right) - margin - Round(a.Size + 1) - m.IntScale);
        a.X = float(Round(c.Right) - margin - half);
    }
    // Makes the size twice the rounded half, so that before the shift below the arrow ends exactly
    // at the margin: a size of 9 gives half 5 and size 10.
    if (hasText) a.Size = 2 * float(half);
    if (hasText && isVector) {
        a.Y = std::floor(a.Y);
        // The middle of the triangle's area lies beside that of its length.
        a.X += 0.09f * a.Size * std::cos(a.Angle);
        a.Y -= 0.09f * a.Size * std::sin(a.Angle);
    }
    // Zero at FlashLevel 0 and 1 and largest at 0.5, with half of the scaled 3.3, so a flash moves
    // the arrow out and back again.
    const float nudge = m.ScaleF(3.3f) * (0.5f - std::abs(FlashLevel - 0.5f));
    (PopupAlign == Popup_Right ? a.X : a.Y) += nudge;
    return a;
}

void TCustomQuickBtn::PaintArrow(const TArrow& a, TColor color) {
    const bool isVector = IsVectorFrame(FStyle);
    const float light = isVector && Caption().empty() ? 1 : a.Light;
    // The alpha runs from 112 to 244, with 178 at light 0.5, and so stays within the top byte.
    const TColor shown = (color & 0xFFFFFF) | TColor(112 + int(light * 132)) << 24;
    DrawDropArrow(*QuickCanvas().DIB, a.X - 0.5f, a.Y - 0.5f, a.Size, isVector ? 1 - 0.1f * a.Light : 1, 0, a.Angle,
                  shown, daVector);
}

// ---- All of it
void TCustomQuickBtn::PaintButton(const TRect& rect) {
    TDIB& dib = *QuickCanvas().DIB;
    TRect r = rect;
    TRectF c = {float(r.Left), float(r.Top), float(r.Right), float(r.Bottom)};
    if (!IsVectorFrame(FStyle)) {
        // When the border is taken off, c has to follow r: the frame is drawn in r, while caption
        // and arrow are placed in c.
        if (const int border = BorderExWidth(FBorderEx); border > 0 && FOptions.Has(tbBorder)) {
            TShadePair shades;
            shades.Init(ColorToRGB(GetParentBackColor(this)), 86);
            DrawGdiBorder(BorderStyle(), dib, r, shades);
            r = {r.Left + border, r.Top + border, r.Right - border, r.Bottom - border};
            c = {float(r.Left), float(r.Top), float(r.Right), float(r.Bottom)};
        }
        DrawGdiFrame(FStyle, dib, r, Shades, FDown);
        // The bitmap is the whole content, so there is no press shift, caption or arrow.
        if (FStyle == FS_Bitmap) return PaintContent(r);
    } else if (FStyle != FS_VectorTransparent) {
        TBtnFrameParams frame = GetFrameParams(c);
        DrawBtnFrame(frame, dib);
        if (!FOptions.Has(tbNoAutoMargins)) c = frame.Rect();
    }
    const auto [dx, dy] = GetPressOffset();
    c = {c.Left + float(dx), c.Top + float(dy), c.Right + float(dx), c.Bottom + float(dy)};

    const TRect glyph = GetGlyphRect({Round(c.Left), Round(c.Top), Round(c.Right), Round(c.Bottom)});
    PaintContent(glyph);
    const TArrow arrow = PrepareArrow(c);
    const TColor color = CaptionColor();
    TRectD text;
    if (!Caption().empty()) text = PaintCaption(arrow.TextRoom, glyph, color);
    // A caption that reaches the arrow hides it while the button is dark. As soon as there is
    // light the arrow is drawn, since PrepareArrow then narrows a left-aligned text.
    const bool fits = FTextAlign == ttaBitmapTop || text.Right <= arrow.X - arrow.Size / 2;
    if (arrow.IsShown && (fits || arrow.Light > 0)) PaintArrow(arrow, color);
}
