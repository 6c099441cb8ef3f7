/*
 * Packs and unpacks pixels by the lengths of their channels, and makes, copies and frees the store
 * that holds a bitmap's header and pixels. The main constructor works out the pitch, fills in the
 * header and then gets plain memory or a DIB section; the copying one delegates to it and copies
 * the pixels afterwards. Info repeats the masks and colours in the layout that GDI and BMP files
 * expect, so a colour change has to update both. The palette is made only when GetPalette finds
 * the colours changed.
 */
#include "graphics/DIBImage.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>

#include "graphics/DIBPalettes.h"

// ---- Pixel formats
static int RunLength(uint32_t mask) {
    // Zero is tested first because a shift by 32 is undefined. 0xF800 moves down by 11 to 0x1F and
    // gives 5.
    return mask ? std::countr_one(mask >> std::countr_zero(mask)) : 0;
}
TDIBPixelFormat PixelFormatFromMasks(uint32_t red, uint32_t green, uint32_t blue) {
    return {RunLength(red), RunLength(green), RunLength(blue)};
}
uint32_t PackRGB(const TDIBPixelFormat& f, int red, int green, int blue) {
    const auto shorten = [](int value, int bits) { return uint32_t(value & 255) >> (8 - bits); };
    // Full red in 5-6-5 is 255 >> 3 = 31, moved up by 11 to 0xF800.
    return shorten(red, f.RBits) << (f.GBits + f.BBits) | shorten(green, f.GBits) << f.BBits | shorten(blue, f.BBits);
}
void UnpackRGB(const TDIBPixelFormat& f, uint32_t value, int& red, int& green, int& blue) {
    // The highest bits go into the lowest ones, too, so that full stays full.
    const auto take = [&](int bits) {
        // With 5 bits, 31 becomes 248, and 248 >> 5 adds 7 to make 255.
        const uint32_t high = (value & ((1u << bits) - 1)) << (8 - bits);
        value >>= bits;
        return int(high | high >> bits);
    };
    blue = take(f.BBits);
    green = take(f.GBits);
    red = take(f.RBits);
}

// ---- The store
static int PitchOf(int width, int height, int bitCount) {
    constexpr int depths[] = {1, 4, 8, 16, 24, 32};
    // Three pixels of 24 bits are 72 bits, which round up to three words or 12 bytes.
    const int64_t pitch = (int64_t(width) * bitCount + 31) / 32 * 4;
    // The division keeps pitch times height within an int, and is reached only with a positive
    // height.
    if (width < 1 || height < 1 || std::ranges::find(depths, bitCount) == std::end(depths) ||
        pitch > INT32_MAX / height)
        throw EInvalidGraphic();
    return int(pitch);
}

TDIBSharedImage::TDIBSharedImage(int width, int height, int bitCount, const TDIBPixelFormat& format,
                                 const TColorTable& colors, bool memoryImage)
    : Width(width),
      Height(height),
      BitCount(bitCount),
      ColorCount(bitCount <= 8 ? 1 << bitCount : 0),
      Pitch(PitchOf(width, height, bitCount)),
      MemoryImage(memoryImage),
      PixelFormat(bitCount == 16 ? format : PixelFormat888),
      FColorTable(colors) {
    BITMAPINFOHEADER& header = Info.Header;
    header.biSize = sizeof header;
    header.biWidth = width;
    // GDI takes a negative height as rows from the top down, which is how Row() counts them.
    header.biHeight = -height;
    header.biPlanes = 1;
    header.biBitCount = WORD(bitCount);
    header.biSizeImage = DWORD(ImageSize());
    if (bitCount == 16) {
        header.biCompression = BI_BITFIELDS;
        Info.Rest[0] = PackRGB(PixelFormat, 255, 0, 0);
        Info.Rest[1] = PackRGB(PixelFormat, 0, 255, 0);
        Info.Rest[2] = PackRGB(PixelFormat, 0, 0, 255);
    }
    // ColorCount is 0 at 16 bits, so the masks just written stay as they are.
    std::copy_n(FColorTable.begin(), ColorCount, Info.Rest);
    if (!memoryImage)
        MakeSection();
    else if (!(FBits = static_cast<uint8_t*>(::operator new(ImageSize(), std::nothrow))))
        throw EOutOfMemory();
}

TDIBSharedImage::TDIBSharedImage(const TDIBSharedImage& source, bool memoryImage)
    : TDIBSharedImage(source.Width, source.Height, source.BitCount, source.PixelFormat, source.FColorTable,
                      memoryImage) {
    // GDI may still hold drawing calls in its batch; they must reach the section before its pixels
    // are read.
    if (!source.MemoryImage) GdiFlush();
    std::memcpy(FBits, source.FBits, ImageSize());
}

TDIBSharedImage::~TDIBSharedImage() {
    FreeBits();
    ReleasePalette(Palette);
}

void TDIBSharedImage::MakeSection() {
    FDC = CreateCompatibleDC(nullptr);
    void* bits = nullptr;
    if (FDC) Section = CreateDIBSection(FDC, BitmapInfo(), DIB_RGB_COLORS, &bits, nullptr, 0);
    if (!Section) {
        // The destructor does not run when this constructor throws, so the DC has to be deleted
        // here.
        FreeBits();
        throw EOutOfResources(L"DIB cannot be made");
    }
    FBits = static_cast<uint8_t*>(bits);
    OldBitmap = SelectObject(FDC, Section);
}

void TDIBSharedImage::FreeBits() {
    if (MemoryImage) return ::operator delete(FBits);
    // A bitmap cannot be deleted while it is selected into a DC, so the old one goes back first.
    if (OldBitmap) SelectObject(FDC, OldBitmap);
    if (Section) DeleteObject(Section);
    if (FDC) DeleteDC(FDC);
}

void TDIBSharedImage::SetColorTable(const TColorTable& colors) {
    FColorTable = colors;
    PaletteModified = true;
    std::copy_n(FColorTable.begin(), ColorCount, Info.Rest);
    if (FDC && ColorCount) ::SetDIBColorTable(FDC, 0, UINT(ColorCount), reinterpret_cast<RGBQUAD*>(Info.Rest));
}

HPALETTE TDIBSharedImage::GetPalette() {
    if (ColorCount && PaletteModified) {
        ReleasePalette(Palette);
        Palette = AcquirePalette({FColorTable.data(), size_t(ColorCount)});
        PaletteModified = false;
    }
    return Palette;
}

std::span<const uint8_t> TDIBSharedImage::InfoBytes() const {
    const int words = BitCount == 16 ? 3 : ColorCount;
    return {reinterpret_cast<const uint8_t*>(&Info), sizeof Info.Header + size_t(words) * 4};
}
