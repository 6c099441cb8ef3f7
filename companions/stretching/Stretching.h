// Stretching_x64.dll: time stretching and pitch shifting, resampling, beat tracking and pitch analysis.
//
// The functions at the end make objects; null when one can't be made. The objects' operations are called through their
// virtual tables, so their order is part of the interface and never changes. Audio is 32-bit float, one buffer for each
// of 1 or 2 channels. An object belongs to one thread at a time; different objects are independent.
#pragma once
#include <cstddef>
#include <cstdint>

// ---- Stretchers
//
// A run: ask InputFramesNeeded, hand over exactly that many frames to Process, get BlockSize frames back; and so on.
// The output has no latency: its first frame is the first one of the input. After the end of the input (fill the last
// block up with silence) Drain delivers the rest, until it returns 0. Factors may change before any block. Stretch is
// the length of the output over that of the input, 0.1 to 10; Pitch is a frequency factor, 0.25 to 4, and comes back as
// what is really used. In and Out may be the same buffers if they hold both.
//
// The formant factor says how far the formants are moved back down after the pitch has shifted everything: 1 leaves
// them shifted, the pitch factor puts them where they were. The formant order is the finest detail that counts as a
// formant instead of a harmonic: at 44.1 kHz, 44100 / order Hz.

class IProStretcher {
public:
    virtual void Release() = 0;
    virtual void Process(const float* const* in, int32_t frames, float* const* out) = 0;
    virtual int32_t InputFramesNeeded() = 0;
    virtual void Restart() = 0;
    virtual int32_t Drain(float* const* out) = 0;
    virtual void SetFormantFactor(float factor) = 0;
    virtual void SetFormantOrder(int32_t order) = 0;
    virtual void SetFactors(float stretch, float& pitch, int32_t unused) = 0;

protected:
    ~IProStretcher() = default;
};

class IV3Stretcher {
public:
    virtual void Release() = 0;
    virtual void Process(const float* const* in, int32_t frames, float* const* out) = 0;
    virtual int32_t InputFramesNeeded() = 0;
    virtual void SetFactors(float stretch, float& pitch, int32_t unused) = 0;
    virtual void SetFormantFactor(float factor) = 0;
    virtual void SetFormantOrder(int32_t order) = 0;
    virtual void Restart() = 0;
    virtual int32_t Drain(float* const* out) = 0;
    virtual void SetHighStretch(int32_t on,
                                int32_t unused) = 0;  // announces factors above 6, which need no preparation

protected:
    ~IV3Stretcher() = default;
};

// Generic is another one for each kind of stretcher: that of the second version has shorter frames.
enum class TEngineMode : int32_t { Default = -1, Generic = 0, Transient = 2, V3Mono = 3, Mono = 4, Speech = 5 };

// ---- Resampling

// Where a resample source reads its input.
class IResampleInput {
public:
    // Writes the frames from ReadPosition on, which may lie before the start or behind the end of what there is.
    virtual void fillNextInputBlock(int64_t lReadPosition, int32_t iNumFrames, float** arrayOfChannels) = 0;

protected:
    ~IResampleInput() = default;
};

class IResampleSource {
public:
    virtual void Release() = 0;
    virtual void SetReadPosition(double position) = 0;                   // in input frames
    virtual double RenderFrames(float* const* out, int32_t frames) = 0;  // returns the position behind them

protected:
    ~IResampleSource() = default;
};

// ---- Beats

struct TOnsetRecord {
    int32_t Frame;
    float Strength;
    int32_t Unused[2];
};
struct TBeatRecord {
    int32_t Frame;  // may lie before the start or behind the end
    float Tempo;    // beats per minute around here
};
static_assert(sizeof(TOnsetRecord) == 16 && sizeof(TBeatRecord) == 8);

// Feed the whole piece with Process, call Finish, then read the onsets, or compute the beats and read those. What is
// fed after that begins a new piece.
class IBeatTracker {
public:
    virtual void Release() = 0;
    virtual void Process(const float* const* in, int32_t frames) = 0;
    virtual void Finish(int32_t unused) = 0;
    virtual int32_t HasFirstEstimate() = 0;  // nonzero as soon as enough was heard
    virtual float FirstEstimate() = 0;       // beats per minute
    // The list belongs to the tracker.
    virtual void GetOnsets(const TOnsetRecord*& list, int32_t& count, int32_t& unused1, int32_t& unused2,
                           int32_t& unused3) = 0;
    virtual void ComputeBeats(float minTempo, int32_t unused1, int32_t unused2, int32_t unused3) = 0;
    virtual int32_t BeatCount() = 0;
    virtual int32_t FirstBarBeat(int32_t beatsPerBar) = 0;  // the index of the first beat that begins a bar
    virtual void GetBeat(TBeatRecord& beat, int32_t index) = 0;

protected:
    ~IBeatTracker() = default;
};

// ---- Pitches

struct TPitchSegment {
    float Pitch;  // semitones; 69 is 440 Hz
    int32_t Unused;
    int32_t Weight;       // grows with length and loudness
    int32_t First, Last;  // frames
    int32_t Unused2[2];
};
static_assert(sizeof(TPitchSegment) == 28 && offsetof(TPitchSegment, First) == 12);

// The memory in which an analyser notes the pitch from moment to moment. It must outlive the analyser.
class IPitchMarks {
public:
    virtual void Release() = 0;
    virtual void SetCapacity(int32_t marks) = 0;  // for a start; more are made as needed

protected:
    ~IPitchMarks() = default;
};

// Feed the whole melody with Process, call Finish, then read the segments. What is fed after that begins a new melody.
class IPitchAnalyser {
public:
    virtual void Release() = 0;
    virtual void Process(const float* const* in, int32_t frames) = 0;
    virtual int32_t Finish() = 0;                                     // 0 on success
    virtual int32_t GetSegments(const TPitchSegment*& segments) = 0;  // returns their number; they stay the analyser's
    virtual float TuningOffset() = 0;                                 // of the whole piece from 440 Hz, in semitones

protected:
    ~IPitchAnalyser() = default;
};

extern "C" {
IProStretcher* ElPro_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode);
IProStretcher* ElProDirect_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode);
IV3Stretcher* ElProV3_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode, float unused);
IV3Stretcher* ElProV3Direct_CreateInstance(int32_t blockSize, int32_t channels, float sampleRate, int32_t mode,
                                           float unused);
IResampleSource* ElResampleSource_CreateInstance(IResampleInput* input, int32_t channels, float sourceRate,
                                                 float targetRate, int32_t unused1, float unused2, int32_t unused3,
                                                 int32_t unused4);
IBeatTracker* Auftakt_CreateInstance(int32_t sampleRate, int32_t channels);
IPitchMarks* SolPitchAn_CreatePitchMarks();
IPitchAnalyser* SolPitchAn_CreateInstance(IPitchMarks* marks, float sampleRate, int32_t channels);
}
