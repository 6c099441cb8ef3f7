// What texts and arrays can do in JavaScript.
#include <algorithm>
#include <cmath>

#include "script/Machine.h"

namespace script {
namespace {

// One call of a method: args[0] holds the object and later the result, the arguments begin at
// args[1], and count says how many arguments there are without the object.
struct Work {
    Call& call;
    size_t count;
    // An argument that wasn't given reads as Undefined, never as whatever lies behind the last
    // one.
    Slot Arg(size_t i) const { return i < count ? call.args[i + 1] : Undefined; }
    // An undefined that was passed on purpose counts as missing too, so the defaults apply to it.
    bool Has(size_t i) const { return i < count && Arg(i).bits != Undefined.bits; }
    // A position in something of this length: negative ones count from the end.
    int64_t Position(size_t i, int64_t length, int64_t missing) const {
        // With a length of 5, -2 becomes 3, -9 becomes 0 and 9 becomes 5. The result is between 0
        // and length, except that a missing argument yields the caller's value as it is.
        if (!Has(i)) return missing;
        const double value = ToNumber(Arg(i));
        // NaN would pass through the clamp, and converting it to an integer is undefined.
        if (!(value == value)) return 0;
        return int64_t(std::clamp(value < 0 ? value + double(length) : value, 0.0, double(length)));
    }
    // This overwrites the object in args[0], so whatever is still needed from there has to be read
    // before.
    void Return(Slot value) const { call.args[0] = value; }
    void Text(std::string_view text) const { Return(AnyObject(call.heap.NewText(text).o)); }
    // Runs code of the script, which may change the very array that is being worked on or raise an
    // Error. Callers must not keep iterators into that array across this call.
    Slot Ask(Slot function, std::initializer_list<Slot> values) const {
        return call.machine.CallBack(function, values.begin(), values.size());
    }
};

// Keeps an object that only native code knows.
struct Held {
    // Sets the pin for as long as this lives. The destructor takes it off again even when an Error
    // leaves the method halfway.
    explicit Held(Items* items) : items(items) { items->pinned = true; }
    // A copy that goes first would unpin the items while the other still needs them.
    Held(const Held&) = delete;
    ~Held() { items->pinned = false; }
    Items* operator->() const { return items; }
    Items* const items;
};

// Text shrinks from the front as hits are used up, and what was put in isn't searched again, so
// replacing "a" by "aa" ends. "a-b-c" with "-" and "+" gives "a+b+c", or "a+b-c" without all. An
// empty what changes nothing.
std::string Replace(std::string_view text, std::string_view what, std::string_view with, bool all) {
    std::string result;
    for (size_t at = text.find(what); at != std::string_view::npos && !what.empty(); at = text.find(what)) {
        result.append(text.substr(0, at)).append(with);
        text.remove_prefix(at + what.size());
        if (!all) break;
    }
    return result.append(text);
}

// Returns false for a name it doesn't know and leaves args[0] alone then. Lengths and positions
// are in letters for the script, while the searches in the string_view work in bytes, so they are
// converted both ways.
bool TextMethod(const Work& work, std::string_view text, std::string_view name) {
    const int64_t length = int64_t(LetterCount(text));
    // Counts the letters in front of the hit: if the letter before it takes two bytes, byte 2
    // becomes position 1. No hit gives -1.
    const auto found = [&](size_t position) {
        work.Return(RealSlot(position == std::string_view::npos ? -1 : double(LetterCount(text.substr(0, position)))));
    };
    const std::string first = work.Has(0) ? ToText(work.Arg(0)) : "";
    if (name == "charAt") {
        const double at = work.Has(0) ? ToNumber(work.Arg(0)) : 0;
        // NaN fails both comparisons and so gives the empty text, like any position outside.
        work.Text(at >= 0 && at < double(length) ? LetterRange(text, int64_t(at), 1) : "");
    } else if (name == "charCodeAt" || name == "codePointAt") {
        const double at = work.Has(0) ? ToNumber(work.Arg(0)) : 0;
        work.Return(at >= 0 && at < double(length) ? RealSlot(LetterCode(LetterRange(text, int64_t(at), 1)))
                                                   : AnyNumber(NAN));
    } else if (name == "indexOf") {
        // The size of the first letters in bytes is where the search has to begin.
        const int64_t from = work.Position(1, length, 0);
        found(text.find(first, LetterRange(text, 0, from).size()));
    } else if (name == "lastIndexOf") {
        found(text.rfind(first));
    } else if (name == "includes") {
        work.Return(AnyBool(text.find(first) != std::string_view::npos));
    } else if (name == "startsWith" || name == "endsWith") {
        work.Return(AnyBool(name == "startsWith" ? text.starts_with(first) : text.ends_with(first)));
    } else if (name == "substring" || name == "slice" || name == "substr") {
        // Unlike Position, this takes negative values and NaN as 0 instead of counting from the
        // end.
        const auto plain = [&](size_t i, int64_t missing) {
            const double value = work.Has(i) ? ToNumber(work.Arg(i)) : double(missing);
            return int64_t(value > 0 ? std::min(value, double(length)) : 0);
        };
        int64_t from, to;
        if (name == "substring") {
            // The ends may come in either order: substring(4, 1) of "hello" is turned into 1 to 4
            // and gives "ell".
            from = plain(0, 0), to = plain(1, length);
            if (from > to) std::swap(from, to);
        } else {
            from = work.Position(0, length, 0);
            // The second argument of substr is a count, not an end: substr(-3, 2) of "hello" goes
            // from 2 to 4 and gives "ll".
            to = name == "slice" ? work.Position(1, length, length) : from + plain(1, length);
        }
        // A slice whose end lies before its start is empty instead of having a negative length.
        work.Text(LetterRange(text, from, std::max<int64_t>(to - from, 0)));
    } else if (name == "toUpperCase" || name == "toLowerCase") {
        std::string changed(text);
        const bool up = name == "toUpperCase";
        // Changes the letters a to z or A to Z alone; other bytes stay, so letters of several
        // bytes remain whole.
        for (char& c : changed)
            c = up && c >= 'a' && c <= 'z' ? char(c - 32) : !up && c >= 'A' && c <= 'Z' ? char(c + 32) : c;
        work.Text(changed);
    } else if (name == "trim") {
        while (!text.empty() && uint8_t(text.front()) <= ' ') text.remove_prefix(1);
        while (!text.empty() && uint8_t(text.back()) <= ' ') text.remove_suffix(1);
        work.Text(text);
    } else if (name == "replace" || name == "replaceAll") {
        work.Text(Replace(text, first, ToText(work.Arg(1)), name == "replaceAll"));
    } else if (name == "concat") {
        work.Text(std::string(text) + first);
    } else if (name == "repeat") {
        const double times = ToNumber(work.Arg(0));
        // Written as a negation so that NaN is refused as well. The size is checked before
        // anything is built: 100 bytes may not be repeated a million times.
        if (!(times >= 0 && times * double(text.size()) < 1e8)) throw Error("This text would get too long");
        std::string result;
        for (int i = 0; i < int(times) && !text.empty(); i++) result += text;
        work.Text(result);
    } else if (name == "padStart" || name == "padEnd") {
        const double wanted = ToNumber(work.Arg(0));
        // NaN gets past this comparison and counts as 0 below, which adds nothing.
        if (wanted > 1e7) throw Error("This text would get too long");
        const std::string fill = work.Has(1) ? ToText(work.Arg(1)) : " ";
        std::string added;
        // Five missing letters with the fill "ab" are added as "ab", "ab", "a". An empty fill must
        // end the loop, as missing would never shrink.
        for (int64_t missing = int64_t(wanted > 0 ? wanted : 0) - length; missing > 0 && !fill.empty();) {
            const std::string_view part = LetterRange(fill, 0, missing);
            added += part;
            missing -= int64_t(LetterCount(part));
        }
        work.Text(name == "padStart" ? added + std::string(text) : std::string(text) + added);
    } else if (name == "split") {
        // The array isn't in any slot of the script until the end, while each part makes another
        // object on the heap, so it stays pinned.
        const Held parts(work.call.heap.NewItems(&AnyArrayType, 0));
        const auto add = [&](std::string_view part) {
            work.call.heap.Grow(parts.items, sizeof(Slot));
            parts->slots.push_back(AnyObject(work.call.heap.NewText(part).o));
        };
        if (!work.Has(0)) {
            add(text);
        } else if (first.empty()) {
            // An empty separator splits into letters; going on by the letter's size in bytes keeps
            // longer letters in one piece.
            while (!text.empty()) {
                const std::string_view letter = LetterRange(text, 0, 1);
                add(letter);
                text.remove_prefix(letter.size());
            }
        } else {
            // Adds what stands before each separator; the rest follows after the loop, even when
            // empty. "a,b," gives "a", "b" and "".
            for (size_t at; (at = text.find(first)) != std::string_view::npos; text.remove_prefix(at + first.size()))
                add(text.substr(0, at));
            add(text);
        }
        work.Return(AnyObject(parts.items));
    } else if (name == "toString" || name == "valueOf") {
        work.Text(text);
    } else {
        return false;
    }
    return true;
}

// Works on the slots of the array itself, not on a copy. The length is the one at the start; loops
// that call the script must ask for slots.size() again.
bool ArrayMethod(const Work& work, Items* const array, std::string_view name) {
    Heap& heap = work.call.heap;
    std::vector<Slot>& slots = array->slots;
    const int64_t length = int64_t(slots.size());
    // The first argument, whatever the method: indexOf searches for it, fill writes it, and
    // forEach and its relatives call it.
    const Slot self = AnyObject(array), function = work.Arg(0);
    const auto made = [&] { return heap.NewItems(&AnyArrayType, 0); };
    const auto add = [&](Items* to, Slot value) {
        heap.Grow(to, sizeof(Slot));
        to->slots.push_back(value);
    };
    if (name == "push" || name == "unshift") {
        heap.Grow(array, work.count * sizeof(Slot));
        // unshift puts argument i at position i, which keeps their order: unshift(1, 2) on [3]
        // gives [1, 2, 3].
        for (size_t i = 0; i < work.count; i++)
            slots.insert(name == "push" ? slots.end() : slots.begin() + int64_t(i), work.Arg(i));
        work.Return(RealSlot(double(slots.size())));
    } else if (name == "pop" || name == "shift") {
        if (slots.empty()) return work.Return(Undefined), true;
        const auto at = name == "pop" ? slots.end() - 1 : slots.begin();
        // The slot is copied out before the erase makes the iterator invalid.
        work.Return(*at);
        slots.erase(at);
    } else if (name == "join" || name == "toString") {
        const std::string between = work.Has(0) ? ToText(work.Arg(0)) : ",";
        std::string text;
        for (size_t i = 0; i < slots.size(); i++) {
            if (i) text += between;
            // A slot without a value adds no text but keeps its separators, so [1, undefined, 2]
            // gives "1,,2".
            if (Tag(slots[i]) != TagNone) text += ToText(slots[i], 1);
            // Checked in every round, so the text can pass the limit by one item at most before
            // this stops it.
            if (text.size() > heap.Limit) throw Error("This text gets too long");
        }
        work.Text(text);
    } else if (name == "indexOf" || name == "includes") {
        int64_t at = 0;
        while (at < length && !EqualAny(slots[size_t(at)], function, true)) at++;
        if (at == length) at = -1;
        work.Return(name == "indexOf" ? RealSlot(double(at)) : AnyBool(at >= 0));
    } else if (name == "reverse") {
        std::reverse(slots.begin(), slots.end());
        work.Return(self);
    } else if (name == "slice") {
        const int64_t from = work.Position(0, length, 0), to = work.Position(1, length, length);
        Items* const part = made();
        for (int64_t i = from; i < to; i++) add(part, slots[size_t(i)]);
        work.Return(AnyObject(part));
    } else if (name == "splice") {
        // [1, 2, 3, 4].splice(1, 2, 9) copies 2 and 3 to the result, erases them and inserts 9 at
        // 1, which leaves [1, 9, 4]. Without a count everything from the start position goes, and
        // a count of NaN removes nothing.
        const int64_t from = work.Position(0, length, 0);
        const double many = work.Has(1) ? ToNumber(work.Arg(1)) : double(length);
        const int64_t count = int64_t(std::clamp(many == many ? many : 0, 0.0, double(length - from)));
        Items* const part = made();
        for (int64_t i = 0; i < count; i++) add(part, slots[size_t(from + i)]);
        slots.erase(slots.begin() + from, slots.begin() + from + count);
        if (work.count > 2) {
            heap.Grow(array, (work.count - 2) * sizeof(Slot));
            // The new items begin at args[3], behind the object, the position and the count.
            slots.insert(slots.begin() + from, work.call.args + 3, work.call.args + 1 + work.count);
        }
        work.Return(AnyObject(part));
    } else if (name == "concat") {
        Items* const all = made();
        for (const Slot slot : slots) add(all, slot);
        for (size_t i = 0; i < work.count; i++) {
            const Slot other = work.Arg(i);
            // Arrays among the arguments are opened one level deep; lists of another type are
            // added as one value.
            const auto* const list = As<Items>(other);
            if (!list || list->type != &AnyArrayType)
                add(all, other);
            else
                for (const Slot slot : list->slots) add(all, slot);
        }
        work.Return(AnyObject(all));
    } else if (name == "fill") {
        std::fill(slots.begin(), slots.end(), function);
        work.Return(self);
    } else if (name == "forEach" || name == "map" || name == "filter" || name == "some" || name == "every" ||
               name == "find" || name == "findIndex") {
        const Held keep(made());  // the function may change the array
        // What an empty array gives, as the loop doesn't run then.
        Slot result = name == "some"        ? AnyBool(false)
                      : name == "every"     ? AnyBool(true)
                      : name == "findIndex" ? RealSlot(-1)
                                            : Undefined;
        // The size is read again each time and the item copied before the call, because the
        // function may shorten the array.
        for (size_t i = 0; i < slots.size(); i++) {
            const Slot item = slots[i], answer = work.Ask(function, {item, RealSlot(double(i)), self});
            if (name == "map") add(keep.items, answer);
            if (name == "filter" && Truth(answer)) add(keep.items, item);
            if (name == "some" && Truth(answer)) result = AnyBool(true);
            if (name == "every" && !Truth(answer)) result = AnyBool(false);
            if (name == "find" && Truth(answer)) result = item;
            if (name == "findIndex" && Truth(answer)) result = RealSlot(double(i));
            // some, find and findIndex are decided by the first true answer, every by the first
            // false one, and the function isn't asked again after that.
            if ((name == "some" || name.starts_with("find")) && Truth(answer)) break;
            if (name == "every" && !Truth(answer)) break;
        }
        work.Return(name == "map" || name == "filter" ? AnyObject(keep.items) : result);
    } else if (name == "reduce") {
        // Begins at 1 when no first value was given, since slots[0] takes its place. Adding up [1,
        // 2, 3] then goes 1, 3, 6. The count decides here, so an undefined that was passed does
        // serve as the first value.
        size_t i = work.count < 2;
        if (i && slots.empty()) throw Error("'reduce' needs a first value for an empty array");
        const Held keep(made());
        // The running value lives in a slot of the pinned array, where the heap can find it while
        // the function runs.
        add(keep.items, i ? slots[0] : work.Arg(1));
        for (; i < slots.size(); i++)
            keep->slots[0] = work.Ask(function, {keep->slots[0], slots[i], RealSlot(double(i)), self});
        work.Return(keep->slots[0]);
    } else if (name == "sort") {
        // Sorts a copy, as the order function may change the array meanwhile; the result replaces
        // its content at the end.
        const Held keep(made());
        for (const Slot slot : slots) add(keep.items, slot);
        // Merge sort: a script's order may contradict itself, which std::sort doesn't survive.
        std::vector<Slot>& from = keep->slots;
        // Values here are also still in from until a pass is complete, so the pinned array holds
        // on to them.
        std::vector<Slot> merged(from.size());
        const bool asks = work.Has(0);
        // True for strictly greater alone, so equal items keep their order. Without a function the
        // texts are compared, which puts 10 before 9.
        const auto after = [&](Slot a, Slot b) {
            return asks ? ToNumber(work.Ask(function, {a, b})) > 0 : ToText(a) > ToText(b);
        };
        // Merges sorted runs of 1, 2, 4 and so on. Five items become runs of 2, 2, 1, then 4, 1,
        // then 5; the minimums below cut the runs at the end.
        for (size_t width = 1; width < from.size(); width *= 2) {
            for (size_t start = 0; start < from.size(); start += 2 * width) {
                size_t a = start, b = std::min(start + width, from.size()), to = start;
                const size_t middle = b, end = std::min(start + 2 * width, from.size());
                while (a < middle || b < end) {
                    // Takes from the second run when the first is used up or its item belongs
                    // later. One item moves whatever the answer, so the loop ends.
                    const bool second = a == middle || (b < end && after(from[a], from[b]));
                    merged[to++] = from[second ? b++ : a++];
                }
            }
            std::copy(merged.begin(), merged.end(), from.begin());
        }
        slots = from;
        work.Return(self);
    } else {
        return false;
    }
    return true;
}

}  // namespace

// Chooses by what args[0] holds, and returns false when that has no such method, with args[0]
// unchanged.
bool CallValueMethod(Call& call, size_t count, std::string_view name) {
    const Work work{call, count};
    const Slot self = call.args[0];
    if (!IsObject(self)) {
        if (name == "toFixed") {
            const double digits = work.Has(0) ? ToNumber(work.Arg(0)) : 0;
            // The negation refuses NaN too.
            if (!(digits >= 0 && digits <= 20)) throw Error("'toFixed' needs 0 to 20 digits");
            // Enough for the largest double: 309 digits, a point, 20 decimals, a sign and the null
            // character.
            char text[400];
            snprintf(text, sizeof text, "%.*f", int(digits), ToNumber(self));
            work.Text(text);
        } else if (name == "toString") {
            work.Text(ToText(self));
        } else {
            return false;
        }
        return true;
    }
    Object* const object = ObjectOf(self);
    // A slot for an object that holds none is treated as a text.
    if (!object || As<Text>(object)) return TextMethod(work, View({.o = object}), name);
    auto* const items = As<Items>(object);
    if (items && items->type == &AnyArrayType) return ArrayMethod(work, items, name);
    if (auto* const map = As<Map>(object); map && name == "hasOwnProperty") {
        work.Return(AnyBool(map->Find(ToText(work.Arg(0))) != nullptr));
        return true;
    }
    return false;
}

}  // namespace script
