#pragma once
// Regions and markers of a sample, and its loop.
#include <vector>

#include "vcl/SysUtils.h"

constexpr int LoopIndex = -1;         // names the loop wherever a region index is asked for
constexpr int NoRegion = 2147483647;  // the result of a search that found nothing
constexpr int MarkerEnd = 2147483647;

enum TRegionKind : uint8_t { rkLoop, rkRegion, rkBeat, rkDownbeat, rkTrack, rkIndex, rkScan, rkNone };
constexpr int AllRegionKinds = 255;  // masks have the bit 1 << kind for each kind that counts

// A stretch of a sample, or a marker, whose end is MarkerEnd. A negative start means that there is none.
struct TWAVRegion {
    int SampleStart = -1;
    int SampleEnd = MarkerEnd;
    AnsiString Name{}, Info{};  // UTF-8, also where a file has them in a code page
    double Time = -1;
    int KeyNum = -1;  // the MIDI note that plays it, or -1
    uint8_t Kind = rkBeat;
    int CueId = 2147483647;  // its number in the WAV file

    bool IsMarker() const { return SampleEnd == MarkerEnd; }
    bool operator==(const TWAVRegion&) const = default;
};
using TWAVRegions = std::vector<TWAVRegion>;

inline void InitWAVRegion(TWAVRegion& region) {
    region = {};
}
