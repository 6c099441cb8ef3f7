// Finds the chunks of WAV images; WAVFiles_ReadChunks.cpp reads what is in them.
#include <windows.h>

#include <algorithm>
#include <utility>

#include "core/ClipboardTools.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/WAVChunks.h"
#include "formats/WAVFiles.h"
#include "vcl/Clipbrd.h"

// ---- The parser

TLoadResult TParseWAV::Parse(TBytes image) {
    if (!image.data()) return lrOtherFormat;
    Image = image;
    TLoadResult result = lrOtherFormat;
    if (image.size() >= 16 && At<uint32_t>(image, 0) == ChunkId("RIFF") && At<uint32_t>(image, 8) == ChunkId("WAVE")) {
        // Sizes that were never filled in: the writer was stopped, or wrote into a pipe.
        constexpr size_t smallestHeader = 44;
        size_t end = size_t(At<uint32_t>(image, 4)) + 8;
        Unfinished = end <= smallestHeader || end > UINT32_MAX;
        if (Unfinished || end > image.size()) end = image.size();
        Walk(12, end, 0);
        result = DataFound || DataPreloaded ? DataResult : lrOtherFormat;
    }
    Sample.ValidateRegions(false, true, AllRegionKinds);
    return result;
}

void TParseWAV::Walk(size_t pos, size_t end, int depth) {
    constexpr int MaxDepth = 8;
    while (pos + 8 <= end && DataResult == lrOk) {
        const uint32_t id = At<uint32_t>(Image, pos);
        size_t size = At<uint32_t>(Image, pos + 4);  // audio in 24 bits may take more than 2 GiB
        pos += 8;
        size = std::min(size, end - pos);
        if (id == ChunkId("data") && size == 0 && depth == 0 && (Unfinished || pos == end)) size = Image.size() - pos;
        if (DataPreloaded && id == ChunkId("data")) {
            if (DataAbsent) size = 0;
        } else {
            ReadChunk(id, Image.subspan(pos, size));
            if (id == ChunkId("LIST") && size >= 4 && depth < MaxDepth) {
                const uint32_t outer = std::exchange(ListType, At<uint32_t>(Image, pos));
                Walk(pos + 4, pos + size, depth + 1);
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

TLoadResult TParseWAV::ParseFile(const String& fileName) {
    const HANDLE file = CreateFileW(fileName.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_DELETE, nullptr,
                                    OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN, nullptr);
    if (file == INVALID_HANDLE_VALUE) return lrNoFile;
    LARGE_INTEGER size{};
    GetFileSizeEx(file, &size);
    const HANDLE mapping = CreateFileMappingW(file, nullptr, PAGE_READONLY, 0, 0, nullptr);
    CloseHandle(file);
    if (!mapping) return size.QuadPart ? lrNoFile : lrOtherFormat;
    Mapping = std::make_shared<TFileMapping>(mapping, ExpandFileName(fileName));

    const std::unique_ptr<const void, decltype(&UnmapViewOfFile)> view(MapViewOfFile(mapping, FILE_MAP_READ, 0, 0, 0),
                                                                       UnmapViewOfFile);
    if (!view) return lrNoFile;
    const TLoadResult result = Parse({static_cast<const uint8_t*>(view.get()), size_t(size.QuadPart)});
    Mapping.reset();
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
