/*
 * Turns a JavaScript regular expression into one for PCRE2, compiles it once and searches texts
 * with it. The constructor checks the flags, makes the source valid UTF-8 and has Translator
 * rewrite it, which also collects the names of the groups. Find works with the match data and the
 * context that belong to the pattern, so one search must end before the next begins on the same
 * object. The callouts that Translator puts behind repeats let Watch call poll and stop a search
 * while PCRE2 is still at work.
 */
#include "script/machine/Pattern.h"

#include <pcre2.h>

#include <algorithm>
#include <chrono>

#include "script/machine/Values.h"

namespace script {
namespace {

using std::string;
using std::string_view;

[[noreturn]] void Wrong(const string& why) {
    throw Error(Cause::Syntax, "This regular expression is wrong: " + why);
}

// Writes a pattern of JavaScript anew for PCRE2, which gives several signs another meaning.
class Translator {
public:
    Translator(string_view source, string_view flags, std::vector<Pattern::Name>& names)
        : source(source),
          names(names),
          unicode(flags.find('u') != string_view::npos),
          lines(flags.find('m') != string_view::npos),
          all(flags.find('s') != string_view::npos) {}

    string Run() {
        // Needed before anything is translated: Escape decides by the number of groups whether
        // "\2" is a reference, and by their names what "\k" means.
        FindGroups();
        while (at < source.size()) {
            const char c = source[at];
            // With 'm', '^' becomes "no character but a line end stands before this", which also
            // holds at the start of the text; '$' does the same looking ahead. PCRE2's own
            // multiline mode isn't used, as JavaScript has four line ends. With 's', '.' passes
            // unchanged and PCRE2_DOTALL gives it its meaning.
            if (c == '\\')
                Escape(false);
            else if (c == '[')
                Class();
            else if (c == '(')
                Open();
            else if (c == '*' || c == '+' || c == '?' || (c == '{' && Repeats()))
                Repeat();
            else if (c == '.' && !all)
                Put("[^" + string(LineEnds) + "]");
            else if (c == '^' && lines)
                Put("(?<![^" + string(LineEnds) + "])");
            else if (c == '$' && lines)
                Put("(?![^" + string(LineEnds) + "])");
            else
                Put(string(1, c));
        }
        return result;
    }

private:
    // Both are written without brackets, so that they can also stand inside a larger class.
    static constexpr string_view LineEnds = "\\n\\r\\x{2028}\\x{2029}",
                                 Blanks =
                                     "\\s\\x{a0}\\x{feff}\\x{1680}\\x{2000}-\\x{200a}\\x{2028}\\x{2029}\\x{202f}"
                                     "\\x{205f}\\x{3000}";

    // Behind the end it gives '\0', so callers may look ahead without checking the length.
    char Peek(size_t ahead = 0) const { return at + ahead < source.size() ? source[at + ahead] : '\0'; }
    // The second value is how many bytes of the source are used up, which often differs from the
    // length of what is written; 0 would leave the place as it is.
    void Put(const string& text, size_t read = 1) {
        result += text;
        at += read;
    }
    // Doesn't move on in the source, unlike Put. The number form keeps signs harmless: "\x2a"
    // becomes "\x{2a}", a plain star and not a repeat.
    void PutCode(unsigned code) {
        char text[16];
        snprintf(text, sizeof text, "\\x{%x}", code);
        result += text;
    }

    // References may stand before their groups.
    void FindGroups() {
        // A bracket in a class, as in "[(]", opens no group, and neither does one behind a
        // backslash.
        bool inClass = false;
        for (size_t i = 0; i < source.size(); i++) {
            if (source[i] == '\\')
                i++;
            else if (source[i] == '[' || source[i] == ']')
                inClass = source[i] == '[';
            else if (source[i] == '(' && !inClass) {
                // "(?<=" and "(?<!" begin like a named group but only look behind, so they get no
                // number.
                const bool named =
                    source.substr(i + 1, 2) == "?<" && source.substr(i + 3, 1) != "=" && source.substr(i + 3, 1) != "!";
                if (source.substr(i + 1, 1) == "?" && !named) continue;
                groups++;
                if (!named) continue;
                const size_t end = std::min(source.find('>', i), source.size());
                const string name(source.substr(i + 3, end - i - 3));
                if (name.empty() || end == source.size()) Wrong("a group has no name");
                if (Number(name)) Wrong("the group '" + name + "' is there twice");
                names.push_back({name, groups});
            }
        }
    }
    // Groups count from 1, so 0 can say that there is none of this name.
    size_t Number(string_view name) const {
        for (const Pattern::Name& one : names)
            if (one.name == name) return one.group;
        return 0;
    }

    void Open() {
        // PCRE2 would read "(*" as the start of one of its own commands, which JavaScript doesn't
        // have.
        if (Peek(1) == '*') Wrong("there is nothing to repeat");
        if (Peek(1) != '?') return Put("(");
        for (const string_view sign : {"(?:", "(?=", "(?!", "(?<=", "(?<!"})
            if (source.substr(at).starts_with(sign)) return Put(string(sign), sign.size());
        if (Peek(2) != '<') Wrong("'(?' needs ':', '=', '!' or '<' behind it");
        // The name is left out: "(?<unit>ms|s)" becomes "(ms|s)", and references go by number.
        // FindGroups has already made sure that the '>' is there.
        Put("(", source.find('>', at) - at + 1);
    }

    bool Repeats() const {  // "{2}", "{2,}", "{2,5}"; else the bracket means itself
        size_t i = at + 1;
        const auto digits = [&] {
            const size_t start = i;
            while (i < source.size() && IsDigit(source[i])) i++;
            return i > start;
        };
        if (!digits()) return false;
        // The second number may be missing, so it doesn't matter whether digits finds one.
        if (i < source.size() && source[i] == ',') i++, digits();
        return i < source.size() && source[i] == '}';
    }
    void Repeat() {
        const size_t length = Peek() == '{' ? source.find('}', at) - at + 1 : 1;
        Put(string(source.substr(at, length)), length);
        // The last sign that was read tells the kind: only "?" can't go round many times, so it
        // needs no callout.
        const bool many = source[at - 1] != '?';
        // The sign for "as few as possible" must directly follow the repeat, so it goes before the
        // callout: "a+?" becomes "a+?(?C1)".
        if (Peek() == '?') Put("?");
        if (many) result += "(?C1)";  // see Watch
        // PCRE2 knows "a++" as a repeat that gives nothing back, but in JavaScript it is an error.
        if (Peek() == '+' || Peek() == '*' || Peek() == '?') Wrong("there is nothing to repeat");
    }

    int Hex(size_t ahead, size_t digits) const {  // -1: there are none
        int value = 0;
        for (size_t i = 0; i < digits; i++) {
            const char c = Peek(ahead + i);
            if (!isxdigit(uint8_t(c))) return -1;
            // Setting bit 32 makes a letter small, so 'F' and 'f' both give 15.
            value = value * 16 + (c <= '9' ? c - '0' : (c | 32) - 'a' + 10);
        }
        return value;
    }

    // A character by its number. False: it is written in another way.
    bool Code() {
        const char c = Peek(1);
        int code = -1;
        size_t length = 2;
        if (c == 'x') {
            code = Hex(2, 2), length = 4;
        } else if (c == 'u' && Peek(2) == '{') {
            const size_t end = source.find('}', at);
            // At most seven digits come through, as '}' is then ten bytes behind the backslash; so
            // Hex can't overflow.
            if (end != string_view::npos && end - at <= 10) code = Hex(3, end - at - 3), length = end - at + 1;
        } else if (c == 'u') {
            code = Hex(2, 4), length = 6;
            if (code >= 0xD800 && code < 0xDC00 && Peek(6) == '\\' && Peek(7) == 'u')
                if (const int low = Hex(8, 4); low >= 0xDC00 && low < 0xE000)
                    code = 0x10000 + (code - 0xD800) * 0x400 + low - 0xDC00, length = 12;
        } else if (c == 'c' && IsLatin(Peek(2))) {
            // The low five bits are the control character: 'J' is 0x4a, which gives 10, a line
            // feed.
            code = Peek(2) & 31, length = 3;
        } else if (c == '0' && !IsDigit(Peek(2))) {
            code = 0;
        } else if (c == 'v') {
            code = 11;
        }
        // Nothing has been read yet, so Escape can try its other meanings from the same place.
        if (code < 0) return false;
        if (code > 0x10FFFF) Wrong("there is no character with this number");
        if (code >= 0xD800 && code < 0xE000) code = 0xFFFD;  // half a character can't be in a text
        PutCode(unsigned(code));
        at += length;
        return true;
    }

    void Property() {  // \p{Letter}, \p{Script=Greek}
        const size_t end = source.find('}', at);
        if (Peek(2) != '{' || end == string_view::npos) Wrong("'\\p' needs a name in '{}'");
        string name(source.substr(at + 3, end - at - 3));
        for (const string_view prefix : {"General_Category=", "gc="})
            if (name.starts_with(prefix)) name.erase(0, prefix.size());
        // PCRE2 separates the kind of a property from its value by a colon: "Script=Greek" becomes
        // "sc:Greek".
        for (const string_view prefix : {"Script=", "sc="})
            if (name.starts_with(prefix)) name.replace(0, prefix.size(), "sc:");
        for (const string_view prefix : {"Script_Extensions=", "scx="})
            if (name.starts_with(prefix)) name.replace(0, prefix.size(), "scx:");
        static constexpr std::pair<string_view, string_view> full[] = {{"Letter", "L"},
                                                                       {"Lowercase_Letter", "Ll"},
                                                                       {"Uppercase_Letter", "Lu"},
                                                                       {"Mark", "M"},
                                                                       {"Number", "N"},
                                                                       {"Decimal_Number", "Nd"},
                                                                       {"Punctuation", "P"},
                                                                       {"Symbol", "S"},
                                                                       {"Currency_Symbol", "Sc"},
                                                                       {"Math_Symbol", "Sm"},
                                                                       {"Separator", "Z"},
                                                                       {"Space_Separator", "Zs"},
                                                                       {"Control", "Cc"},
                                                                       {"Other", "C"}};
        // Names that aren't in the table go on as they are, and pcre2_compile refuses those it
        // doesn't know.
        for (const auto& [longer, shorter] : full)
            if (name == longer) name = shorter;
        Put("\\" + string(1, Peek(1)) + "{" + name + "}", end + 1 - at);
    }

    // Returns whether it stands for many characters.
    bool Escape(bool inClass) {
        const char c = Peek(1);
        if (at + 1 >= source.size()) Wrong("there is nothing behind the last '\\'");
        if (Code()) return false;
        // Without the 'u' flag "\p" is just the letter p, which the end of this method writes.
        if ((c == 'p' || c == 'P') && unicode) return Property(), true;
        if (c == 's') return Put(inClass ? string(Blanks) : "[" + string(Blanks) + "]", 2), true;
        if (c == 'S' && !inClass) return Put("[^" + string(Blanks) + "]", 2), true;
        if (string_view("dDwWS").find(c) != string_view::npos) return Put({'\\', c}, 2), true;
        if (string_view("nrtfb").find(c) != string_view::npos || (c == 'B' && !inClass))
            return Put({'\\', c}, 2), false;
        // In a pattern without named groups "\k" is only the letter k.
        if (c == 'k' && !names.empty() && !inClass) {
            const size_t end = std::min(source.find('>', at), source.size());
            const size_t number = Peek(2) == '<' ? Number(source.substr(at + 3, end - at - 3)) : 0;
            if (!number) Wrong("'\\k' needs the name of a group");
            return Put("\\g{" + std::to_string(number) + "}", end + 1 - at), false;
        }
        if (IsDigit(c)) {
            // The limit stops the number from overflowing when many digits follow.
            size_t number = 0, length = 1;
            while (IsDigit(Peek(length)) && number < 1000) number = number * 10 + size_t(Peek(length++) - '0');
            // With a single group, "\10" is no reference, as 10 > 1. It is then read as octal
            // below and gives the character 8.
            if (!inClass && number && number <= groups)
                return Put("\\g{" + std::to_string(number) + "}", length), false;
            // Stopping at 32 keeps the number within 255, since 31 * 8 + 7 = 255. "\777" is
            // therefore "\77", followed by a plain 7.
            for (number = 0, length = 1; length < 4 && Peek(length) >= '0' && Peek(length) < '8' && number < 32;)
                number = number * 8 + size_t(Peek(length++) - '0');
            if (length == 1) return Put({c}, 2), false;  // \8
            PutCode(unsigned(number));
            at += length;
            return false;
        }
        // Letters lose their backslash, as PCRE2 would give some a meaning of its own: "\A" is the
        // start of the text there, but a plain A here. Signs keep it, so "\." stays a dot. Of a
        // character beyond ASCII only the first byte is written, and the others follow as ordinary
        // ones.
        at++;
        if (IsLatin(c) || uint8_t(c) >= 128)
            Put(string(1, c));
        else
            Put({'\\', c});
        return false;
    }

    void Class() {
        Put("[");
        if (Peek() == '^') Put("^");
        // At the end of the source Peek gives '\0', which isn't ']', so the loop is entered once
        // more and reports the missing bracket.
        for (bool many = false; Peek() != ']';) {
            if (at >= source.size()) Wrong("']' is missing");
            if (Peek() == '-') {  // means itself beside a sign for many characters, and at the ends
                const bool nextMany = Peek(1) == '\\' && string_view("dDwWsSpP").find(Peek(2)) != string_view::npos;
                // "[\w-x]" becomes "[\w\-x]", since a range can't begin with a sign for many
                // characters; "[a-x]" stays a range.
                Put(many || nextMany || Peek(1) == ']' ? "\\-" : "-");
                many = false;
            } else if (Peek() == '\\') {
                many = Escape(true);
            } else {
                many = false;
                // An open bracket is escaped because PCRE2 would take "[:alpha:]" within a class
                // for the name of a set.
                Put(Peek() == '[' ? "\\[" : string(1, Peek()));
            }
        }
        Put("]");
    }

    const string_view source;
    std::vector<Pattern::Name>& names;
    const bool unicode, lines, all;
    size_t at = 0, groups = 0;
    string result;
};

}  // namespace

struct Pattern::Code {
    pcre2_code* code = nullptr;
    pcre2_match_data* match = nullptr;
    pcre2_match_context* context = nullptr;
    // PCRE2's free functions accept null, so this also works when the constructor of Pattern gives
    // up halfway.
    ~Code() {
        pcre2_match_context_free(context);
        pcre2_match_data_free(match);
        pcre2_code_free(code);
    }
};

Pattern::Pattern(string_view source, string_view flags) : Source(source), Flags(flags), C(std::make_unique<Code>()) {
    // Each flag must be a known one and may stand there only once.
    for (size_t i = 0; i < flags.size(); i++)
        if (string_view("gimsuy").find(flags[i]) == string_view::npos ||
            flags.find(flags[i], i + 1) != string_view::npos)
            throw Error(Cause::Syntax, "'" + Flags + "' can't stand behind a regular expression");
    if (source.size() > 50000) Wrong("it is too long");
    // Must outlive the Translator, which may hold a view into it.
    string copy;
    const string pattern = Translator(ValidText(source, copy), flags, Names).Run();
    // The UTF check can be left out because ValidText has done its work. A reference to a group
    // that took no part matches the empty text, "[]" matches nothing, and '$' doesn't match before
    // a last line break, all as in JavaScript.
    const uint32_t options = PCRE2_UTF | PCRE2_NO_UTF_CHECK | PCRE2_MATCH_UNSET_BACKREF | PCRE2_ALLOW_EMPTY_CLASS |
                             PCRE2_DOLLAR_ENDONLY | PCRE2_NEVER_BACKSLASH_C | (Has('i') ? PCRE2_CASELESS : 0) |
                             (Has('s') ? PCRE2_DOTALL : 0);
    int problem = 0;
    size_t where = 0;
    C->code = pcre2_compile(PCRE2_SPTR(pattern.data()), pattern.size(), options, &problem, &where, nullptr);
    if (!C->code) {
        char message[256] = "";
        pcre2_get_error_message(problem, reinterpret_cast<PCRE2_UCHAR*>(message), sizeof message);
        Wrong(message);
    }
    C->match = pcre2_match_data_create_from_pattern(C->code, nullptr);
    C->context = pcre2_match_context_create(nullptr);
    if (!C->match || !C->context) throw std::bad_alloc();
    // Going over one of these limits ends pcre2_match with a negative result, which Find turns
    // into an error.
    pcre2_set_match_limit(C->context, 5000000);
    pcre2_set_heap_limit(C->context, 64 * 1024);  // KiB
}
// Stands here because the unique_ptr needs the whole of Code to delete it, and the header only
// declares it.
Pattern::~Pattern() = default;

namespace {
// Watches a search from inside: the library itself counts its steps, but one of them may go over the whole text.
struct Watch {
    using Clock = std::chrono::steady_clock;
    const std::function<void()>& poll;
    const Clock::time_point start = Clock::now();
    Clock::time_point next = start + std::chrono::milliseconds(50);
    int count = 0;
    std::exception_ptr stopped{};

    static int Run(pcre2_callout_block*, void* data) {
        auto& watch = *static_cast<Watch*>(data);
        // The clock is read only at every 32nd callout, so that quick searches hardly pay for it.
        if (++watch.count & 31) return 0;
        const Clock::time_point now = Clock::now();
        if (now < watch.next) return 0;
        watch.next = now + std::chrono::milliseconds(50);
        // An exception must not pass through the C code of PCRE2, so it is kept here and Find
        // raises it again.
        try {
            watch.poll();
        } catch (...) {
            watch.stopped = std::current_exception();
        }
        // Any search ends this way once a look at the clock finds more than ten seconds gone. In
        // that case stopped is empty, and Find raises its own error.
        return watch.stopped || now > watch.start + std::chrono::seconds(10) ? PCRE2_ERROR_CALLOUT : 0;
    }
};
}  // namespace

bool Pattern::Find(string_view text, size_t from, std::vector<Range>& groups, const std::function<void()>& poll) const {
    Watch watch{poll};
    // The context keeps a pointer to this local object, so it must be set anew for each search.
    pcre2_set_callout(C->context, Watch::Run, &watch);
    const uint32_t options = PCRE2_NO_UTF_CHECK | (Has('y') ? PCRE2_ANCHORED : 0);
    // An empty view may have a null pointer, so PCRE2 gets a real one.
    const char* const data = text.empty() ? "" : text.data();
    // The whole text goes in together with the start, so that what looks behind can see the
    // characters before from.
    const int result = pcre2_match(C->code, PCRE2_SPTR(data), text.size(), from, options, C->match, C->context);
    // Comes before the result is judged; otherwise an error from poll would be reported as a
    // search that takes too long.
    if (watch.stopped) std::rethrow_exception(watch.stopped);
    if (result == PCRE2_ERROR_NOMATCH) return false;
    if (result < 0) throw Error("This regular expression takes too long for this text");
    const size_t* const offsets = pcre2_get_ovector_pointer(C->match);
    groups.resize(pcre2_get_ovector_count(C->match));
    for (size_t i = 0; i < groups.size(); i++) {
        // The result is the number of the last group that took part, plus 1. For "(a)|(b)" on "a"
        // it is 2, so the second group isn't found; on "b" it is 3, and the first group is unset.
        const bool found = int(i) < result && offsets[2 * i] != PCRE2_UNSET;
        groups[i] = {found ? offsets[2 * i] : 0, found ? offsets[2 * i + 1] : 0, found};
    }
    return true;
}

string Pattern::Escaped(string_view text) {
    string escaped;
    for (const char c : text) {
        // These signs are all ASCII, so no backslash can get between the bytes of a longer
        // character.
        if (string_view("\\^$.*+?()[]{}|/").find(c) != string_view::npos) escaped += '\\';
        escaped += c;
    }
    return escaped;
}

string_view ValidText(string_view text, string& copy) {
    const auto next = [&](size_t at) -> size_t {  // 0: no character begins here
        const unsigned first = uint8_t(text[at]);
        if (first < 0x80) return 1;
        const size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
        // Bytes below 0xC2 can't begin a longer character: they either continue one or would spell
        // ASCII in two bytes.
        if (first < 0xC2 || first > 0xF4 || at + length > text.size()) return 0;
        for (size_t i = 1; i < length; i++)
            if ((text[at + i] & 0xC0) != 0x80) return 0;
        const unsigned code = LetterCode(text.substr(at, length));
        // Also wrong are numbers written with more bytes than they need, such as E0 80 80 for 0,
        // and halves of a pair.
        const bool wrong = (length == 3 && code < 0x800) || (length == 4 && code < 0x10000) || code > 0x10FFFF ||
                           (code >= 0xD800 && code < 0xE000);
        return wrong ? 0 : length;
    };
    for (size_t at = 0; at < text.size();) {
        const size_t length = next(at);
        if (!length) {
            // The copy is made at the first wrong byte, so it must be empty before the call. Each
            // question mark replaces one byte, which keeps all positions the same in both texts.
            if (copy.empty()) copy = text;
            copy[at] = '?';
        }
        at += std::max<size_t>(length, 1);
    }
    return copy.empty() ? text : string_view(copy);
}

}  // namespace script
