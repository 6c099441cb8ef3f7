// Basic's Dictionary, and its Collection, which counts from 1 and whose elements may have a name.
#include <algorithm>
#include <cmath>

#include "script/basic/Library_Basic.h"
#include "script/machine/Objects.h"

namespace script {
namespace {

// Dictionaries are recognised by the address of this object, not by its name, so every one must be
// made with exactly this type.
const Type DictionaryType{Kind::Void, "Dictionary"};
// With low = 1 the general array code in Machine::SetElement also counts a Collection's elements
// from 1.
const Type CollectionType{.kind = Kind::Fixed, .name = "Collection", .element = &AnyType, .low = 1};

Collection* DictionaryIn(Slot value) {
    auto* const found = As<Collection>(value);
    return found && found->type == &DictionaryType ? found : nullptr;
}
// Dictionary.CompareMode = vbTextCompare: capitals don't count in its keys.
Collection::Entry* EntryIn(Collection& dictionary, Slot key) {
    // The exact key is tried first. Only a text key that misses, with CompareMode switched on,
    // pays for the walk through all entries.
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
// Names are stored in this lowered form, and PlaceIn lowers its index in the same way. The two
// must stay alike or names won't be found.
Slot NameOf(Heap& heap, Slot key) {  // capitals don't count
    return heap.NewText(Cased(ToText(key), false));
}

// The place of an element, from 0. Raises when there is none.
size_t PlaceIn(Items& list, Slot index) {
    // A text is always a name, so "2" looks for an element called "2" and not for the second one.
    // The entry's value is the place, counted from 0.
    if (IsText(index)) {
        const Map::Entry* const entry = list.properties ? list.properties->Find(Cased(ToText(index), false)) : nullptr;
        if (entry) return size_t(entry->value.d);
        throw Error(Cause::Range, "There is no '" + ToText(index) + "' in this collection");
    }
    const int64_t at = Rounded(NumberIn(index)), count = int64_t(list.slots.size());
    if (at < 1 || at > count)
        throw Error(Cause::Range,
                    "There is no element " + std::to_string(at) + " in this collection of " + std::to_string(count));
    // In a collection of 3, the indexes 1 to 3 become the places 0 to 2.
    return size_t(at) - 1;
}
// Names follow their elements.
void Shift(Heap& heap, Items& list, size_t from, int by) {
    if (!list.properties) return;
    // The names are copied out first, because the loop after it changes the map that is being
    // listed.
    std::vector<std::pair<std::string, double>> moved;
    for (const Map::Entry* const entry : list.properties->Listed(true))
        if (entry->value.d >= double(from)) moved.emplace_back(entry->Name(), entry->value.d);
    for (const auto& [name, place] : moved) {
        // On removal the name at that very place goes with its element. With names at 0, 1 and 2,
        // removing place 1 deletes the second name and moves the third from 2 to 1.
        if (by < 0 && place == double(from))
            list.properties->Delete(name);
        else
            list.properties->Put(heap, name, RealSlot(place + by), Map::Hidden);
    }
}

// Keys and values come out in the order of the entries, so equal positions in the two lists belong
// together.
Slot ListOf(Heap& heap, const Collection& dictionary, bool keys) {
    Items* const list = heap.NewItems(&AnyArrayType, 0);
    heap.Grow(list, dictionary.Count() * sizeof(Slot));
    for (const Collection::Entry& entry : dictionary.entries)
        if (!entry.gone) list->slots.push_back(keys ? entry.key : entry.value);
    return AnyObject(list);
}
bool OfDictionary(Call& call, size_t count, std::string_view name) {
    // The dictionary is fetched before anything is written, as result is the same slot that holds
    // it. Methods that set no result leave the dictionary there.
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
        // Reading a missing key gives Empty and adds no entry.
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
        else
            throw Error(Cause::Range, "There is no '" + ToText(key) + "' in this dictionary");
    } else if (name == "removeall" || name == "clear") {
        self.Clear();
    } else if (name == "keys" || name == "items" || name == "values") {
        result = ListOf(call.heap, self, name == "keys");
        // "Keys(0)" gives the first key at once. This index counts from 0, unlike those of a
        // Collection, and the vector's at throws when it is outside.
        if (count) result = static_cast<Items*>(ObjectOf(result))->slots.at(size_t(Rounded(NumberIn(key))));
    } else {
        return false;
    }
    return true;
}

bool OfCollection(Call& call, size_t count, std::string_view name) {
    Items& self = *CollectionIn(call.args[0]);
    // Values may be left out in the middle, as in Add(x, , 1), so being within count isn't enough.
    const auto given = [&](size_t i) { return i <= count && Given(call.args[i]); };
    Slot& result = call.args[0];
    if (name == "count") {
        result = RealSlot(double(self.slots.size()));
    } else if (name == "item" && count == 1) {
        result = self.slots[PlaceIn(self, call.args[1])];
    } else if (name == "add" && count) {  // the element, its name, and what it stands before or behind
        // "Before" goes ahead of "after" if both are given. Behind element 2 means place 1 + 1 =
        // 2; with neither, the element goes to the end.
        const size_t place = given(3)   ? PlaceIn(self, call.args[3])
                             : given(4) ? PlaceIn(self, call.args[4]) + 1
                                        : self.slots.size();
        const Slot key = given(2) ? NameOf(call.heap, call.args[2]) : Slot{};
        // This check and the places above come before any change, so a bad index or a duplicate
        // name leaves the collection as it was. The call to Properties also matters for the Put
        // below, which uses self.properties unchecked.
        if (key.o && call.machine.Properties(&self)->Find(View(key)))
            throw Error("The collection has a '" + ToText(call.args[2]) + "' already");
        call.heap.Grow(&self, sizeof(Slot));
        // The later names move up before the new one is stored; in the other order the new name
        // would be moved along with them.
        Shift(call.heap, self, place, 1);
        self.slots.insert(self.slots.begin() + int64_t(place), call.args[1]);
        if (key.o) self.properties->Put(call.heap, key, RealSlot(double(place)), Map::Hidden);
    } else if (name == "remove" && count == 1) {
        const size_t place = PlaceIn(self, call.args[1]);
        Shift(call.heap, self, place, -1);
        self.slots.erase(self.slots.begin() + int64_t(place));
    } else if (name == "clear") {
        self.slots.clear();
        // The names go with the elements, or they would keep places that no longer exist.
        self.properties = nullptr;
    } else {
        return false;
    }
    return true;
}

}  // namespace

bool CallListMethod(Call& call, size_t count, std::string_view name) {
    // False means that the object is no list of Basic's or that the list lacks this method, and
    // the caller goes on searching.
    if (DictionaryIn(call.args[0])) return OfDictionary(call, count, name);
    return CollectionIn(call.args[0]) && OfCollection(call, count, name);
}

// Null says that this is neither a Dictionary nor a Collection. Otherwise the pointer leads into
// the list itself, so it should be read before the list changes.
const Slot* ElementInBasic(Slot list, Slot index) {
    if (Collection* const dictionary = DictionaryIn(list)) {
        const Collection::Entry* const entry = EntryIn(*dictionary, index);
        // A missing key points to the shared Empty, which is why the result must not be written
        // through.
        return entry ? &entry->value : &Empty;
    }
    Items* const items = CollectionIn(list);
    return items ? &items->slots[PlaceIn(*items, index)] : nullptr;
}

bool StoreInDictionary(Heap& heap, Slot list, Slot index, Slot value) {
    Collection* const dictionary = DictionaryIn(list);
    if (!dictionary) return false;
    const Collection::Entry* const entry = EntryIn(*dictionary, index);
    // An entry that is there keeps its key: with CompareMode on, storing under "a" changes the
    // value of "A" and adds no second entry.
    dictionary->Put(heap, entry ? entry->key : index, value);
    return true;
}

// For a dictionary this is a new array of its keys, so later changes to the dictionary don't reach
// it. Any other value comes back as it is.
Slot KeysInBasic(Heap& heap, Slot list) {
    const Collection* const dictionary = DictionaryIn(list);
    return dictionary ? ListOf(heap, *dictionary, true) : list;
}

Slot NewDictionary(Heap& heap) {
    auto* const made = heap.Make<Collection>(true);
    made->type = &DictionaryType;
    return AnyObject(made);
}
Slot NewCollection(Heap& heap) {
    return AnyObject(heap.NewItems(&CollectionType, 0));
}

}  // namespace script
