#pragma once
// Edits without clicks: the edges of an edited range are kept before the edit, and faded into the new audio after it.
//
//     CrossfadeEdges(store, sample, ceCapture | ceBothEdges | ceDropAtEnds | ceLimitLength, first, last);
//     ... the edit ...
//     CrossfadeEdges(store, sample, ceCrossfade | ceBothEdges | ceFadeSample, first, last);
#include <memory>

#include "sample/WAV.h"

enum TCrossfadeFlags {
    // What to do
    ceCrossfade = 0,  // fades the kept edges out over the sample, and forgets them
    ceCapture = 1,
    ceWriteBack = 2,  // puts the kept edges back, and keeps them
    ceMode = 7,

    ceDropAtEnds = 0x40,   // no edge where the range begins or ends with the sample
    ceFadeAtEnds = 0x80,   // fades the sample in or out at such a place instead
    ceFadeSample = 0x100,  // fades the sample against the kept edges
    ceLeftEdge = 0x200,
    ceRightEdge = 0x400,
    ceBothEdges = ceLeftEdge | ceRightEdge,
    ceLimitLength = 0x800,  // edges no longer than the range
};

constexpr double EdgeMilliseconds = 24;

// Store: the edges, made by ceCapture and freed by ceCrossfade.
void CrossfadeEdges(std::unique_ptr<TWAVSample>& store, TWAVSample& sample, int flags, int first, int last);
