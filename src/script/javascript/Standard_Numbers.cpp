// JavaScript's Number, Math and the functions that read numbers.
#include <algorithm>
#include <charconv>
#include <limits>

#include "script/javascript/Standard.h"
#include "script/machine/Texts.h"

namespace script {
namespace {

using std::string;
using std::string_view;

struct Decimal {
    string digits;     // without a point
    int exponent = 0;  // of the first digit
    string sign;
};

Decimal Parts(string_view scientific) {  // "-1.25e+02"
    Decimal parts;
    if (scientific.starts_with('-')) parts.sign = "-", scientific.remove_prefix(1);
    const size_t e = scientific.find('e');
    for (const char c : scientific.substr(0, e))
        if (c != '.') parts.digits += c;
    const string_view exponent = scientific.substr(e + 1 + (scientific[e + 1] == '+'));
    std::from_chars(exponent.data(), exponent.data() + exponent.size(), parts.exponent);
    return parts;
}
Decimal Shortest(double value) {
    char text[40];
    return Parts({text, std::to_chars(text, text + sizeof text, value, std::chars_format::scientific).ptr});
}

// Exactly as many digits behind the first one or behind the point; what lies in the middle goes up.
Decimal Rounded(double value, int digits, bool behindPoint) {
    char text[1100];
    Decimal all = Parts({text, std::to_chars(text, text + sizeof text, value, std::chars_format::scientific, 780).ptr});
    int keep = digits + (behindPoint ? all.exponent + 1 : 1);
    if (value == 0) keep = behindPoint ? digits + 1 : keep;
    if (keep < 0) return {string(size_t(digits + 1), '0'), 0, all.sign};
    const bool up = size_t(keep) < all.digits.size() && all.digits[size_t(keep)] >= '5';
    all.digits.resize(size_t(keep), '0');
    if (up) {
        size_t at = size_t(keep);
        while (at && all.digits[at - 1] == '9') all.digits[--at] = '0';
        if (at) {
            all.digits[at - 1]++;
        } else {
            all.digits.insert(0, "1");
            all.exponent++;
            if (!behindPoint) all.digits.pop_back();
        }
    }
    return all;
}

string Plain(const Decimal& number) {
    const int count = int(number.digits.size()), whole = number.exponent + 1;
    if (whole <= 0) return number.sign + "0." + string(size_t(-whole), '0') + number.digits;
    if (count <= whole) return number.sign + number.digits + string(size_t(whole - count), '0');
    return number.sign + number.digits.substr(0, size_t(whole)) + "." + number.digits.substr(size_t(whole));
}
string Scientific(const Decimal& number) {
    return number.sign + number.digits.substr(0, 1) + (number.digits.size() > 1 ? "." : "") + number.digits.substr(1) +
           (number.exponent < 0 ? "e-" : "e+") + std::to_string(std::abs(number.exponent));
}

string Fixed(double value, int digits) {
    if (!(std::abs(value) < 1e21)) return ExactNumber(value);
    const double halves = std::ldexp(value, digits + 1);
    if (halves != std::floor(halves)) {  // can't lie in the middle between two results
        char text[200];
        return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, digits).ptr};
    }
    Decimal number = Rounded(value, digits, true);
    // The digits end where they should, but may begin behind the point.
    const size_t needed = size_t(digits) + 1;
    if (number.digits.size() < needed) {
        number.digits.insert(0, needed - number.digits.size(), '0');
        number.exponent = 0;
    }
    return Plain(number);
}

// Digits of another base, as many as it takes to tell this number from its neighbours. They end at the smallest normal
// number at the latest: the processor takes what is below it for zero.
string InBase(double value, int base) {
    constexpr string_view signs = "0123456789abcdefghijklmnopqrstuvwxyz";
    const double size = std::abs(value);
    double whole = std::floor(size), rest = size - whole;
    double precision = std::max(0.5 * (std::nextafter(size, INFINITY) - size), std::numeric_limits<double>::min());
    string behind;
    while (rest >= precision) {
        rest *= base;
        precision *= base;
        const int digit = int(rest);
        behind += signs[size_t(digit)];
        rest -= digit;
        if ((rest > 0.5 || (rest == 0.5 && digit % 2)) && rest + precision > 1) {  // the next one up is nearer
            while (!behind.empty() && behind.back() == signs[size_t(base - 1)]) behind.pop_back();
            if (behind.empty())
                whole++;
            else
                behind.back() = signs[signs.find(behind.back()) + 1];
            break;
        }
    }
    string text;
    do {
        const bool exact = whole < 0x1p53;
        text += exact ? signs[size_t(std::fmod(whole, base))] : '0';
        whole = exact ? std::floor(whole / base) : whole / base;
    } while (whole >= 1);
    std::reverse(text.begin(), text.end());
    return (value < 0 ? "-" : "") + text + (behind.empty() ? "" : ".") + behind;
}

int Digits(const Task& task, double low, double high, const char* method) {
    const double digits = task.Whole(0);
    if (!(digits >= low && digits <= high))
        throw Error(Cause::Range,
                    "'" + string(method) + "' needs " + NumberText(low) + " to " + NumberText(high) + " digits");
    return int(digits);
}

double Self(const Task& task) {
    if (!IsNumber(task.This())) throw Error(Cause::Conversion, "This method needs a number");
    return task.This().d + 0.0;  // -0 is written as 0
}

Slot ToFixed(Task& task) {
    return task.NewText(Fixed(Self(task), Digits(task, 0, 100, "toFixed")));
}
Slot ToPrecision(Task& task) {
    const double value = Self(task);
    if (!task.Has(0) || !std::isfinite(value)) return task.NewText(ExactNumber(value));
    const int digits = Digits(task, 1, 100, "toPrecision");
    const Decimal number = Rounded(value, digits - 1, false);
    return task.NewText(number.exponent < -6 || number.exponent >= digits ? Scientific(number) : Plain(number));
}
Slot ToExponential(Task& task) {
    const double value = Self(task);
    if (!std::isfinite(value)) return task.NewText(ExactNumber(value));
    return task.NewText(
        Scientific(task.Has(0) ? Rounded(value, Digits(task, 0, 100, "toExponential"), false) : Shortest(value)));
}
Slot NumberToText(Task& task) {
    const double base = task.Whole(0, 10);
    if (!(base >= 2 && base <= 36)) throw Error(Cause::Range, "'toString' needs a base from 2 to 36");
    const double value = Self(task);
    return task.NewText(base == 10 || !std::isfinite(value) ? ExactNumber(value) : InBase(value, int(base)));
}
Slot ToLocaleText(Task& task) {  // 1,234.5
    const double value = Self(task);
    if (!std::isfinite(value) || std::abs(value) >= 1e21) return task.NewText(ExactNumber(value));
    const auto option = [&](const char* name, double missing) {
        const Slot given = IsObject(task.Arg(1)) ? task.Get(task.Arg(1), name) : Undefined;
        return given.bits == Undefined.bits ? missing : std::clamp(ToNumber(given), 0.0, 20.0);
    };
    const int least = int(option("minimumFractionDigits", 0));
    string text = Fixed(value, int(option("maximumFractionDigits", std::max(3, least))));
    const size_t point = std::min(text.find('.'), text.size());
    while (point < text.size() && text.size() > point + 1 + size_t(least) && text.back() == '0') text.pop_back();
    if (text.ends_with('.')) text.pop_back();
    for (size_t at = std::min(point, text.size()); at > 3 + size_t(text[0] == '-');) text.insert(at -= 3, ",");
    return task.NewText(text);
}
Slot Itself(Task& task) {
    return task.This();
}

Slot IsWhole(Task& task) {
    const Slot value = task.Arg(0);
    return AnyBool(IsNumber(value) && std::isfinite(value.d) && value.d == std::trunc(value.d));
}
Slot IsSafe(Task& task) {
    return AnyBool(IsWhole(task).bits & 1 && std::abs(task.Arg(0).d) < 0x1p53);
}
Slot IsFiniteNumber(Task& task) {
    return AnyBool(IsNumber(task.Arg(0)) && std::isfinite(task.Arg(0).d));
}
Slot IsNotNumber(Task& task) {
    return AnyBool(IsNumber(task.Arg(0)) && std::isnan(task.Arg(0).d));
}
Slot IsFinite(Task& task) {
    return AnyBool(std::isfinite(task.Number(0)));
}
Slot IsNaN(Task& task) {
    return AnyBool(std::isnan(task.Number(0)));
}

string_view WithoutBlanks(string_view text) {
    while (!text.empty() && uint8_t(text.front()) <= ' ') text.remove_prefix(1);
    return text;
}
Slot ParseFloat(Task& task) {  // reads as far as there is a number
    const string given = task.Text(0);
    string_view text = WithoutBlanks(given);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    if (text.starts_with("Infinity")) return RealSlot(negative ? -INFINITY : INFINITY);
    double value = 0;
    if (text.empty() || !(IsDigit(text[0]) || text[0] == '.')) return AnyNumber(NAN);
    if (ReadNumber(text, value).ec != std::errc()) value = NAN;
    return AnyNumber(negative ? -value : value);
}
Slot ParseInt(Task& task) {
    const string given = task.Text(0);
    string_view text = WithoutBlanks(given);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    double base = task.Whole(1);
    const bool hex = text.starts_with("0x") || text.starts_with("0X");
    if (hex && (base == 0 || base == 16)) text.remove_prefix(2), base = 16;
    if (base == 0) base = 10;
    if (!(base >= 2 && base <= 36)) return AnyNumber(NAN);
    double value = 0;
    size_t count = 0;
    for (; count < text.size(); count++) {
        const char c = char(text[count] | 32);
        const int digit = IsDigit(text[count]) ? text[count] - '0' : c >= 'a' && c <= 'z' ? c - 'a' + 10 : 99;
        if (digit >= base) break;
        value = value * base + digit;
    }
    if (base == 10 && count > 15) std::from_chars(text.data(), text.data() + count, value);  // no error adds up
    return count ? RealSlot(negative ? -value : value) : AnyNumber(NAN);
}

// ---- Math

double Round(double x) {
    const double below = std::floor(x);
    return std::copysign(x - below >= 0.5 ? below + 1 : below, x);
}
double Sign(double x) {
    return x > 0 ? 1 : x < 0 ? -1 : x;
}
double PowerOf(double x, double y) {
    return y != y || (std::abs(x) == 1 && std::isinf(y)) ? NAN : Power(x, y);
}
double Single(double x) {
    return double(float(x));
}
double LeadingZeros(double x) {
    return std::countl_zero(LowBits(x));
}
double WordProduct(double x, double y) {
    return int32_t(LowBits(x) * LowBits(y));
}
double Larger(double x, double y) {
    return x != x || y != y ? NAN : std::max(x, y);
}
double Smaller(double x, double y) {
    return x != x || y != y ? NAN : std::min(x, y);
}

Slot Distance(Task& task) {
    double largest = 0, sum = 0, lost = 0;
    for (size_t i = 0; i < task.count; i++) largest = std::max(largest, std::abs(task.Number(i)));
    if (std::isinf(largest)) return RealSlot(largest);
    if (largest == 0) largest = 1;
    for (size_t i = 0; i < task.count; i++) {
        const double part = task.Number(i) / largest, more = part * part - lost, next = sum + more;
        lost = next - sum - more;
        sum = next;
    }
    return AnyNumber(std::sqrt(sum) * largest);
}

// Each function twice: for numbers that the compiler knows to be some, and as a value.
struct MathFunction {
    const char* name;
    int params;
    void (*typed)(Call&);
    Slot (*run)(Task&);
};
template <double (*F)(double)>
constexpr MathFunction One(const char* name) {
    return {name, 1, [](Call& call) { call.args[0].d = F(call.args[0].d); },
            [](Task& task) { return AnyNumber(F(task.Number(0))); }};
}
template <double (*F)(double, double)>
constexpr MathFunction Two(const char* name) {
    return {name, 2, [](Call& call) { call.args[0].d = F(call.args[0].d, call.args[1].d); },
            [](Task& task) { return AnyNumber(F(task.Number(0), task.Number(1))); }};
}
template <double (*F)(double, double), int First>  // of any number of values
constexpr MathFunction Many(const char* name) {
    MathFunction function = Two<F>(name);
    function.run = [](Task& task) {
        double result = First * INFINITY;
        for (size_t i = 0; i < task.count; i++) result = F(result, task.Number(i));
        return AnyNumber(result);
    };
    return function;
}

constexpr MathFunction MathTable[] = {One<std::sin>("sin"),     One<std::cos>("cos"),
                                      One<std::tan>("tan"),     One<std::asin>("asin"),
                                      One<std::acos>("acos"),   One<std::atan>("atan"),
                                      One<std::sinh>("sinh"),   One<std::cosh>("cosh"),
                                      One<std::tanh>("tanh"),   One<std::asinh>("asinh"),
                                      One<std::acosh>("acosh"), One<std::atanh>("atanh"),
                                      One<std::exp>("exp"),     One<std::expm1>("expm1"),
                                      One<std::log>("log"),     One<std::log1p>("log1p"),
                                      One<std::log10>("log10"), One<std::log2>("log2"),
                                      One<std::sqrt>("sqrt"),   One<std::cbrt>("cbrt"),
                                      One<std::fabs>("abs"),    One<std::floor>("floor"),
                                      One<std::ceil>("ceil"),   One<std::trunc>("trunc"),
                                      One<Round>("round"),      One<Sign>("sign"),
                                      One<Single>("fround"),    One<LeadingZeros>("clz32"),
                                      Two<std::atan2>("atan2"), Two<PowerOf>("pow"),
                                      Two<WordProduct>("imul"), Many<Larger, -1>("max"),
                                      Many<Smaller, 1>("min"),  {"hypot", 2, Two<std::hypot>("").typed, Distance}};

constexpr std::pair<const char*, double> MathNumbers[] = {
    {"PI", 3.14159265358979323846},    {"E", 2.71828182845904523536},      {"LN2", 0.69314718055994530942},
    {"LN10", 2.30258509299404568402},  {"LOG2E", 1.44269504088896340736},  {"LOG10E", 0.43429448190325182765},
    {"SQRT2", 1.41421356237309504880}, {"SQRT1_2", 0.70710678118654752440}};

constexpr Method OfNumbers[] = {
    {"toFixed", ToFixed},       {"toPrecision", ToPrecision},     {"toExponential", ToExponential},
    {"toString", NumberToText}, {"toLocaleString", ToLocaleText}, {"valueOf", Itself}};
constexpr Method OfNumber[] = {{"isInteger", IsWhole}, {"isSafeInteger", IsSafe},  {"isFinite", IsFiniteNumber},
                               {"isNaN", IsNotNumber}, {"parseFloat", ParseFloat}, {"parseInt", ParseInt}};
constexpr Method Global[] = {
    {"parseFloat", ParseFloat}, {"parseInt", ParseInt}, {"isNaN", IsNaN}, {"isFinite", IsFinite}};

}  // namespace

constinit const Methods NumberMethods = OfNumbers, NumberStatics = OfNumber, GlobalFunctions = Global;

string ExactNumber(double value) {
    if (value == 0) return "0";
    if (!std::isfinite(value)) return NumberText(value);
    if (value == std::floor(value) && std::abs(value) < 1e15) return std::to_string(int64_t(value));
    const Decimal number = Shortest(value);
    return number.exponent < -6 || number.exponent >= 21 ? Scientific(number) : Plain(number);
}

Slot NewNumberOf(Task& task) {
    return task.count ? AnyNumber(ToNumber(task.Arg(0))) : RealSlot(0);
}
Slot NewBooleanOf(Task& task) {
    return AnyBool(Truth(task.Arg(0)));
}

void RegisterMath(Registry& names) {
    for (const MathFunction& function : MathTable) {
        const string header = "function " + string(function.name) + (function.params == 1 ? "(x" : "(x, y");
        names.RegisterRoutine((header + ": double): double;").c_str(), {function.typed, Kind::Void, nullptr, 0},
                              ("math." + string(function.name)).c_str());
    }
    for (const auto& [name, value] : MathNumbers) names.RegisterNumber("math." + Cased(name, false), value);
    names.RegisterAlias("math.random", "random");
}

void FillMath(const Maker& make, Map& math) {
    for (const MathFunction& function : MathTable) make.Add(math, Method{function.name, function.run});
    make.Add(math, Method{"random", [](Task&) { return RealSlot(RandomNumber()); }});
    for (const auto& [name, value] : MathNumbers) make.Add(math, name, RealSlot(value));
}

void FillNumber(const Maker& make, Map& number) {
    constexpr std::pair<const char*, double> numbers[] = {{"EPSILON", 0x1p-52},
                                                          {"MAX_SAFE_INTEGER", 0x1p53 - 1},
                                                          {"MIN_SAFE_INTEGER", 1 - 0x1p53},
                                                          {"MAX_VALUE", 1.7976931348623157e308},
                                                          {"MIN_VALUE", 5e-324},
                                                          {"POSITIVE_INFINITY", INFINITY},
                                                          {"NEGATIVE_INFINITY", -INFINITY},
                                                          {"NaN", NAN}};
    for (const auto& [name, value] : numbers) make.Add(number, name, AnyNumber(value));
}

}  // namespace script
