#pragma once
// The block that the host keeps in its project for one plug-in instance, as plain data.
//
// Reading never touches the plug-in: a damaged block is found before anything has changed.
#include <array>
#include <cstdint>
#include <vector>

#include "plugin/PlugWindow.h"

// The options, one byte each in the block, in this order.
struct TPlugFlags {
    bool NoAutoScroll = false;
    bool KeyboardInput = false;
    bool NoEmbed = true;  // refer to the impulse's file where that is possible
    bool Normalize = true;
};
static_assert(sizeof(TPlugFlags) == 4);

struct TPlugState {
    std::array<int32_t, NumParams> Params{};
    bool ByReference = false;
    String FileName;               // of the impulse, as the host wants it stored
    std::vector<uint8_t> Impulse;  // a whole WAV file, unless by reference
    TSavedView View;
    // The three curves over the sample and the equaliser, each as its own record. An empty one leaves the default.
    std::array<std::vector<uint8_t>, 4> Curves;
    TPlugFlags Flags;
    int32_t LatencyFrames = 0;
    std::array<int32_t, NumStored> Knobs = StoredDefaults();  // by StoredKnob
    // The block holds a curve of an unknown kind. What follows it can't be found and is left at its defaults.
    bool IsCutShort = false;
};

std::vector<uint8_t> CurveRecord(TMMap& curve);
void WritePlugState(TStream& stream, const TPlugState& state);
// Raises an Exception with a text for the user when the block can't be read.
TPlugState ReadPlugState(TStream& stream);
