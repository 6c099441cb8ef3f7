#pragma once
// Finds after how many frames a sound repeats itself: the shortest shift at which it matches itself well.
#include <array>
#include <vector>

#include "stretching/RealFFT.h"
#include "stretching/Track.h"

class TPeriodFinder {
public:
    // Compares within 2^order frames; periods have at most Longest. Highest: the highest pitch, in Hz.
    TPeriodFinder(int order, double sampleRate, int longest, double highest = 4500);

    // The period around a frame, 0 when no shift matches at least this well. 1 stands for a perfect match, whatever the
    // level does meanwhile.
    double PeriodAt(const std::array<TTrack, 2>& tracks, int channels, int64_t center, float leastMatch);

private:
    struct TPeak {
        double Shift;
        float Height;
    };

    void Compare(const std::array<TTrack, 2>& tracks, int channels, int64_t first);
    void FindPeaks();
    TPeak PeakAt(int shift) const;

    const int Length, Shortest, Longest;
    TRealFFT FFT;
    std::vector<float> Signal, Power, Match;  // the last has a value for each shift
    std::vector<double> Energy;               // of the first frames
    std::vector<TBin> Spectrum;
    std::vector<TPeak> Peaks;
};
