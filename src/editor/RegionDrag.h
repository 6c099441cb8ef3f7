#pragma once
// Moves an edge of a region, and what goes along with it. Plain arithmetic on frames.
#include "sample/WAV.h"

struct TRegionDrag {
    int Region;             // LoopIndex for the loop
    bool IsEnd = false;     // else its start is dragged
    bool Slide = false;     // what follows keeps its distance
    bool Whole = false;     // the region keeps its length
    bool OnlyEdge = false;  // even with Slide a start moves without its end
};

// Frame: where the edge should go; the end's is the first one behind the region. The edge stops where a region would
// leave the sample or vanish. The regions stay in their order: sort them afterwards. False: nothing has moved.
bool DragRegionEdge(TWAVSample& sample, const TRegionDrag& drag, int frame);
