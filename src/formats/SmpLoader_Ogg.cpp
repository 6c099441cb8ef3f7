#include "formats/SmpLoader_Ogg.h"

#include <algorithm>
#include <cmath>

#include "core/AllTools.h"
#include "core/SharedLibrary.h"
#include "core/StoredText.h"
#include "core/SysTools.h"
#include "dsp/SoundProcs.h"
#include "pellwick/Pellwick.h"

static TSharedLibrary library;
static struct {
    decltype(PellwickLoadFileW)* LoadFile;
    decltype(PellwickFreeInfo)* FreeInfo;
    decltype(PellwickSaveInitW)* SaveInit;
    decltype(PellwickSaveEncode)* SaveEncode;
    decltype(PellwickSaveFinish)* SaveFinish;
} pellwick;

bool BindPellwickLibrary() {
    return library.Load(L"Pellwick.dll", [](HMODULE dll) {
        return BindFunction(dll, pellwick.LoadFile, "PellwickLoadFileW") &&
               BindFunction(dll, pellwick.FreeInfo, "PellwickFreeInfo") &&
               BindFunction(dll, pellwick.SaveInit, "PellwickSaveInitW") &&
               BindFunction(dll, pellwick.SaveEncode, "PellwickSaveEncode") &&
               BindFunction(dll, pellwick.SaveFinish, "PellwickSaveFinish");
    });
}

void UnloadPellwickLibrary() {
    library.Free();
    pellwick = {};
}

static TLoadResult TakeDecoded(const PellwickInfo& info, TWAVSample& sample) {
    if (info.Channels > 2) return lrManyChannels;
    if (info.Channels < 1 || info.SampleRate < 1) return lrUnreadable;
    sample.SetFormat(info.Channels, sfFloat32);
    if (info.FrameCount > MaxSampleBytes >> sample.FrameShift) return lrTooLong;
    if (!sample.Allocate(info.FrameCount, false)) return lrNoMemory;
    if (!sample.IsEmpty()) sample.WriteChannels({info.Frames[0], info.Frames[info.Channels - 1]}, 0, sample.Length - 1);
    sample.SetSampleRate(info.SampleRate, 0);
    if (info.Title) sample.Title = TextToString(info.Title);
    if (info.Comment) sample.Comment = TextToString(info.Comment);
    return lrOk;
}

static TLoadResult ResultOf(int code) {
    return code == PellwickNoFile     ? lrNoFile
           : code == PellwickNotOurs  ? lrOtherFormat
           : code == PellwickNoMemory ? lrNoMemory
           : code == PellwickTooLong  ? lrTooLong
                                      : lrUnreadable;
}

TLoadResult LoadOggFile(const String& fileName, TWAVSample& sample) {
    if (!BindPellwickLibrary()) return lrNoLibrary;
    return RunLoader(sample, [&] {
        PellwickInfo info = {};
        const TOutsideCall call;
        const auto progress = [](void*, int32_t done, int32_t total) { ReportProgress(nullptr, done, total); };
        if (const int code = pellwick.LoadFile(fileName.c_str(), &info, progress, nullptr)) return ResultOf(code);
        const std::unique_ptr<PellwickInfo, decltype(pellwick.FreeInfo)> decoded(&info, pellwick.FreeInfo);
        const TLoadResult result = TakeDecoded(info, sample);
        if (result == lrOk) sample.FileName = fileName;
        return result;
    });
}

// Encodes into a file that nobody else sees yet.
static bool Encode(TWAVSample& sample, const String& fileName, const PellwickSettings& settings) {
    constexpr int BlockFrames = 16384;
    void* encoder = nullptr;
    int result = pellwick.SaveInit(fileName.c_str(), &settings, &encoder);
    std::vector<float> block(size_t(BlockFrames) * sample.Channels);
    TWAVMapView view;
    for (int first = 0; !result && first < sample.Length; first += BlockFrames) {
        const int count = std::min(BlockFrames, sample.Length - first);
        const bool isRead = view.ReadFrames(sample, block.data(), first, first + count - 1, sample.Channels, sfFloat32);
        SilenceBeyond(block.data(), int64_t(count) * sample.Channels, INFINITY);
        result = isRead ? pellwick.SaveEncode(encoder, block.data(), count) : OggSaveFailed;
        ReportProgress(&sample, first + count, sample.Length);
    }
    if (encoder) {
        const int finished = pellwick.SaveFinish(encoder);
        if (!result) result = finished;
    }
    if (result == PellwickWriteFailed)
        throw EStreamError(L"The file can't be written. " + EOSError(ERROR_DISK_FULL).Message());
    return !result;
}

int SaveOggFileEx(TWAVSample& sample, const String& fileName, int bitDepth, float quality, int codec) {
    if (fileName.empty() || sample.Channels > 2 || !BindPellwickLibrary()) return OggSaveFailed;
    const std::string title = StringToUtf8(sample.GetDisplayName()), comment = StringToUtf8(sample.Comment);
    const String extension = ExtractFileExt(fileName);
    PellwickSettings settings = {};
    settings.SampleRate = Round(sample.SampleRate);
    settings.Channels = sample.Channels;
    settings.Quality = quality;
    settings.Software = SampleSoftwareName.c_str();
    settings.Title = title.c_str();
    settings.Comment = comment.c_str();
    settings.Flags = 1;
    settings.Codec = SameText(extension, L".flac")  ? PellwickFlac
                     : SameText(extension, L".ogg") ? PellwickVorbis
                                                    : std::clamp(codec, ocVorbis, ocFLAC);
    settings.BitsPerSample = bitDepth == 16 || bitDepth == 24 ? bitDepth : 0;
    try {
        const TOutsideCall call;
        TFileReplacement file(fileName);
        {
            // The library doesn't say why there can't be a file. It stays open: scanners look into one that was closed.
            const TFileStream created(file.Temporary(), fmCreate | fmShareDenyNone, fileName);
            if (!Encode(sample, file.Temporary(), settings)) return OggSaveFailed;
        }
        file.Commit();
        return 0;
    } catch (const EStreamError&) {
        throw;
    } catch (const Exception&) {
        return OggSaveFailed;
    }
}

int SaveOggFile(TWAVSample& sample, const String& fileName, float quality) {
    return SaveOggFileEx(sample, fileName, 0, quality, ocVorbis);
}

int SaveFLACFile(TWAVSample& sample, const String& fileName, int bitDepth, float quality) {
    return SaveOggFileEx(sample, fileName, bitDepth, quality, ocFLAC);
}
