#pragma once
// Finds clipped peaks and clicks in one channel and replaces them by what the sound around them calls for. All other
// samples stay as they are.
#include <vector>

#include "sorrelby/Prediction.h"

struct TRepairSettings {
    bool Declip = false, Declick = false;
    float ClipLevel = 1;        // peaks below are never clipped ones
    float ClickThreshold = 10;  // how much a click stands out
};

class TRepairer {
public:
    explicit TRepairer(double sampleRate);
    int Latency() const { return Hop + Ahead; }
    void Reset();
    void Process(float* data, int frames, const TRepairSettings& settings);  // in place, late by Latency

private:
    void Repair(const TRepairSettings& settings);
    // These mark places, and tell whether there are new ones.
    bool FindClipped(float level);
    bool FindClicks(double threshold);
    void FillPlaces();

    // The window: what was repaired before, the part that is now, and what lies ahead.
    const int Hop, Ahead, Size;
    const int First;  // of the part to repair
    TPrediction Prediction;
    std::vector<float> Raw, Repaired;
    int Filled = 0;  // of the newest hop
    std::vector<double> Work, Misfits, Energy;
    std::vector<char> Marks;  // of samples to replace: clicks, or clipped upwards or downwards
    std::vector<int> Places;
};
