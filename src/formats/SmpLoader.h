#pragma once
// Loads every kind of audio file that the system knows, told by its extension.
#include <span>

#include "formats/LoadResult.h"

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

// Everything that is known of a kind of file. To add one: a row in SmpLoader.cpp.
struct TSampleFormat {
    TSampleFileType Type;
    const wchar_t *Name, *Patterns;  // as in the filters of file dialogs: "*.aif;*.aiff"
    const wchar_t* Caption;          // of the progress while it is loaded
    TLoadResult (*Load)(const String& fileName, TWAVSample& sample);
};
std::span<const TSampleFormat> SampleFormats();
const TSampleFormat* FindSampleFormat(const String& extension);  // null for an unknown one
String SampleFileFilter();  // of all formats, and behind them one type that covers them all

// After a failure the old sound is gone; who wants to keep it loads into another sample.
// A slicing grid beside the file gives its markers to a sample without regions.
TLoadResult LoadSampleFile(TWAVSample& sample, const String& fileName);

// Loads a file beside the sample that it is to replace, which stays untouched; the view flags are taken from there.
// Null for a file that can't be loaded, and Result says why. Then: old.Assign(std::move(*loaded), spReplacement).
std::unique_ptr<TWAVSample> LoadReplacement(const TWAVSample& old, const String& fileName,
                                            TLoadResult* result = nullptr);

void SetLoadProgressCaption(const String& caption, const String& fileName);
