#pragma once
// Makes a loop seamless. Its start moves later; what was cut off there fades into its end, so that the sound runs on
// into the new start. Then the loop may be blurred: averaged with copies of itself that are shifted around.
#include <span>

#include "sample/WAV.h"

struct TLoopTuning {
    double Crossfade = 0.25;  // how much of the loop is cut off, 0..1
    double Tension = 0.25;    // 0..1 bends the crossfade
    int Periods = 8;          // the loop becomes a multiple of so many periods of the root note; 0: any length
    int BlurOrder = 1;        // the number of copies; 1: no blur
    double BlurTension = 0;   // -1..1 bends their levels
    double BlurGain = 1;
};

// Counted in frames from the old loop's start.
struct TTunedLoop {
    int Start = 0;              // of the new loop, which ends where the old one does
    int First = 0;              // the first frame that has changed
    std::vector<float> Frames;  // from there to the loop's end
    std::vector<float> Work;    // memory that is used again
};
void TuneLoop(std::span<const float> loop, int channels, double rootPeriod, const TLoopTuning& tuning,
              TTunedLoop& result);

// The longest multiple of so many periods that fits; of half as many and so on when even one doesn't. Else whole
// frames.
double SnapToPeriods(double length, double period, int periods);

// Shows one tuning after the other in a sample, which sounds meanwhile. What takes time is done when it is made and in
// Tune; Show and Restore only exchange frames, so that the lock around them is short.
class TLoopTuner {
public:
    TLoopTuner(TWAVSample& sample, int loopStart, int loopEnd);  // raises EOutOfMemory

    void Tune(const TLoopTuning& tuning) { TuneLoop(Original, Sample.Channels, RootPeriod, tuning, Next); }
    void Show();             // the sample becomes one of floats
    void RefreshOverview();  // after Show and outside of the lock: the waveform's, only where it has changed
    void Restore();          // everything as it was

private:
    void PutBack();
    void ExchangeData();

    TWAVSample& Sample;
    const int LoopStart, LoopEnd;
    const TWAVRegion OldLoop;
    const double RootPeriod;
    std::vector<float> Original;  // the loop's frames
    TTunedLoop Shown, Next;
    int FirstChanged = 0;  // by the last Show, counted from the loop's start
    // For samples of integers, or in a file: all their frames as floats. While these are shown, the sample's own.
    TWAVSample Other;
    const bool NeedsExchange;
    bool IsExchanged = false;
};
