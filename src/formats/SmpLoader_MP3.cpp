#include "formats/SmpLoader_MP3.h"

#include <windows.h>

#include <mmreg.h>
#include <mmsystem.h>
#include <msacm.h>

#include "formats/ByteReader.h"
#include "formats/ID3v1.h"
#include "formats/ID3v2_Ext.h"
#include "formats/MPEGFrames.h"
#include "formats/WAVCodecs.h"

// ---- The codec

static HACMDRIVERID codecId;
static HACMDRIVER codec;

// The codec that is known to be good with odd streams. Without it the platform chooses.
static void FindMP3Codec() {
    const auto visit = [](HACMDRIVERID id, DWORD_PTR, DWORD) -> BOOL {
        ACMDRIVERDETAILSA details = {};
        details.cbStruct = sizeof details;
        if (acmDriverDetailsA(id, &details, 0) != 0) return TRUE;
        const String name = AnsiLowerCase(AnsiToString(details.szLongName));
        for (const wchar_t* word : {L"fraunhofer", L"mpeg", L"layer-3"})
            if (name.find(word) == String::npos) return TRUE;
        codecId = id;
        return FALSE;
    };
    if (!codecId) acmDriverEnum(visit, 0, ACM_DRIVERENUMF_NOLOCAL);
}

static HACMDRIVER OpenMP3Codec() {
    FindMP3Codec();
    if (codecId && !codec && acmDriverOpen(&codec, codecId, 0) != 0) codec = nullptr;
    return codec;
}

void CloseMP3Codec() {
    if (codec) acmDriverClose(codec, 0);
    codec = nullptr;
    codecId = nullptr;
}

// Codecs may leave out some of the silence that decoding adds in front. How much, a hum tells whose place is known: it
// goes through the codec in a stream like that of the frames.
static int CountLeftOut(const std::vector<uint8_t>& frames) {
    constexpr int count = 6, humming = 2;  // the other frames are silent
    constexpr int middle = 916;            // of the hum, behind the beginning of its frame
    const bool isMPEG1 = frames[1] & 8;
    const uint8_t header[] = {0xFF, uint8_t(0xE3 | (frames[1] & 0x18)), uint8_t(0x50 | (frames[2] & 0x0C)), 0xC0};
    const size_t size = DecodeMPEGFrameHeader(header, 0).FrameLength;
    std::vector<uint8_t> stream(count * size);
    for (size_t at = 0; at < stream.size(); at += size) std::copy_n(header, sizeof header, &stream[at]);
    constexpr uint64_t bits = 3, pairs = 1, gain = 200, table = 1;  // what isn't 0 in the head of the granule
    const uint64_t head = (((bits << 9 | pairs) << 8 | gain) << (isMPEG1 ? 10 : 15) | table) << (isMPEG1 ? 7 : 11);
    uint8_t* const frame = &stream[humming * size];
    for (int i = 0; i < 8; ++i) frame[4 + i] = uint8_t(head >> (56 - 8 * i));
    frame[isMPEG1 ? 21 : 13] = 0x40;  // the pair 1, 0

    const std::optional<TWaveFormat> from = FindFirstMPEGFrame(stream);
    if (!from) return 0;
    TFrameBuffer decoded;
    ConvertWAVData(stream, decoded, *from, TWaveFormat::Uncompressed(WaveTagPCM, 1, (*from)->SamplesPerSec, 16),
                   nullptr, OpenMP3Codec());
    double energy = 0, moment = 0;
    const std::span values(reinterpret_cast<const int16_t*>(decoded.Get()), decoded.Size() / 2);
    for (size_t i = 0; i < values.size(); ++i) {
        const double power = double(values[i]) * values[i];
        energy += power;
        moment += power * double(i);
    }
    return energy > 0 ? humming * (isMPEG1 ? 1152 : 576) + middle - Round(moment / energy) : 0;
}

// ---- Loading

static TLoadResult Decode(const String& fileName, TWAVSample& sample) {
    const std::vector<uint8_t> file = ReadFileBytes(fileName);
    const auto stream = std::span(file).subspan(size_t(ID3v2Size(file, int64_t(file.size()))));
    std::optional<TWaveFormat> source = FindFirstMPEGFrame(stream);
    if (!source) source = GetMPEGWaveFormat(stream);
    if (!source) return lrOtherFormat;

    sample.SetFormat((*source)->Channels, sfInt16);
    sample.SetSampleRate((*source)->SamplesPerSec, 0);
    const TMPEGAudio audio = JoinMPEGFrames(stream, *source);
    TFrameBuffer frames;
    const TLoadResult result =
        LoadResultOf(ConvertWAVData(audio.Frames, frames, *source, sample.GetWaveFormat(), nullptr, OpenMP3Codec()));
    if (result != lrOk) return result;
    const int length = int(frames.Size() >> sample.FrameShift);
    sample.AttachData(std::move(frames), length);
    if (audio.Before && length > 0) {
        const int leftOut = CountLeftOut(audio.Frames);
        sample.Crop(audio.Before - leftOut, int(std::min<int64_t>(audio.Length - audio.After - leftOut, length)) - 1);
    }
    sample.FitToAllowedFormat(false);
    sample.FileName = fileName;
    return lrOk;
}

static void ReadTags(const String& fileName, TWAVSample& sample) {
    TID3v2 tag;
    if (tag.ReadFromFile(fileName) && tag.Exists) {
        sample.Title = AnsiToString(tag.Title);
        sample.Comment = AnsiToString(tag.Comment);
        const double tempo = StrToFloatDef(AnsiToString(tag.BPM), -1);
        if (tempo > 0) {
            sample.Tempo = tempo;
            sample.NoStoredTempo = false;
        }
    } else {
        TID3Tag oldTag;
        oldTag.SetFileName(fileName);
        sample.Title = AnsiToString(oldTag.Title);
        sample.Comment = AnsiToString(oldTag.Comment);
    }
}

TLoadResult LoadMP3File(const String& fileName, TWAVSample& sample) {
    return RunLoader(sample, [&] {
        const TLoadResult result = Decode(fileName, sample);
        if (result == lrOk) ReadTags(fileName, sample);
        return result;
    });
}
