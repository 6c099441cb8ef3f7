/*
 * Loads a DLL with the function table of BridgePlugin.h and makes it look like any other plug-in
 * of the host. Open binds the table, creates the instance, sets it up and reads its description;
 * after that the overrides check indexes and optional functions and pass the call on. What the
 * plug-in reports goes the other way, through the callbacks in PluginHost to the host interface.
 * The editor is a thin object that shares the instance, so it has to go before the instance does,
 * and the instance before the DLL.
 */
#include "ModulePlugin.h"

#include <utility>

#include "core/SharedLibrary.h"
#include "hosting/BridgeLoader.h"

// ---- The editor
class TModuleEditor : public TBaseAudioPluginEditor {
public:
    explicit TModuleEditor(TModulePlugin& plugin) : TBaseAudioPluginEditor(plugin), Owner(plugin) {}

    bool Open(TWinControl* control, HWND parentWindow, int x, int y, bool detached) override {
        TBaseAudioPluginEditor::Open(control, parentWindow, x, y, detached);
        Window = static_cast<HWND>(Owner.Functions->OpenEditor(Owner.Plugin, parentWindow));
        // A null window means that the plug-in couldn't open its editor. Then the size becomes 0 x
        // 0 and UpdateSize returns false as the answer of Open.
        IsOpen = Window != nullptr;
        // Moves the window only; the zero size is ignored because of SWP_NOSIZE.
        if (IsOpen) SetWindowPos(Window, nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        return UpdateSize();
    }
    void Close() override {
        // CloseEditor runs only for an editor that did open, and a second Close doesn't reach the
        // plug-in.
        if (Window) Owner.Functions->CloseEditor(Owner.Plugin);
        Window = nullptr;
        TBaseAudioPluginEditor::Close();
    }
    bool UpdateSize() override {
        RECT rect{};
        if (Window) GetWindowRect(Window, &rect);
        Width = rect.right - rect.left;
        Height = rect.bottom - rect.top;
        return IsOpen;
    }
    HWND GetWindowHandle() override { return Window; }
    void Idle() override {
        if (Window && Owner.Functions->IdleEditor) Owner.Functions->IdleEditor(Owner.Plugin);
    }

private:
    TModulePlugin& Owner;
    HWND Window = nullptr;
};

// ---- Loading

// A name without a folder is that of a library that the maker's products share. Anything relative to the current folder
// could be anybody's.
static String FindModule(const String& fileName) {
    return ExtractFilePath(fileName).empty() ? FindSharedPlugin(fileName, ParamStr(0)) : fileName;
}

TModulePlugin::TModulePlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings)
    : TBaseAudioPlugin(host, info, settings) {
    Loaded = Open();
}

// Stops at the first step that fails. Plugin is then still null, which tells the destructor that
// there is nothing to destroy.
bool TModulePlugin::Open() {
    const String file = FindModule(GetFixedText(Info.FileName));
    if (file.empty()) return false;
    // LOAD_WITH_ALTERED_SEARCH_PATH looks for the DLL's own dependencies in its folder and needs a
    // full path, hence ExpandFileName.
    Module.reset(LoadLibraryExW(ExpandFileName(file).c_str(), nullptr, LOAD_WITH_ALTERED_SEARCH_PATH));
    if (!Module) return false;
    InstallDllHooks(Module.get());
    const CvPluginFunctions* (*entry)();
    // The order matters: entry is called only once it is bound, and Version is read only from a
    // table that isn't null.
    if (!BindFunction(Module.get(), entry, "CvPluginEntry") || !(Functions = entry()) ||
        Functions->Version != CvPluginVersion)
        return false;

    // The callbacks cast this pointer back to TAudioPluginHostIf, so it must be stored as exactly
    // that type.
    PluginHost.Data = &Host();
    PluginHost.ParamChanged = [](void* host, int32_t index, float value) {
        static_cast<TAudioPluginHostIf*>(host)->ParamChanged(index, value);
    };
    PluginHost.MidiOut = [](void* host, uint32_t message) {
        static_cast<TAudioPluginHostIf*>(host)->MidiOut(message, false);
    };
    PluginHost.Changed = [](void* data, uint32_t what) {
        auto& host = *static_cast<TAudioPluginHostIf*>(data);
        if (what & CvBusesChanged) host.IOChanged();
        // One call covers both flags, and programs win: programs with or without parameters give
        // 2, parameters alone give 1.
        if (what & (CvProgramsChanged | CvParamsChanged)) host.ParamsChanged(what & CvProgramsChanged ? 2 : 1, true);
        if (what & CvLatencyChanged) host.LatencyChanged();
        if (what & CvEditorResized) host.Notify(0);
    };
    Plugin = Functions->Create(&PluginHost);
    if (!Plugin) return false;
    // Setup comes first, so that the latency which UpdateInfo reads already belongs to the sample
    // rate and block size in use.
    Setup();
    UpdateInfo();
    if (HasEditor) AddEditor(std::make_unique<TModuleEditor>(*this));
    return true;
}

TModulePlugin::~TModulePlugin() {
    // Closing an editor calls into the plug-in, so the editors go first. The DLL itself is freed
    // after this body, when the member Module is destroyed.
    FreeEditors();
    if (Plugin) Functions->Destroy(Plugin);
    RemoveDllHooks();
}

void TModulePlugin::UpdateInfo() {
    CvPluginInfo info{};
    Functions->GetInfo(Plugin, &info);
    // A text that fills its field without a final zero ends with the field.
    const auto text = [](const auto& bytes) { return Utf8ToString({bytes, strnlen(bytes, sizeof bytes)}); };
    Name = text(info.Name);
    Vendor = text(info.Vendor);
    Version = text(info.Version);
    // Without both functions the count is 0 and no index passes the range checks. GetParamValue
    // and SetParamValue rely on that instead of testing for null; ProgramCount does the same for
    // GetProgramName.
    ParamCount = Functions->GetParam && Functions->SetParam ? std::max(info.ParamCount, 0) : 0;
    ProgramCount = Functions->GetProgramName ? std::max(info.ProgramCount, 0) : 0;
    Latency = PlausibleLatency(info.Latency);
    HasEditor = info.Flags & CvHasEditor && Functions->OpenEditor && Functions->CloseEditor;
    IsInstrument = info.Flags & CvIsInstrument;
    IsEffect = !IsInstrument;
    WantsKeys = info.Flags & CvWantsKeys;
    const auto readBuses = [](const int32_t(&channels)[CvMaxBuses], const wchar_t* name,
                              std::vector<TPluginBusInfo>& buses) {
        buses.clear();
        for (int count : channels) {
            // Channels of {2, 1, 0, 2} give two buses, "Input 1" with 2 channels and "Input 2"
            // with 1; what follows the 0 is ignored.
            if (count <= 0) break;
            buses.push_back({{}, count, true});
            SetFixedText(buses.back().Name, name + (L" " + IntToStr(int64_t(buses.size()))));
        }
    };
    readBuses(info.Inputs, L"Input", InputBusInfos);
    readBuses(info.Outputs, L"Output", OutputBusInfos);
    ResetBusStates(int(InputBusStates.size()), int(OutputBusStates.size()));
}

// ---- Sound
void TModulePlugin::Setup() {
    Functions->Setup(Plugin, Settings.SampleRate, Settings.BlockSize);
    // The first call comes from Open, before the constructor has assigned Loaded. UpdateInfo
    // follows there, so nothing needs to be compared or reported.
    if (!Loaded) return;
    CvPluginInfo info{};
    Functions->GetInfo(Plugin, &info);
    const int before = std::exchange(Latency, PlausibleLatency(info.Latency));
    if (Latency != before) NotifyLatencyChanged();
}

void TModulePlugin::SetSampleRate(int rate) {
    // Setup takes its values from Settings, so the base class must store the new one first.
    TBaseAudioPlugin::SetSampleRate(rate);
    Setup();
}

void TModulePlugin::SetBlockSize(int frames) {
    TBaseAudioPlugin::SetBlockSize(frames);
    Setup();
}

void TModulePlugin::SetActive(bool active) {
    // Only the step from inactive to active forgets old sound; a repeated call leaves it alone.
    if (active && !Active) Reset();
    TBaseAudioPlugin::SetActive(active);
}

void TModulePlugin::Process(const float* const* inputs, float* const* outputs, int frames) {
    const auto count = [](const std::vector<TPluginBusInfo>& buses) {
        int channels = 0;
        for (const TPluginBusInfo& bus : buses) channels += bus.Channels;
        return channels;
    };
    // Copies of the caller's pointers, since the loop moves them on.
    Inputs.assign(inputs, inputs + count(InputBusInfos));
    Outputs.assign(outputs, outputs + count(OutputBusInfos));
    for (int done = 0; done < frames;) {
        // The plug-in must not get more than its block size at once: 1000 frames at 512 go as 512
        // and 488. The lower limit of 1 keeps the loop moving if the block size is 0.
        const int part = std::min(frames - done, std::max(Settings.BlockSize, 1));
        Functions->Process(Plugin, Inputs.data(), Outputs.data(), part);
        for (const float*& input : Inputs) input += part;
        for (float*& output : Outputs) output += part;
        done += part;
    }
}

void TModulePlugin::ProcessMidiMessage(int, uint32_t message, int offset) {
    if (Functions->SendMidi) Functions->SendMidi(Plugin, message, offset);
}

void TModulePlugin::PitchBend(int bus, int channel, int cents, int offset) {
    // The middle is 8192. With a range of 2 semitones, 100 cents give 12288, and 200 give 16384,
    // which is cut to 16383.
    const int value = std::clamp(8192 + cents * 8192 / (BendRange * 100), 0, 16383);
    // Status in the lowest byte, then the low and the high 7 bits: 12288 on channel 0 becomes
    // 0x6000E0.
    ProcessMidiMessage(bus, uint32_t(0xE0 | (channel & 15) | (value & 127) << 8 | value >> 7 << 16), offset);
}

int64_t TModulePlugin::Call(uint32_t code, int count, void* data) {
    return Functions->Call ? Functions->Call(Plugin, code, count, data) : 0;
}

// ---- Parameters, programs, state
String TModulePlugin::ParamText(int index, int kind) {
    // One zero more than the 64 bytes that the plug-in may fill, so the text ends in any case.
    char text[65]{};
    if (Functions->GetParamText) Functions->GetParamText(Plugin, index, kind, text);
    return Utf8ToString(text);
}

float TModulePlugin::GetParamValue(int index) {
    return index >= 0 && index < ParamCount ? Functions->GetParam(Plugin, index) : 0;
}

void TModulePlugin::SetParamValue(int index, float value, bool notify) {
    if (index < 0 || index >= ParamCount) return;
    Functions->SetParam(Plugin, index, value);
    TBaseAudioPlugin::SetParamValue(index, value, notify);
}

String TModulePlugin::GetProgramName(int index) {
    char text[65]{};
    if (index >= 0 && index < ProgramCount) Functions->GetProgramName(Plugin, index, text);
    return Utf8ToString(text);
}

void TModulePlugin::SetProgram(int index) {
    if (Functions->SetProgram && index >= 0 && index < ProgramCount) Functions->SetProgram(Plugin, index);
}

// Goes by more than its name: it hands the text to the plug-in as the program's new name before
// the base class gets it.
void TModulePlugin::GetProgramNameIndexed(int index, String& name, bool notify) {
    if (Functions->SetProgramName && index >= 0 && index < ProgramCount)
        Functions->SetProgramName(Plugin, index, StringToUtf8(name).c_str());
    TBaseAudioPlugin::GetProgramNameIndexed(index, name, notify);
}

void TModulePlugin::SaveRestoreState(TStream& stream, bool save) {
    std::vector<uint8_t> state;
    if (save && Functions->SaveState) {
        // Asked twice: without a buffer for the size, then for the data. A different size the
        // second time means that the buffer may not hold the state, so nothing is written.
        state.resize(size_t(std::max(Functions->SaveState(Plugin, nullptr, 0), 0)));
        if (Functions->SaveState(Plugin, state.data(), int32_t(state.size())) != int32_t(state.size()))
            throw Exception(L"The plug-in's state has changed while it was saved");
        stream.WriteBuffer(state.data(), state.size());
    } else if (!save) {
        // Takes all that is left in the stream, so nothing else may follow the state.
        state.resize(size_t(stream.Remaining()));
        stream.ReadBuffer(state.data(), state.size());
        if (!Functions->LoadState || !Functions->LoadState(Plugin, state.data(), int32_t(state.size())))
            throw Exception(L"The plug-in doesn't know this state");
    }
}
