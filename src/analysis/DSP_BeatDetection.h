#pragma once
// Finds the hits of a drum loop and where to cut it.
//
// Short spectra of a mono copy give the energy of a low and a high band. Each drives an envelope that jumps up and
// decays slowly; how much it jumps is the strength of an onset. Strong onsets become slices, which begin at a zero
// crossing. Analyze once, then Detect, again after changing the tuning, then ApplySlices.
#include <vector>

#include "sample/WAV.h"

struct TBDSlice {
    int AttackFrame;  // the onset
    int SliceFrame;   // where to cut: the zero crossing before the attack
    float Strength;
};
using TBDSlices = std::vector<TBDSlice>;

class TBeatDetector {
public:
    void Analyze(const TWAVSample& sample);  // which must stay as it is until after Detect
    void Detect();
    void ApplySlices(TWAVSample& target, int first, int last) const;  // one marker for each slice in the range
    void Clear();

    // Tuning
    struct TBandTuning {
        float Sensitivity;  // only raises the silence below which nothing counts
        float DecayMs, HoldMs;
        float Gain = 1;  // higher finds more
    };
    TBandTuning Band0 = {1.8f, 15, 20}, Band1 = {20.344828f, 10, 15};
    float Floor = 1e-10f;
    float MinSliceMs = 60;
    float TimeFactor = 1;  // of both decays
    float OnsetScale = 5;

    TBDSlices Slices;

private:
    struct TEnergies {
        float Low, High;
    };
    void ComputeOnsets(TWAVSample& work);
    void ComputeThresholds();
    std::vector<float> BandStrength(float TEnergies::*band, const TBandTuning& tuning, float gain) const;
    void FindSlices();
    int FrameToSample(double position) const;  // positions are frames of the copy, which has 44100 Hz
    double SampleToFrame(int frame) const;

    const TWAVSample* Sample = nullptr;
    float RateFactor = 1;
    float Peak = 0;
    std::vector<TEnergies> Energies;  // one for each 16 frames of the copy
    std::vector<float> Onsets;        // their strengths
};
