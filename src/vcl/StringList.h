#pragma once
// A list of texts, each with room for an object that someone else owns.
#include <functional>
#include <vector>

#include "vcl/Classes.h"

class EStringListError : public Exception {
public:
    using Exception::Exception;
};

class TStringList : public TObject {
public:
    bool CaseSensitive = false;

    int Count() const { return int(Items.size()); }
    const String& operator[](int index) const { return At(index).Text; }
    TObject* GetObject(int index) const { return At(index).Object; }
    void PutText(int index, String text);

    int Add(String text) { return AddObject(std::move(text), nullptr); }
    int AddObject(String text, TObject* object);  // the index
    void Insert(int index, String text, TObject* object = nullptr);
    void Delete(int index);
    void Clear() { Items.clear(); }
    int IndexOf(std::wstring_view text) const;  // -1 when it isn't there

    void Sort();
    // Compare gets two indexes and tells which of the texts goes first (below, above or 0). Equal ones keep their
    // order.
    void CustomSort(const std::function<int(const TStringList&, int, int)>& compare);

    String GetText() const;  // one line each
    void SetText(std::wstring_view text);
    void SetCommaText(std::wstring_view text);

    // Reads UTF-8 and, with its byte order mark, UTF-16; what is neither is in the system's code page.
    void LoadFromStream(TStream& stream);
    void LoadFromFile(const String& fileName);
    void SaveToStream(TStream& stream) const;  // UTF-8, with its mark when there is more than ASCII
    void SaveToFile(const String& fileName) const;

private:
    struct TItem {
        String Text;
        TObject* Object;
    };
    TItem& At(int index);
    const TItem& At(int index) const { return const_cast<TStringList*>(this)->At(index); }
    int Compare(std::wstring_view a, std::wstring_view b) const;

    std::vector<TItem> Items;
};
