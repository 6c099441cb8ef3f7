#pragma once
// Keeps an impulse that consists of tones, such as a recorded chord, from answering those tones out of all proportion.
//
// A hall spreads its energy over thousands of frequencies, a chord gathers it in a few. Both may be equally loud, yet
// the chord answers itself a hundred times louder, and more so the longer it is. So what evens out the loudness of
// impulses asks here, too. Whatever is like noise, as all halls are, however dark, keeps its level exactly.
#include "sample/WAV.h"

// The gain, at most 1, with which stereo floats answer no steady tone more than Loudest times as loud.
float ToneBoundGain(const TWAVSample& impulse, double loudest);
