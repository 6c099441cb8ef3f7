#pragma once
// AIFF files, and the AIFF-C files that differ only in their byte order. Reading only.
#include <span>

#include "sample/WAV.h"

enum TAIFFResult {
    arOk = 0,
    arNotAIFF = 2,      // or a damaged description
    arUnsupported = 3,  // another compression, sample size or number of channels
    arNoFrames = 6,
};

// Raises when the file can't be opened.
int LoadAIFFFile(const String& fileName, TWAVSample& sample);
int LoadAIFFBytes(std::span<const uint8_t> file, TWAVSample& sample);
