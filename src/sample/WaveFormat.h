#pragma once
// The record that describes audio data in WAV files and to the platform's codecs.
#include <cstdint>
#include <cstring>
#include <vector>

constexpr uint16_t WaveTagPCM = 1, WaveTagFloat = 3, WaveTagMP3 = 0x55, WaveTagExtensible = 0xFFFE;

#pragma pack(push, 1)
struct TWaveFormatRecord {  // laid out as WAVEFORMATEX
    uint16_t Tag, Channels;
    uint32_t SamplesPerSec, AvgBytesPerSec;
    uint16_t BlockAlign, BitsPerSample, ExtraSize;
};
#pragma pack(pop)
static_assert(sizeof(TWaveFormatRecord) == 18);

// A format record together with the extra bytes that its codec wants behind it.
class TWaveFormat {
public:
    TWaveFormat() : Bytes(sizeof(TWaveFormatRecord)) {}
    // Copies what there is of a record; a short one is filled up with zeros, a wrong ExtraSize is corrected.
    TWaveFormat(const void* record, size_t size);
    static TWaveFormat Uncompressed(uint16_t tag, int channels, double rate, int bits);

    TWaveFormatRecord* operator->() { return reinterpret_cast<TWaveFormatRecord*>(Bytes.data()); }
    const TWaveFormatRecord* operator->() const { return reinterpret_cast<const TWaveFormatRecord*>(Bytes.data()); }
    const uint8_t* Data() const { return Bytes.data(); }
    size_t Size() const { return Bytes.size(); }
    bool operator==(const TWaveFormat&) const = default;

    // PCM or float, also when the record says so by the subformat of WAVE_FORMAT_EXTENSIBLE; else the tag itself.
    uint16_t EffectiveTag() const;

private:
    std::vector<uint8_t> Bytes;
};
