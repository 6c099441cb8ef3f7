// What only Basic can do with texts. Names in brackets are those that the compiler calls.
#include <algorithm>
#include <cmath>

#include "script/basic/Library_Basic.h"

namespace script {
namespace {

using std::string;
using std::string_view;

string Right(string_view text, int64_t count) {
    // Counts letters, not bytes. For "abcde" and 2 the start is 5 - 2 + 1 = 4, which gives "de". A
    // count above the length starts at 1 and gives the whole text; a negative one counts as 0 for
    // the start.
    const int64_t length = int64_t(LetterCount(text));
    return Part(text, std::max<int64_t>(length - std::max<int64_t>(count, 0), 0) + 1, count);
}
// In what is compared, capitals don't count when the last value says so.
string Compared(string_view text, int64_t mode) {
    return mode ? Cased(string(text), true) : string(text);
}
int64_t Find(string_view text, string_view part, int64_t start, int64_t mode) {
    if (start < 1) throw Error("'InStr' counts from 1");
    const string in = Compared(text, mode), what = Compared(part, mode);
    // Turns the start in letters into an offset in bytes. It is measured in the copy that is
    // searched, because changing capitals may change how many bytes a letter takes.
    const size_t from = LetterRange(in, 0, start - 1).size();
    if (what.empty()) return text.empty() ? 0 : start;
    const size_t at = in.find(what, from);
    return at == string::npos ? 0 : int64_t(LetterCount(string_view(in).substr(0, at))) + 1;
}
int64_t InStr(Slot a, Slot b, Slot c, int64_t mode) {  // the start may stand in front
    // If a third value is given, the first is the start. InStr(3, "abcb", "b") searches from the
    // "c" and gives 4, while InStr("abcb", "b") gives 2.
    if (Given(c)) return Find(ToText(b), ToText(c), ToInteger(NumberIn(a)), mode);
    return Find(ToText(a), ToText(b), 1, mode);
}
int64_t InStrRev(string_view text, string_view part, int64_t start, int64_t mode) {
    // With a start, only the letters up to it are searched, so a match has to end there at the
    // latest: "abcabc", "c" and 5 search "abcab" and give 3. The default of -1, like 0, takes the
    // whole text.
    const string in = Compared(start > 0 ? LetterRange(text, 0, start) : text, mode);
    const size_t at = in.rfind(Compared(part, mode));
    return at == string::npos ? 0 : int64_t(LetterCount(string_view(in).substr(0, at))) + 1;
}
string Replace(string_view text, string_view what, string_view with, int64_t start, int64_t count, int64_t mode) {
    // What stands before the start isn't part of the result: "abcabc" with "b" replaced by "x"
    // from 3 on gives "caxc".
    const string_view rest = text.substr(LetterRange(text, 0, start - 1).size());
    const string in = Compared(rest, mode), wanted = Compared(what, mode);
    string result;
    size_t at = 0;
    // The default count of -1 moves away from 0 and so sets no limit. An empty search text would
    // match at the same place again and again and is kept out.
    for (size_t found; count != 0 && !wanted.empty() && (found = in.find(wanted, at)) != string::npos; count--) {
        result.append(rest.substr(at, found - at)).append(with);
        if (result.size() > 100000000) throw Error("This text gets too long");
        at = found + wanted.size();
    }
    return result.append(rest.substr(at));
}
string Repeated(int64_t count, Slot what) {
    const string letter =
        IsNumber(what) ? LetterText(unsigned(ToInteger(what.d) & 0x1FFFFF)) : string(LetterRange(ToText(what), 0, 1));
    // Tested before memory is reserved, since a negative count would turn into a huge size there.
    if (count < 0 || count > 100000000) throw Error("A text can't have this length");
    string text;
    for (text.reserve(size_t(count) * letter.size()); count > 0; count--) text += letter;
    return text;
}
// Mid(s, 2, 3) = "abc" never changes the length of s.
string SetMid(string_view text, string_view with, int64_t start, int64_t count) {
    if (start < 1) throw Error("'Mid' counts from 1");
    const string_view before = LetterRange(text, 0, start - 1), rest = text.substr(before.size());
    // No more letters than are left in the text or in what replaces them. "abcdef", "xyz", 3 and 2
    // take min(2, 4, 3) = 2 letters and give "abxyef". The parser relies on this when it passes a
    // huge count for a Mid without a length.
    count = std::min({count, int64_t(LetterCount(rest)), int64_t(LetterCount(with))});
    string result(before);
    return result.append(LetterRange(with, 0, count)).append(rest.substr(LetterRange(rest, 0, count).size()));
}
void Split(Call& call) {
    string_view text = View(call.args[0]), by = View(call.args[1]);
    int64_t limit = call.args[2].i;
    std::vector<string> parts;
    // The limit is the number of parts: with 2, "a,b,c" gives "a" and "b,c", as the loop stops
    // when 1 is left. From -1 it counts downwards and doesn't get there. An empty separator leaves
    // the text in one piece.
    for (size_t at; !by.empty() && limit != 1 && (at = text.find(by)) != string_view::npos; limit--) {
        parts.emplace_back(text.substr(0, at));
        text.remove_prefix(at + by.size());
    }
    // An empty text gives an empty array, but "a," gives "a" and an empty text, since something
    // was split off.
    if (!text.empty() || !parts.empty()) parts.emplace_back(text);
    // A direct routine reads its arguments from the call and leaves the result in the place of the
    // first.
    call.args[0] = NewTextArray(call.heap, parts);
}
string Join(Slot list, string_view between) {
    const Items& items = ArrayIn(list);
    string text;
    for (size_t i = 0; i < items.slots.size(); i++) {
        if (i) text += between;
        text += ToText(ToAny(items.slots[i], items.type->element));
        if (text.size() > 100000000) throw Error("This text gets too long");
    }
    return text;
}
void Filter(Call& call) {
    const Items& items = ArrayIn(call.args[0]);
    std::vector<string> found;
    const string part = Compared(View(call.args[1]), call.args[3].i);
    for (const Slot slot : items.slots) {
        const string text = ToText(ToAny(slot, items.type->element));
        // A text is kept if finding the part and wanting it agree, so Include = false turns the
        // choice round. It is stored with its own capitals, whatever was compared.
        if ((Compared(text, call.args[3].i).find(part) != string::npos) == (call.args[2].i != 0)) found.push_back(text);
    }
    call.args[0] = NewTextArray(call.heap, found);
}
int64_t StrComp(string_view a, string_view b, int64_t mode) {
    const int order = Compared(a, mode).compare(Compared(b, mode));
    return order < 0 ? -1 : order > 0;
}

// "Like": ? one character, # a digit, * any number of them, [a-z] and [!a-z] one of a list.
bool Like(string_view text, string_view pattern) {
    // Moves "at" behind the part even if it doesn't fit, which is why the loop below passes a copy
    // and takes it over only on success.
    const auto one = [&](size_t& at, string_view letter) {  // does the pattern's next part fit?
        const string_view sign = LetterRange(pattern.substr(at), 0, 1);
        at += sign.size();
        if (sign == "?") return true;
        if (sign == "#") return letter[0] >= '0' && letter[0] <= '9';
        if (sign != "[") return sign == letter;
        const size_t end = pattern.find(']', at);
        if (end == string_view::npos) throw Error("'Like' misses a ']' in its pattern");
        string_view list = pattern.substr(at, end - at);
        at = end + 1;
        const bool none = list.starts_with('!');
        if (none) list.remove_prefix(1);
        bool found = false;
        const unsigned code = LetterCode(letter);
        while (!list.empty()) {
            const string_view low = LetterRange(list, 0, 1);
            list.remove_prefix(low.size());
            string_view high = low;
            // A "-" makes a range only with something behind it: "[a-c]" takes a to c, while
            // "[a-]" takes "a" and "-".
            if (list.size() > 1 && list[0] == '-') {
                high = LetterRange(list, 1, 1);
                list.remove_prefix(1 + high.size());
            }
            found |= code >= LetterCode(low) && code <= LetterCode(high);
        }
        return found != none;
    };
    // "star" is the place behind the last "*", and "kept" the text position from which the rest of
    // the pattern was last tried. Going back to the last "*" is enough. "aab" with "*ab" fails at
    // the second letter, starts again with kept = 1 and then fits.
    size_t at = 0, from = 0, star = string_view::npos, kept = 0;
    while (from < text.size()) {
        const string_view letter = LetterRange(text.substr(from), 0, 1);
        size_t next = at;
        // Asked before letters are compared, or a "*" in the text would be taken as a match for
        // this one. "[*]" stands for the sign itself.
        if (at < pattern.size() && pattern[at] == '*') {
            star = ++at;
            kept = from;
        } else if (at < pattern.size() && one(next, letter)) {
            at = next;
            from += letter.size();
        } else if (star != string_view::npos) {  // the last * takes one more
            at = star;
            from = kept += LetterRange(text.substr(kept), 0, 1).size();
        } else {
            return false;
        }
    }
    while (at < pattern.size() && pattern[at] == '*') at++;
    // The text is used up, and the pattern must be as well, apart from last stars that stand for
    // nothing.
    return at == pattern.size();
}

// Objects with a "ToString" of their own become texts.
Slot Written(Call& call, Slot value) {
    // Other values stay as they are, so that a pattern can still format a number.
    const Items* const items = As<Items>(value);
    return items && items->type->details ? AnyObject(call.heap.NewText(call.machine.TextOf(value)).o) : value;
}

}  // namespace

void RegisterBasicTexts(Registry& names) {
    // The header holds the types and default values, "as" the name that the routine is found by.
    // The two may differ, as with SetMid and "basic:(setmid)", which the parser calls.
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        names.RegisterRoutine(header, routine, as);
    };
    add("function Mid(s: string; Start: integer; Length: integer = MaxInt): string;",
        Native<[](string_view s, int64_t start, int64_t length) {
            if (start < 1) throw Error("'Mid' counts from 1");
            return Part(s, start, length);
        }>(),
        "basic:mid");
    add("function SetMid(s, ByWhat: string; Start, Length: integer): string;", Native<&SetMid>(), "basic:(setmid)");
    add("function Left(s: string; Length: integer): string;",
        Native<[](string_view s, int64_t n) { return Part(s, 1, n); }>(), "basic:left");
    add("function Right(s: string; Length: integer): string;", Native<&Right>(), "basic:right");
    add("function InStr(a, b: variant; c: variant = nil; Compare: integer = 0): integer;", Native<&InStr>(),
        "basic:instr");
    add("function InStrRev(s, Part: string; Start: integer = -1; Compare: integer = 0): integer;", Native<&InStrRev>(),
        "basic:instrrev");
    for (const char* const name : {"basic:ucase", "basic:strupper", "basic:char.toupper"})
        names.RegisterAlias(name, "uppercase");
    for (const char* const name : {"basic:lcase", "basic:char.tolower"}) names.RegisterAlias(name, "lowercase");
    // In a text of nothing but spaces no position is found; the size then takes its place, as
    // substr would throw.
    add("function LTrim(s: string): string;",
        Native<[](string_view s) { return string(s.substr(std::min(s.find_first_not_of(' '), s.size()))); }>(),
        "basic:ltrim");
    // If there are only spaces, npos + 1 wraps round to 0 and the result is empty.
    add("function RTrim(s: string): string;",
        Native<[](string_view s) { return string(s.substr(0, s.find_last_not_of(' ') + 1)); }>(), "basic:rtrim");
    add("function Replace(Expression, Find, Replace: string; Start: integer = 1; Count: integer = -1; Compare: integer "
        "= 0): string;",
        Native<&Replace>(), "basic:replace");
    add("function StrReverse(s: string): string;", Native<&Backwards>(), "basic:strreverse");
    add("function StrComp(a, b: string; Compare: integer = 0): integer;", Native<&StrComp>(), "basic:strcomp");
    add("function Space(Count: integer): string;", Native<[](int64_t n) { return Repeated(n, RealSlot(' ')); }>(),
        "basic:space");
    names.RegisterAlias("basic:spc", "basic:space");
    add("function String(Count: integer; Character: variant): string;", Native<&Repeated>(), "basic:string");
    add("function StrDup(Count: integer; Character: variant): string;", Native<&Repeated>(), "basic:strdup");
    add("function Split(s: string; Delimiter: string = ' '; Limit: integer = -1; Compare: integer = 0): array of "
        "variant;",
        Direct<&Split>(), "basic:split");
    add("function Join(List: variant; Delimiter: string = ' '): string;", Native<&Join>(), "basic:join");
    add("function Filter(List: variant; Match: string; Include: boolean = true; Compare: integer = 0): array of "
        "variant;",
        Direct<&Filter>(), "basic:filter");
    // The pattern is changed along with the text, so with Compare = 1 a range like "[a-c]" becomes
    // "[A-C]" and still fits.
    add("function Like(s, Pattern: string; Compare: integer = 0): boolean;",
        Native<[](string_view s, string_view pattern, int64_t mode) {
            return Like(Compared(s, mode), Compared(pattern, mode));
        }>(),
        "basic:(like)");
    add("function AnyCase(Value: variant): variant;", Direct<[](Call& call) {  // for "Option Compare Text"
            // Numbers and other values pass unchanged; only texts lose the difference between
            // capitals and small letters.
            if (IsText(call.args[0])) call.args[0] = AnyObject(call.heap.NewText(Compared(ToText(call.args[0]), 1)).o);
        }>(),
        "(anycase)");
    add("function Format(Value: variant; Pattern: string = ''): string;", Native<&FormatValue>(), "basic:format");
    // Named like the host's "Print", to which a date is no number either.
    add("function Print(Value: variant; Width: integer = 0; Pattern: string = ''): string;", Direct<[](Call& call) {
            const Slot value = Written(call, call.args[0]);
            call.args[0] = call.heap.NewText(Padded(FormatValue(value, View(call.args[2])), call.args[1].i));
        }>(),
        "(shown)");
    add("function Print(var Line: string; Value: variant): string;", Direct<[](Call& call) {
            const string text = call.machine.TextOf(call.args[1]);
            // The reference is taken before the result overwrites the first argument, and the line
            // is emptied only after its text was used. Were it left, the next Print would show it
            // again.
            Slot& line = *call.args[0].ref;
            call.args[0] = call.heap.NewText(View(line), text);
            line = {};
        }>(),
        "(whole)");
    add("function Print(Value: variant): string;", Direct<[](Call& call) {  // Print a; b: numbers stand apart
            const Slot value = call.args[0];
            const string text = call.machine.TextOf(value);
            // A number gets a blank behind it, and one in front where a minus would stand: " 5 "
            // but "-5 ". Other values get none.
            call.args[0] = call.heap.NewText(!IsNumber(value) ? text : (value.d < 0 ? "" : " ") + text + " ");
        }>(),
        "(item)");
    add("function Tab(Column: integer = 1): string;", Native<[](int64_t) { return string("\t"); }>(), "basic:tab");
    // The digits become part of the pattern: 2 gives "n2". Percent and currency do the same with
    // "p" and "c".
    add("function FormatNumber(Value: variant; Digits: integer = 2): string;",
        Native<[](Slot v, int64_t n) { return FormatValue(v, "n" + std::to_string(n)); }>(), "basic:formatnumber");
    add("function FormatPercent(Value: variant; Digits: integer = 2): string;",
        Native<[](Slot v, int64_t n) { return FormatValue(v, "p" + std::to_string(n)); }>(), "basic:formatpercent");
    add("function FormatCurrency(Value: variant; Digits: integer = 2): string;",
        Native<[](Slot v, int64_t n) { return FormatValue(v, "c" + std::to_string(n)); }>(), "basic:formatcurrency");
    add("function AscW(s: string): integer;", Native<[](string_view s) { return int64_t(LetterCode(s)); }>(),
        "basic:ascw");
    add("function ChrW(Code: integer): string;",
        Native<[](int64_t code) { return LetterText(unsigned(code & 0x1FFFFF)); }>(), "basic:chrw");
    add("function StringFormat(Pattern: string; Rest: array of variant): string;", Direct<[](Call& call) {
            // Objects are replaced by their texts in the array itself, before the pattern is
            // filled.
            for (Slot& slot : const_cast<Items&>(ArrayIn(AnyObject(call.args[1].o))).slots) slot = Written(call, slot);
            call.args[0] = call.heap.NewText(FormatValues(View(call.args[0]), ArrayIn(AnyObject(call.args[1].o))));
        }>(),
        "basic:string.format");
    add("function StringJoin(Delimiter: string; List: variant): string;",
        Native<[](string_view between, Slot list) { return Join(list, between); }>(), "basic:string.join");
    add("function IsNullOrWhiteSpace(s: variant): boolean;",
        Native<[](Slot s) { return !Given(s) || Trimmed(ToText(s)).empty(); }>(), "basic:string.isnullorwhitespace");
    add("function Compare(a, b: string; IgnoreCase: boolean = false): integer;",
        Native<[](string_view a, string_view b, bool any) { return StrComp(a, b, any); }>(), "basic:string.compare");
    add("function IsDigit(c: string): boolean;",
        Native<[](string_view c) { return c.size() == 1 && c[0] >= '0' && c[0] <= '9'; }>(), "basic:char.isdigit");
    // A letter is what differs between its capital and its small form; "7" is the same in both and
    // so is none.
    add("function IsLetter(c: string): boolean;",
        Native<[](const string& c) { return Cased(c, true) != Cased(c, false); }>(), "basic:char.isletter");
    // Asks whether making it small changes it, so a digit is neither upper nor lower.
    add("function IsUpper(c: string): boolean;", Native<[](const string& c) { return Cased(c, false) != c; }>(),
        "basic:char.isupper");
    add("function IsLower(c: string): boolean;", Native<[](const string& c) { return Cased(c, true) != c; }>(),
        "basic:char.islower");
    add("function IsWhiteSpace(c: string): boolean;", Native<[](string_view c) { return Trimmed(c).empty(); }>(),
        "basic:char.iswhitespace");
    add("function IsNullOrEmpty(s: variant): boolean;", Native<[](Slot s) { return ToText(s).empty() || !Given(s); }>(),
        "basic:string.isnullorempty");
}

}  // namespace script
