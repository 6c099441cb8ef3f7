#pragma once
// Keeps an impulse from answering steady tones out of all proportion.
//
// A hall spreads its energy over thousands of frequencies, a recorded chord gathers it in a few. Both may be equally
// loud, yet the chord answers itself a hundred times louder, and more so the longer it is.
#include <span>

// The largest gain, up to Wanted, with which the impulse answers no steady tone more than Loudest times as loud as it
// comes in. Together with Base, where there is one, which is as long and keeps its level. Both are stereo frames.
float ToneLimitedGain(std::span<const float> impulse, double rate, float wanted, double loudest,
                      std::span<const float> base = {});
