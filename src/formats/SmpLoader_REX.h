#pragma once
// Sliced loops: the slices end to end, each with a marker. The format is described in companions/rex/REXLibrary.h; the
// user is told when a loop is of another one.
#include "sample/WAV.h"

constexpr int RexFailed = 5;
int LoadREXFile(const String& fileName, TWAVSample& sample);  // 0 or RexFailed; never raises
