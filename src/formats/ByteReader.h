#pragma once
// Reads numbers out of the bytes of a file, which may be damaged or cut short.
#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "vcl/SysUtils.h"

// A whole file, which others may be reading or writing. Raises when it can't be read.
std::vector<uint8_t> ReadFileBytes(const String& fileName);

// What lies past the end reads as zero, and no count reaches further than there are bytes.
class TByteReader {
public:
    explicit TByteReader(std::span<const uint8_t> bytes) : Bytes(bytes) {}

    size_t Position() const { return At; }
    size_t Left() const { return Bytes.size() - At; }
    void Seek(size_t position) { At = std::min(position, Bytes.size()); }
    void Skip(size_t count) { At += std::min(count, Left()); }

    std::span<const uint8_t> Take(size_t count) {
        const auto taken = Bytes.subspan(At, std::min(count, Left()));
        At += taken.size();
        return taken;
    }
    std::string Text(size_t count) {
        const auto text = Take(count);
        return {text.begin(), text.end()};
    }

    // Integers of 1 to 8 bytes. One that isn't there completely is zero and moves nothing.
    template <class T, size_t Size = sizeof(T)>
    T Big() {
        return Integer<T, Size>([](size_t i) { return 8 * (Size - 1 - i); });
    }
    template <class T, size_t Size = sizeof(T)>
    T Little() {
        return Integer<T, Size>([](size_t i) { return 8 * i; });
    }

private:
    template <class T, size_t Size>
    T Integer(auto shift) {
        if (Left() < Size) return 0;
        uint64_t value = 0;
        for (size_t i = 0; i < Size; ++i) value |= uint64_t(Bytes[At + i]) << shift(i);
        At += Size;
        return T(value);
    }

    std::span<const uint8_t> Bytes;
    size_t At = 0;
};
