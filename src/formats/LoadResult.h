#pragma once
// How every loader of audio ends.
#include <functional>

#include "sample/WAV.h"

// A failure leaves an empty sample; only without a loader or its library nothing has changed.
enum TLoadResult {
    lrUnknownType = -1,  // no loader for this extension
    lrOk = 0,            // and there are frames
    lrNoFile = 1,        // it can't be opened or read
    lrOtherFormat = 2,   // no audio of this kind
    lrUnreadable = 3,    // damaged, or in a way that no codec here knows
    lrNoMemory = 4,
    lrNoLibrary = 5,
    lrNoFrames = 6,     // the sample has the format and the texts of the file
    lrNoClipboard = 7,  // there is no audio on the clipboard
    lrNoNumbers = 8,    // some values are infinite or none at all: one of them would silence everything
    lrNoLoop = 9,       // damaged, or a sliced loop of another program
    lrTooLong = 10,     // more than MaxSampleBytes
    lrManyChannels = 11,
    lrRF64 = 12,  // a WAV file with 64-bit sizes
};
constexpr wchar_t MissingLibrary[] = L"The library for this kind of file is missing. Please install the plug-in again.";
// For the user, with the reason where it is one that helps.
String LoadFailure(TLoadResult result, const String& failure = L"Error while loading the file.");

// Empties the sample, runs the loader and turns whatever it raises into a result.
TLoadResult RunLoader(TWAVSample& sample, const std::function<TLoadResult()>& load);
