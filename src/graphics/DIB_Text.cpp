// Texts in a bitmap: the font library draws them straight into the pixels of the clip rectangle.
#include "graphics/DIB.h"
#include "graphics/QuickFont.h"

// Added or subtracted before rounding, this moves a fraction outwards: a left edge of 4.2 gives 4,
// a right edge of 9.2 gives 10.
static constexpr double JustBelowHalf = 0.49999999999999994;

// Opaque white stands for the font's own colour, so it can't be used to force white on a font of
// another colour.
static TPixel TextColor(const TQuickFont& font, TPixel color) {
    return color == TPixel(0xFFFFFFFF) ? font.GetRGBAColor() : color;
}

void TDIB::DrawTextF(TQuickFont& font, std::wstring_view text, TRectD& rect, int flags, TPixel color, int alpha) {
    const int measure = flags & QFT_MeasureMask;
    // An invisible text can still be measured.
    if (alpha <= 0) {
        if (!measure) return;
        flags |= QFT_NoDraw;
    }
    // QFT_Clip narrows the bitmap's own clip rectangle, so every way out from here has to put it
    // back.
    const TRect oldClip = FClipRect;
    if (flags & QFT_Clip) {
        const TRect box{Round(rect.Left), Round(rect.Top), Round(rect.Right), Round(rect.Bottom)};
        if (!IntersectClipRect(box)) {
            SetClip(oldClip);
            if (measure) rect = {};
            return;
        }
    }
    if (FBitCount != 32 || IsClipEmpty()) flags |= QFT_NoDraw;

    const TRect clip = FClipRect;
    TQFRenderParams params;
    if (!(flags & QFT_NoDraw)) {
        // The font library sees the clip rectangle as the whole picture, its corner being 0, 0.
        // The text's box is moved to match below.
        params.Pixels = GetScanLine(clip.Top) + int64_t(clip.Left) * 4;
        params.Pitch = int32_t(FPitch);
        params.Width = clip.Width();
        params.Height = clip.Height();
    }
    params.Color = TextColor(font, color).Value;
    params.Alpha = alpha;
    // The font's offset moves what is drawn. Lines are measured without it, the drawn shape where it really is.
    const double top = clip.Top - font.YOffset;
    TRectD box{rect.Left - clip.Left, rect.Top - top, rect.Right - clip.Left, rect.Bottom - top};
    font.Render(params, text, box, flags);
    if (measure) {
        // With the clip at 10, an offset of 2 and a text at 20, top is 8 and the box starts at 12.
        // Adding 8 gives back 20; measured ink gets 10 and reports 22, where it was drawn.
        const double reference = measure == QFT_MeasureInk ? clip.Top : top;
        rect = {box.Left + clip.Left, box.Top + reference, box.Right + clip.Left, box.Bottom + reference};
    }
    if (flags & QFT_Clip) SetClip(oldClip);
}

void TDIB::DrawText(TQuickFont& font, std::wstring_view text, TRect& rect, int flags, TPixel color, int alpha) {
    TRectD exact{double(rect.Left), double(rect.Top), double(rect.Right), double(rect.Bottom)};
    DrawTextF(font, text, exact, flags, color, alpha);
    // Rounded back only when measured; otherwise the caller's rectangle stays untouched.
    if (flags & QFT_MeasureMask) rect = {Round(exact.Left), Round(exact.Top), Round(exact.Right), Round(exact.Bottom)};
}

void TDIB::RenderGlowText(TQuickFont& font, std::wstring_view text, TRect& rect, int flags, TPixel textColor,
                          TPixel haloColor, int alpha, float amount) {
    if (alpha <= 0) return;
    // The caller's flags for measuring, clipping and the like would upset the passes below, so
    // only the layout is kept.
    flags &= QFT_LayoutMask | QFT_ShowAmpersand;
    TRectD bounds{double(rect.Left), double(rect.Top), double(rect.Right), double(rect.Bottom)};
    DrawTextF(font, text, bounds, flags | QFT_NoDraw | QFT_MeasureMask, TPixel(), 256);
    const int left = Round(bounds.Left - JustBelowHalf), right = Round(bounds.Right + JustBelowHalf);
    // 3 pixels of margin on each side; the two blurs spread the halo by one pixel each.
    const int width = std::max(1, right - left + 6);
    const int height = std::max(1, Round(bounds.Bottom - bounds.Top + 6.5));
    SetSize(width, height, FBitCount);
    ResetClipRect();
    const TRect all{0, 0, width, height};
    // SetSize leaves the old pixels when the size is the same, so they are wiped here.
    FillRect(all, TPixel(), 256);

    // Moves the measured left edge to column 3: a left of -2 starts the text at 5.
    const TRect textRect{3 - left, 3, width, height + 3};
    String plain(text);
    StripGlyphChars(plain);
    TRect box = textRect;
    DrawText(font, plain, box, flags | QFT_Halo, haloColor, alpha);
    BoxBlur(all, 3, 3, 1, 1);
    BoxBlur(all, 3, 3, 1, 1);
    // Done before the text is drawn, so that it changes the halo alone.
    MultiplyRect(all, amount);
    box = textRect;
    DrawText(font, text, box, flags, textColor, alpha);
    rect = all;
    // A 3 by 3 blur can't compute the outermost pixels, so they are cut off.
    Expand(-1, -1, -1, -1, 0, TPixel());
}
