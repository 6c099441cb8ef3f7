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

// ---- Loading

static TLoadResult Decode(const String& fileName, TWAVSample& sample) {
    const std::vector<uint8_t> file = ReadFileBytes(fileName);
    const auto stream = std::span(file).subspan(size_t(ID3v2Size(file, int64_t(file.size()))));
    std::optional<TWaveFormat> source = FindFirstMPEGFrame(stream);
    if (!source) source = GetMPEGWaveFormat(stream);
    if (!source) return lrOtherFormat;

    int channels = (*source)->Channels;
    if (!(AllowedSampleChannels >> channels & 1)) channels = 3 - channels;
    sample.SetFormat(channels, sfInt16);
    sample.SetSampleRate((*source)->SamplesPerSec, 0);
    TFrameBuffer frames;
    if (ConvertWAVData(JoinMPEGFrames(stream, *source), frames, *source, sample.GetWaveFormat(), nullptr,
                       OpenMP3Codec()) != crOk)
        return lrUnreadable;
    const int length = int(frames.Size() >> sample.FrameShift);
    sample.AttachData(std::move(frames), length);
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
