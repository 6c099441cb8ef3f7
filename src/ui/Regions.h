#pragma once
// Owned GDI regions, and the rectangles that they consist of.
#include <memory>
#include <span>

#include "vcl/Types.h"

struct HRGN__;  // Windows' own name behind HRGN

struct TRegionDeleter {
    void operator()(HRGN__* region) const;
};
using TRegion = std::unique_ptr<HRGN__, TRegionDeleter>;

TRegion RectRegion(const TRect& rect);
TRegion CopyRegion(HRGN__* source);
void IntersectRegion(HRGN__* region, const TRect& rect);
TRegion RegionOf(std::span<const TRect> rects);
void SubtractRect(HRGN__* region, const TRect& rect);

// Reads a region's rectangles into memory that is kept from call to call.
class TRegionRects {
public:
    std::span<const TRect> Of(HRGN__* region);

private:
    std::unique_ptr<char[]> Data;
    size_t Capacity = 0;
};

// The other way: a few large boxes that cover many rectangles without covering much more.
class TPaintBoxes {
public:
    void Add(TRect rect);
    const TRect* begin() const { return Boxes; }
    const TRect* end() const { return Boxes + Count; }

private:
    static constexpr int Most = 6;
    TRect Boxes[Most];
    int Count = 0;
};
