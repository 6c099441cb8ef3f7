// The part of codec_exchange.sh that runs here: reads the files in the folder "theirs" and fills the folder "ours".
#include <gtest/gtest.h>

#include <cmath>

#include "core/FileTools.h"
#include "formats/FileBytes.h"
#include "formats/SmpLoader.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/SmpSaver_MP3.h"

// How far two decoders of the same file may be apart.
static double Tolerance(const std::string& name) {
    if (name.ends_with(".mp3")) return 3.0 / 32768;  // decoded to 16 bits
    if (name.ends_with(".ogg")) return 1.0 / 32768;
    if (name.ends_with("-8.aif")) return 1.0 / 127;
    return 0;
}

TEST(CodecExchange, FilesOfOtherProgramsSoundTheSame) {
    if (ExchangeFolder().empty()) GTEST_SKIP();
    TStringList files;
    const String extensions[] = {L".FLAC", L".OGG", L".WV", L".AIF", L".AIFF", L".MP3"};
    ASSERT_TRUE(FindFiles(ExchangeFolder() + L"theirs\\", extensions, files, 0));
    EXPECT_EQ(files.Count(), 43);
    for (int i = 0; i < files.Count(); ++i) {
        const std::string name = StringToUtf8(ExtractFileName(files[i]));
        SCOPED_TRACE(name);
        const bool mp3 = name.ends_with(".mp3");
        TMemoryStream raw;
        raw.LoadFromFile(files[i] + L".raw");
        const auto* expected = reinterpret_cast<const float*>(raw.Memory());
        TWAVSample sample;
        if (LoadSampleFile(sample, files[i]) != 0) {
            ADD_FAILURE() << "not loaded";
            continue;
        }
        const int length = int(raw.GetSize() / 4 / sample.Channels);
        EXPECT_EQ(sample.SampleRate, name.ends_with("-22k.mp3") ? 22050 : 48000);
        EXPECT_EQ(sample.Length, length);
        if (mp3 || name.ends_with(".flac") || name.ends_with(".ogg")) {
            EXPECT_EQ(sample.Title, name.ends_with("-v1.mp3") ? L"Old hall" : L"Gro\u00dfe Halle");
            EXPECT_EQ(sample.Comment, L"dark");
        }

        double largest = 0;
        for (int f = 0; f < std::min(sample.Length, length); ++f)
            for (int c = 0; c < sample.Channels; ++c)
                largest =
                    std::max(largest, double(std::abs(sample.GetSample(f, c) - expected[f * sample.Channels + c])));
        EXPECT_LE(largest, Tolerance(name));
    }
}

TEST(CodecExchange, FilesForOtherPrograms) {
    if (ExchangeFolder().empty()) GTEST_SKIP();
    for (const int channels : {1, 2})
        for (const int format : {sfInt16, sfFloat32}) {
            TWAVSample sample(channels, format, 20001, true);
            // Values that 24-bit integers hold exactly.
            for (int f = 0; f < sample.Length; ++f)
                for (int c = 0; c < channels; ++c)
                    sample.SetSample(f, c, float(std::round(std::sin(f * 0.05 * (c + 1)) * 8000000)) / 8388608);
            sample.SampleRate = 48000;
            sample.Title = L"Gro\u00dfe Halle";
            const String end = L"-" + IntToStr(channels) + L"-" + IntToStr(format) + L".";
            const auto name = [&](const wchar_t* begin, const wchar_t* extension) {
                return ExchangeFolder() + L"ours\\" + begin + end + extension;
            };
            EXPECT_EQ(SaveFLACFile(sample, name(L"flac", L"flac"), format == sfInt16 ? 16 : 24, 0.625f), 0);
            EXPECT_EQ(SaveOggFile(sample, name(L"vorbis", L"ogg"), -0.5f), 0);
            EXPECT_EQ(SaveMP3File(sample, name(L"mp3", L"mp3"), 192, nullptr), 0);
            EXPECT_EQ(SaveMP3FileVBR(sample, name(L"vbr", L"mp3"), 128, 256, nullptr), 0);
            SaveWavPackFile(sample, name(L"lossless", L"wv"), 0);
            SaveWavPackFile(sample, name(L"hybrid", L"wv"), -5);
            sample.ConvertFormat(channels, sfFloat32);
            for (const wchar_t* begin : {L"flac", L"lossless"}) {
                TFileStream raw(name(begin, L"raw"), fmCreate);
                sample.WriteData(raw, 0, sample.Length - 1);
            }
        }
}
