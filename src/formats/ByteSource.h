#pragma once
// Bytes that a parser reads piece by piece: in memory, or in a file whose disk or network may fail meanwhile. That
// raises an EStreamError then, as everywhere; behind a mapping of the file it would end the process.
#include <span>
#include <vector>

#include "vcl/Classes.h"

class TByteSource {
public:
    TByteSource(std::span<const uint8_t> memory) : Memory(memory.data()), FSize(memory.size()) {}
    TByteSource(const std::vector<uint8_t>& memory) : TByteSource(std::span(memory)) {}
    explicit TByteSource(TStream& file) : File(&file), FSize(size_t(file.GetSize())) {}

    size_t Start() const { return FStart; }  // where it begins in the file
    size_t Size() const { return FSize; }
    TByteSource Part(size_t from, size_t size) const;
    void Read(size_t from, void* dest, size_t count) const;
    std::vector<uint8_t> ReadAll() const;

private:
    const uint8_t* Memory = nullptr;
    TStream* File = nullptr;
    size_t FStart = 0, FSize;
};
