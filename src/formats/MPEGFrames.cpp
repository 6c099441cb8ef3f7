#include "formats/MPEGFrames.h"

#include <algorithm>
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

// Times kbit/s and seconds per sample: the bytes of a frame.
static int BytesFactor(int version, int layer) {
    return layer == 1 ? 12000 : version == 1 ? 144000 : 72000;
}

static int PaddingLength(int layer, bool padding) {
    return !padding ? 0 : layer == 1 ? 4 : 1;
}

int MPEGFrameLength(int version, int layer, int bitrate, int sampleRate, bool padding) {
    return bitrate * BytesFactor(version, layer) / sampleRate + PaddingLength(layer, padding);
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
    h.Valid = h.Bitrate != 0 && h.FrameLength != 0;
    return h;
}

// In frames of one stream these can't differ.
static bool Agree(const TMPEGFrameHeader& a, const TMPEGFrameHeader& b) {
    return a.Version == b.Version && a.Layer == b.Layer && a.SampleRate == b.SampleRate &&
           (a.ChannelMode == 3) == (b.ChannelMode == 3);
}

template <class Header>
static TWaveFormat MakeFormat(const Header& header) {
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
                   uint32_t(header.Bitrate * 1000 / 8),
                   1,
                   0,
                   12};
    record.BlockSize = header.FrameLength;
    return {&record, sizeof record};
}

// The next byte 0xFF at or behind a position; the end of the data when there is none.
static size_t NextSync(std::span<const uint8_t> data, size_t position) {
    if (position >= data.size()) return data.size();
    const void* found = std::memchr(&data[position], 0xFF, data.size() - position);
    return found ? size_t(static_cast<const uint8_t*>(found) - data.data()) : data.size();
}

// Streams of a "free" bitrate don't tell it in their headers.
static bool IsFree(const TMPEGFrameHeader& header) {
    return header.SampleRate != 0 && header.Bitrate == 0;
}

// Completes the header of such a frame by the distance to the next one, if a third lies as far behind that.
static bool MeasureFreeFrame(std::span<const uint8_t> data, size_t at, TMPEGFrameHeader& first) {
    constexpr size_t Shortest = 24, Longest = 5760;  // 8 kbit/s at 24 kHz, 640 kbit/s at 8 kHz
    const auto follows = [&](const TMPEGFrameHeader& next) { return IsFree(next) && Agree(first, next); };
    const size_t end = std::min(data.size(), at + Longest + 1);
    for (size_t next = NextSync(data, at + Shortest); next < end; next = NextSync(data, next + 1)) {
        const TMPEGFrameHeader second = DecodeMPEGFrameHeader(data, next);
        if (!follows(second)) continue;
        const int length = int(next - at) - PaddingLength(first.Layer, first.Padding);
        if (!follows(DecodeMPEGFrameHeader(data, next + length + PaddingLength(second.Layer, second.Padding))))
            continue;
        first.FrameLength = uint16_t(next - at);
        first.Bitrate = Round(double(length) * first.SampleRate / BytesFactor(first.Version, first.Layer));
        return first.Valid = true;
    }
    return false;
}

std::optional<TWaveFormat> FindFirstMPEGFrame(std::span<const uint8_t> data) {
    for (size_t at = NextSync(data, 0); at < data.size(); at = NextSync(data, at + 1)) {
        TMPEGFrameHeader first = DecodeMPEGFrameHeader(data, at);
        if (IsFree(first) && MeasureFreeFrame(data, at, first)) return MakeFormat(first);
        if (!first.Valid) continue;
        const size_t next = at + first.FrameLength;
        const TMPEGFrameHeader second = DecodeMPEGFrameHeader(data, next);
        if (!second.Valid || !Agree(first, second)) continue;
        const size_t third = next + second.FrameLength;
        if (third + 1 < data.size() && data[third] == 0xFF && data[third + 1] >= 0xE0) return MakeFormat(first);
    }
    return {};
}

// ---- Info frames: encoders begin with a frame that holds facts about the stream instead of sound

template <class Header>
static size_t InfoPosition(const Header& header) {
    const bool mono = header.ChannelMode == 3;
    return header.Version == 1 ? (mono ? 21 : 36) : (mono ? 13 : 21);
}

namespace {

struct TInfoFrame {  // all in frames of audio; 0 where it doesn't tell
    int64_t Length = 0;
    int Before = 0, After = 0;  // the silence around the sound
};

}  // namespace

static int AudioLength(const TMPEGFrameHeader& header) {
    return header.Layer == 1 ? 384 : header.Layer == 3 && header.Version != 1 ? 576 : 1152;
}

static std::optional<TInfoFrame> ReadInfoFrame(const TMPEGFrameHeader& header, std::span<const uint8_t> frame) {
    constexpr int DecoderDelay = 528 + 1;  // of the filters in the standard
    if (header.Layer != 3) return {};
    TByteReader reader(frame);
    reader.Seek(36);
    TInfoFrame info;
    if (reader.Text(4) == "VBRI") return info;
    reader.Seek(InfoPosition(header));
    const std::string id = reader.Text(4);
    if (id != "Xing" && id != "Info") return {};
    const auto fields = reader.Big<uint32_t>();
    if (fields & 1) info.Length = int64_t(reader.Big<uint32_t>()) * AudioLength(header);
    reader.Skip((fields & 2 ? 4 : 0) + (fields & 4 ? 100 : 0) + (fields & 8 ? 4 : 0));  // for players that seek
    const std::string encoder = reader.Text(4);
    if (encoder != "LAME" && encoder != "Lavc" && encoder != "Lavf") return info;
    reader.Skip(17);  // its version and settings, levels
    const auto silence = reader.Big<uint32_t, 3>();
    info.Before = int(silence >> 12) + DecoderDelay;
    info.After = std::max(0, int(silence & 0xFFF) - DecoderDelay);
    return info;
}

// ---- The second way

// Files with a variable bitrate say in their first frame how many there are: then its length and bitrate are averages.
static void ReadFrameCount(std::span<const uint8_t> stream, size_t frame, TMPEGData& data) {
    TByteReader info(stream);
    info.Seek(frame + InfoPosition(data));
    constexpr uint32_t AllFields = 15;
    if (info.Text(4) != "Xing" || info.Big<uint32_t>() != AllFields) return;
    const auto frames = info.Big<uint32_t>();
    const auto length = frames ? std::min<size_t>(stream.size() / frames, UINT16_MAX) : 0;
    const int bitrate =
        int(int64_t(length) * data.SampleRate / BytesFactor(data.Version, data.Layer)) - int(data.Padding);
    if (bitrate <= 0) return;
    data.Encoder = "Audio Catalyst VBR";
    data.FrameLength = uint16_t(length);
    data.Bitrate = bitrate;
}

// Some encoders always write the same into the first bytes.
static void GuessEncoder(std::span<const uint8_t> frame, TMPEGData& data) {
    if (frame.size() < 8) return;
    switch (frame[3]) {
        case 0x04:
            data.Encoder = frame[6] == 15 ? "Mp3 Compressor" : "Xing 2.20";
            break;
        case 0x44:
            data.Encoder = frame[7] == 0 ? "l3Enc" : frame[6] == 1 ? "Audioactive P. Studio" : "mp3 Producer";
            break;
        case 0x6C:
            data.Encoder = "Audio Catalyst";
            break;
        case 0x4C:
            data.Encoder = "Audio Catalyst VBR";
            break;
    }
}

int ReadMPEGData(TMPEGData& data, std::span<const uint8_t> stream) {
    data = {};
    if (stream.size() <= 5) return 0;
    data.FileSize = int(std::min<size_t>(stream.size(), INT32_MAX));
    for (size_t at = NextSync(stream, 0); at < stream.size(); at = NextSync(stream, at + 1)) {
        TMPEGFrameHeader header = DecodeMPEGFrameHeader(stream, at);
        if (!IsFree(header) || !MeasureFreeFrame(stream, at, header)) {
            if (!header.Valid) continue;
            const TMPEGFrameHeader next = DecodeMPEGFrameHeader(stream, at + header.FrameLength);
            if (!next.Valid || !Agree(header, next)) continue;
        }
        data.Version = header.Version;
        data.Layer = header.Layer;
        data.SampleRate = header.SampleRate;
        data.Bitrate = header.Bitrate;
        data.ChannelMode = header.ChannelMode;
        data.CopyProtected = header.CopyProtected;
        data.Original = header.Original;
        data.NoCRC = !header.Protected;
        data.Padding = header.Padding;
        data.FrameLength = header.FrameLength;
        ReadFrameCount(stream, at, data);
        GuessEncoder(stream.subspan(at), data);
        data.Duration = uint16_t(std::min<int64_t>(int64_t(data.FileSize) * 8 / (data.Bitrate * 1000), UINT16_MAX));
        return 0;
    }
    return -1;
}

std::optional<TWaveFormat> GetMPEGWaveFormat(std::span<const uint8_t> stream) {
    TMPEGData data;
    if (ReadMPEGData(data, stream) != 0 || data.Bitrate == 0) return {};
    return MakeFormat(data);
}

TMPEGAudio JoinMPEGFrames(std::span<const uint8_t> stream, const TWaveFormat& format) {
    TMPEGAudio audio;
    audio.Frames.reserve(stream.size());
    TInfoFrame info;
    bool inRun = false;  // a frame ended here
    int freeLength = 0;  // of this run's frames without padding, if they don't tell it
    for (size_t at = NextSync(stream, 0); at < stream.size();) {
        TMPEGFrameHeader header = DecodeMPEGFrameHeader(stream, at);
        if (IsFree(header)) {
            const int padding = PaddingLength(header.Layer, header.Padding);
            if (inRun && freeLength) {
                header.FrameLength = uint16_t(freeLength + padding);
                header.Valid = true;
            } else if (MeasureFreeFrame(stream, at, header)) {
                freeLength = header.FrameLength - padding;
            }
        }
        const auto isFollowed = [&] {
            const TMPEGFrameHeader next = DecodeMPEGFrameHeader(stream, at + header.FrameLength);
            return (next.Valid || IsFree(next)) && Agree(header, next);
        };
        if (header.Valid && uint32_t(header.SampleRate) == format->SamplesPerSec &&
            (header.ChannelMode == 3) == (format->Channels == 1) && (inRun || isFollowed())) {
            const auto frame = stream.subspan(at, std::min<size_t>(header.FrameLength, stream.size() - at));
            if (const auto found = ReadInfoFrame(header, frame)) {
                if (audio.Length == 0) info = *found;  // others are of files that were appended
            } else {
                audio.Frames.insert(audio.Frames.end(), frame.begin(), frame.end());
                if (frame.size() == header.FrameLength) audio.Length += AudioLength(header);
            }
            at += frame.size();
            inRun = true;
        } else {
            at = NextSync(stream, at + 1);
            inRun = false;
            freeLength = 0;
        }
    }
    audio.Before = info.Before;
    if (audio.Length == info.Length) audio.After = info.After;
    return audio;
}
