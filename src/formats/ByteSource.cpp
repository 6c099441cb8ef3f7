#include "formats/ByteSource.h"

#include <cstring>

TByteSource TByteSource::Part(size_t from, size_t size) const {
    TByteSource part = *this;
    part.FStart += from;
    part.FSize = size;
    return part;
}

void TByteSource::Read(size_t from, void* dest, size_t count) const {
    if (count == 0) return;
    if (!File) {
        std::memcpy(dest, Memory + FStart + from, count);
        return;
    }
    File->SetPosition(int64_t(FStart + from));
    File->ReadBuffer(dest, count);
}

std::vector<uint8_t> TByteSource::ReadAll() const {
    std::vector<uint8_t> bytes(FSize);
    Read(0, bytes.data(), FSize);
    return bytes;
}
