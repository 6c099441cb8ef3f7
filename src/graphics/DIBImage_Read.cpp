// Reading the bitmaps of BMP files and of the clipboard. Nothing in them is trusted.
#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

#include "graphics/DIBImage.h"

namespace {

// A short read counts as damaged data, so callers need no check of their own.
void ReadExactly(TStream& stream, void* to, size_t count) {
    if (stream.Read(to, count) != count) throw EInvalidGraphic();
}

struct THeader {
    int64_t Width = 0, Height = 0;  // a negative height: the top row comes first
    int BitCount = 0;
    uint32_t Compression = BI_RGB, ColorsUsed = 0, Masks[3] = {};
    bool OldStyle = false;  // three bytes per colour
};

// The caller has already read the four bytes of size, so reading goes on behind them. The position
// still counts from the start of the header, as pixelOffset does.
THeader ReadHeader(TStream& stream, uint32_t size, int64_t& position) {
    THeader header;
    if (size == sizeof(BITMAPCOREHEADER)) {
        BITMAPCOREHEADER core;
        ReadExactly(stream, &core.bcWidth, sizeof core - 4);
        header.Width = core.bcWidth;
        header.Height = core.bcHeight;
        header.BitCount = core.bcBitCount;
        header.OldStyle = true;
        position = sizeof core;
        return header;
    }
    // The later versions add masks and colour profiles to the same fields.
    constexpr uint32_t sizes[] = {40, 52, 56, 108, 124};
    if (std::ranges::find(sizes, size) == std::end(sizes)) throw EInvalidGraphic();
    uint8_t bytes[124] = {};
    // The fields land at their usual offsets; the first four bytes stay zero, and biSize is not
    // used afterwards.
    ReadExactly(stream, bytes + 4, size - 4);
    position = size;
    BITMAPINFOHEADER info;
    std::memcpy(&info, bytes, sizeof info);
    header.Width = info.biWidth;
    header.Height = info.biHeight;
    header.BitCount = info.biBitCount;
    header.Compression = info.biCompression;
    header.ColorsUsed = info.biClrUsed;
    if (header.Compression == BI_BITFIELDS) {
        // A header of 40 bytes has its masks behind it, the longer ones have them inside at offset
        // 40. Reading them to bytes + 40 lets one copy serve both.
        if (size == sizeof info) {
            ReadExactly(stream, bytes + size, sizeof header.Masks);
            position += sizeof header.Masks;
        }
        std::memcpy(header.Masks, bytes + sizeof info, sizeof header.Masks);
    }
    return header;
}

// Depths are compared only with the compression. An uncompressed image of 2 bits passes here and
// is refused by PitchOf when the store is made.
void Check(const THeader& header) {
    const uint32_t compression = header.Compression;
    const bool fits = compression == BI_RGB || (compression == BI_RLE8 && header.BitCount == 8) ||
                      (compression == BI_RLE4 && header.BitCount == 4) ||
                      (compression == BI_BITFIELDS && (header.BitCount == 16 || header.BitCount == 32));
    const bool runsUpwards = header.Height > 0 || compression == BI_RGB || compression == BI_BITFIELDS;
    // INT32_MIN is refused because its absolute value does not fit into an int. The widest row
    // allowed, 0x3FFFFFF pixels of 32 bits, still has fewer than 2^31 bits.
    if (!fits || !runsUpwards || header.Height == 0 || header.Height <= INT32_MIN || header.Width <= 0 ||
        header.Width > 0x3FFFFFF)
        throw EInvalidGraphic();
    // Rearrange divides by the shifted mask, so a zero mask must not get that far.
    if (compression == BI_BITFIELDS && std::ranges::count(header.Masks, 0u)) throw EInvalidGraphic();
    // ReadColorTable writes this many entries into a table of 256.
    if (header.BitCount <= 8 && header.ColorsUsed > 256) throw EInvalidGraphic();
}

TColorTable ReadColorTable(TStream& stream, const THeader& header, int64_t& position) {
    TColorTable table = {};
    if (header.BitCount > 8) {  // a list of suggestions for poorer screens
        // The entries are read only to get past them, and at most 256 of them; a pixel offset can
        // skip the rest.
        for (uint32_t i = 0; i < std::min(header.ColorsUsed, 256u); ++i, position += 4) {
            uint32_t color;
            ReadExactly(stream, &color, sizeof color);
        }
        return table;
    }
    // Zero stands for the full table, 16 colours at 4 bits. A file may also bring more entries
    // than its depth can use; they are read to keep the position right, and the store uses the
    // first ColorCount.
    const uint32_t count = header.ColorsUsed ? header.ColorsUsed : 1u << header.BitCount;
    const size_t size = header.OldStyle ? 3 : 4;
    for (uint32_t i = 0; i < count; ++i, position += int64_t(size)) {
        ReadExactly(stream, &table[i], size);
        // The fourth byte of an entry is no part of the colour and may hold anything.
        table[i] &= 0xFFFFFF;
    }
    return table;
}

// Goes forward by reading, so the stream need not be able to seek. A target at or before the
// position, such as the default 0, does nothing.
void SkipTo(TStream& stream, int64_t& position, int64_t target) {
    uint8_t bytes[1024];
    while (position < target) {
        const size_t count = size_t(std::min<int64_t>(target - position, sizeof bytes));
        ReadExactly(stream, bytes, count);
        position += int64_t(count);
    }
}

// Run-length data, whose rows go upwards. Whatever it leaves out is colour 0; what lies outside of the image is lost.
class TRunDecoder {
public:
    TRunDecoder(const TDIBSharedImage& image, std::span<const uint8_t> data) : Image(image), Data(data) {}

    void Decode() {
        // A memory image starts undefined, and Put only adds bits at 4 bits per pixel, so both
        // need zeros here.
        std::memset(Image.Bits(), 0, Image.ImageSize());
        // Starts at the bottom row. The coordinates have 64 bits because data may move them far
        // outside of the image.
        for (int64_t x = 0, y = Image.Height - 1; Data.size() >= 2;) {
            const int count = Take(), value = Take();
            if (count > 0) {
                // At 4 bits the value holds two colours that take turns, the high one first: count
                // 5 with 0x12 gives 1, 2, 1, 2, 1.
                for (int i = 0; i < count; ++i) Put(x++, y, Image.BitCount == 8 ? value : value >> (i % 2 ? 0 : 4));
            } else if (value == 0) {
                x = 0;
                --y;
            } else if (value == 1) {
                return;
            } else if (value == 2) {
                if (Data.size() < 2) return;
                // A jump goes right and up, by one byte each.
                x += Take();
                y -= Take();
            } else {
                Literal(value, x, y);
            }
        }
    }

private:
    int Take() {
        const int byte = Data.front();
        Data = Data.subspan(1);
        return byte;
    }
    void Literal(int count, int64_t& x, int64_t y) {
        // Literal pixels are padded to an even number of bytes. Five pixels of 4 bits take 3 bytes
        // and one of padding, so 4 are consumed.
        const size_t bytes = Image.BitCount == 8 ? size_t(count) : size_t(count + 1) / 2;
        const auto pixels = Data.first(std::min(bytes, Data.size()));
        Data = Data.subspan(std::min(bytes + bytes % 2, Data.size()));
        for (size_t i = 0; i < size_t(count); ++i) {
            const size_t byte = Image.BitCount == 8 ? i : i / 2;
            // The data ended early; the pixels that are there have been drawn.
            if (byte >= pixels.size()) return;
            Put(x++, y, Image.BitCount == 8 ? pixels[byte] : pixels[byte] >> (i % 2 ? 0 : 4));
        }
    }
    void Put(int64_t x, int64_t y, int value) {
        // x only grows from 0 and y only falls from the last row, so the other two edges need no
        // test. For the same reason no pixel is written twice, and the OR below meets zeros.
        if (x >= Image.Width || y < 0) return;
        if (Image.BitCount == 8)
            Image.Row(int(y))[x] = uint8_t(value);
        else
            Image.Row(int(y))[x / 2] |= uint8_t((value & 15) << (x % 2 ? 0 : 4));
    }

    const TDIBSharedImage& Image;
    std::span<const uint8_t> Data;
};

void ReadRuns(TStream& stream, const TDIBSharedImage& image) {
    std::vector<uint8_t> data;
    // Stops at the end of the stream or soon after twice the size of the image, so that a long
    // stream cannot fill the memory. got starts at 1 just to enter the loop.
    for (size_t got = 1; got > 0 && data.size() < 2 * image.ImageSize() + 65536;) {
        const size_t before = data.size();
        data.resize(before + 65536);
        got = stream.Read(data.data() + before, 65536);
        data.resize(before + got);
    }
    if (data.empty()) throw EInvalidGraphic();
    TRunDecoder(image, data).Decode();
}

// Brings the channels from where the file has them to where a store has them.
void Rearrange(const TDIBSharedImage& image, const uint32_t masks[3]) {
    const uint32_t usual[] = {PackRGB(image.PixelFormat, 255, 0, 0), PackRGB(image.PixelFormat, 0, 255, 0),
                              PackRGB(image.PixelFormat, 0, 0, 255)};
    if (std::equal(masks, masks + 3, usual)) return;
    const auto channel = [](uint32_t pixel, uint32_t mask) {
        const int shift = std::countr_zero(mask);
        const uint64_t most = mask >> shift;
        // Scales to 0 to 255 with rounding: 16 of 31 gives (4080 + 15) / 31 = 132. A mask can have
        // up to 32 bits, so the product needs 64.
        return int((uint64_t((pixel & mask) >> shift) * 255 + most / 2) / most);
    };
    // At 32 bits, whatever the three masks leave over is taken as alpha. Masks of 10 bits each
    // leave the top two, where 3 becomes 255.
    const uint32_t alpha = image.BitCount == 32 ? ~(masks[0] | masks[1] | masks[2]) : 0;
    const size_t size = size_t(image.BitCount / 8);
    for (int y = 0; y < image.Height; ++y)
        for (uint8_t* at = image.Row(y); at < image.Row(y) + size * size_t(image.Width); at += size) {
            uint32_t pixel = 0;
            std::memcpy(&pixel, at, size);
            const uint32_t top = alpha ? uint32_t(channel(pixel, alpha)) << 24 : 0;
            pixel = top | PackRGB(image.PixelFormat, channel(pixel, masks[0]), channel(pixel, masks[1]),
                                  channel(pixel, masks[2]));
            std::memcpy(at, &pixel, size);
        }
}

}  // namespace

std::shared_ptr<TDIBSharedImage> TDIBSharedImage::ReadDIB(TStream& stream, bool memoryImage, int64_t pixelOffset) {
    uint32_t size = 0;
    const size_t got = stream.Read(&size, sizeof size);
    if (got == 0) return nullptr;
    // No bytes at all is a normal end, one to three are a damaged header.
    if (got < sizeof size) throw EInvalidGraphic();
    int64_t position = 0;
    const THeader header = ReadHeader(stream, size, position);
    Check(header);
    const TColorTable colors = ReadColorTable(stream, header, position);
    SkipTo(stream, position, pixelOffset);

    const bool runs = header.Compression == BI_RLE8 || header.Compression == BI_RLE4;
    const int height = int(std::abs(header.Height));
    const int64_t bytes = (header.Width * header.BitCount + 31) / 32 * 4 * height;
    // A few bytes could otherwise claim any amount of memory. Two bytes of a run stand for 255 pixels; what runs leave
    // out costs nothing, so that small pictures may be as empty as they like.
    constexpr int64_t smallPicture = 1 << 22;
    // Without runs the stream must still hold every byte of the pixels. This comes before the
    // store is made, so a false size costs no memory.
    const int64_t most = runs ? std::max(smallPicture, stream.Remaining() * 128) : stream.Remaining();
    if (bytes > most) throw EInvalidGraphic();
    TDIBPixelFormat format = PixelFormat555;
    // A green mask of six bits, such as 0x07E0, asks for 5-6-5. At other depths than 16 the store
    // ignores this format.
    if (header.Compression == BI_BITFIELDS && std::popcount(header.Masks[1]) > 5) format.GBits = 6;
    auto image =
        std::make_shared<TDIBSharedImage>(int(header.Width), height, header.BitCount, format, colors, memoryImage);
    if (runs)
        ReadRuns(stream, *image);
    else if (header.Height < 0)
        ReadExactly(stream, image->Bits(), image->ImageSize());
    else
        for (int y = height; y-- > 0;) ReadExactly(stream, image->Row(y), size_t(image->Pitch));
    // Has to wait for the pixels, which were read with the channels where the file had them.
    if (header.Compression == BI_BITFIELDS) Rearrange(*image, header.Masks);
    return image;
}
