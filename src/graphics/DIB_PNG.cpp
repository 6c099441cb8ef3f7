// PNG files, through libpng.
#include <png.h>

#include <cmath>

#include "graphics/DIB.h"

namespace {
// Reads and writes PNG pictures between a stream and the bitmap's rows. Loading checks the header,
// sets up the conversions, and unpacks into a separate picture that replaces the bitmap's image
// only once the file has been read to its end; a failure before that leaves the old image in
// place. Saving writes 8-bit RGB without alpha, and pictures of fewer than 24 bits go through a
// converted copy. Errors leave libpng as exceptions, and the reader and writer objects free its
// structures on the way out.
constexpr double inchesPerMetre = 39.37007874015748;

// libpng must not return from its error routine; an exception passes through its frames, which hold nothing.
[[noreturn]] void RaisePngError(png_structp, png_const_charp text) {
    throw EInvalidGraphic(L"PNG: " + Utf8ToString(text));
}
// Without a routine of our own, libpng would print its warnings to stderr.
void IgnoreWarning(png_structp, png_const_charp) {}

void ReadBytes(png_structp png, png_bytep to, size_t count) {
    // libpng takes the buffer as filled when this returns, so a short read has to end in an error.
    if (static_cast<TStream*>(png_get_io_ptr(png))->Read(to, count) < count) png_error(png, "the file is cut off");
}
void WriteBytes(png_structp png, png_bytep from, size_t count) {
    static_cast<TStream*>(png_get_io_ptr(png))->WriteBuffer(from, count);
}
// Must exist although it does nothing: given null, libpng would use its own flush, which takes the
// stream for a FILE.
void FlushBytes(png_structp) {}

// Keeps a pointer to the stream, which must outlive the reader. Png has to be declared before
// Info, because members are initialised in that order and Info is made from Png.
struct TPngReader {
    explicit TPngReader(TStream& stream) {
        if (!Png || !Info) throw EOutOfMemory();
        png_set_read_fn(Png, &stream, ReadBytes);
    }
    TPngReader(const TPngReader&) = delete;
    TPngReader& operator=(const TPngReader&) = delete;
    ~TPngReader() { png_destroy_read_struct(&Png, &Info, nullptr); }

    png_structp Png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, RaisePngError, IgnoreWarning);
    png_infop Info = Png ? png_create_info_struct(Png) : nullptr;
};

// Destroying the writer doesn't finish the file; png_write_end has to be called before.
struct TPngWriter {
    explicit TPngWriter(TStream& stream) {
        if (!Png || !Info) throw EOutOfMemory();
        png_set_write_fn(Png, &stream, WriteBytes, FlushBytes);
    }
    TPngWriter(const TPngWriter&) = delete;
    TPngWriter& operator=(const TPngWriter&) = delete;
    ~TPngWriter() { png_destroy_write_struct(&Png, &Info); }

    png_structp Png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, RaisePngError, IgnoreWarning);
    png_infop Info = Png ? png_create_info_struct(Png) : nullptr;
};

// The colours of a picture with up to 8 bits for a pixel.
TColorTable ColorsOf(png_structp png, png_infop info, int bitDepth) {
    // Entries beyond the file's palette stay 0, which is black.
    TColorTable colors = {};
    png_colorp palette;
    int count;
    if (png_get_PLTE(png, info, &palette, &count)) {
        for (int i = 0; i < count; ++i)
            colors[size_t(i)] = TPixel(palette[i].red, palette[i].green, palette[i].blue, 0).Value;
    } else {
        // Spreads the grey levels over 0 to 255: with 4 bits last is 15, and level 7 becomes 119,
        // or 0x777777. Greys of 16 bits count as 8, since loading scales them down.
        const uint32_t last = (1u << std::min(bitDepth, 8)) - 1;
        for (uint32_t i = 0; i <= last; ++i) colors[i] = i * 255 / last * 0x010101;
    }
    return colors;
}
}  // namespace

void TDIB::LoadFromPNGFile(const String& fileName) {
    TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
    LoadFromPNGStream(file);
}

// Colours with an alpha of 8 bits become 32-bit pixels. Any other picture loses its alpha: to 24 bits, or to 8 when it
// is grey or has a palette.
void TDIB::LoadFromPNGStream(TStream& stream) {
    const TPngReader reader(stream);
    const png_structp png = reader.Png;
    const png_infop info = reader.Info;
    png_read_info(png, info);
    const uint32_t width = png_get_image_width(png, info), height = png_get_image_height(png, info);
    const int bitDepth = png_get_bit_depth(png, info), colorType = png_get_color_type(png, info);
    // What is left of the file can't unpack to more than this: no room for pictures that can't be there.
    constexpr uint64_t bestRatio = 1032;
    // The row size is still that of the file here. A picture of 10000 by 10000 pixels in 24 bits
    // unpacks to 300,000,000 bytes, so at least 290,697 must be left in the stream.
    if (uint64_t(png_get_rowbytes(png, info)) * height / bestRatio > uint64_t(stream.Remaining()))
        png_error(png, "the file is cut off");

    const bool withAlpha = colorType == PNG_COLOR_TYPE_RGB_ALPHA && bitDepth == 8;
    const bool colored = (colorType & PNG_COLOR_MASK_COLOR) && colorType != PNG_COLOR_TYPE_PALETTE;
    if (!withAlpha) png_set_strip_alpha(png);
    if (colored) png_set_bgr(png);
    png_set_scale_16(png);
    // Gives each pixel of 1, 2 or 4 bits a byte of its own, as the rows of an 8-bit picture need.
    png_set_packing(png);
    // Must come before png_read_update_info. An interlaced file takes seven passes, any other one.
    const int passes = png_set_interlace_handling(png);
    png_read_update_info(png, info);

    TDIB picture;
    picture.SetImage(std::make_shared<TDIBSharedImage>(int(width), int(height),
                                                       withAlpha ? 32
                                                       : colored ? 24
                                                                 : 8,
                                                       PixelFormat888,
                                                       colored ? TColorTable() : ColorsOf(png, info, bitDepth), true));
    // png_get_rowbytes now tells the converted size; a longer row would be written past the end of
    // the picture's own.
    if (png_get_rowbytes(png, info) > size_t(picture.FPitch)) throw EInvalidGraphic();
    // Each pass goes over the same rows again and fills in pixels that the earlier ones left open.
    for (int pass = 0; pass < passes; ++pass)
        for (int y = 0; y < picture.FHeight; ++y) png_read_row(png, picture.FImage->Row(y), nullptr);
    png_read_end(png, nullptr);
    // The setting of this bitmap decides, not that of the temporary picture.
    if (withAlpha && FStraightAlpha) picture.Premultiply(picture.GetBoundsRect());

    SetImage(picture.FImage);
    // 3780 pixels per metre give 96. Without a density in metres, libpng reports 0.
    StoreDPI(Round(png_get_x_pixels_per_meter(png, info) / inchesPerMetre));
    Changed();
}

void TDIB::SaveToPNGFile(const String& fileName, int options) {
    TSafeFileStream file(fileName);
    SaveToPNGStream(file, options);
    // Reached only when the whole picture has been written; an exception skips it.
    file.Commit();
}

void TDIB::SaveToPNGStream(TStream& stream, int options) {
    if (GetEmpty()) throw EInvalidGraphic();
    // The copy has 24 bits, so the second call goes straight on to writing.
    if (FBitCount < 24) {
        TDIB colored(*this, true);
        colored.StoreDPI(FDPI);
        colored.SetBitCount(24);
        return colored.SaveToPNGStream(stream, options);
    }
    // The rows are read straight from memory, so drawing that GDI still holds back has to arrive
    // first.
    FlushGDI();
    const TPngWriter writer(stream);
    const png_structp png = writer.Png;
    const png_infop info = writer.Info;
    png_set_IHDR(png, info, uint32_t(FWidth), uint32_t(FHeight), 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // 96 becomes 3780 pixels per metre, which loading turns back into 96.
    const uint32_t density = uint32_t(Round(FDPI * inchesPerMetre));
    png_set_pHYs(png, info, density, density, PNG_RESOLUTION_METER);
    // Level 0 stores the pixels without compressing them: quicker, but larger.
    if (options & 1) png_set_compression_level(png, 0);
    png_write_info(png, info);
    png_set_bgr(png);
    // Makes libpng skip the fourth byte of each pixel, which has no place in an RGB file.
    if (FBitCount == 32) png_set_filler(png, 0, PNG_FILLER_AFTER);
    // ReadRow counts from the origin, so the loop goes back by it in both directions to begin at
    // the first pixel in memory.
    for (int y = 0; y < FHeight; ++y) png_write_row(png, ReadRow(y - FOriginY) - int64_t(FOriginX) * FBytesPerPixel);
    png_write_end(png, info);
}
