#pragma once
// Slicing grids: files "NAME.ZGR" in which a slicing tool keeps the slices that it found in the sample NAME.
#include <span>

#include "sample/WAV.h"

struct TZGRHeader {
    double Tempo = 0;  // beats per minute
    int Bars = 0;      // of four beats
};
struct TzxPosition {
    int Position = 0;  // frames
    AnsiString Name;
};
using TzxPositions = std::vector<TzxPosition>;

// False when it is no such grid, with a message to the user if ShowErrors.
bool ReadZGRFile(std::span<const uint8_t> file, TZGRHeader& header, TzxPositions& positions, bool showErrors);

// Turns the slices into markers. Scale converts the grid's positions to the sample's frames.
void ApplySliceFile(TWAVSample& sample, std::span<const uint8_t> file, double scale);

// Applies the grid beside a sample's file. Nothing happens, and nothing is raised, when there is none.
void LoadSliceFile(TWAVSample& sample, const String& fileName, bool onlyWithoutRegions);
