// From one bitmap to another, and onto device contexts.
#include <algorithm>
#include <cstring>

#include "graphics/DIB.h"

// ---- Plain copies
static void CopyRow(const uint8_t* src, int srcBytes, uint8_t* dst, int dstBytes, int width) {
    // memmove, since a bitmap that scrolls sideways copies a row over itself.
    if (srcBytes == dstBytes) return void(std::memmove(dst, src, size_t(width) * size_t(srcBytes)));
    for (int i = 0; i < width; ++i, src += srcBytes, dst += dstBytes) {
        std::memcpy(dst, src, 3);
        // From 24 to 32 bits a pixel becomes opaque; the other way its alpha is dropped.
        if (dstBytes == 4) dst[3] = 255;
    }
}

// Copies at the pixel level and converts between depths. From 24 bits up CopyRow does both; equal
// depths below that go to CopyBytesTo as indices. A target of fewer than 24 bits and another depth
// is left as it was.
void TDIB::CopyTo(TDIB& dest, int x, int y, TRect source) const {
    if (FBitCount < 24 || dest.FBitCount < 24) {
        if (FBitCount == dest.FBitCount) return CopyBytesTo(dest, x, y, source);
        // Few colours become many, but nobody needs the other way.
        if (dest.FBitCount < 24 || !ClipCopyRect(dest, x, y, source)) return;
        // Clipped first, so the temporary holds just what will arrive. Once it has the target's
        // depth, the second CopyTo takes the direct way below and the recursion ends.
        TDIB part;
        part.SetImage(NewImage(source.Width(), source.Height(), true));
        CopyBytesTo(part, 0, 0, source);
        part.SetBitCount(dest.FBitCount);
        return part.CopyTo(dest, x, y, part.GetBoundsRect());
    }
    if (!ClipCopyRect(dest, x, y, source) || !dest.BeginWrite()) return;
    const int height = source.Height();
    // A bitmap copied onto itself stays out of here, because the loop below can choose the order
    // of its rows.
    if (&dest != this && FBitCount == 32 && dest.FBitCount == 32)
        return CopyRows32(At(source.Left, source.Top), dest.At(x, y), source.Width(), height, FPitch, dest.FPitch);
    // Moving down by 2, row 0 would overwrite row 2 before that is read, so the last row goes
    // first. Moving up, the first row must.
    const bool upwards = &dest == this && y > source.Top;  // a bitmap that scrolls itself
    for (int i = 0; i < height; ++i) {
        const int row = upwards ? height - 1 - i : i;
        CopyRow(At(source.Left, source.Top + row), FBytesPerPixel, dest.At(x, y + row), dest.FBytesPerPixel,
                source.Width());
    }
}

void TDIB::CopyToBounds(TDIB& dest, int x, int y, int left, int top, int width, int height) const {
    CopyTo(dest, x, y, {left, top, left + width, top + height});
}

void TDIB::CopyBytesTo(TDIB& dest, int x, int y, TRect source) const {
    // Indices travel unchanged, without a look at either colour table. Pixels smaller than a byte
    // go one by one, since they may sit at different places in their bytes.
    if (FBitCount != dest.FBitCount || !ClipCopyRect(dest, x, y, source) || !dest.BeginWrite()) return;
    for (int row = 0; row < source.Height(); ++row)
        if (FBytesPerPixel > 0)
            std::memmove(dest.At(x, y + row), At(source.Left, source.Top + row),
                         size_t(source.Width()) * size_t(FBytesPerPixel));
        else
            for (int i = 0; i < source.Width(); ++i)
                dest.PutIndex(x + i, y + row, GetIndex(source.Left + i, source.Top + row));
}

// Turns the rectangle a quarter clockwise, with x, y as the top left corner of the result. For
// rect {0, 0, 3, 2} at 10, 20, top is 12 and left is -20: pixel 0, 0 lands on 11, 20 and pixel 2,
// 1 on 10, 22.
void RotateCopyDIBRect(const TDIB& source, const TRect& rect, TDIB& target, int x, int y) {
    if (source.FBitCount != 32 || target.FBitCount != 32) return;
    // What the target's clip leaves, turned back: its columns, from the right, are the source's rows.
    const int64_t top = int64_t(x) + rect.Bottom, left = int64_t(rect.Left) - y;
    const TRect &clip = target.FClipRect, bounds = source.DrawingBounds();
    // Row r lands on column top - 1 - r. With top 12 and a clip that ends at 11, the first row is
    // 1, as row 0 would land on column 11. The sums have 64 bits so that coordinates near the
    // limits of int don't wrap.
    const int64_t firstRow = std::max({int64_t(rect.Top), int64_t(bounds.Top), top - clip.Right});
    const int64_t lastRow = std::min({int64_t(rect.Bottom), int64_t(bounds.Bottom), top - clip.Left});
    const int64_t first = std::max({int64_t(rect.Left), int64_t(bounds.Left), left + clip.Top});
    const int64_t last = std::min({int64_t(rect.Right), int64_t(bounds.Right), left + clip.Bottom});
    if (firstRow >= lastRow || first >= last || !target.BeginWrite()) return;
    for (int64_t column = first; column < last; ++column)
        for (int64_t row = firstRow; row < lastRow; ++row)
            std::memcpy(target.At(int(top - 1 - row), int(column - left)), source.At(int(column), int(row)), 4);
}

// Pixels of 1 and 4 bits share their bytes. The origin counts in whole pixels, which FBits can't.
int TDIB::GetIndex(int x, int y) const {
    x += FOriginX;
    // The leftmost pixel has the highest bits. At 4 bits, x = 5 is in byte 2 with a shift of 0,
    // the low half. Depths over 8 would make perByte zero and divide by it.
    const int perByte = 8 / FBitCount, shift = 8 - FBitCount * (x % perByte + 1);
    return (FBits + y * FPitch)[x / perByte] >> shift & ((1 << FBitCount) - 1);
}
void TDIB::PutIndex(int x, int y, int index) {
    x += FOriginX;
    const int perByte = 8 / FBitCount, shift = 8 - FBitCount * (x % perByte + 1), mask = (1 << FBitCount) - 1;
    uint8_t& byte = (FBits + y * FPitch)[x / perByte];
    // The index must fit the depth, or it spills into the neighbours. At 4 bits, writing 3 at x =
    // 4 turns 0xAB into 0x3B.
    byte = uint8_t((byte & ~(mask << shift)) | index << shift);
}

// Repeats the pixels at the edges of Inner up to those of Outer.
void TDIB::ReplicateEdges(const TRect& inner, const TRect& outer) {
    // The sides come before the rows above and below: those copy a whole row of Outer's width, and
    // so fill the corners with Inner's corner pixels. Inner must not be empty and must lie within
    // Outer.
    for (int y = inner.Top; y < inner.Bottom; ++y) {
        for (int x = outer.Left; x < inner.Left; ++x) std::memcpy(At(x, y), At(inner.Left, y), size_t(FBytesPerPixel));
        for (int x = inner.Right; x < outer.Right; ++x)
            std::memcpy(At(x, y), At(inner.Right - 1, y), size_t(FBytesPerPixel));
    }
    const size_t length = size_t(outer.Width()) * size_t(FBytesPerPixel);
    for (int y = outer.Top; y < inner.Top; ++y) std::memcpy(At(outer.Left, y), At(outer.Left, inner.Top), length);
    for (int y = inner.Bottom; y < outer.Bottom; ++y)
        std::memcpy(At(outer.Left, y), At(outer.Left, inner.Bottom - 1), length);
}

void TDIB::CopyWithBorder(TDIB& dest, int x, int y, TRect source, const TRect& border, bool replicate) const {
    // A negative width is none.
    const auto edge = [](int64_t at) { return int(std::clamp<int64_t>(at, INT32_MIN, INT32_MAX)); };
    TRect outer = {edge(int64_t(x) - std::max(border.Left, 0)), edge(int64_t(y) - std::max(border.Top, 0)),
                   edge(int64_t(x) + source.Right - source.Left + std::max(border.Right, 0)),
                   edge(int64_t(y) + source.Bottom - source.Top + std::max(border.Bottom, 0))};
    if (dest.FBytesPerPixel < 3 || !dest.ClipRect(outer)) return;
    // CopyTo clips its own copies of the arguments, so it gets the unclipped ones.
    CopyTo(dest, x, y, source);
    TRect inner = source;
    // The same clipping again, now to learn which part was copied. If none of the picture is
    // visible, its border isn't drawn either.
    if (!ClipCopyRect(dest, x, y, inner) || !dest.BeginWrite()) return;
    inner = {x, y, x + inner.Width(), y + inner.Height()};
    if (replicate) return dest.ReplicateEdges(inner, outer);
    // Rows above and below the picture are cleared across, rows beside it in two pieces. Zero is
    // black, and transparent where there is alpha.
    for (int row = outer.Top; row < outer.Bottom; ++row) {
        const bool beside = row >= inner.Top && row < inner.Bottom;
        const auto clear = [&](int from, int to) {
            std::memset(dest.At(from, row), 0, size_t(to - from) * size_t(dest.FBytesPerPixel));
        };
        clear(outer.Left, beside ? inner.Left : outer.Right);
        if (beside) clear(inner.Right, outer.Right);
    }
}

// ---- Margins
void TDIB::Expand(int left, int top, int right, int bottom, int mode, TPixel color) {
    if (GetEmpty()) return;
    // Positive margins add pixels and negative ones cut them away; if nothing is left in one
    // direction, the bitmap is cleared.
    const int64_t width = int64_t(FWidth) + left + right, height = int64_t(FHeight) + top + bottom;
    if (width < 1 || height < 1) return Clear();
    if (width > INT32_MAX || height > INT32_MAX) throw EInvalidGraphic();
    TDIB next;
    next.SetImage(NewImage(int(width), int(height), IsMemoryImage()));
    // FillOutsideRect does nothing below 24 bits, so there the margins get index 0.
    if (FBitCount < 24) std::memset(next.FBits, 0, next.FImage->ImageSize());
    TRect source = DrawingBounds();
    // With width 10, left -3 and right 2, the source is columns 3 to 10, kept is 0 to 7 and the
    // new width 9.
    source = {source.Left + std::max(-left, 0), source.Top + std::max(-top, 0), source.Right - std::max(-right, 0),
              source.Bottom - std::max(-bottom, 0)};
    const TRect kept = {std::max(left, 0), std::max(top, 0), std::max(left, 0) + source.Width(),
                        std::max(top, 0) + source.Height()};
    // The new size can be positive with nothing kept: width 10, left -20 and right 30 give 20 new
    // columns. The empty rectangle then makes FillOutsideRect fill everything.
    const bool any = source.Width() > 0 && source.Height() > 0;
    if (any) CopyTo(next, kept.Left, kept.Top, source);
    if (any && mode == 1 && FBitCount == 32)
        next.ReplicateEdges(kept, next.GetBoundsRect());
    else
        next.FillOutsideRect(any ? kept : TRect(), color, 256);
    // Replaced last, so the old pixels can be read until here and survive an exception above.
    SetImage(std::move(next.FImage));
}

void TDIB::TrimEmptyBorders() {
    if (FBitCount != 32) return;
    FlushGDI();
    const TRect all = DrawingBounds();
    // Inside out, so that the first row with a set pixel replaces all four sides through min and
    // max.
    TRect full = {all.Right, all.Bottom, all.Left, all.Top};  // as yet, nothing
    for (int y = all.Top; y < all.Bottom; ++y) {
        const auto *row = reinterpret_cast<const uint32_t*>(At(all.Left, y)), *end = row + FWidth;
        const auto isSet = [](uint32_t pixel) { return pixel != 0; };
        const auto* first = std::find_if(row, end, isSet);
        if (first == end) continue;
        // The base of the reverse iterator is one past the last set pixel. For 0 0 7 7 0 the row
        // spans 2 to 4. A transparent pixel with colour left in it counts as set.
        const auto last = std::find_if(std::make_reverse_iterator(end), std::make_reverse_iterator(row), isSet).base();
        full = {std::min(full.Left, all.Left + int(first - row)), std::min(full.Top, y),
                std::max(full.Right, all.Left + int(last - row)), y + 1};
    }
    if (full.Left >= full.Right) {
        FTrimLeft += FWidth;
        FTrimTop += FHeight;
        return Clear();
    }
    if (full == all) return;
    // Added up, so that the offsets hold over repeated trims. The margins passed on are zero or
    // negative, hence nothing has to be filled.
    FTrimLeft += full.Left - all.Left;
    FTrimTop += full.Top - all.Top;
    Expand(all.Left - full.Left, all.Top - full.Top, full.Right - all.Right, full.Bottom - all.Bottom, 0, TPixel());
}

// ---- Device contexts
void TDIB::DrawToDC(HDC dc, int x, int y, TRect source) const {
    const TRect bounds = DrawingBounds();
    const int left = std::max(source.Left, bounds.Left), top = std::max(source.Top, bounds.Top);
    const int width = std::min(source.Right, bounds.Right) - left,
              height = std::min(source.Bottom, bounds.Bottom) - top;
    if (GetEmpty() || width <= 0 || height <= 0) return;
    if (!FImage) {  // the system can't take any pitch
        // The copy counts from its own corner, so the origin is added to the source. It gets the
        // unclipped rectangle and does the clipping and the shift of x and y itself.
        TDIB copy(*this, true);
        return copy.DrawToDC(
            dc, x, y,
            {source.Left + FOriginX, source.Top + FOriginY, source.Right + FOriginX, source.Bottom + FOriginY});
    }
    // What clipping took from the left and top moves the target too: a source from -5 with bounds
    // from 0 is drawn 5 further right.
    x += left - source.Left;
    y += top - source.Top;
    if (const HDC from = FImage->DC()) {
        BitBlt(dc, x, y, width, height, from, left + FOriginX, top + FOriginY, SRCCOPY);
        return;
    }
    // An image of only these rows: where a part of an image starts depends on which way up it is.
    std::array<uint32_t, 10 + 3 + 256> info;
    std::memcpy(info.data(), FImage->InfoBytes().data(), FImage->InfoBytes().size());
    auto* header = reinterpret_cast<BITMAPINFOHEADER*>(info.data());
    // A negative height means that the top row comes first in memory. Height and start describe
    // just the visible rows; the columns to the left are still there and are skipped by the source
    // x.
    header->biHeight = -height;
    header->biSizeImage = 0;
    SetDIBitsToDevice(dc, x, y, DWORD(width), DWORD(height), left + FOriginX, 0, 0, UINT(height),
                      FImage->Row(top + FOriginY), reinterpret_cast<BITMAPINFO*>(info.data()), DIB_RGB_COLORS);
}

void TDIB::DrawTo(HDC dc, const TRect& rect) const {
    const HPALETTE palette = GetPalette(), old = palette ? SelectPalette(dc, palette, TRUE) : nullptr;
    if (palette) RealizePalette(dc);
    FlushGDI();
    // Starts at the image's corner, which is at minus the origin. The rectangle limits what is
    // drawn and doesn't stretch it. GDI has been flushed before, as DrawToDC may read the bits
    // directly.
    DrawToDC(dc, rect.Left, rect.Top, {-FOriginX, -FOriginY, rect.Width() - FOriginX, rect.Height() - FOriginY});
    if (old) SelectPalette(dc, old, TRUE);
}
