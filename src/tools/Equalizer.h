#pragma once
// What the equaliser tool does to audio. The filters raise EOutOfMemory.
#include "tools/EQMap.h"

class TWAVSample;

struct TEQSettings {
    bool Phases = false;  // the curve turns phases from -180 to 180 degrees instead of changing levels
    bool Smooth = true;   // rounds the curve, which rings less
    float Mix = 1;        // 0: nothing changes
};
void Equalize(TWAVSample& sample, int first, int last, const TMEQMap& curve, const TEQSettings& settings);

// Leaves that part of each frequency which the curve says, from 0 to 1; or with Rest what is missing from it: together
// they are the whole sound.
void FilterByMask(TWAVSample& sample, int first, int last, const TMEQMap& mask, bool smooth, bool rest);

// Makes a curve that leaves a tone and its harmonics, and silences what lies between them. Width: 0 narrow, 1, 2 wide.
// False, and the curve is as it was, when the tone isn't below half the sample rate.
bool KeepHarmonics(TMEQMap& curve, double frequency, int width, float level);
