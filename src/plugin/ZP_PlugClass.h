#pragma once
// The interface between the plug-in and its host. Both sides are compiled apart and share only memory layout: object
// offsets, the order of the virtual operations and the packed records below must never change.
//
// The classes have no virtual destructor, which would take a place in the table of operations: the host ends a
// plug-in through ReleasePlug.
#include <cstddef>
#include <cstdint>

#include "ui/HostCommands.h"

struct IStream;

// The host's object, handed in at creation. Tag is the HostTag of the calling plug-in.
class TZumblyPlugHost {
public:
    virtual intptr_t HandlePlugMessage(int64_t tag, int32_t id, intptr_t index, intptr_t value) = 0;
    virtual void ParamChangedByUser(int64_t tag, int32_t index, int32_t value) = 0;
    virtual void ShowHintText(int64_t tag, const char* text) = 0;
    virtual void Unused4() = 0;
    virtual void Unused5() = 0;
    virtual void Unused6() = 0;
    virtual void Unused7() = 0;
    virtual void LockProcessing() = 0;  // no RenderEffect runs until UnlockProcessing
    virtual void UnlockProcessing() = 0;
    virtual void Unused10() {}
    virtual void Unused11() {}
    virtual void Unused12() {}
    virtual void Unused13() {}
    virtual void Unused14() {}
    virtual void Unused15() {}
    virtual void Unused16() {}
    virtual void Unused17() {}
    virtual void Unused18() {}
    virtual void Unused19() {}
    virtual void Unused20() {}
    virtual void Unused21() {}
    virtual void Unused22() {}
    virtual void Unused23() {}
    virtual void Unused24() {}
    virtual void Unused25() {}
    virtual void Unused26() {}
    virtual void Unused27() {}
    // Lets the user change a text of PromptSize bytes. 0 when he cancels. A position of -1 leaves it to the host.
    virtual int32_t PromptText(int32_t, int32_t, const char*, char*) { return 0; }
    static constexpr int PromptSize = 260;

    intptr_t Reserved = 0;
    void* ApplicationWindow = nullptr;

protected:
    ~TZumblyPlugHost() = default;
};

// An entry of a parameter's menu, as pmParamMenuEntry answers it.
struct TParamMenuEntry {
    const char* Caption;
    uint32_t Flags;  // 1 disabled, 2 checked
};

// What hmSnapshot fills: 24 bits a pixel, the last row first, rows of OutWidth pixels without a gap.
struct THostPicture {
    void* Bits;
    int32_t Width, Height;  // the room there is
    int32_t Reserved;
    int32_t OutWidth, OutHeight;  // 0 before; then what was filled
};
static_assert(offsetof(THostPicture, OutWidth) == 20);

#pragma pack(push, 1)
// What the host reads about a plug-in before it asks anything.
struct TZumblyPlugInfo {
    int32_t SDKVersion;
    const char* LongName;
    const char* ShortName;
    uint32_t Flags;
    int32_t NumParams;
    uint8_t Reserved[132];
};
#pragma pack(pop)
static_assert(sizeof(TZumblyPlugInfo) == 160);

// What the host tells or asks a plug-in: the Id of HandleHostMessage. Texts are UTF-8; what a plug-in doesn't know it
// answers with 0.
enum THostMessageId : int32_t {
    hmShowEditor = 0,      // Value: the window to show it in, 0 hides it
    hmReset = 2,           // the past is forgotten, gains reach their targets at once
    hmSampleRate = 4,      // Value: in Hz
    hmEditorLimits = 5,    // Index: where the smallest and largest size go, Value: where the steps of both go
    hmTimeInfo = 14,       // Value: three 32-bit integers
    hmFileReference = 15,  // the answer names the file that the project refers to, if any
    hmLoadFile = 18,       // Value: its name
    hmFramePeriod = 21,    // Value: of animations, in milliseconds
    hmLogo = 22,           // Value: 1 lights it
    hmCommand = 23,        // Index: a THostCommand, Value: its state. The answer is 1 when it was used
    hmSnapshot = 35,       // Value: a THostPicture
    hmKeyboardInput = 36,  // Value: on or off
};

// What a plug-in tells or asks the host: the Id of HandlePlugMessage.
enum TPlugMessageId : int32_t {
    pmParamMenuChosen = 0,  // Index: the parameter, Value: the entry's number
    pmEditorResized = 2,
    pmCreating = 13,
    pmFileToOpen = 14,      // Value: a name that pmFileToStore gave; the answer is the file
    pmParamMenuEntry = 18,  // Index: the parameter, Value: a number from 0 on; the answer is a TParamMenuEntry or 0
    pmShowMessage = 19,     // Index: "caption|body", Value: the icon as in a Windows message box
    pmShowProgress = 22,    // Value: a text
    pmFileToStore = 28,     // Value: a file's name; the answer is what to keep in the project
    pmFolder = 29,          // the answer is the folder that holds "Data"; Index 1: the one for exports
    pmLatency = 30,         // Value: in frames
    pmCreated = 33,         // Value: 1
    pmDragging = 40,        // Value: 1 before a file is dragged out of the editor, 0 behind it
    pmBrowse = 44,          // Value: a file or folder to show in the browser
    pmMainWindow = 46,      // the answer is its handle
    pmIdle = 59,            // a dialog of ours runs and has nothing to do
    pmProjectText = 61,     // Index 4: the answer is the project's name
    pmKeyboardInput = 67,   // Value: on or off
    pmPathManager = 71,
};

// How HandleParam is to treat a value.
enum TParamFlags : int32_t {
    pfSet = 1,
    pfGet = 2,
    pfShowHint = 4,
    pfShowOnKnob = 0x10,
    pfHostScale = 0x20,  // the value is 0..65536 over the knob's range
};

// The plug-in as the host holds it.
class TZumblyPlug {
public:
    virtual void ReleasePlug() = 0;  // the host's last call
    virtual intptr_t HandleHostMessage(int32_t id, intptr_t index, intptr_t value) = 0;
    virtual void ReservedCall2() = 0;
    virtual void PersistState(IStream* stream, int32_t save) = 0;
    virtual void QueryName(int32_t section, int32_t index, int32_t value, char* name) = 0;
    virtual intptr_t ReceiveEvent(int32_t id, int32_t value) = 0;
    virtual int32_t HandleParam(int32_t index, int32_t value, int32_t recFlags) = 0;
    virtual void RenderEffect(const float* source, float* dest, int32_t length) = 0;  // on the audio thread
    // Places in the table that this kind of plug-in is never called through.
    virtual void ReservedCall8() {}
    virtual void ReservedCall9() {}
    virtual void ReservedCall10() {}
    virtual void ReservedCall11() {}
    virtual void ReservedCall12() {}
    virtual void ReservedCall13() {}
    virtual void ReservedCall14() {}
    virtual void ReservedCall15() {}
    virtual void ReservedCall16() {}
    virtual void ReservedCall17() {}
    virtual void ReservedCall18() {}
    virtual void ReservedCall19() {}

    int64_t HostTag = 0;
    const TZumblyPlugInfo* Info = nullptr;
    void* EditorHandle = nullptr;
    uint8_t HostArea[136] = {};  // the host's own
    TZumblyPlugHost* PlugHost = nullptr;

protected:
    ~TZumblyPlug() = default;
};

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
static_assert(offsetof(TZumblyPlugHost, ApplicationWindow) == 16);
static_assert(offsetof(TZumblyPlug, HostTag) == 8);
static_assert(offsetof(TZumblyPlug, Info) == 16);
static_assert(offsetof(TZumblyPlug, EditorHandle) == 24);
static_assert(offsetof(TZumblyPlug, PlugHost) == 168);
static_assert(sizeof(TZumblyPlug) == 176);
#pragma GCC diagnostic pop
