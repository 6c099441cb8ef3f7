// JavaScript's RegExp, and the methods of texts that search with them.
#include <algorithm>

#include "script/javascript/Standard.h"

namespace script {
namespace {

using std::string;
using std::string_view;
using Groups = std::vector<Pattern::Range>;

// This is 268,435,456 bytes. Replace compares its result with it after every match, so that a
// short text with many matches and a long replacement ends in an error instead of filling the
// memory.
constexpr size_t Longest = 1 << 28;

// Returns the object itself and no copy, because Step and SetLastIndex write to its lastIndex.
Expression& Self(const Task& task) {
    auto* const self = As<Expression>(task.This());
    if (!self) throw Error(Cause::Conversion, "This method needs a regular expression");
    return *self;
}

// Goes from match to match. The text is one that the library can be trusted with.
class Search {
public:
    Search(const Task& task, const Pattern& pattern, const Subject& subject)
        : text(subject.text), task(task), pattern(pattern), subject(subject) {
        Object* const object = ObjectOf(subject.source);
        // The text is checked only while its object isn't marked as sound. If the check leaves
        // "copy" empty, the object gets the mark, and later searches in the same text skip this
        // work.
        if (object && !object->sound) {
            text = ValidText(text, copy);
            object->sound = copy.empty();
        }
    }
    // Searches from a byte, not from a letter. A match sets "groups" and "next", which Group,
    // Match and Next rely on. The callback ticks during the search too, since a single Find can
    // take long.
    bool At(size_t from) {
        task.machine.Tick();
        if (!pattern.Find(text, from, groups, [&] { task.machine.Tick(); })) return false;
        std::vector<string>& last = task.machine.Groups;
        if (groups.size() > 1) last.resize(groups.size());
        // The machine keeps copies, because LastGroup reads them when this search and its text may
        // be gone. A group that took no part becomes an empty text here, whereas Group gives
        // undefined for it.
        for (size_t i = 1; i < groups.size(); i++) last[i] = groups[i].found ? groups[i].In(text) : "";
        // Without the step behind an empty match, Next would find the same one forever. In "éa",
        // an empty match at byte 0 moves "next" to 1 and, as that byte belongs to "é", on to 2. An
        // empty match at the very end moves it beyond text.size(), which ends Next.
        next = groups[0].end;
        if (groups[0].begin == groups[0].end)  // an empty match: go on behind the next character
            for (next++; next < text.size() && (text[next] & 0xC0) == 0x80;) next++;
        return true;
    }
    // The end itself is still a valid start, because an empty match can lie there.
    bool Next() { return next <= text.size() && At(next); }

    Slot Group(size_t i) const {
        return i < groups.size() && groups[i].found ? task.NewText(groups[i].In(text)) : Undefined;
    }
    // Counts on from the last one that was asked for.
    double Letter(size_t byte) {
        // In a plain text each byte is a letter. Otherwise only the stretch since the last call is
        // counted: in "éa", byte 2 gives 1, and byte 3 then adds just the "a". Matches come in
        // rising order, so a whole run costs one pass; a smaller byte starts again from zero.
        if (subject.Plain()) return double(byte);
        if (byte < counted) counted = letters = 0;
        letters += LetterCount(text.substr(counted, byte - counted));
        counted = byte;
        return double(letters);
    }
    // Has an entry for each name of the pattern, with undefined for a group that took no part.
    Slot Names() const {
        if (pattern.Names.empty()) return Undefined;
        Map* const map = task.heap.NewMap();
        for (const Pattern::Name& name : pattern.Names)
            map->Put(task.heap, task.heap.NewText(name.name), Group(name.group));
        return AnyObject(map);
    }
    // As "exec" gives it.
    Slot Match() {
        // Needs a successful At before it, since it reads groups[0]. "index" is given in letters,
        // while the groups hold bytes.
        Items* const match = task.NewArray();
        for (size_t i = 0; i < groups.size(); i++) task.Add(match, Group(i));
        Map* const more = task.machine.Properties(match);
        more->Put(task.heap, "index", RealSlot(Letter(groups[0].begin)));
        more->Put(task.heap, "input", subject.source);
        more->Put(task.heap, "groups", Names());
        return AnyObject(match);
    }

    // The ranges in "groups" are bytes of this view, which can differ from subject.text. Callers
    // must therefore cut their pieces out of this one.
    string_view text;
    Groups groups;

private:
    // These are references only: the task, the pattern and the subject must outlive the search.
    // That is why callers of PatternOf keep its shared_ptr in a local variable.
    const Task& task;
    const Pattern& pattern;
    const Subject& subject;
    string copy;
    // "next" is a byte. "letters" is the number of letters in the first "counted" bytes, so the
    // two must change together.
    size_t next = 0, counted = 0, letters = 0;
};

// ---- RegExp

// Expressions with "g" or "y" go on where they stopped.
bool Step(Expression& self, const Subject& subject, Search& search) {
    // lastIndex counts letters and can be any whole number that a script has set, so its range is
    // checked before ByteAt. With /a/g on "banana", calls leave it at 2, 4 and 6; the fourth finds
    // nothing and sets it back to 0. Without "g" or "y" it is neither read nor changed.
    const bool goesOn = self.pattern->Has('g') || self.pattern->Has('y');
    const double from = goesOn ? self.lastIndex : 0;
    const bool found = from >= 0 && from <= double(subject.length) && search.At(subject.ByteAt(int64_t(from)));
    if (goesOn) self.lastIndex = found ? search.Letter(search.groups[0].end) : 0;
    return found;
}
Slot Exec(Task& task) {
    const Subject subject(task, 1);
    Search search(task, *Self(task).pattern, subject);
    return Step(Self(task), subject, search) ? search.Match() : Null;
}
// Moves lastIndex and fills the machine's groups just as Exec does, but builds no array.
Slot Test(Task& task) {
    const Subject subject(task, 1);
    Search search(task, *Self(task).pattern, subject);
    return AnyBool(Step(Self(task), subject, search));
}
// Writes the pattern so that it can stand between two slashes: "a/b" becomes "a\/b", while "[/]"
// stays, since a slash in a class ends nothing. An empty pattern becomes "(?:)", because "//"
// would start a comment.
string SourceOf(const Pattern& pattern) {
    string source;
    bool escaped = false, inClass = false;
    for (const char c : pattern.Source) {
        if (c == '/' && !escaped && !inClass) source += '\\';
        if (!escaped && (c == '[' || c == ']')) inClass = c == '[';
        // Only a backslash that isn't escaped itself escapes the next character. After two of them
        // in a row, a slash still gets its own.
        escaped = c == '\\' && !escaped;
        if (c == '\n')
            source += "\\n";
        else
            source += c;
    }
    return source.empty() ? "(?:)" : source;
}
Slot Source(Task& task) {
    return task.NewText(SourceOf(*Self(task).pattern));
}
Slot FlagsOf(Task& task) {
    string flags = Self(task).pattern->Flags;
    // The order in which the script wrote the flags doesn't show: "yg" gives "gy".
    std::sort(flags.begin(), flags.end());
    return task.NewText(flags);
}
Slot ToText(Task& task) {
    return task.NewText("/" + SourceOf(*Self(task).pattern) + "/" + string(View({.o = ObjectOf(FlagsOf(task))})));
}
Slot LastIndex(Task& task) {
    return RealSlot(Self(task).lastIndex);
}
Slot SetLastIndex(Task& task) {
    // Takes numbers out of range as well; Step treats them as "not found" and goes back to 0.
    Self(task).lastIndex = task.Whole(0);
    return Undefined;
}
template <char Flag>
Slot HasFlag(Task& task) {
    return AnyBool(Self(task).pattern->Has(Flag));
}
// Reads what Search::At left in the machine, whichever expression or method of texts searched. A
// number beyond the stored groups gives an empty text.
template <size_t Number>
Slot LastGroup(Task& task) {
    const std::vector<string>& last = task.machine.Groups;
    return task.NewText(Number < last.size() ? last[Number] : "");
}
constexpr Method OfClass[] = {{"get $1", LastGroup<1>}, {"get $2", LastGroup<2>}, {"get $3", LastGroup<3>},
                              {"get $4", LastGroup<4>}, {"get $5", LastGroup<5>}, {"get $6", LastGroup<6>},
                              {"get $7", LastGroup<7>}, {"get $8", LastGroup<8>}, {"get $9", LastGroup<9>}};
constexpr Method OfExpressions[] = {{"exec", Exec},
                                    {"get dotAll", HasFlag<'s'>},
                                    {"get flags", FlagsOf},
                                    {"get global", HasFlag<'g'>},
                                    {"get ignoreCase", HasFlag<'i'>},
                                    {"get lastIndex", LastIndex},
                                    {"get multiline", HasFlag<'m'>},
                                    {"get source", Source},
                                    {"get sticky", HasFlag<'y'>},
                                    {"get unicode", HasFlag<'u'>},
                                    {"set lastIndex", SetLastIndex},
                                    {"test", Test},
                                    {"toString", ToText}};

// ---- Methods of texts

std::shared_ptr<const Pattern> PatternOf(const Task& task, const char* flags) {
    // "flags" counts only for a pattern made from a text; an expression keeps its own. Without an
    // argument the pattern is empty and matches everywhere.
    if (const auto* const expression = As<Expression>(task.Arg(0))) return expression->pattern;
    return task.machine.PatternOf(task.Has(0) ? task.Text(0) : "", flags);
}

// "$1 $& $<name>" in the text that replaces a match.
void Insert(string& result, string_view with, string_view text, const Groups& groups,
            const std::vector<Pattern::Name>& names) {
    const Pattern::Range& match = groups[0];
    for (size_t i = 0; i < with.size(); i++) {
        // The space stands for "nothing follows", so that a "$" at the end is written as it is.
        const char next = i + 1 < with.size() ? with[i + 1] : ' ';
        if (with[i] != '$') {
            result += with[i];
        } else if (next == '$' || next == '&' || next == '`' || next == '\'') {
            // For the match "b" in "abc", "$&" gives "b", "$`" gives "a" and "$'" gives "c".
            result += next == '$'   ? "$"
                      : next == '&' ? match.In(text)
                      : next == '`' ? text.substr(0, match.begin)
                                    : text.substr(match.end);
            i++;
        } else if (IsDigit(next)) {
            // Two digits count only if there is such a group. With three groups, "$12" is group 1
            // followed by "2"; with twelve it is group 12. For "$0" or "$7" with three groups just
            // the "$" is written, and the digit follows as ordinary text in the next round.
            size_t number = size_t(next - '0'), length = 1;
            const char second = i + 2 < with.size() ? with[i + 2] : ' ';
            if (IsDigit(second) && number * 10 + size_t(second - '0') < groups.size())
                number = number * 10 + size_t(second - '0'), length = 2;
            if (!number || number >= groups.size()) {
                result += '$';
                continue;
            }
            result += groups[number].In(text);
            i += length;
        } else if (const size_t end = with.find('>', i); next == '<' && !names.empty() && end != string_view::npos) {
            // In "$<year>" the ">" is at 6, so the name is the 4 characters from 2 on. A name that
            // the pattern doesn't have puts in nothing.
            for (const Pattern::Name& name : names)
                if (name.name == with.substr(i + 2, end - i - 2)) result += groups[name.group].In(text);
            i = end;
        } else {
            result += '$';
        }
    }
}

Slot Replace(Task& task, bool all) {
    const Subject subject(task);
    // A text to search for is escaped, unlike in PatternOf, so that "." finds only dots.
    const bool expression = As<Expression>(task.Arg(0)), asks = As<Closure>(task.Arg(1));
    const std::shared_ptr<const Pattern> pattern =
        expression ? PatternOf(task, "") : task.machine.PatternOf(Pattern::Escaped(task.Text(0)), "");
    if (all && expression && !pattern->Has('g'))
        throw Error(Cause::Conversion, "'replaceAll' needs a regular expression with 'g'");
    const string with = asks ? "" : task.Text(1);
    Search search(task, *pattern, subject);
    string result;
    size_t done = 0;
    // Begins at the start of the text whatever lastIndex says, and leaves that unchanged.
    for (bool found = search.At(0); found; found = (all || pattern->Has('g')) && search.Next()) {
        const Pattern::Range match = search.groups[0];
        // "done" is the end of the match before. For "a-b-c" with "+" for "-", the result grows by
        // "a", "+", "b", "+", and the rest "c" comes after the loop.
        result.append(search.text.substr(done, match.begin - done));
        if (asks) {
            // The function gets the match, its groups, the position in letters and the whole text,
            // then the names if the pattern has some. What it returns goes in as it is, without
            // Insert.
            std::vector<Slot> values;
            for (size_t i = 0; i < search.groups.size(); i++) values.push_back(search.Group(i));
            values.push_back(RealSlot(search.Letter(match.begin)));
            values.push_back(subject.source);
            if (!pattern->Names.empty()) values.push_back(search.Names());
            result += task.machine.TextOf(task.machine.CallBack(task.Arg(1), values.data(), values.size()));
        } else {
            Insert(result, with, search.text, search.groups, pattern->Names);
        }
        if (result.size() > Longest) throw Error(Cause::Range, "This text gets too long");
        done = match.end;
    }
    return task.NewText(result.append(search.text.substr(done)));
}

}  // namespace

constinit const Methods ExpressionMethods = OfExpressions, ExpressionStatics = OfClass;

Slot NewExpression(Task& task) {
    // A second argument replaces the flags of the other expression. Its lastIndex isn't taken
    // over.
    const auto* const other = As<Expression>(task.Arg(0));
    const string source = other ? other->pattern->Source : task.Has(0) ? task.Text(0) : "";
    const string flags = task.Has(1) ? task.Text(1) : other ? other->pattern->Flags : "";
    return AnyObject(task.heap.Make<Expression>(task.machine.PatternOf(source, flags)));
}

Slot TextMatch(Task& task) {
    const Subject subject(task);
    const std::shared_ptr<const Pattern> pattern = PatternOf(task, "");
    Search search(task, *pattern, subject);
    // Without "g" the result is the same as that of Exec; with it, only the matched texts are
    // listed, without groups. No match gives null, not an empty array.
    if (!pattern->Has('g')) return search.At(0) ? search.Match() : Null;
    if (!search.At(0)) return Null;
    Items* const all = task.NewArray();
    do task.Add(all, search.Group(0));
    while (search.Next());
    return AnyObject(all);
}
Slot TextMatchAll(Task& task) {
    const Subject subject(task);
    const std::shared_ptr<const Pattern> pattern = PatternOf(task, "g");
    if (!pattern->Has('g')) throw Error(Cause::Conversion, "'matchAll' needs a regular expression with 'g'");
    Search search(task, *pattern, subject);
    Items* const all = task.NewArray();
    // All matches are found here, before the script sees the first one.
    for (bool found = search.At(0); found; found = search.Next()) task.Add(all, search.Match());
    return task.Iterator(all);
}
Slot TextReplace(Task& task) {
    return Replace(task, false);
}
Slot TextReplaceAll(Task& task) {
    return Replace(task, true);
}
Slot TextSearch(Task& task) {
    const Subject subject(task);
    const std::shared_ptr<const Pattern> pattern = PatternOf(task, "");
    Search search(task, *pattern, subject);
    return RealSlot(search.At(0) ? search.Letter(search.groups[0].begin) : -1);
}

Slot TextSplit(Task& task) {
    const Subject subject(task);
    const double limit = task.Has(1) ? std::max(task.Whole(1), 0.0) : INFINITY;
    const string between = task.Has(0) && !As<Expression>(task.Arg(0)) ? task.Text(0) : "";
    Items* const parts = task.NewArray();
    // Parts beyond the limit are dropped here, because the groups of one match can cross it
    // halfway.
    const auto add = [&](Slot part) {
        if (double(parts->slots.size()) < limit) task.Add(parts, part);
    };
    string_view text = subject.text;
    if (!task.Has(0)) {
        add(subject.source);
    } else if (const auto* const expression = As<Expression>(task.Arg(0))) {
        Search search(task, *expression->pattern, subject);
        text = search.text;
        size_t done = 0;
        bool found = search.At(0);
        // An empty text gives no parts if the pattern matches it, and otherwise one empty part.
        if (text.empty() && found) return AnyObject(parts);
        // A match at the very end doesn't split. An empty pattern on "abc" skips the match at 0,
        // cuts "a" at 1 and "b" at 2, and stops at 3, so that "c" is the rest.
        for (; found && search.groups[0].begin < text.size() && double(parts->slots.size()) < limit;
             found = search.Next()) {
            const Pattern::Range match = search.groups[0];
            if (match.end == done) continue;  // an empty one where the part begins
            add(task.NewText(text.substr(done, match.begin - done)));
            for (size_t i = 1; i < search.groups.size(); i++) add(search.Group(i));
            done = match.end;
        }
        add(task.NewText(text.substr(done)));
    } else {
        if (between.empty()) {
            for (; !text.empty() && double(parts->slots.size()) < limit;) {
                // Cuts whole letters and not bytes, or letters of several bytes would be torn
                // apart.
                const string_view letter = LetterRange(text, 0, 1);
                add(task.NewText(letter));
                text.remove_prefix(letter.size());
            }
            return AnyObject(parts);
        }
        // Each round shortens the view instead of copying. "a,b," at "," gives "a" and "b", and
        // the rest is an empty third part.
        for (size_t at; double(parts->slots.size()) < limit && (at = text.find(between)) != string_view::npos;
             text.remove_prefix(at + between.size()))
            add(task.NewText(text.substr(0, at)));
        add(task.NewText(text));
    }
    return AnyObject(parts);
}

}  // namespace script
