#include "formats/WAVCodecs.h"

#include <windows.h>

#include <mmsystem.h>

#include <mmreg.h>
#include <msacm.h>

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/SharedLibrary.h"
#include "core/SysTools.h"
#include "dsp/SoundProcs.h"

// ---- Plain formats

namespace {

enum class TPlain { None, Int8, Int16, Int24, Int32, Float32, Float64 };

}  // namespace

static TPlain PlainKind(const TWaveFormat& format) {
    const int channels = format->Channels, bits = format->BitsPerSample, align = format->BlockAlign;
    const auto uses = [&](int bytes) { return channels > 0 && align == channels * bytes && bits > 8 * (bytes - 1); };
    switch (format.EffectiveTag()) {
        case WaveTagPCM:
            if (bits <= 8 && uses(1)) return TPlain::Int8;
            if (bits <= 16 && uses(2)) return TPlain::Int16;
            if (bits <= 24 && uses(3)) return TPlain::Int24;
            if (bits <= 32 && uses(4)) return TPlain::Int32;
            return TPlain::None;
        case WaveTagFloat:
            if (bits == 32 && uses(4)) return TPlain::Float32;
            if (bits == 64 && uses(8)) return TPlain::Float64;
            return TPlain::None;
        default:
            return TPlain::None;
    }
}

bool HasMoreThan16Bit(const TWaveFormat& format) {
    return PlainKind(format) >= TPlain::Int24;
}

template <class T>
static T Load(const uint8_t* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// Hands whole frames over in pieces that stay in the cache, until Take returns false: then this does, too.
template <class Take>
static bool ReadPieces(const TByteSource& source, int align, Take take) {
    const size_t total = source.Size() / size_t(align), most = std::max<size_t>((1 << 18) / size_t(align), 1);
    std::vector<uint8_t> piece(std::min(total, most) * size_t(align));
    for (size_t done = 0; done < total; done += most) {
        const size_t count = std::min(total - done, most);
        source.Read(done * size_t(align), piece.data(), count * size_t(align));
        if (!take(piece.data(), int64_t(count))) return false;
    }
    return true;
}

// Some programs write floats, in the range of 16-bit integers, into files that claim to hold 32-bit integers. Integers
// read as floats sooner or later give something that no audio would.
static bool AreFloatsInDisguise(const TByteSource& source) {
    return ReadPieces(source, 4, [](const uint8_t* values, int64_t count) {
        for (; count > 0; --count, values += 4) {
            const float value = Load<float>(values);
            const uint32_t bits = Load<uint32_t>(values) & 0x7FFFFFFF;
            if (!(std::abs(value) <= 131072) || (bits != 0 && bits < 0x00800000)) return false;
        }
        return true;
    });
}

static int16_t ToInt16(float value) {
    return int16_t(Round(std::clamp(value, -32768.0f, 32767.0f)));
}

// Converts the first two channels of each frame, or both into one; a mono source feeds both.
template <int DestChannels, class Dest>
static void ConvertFrames(const uint8_t* source, Dest* dest, int64_t count, int sourceAlign, int valueSize,
                          auto convert) {
    const int step = sourceAlign > valueSize ? valueSize : 0;
    for (; count > 0; --count, source += sourceAlign, dest += DestChannels) {
        const auto left = convert(source);
        if constexpr (DestChannels > 1) {
            dest[0] = Dest(left);
            dest[1] = Dest(convert(source + step));
        } else {
            dest[0] = Dest(step ? (left + convert(source + step)) / 2 : left);
        }
    }
}

static int ConvertPlain(const TByteSource& source, TFrameBuffer& dest, const TWaveFormat& from, TPlain kind,
                        int channels, bool toFloat) {
    constexpr double Int32Scale = 1.0 / 2147483648.0;
    const int align = from->BlockAlign;
    const int64_t count = int64_t(source.Size()) / align;
    const int64_t size = count * channels * (toFloat ? 4 : 2);
    if (size > MaxSampleBytes) return crTooLong;
    if (!dest.Resize(size_t(size))) return crNoMemory;

    if (kind == (toFloat ? TPlain::Float32 : TPlain::Int16) && channels == from->Channels) {
        // Straight into place it would take longer: the system is slow to write into fresh memory.
        ReadPieces(source, align, [to = dest.Get(), align](const uint8_t* piece, int64_t pieceCount) mutable {
            std::memcpy(to, piece, size_t(pieceCount * align));
            to += pieceCount * align;
            return true;
        });
        return crOk;
    }
    const auto convertTo = [&](auto* values, int valueSize, auto convert) {
        ReadPieces(source, align, [&](const uint8_t* piece, int64_t pieceCount) {
            if (channels == 1)
                ConvertFrames<1>(piece, values, pieceCount, align, valueSize, convert);
            else
                ConvertFrames<2>(piece, values, pieceCount, align, valueSize, convert);
            values += pieceCount * channels;
            return true;
        });
    };
    const auto convert = [&](int valueSize, auto toFloatValue, auto toInt) {
        if (toFloat)
            convertTo(reinterpret_cast<float*>(dest.Get()), valueSize, toFloatValue);
        else
            convertTo(reinterpret_cast<int16_t*>(dest.Get()), valueSize, toInt);
    };
    // Integers are read at the top of 32 bits; a 16-bit result drops what lies below.
    const auto convertInts = [&](int valueSize, auto read) {
        convert(
            valueSize, [=](const uint8_t* p) { return float(read(p) * Int32Scale); },
            [=](const uint8_t* p) { return read(p) >> 16; });
    };
    const auto convertFloats = [&](int valueSize, auto read, float scale) {
        convert(
            valueSize, [=](const uint8_t* p) { return float(read(p)) * scale; },
            [=](const uint8_t* p) { return ToInt16(float(read(p)) * (scale == 1 ? 32767 : 1)); });
    };
    switch (kind) {
        case TPlain::Int8:
            convertInts(1, [](const uint8_t* p) { return int32_t(uint32_t(*p ^ 0x80) << 24); });
            break;
        case TPlain::Int16:
            convertInts(2, [](const uint8_t* p) { return int32_t(uint32_t(Load<uint16_t>(p)) << 16); });
            break;
        case TPlain::Int24:
            convertInts(3, [](const uint8_t* p) {
                return int32_t(uint32_t(p[0]) << 8 | uint32_t(p[1]) << 16 | uint32_t(p[2]) << 24);
            });
            break;
        case TPlain::Int32:
            if (from->Tag != WaveTagExtensible && AreFloatsInDisguise(source))
                convertFloats(4, Load<float>, 1.0f / 32768);
            else
                convertInts(4, Load<int32_t>);
            break;
        case TPlain::Float32:
            convertFloats(4, Load<float>, 1);
            break;
        default:
            convertFloats(8, Load<double>, 1);
            break;
    }
    return crOk;
}

// ---- The platform's codecs

// How many frames a block of the format holds; 0 where only its codec knows. -1: a header that makes no sense. Codecs
// divide by its numbers and read as far as it says, so none may ever see such a one.
static int FramesPerBlock(const TWaveFormat& format) {
    constexpr int MostBlockBytes = 32768;
    const int channels = format->Channels, align = format->BlockAlign;
    if (channels < 1 || channels > 8 || align < 1 || align > MostBlockBytes || format->SamplesPerSec == 0) return -1;
    // Blocks of 4-bit steps behind a header for each channel. The extra bytes say how many are used.
    const auto steps = [&](int headerBytes, int headerFrames) {
        if (format->BitsPerSample != 4 || format->ExtraSize < 2 || align <= headerBytes * channels) return -1;
        const int frames = Load<uint16_t>(format.Data() + sizeof(TWaveFormatRecord));
        const int room = (align - headerBytes * channels) * 2 / channels + headerFrames;
        return frames > headerFrames && frames <= room ? frames : -1;
    };
    switch (format.EffectiveTag()) {
        case WaveTagPCM:
        case WaveTagFloat:
            return PlainKind(format) == TPlain::None ? -1 : 1;
        case WAVE_FORMAT_ADPCM:
            return format->ExtraSize >= 32 ? steps(7, 2) : -1;
        case WAVE_FORMAT_DVI_ADPCM:
            return steps(4, 1);
        case WAVE_FORMAT_ALAW:
        case WAVE_FORMAT_MULAW:
            return align == channels ? 1 : -1;
        case WAVE_FORMAT_GSM610:
            return channels == 1 && align % 65 == 0 ? align / 65 * 320 : -1;
        default:
            return format->AvgBytesPerSec > 0 ? 0 : -1;
    }
}

static WAVEFORMATEX* Record(const TWaveFormat& format) {
    static_assert(sizeof(WAVEFORMATEX) == sizeof(TWaveFormatRecord));
    return reinterpret_cast<WAVEFORMATEX*>(const_cast<uint8_t*>(format.Data()));
}

namespace {

struct TACMStream {
    HACMSTREAM Handle = nullptr;
    ACMSTREAMHEADER Header{};
    bool Prepared = false;
    ~TACMStream() {
        if (Prepared) {
            Header.cbSrcLength = DWORD(Header.dwSrcUser);
            acmStreamUnprepareHeader(Handle, &Header, 0);
        }
        if (Handle) acmStreamClose(Handle, 0);
    }
};

}  // namespace

static bool TakesLoopHints(uint16_t tag) {
    return (tag >= 0x674F && tag <= 0x6751) || (tag >= 0x676F && tag <= 0x6771);
}

static int ConvertWithCodec(const TByteSource& source, TFrameBuffer& dest, const TWaveFormat& from,
                            const TWaveFormat& to, const TWAVSample* sample, void* driver) {
    constexpr DWORD BlockSize = 65536;
    TACMStream stream;
    if (acmStreamOpen(&stream.Handle, static_cast<HACMDRIVER>(driver), Record(from), Record(to), nullptr, 0, 0,
                      ACM_STREAMOPENF_NONREALTIME) != 0) {
        stream.Handle = nullptr;
        return crNoCodec;
    }
    DWORD outSize = 0;
    if (acmStreamSize(stream.Handle, BlockSize, &outSize, ACM_STREAMSIZEF_SOURCE) != 0 || outSize == 0) return crNoSize;
    std::vector<uint8_t> in(BlockSize), out(outSize);
    ACMSTREAMHEADER& header = stream.Header;
    header.cbStruct = sizeof header;
    header.pbSrc = in.data();
    header.cbSrcLength = BlockSize;
    header.dwSrcUser = BlockSize;
    header.pbDst = out.data();
    header.cbDstLength = outSize;
    if (acmStreamPrepareHeader(stream.Handle, &header, 0) != 0) return crNoHeader;
    stream.Prepared = true;

    if (sample && TakesLoopHints(to->Tag) && from->SamplesPerSec == uint32_t(Round64(sample->SampleRate)))
        for (TLoopHint& hint : MakeLoopHints(*sample, int(source.Size() / from->BlockAlign))) {
            hint.Stream = uint64_t(uintptr_t(stream.Handle));
            acmStreamMessage(stream.Handle, 0x4001, LPARAM(&hint), 0);
        }

    // A codec takes whole blocks of its own size, so what it left over comes again. At the end it is asked until
    // nothing more comes. Silence fills the last block of an encoder up.
    const size_t unit = size_t(std::max(FramesPerBlock(to), 1)) * from->BlockAlign;
    const size_t total = PlainKind(from) == TPlain::None ? source.Size() : (source.Size() + unit - 1) / unit * unit;
    size_t done = 0, produced = 0;
    for (DWORD flags = ACM_STREAMCONVERTF_START;; flags = 0) {
        const size_t left = total - done;
        const bool last = left <= BlockSize;
        header.cbSrcLength = DWORD(std::min<size_t>(left, BlockSize));
        const size_t at = std::min(done, source.Size());
        const size_t there = std::min<size_t>(header.cbSrcLength, source.Size() - at);
        source.Read(at, in.data(), there);
        std::fill_n(in.begin() + ptrdiff_t(there), header.cbSrcLength - there, uint8_t(0));
        header.cbSrcLengthUsed = header.cbDstLengthUsed = 0;
        flags |= last ? ACM_STREAMCONVERTF_END : ACM_STREAMCONVERTF_BLOCKALIGN;
        if (acmStreamConvert(stream.Handle, &header, flags) != 0)
            return left == 0 ? crOk : crFailed;  // some codecs refuse to be asked for more
        const DWORD used = std::min(header.cbSrcLengthUsed, header.cbSrcLength);
        const DWORD made = std::min(header.cbDstLengthUsed, outSize);
        if (produced + made > size_t(MaxSampleBytes)) return crTooLong;
        if (!dest.Resize(produced + made)) return crNoMemory;
        if (made) std::memcpy(dest.Get() + produced, out.data(), made);
        produced += made;
        done += used;
        ReportProgress(nullptr, int(done), int(source.Size()));
        if (made == 0 && (used == 0 || last)) return crOk;
    }
}

// ---- All formats

TLoadResult LoadResultOf(int converted) {
    return converted == crOk         ? lrOk
           : converted == crNoMemory ? lrNoMemory
           : converted == crTooLong  ? lrTooLong
                                     : lrUnreadable;
}

int ConvertWAVData(const TByteSource& source, TFrameBuffer& dest, const TWaveFormat& sourceFormat,
                   const TWaveFormat& destFormat, const TWAVSample* sample, void* driver) {
    dest.Free();
    if (source.Size() == 0) return crOk;
    const TOutsideCall guard;
    const auto finish = [&](int result) {
        if (result != crOk) dest.Free();
        return result;
    };
    const TPlain from = PlainKind(sourceFormat), to = PlainKind(destFormat);
    if (from != TPlain::None && (to == TPlain::Int16 || to == TPlain::Float32) &&
        sourceFormat->SamplesPerSec == destFormat->SamplesPerSec)
        return finish(ConvertPlain(source, dest, sourceFormat, from, destFormat->Channels, to == TPlain::Float32));

    if (FramesPerBlock(sourceFormat) < 0 || FramesPerBlock(destFormat) < 0) return crNoCodec;
    try {
        const int direct = ConvertWithCodec(source, dest, sourceFormat, destFormat, sample, driver);
        if (direct == crOk) return crOk;
        // Perhaps in two steps, through the PCM format that suits the codec.
        const TWaveFormat& coded = to != TPlain::None && from == TPlain::None ? sourceFormat : destFormat;
        TWaveFormat between = TWaveFormat::Uncompressed(WaveTagPCM, 0, 0, 0);
        if (acmFormatSuggest(static_cast<HACMDRIVER>(driver), Record(coded), Record(between), sizeof(TWaveFormatRecord),
                             ACM_FORMATSUGGESTF_WFORMATTAG) != 0)
            return finish(direct);
        if (between == sourceFormat || between == destFormat) return finish(direct);
        TFrameBuffer pcm;
        int result = ConvertWithCodec(source, pcm, sourceFormat, between, sample, driver);
        if (result != crOk) return finish(result);
        const std::span<const uint8_t> bytes(pcm.Get(), pcm.Size());
        if (PlainKind(between) != TPlain::None && to != TPlain::None &&
            between->SamplesPerSec == destFormat->SamplesPerSec)
            return ConvertWAVData(bytes, dest, between, destFormat);
        return finish(ConvertWithCodec(bytes, dest, between, destFormat, sample, driver));
    } catch (const EOutOfMemory&) {
        return finish(crNoMemory);
    }
}

// ---- Hints for encoders

std::vector<TLoopHint> MakeLoopHints(const TWAVSample& sample, int frameCount) {
    struct TZone {
        int64_t First, Last, CoreFirst, CoreLast;  // Last is behind the zone
    };
    std::vector<TZone> zones;
    const auto add = [&](int64_t at, int margin, int extra) {
        TZone zone{at - margin, at + margin + extra, at, at + extra};
        if (zone.First <= 0) zone.First = zone.CoreFirst = 0;
        if (zone.Last > frameCount) zone.Last = zone.CoreLast = frameCount;
        if (zone.First < zone.Last) zones.push_back(zone);
    };
    const auto addRegion = [&](const TWAVRegion& region, int margin, int extra) {
        add(region.SampleStart, margin, extra);
        if (!region.IsMarker()) add(int64_t(region.SampleEnd) - extra, margin, extra);
    };
    if (sample.HasLoop()) addRegion(sample.Loop, Round(sample.SampleRate * 0.015), Round(sample.SampleRate * 0.05));
    for (const TWAVRegion& region : sample.Regions) addRegion(region, Round(sample.SampleRate * 0.005), 0);

    std::sort(zones.begin(), zones.end(), [](const TZone& a, const TZone& b) { return a.First < b.First; });
    std::vector<TLoopHint> hints;
    for (size_t i = 0; i < zones.size();) {
        TZone merged = zones[i];
        for (++i; i < zones.size() && zones[i].First < merged.Last; ++i) {
            merged.Last = std::max(merged.Last, zones[i].Last);
            merged.CoreFirst = std::min(merged.CoreFirst, zones[i].CoreFirst);
            merged.CoreLast = std::max(merged.CoreLast, zones[i].CoreLast);
        }
        TLoopHint hint;
        hint.First = int(merged.First);
        hint.Length = int(merged.Last - merged.First);
        hint.Before = int(merged.CoreFirst - merged.First);
        hint.After = int(merged.Last - merged.CoreLast);
        hints.push_back(hint);
    }
    return hints;
}
