#include "controls/text/QuickLabels.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/Rects.h"

constexpr int TextAlpha = 272;
constexpr int FarAway = 1 << 20;  // pixels that a text may grow into

// ---- Paint boxes
void TQuickPaintBox::Init() {
    TQuickGraphicControl::Init();
    SetBounds(Left(), Top(), 64, 64);
    SetQuickFlags((QuickFlags() | qfNoFlicker) & ~qfTransparent);
}

void TQuickPaintBox::Paint() {
    if (OnPaint) OnPaint(this);
}

static TRect WithBorder(const TControl& control, int border) {
    return {-border, -border, control.Width() + border, control.Height() + border};
}

TRect TQuickPaintBox::GetRect_Outside() {
    return WithBorder(*this, BorderWidth);
}

TRect TQuickPaintBox::GetRect_Opacity() {
    const bool isOpaque = ControlStyle.Has(csOpaque) && FPaintAlpha >= 256 && Width() > 0 && Height() > 0;
    return isOpaque ? WithBorder(*this, BorderWidth) : TQuickGraphicControl::GetRect_Opacity();
}

void TQuickPaintBox::SetBorderStyle(TQuickBorderStyle style) {
    FBorderStyle = style;
    UpdateBorderWidth();
}

void TQuickPaintBox::ChangeScale(int m, int d) {
    TQuickGraphicControl::ChangeScale(m, d);
    UpdateBorderWidth();
}

void TQuickPaintBox::UpdateBorderWidth() {
    const int width = BorderStyleWidth(FBorderStyle) * Metrics().ThinLineWidth;
    if (width == BorderWidth) return;
    Invalidate();
    BorderWidth = width;
    ResetParentPaintList(this);
    Invalidate();
}

// ---- Labels
void TQuickLabel::Init() {
    TQuickGraphicControl::Init();
    QuickCanvas().FreeUnusedResources();
    QuickFont();
    TextFormat = QFT_ShowAmpersand;
    SetQuickFlags(QuickFlags() | qfNoFlicker);
    SetBounds(Left(), Top(), 64, 16);
}

void TQuickLabel::Loaded() {
    TQuickGraphicControl::Loaded();
    AdjustToText();
}

void TQuickLabel::SetStyle(TQuickLabelStyle style) {
    if (style == FStyle) return;
    FStyle = style;
    Invalidate();
}

void TQuickLabel::SetLayout(TTextLayout layout) {
    if (layout == FLayout) return;
    FLayout = layout;
    Invalidate();
}

void TQuickLabel::SetAlignment(TAlignment alignment) {
    if (alignment == FAlignment) return;
    FAlignment = alignment;
    SetOptions(FOptions);
}

void TQuickLabel::SetOptions(TQuickLabelOptions options) {
    FOptions = options;
    SetTransparent(options.Has(loTransparent));
    SetSolid(!options.Has(loNoClicks));
    if (options.Has(loHCenter)) FAlignment = taCenter;

    TextFormat = QFT_ShowAmpersand | (FAlignment == taCenter         ? QFT_Center
                                      : FAlignment == taRightJustify ? QFT_Right
                                                                     : QFT_Left);
    if (options.Has(loWordWrap)) TextFormat |= QFT_WordWrap;
    if (options.Has(loEndEllipsis)) TextFormat |= QFT_EndEllipsis;
    if (options.Has(loPathEllipsis)) TextFormat |= QFT_MiddleEllipsis;
    if (options.Has(loVCenterUpper))
        TextFormat |= QFT_VCenterCapitals;
    else if (options.Has(loVCenter))
        TextFormat |= QFT_VCenter;
    if (options.Has(loKeepInside) && FAlignment != taCenter) TextFormat |= QFT_KeepInside;
    Invalidate();
    AdjustToText();
}

void TQuickLabel::Resize() {
    TQuickGraphicControl::Resize();
    UpdateOutsideRect();
}

void TQuickLabel::ChangeScale(int m, int d) {
    const TQuickLabelOptions options = FOptions;
    FOptions -= TQuickLabelOptions{loAutoSize, loAutoWidth};
    TQuickGraphicControl::ChangeScale(m, d);
    FOptions = options;
    AdjustToText();
}

void TQuickLabel::Dispatch(TMessage& message) {
    TQuickGraphicControl::Dispatch(message);
    if ((message.Msg == CM_TEXTCHANGED || message.Msg == CM_FONTCHANGED) && HasQuickFont()) {
        Invalidate();
        AdjustToText();
    }
}

void TQuickLabel::AdjustToText() {
    if (IsLoading() || !HasQuickFont()) return;
    if (FOptions.Has(loAutoSize) || FOptions.Has(loAutoWidth)) {
        int width = 0, height = 0;
        QuickFont().MeasureText(Caption(), width, height,
                                (TextFormat & QFT_KeepInside) | QFT_MeasureMask | QFT_ShowAmpersand);
        if (!FOptions.Has(loAutoSize)) height = Height();
        if (FOptions.Has(loShowDisabled)) ++height;
        int left = Left();
        if (FAlignment == taRightJustify) left += Width() - width;
        if (FAlignment == taCenter) left -= (width - Width()) / 2;
        if (TRect{left, Top(), left + width, Top() + height} != BoundsRect())
            SetBoundsNoAnchor(this, left, Top(), width, height);
    }
    UpdateOutsideRect();
}

TRect TQuickLabel::MeasureOutsideRect() {
    const bool isAuto = FOptions.Has(loAutoSize) || FOptions.Has(loAutoWidth);
    if (!isAuto || Caption().empty() || !HasQuickFont()) return {-1, 0, Width() + 1, Height()};
    TRectD room = {0, 0, double(Width()), double(Height())};
    if (FAlignment != taLeftJustify) room.Left -= FarAway;
    if (FAlignment != taRightJustify) room.Right += FarAway;
    const int layout = TextFormat & QFT_LayoutMask;
    if (layout == QFT_VCenter) room.Top -= FarAway;
    if (layout == QFT_VCenterCapitals) room.Top -= FarAway;
    if (layout != QFT_VCenterCapitals) room.Bottom += FarAway;
    QuickFont().TextRectF(Caption(), nullptr, room,
                          TextFormat | QFT_NoDraw | (FOptions.Has(loAutoSize) ? QFT_MeasureMask : QFT_MeasureInk));
    TRect outside = {int(std::floor(room.Left)), int(std::floor(room.Top)), int(std::ceil(room.Right)),
                     int(std::ceil(room.Bottom))};
    if (FOptions.Has(loShowDisabled)) ++outside.Bottom;
    return outside;
}

void TQuickLabel::UpdateOutsideRect() {
    TRect outside = MeasureOutsideRect();
    if (!FOptions.Has(loTransparent))
        outside = {std::min(outside.Left, 0), std::min(outside.Top, 0), std::max(outside.Right, Width()),
                   std::max(outside.Bottom, Height())};
    if (outside == OutsideRect) return;
    Invalidate();
    OutsideRect = outside;
    ResetParentPaintList(this);
    Invalidate();
}

void TQuickLabel::PaintBackground(TDIB& dib) {
    const TRect all = {0, 0, Width(), Height()};
    const TPixel color = OpaquePixelOf(ColorToRGB(Color()));
    if (FStyle == QL_Square) return dib.FillRect(all, color);
    const int radius = (FStyle == QL_RoundedSubtle ? 2 : 4) * Metrics().LineWidth;
    const bool top = FStyle != QL_RoundedBottom, bottom = FStyle != QL_RoundedTop;
    dib.FillRoundRect(all, radius, color, 256, top, top, bottom, bottom);
}

void TQuickLabel::Paint() {
    if (!QuickCanvas().DIB) return;
    TDIB& dib = *QuickCanvas().DIB;
    if (!FOptions.Has(loTransparent)) PaintBackground(dib);

    const bool isAuto = FOptions.Has(loAutoSize) || FOptions.Has(loAutoWidth);
    const bool isEngraved = FOptions.Has(loShowDisabled);
    TRectD text = {TextOffset, FOptions.Has(loNoMoveUp) ? 0.0 : -1.0, Width() + TextOffset,
                   double(Height() + isEngraved)};
    if (isAuto && FAlignment == taRightJustify) text.Left -= FarAway;
    if (isAuto && FAlignment == taLeftJustify) text.Right += FarAway;
    if (!isEngraved)
        return dib.DrawTextF(QuickFont(), Caption(), text, TextFormat, QuickFont().GetRGBAColor(), TextAlpha);

    TColor dark, light;
    MakeShadePair2(ColorToRGB(Color()), dark, light, 86, 60);
    TRectD below = {text.Left + 2.0 / 3, text.Top + 1, text.Right + 2.0 / 3, text.Bottom + 1};
    dib.DrawTextF(QuickFont(), Caption(), below, TextFormat, OpaquePixelOf(light), 256);
    dib.DrawTextF(QuickFont(), Caption(), text, TextFormat, OpaquePixelOf(dark), TextAlpha);
}
