// The routines that only Basic knows.
#include <algorithm>
#include <cmath>

#include "script/Library.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// strtod needs a null character at the end, which a string_view doesn't promise, hence the copy.
// "12 kg" gives 12, and a text that begins with no number gives 0.
double Leading(string_view text) {  // reads as far as there is a number
    return strtod(string(text).c_str(), nullptr);
}

}  // namespace

// Each call of add joins a header in Pascal's notation, default values included, to native code
// and to a name that starts with "basic:".
void RegisterBasic(TScriptCompiler& compiler) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        compiler.RegisterRoutine(header, routine, as);
    };
    add("function Mid(s: string; Index: integer; Count: integer = MaxInt): string;", Native<&Part>(), "basic:mid");
    add("function Left(s: string; Count: integer): string;",
        Native<[](string_view s, int64_t n) { return Part(s, 1, n); }>(), "basic:left");
    // Starts n letters before the end: of 5 letters, n = 2 starts at 4. An n beyond the length
    // starts at 1, and a negative one counts as 0 and starts behind the last letter.
    add("function Right(s: string; Count: integer): string;", Native<[](string_view s, int64_t n) {
            return Part(s, std::max<int64_t>(int64_t(LetterCount(s)) - std::max<int64_t>(n, 0), 0) + 1, n);
        }>(),
        "basic:right");
    // The script gives the text first, while PositionOf wants the part first.
    add("function InStr(s, Part: string): integer;",
        Native<[](string_view s, string_view part) { return PositionOf(part, s); }>(), "basic:instr");
    add("function UCase(s: string): string;", Native<[](string s) { return Cased(s, true); }>(), "basic:ucase");
    add("function LCase(s: string): string;", Native<[](string s) { return Cased(s, false); }>(), "basic:lcase");
    add("function Replace(s, What, ByWhat: string): string;", Native<&Replaced>(), "basic:replace");
    add("function Str(Value: variant): string;", Native<[](Slot v) { return ToText(v); }>(), "basic:str");
    add("function CStr(Value: variant): string;", Native<[](Slot v) { return ToText(v); }>(), "basic:cstr");
    add("function Val(s: string): double;", Native<&Leading>(), "basic:val");
    add("function CInt(Value: double): integer;", Native<&Rounded>(), "basic:cint");
    add("function CLng(Value: double): integer;", Native<&Rounded>(), "basic:clng");
    add("function CDbl(Value: double): double;", Native<[](double v) { return v; }>(), "basic:cdbl");
    // Rounds down before the conversion, so -2.5 becomes -3.
    add("function Int(x: double): integer;", Native<[](double x) { return ToInteger(std::floor(x)); }>(), "basic:int");
    add("function Fix(x: double): integer;", Native<&ToInteger>(), "basic:fix");
    add("function Sqr(x: double): double;", Native<&Root>(), "basic:sqr");
    add("function Log(x: double): double;", Native<&Logarithm>(), "basic:log");
    add("function Atn(x: double): double;", Native<[](double x) { return std::atan(x); }>(), "basic:atn");
    // At most one of the two comparisons holds, which leaves 1, 0 or -1, and 0 for NaN.
    add("function Sgn(x: double): integer;", Native<[](double x) { return (x > 0) - (x < 0); }>(), "basic:sgn");
    compiler.RegisterAlias("basic:rnd", "random");
    add("function Space(Count: integer): string;", Native<[](int64_t n) {
            string text;
            SetTextLength(text, n);
            return text;
        }>(),
        "basic:space");
    // NaN is the one number that differs from itself, so this is false exactly when ToNumber
    // yields NaN.
    add("function IsNumeric(Value: variant): boolean;", Native<[](Slot v) { return ToNumber(v) == ToNumber(v); }>(),
        "basic:isnumeric");
}

}  // namespace script
