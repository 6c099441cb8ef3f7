#pragma once
// Gives a range of a sample another length and pitch, and fits other audio into it.
//
// All three raise when the result can't be made, and change nothing before it is there. They return the last frame of
// the new sound, which begins where the range began.
#include <memory>

#include "analysis/DSP_Stretching.h"

struct TStretchSettings {
    int Method = smE3Generic;    // of TStretchMode; resampling couples length and pitch, as a tape does
    double Time = 1, Pitch = 1;  // factors; limited to what the method can do
    double Formant = 1;          // for the generic methods, see TTimeStretcher::SetFormant
    int FormantOrder = 128;
    bool Insert = true;      // what follows makes room; else it stays, and a longer sound is mixed over it
    bool FadeEdges = false;  // no clicks where old and new sound meet
};

int StretchRange(TWAVSample& sample, int first, int last, const TStretchSettings& settings);
// Puts a stretched clip before a frame, or with Insert off over what begins there. Both get the higher sample rate.
int PasteStretched(TWAVSample& sample, int first, TWAVSample& clip, const TStretchSettings& settings);

// Gives the sample or the clip the other one's rate, if that is higher. First and Last stay on their sound.
void MatchRates(TWAVSample& sample, int& first, int& last, TWAVSample& clip);

void InitStretcher(TTimeStretcher& stretcher, const TWAVSample& sample, int method);  // raises when it can't be used

// ---- What the tools' wheels stand for
double MulWheelFactor(double value);  // 0.25 at -20000, 1 at 0, 4 at 20000
double IntervalFactor(int semitones, int cents, int mulWheel);
