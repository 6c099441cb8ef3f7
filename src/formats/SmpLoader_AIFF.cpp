#include "formats/SmpLoader_AIFF.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "formats/ByteReader.h"

namespace {

struct TCommon {
    int Channels = 0;
    uint32_t Frames = 0;
    int Bits = 0;
    double Rate = 0;
    std::string Compression;
};

struct TInstrument {
    int8_t BaseNote, Detune, LowNote, HighNote, LowVelocity, HighVelocity;
    uint16_t LoopMode, LoopBegin, LoopEnd;  // the latter two are ids of markers
};

struct TMarker {
    int Id;
    int Position;
    std::string Name;
};

struct TAppleLoop {
    uint32_t Beats;
    uint16_t LoopType;
};
constexpr uint16_t OneShot = 2;

// What the chunks of a file say, before a sample is made of it.
struct TAIFFFile {
    std::optional<TCommon> Common;
    std::optional<TInstrument> Instrument;
    std::optional<TAppleLoop> AppleLoop;
    std::vector<TMarker> Markers;
    std::vector<int> Transients;
    bool HasTransients = false;
    std::span<const uint8_t> Sound;
    std::string Name;
};

int ReadPosition(TByteReader& reader) {
    return int(std::min<uint32_t>(reader.Big<uint32_t>(), INT32_MAX));
}

double ReadExtended(TByteReader& reader) {  // an 80-bit floating-point number
    const auto exponent = reader.Big<uint16_t>();
    const auto mantissa = reader.Big<uint64_t>();
    const double value = std::ldexp(double(mantissa), (exponent & 0x7FFF) - 16383 - 63);
    return exponent & 0x8000 ? -value : value;
}

// False when a name runs past the end of the file.
bool ReadMarkers(TByteReader chunk, size_t leftInFile, std::vector<TMarker>& markers) {
    for (int count = chunk.Big<uint16_t>(); count > 0 && chunk.Left() > 0; --count) {
        TMarker marker;
        marker.Id = chunk.Big<uint16_t>();
        marker.Position = ReadPosition(chunk);
        const size_t length = chunk.Big<uint8_t>();
        if (chunk.Position() + length > leftInFile) return false;
        marker.Name = chunk.Text(length);
        if (length % 2 == 0) chunk.Skip(1);
        markers.push_back(std::move(marker));
    }
    return true;
}

void ReadTransients(TByteReader chunk, std::vector<int>& positions) {
    chunk.Skip(74);
    for (int count = chunk.Big<uint16_t>(); count > 0 && chunk.Left() > 0; --count) {
        TByteReader transient(chunk.Take(24));
        transient.Skip(2);
        positions.push_back(ReadPosition(transient));
    }
}

TLoadResult ReadChunks(std::span<const uint8_t> bytes, TAIFFFile& out) {
    TByteReader file(bytes);
    if (file.Text(4) != "FORM") return lrOtherFormat;
    file.Skip(4);
    const std::string type = file.Text(4);
    if (type != "AIFF" && type != "AIFC") return lrOtherFormat;

    while (file.Left() >= 8) {
        const std::string id = file.Text(4);
        const size_t size = file.Big<uint32_t>(), left = file.Left();
        // A sound chunk that was cut short can't be trusted; other chunks give what there is of them.
        if (size > left && (id == "SSND" || !out.Sound.empty())) break;
        TByteReader chunk(file.Take(size));
        if (size & 1) file.Skip(1);

        if (id == "COMM") {
            TCommon& common = out.Common.emplace();
            common.Channels = chunk.Big<int16_t>();
            common.Frames = chunk.Big<uint32_t>();
            common.Bits = chunk.Big<int16_t>();
            common.Rate = ReadExtended(chunk);
            common.Compression = chunk.Text(4);
        } else if (id == "SSND" && out.Sound.empty()) {
            const size_t offset = chunk.Big<uint32_t>();
            chunk.Skip(4);
            chunk.Skip(offset);
            out.Sound = chunk.Take(chunk.Left());
        } else if (id == "NAME") {
            out.Name = chunk.Text(size);
        } else if (id == "INST" && chunk.Left() >= 14) {
            TInstrument& instrument = out.Instrument.emplace();
            for (int8_t* field : {&instrument.BaseNote, &instrument.Detune, &instrument.LowNote, &instrument.HighNote,
                                  &instrument.LowVelocity, &instrument.HighVelocity})
                *field = chunk.Big<int8_t>();
            chunk.Skip(2);
            instrument.LoopMode = chunk.Big<uint16_t>();
            instrument.LoopBegin = chunk.Big<uint16_t>();
            instrument.LoopEnd = chunk.Big<uint16_t>();
        } else if (id == "MARK") {
            if (!ReadMarkers(chunk, left, out.Markers)) return lrOtherFormat;
        } else if (id == "basc" && chunk.Left() >= 18) {
            TAppleLoop& loop = out.AppleLoop.emplace();
            chunk.Skip(4);
            loop.Beats = chunk.Big<uint32_t>();
            chunk.Skip(8);
            loop.LoopType = chunk.Big<uint16_t>();
        } else if (id == "trns") {
            out.HasTransients = true;
            ReadTransients(chunk, out.Transients);
        }
    }

    if (!out.Common || !std::isfinite(out.Common->Rate) || out.Common->Rate < 1 || out.Common->Rate > INT32_MAX)
        return lrOtherFormat;
    const TCommon& common = *out.Common;
    if (type == "AIFC" && common.Compression != "sowt") return lrUnreadable;
    if (common.Frames == 0) return lrNoFrames;
    if (common.Channels > 2) return lrManyChannels;
    if (common.Channels < 1 || common.Bits < 1 || common.Bits > 32) return lrUnreadable;
    return lrOk;
}

// ---- Sound data

// Integers of 1 to 4 bytes, moved to the top of a 32-bit one.
template <int Size, bool Little>
int32_t TopAligned(const uint8_t* at) {
    uint32_t value = 0;
    for (int i = 0; i < Size; ++i) value |= uint32_t(at[i]) << (Little ? 32 - 8 * (Size - i) : 24 - 8 * i);
    return int32_t(value);
}

template <int Size, bool Little>
void Convert(const uint8_t* source, TWAVSample& sample) {
    const int64_t count = int64_t(sample.Length) * sample.Channels;
    if constexpr (Size == 2) {
        int16_t* out = sample.Int16Ptr();
        for (int64_t i = 0; i < count; ++i) out[i] = int16_t(TopAligned<2, Little>(source + 2 * i) >> 16);
    } else {
        float* out = sample.FloatPtr();
        for (int64_t i = 0; i < count; ++i)
            out[i] = Size == 1 ? float(int8_t(source[i])) / 127.0f
                               : float(TopAligned<Size, Little>(source + Size * i)) * (1.0f / 2147483648.0f);
    }
}

template <bool Little>
void ConvertSound(const uint8_t* source, int size, TWAVSample& sample) {
    if (size == 1) Convert<1, Little>(source, sample);
    if (size == 2) Convert<2, Little>(source, sample);
    if (size == 3) Convert<3, Little>(source, sample);
    if (size == 4) Convert<4, Little>(source, sample);
}

// ---- Loop and regions

void AddLoopAndRegions(const TAIFFFile& file, TWAVSample& sample) {
    const auto& instrument = file.Instrument;
    const bool looped = instrument && instrument->LoopMode != 0;
    if (instrument) sample.LoopEnabled = looped;
    if (looped) {
        const auto position = [&](int id, int missing) {
            const auto marker =
                std::find_if(file.Markers.begin(), file.Markers.end(), [id](const TMarker& m) { return m.Id == id; });
            return marker == file.Markers.end() ? missing : marker->Position;
        };
        sample.SetLoop(position(instrument->LoopBegin, 0), position(instrument->LoopEnd, sample.Length));
    }
    if (sample.ImportRegions) {
        const auto add = [&](const std::string& name, int start) {
            TWAVRegion region;
            region.Name = name;
            region.SampleStart = start;
            sample.Regions.push_back(std::move(region));
        };
        for (const TMarker& marker : file.Markers) {
            const bool ofLoop =
                looped && marker.Id <= 255 && (marker.Id == instrument->LoopBegin || marker.Id == instrument->LoopEnd);
            if (!ofLoop) add(marker.Name, marker.Position);
        }
        if (sample.ImportSlices)
            for (const int position : file.Transients) add({}, position);
    }
    constexpr int OnlyLoop = 1;
    sample.ValidateRegions(false, true, sample.ImportRegions ? AllRegionKinds : OnlyLoop);
}

}  // namespace

static TLoadResult Load(std::span<const uint8_t> bytes, TWAVSample& sample) {
    TAIFFFile file;
    const TLoadResult result = ReadChunks(bytes, file);
    if (file.HasTransients) sample.Flags |= wfSliceChunkRead;
    sample.Title = AnsiToString(file.Name);
    if (result != lrOk) return result;

    const TCommon& common = *file.Common;
    const int size = (common.Bits + 7) / 8;
    const uint64_t there = file.Sound.size() / size_t(size * common.Channels);
    if (there == 0) return lrNoFrames;
    sample.SetFormat(common.Channels, size == 2 ? sfInt16 : sfFloat32);
    sample.SetSampleRate(double(Round64(common.Rate)), 0);
    const auto length = int64_t(std::min<uint64_t>(common.Frames, there));
    if (length > MaxSampleBytes >> sample.FrameShift) return lrTooLong;
    if (!sample.Allocate(length, false)) return lrNoMemory;
    if (common.Compression == "sowt")
        ConvertSound<true>(file.Sound.data(), size, sample);
    else
        ConvertSound<false>(file.Sound.data(), size, sample);

    if (file.Instrument) {
        const auto take = [](int8_t value, int& field) { field = std::max<int>(value, 0); };  // of 0..127
        take(file.Instrument->BaseNote, sample.RootNote);
        take(file.Instrument->LowNote, sample.LowestKey);
        take(file.Instrument->HighNote, sample.HighestKey);
        take(file.Instrument->LowVelocity, sample.LowestVelocity);
        take(file.Instrument->HighVelocity, sample.HighestVelocity);
        sample.FineTune = file.Instrument->Detune;
    }
    if (file.AppleLoop) {
        sample.SetNumBeats(file.AppleLoop->Beats);
        sample.NoStoredTempo = false;
        sample.IsLoop = file.AppleLoop->LoopType != OneShot;
    }
    AddLoopAndRegions(file, sample);
    return lrOk;
}

TLoadResult LoadAIFFFile(const String& fileName, TWAVSample& sample) {
    return RunLoader(sample, [&] {
        const TLoadResult result = Load(ReadFileBytes(fileName), sample);
        if (result == lrOk) sample.FileName = fileName;
        return result;
    });
}

TLoadResult LoadAIFFBytes(std::span<const uint8_t> bytes, TWAVSample& sample) {
    return RunLoader(sample, [&] { return Load(bytes, sample); });
}
