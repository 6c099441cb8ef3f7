#include "sample/WAV.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/AllTools.h"
#include "dsp/SoundProcs_Values.h"
#include "sample/WAV_Streaming.h"

uint8_t AllowedSampleChannels = 1 << 1 | 1 << 2;
uint8_t AllowedSampleFormats = 1 << sfInt16 | 1 << sfFloat32;
bool ImportPitchData = true;
bool ImportLoopFlag = true;
bool LeaveLongFiles = false;
AnsiString SampleSoftwareName;

// ---- Lifecycle

TWAVSample::TWAVSample() {
    Loop.Kind = rkLoop;
}

TWAVSample::TWAVSample(int channels, int format, int length, bool clear) : TWAVSample() {
    SetFormat(channels, format);
    RequireLength(length, channels, format);
    if (!Allocate(length, clear)) throw EOutOfMemory();
}

TWAVSample::TWAVSample(const TWAVSample& source, bool copyData) : TWAVSample() {
    if (!copyData) SetFormat(source.Channels, source.Format);
    Assign(source, copyData ? spAll : spAllButData);
    if (copyData && Length != source.Length) throw EOutOfMemory();
}

TWAVSample::~TWAVSample() {
    StopStreaming();
}

void TWAVSample::Reset(bool resetViewFlags) {
    FreeData(true);
    const TWAVSample fresh;
    Assign(fresh, spAllButData & ~spViewFlags);
    if (resetViewFlags) Assign(fresh, spViewFlags);
    SetFormat(fresh.Channels, fresh.Format);
}

void TWAVSample::Assign(const TWAVSample& source, int parts) {
    if (this == &source) return;
    if (parts & (spData | spTakeData)) {
        FreeData(true);
        SetFormat(source.Channels, source.Format);
        if (source.SourceFile) {
            SourceFile = source.SourceFile;
            DataOffset = source.DataOffset;
            Length = source.Length;
        } else if (Data.Resize(size_t(source.DataSize()))) {
            Length = source.Length;
            if (!IsEmpty()) std::memcpy(Data.Get(), source.Data.Get(), Data.Size());
        }
    }
    AssignProperties(source, parts);
    if (parts & (spData | spTakeData)) StartStreaming();
}

void TWAVSample::Assign(TWAVSample&& source, int parts) {
    if (this == &source) return;
    if ((parts & (spData | spTakeData)) != spTakeData) return Assign(std::as_const(source), parts);
    FreeData(true);
    SetFormat(source.Channels, source.Format);
    source.StopStreaming();
    Length = source.Length;
    Data = std::move(source.Data);
    SourceFile = std::move(source.SourceFile);
    DataOffset = source.DataOffset;
    source.DetachData();
    AssignProperties(source, parts);
    StartStreaming();
}

void TWAVSample::AssignProperties(const TWAVSample& source, int parts) {
    if (parts & spFileName) {
        FileName = source.FileName;
        Name = source.Name;
    }
    if (parts & spTexts) {
        Title = source.Title;
        Comment = source.Comment;
    }
    if (parts & spRate) {
        SampleRate = source.SampleRate;
        StoredRate = source.StoredRate;
    }
    if (parts & spLoop) Loop = source.Loop;
    if (parts & (spLoop | spLoopFlags)) {
        PingPongLoop = source.PingPongLoop;
        LoopEnabled = source.LoopEnabled;
    }
    if (parts & spRegions) Regions = source.Regions;
    if (parts & (spLoop | spRegions)) RegionsLocked = source.RegionsLocked;
    if (parts & spTempo) {
        Tempo = source.Tempo;
        NoStoredTempo = source.NoStoredTempo;
        IsLoop = source.IsLoop;
    }
    if (parts & spTuning) {
        FineTune = source.FineTune;
        RootNote = source.RootNote;
        LowestKey = source.LowestKey;
        HighestKey = source.HighestKey;
        LowestVelocity = source.LowestVelocity;
        HighestVelocity = source.HighestVelocity;
    }
    if (parts & spFlags) {
        Flags = source.Flags;
        RateRatio = source.RateRatio;
    }
    if (parts & spViewFlags) {
        LeaveInFile = source.LeaveInFile;
        ImportRegions = source.ImportRegions;
        ImportSlices = source.ImportSlices;
    }
    Changed(false);
}

void TWAVSample::Changed(bool quiet) {
    if (!quiet) ClearMipMaps();
    View.Close();
}

// ---- Format and access

void TWAVSample::SetFormat(int channels, int format) {
    Channels = uint8_t(channels);
    Format = uint8_t(format);
    FrameShift = uint8_t(format + channels);
}

TWaveFormat TWAVSample::GetWaveFormat() const {
    return TWaveFormat::Uncompressed(Format == sfInt16 ? WaveTagPCM : WaveTagFloat, Channels, SampleRate,
                                     8 * BytesPerSample());
}

float TWAVSample::GetSample(int frame, int channel) const {
    return Format == sfInt16 ? float(Int16Ptr(frame)[channel]) / 32768 : FloatPtr(frame)[channel];
}

void TWAVSample::SetSample(int frame, int channel, float value) {
    if (Format == sfInt16)
        Int16Ptr(frame)[channel] = int16_t(Round(std::clamp(value * 32768.0f, -32768.0f, 32767.0f)));
    else
        FloatPtr(frame)[channel] = value;
}

float TWAVSample::GetFramePeak(int frame) const {
    float peak = std::abs(GetSample(frame, 0));
    if (Channels > 1) peak = std::max(peak, std::abs(GetSample(frame, 1)));
    return peak;
}

// ---- Texts

String TWAVSample::GetDisplayName() const {
    return Title.empty() ? ExtractFileNameNoExt(FileName) : Title;
}

String TWAVSample::GetDescription(int mode) const {
    static constexpr const wchar_t* formats[] = {L"16Bit int", L"32Bit float", L"64Bit float"};
    String text = mode == 0 ? GetDisplayName() : String();
    if (!text.empty()) text += L" ";
    return text + IntToStr(Round64(SampleRate)) + L"Hz, " + formats[Format] +
           (Channels == 1 ? L" mono, " : L" stereo, ") + FormatTimeText(FramesToMs(Length) / 1000);
}

// ---- Time, tempo and positions

double TWAVSample::BeatsToFrames(double beats, double defaultTempo) const {
    return beats * SampleRate * 60 / (Tempo > 0 ? Tempo : defaultTempo);
}

double TWAVSample::FramesToBeats(double frames, double defaultTempo) const {
    return frames * (Tempo > 0 ? Tempo : defaultTempo) / (SampleRate * 60);
}

void TWAVSample::SolveBeatsTempo(double frames, double& beats, double& tempo) const {
    if (tempo != 0)
        beats = frames * tempo / (SampleRate * 60);
    else
        tempo = frames > 0 ? SampleRate * beats * 60 / frames : 0;
}

void TWAVSample::SetTempo(double tempo, bool isLoop) {
    Tempo = tempo;
    IsLoop = isLoop && tempo > 0;
    NoStoredTempo = !(tempo > 0);
}

void TWAVSample::SetNumBeats(double beats) {
    Tempo = 0;
    if (!(beats > 0)) return;
    if (IsEmpty())
        Tempo = -beats;
    else
        SolveBeatsTempo(Length, beats, Tempo);
}

void TWAVSample::ResolveTempo() {
    if (Tempo < 0) SetNumBeats(-Tempo);
    if (Tempo >= MinTempo && Tempo <= MaxTempo) return;
    Tempo = 0;
    IsLoop = false;
}

double TWAVSample::GetRootPeriod() const {
    return MsToFrames(1000 / NoteToFreq(RootNote + FineTune / 100));
}

void TWAVSample::ClampPos(int& frame) const {
    frame = std::max(0, std::min(frame, Length - 1));
}

void TWAVSample::ClampRange(int& first, int& last) const {
    ClampPos(first);
    last = std::min(Length - 1, std::max(first, last));
}

bool TWAVSample::ClipRange(int& first, int& last) const {
    first = std::max(first, 0);
    last = std::min(last, Length - 1);
    return first <= last;
}
