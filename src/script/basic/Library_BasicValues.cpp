// What only Basic can do with numbers, arrays, errors. Names in brackets are those that the compiler calls.
#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <ctime>
#include <limits>

#include "script/basic/Library_Basic.h"

namespace script {

using std::string;
using std::string_view;

// Supplies Basic's conversions, arithmetic, array handling, type names, errors and constants, and
// registers them for the compiler. Routines that take a script's array reach it through ArrayIn,
// which gives the array itself, so sorting or reversing is seen by whoever else holds it. Slots of
// a typed array are turned into variants with ToAny before they are compared or converted. Resize,
// ToArray, and the trio of GoSub, Return and Restore work directly on the registers of the call
// and depend on their layout.
Slot NewTextArray(Heap& heap, const std::vector<string>& texts) {
    Items* const list = heap.NewItems(&AnyArrayType, 0);
    for (const string& text : texts) heap.Push(list, AnyObject(heap.NewText(text).o));
    return {.o = list};
}
// Items whose type has no element type are refused as well. The reference is to the script's own
// object; Sort, CopyArray and the GoSub routines cast the const away to change it in place.
const Items& ArrayIn(Slot value) {
    const Items* const items = As<Items>(value);
    if (!items || !items->type->element) throw Error("An array is expected here");
    return *items;
}

namespace {

// ---- Numbers

double Val(string_view text) {  // reads as far as there is a number, over blanks
    string plain;
    for (const char c : text)
        if (c != ' ' && c != '\t') plain += c == 'd' || c == 'D' ? 'e' : c;
    if (plain.size() > 2 && plain[0] == '&' && (plain[1] | 32) == 'h')
        return double(strtoll(plain.c_str() + 2, nullptr, 16));
    // Cuts at the first character that can't belong to a number: "12.5kg" becomes "12.5". When all
    // of them fit, the search gives npos and min keeps the full length.
    plain.resize(std::min(plain.find_first_not_of("+-.0123456789eE"), plain.size()));
    double value = 0;
    ReadNumber(plain, value);
    return value;
}
// A number that isn't negative gets a blank where the minus would stand: " 5" but "-5".
string Str(Slot value) {
    const double number = NumberIn(value);
    return (number < 0 ? "" : " ") + NumberText(number);
}

// Round(2.125, 2) scales to 212.5, goes to 212 and gives 2.12. Scaled values from 1e15 on are
// returned unchanged, and so is NaN, for which the comparison is false.
double Round(double value, int64_t digits) {  // a half goes to the even neighbour
    const double factor = Power(10.0, double(std::clamp<int64_t>(digits, 0, 15)));
    return std::abs(value * factor) < 1e15 ? std::nearbyint(value * factor) / factor : value;
}
// The pattern must expect an unsigned long long. Negative numbers appear as their 64 bits, so -1
// in hex is sixteen times F; the longest octal text has 22 digits and fits.
string Digits(Slot value, const char* pattern) {
    char text[40];
    snprintf(text, sizeof text, pattern, static_cast<unsigned long long>(Rounded(NumberIn(value))));
    return text;
}
// 0 repeats the last number, a negative mode seeds the generator first so that the same mode gives
// the same number again, and others go on. "last" is shared by all callers and is 0 before the
// first draw.
double Rnd(double mode) {
    static double last = 0;
    if (mode < 0) SeedRandom(uint64_t(int64_t(mode * -1000)));
    if (mode != 0) last = RandomNumber();
    return last;
}
// The words are understood in any case; another text counts by its number, so "0" is false and "2"
// is true.
bool ToBool(Slot value) {
    if (!IsText(value)) return Truth(value);
    const string text = Cased(ToText(value), false);
    return text == "true" || (text != "false" && NumberIn(value) != 0);
}
// Sign: 0 and, 1 or, 2 xor. Bits of numbers, unless both are conditions.
Slot Bits(Slot a, Slot b, int64_t sign) {
    const auto apply = [&](int64_t x, int64_t y) { return sign == 0 ? x & y : sign == 1 ? x | y : x ^ y; };
    // Two conditions give a condition again, not a number.
    if (Tag(a) == TagBool && Tag(b) == TagBool) return AnyBool(apply(a.bits & 1, b.bits & 1), true);
    const auto whole = [](Slot value) {
        // True counts as -1, which has every bit set, so True And 6 gives 6 rather than 0.
        return Tag(value) == TagBool ? -int64_t(value.bits & 1) : Rounded(NumberIn(value));
    };
    return RealSlot(double(apply(whole(a), whole(b))));
}

// ---- Arrays and variants

Items* Resized(Heap& heap, Items* old, const Type* type, const Slot* bounds, int64_t dimensions, bool preserve) {
    const int64_t low = bounds[0].i, high = bounds[1].i;
    // A high bound just below the low one is allowed and gives an empty array.
    if (high < low - 1 || high - low > int64_t(1) << 32 || std::abs(low) > int64_t(1) << 32)
        throw Error("An array can't go from " + std::to_string(low) + " to " + std::to_string(high));
    const size_t length = size_t(high - low + 1);
    const Type* const element = type->element;
    // Only here does the script's array stay the same object, so other holders see the new length.
    // Another low bound or more dimensions need a new outer array.
    if (preserve && old && old->type == type && old->low == low && dimensions == 1) {  // grows where it is
        const size_t before = old->slots.size();
        // The heap is told of the added bytes before the slots take them.
        if (length > before) heap.Grow(old, (length - before) * sizeof(Slot));
        old->slots.resize(length, Slot{});
        // The new slots are zero already, so the loop ends at once when the default is zero too.
        for (size_t i = before; i < length && heap.Default(element).bits; i++) old->slots[i] = heap.Default(element);
        return old;
    }
    Items* const made = heap.NewItems(type, length);
    made->low = low;
    // One dimension of simple elements with nothing to keep needs no filling.
    if (dimensions == 1 && element->kind <= Kind::Text && !(preserve && old)) return made;
    const bool nested = element->kind == Kind::Any;
    for (size_t i = 0; i < length; i++) {
        // Elements keep their index, not their position. From 0 To 3 into 1 To 5, the first new
        // slot looks at 0 + 1 - 0 = 1, and the last at 5, which didn't exist and gets the default.
        const int64_t index = int64_t(i) + low - (old ? old->low : 0);
        const bool kept = preserve && old && index >= 0 && size_t(index) < old->slots.size();
        const Slot before = kept ? old->slots[size_t(index)] : Slot{};
        if (dimensions == 1) {
            made->slots[i] = kept ? before : heap.Default(element);
            continue;
        }
        // Rows of a variant array are wrapped as variants, while rows of a typed array are bare
        // object pointers; reading and storing must follow the same distinction.
        Items* const inner = !kept ? nullptr : nested ? As<Items>(before) : static_cast<Items*>(before.o);
        const Type* const part = nested ? &AnyArrayType : element;
        // An old row of another type is not carried over; a new one is made in its place.
        Items* const row =
            Resized(heap, inner && inner->type == part ? inner : nullptr, part, bounds + 2, dimensions - 1, preserve);
        made->slots[i] = nested ? AnyObject(row) : Slot{.o = row};
    }
    return made;
}
// args: the old array, its type, the number of dimensions, and their bounds. None: the old bounds, all empty.
void Resize(Call& call) {
    Slot* const args = call.args;
    const auto* const type = static_cast<const Type*>(args[1].p);
    Items* old = As<Items>(args[0]);
    // An array with other elements can't be kept and counts as none.
    if (old && old->type->element != type->element) old = nullptr;
    if (args[2].i) {
        // The pointer itself serves as the flag: an old array that is handed over is preserved,
        // and without one everything is new.
        args[0].o = Resized(call.heap, old, type, args + 3, args[2].i, old);
        return;
    }
    std::vector<Slot> bounds;
    // Follows the first element of each level to collect the bounds again, so the first row speaks
    // for all. An array of 0 To 2 by 1 To 4 gives 0, 2, 1, 4, which is two dimensions. An empty
    // level ends the walk.
    for (const Items* at = old; at && at->type->kind == Kind::Array;) {
        bounds.push_back(IntSlot(at->low));
        bounds.push_back(IntSlot(at->low + int64_t(at->slots.size()) - 1));
        const Kind inner = at->slots.empty() ? Kind::Void : at->type->element->kind;
        at = inner == Kind::Any     ? As<Items>(at->slots[0])
             : inner == Kind::Array ? static_cast<const Items*>(at->slots[0].o)
                                    : nullptr;
    }
    // Without an old array there are no bounds, and the variable stays without one.
    args[0].o =
        bounds.empty() ? nullptr : Resized(call.heap, nullptr, type, bounds.data(), int64_t(bounds.size() / 2), false);
}
// Arrays of another type are copied into one of this type.
void ToArray(Call& call) {
    const auto* const type = static_cast<const Type*>(call.args[1].p);
    const Slot given = call.args[0];
    if (!Given(given)) {
        call.args[0] = {};
        return;
    }
    const Items& from = ArrayIn(given);
    // With equal elements the same object is passed on, so changes made through the result reach
    // the given array. Only other types are copied.
    if (from.type == type || (from.type->element == type->element)) {
        call.args[0].o = ObjectOf(given);
        return;
    }
    Items* const made = call.heap.NewItems(type, from.slots.size());
    made->low = from.low;
    for (size_t i = 0; i < made->slots.size(); i++) {
        const Slot item = ToAny(from.slots[i], from.type->element);
        // Rows are converted by a nested call with its own two arguments; its result replaces the
        // first of them.
        if (type->element->kind == Kind::Array) {
            Slot inner[] = {item, PointerSlot(type->element)};
            Call nested{inner, call.heap, call.objects, call.machine};
            ToArray(nested);
            made->slots[i] = inner[0];
        } else {
            made->slots[i] = call.heap.Copy(call.machine.CheckedFromAny(item, type->element), type->element);
        }
    }
    call.args[0].o = made;
}
// Without an array the bounds are 0 and -1, so a loop from LBound to UBound doesn't run. Further
// dimensions are found through the first element of each level, which is why an empty level
// raises.
int64_t Bound(Slot array, int64_t dimension, bool upper) {
    if (!Given(array)) return upper ? -1 : 0;
    const Items* items = &ArrayIn(array);
    for (; dimension > 1; dimension--) {
        if (items->slots.empty()) throw Error("This array has fewer dimensions");
        items = &ArrayIn(ToAny(items->slots[0], items->type->element));
    }
    return upper ? items->low + int64_t(items->slots.size()) - 1 : items->low;
}
// Sorts by number if every element is one, and otherwise all of them as texts, where "10" comes
// before "9". The original slots are moved along with their keys, so elements keep their type.
void Sort(Slot array) {
    Items& items = const_cast<Items&>(ArrayIn(array));
    const Type* const type = items.type->element;
    std::vector<std::pair<double, Slot>> numbers;
    std::vector<std::pair<string, Slot>> texts;
    bool numeric = true;
    for (const Slot slot : items.slots) {
        const Slot value = ToAny(slot, type);
        // The comparison of a number with itself fails for NaN, which would also break the order
        // that the sort needs. Once false, "numeric" stays false and the remaining keys are mere
        // fillers.
        numeric &= !IsObject(value) && ToNumber(value) == ToNumber(value);
        numbers.emplace_back(numeric ? ToNumber(value) : 0, slot);
    }
    const auto put = [&](auto& sorted) {
        // A stable sort leaves elements with equal keys in their order.
        std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        for (size_t i = 0; i < sorted.size(); i++) items.slots[i] = sorted[i].second;
    };
    if (numeric) return put(numbers);
    for (const Slot slot : items.slots) texts.emplace_back(ToText(ToAny(slot, type)), slot);
    put(texts);
}
// From, Into and how many elements
void CopyArray(Call& call) {
    const Items& from = ArrayIn(call.args[0]);
    Items& into = const_cast<Items&>(ArrayIn(call.args[1]));
    // A negative count becomes a huge one here, so the next test refuses it as well. Counting
    // starts at the first element of each array, whatever their low bounds.
    const auto count = size_t(call.args[2].i);
    if (count > from.slots.size() || count > into.slots.size())
        throw Error(Cause::Range, "'Array.Copy' reaches outside of an array");
    for (size_t i = 0; i < count; i++) {
        const Slot value = ToAny(from.slots[i], from.type->element);
        // Each value is turned into the element type of the target, so the two arrays may differ
        // in type.
        into.slots[i] = call.heap.Copy(call.machine.CheckedFromAny(value, into.type->element), into.type->element);
    }
}
// The answer is an index as the script counts. "Not found" is one below the low bound: -1 for an
// array from 0, but 0 for one from 1.
int64_t IndexIn(Slot array, Slot value) {
    const Items& items = ArrayIn(array);
    for (size_t i = 0; i < items.slots.size(); i++)
        if (EqualAny(ToAny(items.slots[i], items.type->element), value, false)) return int64_t(i) + items.low;
    return items.low - 1;
}

}  // namespace

string TypeNameInBasic(HostObjects& objects, Slot value) {
    // Numbers carry no type of their own, so the value decides: 3.0 is an "Integer", while 2.5 and
    // 3000000000 are a "Double". VarType has the same test, and the two must agree.
    if (IsNumber(value))
        return value.d == std::floor(value.d) && std::abs(value.d) < 2147483648.0 ? "Integer" : "Double";
    if (Tag(value) == TagBool) return "Boolean";
    if (Tag(value) == TagNone) return value.bits == Null.bits ? "Nothing" : "Empty";
    if (Tag(value) == TagHost) return objects.ClassOf(HostOf(value))->name;
    if (IsText(value)) return "String";
    const Items* const items = As<Items>(value);
    if (!items) return ObjectOf(value)->type ? ObjectOf(value)->type->name : "Object";
    // Items without an element type, and those of a fixed kind, go by the name of their type
    // instead of being shown as arrays.
    if (!items->type->element || items->type->kind == Kind::Fixed) return items->type->name;
    const Kind kind = items->type->element->kind;
    return kind == Kind::Int    ? "Integer()"
           : kind == Kind::Real ? "Double()"
           : kind == Kind::Text ? "String()"
                                : "Variant()";
}
namespace {

// The codes must match the constants "vbinteger" to "vbarray" registered below. An array is 8192 +
// 12 = 8204 whatever its elements, and Null gives 9 as objects do, on which "IsObject" relies.
int64_t VarType(Slot value) {
    if (IsNumber(value)) return value.d == std::floor(value.d) && std::abs(value.d) < 2147483648.0 ? 3 : 5;
    if (Tag(value) == TagBool) return 11;
    if (Tag(value) == TagNone) return value.bits == Null.bits ? 9 : 0;
    if (IsText(value)) return 8;
    const Items* const items = As<Items>(value);
    return items && items->type->element ? 8204 : 9;
}
// Choose(2, "a", "b"); Switch(x < 0, "minus", x > 0, "plus")
Slot Choose(int64_t index, Slot values) {
    const Items& items = ArrayIn(values);
    return index >= 1 && size_t(index) <= items.slots.size() ? items.slots[size_t(index) - 1] : Null;
}
Slot Switch(Slot values) {
    // Conditions and values alternate, and the first true condition wins. A last condition without
    // a value is ignored, and Null is the answer when none holds.
    const Items& items = ArrayIn(values);
    for (size_t i = 0; i + 1 < items.slots.size(); i += 2)
        if (Truth(items.slots[i])) return items.slots[i + 1];
    return Null;
}

}  // namespace

void RegisterBasicValues(Registry& names) {
    // The header declares the parameters, "as" is the name to register. Native wraps a plain
    // function; Direct hands over the Call, whose args hold the arguments and whose args[0] takes
    // the result.
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        names.RegisterRoutine(header, routine, as);
    };
    // Conversions
    add("function Str(Value: variant): string;", Native<&Str>(), "basic:str");
    add("function CStr(Value: variant): string;", Native<[](Slot v) { return ToText(v); }>(), "basic:cstr");
    add("function Val(s: string): double;", Native<&Val>(), "basic:val");
    for (const char* const name :
         {"basic:cint", "basic:clng", "basic:cshort", "basic:cbyte", "basic:integer.parse", "basic:convert.toint32"})
        add("function CInt(Value: variant): integer;", Native<[](Slot v) { return Rounded(NumberIn(v)); }>(), name);
    for (const char* const name :
         {"basic:cdbl", "basic:csng", "basic:cdec", "basic:ccur", "basic:double.parse", "basic:convert.todouble"})
        add("function CDbl(Value: variant): double;", Native<&NumberIn>(), name);
    add("function CBool(Value: variant): boolean;", Native<&ToBool>(), "basic:cbool");
    add("function CVar(Value: variant): variant;", Native<[](Slot v) { return v; }>(), "basic:cvar");
    add("function Hex(Value: variant): string;", Native<[](Slot v) { return Digits(v, "%llX"); }>(), "basic:hex");
    // Base 10 leaves early, so it also takes fractions and texts. The other bases write the 64
    // bits without a sign: 10 to the base 2 is "1010", and the longest result has 64 digits, which
    // fits.
    add("function ToString(Value: variant; Base: integer = 10): string;", Native<[](Slot value, int64_t base) {
            if (base == 10) return ToText(value);
            char digits[70] = "";
            if (base != 2 && base != 8 && base != 16) throw Error("Numbers are written to the base 2, 8, 10 or 16");
            const auto [end, problem] =
                std::to_chars(digits, std::end(digits), uint64_t(Rounded(NumberIn(value))), int(base));
            // to_chars writes no closing zero, so the end it returns sets the length.
            return string(digits, end);
        }>(),
        "basic:convert.tostring");
    add("function Oct(Value: variant): string;", Native<[](Slot v) { return Digits(v, "%llo"); }>(), "basic:oct");
    add("function Bits(a, b: variant; Sign: integer): variant;", Native<&Bits>(), "(bits)");

    // Mathematics
    add("function Int(x: double): integer;", Native<[](double x) { return ToInteger(std::floor(x)); }>(), "basic:int");
    add("function Fix(x: double): integer;", Native<&ToInteger>(), "basic:fix");
    add("function Log(x: double): double;", Native<&Logarithm>(), "basic:log");
    add("function Atn(x: double): double;", Native<[](double x) { return std::atan(x); }>(), "basic:atn");
    add("function Rnd(Mode: double = 1): double;", Native<&Rnd>(), "basic:rnd");
    // The same seed gives the same sequence again, and up to three decimals of it count. Without a
    // seed the clock provides one.
    add("procedure Randomize(Seed: variant = nil);", Native<[](Slot seed) {
            SeedRandom(Given(seed) ? uint64_t(int64_t(NumberIn(seed) * 1000))
                                   : uint64_t(std::chrono::system_clock::now().time_since_epoch().count()));
        }>(),
        "basic:randomize");
    add("function Timer: double;", Native<[] {  // seconds since midnight
            const auto now = std::chrono::system_clock::now().time_since_epoch();
            const std::time_t seconds = std::chrono::duration_cast<std::chrono::seconds>(now).count();
            const std::tm* const local = std::localtime(&seconds);
            // The whole seconds and the fraction come from one reading of the clock, so they fit
            // together.
            const double fraction = std::chrono::duration<double>(now).count() - double(seconds);
            return local->tm_hour * 3600 + local->tm_min * 60 + local->tm_sec + fraction;
        }>(),
        "basic:timer");
    for (const char* const name : {"basic:sqr", "basic:math.sqrt"})
        add("function Sqr(x: double): double;", Native<&Root>(), name);
    // The two comparisons give 1 or 0 each: -2 makes 0 - 1 = -1, and NaN makes 0.
    for (const char* const name : {"basic:sgn", "basic:math.sign"})
        add("function Sgn(x: double): integer;", Native<[](double x) { return int64_t((x > 0) - (x < 0)); }>(), name);
    for (const char* const name : {"basic:round", "basic:math.round"})
        add("function Round(x: double; Digits: integer = 0): double;", Native<&Round>(), name);
    add("function Log(x: double; Base: double = 2.718281828459045): double;",
        Native<[](double x, double base) { return Logarithm(x) / Logarithm(base); }>(), "basic:math.log");
    static constexpr const char* math[][2] = {
        {"sin", "sin"},     {"cos", "cos"},     {"tan", "tan"},      {"exp", "exp"},
        {"abs", "abs"},     {"asin", "arcsin"}, {"acos", "arccos"},  {"atan", "arctan"},
        {"min", "min"},     {"max", "max"},     {"pow", "power"},    {"atan2", "arctan2"},
        {"log10", "log10"}, {"floor", "floor"}, {"ceiling", "ceil"}, {"truncate", "trunc"}};
    for (const auto& [name, of] : math) names.RegisterAlias(string("basic:math.") + name, of);
    names.RegisterNumber("basic:math.pi", 3.14159265358979323846);
    names.RegisterNumber("basic:math.e", 2.71828182845904523536);
    constexpr double infinite = std::numeric_limits<double>::infinity();
    names.RegisterNumber("basic:double.nan", NAN);
    names.RegisterNumber("basic:double.positiveinfinity", infinite);
    names.RegisterNumber("basic:double.negativeinfinity", -infinite);
    names.RegisterNumber("basic:double.maxvalue", std::numeric_limits<double>::max());
    // lowest() is the most negative number, whereas min() would be the smallest positive one.
    names.RegisterNumber("basic:double.minvalue", std::numeric_limits<double>::lowest());
    names.RegisterNumber("basic:double.epsilon", std::numeric_limits<double>::denorm_min());
    add("function IsNaN(x: double): boolean;", Native<[](double x) { return x != x; }>(), "basic:double.isnan");
    add("function Tanh(x: double): double;", Native<[](double x) { return std::tanh(x); }>(), "basic:math.tanh");
    // The low bound is applied last, so it wins if the bounds are swapped; NaN also ends up as the
    // low bound.
    add("function Clamp(x, Low, High: double): double;",
        Native<[](double x, double low, double high) { return std::max(low, std::min(x, high)); }>(),
        "basic:math.clamp");

    // Arrays and variants
    add("function Resize(Old: variant; Kind, Dimensions: integer): integer;", Direct<&Resize>(), "(resize)");
    add("function ToArray(List: variant; Kind: integer): integer;", Direct<&ToArray>(), "(toarray)");
    add("function UBound(List: variant; Dimension: integer = 1): integer;",
        Native<[](Slot list, int64_t n) { return Bound(list, n, true); }>(), "basic:ubound");
    add("function LBound(List: variant; Dimension: integer = 1): integer;",
        Native<[](Slot list, int64_t n) { return Bound(list, n, false); }>(), "basic:lbound");
    add("function TryParse(s: variant; var Value: integer): boolean;", Direct<[](Call& call) {
            const double number = ToNumber(call.args[0]);
            const bool whole = number == std::floor(number) && std::abs(number) < 1e15 && Given(call.args[0]);
            // The variable is always written, with 0 when the text is no whole number: "2.5" gives
            // False and 0. Below 1e15 a double holds whole numbers exactly, so the cast loses
            // nothing.
            call.args[1].ref->i = whole ? int64_t(number) : 0;
            call.args[0] = IntSlot(whole);
        }>(),
        "basic:integer.tryparse");
    add("function TryParse(s: variant; var Value: double): boolean;", Direct<[](Call& call) {
            const double number = ToNumber(call.args[0]);
            // NaN stands for "no number", and blank texts are refused in addition.
            const bool given = number == number && !(IsText(call.args[0]) && Trimmed(ToText(call.args[0])).empty());
            call.args[1].ref->d = given ? number : 0;
            call.args[0] = IntSlot(given);
        }>(),
        "basic:double.tryparse");
    add("procedure Sort(List: variant);", Native<&Sort>(), "basic:array.sort");
    add("procedure Copy(From, Into: variant; Count: integer);", Direct<&CopyArray>(), "basic:array.copy");
    add("procedure Reverse(List: variant);", Native<[](Slot list) {
            std::vector<Slot>& slots = const_cast<Items&>(ArrayIn(list)).slots;
            std::reverse(slots.begin(), slots.end());
        }>(),
        "basic:array.reverse");
    add("function IndexOf(List, Value: variant): integer;", Native<&IndexIn>(), "basic:array.indexof");
    add("function IsNumeric(Value: variant): boolean;", Native<[](Slot v) {
            const double number = ToNumber(v);
            return number == number && v.bits != Null.bits && !(IsText(v) && Trimmed(ToText(v)).empty());
        }>(),
        "basic:isnumeric");
    add("function IsArray(Value: variant): boolean;", Native<[](Slot v) {
            const Items* const items = As<Items>(v);
            return items && items->type->element;
        }>(),
        "basic:isarray");
    // Nothing is not empty here: only Empty and Undefined count, as opposed to Given, which goes
    // by the tag.
    for (const char* const name : {"basic:isempty", "basic:ismissing"})
        add("function IsEmpty(Value: variant): boolean;",
            Native<[](Slot v) { return v.bits == Empty.bits || v.bits == Undefined.bits; }>(), name);
    add("function IsNull(Value: variant): boolean;", Native<[](Slot v) { return v.bits == Null.bits; }>(),
        "basic:isnull");
    add("function IsObject(Value: variant): boolean;", Native<[](Slot v) { return VarType(v) == 9; }>(),
        "basic:isobject");
    add("function TypeName(Value: variant): string;",
        Direct<[](Call& call) { call.args[0] = call.heap.NewText(TypeNameInBasic(call.objects, call.args[0])); }>(),
        "basic:typename");
    add("function VarType(Value: variant): integer;", Native<&VarType>(), "basic:vartype");
    // The rest of the arguments arrive as a bare array object and are wrapped as a variant for
    // ArrayIn.
    add("function Choose(Index: integer; Rest: array of variant): variant;",
        Direct<[](Call& call) { call.args[0] = Choose(call.args[0].i, AnyObject(call.args[1].o)); }>(), "basic:choose");
    add("function Switch(Rest: array of variant): variant;",
        Direct<[](Call& call) { call.args[0] = Switch(AnyObject(call.args[0].o)); }>(), "basic:switch");
    // Compares identity, not content: two texts that are separate objects are not the same. Values
    // that hold nothing count as the same, whichever kind of nothing they are.
    add("function Same(a, b: variant): boolean;",
        Native<[](Slot a, Slot b) { return a.bits == b.bits || (!Given(a) && !Given(b)); }>(), "basic:(is)");

    // What "GoSub" returns to: the registers in front of the call's own, and the number of the place.
    add("procedure GoSub(Places: variant; Count, Place: integer);", Direct<[](Call& call) {
            Items& places = const_cast<Items&>(ArrayIn(call.args[0]));
            Items* const kept = call.heap.NewItems(&AnyArrayType, 0);
            // Room is announced to the heap for both arrays before their vectors grow.
            call.heap.Grow(kept, size_t(call.args[1].i) * sizeof(Slot));
            call.heap.Grow(&places, 2 * sizeof(Slot));
            // Saves the registers that lie directly before the arguments, so that "(restore)" can
            // put them back.
            kept->slots.assign(call.args - call.args[1].i, call.args);
            // Each "GoSub" leaves two slots, the registers and above them the place. The list
            // works as a stack, which lets them be nested.
            places.slots.insert(places.slots.end(), {AnyObject(kept), RealSlot(double(call.args[2].i))});
        }>(),
        "(gosub)");
    add("function Return(Places: variant): integer;", Native<[](Slot list) {
            std::vector<Slot>& places = const_cast<Items&>(ArrayIn(list)).slots;
            if (places.empty()) throw Error("'Return' without 'GoSub': is an 'End' or 'Exit Sub' missing before it?");
            const double place = places.back().d;
            // Takes only the place off. The saved registers are then on top, where "(restore)"
            // expects them, so it has to follow and can't come first.
            places.pop_back();
            return int64_t(place);
        }>(),
        "(return)");
    add("procedure Restore(Places: variant; Count: integer);", Direct<[](Call& call) {
            std::vector<Slot>& places = const_cast<Items&>(ArrayIn(call.args[0])).slots;
            const std::vector<Slot>& kept = ArrayIn(places.back()).slots;
            // The target is found from this call's own arguments, so they must start at the same
            // register as those of the "GoSub". The slot is dropped last because "kept" refers
            // into its array.
            std::copy(kept.begin(), kept.end(), call.args - kept.size());
            places.pop_back();
        }>(),
        "(restore)");

    // Errors
    add("function NewErr: variant;", Direct<[](Call& call) { call.args[0] = NewErr(call.heap, 0, "", ""); }>(),
        "basic:(err)");
    // Only builds the error and returns it; nothing is thrown here. Without a description, number
    // 5 gets "Error 5".
    add("function Raise(Number: integer; Source: string = ''; Description: string = ''): variant;",
        Direct<[](Call& call) {
            const string_view text = View(call.args[2]);
            call.args[0] =
                NewErr(call.heap, call.args[0].i,
                       text.empty() ? "Error " + std::to_string(call.args[0].i) : string(text), View(call.args[1]));
        }>(),
        "basic:(raise)");
    add("procedure EndScript;", Native<[] {
            Error error("The script ends");
            // The end of a script travels as an exception; the two flags set it apart from an
            // ordinary error.
            error.stops = error.wanted = true;
            throw error;
        }>(),
        "basic:(end)");
    // Does nothing, but scripts that call it still run.
    add("procedure DoEvents;", Native<[] {}>(), "basic:doevents");

    static constexpr std::pair<const char*, const char*> texts[] = {
        {"vbcrlf", "\r\n"}, {"vbnewline", "\r\n"}, {"vblf", "\n"},       {"vbcr", "\r"},
        {"vbtab", "\t"},    {"vbnullstring", ""},  {"string.empty", ""}, {"environment.newline", "\r\n"}};
    for (const auto& [name, text] : texts) names.RegisterText(string("basic:") + name, text);
    // These must agree with the code: "vbtrue" is -1 as in Bits, and the type codes are those that
    // VarType returns.
    static constexpr std::pair<const char*, int> numbers[] = {{"vbtrue", -1},
                                                              {"vbfalse", 0},
                                                              {"vbbinarycompare", 0},
                                                              {"vbtextcompare", 1},
                                                              {"vbempty", 0},
                                                              {"vbinteger", 2},
                                                              {"vblong", 3},
                                                              {"vbdouble", 5},
                                                              {"vbstring", 8},
                                                              {"vbobject", 9},
                                                              {"vbboolean", 11},
                                                              {"vbvariant", 12},
                                                              {"vbarray", 8192},
                                                              {"integer.maxvalue", INT32_MAX},
                                                              {"integer.minvalue", INT32_MIN},
                                                              {"vbsunday", 1},
                                                              {"vbmonday", 2},
                                                              {"stringsplitoptions.none", 0},
                                                              {"stringsplitoptions.removeemptyentries", 1},
                                                              {"vbobjecterror", -2147221504}};
    for (const auto& [name, number] : numbers) names.RegisterConstant(string("basic:") + name, number);
}

void RegisterBasic(Registry& names) {
    RegisterBasicTexts(names);
    RegisterBasicValues(names);
    RegisterBasicLists(names);
}

}  // namespace script
