/*
 * Finds and draws the frames of a strip, and lends out bitmaps from a pool. One number describes a
 * strip, a frame count or a negated frame width, and the glyph methods work out the rest from it;
 * drawing then blends or copies by DrawMode and depth. Borrowing takes the first free bitmap that
 * fits or makes one, returning marks it free, and a flush deletes the free ones and marks the
 * others to go on their return. The pool is one global list without a lock.
 */
#include "graphics/DIBmp.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

// A source that is no strip leaves this one's frame count and draw mode alone.
void TDIBmp::Assign(const TDIB* source) {
    if (const auto* strip = dynamic_cast<const TDIBmp*>(source)) {
        FILCount = strip->FILCount;
        DrawMode = strip->DrawMode;
    }
    TDIB::Assign(source);
}

void TDIBmp::SetILCount(int value) {
    FILCount = value;
    Changed();
}

int TDIBmp::GetGlyphCount() const {
    if (FILCount > 0) return FILCount;
    // A cut-off frame at the end doesn't count: 100 pixels at -30 make 3.
    return FILCount < 0 ? int(GetWidth() / -int64_t(FILCount)) : 1;
}

TRect TDIBmp::GetGlyphRect(int index) const {
    // Frames needn't be whole pixels wide: every fraction goes up, in the width as in the position.
    const auto up = [](double value) { return int(std::clamp(std::ceil(value - 3e-8), -1e9, 1e9)); };
    // 100 pixels in 3 frames give 33.33, so frame 1 starts at 34 and is 34 wide. The small amount
    // taken off in up keeps rounding errors from adding a pixel.
    const double width = FILCount > 0 ? double(GetWidth()) / FILCount : FILCount < 0 ? -double(FILCount) : GetWidth();
    const int left = index <= 0 ? int(std::min<int64_t>(-int64_t(index), 1000000000)) : up(index * width);
    return {left, 0, left + up(width), GetHeight()};
}

void TDIBmp::FrameWidthChanged(int width) {
    // A count stays right at any scale, a width doesn't. It must not become 0, which would no
    // longer mean a width.
    if (FILCount < 0) FILCount = -std::max(width, 1);
}

void TDIBmp::DrawGlyphTo(TDIB& target, int x, int y, const TRect& source) const {
    // Blending needs alpha in the source and at least 24 bits in the target; anything else is
    // copied.
    if (DrawMode != dmAlphaBlend || GetBitCount() != 32 || target.GetBitCount() < 24)
        return CopyTo(target, x, y, source);
    if (target.GetBitCount() == 32) return BlendTo(target, x, y, source, 256);
    AlphaCopyTo(target, x, y, source, 255);
}

void TDIBmp::DrawGlyphToDC(HDC__* dc, int x, int y, const TRect& source) {
    if (DrawMode == dmAlphaBlend && GetBitCount() == 32)
        AlphaBlendToDC(dc, x, y, source, 255);
    else
        DrawToDC(dc, x, y, source);
}

// ---- Scratch bitmaps
struct TScratchItem {
    // Held by pointer, so that borrowers' addresses stay good while the list grows or shrinks.
    std::unique_ptr<TDIB> Bitmap;
    bool InUse, Doomed;
};
static std::vector<TScratchItem> pool;

// Who asks for a memory image can use either kind; who doesn't must not get one.
static bool Fits(const TScratchItem& item, bool memoryImage) {
    return !item.InUse && (memoryImage || !item.Bitmap->IsMemoryImage());
}

TDIB* AcquireScratchDIB(int width, int height, bool memoryImage) {
    width = std::max(width, 1);
    height = std::max(height, 1);
    const auto found = std::find_if(pool.begin(), pool.end(), [&](auto& item) { return Fits(item, memoryImage); });
    if (found == pool.end()) {
        pool.reserve(pool.size() + 1);
        pool.push_back({std::make_unique<TDIB>(width, height, 32, memoryImage), true, false});
        return pool.back().Bitmap.get();
    }
    TDIB& bitmap = *found->Bitmap;
    // Too small either way, it is remade in the size asked for: 200 by 50 becomes 100 by 80. A
    // larger one is lent as it is.
    if (bitmap.GetWidth() < width || bitmap.GetHeight() < height) bitmap.SetSize(width, height, 32);
    // Nothing of the last borrower may show.
    const TPoint origin = bitmap.GetOrigin();
    bitmap.MoveOrigin(-origin.X, -origin.Y);
    // The clip counts from the origin, so that is put back first.
    bitmap.SetClip({0, 0, width, height});
    bitmap.SetPixelMode(TPixelMode::Normal);
    bitmap.ResetDitherOrigin();
    bitmap.FStraightAlpha = true;
    bitmap.FNoise = 0;
    found->InUse = true;
    return &bitmap;
}

void ReleaseScratchDIB(TDIB* bitmap) {
    const auto found = std::find_if(pool.begin(), pool.end(), [&](auto& item) { return item.Bitmap.get() == bitmap; });
    // Null and bitmaps from elsewhere end here.
    if (found == pool.end()) return;
    found->InUse = false;
    // This deletes the bitmap, and the borrower's pointer is dead from now on.
    if (found->Doomed)
        pool.erase(found);
    else if (bitmap->IsMemoryImage())
        bitmap->Clear();  // large and cheap to make again
}

void FlushScratchDIBPool() {
    std::erase_if(pool, [](const TScratchItem& item) { return !item.InUse; });
    for (TScratchItem& item : pool) item.Doomed = true;
    if (pool.empty()) pool.shrink_to_fit();
}
