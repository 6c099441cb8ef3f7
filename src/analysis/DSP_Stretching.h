#pragma once
// Changes the length and pitch of a block of audio with the time-stretching library.
//
// Create a stretcher for each format, then call StretchBlock as often as needed. One thread at a time; it allocates and
// takes long, so it isn't for the audio thread.
#include <span>

#include "dsp/ElastiqueAPI.h"
#include "sample/WAV.h"

// What the library can do: time 0.1 to 10, pitch 0.25 to 4, and no more than a factor of 10 for both. Returns the
// pitch.
double ClampStretchFactors(double& time, double& pitch);

// The engines, as the editor's tools number them. The others are spare names for the third generation's.
enum TStretchMode {
    smResample = 0,
    smE3Generic = 1,
    smE3Mono = 2,
    smE2Generic = 6,
    smE2Transient,
    smE2Mono,
    smE2Speech
};

class TTimeStretcher {
public:
    // False when the library is missing or refuses: then there is nothing to stretch with.
    bool Init(int blockSize, int channels, double sampleRate, int mode);

    // Moves the formants back down by Factor after the pitch has shifted them: the pitch factor keeps them where they
    // were. Order: 44100 / Order Hz is the finest detail that counts as a formant.
    void SetFormant(double factor, int order);

    // Stretches InFrames interleaved frames, floats or else 16-bit integers, into exactly OutFrames. Beyond what the
    // library can do, the output ends in silence.
    void StretchBlock(const void* input, float* output, int inFrames, int outFrames, double pitch, int channels,
                      bool floatInput);

    // Factors that change on the way, one frame for each output block: the stretch in channel 0, the pitch in channel 1
    // if there is one. Null: constant factors.
    const TWAVSample* FactorSample = nullptr;

    int ProgressBase = 0;  // where this block begins within the whole job, and how long that is, for progress reports
    int ProgressTotal = 0;

private:
    struct TFactors {
        double Stretch, Pitch;
    };
    template <class Action>
    auto WithEngine(Action action) {
        return V3Stretcher ? action(*V3Stretcher) : action(*ProStretcher);
    }
    void SetFactors(TFactors factors);
    TFactors FactorsAt(int outFrame, double pitch) const;
    void Feed(const void* input, int frames, int channels, bool floatInput);
    void Report(int outFrame);

    TElastiquePtr<IV3Stretcher> V3Stretcher;
    TElastiquePtr<IProStretcher> ProStretcher;
    int BlockSize = 0;
    bool Started = false;
    bool HighStretch = false;
    std::vector<float> Left, Right;
    int NextProgress = -1;
};
