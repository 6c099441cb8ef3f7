#pragma once
// Whether one sound is still heard in another, as an impulse.
#include "sample/WAV.h"

// Whether most of what the sound answers is the earlier one, wherever it lies in it and however loud. Of both the first
// minute counts. Raises EOutOfMemory.
bool IsHeardIn(const TWAVSample& earlier, const TWAVSample& sound);

// How many times louder a steady tone comes out of these frames as an impulse than it went in, at the frequency where
// that is most. Music answers its own notes a hundred times louder than a room does.
double LoudestTone(const TWAVSample& sound, int first, int last);
