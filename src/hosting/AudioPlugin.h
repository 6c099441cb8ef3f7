#pragma once
// A plug-in that we host, whatever its format and wherever it runs.
//
// The base keeps what all formats share and does nothing by itself; a format derives from it and overrides what it
// supports. Its destructor closes the editors with FreeEditors before it gives up anything that they need.
// Process, the MIDI calls and SetParamValue may come from the audio thread, the rest from the UI thread.
#include <array>
#include <atomic>
#include <vector>

#include "hosting/AudioPluginEditor.h"
#include "hosting/DllHooks.h"
#include "hosting/PluginHost.h"

class TBaseAudioPlugin : public TObject {
public:
    // The host outlives the plug-in. Without one, a host that ignores everything is used.
    TBaseAudioPlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings);
    ~TBaseAudioPlugin() override;

    std::atomic<bool> Loaded = false;  // can be used
    std::atomic<bool> Busy = false;    // being created or loaded
    bool Active = false;
    TPluginCreateInfo Info;
    TBridgeMode BridgeMode = TBridgeMode::Bits64;

    // ---- Who it is
    String Name, DisplayName, Vendor, ProductText, InfoText;
    uint32_t Capabilities = 0;
    bool HasEditor = false, IsInstrument = false, IsEffect = false, WantsKeys = false;
    TShellPluginInfoList ShellInfos;
    virtual String GetVersionText() { return L"1"; }
    virtual String GetCategoryText() { return {}; }
    virtual int GetCategory() { return 0; }
    virtual String GetExtraName(int /*index*/) { return {}; }
    virtual bool IsSamePluginInfo(const TPluginCreateInfo&) { return false; }
    virtual void UpdateInfo() {}  // reads parameters, programs and buses again
    void RequestUpdateInfo(bool changed) {
        if (changed) UpdateInfo();
    }

    // ---- Buses
    std::vector<TPluginBusInfo> InputBusInfos, OutputBusInfos, EventInputInfos, EventOutputInfos;
    std::vector<TPluginBusState> InputBusStates, OutputBusStates;
    void ResetBusStates(int firstInput, int firstOutput);  // from there on as the plug-in wants them
    virtual void SetBusActive(bool input, int index, bool active, bool force);

    // ---- Rate, tempo and mode
    TPluginSettings Settings;
    double SamplesPerTick = 1, TickScale = 1;
    int Latency = 0;                      // in frames
    int PresentationLatency[2] = {0, 0};  // of what lies before and behind it
    int ProcessFlag = 0, ProcessState = 0;
    std::atomic<bool> PendingReset = false;  // for the next block
    uint32_t ProcessOptions = 512;
    virtual void SetSampleRate(int rate);
    virtual void SetBlockSize(int frames) { Settings.BlockSize = frames; }
    void SetTempo(double tempo);
    void SetTimeFormat(int stepsPerBar, int stepDivision, int ticksPerBeat);
    void SetProcessState(int value, bool reset);
    virtual void SetProcessOptions(uint32_t flags) { ProcessOptions = flags; }
    virtual void SetPresentationLatency(int input, int output);
    virtual void SetMode(int /*value*/) {}
    virtual void SetActive(bool active) { Active = active; }
    virtual void Reset() {}  // forgets the sound so far

    // ---- Sound: one buffer for each channel, or one for each bus with its channels end to end
    virtual void Process(const float* const* /*inputs*/, float* const* /*outputs*/, int /*frames*/) {}
    virtual void ProcessBuses(const float* const* /*inputs*/, float* const* /*outputs*/, int /*frames*/) {}

    // ---- Notes. Offset: frames from the start of the next block. Pitch: a MIDI note with its fraction.
    virtual void ProcessMidiMessage(int /*bus*/, uint32_t /*message*/, int /*offset*/) {}
    virtual void NoteOn(int bus, int noteId, float pitch, int velocity, int channel, int length, bool live, int offset);
    virtual void NoteOff(int bus, int noteId, float pitch, int velocity, int channel, bool live, int offset);
    virtual void PitchBend(int /*bus*/, int /*channel*/, int /*cents*/, int /*offset*/) {}
    virtual void SetPitchBendRange(int /*semitones*/) {}

    // ---- Parameters: 0..1
    int ParamCount = 0;
    virtual String GetParamName(int /*index*/) { return {}; }
    virtual String GetParamDisplay(int /*index*/) { return {}; }  // its value as a text
    virtual String GetParamLabel(int /*index*/) { return {}; }    // the unit of that
    virtual float GetParamValue(int /*index*/) { return 0; }
    virtual void SetParamValue(int index, float value, bool notify);
    virtual void UpdateParamInfo(bool /*request*/) {}

    // ---- Programs
    int ProgramCount = 0;
    virtual int GetCurrentProgram() { return 0; }
    virtual String GetProgramName(int /*index*/) { return {}; }
    virtual void SetProgram(int /*index*/) {}
    // Takes over the name or gives the plug-in's own back, as the format has it.
    virtual void GetProgramNameIndexed(int index, String& name, bool notify);

    // ---- State. Streams are used from their position on.
    virtual void SaveRestoreState(TStream& /*stream*/, bool /*save*/) {}  // all of it, for a project
    virtual void SaveChunk(TStream& /*stream*/, bool /*whole*/) {}        // the whole bank or one program
    virtual void LoadChunk(TStream& /*stream*/) {}
    virtual void LoadPreset(TStream& /*stream*/) {}
    virtual void StoreState() {}  // keeps it in memory
    virtual void RestoreState() {}

    // ---- Editors, which the plug-in owns
    int EditorCount() const { return int(FEditors.size()); }
    TBaseAudioPluginEditor* Editors(int index) const { return FEditors[size_t(index)].get(); }
    void AddEditor(std::unique_ptr<TBaseAudioPluginEditor> editor) { FEditors.push_back(std::move(editor)); }
    void FreeEditors();  // closes them first
    void IdleEditors(bool all);
    virtual void EditorIdle() {}                                        // often, while the window is open
    virtual void Idle() {}                                              // often
    virtual bool KeyDown(int /*key*/, int /*flags*/) { return false; }  // True when it was used
    virtual bool KeyUp(int /*key*/, int /*flags*/) { return false; }
    virtual bool MouseWheel(int /*delta*/) { return false; }
    virtual void MenuItemChosen(TMenuItemList& /*list*/, int /*index*/, int /*value*/) {}

    // ---- Options: 1 automation, 2 is kept in projects, 5 the last StoreState was complete
    static constexpr int OptionCount = 11;
    bool GetOption(int index) const { return Options[size_t(index)]; }
    void SetOption(int index, bool value) { Options[size_t(index)] = value; }
    uint32_t GetOptions() const;  // one bit each
    void SetOptions(uint32_t mask, uint32_t bits);

    // ---- What the plug-in tells its host
    TAudioPluginHostIf& Host() const { return *FHost; }
    void ParamChangedByPlugin(int index, float value) { FHost->ParamChanged(index, value); }
    void NotifyParamsChanged(int what, bool notify) { FHost->ParamsChanged(what, notify); }
    void NotifyIOChanged() { FHost->IOChanged(); }
    void NotifyLatencyChanged() { FHost->LatencyChanged(); }
    bool WantsParamAutomation() const { return FHost->IsAutomationEnabled() && GetOption(1); }
    void Log(const String& text, int level) { FHost->Log(text, level); }

protected:
    // What a plug-in tells, as far as it can be true: whoever renders goes on for that long.
    static int PlausibleLatency(int64_t frames) { return int(std::clamp<int64_t>(frames, 0, 1 << 22)); }

    // For a format that loads a module into this process. Remove the hooks before the module is released.
    void InstallDllHooks(HMODULE module);
    void RemoveDllHooks() { Hooks.reset(); }

private:
    void UpdateSamplesPerTick();
    void SendNote(int status, int bus, float pitch, int velocity, int channel, int offset);

    std::unique_ptr<TDummyHost> OwnHost;
    TAudioPluginHostIf* const FHost;
    std::vector<std::unique_ptr<TBaseAudioPluginEditor>> FEditors;
    std::array<bool, OptionCount> Options{false, true, true, false, false, false, false, false, true, true, false};
    std::unique_ptr<TDllHooks> Hooks;
};

int KeyCodeToChar(int virtualKey);  // the character that the key gives now; 0 for none
