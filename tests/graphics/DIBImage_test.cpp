// Reading bitmaps that other programs, or nobody sane, have written.
#include "graphics/DIBImage.h"

#include <gtest/gtest.h>

#include <random>

#include "graphics/DIBPalettes.h"
#include "support/GuardedBytes.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Appends each value low byte first, in exactly sizeof(T) bytes, so T must be spelled out at the
// call. Put<uint32_t> of 0x112233 writes 33 22 11 00.
template <class T>
void Put(Bytes& bytes, std::initializer_list<T> values) {
    for (const T value : values)
        for (size_t i = 0; i < sizeof(T); ++i) bytes.push_back(uint8_t(uint64_t(value) >> (8 * i)));
}
// Builds the ten 32-bit fields of the 40-byte header. The plane count 1 and the bit depth share
// one field, the depth in its upper half. A negative height goes in as two's complement, which
// marks rows stored from the top.
Bytes Header(int width, int height, int bitCount, uint32_t compression, uint32_t colorsUsed = 0) {
    Bytes bytes;
    Put<uint32_t>(bytes, {40, uint32_t(width), uint32_t(height), uint32_t(1 | bitCount << 16), compression, 0, 0, 0,
                          colorsUsed, 0});
    return bytes;
}
// With offset 0 the pixels follow directly after the header, masks and colours; any other value is
// where they start, counted from the header.
std::shared_ptr<TDIBSharedImage> Read(const Bytes& bytes, int64_t offset = 0) {
    TMemoryStream stream(bytes);
    return TDIBSharedImage::ReadDIB(stream, true, offset);
}

TEST(DIBImage, ReadsEveryKindOfBitmap) {
    // A row of one 24-bit pixel is padded to four bytes, so each 32-bit value below is a whole
    // row. The two files hold their rows in opposite order and must read as the same image, with
    // 0x445566 on top.
    Bytes rgb = Header(1, 2, 24, 0), topDown = Header(1, -2, 24, 0);
    Put<uint32_t>(rgb, {0x112233, 0x445566});
    Put<uint32_t>(topDown, {0x445566, 0x112233});
    for (const Bytes& bytes : {rgb, topDown}) {
        EXPECT_EQ(Read(bytes)->Row(0)[0], 0x66);
        EXPECT_EQ(Read(bytes)->Row(1)[2], 0x11);
    }
    // Red and blue the other way round, and ten bits each
    Bytes swapped = Header(1, 1, 32, 3), deep = Header(1, 1, 32, 3), high = Header(2, 1, 16, 3);
    // Three masks for red, green and blue, then one pixel. Red is the low byte 0x11 here and moves
    // to the third byte, while the top byte 0x80, which no mask covers, is kept.
    Put<uint32_t>(swapped, {0xFF, 0xFF00, 0xFF0000, 0x80332211});
    // Ten bits are scaled down to eight: red 1023 becomes 0xFF and green 512 becomes 0x80. The top
    // byte is left out of the comparison.
    Put<uint32_t>(deep, {1023u << 20, 1023u << 10, 1023, 1023u << 20 | 512u << 10});
    // Masks of 5, 6 and 5 bits are a format of their own, so both 16-bit pixels stay as they were.
    Put<uint32_t>(high, {0xF800, 0x7E0, 0x1F, 0x07E0F81F});
    EXPECT_EQ(*reinterpret_cast<uint32_t*>(Read(swapped)->Bits()), 0x80112233u);
    EXPECT_EQ(*reinterpret_cast<uint32_t*>(Read(deep)->Bits()) & 0xFFFFFF, 0xFF8000u);
    EXPECT_EQ(Read(high)->PixelFormat, (TDIBPixelFormat{5, 6, 5}));
    EXPECT_EQ(*reinterpret_cast<uint32_t*>(Read(high)->Bits()), 0x07E0F81Fu);
    // The old header has three bytes per colour
    Bytes old;
    // Width 2, height 1, one plane and one bit, each in 16 bits. Two colours of three bytes
    // follow, then one row padded to four bytes.
    Put<uint32_t>(old, {12, 2 | 1 << 16, 1 | 1 << 16});
    Put<uint8_t>(old, {1, 2, 3, 4, 5, 6, 0x40, 0, 0, 0});
    EXPECT_EQ(Read(old)->ColorTable()[1], 0x060504u);
    EXPECT_EQ(Read(old)->Bits()[0], 0x40);
    // Pixels behind a gap
    Bytes gap = Header(1, 1, 32, 0);
    // The 7 and 8 fill bytes 40 to 47, so the pixel starts at 48.
    Put<uint32_t>(gap, {7, 8, 0x01020304});
    EXPECT_EQ(*reinterpret_cast<uint32_t*>(Read(gap, 48)->Bits()), 0x01020304u);
    // An empty stream gives null and doesn't throw, unlike a header that breaks off.
    EXPECT_EQ(Read({}), nullptr);
}

TEST(DIBImage, ExpandsRuns) {
    Bytes runs = Header(6, 3, 8, 1, 1);
    Put<uint32_t>(runs, {0});
    // The bottom row: two 7s and three single ones. The middle one is left out, the top one is too long.
    Put<uint8_t>(runs, {2, 7, 0, 3, 1, 2, 3, 0, 0, 0, 0, 2, 1, 1, 200, 9, 0, 1});
    const auto image = Read(runs);
    EXPECT_EQ(Bytes(image->Row(2), image->Row(2) + 6), (Bytes{7, 7, 1, 2, 3, 0}));
    EXPECT_EQ(Bytes(image->Row(1), image->Row(1) + 6), Bytes(6));
    EXPECT_EQ(Bytes(image->Row(0), image->Row(0) + 6), (Bytes{0, 9, 9, 9, 9, 9}));
    Bytes nibbles = Header(5, 1, 4, 2, 1);
    Put<uint32_t>(nibbles, {0});
    // A run of three alternates the two nibbles, giving 1, 2, 1. The two pixels after it stay 0.
    Put<uint8_t>(nibbles, {3, 0x12, 0, 1});
    const auto small = Read(nibbles);
    EXPECT_EQ(Bytes(small->Bits(), small->Bits() + 3), (Bytes{0x12, 0x10, 0}));
}

TEST(DIBImage, RefusesWhatCantBe) {
    const auto with = [](Bytes bytes, size_t more) { return bytes.resize(bytes.size() + more), bytes; };
    const Bytes bad[] = {
        {40, 0},                                   // cut in its first field
        with(Header(4, 4, 32, 0), 63),             // one byte of the pixels missing
        with(Header(0, 4, 32, 0), 100),            // no width
        with(Header(4, INT32_MIN, 32, 0), 100),    //
        with(Header(-4, 4, 32, 0), 100),           //
        with(Header(0x40000001, 16, 32, 0), 100),  // 32-bit sizes overflow
        with(Header(INT32_MAX, INT32_MAX, 8, 1), 5000),
        with(Header(4, 4, 7, 0), 5000),              // no such depth
        with(Header(4, 4, 24, 1), 5000),             // runs of whole colours
        with(Header(16384, 16384, 8, 1, 1), 20),     // 256 MB of nothing
        with(Header(4, 4, 8, 0, 0xFFFFFFFF), 5000),  // too many colours
        with(Header(4, 4, 16, 3), 5000),             // masks of nothing
        with(Header(4, 4, 32, 4), 5000),             // a JPEG file inside
    };
    for (const Bytes& bytes : bad) EXPECT_THROW(Read(bytes), EInvalidGraphic) << &bytes - bad;
}

TEST(DIBImage, SurvivesDamage) {
    std::vector<Bytes> samples = {Header(9, 5, 8, 1, 2), Header(9, 5, 4, 2), Header(7, -3, 16, 3), Header(5, 4, 24, 0)};
    std::mt19937 random(5);
    // Two bytes in three are small, from 0 to 3, so that escapes and short runs turn up often in
    // the run-length samples. The fixed seed makes each run of the test the same.
    for (Bytes& bytes : samples)
        for (int i = 0; i < 300; ++i) bytes.push_back(uint8_t(random() % 3 ? random() % 4 : random()));
    const GuardedAllocations guarded;
    // Odd rounds damage only the 40 header bytes, even ones any byte. The loop's limit is drawn
    // anew at each check, so at most three bytes change.
    for (int round = 0; round < 400; ++round) {
        Bytes bytes = samples[size_t(round) % samples.size()];
        for (unsigned i = 0; i < random() % 4; ++i)
            bytes[random() % (round % 2 ? 40 : bytes.size())] = uint8_t(random());
        // About one round in four is also cut, possibly down to nothing.
        bytes.resize(random() % 4 ? bytes.size() : random() % bytes.size());
        try {
            // Either an image or an Exception will do; anything else that escapes fails the test.
            Read(bytes);
        } catch (const Exception&) {
        }
    }
}

TEST(DIBImage, SharesPalettesOfEqualColours) {
    const uint32_t colors[] = {1, 2, 3}, others[] = {1, 2, 4};
    HPALETTE a = AcquirePalette(colors), b = AcquirePalette(colors), c = AcquirePalette(others);
    const HPALETTE shared = a;
    EXPECT_EQ(a, b);
    EXPECT_NE(a, c);
    ReleasePalette(a);
    // The second reference still holds the palette. Only the last release deletes it, and then the
    // system no longer knows the handle.
    EXPECT_EQ(GetObjectType(shared), DWORD(OBJ_PAL));
    ReleasePalette(b);
    ReleasePalette(c);
    EXPECT_EQ(GetObjectType(shared), 0u);
}

}  // namespace
