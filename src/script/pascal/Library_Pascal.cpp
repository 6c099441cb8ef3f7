// What only Pascal has under these names. Names in brackets are those that the compiler calls.
#include <algorithm>
#include <chrono>
#include <cmath>

#include "script/machine/Machine.h"
#include "script/machine/Texts.h"
#include "script/pascal/Library_Pascal.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// ---- Numbers as texts

string FloatText(double value) {  // 1E20 where the others write 1e+20
    // Below 1e15 NumberText decides the form. From there on the value is printed with at most 15
    // significant digits, which brings in an exponent that the lines below rewrite. Infinity and
    // NaN go to NumberText too.
    string text = std::abs(value) < 1e15 || !std::isfinite(value) ? NumberText(value)
                                                                  : PrintNumber(value, std::chars_format::general, 15);
    const size_t at = text.find('e');
    if (at == string::npos) return text;
    string power = text.substr(at + 1);
    const bool negative = power[0] == '-';
    // Drops the plus or minus and the leading zeros together, so "e-05" leaves "5"; the sign was
    // read before, because only a minus is put back. 1e-05 thus becomes 1E-5.
    power.erase(0, power.find_first_not_of("+-0"));
    return text.substr(0, at) + (negative ? "E-" : "E") + power;
}

string Grouped(string text) {  // 1234567.8 -> 1,234,567.8
    // 1 if there is a minus, else 0: the sign must not count as a digit, or -123 would turn into
    // -,123.
    const size_t first = text.starts_with('-');
    // Walks left from the point, or from the end if there is none. For 1234567.8 it starts at 7,
    // puts commas at 4 and at 1, and stops since 1 is not above 3. Going left keeps the places
    // still to come valid after each insertion.
    for (size_t at = std::min(text.find('.'), text.size()); at > first + 3;) text.insert(at -= 3, 1, ',');
    return text;
}

// Digits counts those after the point, not the significant ones, so callers that hold a precision
// pass one less.
string Exponential(double value, int64_t digits) {  // 1.2345E+004
    const int wanted = int(std::clamp<int64_t>(digits, 0, 20));
    string result = Cased(PrintNumber(value, std::chars_format::scientific, wanted), true);
    const size_t at = result.find('E');
    // The exponent gets at least three digits: "E+04" has four characters, so one zero goes in
    // behind the sign and makes "E+004". Infinity and NaN have no E and stay as they are.
    if (at != string::npos)
        while (result.size() - at < 5) result.insert(at + 2, 1, '0');
    return result;
}

enum FloatFormat { ffGeneral, ffExponent, ffFixed, ffNumber, ffCurrency };
// Format is the place in FloatFormat, and RegisterPascal gives scripts the same numbers. Precision
// counts significant digits and matters for ffGeneral and ffExponent; digits counts those after
// the point and matters for the others. An unknown format is treated as ffGeneral.
string FloatToStrF(double value, int64_t format, int64_t precision, int64_t digits) {
    switch (format) {
        case ffExponent:
            // 1234.5 with precision 5 asks for 4 digits after the point and gives 1.2345E+003.
            return Exponential(value, precision - 1);
        case ffFixed:
            return Fixed(value, digits);
        case ffNumber:
        case ffCurrency:
            return Grouped(Fixed(value, digits));
        default: {
            const int wanted = int(std::clamp<int64_t>(precision, 1, 17));
            // Rounds by printing and reading back, so that FloatText alone decides how the result
            // looks. 1234567 with precision 3 prints as 1.23e+06, is read as 1230000 and is then
            // written from that number.
            ReadNumber(PrintNumber(value, std::chars_format::general, wanted), value);
            return FloatText(value);
        }
    }
}

// Width counts letters, not bytes, so accented letters line up. Longer text is never cut, a
// negative width does nothing, and widths above 10000 count as 10000. With left set the text
// stands at the left and the spaces follow it.
string Padded(string text, int64_t width, bool left = false) {
    const int64_t length = int64_t(LetterCount(text)), wanted = std::min<int64_t>(width, 10000);
    if (length < wanted) text.insert(left ? text.size() : 0, size_t(wanted - length), ' ');
    return text;
}
// Str(x:8:2, s)
string WrittenWide(Slot value, int64_t width, int64_t digits) {
    // Negative digits mean that no number of places was given; then the value is written as it is.
    // 3.14159 with 8 and 2 becomes "3.14" behind four spaces.
    return Padded(digits >= 0 ? Fixed(ToNumber(value), digits) : ToText(value), width);
}

// "%d of %-8s: %.2f"
class Formatter {
public:
    // Keeps a view and a pointer and copies neither, so pattern and values must outlive Run.
    // Values may be null, which counts as an empty list.
    Formatter(string_view pattern, const Items* values) : pattern(pattern), values(values) {}
    string Run() {
        // One leaves "at" on the letter that ends a placeholder, and the at++ here steps over it.
        // A lone % at the end of the pattern also reaches One, which reports it as an unknown
        // kind.
        for (at = 0; at < pattern.size(); at++) {
            if (pattern[at] != '%')
                text += pattern[at];
            else if (++at < pattern.size() && pattern[at] == '%')
                text += '%';
            else
                One();
            // Checked after each step, since a few placeholders with wide fields or long values
            // can make a short pattern grow fast.
            if (text.size() > 100000000) throw Error("This text gets too long");
        }
        return text;
    }

private:
    Slot Next() {
        if (!values || used >= values->slots.size()) throw Error("'Format' has too few values");
        // The elements have the array's own type; ToAny turns each into a slot that carries its
        // kind, which Written needs to tell texts from numbers.
        return ToAny(values->slots[used++], values->type->element);
    }
    int64_t Size() {  // -1: none
        // A star takes the size from the list of values, ahead of the value to be printed: "%*d"
        // with 6 and 42 writes 42 in a field of six.
        if (at < pattern.size() && pattern[at] == '*') {
            at++;
            return std::clamp<int64_t>(ToInteger(ToNumber(Next())), 0, 10000);
        }
        int64_t size = -1;
        // Stops growing at 10000, so a long row of digits can't overflow. The first digit turns
        // the -1 into 0 before it is added: "12" goes from -1 to 1 to 12. A leading zero has no
        // meaning of its own.
        for (; at < pattern.size() && IsDigit(pattern[at]); at++)
            size = std::min<int64_t>(std::max<int64_t>(size, 0) * 10 + pattern[at] - '0', 10000);
        return size;
    }
    void One() {
        bool left = false;
        // The minus can stand at the start, as in "%-8s", or behind the number of the value, as in
        // "%0:-8s". The second call overwrites what the first one found.
        const auto sign = [&] {
            left = at < pattern.size() && pattern[at] == '-';
            at += left;
        };
        sign();
        int64_t width = Size(), digits = -1;
        if (at < pattern.size() && pattern[at] == ':') {  // the number of the value
            // The number read as a width was in fact an index from 0. Later placeholders go on
            // from there: "%1:s %s" writes the second value and then the third. A colon without a
            // number means 0.
            used = size_t(std::max<int64_t>(width, 0));
            at++;
            sign();
            width = Size();
        }
        if (at < pattern.size() && pattern[at] == '.') {
            at++;
            // A point with nothing behind it gives -1, the same as no point at all.
            digits = Size();
        }
        // The 32 makes a capital small, so %D and %d are the same. At the end of the pattern the
        // blank stands in, which isn't among the known kinds and so leads to the error.
        const char kind = at < pattern.size() ? char(pattern[at] | 32) : ' ';
        if (string_view("dusfgenmxp").find(kind) == string_view::npos)
            throw Error("'Format' knows %d, %s, %f, %g, %e, %n, %m and %x");
        // Next comes after both sizes have been read, so values taken by stars are used up before
        // the one that is written.
        text += Padded(Written(kind, Next(), digits), width, left);
    }
    static string Written(char kind, Slot value, int64_t digits) {
        // For texts, digits is the largest number of letters to keep: "%.3s" writes "abc" for
        // "abcdef".
        if (kind == 's') return string(LetterRange(ToText(value), 0, digits < 0 ? INT64_MAX : digits));
        const double number = ToNumber(value);
        // NaN from a value that is no number means it couldn't be converted. A number that is
        // itself NaN passes.
        if (number != number && !IsNumber(value))
            throw Error(Cause::Conversion,
                        "'Format' needs a number for %" + string(1, kind) + ", not '" + ToText(value) + "'");
        if (kind == 'f') return Fixed(number, digits < 0 ? 2 : digits);
        if (kind == 'n' || kind == 'm') return Grouped(Fixed(number, digits < 0 ? 2 : digits));
        // Here digits counts significant ones, at least 1 and 15 if none are given: "%.3e" writes
        // 1234.5 as 1.23E+003.
        if (kind == 'e') return Exponential(number, (digits < 0 ? 15 : std::max<int64_t>(digits, 1)) - 1);
        if (kind == 'g') return FloatToStrF(number, ffGeneral, digits < 0 ? 15 : digits, 0);
        // Room enough: the longest result is the smallest 64-bit number with 20 characters and the
        // closing zero. Negative numbers in hexadecimal show their two's complement, so -1 gives
        // sixteen times F.
        char whole[30];
        snprintf(whole, sizeof whole, kind == 'x' || kind == 'p' ? "%llX" : "%lld",
                 static_cast<long long>(ToInteger(number)));
        string result = whole;
        // Zeros go in behind the minus, which doesn't count as a digit: "%.5d" writes -42 as
        // -00042.
        const size_t first = result.starts_with('-');
        while (int64_t(result.size() - first) < digits) result.insert(first, 1, '0');
        return result;
    }

    string_view pattern;
    const Items* values;
    string text;
    // Run, One and Size all move "at" through the pattern; "used" is the index of the value that
    // Next hands out.
    size_t at = 0, used = 0;
};

// ---- Texts

string Shifted(string_view text, bool upper) {  // the letters of Europe as well
    string result;
    for (; !text.empty(); text.remove_prefix(LetterRange(text, 0, 1).size())) {
        // In the alphabets handled here a capital and its small letter lie 32 apart. A code below
        // 32 wraps around to a huge number, which falls outside all the ranges below.
        const unsigned code = LetterCode(text), other = upper ? code - 32 : code + 32;
        // Sorting the pair this way lets both directions test just the range of capitals. To
        // capitals, 'a' gives the pair 65 and 97 and is changed; 'A' gives 33 and 65 and stays.
        const unsigned capital = upper ? other : code, small = upper ? code : other;
        // 0xD7 is the multiplication sign and its partner 0xF7 the division sign: they lie among
        // the letters but are no pair.
        const bool latin =
            (capital >= 'A' && capital <= 'Z') || (capital >= 0xC0 && capital <= 0xDE && capital != 0xD7);
        // 0x3C2 is the sigma at the end of a word. No capital lies 32 below it, so it stays.
        const bool greek = capital >= 0x391 && capital <= 0x3A9 && small != 0x3C2;
        // The last range is Cyrillic. Letters whose partner is at another distance are left alone,
        // such as those at 0x401 and 0x451.
        result += LetterText(latin || greek || (capital >= 0x410 && capital <= 0x42F) ? other : code);
    }
    return result;
}
int64_t Compared(string_view a, string_view b) {
    // Compares bytes, not by the rules of a language. The result is brought to -1, 0 or 1, because
    // compare promises only the sign.
    const int order = a.compare(b);
    return order < 0 ? -1 : order > 0;
}
int64_t ComparedText(string_view a, string_view b) {
    return Compared(Shifted(a, true), Shifted(b, true));
}
string Repeated(string_view text, int64_t count) {
    // Divides rather than multiplies, so a huge count can't overflow the check. A count of zero or
    // less gives an empty text.
    if (count > 0 && text.size() > 100000000 / size_t(count)) throw Error("This text gets too long");
    string result;
    for (; count > 0; count--) result += text;
    return result;
}
// Takes off control characters as well as blanks. The bytes are compared unsigned, or those of
// letters beyond ASCII would be negative and be cut away too.
string TrimmedAt(string_view text, bool front, bool back) {
    while (front && !text.empty() && uint8_t(text.front()) <= ' ') text.remove_prefix(1);
    while (back && !text.empty() && uint8_t(text.back()) <= ' ') text.remove_suffix(1);
    return string(text);
}
int64_t PositionFrom(string_view part, string_view text, int64_t from) {
    if (from < 1) return 0;
    // Places count letters from 1, while substr needs bytes. For "an" in "banana" from 3, two
    // letters are skipped, the rest "nana" has it at 2, and 2 + 3 - 1 gives 4.
    const size_t skipped = LetterRange(text, 0, from - 1).size();
    const int64_t found = PositionOf(part, text.substr(skipped));
    return found ? found + from - 1 : 0;
}
int64_t LastOf(string_view marks, string_view text) {
    const size_t at = text.find_last_of(marks);
    // The search works on bytes, so the letters before the find are counted to get a place from 1;
    // 0 means none.
    return at == string_view::npos ? 0 : int64_t(LetterCount(text.substr(0, at))) + 1;
}
string Quoted(string_view text) {
    string result(1, '\'');
    return result.append(Replaced(text, "'", "''")).append(1, '\'');
}
// Flags: 1 replaces all of them, 2 takes capitals for small letters.
void ReplaceWith(Call& call) {
    const string_view text = View(call.args[0]), what = View(call.args[1]), with = View(call.args[2]);
    const string_view set = View(call.args[3]);
    // A set arrives as bytes with one bit for each member: rfReplaceAll is 0 and so the bit 1,
    // rfIgnoreCase is 1 and so the bit 2. An empty text is the empty set.
    const bool all = !set.empty() && set[0] & 1, any = !set.empty() && set[0] & 2;
    // The search runs in a copy with capitals, but the pieces are cut from the untouched text.
    // This needs Cased to keep the length, as the places are used for both.
    const string in = any ? Cased(string(text), true) : string(text),
                 wanted = any ? Cased(string(what), true) : string(what);
    string result;
    size_t at = 0;
    // An empty text to look for is never found; otherwise the loop would find it at the same place
    // forever. The search goes on behind each find, so what was put in isn't searched again.
    for (size_t found; !wanted.empty() && (found = in.find(wanted, at)) != string::npos;) {
        result.append(text.substr(at, found - at)).append(with);
        at = found + wanted.size();
        if (result.size() > 100000000) throw Error("This text gets too long");
        if (!all) break;
    }
    // The views look into the arguments, so the first one may be overwritten only now, when the
    // result is complete.
    call.args[0] = call.heap.NewText(result.append(text.substr(at)));
}
size_t NameStart(string_view path) {
    const size_t at = path.find_last_of("\\/:");
    return at == string_view::npos ? 0 : at + 1;
}
string Extension(string_view path) {
    const size_t at = path.rfind('.');
    // A dot before the start of the name belongs to a folder: in "a.b/c" the dot is at 1 and the
    // name starts at 4, so there is no extension. The result includes the dot.
    return at == string_view::npos || at < NameStart(path) ? "" : string(path.substr(at));
}

// Turns a reader that throws Error into one that answers true or false. On failure the value keeps
// what it had, because Read throws before the assignment.
template <auto Read, class T>
bool Try(string_view text, T& value) {
    try {
        value = Read(text);
        return true;
    } catch (const Error&) {
        return false;
    }
}
// The place of the first character that doesn't belong to a number; 0: all do.
int64_t WrongAt(string_view text, bool whole) {
    const auto fits = [&](string_view part) {
        int64_t integer;
        double real;
        return whole ? Try<Whole>(part, integer) : Try<Number>(part, real);
    };
    if (fits(text)) return 0;
    const int64_t length = int64_t(LetterCount(text));
    // Each shorter piece is read anew from its start, so the work grows with the square of the
    // length; long texts get the first place without a search.
    if (length > 400) return 1;
    // Shortens the text until it is a number. "12x4" fails with 4 and 3 letters and fits with 2,
    // so the answer is 3; if nothing fits it is 1.
    int64_t good = length;
    while (good > 0 && !fits(LetterRange(text, 0, good))) good--;
    return good + 1;
}

// ---- Arrays

void CopyArray(Call& call) {
    const auto* const from = As<Items>(call.args[0]);
    if (!from) return;
    // Start and count, from 0, are cut to what exists: with 5 elements, start 3 and count 10, two
    // are copied. A start past the end gives an empty array.
    const int64_t size = int64_t(from->slots.size()), first = std::clamp<int64_t>(call.args[1].i, 0, size);
    const int64_t count = std::clamp<int64_t>(call.args[2].i, 0, size - first);
    Items* const to = call.heap.NewItems(from->type, size_t(count));
    const Slot made = AnyObject(to);
    for (int64_t i = 0; i < count; i++)
        to->slots[size_t(i)] = call.heap.Copy(from->slots[size_t(first + i)], from->type->element);
    call.args[0] = made;
}

// The array with other elements in place of some: what is left out is a Delete, what is added an Insert or "+".
void Splice(Call& call) {
    const auto *const from = As<Items>(call.args[0]), *const with = As<Items>(call.args[3]);
    // An array without elements may be null, so the type comes from whichever of the two exists.
    // If both are null the first argument stays as it is.
    const Type* const type = from ? from->type : with ? with->type : nullptr;
    if (!type) return;
    const size_t size = from ? from->slots.size() : 0, added = with ? with->slots.size() : 0;
    const size_t index = size_t(std::clamp<int64_t>(call.args[1].i, 0, int64_t(size)));
    const size_t count = size_t(std::clamp<int64_t>(call.args[2].i, 0, int64_t(size - index)));
    Items* const to = call.heap.NewItems(type, size - count + added);
    for (size_t i = 0; i < to->slots.size(); i++) {
        // Three stretches: the kept front, the added ones, the kept rest. With index 1, count 2
        // and 3 added, place 4 takes the old element 4 - 3 + 2 = 3, the first behind those left
        // out. The old array isn't changed, so both arguments may be the same one.
        const Slot old = i < index           ? from->slots[i]
                         : i < index + added ? with->slots[i - index]
                                             : from->slots[i - added + count];
        to->slots[i] = call.heap.Copy(old, type->element);
    }
    call.args[0] = AnyObject(to);
}

enum Summary { Sum, Mean, Largest, Smallest, Deviation };
template <Summary Kind>
void Summarized(Call& call) {
    const auto* const values = static_cast<const Items*>(call.args[0].o);
    const size_t count = values ? values->slots.size() : 0;
    // Only a sum has a meaning without values, namely 0. The check also protects the divisions by
    // count below.
    if (!count && Kind != Sum) throw Error("There are no values");
    // Starts with the first value rather than 0, or the largest of only negative numbers would
    // come out as 0.
    double sum = 0, best = count ? values->slots[0].d : 0;
    for (size_t i = 0; i < count; i++) {
        const double value = values->slots[i].d;
        sum += value;
        if (Kind == Largest ? value > best : value < best) best = value;
    }
    double result = Kind == Sum ? sum : Kind == Mean ? sum / double(count) : best;
    if (Kind == Deviation) {
        double squares = 0;
        for (const Slot value : values->slots)
            squares += (value.d - sum / double(count)) * (value.d - sum / double(count));
        // Divides by one less than the count, as for a sample: 2, 4 and 6 have the mean 4 and the
        // squares 8, so 8 / 2 gives the deviation 2. A single value gives 0.
        result = count < 2 ? 0 : std::sqrt(squares / double(count - 1));
    }
    // The result takes the place of the first argument, here the array itself, so it is written
    // last.
    call.args[0].d = result;
}

double RoundedTo(double value, int64_t digits) {
    // Digits is a power of ten, so -2 means two places after the point and 2 means hundreds. The
    // limit of 300 keeps the unit finite.
    const double unit = std::pow(10.0, double(std::clamp<int64_t>(std::abs(digits), 0, 300)));
    // Works with the positive power in both directions, as 100 is exact in a double and 0.01
    // isn't. 3.14159 with -2 becomes 314 / 100; 1234 with 2 becomes 12 * 100. In the usual
    // rounding mode halves go to the even neighbour, so 2.5 gives 2.
    return digits < 0 ? std::nearbyint(value * unit) / unit : std::nearbyint(value / unit) * unit;
}
double Bell(double mean, double deviation) {
    // The Box-Muller method: two even random numbers make one from the bell curve. Taking it from
    // 1 turns a drawn 0 into the logarithm of 1, not of 0, which would be infinite.
    const double radius = std::sqrt(-2 * std::log(1 - RandomNumber()));
    return mean + deviation * radius * std::cos(6.283185307179586 * RandomNumber());
}
template <class T>
T Chosen(bool condition, T yes, T no) {
    return condition ? yes : no;
}
template <class T>
T Within(T value, T low, T high) {
    // The lower border is tested first and wins if the two are the wrong way round. NaN fails both
    // tests and comes back as it is.
    return value < low ? low : value > high ? high : value;
}
template <class T>
bool IsWithin(T value, T low, T high) {
    return value >= low && value <= high;
}
template <class T>
int64_t Compare(T a, T b) {
    // NaN is neither smaller nor larger, so it counts as equal to everything here, and Sign gives
    // 0 for it.
    return a < b ? -1 : a > b;
}

}  // namespace

void RegisterPascal(Registry& names) {
    const auto add = [&](const string& header, const NativeRoutine& routine) {
        // Takes the name out of the header: from behind the first blank to the bracket, colon or
        // semicolon. A header must therefore have just one blank before the name. Overloads of a
        // routine end up with the same "pascal:" name.
        const size_t start = header.find(' ') + 1;
        const string name = header.substr(start, header.find_first_of("(:;", start) - start);
        names.RegisterRoutine(header.c_str(), routine, ("pascal:" + Cased(name, false)).c_str());
    };
    const auto hidden = [&](const char* name, const char* header, const NativeRoutine& routine) {
        names.RegisterRoutine(header, routine, name);
    };
    hidden("(wide)", "function Wide(Value: variant; Width, Digits: integer): string;", Native<&WrittenWide>());
    hidden("(wrongat)", "function WrongAt(s: string; Whole: boolean): integer;", Native<&WrongAt>());
    hidden("(splice)", "function Splice(a: variant; Index, Count: integer; Added: variant): variant;",
           Direct<&Splice>());
    hidden("(copyarray)", "function CopyArray(a: variant; Index, Count: integer): variant;", Direct<&CopyArray>());

    add("function Format(Pattern: string; const Values: array of variant): string;", Direct<[](Call& call) {
            Formatter formatter(View(call.args[0]), static_cast<const Items*>(call.args[1].o));
            call.args[0] = call.heap.NewText(formatter.Run());
        }>());
    add("function FloatToStr(Value: extended): string;", Native<&FloatText>());
    add("function FloatToStrF(Value: extended; Format, Precision, Digits: integer): string;", Native<&FloatToStrF>());
    add("function FormatFloat(Pattern: string; Value: extended): string;",
        Native<[](string_view pattern, double value) { return FormatValue(RealSlot(value), pattern); }>());
    // The third letter tells the five names apart, and its place in "GEFNC" is the number in
    // FloatFormat. Both orders must stay the same.
    for (const char* const name : {"ffGeneral", "ffExponent", "ffFixed", "ffNumber", "ffCurrency"})
        names.RegisterConstant(name, string_view("GEFNC").find(name[2]));
    add("function BoolToStr(Value: boolean; UseText: boolean = false): string;",
        Native<[](bool value, bool text) { return string(text    ? value ? "True" : "False"
                                                         : value ? "-1"
                                                                 : "0"); }>());
    add("function StrToBool(s: string): boolean;", Native<[](string_view s) {
            const string text = Cased(string(s), false);
            if (text == "true") return true;
            // Text other than the two words is read as a number, and anything but 0 is true.
            return text != "false" && Number(text) != 0;
        }>());
    add("function TryStrToInt(s: string; var Value: integer): boolean;", Native<&Try<Whole, int64_t>>());
    add("function TryStrToFloat(s: string; var Value: double): boolean;", Native<&Try<Number, double>>());

    add("function TrimLeft(s: string): string;", Native<[](string_view s) { return TrimmedAt(s, true, false); }>());
    add("function TrimRight(s: string): string;", Native<[](string_view s) { return TrimmedAt(s, false, true); }>());
    add("function StringOfChar(c: char; Count: integer): string;", Native<&Repeated>());
    add("function DupeString(s: string; Count: integer): string;", Native<&Repeated>());
    add("function AnsiUpperCase(s: string): string;", Native<[](string_view s) { return Shifted(s, true); }>());
    add("function AnsiLowerCase(s: string): string;", Native<[](string_view s) { return Shifted(s, false); }>());
    add("function UpCase(c: char): char;", Native<[](string s) { return Cased(s, true); }>());
    // Each of these is registered twice, with and without the prefix, for the same native code.
    for (const char* const prefix : {"", "Ansi"}) {
        const string function = string("function ") + prefix;
        add(function + "CompareStr(a, b: string): integer;", Native<&Compared>());
        add(function + "CompareText(a, b: string): integer;", Native<&ComparedText>());
        add(function + "SameStr(a, b: string): boolean;",
            Native<[](string_view a, string_view b) { return a == b; }>());
        add(function + "SameText(a, b: string): boolean;",
            Native<[](string_view a, string_view b) { return !ComparedText(a, b); }>());
        add(function + "ContainsStr(s, Part: string): boolean;",
            Native<[](string_view s, string_view part) { return s.find(part) != string_view::npos; }>());
        add(function + "ContainsText(s, Part: string): boolean;", Native<[](string_view s, string_view part) {
                return Shifted(s, true).find(Shifted(part, true)) != string::npos;
            }>());
        add(function + "StartsStr(Part, s: string): boolean;",
            Native<[](string_view part, string_view s) { return s.starts_with(part); }>());
        add(function + "StartsText(Part, s: string): boolean;", Native<[](string_view part, string_view s) {
                return Shifted(s, true).starts_with(Shifted(part, true));
            }>());
        add(function + "EndsStr(Part, s: string): boolean;",
            Native<[](string_view part, string_view s) { return s.ends_with(part); }>());
        add(function + "EndsText(Part, s: string): boolean;",
            Native<[](string_view part, string_view s) { return Shifted(s, true).ends_with(Shifted(part, true)); }>());
        add(function + "ReverseString(s: string): string;", Native<&Backwards>());
        add(function + "QuotedStr(s: string): string;", Native<&Quoted>());
        add(function + "Pos(Part, s: string; From: integer = 1): integer;", Native<&PositionFrom>());
    }
    add("function PosEx(Part, s: string; From: integer = 1): integer;", Native<&PositionFrom>());
    add("function LastDelimiter(Marks, s: string): integer;", Native<&LastOf>());
    add("function LeftStr(s: string; Count: integer): string;",
        Native<[](string_view s, int64_t count) { return Part(s, 1, count); }>());
    add("function RightStr(s: string; Count: integer): string;", Native<[](string_view s, int64_t count) {
            // The limit keeps the start inside the text: 2 of "abcde" starts at 5 - 2 + 1 = 4, and
            // a count beyond the length gives the whole text.
            const int64_t length = int64_t(LetterCount(s)), wanted = std::clamp<int64_t>(count, 0, length);
            return Part(s, length - wanted + 1, wanted);
        }>());
    add("function MidStr(s: string; Index, Count: integer): string;", Native<&Part>());
    add("function StringReplace(s, What, ByWhat: string): string;", Native<&Replaced>());
    names.RegisterSetType("TReplaceFlags");
    // The numbers are bit places in the set that ReplaceWith takes apart; changing them means
    // changing its masks.
    names.RegisterConstant("rfReplaceAll", 0);
    names.RegisterConstant("rfIgnoreCase", 1);
    add("function StringReplace(s, What, ByWhat: string; Flags: TReplaceFlags): string; overload;",
        Direct<&ReplaceWith>());

    add("function ExtractFileName(Path: string): string;",
        Native<[](string_view path) { return string(path.substr(NameStart(path))); }>());
    add("function ExtractFilePath(Path: string): string;",
        Native<[](string_view path) { return string(path.substr(0, NameStart(path))); }>());
    add("function ExtractFileExt(Path: string): string;", Native<&Extension>());
    add("function ChangeFileExt(Path, Extension: string): string;", Native<[](string_view path, string_view extension) {
            // Cuts off as many bytes as Extension finds, none if there is no extension, and
            // appends the new one as given, so the caller supplies the dot.
            return string(path.substr(0, path.size() - Extension(path).size())).append(extension);
        }>());

    add("function VarToStr(Value: variant): string;",
        Native<[](Slot value) { return Tag(value) == TagNone ? string() : ToText(value); }>());
    add("function InRange(Value, Low, High: integer): boolean;", Native<&IsWithin<int64_t>>());
    add("function InRange(Value, Low, High: double): boolean; overload;", Native<&IsWithin<double>>());
    add("function EnsureRange(Value, Low, High: integer): integer;", Native<&Within<int64_t>>());
    add("function EnsureRange(Value, Low, High: double): double; overload;", Native<&Within<double>>());
    add("function CompareValue(a, b: integer): integer;", Native<&Compare<int64_t>>());
    add("function CompareValue(a, b: double): integer; overload;", Native<&Compare<double>>());
    add("function Sign(x: double): integer;", Native<[](double x) { return Compare(x, 0.0); }>());
    add("function IfThen(Condition: boolean; Yes: integer; No: integer = 0): integer;", Native<&Chosen<int64_t>>());
    add("function IfThen(Condition: boolean; Yes: double; No: double = 0): double; overload;",
        Native<&Chosen<double>>());
    add("function IfThen(Condition: boolean; Yes: string; No: string = ''): string; overload;",
        Native<&Chosen<string>>());
    add("function SameValue(a, b: double; Epsilon: double = 0): boolean;",
        Native<[](double a, double b, double epsilon) {
            // An Epsilon of 0 asks for a tolerance that grows with the smaller number: near
            // 1000000 it is 0.000001. It never falls below 1e-12, so that numbers close to 0 can
            // still be the same.
            if (epsilon == 0) epsilon = std::max(std::min(std::abs(a), std::abs(b)) * 1e-12, 1e-12);
            return std::abs(a - b) <= epsilon;
        }>());
    add("function IsZero(x: double; Epsilon: double = 0.000000000001): boolean;",
        Native<[](double x, double epsilon) { return std::abs(x) <= epsilon; }>());
    add("function IsNan(x: double): boolean;", Native<[](double x) { return x != x; }>());
    add("function IsInfinite(x: double): boolean;", Native<[](double x) { return std::isinf(x); }>());
    add("function RadToDeg(x: double): double;", Native<[](double x) { return x * 57.295779513082320877; }>());
    add("function DegToRad(x: double): double;", Native<[](double x) { return x * 0.017453292519943295769; }>());
    add("function RoundTo(x: double; Digits: integer): double;", Native<&RoundedTo>());
    add("function SimpleRoundTo(x: double; Digits: integer = -2): double;", Native<&RoundedTo>());
    add("function Sinh(x: double): double;", Native<[](double x) { return std::sinh(x); }>());
    add("function Cosh(x: double): double;", Native<[](double x) { return std::cosh(x); }>());
    add("function Tanh(x: double): double;", Native<[](double x) { return std::tanh(x); }>());
    add("function Hypot(x, y: double): double;", Native<[](double x, double y) { return std::hypot(x, y); }>());
    add("function LogN(Base, x: double): double;",
        Native<[](double base, double x) { return Logarithm(x) / Logarithm(base); }>());
    add("function IntPower(Base: double; Exponent: integer): double;",
        Native<[](double base, int64_t exponent) { return std::pow(base, double(exponent)); }>());
    add("function FMod(x, y: double): double;", Native<[](double x, double y) { return std::fmod(x, y); }>());
    add("function Hi(x: integer): integer;", Native<[](int64_t x) { return (x >> 8) & 255; }>());
    add("function Lo(x: integer): integer;", Native<[](int64_t x) { return x & 255; }>());
    // Exchanges the two lowest bytes and drops all above them: 0x1234 becomes 0x3412.
    add("function Swap(x: integer): integer;", Native<[](int64_t x) { return (x & 255) << 8 | (x >> 8 & 255); }>());
    add("function RandomRange(Low, High: integer): integer;", Native<[](int64_t low, int64_t high) {
            // Borders in the wrong order are exchanged, so 5 and 2 draw from 2 upwards over a span
            // of 3. Equal borders give that number.
            if (high < low) std::swap(low, high);
            return low + int64_t(RandomNumber() * double(high - low));
        }>());
    hidden("(seedrandom)", "procedure SeedRandom(Seed: integer);",
           Native<[](int64_t seed) { SeedRandom(uint64_t(seed)); }>());
    add("function RandG(Mean, Deviation: double): double;", Native<&Bell>());
    add("function Sum(const Values: array of double): double;", Direct<&Summarized<Sum>>());
    add("function Mean(const Values: array of double): double;", Direct<&Summarized<Mean>>());
    add("function MaxValue(const Values: array of double): double;", Direct<&Summarized<Largest>>());
    add("function MinValue(const Values: array of double): double;", Direct<&Summarized<Smallest>>());
    add("function StdDev(const Values: array of double): double;", Direct<&Summarized<Deviation>>());

    add("procedure Halt(Code: integer = 0);", Native<[](int64_t) {
            // Leaves the script by an exception, which unwinds whatever is running; the two flags
            // mark it as a wanted stop and not a failure.
            Error halt("");
            halt.stops = halt.wanted = true;
            throw halt;
        }>());
    add("function GetTickCount: integer;", Native<[] {
            // A steady clock never jumps when the time of day is set, but its zero point is
            // arbitrary, so only differences between two calls mean something.
            return int64_t(std::chrono::duration_cast<std::chrono::milliseconds>(
                               std::chrono::steady_clock::now().time_since_epoch())
                               .count());
        }>());
}

}  // namespace script
