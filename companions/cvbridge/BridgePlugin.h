// Plug-ins that run in the bridge process "64bit\cvbridge.exe": what such a DLL exports and what it may call.
//
// The DLL exports CvPluginEntry, which returns a table of functions that lives as long as the DLL. Functions that a
// plug-in has no use for may be null, save for the first group. Texts are UTF-8 with a final zero. Parameters run from
// 0 to 1. No C++ exception may leave a function.
//
// Threads: the functions of the editor belong to one thread, which handles window messages. All others may come from
// any thread. Setup, Reset, SetProgram, SaveState, LoadState and Call never run beside Process or each other; GetParam,
// SetParam and the texts may run beside anything.
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum { CvPluginVersion = 1, CvMaxBuses = 8 };

// CvPluginInfo.Flags
enum { CvHasEditor = 1, CvIsInstrument = 2, CvWantsKeys = 8 };

typedef struct {
    char Name[64], Vendor[64], Version[32];
    int32_t Inputs[CvMaxBuses], Outputs[CvMaxBuses];  // the channels of each bus; the first 0 ends the list
    int32_t ParamCount, ProgramCount;
    int32_t Latency;  // in frames
    uint32_t Flags;
} CvPluginInfo;

// What the plug-in may call, from any thread and also during its own functions.
enum { CvBusesChanged = 1, CvProgramsChanged = 2, CvParamsChanged = 4, CvLatencyChanged = 16, CvEditorResized = 32 };
typedef struct {
    void* Data;                                                    // goes first into each call
    void (*ParamChanged)(void* data, int32_t index, float value);  // the user turned a knob of the plug-in's own
    void (*MidiOut)(void* data, uint32_t message);                 // during Process only
    void (*Changed)(void* data, uint32_t what);                    // CvBusesChanged ..., what GetInfo now tells
} CvPluginHost;

typedef struct CvPlugin CvPlugin;  // one instance; the plug-in's own

enum { CvParamName = 0, CvParamUnit = 1, CvParamValue = 2 };

typedef struct {
    int32_t Version;  // CvPluginVersion

    // ---- Always there
    CvPlugin* (*Create)(const CvPluginHost* host);  // the host outlives the plug-in. Null: it can't be made
    void (*Destroy)(CvPlugin* plugin);
    void (*GetInfo)(CvPlugin* plugin, CvPluginInfo* info);                   // comes zeroed
    void (*Setup)(CvPlugin* plugin, int32_t sampleRate, int32_t blockSize);  // before all below, and again
    void (*Reset)(CvPlugin* plugin);                                         // forget the sound so far
    // One buffer for each channel, those of all buses in a row. Frames: 1 to the block size. Inputs and outputs don't
    // overlap; outputs are zero at first.
    void (*Process)(CvPlugin* plugin, const float* const* inputs, float* const* outputs, int32_t frames);

    // ---- Parameters
    float (*GetParam)(CvPlugin* plugin, int32_t index);
    void (*SetParam)(CvPlugin* plugin, int32_t index, float value);
    void (*GetParamText)(CvPlugin* plugin, int32_t index, int32_t kind, char text[64]);  // CvParamName ...

    // ---- Programs
    int32_t (*GetProgram)(CvPlugin* plugin);
    void (*SetProgram)(CvPlugin* plugin, int32_t index);
    void (*GetProgramName)(CvPlugin* plugin, int32_t index, char text[64]);
    void (*SetProgramName)(CvPlugin* plugin, int32_t index, const char* text);

    // ---- State
    int32_t (*SaveState)(CvPlugin* plugin, void* data, int32_t size);        // its size; writes it only where it fits
    int32_t (*LoadState)(CvPlugin* plugin, const void* data, int32_t size);  // 0: not a state, and nothing changed

    // ---- Notes: a MIDI message at a frame of the next block
    void (*SendMidi)(CvPlugin* plugin, uint32_t message, int32_t offset);

    // ---- What only this plug-in and its user know. Count 32-bit values lie in data, which may be read and changed.
    int64_t (*Call)(CvPlugin* plugin, uint32_t code, int32_t count, void* data);

    // ---- The editor, a child of the parent window (an HWND). Null: it didn't open.
    void* (*OpenEditor)(CvPlugin* plugin, void* parent);
    void (*CloseEditor)(CvPlugin* plugin);
    void (*IdleEditor)(CvPlugin* plugin);
} CvPluginFunctions;

typedef const CvPluginFunctions* (*CvPluginEntryFunction)(void);
__declspec(dllexport) const CvPluginFunctions* CvPluginEntry(void);  // "CvPluginEntry"

#ifdef __cplusplus
}
#endif
