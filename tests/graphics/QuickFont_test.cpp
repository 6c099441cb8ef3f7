/*
 * Checks the library's text engine from the font table up to the finished pixels. Most tests use a
 * fixture that starts the library once for the suite, draws into a transparent bitmap and compares
 * the ink with the rectangle or the character positions that the font reports. Measuring and
 * drawing must agree, because layout relies on the measured numbers alone. The table of installed
 * fonts is tested with entries made up here, and the last suite measures text without starting the
 * library.
 */
#include "graphics/QuickFont.h"

#include <gtest/gtest.h>

#include <cmath>

#include "graphics/QuickFont_Util.h"
#include "vcl/Graphics.h"

namespace {

class Fonts : public testing::Test {
protected:
    static void SetUpTestSuite() { InitQuickFont(); }
    static void TearDownTestSuite() { DoneQuickFont(); }

    // A transparent bitmap and a text in it.
    static constexpr int Width = 400, Height = 120;
    // Each test gets a new fixture and so an empty bitmap, but drawings within one test add up
    // until the test clears them.
    std::vector<uint32_t> Pixels = std::vector<uint32_t>(Width * Height);
    // The rectangle is a copy that Render changes; what comes back is the measured one. An alpha
    // of 256 is opaque.
    TRectD Draw(TQuickFont& font, std::wstring_view text, TRectD rect, int32_t flags, int alpha = 256) {
        TQFRenderParams params;
        params.Pixels = Pixels.data();
        params.Pitch = Width * 4;
        params.Width = Width;
        params.Height = Height;
        params.Color = 0xFFFFFFFF;
        params.Alpha = alpha;
        font.Render(params, text, rect, flags);
        return rect;
    }
    TRect Inked() const {
        // Starts inside out, so that the first inked pixel sets all four sides. If there is none,
        // the box stays {400, 120, 0, 0}, which a test below relies on. Right and bottom are
        // exclusive.
        TRect box{Width, Height, 0, 0};
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x)
                if (Pixels[size_t(y * Width + x)])
                    box = {std::min(box.Left, x), std::min(box.Top, y), std::max(box.Right, x + 1),
                           std::max(box.Bottom, y + 1)};
        return box;
    }
    // A height of 0 keeps the one that the preset brings along.
    static TQuickFont Preset(const wchar_t* name, float height = 0) {
        TQuickFont font;
        font.SetName(name);
        if (height > 0) font.SetHeight(height);
        return font;
    }
};

}  // namespace

TEST(InstalledFonts, FamiliesAndStylesComeFromTheNamesInTheRegistry) {
    TFontArray table;
    // The name is split at the ampersand into families, and a trailing Bold or Italic becomes a
    // style, while Light stays in the family name. The two .fon files add no entry.
    AddFontEntries(table, L"Arial (TrueType)", L"arial.ttf");
    AddFontEntries(table, L"Arial Italic (TrueType)", L"ariali.ttf");
    AddFontEntries(table, L"Segoe UI Light (TrueType)", L"segoeuil.ttf");
    AddFontEntries(table, L"Batang & BatangChe (TrueType)", L"batang.TTC");
    AddFontEntries(table, L"Courier 10,12,15 (VGA res)", L"coure.fon");
    AddFontEntries(table, L"Modern (TrueType)", L"modern.fon");
    const TFontArray expected{{L"Arial", L"arial.ttf", 0},
                              {L"Arial", L"ariali.ttf", fsfItalic},
                              {L"Segoe UI Light", L"segoeuil.ttf", 0},
                              {L"Batang", L"batang.TTC", 0},
                              {L"BatangChe", L"batang.TTC", 0}};
    EXPECT_EQ(table, expected);

    // The result is 1 for a file of the very style, 2 for a substitute from the same family and 0
    // if there is no such family. The lookup minds the case of letters.
    const auto find = [&](const wchar_t* name, uint8_t style) {
        String file;
        uint8_t found;
        const int result = FindFontFile(table, name, style, file, found);
        return std::pair(result, file);
    };
    EXPECT_EQ(find(L"Arial", fsfBold), std::pair(2, String(L"ariali.ttf")));  // as far from plain as bold is
    AddFontEntries(table, L"Arial Bold (TrueType)", L"arialbd.ttf");
    EXPECT_EQ(find(L"Arial", fsfBold), std::pair(1, String(L"arialbd.ttf")));
    // With both styles wanted and no file that has both, the plain file is chosen, although a bold
    // and an italic one exist.
    EXPECT_EQ(find(L"Arial", fsfBold | fsfItalic), std::pair(2, String(L"arial.ttf")));
    EXPECT_EQ(find(L"arial", 0), std::pair(0, String()));
}

TEST_F(Fonts, ValuesStayInTheirRangeAndPresetsAreCopied) {
    TQuickFont font;
    int changes = 0;
    struct TCounter {
        int& Changes;
        void Count(TObject*) { ++Changes; }
    } counter{changes};
    font.OnChange = TMethod<void(TObject*)>::Bind<&TCounter::Count>(&counter);
    // 9 points at 96 pixels per inch are 9 * 96 / 72 = 12 pixels.
    font.SetSize(9);
    EXPECT_EQ(font.Height(), 12);
    font.SetHeight(-20);
    EXPECT_EQ(font.Height(), 20);
    // The same height again is no change, so the count stays at two: one for SetSize and one for
    // the first SetHeight.
    font.SetHeight(-20);
    EXPECT_EQ(changes, 2);
    font.SetHeight(0);
    EXPECT_EQ(font.Height(), 1);
    font.SetHeight(5000);
    EXPECT_EQ(font.Height(), 1000);

    // Presets are found whatever the case, and the font takes over the preset's own spelling and
    // height.
    font.SetName(L"p_normal");
    EXPECT_EQ(font.Name(), L"P_Normal");
    EXPECT_EQ(font.Height(), 11);
    EXPECT_FALSE(font.IsCustomFont());
    font.SetName(L"OpenSans-CondLight");
    EXPECT_TRUE(font.IsCustomFont());
    EXPECT_TRUE(FileExists(font.FileName())) << "only the folder that comes with the library has it";
    // The difference must be odd at each scale. The lowest bit tells that for negative numbers
    // too.
    for (float scale : {0.7f, 0.85f, 1.0f, 1.25f, 1.3f})
        EXPECT_EQ((font.GetBoxSize(scale) - Round(font.GetTextHeightF())) & 1, 1);
}

TEST_F(Fonts, FontsOfTheClassLibraryBecomeTheNearestPreset) {
    const auto assign = [](const wchar_t* name, int height, TFontStyles style) {
        TFont source;
        source.SetName(name);
        // A negative height in the VCL is that of the characters alone, without the internal
        // leading.
        source.SetHeight(height);
        source.SetStyle(style);
        auto font = std::make_unique<TQuickFont>();
        font->AssignVCLFont(source);
        return font;
    };
    EXPECT_EQ(assign(L"Tahoma", -11, {})->Name(), L"P_Normal");
    EXPECT_EQ(assign(L"Tahoma", -9, {fsBold})->Name(), L"P_SmallBold");
    EXPECT_EQ(assign(L"Arial", -12, {fsBold})->Name(), L"P_NormalBold");
    const auto segoe = assign(L"Segoe UI", -12, {});
    // Segoe UI has no preset of the same proportions here: 12 becomes 13, and the aspect of 0.96
    // makes the glyphs narrower in return.
    EXPECT_EQ(segoe->Height(), 13);
    EXPECT_EQ(segoe->Aspect(), 0.96f);
}

// The caret, labels that fit their text, and ellipses all rely on this.
TEST_F(Fonts, TheMeasuredShapeIsWhatGetsDrawn) {
    struct {
        const wchar_t *Font, *Text;
        float Height;
        double X;
        int32_t Flags;
    } const cases[] = {
        {L"P_Normal", L"Impulse length", 0, 20, 0},
        {L"P_Normal", L"fjord JAVA gypsy ~", 0, 20.4, QFT_VCenter},
        {L"P_SmallBold", L"Wet -12.5 dB", 0, 7, QFT_Right | QFT_Bottom},
        {L"P_LargeBold", L"\u00C5ngstr\u00F6m & Q", 22, 11, QFT_Center | QFT_VCenterGlyphs | QFT_ShowAmpersand},
        {L"P_DigitWheel", L"0123", 36, 11, QFT_Center},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << "font " << StringToUtf8(test.Font));
        std::fill(Pixels.begin(), Pixels.end(), 0);
        TQuickFont font = Preset(test.Font, test.Height);
        const TRectD ink = Draw(font, test.Text, {test.X, 10, 380, 100}, test.Flags | QFT_MeasureInk);
        const TRect drawn = Inked();
        // The measured ink has fractions, while the bitmap has whole pixels: ink that starts at
        // 20.4 already touches pixel 20. Rounding outwards must therefore give the drawn box
        // exactly.
        EXPECT_NEAR(drawn.Left, std::floor(ink.Left), 1e-9);
        EXPECT_NEAR(drawn.Top, std::floor(ink.Top), 1e-9);
        EXPECT_NEAR(drawn.Right, std::ceil(ink.Right), 1e-9);
        EXPECT_NEAR(drawn.Bottom, std::ceil(ink.Bottom), 1e-9);
    }
}

TEST_F(Fonts, ACaptionFitsIntoItsMeasuredWidth) {
    TQuickFont font = Preset(L"P_Normal");
    for (const wchar_t* text : {L"Open", L"Normalise to peak", L"f", L"WAV", L"48000 Hz, 24 bit"}) {
        int width, height;
        font.MeasureText(text, width, height);
        const auto right = [&](double room) {
            TRectD rect{0, 0, room, 20};
            font.TextRectF(text, nullptr, rect, QFT_EndEllipsis);
            return rect.Right;
        };
        // The same right edge as with ample room shows that no ellipsis was put in. MeasureText
        // returns whole pixels, and a width rounded down would fail here.
        EXPECT_EQ(right(width), right(1000)) << StringToUtf8(text);
        // Very short texts are left out, as an ellipsis needs some room itself.
        if (width > 20) {
            EXPECT_LE(right(width - 3), width - 3 + 0.2);
        }
        EXPECT_EQ(height, font.GetLineSpacing());
    }
}

// Another program makes this text from the same file 5346 pixels wide at ten times the size.
TEST_F(Fonts, TextsAreAsWideAsElsewhere) {
    TQuickFont font;
    font.SetName(L"OpenSans-Regular");
    font.SetHeight(48);
    TRectD rect{0, 0, 1e6, 100};
    // 22 characters and one more entry for the end of the text, whose Left is the total width:
    // 5346 / 10 = 534.6.
    TQFCharPos positions[23];
    font.TextRectF(L"Impulse length 1250 ms", positions, rect, 0);
    EXPECT_NEAR(positions[22].Left, 534.6, 0.5);
}

TEST_F(Fonts, WrappedLinesKeepWordsTogetherAndEveryCharacterHasItsPlace) {
    TQuickFont font = Preset(L"P_Normal");
    const String text = L"You record, load and edit the impulse\r\nresponse \U0001F600 inside\tthe plug-in\r";
    // One entry per wchar_t and one for the end; the emoji takes two. The -1 marks entries that
    // were never written, which then fail the comparisons of LineTop.
    std::vector<TQFCharPos> positions(text.size() + 1, {-1, -1, -1});
    TRectD rect{5, 3, 105, 1e6};
    const int lines = font.TextRectF(text, positions.data(), rect, QFT_WordWrap | QFT_ShowAmpersand);
    EXPECT_GE(lines, 4);
    EXPECT_LE(rect.Right, 105.2);
    const double spacing = font.GetLineSpacing();
    // The last \r opens a line that isn't counted, so the end of the text lies below all the
    // counted ones.
    EXPECT_EQ(positions.back().LineTop, 3 + lines * spacing);
    for (size_t i = 0; i < text.size(); ++i) {
        const TQFCharPos &here = positions[i], &next = positions[i + 1];
        EXPECT_LE(here.Left, here.Right);
        // The end entry was checked above, and the break after the last \r isn't in the list
        // below.
        if (i + 1 == text.size()) break;
        if (here.LineTop == next.LineTop) {
            EXPECT_NEAR(here.Right, next.Left, 0.001);
        } else {
            EXPECT_EQ(next.LineTop, here.LineTop + spacing);
            EXPECT_EQ(next.Left, 5);
            // A \r\n breaks once, after the \n, which is why \r is missing here.
            EXPECT_TRUE(wcschr(L" \n-\t", text[i])) << "broken after character " << i;
        }
    }

    // One long word is broken where it must be.
    TRectD narrow{0, 0, 30, 1e6};
    font.TextRectF(L"Normalisation", nullptr, narrow, QFT_WordWrap);
    EXPECT_LE(narrow.Right, 30.2);
}

TEST_F(Fonts, WhatIsNotThereDrawsNothingAndDoesNoHarm) {
    TQuickFont symbols;
    symbols.SetOptions(QFO_Symbols);
    symbols.SetFile(L"NoSuchFont.cvfont");
    const TRectD empty = Draw(symbols, L"Z", {10, 10, 50, 50}, QFT_MeasureInk | QFT_ShowAmpersand);
    EXPECT_EQ(empty.Width(), 0);

    TQuickFont font = Preset(L"P_Normal");
    Draw(font, L"", {10, 10, 50, 50}, QFT_Center | QFT_VCenterGlyphs | QFT_EndEllipsis | QFT_MeasureInk);
    Draw(font, L"Text", {10, 10, 50, 50}, QFT_NoDraw);
    Draw(font, L"Text", {10, 10, 50, 50}, 0, 0);
    Draw(font, L"Text", {1e300, -1e300, 50, 50}, 0);
    Draw(font, L"Text", {NAN, 10, 50, 50}, 0);
    Draw(font, L"Text", {NAN, NAN, NAN, NAN}, QFT_Center | QFT_VCenter | QFT_EndEllipsis | QFT_WordWrap);
    // Nothing was cleared since the start, so this one check covers all the drawings above. The
    // next two may leave ink and have to come after it.
    EXPECT_EQ(Inked(), (TRect{Width, Height, 0, 0}));
    Draw(font, L"Partly visible", {-30, -6, 50, 50}, 0);
    Draw(font, L"Partly visible", {Width - 20, Height - 8, Width, Height}, QFT_EndEllipsis);
}

TEST_F(Fonts, ColoursAndOpacityChangeInsideAText) {
    const auto colors = [&](std::wstring_view text, int32_t flags) {
        std::fill(Pixels.begin(), Pixels.end(), 0);
        TQuickFont font = Preset(L"P_LargeBold", 40);
        Draw(font, text, {0, 0, 400, 100}, flags);
        uint32_t strongest = 0;
        // Alpha is the top byte, so the most opaque pixel wins. At a height of 40 the stem of the
        // l covers some pixels fully, and these show the pure text colour.
        for (uint32_t pixel : Pixels) strongest = std::max(strongest, pixel);
        return strongest;
    };
    EXPECT_EQ(colors(L"l", 0), 0xFFFFFFFF);
    // The character before the l is a command that changes the colour and draws nothing. With a
    // halo the strongest pixel stays white.
    EXPECT_EQ(colors(L"\xE409l", 0), 0xFF9FF146);
    EXPECT_EQ(colors(L"\xE409l", QFT_Halo), 0xFFFFFFFF);
    // The low byte of the command is the opacity: 0x80 arrives as the alpha of the strongest
    // pixel.
    EXPECT_NEAR(colors(L"\xE580l", 0) >> 24, 0x80, 1);

    // Only the two colour commands are stripped; the opacity command stays.
    String text = L"a\xE409\xE5A0\xE401";
    StripGlyphChars(text);
    EXPECT_EQ(text, L"a\xE5A0");
}

TEST(FontsWithoutLibrary, TextsAreMeasuredByEstimate) {
    TQuickFont font;
    int width, height;
    font.MeasureText(L"Impulse", width, height);
    EXPECT_GT(width, 30);
    EXPECT_GT(height, 10);
    // Three characters and the end of the text.
    TQFCharPos positions[4];
    TRectD rect{2, 3, 100, 100};
    font.TextRectF(L"abc", positions, rect, 0);
    EXPECT_EQ(positions[3].Left, rect.Right);
    EXPECT_GT(font.GetLineSpacing(), 0);
}
