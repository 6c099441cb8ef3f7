#pragma once
// WavPack files, with everything that a WAV file carries.
#include "sample/WAV.h"

constexpr int WavPackNoLibrary = 5;

// 0 or WavPackNoLibrary; other failures raise.
int LoadWavPackFile(TWAVSample& sample, const String& fileName);
int LoadWavPackStream(TWAVSample& sample, TStream& stream);

// Mode 0 is lossless, -N keeps N bits for each sample value, N gives N kbit/s. Raises when it can't be done, and an
// older file is then still there.
void SaveWavPackFile(TWAVSample& sample, const String& fileName, int mode);
void SaveWavPackStream(TWAVSample& sample, TStream& stream, int mode);
