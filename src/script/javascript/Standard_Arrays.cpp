// JavaScript's arrays, and those of numbers of one kind, which share most of their methods.
#include <algorithm>

#include "script/javascript/Standard.h"

namespace script {
namespace {

using std::string;

// The array that a method is called for. Those of other languages, and whatever else has elements, are copied.
Items* Self(const Task& task) {
    auto* const items = As<Items>(task.This());
    if (items && (items->type == &AnyArrayType || IsTyped(items->type))) return items;
    if (Tag(task.This()) == TagNone) throw Error(Cause::Conversion, "This method needs an array");
    // The copy takes the place of "this", so later calls of This() and Self() find it, and methods
    // that change and return "this" work on the copy.
    task.args[0] = AnyObject(task.machine.List(task.This(), false).o);
    return As<Items>(task.args[0]);
}
// Before its elements change.
Items* Open(Items* items) {
    if (items->frozen) throw Error(Cause::Conversion, "This array is frozen: it can't be changed");
    return items;
}
// The same for methods that change its length.
Items* Growing(const Task& task) {
    // Doesn't copy as Self does: a value pushed to a copy would be lost to the caller. Arrays of
    // numbers of one kind are refused too, as their length is fixed.
    auto* const items = As<Items>(task.This());
    if (!items || items->type != &AnyArrayType) throw Error(Cause::Conversion, "This array can't change its length");
    return Open(items);
}
// Signed, so that callers can subtract and compare with -1 without wrapping around.
int64_t Length(const Items* items) {
    return int64_t(items->slots.size());
}
Slot Index(int64_t index) {
    return RealSlot(double(index));
}
// Calls the script's function with the element, its index and the array, as JavaScript does for
// "map" or "filter". The method's second value, if given, goes along as the function's "this".
Slot Asked(const Task& task, Slot value, size_t i) {
    return task.Ask(task.Arg(0), {value, RealSlot(double(i)), task.This()}, task.Arg(1));
}

// A new array of the same kind with these elements.
Slot Part(const Task& task, const Items* from, int64_t begin, int64_t end) {
    // A range that ends before it begins gives an empty array: 3 to 1 becomes 3 to 3. Both ends
    // must already lie within the array, which Position sees to.
    end = std::max(begin, end);
    Items* const part = task.heap.NewItems(from->type, size_t(end - begin));
    std::copy(from->slots.begin() + begin, from->slots.begin() + end, part->slots.begin());
    return AnyObject(part);
}

// ---- Changing an array

Slot Push(Task& task) {
    Items* const self = Growing(task);
    // The heap hears of the new bytes before the vector takes them.
    task.heap.Grow(self, task.count * sizeof(Slot));
    // args[0] is "this", so the given values start at args + 1.
    self->slots.insert(self->slots.end(), task.args + 1, task.args + 1 + task.count);
    return Index(Length(self));
}
Slot Pop(Task& task) {
    Items* const self = Growing(task);
    // back() and pop_back() must not be called on an empty vector.
    if (self->slots.empty()) return Undefined;
    const Slot last = self->slots.back();
    self->slots.pop_back();
    return last;
}
Slot Shift(Task& task) {
    Items* const self = Growing(task);
    if (self->slots.empty()) return Undefined;
    const Slot first = self->slots.front();
    // Moves all the remaining elements down by one, so its cost grows with the array.
    self->slots.erase(self->slots.begin());
    return first;
}
Slot Unshift(Task& task) {
    Items* const self = Growing(task);
    task.heap.Grow(self, task.count * sizeof(Slot));
    // Inserted as one block, which keeps their order: [3] with 1 and 2 becomes [1, 2, 3].
    self->slots.insert(self->slots.begin(), task.args + 1, task.args + 1 + task.count);
    return Index(Length(self));
}
Slot Splice(Task& task) {
    Items* const self = Growing(task);
    const int64_t length = Length(self), from = task.Position(0, length, 0);
    // Without any value nothing is removed; with only a start, everything from there on is.
    const double many = !task.count ? 0 : task.count < 2 ? double(length) : task.Whole(1);
    // For [1, 2, 3, 4, 5] with the values -2, 1, 9, from is 3 and to is 4: the 4 is removed and
    // the result is [1, 2, 3, 9, 5].
    const int64_t to = from + int64_t(std::clamp(many, 0.0, double(length - from)));
    // Copied out before the erase below destroys them.
    const Slot removed = Part(task, self, from, to);
    const size_t added = task.count > 2 ? task.count - 2 : 0;
    task.heap.Grow(self, added * sizeof(Slot));
    self->slots.erase(self->slots.begin() + from, self->slots.begin() + to);
    // The new values follow "this", the start and the count, hence args + 3.
    if (added) self->slots.insert(self->slots.begin() + from, task.args + 3, task.args + 3 + added);
    return removed;
}
Slot Reverse(Task& task) {
    Items* const self = Open(Self(task));
    std::reverse(self->slots.begin(), self->slots.end());
    return task.This();
}
Slot Fill(Task& task) {
    Items* const self = Open(Self(task));
    const int64_t length = Length(self), from = task.Position(1, length, 0), to = task.Position(2, length, length);
    // The value is converted once to what this kind of array can hold. An end before the start
    // must be caught here, as std::fill would run past the array.
    if (from < to) std::fill(self->slots.begin() + from, self->slots.begin() + to, Fitting(self->type, task.Arg(0)));
    return task.This();
}
Slot CopyWithin(Task& task) {
    Items* const self = Open(Self(task));
    const int64_t length = Length(self), to = task.Position(0, length, 0), from = task.Position(1, length, 0);
    // The count is limited by what is left after both places, so the length stays. [1, 2, 3, 4, 5]
    // with 0 and 3 copies min(5 - 3, 5 - 0) = 2 elements and becomes [4, 5, 3, 4, 5].
    const int64_t count = std::min(task.Position(2, length, length) - from, length - to);
    if (count <= 0) return task.This();
    // The two ranges may overlap, and a direct copy to a later place would read elements that it
    // has just overwritten.
    const std::vector<Slot> copy(self->slots.begin() + from, self->slots.begin() + from + count);
    std::copy(copy.begin(), copy.end(), self->slots.begin() + to);
    return task.This();
}

Slot SortThis(Task& task) {
    Items* const self = Open(Self(task));
    if (task.Has(0) && !As<Closure>(task.Arg(0)))
        throw Error(Cause::Conversion, "'sort' needs a function that compares two values");
    // Sorted beside the array, which the function may change; what is undefined comes last.
    Items* const copy = task.NewArray();
    // The function may drop elements from the array while they are still in the plain vector,
    // which the collector doesn't know. This held array keeps them alive.
    const Held keep(copy);
    // Counted twice: once for the copy and once for the vector beside it.
    task.heap.Grow(copy, self->slots.size() * sizeof(Slot) * 2);
    std::vector<Slot> sorted = copy->slots = self->slots;
    // The function never sees undefined values. The resize below puts as many back at the end: [3,
    // undefined, 1] is sorted as [3, 1] and ends as [1, 3, undefined].
    std::erase_if(sorted, [](Slot slot) { return slot.bits == Undefined.bits; });
    if (task.Has(0)) {
        // Only an answer above 0 moves b before a. Zero and NaN leave the order as it was, so
        // equal elements keep theirs.
        MergeSort(sorted, [&](Slot a, Slot b) { return ToNumber(task.Ask(task.Arg(0), {a, b})) > 0; });
    } else if (IsTyped(self->type)) {
        // NaN is neither smaller nor greater than anything, so the second half of the test puts it
        // after all other numbers.
        MergeSort(sorted, [](Slot a, Slot b) { return a.d > b.d || (a.d != a.d && b.d == b.d); });
    } else {
        // Without a function the order is that of the texts, so [10, 9, 1] becomes [1, 10, 9].
        // Each text is made once, not again for each comparison.
        std::vector<std::pair<string, Slot>> texts;
        for (const Slot slot : sorted) texts.emplace_back(task.machine.TextOf(slot), slot);
        MergeSort(texts, [](const auto& a, const auto& b) { return a.first > b.first; });
        for (size_t i = 0; i < sorted.size(); i++) sorted[i] = texts[i].second;
    }
    sorted.resize(copy->slots.size(), Undefined);
    // Replaces whatever the function did to the array meanwhile, its length included.
    self->slots = std::move(sorted);
    return task.This();
}

// ---- Asking an array

Slot At(Task& task) {
    const Items* const self = Self(task);
    double at = task.Whole(0);
    // With 3 elements, -1 becomes 2, while -4 becomes -1 and gives undefined. The range is tested
    // as a double, before the conversion to size_t.
    if (at < 0) at += double(self->slots.size());
    return at >= 0 && at < double(self->slots.size()) ? self->slots[size_t(at)] : Undefined;
}
Slot IndexOf(Task& task) {
    const Items* const self = Self(task);
    for (int64_t i = task.Position(1, Length(self), 0); i < Length(self); i++)
        if (EqualAny(self->slots[size_t(i)], task.Arg(0), true)) return Index(i);
    return Index(-1);
}
Slot LastIndexOf(Task& task) {
    const Items* const self = Self(task);
    // In an empty array this starts at -1 and stays there, as the length added below is 0.
    double last = task.Whole(1, double(self->slots.size()) - 1);
    if (last < 0) last += double(self->slots.size());
    // A start that lies before the array becomes -1, so the loop doesn't run and the answer is -1.
    for (int64_t i = std::min(int64_t(std::max(last, -1.0)), Length(self) - 1); i >= 0; i--)
        if (EqualAny(self->slots[size_t(i)], task.Arg(0), true)) return Index(i);
    return Index(-1);
}
Slot Includes(Task& task) {
    const Items* const self = Self(task);
    // Compares with SameValue where IndexOf uses EqualAny. In JavaScript the two methods differ in
    // that "includes" can find NaN.
    for (int64_t i = task.Position(1, Length(self), 0); i < Length(self); i++)
        if (SameValue(self->slots[size_t(i)], task.Arg(0))) return AnyBool(true);
    return AnyBool(false);
}
Slot Slice(Task& task) {
    const Items* const self = Self(task);
    const int64_t length = Length(self);
    // Part gives an array of the same kind, and an empty one if the second position lies before
    // the first.
    return Part(task, self, task.Position(0, length, 0), task.Position(1, length, length));
}
Slot Concat(Task& task) {
    const Items* const self = Self(task);
    // The result is an ordinary array, even when "this" is one of numbers of one kind.
    Items* const all = task.NewArray();
    const auto add = [&](const std::vector<Slot>& slots) {
        task.heap.Grow(all, slots.size() * sizeof(Slot));
        all->slots.insert(all->slots.end(), slots.begin(), slots.end());
    };
    add(self->slots);
    for (size_t i = 0; i < task.count; i++) {
        const auto* const list = As<Items>(task.Arg(i));
        // Ordinary arrays are opened by one level and other values added whole: [1] with [2, [3]]
        // and 4 gives [1, 2, [3], 4].
        if (list && list->type == &AnyArrayType)
            add(list->slots);
        else
            task.Add(all, task.Arg(i));
    }
    return AnyObject(all);
}
Slot Join(Task& task) {
    Items* const self = Self(task);
    const string between = task.Has(0) ? task.Text(0) : ",";
    // Marks this array as being joined until the method returns. The text of an element may lead
    // back here, and without the mark an array that holds itself would never end.
    const Nested nested(task.machine, self);
    string text;
    if (nested.again) return task.NewText(text);  // it holds itself
    // The size is read anew in each round, as the "toString" of an element may change the array.
    for (size_t i = 0; i < self->slots.size(); i++) {
        if (i) text += between;
        // An element without a value adds nothing but keeps its separator: [1, undefined, 2] gives
        // "1,,2".
        if (Tag(self->slots[i]) != TagNone) text += task.machine.TextOf(self->slots[i]);
        if (text.size() > task.heap.Limit) throw Error(Cause::Range, "This text gets too long");
    }
    return task.NewText(text);
}
Slot JoinAll(Task& task) {
    // Hides the values that "toString" was called with, so that Join takes its comma.
    task.count = 0;
    return Join(task);
}

void Flatten(const Task& task, Items* all, const Items* from, double depth, int level) {
    // Protects the native stack, and also ends the walk through an array that holds itself when
    // the depth is infinite.
    if (level > 100) throw Error(Cause::Range, "These arrays are nested too deeply");
    for (const Slot slot : from->slots) {
        const auto* const list = As<Items>(slot);
        if (list && list->type == &AnyArrayType && depth >= 1)
            Flatten(task, all, list, depth - 1, level + 1);
        else
            task.Add(all, slot);
    }
}
Slot Flat(Task& task) {
    const Items* const self = Self(task);
    Items* const all = task.NewArray();
    // The depth is 1 if none is given: [1, [2, [3]]] becomes [1, 2, [3]].
    Flatten(task, all, self, task.Whole(0, 1), 0);
    return AnyObject(all);
}

// ---- With a function for each element

Slot ForEach(Task& task) {
    Items* const self = Self(task);
    // The function may lengthen or shorten the array, so size and element are read anew each time.
    // Elements that it appends are visited too.
    for (size_t i = 0; i < self->slots.size(); i++) Asked(task, self->slots[i], i);
    return Undefined;
}
Slot MapEach(Task& task) {
    Items* const self = Self(task);
    // Of the same kind as "this", so each answer must pass through Fitting. It starts empty and
    // grows with the answers, since the array may shrink on the way.
    Items* const made = task.heap.NewItems(self->type, 0);
    // Only this native code knows the new array while the script's function runs, so the collector
    // has to be told.
    const Held keep(made);
    for (size_t i = 0; i < self->slots.size(); i++) task.Add(made, Fitting(self->type, Asked(task, self->slots[i], i)));
    return AnyObject(made);
}
Slot FlatMap(Task& task) {
    Items* const self = Self(task);
    Items* const made = task.NewArray();
    const Held keep(made);
    for (size_t i = 0; i < self->slots.size(); i++) {
        const Slot answer = Asked(task, self->slots[i], i);
        const auto* const list = As<Items>(answer);
        // An answer that is an ordinary array is opened by one level; anything else becomes an
        // element itself.
        if (!list || list->type != &AnyArrayType)
            task.Add(made, answer);
        else
            for (const Slot slot : list->slots) task.Add(made, slot);
    }
    return AnyObject(made);
}
Slot Filter(Task& task) {
    Items* const self = Self(task);
    Items* const made = task.heap.NewItems(self->type, 0);
    const Held keep(made);
    for (size_t i = 0; i < self->slots.size(); i++) {
        const Slot slot = self->slots[i];
        task.Add(made, slot);  // alive while the function runs
        // The element was added before the question, so a refusal takes it off again.
        if (!Truth(Asked(task, slot, i))) made->slots.pop_back();
    }
    return AnyObject(made);
}
// The first element for which the function says this; -1 when there is none.
int64_t FirstWith(Task& task, bool answer) {
    Items* const self = Self(task);
    for (size_t i = 0; i < self->slots.size(); i++)
        if (Truth(Asked(task, self->slots[i], i)) == answer) return int64_t(i);
    // For an empty array the function isn't asked at all, so Some gives false and Every, which
    // looks for a refusal, gives true.
    return -1;
}
int64_t LastWith(Task& task) {
    Items* const self = Self(task);
    // The condition lowers i after testing it, so the body starts at size - 1 and ends at 0. The
    // second test is for a function that has shortened the array meanwhile.
    for (size_t i = self->slots.size(); i--;)
        if (i < self->slots.size() && Truth(Asked(task, self->slots[i], i))) return int64_t(i);
    return -1;
}
Slot Element(const Task& task, int64_t index) {
    const Items* const self = Self(task);
    // As an unsigned number -1 is huge, so this one comparison covers both "not found" and an
    // array that has become shorter.
    return uint64_t(index) < self->slots.size() ? self->slots[size_t(index)] : Undefined;
}
Slot Some(Task& task) {
    return AnyBool(FirstWith(task, true) >= 0);
}
Slot Every(Task& task) {
    return AnyBool(FirstWith(task, false) < 0);
}
Slot Find(Task& task) {
    return Element(task, FirstWith(task, true));
}
Slot FindIndex(Task& task) {
    return Index(FirstWith(task, true));
}
Slot FindLast(Task& task) {
    return Element(task, LastWith(task));
}
Slot FindLastIndex(Task& task) {
    return Index(LastWith(task));
}
template <bool Right>
Slot Reduce(Task& task) {
    Items* const self = Self(task);
    const size_t length = self->slots.size();
    // Counts the elements that are used up: 1 if no first value is given, because an element then
    // takes its place.
    size_t done = task.count < 2;
    if (done && !length) throw Error(Cause::Conversion, "'reduce' needs a first value for an empty array");
    // Holds the value so far in its only slot, where the collector can see it between two calls of
    // the function.
    Items* const keeper = task.NewArray();
    const Held keep(keeper);
    task.Add(keeper, done ? self->slots[Right ? length - 1 : 0] : task.Arg(1));
    // Elements appended meanwhile aren't visited, as the first length stays the limit.
    for (; done < length && done < self->slots.size(); done++) {
        // From the right, [1, 2, 3] with subtraction starts with 3, then takes index 1 and index
        // 0: 3 - 2 - 1 = 0.
        const size_t i = Right ? length - 1 - done : done;
        // From the right an index can lie beyond an array that was shortened, even if done is
        // still below its size. Such elements are skipped.
        if (i < self->slots.size())
            keeper->slots[0] =
                task.Ask(task.Arg(0), {keeper->slots[0], self->slots[i], RealSlot(double(i)), task.This()});
    }
    return keeper->slots[0];
}

// ---- The same as copies

template <Slot (*Change)(Task&)>
Slot Copied(Task& task) {
    const Items* const self = Self(task);
    // The change finds the copy as its "this" and leaves the array alone. Its own answer is
    // dropped, which matters for Splice, as that returns the removed elements.
    task.args[0] = Part(task, self, 0, Length(self));
    Change(task);
    return task.This();
}
Slot With(Task& task) {
    const Items* const self = Self(task);
    double at = task.Whole(0);
    if (at < 0) at += double(self->slots.size());
    // Unlike At, an index outside is an error here: with 3 elements, -1 means 2, but 3 and -4
    // throw.
    if (!(at >= 0 && at < double(self->slots.size()))) throw Error(Cause::Range, "The index is outside the array");
    const Slot copy = Part(task, self, 0, Length(self));
    As<Items>(copy)->slots[size_t(at)] = Fitting(self->type, task.Arg(1));
    return copy;
}

// Lists everything at once, so the iterator doesn't see later changes to the array. ["a", "b"]
// gives [0, "a"] and [1, "b"] for "entries", 0 and 1 for "keys".
template <bool Names, bool Values>
Slot Listed(Task& task) {
    const Items* const self = Self(task);
    Items* const list = task.NewArray();
    for (size_t i = 0; i < self->slots.size(); i++) {
        const Slot index = RealSlot(double(i));
        task.Add(list, Names && Values ? task.Pair(index, self->slots[i]) : Names ? index : self->slots[i]);
    }
    return task.Iterator(list);
}

// ---- The class

}  // namespace

Slot ArrayFrom(Task& task) {
    const Slot source = task.Arg(0);
    Items* list = nullptr;
    // A map without an iterator is read by its "length" and its numbered members; anything else is
    // left to List.
    if (auto* const map = As<Map>(source);
        map && !map->Look(static_cast<const Text*>(task.heap.Name(IteratorName).o))) {
        // {length: 5}
        const double length = ToNumber(task.Get(source, "length"));
        // Written as a negation so that NaN is refused too. Below, a negative length counts as 0,
        // and a fraction is cut off.
        if (!(length < 1e8)) throw Error(Cause::Range, "An array can't have this length");
        list = task.heap.NewItems(&AnyArrayType, size_t(std::max(length, 0.0)));
        // Reading a member may run a getter of the script, and nothing else holds the list yet.
        const Held keep(list);
        std::fill(list->slots.begin(), list->slots.end(), Undefined);
        for (size_t i = 0; i < list->slots.size(); i++)
            list->slots[i] = task.machine.GetAnyItem(source, RealSlot(double(i)));
    } else {
        list = static_cast<Items*>(task.machine.List(source, false).o);
    }
    if (!task.Has(1)) return AnyObject(list);
    const Held keep(list);
    // The answers replace the elements in the list itself. The function gets no array as a third
    // value, unlike in Asked.
    for (size_t i = 0; i < list->slots.size(); i++)
        list->slots[i] = task.Ask(task.Arg(1), {list->slots[i], RealSlot(double(i))}, task.Arg(2));
    return AnyObject(list);
}
namespace {

Slot Of(Task& task) {
    Items* const list = task.NewArray();
    for (size_t i = 0; i < task.count; i++) task.Add(list, task.Arg(i));
    return AnyObject(list);
}
Slot IsArray(Task& task) {
    const auto* const items = As<Items>(task.Arg(0));
    // Arrays of other languages count as arrays here, though Self copies them. Those of numbers of
    // one kind don't, as in JavaScript.
    return AnyBool(items && items->type->kind == Kind::Array && !IsTyped(items->type));
}

// FillPrototype gives these to the arrays of numbers too, so a method here must either work for
// both kinds or refuse through Growing. "values" and the iterator's name share one function.
constexpr Method OfArrays[] = {{"at", At},
                               {"concat", Concat},
                               {"copyWithin", CopyWithin},
                               {"entries", Listed<true, true>},
                               {"every", Every},
                               {"fill", Fill},
                               {"filter", Filter},
                               {"find", Find},
                               {"findIndex", FindIndex},
                               {"findLast", FindLast},
                               {"findLastIndex", FindLastIndex},
                               {"flat", Flat},
                               {"flatMap", FlatMap},
                               {"forEach", ForEach},
                               {"includes", Includes},
                               {"indexOf", IndexOf},
                               {"join", Join},
                               {"keys", Listed<true, false>},
                               {"lastIndexOf", LastIndexOf},
                               {"map", MapEach},
                               {"pop", Pop},
                               {"push", Push},
                               {"reduce", Reduce<false>},
                               {"reduceRight", Reduce<true>},
                               {"reverse", Reverse},
                               {"shift", Shift},
                               {"slice", Slice},
                               {"some", Some},
                               {"sort", SortThis},
                               {"splice", Splice},
                               {"toReversed", Copied<Reverse>},
                               {"toSorted", Copied<SortThis>},
                               {"toSpliced", Copied<Splice>},
                               {"toString", JoinAll},
                               {"unshift", Unshift},
                               {"values", Listed<false, true>},
                               {"with", With},
                               {IteratorName, Listed<false, true>}};
constexpr Method OfClass[] = {{"from", ArrayFrom}, {"isArray", IsArray}, {"of", Of}};

}  // namespace

// Set up at compile time, so code that runs while other files initialize their own tables can
// already read them.
constinit const Methods ArrayMethods = OfArrays, ArrayStatics = OfClass;

Slot NewArrayOf(Task& task) {
    // A single number is a length and anything else a list of elements: 3 gives three undefined
    // values, "3" gives ["3"], and 3 with 4 gives [3, 4].
    if (task.count != 1 || !IsNumber(task.Arg(0))) return Of(task);
    const double length = task.Arg(0).d;
    // The negation catches NaN, and the comparison with floor a fraction such as 2.5.
    if (!(length >= 0 && length < 1e9) || length != std::floor(length))
        throw Error(Cause::Range, "An array can't have this length");
    Items* const list = task.heap.NewItems(&AnyArrayType, size_t(length));
    std::fill(list->slots.begin(), list->slots.end(), Undefined);
    return AnyObject(list);
}

}  // namespace script
