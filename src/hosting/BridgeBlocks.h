#pragma once
// What a bridged plug-in's two sides write into the shared memory. Texts are UTF-16 with a final zero where they are
// shorter than their place. Neither side believes what it finds: the tables are reached through TPluginTables, which
// gives no address outside the memory.
#include "hosting/Bridge.h"

// Questions about the plug-in, from its user's side. Values and data as in the comments.
enum TPluginRequest {
    prOpen = 0x1000,  // the load block is in bsState. Answer: 1 when it is loaded
    prClose = 0x1001,
    prEditorOpen = 0x1002,  // parent window, 2: in a window of its own
    prEditorClose = 0x1003,
    prEditorToggle = 0x1004,
    prSaveState = 0x1005,  // kind. Answer: the size of what is in bsState now; negative: it failed
    prLoadState = 0x1006,  // kind, size
    prProcess = 0x1100,    // as a block
    prSetActive = 0x1200,  // on, with TProcessInfo as data
    prEditorIdle = 0x1201,
    prSetMode = 0x1202,
    prUpdateInfo = 0x1203,
    prReset = 0x1204,
    prSetProgram = 0x1205,
    prProgramName = 0x1206,  // index, with the name as text
    prSetParam = 0x1208,     // index, value, 1: tell the host
    prMouseWheel = 0x1209,
    prCustomCall = 0x1400,  // code, count of 32-bit values in bsCustom
};

// What the plug-in's side asks or tells its user.
enum TPluginCallback {
    pcCall1 = 0x1300,  // this and the next are calls that only some plug-ins know
    pcCall2 = 0x1301,
    pcShowMessage = 0x1302,
    pcGetMenuItem = 0x1303,     // parameter, item. Answer: flags and text
    pcMenuItemChosen = 0x1304,  // parameter, item
    pcSamplesToTicks = 0x1305,
    pcTicksToSamples = 0x1306,
    pcChanged = 0x1307,  // the flags below, and a code for Notify
    pcDebugText = 0x1308,
    pcParamChanged = 0x1309,  // index, value
    pcEditorSize = 0x130A,
    pcCall3 = 0x130B,
    pcCall4 = 0x130C,
};

constexpr uint32_t ciBuses = 0x01, ciPrograms = 0x02, ciParams = 0x04, ciParamValues = 0x08, ciLatency = 0x10,
                   ciEditorSize = 0x20;

enum TStateKind { skProject = 0, skBank = 1, skProgram = 2, skChunk = 3, skPreset = 4 };

// Calls with data in bsCustom, and in which direction.
constexpr int64_t ccRead = 0x75920001, ccWrite = 0x75920002;

#pragma pack(push, 1)
struct TShellEntry {
    int32_t Id = 0, Kind = 0;
    wchar_t Name[260]{};
    GUID ClassID{};
    int32_t ValueA = 0, ValueB = 0;
};
static_assert(sizeof(TShellEntry) == 552);

struct TLoadBlock {  // the shell's entries follow
    int32_t Format = 0;
    wchar_t Name[260]{}, FileName[260]{};
    GUID ClassID{};
    uint32_t Flags = 0;
    int32_t Extra = 0;
    TPluginSettings Settings;
    uint8_t Reserved[92]{};
    wchar_t HostVendor[64]{}, HostProduct[64]{};
    int32_t PPI = 96, TruePPI = 96;
    int32_t ShellCount = 0;
};
static_assert(sizeof(TLoadBlock) == 1456 && offsetof(TLoadBlock, HostVendor) == 1188);

constexpr uint32_t cbHasEditor = 1, cbIsInstrument = 2, cbWantsKeys = 8;

struct TPluginBlock {  // the tables follow
    int64_t ParentWindow = 0;
    int32_t EditorX = 0, EditorY = 0;
    uint32_t HostFlags = 0;
    wchar_t Name[64]{};
    GUID ClassID{};
    int32_t Category = 0;
    int64_t EditorWindow = 0;
    int32_t EditorWidth = 0, EditorHeight = 0;
    wchar_t Vendor[64]{}, ProductText[260]{}, InfoText[260]{}, Version[32]{}, CategoryText[32]{};
    uint32_t Flags = 0;
    int32_t Latency = 0;
    uint32_t Capabilities = 0;  // cbHasEditor ...
    int32_t CurrentProgram = 0;
    wchar_t ExtraNames[132][32]{};
    int32_t ParamCount = 0, ProgramCount = 0;
    int32_t BusCounts[4]{};  // inputs, outputs, event inputs, event outputs
};
static_assert(sizeof(TPluginBlock) == 9968 && offsetof(TPluginBlock, ExtraNames) == 1496 &&
              offsetof(TPluginBlock, ParamCount) == 9944);

struct TParamEntry {
    wchar_t Name[32]{}, Label[32]{}, Display[32]{};
    float Value = 0;
};
static_assert(sizeof(TParamEntry) == 196);

struct TProgramEntry {
    wchar_t Name[64]{};
};

constexpr uint32_t piProcessFlag = 1, piReset = 0x80000000;

struct TProcessInfo {
    TPluginSettings Settings;
    int32_t Reserved = 0;
    int32_t PresentationLatency[2]{};
    uint32_t InputBuses[8]{}, OutputBuses[8]{};  // a bit for each
    uint32_t Options = 0;
    int32_t State = 0;
    uint32_t Flags = 0;  // piProcessFlag ...
    int32_t ThreadPriority = 0;
};
static_assert(sizeof(TProcessInfo) == 120);

// The input buffers follow, then the output buffers, each of PaddedFrames floats or that many for each channel of a
// bus.
struct TProcessBlock {
    TProcessInfo Info;
    TPluginTimeInfo Time;
    int32_t BusLayout = 0;  // 1: a buffer holds all channels of a bus
    int32_t EventsOffset = 0, EventCount = 0;
    int32_t Frames = 0;
};
static_assert(sizeof(TProcessBlock) == 180);

enum class TBridgeEventKind : int32_t { Midi = 0, NoteOn = 1, NoteOff = 2, Param = 3, PitchBend = 4 };

struct TBridgeEvent {
    TBridgeEventKind Kind = TBridgeEventKind::Midi;
    int32_t Bus = 0;
    int32_t Offset = 0;   // in frames
    int32_t Message = 0;  // note id, parameter or pitch-bend range of the other kinds
    float Value = 0;      // pitch of a note, or cents
    uint8_t Velocity = 0, Channel = 0;
    int32_t Length = 0;
    uint32_t Flags = 0;  // 1: played live
    uint8_t Reserved[14]{};
};
static_assert(sizeof(TBridgeEvent) == 44);
#pragma pack(pop)

constexpr int PaddedFrames(int frames) {
    return (frames + 7) & ~7;
}

// Where the events of a block begin, and how much memory a block needs.
constexpr size_t EventsOffset(int frames, int channels) {
    return 181 + size_t(channels) * size_t(PaddedFrames(frames + 128)) * 4;
}
constexpr size_t ProcessBlockSize(int frames, int channels, int events) {
    return (EventsOffset(frames, channels) + size_t(events) * sizeof(TBridgeEvent) + 31) & ~size_t(31);
}

// The tables behind the plug-in block, in a view of bsPlugin.
class TPluginTables {
public:
    explicit TPluginTables(const TBridgeData::TView& view) : View(view), Block(*view.At<TPluginBlock>(0)) {}
    // Each null for an index that isn't there.
    TParamEntry* Param(int index) const { return Entry<TParamEntry>(0, index, ParamCount()); }
    TProgramEntry* Program(int index) const { return Entry<TProgramEntry>(ProgramsAt(), index, ProgramCount()); }
    TPluginBusInfo* Bus(int kind, int index) const;  // kind as in BusCounts
    // No more than there is room for.
    int ParamCount() const { return Fitting<TParamEntry>(0, Block.ParamCount); }
    int ProgramCount() const { return Fitting<TProgramEntry>(ProgramsAt(), Block.ProgramCount); }
    int BusCount(int kind) const { return Fitting<TPluginBusInfo>(BusesAt(kind), Block.BusCounts[kind]); }
    static size_t SizeOf(int params, int programs, int buses) {
        return sizeof(TPluginBlock) + size_t(params) * sizeof(TParamEntry) + size_t(programs) * sizeof(TProgramEntry) +
               size_t(buses) * sizeof(TPluginBusInfo);
    }

private:
    size_t ProgramsAt() const { return size_t(ParamCount()) * sizeof(TParamEntry); }
    size_t BusesAt(int kind) const;
    template <class T>
    int Fitting(size_t offset, int count) const {
        const size_t room = View.Size() - sizeof(TPluginBlock);
        return int(std::min(size_t(std::max(count, 0)), offset < room ? (room - offset) / sizeof(T) : 0));
    }
    template <class T>
    T* Entry(size_t offset, int index, int count) const {
        if (index < 0 || index >= count) return nullptr;
        return View.At<T>(sizeof(TPluginBlock) + offset + size_t(index) * sizeof(T));
    }

    const TBridgeData::TView& View;
    const TPluginBlock& Block;
};
