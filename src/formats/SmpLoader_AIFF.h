#pragma once
// AIFF files, and the AIFF-C files that differ only in their byte order. Reading only.
#include <span>

#include "formats/LoadResult.h"

TLoadResult LoadAIFFFile(const String& fileName, TWAVSample& sample);
TLoadResult LoadAIFFBytes(std::span<const uint8_t> file, TWAVSample& sample);
