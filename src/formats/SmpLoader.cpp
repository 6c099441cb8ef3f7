#include "formats/SmpLoader.h"

#include "core/AllTools.h"
#include "formats/BeatSlicer_Tools.h"
#include "formats/SmpLoader_AIFF.h"
#include "formats/SmpLoader_MP3.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_REX.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/WAVFiles.h"

int GetSampleFileType(const String& extension) {
    static constexpr struct {
        const wchar_t* Extension;
        int Type;
    } types[] = {{L".WAV", ftWAV},    {L".AIF", ftAIFF}, {L".AIFF", ftAIFF}, {L".SND", ftAIFF},
                 {L".WV", ftWavPack}, {L".MP3", ftMP3},  {L".RX2", ftREX},   {L".REX", ftREX},
                 {L".RCY", ftREX},    {L".OGG", ftOgg},  {L".FLAC", ftFLAC}};
    const String upper = UpperCase(extension);
    for (const auto& type : types)
        if (upper == type.Extension) return type.Type;
    return ftUnknown;
}

void SetLoadProgressCaption(const String& caption, const String& fileName) {
    ThreadProgress().Caption = caption + L": " + LowerFileName(fileName);
    ReportProgress(nullptr, 0, 0);
}

static const wchar_t* Caption(int type) {
    return type == ftMP3 || type == ftOgg || type == ftFLAC ? L"Decoding" : type == ftREX ? L"Importing" : L"Loading";
}

static TLoadResult Load(int type, TWAVSample& sample, const String& fileName) {
    switch (type) {
        case ftAIFF:
            return LoadAIFFFile(fileName, sample);
        case ftWavPack:
            return LoadWavPackFile(sample, fileName);
        case ftMP3:
            return LoadMP3File(fileName, sample);
        case ftREX:
            return LoadREXFile(fileName, sample);
        case ftOgg:
        case ftFLAC:
            return LoadOggFile(fileName, sample);
        default:
            const TLoadResult result = LoadWAVFile(sample, fileName);
            sample.FileName = fileName;
            return result;
    }
}

TLoadResult LoadSampleFile(TWAVSample& sample, const String& fileName) {
    const int type = GetSampleFileType(ExtractFileExt(fileName));
    if (type == ftUnknown) return lrUnknownType;
    SetLoadProgressCaption(Caption(type), fileName);
    const TLoadResult result = Load(type, sample, fileName);
    if (result == lrOk) LoadSliceFile(sample, fileName, true);
    return result;
}

std::unique_ptr<TWAVSample> LoadReplacement(const TWAVSample& old, const String& fileName) {
    auto loaded = std::make_unique<TWAVSample>();
    loaded->Assign(old, spViewFlags);
    if (LoadSampleFile(*loaded, fileName) != lrOk) loaded.reset();
    return loaded;
}
