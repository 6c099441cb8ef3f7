#pragma once
// One piece of audio with everything that files and the editor know about it. The folder formats loads and saves it.
//
// The frames are interleaved, mono or stereo, as 16-bit integers or 32-bit floats. They lie in memory (Data) or stay
// in their file (SourceFile), read through a TWAVMapView; every operation that changes frames brings them into memory
// first. Positions are frame indexes, and the last frame of a range belongs to it. Of a range that reaches beyond the
// data everything uses the part inside; an empty or reversed one does nothing and measures 0.
// A sample belongs to one thread at a time: whoever shares one holds a lock around it.
#include <array>
#include <memory>
#include <span>
#include <vector>

#include "sample/FrameBuffer.h"
#include "sample/WaveFormat.h"
#include "sample/WAVMapView.h"
#include "sample/WAVMipMap.h"
#include "sample/WAVRegion.h"
#include "vcl/Classes.h"

class TAudioRenderer;
class TWAVStreaming;
struct TStereoMatrix;

// ---- Formats and other constants

constexpr int sfInt16 = 0, sfFloat32 = 1, sfFloat64 = 2;  // 64-bit floats are a name only: no sample holds them
constexpr int BytesPerFormat(int format) {
    return 2 << format;
}
constexpr int64_t MaxSampleBytes = 0x7FFEFFFF;
// Raises an EOutOfMemory that names the limit when no sample can hold so many frames.
void RequireLength(double frames, int channels, int format = sfFloat32);
constexpr int MinSampleRate = 100, MaxSampleRate = 100000000;  // what files and samples can have
constexpr double MinTempo = 0.01, MaxTempo = 100000;           // what edits can lead to: any other is damage

// What TWAVSample::Assign copies.
enum TSampleParts {
    spFileName = 0x001,
    spTexts = 0x002,
    spRate = 0x004,
    spLoop = 0x008,
    spRegions = 0x010,
    spTempo = 0x020,
    spTuning = 0x040,
    spViewFlags = 0x080,
    spFlags = 0x100,
    spData = 0x200,
    spTakeData = 0x400,
    spLoopFlags = 0x800,
    spAllButData = 0x1FF,
    spAll = 0x3FF,
    spReplacement = (spAllButData & ~spViewFlags) | spTakeData,  // all that makes it another sound
};

// TWAVSample::Flags
constexpr uint8_t wfStoredAsIs = 1;      // the file's layout is the one in memory
constexpr uint8_t wfFileRegions = 2;     // the regions came from the file
constexpr uint8_t wfSliceChunkRead = 4;  // the file had a slice chunk

struct TFrameRange {
    int First, Last;
};

// The frames that a file gets, as its readers count them.
struct TWrittenRange {
    int First, Last;
    double Rate;
    int Count() const { return Last - First + 1; }
    bool Contains(int frame) const { return frame >= First && frame <= Last; }
};

// The curve of a fade. What the tension does stands beside those that it bends.
enum TFadeShape {
    fsOnePole = 0,
    fsWeighted = 1,  // closer to 1: a softer start
    fsLinear = 2,
    fsExponential = 3,  // negative: logarithmic
    fsRaisedCosine = 4,
    fsSoftWhenShort = 0x100,  // added to one of the others: a raised cosine instead, up to 50 ms
};

enum class TPasteMode { Insert, Overwrite, Mix };

class TWAVSample : public TObject {
public:
    TWAVSample();  // empty, 16-bit stereo
    // These two raise EOutOfMemory. The second copies everything, or everything but the data.
    TWAVSample(int channels, int format, int length, bool clear);
    explicit TWAVSample(const TWAVSample& source, bool copyData);
    ~TWAVSample() override;
    void Reset(bool resetViewFlags);

    // -- Format and sizes
    void SetFormat(int channels, int format);  // says what the data is; ConvertFormat converts it
    int BytesPerFrame() const { return 1 << FrameShift; }
    int BytesPerSample() const { return BytesPerFormat(Format); }
    int64_t DataSize() const { return int64_t(Length) << FrameShift; }
    bool IsEmpty() const { return Length <= 0; }
    virtual TWaveFormat GetWaveFormat() const;

    // -- Access to frames in memory, unchecked
    uint8_t* FramePtr(int frame) const { return Data.Get() + (int64_t(frame) << FrameShift); }
    int16_t* Int16Ptr(int frame = 0) const { return reinterpret_cast<int16_t*>(FramePtr(frame)); }
    float* FloatPtr(int frame = 0) const { return reinterpret_cast<float*>(FramePtr(frame)); }
    float GetSample(int frame, int channel) const;
    void SetSample(int frame, int channel, float value);
    float GetFramePeak(int frame) const;

    // -- Texts
    String GetDisplayName() const;
    String GetDescription(int mode) const;  // mode 1 leaves the name out

    // -- Time, tempo and pitch
    double MsToFrames(double ms) const { return ms * SampleRate * 0.001; }
    double FramesToMs(double frames) const { return frames * 1000 / SampleRate; }
    double BeatsToFrames(double beats, double defaultTempo) const;
    double FramesToBeats(double frames, double defaultTempo) const;
    void SolveBeatsTempo(double frames, double& beats, double& tempo) const;  // the one from the other
    void SetTempo(double tempo, bool isLoop);  // to be stored with the sample; 0: it has none, and can't be a loop
    void SetNumBeats(double beats);            // the same by the length, which may still have to come
    void ResolveTempo();                       // after loading: without a tempo that can be it has none
    double GetRootPeriod() const;              // in frames

    // -- Positions
    void ClampPos(int& frame) const;
    void ClampRange(int& first, int& last) const;               // at least one frame, where there is one
    [[nodiscard]] bool ClipRange(int& first, int& last) const;  // to the frames that exist; False: there are none
    bool IsValidPos(int frame) const { return frame >= 0 && frame < Length; }

    // Copies the parts of another sample that TSampleParts names. With spTakeData a source that is given up with
    // std::move hands its frames over and is left without any. Without memory for a copy, this sample ends empty.
    void Assign(const TWAVSample& source, int parts);
    void Assign(TWAVSample&& source, int parts);
    void Changed(bool quiet);  // after every change of frames: drops what was derived from them

    // -- Storage
    bool Allocate(int64_t length, bool clear);  // False: no memory, the sample is empty
    void SetLength(int newLength) {             // deletes frames from the end or appends silence
        if (newLength < Length) DeleteFrames(newLength, Length - 1);
        if (newLength > Length) InsertSilence(Length, newLength - 1);
    }
    void AttachData(TFrameBuffer buffer, int length);
    void DetachData();
    void FreeData(bool resetLength);
    void CloseSourceFile();
    bool IsInMemory() const { return !SourceFile; }
    [[nodiscard]] bool EnsureInMemory();  // False: no memory or unreadable, and nothing has changed
    [[nodiscard]] bool LoadIntoMemory() { return EnsureInMemory(); }
    void StartStreaming();  // reads a sample in its file ahead of its play position
    void StopStreaming();

    // -- Conversion
    void ConvertFormat(int channels, int format, bool onlyWiden = false,
                       bool normalize = false);  // raises EOutOfMemory
    void FitToAllowedFormat(bool normalize);
    void MatchFormat(TWAVSample& other, int parts);  // 1 channels, 2 format, 4 rate: both get the larger
    // Frames in memory, converted into Dest, which has room for them.
    void ReadFrames(void* dest, int first, int last, int destChannels, int destFormat) const;
    // One buffer per channel, in the sample's own format.
    void WriteChannels(std::array<const void*, 2> buffers, int first, int last);
    void ReadChannels(std::array<void*, 2> buffers, int first, int last) const;
    // Frames First..Last, also beyond the data, where they are zero: in place, or else copied into Storage.
    // Null when there is no memory.
    const uint8_t* GetRangeBuffer(int first, int last, TFrameBuffer& storage) const;
    float GetMappedSample(TWAVMapView& view, int frame, int channel) const;

    // -- Regions; index LoopIndex is the loop
    TWAVRegion* GetRegion(int index);
    const TWAVRegion* GetRegion(int index) const { return const_cast<TWAVSample*>(this)->GetRegion(index); }
    int RegionCount() const { return int(Regions.size()); }
    bool IsRegionIndexValid(int index) const;
    bool HasManyRegions() const { return Regions.size() > 3; }
    bool HasLoop() const { return Loop.SampleStart >= 0; }
    void SetLoop(int start, int end);
    int GetRegionEnd(int index) const;  // a marker reaches to the next region
    AnsiString GetRegionName(int index) const;
    int AddRegion(const AnsiString& name, int start, int end);
    void AddMarkers(std::span<const int> frames);  // quicker than one by one
    void DeleteRegion(int index);
    void DeleteRegionsInRange(int first, int last, int typeMask);
    void DeleteRegions(int typeMask);
    void SetDownbeat(int frame);
    void ScalePositions(double factor);
    void SortRegions();
    void SortRegions(int& tracked);  // the index follows its region
    void ValidateRegions(bool resolveMarkerEnds, bool removeDuplicates, int parts);
    virtual void UpdateRegions() { ValidateRegions(false, false, AllRegionKinds); }
    int FindDownbeat() const;
    int GetDownbeatPos() const;
    int FindRegion(int start, int end, int typeMask, AnsiString* name = nullptr) const;
    int FindNearestRegion(int frame, int typeMask) const;
    int FindRegionBefore(int frame, int typeMask) const;
    bool IsRegionDuplicate(int index) const;
    int GetFirstRegionNote() const;
    int GetRegionNote(int index) const;

    // -- Structural edits; one that would make the sample too long raises EOutOfMemory, and its sound stays
    void ResizeAt(int pos, int delta, bool clearNew);
    void DeleteFrames(int first, int last);
    void DeleteRanges(std::span<const TFrameRange> ranges);  // in their order and inside, none touches the next
    void InsertSilence(int first, int last);
    void Crop(int first, int last);
    void ClearRange(int first, int last);
    void PasteFrom(TWAVSample& source, int sourceFirst, int& destFirst, int& destLast, TPasteMode mode,
                   bool withRegions);
    void PasteSample(TWAVSample& source, int& destFirst, int& destLast, TPasteMode mode);
    void Reverse(int first, int last);
    void ExtractChannel(int first, int last, int channel);
    int RemoveSilence(int first, int last, float threshold, int minGap, bool addMarkers, bool onlyEnds);

    // -- Processing of frames First..Last
    void Amplify(int first, int last, float gain);
    void MultiplyByCurve(int first, int last, std::span<const float> gains);
    void ApplyStereoMatrix(int first, int last, const TStereoMatrix& matrix);
    void RemoveDCOffset(int first, int last);
    void Invert(int first, int last);
    void SwapChannels(int first, int last);
    static constexpr int AnySeed = 2147483647;  // another for each channel; any other number fills all of them alike
    void GenerateNoise(int first, int last, bool gaussian, float amount, int seed);
    void GenerateTone(int first, int last, double freq, double phase, float magnitude);
    void Fade(int first, int last, float fromGain, float toGain, int shape, float tension);
    void CrossFade(const TWAVSample* source, int sourceFirst, int first, int last, float fromGain, float toGain,
                   int shape, float tension);
    void SweepFade(int first, int last, bool fadeOut, double amount);  // removes the click at an edge
    float Normalize(int first, int last, float target, bool onlyReduce, bool byRMS, bool toFloat);
    void TrimSilence(int& first, int& last, float threshold);
    float PhaseRotateForPeak(int first, int last, bool normalize);

    void LimitToNumbers();  // what processing made infinite becomes the largest value, and what is no number silence

    // -- Measuring
    float GetPeak(int first, int last) const;
    float GetRMS(int first, int last) const;
    bool IsMonoContent() const;
    int FindZeroCrossing(int frame, int from, int to) const;
    int SnapToZeroCrossing(int frame) const { return FindZeroCrossing(frame, -1, -1); }

    // -- Sample rate, limited to what it may be; quality 0 keeps the frames, 1..10 resamples them
    void SetSampleRate(double rate, int quality);
    void Resample(double ratio, int quality, TAudioRenderer* outputRenderer = nullptr);

    // -- Display mip-maps, built on demand
    TWAVMipMap* GetMipMap(int blockSize, int channelMode);  // valid until the next call or change
    bool GetBlockMinMax(int first, int count, int mode, TMinMax& pair);
    void ClearMipMaps() { MipMaps.clear(); }

    // -- What files are written from: first the range is asked for, then the format, then the data.
    virtual TWrittenRange PrepareToWrite(int first, int last);
    virtual void WriteData(TStream& stream, int first, int last);

    uint8_t Channels = 2;  // 1 or 2
    uint8_t Format = sfInt16;
    uint8_t FrameShift = 2;  // the binary logarithm of the bytes per frame
    uint8_t Flags = 0;
    double SampleRate = 44100;
    double StoredRate = 44100;  // the rate that the positions of companion files refer to
    int Length = 0;             // frames
    TFrameBuffer Data;
    std::shared_ptr<TSourceFile> SourceFile;
    int64_t DataOffset = 0;  // of frame 0 in that file
    TWAVMapView View;
    std::unique_ptr<TWAVStreaming> Streamer;

    bool LeaveInFile = false;  // view flags: what loading a WAV file does
    bool ImportRegions = true;
    bool ImportSlices = false;

    String FileName, Name, Title, Comment;
    TWAVRegions Regions;  // sorted by their start
    TWAVRegion Loop;
    bool PingPongLoop = false;
    bool LoopEnabled = true;
    bool RegionsLocked = true;  // inserting and deleting frames leaves them where they are
    double FineTune = 0;        // cents
    int RootNote = 60;
    int LowestKey = 0, HighestKey = 127;
    int LowestVelocity = 0, HighestVelocity = 127;
    double Tempo = 0;  // beats per minute; 0 none; negative: a number of beats that waits for the length
    bool NoStoredTempo = false;
    bool IsLoop = false;  // in time with a tempo, not a single sound
    TWAVMipMaps MipMaps;
    float RateRatio = 1;  // by how much positions were rescaled so far

private:
    void AssignProperties(const TWAVSample& source, int parts);
    void RequireMemory();  // EnsureInMemory, or raises
    bool BeginEdit(int& first, int& last, bool asFloat = false);
};

// Converts frames between 1 and 2 channels, 16-bit integers and floats. Dest has room for them. Normalize turns audio
// that would clip in 16 bits down as a whole.
void ConvertSampleBuffer(const void* source, void* dest, int count, int sourceChannels, int destChannels,
                         int sourceFormat, int destFormat, bool normalize);

// ---- Settings of the process

extern uint8_t AllowedSampleChannels;  // bit n: samples may have n channels
extern uint8_t AllowedSampleFormats;   // bit n: samples may have format n
extern bool ImportPitchData;           // loading takes the root note and fine tune from files
extern bool ImportLoopFlag;
extern bool LeaveLongFiles;            // leaves audio of 30 s and more in its file
extern AnsiString SampleSoftwareName;  // named in written files
