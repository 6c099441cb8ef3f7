// Every file format that is both written and read: what comes back, and what a failure leaves behind.
#include "formats/SmpLoader.h"
#include "formats/SmpSaver_MP3.h"

#include <gtest/gtest.h>
#include <windows.h>

#include <mmreg.h>
#include <mmsystem.h>
#include <msacm.h>

#include <cmath>
#include <filesystem>
#include <limits>
#include <random>

#include "core/FileTools.h"
#include "formats/ByteReader.h"
#include "formats/FileBytes.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/Units.h"
#include "formats/WAVFiles.h"
#include "sample/DSP_Resample.h"
#include "support/DiskFaults.h"
#include "support/GuardedBytes.h"
#include "support/SharedFolder.h"

// Two different tones, on 24-bit steps.
static void Fill(TWAVSample& sample) {
    for (int i = 0; i < sample.Length; ++i)
        for (int c = 0; c < sample.Channels; ++c) {
            const double value = 0.4 * std::sin(i * 0.05 * (c + 1)) + 0.2 * std::sin(i * 0.011);
            sample.SetSample(i, c, float(std::round(value * 8388608) / 8388608));
        }
    sample.Title = L"Gro\u00dfe Halle";
    sample.Comment = L"recorded at night";
}

// The largest difference between two samples at the best shift of up to MaxShift frames (codecs add silence in front).
static double Difference(const TWAVSample& a, const TWAVSample& b, int maxShift = 0) {
    double best = 1e9;
    for (int shift = 0; shift <= maxShift; ++shift) {
        double sum = 0;
        const int count = std::min(20000, std::min(a.Length, b.Length - shift) - 5000);
        for (int i = 5000; i < 5000 + count; ++i)
            for (int c = 0; c < a.Channels; ++c) {
                const double d = a.GetSample(i, c) - b.GetSample(i + shift, c);
                sum += d * d;
            }
        best = std::min(best, std::sqrt(sum / (count * a.Channels)));
    }
    return best;
}

TEST(SampleFiles, ComeBackAsTheyWereSaved) {
    struct TCase {
        const wchar_t* Name;
        int Format;
        std::function<int(TWAVSample&, const String&)> Save;
        double Tolerance;  // 0: bit-identical
    };
    const TCase cases[] = {
        {L"16.flac", sfInt16, [](auto& s, auto& name) { return SaveFLACFile(s, name, 16, 0.6f); }, 0},
        {L"24.flac", sfFloat32, [](auto& s, auto& name) { return SaveFLACFile(s, name, 24, 1); }, 0},
        {L"default.Flac", sfFloat32, [](auto& s, auto& name) { return SaveOggFile(s, name, 0); }, 0},
        {L"good.ogg", sfFloat32, [](auto& s, auto& name) { return SaveOggFile(s, name, -0.6f); }, 0.01},
        {L"16.wv", sfInt16, [](auto& s, auto& name) { return SaveWavPackFile(s, name, 0), 0; }, 0},
        {L"float.wv", sfFloat32, [](auto& s, auto& name) { return SaveWavPackFile(s, name, 0), 0; }, 0},
        {L"8bits.wv", sfInt16, [](auto& s, auto& name) { return SaveWavPackFile(s, name, -8), 0; }, 0.01},
        {L"1bit.wv", sfInt16, [](auto& s, auto& name) { return SaveWavPackFile(s, name, -1), 0; }, 0.05},
        {L"kbits.wv", sfFloat32, [](auto& s, auto& name) { return SaveWavPackFile(s, name, 400), 0; }, 0.01},
        {L"cbr.mp3", sfInt16, [](auto& s, auto& name) { return SaveMP3File(s, name, 320, nullptr); }, 0.01},
        {L"small.mp3", sfInt16, [](auto& s, auto& name) { return SaveMP3File(s, name, 32, nullptr); }, 0.02},
        {L"vbr.mp3", sfFloat32, [](auto& s, auto& name) { return SaveMP3FileVBR(s, name, 128, 256, nullptr); }, 0.01},
    };
    for (const TCase& test : cases)
        for (const int channels : {1, 2}) {
            SCOPED_TRACE(StringToUtf8(test.Name) + " " + std::to_string(channels));
            TWAVSample sample(channels, test.Format, 50000, true);
            Fill(sample);
            ASSERT_EQ(test.Save(sample, test.Name), 0);
            TWAVSample loaded;
            ASSERT_EQ(LoadSampleFile(loaded, test.Name), 0);
            EXPECT_EQ(loaded.Channels, channels);
            EXPECT_EQ(loaded.SampleRate, 44100);
            EXPECT_EQ(loaded.FileName, test.Name);
            EXPECT_EQ(loaded.Title, sample.Title);
            EXPECT_EQ(loaded.Comment, sample.Comment);
            EXPECT_EQ(loaded.Length, sample.Length);
            EXPECT_LE(Difference(sample, loaded), test.Tolerance);
            std::filesystem::remove(test.Name);
        }
}

// Gated noise asks for more bits than such a file's frames have, and the encoder once ended the process there.
TEST(SampleFiles, GatedNoiseFitsIntoTheSmallestMP3) {
    std::minstd_rand random;
    std::uniform_real_distribution<float> noise(-1, 1);
    for (const int channels : {1, 2}) {
        TWAVSample sample(channels, sfInt16, 80000, true), loaded;
        for (int i = 0; i < sample.Length; ++i)
            for (int c = 0; c < channels && i % 20000 < 10000; ++c) sample.SetSample(i, c, noise(random));
        ASSERT_EQ(SaveMP3File(sample, L"gated.mp3", 32, nullptr), 0);
        EXPECT_EQ(LoadSampleFile(loaded, L"gated.mp3"), lrOk);
        EXPECT_EQ(loaded.Length, sample.Length);
    }
    std::filesystem::remove(L"gated.mp3");
}

// Codecs differ in how much they leave out of the silence in front.
TEST(SampleFiles, MP3BeginsWithItsSoundUnderEveryCodec) {
    static int leftOut = 0;
    static const auto realConvert = reinterpret_cast<decltype(&acmStreamConvert)>(
        reinterpret_cast<void*>(GetProcAddress(LoadLibraryW(L"msacm32.dll"), "acmStreamConvert")));
    const auto convert = [](HACMSTREAM stream, ACMSTREAMHEADER* header, DWORD flags) {
        const MMRESULT result = realConvert(stream, header, flags);
        if (flags & ACM_STREAMCONVERTF_START) {
            header->cbDstLengthUsed -= DWORD(leftOut);
            std::memmove(header->pbDst, header->pbDst + leftOut, header->cbDstLengthUsed);
        }
        return result;
    };
    TWAVSample sample(1, sfInt16, 50000, true), loaded;
    Fill(sample);
    ASSERT_EQ(SaveMP3File(sample, L"place.mp3", 320, nullptr), 0);
    TApiHook hook("msacm32.dll", "acmStreamConvert", nullptr);
    ASSERT_TRUE(hook.Hook(reinterpret_cast<void*>(+convert)));
    for (const int frames : {0, 529, 1105}) {
        leftOut = frames * 2;
        ASSERT_EQ(LoadSampleFile(loaded, L"place.mp3"), 0);
        EXPECT_EQ(loaded.Length, sample.Length);
        EXPECT_LE(Difference(sample, loaded), 0.01) << frames;
    }
    std::filesystem::remove(L"place.mp3");
}

TEST(SampleFiles, KeepRegionsAndLoopInWavPack) {
    TWAVSample sample(2, sfInt16, 1001, true);
    sample.SetLoop(100, 900);
    sample.AddRegion("odd", 10, 99);
    sample.Tempo = 97.5;
    TMemoryStream stream;
    SaveWavPackStream(sample, stream, 0);
    stream.SetPosition(0);
    TWAVSample loaded;
    ASSERT_EQ(LoadWavPackStream(loaded, stream), 0);
    EXPECT_EQ(loaded.Length, 1001);
    EXPECT_EQ(loaded.Loop.SampleEnd, 900);
    EXPECT_EQ(loaded.Tempo, 97.5);
    ASSERT_EQ(loaded.RegionCount(), 1);
    EXPECT_EQ(loaded.Regions[0].Name, "odd");
}

TEST(SampleFiles, WavFilesMayHoldAnOggStream) {
    TWAVSample sample(1, sfFloat32, 30000, true);
    Fill(sample);
    ASSERT_EQ(SaveOggFile(sample, L"inner.ogg", -0.8f), 0);
    const std::vector<uint8_t> ogg = ReadFileBytes(L"inner.ogg");
    TFileBytes smpl;
    smpl.Zeros(12).Little<4>(64).Zeros(12).Little<4>(1).Zeros(12).Little<4>(100, 200).Zeros(8);
    TFileBytes file;
    file.Text("RIFF").Little<4>(-8).Text("WAVEfmt ").Little<4>(18).Little<2>(0x674F, 1).Little<4>(44100, 16000);
    file.Little<2>(1, 16, 0).Text("data").Little<4>(ogg.size()).Add({ogg}).Zeros(ogg.size() % 2);
    file.Text("smpl").Little<4>(60).Add(smpl);
    WriteFile(L"outer.wav", file);

    TWAVSample loaded;
    ASSERT_EQ(LoadSampleFile(loaded, L"outer.wav"), 0);
    EXPECT_EQ(loaded.Length, 30000);
    EXPECT_LT(Difference(sample, loaded), 0.01);
    EXPECT_EQ(loaded.RootNote, 64);
    EXPECT_EQ(loaded.Loop.SampleStart, 100);
    std::filesystem::remove(L"inner.ogg");
    std::filesystem::remove(L"outer.wav");
}

TEST(SampleFiles, OfOtherProgramsHaveTheirWays) {
    TWAVSample sample(1, sfInt16, 30000, true), loaded;
    Fill(sample);

    // FLAC with a tag of MP3 files behind it.
    ASSERT_EQ(SaveOggFile(sample, L"odd.flac", 0), 0);
    TFileBytes flac = TFileBytes{ReadFileBytes(L"odd.flac")}.Text("TAG").Zeros(125);
    for (const bool knowsLength : {true, false}) {
        if (!knowsLength) std::fill_n(flac.Bytes.begin() + 22, 4, uint8_t(0));  // as streams have it
        WriteFile(L"odd.flac", flac);
        EXPECT_EQ(LoadSampleFile(loaded, L"odd.flac"), 0);
        EXPECT_EQ(Difference(sample, loaded), 0);
    }

    // MP3 in a WAV file that doesn't say its bitrate.
    ASSERT_EQ(SaveMP3File(sample, L"odd.mp3", 192, nullptr), 0);
    const std::vector<uint8_t> mp3 = ReadFileBytes(L"odd.mp3");
    TFileBytes wav;
    wav.Text("RIFF").Little<4>(-8).Text("WAVEfmt ").Little<4>(30).Little<2>(0x55, 1).Little<4>(44100, 0);
    wav.Little<2>(1152, 0, 12, 1).Little<4>(2).Little<2>(1152, 1, 1393).Text("data").Little<4>(mp3.size()).Add({mp3});
    WriteFile(L"odd.wav", wav);
    ASSERT_EQ(LoadSampleFile(loaded, L"odd.wav"), 0);
    EXPECT_LT(Difference(sample, loaded, 2500), 0.01);
    for (const wchar_t* name : {L"odd.flac", L"odd.mp3", L"odd.wav"}) std::filesystem::remove(name);
}

TEST(SampleFiles, KeepTitlesOfEveryScript) {
    const String title = L"\u0413\u0440\u043E\u043C \u5C71";
    for (const wchar_t* name : {L"title.flac", L"title.ogg"}) {
        TWAVSample sample(1, sfInt16, 30000, true), loaded;
        Fill(sample);
        sample.Title = sample.Comment = title;
        ASSERT_EQ(SaveOggFile(sample, name, -0.5f), 0);
        ASSERT_EQ(LoadSampleFile(loaded, name), 0);
        EXPECT_EQ(loaded.Title, title);
        EXPECT_EQ(loaded.Comment, title);
        std::filesystem::remove(name);
    }
}

// One such value in an impulse silences the host.
TEST(SampleFiles, WithValuesThatAreNoNumbersReplaceNothing) {
    const TWAVSample old(1, sfFloat32, 10, true);
    for (const float value : {std::numeric_limits<float>::quiet_NaN(), -std::numeric_limits<float>::infinity()}) {
        TWAVSample sample(1, sfFloat32, 70000, true);
        TMemoryStream image;
        SaveWAVToStream(sample, image, 0, 69999, wwNoMetadata, wmStored);
        image.SetPosition(image.GetSize() - 4);
        image.WriteValue(value);  // our own files have none
        image.SaveToFile(L"odd.wav");
        TLoadResult result = lrOk;
        EXPECT_EQ(LoadReplacement(old, L"odd.wav", &result), nullptr);
        EXPECT_EQ(result, lrNoNumbers);
    }
    std::filesystem::remove(L"odd.wav");
}

TEST(SampleFiles, WithoutFramesReplaceNothing) {
    TWAVSample old(2, sfInt16, 10, true), sample(1, sfFloat32, 30000, true), empty(1, sfInt16, 0, false);
    Fill(sample);
    SaveWAVFile(empty, L"empty.wav");
    ASSERT_EQ(SaveOggFile(sample, L"cut.ogg", -0.5f), 0);
    std::vector<uint8_t> bytes = ReadFileBytes(L"cut.ogg");
    bytes.resize(4400);  // the headers and nothing behind them
    WriteFile(L"cut.ogg", TFileBytes{bytes});
    for (const wchar_t* name : {L"empty.wav", L"cut.ogg"}) {
        EXPECT_EQ(LoadReplacement(old, name), nullptr) << StringToUtf8(name);
        std::filesystem::remove(name);
    }
}

static bool SaveFails(TWAVSample& sample, const String& name) {
    const int type = GetSampleFileType(ExtractFileExt(name));
    try {
        if (type == ftWavPack) SaveWavPackFile(sample, name, 0);
        if (type == ftMP3) return SaveMP3File(sample, name, 128, nullptr) != 0;
        if (type == ftOgg || type == ftFLAC) return SaveOggFile(sample, name, -0.5f) != 0;
    } catch (const Exception&) {
        return true;
    }
    return false;
}

TEST(SampleFiles, AMissingCodecLibraryIsReportedBeforeAnythingIsTouched) {
    const String folder = ExpandFileName(L"no codecs\\");
    ASSERT_TRUE(ForceFolders(folder));
    const String libraries[] = {L"Pellwick_x64.dll", L"LAMEEnc_x64.dll", L"WavpackDLL_x64.dll",
                                L"REX Shared Library_x64.dll"};
    for (const String& library : libraries) WriteFile(folder + library, {'n', 'o'});
    const std::vector<uint8_t> old = {'o', 'l', 'd'};
    WriteFile(L"precious.ZGR", MakeGrid());
    {
        for (const TUnit& unit : FormatUnits())
            if (unit.Stop) unit.Stop();
        const SharedFolder shared(folder);
        TWAVSample sample(1, sfInt16, 1000, true);
        for (const String extension : {L".flac", L".ogg", L".wv", L".mp3", L".rx2"}) {
            SCOPED_TRACE(StringToUtf8(extension));
            const String name = L"precious" + extension;
            WriteFile(name, old);
            EXPECT_TRUE(extension == L".rx2" || SaveFails(sample, name));
            EXPECT_EQ(ReadFileBytes(name), old);
            EXPECT_NE(extension == L".mp3" ? 1 : LoadSampleFile(sample, name), 0);
            EXPECT_EQ(sample.Length, 1000);
            EXPECT_EQ(sample.RegionCount(), 0);
            std::filesystem::remove(name);
        }
    }
    std::filesystem::remove(L"precious.ZGR");
    for (const String& library : libraries) std::filesystem::remove(folder + library);
    RemoveDirectoryW(folder.c_str());
}

// Recorders reserve room ahead. Zeros look like chunks, one every eight bytes, and hide the last page of an Ogg stream.
TEST(SampleFiles, WithRunsOfZerosTakeFewReads) {
    constexpr size_t zeros = 1 << 22;
    TWAVSample sample(2, sfInt16, 30000, true), loaded;
    Fill(sample);
    SaveWAVFile(sample, L"zeros.wav");
    SaveWavPackFile(sample, L"zeros.wv", 0);
    ASSERT_EQ(SaveOggFile(sample, L"zeros.ogg", -0.5f), 0);
    const struct {
        const wchar_t* Name;
        size_t Place;  // 0: the end
    } cases[] = {{L"zeros.wav", 12}, {L"zeros.wav", 44 + 120000}, {L"zeros.wv", 0}, {L"zeros.ogg", 0}};
    for (const auto& [name, place] : cases) {
        SCOPED_TRACE(StringToUtf8(name) + " " + std::to_string(place));
        const std::vector<uint8_t> original = ReadFileBytes(name);
        std::vector<uint8_t> bytes = original;
        bytes.insert(place ? bytes.begin() + ptrdiff_t(place) : bytes.end(), zeros, uint8_t(0));
        const auto size = uint32_t(bytes.size() - 8);
        if (place) std::memcpy(&bytes[4], &size, sizeof size);
        WriteFile(name, bytes);
        {
            const TReadCounter reads;
            EXPECT_EQ(LoadSampleFile(loaded, name), lrOk);
            EXPECT_LT(reads.Count, int(zeros / 4096));
        }
        EXPECT_EQ(loaded.Length, 30000);
        EXPECT_EQ(loaded.Title, sample.Title);
        WriteFile(name, original);
    }
    for (const wchar_t* name : {L"zeros.wav", L"zeros.wv", L"zeros.ogg"}) std::filesystem::remove(name);
}

TEST(SampleFiles, HeldByAProgramThatMayDeleteThemLoad) {
    TWAVSample sample(2, sfInt16, 30000, true), loaded;
    Fill(sample);
    SaveWAVFile(sample, L"held.wav");
    SaveWavPackFile(sample, L"held.wv", 0);
    SaveOggFile(sample, L"held.flac", 0.5f);
    SaveMP3File(sample, L"held.mp3", 128, nullptr);
    WriteFile(L"held.aif", MakeAIFF());
    for (const wchar_t* name : {L"held.wav", L"held.wv", L"held.flac", L"held.mp3", L"held.aif"}) {
        const HANDLE holder =
            CreateFileW(name, GENERIC_READ | DELETE, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                        OPEN_EXISTING, FILE_FLAG_DELETE_ON_CLOSE, nullptr);
        ASSERT_NE(holder, INVALID_HANDLE_VALUE);
        EXPECT_EQ(LoadSampleFile(loaded, name), lrOk) << StringToUtf8(name);
        CloseHandle(holder);
    }
}

TEST(SampleFiles, ThatFindTooLittleMemoryAreNotCalledDamaged) {
    TWAVSample sample(2, sfFloat32, 100000, true), loaded;
    Fill(sample);
    SaveWAVFile(sample, L"large.wav");
    SaveWavPackFile(sample, L"large.wv", 0);
    SaveOggFile(sample, L"large.flac", 0.5f);
    for (const wchar_t* name : {L"large.wav", L"large.wv", L"large.flac"}) {
        const FailingAllocation failing(1, size_t(sample.DataSize()));
        EXPECT_EQ(LoadSampleFile(loaded, name), lrNoMemory) << StringToUtf8(name);
        EXPECT_TRUE(failing.HasFailed());
        std::filesystem::remove(name);
    }
}

// A failure tells what the user can do something about.
TEST(SampleFiles, ThatCannotBeLoadedSayWhy) {
    constexpr size_t size = 2500000000;
    TFileBytes wav;
    wav.Text("RIFF").Little<4>(size + 36).Text("WAVEfmt ").Little<4>(16).Little<2>(1, 2).Little<4>(48000, 192000);
    wav.Little<2>(4, 16).Text("data").Little<4>(size);
    WriteFile(L"long.wav", wav);
    TFileStream(L"long.wav", fmOpenReadWrite).SetSize(int64_t(size) + 44);
    WriteFile(L"sizes.wav", TFileBytes().Text("RF64").Little<4>(-1).Text("WAVEds64").Little<4>(28).Zeros(28));
    WriteFile(L"notes.txt", TFileBytes().Text("Hello"));
    TFileBytes flac;  // 48 silent frames in four channels
    flac.Text("fLaC")
        .Big<4>(0x80000022, 0x10001000, 0x00001500, 0x00150BB8, 0x06F00000, 0x00300000, 0x00000000, 0x00000000,
                0x00000000, 0x0000FFF8, 0x6A38002F, 0x0B000000, 0x00000000, 0x00000000)
        .Big<1>(0x00, 0x70, 0x70);
    WriteFile(L"four.flac", flac);
    const struct {
        const wchar_t *Name, *Reason;
    } cases[] = {{L"long.wav", L"2 GB"},
                 {L"sizes.wav", L"RF64"},
                 {L"notes.txt", L"kind of file"},
                 {L"four.flac", L"two channels"}};
    TWAVSample loaded;
    for (const auto& [name, reason] : cases) {
        const String text = LoadFailure(LoadSampleFile(loaded, name));
        EXPECT_NE(text.find(reason), String::npos) << StringToUtf8(text);
        std::filesystem::remove(name);
    }
}

TEST(SampleFiles, ADiskThatGoesAwayIsAReadError) {
    constexpr wchar_t name[] = L"away.wav";
    TWAVSample sample(2, sfInt16, 200000, true), loaded;
    Fill(sample);
    for (const int mode : {wmStored, wm24Bit}) {
        SaveWAVFile(sample, name, mode);
        for (const int readable : {0, 16, 50, 300000}) {
            const TBrokenDisk broken(readable);
            EXPECT_EQ(LoadWAVFile(loaded, name), lrNoFile) << readable;
            EXPECT_TRUE(loaded.IsEmpty());
        }
        EXPECT_EQ(LoadWAVFile(loaded, name), lrOk);
    }

    // Nor does audio that was left in its file take the program along.
    SaveWAVFile(sample, name);
    loaded.LeaveInFile = true;
    ASSERT_EQ(LoadWAVFile(loaded, name), lrOk);
    ASSERT_FALSE(loaded.IsInMemory());
    {
        const TBrokenDisk broken;
        EXPECT_FALSE(loaded.EnsureInMemory());
        EXPECT_EQ(loaded.GetMappedSample(loaded.View, 100, 0), 0);
        TResampler player;
        player.SetSource(loaded);
        player.PlayPastEnd = true;
        std::vector<float> played(2000, 1.0f);
        player.Render(played.data(), 1000, true);
        EXPECT_EQ(played, std::vector<float>(2000));
    }
    EXPECT_TRUE(loaded.EnsureInMemory());
    EXPECT_EQ(std::memcmp(loaded.Data.Get(), sample.Data.Get(), size_t(sample.DataSize())), 0);
    std::filesystem::remove(name);
}

TEST(SampleFiles, AFailedSaveIsReportedAndLeavesTheOldFile) {
    TWAVSample sample(1, sfInt16, 100000, true);
    Fill(sample);
    for (const String extension : {L".flac", L".ogg", L".wv", L".mp3"}) {
        const String name = L"precious" + extension;
        TFileStream(name, fmCreate).WriteBuffer("old", 3);
        {
            const TFileStream open(name, fmOpenRead);  // can't be replaced now
            EXPECT_TRUE(SaveFails(sample, name)) << StringToUtf8(name);
        }
        EXPECT_EQ(ReadFileBytes(name), (std::vector<uint8_t>{'o', 'l', 'd'}));
        std::filesystem::remove(name);
        EXPECT_TRUE(SaveFails(sample, L"no such folder\\new" + extension));
    }
    TStringList left;
    const String temporary[] = {L".TMP"};
    EXPECT_FALSE(FindFiles(L".\\", temporary, left, 0));
}

TEST(SampleFiles, AFullDiskIsNamedAndLeavesTheOldFile) {
    TWAVSample sample(2, sfFloat32, 60000, true);
    for (int i = 0; i < sample.Length; ++i) sample.SetSample(i, i & 1, float(i * 7919 % 10007) / 10007 - 0.5f);
    const struct {
        const wchar_t* Name;
        std::function<int(TWAVSample&, const String&)> Save;
    } cases[] = {
        {L"full.wav", [](auto& s, auto& name) { return SaveWAVFile(s, name), 0; }},
        {L"full24.wav", [](auto& s, auto& name) { return SaveWAVFile(s, name, wm24Bit), 0; }},
        {L"full.wv", [](auto& s, auto& name) { return SaveWavPackFile(s, name, 0), 0; }},
        {L"full.mp3", [](auto& s, auto& name) { return SaveMP3File(s, name, 128, nullptr); }},
        {L"full.ogg", [](auto& s, auto& name) { return SaveOggFile(s, name, -0.5f); }},
        {L"full.flac", [](auto& s, auto& name) { return SaveFLACFile(s, name, 24, 0.5f); }},
    };
    const std::vector<uint8_t> old = {'o', 'l', 'd'};
    const String reason = EOSError(ERROR_DISK_FULL).Message();
    for (const auto& [name, save] : cases) {
        SCOPED_TRACE(StringToUtf8(name));
        EXPECT_EQ(save(sample, name), 0);
        const int64_t size = GetFileSizeOf(name);
        WriteFile(name, old);
        for (const int64_t room : {int64_t(0), int64_t(100), int64_t(9000), size - 1}) {
            String message;
            try {
                const TFullDisk disk(room);
                save(sample, name);
            } catch (const Exception& e) {
                message = e.Message();
            }
            EXPECT_NE(message.find(reason), String::npos) << StringToUtf8(message);
            EXPECT_EQ(ReadFileBytes(name), old);
        }
        EXPECT_EQ(save(sample, name), 0) << "with room again";
        EXPECT_EQ(GetFileSizeOf(name), size);
        EXPECT_GT(size, 9000);
        std::filesystem::remove(name);
    }
    TStringList left;
    const String temporary[] = {L".TMP"};
    EXPECT_FALSE(FindFiles(L".\\", temporary, left, 0));
}

TEST(SampleFiles, AFullDiskIsReportedBehindTheAudioToo) {
    TWAVSample sample(1, sfInt16, 1000, true);
    sample.AddRegion("kept", 10, 99);
    struct TFullDisk : TMemoryStream {
        int64_t Room = INT64_MAX;
        size_t Write(const void* buffer, size_t count) override {
            return GetPosition() + int64_t(count) > Room ? 0 : TMemoryStream::Write(buffer, count);
        }
    } whole;
    SaveWavPackStream(sample, whole, 0);
    for (int64_t room = 0; room < whole.GetSize(); room += 7) {
        TFullDisk disk;
        disk.Room = room;
        EXPECT_THROW(SaveWavPackStream(sample, disk, 0), Exception) << room;
    }
}

TEST(SampleFiles, MonoMP3BecomesStereoWhereOnlyThatIsAllowed) {
    TWAVSample sample(1, sfInt16, 30000, true);
    Fill(sample);
    ASSERT_EQ(SaveMP3File(sample, L"mono.mp3", 192, nullptr), 0);
    const uint8_t before = std::exchange(AllowedSampleChannels, 1 << 2);
    TWAVSample loaded;
    EXPECT_EQ(LoadSampleFile(loaded, L"mono.mp3"), 0);
    AllowedSampleChannels = before;
    ASSERT_EQ(loaded.Channels, 2);
    EXPECT_NEAR(loaded.Length, 30000, 3500);
    EXPECT_EQ(loaded.GetSample(9000, 0), loaded.GetSample(9000, 1));
    std::filesystem::remove(L"mono.mp3");
}
