#pragma once
// Edits of a range that move its sound about, and the regions that stay on it.
#include <functional>

#include "sample/WAV.h"

enum class TRangeEdge { Start, End };  // regions span whole frames: the end of one is where the next one starts

// Runs an edit that gives frames other places; Moved tells the new place of an old frame. Regions that are locked stay
// where they are, unless they begin within First..Last.
void EditWithRegions(TWAVSample& sample, int first, int last, const std::function<void()>& edit,
                     const std::function<int(int frame, TRangeEdge edge)>& moved);
