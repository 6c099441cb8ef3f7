// "Sorrelby_x64.dll": restores recordings. Takes out noise that it has learned, repairs clipped peaks, removes clicks.
//
// It is a plug-in as cvbridge/BridgePlugin.h describes, with two inputs and two outputs, without programs or an editor.
// How to use it:
//   1. Call SorrelbyHostCode, then SorrelbyPrepare. Before that it passes the sound on unchanged.
//   2. Learn: set spAnalyse to 1, Reset, Process a passage that holds only noise, Reset. Read the profile: one level in
//      dB for each frequency bin; bin i of n stands for the frequency i / n of half the sample rate.
//   3. Clean: set spAnalyse to 0, write the profile (as read, or raised and lowered), Reset, Process.
// Output frame i belongs to input frame i - Latency (CvPluginInfo). The profile's size depends on the sample rate only.
#pragma once
#include "cvbridge/BridgePlugin.h"

// Parameters, each 0..1; switches are 0 or 1.
enum {
    spDenoiseThreshold = 0,  // -6 to +6 dB around the profile
    spDenoiseAmount = 1,     // 3 to 40 dB less noise
    spDeclipThreshold = 2,   // how far below full scale a peak counts as clipped: 0 to 9 dB
    spDeclickSensitivity = 3,
    spDenoise = 4,    // switch
    spAnalyse = 5,    // switch: learn the profile instead of cleaning
    spDeclip = 6,     // switch
    spDeclick = 7,    // switch
    spNoiseOnly = 8,  // switch: put out what would be removed
    spPreview = 9,    // switch: the run is only listened to. Nothing is done differently for that
    spCount = 10,
};

// Codes of CvPluginFunctions.Call. The answer is 0 where nothing else is said.
enum {
    SorrelbyHostCode = 0x48766E31,
    SorrelbyGetProfileSize = 0x75920000,  // answers the number of values; the same with and without one
    SorrelbyReadProfile = 0x75920001,     // fills count floats; answers how many
    SorrelbyWriteProfile = 0x75920002,    // takes count floats; answers how many: 0 when the size is wrong
    SorrelbyPrepare = 0x75930000,
};
