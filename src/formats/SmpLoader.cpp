#include "formats/SmpLoader.h"

#include "core/AllTools.h"
#include "formats/BeatSlicer_Tools.h"
#include "formats/SmpLoader_AIFF.h"
#include "formats/SmpLoader_MP3.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_REX.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/WAVFiles.h"

static TLoadResult LoadWAV(const String& fileName, TWAVSample& sample) {
    const TLoadResult result = LoadWAVFile(sample, fileName);
    sample.FileName = fileName;
    return result;
}
static TLoadResult LoadWavPack(const String& fileName, TWAVSample& sample) {
    return LoadWavPackFile(sample, fileName);
}

std::span<const TSampleFormat> SampleFormats() {
    static constexpr TSampleFormat formats[] = {
        {ftWAV, L"Microsoft wave file", L"*.wav", L"Loading", LoadWAV},
        {ftAIFF, L"Apple AIFF audio file", L"*.aif;*.aiff;*.snd", L"Loading", LoadAIFFFile},
        {ftWavPack, L"WavPack audio file", L"*.wv", L"Loading", LoadWavPack},
        {ftMP3, L"MPEG 3 audio file", L"*.mp3", L"Decoding", LoadMP3File},
        {ftOgg, L"Ogg Vorbis audio file", L"*.ogg", L"Decoding", LoadOggFile},
        {ftFLAC, L"FLAC audio file", L"*.flac", L"Decoding", LoadOggFile},
        {ftREX, L"ReCycle loop file", L"*.rx2;*.rex;*.rcy", L"Importing", LoadREXFile},
    };
    return formats;
}

const TSampleFormat* FindSampleFormat(const String& extension) {
    if (extension.size() < 2) return nullptr;
    for (const TSampleFormat& format : SampleFormats())
        if ((UpperCase(format.Patterns) + L";").find(L"*" + UpperCase(extension) + L";") != String::npos)
            return &format;
    return nullptr;
}

int GetSampleFileType(const String& extension) {
    const TSampleFormat* const format = FindSampleFormat(extension);
    return format ? format->Type : ftUnknown;
}

String SampleFileFilter() {
    String filter, all;
    for (const TSampleFormat& format : SampleFormats()) {
        filter += String(format.Name) + L" (" + format.Patterns + L")|" + format.Patterns + L"|";
        all += (all.empty() ? L"" : L";") + String(format.Patterns);
    }
    return filter + L"Supported sound file (" + all + L")|" + all;
}

void SetLoadProgressCaption(const String& caption, const String& fileName) {
    ThreadProgress().Caption = caption + L": " + LowerFileName(fileName);
    ReportProgress(nullptr, 0, 0);
}

TLoadResult LoadSampleFile(TWAVSample& sample, const String& fileName) {
    const TSampleFormat* const format = FindSampleFormat(ExtractFileExt(fileName));
    if (!format) return lrUnknownType;
    SetLoadProgressCaption(format->Caption, fileName);
    const TLoadResult result = format->Load(fileName, sample);
    ReportProgressText(nullptr, {}, 0, 0);  // the host would go on showing the last one
    if (result == lrOk) LoadSliceFile(sample, fileName, true);
    return result;
}

std::unique_ptr<TWAVSample> LoadReplacement(const TWAVSample& old, const String& fileName, TLoadResult* result) {
    auto loaded = std::make_unique<TWAVSample>();
    loaded->Assign(old, spViewFlags);
    const TLoadResult ending = LoadSampleFile(*loaded, fileName);
    if (result) *result = ending;
    if (ending != lrOk) loaded.reset();
    return loaded;
}
