#pragma once
// Whether one sound is still heard in another, as an impulse.
#include "sample/WAV.h"

// Whether most of what the sound answers is the earlier one, wherever it lies in it and however loud. Of both the first
// minute counts. Raises EOutOfMemory.
bool IsHeardIn(const TWAVSample& earlier, const TWAVSample& sound);

// How many times louder than it comes in the steady tone comes back that these frames answer loudest. Music answers its
// own notes a hundred times louder than a room does.
double LoudestTone(const TWAVSample& sound, int first, int last);
