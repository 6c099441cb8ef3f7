#pragma once
// A queue from one thread to one other without locks, and without allocation once it has grown.
//
// The items form a ring. The producer fills the free item behind the newest one and publishes it by moving its own
// position; the consumer takes items by moving its. A taken item stays in the ring and comes round again, so the
// consumer clears what it took over. When the ring is full the producer puts a new item in.
#include <atomic>
#include <climits>
#include <type_traits>
#include <utility>

#include "vcl/Classes.h"

// The items derive from this and add what they carry.
class TLFFIFOItem : public TObject {
    template <class Item>
    friend class TLFFIFO;
    TLFFIFOItem* Next = nullptr;
};

template <class Item>
class TLFFIFO : public TObject {
    static_assert(std::is_base_of_v<TLFFIFOItem, Item>);

public:
    int MaxCapacity = INT_MAX;

    explicit TLFFIFO(int count) { BuildRing(count); }
    ~TLFFIFO() override { Clear(); }

    // ---- While neither thread uses the queue
    void BuildRing(int count) {
        Clear();
        Ring = new Item();
        Ring->Next = Ring;
        Head = Tail = Ring;
        for (int i = 1; i < count; ++i) InsertItemAfter(Ring);
    }
    void Clear() {  // BuildRing must follow before the queue is used again
        if (!Ring) return;
        for (TLFFIFOItem* item = Ring->Next; item != Ring;) delete std::exchange(item, item->Next);
        delete Ring;
        Ring = nullptr;
        Head = Tail = nullptr;
        FCapacity = 0;
    }

    // ---- The producer
    Item* GetFreeItem() {  // to be filled and published; null when the queue may not grow any more
        TLFFIFOItem* last = Tail.load(std::memory_order_relaxed);
        if (last->Next == Head.load(std::memory_order_acquire) && !InsertItemAfter(last)) return nullptr;
        return static_cast<Item*>(last->Next);
    }
    void Publish() { Tail.store(Tail.load(std::memory_order_relaxed)->Next, std::memory_order_release); }
    int Capacity() const { return FCapacity; }  // how many items can wait before the ring grows

    // ---- The consumer
    Item* TakeNext() {  // null when nothing waits
        TLFFIFOItem* last = Head.load(std::memory_order_relaxed);
        if (last == Tail.load(std::memory_order_acquire)) return nullptr;
        TLFFIFOItem* next = last->Next;
        Head.store(next, std::memory_order_release);  // from here on the producer may reuse the last one
        return static_cast<Item*>(next);
    }

private:
    bool InsertItemAfter(TLFFIFOItem* item) {
        if (FCapacity >= MaxCapacity) return false;
        TLFFIFOItem* added = new Item();
        added->Next = item->Next;
        item->Next = added;
        ++FCapacity;
        return true;
    }

    TLFFIFOItem* Ring = nullptr;
    std::atomic<TLFFIFOItem*> Head = nullptr;  // the last item taken
    std::atomic<TLFFIFOItem*> Tail = nullptr;  // the last item published
    int FCapacity = 0;
};
