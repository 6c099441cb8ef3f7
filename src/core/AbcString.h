#pragma once
// A string list that keeps itself in order through its own sorted inserts, with or without regard to case.
#include "vcl/StringList.h"

enum class TDuplicates { Ignore, Accept, Error };

class TAbcStringlist : public TStringList {
public:
    TAbcStringlist(bool ignoreCase, bool storeUpperCase) : IgnoreCase(ignoreCase), StoreUpperCase(storeUpperCase) {}

    TDuplicates Duplicates = TDuplicates::Ignore;  // what happens to a text that is there already

    // The index where the text now stands; -1 for an empty text and for an ignored duplicate.
    int AddSorted(const String& text) { return AddObjectSorted(text, nullptr); }
    int AddObjectSorted(const String& text, TObject* object);
    int AddValueSorted(const String& text, int value);
    int GetValue(int index) const;  // what AddValueSorted stored

    int FindSorted(const String& text) const;  // -1 when it isn't there
    void SetStoreUpperCase(bool value);        // True changes what is stored already

private:
    bool Find(const String& text, int& index) const;  // index: where it is or belongs
    String KeyOf(const String& text) const { return IgnoreCase ? UpperCase(text) : text; }

    const bool IgnoreCase;
    bool StoreUpperCase;
};
