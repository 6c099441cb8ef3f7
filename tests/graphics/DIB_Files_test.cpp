// What loading, saving and the clipboard do with pictures, whole ones and damaged ones.
#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <memory>
#include <random>

#include "formats/FileBytes.h"
#include "graphics/DIB.h"
#include "support/GuardedBytes.h"
#include "vcl/Clipbrd.h"

namespace {
// The caller owns the result. The colours are painted at 24 or 32 bits and then converted, so low
// depths hold what SetBitCount made of them. The largest values, 6 * 40 and 4 * 60, still fit into
// a byte. Rows of 7 pixels need padding at 24 bits: 21 bytes become 24.
TDIB* Pattern(int depth) {
    auto* const picture = new TDIB(7, 5, depth == 32 ? 32 : 24);
    for (int y = 0; y < 5; ++y)
        for (int x = 0; x < 7; ++x) picture->PutPixel(x, y, TPixel(x * 40, y * 60, 255 - x * 30, 100 + x * 10));
    picture->SetBitCount(depth);
    return picture;
}

// GetPixel compares colours, memcmp the raw bytes, which include the fourth byte of 32-bit pixels.
// The byte count is rounded down and leaves out the padding: 7 pixels of 4 bits compare 3 bytes,
// and of 1 bit none, so there GetPixel does the work alone.
void ExpectSame(const TDIB& a, const TDIB& b, int depth) {
    ASSERT_EQ(a.GetWidth(), b.GetWidth());
    ASSERT_EQ(a.GetHeight(), b.GetHeight());
    ASSERT_EQ(a.GetBitCount(), b.GetBitCount()) << depth;
    for (int y = 0; y < a.GetHeight(); ++y) {
        for (int x = 0; x < a.GetWidth(); ++x) ASSERT_EQ(a.GetPixel(x, y), b.GetPixel(x, y)) << depth;
        ASSERT_EQ(std::memcmp(a.ReadRow(y), b.ReadRow(y), size_t(a.GetWidth()) * size_t(depth) / 8), 0) << depth;
    }
}

// Picks a name but doesn't create the file; whatever stands there is deleted at the end of the
// scope. The process number keeps test processes apart. Within one process two objects with the
// same extension would share a name, so they mustn't overlap.
class TTemporaryFile {
public:
    explicit TTemporaryFile(const wchar_t* extension) {
        wchar_t folder[MAX_PATH];
        GetTempPathW(MAX_PATH, folder);
        Name = folder + (L"picture" + IntToStr(GetCurrentProcessId())) + extension;
    }
    ~TTemporaryFile() { _wremove(Name.c_str()); }
    String Name;
};
}  // namespace

TEST(PictureFiles, EveryDepthComesBackFromABmpStreamAsItWas) {
    for (const int depth : {1, 4, 8, 16, 24, 32}) {
        const std::unique_ptr<TDIB> picture(Pattern(depth));
        TMemoryStream stream;
        picture->SaveToStream(stream);
        // Saving leaves the position at the end, and loading starts from the current one.
        stream.SetPosition(0);
        TDIB loaded;
        loaded.LoadFromStream(stream);
        ExpectSame(*picture, loaded, depth);
    }
}

TEST(PictureFiles, ABitmapOnForeignMemoryIsSavedToo) {
    // Two rows upwards, with a gap between them.
    uint8_t memory[40];
    for (int i = 0; i < 40; ++i) memory[i] = uint8_t(i);
    // The top row starts at byte 20 and the negative stride puts the next one at byte 0. Each row
    // uses 9 bytes, so 11 lie unused between them.
    TDIB wrapped(memory + 20, 3, 2, -20, 24);
    TMemoryStream stream;
    wrapped.SaveToStream(stream);
    stream.SetPosition(0);
    TDIB loaded;
    loaded.LoadFromStream(stream);
    // Blue comes first in memory: the first pixel is bytes 20, 21, 22. The last pixel of the lower
    // row is bytes 6, 7, 8.
    EXPECT_EQ(loaded.GetPixel(0, 0), MakeColor(22, 21, 20));
    EXPECT_EQ(loaded.GetPixel(2, 1), MakeColor(8, 7, 6));
}

TEST(PictureFiles, PngKeepsColoursAndDensity) {
    // The capitals check that the kind of file is found whatever the case of its extension.
    const TTemporaryFile file(L".PNG");
    const std::unique_ptr<TDIB> picture(Pattern(32));
    // PNG stores density per metre, and 144 per inch is 5669.29, so the number comes back only if
    // it is rounded properly.
    picture->StoreDPI(144);
    picture->SaveToFile(file.Name);
    TDIB loaded;
    loaded.LoadFromFile(file.Name);
    // The fourth byte isn't kept, so only the colour of a pixel can be compared.
    EXPECT_EQ(loaded.GetBitCount(), 24);
    EXPECT_EQ(loaded.GetDPI(), 144);
    EXPECT_EQ(loaded.GetPixel(3, 4), picture->GetPixel(3, 4));
}

TEST(PictureFiles, AFailedLoadKeepsThePictureAndAFailedSaveTheFile) {
    const std::unique_ptr<TDIB> picture(Pattern(24));
    const TDIB before(*picture, true);
    EXPECT_THROW(picture->LoadFromFile(L"Z:\\nowhere\\missing.tga"), Exception);
    EXPECT_THROW(picture->LoadFromFile(L"Z:\\nowhere\\missing.gif"), EInvalidGraphic);
    for (const wchar_t* kind : {L".bmp", L".png", L".tga", L".jpg"}) {
        const TTemporaryFile file(kind);
        WriteFile(file.Name, TFileBytes().Text("this is no picture, whatever its name says"));
        EXPECT_THROW(picture->LoadFromFile(file.Name), EInvalidGraphic);
    }
    // None of the six failed loads above may have touched the picture.
    ExpectSame(*picture, before, 24);

    const TTemporaryFile file(L".png");
    picture->SaveToFile(file.Name);
    TDIB nothing;
    // Saving an empty picture must fail before the good file of the same name is replaced.
    EXPECT_THROW(nothing.SaveToFile(file.Name), EInvalidGraphic);
    TDIB still;
    still.LoadFromFile(file.Name);
    ExpectSame(still, before, 24);
}

TEST(PictureFiles, TgaOfUnsupportedKindsIsRefused) {
    // Writes an 18-byte header for a picture 3 wide and 2 high, followed by the given number of
    // zero bytes, and returns the depth that the loader chose.
    const auto load = [](int type, int depth, int colorMap, size_t bytes) {
        const TTemporaryFile file(L".tga");
        WriteFile(file.Name,
                  TFileBytes().Little<1>(0, colorMap, type).Zeros(9).Little<2>(3, 2).Little<1>(depth, 0).Zeros(bytes));
        TDIB picture;
        picture.LoadFromFile(file.Name);
        return picture.GetBitCount();
    };
    // Pixels of 15 bits take two bytes each, 3 * 2 * 2 = 12 in all, and are reported as 16.
    EXPECT_EQ(load(2, 15, 0, 12), 16);
    EXPECT_EQ(load(2, 8, 0, 6), 8);
    EXPECT_THROW(load(2, 8, 0, 5), EInvalidGraphic);  // cut off
    EXPECT_THROW(load(10, 24, 0, 100), EInvalidGraphic);
    EXPECT_THROW(load(2, 24, 1, 100), EInvalidGraphic);
    // Even at 40 bits the picture would need only 30 of the 100 bytes, so it is the depth that is
    // refused and not a lack of data.
    for (const int depth : {0, 1, 4, 17, 40}) EXPECT_THROW(load(2, depth, 0, 100), EInvalidGraphic) << depth;
}

TEST(PictureFiles, APictureWithoutAnyPixelIsNone) {
    // The old header ends after the depth, so there the compression value falls into the colour
    // table. The 5000 zeros are more than any of these sizes needs, which leaves the header as the
    // only reason to refuse.
    const auto load = [](int width, int height, int depth, bool oldStyle, int compression) {
        const TTemporaryFile file(L".bmp");
        TFileBytes bytes;
        bytes.Text("BM").Little<4>(0, 0, 0, oldStyle ? 12 : 40);
        oldStyle ? bytes.Little<2>(width, height) : bytes.Little<4>(width, height);
        WriteFile(file.Name, bytes.Little<2>(1, depth).Little<4>(compression).Zeros(5000));
        TDIB picture;
        picture.LoadFromFile(file.Name);
    };
    for (const bool oldStyle : {false, true}) {
        // The same bytes with a proper size and depth do load, with the pixel offset left at 0.
        EXPECT_NO_THROW(load(7, 5, 8, oldStyle, 0));
        for (const auto& [width, height, depth] : {std::tuple(0, 5, 8), {7, 0, 8}, {0, 0, 24}, {7, 5, 0}, {7, 5, 3}})
            for (const int compression : {0, 1})
                EXPECT_THROW(load(width, height, depth, oldStyle, compression), EInvalidGraphic)
                    << width << " x " << height << ", " << depth << " bits";
    }
}

// Each byte of a small file is damaged in turn, and the file is cut at each length. Pixels and input end where memory
// can't be touched.
TEST(PictureFiles, DamagedFilesNeitherCrashNorLoseTheOldPicture) {
    struct TCase {
        const char* Name;
        std::vector<uint8_t> Bytes;
        std::function<void(TDIB&, TStream&)> Load;
    };
    std::vector<TCase> cases;
    const std::unique_ptr<TDIB> picture(Pattern(24));
    for (const int depth : {4, 8, 16, 32}) {
        TMemoryStream bmp;
        std::unique_ptr<TDIB>(Pattern(depth))->SaveToStream(bmp);
        cases.push_back({"bmp", {bmp.Contents().begin(), bmp.Contents().end()}, [](TDIB& to, TStream& from) {
                             to.LoadFromStream(from);
                         }});
    }
    TMemoryStream png;
    picture->SaveToPNGStream(png);
    cases.push_back({"png", {png.Contents().begin(), png.Contents().end()}, [](TDIB& to, TStream& from) {
                         to.LoadFromPNGStream(from);
                     }});
    // Runs of one byte and of literals, a jump, and the end.
    cases.push_back({"runs",
                     TFileBytes()
                         .Text("BM")
                         .Little<4>(0, 0, 14 + 40 + 8)
                         .Little<4>(40, 7, 5)
                         .Little<2>(1, 8)
                         .Little<4>(1, 30, 0, 0, 2, 0, 0xFF0000, 0x00FF00)
                         .Little<1>(7, 1, 0, 0, 0, 3, 1, 0, 1, 0, 0, 2, 1, 1, 3, 1, 0, 0, 0, 1),
                     [](TDIB& to, TStream& from) { to.LoadFromStream(from); }});

    std::mt19937 random(1);
    // Set up after the samples are built, so that it covers the loads below. A read one byte too
    // far then faults and can't pass unnoticed.
    const GuardedAllocations guarded;
    for (const TCase& test : cases) {
        // Tells whether the bytes loaded. Each attempt starts with a fresh copy of the picture,
        // and after an exception that copy must still show it.
        const auto attempt = [&](std::span<const uint8_t> bytes) {
            TDIB target(*picture, true);
            TMemoryStream stream(bytes);
            try {
                test.Load(target, stream);
                const TDIB copy(target, true);  // reads every pixel
                return true;
            } catch (const Exception&) {
                EXPECT_EQ(target.GetWidth(), 7);
                EXPECT_EQ(target.GetPixel(3, 4), picture->GetPixel(3, 4));
                return false;
            }
        };
        EXPECT_TRUE(attempt(test.Bytes)) << test.Name;
        // The step grows with the file and keeps it to at most 100 cuts: 250 bytes are cut at
        // every third length.
        for (size_t length = 1; length < test.Bytes.size(); length += test.Bytes.size() / 100 + 1) {
            const bool loaded = attempt({test.Bytes.data(), length});
            // Rows and pixels may be left out of run-length data, so a shortened file can still be
            // a picture.
            if (std::string_view(test.Name) != "runs") {
                EXPECT_FALSE(loaded) << test.Name << " of " << length;
            }
        }
        for (size_t at = 0; at < std::min<size_t>(test.Bytes.size(), 150); ++at) {
            // A new copy for each position, so only one byte differs from the good file at a time.
            std::vector<uint8_t> damaged = test.Bytes;
            for (const int value : {0, 0x7F, 0xFF, int(random() & 255)}) {
                damaged[at] = uint8_t(value);
                // The result doesn't matter here, since a changed colour or pixel still loads. The
                // checks are inside attempt.
                attempt(damaged);
            }
        }
    }
}

// The system's loader would also take other kinds of files by this name, some of which are lists of drawing commands.
TEST(PictureFiles, OnlyAJpegIsGivenToTheSystemsLoader) {
    const TTemporaryFile file(L".jpg");
    TMemoryStream bmp;
    std::unique_ptr<TDIB>(Pattern(24))->SaveToStream(bmp);
    // The bitmap is whole and would load under its own extension, so only the mismatch between
    // name and content can be the reason to refuse it.
    bmp.SaveToFile(file.Name);
    TDIB picture;
    EXPECT_THROW(picture.LoadFromFile(file.Name), EInvalidGraphic);
}

// Another process takes the picture from the clipboard and puts it back upside down.
TEST(PictureClipboard, AnotherProcessGetsThePictureAndGivesOne) {
    // The test plays both parts. The variable is set only for the child process, and the call
    // returns 0 when it doesn't exist.
    const bool other = GetEnvironmentVariableW(L"HALVORIN_CLIPBOARD", nullptr, 0) != 0;
    const auto put = [](TDIB& picture) {
        const TOpenClipboard open;
        Clipboard().Adding();
        uint16_t format;
        void* data;
        picture.SaveToClipboardFormat(format, data);
        // Once this succeeds the system owns the data, so it isn't freed here.
        ASSERT_TRUE(SetClipboardData(format, data));
    };
    const auto take = [](TDIB& picture) {
        const TOpenClipboard open;
        // The handle belongs to the clipboard and may be used only while that is open, so the
        // picture is loaded before the scope ends.
        picture.LoadFromClipboardFormat(CF_DIB, GetClipboardData(CF_DIB));
    };
    const std::unique_ptr<TDIB> picture(Pattern(32));
    if (other) {
        TDIB received;
        take(received);
        ExpectSame(received, *picture, 32);
        // The changed pixel lets the parent tell the child's picture from its own, whose first
        // pixel is (0, 0, 255).
        received.PutPixel(0, 0, TPixel(1, 2, 3, 4));
        put(received);
        return;
    }
    put(*picture);
    wchar_t program[MAX_PATH];
    GetModuleFileNameW(nullptr, program, MAX_PATH);
    // Quoted because the path may contain spaces. The filter makes the child run only this suite.
    String command = String(L"\"") + program + L"\" --gtest_filter=PictureClipboard.* --gtest_brief=1";
    SetEnvironmentVariableW(L"HALVORIN_CLIPBOARD", L"1");
    STARTUPINFOW start = {};
    start.cb = sizeof start;
    PROCESS_INFORMATION process;
    // CreateProcessW may write into the command line, so it gets the string's own buffer. The
    // child inherits the variable set above.
    ASSERT_TRUE(CreateProcessW(program, command.data(), nullptr, nullptr, TRUE, 0, nullptr, nullptr, &start, &process));
    SetEnvironmentVariableW(L"HALVORIN_CLIPBOARD", nullptr);
    // If the child is still running after a minute, its exit code reads as STILL_ACTIVE, which
    // isn't 0, and the check below fails.
    WaitForSingleObject(process.hProcess, 60000);
    DWORD code = 1;
    GetExitCodeProcess(process.hProcess, &code);
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    EXPECT_EQ(code, 0u);
    TDIB received;
    take(received);
    EXPECT_EQ(received.GetPixel(0, 0), MakeColor(1, 2, 3));
    EXPECT_EQ(received.GetPixel(5, 4), picture->GetPixel(5, 4));
}
