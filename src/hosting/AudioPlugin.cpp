/*
 * Supplies the behaviour that plug-in formats and their editors fall back on: it records bounds,
 * bus states, rate, tempo and options, and passes news on to the host. Rate, tempo and time format
 * all end in UpdateSamplesPerTick, which works from the Settings they share. Notes are packed into
 * MIDI messages for the virtual ProcessMidiMessage, so a format that takes MIDI can leave NoteOn
 * and NoteOff as they are.
 */
#include "hosting/AudioPlugin.h"

#include <cmath>

#include "core/AllTools.h"

// ---- The editor's base
bool TBaseAudioPluginEditor::Open(TWinControl*, HWND parentWindow, int x, int y, bool) {
    // Closing comes first because Close clears ParentWindow. The base opens no window, so IsOpen
    // stays false; an override has to set it.
    if (IsOpen) Close();
    ParentWindow = parentWindow;
    MoveTo(x, y);
    return false;
}

void TBaseAudioPluginEditor::Close() {
    IsOpen = false;
    ParentWindow = nullptr;
}

void TBaseAudioPluginEditor::MoveTo(int x, int y) {
    X = x;
    Y = y;
}

void TBaseAudioPluginEditor::SetBounds(int x, int y, int& width, int& height) {
    X = x;
    Y = y;
    Width = width;
    Height = height;
}

// ---- The plug-in
TBaseAudioPlugin::TBaseAudioPlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info,
                                   const TPluginSettings& settings)
    : Settings(settings), OwnHost(host ? nullptr : std::make_unique<TDummyHost>()), FHost(host ? host : OwnHost.get()) {
    // OwnHost is declared before FHost, so the fallback host exists by the time FHost takes its
    // address. Without info, Info keeps its defaults.
    if (info) Info = *info;
    Name = DisplayName = GetFixedText(Info.Name);
}

TBaseAudioPlugin::~TBaseAudioPlugin() {
    FEditors.clear();
}

void TBaseAudioPlugin::ResetBusStates(int firstInput, int firstOutput) {
    const auto reset = [](const std::vector<TPluginBusInfo>& infos, std::vector<TPluginBusState>& states, int first) {
        states.resize(infos.size());
        // Buses before first keep their state; a negative first counts as 0.
        for (size_t i = size_t(std::max(first, 0)); i < infos.size(); ++i) states[i] = {0, infos[i].DefaultActive != 0};
    };
    reset(InputBusInfos, InputBusStates, firstInput);
    reset(OutputBusInfos, OutputBusStates, firstOutput);
}

void TBaseAudioPlugin::SetBusActive(bool input, int index, bool active, bool) {
    auto& states = input ? InputBusStates : OutputBusStates;
    if (index >= 0 && size_t(index) < states.size()) states[size_t(index)].Active = active;
}

// A sample without a tempo has tempo 0: then the last valid value stays.
void TBaseAudioPlugin::UpdateSamplesPerTick() {
    const double ticks = Settings.Tempo * TickScale;
    // At 48000 Hz, tempo 120 and TickScale 24 this gives 720000 / 2880 = 250 samples.
    if (ticks > 0) SamplesPerTick = Settings.SampleRate * 15.0 / ticks;
}

void TBaseAudioPlugin::SetSampleRate(int rate) {
    Settings.SampleRate = rate;
    UpdateSamplesPerTick();
}

void TBaseAudioPlugin::SetTempo(double tempo) {
    Settings.Tempo = tempo;
    UpdateSamplesPerTick();
}

void TBaseAudioPlugin::SetTimeFormat(int stepsPerBar, int stepDivision, int ticksPerBeat) {
    Settings.StepsPerBar = stepsPerBar;
    Settings.StepDivision = stepDivision;
    Settings.TicksPerBeat = ticksPerBeat;
    // Whole-number division: 96 ticks per beat and a step division of 4 give 24. The test rules
    // out division by zero and a scale of 0; when it fails, the previous scale stays.
    if (stepDivision > 0 && ticksPerBeat >= stepDivision) TickScale = ticksPerBeat / stepDivision;
    UpdateSamplesPerTick();
}

void TBaseAudioPlugin::SetProcessState(int value, bool reset) {
    ProcessState = value;
    // A call without reset leaves an earlier pending reset in place.
    if (reset) PendingReset = true;
}

void TBaseAudioPlugin::SetPresentationLatency(int input, int output) {
    PresentationLatency[0] = input;
    PresentationLatency[1] = output;
}

void TBaseAudioPlugin::SendNote(int status, int bus, float pitch, int velocity, int channel, int offset) {
    const int note = std::clamp(Round(pitch), 0, 127);
    FHost->SetEventLock(true, offset);
    // Status and channel share the lowest byte, followed by note and velocity. Note on, channel 2,
    // pitch 60.4, velocity 100 becomes 0x643C92. The fraction of the pitch is lost here.
    ProcessMidiMessage(bus, uint32_t(status | (channel & 15) | note << 8 | (velocity & 127) << 16), offset);
    FHost->SetEventLock(false, offset);
}

void TBaseAudioPlugin::NoteOn(int bus, int, float pitch, int velocity, int channel, int, bool, int offset) {
    SendNote(0x90, bus, pitch, velocity, channel, offset);
}

void TBaseAudioPlugin::NoteOff(int bus, int, float pitch, int velocity, int channel, bool, int offset) {
    SendNote(0x80, bus, pitch, velocity, channel, offset);
}

void TBaseAudioPlugin::SetParamValue(int index, float value, bool notify) {
    if (notify) ParamChangedByPlugin(index, value);
}

void TBaseAudioPlugin::GetProgramNameIndexed(int, String&, bool notify) {
    if (notify) NotifyParamsChanged(1, true);
}

void TBaseAudioPlugin::FreeEditors() {
    // Every open editor is closed before the first one is destroyed.
    for (const auto& editor : FEditors)
        if (editor->IsOpen) editor->Close();
    FEditors.clear();
}

void TBaseAudioPlugin::IdleEditors(bool all) {
    for (const auto& editor : FEditors)
        if (all || !editor->IdleWithAllOnly) editor->Idle();
}

uint32_t TBaseAudioPlugin::GetOptions() const {
    uint32_t bits = 0;
    // Option i becomes bit i, so the initial options 1, 2, 8 and 9 give 0x306.
    for (int i = 0; i < OptionCount; ++i) bits |= uint32_t(GetOption(i)) << i;
    return bits;
}

void TBaseAudioPlugin::SetOptions(uint32_t mask, uint32_t bits) {
    // Options outside the mask stay: mask 6 with bits 2 turns option 1 on and option 2 off.
    for (int i = 0; i < OptionCount; ++i)
        if (mask >> i & 1) SetOption(i, bits >> i & 1);
}

// The handler that ends the process on a null access is for the bridge process only: here it would end the host.
void TBaseAudioPlugin::InstallDllHooks(HMODULE module) {
    if (!(Info.Flags & pfHookModule)) return;
    SetHookErrorMode(false);
    Hooks = std::make_unique<TDllHooks>(module, true);
}

int KeyCodeToChar(int virtualKey) {
    BYTE state[256];
    if (!GetKeyboardState(state)) throw EOSError(GetLastError());
    WORD text = 0;
    const UINT scanCode = MapVirtualKeyW(UINT(virtualKey), MAPVK_VK_TO_VSC);
    // A result other than 1 means no character, a dead key or two characters; all of these give 0.
    return ToAscii(UINT(virtualKey), scanCode, state, &text, 0) == 1 ? text & 0xFF : 0;
}
