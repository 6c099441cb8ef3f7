#pragma once
// Level and stereo image of a range in one pass.
#include "dsp/DSP_Mixing.h"
#include "sample/WAV.h"

struct TAmpSettings {
    double Volume = 1, LeftVolume = 1, RightVolume = 1;  // linear gains; negative ones turn the polarity round
    double Pan = 0;                                      // -1 left .. 1 right
    double Separation = 0;                               // -1 twice the difference of the channels .. 1 mono
    bool LinearPan = false;                              // else of constant power
};

TStereoMatrix AmpMatrix(const TAmpSettings& settings);
void Amp(TWAVSample& sample, int first, int last, const TAmpSettings& settings);  // a mono sample has the left volume

// What the volume sliders stand for: 0 at 0, 1 at 1, +12 dB at 2; the same below 0, with the polarity turned round.
double VolumeSliderGain(double position);
