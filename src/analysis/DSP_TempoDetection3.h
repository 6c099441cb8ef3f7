#pragma once
// Finds the tempo of a piece that keeps it, to a thousandth of a beat per minute.
//
// A signal of 4410 values a second says where sounds begin. The tempo is the one whose beats, from some first beat on,
// meet the highest values on average; all of them are tried.
#include <vector>

#include "sample/WAV.h"

class TTempoDetectorEx {
public:
    // Only reads the sample. Less than a second of it, or silence, gives tempo 0.
    void Detect(TWAVSample& sample);

    enum class TApply {
        Tempo = 0,
        PadToBar = 1,  // and inserts silence so that a bar begins at the start
        Downbeat = 2,  // and moves the downbeat marker
    };
    // Writes what was found into the sample that was detected. Nothing when there is no tempo.
    void ApplyTempo(TApply mode);

    double Tempo = 0;       // beats per minute
    double BeatOffset = 0;  // where the first bar begins, in beats

private:
    struct TGrid {
        double Score = -1, BPM = 0, Phase = 0;
        void Keep(const TGrid& other) {
            if (other.Score > Score) *this = other;
        }
    };
    void BuildSpectrum();
    void AdaptSpectrum();
    void SearchTempo();
    void CompareWithBeats(double ms);
    TGrid SearchCoarse() const;
    TGrid BestPhase(double bpm) const;
    TGrid SearchFine(const TGrid& coarse) const;
    double ScoreTempo(double bpm, double phase) const;

    TWAVSample* Sample = nullptr;
    std::vector<float> Onset;
};
