#include "formats/MPEGFrames.h"

#include <cstring>

#include "formats/ByteReader.h"

static int Bitrate(int version, int layer, int index) {  // by the tables of the standard
    static constexpr int mpeg1[3][15] = {{0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
                                         {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
                                         {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320}};
    static constexpr int mpeg2[3][15] = {{0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
                                         {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
                                         {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160}};
    return (version == 1 ? mpeg1 : mpeg2)[layer - 1][index];
}

static int SampleRate(int version, int index) {
    static constexpr int rates[3][4] = {{44100, 48000, 32000, 0}, {22050, 24000, 16000, 0}, {11025, 12000, 8000, 0}};
    return rates[version - 1][index];
}

int MPEGFrameLength(int version, int layer, int bitrate, int sampleRate, bool padding) {
    if (layer == 1) return int(bitrate * 12000.0 / sampleRate + (padding ? 4 : 0));
    return bitrate * (version == 1 ? 144000 : 72000) / sampleRate + padding;
}

TMPEGFrameHeader DecodeMPEGFrameHeader(std::span<const uint8_t> data, size_t position) {
    TMPEGFrameHeader h;
    if (position > data.size() || data.size() - position < 4) return h;
    const uint8_t* b = &data[position];
    if (b[0] != 0xFF || b[1] < 0xE0) return h;

    static constexpr uint8_t versions[] = {3, 0, 2, 1};
    h.Version = versions[b[1] >> 3 & 3];
    h.Layer = uint8_t(4 - (b[1] >> 1 & 3));
    h.Protected = !(b[1] & 1);
    const int bitrateIndex = b[2] >> 4;
    if (h.Version == 0 || h.Layer == 4 || bitrateIndex == 15) return h;
    h.Bitrate = Bitrate(h.Version, h.Layer, bitrateIndex);
    h.SampleRate = SampleRate(h.Version, b[2] >> 2 & 3);
    if (h.SampleRate == 0) return h;
    h.Padding = b[2] & 2;
    h.ChannelMode = b[3] >> 6;
    h.ModeExtension = b[3] >> 4 & 3;
    h.CopyProtected = b[3] & 8;
    h.Original = b[3] & 4;
    h.Emphasis = b[3] & 3;
    if (h.Layer == 2) {  // some bitrates are for one channel only, some for two
        const bool mono = h.ChannelMode == 3;
        const bool low = h.Bitrate == 32 || h.Bitrate == 48 || h.Bitrate == 56 || h.Bitrate == 80;
        const bool high = h.Bitrate == 224 || h.Bitrate == 256 || h.Bitrate == 320 || h.Bitrate == 384;
        if (mono ? high : low) return h;
    }
    h.FrameLength = uint16_t(MPEGFrameLength(h.Version, h.Layer, h.Bitrate, h.SampleRate, h.Padding));
    h.Valid = h.FrameLength != 0;
    return h;
}

static TWaveFormat MakeFormat(const TMPEGFrameHeader& header, int bitrate, int blockSize) {
#pragma pack(push, 1)
    struct {  // laid out as MPEGLAYER3WAVEFORMAT
        TWaveFormatRecord Wave = {};
        uint16_t Id = 1;
        uint32_t Flags = 2;  // no padding
        uint16_t BlockSize = 0;
        uint16_t FramesPerBlock = 1;
        uint16_t CodecDelay = 1393;
    } record;
#pragma pack(pop)
    record.Wave = {WaveTagMP3,
                   uint16_t(header.ChannelMode == 3 ? 1 : 2),
                   uint32_t(header.SampleRate),
                   uint32_t(bitrate * 1000 / 8),
                   1,
                   0,
                   12};
    record.BlockSize = uint16_t(blockSize);
    return {&record, sizeof record};
}

// The next byte 0xFF at or behind a position; the end of the data when there is none.
static size_t NextSync(std::span<const uint8_t> data, size_t position) {
    if (position >= data.size()) return data.size();
    const void* found = std::memchr(&data[position], 0xFF, data.size() - position);
    return found ? size_t(static_cast<const uint8_t*>(found) - data.data()) : data.size();
}

std::optional<TWaveFormat> FindFirstMPEGFrame(std::span<const uint8_t> data) {
    for (size_t at = NextSync(data, 0); at < data.size(); at = NextSync(data, at + 1)) {
        const TMPEGFrameHeader first = DecodeMPEGFrameHeader(data, at);
        if (!first.Valid) continue;
        const size_t next = at + first.FrameLength;
        const TMPEGFrameHeader second = DecodeMPEGFrameHeader(data, next);
        if (!second.Valid) continue;
        const size_t third = next + second.FrameLength;
        if (third + 1 < data.size() && data[third] == 0xFF && data[third + 1] >= 0xE0)
            return MakeFormat(first, first.Bitrate, first.FrameLength);
    }
    return {};
}

// Files with a variable bitrate say in their first frame how many there are: gives the average length of a frame.
static int AverageFrameLength(std::span<const uint8_t> data, size_t frame) {
    TByteReader info(data);
    info.Seek(frame + 36);
    constexpr uint32_t AllFields = 15;
    if (info.Text(4) != "Xing" || info.Big<uint32_t>() != AllFields) return 0;
    const auto frames = info.Big<uint32_t>();
    return frames ? int(std::min<size_t>(data.size() / frames, UINT16_MAX)) : 0;
}

std::optional<TWaveFormat> GetMPEGWaveFormat(std::span<const uint8_t> data) {
    for (size_t at = NextSync(data, 0); at < data.size(); at = NextSync(data, at + 1)) {
        const TMPEGFrameHeader header = DecodeMPEGFrameHeader(data, at);
        if (!header.Valid || header.Bitrate == 0 || !DecodeMPEGFrameHeader(data, at + header.FrameLength).Valid)
            continue;
        const int average = AverageFrameLength(data, at);
        const int bitrate = int(int64_t(average) * header.SampleRate / 144000) - header.Padding;
        if (bitrate > 0) return MakeFormat(header, bitrate, average);
        return MakeFormat(header, header.Bitrate, header.FrameLength);
    }
    return {};
}
