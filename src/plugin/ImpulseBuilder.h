#pragma once
// Makes the impulse that the engine plays out of the sample that the user edits.
#include "dsp/SoundProcs_Values.h"
#include "plugin/EditVol.h"

// Everything that shapes the impulse, copied from the plug-in so that a build never sees half an edit.
struct TImpulseSettings {
    TImpulseSettings() { EQMap.Create(); }

    TWAVSample Sample;
    TEditVol Envelopes;
    TMMap EQMap;
    double HostRate = 44100;
    bool Normalize = true;
    float SelfConvAmount = 0;  // 0..1
    float ImpulseStretch = 1;  // length factor
    float EQMix = 1;           // 0..1
    int PreDelayFrames = 0;
};

struct TPreparedImpulse {
    // Silence that the engine produces by its layout: a power of two from 512 up, or 0.
    int HeadOffset = 0;
    // After this many frames of silent input nothing can be heard any more.
    int TailFrames = 0;
};

// Turns the settings' sample into the impulse, in place. Runs on a thread of its own; raises when memory runs out.
TPreparedImpulse BuildImpulse(TImpulseSettings& settings);

// The equaliser's frequency axis.
TValueMapping MakeEQScale();
// What a point of the equaliser curve does: 0 at 0, exactly 1 at 0.5, 4 at 1.
double EQGain(double value);
