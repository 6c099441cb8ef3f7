/*
 * Cuts, searches and changes texts, reads numbers out of them and rounds and prints numbers, for
 * script libraries. Texts are UTF-8 while positions count characters, so LetterRange and
 * LetterCount translate between the two and the searching itself works on bytes. Number and Whole
 * go through Trimmed and then demand that the parser uses up all that is left, or raise a
 * conversion error. RandomNumber and SeedRandom share one Seed for the whole process.
 */
#include "script/machine/Texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "vcl/SysUtils.h"

namespace script {

using std::string;
using std::string_view;

string Cased(string text, bool upper) {
    bool plain = true;
    for (char& c : text) {
        c = upper && c >= 'a' && c <= 'z' ? char(c - 32) : !upper && c >= 'A' && c <= 'Z' ? char(c + 32) : c;
        plain &= uint8_t(c) < 128;
    }
    // With nothing but ASCII the loop has done all the work; other letters need the system's wide
    // functions.
    if (plain) return text;
    return StringToUtf8(upper ? AnsiUpperCase(Utf8ToString(text)) : AnsiLowerCase(Utf8ToString(text)));
}
string Trimmed(string_view text) {
    while (!text.empty() && uint8_t(text.front()) <= ' ') text.remove_prefix(1);
    while (!text.empty() && uint8_t(text.back()) <= ' ') text.remove_suffix(1);
    return string(text);
}
// Positions count from 1.
string Part(string_view text, int64_t index, int64_t count) {
    return string(LetterRange(text, std::max<int64_t>(index - 1, 0), count));
}
int64_t PositionOf(string_view part, string_view text) {
    const size_t at = part.empty() ? string_view::npos : text.find(part);
    // PositionOf("c", "äbc") finds byte 3, counts two characters before it and gives 3.
    return at == string_view::npos ? 0 : int64_t(LetterCount(text.substr(0, at))) + 1;
}
void SetTextLength(string& text, int64_t length) {
    if (length < 0 || length > 100000000) throw Error("A text can't have this length");
    const int64_t old = int64_t(LetterCount(text));
    if (length > old)
        text.append(size_t(length - old), ' ');
    else
        text.resize(LetterRange(text, 0, length).size());
}
string Replaced(string_view text, string_view what, string_view with) {
    string result;
    // An empty text would be found at 0 without end. What was put in isn't searched again, as only
    // the rest behind the match stays in text.
    for (size_t at; !what.empty() && (at = text.find(what)) != string_view::npos; text.remove_prefix(at + what.size()))
        result.append(text.substr(0, at)).append(with);
    return result.append(text);
}
string Backwards(string_view text) {
    string result;
    for (size_t end = text.size(); end;) {
        size_t start = end - 1;
        while (start && (text[start] & 0xC0) == 0x80) start--;
        result += text.substr(start, end - start);
        end = start;
    }
    return result;
}
double Root(double x) {
    return x < 0 ? throw Error("There is no square root of a negative number") : std::sqrt(x);
}
double Logarithm(double x) {
    return x <= 0 ? throw Error("There is no logarithm of this number") : std::log(x);
}
int64_t Rounded(double x) {
    // Halves go to the even neighbour in the default rounding mode: 2.5 gives 2, 3.5 gives 4.
    return ToInteger(std::nearbyint(x));
}
string Fixed(double value, int64_t digits) {
    const int wanted = int(std::clamp<int64_t>(digits, 0, 20));
    // The C library rounds what lies exactly in the middle to even digits; everybody here expects it to go up.
    const string exact = PrintNumber(value, std::chars_format::fixed, wanted + 30);
    // The first digit that will be cut off: 0.125 with 2 digits has its 5 at place 4. As only
    // zeros follow, the next larger double is printed and gives 0.13, while 2.675, stored a little
    // below that, stays 2.67.
    const size_t rest = std::max<size_t>(exact.size(), 30) - 30;
    if (std::isfinite(value) && exact[rest] == '5' && exact.find_first_not_of('0', rest + 1) == string::npos)
        value = std::nextafter(value, value < 0 ? -INFINITY : INFINITY);
    return PrintNumber(value, std::chars_format::fixed, wanted);
}

double Number(string_view text) {
    const string trimmed = Trimmed(text);
    double value = 0;
    const auto [end, problem] = ReadNumber(trimmed, value);
    if (problem != std::errc() || end != trimmed.data() + trimmed.size())
        throw Error(Cause::Conversion, "'" + string(text) + "' is no number");
    return value;
}
// Also "$FF", "0xFF" and "-$10".
int64_t Whole(string_view text) {
    const string trimmed = Trimmed(text);
    string_view digits = trimmed;
    const bool negative = digits.starts_with('-');
    if (negative || digits.starts_with('+')) digits.remove_prefix(1);
    const size_t mark = digits.starts_with('$') ? 1 : digits.starts_with("0x") || digits.starts_with("0X") ? 2 : 0;
    digits.remove_prefix(mark);
    uint64_t value = 0;
    const auto [end, problem] = std::from_chars(digits.data(), digits.data() + digits.size(), value, mark ? 16 : 10);
    // The amount is read unsigned, so that -9223372036854775808 fits, too. Hexadecimal digits may
    // fill all 64 bits: $FFFFFFFFFFFFFFFF gives -1.
    const bool fits = problem == std::errc() && (mark || value <= uint64_t(INT64_MAX) + negative);
    if (!fits || end != digits.data() + digits.size())
        throw Error(Cause::Conversion, "'" + string(text) + "' is no whole number");
    return int64_t(negative ? -value : value);
}

static uint64_t Seed = 0x9E3779B97F4A7C15;
double RandomNumber() {
    Seed ^= Seed << 13;
    Seed ^= Seed >> 7;
    Seed ^= Seed << 17;
    // The upper 53 bits fit a double exactly, so the result can't round up to 1.
    return double(Seed >> 11) * 0x1p-53;
}
void SeedRandom(uint64_t seed) {
    // A Seed of 0 would stay 0 through all the shifts, so the lowest bit is set.
    Seed = (seed + 1) * 0x9E3779B97F4A7C15 | 1;
}

double NumberIn(Slot value) {
    const double number = ToNumber(value);
    if (number != number) throw Error(Cause::Conversion, "'" + ToText(value) + "' is no number");
    return number;
}

}  // namespace script
