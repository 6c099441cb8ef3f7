#pragma once
// Ogg Vorbis and FLAC files, through the codec library Pellwick_x64.dll.
#include "formats/LoadResult.h"

bool BindPellwickLibrary();
void UnloadPellwickLibrary();

// The file's first bytes decide, not its name.
TLoadResult LoadOggFile(const String& fileName, TWAVSample& sample);

constexpr int OggSaveFailed = 5;
constexpr int ocVorbis = 0, ocFLAC = 1;

// The extensions ".ogg" and ".flac" decide over Codec. BitDepth is for FLAC: 16, 24 or 0. Quality is 0 to -1 for Vorbis
// and the compression level as a fraction for FLAC. 0 or OggSaveFailed; a file that
// can't be written raises. After a failure an older one is still there.
int SaveOggFileEx(TWAVSample& sample, const String& fileName, int bitDepth, float quality, int codec);
int SaveOggFile(TWAVSample& sample, const String& fileName, float quality);  // Vorbis
int SaveFLACFile(TWAVSample& sample, const String& fileName, int bitDepth, float quality);
