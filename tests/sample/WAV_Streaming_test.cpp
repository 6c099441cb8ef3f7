#include "sample/WAV_Streaming.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "core/FileTools.h"
#include "formats/WAVFiles.h"

TEST(Streaming, OneThreadRunsWhileSamplesAreLeftInTheirFiles) {
    const String name = GetTempFolder() + L"halvorin_stream.wav";
    TWAVSample silence(2, sfInt16, 500000, true);
    SaveWAVFile(silence, name);
    const auto useOne = [&] {
        for (int i = 0; i < 10; ++i) {
            TWAVSample sample;
            sample.LeaveInFile = true;
            ASSERT_EQ(LoadWAVFile(sample, name), lrOk);
            sample.Streamer->SetPlayPos(i * 100000);  // also beyond the end
            TWAVSample copy(sample, true);
            EXPECT_TRUE(IsWAVStreamingThreadRunning());
        }
    };
    std::thread other(useOne);
    useOne();
    other.join();
    EXPECT_FALSE(IsWAVStreamingThreadRunning());
    std::filesystem::remove(name);
}

TEST(Streaming, WindowsWalkForwardToTheEndOfTheSpan) {
    const String name = GetTempFolder() + L"halvorin_ahead.wav";
    TWAVSample silence(2, sfInt16, 100000, true);
    SaveWAVFile(silence, name);
    TWAVSample sample;
    sample.LeaveInFile = true;
    ASSERT_EQ(LoadWAVFile(sample, name), lrOk);
    TWAVMapView view;
    int windows = 0;
    while (view.ReadAhead(sample, 0, 441000) && windows < 100) ++windows;
    EXPECT_EQ(windows, 7);  // 400044 bytes in granules of 65536
    EXPECT_FALSE(view.ReadAhead(sample, 0, 441000));
    sample.Reset(true);
    std::filesystem::remove(name);
}
