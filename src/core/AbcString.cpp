/*
 * Keeps a string list in order by binary search over keys, which are the upper-case texts when
 * case is ignored. Sorted inserts ask Find for the place first, and lookups use the same search.
 * The list must therefore be in key order before either runs.
 */
#include "core/AbcString.h"

bool TAbcStringlist::Find(const String& text, int& index) const {
    const String key = KeyOf(text);
    int low = 0, high = Count() - 1;
    while (low <= high) {
        index = low + (high - low + 1) / 2;
        const int order = KeyOf((*this)[index]).compare(key);
        if (order == 0) return true;
        if (order < 0)
            low = index + 1;
        else
            high = index - 1;
    }
    // With keys A, C, E and the text D, index goes to 1, then 2, and low ends at 2, where D
    // belongs. An empty list gives 0.
    index = low;
    return false;
}

int TAbcStringlist::AddObjectSorted(const String& text, TObject* object) {
    int index;
    if (text.empty()) return -1;
    // Accepted duplicates fall through and go in before the match that was found.
    if (Find(text, index)) {
        if (Duplicates == TDuplicates::Ignore) return -1;
        if (Duplicates == TDuplicates::Error)
            throw EStringListError(L"An attempt was made to add a duplicate item to the list");
    }
    Insert(index, StoreUpperCase ? KeyOf(text) : text, object);
    return index;
}

// Numbers take the object's place, as lists of names with their ids have always done.
int TAbcStringlist::AddValueSorted(const String& text, int value) {
    return AddObjectSorted(text, reinterpret_cast<TObject*>(intptr_t(value)));
}
int TAbcStringlist::GetValue(int index) const {
    return int(reinterpret_cast<intptr_t>(GetObject(index)));
}

int TAbcStringlist::FindSorted(const String& text) const {
    int index;
    return Find(text, index) ? index : -1;
}

void TAbcStringlist::SetStoreUpperCase(bool value) {
    StoreUpperCase = value;
    if (!value) return;
    for (int i = 0; i < Count(); ++i) PutText(i, UpperCase((*this)[i]));
}
