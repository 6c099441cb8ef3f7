#include "controls/scrolling/QuickScrollerParts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "controls/Shades.h"
#include "core/Rects.h"
#include "graphics/AggRenderer.h"

// ---- The handle

void TQuickScrollerHandle::SetHotMargin(int pixels) {
    if (pixels == HotMargin) return;
    HotMargin = pixels;
    UpdateClientArea();
}

void TQuickScrollerHandle::UpdateClientArea() {
    TQuickBtn::UpdateClientArea();
    if (!Parent()) return;
    if (Bar().IsVertical())
        HotClientRect.Top -= HotMargin, HotClientRect.Bottom += HotMargin;
    else
        HotClientRect.Left -= HotMargin, HotClientRect.Right += HotMargin;
}

TQuickScroller::TZone TQuickScrollerHandle::ZoneAt(int x, int y, TShiftState shift) const {
    using TZone = TQuickScroller::TZone;
    if (!Bar().Options().Has(nbCanSelect)) return TZone::None;
    const int length = Bar().Along(Width(), Height()), at = Bar().Along(x, y);
    const int edge = std::min(std::max(1, length / 3), Metrics().Scale(shift.Has(ssTouch) ? 24 : 7));
    return at >= length - edge ? TZone::End : at < edge ? TZone::Start : TZone::None;
}

void TQuickScrollerHandle::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    TQuickScroller& bar = Bar();
    if (bar.Press != TQuickScroller::TPress::None) return;
    const bool keepsPlace = bar.Options().Has(nbSlideKnob) && !shift.Has(ssCtrl);
    bar.DragOffset = keepsPlace ? Metrics().LineWidth - bar.Along(x, y) : -(bar.HandleFixed / 2);
    bar.IsOnHandle = true;
    bar.BeginPress(button, shift, Left() + x, Top() + y, ZoneAt(x, y, shift));
}

void TQuickScrollerHandle::MouseMove(TShiftState shift, int x, int y) {
    if (!Bar().Options().Has(nbCanSelect)) return;
    const TCursor start = Bar().IsVertical() ? 202 : 200;
    const TQuickScroller::TZone zone = ZoneAt(x, y, shift);
    const TCursor cursor = zone == TQuickScroller::TZone::None    ? crDefault
                           : zone == TQuickScroller::TZone::Start ? start
                                                                  : start + 1;
    if (cursor != Cursor()) SetCursor(cursor);
}

void TQuickScrollerHandle::Paint() {
    TDIB* const dib = QuickCanvas().DIB;
    if (!dib) return;
    const TRect r = {0, 0, Width(), Height()};
    TQuickScroller& bar = Bar();
    if (bar.OnPaintKnob && bar.Options().Has(nbPaint_Handle))
        return bar.OnPaintKnob(&bar, QuickCanvas(), r, spHandle, Down());
    if (Style() == FS_VectorTransparent && Caption().empty()) return PaintShape(r);
    TQuickBtn::Paint();
    if (bar.Options().Has(nbNoGrip) || !Caption().empty() || Style() == FS_VectorTransparent) return;
    if (IsVectorFrame(Style()))
        PaintGrip(r);
    else
        PaintGrooves();
}

// A bar that is thinner than the track, or a dot for pages.
void TQuickScrollerHandle::PaintShape(const TRect& rect) {
    const TQuickScroller& bar = Bar();
    const TDispMetrics& metrics = Metrics();
    const auto thickness = float(bar.Along(rect.Bottom, rect.Right));
    TRectF r = {0, 0, float(rect.Right), float(rect.Bottom)};
    TBtnFrameParams frame;
    float along = 0, across;
    if (bar.Options().Has(nbPages)) {
        along = across = thickness * 0.5f - float(bar.PageWidth) / 3 + float(metrics.Scale(3));
        frame.Corners.fill(BC_Rounded_Full);
    } else {
        const float most = 0.41f * thickness, wanted = metrics.ScaleF(2);
        across = wanted > most ? wanted : std::min((thickness - metrics.ScaleF(2.5f)) * 0.5f, most);
        frame.Corners.fill(bar.IsVertical() ? BC_Drop_V : BC_Drop_H);
    }
    if (bar.IsVertical()) std::swap(along, across);
    r = {r.Left + along, r.Top + across, r.Right - along, r.Bottom - across};
    if (r.Left >= r.Right || r.Top >= r.Bottom) return;
    frame.Style = Style();
    frame.Metrics = &metrics;
    frame.SetRect(r);
    TDIB& dib = *QuickCanvas().DIB;
    AddBtnFramePath(frame, dib);
    IAggRenderer& renderer = *dib.GetRenderer();
    renderer.NoLine();
    renderer.SetFillColor(Opaque(bar.GetKnobColor(Light())));
    renderer.DrawPath(aggFillPath);
}

// Ridges across a bevelled handle.
void TQuickScrollerHandle::PaintGrooves() {
    const TQuickScroller& bar = Bar();
    const bool isVertical = bar.IsVertical();
    const int d = Down(), length = bar.Along(Width(), Height()), thickness = bar.Along(Height(), Width());
    TDIB& dib = *QuickCanvas().DIB;
    const auto line = [&](int at, int from, int to, TColor color) {
        dib.FillRect(bar.Lengthwise(at, at + 1, from, to), OpaquePixelOf(color));
    };
    const int side = isVertical ? 3 : 2;
    for (int at = d + 4; at < length - 4; at += 3)
        line(at, d + side, thickness + d - (isVertical ? 4 : 3), bar.Shades.Dark);
    if (d) return;
    for (int at = 4; at < length - 4; at += 3) line(at + 1, 3, thickness - (isVertical ? 3 : 2), bar.Shades.Light);
}

// Two lines that show in the light: near the ends of a selection, else in the middle.
void TQuickScrollerHandle::PaintGrip(const TRect& rect) {
    const TQuickScroller& bar = Bar();
    const TDispMetrics& metrics = Metrics();
    TRect inner = rect;
    InflateRectBy(inner, -metrics.ThinLineWidth);
    const int length = bar.Along(inner.Width(), inner.Height()), thickness = bar.Along(inner.Height(), inner.Width());
    const float room = std::min(1.0f, float(length - metrics.Scale(14)) / float(std::max(metrics.Scale(4), 1)));
    const int alpha = Round(Light() * room * 256);
    if (alpha <= 0) return;
    const int amount = Style() == FS_SoberLight ? 60 + 65 * Down() : 55 - 135 * Down();
    const TPixel color = OpaquePixelOf(ShadeByLuma(ColorToRGB(Color()), amount));
    const int width = metrics.Scale(2), free = std::max(Round(thickness / 3.0), metrics.Scale(3));
    const float edge = bar.Options().Has(nbCanSelect) ? float(metrics.Scale(3))
                                                      : float(length) / 2 - float(width) - metrics.LineWidthF;
    const auto from = float(bar.Along(inner.Left, inner.Top)), to = from + float(length);
    const auto low = float(bar.Along(inner.Top, inner.Left) + free),
               high = float(bar.Along(inner.Bottom, inner.Right) - free);
    for (const float at : {from + edge, to - edge - float(width)}) {
        const TRectF line =
            bar.IsVertical() ? TRectF{low, at, high, at + float(width)} : TRectF{at, low, at + float(width), high};
        QuickCanvas().DIB->FillRectF(line, color, alpha);
    }
}

// ---- The arrows

void TQuickScrollerBtn::SetDown(bool value) {
    const bool changes = value != Down();
    const TWeakRef self(this);
    if (changes) Bar().ArrowRepeat(Direction(), value);
    if (self) TQuickBtn::SetDown(value);
}

void TQuickScrollerBtn::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    TQuickScroller& bar = Bar();
    if (button != mbLeft) {
        SetHot(false);
        bar.IsOnHandle = false;
        bar.BeginPress(button, shift, Left() + x, Top() + y, TQuickScroller::TZone::None);
        return;
    }
    const TWeakRef self(this);
    if (bar.TabStop()) bar.SetFocus();
    if (self) TQuickBtn::MouseDown(button, shift, x, y);
}

void TQuickScrollerBtn::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    const bool wasDown = Down();
    TQuickBtn::MouseUp(button, shift, x, y);
    if (!self || !wasDown) return;
    Bar().LightWhatIsBelowMouse(shift.Has(ssTouch));
    Bar().Release();
}

void TQuickScrollerBtn::Paint() {
    TDIB* const dib = QuickCanvas().DIB;
    if (!dib) return;
    TQuickScroller& bar = Bar();
    const TRect r = {0, 0, Width(), Height()};
    if (bar.OnPaintKnob && bar.Options().Has(nbPaint_Arrows))
        return bar.OnPaintKnob(&bar, QuickCanvas(), r, int(Tag), Down());
    TQuickBtn::Paint();

    constexpr auto pi = float(std::numbers::pi);
    constexpr float angles[] = {pi, 0, pi / 2, 1.5f * pi};
    const TDispMetrics& metrics = Metrics();
    const auto width = float(Width()), height = float(Height());
    const float length = bar.IsVertical() ? height : width;
    const float inset = float(Round(0.95f * (length - 1) / 2)) - Light() * metrics.LineWidthF;
    const float along = Direction() < 0 ? inset : length - 1 - inset;
    const TPoint press = GetPressOffset();
    const float x = (bar.IsVertical() ? (width - 1) / 2 : along) + float(press.X);
    const float y = (bar.IsVertical() ? along : (height - 1) / 2) + float(press.Y);
    const float size = std::max(float(metrics.Scale(6)), std::min(width, height) / 3), angle = angles[Tag & 3];
    const TColor color = Opaque(bar.GetKnobColor(Light()));
    if (bar.BtnStyle() == FS_GolFlat2) return DrawDropArrow(*dib, x, y, size, 1, 0, angle, color, 0);

    float line = std::max(1.1f, size * 0.15f) * (Light() * 0.25f + 1);
    if (Down() && !Options().Has(tbShowPressed)) line *= 1.25f;
    if (metrics.LineWidth > 1 && Style() == FS_Sober)  // a highlight below it
        DrawDropArrow(*dib, x, y + 1, size, 1, line, angle, WithAlpha(0xFFFFFF, 0x40 - Round(Light() * 64)), daOutline);
    DrawDropArrow(*dib, x, y, size, 1, line, angle, color, daOutline);
}
