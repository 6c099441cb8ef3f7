#include "formats/WAVFiles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>

#include "core/FileTools.h"
#include "formats/FileBytes.h"
#include "formats/WAVChunks.h"
#include "hosting/DllHooks.h"
#include "support/GuardedBytes.h"

static void Fill(TWAVSample& sample) {
    for (int i = 0; i < sample.Length; ++i)
        for (int c = 0; c < sample.Channels; ++c) sample.SetSample(i, c, float(std::sin(i * 0.05 * (c + 1)) * 0.9));
}

static TMemoryStream& Save(TMemoryStream& stream, TWAVSample& sample, int flags = 0, int mode = wmStored) {
    SaveWAVToStream(sample, stream, 0, sample.Length - 1, flags, mode);
    return stream;
}

// "fmt 16, data 4000, ..." for the chunks of an image.
static std::string Layout(std::span<const uint8_t> image, size_t pos = 12) {
    std::string text;
    while (pos + 8 <= image.size()) {
        const int size = At<int>(image, pos + 4);
        text += std::string(image.begin() + long(pos), image.begin() + long(pos) + 4) + std::to_string(size) + " ";
        pos += 8 + size_t(size + size % 2);
    }
    return text;
}

static std::span<const uint8_t> FindChunk(std::span<const uint8_t> image, std::string_view id) {
    for (size_t pos = 12; pos + 8 <= image.size();) {
        const size_t size = At<uint32_t>(image, pos + 4);
        if (std::equal(id.begin(), id.end(), &image[pos])) return image.subspan(pos + 8, size);
        pos += 8 + size + size % 2;
    }
    return {};
}

// A sample with something in every field that a file can hold.
static void FillEverything(TWAVSample& sample) {
    Fill(sample);
    sample.Title = L"Gro\u00dfe Halle";
    sample.Comment = L"\u30db\u30fc\u30eb";
    sample.SampleRate = 48000;
    sample.RootNote = 64;
    sample.FineTune = 25;
    sample.LowestKey = 20;
    sample.HighestKey = 90;
    sample.LowestVelocity = 1;
    sample.HighestVelocity = 126;
    sample.Tempo = 97.5;
    sample.IsLoop = true;
    sample.SetLoop(100, 899);
    sample.Loop.Name = "sustain";
    sample.Loop.Info = "forever";
    sample.AddRegion("", 10, MarkerEnd);
    sample.AddRegion("odd", 200, 299);
    sample.AddRegion("even", 500, 999);
    sample.Regions[1].Info = "a note";
    sample.Regions[1].Kind = rkTrack;
    sample.Regions[2].KeyNum = 61;
    sample.SetDownbeat(700);
}

TEST(WAVFiles, ChunksAreWhereOtherProgramsExpectThem) {
    TWAVSample sample(2, sfInt16, 1000, true);
    TMemoryStream plain, floats, packed;
    const auto image = Save(plain, sample).Contents();
    EXPECT_EQ(Layout(image), "fmt 16 data4000 smpl36 inst7 acid24 LIST4 LIST4 ");
    EXPECT_EQ(At<uint32_t>(image, 4), image.size() - 8);

    sample.Int16Ptr(0)[0] = 32767;
    const auto data = FindChunk(Save(packed, sample, wwNoMetadata, wm24Bit).Contents(), "data");
    EXPECT_EQ(data.size(), 6000u);
    EXPECT_EQ(data[0] | data[1] << 8 | data[2] << 16, 8388607);

    sample.ConvertFormat(1, sfFloat32);
    EXPECT_EQ(Layout(Save(floats, sample, wwNoMetadata).Contents()), "fmt 16 fact4 data4000 ");
}

TEST(WAVFiles, EverythingSurvivesARoundTrip) {
    for (const int format : {sfInt16, sfFloat32})
        for (const int channels : {1, 2}) {
            TWAVSample sample(channels, format, 1001, true);
            FillEverything(sample);
            TMemoryStream stream;
            stream.WriteValue('x');  // an odd place in a larger stream
            Save(stream, sample);
            EXPECT_EQ(stream.GetPosition(), stream.GetSize());

            TWAVSample loaded;
            ASSERT_EQ(LoadWAVFromMemory(loaded, stream.Contents().subspan(1)), lrOk);
            ASSERT_EQ(loaded.DataSize(), sample.DataSize());
            EXPECT_EQ(std::memcmp(loaded.Data.Get(), sample.Data.Get(), size_t(sample.DataSize())), 0);
            EXPECT_EQ(loaded.Channels, channels);
            EXPECT_EQ(loaded.Format, format);
            EXPECT_EQ(loaded.SampleRate, 48000);
            EXPECT_EQ(loaded.Title, sample.Title);
            EXPECT_EQ(loaded.Comment, sample.Comment);
            EXPECT_EQ(loaded.RootNote, 64);
            EXPECT_NEAR(loaded.FineTune, 25, 1e-6);
            EXPECT_EQ(loaded.LowestKey, 20);
            EXPECT_EQ(loaded.HighestKey, 90);
            EXPECT_EQ(loaded.LowestVelocity, 1);
            EXPECT_EQ(loaded.HighestVelocity, 126);
            EXPECT_EQ(loaded.Tempo, 97.5);
            EXPECT_TRUE(loaded.IsLoop);
            EXPECT_EQ(loaded.Loop, sample.Loop);
            ASSERT_EQ(loaded.RegionCount(), 4);
            for (int i = 0; i < 4; ++i) {
                TWAVRegion expected = sample.Regions[size_t(i)];
                expected.CueId = i + 1;  // the writer forgets it where there is no key
                EXPECT_EQ(loaded.Regions[size_t(i)], expected) << i;
            }
        }
}

TEST(WAVFiles, PartOfASampleTakesWhatLiesInIt) {
    TWAVSample sample(1, sfInt16, 1000, true);
    sample.AddRegion("before", 50, 150);
    sample.AddRegion("in", 150, 900);
    sample.SetLoop(90, 120);
    TMemoryStream stream;
    SaveWAVToStream(sample, stream, 100, 199, 0, wmStored);
    EXPECT_EQ(sample.Regions[0].CueId, -1);
    TWAVSample part;
    ASSERT_EQ(LoadWAVFromMemory(part, stream.Contents()), lrOk);
    EXPECT_EQ(part.Length, 100);
    EXPECT_FALSE(part.HasLoop());
    ASSERT_EQ(part.RegionCount(), 1);
    EXPECT_EQ(part.Regions[0].SampleStart, 50);
    EXPECT_EQ(part.Regions[0].SampleEnd, 99);
    EXPECT_EQ(part.Regions[0].CueId, 2);
}

TEST(WAVFiles, PitchIsANoteAndAPartOfASemitoneAboveIt) {
    TWAVSample sample(1, sfInt16, 10, true);
    sample.FineTune = -30;
    TMemoryStream stream;
    const auto image = Save(stream, sample).Contents();
    EXPECT_EQ(At<int>(FindChunk(image, "smpl"), 12), 59);
    EXPECT_EQ(At<uint32_t>(FindChunk(image, "smpl"), 16), 3006477107u);
    EXPECT_EQ(FindChunk(image, "inst")[0], 60);
    EXPECT_EQ(int8_t(FindChunk(image, "inst")[1]), -30);
}

TEST(WAVFiles, SlicesBecomeMarkers) {
    TWAVSample sample(1, sfInt16, 44100, true), loaded;
    for (const int start : {1000, 1200, 9000, 30000}) sample.AddRegion("", start, MarkerEnd);  // two too close
    TMemoryStream stream;
    Save(stream, sample);
    loaded.ImportRegions = false;
    loaded.ImportSlices = true;
    ASSERT_EQ(LoadWAVFromMemory(loaded, stream.Contents()), lrOk);
    const auto starts = [&] {
        std::vector<int> result;
        for (const TWAVRegion& region : loaded.Regions) result.push_back(region.SampleStart);
        return result;
    };
    EXPECT_EQ(starts(), (std::vector<int>{1000, 9000, 30000}));

    // Other programs put them elsewhere, but they depend on the audio, and their bars on the tempo.
    sample.Tempo = 120;
    TMemoryStream all;
    const auto image = Save(all, sample).Contents();
    const struct {
        std::array<std::string_view, 4> Order;
        std::vector<int> Expected;
    } cases[] = {{{"fmt ", "strc", "acid", "data"}, {0, 1000, 9000, 30000}},
                 {{"fmt ", "strc", "data", "acid"}, {0, 1000, 9000, 30000}},
                 {{"fmt ", "cue ", "strc", "data"}, {1000, 9000, 30000}},
                 {{"fmt ", "strc", "data", "cue "}, {1000, 1200, 9000, 30000}}};  // the later ones count
    loaded.ImportRegions = true;
    for (const auto& test : cases) {
        TFileBytes other;
        other.Text("RIFF").Little<4>(-8).Text("WAVE");
        for (const std::string_view id : test.Order) {
            const auto chunk = FindChunk(image, id);
            other.Text(id).Little<4>(chunk.size()).Text({reinterpret_cast<const char*>(chunk.data()), chunk.size()});
        }
        ASSERT_EQ(LoadWAVFromMemory(loaded, other.Bytes), lrOk);
        EXPECT_EQ(starts(), test.Expected) << test.Order[1] << test.Order[2] << test.Order[3];
    }
}

TEST(WAVFiles, AHeaderCountsFramesThatComeLater) {
    TWAVSample sample(2, sfInt16, 1000, true), loaded;
    sample.AddRegion("kept", 20, 30);
    TMemoryStream stream;
    EXPECT_EQ(SaveWAVToStream(sample, stream, 0, 999, wwHeaderOnly, wmStored), 44);
    const auto image = stream.Contents();
    EXPECT_EQ(At<uint32_t>(image, 40), 4000u);
    EXPECT_EQ(At<uint32_t>(image, 4), image.size() - 8 + 4000);

    loaded.Allocate(1000, true);
    TParseWAV parser(loaded);
    parser.DataPreloaded = parser.DataAbsent = true;
    EXPECT_EQ(parser.ParseMemory(image), lrOk);
    EXPECT_EQ(loaded.Length, 1000);
    ASSERT_EQ(loaded.RegionCount(), 1);
    EXPECT_EQ(loaded.Regions[0].Name, "kept");
}

// ---- Saving safely

namespace {
class TFullDisk : public TMemoryStream {
public:
    explicit TFullDisk(size_t room) : Room(room) {}
    size_t Write(const void* buffer, size_t count) override {
        count = std::min(count, Room);
        Room -= count;
        return TMemoryStream::Write(buffer, count);
    }

private:
    size_t Room;
};
}  // namespace

TEST(WAVFiles, AFullDiskIsReportedWhereverItHappens) {
    TWAVSample sample(1, sfInt16, 50, true);
    FillEverything(sample);
    TMemoryStream whole;
    const size_t size = Save(whole, sample).Contents().size();
    for (size_t room = 0; room < size; ++room) {
        TFullDisk disk(room);
        EXPECT_THROW(Save(disk, sample), EStreamError) << room;
    }
}

TEST(WAVFiles, AFailedSaveLeavesTheOldFile) {
    const String name = GetTempFolder() + L"halvorin_save.wav";
    TWAVSample old(1, sfInt16, 100, true), loaded;
    SaveWAVFile(old, name);
    class TUnwritable : public TWAVSample {
    public:
        TUnwritable() { Allocate(500, true); }
        void WriteData(TStream&, int, int) override { throw EStreamError(L"Stream write error"); }
    } broken;
    EXPECT_THROW(SaveWAVFile(broken, name), EStreamError);
    EXPECT_EQ(LoadWAVFile(loaded, name), lrOk);
    EXPECT_EQ(loaded.Length, 100);
    EXPECT_TRUE(std::filesystem::remove(name));
    EXPECT_EQ(LoadWAVFile(loaded, name), lrNoFile);
}

// ---- The clipboard

TEST(WAVFiles, TheClipboardCarriesSamples) {
    TWAVSample sample(2, sfFloat32, 1000, true), pasted;
    FillEverything(sample);
    CopyToClipboard(sample, 100, 299, 0);
    EXPECT_TRUE(ClipboardHasAudio());
    ASSERT_EQ(PasteWAVFromClipboard(pasted), lrOk);
    EXPECT_EQ(pasted.Length, 200);
    EXPECT_EQ(pasted.GetSample(5, 1), sample.GetSample(105, 1));
}

// ---- Damaged and unusual input

namespace {
struct TImage {
    std::vector<uint8_t> Bytes;
    template <class T>
    TImage& Put(T value) {
        const auto* p = reinterpret_cast<const uint8_t*>(&value);
        Bytes.insert(Bytes.end(), p, p + sizeof value);
        return *this;
    }
    TImage& Chunk(const char (&id)[5], int size, std::initializer_list<int> values = {}) {
        Put(ChunkId(id)).Put(size);
        for (const int value : values) Put(value);
        return *this;
    }
    TImage& Format(uint16_t tag, int channels, int rate, int bits) {
        Chunk("fmt ", 16);
        Put(tag).Put(int16_t(channels)).Put(rate).Put(0).Put(int16_t(channels * bits / 8)).Put(int16_t(bits));
        return *this;
    }
    TImage& Format(uint16_t tag, int channels, int rate, int bits, int blockSize, int blockFrames = -1) {
        Chunk("fmt ", blockFrames < 0 ? 16 : 20).Put(tag).Put(int16_t(channels)).Put(rate).Put(0);
        Put(uint16_t(blockSize)).Put(int16_t(bits));
        return blockFrames < 0 ? *this : Put(int16_t(2)).Put(uint16_t(blockFrames));
    }
    TImage(int riffSize = -8) { Chunk("RIFF", riffSize).Put(ChunkId("WAVE")); }
};
}  // namespace

TEST(WAVFiles, DamagedImagesGiveAResultAndNoHarm) {
    const auto good = [] { return TImage().Format(1, 1, 44100, 16); };
    TImage nested = good().Chunk("data", 4, {1});
    for (int i = 0; i < 100000; ++i) nested.Chunk("LIST", 0x7FFFFFFF).Put(ChunkId("adtl"));
    const struct {
        const char* What;
        TImage Image;
        int Result, Length;
    } cases[] = {
        {"no audio", good(), lrOtherFormat, 0},
        {"audio before its format", TImage().Chunk("data", 4, {1}).Format(1, 1, 44100, 16), lrOtherFormat, 0},
        {"no frames", good().Chunk("data", 0), lrNoFrames, 0},
        {"less audio than announced", good().Chunk("data", 1000, {1, 2}), lrOk, 4},
        {"half a frame", good().Chunk("data", 3, {1}), lrOk, 1},
        {"size of minus 8", good().Chunk("junk", -8), lrOtherFormat, 0},
        {"the first format counts", good().Format(1, 2, 1, 24).Chunk("data", 4, {1}), lrOk, 2},
        {"rate of 0", TImage().Format(1, 1, 0, 16).Chunk("data", 4, {1}), lrUnreadable, 0},
        {"no channels", TImage().Format(1, 0, 44100, 16).Chunk("data", 4, {1}), lrUnreadable, 0},
        {"unknown codec", TImage().Format(0x7777, 1, 44100, 16).Chunk("data", 4, {1}), lrUnreadable, 0},
        {"short format", TImage().Chunk("fmt ", 2).Put(int16_t(1)).Chunk("data", 4, {1}), lrUnreadable, 0},
        // What codecs would divide by or read as far as.
        {"wrong block size", TImage().Format(1, 2, 44100, 16, 3).Chunk("data", 12, {1, 2, 3}), lrUnreadable, 0},
        {"ADPCM blocks without frames", TImage().Format(0x11, 1, 44100, 4, 256, 0).Chunk("data", 12, {1, 2, 3}),
         lrUnreadable, 0},
        {"ADPCM blocks that hold too much", TImage().Format(0x11, 1, 44100, 4, 256, 60000).Chunk("data", 12, {1, 2, 3}),
         lrUnreadable, 0},
        {"huge ADPCM blocks", TImage().Format(0x11, 2, 44100, 4, 65535, 65528).Chunk("data", 12, {1, 2, 3}),
         lrUnreadable, 0},
        {"lists without end", nested, lrOk, 2},
        {"short chunks",
         good()
             .Chunk("data", 4, {1})
             .Chunk("smpl", 4, {1})
             .Chunk("inst", 0)
             .Chunk("acid", 4, {0})
             .Chunk("cue ", 0)
             .Chunk("tlst", 0)
             .Chunk("strc", 4, {0})
             .Chunk("LIST", 0)
             .Chunk("LIST", 12)
             .Put(ChunkId("adtl"))
             .Chunk("labl", 9),
         lrOk, 2},
        {"counts beyond the chunk",
         good()
             .Chunk("data", 4, {1})
             .Chunk("cue ", 4, {0x7FFFFFFF})
             .Chunk("tlst", 4, {-1})
             .Chunk("strc", 28, {-1, -1, 0, 0, 0, 0, 0}),
         lrOk, 2},
        {"a loop without its end", good().Chunk("data", 4, {1}).Chunk("smpl", 36, {0, 0, 0, 60, 0, 0, 0, 1, 0}), lrOk,
         2},
    };
    for (const auto& test : cases) {
        const GuardedBytes image(test.Image.Bytes);
        TWAVSample sample;
        sample.ImportSlices = true;
        EXPECT_EQ(LoadWAVFromMemory(sample, {image.data(), image.size()}), test.Result) << test.What;
        EXPECT_EQ(sample.Length, test.Length) << test.What;
    }
    TWAVSample sample;
    EXPECT_EQ(LoadWAVFromMemory(sample, {}), lrOtherFormat);
}

TEST(WAVFiles, AudioOfUnknownSizeReachesToTheEndOfTheFile) {
    TWAVSample sample(2, sfInt16, 1000, true);
    Fill(sample);
    TMemoryStream stream;
    const auto written = Save(stream, sample, wwNoMetadata).Contents();
    for (const auto& [riff, data] : {std::pair(0u, 0u),
                                     {0u, 0xFFFFFFFFu},
                                     {36u, 0u},
                                     {0xFFFFFFFFu, 0u},
                                     {0xFFFFFFFFu, 0xFFFFFFFFu},
                                     {0x7FFFF024u, 0x7FFFF000u}}) {
        std::vector<uint8_t> image(written.begin(), written.end());
        std::memcpy(&image[4], &riff, 4);
        std::memcpy(&image[40], &data, 4);
        TWAVSample loaded;
        EXPECT_EQ(LoadWAVFromMemory(loaded, image), lrOk) << riff << " " << data;
        ASSERT_EQ(loaded.Length, 1000) << riff << " " << data;
        EXPECT_EQ(loaded.GetSample(999, 1), sample.GetSample(999, 1));
    }
    TWAVSample empty(2, sfInt16, 0, true);  // what stands behind its data is no audio
    TMemoryStream other;
    EXPECT_EQ(LoadWAVFromMemory(empty, Save(other, empty).Contents()), lrNoFrames);
}

// Whatever a sample has become, a project or a file of it must open again.
TEST(WAVFiles, WhatASampleHoldsCanBeReadBack) {
    TWAVSample sample(1, sfFloat32, 70000, true), loaded;
    Fill(sample);
    sample.SetSampleRate(44.1, 0);
    sample.AddRegion("one frame", 7, 7);
    sample.FloatPtr()[69000] = -INFINITY;
    sample.FloatPtr()[69001] = NAN;
    for (const int mode : {wmStored, wm24Bit}) {
        TMemoryStream stream;
        ASSERT_EQ(LoadWAVFromMemory(loaded, Save(stream, sample, 0, mode).Contents()), lrOk);
        EXPECT_EQ(loaded.Length, 70000);
        EXPECT_EQ(loaded.SampleRate, sample.SampleRate);
        EXPECT_EQ(loaded.RegionCount(), 1);
        EXPECT_EQ(loaded.GetSample(69000, 0), 0);
        EXPECT_EQ(loaded.GetSample(69001, 0), 0);
        EXPECT_NEAR(loaded.GetSample(68999, 0), sample.GetSample(68999, 0), 1e-6);
    }
}

TEST(WAVFiles, CuesWithOneIdKeepTheirOwnTexts) {
    TImage image = TImage().Format(1, 1, 44100, 16).Chunk("data", 40, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    image.Chunk("cue ", 52, {2, 0, 1, 0, 0, 0, 0, 0, 9, 0, 0, 0, 0});
    image.Chunk("LIST", 32).Put(ChunkId("adtl")).Chunk("labl", 6, {0}).Put('a').Put('\0');
    image.Chunk("labl", 6, {0}).Put('b').Put('\0');
    TWAVSample sample;
    ASSERT_EQ(LoadWAVFromMemory(sample, image.Bytes), lrOk);
    ASSERT_EQ(sample.RegionCount(), 2);
    EXPECT_EQ(sample.Regions[0].Name + sample.Regions[1].Name, "ab");
}

TEST(WAVFiles, ALongNameCanBeSaved) {
    const String name = String(250, L'n') + L".wav";
    TWAVSample sample(1, sfInt16, 10, true);
    SaveWAVFile(sample, name);
    EXPECT_TRUE(std::filesystem::remove(name));
    try {
        SaveWAVFile(sample, L"no such folder\\take.wav");
        ADD_FAILURE();
    } catch (const Exception& error) {
        EXPECT_NE(error.Message().find(L"take.wav"), String::npos);
    }
}

TEST(WAVFiles, RandomDamageIsSurvived) {
    TWAVSample sample(1, sfInt16, 60, true);
    FillEverything(sample);
    TMemoryStream stream;
    const auto whole = Save(stream, sample).Contents();
    std::mt19937 random(1);
    const GuardedAllocations guard;
    for (int round = 0; round < 3000; ++round) {
        std::vector<uint8_t> bytes(whole.begin(), whole.end());
        for (int n = int(random() % 6); n >= 0; --n) {
            static constexpr uint8_t extremes[] = {0, 1, 0x7F, 0x80, 0xFF};
            uint8_t& byte = bytes[random() % bytes.size()];
            byte = random() % 2 ? extremes[random() % 5] : uint8_t(random());
        }
        if (random() % 4 == 0) bytes.resize(random() % bytes.size());
        const GuardedBytes image(bytes);
        TWAVSample loaded;
        loaded.ImportSlices = round % 2;
        LoadWAVFromMemory(loaded, {image.data(), image.size()});
        ASSERT_LE(loaded.Length, int(bytes.size()) * 64);
        for (const TWAVRegion& region : loaded.Regions) ASSERT_TRUE(loaded.IsValidPos(region.SampleStart));
    }
}

// ---- Long files that stay where they are

TEST(WAVFiles, ASampleLeftInItsFileReadsLikeOneInMemory) {
    const String name = GetTempFolder() + L"halvorin_left.wav";
    TWAVSample sample(2, sfInt16, 200000, true);
    Fill(sample);
    SaveWAVFile(sample, name);
    TWAVSample inFile;
    inFile.LeaveInFile = true;
    ASSERT_EQ(LoadWAVFile(inFile, name), lrOk);
    ASSERT_FALSE(inFile.IsInMemory());
    EXPECT_NE(inFile.Streamer, nullptr);

    TWAVMapView view;
    for (const int frame : {0, 30000, 199999, 16373, 5}) {
        const auto* values = reinterpret_cast<const int16_t*>(view.GetFrames(inFile, frame, frame + 10));
        ASSERT_NE(values, nullptr);
        EXPECT_EQ(values[1], sample.Int16Ptr(frame)[1]) << frame;
        EXPECT_EQ(inFile.GetMappedSample(view, frame, 0), sample.GetSample(frame, 0));
    }
    // A copy shares the file, and saving over that file works.
    {
        TWAVSample copy(inFile, true);
        EXPECT_FALSE(copy.IsInMemory());
        EXPECT_TRUE(copy.EnsureInMemory());
        EXPECT_EQ(std::memcmp(copy.Data.Get(), sample.Data.Get(), size_t(sample.DataSize())), 0);
    }
    view.Close();
    auto copy = std::make_unique<TWAVSample>(inFile, true);
    SaveWAVFile(inFile, name);
    EXPECT_TRUE(inFile.IsInMemory());
    EXPECT_FALSE(copy->IsInMemory());
    EXPECT_EQ(copy->GetMappedSample(view, 199999, 1), sample.GetSample(199999, 1));
    view.Close();
    copy.reset();
    TWAVSample again;
    ASSERT_EQ(LoadWAVFile(again, name), lrOk);
    EXPECT_EQ(again.Length, sample.Length);
    EXPECT_EQ(std::memcmp(again.Data.Get(), sample.Data.Get(), size_t(sample.DataSize())), 0);
    std::filesystem::remove(name);
}

// While somebody reads the old one, which he lets be moved, but the disk may refuse to put a new one in its place.
TEST(WAVFiles, ASavedFileOrTheOldOneIsThereWhateverFails) {
    static String name;
    static std::vector<String> refused;  // extensions of what can't have that name
    static const auto realMove = reinterpret_cast<decltype(&MoveFileExW)>(
        reinterpret_cast<void*>(GetProcAddress(GetModuleHandleW(L"kernel32.dll"), "MoveFileExW")));
    TApiHook hook("kernel32.dll", "MoveFileExW", nullptr);
    ASSERT_TRUE(hook.Hook(reinterpret_cast<void*>(+[](const wchar_t* from, const wchar_t* to, DWORD flags) -> BOOL {
        if (to != name || std::ranges::find(refused, ExtractFileExt(from)) == refused.end())
            return realMove(from, to, flags);
        SetLastError(ERROR_ACCESS_DENIED);
        return FALSE;
    })));
    using Texts = std::multiset<std::string>;
    const std::pair<std::vector<String>, Texts> cases[] = {
        {{}, {"new"}}, {{L".tmp"}, {"old"}}, {{L".tmp", L".old"}, {"new", "old"}}};
    for (const auto& [extensions, expected] : cases) {
        const std::filesystem::path folder = GetTempFolder() + NewGUIDString();
        std::filesystem::create_directories(folder);
        name = (folder / "a.wav").wstring();
        refused = extensions;
        std::ofstream(folder / "a.wav") << "old";
        {
            const TSourceFile reader(name);
            TSafeFileStream file(name);
            file.WriteBuffer("new", 3);
            if (refused.empty())
                file.Commit();
            else
                EXPECT_THROW(file.Commit(), EStreamError);
            char first;
            EXPECT_TRUE(reader.Read(0, &first, 1) && first == 'o');
        }
        Texts left;
        for (const auto& entry : std::filesystem::directory_iterator(folder)) {
            std::string text;
            std::ifstream(entry.path()) >> text;
            left.insert(text);
        }
        EXPECT_EQ(left, expected);
        EXPECT_EQ(FileExists(name), left.size() == 1);
        std::filesystem::remove_all(folder);
    }
}
