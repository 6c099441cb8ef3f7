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

struct HDC__;  // Windows' own names behind HDC, HBITMAP and HPALETTE
struct HBITMAP__;
struct HPALETTE__;
struct tagBITMAPINFO;

class EInvalidGraphic : public Exception {
public:
    EInvalidGraphic() : Exception(L"DIB is invalid") {}
    using Exception::Exception;
};
class EOutOfResources : public Exception {
public:
    using Exception::Exception;
};

// Where red, green and blue lie in a pixel of 16, 24 or 32 bits.
struct TDIBPixelFormat {
    uint32_t RMask, GMask, BMask;
    int RBits, GBits, BBits;
    bool operator==(const TDIBPixelFormat&) const = default;
};
TDIBPixelFormat MakePixelFormat(int red, int green, int blue);  // bits per channel; blue lowest
// By the lengths of the masks; where they lie is up to the reader of the pixels.
TDIBPixelFormat PixelFormatFromMasks(uint32_t red, uint32_t green, uint32_t blue);
uint32_t PackRGB(const TDIBPixelFormat& format, int red, int green, int blue);
void UnpackRGB(const TDIBPixelFormat& format, uint32_t value, int& red, int& green, int& blue);

using TColorTable = std::array<uint32_t, 256>;  // 0x00RRGGBB

class TDIBSharedImage {
public:
    // Depth: 1, 4, 8, 16, 24 or 32 bits. The pixels of a DIB section start as zeros, those of a memory image undefined.
    // Raises EOutOfResources when there is no room and EInvalidGraphic for an impossible size or depth.
    TDIBSharedImage(int width, int height, int bitCount, const TDIBPixelFormat& format, const TColorTable& colors,
                    bool memoryImage);
    TDIBSharedImage(const TDIBSharedImage& source, bool memoryImage);  // a copy with its pixels
    TDIBSharedImage& operator=(const TDIBSharedImage&) = delete;
    ~TDIBSharedImage();

    // Reads a bitmap header, colour table and pixels: a BMP file behind its file header, or a clipboard block. Null
    // when the stream is at its end; EInvalidGraphic when the data is damaged or of an unknown kind.
    // PixelOffset: where the pixels start, counted from the bitmap header; 0 when they follow the colour table.
    static std::shared_ptr<TDIBSharedImage> ReadDIB(TStream& stream, bool memoryImage, int64_t pixelOffset = 0);

    const int Width, Height, BitCount, ColorCount;  // ColorCount: entries of the colour table; 0 above 8 bits
    const int Pitch;                                // bytes from one row to the next
    const bool MemoryImage;
    const TDIBPixelFormat PixelFormat;

    size_t ImageSize() const { return size_t(Pitch) * size_t(Height); }
    uint8_t* Bits() const { return FBits; }
    HDC__* DC() const { return FDC; }  // null for a memory image
    const TColorTable& ColorTable() const { return FColorTable; }
    void SetColorTable(const TColorTable& colors);
    HPALETTE__* GetPalette();  // null without a colour table. Belongs to the store

    // The header, masks and colour table as they stand in a BMP file.
    std::span<const uint8_t> InfoBytes() const { return {FInfo, size_t(FInfoSize)}; }
    const tagBITMAPINFO* BitmapInfo() const { return reinterpret_cast<const tagBITMAPINFO*>(FInfo); }

private:
    void AllocBits();
    void FreeBits();

    alignas(8) uint8_t FInfo[52 + 256 * 4] = {};
    int FInfoSize = 0;
    TColorTable FColorTable;
    bool PaletteModified = true;
    uint8_t* FBits = nullptr;
    HDC__* FDC = nullptr;
    HBITMAP__ *Section = nullptr, *OldBitmap = nullptr;
    HPALETTE__* Palette = nullptr;
};
