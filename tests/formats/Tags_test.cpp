// The tags of MP3 files and the headers of their frames.
#include <gtest/gtest.h>

#include <filesystem>

#include "formats/ByteReader.h"
#include "formats/FileBytes.h"
#include "formats/ID3v1.h"
#include "formats/ID3v2_Ext.h"
#include "formats/MPEGFrames.h"

static TFileBytes Tag(int version, const TFileBytes& frames, int flags = 0) {
    const size_t size = frames.Bytes.size();
    return TFileBytes().Text("ID3").Big<1>(version, 0, flags, 0, 0, size >> 7, size & 0x7F).Add(frames);
}

static TFileBytes Frame(std::string_view id, std::string_view data) {
    TFileBytes frame;
    if (id.size() == 3) return frame.Text(id).Big<3>(data.size()).Text(data);
    return frame.Text(id).Big<4>(data.size()).Zeros(2).Text(data);
}

TEST(Tags, FramesInEveryEncoding) {
    using namespace std::string_view_literals;
    TFileBytes frames;
    frames.Add(Frame("TIT2", "\1\xFF\xFEH\0a\0l\0l\0"sv))
        .Add(Frame("TPE1", "\1\xFE\xFF\0A\0d\0a"sv))
        .Add(Frame("TRCK", "\0007/12"sv))
        .Add(Frame("TCON", "\0(17)Rock"sv))
        .Add(Frame("COMM", "\0eng\0hello"sv))
        .Add(Frame("TBPM", "\000120\0"sv))
        .Add(Frame("APIC", std::string(300, 'x')))
        .Add(Frame("TYER", "\0002001"sv))
        .Zeros(5);
    TID3v2 tag;
    tag.ReadFromBytes(Tag(3, frames).Bytes);
    EXPECT_EQ(tag.Title, "Hall");
    EXPECT_EQ(tag.Artist, "Ada");
    EXPECT_EQ(tag.Track, 7);
    EXPECT_EQ(tag.Genre, "Rock");
    EXPECT_EQ(tag.Comment, "hello");
    EXPECT_EQ(tag.BPM, "120");
    EXPECT_EQ(tag.Year, "2001");

    tag.ReadFromBytes(Tag(2, Frame("TT2", "\0Hall"sv).Add(Frame("COM", "\1eng\xFF\xFEx\0\0\0\xFF\xFEh\0i\0"sv))).Bytes);
    EXPECT_EQ(tag.Title, "Hall");
    EXPECT_EQ(tag.Comment, "hi");
    tag.ReadFromBytes(Tag(4, Frame("TIT2", "\0Hall"sv)).Bytes);
    EXPECT_TRUE(tag.Exists && tag.Title.empty());
    tag.ReadFromBytes(Tag(3, Frame("TIT2", "\0Hall"sv), 0x40).Bytes);
    EXPECT_FALSE(tag.Exists);
}

TEST(Tags, TheCommentIsWhatAUserWrote) {
    using namespace std::string_view_literals;
    const auto comment = [](std::initializer_list<std::string_view> frames) {
        TFileBytes bytes;
        for (const auto& frame : frames) bytes.Add(Frame("COMM", frame));
        TID3v2 tag;
        tag.ReadFromBytes(Tag(3, bytes).Bytes);
        return tag.Comment;
    };
    constexpr auto volume = "\0engVolume\0 000002A1 00000C0F 0000B1D2"sv, plain = "\1eng\xFF\xFE\0\0\xFF\xFEh\0i\0"sv,
                   described = "\0engNote\0at night"sv;
    EXPECT_EQ(comment({plain, volume, described}), "hi");
    EXPECT_EQ(comment({volume, described, plain}), "hi");
    EXPECT_EQ(comment({volume, described}), "at night");
    EXPECT_EQ(comment({volume}), "");
}

TEST(Tags, ReplaceOlderOnesAndLeaveTheAudioAlone) {
    const String name = L"tagged.mp3";
    const std::string audio(1000, 'a');
    const auto content = [&] {
        const auto bytes = ReadFileBytes(name);
        return std::string(bytes.begin(), bytes.end());
    };
    {
        TFileStream file(name, fmCreate);
        file.WriteBuffer(audio.data(), audio.size());
    }
    TID3v2 tag;
    tag.SetTitle(std::string(189, 't'));  // 200 bytes with its header
    ASSERT_TRUE(tag.SaveToFile(name));
    EXPECT_EQ(content().substr(0, 10), std::string("ID3\3\0\0\0\0\1\110", 10));
    tag.SetTitle("short ");
    tag.SetComment("text");
    ASSERT_TRUE(tag.SaveToFile(name));
    EXPECT_TRUE(content().ends_with(audio) && content().size() < 1060);
    TID3v2 read;
    ASSERT_TRUE(read.ReadFromFile(name));
    EXPECT_EQ(read.Title, "short");
    EXPECT_EQ(read.Comment, "text");
    {
        const TFileStream open(name, fmOpenRead | fmShareDenyNone);
        EXPECT_FALSE(tag.SaveToFile(name));
    }
    const std::string before = content();

    TID3Tag old;
    old.SetFileName(name);
    EXPECT_EQ(old.Title, "");
    old.SetTitle("A title that is longer than thirty characters");
    old.Genre = "hard rock";
    old.WriteTag();
    EXPECT_EQ(content().size(), before.size() + 128);
    TID3Tag again;
    again.SetFileName(name);
    EXPECT_EQ(again.Title, "A title that is longer than th");
    EXPECT_EQ(again.Genre, "Hard Rock");
    std::filesystem::remove(name);
}

TEST(MPEGFrames, AreFoundBehindStraySyncBytes) {
    TFileBytes data;
    data.Big<4>(0xFFFB9064).Zeros(50);  // what follows at a frame's distance is none
    const size_t begin = data.Bytes.size();
    for (int i = 0; i < 3; ++i) data.Big<4>(0xFFFB9064).Zeros(413);
    EXPECT_EQ(DecodeMPEGFrameHeader(data.Bytes, begin).FrameLength, 417);
    const auto format = FindFirstMPEGFrame(data.Bytes);
    ASSERT_TRUE(format);
    EXPECT_EQ((*format)->SamplesPerSec, 44100u);
    EXPECT_EQ((*format)->Channels, 2);
    EXPECT_EQ((*format)->AvgBytesPerSec, 16000u);
    data.Bytes.resize(begin + 2 * 417);  // only two frames
    EXPECT_FALSE(FindFirstMPEGFrame(data.Bytes));
    EXPECT_TRUE(GetMPEGWaveFormat(data.Bytes));
}

TEST(MPEGFrames, OfOneStreamAgree) {
    // Headers that lie right, but are of other rates
    TFileBytes mixed;
    for (const uint32_t header : {0xFFFB9064, 0xFFFB9464, 0xFFFB9864}) mixed.Big<4>(header).Zeros(413);
    EXPECT_FALSE(FindFirstMPEGFrame(mixed.Bytes));
    EXPECT_FALSE(GetMPEGWaveFormat(mixed.Bytes));

    // A free bitrate: 200 kbit/s take 600 bytes at 48000 Hz. A frame holds what looks like one of 128 kbit/s.
    TFileBytes free;
    for (int i = 0; i < 4; ++i) free.Big<4>(0xFFFB0464).Zeros(96).Big<4>(0xFFFB9464).Zeros(496);
    const auto format = FindFirstMPEGFrame(free.Bytes);
    ASSERT_TRUE(format);
    EXPECT_EQ((*format)->SamplesPerSec, 48000u);
    EXPECT_EQ((*format)->AvgBytesPerSec, 25000u);
}

TEST(MPEGFrames, AreJoinedWithoutWhatLiesBetween) {
    for (const auto& [header, length] : {std::pair(0xFFFB9064, 417), std::pair(0xFFFB0464, 600)}) {  // and a free rate
        TFileBytes frames, stream;
        const auto add = [&](int count) {
            for (int i = 0; i < count; ++i)
                for (TFileBytes* to : {&frames, &stream}) to->Big<4>(header).Zeros(size_t(length - 4));
        };
        stream.Text("TAG").Zeros(70000).Big<4>(header).Zeros(99);
        add(4);
        stream.Text("damage").Big<4>(0xFFFB9864);
        add(3);
        stream.Text("APETAGEX").Zeros(3000);
        const auto format = FindFirstMPEGFrame(stream.Bytes);
        ASSERT_TRUE(format);
        EXPECT_TRUE(JoinMPEGFrames(stream.Bytes, *format).Frames == frames.Bytes);
    }
}

TEST(MPEGFrames, TellWhereTheSoundLies) {
    const struct {
        uint32_t Header;
        int InfoAt, FrameLength, AudioLength;
    } cases[] = {
        {0xFFFB9064, 36, 417, 1152},
        {0xFFFB90E4, 21, 417, 1152},  // mono
        {0xFFF38064, 21, 208, 576},   // 22050 Hz
        {0xFFF380E4, 13, 208, 576},   // 22050 Hz, mono
    };
    for (const auto& c : cases) {
        TFileBytes stream;
        stream.Big<4>(c.Header).Zeros(size_t(c.InfoAt - 4)).Text("Info").Big<4>(15, 5).Zeros(108).Text("LAME");
        stream.Zeros(17).Big<3>(576 << 12 | 1200).Zeros(size_t(c.FrameLength - c.InfoAt - 144));
        for (int i = 0; i < 5; ++i) stream.Big<4>(c.Header).Zeros(size_t(c.FrameLength - 4));
        for (const bool isCut : {false, true}) {
            if (isCut) stream.Bytes.resize(stream.Bytes.size() - 100);
            const TMPEGAudio audio = JoinMPEGFrames(stream.Bytes, *GetMPEGWaveFormat(stream.Bytes));
            EXPECT_EQ(audio.Frames.size(), size_t(5 * c.FrameLength - (isCut ? 100 : 0)));
            EXPECT_EQ(audio.Length, (isCut ? 4 : 5) * c.AudioLength);
            EXPECT_EQ(audio.Before, 576 + 529);
            EXPECT_EQ(audio.After, isCut ? 0 : 1200 - 529);
        }
    }
}

TEST(MPEGFrames, TellLengthAndEncoder) {
    const auto frames = [](uint32_t header, int length, int count) {
        TFileBytes data;
        data.Zeros(7);
        for (int i = 0; i < count; ++i) data.Big<4>(header).Zeros(size_t(length - 4));
        return data.Bytes;
    };
    // Two frames of 417 bytes, but 1000 of 288 on average: 26 s at 88 kbit/s
    const auto variable = [&](uint32_t header, int infoAt, int length) {
        TFileBytes data;
        data.Big<4>(header).Zeros(size_t(infoAt - 4)).Text("Xing").Big<4>(15, 1000).Zeros(size_t(length - infoAt - 12));
        data.Big<4>(header).Zeros(288000 - data.Bytes.size());
        return data.Bytes;
    };
    const struct {
        std::vector<uint8_t> Stream;
        int Result, Duration, Bitrate;
        const char* Encoder;
    } cases[] = {
        {frames(0xFFFB9064, 417, 400), 0, 10, 128, "Encoder nicht erkannt"},
        {frames(0xFFFB9044, 417, 400), 0, 10, 128, "l3Enc"},
        {frames(0xFFFB906C, 417, 400), 0, 10, 128, "Audio Catalyst"},
        {frames(0xFFF380C4, 208, 400), 0, 10, 64, "Encoder nicht erkannt"},  // 22050 Hz, mono
        {variable(0xFFFB9064, 36, 417), 0, 26, 88, "Audio Catalyst VBR"},
        {variable(0xFFFB90E4, 21, 417), 0, 26, 88, "Audio Catalyst VBR"},  // mono
        {frames(0xFFFB9064, 417, 1), -1, 0, 0, "Encoder nicht erkannt"},
        {{0xFF, 0xFB, 0x90, 0x64, 0}, 0, 0, 0, "Encoder nicht erkannt"},
    };
    for (const auto& c : cases) {
        TMPEGData data;
        EXPECT_EQ(ReadMPEGData(data, c.Stream), c.Result);
        EXPECT_EQ(data.Duration, c.Duration);
        EXPECT_EQ(data.Bitrate, c.Bitrate);
        EXPECT_EQ(data.Encoder, c.Encoder);
    }
}
