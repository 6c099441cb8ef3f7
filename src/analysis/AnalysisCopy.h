#pragma once
#include "sample/WAV.h"

constexpr int AnalysisRate = 44100;

// Turns a copy of a sample into one channel of floats at 44100 Hz, in memory.
void PrepareForAnalysis(TWAVSample& copy);
