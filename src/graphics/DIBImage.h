#pragma once
// The pixel store behind a TDIB: a Windows bitmap header with its colour table, and the pixels.
//
// The pixels are either plain memory (a memory image) or a DIB section in a memory device context, into which GDI can
// draw. Rows go from the top down, each padded to whole 32-bit words. Several TDIBs may share one store; who wants to
// write takes a copy first. A store never holds compressed pixels: reading expands them.
#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "vcl/Classes.h"
#include "vcl/Windows.h"

class EInvalidGraphic : public Exception {
public:
    EInvalidGraphic() : Exception(L"DIB is invalid") {}
    using Exception::Exception;
};
class EOutOfResources : public Exception {
public:
    using Exception::Exception;
};

// How long red, green and blue are in a pixel of 16, 24 or 32 bits. Blue is lowest, then green and red.
struct TDIBPixelFormat {
    int RBits = 8, GBits = 8, BBits = 8;
    bool operator==(const TDIBPixelFormat&) const = default;
};
constexpr TDIBPixelFormat PixelFormat888 = {8, 8, 8}, PixelFormat555 = {5, 5, 5};
// By the lengths of the masks: where they lie is up to whoever reads the pixels.
TDIBPixelFormat PixelFormatFromMasks(uint32_t red, uint32_t green, uint32_t blue);
uint32_t PackRGB(const TDIBPixelFormat& format, int red, int green, int blue);
void UnpackRGB(const TDIBPixelFormat& format, uint32_t value, int& red, int& green, int& blue);

using TColorTable = std::array<uint32_t, 256>;  // 0x00RRGGBB

class TDIBSharedImage {
public:
    // Depth: 1, 4, 8, 16, 24 or 32 bits; only 16 bits can have another format than 8-8-8. The pixels of a DIB section
    // start as zeros, those of a memory image undefined. Raises EInvalidGraphic for an impossible size or depth, and
    // EOutOfResources or EOutOfMemory when there is no room.
    TDIBSharedImage(int width, int height, int bitCount, const TDIBPixelFormat& format, const TColorTable& colors,
                    bool memoryImage);
    TDIBSharedImage(const TDIBSharedImage& source, bool memoryImage);  // a copy with its pixels
    TDIBSharedImage& operator=(const TDIBSharedImage&) = delete;
    ~TDIBSharedImage();

    // Reads a bitmap header, colour table and pixels: a BMP file behind its file header, or a clipboard block. Null
    // when the stream is at its end; EInvalidGraphic when the data is damaged or of an unknown kind.
    // PixelOffset: where the pixels start, counted from the bitmap header; 0 when they follow the colour table.
    static std::shared_ptr<TDIBSharedImage> ReadDIB(TStream& stream, bool memoryImage, int64_t pixelOffset = 0);

    const int Width, Height, BitCount;
    const int ColorCount;  // entries of the colour table; 0 above 8 bits
    const int Pitch;       // bytes from one row to the next
    const bool MemoryImage;
    const TDIBPixelFormat PixelFormat;

    size_t ImageSize() const { return size_t(Pitch) * size_t(Height); }
    uint8_t* Bits() const { return FBits; }
    uint8_t* Row(int y) const { return FBits + int64_t(y) * Pitch; }
    HDC DC() const { return FDC; }  // null for a memory image
    const TColorTable& ColorTable() const { return FColorTable; }
    void SetColorTable(const TColorTable& colors);
    HPALETTE GetPalette();  // null without a colour table. Belongs to the store

    // The header, masks and colour table as they stand in a BMP file.
    std::span<const uint8_t> InfoBytes() const;
    const BITMAPINFO* BitmapInfo() const { return reinterpret_cast<const BITMAPINFO*>(&Info); }

private:
    void MakeSection();
    void FreeBits();

    struct {
        BITMAPINFOHEADER Header;
        uint32_t Rest[3 + 256];  // masks of 16-bit pixels, then the colour table
    } Info = {};
    TColorTable FColorTable;
    bool PaletteModified = true;
    uint8_t* FBits = nullptr;
    HDC FDC = nullptr;
    HBITMAP Section = nullptr;
    HGDIOBJ OldBitmap = nullptr;
    HPALETTE Palette = nullptr;
};
