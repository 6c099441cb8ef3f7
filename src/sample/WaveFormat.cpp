#include "sample/WaveFormat.h"

#include <algorithm>

#include "vcl/SysUtils.h"

static constexpr size_t ExtensibleSize = 40, SubFormatAt = 24;

TWaveFormat::TWaveFormat(const void* record, size_t size) : TWaveFormat() {
    constexpr size_t baseSize = sizeof(TWaveFormatRecord);
    if (size) std::memcpy(Bytes.data(), record, std::min(size, baseSize));
    const size_t extra = std::min<size_t>((*this)->ExtraSize, size - std::min(size, baseSize));
    (*this)->ExtraSize = uint16_t(extra);
    Bytes.resize(baseSize + extra);
    if (extra) std::memcpy(&Bytes[baseSize], static_cast<const uint8_t*>(record) + baseSize, extra);
}

TWaveFormat TWaveFormat::Uncompressed(uint16_t tag, int channels, double rate, int bits) {
    TWaveFormat format;
    format->Tag = tag;
    format->Channels = uint16_t(channels);
    format->SamplesPerSec = uint32_t(Round64(rate));
    format->BlockAlign = uint16_t(channels * bits / 8);
    format->AvgBytesPerSec = format->SamplesPerSec * format->BlockAlign;
    format->BitsPerSample = uint16_t(bits);
    return format;
}

uint16_t TWaveFormat::EffectiveTag() const {
    // The subformats of PCM and of IEEE float differ in their first two bytes only, which hold the plain tag.
    static constexpr uint8_t tail[14] = {0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
    const uint16_t tag = (*this)->Tag;
    if (tag != WaveTagExtensible || Size() < ExtensibleSize) return tag;
    if (std::memcmp(Data() + SubFormatAt + 2, tail, sizeof tail) != 0) return tag;
    uint16_t subTag;
    std::memcpy(&subTag, Data() + SubFormatAt, sizeof subTag);
    return subTag == WaveTagPCM || subTag == WaveTagFloat ? subTag : tag;
}
