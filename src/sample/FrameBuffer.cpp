#include "sample/FrameBuffer.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

TFrameBuffer& TFrameBuffer::operator=(TFrameBuffer&& other) noexcept {
    if (this == &other) return *this;
    Bytes = std::move(other.Bytes);
    FSize = std::exchange(other.FSize, 0);
    Capacity = std::exchange(other.Capacity, 0);
    return *this;
}

bool TFrameBuffer::Resize(size_t size) {
    if (size > Capacity || size < Capacity / 2) {
        // The first block fits exactly; one that grows gets room for more.
        size_t capacity = size > Capacity && Capacity ? std::max(size, Capacity + Capacity / 2) : size;
        std::unique_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[capacity]);
        if (!bytes && capacity > size) bytes.reset(new (std::nothrow) uint8_t[capacity = size]);
        if (!bytes) {
            if (size > Capacity) return false;
            FSize = size;  // no memory to shrink into: the old block serves
            return true;
        }
        if (const size_t kept = std::min(size, FSize)) std::memcpy(bytes.get(), Bytes.get(), kept);
        Bytes = std::move(bytes);
        Capacity = capacity;
    }
    FSize = size;
    return true;
}

void TFrameBuffer::Free() {
    Bytes.reset();
    FSize = Capacity = 0;
}
