#pragma once
// The interface between the plug-in and its host. Both sides are compiled apart and share only memory layout: object
// offsets, the order of the virtual operations and the packed records below must never change.
//
// The classes have no virtual destructor, which would take a place in the table of operations: the host ends a
// plug-in through ReleasePlug.
#include <cstddef>
#include <cstdint>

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

    intptr_t Reserved = 0;
    void* ApplicationWindow = nullptr;

protected:
    ~TZumblyPlugHost() = default;
};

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

// Answered with 1 while a new impulse is being prepared, and with 0 by plug-ins that don't know it. A host that renders
// faster than real time asks before it starts.
constexpr int32_t hmIsPreparingImpulse = 0x4856;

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
