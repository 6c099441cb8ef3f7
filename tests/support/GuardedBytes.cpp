#include "support/GuardedBytes.h"

#include <windows.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <new>

static constexpr size_t PageSize = 4096;

// Two pages at least: the last one can't be touched.
static void* GuardedBlock(size_t size, void** pages) {
    const size_t used = (size + PageSize - 1) / PageSize * PageSize;
    auto* block =
        static_cast<uint8_t*>(VirtualAlloc(nullptr, used + PageSize, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE));
    if (!block) return nullptr;
    DWORD old;
    VirtualProtect(block + used, PageSize, PAGE_NOACCESS, &old);
    *pages = block;
    return block + used - size;
}

GuardedBytes::GuardedBytes(std::span<const uint8_t> bytes) : Size(bytes.size()) {
    Begin = static_cast<uint8_t*>(GuardedBlock(Size, &Pages));
    if (!Begin) throw std::bad_alloc();
    if (Size) std::memcpy(Begin, bytes.data(), Size);
}

GuardedBytes::~GuardedBytes() {
    VirtualFree(Pages, 0, MEM_RELEASE);
}

// ---- The allocation mode. A small header says how each block was made, so either kind may be freed in either mode.

static std::atomic<int> guarded = 0;

namespace {
struct alignas(16) Header {
    void* Pages;  // null for an ordinary block
};
}  // namespace

GuardedAllocations::GuardedAllocations() {
    ++guarded;
}
GuardedAllocations::~GuardedAllocations() {
    --guarded;
}

static thread_local int allocationsLeft = 0;  // until one fails; 0: none does
static thread_local size_t failingSize = 0;

FailingAllocation::FailingAllocation(int n, size_t minSize) {
    allocationsLeft = n;
    failingSize = minSize;
}
FailingAllocation::~FailingAllocation() {
    allocationsLeft = 0;
}
bool FailingAllocation::HasFailed() const {
    return allocationsLeft == 0;
}

void* operator new(size_t size) {
    if (allocationsLeft > 0 && size >= failingSize && --allocationsLeft == 0) throw std::bad_alloc();
    size = (size + 15) & ~size_t(15);
    void* pages = nullptr;
    void* block = guarded ? GuardedBlock(size + sizeof(Header), &pages) : std::malloc(size + sizeof(Header));
    if (!block) {
        if (const std::new_handler fail = std::get_new_handler()) fail();
        throw std::bad_alloc();
    }
    auto* header = static_cast<Header*>(block);
    header->Pages = pages;
    return header + 1;
}

void operator delete(void* data) noexcept {
    if (!data) return;
    Header* header = static_cast<Header*>(data) - 1;
    if (header->Pages)
        VirtualFree(header->Pages, 0, MEM_RELEASE);
    else
        std::free(header);
}
void operator delete(void* data, size_t) noexcept {
    operator delete(data);
}
