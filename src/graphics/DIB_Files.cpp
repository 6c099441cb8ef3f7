// Bitmap files, streams and the clipboard. A new picture is complete before the old one goes.
#include <algorithm>
#include <cstring>

#include "graphics/DIB.h"
#include "graphics/Jpeg.h"
#include "vcl/Clipbrd.h"

// ---- Files
void TDIB::LoadFromFile(const String& fileName) {
    // The extension alone decides, in upper or lower case; the contents aren't tried against other
    // formats.
    const String kind = LowerCase(ExtractFileExt(fileName));
    if (kind == L".bmp" || kind == L".dib") {
        TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
        LoadFromStream(file);
    } else if (kind == L".png") {
        LoadFromPNGFile(fileName);
    } else if (kind == L".tga") {
        LoadFromTGAFile(fileName);
    } else if (kind == L".jpg" || kind == L".jpeg") {
        // Decoded into an object of its own, so a file that fails to load leaves this bitmap as it
        // was.
        TTinyGifImage picture;
        picture.LoadFromFile(fileName);
        picture.AssignTo(*this);
    } else {
        throw EInvalidGraphic(L"Unknown picture file extension (" + kind + L")");
    }
}

// Names other than .png get the BMP format, whatever their extension says. Commit comes after the
// last write, so an exception on the way skips it.
void TDIB::SaveToFile(const String& fileName) {
    if (SameText(ExtractFileExt(fileName), L".png")) return SaveToPNGFile(fileName);
    TSafeFileStream file(fileName);
    SaveToStream(file);
    file.Commit();
}

// ---- BMP
#pragma pack(push, 1)
struct TBmpFileHeader {
    uint16_t Type;
    uint32_t FileSize;
    uint16_t Reserved[2];
    uint32_t PixelOffset;
};
#pragma pack(pop)
// Without the packing, FileSize would move to offset 4 and the struct grow to 16 bytes, while it
// is read and written as raw bytes.
static_assert(sizeof(TBmpFileHeader) == 14);
constexpr uint16_t bmpType = 0x4D42;  // "BM"

void TDIB::LoadFromStream(TStream& stream) {
    TBmpFileHeader header;
    const size_t got = stream.Read(&header, sizeof header);
    // An empty stream is no error and leaves the picture alone. It is also what SaveToStream
    // writes for an empty bitmap.
    if (got == 0) return;
    if (got < sizeof header || header.Type != bmpType || stream.Remaining() == 0) throw EInvalidGraphic();
    // The file counts the offset from its start, ReadData from the place after this header: 54
    // becomes 40.
    ReadData(stream, int64_t(header.PixelOffset) - int64_t(sizeof header));
}

// Reads a DIB without a file header, as the clipboard has it too. The image is read whole before
// SetImage, so an exception keeps the old one.
void TDIB::ReadData(TStream& stream, int64_t pixelOffset) {
    TImage image = TDIBSharedImage::ReadDIB(stream, IsMemoryImage(), std::max<int64_t>(pixelOffset, 0));
    if (!image) return;
    SetImage(std::move(image));
    Changed();
}

void TDIB::SaveToStream(TStream& stream) {
    if (GetEmpty()) return;
    if (!FImage) return TDIB(*this, true).SaveToStream(stream);  // the caller's memory may have rows of any length
    // For a header of 40 bytes without a colour table this is 14 + 40 = 54.
    const size_t pixelOffset = sizeof(TBmpFileHeader) + FImage->InfoBytes().size();
    stream.WriteValue(TBmpFileHeader{bmpType, uint32_t(pixelOffset + FImage->ImageSize()), {}, uint32_t(pixelOffset)});
    WriteData(stream);
}

void TDIB::WriteData(TStream& stream) {
    if (GetEmpty()) return;
    if (!FImage) return TDIB(*this, true).WriteData(stream);
    // Drawing that GDI still holds back must reach the bits before they are written.
    FlushGDI();
    stream.WriteBuffer(FImage->InfoBytes().data(), FImage->InfoBytes().size());
    stream.WriteBuffer(FImage->Bits(), FImage->ImageSize());
}

// ---- TGA: uncompressed true colour
void TDIB::LoadFromTGAFile(const String& fileName) {
    TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
    uint8_t header[18];
    if (file.Read(header, sizeof header) < sizeof header) throw EInvalidGraphic();
    const int idLength = header[0], colorMap = header[1], type = header[2], order = header[17];
    const int width = header[12] | header[13] << 8, height = header[14] | header[15] << 8;
    // Pixels of 15 bits are stored in 16, so the size of a row must be counted with 16.
    const int depth = header[16] == 15 ? 16 : header[16];
    constexpr int rightToLeft = 0x10, topDown = 0x20, trueColor = 2;
    if (type != trueColor || colorMap || (order & rightToLeft) || width == 0 || height == 0 || depth == 0 ||
        depth % 8 || depth > 32)
        throw EInvalidGraphic();
    // An identification of up to 255 bytes may stand between the header and the pixels.
    file.Seek(idLength, TSeekOrigin::Current);
    const size_t rowSize = size_t(width) * size_t(depth / 8);
    // Checked before the image is allocated, so that a short file with a large size in its header
    // fails early.
    if (file.Remaining() < int64_t(rowSize) * height) throw EInvalidGraphic();

    TColorTable greys;
    // Repeats the index in the three colour bytes: 0x80 becomes 0x808080.
    for (uint32_t i = 0; i < greys.size(); ++i) greys[i] = i * 0x010101;
    auto image = std::make_shared<TDIBSharedImage>(width, height, depth, PixelFormat555, greys, IsMemoryImage());
    // Row by row, because TGA rows aren't padded and DIB rows are: 3 pixels of 24 bits take 9
    // bytes here and 12 there. Unless the top-down bit is set, the file begins with the bottom
    // row.
    for (int row = 0; row < height; ++row)
        file.ReadBuffer(image->Row(order & topDown ? row : height - 1 - row), rowSize);
    SetImage(std::move(image));
    Changed();
}

// ---- Clipboard
namespace {
// A block of global memory as a stream; the block stays its owner's.
class TGlobalMemoryStream : public TStream {
public:
    // Size depends on Begin, so the members must stay declared in this order. If the lock fails,
    // the stream has size 0, and reads and writes move nothing.
    explicit TGlobalMemoryStream(HGLOBAL handle)
        : Handle(handle), Begin(static_cast<uint8_t*>(GlobalLock(handle))), Size(Begin ? GlobalSize(handle) : 0) {}
    ~TGlobalMemoryStream() override {
        if (Begin) GlobalUnlock(Handle);
    }
    size_t Read(void* buffer, size_t count) override {
        count = std::min(count, Size - Position);
        if (count) std::memcpy(buffer, Begin + Position, count);
        Position += count;
        return count;
    }
    size_t Write(const void* buffer, size_t count) override {
        // The block can't grow; a write beyond its end is cut short and returns the smaller count.
        count = std::min(count, Size - Position);
        if (count) std::memcpy(Begin + Position, buffer, count);
        Position += count;
        return count;
    }
    int64_t Seek(int64_t offset, TSeekOrigin origin) override {
        if (origin == TSeekOrigin::Current) offset += int64_t(Position);
        if (origin == TSeekOrigin::End) offset += int64_t(Size);
        Position = size_t(std::clamp<int64_t>(offset, 0, int64_t(Size)));
        return int64_t(Position);
    }
    int64_t GetSize() override { return int64_t(Size); }

private:
    const HGLOBAL Handle;
    uint8_t* const Begin;
    const size_t Size;
    size_t Position = 0;
};
}  // namespace

void TDIB::SaveToClipboardFormat(uint16_t& format, void*& data) {
    // There is no empty picture on the clipboard, so this throws where SaveToStream would just
    // write nothing.
    if (GetEmpty()) throw EInvalidGraphic();
    if (!FImage) return TDIB(*this, true).SaveToClipboardFormat(format, data);
    // The clipboard requires movable memory.
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, FImage->InfoBytes().size() + FImage->ImageSize());
    if (!block) throw EOutOfMemory();
    TGlobalMemoryStream stream(block);
    WriteData(stream);
    format = CF_DIB;
    // The block now belongs to the caller. The stream's destructor unlocks it on return and
    // doesn't free it.
    data = block;
}

void TDIB::LoadFromClipboardFormat(uint16_t format, void* data) {
    if (format != CF_DIB || !data) throw EInvalidGraphic();
    TGlobalMemoryStream stream(data);
    ReadData(stream);
}
