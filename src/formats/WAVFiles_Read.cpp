// Finds the chunks of WAV images; WAVFiles_ReadChunks.cpp reads what is in them.
#include <windows.h>

#include <algorithm>
#include <utility>

#include "core/AllTools.h"
#include "core/ClipboardTools.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/WAVChunks.h"
#include "formats/WAVFiles.h"
#include "vcl/Clipbrd.h"

// ---- The parser

TLoadResult TParseWAV::Parse(const TByteSource& image) {
    TLoadResult result = lrOtherFormat;
    uint32_t header[3] = {};
    if (image.Size() >= 16) image.Read(0, header, sizeof header);
    if (header[0] == ChunkId("RF64") && header[2] == ChunkId("WAVE")) result = lrRF64;
    if (header[0] == ChunkId("RIFF") && header[2] == ChunkId("WAVE")) {
        // Sizes that were never filled in: the writer was stopped, or wrote into a pipe.
        constexpr size_t smallestHeader = 44;
        size_t end = size_t(header[1]) + 8;
        Unfinished = end <= smallestHeader || end > UINT32_MAX;
        if (Unfinished || end > image.Size()) end = image.Size();
        Walk(image, 12, end, 0);
        if (!Slices.empty()) AddSlices();
        result = DataFound || DataPreloaded ? DataResult : lrOtherFormat;
    }
    Sample.ValidateRegions(false, true, AllRegionKinds);
    return result;
}

void TParseWAV::Walk(const TByteSource& image, size_t pos, size_t end, int depth) {
    constexpr int MaxDepth = 8;
    constexpr size_t MostMetadata = 1 << 26;  // what is larger isn't for us, and its start says enough
    while (pos + 8 <= end && DataResult == lrOk) {
        uint32_t header[2];
        image.Read(pos, header, sizeof header);
        const uint32_t id = header[0];
        size_t size = header[1];  // audio in 24 bits may take more than 2 GiB
        pos += 8;
        size = std::min(size, end - pos);
        if (id == ChunkId("data") && size == 0 && depth == 0 && (Unfinished || pos == end)) size = image.Size() - pos;
        if (DataPreloaded && id == ChunkId("data")) {
            if (DataAbsent) size = 0;
        } else if (id == ChunkId("data")) {
            if (ListType == 0 && FormatFound && !DataFound) ReadData(image.Part(pos, size));
        } else {
            const std::vector<uint8_t> chunk = image.Part(pos, std::min(size, MostMetadata)).ReadAll();
            ReadChunk(id, chunk);
            if (id == ChunkId("LIST") && size >= 4 && depth < MaxDepth) {
                const uint32_t outer = std::exchange(ListType, At<uint32_t>(chunk, 0));
                Walk(chunk, 4, chunk.size(), depth + 1);
                ListType = outer;
            }
        }
        pos += size;
        pos += pos % 2;
    }
}

TLoadResult TParseWAV::ParseMemory(TBytes image) {
    return Parse(image);
}

namespace {
// Tells the host how far it is: a slow disk takes its time.
class TReadFile final : public TFileStream {
public:
    using TFileStream::TFileStream;
    size_t Read(void* buffer, size_t count) override {
        ReportProgress(nullptr, int(GetPosition() >> 10), int(GetSize() >> 10));
        return TFileStream::Read(buffer, count);
    }
};
}  // namespace

TLoadResult TParseWAV::ParseFile(const String& fileName) {
    TReadFile file(fileName, fmOpenRead | fmShareDenyWrite);
    TReadAheadStream ahead(file);  // in a run of zeros every eight bytes are a chunk
    FileName = fileName;
    const TLoadResult result = Parse(TByteSource(ahead));
    Sample.StartStreaming();
    return result;
}

TLoadResult TParseWAV::ParseClipboard() {
    if (!Clipboard().HasFormat(CF_WAVE)) return lrNoClipboard;
    TMemoryStream image;
    ClipboardToStream(CF_WAVE, image);
    return ParseMemory(image.Contents());
}

// ---- Loading

TLoadResult LoadWAVFile(TWAVSample& sample, const String& fileName) {
    return RunLoader(sample, [&] {
        TParseWAV parser(sample);
        parser.DataPreloaded = LoadOggFile(fileName, sample) == lrOk;  // a WAV file may hold a whole Ogg stream
        return parser.ParseFile(fileName);
    });
}

TLoadResult LoadWAVFromMemory(TWAVSample& sample, std::span<const uint8_t> image) {
    return RunLoader(sample, [&] { return TParseWAV(sample).ParseMemory(image); });
}

unsigned AudioClipboardFileFormat() {
    return RegisterClipboardFormatW(L"Audio clipboard file");  // the same number each time
}

bool ClipboardHasAudio() {
    return Clipboard().HasFormat(CF_WAVE) || Clipboard().HasFormat(AudioClipboardFileFormat());
}

TLoadResult PasteWAVFromClipboard(TWAVSample& sample) {
    if (!Clipboard().HasFormat(AudioClipboardFileFormat()))
        return RunLoader(sample, [&] { return TParseWAV(sample).ParseClipboard(); });
    TMemoryStream bytes;
    ClipboardToStream(AudioClipboardFileFormat(), bytes);
    TClipboardFileRecord record;  // whatever another program put there
    bytes.Read(&record, sizeof record);
    record.FileName.back() = 0;
    return LoadWAVFile(sample, AnsiToString(record.FileName.data()));
}
