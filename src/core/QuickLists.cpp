#include "core/QuickLists.h"

#include <algorithm>
#include <new>

#include "core/AllTools.h"

void TCustomQuickList::SetCapacity(int capacity) {
    Items.resize(size_t(capacity));
    if (capacity == 0) Items.shrink_to_fit();
}

void TCustomQuickList::SetCount(int count) {
    if (count > Capacity()) SetCapacity(count);
    FCount = count;
}

void TCustomQuickList::Clear() {
    SetCount(0);
    SetCapacity(0);
}

void TCustomQuickList::Grow() {
    SetCapacity(Capacity() + (Capacity() <= 64 ? 16 : Capacity() / 4));
}

void TCustomQuickList::Park(int index, int end) {
    if (index >= end) return;
    void** slot = Items.data() + index;
    void* item = *slot;
    if (KeepOrder)
        MoveMem(slot + 1, slot, size_t(end - index) * sizeof(void*));
    else
        *slot = Items[size_t(end)];
    Items[size_t(end)] = item;
}

void TCustomQuickList::Delete(int index) {
    Park(index, --FCount);
}

int TCustomQuickList::IndexOf(const void* item) const {
    const auto end = Items.begin() + FCount;
    const auto found = std::find(Items.begin(), end, item);
    return found == end ? -1 : int(found - Items.begin());
}

// ---- TBufList

void* TBufList::BufferAt(int index) {
    void*& slot = Items[size_t(index)];
    if (!slot) {
        slot = ::operator new(ItemSize);
        ZeroMem(slot, ItemSize);
    }
    return slot;
}

void TBufList::SetCapacity(int capacity) {
    for (int i = capacity; i < Capacity(); ++i) ::operator delete(Items[size_t(i)]);
    TCustomQuickList::SetCapacity(capacity);
}

void TBufList::SetCount(int count) {
    if (count > Capacity()) SetCapacity(count);
    for (int i = FCount; i < count; ++i) BufferAt(i);
    FCount = count;
}

void* TBufList::Insert(int index) {
    if (FCount == Capacity()) Grow();
    void* buffer = BufferAt(FCount);
    void** slot = Items.data() + index;
    MoveMem(slot, slot + 1, size_t(FCount - index) * sizeof(void*));
    *slot = buffer;
    ++FCount;
    return buffer;
}
