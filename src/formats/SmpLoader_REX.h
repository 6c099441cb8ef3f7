#pragma once
// Sliced loops: the slices end to end, each with a marker. The format is described in companions/rex/REXLibrary.h; the
// user is told when a loop is of another one.
#include "formats/LoadResult.h"

TLoadResult LoadREXFile(const String& fileName, TWAVSample& sample);
