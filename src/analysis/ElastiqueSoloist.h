#pragma once
// Access to the pitch analysis of the time-stretching library.
#include "dsp/ElastiqueAPI.h"

// Both give null when the library or its pitch analysis is missing.
TElastiquePtr<IPitchMarks> CreatePitchMarks();
TElastiquePtr<IPitchAnalyser> CreatePitchAnalyzer(IPitchMarks& marks, float sampleRate, int channels);
