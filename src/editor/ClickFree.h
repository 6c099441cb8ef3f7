#pragma once
// The steps of CrossfadeEdges.h that the editor's commands go through.
#include "editor/CrossfadeEdges.h"

// Edges of an edit that replaces a range, and of one that only opens a place.
constexpr int CaptureEdges = ceCapture | ceDropAtEnds | ceBothEdges | ceLimitLength;
constexpr int CapturePlace = ceCapture | ceDropAtEnds | ceBothEdges;
constexpr int CaptureFaded = CaptureEdges | ceFadeSample;
constexpr int FadeBack = ceDropAtEnds | ceBothEdges;
