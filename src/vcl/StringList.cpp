/*
 * Keeps texts with their object pointers in a vector and converts them to and from one text, comma
 * text, streams and files. Loading turns the bytes into text with DecodeText and hands it to
 * SetText, which replaces what was there; saving writes the result of GetText as UTF-8. Methods
 * that take an index check it with At, which raises when it is out of range. Objects are never
 * freed here, so removing an item leaves its object alone.
 */
#include "vcl/StringList.h"

#include <algorithm>
#include <numeric>

TStringList::TItem& TStringList::At(int index) {
    if (index < 0 || index >= Count()) throw EStringListError(L"List index out of bounds (" + IntToStr(index) + L")");
    return Items[size_t(index)];
}

int TStringList::Compare(std::wstring_view a, std::wstring_view b) const {
    // CaseSensitive compares character codes, which puts "Z" before "a".
    return CaseSensitive ? a.compare(b) : CompareText(a, b);
}

int TStringList::AddObject(String text, TObject* object) {
    Items.push_back({std::move(text), object});
    return Count() - 1;
}

void TStringList::PutText(int index, String text) {
    At(index).Text = std::move(text);
}

void TStringList::Insert(int index, String text, TObject* object) {
    // Count() itself is allowed and appends; At would refuse it.
    if (index != Count()) At(index);
    Items.insert(Items.begin() + index, {std::move(text), object});
}

void TStringList::Delete(int index) {
    At(index);
    Items.erase(Items.begin() + index);
}

int TStringList::IndexOf(std::wstring_view text) const {
    const auto found =
        std::find_if(Items.begin(), Items.end(), [&](const TItem& item) { return Compare(item.Text, text) == 0; });
    return found == Items.end() ? -1 : int(found - Items.begin());
}

void TStringList::Sort() {
    std::stable_sort(Items.begin(), Items.end(),
                     [this](const TItem& a, const TItem& b) { return Compare(a.Text, b.Text) < 0; });
}

void TStringList::CustomSort(const std::function<int(const TStringList&, int, int)>& compare) {
    // Sorts indexes, not items, because compare looks into this list, which must not change
    // meanwhile. "c", "a", "b" give the order 1, 2, 0.
    std::vector<int> order(Items.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return compare(*this, a, b) < 0; });
    std::vector<TItem> sorted;
    sorted.reserve(Items.size());
    for (const int index : order) sorted.push_back(std::move(Items[size_t(index)]));
    Items = std::move(sorted);
}

// ---- As one text

String TStringList::GetText() const {
    String text;
    // The last line gets a break as well; SetText makes no extra empty item of it.
    for (const TItem& item : Items) text += item.Text + L"\r\n";
    return text;
}

void TStringList::SetText(std::wstring_view text) {
    Clear();
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(L"\r\n"), text.size());
        Add(String(text.substr(0, end)));
        text.remove_prefix(end);
        // "\r\n" is one break, a lone "\r" or "\n" also one: "a\n\nb" gives "a", an empty text and
        // "b". At the end of the text nothing is left to remove.
        text.remove_prefix(text.starts_with(L"\r\n") ? 2 : std::min<size_t>(1, text.size()));
    }
}

// The text between double quotes, a doubled one standing for one. Leaves what follows the closing quote.
static String TakeQuoted(std::wstring_view& text) {
    String result;
    text.remove_prefix(1);
    // Without a closing quote, everything up to the end belongs to the text.
    while (!text.empty()) {
        const wchar_t c = text.front();
        text.remove_prefix(1);
        if (c == L'"') {
            // From "a""b",c this takes a"b and leaves ,c for the caller.
            if (!text.starts_with(L'"')) break;
            text.remove_prefix(1);
        }
        result += c;
    }
    return result;
}

void TStringList::SetCommaText(std::wstring_view text) {
    const auto skipBlanks = [&text] {
        while (!text.empty() && text.front() <= L' ') text.remove_prefix(1);
    };
    Clear();
    skipBlanks();
    // Blanks separate items as commas do: a b,,"c d", gives a, b, an empty text, c d and another
    // empty text.
    while (!text.empty()) {
        if (text.front() == L'"') {
            Add(TakeQuoted(text));
        } else {
            const auto end = std::find_if(text.begin(), text.end(), [](wchar_t c) { return c <= L' ' || c == L','; });
            Add(String(text.begin(), end));
            text.remove_prefix(size_t(end - text.begin()));
        }
        skipBlanks();
        if (!text.starts_with(L',')) continue;
        text.remove_prefix(1);
        skipBlanks();
        // A comma at the end announces one more item, which the loop would end without.
        if (text.empty()) Add({});
    }
}

// ---- Files

static String DecodeText(std::string_view bytes) {
    if (bytes.starts_with("\xEF\xBB\xBF")) return Utf8ToString(bytes.substr(3));
    const bool bigEndian = bytes.starts_with("\xFE\xFF");
    if (bigEndian || bytes.starts_with("\xFF\xFE")) {
        String text;
        // Starts behind the mark; an odd byte at the end is dropped. Big-endian 00 41 and
        // little-endian 41 00 both give "A".
        for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
            const auto first = uint8_t(bytes[i]), second = uint8_t(bytes[i + 1]);
            text += wchar_t(bigEndian ? first << 8 | second : second << 8 | first);
        }
        return text;
    }
    // UTF-8 is tried first, since text in a code page with characters beyond ASCII is seldom valid
    // UTF-8.
    return IsValidUtf8(bytes) ? Utf8ToString(bytes) : AnsiToString(bytes);
}

void TStringList::LoadFromStream(TStream& stream) {
    // Reads from the stream's current position. A negative rest would become a huge size.
    std::string bytes(size_t(std::max<int64_t>(0, stream.Remaining())), '\0');
    stream.ReadBuffer(bytes.data(), bytes.size());
    SetText(DecodeText(bytes));
}

void TStringList::LoadFromFile(const String& fileName) {
    TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
    LoadFromStream(file);
}

void TStringList::SaveToStream(TStream& stream) const {
    const std::string text = StringToUtf8(GetText());
    // Bytes from 0x80 on, which UTF-8 uses only beyond ASCII, are negative as signed chars.
    if (std::any_of(text.begin(), text.end(), [](char c) { return c < 0; })) stream.WriteBuffer("\xEF\xBB\xBF", 3);
    stream.WriteBuffer(text.data(), text.size());
}

void TStringList::SaveToFile(const String& fileName) const {
    TSafeFileStream file(fileName);
    SaveToStream(file);
    // Comes last, so an exception while writing skips it.
    file.Commit();
}
