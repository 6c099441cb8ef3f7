/*
 * Gives host objects the numbers that scripts hold in place of addresses, one for each pair of
 * address and class, and clears the address when an object is gone.
 */
#include "script/machine/Host.h"

namespace script {

int64_t HostObjects::Find(void* object, const HostClass* type, bool made) {
    if (!object) return 0;
    const auto [first, last] = numbers.equal_range(object);
    for (auto i = first; i != last; ++i)
        if (entries[size_t(i->second)].type == type) return i->second;
    entries.push_back({object, type, made});
    numbers.emplace(object, int64_t(entries.size() - 1));
    return int64_t(entries.size() - 1);
}

void HostObjects::Forget(void* object) {
    const auto [first, last] = numbers.equal_range(object);
    // The entry itself stays, so an old number fails in Get and isn't given to another object.
    for (auto i = first; i != last; ++i) entries[size_t(i->second)].object = nullptr;
    numbers.erase(object);
}

}  // namespace script
