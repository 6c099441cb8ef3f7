#pragma once
// The records that describe a hosted plug-in. They are packed because they also travel to the bridge process, which
// runs plug-ins outside this one.
#include <algorithm>
#include <cstring>
#include <span>

#include "vcl/Classes.h"
#include "vcl/Windows.h"

class TShellPluginInfoList;

// Texts in records: at most the array's length, and a zero when they are shorter. Bytes of another process may lack it.
// Packed records may lie at odd addresses, so whole blocks are copied.
inline String GetFixedText(std::span<const wchar_t> text) {
    String result(text.size(), L'\0');
    std::memcpy(result.data(), text.data(), text.size_bytes());
    result.resize(std::min(result.find(L'\0'), result.size()));
    return result;
}
inline void SetFixedText(std::span<wchar_t> target, std::wstring_view text) {  // always leaves a final zero
    const size_t size = std::min(text.size(), target.size() - 1) * sizeof text[0];
    std::memset(target.data(), 0, target.size_bytes());
    std::memcpy(target.data(), text.data(), size);
}

constexpr uint32_t pfDpiAware = 0x08;    // the bridge process scales for itself
constexpr uint32_t pfHookModule = 0x10;  // keep the module from showing message boxes (DllHooks.h)

#pragma pack(push, 1)
// Which plug-in.
struct TPluginCreateInfo {
    int32_t Format = 0;  // see PluginFormats.h
    wchar_t Name[261]{};
    wchar_t FileName[261]{};
    GUID ClassID{};
    uint32_t Flags = 0;
    const TShellPluginInfoList* ShellInfos = nullptr;  // of a module with several plug-ins inside
    int32_t Extra = 0;                                 // for the bridge
};
static_assert(sizeof(TPluginCreateInfo) == 1080);

// What it will work with.
struct TPluginSettings {
    int32_t SampleRate = 44100;
    int32_t BlockSize = 512;  // the most frames per call
    double Tempo = 120;
    int32_t StepsPerBar = 16;
    int32_t StepDivision = 4;
    int32_t TicksPerBeat = 96;
};
static_assert(sizeof(TPluginSettings) == 28);

struct TPluginBusInfo {  // of an audio or event bus
    wchar_t Name[32]{};
    int32_t Channels = 0;
    uint8_t DefaultActive = 0;
};
static_assert(sizeof(TPluginBusInfo) == 69);

constexpr uint32_t ptPlaying = 1, ptCycleActive = 2;

// Where the song is at the start of a block.
struct TPluginTimeInfo {
    int64_t Position = 0;  // in frames
    double QuarterNotes = 0;
    double CycleStart = 0, CycleEnd = 0;  // in quarter notes
    double ClockPeriod = 0;               // frames between two ticks of the MIDI clock; 0: unknown
    uint32_t Flags = 0;
};
static_assert(sizeof(TPluginTimeInfo) == 44);
#pragma pack(pop)

struct TPluginBusState {
    int32_t Reserved = 0;
    int32_t Active = 0;
};

// Where a plug-in runs; also what a module file is made for.
enum class TBridgeMode : uint8_t { None = 0, Bits32 = 2, Bits64 = 3 };
