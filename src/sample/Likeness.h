#pragma once
// Whether one sound is still heard in another.
#include "sample/WAV.h"

// How much of the sound's energy is the earlier one, wherever it lies in it and however loud: 0 to 1. Of both the first
// minute counts, in mono. Raises EOutOfMemory.
double ShareOf(const TWAVSample& earlier, const TWAVSample& sound);
