// The glyph of a button: where its frames come from, and which of them shows its state.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "controls/buttons/QuickBtn.h"
#include "core/Rects.h"

// ---- Whose glyph it is
TDIBmp* TCustomQuickBtn::Strip() const {
    if (FBmpList) return &FBmpList->Glyph();
    if (OwnGlyph || !SourceButton) return OwnGlyph.get();
    return SourceButton->FBmpList ? &SourceButton->FBmpList->Glyph() : SourceButton->OwnGlyph.get();
}

bool TCustomQuickBtn::HasGlyph() const {
    const TDIBmp* const strip = Strip();
    return strip && !strip->GetEmpty();
}

TDIBmp& TCustomQuickBtn::Glyph() {
    if (TDIBmp* const strip = Strip()) return *strip;
    OwnGlyph = std::make_unique<TDIBmp>();
    OwnGlyph->OnChange = Bind<&TCustomQuickBtn::GlyphChanged>(this);
    return *OwnGlyph;
}

void TCustomQuickBtn::SetGlyph(const TDIBmp& glyph) {
    Glyph().Assign(&glyph);
    UpdateGlyphIndexes();
}

void TCustomQuickBtn::SetBmpList(TDIBmpList* list) {
    OwnGlyph = nullptr;
    FBmpList = list;
    UpdateGlyphIndexes();
}

void TCustomQuickBtn::SetSourceButton(TCustomQuickBtn* button) {
    SourceButton = button;
    if (!IsLoading()) TakeFromSource();
}

void TCustomQuickBtn::DropGlyph() {
    OwnGlyph = nullptr;
    FBmpList = nullptr;
    SourceButton = nullptr;
    GlyphSize = {};
}

// The glyph is that of the last button of the chain.
void TCustomQuickBtn::TakeFromSource() {
    constexpr int longest = 64;  // a chain may run in a circle
    TCustomQuickBtn* source = SourceButton;
    for (int i = 0; source && source->SourceButton && i < longest; ++i) source = source->SourceButton;
    if (!source || source == this) return;
    SourceButton = source;
    GlyphSize = source->GlyphSize;
    if (source->FILIndex == FILIndex) {
        DownIndex = source->DownIndex;
        DisabledIndex = source->DisabledIndex;
        OverIndex = source->OverIndex;
    }
    UpdateTransparency();
    Invalidate();
}

int TCustomQuickBtn::NumGlyphs() const {
    const TDIBmp* const strip = Strip();
    return strip ? strip->GetGlyphCount() : 1;
}

void TCustomQuickBtn::SetNumGlyphs(int count) {
    if (!OwnGlyph) return;
    OwnGlyph->SetILCount(std::max(count, 1));
    UpdateGlyphIndexes();
}

void TCustomQuickBtn::SetILIndex(int index) {
    if (index == FILIndex) return;
    FILIndex = index;
    Invalidate();
}

// ---- Which frames it has, and how large they are
void TCustomQuickBtn::UpdateGlyphIndexes() {
    int count = 0;
    const auto next = [&](TTransBtnOption option) { return FOptions.Has(option) ? ++count : 0; };
    DownIndex = next(tbHasDownGlyph);
    DisabledIndex = next(tbHasDisabledGlyph);
    OverIndex = next(tbHasOnOverGlyph);
    if (DownIndex == 0) DownIndex = OverIndex;
    if (!HasGlyph()) return;

    UpdateGlyphSize();
    UpdateTransparency();
    TDIBmp& strip = *Strip();
    if (strip.GetBitCount() < 24 && (FFXType == FX_Blend || FFXType == FX_HRasterBlend)) strip.SetBitCount(24);
    if (FStyle == FS_Bitmap && FOptions.Has(tbAutoSize))
        SetBoundsNoAnchor(this, Left(), Top(), GlyphSize.X, GlyphSize.Y);
    ShrinkToGlyph();
    Invalidate();
}

void TCustomQuickBtn::UpdateGlyphSize() {
    const TDIBmp& strip = *Strip();
    const int ppi = Metrics().PPI, dpi = std::max(strip.GetDPI(), 1);
    GlyphSize = {strip.GetGlyphWidth() * ppi / dpi, strip.GetHeight() * ppi / dpi};
}

// A transparent button that shows nothing but its glyph takes the mouse there only.
void TCustomQuickBtn::ShrinkToGlyph() {
    const bool isFrameless = FStyle == FS_Bitmap || FStyle == FS_Transparent || FStyle == FS_VectorTransparent;
    if (!FOptions.Has(tbTransparent) || FOptions.Has(tbShowPressed) || FOptions.Has(tbBorder) || !isFrameless ||
        !Caption().empty())
        return;
    const TRect all = {0, 0, Width(), Height()};
    TRect glyph = GetGlyphRect(all);
    ClipRectTo(glyph, all);
    if (IsRectEmptyEx(glyph)) return;
    FOptions -= tbTransparent;
    FStyle = FS_Bitmap;
    UpdateTransparency();
    SetBounds(Left() + glyph.Left, Top() + glyph.Top, glyph.Width(), glyph.Height());
    IsShrunk = true;
}

TRect TCustomQuickBtn::GetGlyphRect(const TRect& c) const {
    const auto [width, height] = GlyphSize;
    int left = c.Left + (c.Width() - width) / 2, top = c.Top + (c.Height() - height) / 2;
    switch (FTextAlign) {
        case ttaBottomRight:
        case ttaBottom:
        case ttaBottomLeft:
            top = c.Top + FSpacing;
            break;
        case ttaTopLeft:
        case ttaTop:
        case ttaTopRight:
            top = c.Bottom - height - FSpacing;
            break;
        case ttaLeft:
        case ttaBitmapLeft:
            left = c.Right - width - FSpacing;
            break;
        case ttaRight:
        case ttaBitmapRight:
            left = c.Left + FSpacing;
            break;
        default:
            break;
    }
    return {left, top, left + width, top + height};
}

// ---- Painting
static TRect FrameOf(const TDIBmp& strip, int index, const TRect& room) {
    TRect frame = strip.GetGlyphRect(std::max(index, 0));
    frame.Right = std::min(frame.Right, frame.Left + room.Width());
    frame.Bottom = std::min(frame.Bottom, frame.Top + room.Height());
    return frame;
}

void TCustomQuickBtn::PaintContent(const TRect& rect) {
    if (!HasGlyph()) return;
    const TDIBmp& strip = *Strip();
    if (FFXType == FX_Blend) return PaintBlendedGlyph(strip, rect);
    if (FFXType == FX_HRasterBlend) return PaintRasterGlyph(strip, rect);
    const int state = !Enabled() && DisabledIndex ? DisabledIndex : FDown ? DownIndex : FHot ? OverIndex : 0;
    strip.DrawGlyphTo(*QuickCanvas().DIB, rect.Left, rect.Top, FrameOf(strip, FILIndex + state, rect));
}

void TCustomQuickBtn::PaintBlendedGlyph(const TDIBmp& strip, const TRect& rect) {
    TDIB& dib = *QuickCanvas().DIB;
    const bool showsDisabled = !Enabled() && DisabledIndex;
    const int amount = showsDisabled ? 256 : FLightLevel / 48;
    const TRect base = FrameOf(strip, FILIndex, rect),
                lit = FrameOf(strip, FILIndex + (showsDisabled ? DisabledIndex : DownIndex), rect);
    if (amount < 1) return strip.DrawGlyphTo(dib, rect.Left, rect.Top, base);
    if (amount > 255) return strip.DrawGlyphTo(dib, rect.Left, rect.Top, lit);
    if (strip.DrawMode != dmAlphaBlend) {
        strip.CopyTo(dib, rect.Left, rect.Top, base);
        return strip.AlphaCopyTo(dib, rect.Left, rect.Top, lit, amount);
    }
    // The sum of both, so that what they share doesn't become translucent meanwhile.
    const TScratchDIB mix(lit.Width(), lit.Height());
    strip.AlphaComposeTo(strip, base.Left, base.Top, *mix, 0, 0, lit, TAlphaOp::Plus, amount, 255 - amount);
    mix->BlendTo(dib, rect.Left, rect.Top, {0, 0, lit.Width(), lit.Height()});
}

// A bright band sweeps up the glyph as the light rises.
void TCustomQuickBtn::PaintRasterGlyph(const TDIBmp& strip, const TRect& rect) {
    TDIB& dib = *QuickCanvas().DIB;
    const bool showsDisabled = !Enabled() && DisabledIndex;
    const double light = showsDisabled ? 1 : Light();
    const TRect lit = FrameOf(strip, FILIndex + (showsDisabled ? DisabledIndex : DownIndex), rect);
    strip.CopyTo(dib, rect.Left, rect.Top, FrameOf(strip, FILIndex, rect));
    for (int i = 0; light > 0 && i < lit.Height(); ++i) {
        const double phase = std::clamp(i * 1.25 / lit.Height() - (1 - light) * 1.5 + 0.25, 0.0, 1.0);
        const double band = std::pow(3, std::sin(phase * std::numbers::pi)) - 1;
        const int alpha = Round(band * light * 0.5 * 255);
        const TRect row = {lit.Left, lit.Top + i, lit.Right, lit.Top + i + 1};
        if (alpha >= 255)
            strip.CopyTo(dib, rect.Left, rect.Top + i, row);
        else if (alpha > 0)
            strip.AlphaCopyTo(dib, rect.Left, rect.Top + i, row, alpha);
    }
}
