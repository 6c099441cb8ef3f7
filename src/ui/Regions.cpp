/*
 * Wraps GDI regions in owning pointers and converts between regions and lists of rectangles. The
 * combining functions change the region they are given, while the others return a new one that the
 * caller owns. TPaintBoxes goes the other way and reduces many rectangles to a few boxes, at the
 * price of some extra area.
 */
#include "ui/Regions.h"

#include "vcl/Windows.h"

#include <algorithm>
#include <cstring>
#include <vector>

void TRegionDeleter::operator()(HRGN region) const {
    DeleteObject(region);
}

TRegion RectRegion(const TRect& rect) {
    return TRegion(CreateRectRgn(rect.Left, rect.Top, rect.Right, rect.Bottom));
}

TRegion CopyRegion(HRGN source) {
    // CombineRgn needs an existing region to write to, so an empty one is made first.
    TRegion result = RectRegion({});
    CombineRgn(result.get(), source, nullptr, RGN_COPY);
    return result;
}

TRegion RegionOf(std::span<const TRect> rects) {
    if (rects.size() == 1) return RectRegion(rects[0]);
    // The header takes the room of two RECTs, so three rectangles need a buffer of five. Elements
    // of type RECT also keep the buffer aligned for both.
    std::vector<RECT> data(sizeof(RGNDATAHEADER) / sizeof(RECT) + rects.size());
    auto* const header = reinterpret_cast<RGNDATAHEADER*>(data.data());
    *header = {sizeof *header, RDH_RECTANGLES, DWORD(rects.size()), DWORD(rects.size_bytes()), {}};
    std::memcpy(header + 1, rects.data(), rects.size_bytes());
    return TRegion(
        ExtCreateRegion(nullptr, DWORD(sizeof *header + rects.size_bytes()), reinterpret_cast<RGNDATA*>(header)));
}

void IntersectRegion(HRGN region, const TRect& rect) {
    CombineRgn(region, region, RectRegion(rect).get(), RGN_AND);
}

void SubtractRect(HRGN region, const TRect& rect) {
    if (rect.Left < rect.Right && rect.Top < rect.Bottom) CombineRgn(region, region, RectRegion(rect).get(), RGN_DIFF);
}

// The result points into Data and holds only until the next call. The buffer grows when needed and
// doesn't shrink; a failed read gives an empty span.
std::span<const TRect> TRegionRects::Of(HRGN region) {
    const size_t size = GetRegionData(region, 0, nullptr);
    if (size > Capacity) {
        Data = std::make_unique<char[]>(size);
        Capacity = size;
    }
    auto* const data = reinterpret_cast<RGNDATA*>(Data.get());
    if (size == 0 || GetRegionData(region, DWORD(size), data) == 0) return {};
    return {reinterpret_cast<const TRect*>(data->Buffer), data->rdh.nCount};
}

static int64_t AreaOf(const TRect& r) {
    // Multiplied in 64 bits, as 65536 by 65536 would already overflow an int.
    return int64_t(r.Width()) * r.Height();
}

static TRect UnionOf(const TRect& a, const TRect& b) {
    return {std::min(a.Left, b.Left), std::min(a.Top, b.Top), std::max(a.Right, b.Right), std::max(a.Bottom, b.Bottom)};
}

void TPaintBoxes::Add(TRect rect) {
    for (;;) {
        // The box that grows least by taking the rectangle in.
        int best = -1;
        int64_t bestWaste = 0;
        for (int i = 0; i < Count; i++) {
            // The area covered for nothing. Boxes 0, 0, 10, 10 and 20, 0, 30, 10 have a union of
            // 300, so 100 is wasted. Where they overlap it can be negative.
            const int64_t waste = AreaOf(UnionOf(Boxes[i], rect)) - AreaOf(Boxes[i]) - AreaOf(rect);
            if (best < 0 || waste < bestWaste) {
                best = i;
                bestWaste = waste;
            }
        }
        // Every box costs a pass over the controls, about as much as filling this many pixels.
        constexpr int64_t pixelsOfPass = 4096;
        if (Count < Most && (best < 0 || bestWaste > pixelsOfPass)) {
            Boxes[Count++] = rect;
            return;
        }
        // Grown, it may reach others: start again with the union.
        rect = UnionOf(Boxes[best], rect);
        // The last box fills the gap. Each round leaves one box fewer, so the loop ends at the
        // latest when none is left.
        Boxes[best] = Boxes[--Count];
    }
}
