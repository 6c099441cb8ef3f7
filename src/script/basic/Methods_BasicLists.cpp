// Basic's Dictionary, its Collection, which counts from 1 and whose elements may have a name, and the lists and helpers
// of the other kind of Basic.
#include <algorithm>
#include <cmath>

#include "script/basic/Library_Basic.h"
#include "script/javascript/Standard.h"

namespace script {
namespace {

const Type DictionaryType{Kind::Void, "Dictionary"}, PairsType{Kind::Void, "Dictionary"};
const Type CollectionType{.kind = Kind::Fixed, .name = "Collection", .element = &AnyType, .low = 1},
    ListType{.kind = Kind::Fixed, .name = "List", .element = &AnyType},
    QueueType{.kind = Kind::Fixed, .name = "Queue", .element = &AnyType},
    StackType{.kind = Kind::Fixed, .name = "Stack", .element = &AnyType},
    BuilderType{.kind = Kind::Fixed, .name = "StringBuilder", .element = &AnyType},
    RandomType{.kind = Kind::Fixed, .name = "Random", .element = &AnyType};

Collection* DictionaryIn(Slot value) {
    auto* const found = As<Collection>(value);
    return found && (found->type == &DictionaryType || found->type == &PairsType) ? found : nullptr;
}
// Dictionary.CompareMode = vbTextCompare: capitals don't count in its keys.
Collection::Entry* EntryIn(Collection& dictionary, Slot key) {
    Collection::Entry* const found = dictionary.Find(key);
    const Map::Entry* const mode = dictionary.properties ? dictionary.properties->Find("comparemode") : nullptr;
    if (found || !mode || !Truth(mode->value) || !IsText(key)) return found;
    const std::string wanted = Cased(ToText(key), false);
    for (Collection::Entry& entry : dictionary.entries)
        if (!entry.gone && IsText(entry.key) && Cased(ToText(entry.key), false) == wanted) return &entry;
    return nullptr;
}
Items* CollectionIn(Slot value) {
    auto* const found = As<Items>(value);
    return found && found->type == &CollectionType ? found : nullptr;
}
Slot NameOf(Heap& heap, Slot key) {  // capitals don't count
    return heap.NewText(Cased(ToText(key), false));
}

// The place of an element, from 0. Raises when there is none.
size_t PlaceIn(Items& list, Slot index) {
    if (IsText(index)) {
        const Map::Entry* const entry = list.properties ? list.properties->Find(Cased(ToText(index), false)) : nullptr;
        if (entry) return size_t(entry->value.d);
        throw Error(Cause::Range, "There is no '" + ToText(index) + "' in this collection");
    }
    const int64_t at = Rounded(NumberIn(index)), count = int64_t(list.slots.size());
    if (at < 1 || at > count)
        throw Error(Cause::Range,
                    "There is no element " + std::to_string(at) + " in this collection of " + std::to_string(count));
    return size_t(at) - 1;
}
// Names follow their elements.
void Shift(Heap& heap, Items& list, size_t from, int by) {
    if (!list.properties) return;
    std::vector<std::pair<std::string, double>> moved;
    for (const Map::Entry* const entry : list.properties->Listed(true))
        if (entry->value.d >= double(from)) moved.emplace_back(entry->Name(), entry->value.d);
    for (const auto& [name, place] : moved) {
        if (by < 0 && place == double(from))
            list.properties->Delete(name);
        else
            list.properties->Put(heap, name, RealSlot(place + by), Map::Hidden);
    }
}

Slot ListOf(Heap& heap, const Collection& dictionary, bool keys) {
    Items* const list = heap.NewItems(&AnyArrayType, 0);
    heap.Grow(list, dictionary.Count() * sizeof(Slot));
    for (const Collection::Entry& entry : dictionary.entries)
        if (!entry.gone) list->slots.push_back(keys ? entry.key : entry.value);
    return AnyObject(list);
}
Slot PairsOf(Heap& heap, const Collection& dictionary) {
    Items* const list = heap.NewItems(&AnyArrayType, 0);
    heap.Grow(list, dictionary.Count() * sizeof(Slot));
    for (const Collection::Entry& entry : dictionary.entries) {
        if (entry.gone) continue;
        Map* const pair = heap.NewMap();
        pair->Put(heap, "key", entry.key);
        pair->Put(heap, "value", entry.value);
        list->slots.push_back(AnyObject(pair));
    }
    return AnyObject(list);
}

bool OfDictionary(Call& call, size_t count, std::string_view name) {
    Collection& self = *DictionaryIn(call.args[0]);
    const Slot key = count ? call.args[1] : Empty;
    Slot& result = call.args[0];
    if (name == "count") {
        result = RealSlot(double(self.Count()));
    } else if (name == "add" && count == 2) {
        if (EntryIn(self, key)) throw Error("The dictionary has a '" + ToText(key) + "' already");
        self.Put(call.heap, key, call.args[2]);
    } else if (name == "item" && count == 1) {
        const Collection::Entry* const entry = EntryIn(self, key);
        result = entry ? entry->value : Empty;
    } else if (name == "exists" || name == "containskey") {
        result = AnyBool(EntryIn(self, key), true);
    } else if (name == "containsvalue") {
        bool found = false;
        for (const Collection::Entry& entry : self.entries) found |= !entry.gone && EqualAny(entry.value, key, false);
        result = AnyBool(found, true);
    } else if (name == "remove") {
        const Collection::Entry* const entry = EntryIn(self, key);
        if (entry)
            self.Delete(entry->key);
        else if (self.type == &PairsType)
            result = AnyBool(false, true);
        else
            throw Error(Cause::Range, "There is no '" + ToText(key) + "' in this dictionary");
    } else if (name == "removeall" || name == "clear") {
        self.Clear();
    } else if (name == "keys" || name == "items" || name == "values") {
        result = ListOf(call.heap, self, name == "keys");
        if (count) result = static_cast<Items*>(ObjectOf(result))->slots.at(size_t(Rounded(NumberIn(key))));
    } else {
        return false;
    }
    return true;
}

bool OfCollection(Call& call, size_t count, std::string_view name) {
    Items& self = *CollectionIn(call.args[0]);
    const auto given = [&](size_t i) { return i <= count && Given(call.args[i]); };
    Slot& result = call.args[0];
    if (name == "count") {
        result = RealSlot(double(self.slots.size()));
    } else if (name == "item" && count == 1) {
        result = self.slots[PlaceIn(self, call.args[1])];
    } else if (name == "add" && count) {  // the element, its name, and what it stands before or behind
        const size_t place = given(3)   ? PlaceIn(self, call.args[3])
                             : given(4) ? PlaceIn(self, call.args[4]) + 1
                                        : self.slots.size();
        const Slot key = given(2) ? NameOf(call.heap, call.args[2]) : Slot{};
        if (key.o && call.machine.Properties(&self)->Find(View(key)))
            throw Error("The collection has a '" + ToText(call.args[2]) + "' already");
        call.heap.Grow(&self, sizeof(Slot));
        Shift(call.heap, self, place, 1);
        self.slots.insert(self.slots.begin() + int64_t(place), call.args[1]);
        if (key.o) self.properties->Put(call.heap, key, RealSlot(double(place)), Map::Hidden);
    } else if (name == "remove" && count == 1) {
        const size_t place = PlaceIn(self, call.args[1]);
        Shift(call.heap, self, place, -1);
        self.slots.erase(self.slots.begin() + int64_t(place));
    } else if (name == "clear") {
        self.slots.clear();
        self.properties = nullptr;
    } else {
        return false;
    }
    return true;
}

// List, Queue and Stack count from 0. The last two take their elements from one end.
bool OfList(Call& call, size_t count, std::string_view name) {
    Items& self = *As<Items>(call.args[0]);
    std::vector<Slot>& slots = self.slots;
    Slot& result = call.args[0];
    const Slot value = count ? call.args[1] : Empty;
    const auto place = [&](Slot index, size_t end) {
        const int64_t at = Rounded(NumberIn(index));
        if (at < 0 || size_t(at) >= end)
            throw Error(Cause::Range, "The position " + std::to_string(at) + " is outside this list of " +
                                          std::to_string(slots.size()));
        return slots.begin() + at;
    };
    const auto found = [&] {
        return std::find_if(slots.begin(), slots.end(), [&](Slot slot) { return EqualAny(slot, value, false); });
    };
    if (name == "add" || name == "enqueue" || name == "push") {
        if (!count) throw Error("'" + std::string(name) + "' needs a value");
        call.heap.Grow(&self, sizeof(Slot));
        slots.push_back(value);
    } else if (name == "dequeue" || name == "pop" || name == "peek") {
        if (slots.empty()) throw Error(Cause::Range, "This " + self.type->name + " is empty");
        const auto at = self.type == &StackType ? slots.end() - 1 : slots.begin();
        result = *at;
        if (name != "peek") slots.erase(at);
    } else if (name == "addrange") {
        FillInBasic(call.heap, result, value);
    } else if (name == "insert" && count == 2) {
        const auto at = place(value, slots.size() + 1);
        const int64_t index = at - slots.begin();
        call.heap.Grow(&self, sizeof(Slot));
        slots.insert(slots.begin() + index, call.args[2]);
    } else if (name == "removeat") {
        slots.erase(place(value, slots.size()));
    } else if (name == "remove") {
        const auto at = found();
        result = AnyBool(at != slots.end(), true);
        if (at != slots.end()) slots.erase(at);
    } else if (name == "indexof") {
        const auto at = found();
        result = RealSlot(at == slots.end() ? -1 : double(at - slots.begin()));
    } else if (name == "clear") {
        slots.clear();
    } else if (name == "reverse") {
        std::reverse(slots.begin(), slots.end());
    } else if (name == "item" && count == 1) {
        result = *place(value, slots.size());
    } else {
        return false;
    }
    return true;
}

bool OfBuilder(Call& call, size_t count, std::string_view name) {
    Slot& text = As<Items>(call.args[0])->slots[0];
    const std::string added = count ? ToText(call.args[1]) : "";
    if (name == "appendformat" && count) {
        Items* const values = call.heap.NewItems(&AnyArrayType, 0);
        values->slots.assign(call.args + 2, call.args + 1 + count);
        text = AnyObject(call.heap.Join({.o = ObjectOf(text)}, InsertInBasic(added, *values)).o);
    } else if (name == "append" || name == "appendline") {  // can be called one behind the other
        text = AnyObject(call.heap.Join({.o = ObjectOf(text)}, added + (name == "append" ? "" : "\r\n")).o);
    } else if (name == "tostring") {
        call.args[0] = text;
    } else if (name == "length") {
        call.args[0] = RealSlot(double(Letters({.o = ObjectOf(text)})));
    } else if (name == "clear") {
        text = AnyObject(nullptr);
    } else {
        return false;
    }
    return true;
}

bool OfRandom(Call& call, size_t count, std::string_view name) {
    if (name == "nextdouble") {
        call.args[0] = RealSlot(RandomNumber());
        return true;
    }
    if (name != "next") return false;
    const double low = count > 1 ? NumberIn(call.args[1]) : 0, high = count ? NumberIn(call.args[count]) : 2147483647;
    call.args[0] = RealSlot(std::floor(low + RandomNumber() * (high - low)));
    return true;
}

}  // namespace

bool CallListMethod(Call& call, size_t count, std::string_view name) {
    if (DictionaryIn(call.args[0])) return OfDictionary(call, count, name);
    const auto* const items = As<Items>(call.args[0]);
    const Type* const type = items ? items->type : nullptr;
    if (type == &CollectionType) return OfCollection(call, count, name);
    if (type == &BuilderType) return OfBuilder(call, count, name);
    if (type == &RandomType) return OfRandom(call, count, name);
    return (type == &ListType || type == &QueueType || type == &StackType) && OfList(call, count, name);
}

const Slot* ElementInBasic(Slot list, Slot index) {
    if (Collection* const dictionary = DictionaryIn(list)) {
        const Collection::Entry* const entry = EntryIn(*dictionary, index);
        return entry ? &entry->value : &Empty;
    }
    Items* const items = CollectionIn(list);
    return items ? &items->slots[PlaceIn(*items, index)] : nullptr;
}

bool StoreInDictionary(Heap& heap, Slot list, Slot index, Slot value) {
    Collection* const dictionary = DictionaryIn(list);
    if (!dictionary) return false;
    const Collection::Entry* const entry = EntryIn(*dictionary, index);
    dictionary->Put(heap, entry ? entry->key : index, value);
    return true;
}

Slot KeysInBasic(Heap& heap, Slot list) {
    const Collection* const dictionary = DictionaryIn(list);
    if (!dictionary) return list;
    return dictionary->type == &PairsType ? PairsOf(heap, *dictionary) : ListOf(heap, *dictionary, true);
}

// From {1, 2, 3}, or {{"a", 1}, {"b", 2}} for a dictionary.
void FillInBasic(Heap& heap, Slot list, Slot values) {
    const std::vector<Slot> given = [&] {  // they may be those of the list itself
        const Items& items = ArrayIn(values);
        std::vector<Slot> all;
        for (const Slot slot : items.slots) all.push_back(ToAny(slot, items.type->element));
        return all;
    }();
    if (Collection* const dictionary = DictionaryIn(list)) {
        for (const Slot pair : given) {
            const Items& both = ArrayIn(pair);
            if (both.slots.size() != 2) throw Error("A dictionary begins with pairs like {\"a\", 1}");
            dictionary->Put(heap, both.slots[0], both.slots[1]);
        }
        return;
    }
    auto* const items = As<Items>(list);
    if (!items) throw Error("This can't begin with values");
    heap.Grow(items, given.size() * sizeof(Slot));
    items->slots.insert(items->slots.end(), given.begin(), given.end());
}

Slot NewListInBasic(Heap& heap, ListKind kind) {
    static constexpr const Type* types[] = {&DictionaryType, &PairsType, &CollectionType, &ListType,
                                            &QueueType,      &StackType, &BuilderType,    &RandomType};
    const Type* const type = types[size_t(kind)];
    if (type->element) return AnyObject(heap.NewItems(type, 0));
    auto* const made = heap.Make<Collection>(true);
    made->type = type;
    return AnyObject(made);
}

}  // namespace script
