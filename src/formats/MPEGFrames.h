#pragma once
// Finds out what an MPEG audio stream holds, from the headers of its frames.
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "sample/WaveFormat.h"

struct TMPEGFrameHeader {
    uint8_t Version = 0;  // 1 MPEG-1, 2 MPEG-2, 3 MPEG-2.5
    uint8_t Layer = 0;    // 1, 2, 3
    bool Protected = false;
    int Bitrate = 0;  // kbit/s
    int SampleRate = 0;
    uint8_t ChannelMode = 0;  // 3 is mono
    uint8_t ModeExtension = 0;
    bool CopyProtected = false, Original = false, Padding = false;
    uint8_t Emphasis = 0;
    uint16_t FrameLength = 0;  // bytes
    bool Valid = false;
};

TMPEGFrameHeader DecodeMPEGFrameHeader(std::span<const uint8_t> data, size_t position);
int MPEGFrameLength(int version, int layer, int bitrate, int sampleRate, bool padding);

// What is known of a whole stream.
struct TMPEGData {
    uint16_t Duration = 0;  // seconds
    int FileSize = 0;
    uint8_t Version = 0, Layer = 0;  // as in the header
    int SampleRate = 0;
    int Bitrate = 0;  // kbit/s; the average where it varies, and so is the length of a frame
    uint8_t ChannelMode = 0;
    bool CopyProtected = false, Original = false, NoCRC = false, Padding = false;
    uint16_t FrameLength = 0;
    std::string Encoder = "Encoder nicht erkannt";  // a guess
};

// Believes a frame that is followed by another. 0 when there is one, or when the stream is too short for any; otherwise
// -1.
int ReadMPEGData(TMPEGData& data, std::span<const uint8_t> stream);

// The format record under which the platform's codecs know the stream. The first way believes a frame that is followed
// by two more; where there is none, the second also takes a stream of two frames.
std::optional<TWaveFormat> FindFirstMPEGFrame(std::span<const uint8_t> data);
std::optional<TWaveFormat> GetMPEGWaveFormat(std::span<const uint8_t> stream);

struct TMPEGAudio {
    std::vector<uint8_t> Frames;
    int64_t Length = 0;         // what codecs make of them, in frames of audio
    int Before = 0, After = 0;  // how much of that encoder and decoder add around the sound; 0: unknown
};

// The frames of a stream with such a format, without the tags and damage before, between and behind them, of which
// codecs bear little, and without those that hold no sound, of which they make silence.
TMPEGAudio JoinMPEGFrames(std::span<const uint8_t> stream, const TWaveFormat& format);
