// What the chunks of WAV files mean for a sample.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <set>

#include "formats/MPEGFrames.h"
#include "formats/WAVChunks.h"
#include "formats/WAVCodecs.h"
#include "formats/WAVFiles.h"

static std::string TextOf(std::span<const uint8_t> bytes) {
    return {bytes.begin(), std::find(bytes.begin(), bytes.end(), 0)};
}

void TParseWAV::ReadChunk(uint32_t id, TBytes chunk) {
    if (ListType != 0) {
        if (id == ChunkId("labl")) ReadLabel(chunk, id, &TWAVRegion::Name);
        if (id == ChunkId("note")) ReadLabel(chunk, id, &TWAVRegion::Info);
        if (id == ChunkId("ltxt")) ReadRegionText(chunk);
        if (id != ChunkId("INAM") && id != ChunkId("ICMT")) return;
        const std::string text = TextOf(chunk);
        (id == ChunkId("INAM") ? Sample.Title : Sample.Comment) = IsValidUtf8(text) ? Utf8ToString(text) : String();
        return;
    }
    if (id == ChunkId("fmt ") && !FormatFound && !DataPreloaded) {
        Format = TWaveFormat(chunk.data(), chunk.size());
        FormatFound = true;
    }
    if (id == ChunkId("fact") && chunk.size() >= 4) CountedFrames = At<uint32_t>(chunk, 0);
    if (id == ChunkId("smpl")) ReadSampler(chunk);
    if (id == ChunkId("inst")) ReadInstrument(chunk);
    if (id == ChunkId("acid")) ReadAcid(chunk);
    if (id == ChunkId("cue ")) ReadCues(chunk);
    if (id == ChunkId("tlst")) ReadTriggers(chunk);
    if (id == ChunkId("strc")) ReadSlices(chunk);
}

// ---- Audio

void TParseWAV::ReadData(const TByteSource& chunk) {
    DataFound = true;
    DataResult = lrUnreadable;
    Sample.FreeData(true);
    if (Format->Tag == WaveTagMP3) {
        // Many files don't give the bitrate, by which codecs divide. The stream itself does.
        const std::vector<uint8_t> bytes = chunk.ReadAll();
        std::optional<TWaveFormat> stream = FindFirstMPEGFrame(bytes);
        if (!stream) stream = GetMPEGWaveFormat(bytes);
        if (!stream) return;
        Format = *stream;
    }
    const int fileChannels = Format->Channels;
    if (fileChannels == 0 || Format->BlockAlign == 0 || Format->SamplesPerSec == 0 ||
        Format->SamplesPerSec > uint32_t(MaxSampleRate))
        return;
    Format->SamplesPerSec = std::max(Format->SamplesPerSec, uint32_t(MinSampleRate));

    const auto allowed = [](uint8_t set, int n) { return n < 8 && (set >> n & 1); };
    const int channels = allowed(AllowedSampleChannels, fileChannels) ? fileChannels
                         : allowed(AllowedSampleChannels, 2)          ? 2
                                                                      : 1;
    // What would be too long as floats still fits in 16 bits.
    const int64_t floatSize = int64_t(chunk.Size() / Format->BlockAlign) * channels * 4;
    const bool toFloat =
        !allowed(AllowedSampleFormats, sfInt16) ||
        (allowed(AllowedSampleFormats, sfFloat32) && HasMoreThan16Bit(Format) && floatSize <= MaxSampleBytes);
    Sample.SetFormat(channels, toFloat ? sfFloat32 : sfInt16);
    Sample.SetSampleRate(Format->SamplesPerSec, 0);

    const TWaveFormat wanted = Sample.GetWaveFormat();
    if (Format.EffectiveTag() == wanted->Tag && Format->BitsPerSample == wanted->BitsPerSample &&
        Format->BlockAlign == wanted->BlockAlign) {
        Sample.Flags |= wfStoredAsIs;
        if (LeaveDataInFile(chunk)) return;
    }
    TFrameBuffer frames;
    DataResult = LoadResultOf(ConvertWAVData(chunk, frames, Format, wanted));
    if (DataResult != lrOk) return;
    int length = int(frames.Size() >> Sample.FrameShift);
    // MPEG decoders add silence in front, so there the count doesn't tell where the end is.
    const bool isBlocks =
        Format.EffectiveTag() != wanted->Tag && Format->Tag != WaveTagMP3 && Format->BitsPerSample <= 4;
    if (isBlocks && CountedFrames > 0) length = int(std::min<uint32_t>(CountedFrames, uint32_t(length)));
    if (frames.Resize(size_t(length) << Sample.FrameShift))
        Sample.AttachData(std::move(frames), length);
    else
        DataResult = lrNoMemory;
}

// Leaves long audio in its file. Only what lies there as it would in memory can stay.
bool TParseWAV::LeaveDataInFile(const TByteSource& chunk) {
    const int64_t length = int64_t(chunk.Size()) >> Sample.FrameShift;
    if (LeaveLongFiles && Sample.FramesToMs(double(length)) >= 30000) Sample.LeaveInFile = true;
    const auto offset = int64_t(chunk.Start());
    if (!Sample.LeaveInFile || FileName.empty() || length == 0 || offset % Sample.BytesPerSample() != 0) return false;
    Sample.SourceFile = std::make_shared<TSourceFile>(FileName);
    Sample.DataOffset = offset;
    Sample.Length = int(length);
    DataResult = lrOk;
    return true;
}

// ---- Pitch, loop and tempo

// What was typed is the shortest number that is stored so: 133.7, not 133.699997.
static double AsTyped(float value) {
    char text[64];
    const char* const end = std::to_chars(text, text + sizeof text, value).ptr;
    double result = value;
    std::from_chars(text, end, result);
    return result;
}

void TParseWAV::ReadSampler(TBytes chunk) {
    if (chunk.size() < 36) return;
    if (At<int32_t>(chunk, 28) > 0 && chunk.size() >= 52 && At<int32_t>(chunk, 48) >= At<int32_t>(chunk, 44)) {
        Sample.SetLoop(At<int32_t>(chunk, 44), At<int32_t>(chunk, 48));
        Sample.Loop.CueId = At<int32_t>(chunk, 36);
        if (ImportPitchData) Sample.PingPongLoop = At<int32_t>(chunk, 40) == 1;
    }
    if (!ImportPitchData) return;
    const int32_t note = At<int32_t>(chunk, 12);
    Sample.RootNote = note >= 0 && note <= 127 ? note : 60;
    Sample.FineTune = std::nearbyint(At<uint32_t>(chunk, 16) / 4294967296.0 * 1e8) / 1e6;
}

void TParseWAV::ReadInstrument(TBytes chunk) {
    if (chunk.size() < 7) return;
    if (Sample.FineTune == 0) {
        Sample.FineTune = int8_t(chunk[1]);
        Sample.RootNote = std::min<int>(chunk[0], 127);
    }
    Sample.LowestKey = std::min<int>(chunk[3], 127);
    Sample.HighestKey = std::min<int>(chunk[4], 127);
    Sample.LowestVelocity = std::min<int>(chunk[5], 127);
    Sample.HighestVelocity = std::min<int>(chunk[6], 127);
}

void TParseWAV::ReadAcid(TBytes chunk) {
    if (chunk.size() < 24 || Sample.Tempo != 0) return;
    const uint32_t flags = At<uint32_t>(chunk, 0);
    const float tempo = At<float>(chunk, 20);
    if (!(flags & (0x01 | 0x04 | 0x10)))
        Sample.SetNumBeats(At<int32_t>(chunk, 12));
    else if (std::isfinite(tempo))
        Sample.Tempo = AsTyped(tempo);
    Sample.IsLoop = !(flags & 0x01) && ImportLoopFlag;
}

// ---- Regions

void TParseWAV::ReadCues(TBytes chunk) {
    constexpr size_t EntrySize = 24;
    if (chunk.size() < 4) return;
    Sample.Flags |= wfFileRegions;
    if (!Sample.ImportRegions) return;
    const size_t count = std::min<size_t>(At<uint32_t>(chunk, 0), (chunk.size() - 4) / EntrySize);
    Sample.Regions.assign(count, {});
    RegionsByCue.clear();
    Slices.clear();  // the later chunk counts
    for (size_t i = 0; i < count; ++i) {
        TWAVRegion& region = Sample.Regions[i];
        region.CueId = At<int32_t>(chunk, 4 + i * EntrySize);
        region.SampleStart = At<int32_t>(chunk, 8 + i * EntrySize);
        RegionsByCue[region.CueId].push_back(i);
    }
}

TWAVRegion* TParseWAV::RegionOfCue(int cueId, size_t occurrence) {
    const auto found = RegionsByCue.find(cueId);
    if (found == RegionsByCue.end()) return nullptr;
    return &Sample.Regions[found->second[std::min(occurrence, found->second.size() - 1)]];
}

TWAVRegion* TParseWAV::NextRegionOfCue(int cueId, uint32_t chunkId) {
    return RegionOfCue(cueId, TextsOfCue[{cueId, chunkId}]++);
}

void TParseWAV::ReadLabel(TBytes chunk, uint32_t id, AnsiString TWAVRegion::*text) {
    if (chunk.size() < 4) return;
    const int cueId = At<int32_t>(chunk, 0);
    const AnsiString label = TextOf(chunk.subspan(4));
    if (Sample.Loop.CueId == cueId) Sample.Loop.*text = label;
    if (TWAVRegion* region = NextRegionOfCue(cueId, id)) region->*text = label;
}

void TParseWAV::ReadRegionText(TBytes chunk) {
    if (chunk.size() < 12) return;
    TWAVRegion* region = NextRegionOfCue(At<int32_t>(chunk, 0), ChunkId("ltxt"));
    if (!region) return;
    const int64_t length = At<int32_t>(chunk, 4);
    if (length > 0) region->SampleEnd = int(std::min<int64_t>(region->SampleStart + length - 1, MarkerEnd - 1));
    const auto purpose = std::find(std::begin(RegionPurposes), std::end(RegionPurposes), At<uint32_t>(chunk, 8));
    region->Kind =
        purpose == std::end(RegionPurposes) ? uint8_t(rkBeat) : uint8_t(purpose - std::begin(RegionPurposes));
}

void TParseWAV::ReadTriggers(TBytes chunk) {
    constexpr size_t EntrySize = 24;
    constexpr uint8_t NoteOn = 144;
    if (chunk.size() < 4) return;
    uint32_t count = At<uint32_t>(chunk, 0);
    for (size_t at = 4; count > 0 && at + EntrySize <= chunk.size(); --count) {
        const TBytes entry = chunk.subspan(at, EntrySize);
        if (At<uint32_t>(entry, 0) == ChunkId("cue ") && At<int32_t>(entry, 8) == 1 && entry[14] == NoteOn &&
            At<int32_t>(entry, 16) == 0)
            if (TWAVRegion* region = RegionOfCue(int(At<uint32_t>(entry, 4) + 1)))
                region->KeyNum = std::min<int>(entry[13], 127);
        at += EntrySize + At<uint32_t>(entry, 20);
    }
}

void TParseWAV::ReadSlices(TBytes chunk) {
    constexpr size_t HeaderSize = 28;
    Sample.Flags |= wfSliceChunkRead;
    if (Sample.ImportSlices && chunk.size() >= HeaderSize) Slices.assign(chunk.begin(), chunk.end());
}

// Slices become markers, at least 10 ms apart.
void TParseWAV::AddSlices() {
    constexpr size_t EntrySize = 24;
    const TBytes chunk = Slices;
    const int spacing = std::max(1, Round(Sample.SampleRate * 0.01));
    std::set<int> positions;
    const auto add = [&](int64_t position) {
        if (position < 0 || position >= Sample.Length) return;
        const auto next = positions.lower_bound(int(std::max<int64_t>(0, position - spacing + 1)));
        if (next == positions.end() || *next >= position + spacing) positions.insert(int(position));
    };

    const uint32_t level = At<uint32_t>(chunk, 20);
    constexpr float thresholds[] = {100000, 100, 50, 25, 12, 6, 3, 2.5f};
    const float threshold = level < std::size(thresholds) ? thresholds[level] : 2.1f - float(int32_t(level)) / 100;
    const size_t first = At<uint32_t>(chunk, 0);
    const size_t count =
        first <= chunk.size() ? std::min<size_t>(At<uint32_t>(chunk, 4), (chunk.size() - first) / EntrySize) : 0;
    const auto entryAt = [&](size_t i) { return chunk.subspan(first + i * EntrySize, EntrySize); };
    for (size_t i = 0; i < count; ++i)
        if (At<uint32_t>(entryAt(i), 0) == 0) add(At<int32_t>(entryAt(i), 4));
    for (size_t i = 0; i < count; ++i)
        if (At<uint32_t>(entryAt(i), 0) == 2 && At<float>(entryAt(i), 20) > threshold) add(At<int32_t>(entryAt(i), 4));

    if (Sample.Tempo <= 0) Sample.ResolveTempo();
    const int32_t shift = At<int32_t>(chunk, 24);
    if (Sample.Tempo > 0 && shift >= 0 && shift < 16) {
        const double step = Sample.SampleRate * 60 / Sample.Tempo * 4 / (1 << shift);
        if (step >= spacing)
            for (int k = 0; k * step < Sample.Length; ++k) add(Sample.SnapToZeroCrossing(Round(k * step)));
    }
    Sample.Regions.clear();
    for (const int position : positions) {
        Sample.Regions.emplace_back();
        Sample.Regions.back().SampleStart = position;
    }
}
