#pragma once
// Gives drum loops another tempo, slice by slice, and puts loops in the place of others. TDrumStretcher does the
// slices.
#include "analysis/DSP_DrumStretching.h"

// AutoSlice sets new markers at the hits first. Returns the new last frame. Raises, before anything has changed, when
// the stretching library is needed and missing.
int StretchDrums(TWAVSample& sample, int first, int last, TDrumStretcher& stretcher, bool autoSlice);

// The loop replaces the range, as loud as what was there, and brings its markers. What follows moves. Both get the
// higher sample rate. First and Last become those of the loop.
void ReplaceByLoop(TWAVSample& sample, int& first, int& last, TWAVSample& loop);
