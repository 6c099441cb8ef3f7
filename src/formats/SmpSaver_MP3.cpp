#include "formats/SmpSaver_MP3.h"

#include <algorithm>
#include <chrono>

#include "core/AllTools.h"
#include "core/SharedLibrary.h"
#include "core/SysTools.h"
#include "formats/ID3v2_Ext.h"
#include "lameenc/LAMEEnc.h"
#include "sample/WAV.h"

static TSharedLibrary library;
static struct {
    decltype(beInitStream)* InitStream;
    decltype(beEncodeChunk)* EncodeChunk;
    decltype(beDeinitStream)* DeinitStream;
    decltype(beGetInfoFrame)* GetInfoFrame;  // not in every library
    decltype(beCloseStream)* CloseStream;
} lame;

bool BindLAMELibrary() {
    return library.Load(L"LAMEEnc.dll", [](HMODULE dll) {
        BindFunction(dll, lame.GetInfoFrame, "beGetInfoFrame");
        return BindFunction(dll, lame.InitStream, "beInitStream") &&
               BindFunction(dll, lame.EncodeChunk, "beEncodeChunk") &&
               BindFunction(dll, lame.DeinitStream, "beDeinitStream") &&
               BindFunction(dll, lame.CloseStream, "beCloseStream");
    });
}

void UnloadLAMELibrary() {
    library.Free();
    lame = {};
}

namespace {

class TEncoder {
public:
    TEncoder(const TWAVSample& sample, int minBitrate, int maxBitrate) : Sample(sample) {
        const uint32_t rate = uint32_t(Round(sample.SampleRate));
        LAMEEncConfig config = {};
        config.Kind = 256;
        config.StructVersion = 1;
        config.StructSize = sizeof config - sizeof config.Kind;
        config.InputSampleRate = rate;
        config.OutputSampleRate = rate <= 32000 ? 32000 : rate <= 44100 ? 44100 : 48000;
        config.Mode = sample.Channels == 1 ? 3 : 1;
        config.Bitrate = uint32_t(std::min(minBitrate, 320));
        config.MaxBitrate = uint32_t(std::min(maxBitrate, 320));
        config.Quality = 2;
        config.MpegVersion = 1;
        config.CRC = config.Copyright = config.Original = -1;
        config.WriteVBRHeader = lame.GetInfoFrame ? -1 : 0;
        config.VariableBitrate = maxBitrate != 0 && maxBitrate != minBitrate ? -1 : 0;
        uint32_t outputSize = 0;
        if (lame.InitStream(&config, &ChunkFrames, &outputSize, &Stream) != 0) Stream = nullptr;
        if (!Stream) return;
        Input.resize(size_t(ChunkFrames) * sample.Channels);
        Output.resize(outputSize);
    }
    TEncoder(const TEncoder&) = delete;
    TEncoder& operator=(const TEncoder&) = delete;
    ~TEncoder() {
        if (Stream) lame.CloseStream(Stream);
    }

    bool Ready() const { return Stream; }

    // False when the encoder fails or frames can't be read; a write error raises.
    bool Encode(TStream& file) {
        TWAVMapView view;
        const int64_t begin = file.GetPosition();
        uint32_t produced = 0;
        for (int first = 0; first < Sample.Length;) {
            const int count = int(std::min<int64_t>(Sample.Length - first, ChunkFrames));
            if (!view.ReadFrames(Sample, Input.data(), first, first + count - 1, Sample.Channels, sfInt16) ||
                lame.EncodeChunk(Stream, uint32_t(count * Sample.Channels), Input.data(), Output.data(), &produced) !=
                    0)
                return false;
            file.WriteBuffer(Output.data(), produced);
            first += count;
            ReportProgress(nullptr, first, Sample.Length);
        }
        if (lame.DeinitStream(Stream, Output.data(), &produced) != 0) return false;
        file.WriteBuffer(Output.data(), produced);
        if (!lame.GetInfoFrame) return true;
        if (lame.GetInfoFrame(Stream, Output.data(), &produced) != 0) return false;
        file.SetPosition(begin);
        file.WriteBuffer(Output.data(), produced);
        return true;
    }

private:
    const TWAVSample& Sample;
    LAMEEncHandle Stream = nullptr;
    uint32_t ChunkFrames = 0;
    std::vector<int16_t> Input;
    std::vector<uint8_t> Output;
};

void FillTag(TID3v2& tag, const TWAVSample& sample) {
    const std::chrono::year_month_day today(std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now()));
    tag.SetTitle(StringToAnsi(sample.Title));
    tag.SetComment(StringToAnsi(sample.Comment));
    tag.SetYear(std::to_string(int(today.year())));
    tag.SetEncoder("LAME");
    tag.SetBPM(StringToAnsi(FloatToStr(sample.Tempo)));
}

}  // namespace

int SaveMP3File(const TWAVSample& sample, const String& fileName, int bitrate, TID3v2* tag) {
    return SaveMP3FileVBR(sample, fileName, bitrate, bitrate, tag);
}

int SaveMP3FileVBR(const TWAVSample& sample, const String& fileName, int minBitrate, int maxBitrate, TID3v2* tag) {
    if (sample.Channels > 2) return smTooManyChannels;
    if (!BindLAMELibrary()) return smNoEncoder;
    TID3v2 own;
    if (!tag) FillTag(own, sample);
    const AnsiString head = (tag ? tag : &own)->ToBytes();
    const TOutsideCall call;
    TEncoder encoder(sample, minBitrate, maxBitrate);
    if (!encoder.Ready()) return smNoEncoder;
    TSafeFileStream file(fileName);
    file.WriteBuffer(head.data(), head.size());
    if (!encoder.Encode(file)) return smNoEncoder;
    file.Commit();
    return smOk;
}
