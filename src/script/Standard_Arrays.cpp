// JavaScript's arrays, and those of numbers of one kind, which share most of their methods.
#include <algorithm>

#include "script/Standard.h"

namespace script {
namespace {

using std::string;

// The array that a method is called for. Those of other languages, and whatever else has elements, are copied.
Items* Self(const Task& work) {
    auto* const items = As<Items>(work.This());
    if (items && (items->type == &AnyArrayType || IsTyped(items->type))) return items;
    if (Tag(work.This()) == TagNone) throw Error("This method needs an array");
    work.args[0] = AnyObject(work.machine.List(work.This(), false).o);
    return As<Items>(work.args[0]);
}
// The same for methods that change its length.
Items* Growing(const Task& work) {
    auto* const items = As<Items>(work.This());
    if (!items || items->type != &AnyArrayType) throw Error("This array can't change its length");
    return items;
}
int64_t Length(const Items* items) {
    return int64_t(items->slots.size());
}
Slot Index(int64_t index) {
    return RealSlot(double(index));
}
Slot Asked(const Task& work, Slot value, size_t i) {
    return work.Ask(work.Arg(0), {value, RealSlot(double(i)), work.This()}, work.Arg(1));
}

// A new array of the same kind with these elements.
Slot Part(const Task& work, const Items* from, int64_t begin, int64_t end) {
    end = std::max(begin, end);
    Items* const part = work.heap.NewItems(from->type, size_t(end - begin));
    std::copy(from->slots.begin() + begin, from->slots.begin() + end, part->slots.begin());
    return AnyObject(part);
}

// ---- Changing an array

Slot Push(Task& work) {
    Items* const self = Growing(work);
    work.heap.Grow(self, work.count * sizeof(Slot));
    self->slots.insert(self->slots.end(), work.args + 1, work.args + 1 + work.count);
    return Index(Length(self));
}
Slot Pop(Task& work) {
    Items* const self = Growing(work);
    if (self->slots.empty()) return Undefined;
    const Slot last = self->slots.back();
    self->slots.pop_back();
    return last;
}
Slot Shift(Task& work) {
    Items* const self = Growing(work);
    if (self->slots.empty()) return Undefined;
    const Slot first = self->slots.front();
    self->slots.erase(self->slots.begin());
    return first;
}
Slot Unshift(Task& work) {
    Items* const self = Growing(work);
    work.heap.Grow(self, work.count * sizeof(Slot));
    self->slots.insert(self->slots.begin(), work.args + 1, work.args + 1 + work.count);
    return Index(Length(self));
}
Slot Splice(Task& work) {
    Items* const self = Growing(work);
    const int64_t length = Length(self), from = work.Position(0, length, 0);
    const double many = !work.count ? 0 : work.count < 2 ? double(length) : work.Whole(1);
    const int64_t to = from + int64_t(std::clamp(many, 0.0, double(length - from)));
    const Slot removed = Part(work, self, from, to);
    const size_t added = work.count > 2 ? work.count - 2 : 0;
    work.heap.Grow(self, added * sizeof(Slot));
    self->slots.erase(self->slots.begin() + from, self->slots.begin() + to);
    if (added) self->slots.insert(self->slots.begin() + from, work.args + 3, work.args + 3 + added);
    return removed;
}
Slot Reverse(Task& work) {
    Items* const self = Self(work);
    std::reverse(self->slots.begin(), self->slots.end());
    return work.This();
}
Slot Fill(Task& work) {
    Items* const self = Self(work);
    const int64_t length = Length(self), from = work.Position(1, length, 0), to = work.Position(2, length, length);
    if (from < to) std::fill(self->slots.begin() + from, self->slots.begin() + to, Fitting(self->type, work.Arg(0)));
    return work.This();
}
Slot CopyWithin(Task& work) {
    Items* const self = Self(work);
    const int64_t length = Length(self), to = work.Position(0, length, 0), from = work.Position(1, length, 0);
    const int64_t count = std::min(work.Position(2, length, length) - from, length - to);
    if (count <= 0) return work.This();
    const std::vector<Slot> copy(self->slots.begin() + from, self->slots.begin() + from + count);
    std::copy(copy.begin(), copy.end(), self->slots.begin() + to);
    return work.This();
}

// Merge sort: a script's order may contradict itself, which std::sort doesn't survive.
template <class T, class After>
void Sort(std::vector<T>& from, const After& after) {
    std::vector<T> merged(from.size());
    for (size_t width = 1; width < from.size(); width *= 2) {
        for (size_t start = 0; start < from.size(); start += 2 * width) {
            size_t a = start, b = std::min(start + width, from.size()), to = start;
            const size_t middle = b, end = std::min(start + 2 * width, from.size());
            while (a < middle || b < end) {
                const bool second = a == middle || (b < end && after(from[a], from[b]));
                merged[to++] = std::move(from[second ? b++ : a++]);
            }
        }
        std::swap(from, merged);
    }
}
Slot SortThis(Task& work) {
    Items* const self = Self(work);
    if (work.Has(0) && !As<Closure>(work.Arg(0))) throw Error("'sort' needs a function that compares two values");
    // Sorted beside the array, which the function may change; what is undefined comes last.
    Items* const copy = work.NewArray();
    const Held keep(copy);
    work.heap.Grow(copy, self->slots.size() * sizeof(Slot) * 2);
    std::vector<Slot> sorted = copy->slots = self->slots;
    std::erase_if(sorted, [](Slot slot) { return slot.bits == Undefined.bits; });
    if (work.Has(0)) {
        Sort(sorted, [&](Slot a, Slot b) { return ToNumber(work.Ask(work.Arg(0), {a, b})) > 0; });
    } else if (IsTyped(self->type)) {
        Sort(sorted, [](Slot a, Slot b) { return a.d > b.d || (a.d != a.d && b.d == b.d); });
    } else {
        std::vector<std::pair<string, Slot>> texts;
        for (const Slot slot : sorted) texts.emplace_back(work.machine.TextOf(slot), slot);
        Sort(texts, [](const auto& a, const auto& b) { return a.first > b.first; });
        for (size_t i = 0; i < sorted.size(); i++) sorted[i] = texts[i].second;
    }
    sorted.resize(copy->slots.size(), Undefined);
    self->slots = std::move(sorted);
    return work.This();
}

// ---- Asking an array

Slot At(Task& work) {
    const Items* const self = Self(work);
    double at = work.Whole(0);
    if (at < 0) at += double(self->slots.size());
    return at >= 0 && at < double(self->slots.size()) ? self->slots[size_t(at)] : Undefined;
}
Slot IndexOf(Task& work) {
    const Items* const self = Self(work);
    for (int64_t i = work.Position(1, Length(self), 0); i < Length(self); i++)
        if (EqualAny(self->slots[size_t(i)], work.Arg(0), true)) return Index(i);
    return Index(-1);
}
Slot LastIndexOf(Task& work) {
    const Items* const self = Self(work);
    double last = work.Whole(1, double(self->slots.size()) - 1);
    if (last < 0) last += double(self->slots.size());
    for (int64_t i = std::min(int64_t(std::max(last, -1.0)), Length(self) - 1); i >= 0; i--)
        if (EqualAny(self->slots[size_t(i)], work.Arg(0), true)) return Index(i);
    return Index(-1);
}
Slot Includes(Task& work) {
    const Items* const self = Self(work);
    for (int64_t i = work.Position(1, Length(self), 0); i < Length(self); i++)
        if (SameValue(self->slots[size_t(i)], work.Arg(0))) return AnyBool(true);
    return AnyBool(false);
}
Slot Slice(Task& work) {
    const Items* const self = Self(work);
    const int64_t length = Length(self);
    return Part(work, self, work.Position(0, length, 0), work.Position(1, length, length));
}
Slot Concat(Task& work) {
    Items* const all = work.NewArray();
    const auto add = [&](const std::vector<Slot>& slots) {
        work.heap.Grow(all, slots.size() * sizeof(Slot));
        all->slots.insert(all->slots.end(), slots.begin(), slots.end());
    };
    add(Self(work)->slots);
    for (size_t i = 0; i < work.count; i++) {
        const auto* const list = As<Items>(work.Arg(i));
        if (list && list->type == &AnyArrayType)
            add(list->slots);
        else
            work.Add(all, work.Arg(i));
    }
    return AnyObject(all);
}
Slot Join(Task& work) {
    Items* const self = Self(work);
    const string between = work.Has(0) ? work.Text(0) : ",";
    const Nested nested(work.machine, self);
    string text;
    if (nested.again) return work.NewText(text);  // it holds itself
    for (size_t i = 0; i < self->slots.size(); i++) {
        if (i) text += between;
        if (Tag(self->slots[i]) != TagNone) text += work.machine.TextOf(self->slots[i]);
        if (text.size() > work.heap.Limit) throw Error("This text gets too long");
    }
    return work.NewText(text);
}
Slot JoinAll(Task& work) {
    work.count = 0;
    return Join(work);
}

void Flatten(const Task& work, Items* all, const Items* from, double depth, int level) {
    if (level > 100) throw Error("These arrays are nested too deeply");
    for (const Slot slot : from->slots) {
        const auto* const list = As<Items>(slot);
        if (list && list->type == &AnyArrayType && depth >= 1)
            Flatten(work, all, list, depth - 1, level + 1);
        else
            work.Add(all, slot);
    }
}
Slot Flat(Task& work) {
    Items* const all = work.NewArray();
    Flatten(work, all, Self(work), work.Whole(0, 1), 0);
    return AnyObject(all);
}

// ---- With a function for each element

Slot ForEach(Task& work) {
    Items* const self = Self(work);
    for (size_t i = 0; i < self->slots.size(); i++) Asked(work, self->slots[i], i);
    return Undefined;
}
Slot MapEach(Task& work) {
    Items* const self = Self(work);
    Items* const made = work.heap.NewItems(self->type, 0);
    const Held keep(made);
    for (size_t i = 0; i < self->slots.size(); i++) work.Add(made, Fitting(self->type, Asked(work, self->slots[i], i)));
    return AnyObject(made);
}
Slot FlatMap(Task& work) {
    Items* const self = Self(work);
    Items* const made = work.NewArray();
    const Held keep(made);
    for (size_t i = 0; i < self->slots.size(); i++) {
        const Slot answer = Asked(work, self->slots[i], i);
        const auto* const list = As<Items>(answer);
        if (!list || list->type != &AnyArrayType)
            work.Add(made, answer);
        else
            for (const Slot slot : list->slots) work.Add(made, slot);
    }
    return AnyObject(made);
}
Slot Filter(Task& work) {
    Items* const self = Self(work);
    Items* const made = work.heap.NewItems(self->type, 0);
    const Held keep(made);
    for (size_t i = 0; i < self->slots.size(); i++) {
        const Slot slot = self->slots[i];
        work.Add(made, slot);  // alive while the function runs
        if (!Truth(Asked(work, slot, i))) made->slots.pop_back();
    }
    return AnyObject(made);
}
// The first element for which the function says this; -1 when there is none.
int64_t FirstWith(Task& work, bool answer) {
    Items* const self = Self(work);
    for (size_t i = 0; i < self->slots.size(); i++)
        if (Truth(Asked(work, self->slots[i], i)) == answer) return int64_t(i);
    return -1;
}
int64_t LastWith(Task& work) {
    Items* const self = Self(work);
    for (size_t i = self->slots.size(); i--;)
        if (i < self->slots.size() && Truth(Asked(work, self->slots[i], i))) return int64_t(i);
    return -1;
}
Slot Element(const Task& work, int64_t index) {
    const Items* const self = Self(work);
    return uint64_t(index) < self->slots.size() ? self->slots[size_t(index)] : Undefined;
}
Slot Some(Task& work) {
    return AnyBool(FirstWith(work, true) >= 0);
}
Slot Every(Task& work) {
    return AnyBool(FirstWith(work, false) < 0);
}
Slot Find(Task& work) {
    return Element(work, FirstWith(work, true));
}
Slot FindIndex(Task& work) {
    return Index(FirstWith(work, true));
}
Slot FindLast(Task& work) {
    return Element(work, LastWith(work));
}
Slot FindLastIndex(Task& work) {
    return Index(LastWith(work));
}
template <bool Right>
Slot Reduce(Task& work) {
    Items* const self = Self(work);
    const size_t length = self->slots.size();
    size_t done = work.count < 2;
    if (done && !length) throw Error("'reduce' needs a first value for an empty array");
    Items* const keeper = work.NewArray();
    const Held keep(keeper);
    work.Add(keeper, done ? self->slots[Right ? length - 1 : 0] : work.Arg(1));
    for (; done < length && done < self->slots.size(); done++) {
        const size_t i = Right ? length - 1 - done : done;
        if (i < self->slots.size())
            keeper->slots[0] =
                work.Ask(work.Arg(0), {keeper->slots[0], self->slots[i], RealSlot(double(i)), work.This()});
    }
    return keeper->slots[0];
}

// ---- The same as copies

template <Slot (*Change)(Task&)>
Slot Copied(Task& work) {
    const Items* const self = Self(work);
    work.args[0] = Part(work, self, 0, Length(self));
    Change(work);
    return work.This();
}
Slot With(Task& work) {
    const Items* const self = Self(work);
    double at = work.Whole(0);
    if (at < 0) at += double(self->slots.size());
    if (!(at >= 0 && at < double(self->slots.size()))) throw Error("The index is outside the array");
    const Slot copy = Part(work, self, 0, Length(self));
    As<Items>(copy)->slots[size_t(at)] = Fitting(self->type, work.Arg(1));
    return copy;
}

template <bool Names, bool Values>
Slot Listed(Task& work) {
    const Items* const self = Self(work);
    Items* const list = work.NewArray();
    for (size_t i = 0; i < self->slots.size(); i++) {
        const Slot index = RealSlot(double(i));
        work.Add(list, Names && Values ? work.Pair(index, self->slots[i]) : Names ? index : self->slots[i]);
    }
    return work.Iterator(list);
}

// ---- The class

}  // namespace

Slot ArrayFrom(Task& work) {
    const Slot source = work.Arg(0);
    Items* list = nullptr;
    if (auto* const map = As<Map>(source);
        map && !map->Look(static_cast<const Text*>(work.heap.Name(IteratorName).o))) {
        // {length: 5}
        const double length = ToNumber(work.Get(source, "length"));
        if (!(length < 1e8)) throw Error("An array can't have this length");
        list = work.heap.NewItems(&AnyArrayType, size_t(std::max(length, 0.0)));
        const Held keep(list);
        std::fill(list->slots.begin(), list->slots.end(), Undefined);
        for (size_t i = 0; i < list->slots.size(); i++)
            list->slots[i] = work.machine.GetAnyItem(source, RealSlot(double(i)));
    } else {
        list = static_cast<Items*>(work.machine.List(source, false).o);
    }
    if (!work.Has(1)) return AnyObject(list);
    const Held keep(list);
    for (size_t i = 0; i < list->slots.size(); i++)
        list->slots[i] = work.Ask(work.Arg(1), {list->slots[i], RealSlot(double(i))}, work.Arg(2));
    return AnyObject(list);
}
namespace {

Slot Of(Task& work) {
    Items* const list = work.NewArray();
    for (size_t i = 0; i < work.count; i++) work.Add(list, work.Arg(i));
    return AnyObject(list);
}
Slot IsArray(Task& work) {
    const auto* const items = As<Items>(work.Arg(0));
    return AnyBool(items && items->type->kind == Kind::Array && !IsTyped(items->type));
}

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

constinit const Methods ArrayMethods = OfArrays, ArrayStatics = OfClass;

Slot NewArrayOf(Task& work) {
    if (work.count != 1 || !IsNumber(work.Arg(0))) return Of(work);
    const double length = work.Arg(0).d;
    if (!(length >= 0 && length < 1e9) || length != std::floor(length)) throw Error("An array can't have this length");
    Items* const list = work.heap.NewItems(&AnyArrayType, size_t(length));
    std::fill(list->slots.begin(), list->slots.end(), Undefined);
    return AnyObject(list);
}

}  // namespace script
