#pragma once
// Makes the impulse that the engine plays out of the sample that the user edits.
#include <climits>

#include "dsp/SoundProcs_Values.h"
#include "sample/EditVol.h"

// Everything that shapes the impulse, as it stood when it was asked for. Nobody changes it any more, so a build needs
// no lock.
struct TImpulseSettings {
    TImpulseSettings() { EQMap.Create(); }

    std::shared_ptr<const TWAVSample> Source;
    int First = 0, Last = INT_MAX;  // the frames that are the impulse
    TEditVol Envelopes;
    TMMap EQMap;
    double HostRate = 44100;
    bool Normalize = true;
    float SelfConvAmount = 0;  // 0..1
    float ImpulseStretch = 1;  // length factor
    float EQMix = 1;           // 0..1
    int PreDelayFrames = 0;
    uint32_t LevelTurn = 0;  // whose levels belong to it
};

struct TPreparedImpulse {
    // Silence that the engine produces by its layout: a power of two from 512 up, or 0.
    int HeadOffset = 0;
    // After this many frames of silent input nothing can be heard any more.
    int TailFrames = 0;
};

// What takes long to find out, kept from one build to the next: turning knobs doesn't change it.
struct TKnownImpulse {
    std::weak_ptr<const TWAVSample> Source;
    int First = 0, Last = 0;
    float Gain = 1;           // that NORMALIZE gives these frames
    size_t Convolved = 0;     // stands for the frames that were convolved with themselves
    float ConvolvedPart = 1;  // how much of that may be mixed in
};

// Fills Impulse. Runs on a thread of its own. Raises when memory runs out and when the result is no sound: the engine
// would never get rid of a value that isn't finite.
TPreparedImpulse BuildImpulse(const TImpulseSettings& settings, TWAVSample& impulse, TKnownImpulse& known);

// The equaliser's frequency axis.
TValueMapping MakeEQScale();
// One gain for each frame of a mono sample, Step Hz apart on the axis.
void FillEQCurve(TWAVSample& curve, const TMMap& map, double step);
