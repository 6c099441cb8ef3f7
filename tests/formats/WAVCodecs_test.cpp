#include "formats/WAVCodecs.h"

#include <gtest/gtest.h>

#include <cmath>

#include "formats/CompressedWAV.h"
#include "formats/WAVFiles.h"

template <class Dest>
static std::vector<Dest> Convert(const TWaveFormat& from, const TWaveFormat& to, std::vector<uint8_t> bytes) {
    TFrameBuffer dest;
    EXPECT_EQ(ConvertWAVData(bytes, dest, from, to), crOk);
    const Dest* values = reinterpret_cast<const Dest*>(dest.Get());
    return {values, values + dest.Size() / sizeof(Dest)};
}

static std::vector<uint8_t> Bytes(auto... values) {
    std::vector<uint8_t> bytes;
    const auto add = [&](auto value) {
        const auto* p = reinterpret_cast<const uint8_t*>(&value);
        bytes.insert(bytes.end(), p, p + sizeof value);
    };
    (add(values), ...);
    return bytes;
}

TEST(WAVCodecs, PlainFormatsAreReadExactly) {
    const auto pcm = [](int channels, int bits) {
        return TWaveFormat::Uncompressed(WaveTagPCM, channels, 48000, bits);
    };
    const auto floats = [](int channels, int bits) {
        return TWaveFormat::Uncompressed(WaveTagFloat, channels, 48000, bits);
    };
    using ints = std::vector<int16_t>;
    using reals = std::vector<float>;
    EXPECT_EQ(Convert<int16_t>(pcm(1, 8), pcm(1, 16), {128, 0, 255}), (ints{0, -32768, 32512}));
    EXPECT_EQ(Convert<float>(pcm(1, 24), floats(1, 32), {0xFF, 0xFF, 0x7F, 0, 0, 0x80}), (reals{0.99999988f, -1}));
    EXPECT_EQ(Convert<int16_t>(pcm(1, 24), pcm(1, 16), {0xFF, 0xFF, 0x7F}), (ints{32767}));
    EXPECT_EQ(Convert<float>(floats(1, 64), floats(1, 32), Bytes(0.25, -3.0)), (reals{0.25f, -3}));
    EXPECT_EQ(Convert<int16_t>(floats(1, 32), pcm(1, 16), Bytes(0.5f, -3.0f)), (ints{16384, -32768}));
    EXPECT_EQ(Convert<int16_t>(pcm(2, 16), pcm(1, 16), Bytes(int16_t(-100), int16_t(300))), (ints{100}));
    EXPECT_EQ(Convert<float>(floats(2, 32), floats(1, 32), Bytes(1.0f, 0.5f)), (reals{0.75f}));
    // More channels give the first two.
    EXPECT_EQ(Convert<int16_t>(pcm(3, 16), pcm(2, 16), Bytes(int16_t(1), int16_t(2), int16_t(3))), (ints{1, 2}));
}

TEST(WAVCodecs, FloatsThatClaimToBeIntegersAreFound) {
    const TWaveFormat pcm = TWaveFormat::Uncompressed(WaveTagPCM, 1, 48000, 32);
    const TWaveFormat to = TWaveFormat::Uncompressed(WaveTagFloat, 1, 48000, 32);
    EXPECT_EQ(Convert<float>(pcm, to, Bytes(16384.0f, -32768.0f)), (std::vector<float>{0.5f, -1}));
    EXPECT_EQ(Convert<float>(pcm, to, Bytes(0x60000000, -0x60000000)), (std::vector<float>{0.75f, -0.75f}));
    EXPECT_EQ(Convert<float>(pcm, to, Bytes(0, -1, 1)), (std::vector<float>{0, -0x1p-31f, 0x1p-31f}));  // quiet
}

TEST(WAVCodecs, LoopPointsNearEachOtherMakeOneZone) {
    TWAVSample sample(1, sfInt16, 44100, true);
    sample.SetLoop(20000, 30000);
    sample.AddRegion("", 20500, MarkerEnd);
    const auto hints = MakeLoopHints(sample, sample.Length);
    ASSERT_EQ(hints.size(), 2u);
    EXPECT_EQ(hints[0].First, 20000 - 662);
    EXPECT_EQ(hints[0].Length, 2205 + 2 * 662);
    EXPECT_EQ(hints[0].Before, 662);
    EXPECT_EQ(hints[1].First, 30000 - 662 - 2205);
}

// IMA ADPCM: every system has it.
static TWaveFormat Adpcm(int rate) {
    const std::vector<uint8_t> bytes = Bytes(uint16_t(0x11), uint16_t(1), rate, rate * 256 / 505, uint16_t(256),
                                             uint16_t(4), uint16_t(2), uint16_t(505));
    return TWaveFormat(bytes.data(), bytes.size());
}

TEST(WAVCodecs, CompressedFilesKeepTheSoundAndThePositions) {
    for (const int rate : {44100, 22050}) {
        TWAVSample sample(1, sfFloat32, 100001, true);
        for (int i = 0; i < sample.Length; ++i) *sample.FloatPtr(i) = float(0.5 * std::sin(i * 0.02));
        sample.AddRegion("late", 80000, 90000);
        TCompressedWAVSample compressed(sample);
        compressed.SetChosenFormat(Adpcm(rate));
        TMemoryStream stream;
        SaveWAVToStream(compressed, stream, 0, compressed.Length - 1, 0, wmStored);
        EXPECT_LT(stream.GetSize(), 60000);

        TWAVSample loaded;
        ASSERT_EQ(LoadWAVFromMemory(loaded, stream.Contents()), lrOk);
        const int factor = 44100 / rate;
        EXPECT_EQ(loaded.SampleRate, rate);
        EXPECT_NEAR(loaded.Length, sample.Length / double(factor), 0.5);
        ASSERT_EQ(loaded.RegionCount(), 1);
        EXPECT_EQ(loaded.Regions[0].SampleStart, 80000 / factor);
        double error = 0;
        for (int i = 1000; i < 90000 / factor; ++i)
            error = std::max(error, std::abs(double(loaded.GetSample(i, 0)) - 0.5 * std::sin(i * factor * 0.02)));
        EXPECT_LT(error, 0.05);
    }
}

// Some systems' codecs add both channels up.
TEST(WAVCodecs, LoudSoundKeepsItsLevelInAFormatOfOtherChannels) {
    const TWaveFormat formats[] = {Adpcm(44100), TWaveFormat::Uncompressed(WaveTagPCM, 1, 22050, 16),
                                   TWaveFormat::Uncompressed(WaveTagPCM, 2, 22050, 16)};
    for (const TWaveFormat& format : formats)
        for (const int channels : {1, 2}) {
            TWAVSample sample(channels, sfFloat32, 44100, true);
            for (int i = 0; i < sample.Length; ++i)
                for (int c = 0; c < channels; ++c) sample.SetSample(i, c, float(0.8 * std::sin(i * 0.02)));
            TCompressedWAVSample compressed(sample);
            compressed.SetChosenFormat(format);
            TMemoryStream stream;
            SaveWAVToStream(compressed, stream, 0, compressed.Length - 1, 0, wmStored);
            TWAVSample loaded;
            ASSERT_EQ(LoadWAVFromMemory(loaded, stream.Contents()), lrOk);
            ASSERT_EQ(loaded.Channels, format->Channels);
            for (int c = 0; c < loaded.Channels; ++c) {
                double sum = 0;
                for (int i = 0; i < loaded.Length; ++i) sum += loaded.GetSample(i, c) * loaded.GetSample(i, c);
                EXPECT_NEAR(std::sqrt(sum / loaded.Length), 0.8 / std::sqrt(2), 0.01) << channels;
            }
        }
}
