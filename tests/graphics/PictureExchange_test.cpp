// The part of picture_exchange.sh that runs here: reads the pictures in "theirs" and fills the folder "ours".
#include <gtest/gtest.h>

#include <cstdlib>

#include "core/FileTools.h"
#include "formats/FileBytes.h"
#include "graphics/DIB.h"

// How far a channel may be off: formats that lose something are unpacked in more than one way.
static int Tolerance(const std::string& name) {
    // The first match wins, so a JPEG with 16 in its name still gets 2. Endings are compared in
    // lower case. Names that match nothing must agree exactly.
    return name.ends_with("jpg") || name.ends_with("jpeg")    ? 2
           : name.find("16") != name.npos || name == "64.png" ? 1
                                                              : 0;
}

TEST(PictureExchange, PicturesOfAnotherProgramLoadWithTheSamePixels) {
    // Without an exchange folder there is nothing to compare with, so the test counts as skipped,
    // not as passed.
    if (ExchangeFolder().empty()) GTEST_SKIP();
    TStringList files;
    const String kinds[] = {L".BMP", L".PNG", L".TGA", L".JPG", L".JPEG"};
    ASSERT_TRUE(FindFiles(ExchangeFolder() + L"theirs\\", kinds, files, 0));
    // A fixed number, so that pictures missing from the folder are noticed. The ones that are
    // there still get compared.
    EXPECT_EQ(files.Count(), 26);
    for (int i = 0; i < files.Count(); ++i) {
        const std::string name = StringToUtf8(ExtractFileName(files[i]));
        TMemoryStream raw;
        // Next to each picture lies a file with its plain pixels, 4 bytes each from the top left,
        // in the byte order of TPixel with alpha last.
        raw.LoadFromFile(files[i] + L".raw");
        TDIB picture;
        // Has to be set before loading. By default colours are multiplied by their alpha while
        // loading, as the end of this test shows, and the raw files hold them unmultiplied.
        picture.FStraightAlpha = false;
        ASSERT_NO_THROW(picture.LoadFromFile(files[i])) << name;
        ASSERT_EQ(picture.GetWidth(), 37) << name;
        ASSERT_EQ(picture.GetHeight(), 21) << name;
        EXPECT_EQ(picture.GetDPI(), name == "32.png" ? 144 : 96) << name;
        EXPECT_TRUE(picture.IsMemoryImage());
        const uint8_t* expected = raw.Memory();
        int worst = 0;
        for (int y = 0; y < 21; ++y)
            for (int x = 0; x < 37; ++x, expected += 4) {
                const TPixel pixel = PixelOf(picture.GetPixel(x, y));
                for (int c = 0; c < 3; ++c) worst = std::max(worst, std::abs(pixel.Byte(c) - expected[c]));
                // GetPixel gives a colour without alpha, so the fourth byte is read from the row
                // itself. Other depths have none to compare.
                if (picture.GetBitCount() == 32)
                    worst = std::max(worst, std::abs(picture.ReadRow(y)[x * 4 + 3] - expected[3]));
            }
        EXPECT_LE(worst, Tolerance(name)) << name;
        if (picture.GetBitCount() == 32 && name.ends_with("png")) {
            TDIB premultiplied;
            premultiplied.LoadFromFile(files[i]);
            // 36 bytes are 9 pixels, so this is pixel (9, 9). A channel of 200 with an alpha of
            // 128 should load as 200 * 128 / 255 = 100.4, stored as 100.
            const uint8_t *plain = picture.ReadRow(9) + 36, *scaled = premultiplied.ReadRow(9) + 36;
            for (int c = 0; c < 3; ++c) EXPECT_NEAR(scaled[c], plain[c] * plain[3] / 255., 0.51) << name;
        }
    }
}

TEST(PictureExchange, PicturesForAnotherProgram) {
    if (ExchangeFolder().empty()) GTEST_SKIP();
    TDIB source(37, 21, 32);
    // Each channel follows its own rule, so swapped channels or a flipped picture can't pass
    // unnoticed. Alpha runs from 255 down to 219.
    for (int y = 0; y < 21; ++y)
        for (int x = 0; x < 37; ++x) source.PutPixel(x, y, TPixel(x * 6, y * 12, x * y, 255 - x));
    source.StoreDPI(192);
    // Writes the picture and, beside it, the colours the bitmap itself reports, which the other
    // side can compare with what it decodes.
    const auto save = [](TDIB& picture, const String& name) {
        const String file = ExchangeFolder() + L"ours\\" + name;
        picture.SaveToFile(file);
        TFileStream raw(file + L".raw", fmCreate);
        for (int y = 0; y < picture.GetHeight(); ++y)
            for (int x = 0; x < picture.GetWidth(); ++x) {
                const TColor color = picture.GetPixel(x, y);
                // The three low bytes of a colour are red, green and blue, in that order. Alpha
                // isn't written, so these files have 3 bytes for a pixel where those in "theirs"
                // have 4.
                raw.WriteBuffer(&color, 3);
            }
    };
    for (const int depth : {1, 4, 8, 16, 24, 32}) {
        // Each depth starts from a new copy of the source, so the losses of one conversion don't
        // carry over into the next.
        TDIB picture(source, true);
        picture.SetBitCount(depth);
        // 16 bits go out as BMP only, the other depths in both formats.
        if (depth != 16) save(picture, IntToStr(depth) + L".png");
        save(picture, IntToStr(depth) + L".bmp");
    }
}
