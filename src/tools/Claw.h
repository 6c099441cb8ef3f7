#pragma once
// Cuts one block out of every rhythmic period of a range, which becomes shorter by them.
#include "sample/WAV.h"

struct TClawSettings {
    double Period = 1;          // in beats of the sample's tempo, or of 120 BPM
    int Blocks = 4;             // equal parts of a period
    int Removed = 4;            // the one that goes: 1 .. Blocks
    double FirstBeat = 0;       // the frame where a period begins; may lie outside of the sample
    bool SnapToMarkers = true;  // a block ends at a marker or region that begins less than half a block away
};

// Returns the new last frame. A range that consists of one removed block only stays as it is.
int ExtractBlocks(TWAVSample& sample, int first, int last, const TClawSettings& settings);
