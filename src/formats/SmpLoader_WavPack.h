#pragma once
// WavPack files, with everything that a WAV file carries.
#include "formats/LoadResult.h"

TLoadResult LoadWavPackFile(TWAVSample& sample, const String& fileName);
TLoadResult LoadWavPackStream(TWAVSample& sample, TStream& stream);

// Mode 0 is lossless, -N keeps N bits for each sample value, N gives N kbit/s. Raises when it can't be done, and an
// older file is then still there.
void SaveWavPackFile(TWAVSample& sample, const String& fileName, int mode);
void SaveWavPackStream(TWAVSample& sample, TStream& stream, int mode);
