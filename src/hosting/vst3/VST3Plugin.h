#pragma once
// A VST 3 plug-in inside this process.
//
// It has two halves: the component with its processor makes the sound, the controller knows parameters and programs and
// has the editor. Parameter values go to the processor with the next block and to the controller with the next Idle.
//
// A fault in the plug-in's code ends the call it happened in. One that happens while it processes silences it for good;
// the user is told with the next Idle. Process allocates nothing once the lists have grown to what the plug-in uses. It
// doesn't wait for the user interface: a block that falls into a change of set-up is silent, except when rendering
// offline.
#include <atomic>

#include "glintory/VST3Module.h"
#include "hosting/AudioPlugin.h"
#include "hosting/vst3/VST3Calls.h"
#include "hosting/vst3/VST3Changes.h"
#include "hosting/vst3/VST3HostObjects.h"
#include "hosting/vst3/VST3Menus.h"
#include "hosting/vst3/VST3Parameters.h"
#include "hosting/vst3/VST3Streams.h"

struct TPluginFileInfo;

constexpr int32_t RestartReadPrograms = 1 << 30;  // our own, beside the flags of the interface

class TVST3Plugin final : public TBaseAudioPlugin {
public:
    TVST3Plugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings);
    ~TVST3Plugin() override;

    String FactoryURL, FactoryEmail;

    String GetVersionText() override { return SdkVersion; }
    String GetCategoryText() override { return SubCategories; }
    bool IsSamePluginInfo(const TPluginCreateInfo& info) override { return info.ClassID == Info.ClassID; }
    void UpdateInfo() override;

    // ---- Set-up and sound
    void SetBusActive(bool input, int index, bool active, bool force) override;
    void SetSampleRate(int rate) override;
    void SetBlockSize(int frames) override;
    void SetProcessOptions(uint32_t flags) override;
    void SetPresentationLatency(int input, int output) override;
    void SetActive(bool active) override;
    void Reset() override;
    void Process(const float* const* inputs, float* const* outputs, int frames) override;
    void ProcessMidiMessage(int bus, uint32_t message, int offset) override;
    void NoteOn(int bus, int noteId, float pitch, int velocity, int channel, int length, bool live,
                int offset) override;
    void NoteOff(int bus, int noteId, float pitch, int velocity, int channel, bool live, int offset) override;
    void PitchBend(int bus, int channel, int cents, int offset) override;
    void SetPitchBendRange(int semitones) override { PitchBendRange = semitones > 0 ? semitones : 2; }

    // ---- Parameters, programs and state
    String GetParamName(int index) override;
    String GetParamDisplay(int index) override;
    String GetParamLabel(int index) override;
    float GetParamValue(int index) override;
    void SetParamValue(int index, float value, bool notify) override;
    int GetCurrentProgram() override { return CurrentProgram; }
    String GetProgramName(int index) override;
    void GetProgramNameIndexed(int index, String& name, bool) override { name = GetProgramName(index); }
    void SetProgram(int index) override;
    void LoadPreset(TStream& stream) override;
    void SaveRestoreState(TStream& stream, bool save) override;
    void StoreState() override;
    void RestoreState() override;

    // ---- Editor
    void EditorIdle() override;
    void Idle() override;
    bool KeyDown(int key, int flags) override;
    bool KeyUp(int key, int flags) override;
    bool MouseWheel(int delta) override;
    void MenuItemChosen(TMenuItemList& list, int index, int value) override;

    // ---- For the objects that the plug-in calls
    vst3::TResult QueryHostInterface(const GUID& iid, void** object);
    void ParamEditedByPlugin(vst3::ParamID id, double value);
    void RestartComponent(int32_t flags);  // waits for Idle when it comes from another thread than the UI's
    int IndexOfParamId(vst3::ParamID id) { return Parameters.IndexOf(id); }
    vst3::IPlugView* CreateView();  // null when the plug-in has no editor; holds a reference
    std::atomic<bool> EditorResized = false;

private:
    // ---- Loading
    bool LoadPlugin();
    bool LoadModule();
    bool ChooseClass(const std::vector<TPluginFileInfo>& classes);  // False: it is a shell
    void ReadClassTexts();
    const wchar_t* CreateParts();  // what was missing, or null
    bool CreateController();
    void ConnectParts();
    void GiveComponentStateToController();
    void Unload(bool terminate);
    void ReleaseModule();

    void ReadInfo();
    void ReadParameters();
    void ReadAudioBuses();
    void ReadEventBuses();
    std::vector<TPluginBusInfo> ReadBuses(int32_t mediaType, int32_t direction);
    void ApplySpeakerArrangements();
    void SetupProcessing();
    int AskLatency();
    void NoteLatency();
    void SetProcessingState(bool on);
    void UseNewBuses();
    bool IsOffline() const { return ProcessOptions & 0x12; }

    // ---- Programs and state
    void ReadPrograms();
    void ReadPresetList();
    bool FindProgramChangeParam(int unitId, vst3::ParamID& id, int& index) const;
    bool SendProgramData(int listId, int program);
    void SaveState(TStream& stream);
    void RestoreStateFrom(TStream& stream);
    // Asks one half for its state, or gives it one. False when it has none or failed; a fault is shown to the user.
    template <class TPart>
    bool GetPartState(TPart& part, TVST3BStream& state);
    bool SetComponentState(TVST3BStream& state, bool& wasTold);
    bool SetControllerState(TVST3BStream& state, bool& wasTold);
    void ShowStateError(const wchar_t* action, const wchar_t* result, uint32_t fault, bool& wasTold);

    // ---- Sound
    // NoParamId or -1 where only the other one is known.
    void QueueParameterChange(vst3::ParamID id, int index, int offset, double value, bool toProcessor);
    void QueueController(int bus, int channel, int controller, double value, int offset);
    void AddEvent(vst3::Event event, int bus, bool live, int offset);
    void ApplyPendingParameters();
    void ForwardOutputParameterChanges();
    void SwapParameterChanges();
    void FillContext(vst3::ProcessContext& context);
    void FillBusBuffers(const float* const* inputs, float* const* outputs);
    bool ProcessBlock(const float* const* inputs, float* const* outputs, int frames);
    void DeliverChanges();  // those of parameters, so that the state has them
    void ForgetChanges();   // a new state replaces them

    THostRef<TVST3HostInstance> HostInstance;
    THostRef<TVST3ComponentHandler> ComponentHandler;
    THostRef<TVST3ComponentHandler3> ComponentHandler3;
    THostRef<TVST3UnitHandler> UnitHandler;
    THostRef<TPresonusHostCommandHandler> CommandHandler;

    IVST3Module* Module = nullptr;
    bool SingleComponent = false;  // which is its own controller
    TPluginRef<vst3::IComponent> Component;
    TPluginRef<vst3::IAudioProcessor> Processor;
    TPluginRef<vst3::IEditController> Controller;
    TPluginRef<vst3::IUnitInfo> UnitInfo;
    TPluginRef<vst3::IMidiMapping> MidiMapping;
    TPluginRef<vst3::IConnectionPoint> ComponentPoint, ControllerPoint;
    TPluginRef<vst3::IProgramListData> ProgramListData;
    String SdkVersion, SubCategories;

    TVST3Parameters Parameters;
    struct TProgram {
        int UnitId, ListId, Index;
    };
    struct TPreset {
        String Name, FileName;
    };
    std::vector<TProgram> Programs;
    std::vector<TPreset> Presets;  // the programs behind those of the plug-in
    int CurrentProgram = 0;
    THostRef<TVST3BStream> StoredComponent, StoredController;

    // Changes gather in one list while the processor works with the other.
    struct TChangePair {
        const THostRef<TVST3ParameterChanges> Lists[2] = {NewHostObject<TVST3ParameterChanges>(),
                                                          NewHostObject<TVST3ParameterChanges>()};
        int Read = 1, Write = 0;
        TCriticalSection Section;
        TVST3ParameterChanges& ReadList() { return *Lists[Read]; }
        TVST3ParameterChanges& WriteList() { return *Lists[Write]; }
    };
    TChangePair InputChanges, OutputChanges;
    const THostRef<TVST3EventList> InputEvents = NewHostObject<TVST3EventList>();
    const THostRef<TVST3EventList> OutputEvents = NewHostObject<TVST3EventList>();
    const THostRef<TVST3EventList> ComingEvents = NewHostObject<TVST3EventList>();  // for the next block
    TCriticalSection EventSection;                                                  // of ComingEvents

    // Held while the plug-in processes, and while its set-up changes.
    TCriticalSection Processing;
    std::vector<vst3::AudioBusBuffers> InputBuffers, OutputBuffers;
    std::atomic<int> OutputChannels = 0;
    bool HasNewBuses = false;                    // of which the host doesn't know yet: its blocks have the old channels
    std::atomic<uint32_t> ProcessingThread = 0;  // while the plug-in processes
    std::atomic<uint32_t> ProcessFault = 0;
    bool WasFaultShown = false;
    std::atomic<int64_t> SongPosition = 0;  // at the last block
    std::atomic<int64_t> FramesProcessed = 0;
    uint64_t StartTime = 0;  // in milliseconds
    std::atomic<int> PitchBendRange = 2;

    const uint32_t UiThread;
    std::atomic<int32_t> PendingRestart = 0;
    int Deferring = 0;  // above 0 while a restart that the plug-in asks for has to wait

    class TDeferRestart {
    public:
        explicit TDeferRestart(TVST3Plugin& plugin) : Plugin(plugin) { ++Plugin.Deferring; }
        TDeferRestart(const TDeferRestart&) = delete;
        TDeferRestart& operator=(const TDeferRestart&) = delete;
        ~TDeferRestart() { --Plugin.Deferring; }

    protected:
        TVST3Plugin& Plugin;
    };
    // No block is processed meanwhile. The host must not be called then: it may be waiting for a block.
    class TSetUp : TDeferRestart {
    public:
        explicit TSetUp(TVST3Plugin& plugin) : TDeferRestart(plugin) { Plugin.Processing.Enter(); }
        ~TSetUp() { Plugin.Processing.Leave(); }
    };
};
