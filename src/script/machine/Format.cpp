// Basic's "Format": patterns like "#,##0.00", their names, and the short ones like "F2".
#include <algorithm>
#include <cmath>

#include "script/machine/Texts.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// With so many digits behind the point. A half is rounded up as people see it: 2.675 becomes 2.68.
string Decimal(double value, size_t digits) {
    // Fifteen digits hide the binary error: 2.675 is stored slightly below that, but prints as
    // 2.67500000000000e+00, so the digit behind 2.67 is a 5 and rounds up. The sign is dropped
    // here; callers add it.
    const string text = PrintNumber(std::abs(value), std::chars_format::scientific, 14);
    const int exponent = atoi(text.c_str() + text.find('e') + 1);
    string all = text.substr(0, 1) + text.substr(2, 14);  // 15 digits, the point behind the first
    if (exponent < 0)
        all.insert(0, size_t(-exponent), '0');
    else if (size_t(exponent) + 1 > all.size())
        all.append(size_t(exponent) + 1 - all.size(), '0');
    // The number of digits in front of the point. Below 1 that is the one zero inserted above:
    // 0.05 gives "005..." with the point behind the first 0.
    size_t point = exponent < 0 ? 1 : size_t(exponent) + 1;
    if (all.size() > point + digits) {
        const bool up = all[point + digits] >= '5';
        all.resize(point + digits);
        size_t i = all.size();
        // Carries through nines. 9.99 with one digit is cut to "99", becomes "00", gets a 1 in
        // front and the point moves: "10.0".
        if (up) {
            while (i > 0 && all[i - 1] == '9') all[--i] = '0';
            if (i > 0)
                all[i - 1]++;
            else
                all.insert(0, 1, '1'), point++;
        }
    } else {
        all.append(point + digits - all.size(), '0');
    }
    const size_t zeros = std::min(all.find_first_not_of('0'), point - 1);
    all.erase(0, zeros);
    point -= zeros;
    return digits ? all.insert(point, 1, '.') : all;
}

// Works from the point to the left, so an insertion doesn't shift the places still to come:
// 1234567.5 becomes 1234,567.5 and then 1,234,567.5. The sign must be added afterwards, or -123
// would become "-,123".
string Grouped(string digits) {
    const size_t point = std::min(digits.find('.'), digits.size());
    for (size_t at = point; at > 3;) digits.insert(at -= 3, 1, ',');
    return digits;
}

struct Part {
    string text;           // to be written as it is, or:
    // Also 'E' for the exponent, whose letter is then in text.
    char placeholder = 0;  // 0, # or the point
};

// One section of a pattern: "#,##0.00 dB".
string Numbered(double value, string_view pattern) {
    // The pattern is read completely before anything is written, because scaling and rounding
    // depend on all of it. whole and fraction count the places on either side of the point, zeros
    // the least digits in front of it, shown the decimals that stay even when they are 0.
    std::vector<Part> parts;
    size_t whole = 0, fraction = 0, zeros = 0, shown = 0;
    bool pointed = false, grouped = false, exponent = false;
    int exponentDigits = 0;
    char sign = 0;
    value = std::abs(value);
    for (size_t i = 0; i < pattern.size(); i++) {
        const char c = pattern[i];
        if (c == '"') {
            const size_t end = std::min(pattern.find('"', i + 1), pattern.size());
            parts.push_back({string(pattern.substr(i + 1, end - i - 1))});
            i = end;
        } else if (c == '\\' && i + 1 < pattern.size()) {
            parts.push_back({string(1, pattern[++i])});
        } else if (c == '0' || c == '#') {
            parts.push_back({"", c});
            if (pointed) {
                fraction++;
                if (c == '0') shown = fraction;
            } else {
                whole++;
                // From the first 0 on, each place counts, a # as well: "#0##" writes at least
                // three digits.
                if (c == '0' || zeros) zeros++;
            }
        } else if (c == '.' && !pointed) {
            parts.push_back({"", c});
            pointed = true;
        } else if (c == ',' && whole && !pointed) {
            // A comma with a digit place behind it asks for groups; otherwise each one divides by
            // 1000, so "0,," writes 1234567 as 1.
            const size_t next = pattern.find_first_not_of(',', i);
            const bool last = next == string_view::npos || (pattern[next] != '0' && pattern[next] != '#');
            last ? void(value /= 1000) : void(grouped = true);
        } else if ((c == 'E' || c == 'e') && i + 1 < pattern.size() &&
                   (pattern[i + 1] == '+' || pattern[i + 1] == '-')) {
            exponent = true;
            sign = pattern[i + 1];
            parts.push_back({string(1, c), 'E'});
            // The sign and the digit places of the exponent are consumed here, so that they don't
            // count as places of the number.
            for (i++; i + 1 < pattern.size() && (pattern[i + 1] == '0' || pattern[i + 1] == '#'); i++) exponentDigits++;
        } else {
            // The sign is still written as text; only the value changes, before the exponent is
            // worked out. A quoted or escaped % doesn't get here.
            if (c == '%') value *= 100;
            parts.push_back({string(1, c)});
        }
    }
    int power = 0;
    if (exponent && value > 0) {
        // Leaves as many digits in front of the point as there are places: with "##0.0E+0", 12345
        // gets the power 2 and becomes 123.45. Zero has no logarithm and keeps the power 0.
        power = int(std::floor(std::log10(value))) - int(std::max<size_t>(whole, 1)) + 1;
        value /= std::pow(10.0, power);
        const string rounded = Decimal(value, fraction);  // 9.99 may become 10
        // With "0.0E+0", 9.99 would round to 10.0, one digit too many, so it becomes 0.999 with
        // the power 1 and is written as 1.0E+1.
        if (std::min(rounded.find('.'), rounded.size()) > std::max<size_t>(whole, 1)) value /= 10, power++;
    }
    if (!whole && !fraction) {  // only words
        string text;
        for (const Part& part : parts) text += part.text;
        return text;
    }
    const string digits = Decimal(value, fraction);
    const size_t point = std::min(digits.find('.'), digits.size());
    string left = digits.substr(0, point), right = point < digits.size() ? digits.substr(point + 1) : "";
    // Without a 0 in front of the point, 0.5 is written as ".50" by "#.00", and 0 by "#" as
    // nothing.
    if (left == "0" && !zeros) left.clear();
    if (left.size() < zeros) left.insert(0, zeros - left.size(), '0');
    while (right.size() > shown && right.back() == '0') right.pop_back();
    string text;
    size_t used = 0, open = whole;  // digits that are written, and places that are left
    bool behind = false;
    for (const Part& part : parts) {
        if (!part.placeholder) {
            text += part.text;
        } else if (part.placeholder == 'E') {
            char number[20];
            snprintf(number, sizeof number, "%0*d", exponentDigits, std::abs(power));
            text += part.text + (power < 0 ? "-" : sign == '+' ? "+" : "") + number;
        } else if (part.placeholder == '.') {
            behind = true;
            used = 0;
            // A pattern such as ".00" has no place for these digits, so they are written ahead of
            // the point: 12.5 gives 12.50.
            if (!whole) text += left;
            // The point goes when no decimals are left: "0.##" writes 5 as 5.
            if (!right.empty()) text += '.';
        } else if (behind) {
            if (used < right.size()) text += right[used++];
        } else {
            // A place waits until no more digits are left than places, and the first one takes the
            // surplus. "#-##" writes 12345 as 123-45: the first place takes three digits, the
            // others one each.
            for (; left.size() - used >= open && used < left.size(); used++) {
                text += left[used];
                const size_t rest = left.size() - used - 1;
                if (grouped && rest && rest % 3 == 0) text += ',';
            }
            open--;
        }
    }
    return text;
}

string ByPattern(double value, string_view pattern) {
    string_view sections[4];
    size_t count = 0;
    bool quoted = false;
    // Runs one step past the end to close the last section. A semicolon in quotes doesn't split.
    for (size_t i = 0, start = 0; i <= pattern.size() && count < 4; i++) {
        if (i < pattern.size() && pattern[i] == '"') quoted = !quoted;
        if (i < pattern.size() && (pattern[i] != ';' || quoted)) continue;
        sections[count++] = pattern.substr(start, i - start);
        start = i + 1;
    }
    if (value == 0 && count > 2 && !sections[2].empty()) return Numbered(value, sections[2]);
    // A section for negative numbers brings its own sign, as Numbered drops it: "0;(0)" writes -5
    // as (5). An empty section leaves the number to the first one.
    if (value < 0 && count > 1 && !sections[1].empty()) return Numbered(value, sections[1]);
    const string text = Numbered(value, sections[0]);
    // No minus when rounding has left only zeros: -0.001 with "0.00" is 0.00.
    if (value < 0 && text.find_first_of("123456789") != string::npos) return string("-").append(text);
    return text;
}

// "F2", "N0", "P1", "D3", "X4": empty when it is none of them.
string Short(double value, string_view pattern) {
    // Sets the bit that makes a letter small. The pattern must not be empty, which FormatValue has
    // seen to.
    const char kind = char(pattern[0] | 32);
    if (pattern.size() > 3 || pattern.find_first_not_of("0123456789", 1) != string_view::npos) return "";
    const bool given = pattern.size() > 1;
    const size_t digits = given ? std::min<size_t>(size_t(atoi(string(pattern.substr(1)).c_str())), 20) : 2;
    const string sign = value < 0 ? "-" : "";
    if (kind == 'f') return sign + Decimal(value, digits);
    if (kind == 'n') return sign + Grouped(Decimal(value, digits));
    if (kind == 'c') return sign + "$" + Grouped(Decimal(value, digits));
    if (kind == 'p') return sign + Grouped(Decimal(value * 100, digits)) + "%";
    // 12345 with "E2" goes through "0.00E+000" and gives 1.23E+004.
    if (kind == 'e') return ByPattern(value, "0." + string(given ? digits : 6, '0') + "E+000");
    if (kind == 'g') return NumberText(value);
    char text[40] = "";
    if (kind == 'd')
        snprintf(text, sizeof text, "%s%0*lld", sign.c_str(), given ? int(digits) : 1,
                 static_cast<long long>(std::abs(Rounded(value))));
    if (kind == 'x')
        snprintf(text, sizeof text, pattern[0] == 'x' ? "%0*llx" : "%0*llX", given ? int(digits) : 1,
                 static_cast<unsigned long long>(Rounded(value)));
    return text;
}

}  // namespace

string FormatValue(Slot value, string_view pattern) {
    if (pattern.empty()) return ToText(value);
    const double number = ToNumber(value);
    const string name = Cased(string(pattern), false);
    // Words and empty texts aren't formatted as numbers, but a text that ToNumber can read is.
    if (IsText(value) && (number != number || View({.o = ObjectOf(value)}).empty())) {
        if (pattern == ">" || pattern == "<") return Cased(ToText(value), pattern == ">");
        return ToText(value);
    }
    // Decimal needs digits and an exponent, which infinity and NaN don't have.
    if (number != number || std::isinf(number)) return ToText(value);
    static constexpr struct {
        string_view name, pattern;
    } names[] = {{"fixed", "0.00"},
                 {"standard", "#,##0.00"},
                 {"percent", "0.00%"},
                 {"scientific", "0.00E+00"},
                 {"currency", "$#,##0.00"},
                 {"yes/no", "\"Yes\";\"Yes\";\"No\""},
                 {"on/off", "\"On\";\"On\";\"Off\""},
                 {"true/false", "\"True\";\"True\";\"False\""}};
    if (name == "general number") return NumberText(number);
    for (const auto& known : names)
        if (known.name == name) return ByPattern(number, known.pattern);
    // An empty result means that it is no short form, and the pattern is then read character by
    // character.
    if (const string text = Short(number, pattern); !text.empty()) return text;
    return ByPattern(number, pattern);
}

// A positive width puts the spaces in front, a negative one behind. Width counts letters, not
// bytes, and a longer text isn't cut.
string Padded(string text, int64_t width) {
    const size_t length = LetterCount(text), wanted = size_t(std::min<int64_t>(std::abs(width), 1000));
    if (length < wanted) text.insert(width < 0 ? text.size() : 0, wanted - length, ' ');
    return text;
}

string FormatValues(string_view pattern, const Items& items) {
    string text;
    for (size_t i = 0; i < pattern.size(); i++) {
        const char c = pattern[i];
        if (c != '{' || pattern.substr(i, 2) == "{{") {
            text += c;
            // Skips the second of a doubled brace, so "{{" and "}}" each write one; a single '}'
            // stays as it is.
            i += (c == '{' || c == '}') && pattern.substr(i + 1, 1) == string_view(&c, 1);
            continue;
        }
        const size_t end = pattern.find('}', i);
        if (end == string_view::npos) throw Error("'String.Format' misses a '}' in its pattern");
        const string part(pattern.substr(i + 1, end - i - 1));
        // atoi stops at the comma or colon. A negative index turns into a huge size_t and fails
        // the check below.
        const size_t index = size_t(atoi(part.c_str())), comma = part.find(','), colon = part.find(':');
        if (index >= items.slots.size()) throw Error("'String.Format' has too few values");
        // "{0,8:F2}" writes value 0 with "F2" in a width of 8. A comma behind the colon belongs to
        // the pattern, as in "{0:#,##0}", and sets no width.
        text += Padded(FormatValue(items.slots[index], colon == string::npos ? "" : part.substr(colon + 1)),
                       comma < colon ? atoi(part.c_str() + comma + 1) : 0);
        i = end;
    }
    return text;
}

}  // namespace script
