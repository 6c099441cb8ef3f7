#pragma once
// MP3 files, through the platform's codec.
#include "formats/LoadResult.h"

TLoadResult LoadMP3File(const String& fileName, TWAVSample& sample);

void CloseMP3Codec();
