// How a menu window paints its items and animates them.
#include <algorithm>
#include <cmath>

#include "core/Rects.h"
#include "core/VistaUtil.h"
#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"
#include "ui/menus/MenuFlash.h"
#include "ui/menus/QuickPopupWindow.h"

// The marks of GlyphFont are the letters from "a" on.
enum TMenuMark { mmSubMenu, mmCheck, mmCheckBox, mmDrag, mmRadioRing = 9, mmRadioDot = 11, mmSymbol };

struct TQuickPopupMenuWindow::TItemPaint {
    TDIB& DIB;
    const TItemRec& Rec;
    const TMenuItem& Item;
    const TRect Rect;
    TRect Text;  // without the columns of marks and arrows
    TPixel Color;
    bool IsHot;
};

TRect TQuickPopupMenuWindow::ItemsArea() const {
    const int border = Prop.BorderWidth, bar = IsScrollable() ? ScrollBar->Height() - 1 : 0;
    return {border, border, Width() - border, Height() - border - bar};
}

void TQuickPopupMenuWindow::Paint() {
    TDIB& dib = *QuickCanvas().DIB;
    const TPixel frame = OpaquePixelOf(Prop.FrameColor);
    dib.FrameRect({0, 0, Width(), Height()}, frame, 256, Prop.BorderWidth);
    const TRect clip = dib.GetClipRect(), area = ItemsArea();
    if (!dib.IntersectClipRect(area)) return dib.SetClip(clip);
    dib.FillRect(area, OpaquePixelOf(Prop.BackColor));

    int x = Prop.BorderWidth + Prop.Padding.Left - ScrollPos;
    for (const TColumn& column : Columns) {  // the bars between them
        x += column.Width;
        if (&column != &Columns.back())
            dib.FillRect({x + Prop.Padding.Right, area.Top, x + column.Gap - Prop.Padding.Left, area.Bottom}, frame);
        x += column.Gap;
    }
    for (const TItemRec& rec : Recs) {
        TRect r = rec.Rect;
        OffsetRectBy(r, -ScrollPos, 0);
        if (rec.Rect.Height() && dib.IntersectsClipRect(r)) PaintItem(dib, QuickCanvas(), rec, r);
    }
    dib.SetClip(clip);
}

void TQuickPopupMenuWindow::PaintItem(TDIB& dib, TCanvas& canvas, const TItemRec& rec, const TRect& r) {
    const TMenuItem* const item = ItemOf(rec);
    if (!item) return;
    const bool isHot = item == FHot && CanSelectItem(item);
    TColor text = Prop.TextColor, back = Prop.BackColor;
    if (isHot) {
        text = Prop.HotTextColor;
        back = Prop.HotBackColor;
        if (FancyAnimationLevel > 2) {
            const auto glow = int(std::lround(rec.HighlightLevel * 80 / (1.75f * Prop.Scale)));
            back = BlendColor(back, Prop.BackColor, glow + 176);
        }
    }
    if (!item->Enabled()) text = Prop.DisabledTextColor;
    if (rec.Kind == mckHeading) {
        text = Prop.HeadingTextColor;
        back = Prop.HeadingBackColor;
    }
    if (back != Prop.BackColor) dib.FillRect(r, OpaquePixelOf(back));

    TItemPaint paint = {dib, rec, *item, r, r, OpaquePixelOf(text), isHot};
    paint.Text.Left += HasCheckColumn ? Prop.CheckColumnWidth : Prop.NoCheckColumnWidth;
    paint.Text.Right -= HasArrowColumn ? Prop.ArrowColumnWidth : Prop.NoArrowColumnWidth;
    PaintContent(paint, canvas);
    if (rec.Kind != mckNormal || !ItemOf(rec)) return;
    if (HasCheckColumn) PaintCheckMark(paint);
    if (HasArrowColumn && item->Count()) {
        const int shift = int(std::lround(std::abs(rec.ArrowLevel * 6 - 3) * Prop.Scale));
        DrawMark(paint, {paint.Text.Right - shift, r.Top, r.Right, r.Bottom}, mmSubMenu, 256);
    }
}

// ---- Content

void TQuickPopupMenuWindow::PaintContent(const TItemPaint& paint, TCanvas& canvas) {
    auto* const item = const_cast<TMenuItem*>(&paint.Item);
    if (const auto* quick = dynamic_cast<TQuickMenuItem*>(item); quick && quick->OnAdvancedDrawItem) {
        TSet<TQuickMenuItem::TDrawStateElement> state;
        state.Put(TQuickMenuItem::odSelected, paint.IsHot);
        state.Put(TQuickMenuItem::odDisabled, !item->Enabled());
        state.Put(TQuickMenuItem::odDefault, item->Default);
        return quick->OnAdvancedDrawItem(item, &canvas, paint.Text, state);
    }
    if (item->OnDrawItem) return item->OnDrawItem(item, &canvas, paint.Text, paint.IsHot);

    const TRect clip = paint.DIB.GetClipRect();
    if (paint.DIB.IntersectClipRect(paint.Rect)) {
        if (paint.Rec.Kind == mckNormal)
            PaintCaption(paint);
        else
            PaintHeading(paint);
    }
    paint.DIB.SetClip(clip);
}

void TQuickPopupMenuWindow::PaintHeading(const TItemPaint& paint) {
    TRect r = paint.Rect;
    if (paint.Rec.Kind == mckSeparator) {
        r.Top += Prop.SeparatorOffset;
        r.Bottom = r.Top + Prop.SeparatorThickness;
        return paint.DIB.FillRect(r, OpaquePixelOf(Prop.HeadingBackColor));
    }
    int flags = QFT_VCenter;
    if (paint.Rec.Flags.Has(qmfStartEllipsis)) flags |= QFT_StartEllipsis;
    if (paint.Rec.Flags.Has(qmfEndEllipsis)) flags |= QFT_EndEllipsis;
    r.Left = Prop.HeadingIndent >= 0 ? r.Left + Prop.HeadingIndent : paint.Text.Left + Prop.TextIndent;
    r.Right -= std::max(Prop.HeadingIndent, 0);
    paint.DIB.DrawText(Prop.HeadingFont, paint.Item.Caption().substr(1), r, flags | QFT_ShowAmpersand, paint.Color,
                       272);
}

void TQuickPopupMenuWindow::PaintCaption(const TItemPaint& paint) {
    // While the window opens, captions glide in, the lower ones from farther.
    const float depth = 4 * float(paint.Rect.Bottom) / std::max(float(Height()), 256 * Prop.Scale);
    const float slide = std::clamp(SlideLevel * 0.4f * depth * depth, 0.0f, 1.0f);
    const float shift = paint.Rec.HighlightLevel - std::sqrt(slide) * 5 * Prop.Scale;
    const float fade = (1 - slide) * (1 - slide);
    const auto draw = [&](TQuickFont& font, const String& text, int left, int right, int flags, float alpha) {
        TRectD r = {double(float(left) + shift), double(paint.Text.Top), double(float(right) + shift),
                    double(paint.Text.Bottom)};
        paint.DIB.DrawTextF(font, text, r, flags, paint.Color, int(std::lround(alpha)));
    };
    const int flags = QFT_VCenter | (paint.Rec.Flags.Has(qmfNormalCaption) ? QFT_ShowAmpersand : 0);
    int left = paint.Text.Left + Prop.TextIndent;
    if (const wchar_t glyph = CaptionGlyphOf(paint.Item))
        draw(Prop.GlyphFont, String(1, glyph), left - Prop.GlyphGap, left + Prop.GlyphColumnWidth,
             QFT_Center | QFT_VCenter | QFT_MeasureLines, 226 * fade);
    left += Prop.GlyphColumnWidth;
    draw(paint.Item.Default ? Prop.DefaultFont : Prop.NormalFont, paint.Item.Caption(), left, paint.Text.Right, flags,
         272 * fade);
    if (paint.Item.ShortCut)
        draw(Prop.ShortCutFont, ShortCutToText(paint.Item.ShortCut), left, paint.Text.Right - Prop.TextIndent,
             QFT_Right | QFT_VCenter | QFT_ShowAmpersand, 188);
}

// ---- Marks

void TQuickPopupMenuWindow::PaintCheckMark(const TItemPaint& paint) {
    const TMenuItem& item = paint.Item;
    const int image = item.ImageIndex & 0xFFFF;
    TRect box = {paint.Rect.Left - 1, paint.Rect.Top, paint.Text.Left, paint.Rect.Bottom};
    OffsetRectBy(box, -int(std::lround(std::sqrt(SlideLevel) * 1.5f * Prop.Scale)), 0);
    const auto draw = [&](int mark) { DrawMark(paint, box, mark, 256, wchar_t(image)); };
    if (paint.Rec.Flags.Has(qmfDraggable)) return draw(mmDrag);
    if (item.ImageIndex >= 0) return draw(mmSymbol);
    if (item.Checked() || item.AutoCheck) return draw(item.RadioItem ? mmRadioRing : mmCheck);
    if (image != NoMenuGlyph) draw(std::min(image, int(mmSymbol)));
}

void TQuickPopupMenuWindow::DrawMark(const TItemPaint& paint, const TRect& box, int mark, int alpha, wchar_t symbol) {
    const TMenuItem& item = paint.Item;
    const auto draw = [&](int which, int opacity) {
        TRect r = box;
        TQuickFont& font = which == mmSymbol ? Prop.SmallGlyphFont : Prop.GlyphFont;
        const wchar_t glyph = which == mmSymbol ? symbol : wchar_t(L'a' + which);
        paint.DIB.DrawText(font, String(1, glyph), r, QFT_Center | QFT_VCenter, paint.Color, opacity);
    };
    const bool isFrame = mark == mmRadioRing || (!item.Checked() && (mark == mmCheck || mark == mmCheckBox));
    if (isFrame) {
        if (!item.Enabled()) return;
        draw(mark == mmCheck ? mmCheckBox : mark, alpha * 72 / 256);
        if (mark == mmRadioRing && item.Checked()) draw(mmRadioDot, alpha);
        return;
    }
    if (mark == mmSymbol && item.AutoCheck && !item.Checked()) alpha = alpha * 112 / 256;
    draw(mark, alpha);
}

// ---- Animation

void TQuickPopupMenuWindow::InvalidateItem(const TMenuItem* item) {
    const int index = IndexOf(item);
    if (index < 0) return;
    TRect r = Recs[size_t(index)].Rect;
    OffsetRectBy(r, -ScrollPos, 0);
    InvalidateWinRect(this, r);
}

void TQuickPopupMenuWindow::InvalidateItems() {
    InvalidateWinRect(this, ItemsArea());
}

bool TQuickPopupMenuWindow::StartItemAnim(const TMenuItem* item) {
    const int index = IndexOf(item);
    if (index < 0 || !IsClockRunning || FancyAnimationLevel <= 1) return false;
    Recs[size_t(index)].IsAnimated = true;
    return true;
}

void TQuickPopupMenuWindow::AnimTick() {
    const int frames = AnimClockElapsedFrames();
    for (TItemRec& rec : Recs)
        if (rec.IsAnimated) {
            rec.IsAnimated = AnimateItem(rec, frames);
            InvalidateItem(rec.Item);
        }
    if (SlideLevel > 0) {
        SlideLevel *= std::pow(SlideDecay, float(frames));
        if (SlideLevel < 0x1p-16f) SlideLevel = 0;
        InvalidateItems();
    }
    AnimateOpacity(frames);
}

bool TQuickPopupMenuWindow::AnimateItem(TItemRec& rec, int frames) {
    constexpr float nothing = 0x1p-10f;
    rec.ArrowLevel *= std::pow(HighlightRise, float(frames));
    if (rec.ArrowLevel < nothing) rec.ArrowLevel = 0;
    const bool isHot = rec.Item && rec.Item == FHot && rec.Item->Enabled();
    const float target = isHot ? 1.75f * Prop.Scale : 0;
    const float decay = std::pow(isHot ? HighlightRise : HighlightFall, float(frames));
    rec.HighlightLevel = target + (rec.HighlightLevel - target) * decay;
    if (std::abs(rec.HighlightLevel - target) < nothing) rec.HighlightLevel = target;
    return rec.ArrowLevel != 0 || rec.HighlightLevel != target;
}

// ---- Opacity

static float alphaFactor = 0;  // per frame, of the fade that began last

void TQuickPopupMenuWindow::SetOpacity(int alpha) {
    Opacity = std::clamp(alpha, 0, 255);
    const HWND window = Handle();
    if (GetWindowLongPtrW(window, GWL_EXSTYLE) & WS_EX_LAYERED)
        SetLayeredWindowAttributes(window, 0, BYTE(Opacity), LWA_ALPHA);
}

void TQuickPopupMenuWindow::SetTargetAlpha(int alpha) {
    CurrentAlpha = float(Opacity);
    TargetAlpha = alpha;
    if (MenuAlphaLevel > 1 && IsClockRunning)
        alphaFactor = float(AnimDecayPerFrame(alpha >= Opacity ? 400 : 1800));
    else
        SetOpacity(alpha);
}

void TQuickPopupMenuWindow::AnimateOpacity(int frames) {
    if (int(CurrentAlpha) == TargetAlpha && Opacity == TargetAlpha) return;
    CurrentAlpha = float(TargetAlpha) + (CurrentAlpha - float(TargetAlpha)) * std::pow(alphaFactor, float(frames));
    SetOpacity(int(std::lround(CurrentAlpha)));
    if (Opacity == TargetAlpha) CurrentAlpha = float(TargetAlpha);
}

void TQuickPopupMenu::UpdateAlphas() {
    if (IsDestroying()) return;
    int alpha = 255;
    bool isBehind = false;
    for (size_t i = FWindows.size(); i-- > 0;) {
        TQuickPopupMenuWindow& window = *FWindows[i];
        if (!isBehind && MenuAlphaLevel > 0) alpha = window.Prop.Alpha;
        window.SetTargetAlpha(alpha);
        if (MenuAlphaLevel > 0 && &window == FMouseWindow && FOptions.Has(poMultiAlphaBlend)) isBehind = true;
        if (isBehind) alpha = std::max(alpha - window.Prop.AlphaStep, window.Prop.AlphaStep);
    }
}

// ---- Pictures of an item

bool TQuickPopupMenuWindow::RenderItem(const TMenuItem* item, std::unique_ptr<TDIBmp>& bitmap, TPoint& screenPos) {
    const int index = IndexOf(item);
    if (index < 0) return false;
    const TItemRec& rec = Recs[size_t(index)];
    const TRect r = {0, 0, rec.Rect.Width(), rec.Rect.Height()}, onScreen = ItemScreenRect(item);
    bitmap = std::make_unique<TDIBmp>(r.Right, r.Bottom, 32, false);
    bitmap->FillRect(r, OpaquePixelOf(Prop.BackColor));
    PaintItem(*bitmap, *bitmap->GetCanvas(), rec, r);
    screenPos = {onScreen.Left, onScreen.Top};
    return true;
}

void TQuickPopupMenuWindow::FlashItem(const TMenuItem* item) {
    std::unique_ptr<TDIBmp> picture;
    TPoint place;
    if (!IsCompositionEnabled() || !IsClockRunning || MenuItemFlags(item).Has(qmfNoAnim)) return;
    SlideLevel = 0;
    if (RenderItem(item, picture, place)) ShowMenuFlash(std::move(picture), place, Opacity);
}
