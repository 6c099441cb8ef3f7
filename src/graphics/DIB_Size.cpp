// Sizes, depths and colour tables. Each change makes new pixels and installs them when they are complete.
#include <algorithm>
#include <cstring>

#include "graphics/DIB.h"

// The picture is lost unless size and depth stay as they are; the colour table and the kind of
// memory carry over. A size below 1 empties the bitmap.
void TDIB::SetSize(int width, int height, int bitCount) {
    if (width < 1 || height < 1) return Clear();
    // 16 bits keep the bitmap's own format; the others have only one.
    const TDIBPixelFormat format = bitCount != 16    ? PixelFormat888
                                   : FBitCount == 16 ? GetPixelFormat()
                                                     : PixelFormat555;
    // Nothing is cleared here, so callers that want a blank bitmap must fill it themselves.
    if (FImage && width == FWidth && height == FHeight && bitCount == FBitCount) return;
    SetImage(std::make_shared<TDIBSharedImage>(width, height, bitCount, format, GetColorTable(), IsMemoryImage()));
}

// Grows or cuts at the right and bottom edges, as the differences may be negative; new area gets
// TPixel(). An empty bitmap has nothing to keep and goes to SetSize, with 32 bits if it has no
// depth yet.
void TDIB::SetSizeKeep(int width, int height) {
    if (GetEmpty() || width < 1 || height < 1) return SetSize(width, height, FBitCount ? FBitCount : 32);
    if (width == FWidth && height == FHeight) return;
    Expand(0, 0, width - FWidth, height - FHeight, 0, TPixel());
}

// On an empty bitmap the other side becomes 1 and the depth 8, so that width and height can be set
// one after the other: 100, then 50, gives 100 by 50.
void TDIB::SetWidth(int width) {
    if (width <= 0) return Clear();
    SetSize(width, std::max(FHeight, 1), GetEmpty() ? 8 : FBitCount);
}

void TDIB::SetHeight(int height) {
    if (height <= 0) return Clear();
    SetSize(std::max(FWidth, 1), height, GetEmpty() ? 8 : FBitCount);
}

void TDIB::SetBitCount(int bitCount) {
    if (bitCount <= 0) return Clear();
    // A depth needs an image to belong to, so an empty bitmap gets a single pixel.
    if (GetEmpty()) return SetSize(1, 1, bitCount);
    if (bitCount != FBitCount) ConvertBitCount(bitCount);
}

void TDIB::SetColorTable(const TColorTable& colors) {
    if (!FImage) SetMemoryImage(true);
    // The table is part of the image, and changing it counts as writing. When BeginWrite refuses,
    // the old colours stay.
    if (BeginWrite()) FImage->SetColorTable(colors);
}

// Takes the palette over and deletes it; the caller must not use it afterwards. Entries that the
// palette lacks count as 0.
void TDIB::SetPalette(HPALETTE palette) {
    TColorTable colors = {};
    GetPaletteEntries(palette, 0, UINT(colors.size()), reinterpret_cast<PALETTEENTRY*>(colors.data()));
    DeleteObject(palette);
    // The top byte of a palette entry holds flags, not a colour, and is masked away before the
    // conversion.
    for (uint32_t& color : colors) color = PixelOf(color & 0xFFFFFF).Value;
    SetColorTable(colors);
}

HPALETTE TDIB::GetPalette() const {
    return FImage ? FImage->GetPalette() : nullptr;
}

// Anything below 96 counts as 96, for the old value as for the new; from 96 to 144 the factor is
// 1.5. Each change resamples the present pixels, so going up and down again doesn't bring the
// first picture back.
void TDIB::SetDPI(int dpi, int flags) {
    dpi = std::max(dpi, 96);
    if (dpi == FDPI) return;
    const double factor = double(dpi) / std::max(FDPI, 96);
    Rescale(factor, factor, flags);
    FDPI = dpi;
}

// ---- Depths
namespace {

// The pixels of one row, whatever their depth.
struct TRowReader {
    const uint8_t* Row;
    int BitCount;
    TDIBPixelFormat Format;
    // Only a reference: the table must outlive the reader.
    const TColorTable& Colors;

    uint32_t Value(int x) const {
        const uint8_t* at = Row + int64_t(x) * (BitCount / 8);
        switch (BitCount) {
            case 1:
                // The leftmost pixel is in the highest bit: x = 10 is in byte 1, shifted down by 7
                // - 2 = 5. With 4 bits the even pixel has the upper half.
                return Row[x / 8] >> (7 - x % 8) & 1;
            case 4:
                return Row[x / 2] >> (x % 2 ? 0 : 4) & 15;
            case 8:
                return *at;
            case 16:
                return uint32_t(at[0] | at[1] << 8);
            default:
                return uint32_t(at[0] | at[1] << 8 | at[2] << 16);
        }
    }
    // The result is opaque whatever the depth. Value leaves out the fourth byte of 32 bits, so
    // their alpha doesn't survive a conversion.
    TPixel Color(int x) const {
        const uint32_t value = Value(x);
        if (BitCount <= 8) return TPixel(Colors[value] | 0xFF000000);
        if (BitCount > 16) return TPixel(value | 0xFF000000);
        int red, green, blue;
        UnpackRGB(Format, value, red, green, blue);
        return TPixel(red, green, blue, 255);
    }
};

// From 8 bits up the low bytes of the value are stored, three of them for 24 bits. Below that
// several pixels share a byte, and the others in it are kept: with 4 bits x = 0 shifts by 4 and x
// = 1 by 0.
void WriteValue(uint8_t* row, int x, int bitCount, uint32_t value) {
    if (bitCount >= 8) {
        std::memcpy(row + int64_t(x) * (bitCount / 8), &value, size_t(bitCount / 8));
        return;
    }
    const int perByte = 8 / bitCount, shift = 8 - bitCount * (x % perByte + 1), mask = (1 << bitCount) - 1;
    uint8_t& byte = row[x / perByte];
    byte = uint8_t((byte & ~(mask << shift)) | int(value) << shift);
}

// A colour cube that covers all colours evenly: 1-2-1 bits for 16 colours, 3-3-2 for 256.
TColorTable EvenColors(int bitCount) {
    TColorTable table = {};
    // One bit has just black and white.
    if (bitCount == 1) return table[1] = 0xFFFFFF, table;
    const int red = bitCount == 4 ? 1 : 3, green = bitCount == 4 ? 2 : 3, blue = bitCount == 4 ? 1 : 2;
    // Spreads the levels from 0 to 255, so 2 bits give 0, 85, 170 and 255. The mask drops the bits
    // of the colours above, which callers leave in.
    const auto level = [](int value, int bits) { return (value & ((1 << bits) - 1)) * 255 / ((1 << bits) - 1); };
    // Index 224 of 256 has red 7, green 0 and blue 0, which makes full red.
    for (int i = 0; i < 1 << bitCount; ++i)
        table[size_t(i)] = TPixel(level(i >> (green + blue), red), level(i >> blue, green), level(i, blue), 0).Value;
    return table;
}

// The smallest sum of squared differences wins, and of equal ones the lowest index. An exact match
// ends the search.
uint32_t NearestColor(const TColorTable& colors, int count, TPixel color) {
    int best = INT32_MAX;
    uint32_t index = 0;
    for (int i = 0; i < count && best > 0; ++i) {
        const TPixel c(colors[size_t(i)]);
        const int r = c.Red() - color.Red(), g = c.Green() - color.Green(), b = c.Blue() - color.Blue();
        const int distance = r * r + g * g + b * b;
        if (distance < best) best = distance, index = uint32_t(i);
    }
    return index;
}

}  // namespace

void TDIB::ConvertBitCount(int bitCount) {
    FlushGDI();
    // Going up, say from 4 to 8 bits, the indexes and their table stay valid. Going down the table
    // would be too long, so an even one replaces it and each pixel looks for its nearest colour.
    const bool keepIndexes = bitCount <= 8 && FBitCount <= bitCount, newColors = bitCount <= 8 && !keepIndexes;
    const TDIBPixelFormat format = bitCount == 16 ? PixelFormat555 : PixelFormat888;
    const auto image = std::make_shared<TDIBSharedImage>(
        FWidth, FHeight, bitCount, format, newColors ? EvenColors(bitCount) : GetColorTable(), IsMemoryImage());
    // WriteValue merges small pixels into bytes that are already there, and the ends of rows may
    // be padding; both need a defined start.
    std::memset(image->Bits(), 0, image->ImageSize());
    // 0 can't match the first pixel, as colours read from a row have full alpha, so the index is
    // searched for before it is used.
    uint32_t lastColor = 0, lastIndex = 0;  // neighbours are often alike
    for (int y = 0; y < FHeight; ++y) {
        // FBits points at the drawing origin; the origin is taken off to count rows and columns
        // from the image's corner.
        const TRowReader from = {FBits + (y - FOriginY) * FPitch - int64_t(FOriginX) * FBytesPerPixel, FBitCount,
                                 GetPixelFormat(), GetColorTable()};
        for (int x = 0; x < FWidth; ++x) {
            uint32_t value;
            if (keepIndexes) {
                value = from.Value(x);
            } else {
                const TPixel c = from.Color(x);
                if (newColors) {
                    if (c.Value != lastColor)
                        lastColor = c.Value, lastIndex = NearestColor(image->ColorTable(), image->ColorCount, c);
                    value = lastIndex;
                } else {
                    value = bitCount == 16 ? PackRGB(format, c.Red(), c.Green(), c.Blue()) : c.Value;
                }
            }
            WriteValue(image->Row(y), x, bitCount, value);
        }
    }
    SetImage(image, true);
}
