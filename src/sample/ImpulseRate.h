#pragma once
// Brings an impulse response to another sample rate without changing its level, its colour or its beginning.
//
// A rate converter's filter also has a part before each frame. An impulse that begins with its first frame, as trimmed
// ones do, leaves no room for it, and cutting it off would cost several decibels. So what belongs before the beginning
// is replaced by the frames behind it that sound the same: equal in level and phase at all audible frequencies.
#include "sample/WAV.h"

void SetImpulseRate(TWAVSample& impulse, double rate);  // floats in memory; raises EOutOfMemory
