// The routines that every script knows: texts, numbers, mathematics. Names are those of each language.
#include <algorithm>
#include <chrono>
#include <cmath>

#include "script/basic/Library_Basic.h"
#include "script/javascript/Standard.h"
#include "script/machine/Texts.h"
#include "script/pascal/Library_Pascal.h"
#include "script/Script.h"

namespace script {

using std::string;
using std::string_view;

namespace {

// Positions count letters from 1, but erase wants bytes, so the sizes of the ranges convert them.
// Deleting 2 from index 2 of "abcd" skips one byte, erases two and leaves "ad". An index or count
// below 1 changes nothing.
void Delete(string& text, int64_t index, int64_t count) {
    if (index < 1 || count < 1) return;
    const size_t begin = LetterRange(text, 0, index - 1).size();
    text.erase(begin, LetterRange(text, index - 1, count).size());
}
// An index below 1 inserts at the beginning. Index 3 in "abc" means behind two letters: "X" gives
// "abXc".
void Insert(string_view part, string& text, int64_t index) {
    text.insert(LetterRange(text, 0, std::max<int64_t>(index - 1, 0)).size(), part);
}

// Read is a template parameter, so that each use is a plain function that Native can take. Only
// Error leads to the fallback; other exceptions pass through.
template <auto Read, class T>
T Or(string_view text, T fallback) {
    try {
        return Read(text);
    } catch (const Error&) {
        return fallback;
    }
}

void Randomize() {
    // The seed only has to differ from one call to the next, so it doesn't matter that this clock
    // isn't the time of day.
    SeedRandom(uint64_t(std::chrono::steady_clock::now().time_since_epoch().count()));
}
int64_t RandomBelow(int64_t limit) {
    // RandomNumber stays below 1 and the cast drops the fraction: with limit 6, 0.99 becomes 5.94
    // and then 5. A limit of 0 or less gives 0.
    return limit > 0 ? int64_t(RandomNumber() * double(limit)) : 0;
}

void Largest(Call& call, bool max) {
    const double a = call.args[0].d, b = call.args[1].d;
    // Only NaN differs from itself. Without this test the order of the arguments would decide, as
    // std::max(1.0, NAN) is 1. The result takes the place of the first argument.
    call.args[0].d = a != a || b != b ? NAN : max ? std::max(a, b) : std::min(a, b);
}

}  // namespace

void RegisterLibrary(Registry& names) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as = nullptr) {
        names.RegisterRoutine(header, routine, as);
    };
    // Pascal, and what Basic has under the same name
    add("function Copy(s: string; Index: integer; Count: integer = MaxInt): string;", Native<&Part>());
    add("function Pos(Part, s: string): integer;", Native<&PositionOf>());
    add("procedure Delete(var s: string; Index, Count: integer);", Native<&Delete>());
    add("procedure Insert(Part: string; var s: string; Index: integer);", Native<&Insert>());
    // The last argument is passed on as a further name. With its parentheses it is no identifier
    // that a script could write.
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
    // The fallback comes back where Whole raises: StrToIntDef('x', 5) is 5.
    add("function StrToIntDef(s: string; Default: integer): integer;", Native<&Or<Whole, int64_t>>());
    add("function StrToFloatDef(s: string; Default: double): double;", Native<&Or<Number, double>>());
    add("function IntToHex(Value: integer; Digits: integer): string;", Native<[](int64_t value, int64_t digits) {
            char text[40];
            // The width is kept from 1 to 20, because a negative one would align to the left.
            // IntToHex(255, 4) is "00FF"; -1 takes 16 digits whatever the width asks for, up to
            // 16, so the buffer has room to spare.
            snprintf(text, sizeof text, "%0*llX", int(std::clamp<int64_t>(digits, 1, 20)),
                     static_cast<unsigned long long>(value));
            return string(text);
        }>());
    // Negating as unsigned avoids undefined overflow: the lowest 64-bit integer has no positive
    // counterpart and comes back unchanged.
    add("function AbsInt(x: integer): integer;", Native<[](int64_t x) { return x < 0 ? int64_t(-uint64_t(x)) : x; }>(),
        "(int)abs");
    // Unsigned for the same reason: a product that is too large wraps around, so the square of
    // 2^32 is 0.
    add("function SqrInt(x: integer): integer;", Native<[](int64_t x) { return int64_t(uint64_t(x) * uint64_t(x)); }>(),
        "(int)sqr");
    add("function MinInt(a, b: integer): integer;", Native<[](int64_t a, int64_t b) { return std::min(a, b); }>(),
        "(int)min");
    // Has the underscore because MaxInt is the constant registered below.
    add("function MaxInt_(a, b: integer): integer;", Native<[](int64_t a, int64_t b) { return std::max(a, b); }>(),
        "(int)max");
    add("function Abs(x: double): double;", Native<[](double x) { return std::abs(x); }>());
    add("function Sqr(x: double): double;", Native<[](double x) { return x * x; }>());
    // Direct hands over the call itself, which Largest reads its arguments from and writes its
    // result to.
    add("function Min(a, b: double): double;", Direct<[](Call& call) { Largest(call, false); }>());
    add("function Max(a, b: double): double;", Direct<[](Call& call) { Largest(call, true); }>());
    add("function Sqrt(x: double): double;", Native<&Root>());
    add("function Sin(x: double): double;", Native<[](double x) { return std::sin(x); }>());
    add("function Cos(x: double): double;", Native<[](double x) { return std::cos(x); }>());
    add("function Tan(x: double): double;", Native<[](double x) { return std::tan(x); }>());
    add("function ArcTan(x: double): double;", Native<[](double x) { return std::atan(x); }>());
    add("function ArcTan2(y, x: double): double;", Native<[](double y, double x) { return std::atan2(y, x); }>());
    // Outside -1 to 1 this and ArcCos give NaN, whereas Sqrt and Ln raise an error where there is
    // no result.
    add("function ArcSin(x: double): double;", Native<[](double x) { return std::asin(x); }>());
    add("function ArcCos(x: double): double;", Native<[](double x) { return std::acos(x); }>());
    add("function Exp(x: double): double;", Native<[](double x) { return std::exp(x); }>());
    add("function Ln(x: double): double;", Native<&Logarithm>());
    // Goes through Logarithm, as does Log2, so that both raise for the same values as Ln.
    add("function Log10(x: double): double;", Native<[](double x) { return Logarithm(x) / std::log(10.0); }>());
    add("function Log2(x: double): double;", Native<[](double x) { return Logarithm(x) / std::log(2.0); }>());
    add("function Power(Base, Exponent: double): double;", Native<[](double x, double y) { return Power(x, y); }>());
    add("function Pi: double;", Native<[]() { return 3.14159265358979323846; }>());
    add("function Trunc(x: double): integer;", Native<&ToInteger>());
    add("function Round(x: double): integer;", Native<&Rounded>());
    // Below zero the ways of rounding differ: for -1.5 Floor gives -2, Ceil and Trunc give -1.
    add("function Floor(x: double): integer;", Native<[](double x) { return ToInteger(std::floor(x)); }>());
    add("function Ceil(x: double): integer;", Native<[](double x) { return ToInteger(std::ceil(x)); }>());
    // Stays a double, so numbers too large for an integer keep their value. Frac keeps the sign:
    // -1.5 gives -0.5.
    add("function Int(x: double): double;", Native<[](double x) { return std::trunc(x); }>());
    add("function Frac(x: double): double;", Native<[](double x) { return x - std::trunc(x); }>());
    // The lowest bit is right for negative numbers too, where x % 2 would be -1.
    add("function Odd(x: integer): boolean;", Native<[](int64_t x) { return (x & 1) != 0; }>());
    add("function Random: double;", Native<&RandomNumber>());
    add("function RandomBelow(Limit: integer): integer;", Native<&RandomBelow>(), "(int)random");
    add("procedure Randomize;", Native<&Randomize>());
    // The limit of 32 bits, although the routines above take their integers as int64_t.
    names.RegisterConstant("MaxInt", INT32_MAX);

    RegisterBasic(names);
    RegisterPascal(names);
    RegisterJavaScript(names);
}

}  // namespace script
