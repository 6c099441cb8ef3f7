#include "vcl/StringList.h"

#include <gtest/gtest.h>

TEST(StringLists, ReadCommaText) {
    TStringList list;
    list.SetCommaText(L"plain,\"two words\",\"a,b\",\"say \"\"no\"\"\",\"\"");
    EXPECT_EQ(list.GetText(), L"plain\r\ntwo words\r\na,b\r\nsay \"no\"\r\n\r\n");
    list.SetCommaText(L" a b , c,");
    EXPECT_EQ(list.GetText(), L"a\r\nb\r\nc\r\n\r\n");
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

TEST(StringLists, SortAndFindWithoutRegardToCase) {
    TStringList list;
    for (const wchar_t* text : {L"b", L"C", L"a"}) list.Add(text);
    list.Sort();
    EXPECT_EQ(list.GetText(), L"a\r\nb\r\nC\r\n");
    EXPECT_EQ(list.IndexOf(L"c"), 2);
    EXPECT_THROW(list[3], EStringListError);
}
