#pragma once
// Gives drum loops another tempo, slice by slice, and puts loops in the place of others. TDrumStretcher does the
// slices.
#include "analysis/DSP_DrumStretching.h"

// With Whole, the sound of which the range is all or the beginning, new markers are set at its hits first. Returns the
// new last frame. Raises, before anything has changed, when the stretching library is needed and missing.
int StretchDrums(TWAVSample& sample, int first, int last, TDrumStretcher& stretcher, const TWAVSample* whole = nullptr);

// Makes the loop as loud as what is in the range. Where that is more than 20 dB softer, nothing is there to go by.
void MatchLevel(TWAVSample& loop, const TWAVSample& sample, int first, int last);
// The loop replaces the range, whose own region or marker stays, and is stretched. It brings its markers, or with
// Slices new ones at its hits, and what follows moves; where regions are locked, only the slices come. Both sounds get
// the higher sample rate. Returns the new last frame.
int ReplaceDrums(TWAVSample& sample, int first, int last, TWAVSample& loop, bool slices, TDrumStretcher& stretcher);
