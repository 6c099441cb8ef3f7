// No file, however damaged, may crash the host. The parsers that are our own read from memory that ends at a page which
// can't be touched; the codecs get theirs as files.
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <random>

#include "core/WinTools.h"
#include "formats/BeatSlicer_Tools.h"
#include "formats/ByteReader.h"
#include "formats/FileBytes.h"
#include "formats/ID3v2_Ext.h"
#include "formats/MIDIFileParser.h"
#include "formats/MPEGFrames.h"
#include "formats/SmpLoader.h"
#include "formats/SmpLoader_AIFF.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/SmpSaver_MP3.h"
#include "rex/REXLibrary.h"
#include "support/GuardedBytes.h"

using TBytes = std::vector<uint8_t>;

// Changes what parsers trust most: single bytes, sizes and counts, and the length of the file.
static TBytes Mutate(TBytes bytes, std::mt19937& random) {
    static constexpr uint32_t extremes[] = {0, 1, 0x7F, 0xFF, 0x7FFF, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    const auto below = [&random](size_t n) { return size_t(random() % n); };
    for (size_t changes = 1 + below(3); changes > 0 && bytes.size() > 8; --changes) {
        // Headers are where the damage does most.
        const size_t at = below(below(2) ? std::min<size_t>(bytes.size(), 200) : bytes.size());
        switch (below(4)) {
            case 0:
                bytes[at] ^= uint8_t(1 << below(8));
                break;
            case 1: {
                const uint32_t value = extremes[below(std::size(extremes))];
                const bool big = below(2);
                for (size_t i = 0; i < 4 && at + i < bytes.size(); ++i)
                    bytes[at + i] = uint8_t(value >> 8 * (big ? 3 - i : i));
                break;
            }
            case 2:
                bytes.resize(at + 1);
                break;
            default:
                bytes[at] = uint8_t(random());
        }
    }
    return bytes;
}

static void ExpectSound(const TWAVSample& sample) {
    EXPECT_GE(sample.Length, 0);
    EXPECT_LE(uint64_t(sample.DataSize()), sample.Data.Size());
    EXPECT_GT(sample.SampleRate, 0);
    for (const TWAVRegion& region : sample.Regions) ASSERT_GE(region.SampleStart, 0);
    EXPECT_LT(sample.Loop.SampleStart, std::max(sample.Length, 1));
}

TEST(DamagedFiles, NeverMakeAParserReadTooFar) {
    const struct {
        const char* Name;
        TBytes File;
        std::function<void(std::span<const uint8_t>)> Parse;
    } parsers[] = {
        {"AIFF", MakeAIFF(),
         [](auto bytes) {
             TWAVSample sample;
             sample.ImportSlices = true;
             LoadAIFFBytes(bytes, sample);
             ExpectSound(sample);
         }},
        {"grid", MakeGrid(),
         [](auto bytes) {
             TWAVSample sample(1, sfInt16, 1000, true);
             ApplySliceFile(sample, bytes, 1);
             ExpectSound(sample);
         }},
        {"MIDI", MidiFile,
         [](auto bytes) {
             int64_t size = 0;
             TMidiParser(bytes, [&](const TMidiItem& item) { size += int64_t(item.Data.size()); }).Parse();
             EXPECT_LE(size, int64_t(2 * bytes.size() + 8));
         }},
        {"tag",
         TFileBytes()
             .Text("ID3")
             .Big<1>(3, 0, 0, 0, 0, 0, 60)
             .Text("TIT2")
             .Big<4>(7)
             .Zeros(3)
             .Text("a song")
             .Text("COMM")
             .Big<4>(15)
             .Zeros(2)
             .Big<1>(1)
             .Text("eng")
             .Big<2>(0xFFFE, 0, 0xFFFE, 0x6100, 0x6200)
             .Zeros(10),
         [](auto bytes) { TID3v2().ReadFromBytes(bytes); }},
        {"MPEG",
         TFileBytes()
             .Big<4>(0xFFFB9064)
             .Zeros(32)
             .Text("Xing")
             .Big<4>(15, 100)
             .Zeros(369)
             .Big<4>(0xFFFB9064)
             .Zeros(413)
             .Big<4>(0xFFFB9064),
         [](auto bytes) {
             FindFirstMPEGFrame(bytes);
             if (const auto format = GetMPEGWaveFormat(bytes)) JoinMPEGFrames(bytes, *format);
         }},
    };
    std::mt19937 random(1);
    for (const auto& parser : parsers) {
        SCOPED_TRACE(parser.Name);
        for (int i = 0; i < 1000; ++i) {
            const GuardedBytes file(i == 0 ? parser.File : Mutate(parser.File, random));
            const GuardedAllocations guarded;
            parser.Parse({file.data(), file.size()});
        }
    }
}

// More memory wouldn't help the user to open it.
TEST(DamagedFiles, AFlacFileThatClaimsAnyLengthIsDamaged) {
    TWAVSample sample(2, sfInt16, 20000, true);
    for (int i = 0; i < 20000; ++i) sample.SetSample(i, i & 1, float(i % 100) / 200);
    SaveOggFile(sample, L"claims.flac", 0.5f);
    const TBytes original = ReadFileBytes(L"claims.flac");
    for (const uint64_t frames : {uint64_t(20001), uint64_t(300000000), (uint64_t(1) << 36) - 1}) {
        TBytes bytes = original;
        for (int i = 0; i < 5; ++i) {  // 36 bits, whose first four share a byte with the bits per sample
            const uint8_t mask = i == 4 ? 0x0F : 0xFF;
            uint8_t& byte = bytes[size_t(25 - i)];
            byte = uint8_t((byte & ~mask) | (uint8_t(frames >> 8 * i) & mask));
        }
        WriteFile(L"claims.flac", bytes);
        EXPECT_EQ(LoadSampleFile(sample, L"claims.flac"), lrUnreadable) << frames;
    }
    std::filesystem::remove(L"claims.flac");
}

TEST(DamagedFiles, AreLoadedOrRefusedByTheCodecs) {
    TWAVSample sample(2, sfInt16, 6000, true);
    for (int i = 0; i < 6000; ++i) sample.SetSample(i, i & 1, float(i % 100) / 200);
    sample.Title = L"title";
    sample.AddRegion("region", 10, 2000);
    SaveOggFile(sample, L"damaged.ogg", -0.3f);
    SaveOggFile(sample, L"damaged.flac", 0.5f);
    SaveWavPackFile(sample, L"damaged.wv", 0);
    SaveMP3File(sample, L"damaged.mp3", 128, nullptr);
    const TBytes loop = MakeLoop();
    TFileStream(L"damaged.rx2", fmCreate).WriteBuffer(loop.data(), loop.size());

    std::mt19937 random(1);
    for (const String name : {L"damaged.ogg", L"damaged.flac", L"damaged.wv", L"damaged.mp3", L"damaged.rx2"}) {
        SCOPED_TRACE(StringToUtf8(name));
        const TBytes original = ReadFileBytes(name);
        int loaded = 0;
        for (int i = 0; i < 100; ++i) {
            const TBytes bytes = Mutate(original, random);
            TFileStream(name, fmCreate).WriteBuffer(bytes.data(), bytes.size());
            TWAVSample damaged;
            loaded += LoadSampleFile(damaged, name) == lrOk;
            ExpectSound(damaged);
        }
        EXPECT_TRUE(loaded > 0 || name == L"damaged.ogg");  // whose checksums find any damage
        EXPECT_LT(loaded, 100);
        std::filesystem::remove(name);
    }
}
