#pragma once
// RIFF/WAVE files and images: the form in which samples go to disk, onto the clipboard, into undo steps and projects.
#include <map>
#include <span>

#include "formats/ByteSource.h"
#include "formats/LoadResult.h"

// ---- Writing

// What SaveWAVToStream leaves out.
enum TWAVWriteFlags {
    wwNoMetadata = 0x01,  // only the audio
    wwNoLoop = 0x02,
    wwNoRegions = 0x04,
    wwNoSlices = 0x08,
    wwNoAudio = 0x10,     // only the metadata
    wwNoHeader = 0x20,    // bare chunks
    wwHeaderOnly = 0x40,  // everything but the frames themselves; the sizes count them
};
constexpr int wmStored = 0, wm24Bit = 1;  // the frames as they are, or as 24-bit integers

// Writes frames First..Last as a WAV image at the stream's position and leaves it behind the image. Regions and the
// loop keep the cue ids that they got. Raises when anything can't be read or written. Returns how far behind the
// beginning the frames begin.
int64_t SaveWAVToStream(TWAVSample& sample, TStream& stream, int first, int last, int flags, int mode);

// Saving raises when anything can't be written, and an older file is then still there.
void SaveWAVFile(TWAVSample& sample, const String& fileName, int mode = wmStored);
void SaveWAVRange(TWAVSample& sample, const String& fileName, int first, int last, int flags, int mode);
void CopyToClipboard(TWAVSample& sample, int first, int last, int flags = 0);

// ---- Reading

// These replace the whole sample, but for its view flags.
TLoadResult LoadWAVFile(TWAVSample& sample, const String& fileName);
TLoadResult LoadWAVFromMemory(TWAVSample& sample, std::span<const uint8_t> image);
TLoadResult PasteWAVFromClipboard(TWAVSample& sample);
bool ClipboardHasAudio();

// Walks the chunks of an image and hands what it finds to the sample. Nothing in an image is trusted: sizes end where
// the enclosing chunk ends, and a chunk that is too short for what it should hold is left out.
class TParseWAV {
public:
    explicit TParseWAV(TWAVSample& sample) : Sample(sample) {}

    // The frames came from elsewhere and only the rest is wanted.
    bool DataPreloaded = false;
    // The image is a header whose data chunk lacks its bytes.
    bool DataAbsent = false;

    TLoadResult ParseFile(const String& fileName);
    TLoadResult ParseMemory(std::span<const uint8_t> image);
    TLoadResult ParseClipboard();

private:
    using TBytes = std::span<const uint8_t>;
    TLoadResult Parse(const TByteSource& image);
    void Walk(const TByteSource& image, size_t pos, size_t end, int depth);
    void ReadChunk(uint32_t id, TBytes chunk);

    void ReadData(const TByteSource& chunk);
    bool LeaveDataInFile(const TByteSource& chunk);
    void ReadSampler(TBytes chunk);
    void ReadInstrument(TBytes chunk);
    void ReadAcid(TBytes chunk);
    void ReadCues(TBytes chunk);
    void ReadLabel(TBytes chunk, uint32_t id, AnsiString TWAVRegion::*text);
    void ReadRegionText(TBytes chunk);
    void ReadTriggers(TBytes chunk);
    void ReadSlices(TBytes chunk);
    void AddSlices();
    TWAVRegion* RegionOfCue(int cueId, size_t occurrence = 0);
    TWAVRegion* NextRegionOfCue(int cueId, uint32_t chunkId);

    TWAVSample& Sample;
    String FileName;  // of a parsed file
    TWaveFormat Format;
    bool FormatFound = false, DataFound = false;
    bool Unfinished = false;     // the image doesn't know its size: the audio reaches to its end
    uint32_t CountedFrames = 0;  // what compressed audio decodes to, less the filling of its last block
    TLoadResult DataResult = lrOk;
    uint32_t ListType = 0;        // 0 outside lists
    std::vector<uint8_t> Slices;  // the chunk waits for the audio and the tempo, which may come later
    // Ids should be unique. Where they aren't, the first text belongs to the first region of that id, and so on.
    std::map<int, std::vector<size_t>> RegionsByCue;
    std::map<std::pair<int, uint32_t>, size_t> TextsOfCue;  // how many there were, by the id of the cue and the chunk
};
