#pragma once
// Lists for paint paths and the audio and streaming threads: no range checks, no notifications, and no allocation once
// they have grown. What is taken out is parked behind the items in use instead of being forgotten, so that the lists
// below can use it again.
#include <cstdint>
#include <utility>
#include <vector>

#include "vcl/Classes.h"

class TCustomQuickList : public TObject {
public:
    // With keepOrder the items behind a deleted one move up; without it the last item takes its place.
    explicit TCustomQuickList(bool keepOrder) : KeepOrder(keepOrder) {}

    int Count() const { return FCount; }
    int Capacity() const { return int(Items.size()); }
    virtual void SetCapacity(int capacity);
    virtual void SetCount(int count);  // new items are undefined
    void Clear();                      // gives the memory back as well
    void Delete(int index);
    int IndexOf(const void* item) const;  // -1 when it isn't there

protected:
    void Grow();
    void Park(int index, int end);  // takes out Items[index] of those up to end and puts it into slot end

    const bool KeepOrder;
    std::vector<void*> Items;  // one per slot, used or not
    int FCount = 0;
};

// Pointers to objects that someone else owns.
template <class T>
class TQuickList : public TCustomQuickList {
public:
    using TCustomQuickList::TCustomQuickList;
    T* operator[](int index) const { return static_cast<T*>(Items[size_t(index)]); }
    void Add(T* item) {
        if (FCount == Capacity()) Grow();
        Items[size_t(FCount++)] = item;
    }
};

// Keeps released items for reuse: the first LiveCount items are in use, the others up to Count are parked.
template <class T>
class TQuickGrowList : public TQuickList<T> {
public:
    using TQuickList<T>::TQuickList;
    int LiveCount() const { return Live; }
    void SetCount(int count) override {
        TQuickList<T>::SetCount(count);
        Live = count;
    }
    void ReleaseItem(int index) { this->Park(index, --Live); }
    // The next parked item, in use again; null when there is none: then make one and Add it.
    T* ReuseItem() { return Live < this->Count() ? (*this)[Live++] : nullptr; }
    void Add(T* item) {
        TQuickList<T>::Add(item);
        std::swap(this->Items[size_t(Live++)], this->Items[size_t(this->FCount - 1)]);
    }

private:
    int Live = 0;
};

// Owned buffers of one size. A deleted buffer stays, contents and all, until Add or Insert hands it out again; new
// ones are zeroed.
class TBufList : public TCustomQuickList {
public:
    TBufList(size_t itemSize, bool keepOrder) : TCustomQuickList(keepOrder), ItemSize(itemSize) {}
    ~TBufList() override { Clear(); }
    void* operator[](int index) const { return Items[size_t(index)]; }
    void SetCapacity(int capacity) override;
    void SetCount(int count) override;
    void* Add() { return Insert(FCount); }
    void* Insert(int index);

private:
    void* BufferAt(int index);  // the one parked there, or a new one
    const size_t ItemSize;
};
