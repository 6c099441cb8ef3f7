#include "vcl/StringList.h"

#include <gtest/gtest.h>

TEST(StringLists, SurviveTheirCommaText) {
    TStringList list, back;
    for (const wchar_t* text : {L"plain", L"two words", L"a,b", L"say \"no\"", L""}) list.Add(text);
    EXPECT_EQ(list.GetCommaText(), L"plain,\"two words\",\"a,b\",\"say \"\"no\"\"\",\"\"");
    back.SetCommaText(list.GetCommaText());
    EXPECT_EQ(back.GetText(), list.GetText());
    back.SetCommaText(L" a b , c,");
    EXPECT_EQ(back.GetCommaText(), L"a,b,c,\"\"");
}

TEST(StringLists, ReadFilesInAnyEncoding) {
    const struct {
        std::string_view Bytes;
        const wchar_t* Line;
    } cases[] = {{"\xEF\xBB\xBFGr\xC3\xBC\xC3\x9F"
                  "e\r\nx",
                  L"Gr\u00FC\u00DFe"},
                 {"Gr\xC3\xBC\xC3\x9F"
                  "e\nx\n",
                  L"Gr\u00FC\u00DFe"},
                 {{"\xFF\xFEG\0\xFC\0\n\0x\0", 10}, L"G\u00FC"},
                 {{"\xFE\xFF\0G\0\xFC\0\r\0x", 10}, L"G\u00FC"},
                 {"plain\r\n\xFC", L"plain"}};
    for (const auto& c : cases) {
        TMemoryStream file, saved;
        file.WriteBuffer(c.Bytes.data(), c.Bytes.size());
        file.SetPosition(0);
        TStringList list, back;
        list.LoadFromStream(file);
        EXPECT_EQ(list.Count(), 2);
        EXPECT_EQ(list[0], c.Line);
        list.SaveToStream(saved);
        saved.SetPosition(0);
        back.LoadFromStream(saved);
        EXPECT_EQ(back.GetText(), list.GetText());
    }
}

TEST(StringLists, StaySorted) {
    TStringList list;
    for (const wchar_t* text : {L"b", L"C", L"a"}) list.Add(text);
    list.SetSorted(true);
    EXPECT_EQ(list.Add(L"B"), 1);
    EXPECT_EQ(list.GetCommaText(), L"a,b,C");
    EXPECT_EQ(list.IndexOf(L"c"), 2);
    EXPECT_THROW(list.Insert(0, L"x"), EStringListError);
    list.Duplicates = TDuplicates::Error;
    EXPECT_THROW(list.Add(L"A"), EStringListError);
    EXPECT_THROW(list[3], EStringListError);
}
