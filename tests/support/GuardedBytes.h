#pragma once
// Bytes that end exactly where a page begins that can't be touched: a parser that reads one byte too far crashes the
// test instead of passing by luck.
#include <cstdint>
#include <span>

class GuardedBytes {
public:
    explicit GuardedBytes(std::span<const uint8_t> bytes);
    GuardedBytes(const GuardedBytes&) = delete;
    GuardedBytes& operator=(const GuardedBytes&) = delete;
    ~GuardedBytes();
    uint8_t* data() const { return Begin; }
    size_t size() const { return Size; }

private:
    void* Pages;
    uint8_t* Begin;
    size_t Size;
};

// While it lives, every operator new of the program gives such memory (blocks are aligned to 16 bytes, so up to 15
// bytes past the end stay readable). Slow: for tests that read damaged input.
class GuardedAllocations {
public:
    GuardedAllocations();
    ~GuardedAllocations();
};

// While it lives, one allocation of this thread fails: the Nth of those that want at least MinSize bytes.
class FailingAllocation {
public:
    explicit FailingAllocation(int n, size_t minSize = 0);
    ~FailingAllocation();
    bool HasFailed() const;
};
