#include <emmintrin.h>
#include <windows.h>

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/ClipboardTools.h"
#include "core/FileTools.h"
#include "dsp/SoundProcs.h"
#include "formats/WAVChunks.h"
#include "formats/WAVFiles.h"

namespace {

// Chunks that grow in memory. Each is padded so that the next one lies at an even distance from the image's beginning.
class TChunkBuffer {
public:
    explicit TChunkBuffer(int64_t distance) : Distance(distance) {}

    template <class... Values>
    void Put(const Values&... values) {
        (PutBytes(&values, sizeof values), ...);
    }
    void PutBytes(const void* data, size_t size) {
        const auto* bytes = static_cast<const uint8_t*>(data);
        Bytes.insert(Bytes.end(), bytes, bytes + size);
    }
    void Chunk(uint32_t id, auto&& content) {
        Put(id, uint32_t(0));
        const size_t begin = Bytes.size();
        content();
        const uint32_t size = uint32_t(Bytes.size() - begin);
        std::memcpy(&Bytes[begin - sizeof size], &size, sizeof size);
        Pad();
    }
    void Text(uint32_t id, std::string_view text) {
        if (text.empty()) return;
        Chunk(id, [&] { PutText(text); });
    }
    void CueText(uint32_t id, int cueId, std::string_view text) {
        if (text.empty()) return;
        Chunk(id, [&] {
            Put(cueId);
            PutText(text);
        });
    }
    void Pad() {
        if ((Distance + int64_t(Bytes.size())) % 2) Bytes.push_back(0);
    }

    std::vector<uint8_t> Bytes;

private:
    void PutText(std::string_view text) {
        PutBytes(text.data(), text.size());
        Put(char(0));
    }
    const int64_t Distance;  // of the first byte from the image's beginning
};

}  // namespace

// ---- Audio

// The byte behind the last value is written too.
static void PackInt24(const float* values, uint8_t* out, int count) {
    const __m128 scale = _mm_set1_ps(8388608), least = _mm_set1_ps(-8388608), most = _mm_set1_ps(8388607);
    for (int i = 0; i < count; i += 4) {
        const int rest = std::min(4, count - i);
        alignas(16) float four[4] = {};
        std::copy_n(values + i, rest, four);
        const __m128 scaled = _mm_mul_ps(_mm_load_ps(four), scale);
        alignas(16) int32_t whole[4];
        _mm_store_si128(reinterpret_cast<__m128i*>(whole),
                        _mm_cvtps_epi32(_mm_min_ps(_mm_max_ps(scaled, least), most)));
        for (int k = 0; k < rest; ++k, out += 3) std::memcpy(out, &whole[k], 4);
    }
}

static void Write24Bit(const TWAVSample& sample, TStream& stream, const TWrittenRange& range) {
    constexpr int Block = 65536;
    const int channels = sample.Channels;
    std::vector<float> floats(sample.Format == sfInt16 ? size_t(Block * channels) : 0);
    std::vector<float> mended;
    std::vector<uint8_t> packed(size_t(Block * channels * 3) + 1);
    TWAVMapView view;
    for (int first = range.First; first <= range.Last; first += Block) {
        const int count = std::min(Block, range.Last - first + 1);
        const uint8_t* frames = view.GetFramesToWrite(sample, first, first + count - 1, mended);
        if (!frames) throw EStreamError(L"The audio can't be read");
        const auto* values = reinterpret_cast<const float*>(frames);
        if (sample.Format == sfInt16) {
            Int16ToFloatBlock(reinterpret_cast<const int16_t*>(frames), floats.data(), count * channels, 1.0f / 32767);
            values = floats.data();
        }
        PackInt24(values, packed.data(), count * channels);
        stream.WriteBuffer(packed.data(), size_t(count) * size_t(channels * 3));
    }
}

// ---- Metadata

static void PutSampler(TChunkBuffer& out, TWAVSample& sample, const TWrittenRange& range, int flags) {
    constexpr int LoopCueId = 131072;
    const TWAVRegion& loop = sample.Loop;
    const bool withLoop =
        !(flags & wwNoLoop) && sample.HasLoop() && range.Contains(loop.SampleStart) && range.Contains(loop.SampleEnd);
    sample.Loop.CueId = withLoop ? LoopCueId : -1;

    // The pitch is a note and the part of a semitone above it.
    const int semitones = int(std::floor(sample.FineTune / 100));
    const double fraction = (sample.FineTune - 100.0 * semitones) * 42949672.96;
    out.Chunk(ChunkId("smpl"), [&] {
        out.Put(0, 0, int(Round64(1e9 / range.Rate)), std::clamp(sample.RootNote + semitones, 0, 127));
        out.Put(uint32_t(std::min<int64_t>(Round64(fraction), 0xFFFFFFFF)), 0, 0, int(withLoop), 0);
        if (withLoop) out.Put(LoopCueId, 0, loop.SampleStart - range.First, loop.SampleEnd - range.First, 0, 0);
    });
}

static void PutInstrument(TChunkBuffer& out, const TWAVSample& sample) {
    const int semitones = Round(sample.FineTune / 100);
    const int cents = std::clamp(Round(sample.FineTune - 100.0 * semitones), -50, 50);
    out.Chunk(ChunkId("inst"), [&] {
        out.Put(uint8_t(std::clamp(sample.RootNote + semitones, 0, 127)), int8_t(cents), uint8_t(0));
        out.Put(uint8_t(sample.LowestKey), uint8_t(sample.HighestKey));
        out.Put(uint8_t(sample.LowestVelocity), uint8_t(sample.HighestVelocity));
    });
}

static void PutAcid(TChunkBuffer& out, const TWAVSample& sample, const TWrittenRange& range) {
    constexpr int OneShot = 1, Stretch = 4;
    const double beatsPerFrame = (sample.Tempo > 0 ? sample.Tempo : 120) / (range.Rate * 60);
    const int beats = Round(range.Count() * beatsPerFrame);
    int flags = sample.IsLoop ? 0 : OneShot;
    // A whole number of beats says all there is to say about the tempo; otherwise readers must take the tempo itself.
    if (!sample.NoStoredTempo && std::abs(Round64(beats / beatsPerFrame) - range.Count()) > 2) flags |= Stretch;
    out.Chunk(ChunkId("acid"), [&] {
        out.Put(flags, int16_t(60), int16_t(128), 0, beats, int16_t(4), int16_t(4));
        out.Put(sample.NoStoredTempo ? 0.0f : float(sample.Tempo));
    });
}

static void PutSlices(TChunkBuffer& out, const std::vector<TWAVRegion*>& written, const TWrittenRange& range) {
    constexpr int HeaderSize = 28;
    out.Chunk(ChunkId("strc"), [&] {
        out.Put(HeaderSize, int(written.size()) + 1, 0, 0, 1, 10, 0);
        out.Put(2, int64_t(0), 0, int64_t(0));
        for (const TWAVRegion* region : written) out.Put(0, int64_t(region->SampleStart - range.First), 0, int64_t(0));
    });
}

static void PutCues(TChunkBuffer& out, const std::vector<TWAVRegion*>& written, const TWrittenRange& range) {
    out.Chunk(ChunkId("cue "), [&] {
        out.Put(int(written.size()));
        for (const TWAVRegion* region : written) {
            const int position = region->SampleStart - range.First;
            out.Put(region->CueId, position, ChunkId("data"), 0, 0, position);
        }
    });
}

static void PutLabels(TChunkBuffer& out, const TWAVSample& sample, const std::vector<TWAVRegion*>& written,
                      const TWrittenRange& range) {
    const auto putTexts = [&](const TWAVRegion& region) {
        out.CueText(ChunkId("labl"), region.CueId, region.Name);
        out.CueText(ChunkId("note"), region.CueId, region.Info);
    };
    out.Chunk(ChunkId("LIST"), [&] {
        out.Put(ChunkId("adtl"));
        if (sample.Loop.CueId >= 0) putTexts(sample.Loop);
        for (const TWAVRegion* region : written) {
            putTexts(*region);
            if (region->IsMarker() && region->Kind == rkBeat) continue;  // what a cue point is without more
            const int length =
                region->IsMarker() ? 0 : std::min(region->SampleEnd, range.Last) - region->SampleStart + 1;
            const uint32_t purpose = RegionPurposes[std::min<int>(region->Kind, rkNone)];
            out.Chunk(ChunkId("ltxt"), [&] { out.Put(region->CueId, length, purpose, int64_t(0)); });
        }
    });
}

// The keys that play the regions. Regions without one lose their cue id.
static void PutTriggers(TChunkBuffer& out, std::vector<TWAVRegion*> written) {
    std::erase_if(written, [](TWAVRegion* region) {
        if (region->KeyNum >= 0) return false;
        region->CueId = -1;
        return true;
    });
    if (written.empty()) return;
    constexpr uint8_t NoteOn = 144;
    out.Chunk(ChunkId("tlst"), [&] {
        out.Put(int(written.size()));
        for (const TWAVRegion* region : written) {
            out.Put(ChunkId("cue "), region->CueId - 1, 1);
            out.Put(uint8_t(255), uint8_t(region->KeyNum), NoteOn, uint8_t(0), int64_t(0));
        }
    });
}

static void PutMetadata(TChunkBuffer& out, TWAVSample& sample, const TWrittenRange& range, int flags) {
    PutSampler(out, sample, range, flags);
    PutInstrument(out, sample);
    PutAcid(out, sample, range);

    std::vector<TWAVRegion*> written;
    for (size_t i = 0; i < sample.Regions.size(); ++i) {
        TWAVRegion& region = sample.Regions[i];
        const bool wanted = !(flags & wwNoRegions) && range.Contains(region.SampleStart);
        region.CueId = wanted ? int(i) + 1 : -1;
        if (wanted) written.push_back(&region);
    }
    if (!(flags & wwNoSlices) && !written.empty()) PutSlices(out, written, range);
    if (!(flags & wwNoRegions) && !sample.Regions.empty()) PutCues(out, written, range);
    PutLabels(out, sample, written, range);
    PutTriggers(out, written);
    out.Chunk(ChunkId("LIST"), [&] {
        out.Put(ChunkId("INFO"));
        out.Text(ChunkId("INAM"), StringToUtf8(sample.Title));
        out.Text(ChunkId("ICMT"), StringToUtf8(sample.Comment));
        out.Text(ChunkId("ISFT"), SampleSoftwareName);
    });
}

// ---- The whole image

static void PatchSize(TStream& stream, int64_t at, int64_t size) {
    const int64_t end = stream.GetPosition();
    stream.SetPosition(at);
    stream.WriteValue(uint32_t(size));
    stream.SetPosition(end);
}

int64_t SaveWAVToStream(TWAVSample& sample, TStream& stream, int first, int last, int flags, int mode) {
    const bool as24Bit = mode == wm24Bit;
    const TWrittenRange range =
        as24Bit ? sample.TWAVSample::PrepareToWrite(first, last) : sample.PrepareToWrite(first, last);
    const TWaveFormat format = as24Bit ? TWaveFormat::Uncompressed(WaveTagPCM, sample.Channels, sample.SampleRate, 24)
                                       : sample.GetWaveFormat();
    const int64_t start = stream.GetPosition();
    int64_t dataStart = 0, leftOut = 0;

    TChunkBuffer head(0);
    if (!(flags & wwNoHeader)) head.Put(ChunkId("RIFF"), 0, ChunkId("WAVE"));
    if (!(flags & wwNoAudio)) {
        head.Chunk(ChunkId("fmt "), [&] { head.PutBytes(format.Data(), format->ExtraSize ? format.Size() : 16); });
        if (format->Tag != WaveTagPCM) head.Chunk(ChunkId("fact"), [&] { head.Put(range.Count()); });
        head.Put(ChunkId("data"), 0);
        dataStart = int64_t(head.Bytes.size());
    }
    stream.WriteBuffer(head.Bytes.data(), head.Bytes.size());

    if (!(flags & wwNoAudio)) {
        if (flags & wwHeaderOnly)
            leftOut = int64_t(range.Count()) * format->BlockAlign;
        else if (as24Bit)
            Write24Bit(sample, stream, range);
        else
            sample.WriteData(stream, range.First, range.Last);
        PatchSize(stream, start + dataStart - 4, stream.GetPosition() - start - dataStart + leftOut);
    }

    TChunkBuffer tail(stream.GetPosition() - start + leftOut);
    tail.Pad();
    if (!(flags & wwNoMetadata)) PutMetadata(tail, sample, range, flags);
    stream.WriteBuffer(tail.Bytes.data(), tail.Bytes.size());
    if (!(flags & wwNoHeader)) PatchSize(stream, start + 4, stream.GetPosition() - start - 8 + leftOut);
    return dataStart;
}

// ---- Files and the clipboard

void SaveWAVRange(TWAVSample& sample, const String& fileName, int first, int last, int flags, int mode) {
    // What is open isn't replaced at once, so the sample lets go of it. Copies may read on from the old file.
    const bool isOwn =
        sample.SourceFile && SameText(ExpandFileName(sample.SourceFile->FileName), ExpandFileName(fileName));
    if (isOwn && !sample.EnsureInMemory()) throw EOutOfMemory();
    TSafeFileStream stream(fileName);
    SaveWAVToStream(sample, stream, first, last, flags, mode);
    stream.Commit();
}

void SaveWAVFile(TWAVSample& sample, const String& fileName, int mode) {
    SaveWAVRange(sample, fileName, 0, sample.Length - 1, 0, mode);
}

void CopyToClipboard(TWAVSample& sample, int first, int last, int flags) {
    TMemoryStream image;
    SaveWAVToStream(sample, image, first, last, flags, wmStored);
    if (StreamToClipboard(CF_WAVE, image)) return;
    // Too large for the clipboard: it gets the name of a file instead.
    const String fileName = GetTempFolder() + L"Audio clipboard.wav";
    image.SaveToFile(fileName);
    TClipboardFileRecord record;
    StringToAnsi(fileName).copy(record.FileName.data(), record.FileName.size() - 1);
    TMemoryStream name;
    name.WriteValue(record);
    if (!StreamToClipboard(AudioClipboardFileFormat(), name)) throw EOutOfMemory();
}
