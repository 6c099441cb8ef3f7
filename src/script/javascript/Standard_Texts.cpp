// JavaScript's methods of texts, but for those that search with regular expressions. Positions count characters.
#include <algorithm>
#include <charconv>

#include "script/javascript/Standard.h"
#include "script/machine/Texts.h"
#include "vcl/SysUtils.h"
#include "vcl/Windows.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// Implements the string methods of scripts over UTF-8 text, where scripts count characters but the
// searches work on bytes. Many methods build a Subject from 'this', which converts it to a text if
// needed, and let its ByteAt, Part and LetterOf translate between the two ways of counting.
// Positions are clamped or tested before a part is taken. Concat, Repeat and Pad, which can make a
// text much longer, compare its size in bytes with Longest before or while they build it. Tables
// at the end tie the script names to the functions.
constexpr size_t Longest = 1 << 28;

// A position from 0 to the length; negative ones are 0.
int64_t Inside(const Task& task, size_t i, int64_t length, int64_t missing) {
    return int64_t(std::clamp(task.Whole(i, double(missing)), 0.0, double(length)));
}
string Searched(const Task& task) {
    if (As<Expression>(task.Arg(0)))
        throw Error(Cause::Conversion, "This method needs a text, not a regular expression");
    return task.Text(0);
}

Slot At(Task& task) {
    const Subject self(task);
    double at = task.Whole(0);
    if (at < 0) at += double(self.length);
    // Written as a negation so that NaN is refused too. With 5 characters, at(-1) becomes 4, while
    // at(-6) becomes -1 and gives undefined.
    if (!(at >= 0 && at < double(self.length))) return Undefined;
    return task.NewText(self.Part(int64_t(at), int64_t(at) + 1));
}
Slot CharAt(Task& task) {
    const Subject self(task);
    const double at = task.Whole(0);
    return task.NewText(at >= 0 && at < double(self.length) ? self.Part(int64_t(at), int64_t(at) + 1) : "");
}
Slot CodeAt(Task& task) {
    const Subject self(task);
    const double at = task.Whole(0);
    if (!(at >= 0 && at < double(self.length))) return AnyNumber(NAN);
    return RealSlot(LetterCode(self.Part(int64_t(at), int64_t(at) + 1)));
}
Slot CodePointAt(Task& task) {
    const Slot code = CodeAt(task);
    // NaN is the one number that differs from itself, so this turns CodeAt's answer for a position
    // outside the text into undefined.
    return code.d == code.d ? code : Undefined;
}
Slot IndexOf(Task& task) {
    const Subject self(task);
    const string searched = Searched(task);
    // ByteAt turns the start into bytes for find, and LetterOf turns the hit back into characters.
    // In "äbc", "c" is found at byte 3, since "ä" takes two, and the answer is 2.
    return self.LetterOf(self.text.find(searched, self.ByteAt(Inside(task, 1, self.length, 0))));
}
Slot LastIndexOf(Task& task) {
    const Subject self(task);
    const string searched = Searched(task);
    // A missing or unreadable position gives NaN and means the whole text, unlike 0, which allows
    // a match at the very start alone.
    const double last = task.Number(1);
    const int64_t from = last == last ? Inside(task, 1, self.length, 0) : self.length;
    return self.LetterOf(self.text.rfind(searched, self.ByteAt(from)));
}
Slot Includes(Task& task) {
    return AnyBool(IndexOf(task).d >= 0);
}
Slot StartsWith(Task& task) {
    const Subject self(task);
    return AnyBool(self.text.substr(self.ByteAt(Inside(task, 1, self.length, 0))).starts_with(Searched(task)));
}
Slot EndsWith(Task& task) {
    const Subject self(task);
    return AnyBool(
        self.text.substr(0, self.ByteAt(Inside(task, 1, self.length, self.length))).ends_with(Searched(task)));
}
Slot Slice(Task& task) {
    const Subject self(task);
    return task.NewText(self.Part(task.Position(0, self.length, 0), task.Position(1, self.length, self.length)));
}
Slot Substring(Task& task) {
    const Subject self(task);
    const int64_t a = Inside(task, 0, self.length, 0), b = Inside(task, 1, self.length, self.length);
    // The limits may come in either order: (4, 1) gives the same as (1, 4), while slice would give
    // an empty text.
    return task.NewText(self.Part(std::min(a, b), std::max(a, b)));
}
Slot Substr(Task& task) {
    const Subject self(task);
    const int64_t from = task.Position(0, self.length, 0);
    return task.NewText(self.Part(from, from + Inside(task, 1, self.length - from, self.length - from)));
}

Slot Upper(Task& task) {
    // The sharp s grows to two letters, so it is replaced before Cased sees the text: "straße"
    // gives "STRASSE".
    return task.NewText(Cased(Replaced(Subject(task).text, "\u00DF", "SS"), true));
}
Slot Lower(Task& task) {
    return task.NewText(Cased(string(Subject(task).text), false));
}

size_t BlankAt(string_view text, bool end) {  // the length of the blank character there; 0: there is none
    if (text.empty()) return 0;
    size_t size = 1;
    // Walks back over UTF-8 continuation bytes, 10xxxxxx, to the first byte of the last character,
    // four bytes at most. U+3000 is E3 80 80: size goes from 1 to 3 and stops at E3.
    if (end)
        while (size < text.size() && size < 4 && (text[text.size() - size] & 0xC0) == 0x80) size++;
    const string_view letter = end ? text.substr(text.size() - size) : LetterRange(text, 0, 1);
    const unsigned code = LetterCode(letter);
    const bool blank = code == 32 || (code >= 9 && code <= 13) || code == 0xA0 || code == 0xFEFF || code == 0x1680 ||
                       (code >= 0x2000 && code <= 0x200A) || code == 0x2028 || code == 0x2029 || code == 0x202F ||
                       code == 0x205F || code == 0x3000;
    return blank ? letter.size() : 0;
}
template <bool Start, bool End>
Slot Trim(Task& task) {
    const Subject self(task);
    string_view text = self.text;
    while (const size_t size = Start ? BlankAt(text, false) : 0) text.remove_prefix(size);
    while (const size_t size = End ? BlankAt(text, true) : 0) text.remove_suffix(size);
    return task.NewText(text);
}

Slot Concat(Task& task) {
    string text(Subject(task).text);
    for (size_t i = 0; i < task.count; i++) {
        text += task.Text(i);
        if (text.size() > Longest) throw Error(Cause::Range, "This text gets too long");
    }
    return task.NewText(text);
}
Slot Repeat(Task& task) {
    const Subject self(task);
    const double times = task.Whole(0);
    if (!(times >= 0)) throw Error(Cause::Range, "'repeat' needs a number from 0 on");
    // Has to come before the size test: an infinite count passes the test above, and infinity
    // times 0 is NaN, which the limit below would let through to the cast. Repeating nothing gives
    // nothing, whatever the count.
    if (self.text.empty()) return task.NewText("");
    if (times * double(self.text.size()) > double(Longest)) throw Error(Cause::Range, "This text gets too long");
    string text;
    text.reserve(size_t(times) * self.text.size());
    for (size_t i = 0; i < size_t(times); i++) text += self.text;
    return task.NewText(text);
}
template <bool Start>
Slot Pad(Task& task) {
    const Subject self(task);
    const double wanted = task.Whole(0);
    const string fill = task.Has(1) ? task.Text(1) : " ";
    if (wanted <= double(self.length) || fill.empty()) return task.NewText(self.text);
    // Allows for the worst case, where each added character takes as many bytes as the whole fill.
    // It also stops an infinite length before the cast below.
    if (wanted * double(fill.size()) > double(Longest)) throw Error(Cause::Range, "This text gets too long");
    string added;
    int64_t missing = int64_t(wanted) - self.length;
    const int64_t size = int64_t(LetterCount(fill));
    // "5".padStart(4, "ab") misses 3 characters: the loop adds "ab" once, and the remaining 1
    // takes "a", which gives "aba5".
    for (; missing >= size; missing -= size) added += fill;
    added += LetterRange(fill, 0, missing);
    return task.NewText(Start ? added + string(self.text) : string(self.text) + added);
}

// As dictionaries have it: "a" before "B", and "ä" beside "a".
Slot LocaleCompare(Task& task) {
    const String a = Utf8ToString(Subject(task).text), b = Utf8ToString(task.Text(0));
    DWORD flags = 0;
    if (IsObject(task.Arg(2)) && !IsText(task.Arg(2))) {
        const Slot sensitivity = task.Get(task.Arg(2), "sensitivity");
        const string kind = IsText(sensitivity) ? ToText(sensitivity) : "";
        if (kind == "base") flags |= NORM_IGNORENONSPACE;
        if (kind == "base" || kind == "accent") flags |= NORM_IGNORECASE;
        if (Truth(task.Get(task.Arg(2), "numeric"))) flags |= SORT_DIGITSASNUMBERS;
    }
    const int order = CompareStringEx(LOCALE_NAME_USER_DEFAULT, flags, a.c_str(), int(a.size()), b.c_str(),
                                      int(b.size()), nullptr, nullptr, 0);
    // CompareStringEx gives 1, 2 or 3, so taking off CSTR_EQUAL, which is 2, leaves -1, 0 or 1.
    // Its 0 means failure, and then the plain order of the character codes decides.
    return RealSlot(order ? order - CSTR_EQUAL : a.compare(b));
}

// Letters with accents as one character, or as two.
Slot Normalize(Task& task) {
    const string form = task.Has(0) ? task.Text(0) : "NFC";
    if (form != "NFC" && form != "NFD" && form != "NFKC" && form != "NFKD")
        throw Error(Cause::Range, "'normalize' knows NFC, NFD, NFKC and NFKD");
    const String text = Utf8ToString(Subject(task).text);
    const DWORD how = (form.ends_with('C') ? MAP_PRECOMPOSED : MAP_COMPOSITE) | (form.size() > 3 ? MAP_FOLDCZONE : 0);
    // The first call just measures, and the second fills a buffer of that size. A size of 0, from
    // an empty text or a failure, returns the text unchanged.
    const int size = text.empty() ? 0 : FoldStringW(how, text.c_str(), int(text.size()), nullptr, 0);
    if (size <= 0) return task.NewText(Subject(task).text);
    String changed(size_t(size), L'\0');
    FoldStringW(how, text.c_str(), int(text.size()), changed.data(), size);
    return task.NewText(StringToUtf8(changed));
}

Slot Itself(Task& task) {
    return task.NewText(Subject(task).text);
}

Slot Characters(Task& task) {
    return task.Iterator(static_cast<Items*>(task.machine.List(Subject(task).source, false).o));
}

Slot Raw(Task& task) {  // String.raw`\d${x}`
    const auto* const texts = As<Items>(task.Get(task.Arg(0), "raw"));
    string text;
    // There is one piece more than there are values, so no value follows the last piece. For the
    // call above, the pieces are "\d" and "", and x comes between them as argument 1, since
    // argument 0 holds the pieces.
    for (size_t i = 0; texts && i < texts->slots.size(); i++) {
        text += task.machine.TextOf(texts->slots[i]);
        if (i + 1 < texts->slots.size() && task.Has(i + 1)) text += task.Text(i + 1);
    }
    return task.NewText(text);
}

Slot FromCodes(Task& task) {
    string text;
    for (size_t i = 0; i < task.count; i++) {
        const double number = task.Whole(i);
        if (!(number >= 0 && number <= 0x10FFFF))
            throw Error(Cause::Range, "There is no character with the number " + task.Text(i));
        unsigned code = unsigned(number);
        const double next = task.Whole(i + 1);
        if (code >= 0xD800 && code < 0xDC00 && next >= 0xDC00 && next < 0xE000) {  // two halves of a character
            // Each half carries ten bits: 0xD83D and 0xDE00 give 0x10000 + 0x3D * 0x400 + 0x200 =
            // 0x1F600. The extra step of i skips the second half.
            code = 0x10000 + (code - 0xD800) * 0x400 + unsigned(next) - 0xDC00;
            i++;
        }
        // A half without its partner is no character and has no valid form in UTF-8, so it becomes
        // the replacement character U+FFFD.
        text += LetterText(code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
    }
    return task.NewText(text);
}

// "a b" as "a%20b", and back. Plain: signs that stay as they are.
Slot Encoded(Task& task, string_view plain) {
    string text;
    for (const char c : task.Text(0)) {
        char code[4];
        // Works byte by byte, so "ä" becomes "%C3%A4". The cast to uint8_t keeps a negative char
        // from being printed as FFFFFFC3, and the array has just enough room for '%', two digits
        // and the closing zero.
        snprintf(code, sizeof code, "%%%02X", unsigned(uint8_t(c)));
        if (IsLatin(c) || IsDigit(c) || plain.find(c) != string_view::npos)
            text += c;
        else
            text += code;
    }
    return task.NewText(text);
}
Slot EncodeComponent(Task& task) {
    return Encoded(task, "-_.!~*'()");
}
Slot EncodeAddress(Task& task) {
    return Encoded(task, "-_.!~*'();/?:@&=+$,#");
}
Slot Decode(Task& task) {
    const string given = task.Text(0);
    string text;
    for (size_t i = 0; i < given.size(); i++) {
        unsigned code = 0;
        if (given[i] != '%') {
            text += given[i];
            continue;
        }
        const char* const digits = given.data() + i + 1;
        // The length is tested first, so that from_chars stays within the text. It must stop
        // behind both digits: in "%4G" it stops after one, which raises the error.
        if (i + 2 >= given.size() || std::from_chars(digits, digits + 2, code, 16).ptr != digits + 2)
            throw Error("'%' needs two hexadecimal digits behind it");
        text += char(code);
        i += 2;
    }
    return task.NewText(text);
}

constexpr Method OfTexts[] = {{"at", At},
                              {"charAt", CharAt},
                              {"charCodeAt", CodeAt},
                              {"codePointAt", CodePointAt},
                              {"concat", Concat},
                              {"endsWith", EndsWith},
                              {"includes", Includes},
                              {"indexOf", IndexOf},
                              {"lastIndexOf", LastIndexOf},
                              {"localeCompare", LocaleCompare},
                              {"match", TextMatch},
                              {"matchAll", TextMatchAll},
                              {"normalize", Normalize},
                              {"padEnd", Pad<false>},
                              {"padStart", Pad<true>},
                              {"repeat", Repeat},
                              {"replace", TextReplace},
                              {"replaceAll", TextReplaceAll},
                              {"search", TextSearch},
                              {"slice", Slice},
                              {"split", TextSplit},
                              {"startsWith", StartsWith},
                              {"substr", Substr},
                              {"substring", Substring},
                              {"toLocaleLowerCase", Lower},
                              {"toLocaleUpperCase", Upper},
                              {"toLowerCase", Lower},
                              {"toString", Itself},
                              {"toUpperCase", Upper},
                              {"trim", Trim<true, true>},
                              {"trimEnd", Trim<false, true>},
                              {"trimLeft", Trim<true, false>},
                              {"trimRight", Trim<false, true>},
                              {"trimStart", Trim<true, false>},
                              {"valueOf", Itself},
                              {IteratorName, Characters}};
constexpr Method Global[] = {{"encodeURIComponent", EncodeComponent},
                             {"encodeURI", EncodeAddress},
                             {"decodeURIComponent", Decode},
                             {"decodeURI", Decode}};
constexpr Method OfClass[] = {{"raw", Raw}, {"fromCharCode", FromCodes}, {"fromCodePoint", FromCodes}};

}  // namespace

// Place 0 stands for 'this', and place n for argument n - 1. A converted text is written back to
// the task's arguments, because the member text is just a view into it and the value must last as
// long. 'this' may not be null or undefined, while an argument may and is turned into text.
Subject::Subject(const Task& task, size_t place) : source(place ? task.Arg(place - 1) : task.This()) {
    if (!IsText(source)) {
        if (!place && Tag(source) == TagNone) throw Error(Cause::Conversion, "This method needs a text");
        source = task.NewText(task.machine.TextOf(source));
        if (place <= task.count) task.args[place] = source;
    }
    const Slot slot{.o = ObjectOf(source)};
    text = View(slot);
    length = int64_t(Letters(slot));
}
size_t Subject::ByteAt(int64_t letter) const {
    // In a plain text each character is one byte, so the position serves as the byte offset once
    // it is clamped.
    return Plain() ? size_t(std::clamp<int64_t>(letter, 0, length)) : LetterRange(text, 0, letter).size();
}
string_view Subject::Part(int64_t from, int64_t to) const {
    if (from >= to) return {};
    // from must not exceed the length here, since substr raises an exception beyond the end; the
    // methods clamp or test it before.
    if (Plain()) return text.substr(size_t(from), size_t(to - from));
    return LetterRange(text, from, to - from);
}
Slot Subject::LetterOf(size_t byte) const {
    if (byte == string_view::npos) return RealSlot(-1);
    return RealSlot(double(Plain() ? byte : LetterCount(text.substr(0, byte))));
}

constinit const Methods TextMethods = OfTexts, TextStatics = OfClass, TextFunctions = Global;

Slot NewTextOf(Task& task) {
    // The count tells String() from String(undefined): the first gives an empty text, while the
    // second converts undefined.
    return task.count ? task.NewText(task.Text(0)) : task.NewText("");
}

}  // namespace script
