#include "vcl/SysUtils.h"

#include <gtest/gtest.h>

#include <new>
#include <vector>

#include <limits>

TEST(Errors, ALackOfMemoryIsAnExceptionLikeAnyOther) {
    EXPECT_THROW(std::vector<char>(size_t(1) << 61), EOutOfMemory);
    EXPECT_EQ(new (std::nothrow) char[size_t(1) << 61], nullptr);
}

TEST(SysUtils, NumbersAreWrittenWithAPointAndFifteenDigits) {
    const struct {
        double Value;
        const wchar_t* Text;
    } cases[] = {{0, L"0"},
                 {-0.0, L"0"},
                 {1.5, L"1.5"},
                 {100, L"100"},
                 {0.1 + 0.2, L"0.3"},
                 {1e15, L"1E15"},
                 {123456789012345, L"123456789012345"},
                 {1e-5, L"0.00001"},
                 {1.25e-6, L"1.25E-6"},
                 {-2.0 / 3, L"-0.666666666666667"}};
    for (const auto& c : cases) EXPECT_EQ(FloatToStr(c.Value), c.Text);
    EXPECT_EQ(FloatToStrF(-0.001, 2), L"0.00");
    EXPECT_EQ(FloatToStrF(1234.5678, 1), L"1234.6");
}

TEST(SysUtils, OnlyPlainFiniteNumbersAreRead) {
    double value = 7;
    for (const wchar_t* text : {L"", L" ", L"inf", L"nan", L"1,234.5", L"1.5x", L"+-1", L"0x10", L"1e999", L"1 2",
                                L"2 5000", L"2.5 100", L"1024 768", L"- 100"})
        EXPECT_FALSE(TryStrToFloat(text, value)) << StringToUtf8(text);
    EXPECT_EQ(value, 7);
    EXPECT_TRUE(TryStrToFloat(L" +1.5e1 ", value));
    EXPECT_EQ(value, 15);
    EXPECT_TRUE(TryStrToFloat(L"2,5", value));
    EXPECT_EQ(value, 2.5);
    for (const wchar_t* text : {L"44 100,5", L"44\u00A0100.5", L"44\u202F100.5"})  // as other programs write it
        EXPECT_EQ(StrToFloatDef(text, 0), 44100.5) << StringToUtf8(text);
    EXPECT_EQ(StrToFloatDef(L"-2 147 483 648", 0), INT32_MIN);
    EXPECT_EQ(StrToIntDef(L"4294967296", -1), -1);
    EXPECT_EQ(StrToIntDef(L" 42 ", -1), 42);
}

TEST(SysUtils, ThousandsArePartedWhereFractionsMakeNoSense) {
    const struct {
        const wchar_t* Text;
        double Usual, Value;
    } cases[] = {{L"1,500", 2000, 1500}, {L"1.500 ", 2000, 1500}, {L"1,5", 2000, 1.5},  {L"1,500", 40, 1.5},
                 {L"2,273", 2.5, 2.273}, {L"0,500", 2000, 0.5},   {L"1500", 9e9, 1500}, {L"1234,567", 9e9, 1234.567},
                 {L"-1,500", 2000, 0},   {L"", 2000, 0},          {L",500", 9e9, 0.5},  {L"10,000", 1000, 10000},
                 {L"1 500", 40, 1500}};
    for (const auto& c : cases) EXPECT_DOUBLE_EQ(StrToAmount(c.Text, c.Usual), c.Value) << StringToUtf8(c.Text);
}

TEST(SysUtils, RoundingGoesToEven) {
    EXPECT_EQ(Round(2.5), 2);
    EXPECT_EQ(Round(-2.5f), -2);
    EXPECT_EQ(Round(3.5), 4);
    EXPECT_EQ(Round64(1e12 + 0.5), 1000000000000);
}

TEST(SysUtils, FileNamesComeApart) {
    EXPECT_EQ(ExtractFilePath(L"C:\\a.b\\c.wav"), L"C:\\a.b\\");
    EXPECT_EQ(ExtractFileExt(L"C:\\a.b\\c"), L"");
    EXPECT_EQ(ChangeFileExt(L"C:\\a.b\\c", L".ogg"), L"C:\\a.b\\c.ogg");
    EXPECT_EQ(ChangeFileExt(L"c.tar.gz", L""), L"c.tar");
}

TEST(SysUtils, TextsSurviveTheirEncodings) {
    const String text = L"Gr\u00FC\u00DFe \U0001F3B5";
    EXPECT_EQ(Utf8ToString(StringToUtf8(text)), text);
    EXPECT_FALSE(IsValidUtf8("\xFCx"));
    EXPECT_TRUE(SameText(L"\u00C4b.WAV", L"\u00E4B.wav"));
    EXPECT_TRUE(EndsWithText(L"Foo_X64.dll", L"_x64.DLL"));
}
