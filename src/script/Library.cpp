#include "script/Library.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>

#include "script/machine/Machine.h"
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
    return ToInteger(std::nearbyint(x));
}
string Fixed(double value, int64_t digits) {
    const int wanted = int(std::clamp<int64_t>(digits, 0, 20));
    // The C library rounds what lies exactly in the middle to even digits; everybody here expects it to go up.
    char text[400];
    const int length = snprintf(text, sizeof text, "%.*f", wanted + 30, value);
    const string_view rest(text + length - 30, 30);
    if (std::isfinite(value) && rest[0] == '5' && rest.find_first_not_of('0', 1) == string_view::npos)
        value = std::nextafter(value, value < 0 ? -INFINITY : INFINITY);
    snprintf(text, sizeof text, "%.*f", wanted, value);
    return text;
}

double Number(string_view text) {
    const string trimmed = Trimmed(text);
    char* end = nullptr;
    const double value = strtod(trimmed.c_str(), &end);
    if (trimmed.empty() || *end) throw Error(Cause::Conversion, "'" + string(text) + "' is no number");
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
    return double(Seed >> 11) * 0x1p-53;
}
void SeedRandom(uint64_t seed) {
    Seed = (seed + 1) * 0x9E3779B97F4A7C15 | 1;
}

namespace {

void Delete(string& text, int64_t index, int64_t count) {
    if (index < 1 || count < 1) return;
    const size_t begin = LetterRange(text, 0, index - 1).size();
    text.erase(begin, LetterRange(text, index - 1, count).size());
}
void Insert(string_view part, string& text, int64_t index) {
    text.insert(LetterRange(text, 0, std::max<int64_t>(index - 1, 0)).size(), part);
}

template <auto Read, class T>
T Or(string_view text, T fallback) {
    try {
        return Read(text);
    } catch (const Error&) {
        return fallback;
    }
}

void Randomize() {
    SeedRandom(uint64_t(std::chrono::steady_clock::now().time_since_epoch().count()));
}
int64_t RandomBelow(int64_t limit) {
    return limit > 0 ? int64_t(RandomNumber() * double(limit)) : 0;
}

void Largest(Call& call, bool max) {
    const double a = call.args[0].d, b = call.args[1].d;
    call.args[0].d = a != a || b != b ? NAN : max ? std::max(a, b) : std::min(a, b);
}

}  // namespace

void RegisterLibrary(TScriptCompiler& compiler) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as = nullptr) {
        compiler.RegisterRoutine(header, routine, as);
    };
    // Pascal, and what Basic has under the same name
    add("function Copy(s: string; Index: integer; Count: integer = MaxInt): string;", Native<&Part>());
    add("function Pos(Part, s: string): integer;", Native<&PositionOf>());
    add("procedure Delete(var s: string; Index, Count: integer);", Native<&Delete>());
    add("procedure Insert(Part: string; var s: string; Index: integer);", Native<&Insert>());
    add("procedure SetTextLength(var s: string; Length: integer);", Native<&SetTextLength>(), "(setlength)");
    add("function UpperCase(s: string): string;", Native<[](string s) { return Cased(s, true); }>());
    add("function LowerCase(s: string): string;", Native<[](string s) { return Cased(s, false); }>());
    add("function Trim(s: string): string;", Native<&Trimmed>());
    add("function StringReplace(s, What, ByWhat: string): string;", Native<&Replaced>());
    add("function IntToStr(Value: integer): string;", Native<[](int64_t v) { return std::to_string(v); }>());
    add("function FloatToStr(Value: extended): string;", Native<&NumberText>());
    add("function FloatToStrF(Value: extended; Digits: integer): string;", Native<&Fixed>());
    add("function StrToInt(s: string): integer;", Native<&Whole>());
    add("function StrToFloat(s: string): double;", Native<&Number>());
    add("function StrToIntDef(s: string; Default: integer): integer;", Native<&Or<Whole, int64_t>>());
    add("function StrToFloatDef(s: string; Default: double): double;", Native<&Or<Number, double>>());
    add("function IntToHex(Value: integer; Digits: integer): string;", Native<[](int64_t value, int64_t digits) {
            char text[40];
            snprintf(text, sizeof text, "%0*llX", int(std::clamp<int64_t>(digits, 1, 20)),
                     static_cast<unsigned long long>(value));
            return string(text);
        }>());
    add("function AbsInt(x: integer): integer;", Native<[](int64_t x) { return x < 0 ? int64_t(-uint64_t(x)) : x; }>(),
        "(int)abs");
    add("function SqrInt(x: integer): integer;", Native<[](int64_t x) { return int64_t(uint64_t(x) * uint64_t(x)); }>(),
        "(int)sqr");
    add("function MinInt(a, b: integer): integer;", Native<[](int64_t a, int64_t b) { return std::min(a, b); }>(),
        "(int)min");
    add("function MaxInt_(a, b: integer): integer;", Native<[](int64_t a, int64_t b) { return std::max(a, b); }>(),
        "(int)max");
    add("function Abs(x: double): double;", Native<[](double x) { return std::abs(x); }>());
    add("function Sqr(x: double): double;", Native<[](double x) { return x * x; }>());
    add("function Min(a, b: double): double;", Direct<[](Call& call) { Largest(call, false); }>());
    add("function Max(a, b: double): double;", Direct<[](Call& call) { Largest(call, true); }>());
    add("function Sqrt(x: double): double;", Native<&Root>());
    add("function Sin(x: double): double;", Native<[](double x) { return std::sin(x); }>());
    add("function Cos(x: double): double;", Native<[](double x) { return std::cos(x); }>());
    add("function Tan(x: double): double;", Native<[](double x) { return std::tan(x); }>());
    add("function ArcTan(x: double): double;", Native<[](double x) { return std::atan(x); }>());
    add("function ArcTan2(y, x: double): double;", Native<[](double y, double x) { return std::atan2(y, x); }>());
    add("function ArcSin(x: double): double;", Native<[](double x) { return std::asin(x); }>());
    add("function ArcCos(x: double): double;", Native<[](double x) { return std::acos(x); }>());
    add("function Exp(x: double): double;", Native<[](double x) { return std::exp(x); }>());
    add("function Ln(x: double): double;", Native<&Logarithm>());
    add("function Log10(x: double): double;", Native<[](double x) { return Logarithm(x) / std::log(10.0); }>());
    add("function Log2(x: double): double;", Native<[](double x) { return Logarithm(x) / std::log(2.0); }>());
    add("function Power(Base, Exponent: double): double;", Native<[](double x, double y) { return Power(x, y); }>());
    add("function Pi: double;", Native<[]() { return 3.14159265358979323846; }>());
    add("function Trunc(x: double): integer;", Native<&ToInteger>());
    add("function Round(x: double): integer;", Native<&Rounded>());
    add("function Floor(x: double): integer;", Native<[](double x) { return ToInteger(std::floor(x)); }>());
    add("function Ceil(x: double): integer;", Native<[](double x) { return ToInteger(std::ceil(x)); }>());
    add("function Int(x: double): double;", Native<[](double x) { return std::trunc(x); }>());
    add("function Frac(x: double): double;", Native<[](double x) { return x - std::trunc(x); }>());
    add("function Odd(x: integer): boolean;", Native<[](int64_t x) { return (x & 1) != 0; }>());
    add("function Random: double;", Native<&RandomNumber>());
    add("function RandomBelow(Limit: integer): integer;", Native<&RandomBelow>(), "(int)random");
    add("procedure Randomize;", Native<&Randomize>());
    compiler.RegisterConstant(0, "MaxInt", INT32_MAX);

    RegisterBasic(compiler);
    RegisterPascal(compiler);
    RegisterJavaScript(compiler);
}

}  // namespace script
