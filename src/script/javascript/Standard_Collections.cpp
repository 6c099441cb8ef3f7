// JavaScript's Map and Set, and arrays of numbers of one kind.
#include <algorithm>

#include "script/javascript/Standard.h"

namespace script {

bool SameValue(Slot a, Slot b) {
    return EqualAny(a, b, true) || (IsNumber(a) && IsNumber(b) && a.d != a.d && b.d != b.d);
}

namespace {

size_t HashOf(Slot key) {
    if (IsText(key)) return HashOf(static_cast<const Text*>(ObjectOf(key)));
    if (IsNumber(key)) key = key.d == 0 ? Slot{} : AnyNumber(key.d);  // 0 and -0
    return size_t((key.bits ^ key.bits >> 29) * 0x9E3779B97F4A7C15 >> 32);
}

}  // namespace

Collection::Entry* Collection::Find(Slot key) {
    if (index.empty()) return nullptr;
    for (size_t at = HashOf(key) & (index.size() - 1); index[at]; at = (at + 1) & (index.size() - 1))
        if (Entry& entry = entries[index[at] - 1]; !entry.gone && SameValue(entry.key, key)) return &entry;
    return nullptr;
}

void Collection::Index() {
    if (!walks) {
        std::erase_if(entries, [](const Entry& entry) { return entry.gone; });
        gone = 0;
    }
    size_t size = 8;
    while (size < entries.size() * 3) size *= 2;
    index.assign(size, 0);
    for (size_t i = 0; i < entries.size(); i++) {
        if (entries[i].gone) continue;
        size_t at = HashOf(entries[i].key) & (size - 1);
        while (index[at]) at = (at + 1) & (size - 1);
        index[at] = uint32_t(i + 1);
    }
}

void Collection::Put(Heap& heap, Slot key, Slot value) {
    if (Entry* const old = Find(key)) {
        old->value = value;
        return;
    }
    heap.Grow(this, sizeof(Entry) + 12);
    entries.push_back({key, value});
    if (entries.size() * 2 > index.size()) return Index();
    size_t at = HashOf(key) & (index.size() - 1);
    while (index[at]) at = (at + 1) & (index.size() - 1);
    index[at] = uint32_t(entries.size());
}

bool Collection::Delete(Slot key) {
    Entry* const entry = Find(key);
    if (!entry) return false;
    *entry = {Undefined, Undefined, true};
    if (++gone > 32 && gone * 2 > entries.size() && !walks) Index();
    return true;
}

void Collection::Clear() {
    for (Entry& entry : entries) entry = {Undefined, Undefined, true};
    gone = entries.size();
    if (!walks) Index();
}

void Collection::Trace(Heap& heap) {
    Extended::Trace(heap);
    for (const Entry& entry : entries) heap.Mark(entry.key), heap.Mark(entry.value);
}

namespace {

Collection& Self(const Task& task, bool pairs) {
    auto* const self = As<Collection>(task.This());
    if (!self || self->pairs != pairs) throw Error(pairs ? "This method needs a Map" : "This method needs a Set");
    return *self;
}
Collection& Either(const Task& task) {
    auto* const self = As<Collection>(task.This());
    if (!self) throw Error(Cause::Conversion, "This method needs a Map or a Set");
    return *self;
}

Slot Get(Task& task) {
    const auto* const entry = Self(task, true).Find(task.Arg(0));
    return entry ? entry->value : Undefined;
}
Slot Put(Task& task) {
    Self(task, true).Put(task.heap, task.Arg(0), task.Arg(1));
    return task.This();
}
Slot AddTo(Task& task) {
    Self(task, false).Put(task.heap, task.Arg(0), task.Arg(0));
    return task.This();
}
Slot Has(Task& task) {
    return AnyBool(Either(task).Find(task.Arg(0)) != nullptr);
}
Slot Remove(Task& task) {
    return AnyBool(Either(task).Delete(task.Arg(0)));
}
Slot Clear(Task& task) {
    Either(task).Clear();
    return Undefined;
}
Slot Size(Task& task) {
    return RealSlot(double(Either(task).Count()));
}
Slot ForEach(Task& task) {
    Collection& self = Either(task);
    struct Walk {
        explicit Walk(int& walks) : walks(walks) { walks++; }
        ~Walk() { walks--; }
        int& walks;
    } const walk(self.walks);
    for (size_t i = 0; i < self.entries.size(); i++) {  // may get more of them
        const Collection::Entry entry = self.entries[i];
        if (!entry.gone) task.Ask(task.Arg(0), {entry.value, entry.key, task.This()}, task.Arg(1));
    }
    return Undefined;
}
template <bool Keys, bool Values>
Slot Listed(Task& task) {
    const Collection& self = Either(task);
    Items* const list = task.NewArray();
    for (const Collection::Entry& entry : self.entries)
        if (!entry.gone)
            task.Add(list, Keys && Values ? task.Pair(entry.key, entry.value) : Keys ? entry.key : entry.value);
    return task.Iterator(list);
}

// With another set, or a map whose keys count.
template <bool Both, bool First, bool Second>
Slot Combined(Task& task) {
    const Collection& self = Self(task, false);
    auto* const other = As<Collection>(task.Arg(0));
    if (!other) throw Error(Cause::Conversion, "This method needs another Set");
    auto* const made = task.heap.Make<Collection>(false);
    for (const Collection::Entry& entry : self.entries)
        if (!entry.gone && (other->Find(entry.key) ? Both : First)) made->Put(task.heap, entry.key, entry.key);
    for (const Collection::Entry& entry : other->entries)
        if (Second && !entry.gone && !const_cast<Collection&>(self).Find(entry.key))
            made->Put(task.heap, entry.key, entry.key);
    return AnyObject(made);
}
template <bool Swapped>
Slot Within(Task& task) {
    Collection *small = &Self(task, false), *large = As<Collection>(task.Arg(0));
    if (!large) throw Error(Cause::Conversion, "This method needs another Set");
    if (Swapped) std::swap(small, large);
    return AnyBool(std::all_of(small->entries.begin(), small->entries.end(),
                               [&](const auto& entry) { return entry.gone || large->Find(entry.key); }));
}
Slot Disjoint(Task& task) {
    const Slot common = Combined<true, false, false>(task);
    return AnyBool(!As<Collection>(common)->Count());
}

// {even: [2, 4], odd: [1]} as a Map.
Slot GroupBy(Task& task) {
    auto* const groups = task.heap.Make<Collection>(true);
    const Held keep(groups);
    auto* const list = static_cast<Items*>(task.machine.List(task.Arg(0), false).o);
    const Held keepList(list);
    for (size_t i = 0; i < list->slots.size(); i++) {
        const Slot key = task.Ask(task.Arg(1), {list->slots[i], RealSlot(double(i))});
        if (!groups->Find(key)) groups->Put(task.heap, key, AnyObject(task.NewArray()));
        task.Add(As<Items>(groups->Find(key)->value), list->slots[i]);
    }
    return AnyObject(groups);
}

constexpr Method OfMaps[] = {{"clear", Clear},
                             {"delete", Remove},
                             {"entries", Listed<true, true>},
                             {"forEach", ForEach},
                             {"get", Get},
                             {"get size", Size},
                             {"has", Has},
                             {"keys", Listed<true, false>},
                             {"set", Put},
                             {"values", Listed<false, true>},
                             {IteratorName, Listed<true, true>}};
constexpr Method OfSets[] = {{"add", AddTo},
                             {"clear", Clear},
                             {"delete", Remove},
                             {"difference", Combined<false, true, false>},
                             {"entries", Listed<true, true>},
                             {"forEach", ForEach},
                             {"get size", Size},
                             {"has", Has},
                             {"intersection", Combined<true, false, false>},
                             {"isDisjointFrom", Disjoint},
                             {"isSubsetOf", Within<false>},
                             {"isSupersetOf", Within<true>},
                             {"keys", Listed<true, false>},
                             {"symmetricDifference", Combined<false, true, true>},
                             {"union", Combined<true, true, true>},
                             {"values", Listed<false, true>},
                             {IteratorName, Listed<false, true>}};
constexpr Method OfMapClass[] = {{"groupBy", GroupBy}};

Collection* Filled(const Task& task, bool pairs) {
    auto* const made = task.heap.Make<Collection>(pairs);
    if (!task.creates) throw Error(pairs ? "The class 'Map' needs 'new'" : "The class 'Set' needs 'new'");
    if (Tag(task.Arg(0)) == TagNone) return made;
    const Held keep(made);
    const auto* const list = static_cast<Items*>(task.machine.List(task.Arg(0), false).o);
    for (const Slot slot : list->slots) {
        const auto* const pair = As<Items>(slot);
        if (pairs && (!pair || pair->type != &AnyArrayType))
            throw Error(Cause::Conversion, "A Map is made of pairs: [[key, value], ...]");
        const auto part = [&](size_t i) { return i < pair->slots.size() ? pair->slots[i] : Undefined; };
        made->Put(task.heap, pairs ? part(0) : slot, pairs ? part(1) : slot);
    }
    return made;
}

}  // namespace

constinit const Methods MapMethods = OfMaps, SetMethods = OfSets, MapStatics = OfMapClass;

Slot NewMapOf(Task& task) {
    return AnyObject(Filled(task, true));
}
Slot NewSetOf(Task& task) {
    return AnyObject(Filled(task, false));
}

}  // namespace script
