/*
 * Drives one sorted list through insertion, search without regard to case and three ways to treat
 * duplicates, each step building on what the steps before left in the list.
 */
#include "core/AbcString.h"

#include <gtest/gtest.h>

TEST(SortedNames, AreFoundWhateverTheirCase) {
    TAbcStringlist list(true, false);
    EXPECT_EQ(list.AddSorted(L""), -1);
    for (const wchar_t* name : {L"b", L"A", L"c"}) EXPECT_GE(list.AddValueSorted(name, name[0]), 0);
    EXPECT_EQ(list.GetText(), L"A\r\nb\r\nc\r\n");
    EXPECT_EQ(list.FindSorted(L"B"), 1);
    EXPECT_EQ(list.GetValue(1), 'b');
    EXPECT_EQ(list.FindSorted(L"d"), -1);

    EXPECT_EQ(list.AddSorted(L"B"), -1);
    list.Duplicates = TDuplicates::Accept;
    // The new text goes in before its equal, at index 1, so the upper-case B stands ahead of the
    // older b.
    EXPECT_EQ(list.AddSorted(L"B"), 1);
    EXPECT_EQ(list.GetText(), L"A\r\nB\r\nb\r\nc\r\n");
    list.Duplicates = TDuplicates::Error;
    EXPECT_THROW(list.AddSorted(L"a"), EStringListError);
    list.SetStoreUpperCase(true);
    EXPECT_EQ(list.GetText(), L"A\r\nB\r\nB\r\nC\r\n");
}
