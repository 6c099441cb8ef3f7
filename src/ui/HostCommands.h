#pragma once
// The keys and buttons of the host that it passes on to a plug-in: with hmCommand, beside their state (0 released, 1
// held down, 2 pressed; or how far a wheel was turned). An open menu takes some of them first, as keys of its own.
#include <cstdint>

enum THostCommand : int32_t {
    hcWheel = 0,
    hcJog = 1,
    hcSpeed = 2,
    hcMove = 3,
    hcScrubMode = 4,
    hcMoveToRegion = 7,
    hcPlay = 10,
    hcStop = 11,
    hcRecord = 12,
    hcRewind = 13,
    hcFastForward = 14,
    hcUndo = 20,
    hcUndoSteps = 22,
    hcSelectPlayed = 30,  // what is played while it is held
    hcAddMarker = 33,
    hcAddLoop = 34,
    hcPlayFromRegion = 35,
    hcSelectRegion = 36,
    hcZoomOut = 40,  // in a menu these four are the arrows
    hcZoomIn = 41,
    hcLeft = 42,
    hcRight = 43,
    hcZoomWheel = 44,
    hcZoomWheel2 = 45,
    hcSnap = 48,
    hcFadeIn = 60,
    hcFadeOut = 61,
    hcPasteMix = 62,
    hcSlice = 63,
    hcTrim = 64,
    hcSpectrum = 65,
    hcZoomSelection = 66,
    hcNormalize = 67,
    hcMenu = 90,
    hcToolsMenu = 91,
    hcSave = 92,
    hcSaveAs = 93,
};
