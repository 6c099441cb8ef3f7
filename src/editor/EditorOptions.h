#pragma once
// What the user has chosen about the editor's view; kept in the registry.
#include "vcl/SysUtils.h"

struct TEditorOptions {
    bool ViewPoints = true, ViewRegions = true, ViewLoop = true, ViewNoise = false;
    bool ViewScrollerAbove = false, ViewGradient = false, InvGrid = true;
    bool NoAudioUndo = false;       // none for samples above 16 MiB
    bool CrossfadeEditing = false;  // edits without clicks
    int SnapKind = 0;               // 0 grid, 1 regions, 2 samples, 3 zero crossings, 4 periods of the pitch
    int TimeFormat = -1;            // -1 as fits, 0 samples, 1 minutes:seconds:milliseconds, 2 bars:beats:ticks

    int VisMode = 0;  // 0 waveform, 1 spectrum
    bool DualVisMode = false;
    bool ScopeFancy = false;
    int ScopeStereo = 1;  // 0 mono, 1 all channels, 2 left, 3 right
    int SpecMaxBands = 1024;
    bool SpecNatView = false, SpecNatWeight = true, SpecReassigned = true, SpecEnhancedTime = false;
    int SpecHQ = 1;  // 0 draft
    String GradientName = L"Furnace";
    String LastScript;

    void LimitOptions();  // to what there is, whatever was read
};
