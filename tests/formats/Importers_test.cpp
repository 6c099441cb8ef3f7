// The formats that are only read: AIFF, sliced loops and slicing grids.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "core/WinTools.h"
#include "formats/BeatSlicer_Tools.h"
#include "formats/FileBytes.h"
#include "formats/SmpLoader.h"
#include "formats/SmpLoader_AIFF.h"
#include "formats/WAVFiles.h"
#include "rex/REXLibrary.h"

TEST(AIFF, BringsItsLoopMarkersAndTuning) {
    TWAVSample sample;
    sample.ImportSlices = true;
    ASSERT_EQ(LoadAIFFBytes(MakeAIFF().Bytes, sample), lrOk);
    EXPECT_EQ(sample.SampleRate, 48000);
    EXPECT_EQ(sample.Title, L"Hall");
    EXPECT_EQ(sample.Format, sfInt16);
    ASSERT_EQ(sample.Length, 1000);
    EXPECT_EQ(sample.Int16Ptr(700)[1], -700);
    EXPECT_EQ(sample.RootNote, 50);
    EXPECT_EQ(sample.FineTune, -20);
    EXPECT_EQ(sample.HighestVelocity, 126);
    TFileBytes damaged = MakeAIFF();
    *(std::search(damaged.Bytes.begin(), damaged.Bytes.end(), "INST", "INST" + 4) + 8) = 0x80;
    TWAVSample other;
    ASSERT_EQ(LoadAIFFBytes(damaged.Bytes, other), lrOk);
    EXPECT_EQ(other.RootNote, 0) << "no note lies below";
    EXPECT_EQ(sample.Loop.SampleStart, 100);
    EXPECT_EQ(sample.Loop.SampleEnd, 800);
    EXPECT_EQ(sample.Tempo, 48000 * 60 * 2 / 1000);
    EXPECT_TRUE(sample.IsLoop);
    ASSERT_EQ(sample.RegionCount(), 3);  // the loop's own markers are none
    EXPECT_EQ(sample.Regions[0].SampleStart, 200);
    EXPECT_EQ(sample.Regions[1].SampleStart, 300);
    EXPECT_EQ(sample.Regions[2].Name, "hook");
}

TEST(AIFF, SaysWhatIsWrong) {
    const auto file = [](std::string_view type, int channels, int frames, int bits, std::string_view compression) {
        TFileBytes common;
        common.Big<2>(channels).Big<4>(frames).Big<2>(bits).Add(AIFFRate(44100)).Text(compression);
        TFileBytes chunks;
        chunks.Text(type).Chunk("COMM", common).Chunk("SSND", TFileBytes().Zeros(8 + 400));
        return TFileBytes().Chunk("FORM", chunks);
    };
    const struct {
        TFileBytes File;
        int Result, Length;
    } cases[] = {
        {file("AIFF", 1, 100, 16, ""), lrOk, 100},
        {file("AIFF", 2, 5000, 16, ""), lrOk, 100},  // more announced than there is
        {file("AIFC", 1, 100, 12, "sowt"), lrOk, 100},
        {file("AIFC", 1, 100, 16, "NONE"), lrUnreadable, 0},
        {file("AIFF", 1, 100, 33, ""), lrUnreadable, 0},
        {file("AIFF", 3, 100, 16, ""), lrManyChannels, 0},
        {file("AIFF", 1, 0, 16, ""), lrNoFrames, 0},
        {file("WAVE", 1, 100, 16, ""), lrOtherFormat, 0},
        {TFileBytes().Text("FO"), lrOtherFormat, 0},
    };
    for (const auto& test : cases) {
        TWAVSample sample;
        EXPECT_EQ(LoadAIFFBytes(test.File.Bytes, sample), test.Result);
        EXPECT_EQ(sample.Length, test.Length);
    }
}

TEST(SlicingGrids, GiveTheirMarkersToTheSampleBesideThem) {
    const String name = L"gridded.wav";
    TWAVSample sample(1, sfInt16, 1000, true);
    SaveWAVFile(sample, name);
    WriteFile(L"gridded.ZGR", MakeGrid());
    ASSERT_EQ(LoadSampleFile(sample, name), 0);
    ASSERT_EQ(sample.RegionCount(), 3);
    EXPECT_EQ(sample.Regions[1].SampleStart, 300);
    EXPECT_EQ(sample.Regions[1].Name, "c");
    EXPECT_EQ(sample.Regions[2].Info, "ZGR slice #3");
    EXPECT_EQ(sample.Tempo, 97.5);

    WriteFile(L"gridded.ZGR", MakeGrid(std::numeric_limits<double>::quiet_NaN()));
    ASSERT_EQ(LoadSampleFile(sample, name), 0);
    EXPECT_EQ(sample.Tempo, 44100 * 60 * 8 / 1000);  // from its length in bars
    sample.ImportRegions = false;
    ASSERT_EQ(LoadSampleFile(sample, name), 0);
    EXPECT_EQ(sample.RegionCount(), 0);
    std::filesystem::remove(name);
    std::filesystem::remove(L"gridded.ZGR");
}

TEST(Loops, AreImportedSliceBySlice) {
    for (const int channels : {1, 2}) {
        WriteFile(L"loop.rx2", MakeLoop(channels));
        TWAVSample sample;
        ASSERT_EQ(LoadSampleFile(sample, L"loop.rx2"), 0);
        EXPECT_EQ(sample.Channels, channels);
        EXPECT_EQ(sample.SampleRate, 48000);
        ASSERT_EQ(sample.Length, 300);
        EXPECT_EQ(sample.GetSample(250, 0), 25000 / 32768.0f);
        EXPECT_EQ(sample.GetSample(250, channels - 1), (channels - 1 ? -25000 : 25000) / 32768.0f);
        EXPECT_EQ(sample.Tempo, 48000 * 60 / 300);
        EXPECT_TRUE(sample.Comment.starts_with(L"Created by: Ada\r\nCopyright: 2024\r\n"));
        ASSERT_EQ(sample.RegionCount(), 3);
        EXPECT_EQ(sample.Regions[2].SampleStart, 200);
        EXPECT_EQ(sample.Regions[2].Info, "REX slice #3");
        EXPECT_DOUBLE_EQ(sample.Regions[2].Time, 2.0 / 3);
    }
    std::filesystem::remove(L"loop.rx2");
}

// Whatever a damaged file says about its length or tempo: times in beats stay times.
TEST(Importers, ATempoThatNoSoundHasIsNone) {
    TWAVSample sample, silence(1, sfInt16, 1000, true);
    const auto expectNone = [&](const wchar_t* file, const char* what) {
        ASSERT_EQ(LoadSampleFile(sample, file), lrOk) << what;
        EXPECT_EQ(sample.Tempo, 0) << what;
        EXPECT_FALSE(sample.IsLoop) << what;
        std::filesystem::remove(file);
    };
    WriteFile(L"tempo.rx2", MakeLoop(1, INT32_MAX));
    expectNone(L"tempo.rx2", "a sliced loop of 140,000 beats");
    TFileBytes aiff = MakeAIFF();
    const auto beats = std::search(aiff.Bytes.begin(), aiff.Bytes.end(), "basc", "basc" + 4) + 12;
    std::fill_n(beats, 4, uint8_t(0xFF));
    WriteFile(L"tempo.aif", aiff);
    expectNone(L"tempo.aif", "an AIFF loop of 2^32 beats");
    for (const auto& [tempo, bars] : {std::pair(1e-306, -1000000000), {-120.0, -2}, {1e300, 0}}) {
        SaveWAVFile(silence, L"tempo.wav");
        WriteFile(L"tempo.ZGR", MakeGrid(tempo, bars));
        expectNone(L"tempo.wav", "a slicing grid");
    }
    std::filesystem::remove(L"tempo.ZGR");
    for (const double tempo : {1e-30, -1e30, 1e30}) {
        silence.SetTempo(tempo, true);
        silence.NoStoredTempo = false;
        SaveWAVFile(silence, L"tempo.wav");
        expectNone(L"tempo.wav", "a WAV file");
    }
}

TEST(Loops, OfOtherProgramsAreRefusedWithAMessage) {
    WriteFile(L"foreign.rex", TFileBytes().Text("CAT ").Zeros(2000));
    TWAVSample sample;
    const TLoadResult result = LoadSampleFile(sample, L"foreign.rex");
    EXPECT_NE(result, lrOk);
    EXPECT_NE(LoadFailure(result).find(L"another program"), String::npos);
    std::filesystem::remove(L"foreign.rex");
}
