// The names that only JavaScript has, besides the methods of its texts and arrays.
#include <algorithm>
#include <cmath>

#include "script/Library.h"
#include "script/Machine.h"

namespace script {
namespace {

// Reads both values before it writes, because args[0] is the first argument and also the place of
// the result. NaN is handled apart: std::max(NaN, 1) gives NaN but std::max(1, NaN) gives 1, and
// here both orders must give NaN.
void Largest(Call& call, bool max) {
    const double a = call.args[0].d, b = call.args[1].d;
    call.args[0].d = a != a || b != b ? NAN : max ? std::max(a, b) : std::min(a, b);
}

// Makes an error object, or fills in the one that is being created when self is a map. A new map
// gets the prototype that belongs to the template's type; one that exists keeps its own.
template <Standard type>
void NewError(Call& call) {
    auto* map = call.creates ? As<Map>(call.self) : nullptr;  // of a class that extends it
    // Read now, since the result takes this place at the end.
    const Slot message = call.args[0];
    if (!map) {
        map = call.heap.NewMap();
        map->prototype = call.machine.Prototype(type);
    }
    // Without a message the object gets no property of its own for it.
    if (message.bits != Undefined.bits)
        map->Put(call.heap, "message", AnyObject(call.heap.NewText(call.machine.TextOf(message)).o), Map::Hidden);
    call.args[0] = AnyObject(map);
}

}  // namespace

void RegisterJavaScript(TScriptCompiler& compiler) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        compiler.RegisterRoutine(header, routine, as);
    };
    // Of these names, atan2 is the one that is called differently in the shared library.
    for (const char* const name : {"sin", "cos", "tan", "exp", "abs", "atan2"})
        compiler.RegisterAlias(std::string("math.") + name, name == std::string_view("atan2") ? "arctan2" : name);
    compiler.RegisterAlias("math.atan", "arctan");
    compiler.RegisterAlias("math.asin", "arcsin");
    compiler.RegisterAlias("math.acos", "arccos");
    compiler.RegisterAlias("math.pow", "power");
    compiler.RegisterAlias("math.random", "random");
    add("function Sqrt(x: double): double;", Native<[](double x) { return std::sqrt(x); }>(), "math.sqrt");
    add("function Log(x: double): double;", Native<[](double x) { return std::log(x); }>(), "math.log");
    add("function Log10(x: double): double;", Native<[](double x) { return std::log10(x); }>(), "math.log10");
    add("function Log2(x: double): double;", Native<[](double x) { return std::log2(x); }>(), "math.log2");
    // The result stays a double, so NaN, infinity and numbers beyond the integers pass through.
    add("function Floor(x: double): double;", Native<[](double x) { return std::floor(x); }>(), "math.floor");
    add("function Ceil(x: double): double;", Native<[](double x) { return std::ceil(x); }>(), "math.ceil");
    // Halves go up: 2.5 gives 3 and -2.5 gives -2, where std::round would give -3.
    add("function Round(x: double): double;", Native<[](double x) { return std::floor(x + 0.5); }>(), "math.round");
    add("function Trunc(x: double): double;", Native<[](double x) { return std::trunc(x); }>(), "math.trunc");
    add("function Sign(x: double): double;", Native<[](double x) { return double((x > 0) - (x < 0)); }>(), "math.sign");
    // With one argument, the default of b lets a win: Min(5) compares 5 with 1e308.
    add("function Min(a: double; b: double = 1e308): double;", Direct<[](Call& call) { Largest(call, false); }>(),
        "math.min");
    add("function Max(a: double; b: double = -1e308): double;", Direct<[](Call& call) { Largest(call, true); }>(),
        "math.max");
    // The errors share one header. The type is also noted on the registered routine and has to
    // match the template argument of NewError, which picks the prototype.
    const auto error = [&](const char* name, Standard type, const NativeRoutine& routine) {
        compiler.RegisterRoutine("function Error(Message: variant): variant;", routine, name)->standard = type;
    };
    error("javascript:error", Standard::Error, Direct<&NewError<Standard::Error>>());
    error("javascript:typeerror", Standard::TypeError, Direct<&NewError<Standard::TypeError>>());
    error("javascript:rangeerror", Standard::RangeError, Direct<&NewError<Standard::RangeError>>());
    error("javascript:syntaxerror", Standard::SyntaxError, Direct<&NewError<Standard::SyntaxError>>());
    error("javascript:referenceerror", Standard::ReferenceError, Direct<&NewError<Standard::ReferenceError>>());
    compiler.RegisterNumber("math.pi", 3.14159265358979323846);
    compiler.RegisterNumber("math.e", 2.71828182845904523536);
    compiler.RegisterNumber("javascript:nan", NAN);
    compiler.RegisterNumber("javascript:infinity", INFINITY);
    // strtod leaves end at the start when it finds no number, which tells "abc" (NaN) from "0"
    // (0). "3.5px" gives 3.5.
    add("function ParseFloat(s: string): double;", Native<[](std::string s) {
            char* end = nullptr;
            const double value = strtod(s.c_str(), &end);
            return end == s.c_str() ? NAN : value;
        }>(),
        "javascript:parsefloat");
    // A radix outside 2 to 36 counts as 10. "ff" with 16 gives 255, "12px" gives 12, and a text
    // without digits in front gives NaN.
    add("function ParseInt(s: string; Radix: integer = 10): double;", Native<[](std::string s, int64_t radix) {
            char* end = nullptr;
            const long long value = strtoll(s.c_str(), &end, radix >= 2 && radix <= 36 ? int(radix) : 10);
            return end == s.c_str() ? NAN : double(value);
        }>(),
        "javascript:parseint");
    add("function Number(Value: variant): double;", Native<&ToNumber>(), "javascript:number");
    add("function String(Value: variant): string;", Native<[](Slot v) { return ToText(v); }>(), "javascript:string");
    add("function Boolean(Value: variant): boolean;", Native<&Truth>(), "javascript:boolean");
    add("function IsNaN(Value: variant): boolean;", Native<[](Slot v) { return ToNumber(v) != ToNumber(v); }>(),
        "javascript:isnan");
}

}  // namespace script
