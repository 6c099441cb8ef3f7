#pragma once
// Smears the sound of a range in time: it is convolved with noise that swells and fades along a curve.
#include "dsp/DSP_MEnvelopeKinds.h"
#include "sample/WAV.h"

struct TBlurSettings {
    double Length = 1000;    // of the noise in milliseconds
    double Offset = 0;       // of the blurred sound, as a part of that length; negative: earlier
    double Mix = 1;          // 0 leaves the sound as it is
    bool UseOutside = true;  // what lies around the range is heard in it, too
};
void Blur(TWAVSample& sample, int first, int last, const TMMap& shape, const TBlurSettings& settings);

double BlurLength(double amount);  // what the slider stands for: 50 ms at 0, 10 s at 1
