// The sample object: storage, conversion, copying and tempo.
#include "sample/WAV.h"

#include <gtest/gtest.h>

TEST(Sample, FormatConversionKeepsTheSound) {
    TWAVSample sample(2, sfFloat32, 3, true);
    const float frames[] = {0.5f, -0.5f, 1, 0.5f, 2, 2};
    std::copy(frames, frames + 6, sample.FloatPtr());
    sample.ConvertFormat(1, sfInt16, true);  // already wider
    EXPECT_EQ(sample.Channels, 2);
    EXPECT_EQ(sample.Format, sfFloat32);
    TWAVSample clipped(sample, true);
    clipped.ConvertFormat(1, sfInt16);
    EXPECT_EQ(clipped.Int16Ptr()[0], 0);
    EXPECT_EQ(clipped.Int16Ptr()[1], 24575);
    EXPECT_EQ(clipped.Int16Ptr()[2], 32767);
    sample.ConvertFormat(1, sfInt16, false, true);
    EXPECT_EQ(sample.Int16Ptr()[1], 12288);  // turned down with the peak of 2
    EXPECT_EQ(sample.Int16Ptr()[2], 32767);
    sample.ConvertFormat(2, sfFloat32);
    EXPECT_FLOAT_EQ(sample.FloatPtr()[3], 0.375f);
}

TEST(Sample, LongConversionsAgreeWithSingleFrames) {
    TWAVSample sample(1, sfInt16, 10007, false);
    for (int i = 0; i < sample.Length; ++i) *sample.Int16Ptr(i) = int16_t(i * 7919);
    TWAVSample wide(sample, true);
    wide.ConvertFormat(2, sfFloat32);
    for (int i = 0; i < sample.Length; ++i) {
        ASSERT_EQ(wide.GetSample(i, 0), sample.GetSample(i, 0));
        ASSERT_EQ(wide.GetSample(i, 1), sample.GetSample(i, 0));
    }
}

TEST(Sample, DataCanBeCopiedOrHandedOver) {
    TWAVSample source(2, sfInt16, 100, true);
    source.SetSample(5, 1, 1);
    source.SetSample(6, 1, -1);
    source.Title = L"Hall";
    EXPECT_EQ(source.Int16Ptr(5)[1], 32767);
    EXPECT_EQ(source.Int16Ptr(6)[1], -32768);
    TWAVSample format(source, false);
    EXPECT_EQ(format.Length, 0);
    EXPECT_EQ(format.Title, L"Hall");
    TWAVSample taker;
    taker.Assign(std::move(source), spTakeData);
    EXPECT_EQ(taker.Length, 100);
    EXPECT_EQ(taker.Int16Ptr(5)[1], 32767);
    EXPECT_TRUE(source.IsEmpty());
    EXPECT_EQ(source.Data.Get(), nullptr);
}

TEST(Sample, RangesBeyondTheDataReadAsSilence) {
    TWAVSample sample(1, sfInt16, 10, false);
    for (int i = 0; i < 10; ++i) *sample.Int16Ptr(i) = int16_t(i + 1);
    TFrameBuffer storage;
    const auto* frames = reinterpret_cast<const int16_t*>(sample.GetRangeBuffer(-2, 1, storage));
    EXPECT_EQ(storage.Size(), 8u);
    EXPECT_EQ(std::vector<int16_t>(frames, frames + 4), (std::vector<int16_t>{0, 0, 1, 2}));
    EXPECT_EQ(sample.GetRangeBuffer(2, 9, storage), sample.FramePtr(2));
}

TEST(Sample, NumberOfBeatsWaitsForTheLength) {
    TWAVSample sample;
    sample.SetNumBeats(8);
    EXPECT_EQ(sample.Tempo, -8);
    sample.Allocate(88200, true);
    sample.ResolveTempo();
    EXPECT_DOUBLE_EQ(sample.Tempo, 240);
}

TEST(Sample, RecordingGrowsWithoutCopyingEveryTime) {
    TFrameBuffer buffer;
    int moves = 0;
    for (size_t size = 1000; size < 1000000; size += 1000) {
        const uint8_t* before = buffer.Get();
        ASSERT_TRUE(buffer.Resize(size));
        if (before != buffer.Get()) ++moves;
        buffer.Get()[size - 1] = uint8_t(size / 1000);
    }
    EXPECT_LT(moves, 30);
    EXPECT_EQ(buffer.Get()[499999], uint8_t(500));
}

TEST(Sample, DescribesItself) {
    TWAVSample sample;
    EXPECT_EQ(sample.GetDescription(0), L"44100Hz, 16Bit int stereo, 0:000");
    sample.Allocate(66150, true);
    sample.FileName = L"C:\\Sounds\\Kick.wav";
    EXPECT_EQ(sample.GetDescription(0), L"Kick 44100Hz, 16Bit int stereo, 1:500");
    EXPECT_EQ(sample.GetDescription(1), L"44100Hz, 16Bit int stereo, 1:500");
}
