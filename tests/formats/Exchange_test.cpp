// The part of exchange.sh that runs here: reads the files in the folder "theirs" and fills the folder "ours".
#include <gtest/gtest.h>

#include <cmath>

#include "core/FileTools.h"
#include "formats/FileBytes.h"
#include "formats/WAVFiles.h"

TEST(Exchange, FilesOfOtherProgramsLoadWithTheSameSamples) {
    if (ExchangeFolder().empty()) GTEST_SKIP();
    TStringList files;
    const String wav[] = {L".WAV"};
    ASSERT_TRUE(FindFiles(ExchangeFolder() + L"theirs\\", wav, files, 0));
    EXPECT_EQ(files.Count(), 36);
    for (int i = 0; i < files.Count(); ++i) {
        const std::string name = StringToUtf8(ExtractFileName(files[i]));
        TMemoryStream raw;
        raw.LoadFromFile(ChangeFileExt(files[i], L".raw"));
        const auto* expected = reinterpret_cast<const float*>(raw.Memory());
        TWAVSample sample;
        ASSERT_EQ(LoadWAVFile(sample, files[i]), lrOk) << name;
        ASSERT_EQ(int64_t(sample.Length) * sample.Channels * 4, raw.GetSize()) << name;
        EXPECT_EQ(sample.Title.starts_with(L"Hall "), name.starts_with("ffmpeg")) << name;
        for (int f = 0; f < sample.Length; ++f)
            for (int c = 0; c < sample.Channels; ++c)
                ASSERT_EQ(sample.GetSample(f, c), expected[f * sample.Channels + c]) << name << " frame " << f;
    }
}

TEST(Exchange, FilesForOtherPrograms) {
    if (ExchangeFolder().empty()) GTEST_SKIP();
    for (const int channels : {1, 2})
        for (const int format : {sfInt16, sfFloat32})
            for (const int mode : {wmStored, wm24Bit}) {
                if (format == sfInt16 && mode == wm24Bit) continue;  // rescaled on the way
                TWAVSample sample(channels, format, 4411, true);
                // Values that 24-bit integers hold exactly.
                for (int f = 0; f < sample.Length; ++f)
                    for (int c = 0; c < channels; ++c)
                        sample.SetSample(f, c, float(std::round(std::sin(f * 0.05 * (c + 1)) * 8000000)) / 8388608);
                sample.Title = L"Gro\u00dfe Halle";
                sample.SetLoop(100, 2000);
                sample.AddRegion("odd", 10, 99);
                sample.GetRegion(0)->Info = "of the left hand";
                sample.AddRegion("end", 4000, MarkerEnd);
                const String name =
                    ExchangeFolder() + L"ours\\" + IntToStr(channels) + IntToStr(format) + IntToStr(mode) + L".wav";
                SaveWAVFile(sample, name, mode);
                sample.ConvertFormat(channels, sfFloat32);
                TFileStream raw(ChangeFileExt(name, L".raw"), fmCreate);
                sample.WriteData(raw, 0, sample.Length - 1);
            }
}
