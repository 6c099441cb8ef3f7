#pragma once
// What the convolution reverb tool does to audio: it sounds as if played in the room that the impulse was taken in.
class TWAVSample;

struct TReverbSettings {
    float Dry = 1, Wet = 0.25f;
    double Offset = 0;       // of the wet sound in milliseconds, also negative
    bool UseOutside = true;  // what lies around the range is heard in it, too
    bool AddTail = true;     // the room rings on behind the range, and makes the sample longer if need be
    bool ClickFree = false;  // fades the wet sound in and out, and the edges of the range from the old to the new
};
// The sample gets the impulse's rate and channels where those are higher. Without an impulse nothing changes. Raises
// EOutOfMemory.
void AddReverb(TWAVSample& sample, int first, int last, const TWAVSample& impulse, const TReverbSettings& settings);
