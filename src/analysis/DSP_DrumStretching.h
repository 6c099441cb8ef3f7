#pragma once
// Changes the tempo of a drum loop without smearing its hits.
//
// The loop is cut at its markers. Every slice keeps its attack; only the tail behind it is made longer, by one of
// several kinds of filling, and its loudness follows the decay of the slice itself. Set the options and the factors,
// attach the sample, then call Stretch. Out of memory raises, and so does a result that no sample can hold: before
// anything has changed.
#include "dsp/DSP_Lookahead.h"
#include "sample/WAV.h"

class TDrumStretcher {
public:
    enum class TTail {
        Plain,         // what there is, then silence
        Granular,      // short pieces of the slice, forwards and backwards
        Stretched,     // by the time-stretching library; like Plain without it
        StretchedLog,  // the same, ever more slowly
    };
    enum class TFade {
        None,           // the filling is the whole slice, its attack too
        CrossFade,      // from the unchanged body of the slice into the filling
        LateCrossFade,  // the same within 20 ms, at the end of where the decay was measured
    };

    void SetSample(TWAVSample& sample);
    void Stretch(int first, int& last);  // Last returns the new end
    void StretchSlice(int first, int last, int newLast);

    double StretchFactor = 1, PitchFactor = 1;
    TTail TailMode = TTail::Stretched;
    TFade FadeMode = TFade::CrossFade;
    float DecayFactor = 1;           // of the measured decay
    float CurveStretch = 1;          // above 1: loudness changes behind the body are spread out by it
    float BodyThreshold = 1 / 3.0f;  // the body ends where the level falls to this part of the attack's
    float TailSmoothMs = 25;
    float LookaheadMs = 10;     // of the level detector; takes effect with SetSample
    double LoopCrossfade = -1;  // the part of a slice over which its end turns into its start; negative: off
    bool NoiseTail = false;     // blurs the tail
    bool WideNoise = false;     // by another noise in each channel
    bool FadeOutEnd = true;     // of each slice
    bool KeepLength = false;    // no slice moves; longer tails sound on under what follows
    bool AdjustTempo = true;    // of the sample

private:
    struct TEnvelope {
        std::vector<float> Levels;  // of the new slice
        int BodyEnd, DecayEnd;      // behind which the levels are extrapolated
    };
    void RequireRoom(int first, int last) const;
    int SliceStart(int first, int last) const;
    void MoveEnd(int last, int newLast);
    std::vector<float> MeasureLevels(const TWAVSample& slice, int length);
    TEnvelope MeasureEnvelope(const TWAVSample& slice, int length);
    void Lengthen(TWAVSample& slice, int first, int length);
    void FillTail(TWAVSample& slice, int length) const;
    void FillWithGrains(TWAVSample& slice, int length) const;
    void FillByStretching(TWAVSample& slice, int length) const;
    void Blur(TWAVSample& slice) const;
    void ShiftPitch(TWAVSample& slice) const;
    void CloseLoop(TWAVSample& slice) const;

    TWAVSample* Sample = nullptr;
    TPeakLookahead Lookahead;
};
