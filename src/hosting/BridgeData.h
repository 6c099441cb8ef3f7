#pragma once
// A block of memory that both sides of a bridge read and write, and that can grow.
//
// The other side may ask for another size at any moment, so the block is only reached through a view. Don't keep a view
// while waiting for the other side. Sizes and offsets found in the block are checked by the view: it gives no address
// outside the block.
#include <atomic>
#include <vector>

#include "hosting/SharedMemory.h"

class TBridgeData {
public:
    class TView {
    public:
        explicit TView(TBridgeData& data) : Data(data) { AcquireSRWLockShared(&Data.Lock); }
        TView(const TView&) = delete;
        TView& operator=(const TView&) = delete;
        ~TView() { ReleaseSRWLockShared(&Data.Lock); }

        size_t Size() const { return Data.Memory.Bytes().size(); }
        template <class T>
        T* At(size_t offset,
              size_t count = 1) const {  // null when they aren't all inside
            const size_t size = Size();
            if (offset > size || count > (size - offset) / sizeof(T)) return nullptr;
            return reinterpret_cast<T*>(Data.Memory.Bytes().data() + offset);
        }

    private:
        TBridgeData& Data;
    };

    bool Open(const String& name, size_t size);
    size_t Size() const { return FSize; }  // 0: not open

    // Both sides give the memory up before it gets a new size, so this has two halves; see TBridge::Grow.
    class TResize {
    public:
        explicit TResize(TBridgeData& data);  // waits until nobody looks at the data
        TResize(const TResize&) = delete;
        TResize& operator=(const TResize&) = delete;
        ~TResize();
        explicit operator bool() const { return IsLocked; }  // False: a view was kept for too long
        void Close();                                        // keeps the contents
        bool Reopen(size_t size);                            // and puts them back

    private:
        TBridgeData& Data;
        bool IsLocked;
        std::vector<uint8_t> Contents;
    };

private:
    String Name;
    TSharedMemory Memory;
    SRWLOCK Lock = SRWLOCK_INIT;
    std::atomic<size_t> FSize = 0;
};
