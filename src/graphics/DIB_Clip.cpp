// The clip rectangle and the drawing origin, and the one place where copies are cut to what both bitmaps have.
#include <algorithm>

#include "core/Rects.h"
#include "graphics/DIB.h"

static TRect Common(const TRect& a, const TRect& b) {
    const TRect r = {std::max(a.Left, b.Left), std::max(a.Top, b.Top), std::min(a.Right, b.Right),
                     std::min(a.Bottom, b.Bottom)};
    // An intersection empty on either axis becomes TRect(), which is why ClipRect can test the
    // width alone.
    return r.Left < r.Right && r.Top < r.Bottom ? r : TRect();
}

TRect TDIB::DrawingBounds() const {
    // In drawing coordinates the origin is 0: a width of 100 with an origin of 10 runs from -10 to
    // 90.
    return {-FOriginX, -FOriginY, FWidth - FOriginX, FHeight - FOriginY};
}

void TDIB::SetClip(const TRect& rect, int flags) {
    // The clip never reaches outside of the bitmap here, and copies cut to it rely on that when
    // they write.
    FClipRect = Common(rect, DrawingBounds());
    if (flags & 1) SyncRendererClip();
}

bool TDIB::IntersectClip(const TRect& rect, const TRect& with, int flags) {
    SetClip(Common(rect, with), flags);
    return !IsClipEmpty();
}

void TDIB::ResetClipRect() {
    SetClip(DrawingBounds());
}

bool TDIB::IsClipEmpty() const {
    return FClipRect.Left >= FClipRect.Right || FClipRect.Top >= FClipRect.Bottom;
}

bool TDIB::ClipRect(TRect& rect) const {
    rect = Common(rect, FClipRect);
    return rect.Left < rect.Right;
}

bool TDIB::IntersectsClipRect(const TRect& rect) const {
    return RectsOverlap(rect, FClipRect);
}

bool TDIB::RectCoversClip(const TRect& rect) const {
    return rect.Left <= FClipRect.Left && rect.Top <= FClipRect.Top && rect.Right >= FClipRect.Right &&
           rect.Bottom >= FClipRect.Bottom;
}

// One axis: what of From..To exists in the source and lands inside of the target's clip.
static bool ClipSpan(int& position, int& from, int& to, int sourceFrom, int sourceTo, int clipFrom, int clipTo) {
    // Take position 5, span 0 to 10, source 0 to 8 and a clip from 7 to 100. The shift is 5, so
    // the span becomes 2 to 8 and the position 7. The sums have 64 bits so that extreme
    // coordinates do not overflow.
    const int64_t shift = int64_t(position) - from;
    const int64_t first = std::max({int64_t(from), int64_t(sourceFrom), clipFrom - shift});
    const int64_t last = std::min({int64_t(to), int64_t(sourceTo), clipTo - shift});
    if (first >= last) return false;
    position = int(first + shift);
    from = int(first);
    to = int(last);
    return true;
}

bool TDIB::ClipCopyRect(const TDIB& target, int& x, int& y, TRect& source) const {
    const TRect bounds = DrawingBounds(), &clip = target.FClipRect;
    // When only the second axis fails, x and the horizontal span have already changed, so callers
    // must not use them after false.
    return ClipSpan(x, source.Left, source.Right, bounds.Left, bounds.Right, clip.Left, clip.Right) &&
           ClipSpan(y, source.Top, source.Bottom, bounds.Top, bounds.Bottom, clip.Top, clip.Bottom);
}

void TDIB::MoveOrigin(int dx, int dy, int flags) {
    FOriginX += dx;
    FOriginY += dy;
    UpdateBits();
    // The clip moves against the origin and so stays on the same pixels: with dx = 10, 0 to 50
    // becomes -10 to 40.
    FClipRect = {FClipRect.Left - dx, FClipRect.Top - dy, FClipRect.Right - dx, FClipRect.Bottom - dy};
    if (flags & 1) TranslateRenderer();
}

void TDIB::SetDitherOrigin(int x, int y) {
    // Only the low eight bits are kept, so 256 becomes 0 and -1 becomes 255.
    FDitherX = uint8_t(x);
    FDitherY = uint8_t(y);
}
