// What texts, arrays and numbers can do in Basic.
#include <algorithm>

#include "script/basic/Library_Basic.h"
#include "script/machine/Objects.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// One call as the helpers below see it. The object is at args[0] and its values start at args[1],
// so Arg(0) is the first value. Each Return puts the result over the object and gives true, so
// "return work.Return(...)" also reports that the method was found.
struct Work {
    Call& call;
    size_t count;
    Slot Arg(size_t i) const { return i < count ? call.args[i + 1] : Empty; }
    string Text(size_t i) const { return ToText(Arg(i)); }
    int64_t Whole(size_t i, int64_t missing = 0) const { return i < count ? ToInteger(NumberIn(Arg(i))) : missing; }
    bool Return(Slot value) const {
        // The object is gone from args[0] after this, so anything needed from it must be read
        // before.
        call.args[0] = value;
        return true;
    }
    bool Return(string_view text) const { return Return(AnyObject(call.heap.NewText(text).o)); }
    // Basic gets its whole numbers as doubles. The overloads differ only by type, which is why
    // callers cast to int64_t.
    bool Return(int64_t value) const { return Return(RealSlot(double(value))); }
    bool Return(bool value) const { return Return(AnyBool(value, true)); }
};

// The signs are single characters, not a word: any mix of them is taken off the chosen ends.
string Stripped(string_view text, string_view signs, bool front, bool back) {
    if (signs.empty()) signs = " \t\r\n";
    // When the text consists of nothing but signs, the search gives npos. The minimum turns that
    // into the text's size, as remove_prefix may not go past the end.
    if (front) text.remove_prefix(std::min(text.find_first_not_of(signs), text.size()));
    // If nothing is left to keep, npos + 1 wraps to 0 and the result is empty.
    if (back) text = text.substr(0, text.find_last_not_of(signs) + 1);
    return string(text);
}

// The values are texts to split at, or arrays of them. A number at the end: 1 leaves out what is empty.
std::vector<string> SplitAt(const Work& work, string_view text) {
    std::vector<string> signs, parts;
    bool full = false;
    for (size_t i = 0; i < work.count; i++) {
        const Slot value = work.Arg(i);
        if (const auto* const items = As<Items>(value); items && items->type->element)
            for (const Slot slot : items->slots) signs.push_back(ToText(ToAny(slot, items->type->element)));
        else if (IsNumber(value))
            full = value.d == 1;
        else
            signs.push_back(ToText(value));
    }
    // An empty separator would match at every position without moving at forward, and the loop
    // below would never end.
    std::erase(signs, "");
    if (signs.empty()) signs = {" "};
    const auto add = [&](string_view part) {
        if (!full || !part.empty()) parts.emplace_back(part);
    };
    size_t start = 0;
    for (size_t at = 0; at < text.size();) {
        // The first match in the order given wins, not the longest: with "a" before "ab", the text
        // "xab" is split at "a" and leaves "x" and "b".
        const auto found = std::find_if(signs.begin(), signs.end(),
                                        [&](const string& sign) { return text.substr(at).starts_with(sign); });
        if (found == signs.end()) {
            at++;
            continue;
        }
        add(text.substr(start, at - start));
        // Both marks jump behind the separator. "a,,b" split at "," gives "a", an empty part and
        // "b"; with the option 1 the empty one is dropped.
        start = at += found->size();
    }
    // What follows the last separator is a part too, so a text that ends in one gives an empty
    // last part unless those are left out.
    add(text.substr(start));
    return parts;
}

// Positions count from 0 here.
bool OfText(const Work& work, string_view text, string_view name) {
    const int64_t length = int64_t(LetterCount(text));
    // A position equal to the length is allowed: it is the place behind the last letter, where
    // "Insert" can append.
    const auto position = [&](size_t i, int64_t missing) {
        const int64_t at = work.Whole(i, missing);
        if (at < 0 || at > length)
            throw Error("The position " + std::to_string(at) + " is outside this text of " + std::to_string(length));
        return at;
    };
    // The searches give offsets into the string_view, while scripts count letters, so the letters
    // before the match are counted. A failed search becomes -1.
    const auto found = [&](size_t at) {
        return work.Return(at == string::npos ? int64_t(-1) : int64_t(LetterCount(text.substr(0, at))));
    };
    const string first = work.count ? work.Text(0) : "";
    if (name == "length") return work.Return(length);
    if (name == "toupper" || name == "tolower") return work.Return(Cased(string(text), name == "toupper"));
    if (name == "trim" || name == "trimstart" || name == "trimend")
        return work.Return(Stripped(text, first, name != "trimend", name != "trimstart"));
    if (name == "substring") {
        // Without a second value the range runs to the end: from 2 in a text of 5 that makes 3
        // letters.
        const int64_t start = position(0, 0), count = work.Whole(1, length - start);
        if (count < 0 || start + count > length) throw Error("'Substring' reaches outside this text");
        return work.Return(LetterRange(text, start, count));
    }
    if (name == "chars") return work.Return(LetterRange(text, position(0, 0), 1));
    // The start is turned from letters into an offset by measuring the part before it.
    if (name == "indexof") return found(text.find(first, LetterRange(text, 0, position(1, 0)).size()));
    if (name == "lastindexof") return found(text.rfind(first));
    if (name == "contains") return work.Return(text.find(first) != string::npos);
    if (name == "startswith") return work.Return(text.starts_with(first));
    if (name == "endswith") return work.Return(text.ends_with(first));
    if (name == "equals") return work.Return(text == first);
    if (name == "compareto") return work.Return(int64_t(text < first ? -1 : text > first));
    if (name == "replace") return work.Return(Replaced(text, first, work.Text(1)));
    if (name == "padleft" || name == "padright") {
        // Zero or less when the text is already wide enough; the loop then adds nothing. "abc"
        // padded to 5 gets 2 fills.
        const int64_t missing = work.Whole(0) - length;
        if (missing > 10000000) throw Error("This text would get too long");
        string fill;
        for (int64_t i = 0; i < missing; i++) fill += work.count > 1 ? work.Text(1) : " ";
        return work.Return(name == "padleft" ? fill + string(text) : string(text) + fill);
    }
    if (name == "insert" || name == "remove") {
        const string_view before = LetterRange(text, 0, position(0, 0)), rest = text.substr(before.size());
        const bool adds = name == "insert";
        // "Insert" puts its text between both parts and keeps the whole rest. "Remove" adds
        // nothing and skips letters of the rest; its default, the full length, covers all that can
        // follow.
        return work.Return(string(before) + (adds ? work.Text(1) : "") +
                           string(rest.substr(adds ? 0 : LetterRange(rest, 0, work.Whole(1, length)).size())));
    }
    if (name == "split") return work.Return(AnyObject(NewTextArray(work.call.heap, SplitAt(work, text)).o));
    if (name == "tochararray") {
        std::vector<string> parts;
        // Each step drops exactly the size of the letter just taken, which may be more than one
        // byte.
        for (string_view rest = text; !rest.empty(); rest.remove_prefix(parts.back().size()))
            parts.emplace_back(LetterRange(rest, 0, 1));
        return work.Return(AnyObject(NewTextArray(work.call.heap, parts).o));
    }
    return false;
}

bool OfArray(const Work& work, const Items& items, string_view name) {
    if (name.starts_with("get") && work.count && work.Whole(0) > 0) {  // of another dimension
        // The first element speaks for its whole dimension, so an empty array can't answer for a
        // deeper one.
        if (items.slots.empty()) throw Error("This array has fewer dimensions");
        // GetLength(2) asks the first element for GetLength(1), and that asks its own first
        // element for GetLength(0). The value in the call is overwritten on the way.
        work.call.args[1] = RealSlot(double(work.Whole(0) - 1));
        return OfArray(work, ArrayIn(ToAny(items.slots[0], items.type->element)), name);
    }
    const int64_t length = int64_t(items.slots.size());
    if (name == "getlength") return work.Return(length);
    if (name == "length" || (name == "count" && !work.count)) return work.Return(length);
    // An empty array that starts at 0 has the upper bound -1, so a loop from the lower to the
    // upper bound doesn't run.
    if (name == "getupperbound") return work.Return(items.low + length - 1);
    if (name == "getlowerbound") return work.Return(items.low);
    if (name == "clone") return work.Return(work.call.heap.Copy(work.call.args[0], &AnyType, 20));
    if (name != "contains") return false;
    for (const Slot slot : items.slots)
        if (EqualAny(ToAny(slot, items.type->element), work.Arg(0), false)) return work.Return(true);
    return work.Return(false);
}

// "x.GetType().Name"
bool NameType(const Work& work) {
    Map* const map = work.call.heap.NewMap();
    // Holds the map while the name's text is allocated, as nothing else refers to it yet.
    const Held keep(map);
    const Slot name = AnyObject(work.call.heap.NewText(TypeNameInBasic(work.call.objects, work.call.args[0])).o);
    map->Put(work.call.heap, "name", name);
    return work.Return(AnyObject(map));
}

}  // namespace

bool CallBasicMethod(Call& call, size_t count, std::string_view name) {
    const Work work{call, count};
    const Slot self = call.args[0];
    // Basic's own lists go first, so their "Count" or "Remove" is found before the general
    // methods. The name is compared in lower case throughout.
    if (!IsText(self) && CallListMethod(call, count, name)) return true;
    if (name == "tostring") return work.Return(count ? FormatValue(self, work.Text(0)) : ToText(self));
    // Texts end here: OfText has its own "Equals" and "CompareTo", and what it doesn't know counts
    // as not found.
    if (IsText(self)) return OfText(work, View({.o = ObjectOf(self)}), name);
    const auto* const items = As<Items>(self);
    // A false from OfArray isn't final, so arrays still reach "Equals" and "GetType" below.
    if (items && items->type->element && OfArray(work, *items, name)) return true;
    if (name == "equals") return work.Return(EqualAny(self, work.Arg(0), false));
    if (name == "compareto") return work.Return(int64_t(CompareAny(self, work.Arg(0))));
    if (name == "gettype") return NameType(work);
    return false;
}

}  // namespace script
