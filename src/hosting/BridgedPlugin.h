#pragma once
// A plug-in that runs in a process of its own, so that it can't take this one with it.
//
// Every operation becomes a question to that process or a look at what it keeps in shared memory. When the process ends
// or hangs, Loaded becomes False, sound comes out silent, and all else answers nothing.
#include <functional>

#include "hosting/AudioPlugin.h"
#include "hosting/BridgeBlocks.h"

// The process that can run the plug-in, by its format and the kind of its module.
TBridgeMode ChooseBridgeMode(const TPluginCreateInfo& info);

// What is to be played in the next block. Any thread.
class TBridgeEventQueue {
public:
    TBridgeEventQueue() { Events.reserve(Limit); }
    void Add(const TBridgeEvent& event);  // ignored when nobody has taken any for too long
    int Count();
    int TakeAll(std::span<TBridgeEvent> target);

private:
    static constexpr size_t Limit = 4096;
    TCriticalSection Lock;
    std::vector<TBridgeEvent> Events;
};

class TBridgedPlugin : public TBaseAudioPlugin, private IBridgeUser {
public:
    using TDisconnected = std::function<void(TBridgedPlugin&)>;
    // With dontLoad it waits for LoadPluginNow; until then BridgeMode can still be changed.
    TBridgedPlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings,
                   TDisconnected onDisconnected = {}, bool dontLoad = false);
    ~TBridgedPlugin() override;
    void LoadPluginNow();                      // Loaded tells whether it worked
    static inline uint32_t StartLimit = 5000;  // ms that the process may take until it is connected

    // For calls that only this plug-in knows. Data holds count 32-bit values for the codes that carry some.
    int64_t SendCustomCall(int64_t code, int count, void* data);
    TBridge& Bridge() { return *FBridge; }

    String GetVersionText() override;
    String GetCategoryText() override;
    int GetCategory() override;
    String GetExtraName(int index) override;
    bool IsSamePluginInfo(const TPluginCreateInfo& info) override;
    void UpdateInfo() override;
    void SetMode(int value) override { Ask(prSetMode, value); }
    void SetActive(bool active) override;
    void Reset() override { Ask(prReset); }

    void Process(const float* const* inputs, float* const* outputs, int frames) override;
    void ProcessBuses(const float* const* inputs, float* const* outputs, int frames) override;
    void ProcessMidiMessage(int bus, uint32_t message, int offset) override;
    void NoteOn(int bus, int noteId, float pitch, int velocity, int channel, int length, bool live,
                int offset) override;
    void NoteOff(int bus, int noteId, float pitch, int velocity, int channel, bool live, int offset) override;
    void PitchBend(int bus, int channel, int cents, int offset) override;
    void SetPitchBendRange(int semitones) override;

    String GetParamName(int index) override;
    String GetParamDisplay(int index) override;
    String GetParamLabel(int index) override;
    float GetParamValue(int index) override;
    void SetParamValue(int index, float value, bool notify) override;
    void UpdateParamInfo(bool request) override;
    int GetCurrentProgram() override;
    String GetProgramName(int index) override;
    void SetProgram(int index) override;
    void GetProgramNameIndexed(int index, String& name, bool notify) override;  // gives the program this name

    void SaveRestoreState(TStream& stream, bool save) override;
    void SaveChunk(TStream& stream, bool whole) override { SaveStateTo(stream, whole ? skBank : skProgram); }
    void LoadChunk(TStream& stream) override { LoadStateFrom(stream, skChunk); }
    void LoadPreset(TStream& stream) override { LoadStateFrom(stream, skPreset); }
    void StoreState() override;
    void RestoreState() override;
    bool MouseWheel(int delta) override { return Ask(prMouseWheel, delta).Value1 == 1; }

    // For the editor: a question whose answer has Value1 0 when there was none.
    TBridgeMessage Ask(TPluginRequest code, int64_t value1 = 0, int64_t value2 = 0, int64_t value3 = 0);

private:
    static constexpr int MaxChannels = 256;  // of a bus
    void InitBridgedPlugin();
    bool WriteLoadBlock();
    void ReadShellEntries();
    void ReadIdentity();
    void ReadTables();
    int ReadLatency();
    void FillProcessInfo(TProcessInfo& info);
    void ProcessBlock(const float* const* inputs, float* const* outputs, int frames, bool buses);
    bool SendBlock(const float* const* inputs, float* const* outputs, int frames, bool buses);
    void DispatchEvents(std::span<const TBridgeEvent> events);
    bool SaveStateTo(TStream& stream, TStateKind kind);
    bool LoadStateFrom(TStream& stream, TStateKind kind);
    template <class TRead>
    auto FromBlock(const TRead& read);

    void BridgeMessage(TBridgeShare share, TBridgeMessage& message) override;
    void BridgePosted(int code, int64_t value) override;
    void BridgeDisconnected(TDisconnectReason reason) override;
    void BridgeLog(const String& text, int level) override { Log(text, level); }
    void PluginChanged(uint32_t what, int code);
    void TellParamChanged(int index, float value);

    const TDisconnected OnDisconnected;
    TBridgeEventQueue Events;
    std::vector<TBridgeEvent> ReturnedEvents;
    TCriticalSection LayoutLock;  // of the bus tables, which the audio thread copies for each block
    std::vector<int> InputWidths, OutputWidths;
    TMemoryStream Snapshot;
    bool HasSnapshot = false;
    TCriticalSection StateLock, CustomLock;  // one user of their share at a time
    TCriticalSection ParamLock;
    int SetParamNesting = 0;
    std::vector<int> ChangedParams;  // while a parameter is being set
    THandle BridgeProcess;
    std::unique_ptr<TBridge> FBridge;
};
