#pragma once
// Finds the beats of a piece with the time-stretching library's beat tracker, also where the tempo drifts.
#include "dsp/ElastiqueAPI.h"
#include "sample/WAV.h"

// Null when the library or its beat tracker is missing.
TElastiquePtr<IBeatTracker> CreateAuftaktInstance(int sampleRate, int channels);

// What a detection changes beside the sample's tempo.
enum class TTempoMarkers {
    None = 0,
    Onsets = 1,
    Beats = 2,     // named by bar and beat: "001:01"
    Downbeat = 3,  // moves the downbeat marker to the first bar
};

class TTempoDetector {
public:
    explicit TTempoDetector(TWAVSample& sample);  // which must outlive the detector

    // Once for each detector. Without any beats the tempo stays as it is.
    void Detect(TTempoMarkers markers);

private:
    void Listen();
    bool IsInside(int frame) const;
    std::vector<int> Onsets() const;
    void MarkOnsets();
    double TempoOfLoop() const;  // 0: unknown
    int FirstLoudBeat() const;
    bool IsLoud(int frame, float times = 1) const;
    bool BeginsSoftly() const;

    TWAVSample& Sample;
    bool IsRepeated = false;  // the tracker has heard it more than once
    float Loud = 0;           // the softest beat of a sample that was repeated
    TElastiquePtr<IBeatTracker> Tracker;
};
