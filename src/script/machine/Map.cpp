// The named values of JavaScript's objects.
#include <algorithm>
#include <charconv>

#include "script/machine/Values.h"

namespace script {
namespace {

constexpr size_t Few = 16;  // as many are found as quickly without an index

uint32_t HashOf(std::string_view name) {
    // The lowest bit is set so that no hash is 0, which in a Text means that it isn't computed
    // yet.
    return uint32_t(std::hash<std::string_view>()(name)) | 1;
}

bool Same(const Text* a, const Text* b) {
    if (a == b || !a || !b) return a == b;
    // Two different texts that are both unique can't have the same characters, so only other pairs
    // are compared in full.
    return !(a->unique && b->unique) && a->View() == b->View();
}

// Names like "12" are elements, which come in their order; anything else gives the largest number.
uint32_t ElementOf(std::string_view name) {
    uint32_t number = 0;
    // Nine digits always fit into 32 bits and stay below UINT32_MAX. "012" is an ordinary name,
    // since as a number it would be written "12".
    if (name.empty() || name.size() > 9 || (name[0] == '0' && name.size() > 1)) return UINT32_MAX;
    for (const char c : name) {
        if (c < '0' || c > '9') return UINT32_MAX;
        number = number * 10 + uint32_t(c - '0');
    }
    return number;
}

}  // namespace

uint32_t HashOf(const Text* name) {
    if (!name) return 1;
    if (!name->hash) name->hash = HashOf(name->View());
    return name->hash;
}

Map::Entry* Map::Find(const Text* name) {
    if (index.empty()) {
        for (Entry& entry : entries)
            if (Same(entry.name, name) && !(entry.flags & Gone)) return &entry;
        return nullptr;
    }
    // The size of the index is a power of two, so the mask wraps around. An index value is a place
    // in entries plus 1, and 0 ends the search; at least half of the index stays empty, so there
    // is always a 0 to meet.
    for (size_t at = HashOf(name) & (index.size() - 1); index[at]; at = (at + 1) & (index.size() - 1))
        if (Entry& entry = entries[index[at] - 1]; Same(entry.name, name) && !(entry.flags & Gone)) return &entry;
    return nullptr;
}

Map::Entry* Map::Find(std::string_view name) {
    if (index.empty()) {
        for (Entry& entry : entries)
            if (entry.Name() == name && !(entry.flags & Gone)) return &entry;
        return nullptr;
    }
    for (size_t at = HashOf(name) & (index.size() - 1); index[at]; at = (at + 1) & (index.size() - 1))
        if (Entry& entry = entries[index[at] - 1]; entry.Name() == name && !(entry.flags & Gone)) return &entry;
    return nullptr;
}

Map::Entry* Map::Look(const Text* name) {
    // The nearest map wins: an entry here hides one of the same name further up the chain.
    for (Map* map = this; map; map = map->prototype)
        if (Entry* const entry = map->Find(name)) return entry;
    return nullptr;
}

// Forgets what is gone, and makes the index anew with room to grow.
void Map::Index() {
    // This moves entries, so pointers that Find gave earlier are void afterwards.
    std::erase_if(entries, [](const Entry& entry) { return entry.flags & Gone; });
    gone = 0;
    index.clear();
    if (entries.size() <= Few) return;
    // 17 entries get 64 places, as 17 * 3 = 51. The 33rd makes Put call this again, and 99 then
    // leads to 128.
    size_t size = 4 * Few;
    while (size < entries.size() * 3) size *= 2;
    index.resize(size);
    for (size_t i = 0; i < entries.size(); i++) {
        size_t at = HashOf(entries[i].name) & (size - 1);
        while (index[at]) at = (at + 1) & (size - 1);
        index[at] = uint32_t(i + 1);
    }
}

void Map::Put(Heap& heap, Slot name, Slot value, uint8_t flags) {
    const Text* const text = static_cast<const Text*>(name.o);
    // A name that is there keeps its place in the order. A deleted one isn't found, so it comes
    // anew at the end.
    if (Entry* const old = Find(text)) {
        old->value = value;
        old->flags = flags;
        return;
    }
    heap.Grow(this, sizeof(Entry) + 16);
    if (entries.empty()) entries.reserve(4);
    entries.push_back({text, value, flags});
    if (entries.size() > Few && (index.empty() || entries.size() * 2 > index.size())) return Index();
    if (index.empty()) return;
    size_t at = HashOf(text) & (index.size() - 1);
    while (index[at]) at = (at + 1) & (index.size() - 1);
    index[at] = uint32_t(entries.size());
}
void Map::Put(Heap& heap, std::string_view name, Slot value, uint8_t flags) {
    Put(heap, heap.Name(name), value, flags);
}

bool Map::Delete(std::string_view name) {
    Entry* const entry = Find(name);
    if (!entry) return false;
    // The entry only gets a mark, as removing it would shift the places that the index holds.
    // Without its value, Trace no longer keeps the old one alive.
    entry->flags = Gone;
    entry->value = Undefined;
    // Of 40 entries, the 21st deletion is the first to clean up.
    if (++gone > Few && gone * 2 > entries.size()) Index();
    return true;
}

std::vector<const Map::Entry*> Map::Listed(bool hidden) const {
    std::vector<const Entry*> listed;
    bool elements = false;
    for (const Entry& entry : entries) {
        if (entry.flags & Gone || (entry.flags & Hidden && !hidden)) continue;
        listed.push_back(&entry);
        elements |= ElementOf(entry.Name()) != UINT32_MAX;
    }
    // Names that are no elements all compare as equal, so the stable sort leaves them in their
    // order behind the numbers: "b", "10", "2" become "2", "10", "b".
    if (elements)
        std::stable_sort(listed.begin(), listed.end(),
                         [](const Entry* a, const Entry* b) { return ElementOf(a->Name()) < ElementOf(b->Name()); });
    return listed;
}

bool Map::SetPrototype(Map* map) {
    // A chain that led back to this map would keep Look going forever. A null map passes and ends
    // the chain.
    for (const Map* other = map; other; other = other->prototype)
        if (other == this) return false;
    prototype = map;
    return true;
}

void Map::Trace(Heap& heap) {
    heap.Mark({.o = prototype});
    // Deleted entries are marked as well, since Find still compares their names until Index drops
    // them.
    for (const Entry& entry : entries) {
        if (entry.name && !entry.name->pinned) heap.Mark(PointerSlot(entry.name));
        heap.Mark(entry.value);
    }
}

}  // namespace script
