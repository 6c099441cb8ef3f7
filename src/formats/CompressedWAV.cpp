#include "formats/CompressedWAV.h"

#include <windows.h>

#include <mmsystem.h>

#include <mmreg.h>
#include <msacm.h>

#include <algorithm>
#include <utility>

#include "formats/WAVCodecs.h"
#include "vcl/Application.h"

// ---- The dialog

// What the user chose last, for all samples. UI thread only.
static std::unique_ptr<TWaveFormat> rememberedFormat;

// At first Ogg Vorbis, where that codec is installed.
static TWaveFormat RememberedFormat() {
    if (rememberedFormat) return *rememberedFormat;
    TWaveFormat vorbis = TWaveFormat::Uncompressed(0x674F, 2, 44100, 16);
    vorbis->AvgBytesPerSec = 16000;
    vorbis->BlockAlign = 1;
    vorbis->ExtraSize = 8;
    std::vector<uint8_t> bytes(vorbis.Data(), vorbis.Data() + vorbis.Size());
    for (const uint32_t extra : {0x20090708u, 0x20011231u})
        for (int shift = 0; shift < 32; shift += 8) bytes.push_back(uint8_t(extra >> shift));
    return TWaveFormat(bytes.data(), bytes.size());
}

bool TCompressedWAVSample::ChooseFormat(bool suggestPCM) {
    DWORD maxSize = 0;
    acmMetrics(nullptr, ACM_METRIC_MAX_SIZE_FORMAT, &maxSize);
    const TWaveFormat remembered = RememberedFormat();
    std::vector<uint8_t> record(std::max<size_t>(maxSize, remembered.Size()));
    std::copy_n(remembered.Data(), remembered.Size(), record.data());
    TWaveFormat pcm = TWaveFormat::Uncompressed(WaveTagPCM, Channels, SampleRate, 16);

    ACMFORMATCHOOSEW dialog{};
    dialog.cbStruct = sizeof dialog;
    dialog.fdwStyle = ACMFORMATCHOOSE_STYLEF_INITTOWFXSTRUCT;
    dialog.hwndOwner = Application->DialogOwner();
    dialog.pwfx = reinterpret_cast<WAVEFORMATEX*>(record.data());
    dialog.cbwfx = DWORD(record.size());
    dialog.pszTitle = L"Select compressed format";
    if (suggestPCM) {
        dialog.pwfx->nChannels = pcm->Channels;
        dialog.pwfx->nSamplesPerSec = pcm->SamplesPerSec;
        dialog.fdwEnum = ACM_FORMATENUMF_CONVERT;
        dialog.pwfxEnum = reinterpret_cast<WAVEFORMATEX*>(const_cast<uint8_t*>(pcm.Data()));
    }
    {
        const TSystemDialogScope scope(dialog.hwndOwner);
        if (acmFormatChooseW(&dialog) != 0) return false;
    }
    SetChosenFormat(TWaveFormat(record.data(), record.size()));
    rememberedFormat = std::make_unique<TWaveFormat>(Chosen);
    return true;
}

void TCompressedWAVSample::SetChosenFormat(const TWaveFormat& format) {
    DropCompressed();
    Chosen = format;
    HasChosen = true;
}

// ---- Compressing

int TCompressedWAVSample::CodedLength() const {
    return Round(Length * (Chosen->SamplesPerSec / SampleRate));
}

void TCompressedWAVSample::MovePositions(double factor, int length) {
    if (factor == 1) return;
    const int frames = std::exchange(Length, length);  // what the positions are limited to
    ScalePositions(factor);
    Length = frames;
}

void TCompressedWAVSample::DropCompressed() {
    if (Compressed.Size() == 0) return;
    MovePositions(SampleRate / Chosen->SamplesPerSec, Length);
    Compressed.Free();
}

bool TCompressedWAVSample::Compress() {
    if (!HasChosen || Chosen->SamplesPerSec == 0) return false;
    DropCompressed();
    ConvertFormat(Chosen->Channels == 1 ? 1 : Channels, sfInt16);  // codecs may add both channels up, and clip
    if (!EnsureInMemory()) return false;
    const std::span<const uint8_t> frames(Data.Get(), size_t(DataSize()));
    if (ConvertWAVData(frames, Compressed, TWAVSample::GetWaveFormat(), Chosen, this) != crOk) return false;
    if (Compressed.Size() == 0) return false;
    MovePositions(Chosen->SamplesPerSec / SampleRate, CodedLength());
    return true;
}

// ---- What the file gets

TWaveFormat TCompressedWAVSample::GetWaveFormat() const {
    return Compressed.Size() ? Chosen : TWAVSample::GetWaveFormat();
}

TWrittenRange TCompressedWAVSample::PrepareToWrite(int, int) {
    if (Compressed.Size() == 0 && !Compress()) throw Exception(L"The audio can't be converted to this format");
    return {0, CodedLength() - 1, double(Chosen->SamplesPerSec)};
}

void TCompressedWAVSample::WriteData(TStream& stream, int, int) {
    stream.WriteBuffer(Compressed.Get(), Compressed.Size());
}
