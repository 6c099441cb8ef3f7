#pragma once
// Loads every kind of audio file that the system knows, told by its extension.
#include "sample/WAV.h"

enum TSampleFileType {
    ftUnknown = -1,
    ftWAV = 0,
    ftREX = 5,
    ftMP3 = 6,
    ftAIFF = 7,
    ftOgg = 8,
    ftWavPack = 9,
    ftFLAC = 10,
};
int GetSampleFileType(const String& extension);  // with its dot, in any case

// 0 is success, -1 an unknown extension, which changes nothing. After any other result the sample holds whatever the
// loader left; who wants to keep the old one loads into another. Some loaders raise for files that can't be opened.
// A slicing grid beside the file gives its markers to a sample without regions.
int LoadSampleFile(TWAVSample& sample, const String& fileName);

// Loads a file beside the sample that it is to replace, which stays untouched; the view flags are taken from there.
// Null for a file that can't be loaded, whatever the reason. Then: old.Assign(std::move(*loaded), spReplacement).
std::unique_ptr<TWAVSample> LoadReplacement(const TWAVSample& old, const String& fileName);

void SetLoadProgressCaption(const String& caption, const String& fileName);
