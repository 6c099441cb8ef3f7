#pragma once
// What the WAV reader and writer share.
#include <array>
#include <cstdint>
#include <cstring>
#include <span>

// The four characters of a chunk's name as the number that lies in the file.
constexpr uint32_t ChunkId(const char (&text)[5]) {
    uint32_t id = 0;
    for (int i = 3; i >= 0; --i) id = id << 8 | uint8_t(text[i]);
    return id;
}

// A number as it lies in an image, at any offset.
template <class T>
T At(std::span<const uint8_t> bytes, size_t offset) {
    T value;
    std::memcpy(&value, &bytes[offset], sizeof value);
    return value;
}

// The purposes of regions, indexed by TRegionKind.
constexpr uint32_t RegionPurposes[] = {ChunkId("loop"), ChunkId("rgn "), ChunkId("beat"), ChunkId("dwnb"),
                                       ChunkId("trak"), ChunkId("indx"), ChunkId("wtsc"), ChunkId("none")};

// What the clipboard holds when the audio is too large for it: the name of a file.
struct TClipboardFileRecord {
    int32_t Unused = 0;
    std::array<char, 264> FileName{};  // in the system's code page, with a zero behind it
};
static_assert(sizeof(TClipboardFileRecord) == 268);
unsigned AudioClipboardFileFormat();
