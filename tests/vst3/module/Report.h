#pragma once
// What the test module tells the tests: the module fills it, the tests read it in the same process.
#include "hosting/vst3/api/Component.h"

// The last byte of a class id says what goes wrong with the plug-in.
enum TFault : uint8_t {
    None,
    NoComponent,  // success, but no object
    InitializeFails,
    InitializeThrows,
    NoController,
    NoProcessor,
    ControllerCrashes,  // in every call that reads parameters
    OddCounts,          // says that it has more of everything than it can describe, or less than nothing
    ProcessCrashes,
    GetStateThrows,
    SetStateCrashes,  // of both halves
    KeepsReferences,  // to the host's objects, and never gives them back
    AttachFails,
    ResizesAlways,  // its editor, whenever it gets a size
    NoView,
    FaultCount
};

constexpr vst3::ParamID GainParam = 100, ProgramParam = 200, MeterParam = 300, BendParam = 400;

struct TModuleReport {
    bool IsStarted;
    int FewerOutputs;             // set by the tests
    int Components, Controllers;  // alive
    int Blocks;
    vst3::ProcessContext Context;
    vst3::Event Events[16];
    int EventCount;
    struct TPoint {
        vst3::ParamID Id;
        int Offset;
        double Value;
    } Points[32];  // of the last block
    int PointCount;
    uint64_t InputSilence[2];
    int MaxFrames, ProcessMode;
    double ControllerGain;  // what the controller believes
    int ProgramDataSize;    // what came back
    int KeyCode, Clicks;
    float Wheel;
    char Message[32];  // that the controller got from the component
    uint64_t Speakers[4];
};

using TGetReport = TModuleReport*();  // exported as "GetReport"
