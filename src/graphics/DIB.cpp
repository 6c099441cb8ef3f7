/*
 * Manages where a bitmap's pixels live: in a reference-counted image that several bitmaps may
 * share, or in memory the caller keeps. SetImage swaps the store and brings the derived fields,
 * canvas, renderer and clip rectangle into line with it. Writers call BeginWrite first, which
 * copies a shared store. FExposed marks pixels that a device context or renderer can change
 * without that call, and Assign then copies instead of sharing.
 */
#include "graphics/DIB.h"

#include <algorithm>
#include <cstring>

static int AtLeast1(int x) {
    return std::max(x, 1);
}

TDIB::TDIB() = default;

TDIB::TDIB(int width, int height, int bitCount, bool memoryImage) {
    SetImage(std::make_shared<TDIBSharedImage>(AtLeast1(width), AtLeast1(height), bitCount, PixelFormat555,
                                               TColorTable(), memoryImage));
}

TDIB::TDIB(const TDIB& source, bool copyPixels) : FStraightAlpha(source.FStraightAlpha), FDPI(source.FDPI) {
    if (source.GetEmpty()) return;
    if (copyPixels)
        SetImage(source.CopyOfImage(source.IsMemoryImage()));
    else
        SetImage(source.NewImage(source.FWidth, source.FHeight, source.IsMemoryImage()));
}

// Bits is the address of row 0, and row y lies y * pitch bytes further, so a negative pitch works
// for rows stored upwards.
TDIB::TDIB(void* bits, int width, int height, int64_t pitch, int bitCount)
    : FStraightAlpha(false),
      FMemoryBits(static_cast<uint8_t*>(bits)),
      FWidth(std::max(width, 0)),
      FHeight(std::max(height, 0)),
      FBitCount(bitCount),
      FBytesPerPixel(bitCount / 8),
      FPitch(pitch) {
    UpdateBits();
    ResetClipRect();
}

TDIB::~TDIB() {
    FreeRenderer();
    // The canvas lets go of the device context while FImage, destroyed after this body, still
    // holds it.
    if (FDIBCanvas) FDIBCanvas->SetHandle(nullptr);
}

// ---- Contents
void TDIB::Assign(const TDIB* source) {
    if (source == this) return Changed();
    if (!source || source->GetEmpty()) return Clear();
    // Pixels that something writes to unasked can't be shared: neither the source's nor what these become.
    const bool shareable = source->FImage && !source->FExposed && !FExposed;
    SetImage(shareable ? source->FImage : source->CopyOfImage(source->IsMemoryImage()));
    FDPI = source->FDPI;
    Changed();
}

void TDIB::Clear() {
    SetImage(nullptr);
    Changed();
}

void TDIB::Changed() {
    if (OnChange) OnChange(this);
}

TDIBPixelFormat TDIB::GetPixelFormat() const {
    // Without an image there is no stored format, so 16-bit memory of the caller counts as 555.
    return FImage ? FImage->PixelFormat : FBitCount == 16 ? PixelFormat555 : PixelFormat888;
}
const TColorTable& TDIB::GetColorTable() const {
    static constexpr TColorTable none = {};
    return FImage ? FImage->ColorTable() : none;
}

// ---- The store
TDIB::TImage TDIB::NewImage(int width, int height, bool memoryImage) const {
    return std::make_shared<TDIBSharedImage>(width, height, FBitCount, GetPixelFormat(), GetColorTable(), memoryImage);
}

TDIB::TImage TDIB::CopyOfImage(bool memoryImage) const {
    if (FImage) return std::make_shared<TDIBSharedImage>(*FImage, memoryImage);
    auto image =
        std::make_shared<TDIBSharedImage>(FWidth, FHeight, FBitCount, GetPixelFormat(), GetColorTable(), memoryImage);
    // Row by row, because the two pitches may differ. The byte count is rounded up: 10 pixels of 1
    // bit give (10 + 7) / 8 = 2 bytes.
    for (int y = 0; y < FHeight; ++y)
        std::memcpy(image->Row(y), FMemoryBits + y * FPitch, (size_t(FWidth) * size_t(FBitCount) + 7) / 8);
    return image;
}

void TDIB::SetImage(TImage image, bool samePicture) {
    if (image == FImage && !FMemoryBits) return;
    const TImage old = std::move(FImage);  // its device context goes after the canvas has left it
    FImage = std::move(image);
    FMemoryBits = nullptr;
    FExposed = false;
    FWidth = FImage ? FImage->Width : 0;
    FHeight = FImage ? FImage->Height : 0;
    FBitCount = FImage ? FImage->BitCount : 0;
    FBytesPerPixel = FBitCount / 8;
    FPitch = FImage ? FImage->Pitch : 0;
    UpdateBits();
    if (FDIBCanvas) FDIBCanvas->SetHandle(FImage ? FImage->DC() : nullptr);
    AttachRenderer();
    if (samePicture)
        SyncRendererClip();
    else
        ResetClipRect();
    // A canvas or renderer that already exists was just attached to the new pixels and can write
    // to them.
    FExposed = FRenderer || FDIBCanvas;
}

bool TDIB::BeginWrite() {
    if (GetEmpty()) return false;
    // The other bitmaps keep the old store. If two share it, the one written to first gets the
    // copy, and the other then writes in place. The caller's memory has no FImage and is written
    // directly.
    if (FImage && FImage.use_count() > 1) SetImage(CopyOfImage(FImage->MemoryImage), true);
    return true;
}

void TDIB::SetMemoryImage(bool value) {
    if (GetEmpty()) return;
    // The caller's memory is always copied into a store of its own, so later drawing no longer
    // reaches it. If the kind already fits, the pixels are still parted from other bitmaps.
    if (!FImage || FImage->MemoryImage != value)
        SetImage(CopyOfImage(value), true);
    else
        BeginWrite();
}

void TDIB::UpdateBits() {
    uint8_t* const first = FMemoryBits ? FMemoryBits : FImage ? FImage->Bits() : nullptr;
    // With origin (10, 2), 32 bits and a pitch of 400 this adds 2 * 400 + 10 * 4 = 840 bytes.
    // Below 8 bits FBytesPerPixel is 0, so the column adds nothing.
    FBits = first ? first + FOriginY * FPitch + int64_t(FOriginX) * FBytesPerPixel : nullptr;
}

// ---- GDI
HDC TDIB::GetDC() {
    EnsureDIBSection();
    // Set after EnsureDIBSection, as SetImage in there resets it.
    FExposed = true;
    return FImage ? FImage->DC() : nullptr;
}

TCanvas* TDIB::GetCanvas() {
    const HDC dc = GetDC();
    if (!FDIBCanvas) FDIBCanvas = std::make_unique<TCanvas>();
    FDIBCanvas->SetHandle(dc);
    return FDIBCanvas.get();
}

// ---- Pixels
void TDIB::FlushGDI() const {
    // GDI batches its drawing; without the flush, pixels could be accessed before it has finished.
    if (!IsMemoryImage()) GdiFlush();
}

uint8_t* TDIB::GetBits() {
    return GetScanLine(0);
}

uint8_t* TDIB::GetScanLine(int y) {
    // Has to precede the use of FBits, since it may replace the store.
    BeginWrite();
    FlushGDI();
    return FBits + y * FPitch;
}

TColor TDIB::GetPixel(int x, int y) const {
    // An empty bitmap always ends here, so FImage can be used below when there is no caller's
    // memory.
    if (x < 0 || y < 0 || x >= FWidth || y >= FHeight) return clNone;
    FlushGDI();
    const uint8_t* row = (FMemoryBits ? FMemoryBits : FImage->Bits()) + y * FPitch;
    const uint8_t* at = row + int64_t(x) * FBytesPerPixel;
    const auto indexed = [&](int index) { return ColorOf(TPixel(GetColorTable()[size_t(index)])); };
    switch (FBitCount) {
        case 1:
            // The leftmost pixel is the highest bit: x = 10 is in byte 1, shifted right by 5.
            return indexed(row[x / 8] >> (7 - x % 8) & 1);
        case 4:
            // Even columns are in the high half: x = 4 and x = 5 share byte 2, shifted by 4 and 0.
            return indexed(row[x / 2] >> (x % 2 ? 0 : 4) & 15);
        case 8:
            return indexed(*at);
        case 16: {
            int red, green, blue;
            UnpackRGB(GetPixelFormat(), uint32_t(at[0] | at[1] << 8), red, green, blue);
            return MakeColor(red, green, blue);
        }
        case 24:
        case 32:
            return MakeColor(at[2], at[1], at[0]);
        default:
            return 0;
    }
}
