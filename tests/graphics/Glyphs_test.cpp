// The symbol fonts, drawn as the user interface draws them.
#include <gtest/gtest.h>
#include <windows.h>

#include "core/SharedLibrary.h"
#include "glintory/FontCache.h"

// Loads the library and one font file, and holds both for as long as the object lives. If the
// function or the font isn't found, Font stays null, which has to be checked before Coverage, as
// that uses it without asking. The font path is relative, so the tests depend on the folder they
// are started in.
class Symbols {
public:
    explicit Symbols(const char* file) {
        Library = LoadLibraryW(L"Glintory_x64.dll");
        decltype(&FontCache_AcquireFont) acquire;
        if (!BindFunction(Library, acquire, "FontCache_AcquireFont")) return;
        TQFFontParams params;
        params.Filter = QFF_Sharper;
        params.Hinting = QFH_Internal;
        params.Options = QFO_Symbols;
        Font = acquire((std::string("Artwork\\Fonts\\") + file).c_str(), &params);
    }
    // A copy would release the same font and library a second time.
    Symbols(const Symbols&) = delete;
    Symbols& operator=(const Symbols&) = delete;
    ~Symbols() {
        // The font's code lives in the library, so the font has to go first. The other way round,
        // Release would jump into unloaded memory.
        if (Font) Font->Release();
        FreeLibrary(Library);
    }
    // The share of a 16 by 16 square that the symbol covers.
    double Coverage(wchar_t code) const {
        const wchar_t text[] = {code, 0};
        // Starts empty, so pixels the symbol doesn't reach add nothing to the sum.
        uint32_t pixels[16][16] = {};
        TQFRenderParams params;
        params.Pixels = pixels;
        params.Pitch = sizeof pixels[0];
        params.Width = params.Height = 16;
        params.Right = params.Bottom = 16;
        params.Text = text;
        params.Color = 0xFFFFFFFF;
        params.Alpha = 256;
        params.Flags = QFT_Center | QFT_VCenter | QFT_ShowAmpersand;
        Font->Render(&params);
        double sum = 0;
        for (const auto& row : pixels)
            for (const uint32_t pixel : row) sum += pixel >> 24;
        // 256 pixels with an alpha of at most 255 each, so the result lies between 0 for a blank
        // and 1 for a full square.
        return sum / (255 * 256);
    }
    IFontCacheFont* Font = nullptr;

private:
    HMODULE Library;
};

TEST(Glyphs, EverySymbolOfTheUserInterfaceIsThere) {
    const Symbols symbols("CvGlyphsEx.cvfont"), cursors("CvCursors.cvfont"), logos("CvLogos.cvfont");
    // Stops here if a font is missing, since the checks below would call through a null pointer.
    ASSERT_TRUE(symbols.Font && cursors.Font && logos.Font);
    const auto expect = [](const Symbols& font, wchar_t code) {
        // More than 2 percent, about 5 of the 256 pixels, so a blank or a mere speck fails.
        EXPECT_GT(font.Coverage(code), 0.02) << std::hex << int(code);
        EXPECT_LT(font.Coverage(code), 0.75) << std::hex << int(code);  // no box of a missing character
    };
    // These letters must be there under their own code and again from 0xF000 on: "a" is 0x61 and
    // 0xF061.
    for (const wchar_t code : std::wstring_view(L"abcdgijlmnopquvFHM")) {
        expect(symbols, code);
        expect(symbols, wchar_t(0xF000 + code));
    }
    for (const int code :
         {0x07, 0x10, 0x1C, 0x23, 0x2B, 0x5B, 0x7E, 0x88,  0x89,  0x8A,  0x8B,  0x8C,  0x9E,  0x9F,  0xA0, 0xA1, 0xA2,
          0xA3, 0xA4, 0xA5, 0xA6, 0xA7, 0xA8, 0xAA, 0xB0,  0xB2,  0xB3,  0xB4,  0xB6,  0xB8,  0xB9,  0xBD, 0xBE, 0xC2,
          0xC4, 0xC5, 0xC6, 0xC7, 0xC8, 0xC9, 0xCA, 0x10E, 0x111, 0x499, 0x49A, 0x49B, 0x49C, 0x4A6, 0x4A7})
        expect(symbols, wchar_t(0xF000 + code));
    // 130 codes without a gap, from 0xF400 to 0xF481.
    for (int code = 0; code <= 129; code++)  // the pictures of tracks
        expect(symbols, wchar_t(0xF400 + code));
    expect(symbols, 0xF4EF);
    for (const wchar_t code : std::wstring_view(L"ACDEFGHIJMNOPQRUVWZabcdlmnopqstuv"))
        EXPECT_GT(cursors.Coverage(code), 0) << char(code);  // most of an arrow lies below its tip
    expect(logos, 0xF019);
}
