// The track of a scroll bar.
#include <algorithm>
#include <cmath>
#include <utility>

#include "controls/scrolling/QuickScrollerParts.h"
#include "controls/Shades.h"
#include "core/Rects.h"

constexpr TPixel Black(0xFF000000);

TColor TQuickScroller::GetBackColor() {
    return FStyle == ssSoberOpaque ? Shades.Base : TQuickBorderedControl::GetBackColor();
}

TColor TQuickScroller::GetKnobColor(float light) const {
    const TColor dark = ShadeByLuma(Shades.Base, -128);
    if (light == 0) return dark;
    auto& self = const_cast<TQuickScroller&>(*this);  // makes the font when there is none
    return BlendColor(ColorOf(self.QuickFont().GetRGBAColor()), dark, Round(light * 256));
}

TRect TQuickScroller::TrackRect() const {
    const int line = Metrics().LineWidth;
    auto& self = const_cast<TQuickScroller&>(*this);
    const TRect client = self.GetClientRect();
    return Lengthwise(FTrackStart - line, FTrackStart + FTrackLength + line, 0, Along(client.Bottom, client.Right));
}

bool TQuickScroller::HidesTrack() const {
    return Handle->Visible() && FBtnStyle != FS_VectorTransparent;
}

void TQuickScroller::Paint() {
    TDIB* const dib = QuickCanvas().DIB;
    if (!dib) return;
    if (OnPaintKnob && FOptions.Has(nbPaint_Background))
        OnPaintKnob(this, QuickCanvas(), TrackRect(), spTrack, Focused());
    else
        PaintTrack(*dib);
}

void TQuickScroller::PaintDefaultPart(int part) {
    const auto handler = std::exchange(OnPaintKnob, {});
    TQuickBtn* const btn = part == spHandle ? static_cast<TQuickBtn*>(Handle)
                           : part >= 0      ? static_cast<TQuickBtn*>(Arrows[part & 1])
                                            : nullptr;
    if (btn)
        btn->Paint();
    else if (part == spTrack && QuickCanvas().DIB)
        PaintTrack(*QuickCanvas().DIB);
    OnPaintKnob = handler;
}

void TQuickScroller::PaintTrack(TDIB& dib) {
    // Below soft corners and parts without a face
    if (!Transparent() && IsVectorFrame(FBtnStyle)) dib.FillRect(GetClientRect(), OpaquePixelOf(Shades.Base));
    switch (FStyle) {
        case ssDefault:
            return PaintPlainTrack(dib);
        case ssSimple:
        case ssSimpleOpaque:
        case ssSimpleTransparent:
            return PaintSimpleTrack(dib);
        case ssSoberOpaque:
            return PaintOpaqueTrack(dib);
        default:
            return PaintSoberTrack(dib);
    }
}

void TQuickScroller::PaintPlainTrack(TDIB& dib) {
    const TColor color = Focused() ? Shades.Shade(-0.5f) : Shades.Dark;
    const int line = Metrics().LineWidth;
    TRect r = TrackRect();
    dib.FrameRect(r, Black, 256, line);
    InflateRectBy(r, -line);
    const int start = Along(r.Left, r.Top), end = Along(r.Right, r.Bottom);
    const int low = Along(r.Top, r.Left), high = Along(r.Bottom, r.Right);
    const auto piece = [&](int from, int to) {
        if (from < to)
            dib.FillFramedRect(Lengthwise(from, to, low, high), OpaquePixelOf(ScaleColor(color, 220)),
                               OpaquePixelOf(color), 256, line);
    };
    if (!HidesTrack()) return piece(start, end);
    piece(start, std::min(HandleStart(), end));
    piece(std::max(HandleEnd(), start), end);
}

void TQuickScroller::PaintSimpleTrack(TDIB& dib) {
    const TRect r = TrackRect();
    if (FStyle != ssSimpleTransparent) {
        dib.FillRect(r, OpaquePixelOf(Shades.Base), FStyle == ssSimple ? 224 : 256);
        if (BorderStyle() == bsBlack) dib.FrameRect(r, Black, 256, Metrics().LineWidth);
    }
    if (!FOptions.Has(nbPages)) return;
    const auto page = float(PageWidth), radius = page / 3 + 0.5f;
    const float middle = float(Along(r.Top + r.Bottom, r.Left + r.Right)) / 2 - 0.5f;
    float along = float(Along(r.Left, r.Top)) + page / 2 - 0.5f;
    for (int i = PageCount(); i > 0; i--, along += page)
        dib.FillCircle(IsVertical() ? middle : along, IsVertical() ? along : middle,
                       radius - 1.2f * Metrics().LineWidthF, radius, Black, 0.21875f);
}

void TQuickScroller::PaintOpaqueTrack(TDIB& dib) {
    const TColor color = Focused() ? Shades.Shade(0.5f) : Shades.Base;
    const TPixel frame = BorderStyle() == bsBlack ? Black : OpaquePixelOf(Shades.Shade(-1.2f));
    const int line = Metrics().LineWidth;
    TRect inside = GetClientRect();
    dib.FrameRect(inside, frame, 256, line);
    InflateRectBy(inside, -line);
    const TRect clip = dib.GetClipRect(), track = TrackRect();
    const int start = Along(track.Left, track.Top), end = Along(track.Right, track.Bottom);
    const int low = Along(track.Top, track.Left) + line, high = Along(track.Bottom, track.Right) - line;
    const auto piece = [&](int from, int to) {
        if (from >= to || low >= high) return;
        dib.FillCornerGradient(Lengthwise(from, to, low, high), OpaquePixelOf(ScaleColor(color, 271)),
                               OpaquePixelOf(ScaleColor(color, 242)), OpaquePixelOf(ScaleColor(color, 253)),
                               Metrics().LineWidth > 1);
        dib.FillRect(Lengthwise(from, to, low, low + 1), frame, 80);
        dib.FillRect(Lengthwise(from, to, high - 1, high), frame, 80);
        dib.FillRect(Lengthwise(from, from + line, low, high), frame, 132);
        dib.FillRect(Lengthwise(to - line, to, low, high), frame, 132);
    };
    if (dib.IntersectClipRect(inside)) {
        dib.SetDitherOrigin(0, 0);
        if (HidesTrack()) {
            piece(start, HandleStart() + line);
            piece(HandleEnd() - line, end);
        } else {
            piece(start, end);
        }
    }
    dib.SetClipRect(clip);
}

void TQuickScroller::PaintSoberTrack(TDIB& dib) {
    const TRect r = TrackRect();
    const int lines = 2 * Metrics().LineWidth;
    if (r.Width() <= lines || r.Height() <= lines) return;
    TBtnFrameParams frame;
    frame.Style = FS_Channel;
    frame.Color = Focused() ? Shades.Shade(0.5f) : Shades.Base;
    frame.BackColor = Shades.Base;
    frame.Light = 1;
    frame.Corners.fill(FOptions.Has(nbHideArrows) ? BC_Square : BC_Rounded_Light);
    frame.SetRect(r);
    frame.Metrics = &Metrics();
    DrawBtnFrame(frame, dib);
}
