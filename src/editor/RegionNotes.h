#pragma once
// The keys that play regions, and names for them.
#include <vector>

#include "vcl/SysUtils.h"

// "Assign all to": what its items stand for.
enum TNoteLayout {
    nlKeyboard,
    nlWhiteKeys,
    nlBlackKeys,
    nlNone,
    nlC5,
    nlMPCPads,
    nlTriggerFingerPads,
    nlPadKontrolPads,
    nlCount
};

// A note for each of so many regions. First: where the layouts along the keyboard begin.
std::vector<int> LayOutNotes(TNoteLayout layout, int first, int count);
int PadCount(TNoteLayout layout);  // 0: not pads

String NoteName(int note);  // "C5" for 60

// The names of the drum notes from FirstDrumNote on: the lines of a text file. Empty without it.
constexpr int FirstDrumNote = 27;
std::vector<String> ReadDrumNames();

extern int LastHitNote;  // the one that the user played last, for "Last hit"
