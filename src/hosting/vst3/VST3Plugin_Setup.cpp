// What a plug-in says about itself, and its set-up for processing.
#include <mutex>

#include "hosting/vst3/VST3Format.h"
#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

// What the host may know of a plug-in. The rest of the bits says what any VST 3 plug-in can do.
constexpr uint32_t HasMoreOutputBuses = 0x40, HasMoreInputBuses = 0x80, CanProcess32 = 0x4000, CanProcess64 = 0x8000,
                   AlwaysCapable = 0x300, CapableWithProcessor = 0x47381E;

void TVST3Plugin::UpdateInfo() {
    // Leaves HasNewBuses set if the audio buses have changed. No notice goes out on this path, so
    // the new ones are taken into use at once.
    ReadInfo();
    UseNewBuses();
}

void TVST3Plugin::ReadInfo() {
    // Cleared first, so that a plug-in that isn't fully loaded is left with no capabilities.
    Capabilities = 0;
    TBaseAudioPlugin::UpdateInfo();
    if (!Loaded || !Component || !Controller) return;
    // The many questions below may make the plug-in call RestartComponent. While Deferring is set,
    // that lands in PendingRestart instead of starting a second reading inside this one.
    const TDeferRestart defer(*this);
    HasEditor = EditorCount() > 0;
    IsInstrument = Info.Format == VST3Instrument;
    IsEffect = !IsInstrument;
    ReadParameters();
    ReadAudioBuses();
    ReadEventBuses();
    Latency = AskLatency();
    ReadPrograms();
    Capabilities = AlwaysCapable | CapableWithProcessor;
    if (InputBusInfos.size() > 1) Capabilities |= HasMoreInputBuses;
    if (OutputBusInfos.size() > 1) Capabilities |= HasMoreOutputBuses;
    if (PluginAgrees([&] { return Processor->canProcessSampleSize(Sample32); })) Capabilities |= CanProcess32;
    if (PluginAgrees([&] { return Processor->canProcessSampleSize(Sample64); })) Capabilities |= CanProcess64;
}

// A plug-in may ask for it at any time, even while it answers us.
void TVST3Plugin::RestartComponent(int32_t flags) {
    // Three cases have to wait in PendingRestart: a call from another thread, one from within
    // process() on the UI thread, where new buses would switch off the processing under way, and
    // one during a deferral. Flags are added up, so several requests become one.
    if (GetCurrentThreadId() != UiThread || ProcessingThread == UiThread || Deferring) {
        PendingRestart |= flags;
        return;
    }
    // ReadInfo reads the programs as well, hence the else.
    if (flags & (RestartReloadComponent | RestartIOChanged | RestartParamValuesChanged | RestartParamTitlesChanged))
        ReadInfo();
    else if (flags & RestartReadPrograms)
        ReadPrograms();
    if (flags & RestartReloadComponent)
        flags |= RestartIOChanged | RestartParamValuesChanged | RestartLatencyChanged | RestartParamTitlesChanged;
    // HasNewBuses also catches buses that changed without the plug-in saying so. The host is told
    // before UseNewBuses, so that ProcessBlock refuses blocks until it has had the chance to
    // provide the new channels.
    if (flags & RestartIOChanged || HasNewBuses) NotifyIOChanged();
    UseNewBuses();
    if (flags & RestartLatencyChanged) {
        // Needed here because a request for the latency alone doesn't pass through ReadInfo.
        if (Processor) Latency = AskLatency();
        NotifyLatencyChanged();
    }
    if (flags & (RestartParamValuesChanged | RestartParamTitlesChanged)) NotifyParamsChanged(2, true);
}

void TVST3Plugin::ReadParameters() {
    constexpr int mostParameters = 1 << 16, reservedChanges = 256;
    const int count = std::min(AskPlugin(0, [&] { return Controller->getParameterCount(); }), mostParameters);
    std::vector<ParameterInfo> infos;
    for (int i = 0; i < count; ++i) {
        ParameterInfo info{};
        // Parameters without an answer are left out, so our index can differ from the plug-in's:
        // if its number 2 fails, its number 3 becomes our 2. Ids are what both sides share.
        if (PluginAgrees([&] { return Controller->getParameterInfo(i, &info); })) infos.push_back(info);
    }
    ParamCount = int(infos.size());
    Parameters.Assign(std::move(infos));
    for (TChangePair* const pair : {&InputChanges, &OutputChanges}) {
        const std::lock_guard lock(pair->Section);
        // Room is made ahead of time, for at most 256 changed parameters, to spare the processing
        // thread from allocating.
        for (const auto& list : pair->Lists) list->Reserve(std::min(ParamCount, reservedChanges));
    }
}

// ---- Buses
std::vector<TPluginBusInfo> TVST3Plugin::ReadBuses(int32_t mediaType, int32_t direction) {
    constexpr int mostBuses = 256, mostChannels = 64;
    const int count = std::min(AskPlugin(0, [&] { return Component->getBusCount(mediaType, direction); }), mostBuses);
    std::vector<TPluginBusInfo> buses;
    for (int i = 0; i < count; ++i) {
        BusInfo info{};
        // Stops here rather than skipping one: a bus is addressed by its place in this list, and a
        // gap would shift those behind it.
        if (!PluginAgrees([&] { return Component->getBusInfo(mediaType, direction, i, &info); })) break;
        TPluginBusInfo& bus = buses.emplace_back();
        SetFixedText(bus.Name, GetFixedText(info.Name));
        // FillBusBuffers has 64 bits for the silence of a bus, one per channel.
        bus.Channels = std::clamp(info.ChannelCount, 0, mostChannels);
        bus.DefaultActive = info.Flags & BusDefaultActive;
    }
    return buses;
}

// A changed DefaultActive alone doesn't count as a difference, so it doesn't interrupt the sound.
static bool AreSameBuses(const std::vector<TPluginBusInfo>& a, const std::vector<TPluginBusInfo>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const TPluginBusInfo& x, const TPluginBusInfo& y) {
        return x.Channels == y.Channels && GetFixedText(x.Name) == GetFixedText(y.Name);
    });
}

static int CountChannels(const std::vector<TPluginBusInfo>& buses) {
    int count = 0;
    for (const TPluginBusInfo& bus : buses) count += bus.Channels;
    return count;
}

void TVST3Plugin::ReadAudioBuses() {
    auto inputs = ReadBuses(MediaAudio, DirectionInput), outputs = ReadBuses(MediaAudio, DirectionOutput);
    if (AreSameBuses(inputs, InputBusInfos) && AreSameBuses(outputs, OutputBusInfos)) return;  // goes on undisturbed
    const TSetUp setUp(*this);
    // VST 3 lets bus arrangements change only while the component is inactive. Active itself stays
    // as it is and brings the processing back at the end.
    if (Active) SetProcessingState(false);
    const int knownInputs = int(InputBusInfos.size()), knownOutputs = int(OutputBusInfos.size());
    InputBusInfos.swap(inputs);
    OutputBusInfos.swap(outputs);
    ResetBusStates(knownInputs, knownOutputs);
    // This is a proposal that the plug-in may turn down or alter, so the buses are read once more
    // afterwards.
    ApplySpeakerArrangements();
    // What it has made of that counts from now on.
    InputBusInfos = ReadBuses(MediaAudio, DirectionInput);
    OutputBusInfos = ReadBuses(MediaAudio, DirectionOutput);
    ResetBusStates(int(InputBusStates.size()), int(OutputBusStates.size()));
    InputBuffers.resize(InputBusInfos.size());
    OutputBuffers.resize(OutputBusInfos.size());
    // May shrink here but not grow. Process writes silence to this many channels while the host
    // still passes the old ones: going from 2 to 4 it stays 2 until UseNewBuses, going from 4 to 2
    // it drops at once.
    OutputChannels = std::min(int(OutputChannels), CountChannels(OutputBusInfos));
    HasNewBuses = true;
    if (Active) SetProcessingState(true);
}

// To be called once the host knows of the new buses: from here on blocks are processed again, with
// all output channels.
void TVST3Plugin::UseNewBuses() {
    if (!HasNewBuses) return;
    const TSetUp setUp(*this);
    OutputChannels = CountChannels(OutputBusInfos);
    HasNewBuses = false;
}

void TVST3Plugin::ReadEventBuses() {
    EventInputInfos = ReadBuses(MediaEvent, DirectionInput);
    EventOutputInfos = ReadBuses(MediaEvent, DirectionOutput);
}

void TVST3Plugin::ApplySpeakerArrangements() {
    if (!Processor) return;
    const auto arrange = [](const std::vector<TPluginBusInfo>& buses) {
        std::vector<uint64_t> speakers;
        // One channel is asked for as mono, any other number as stereo. ReadAudioBuses finds out
        // what came of it.
        for (const TPluginBusInfo& bus : buses) speakers.push_back(bus.Channels == 1 ? SpeakersMono : SpeakersStereo);
        return speakers;
    };
    std::vector<uint64_t> inputs = arrange(InputBusInfos), outputs = arrange(OutputBusInfos);
    CallPlugin([&] {
        Processor->setBusArrangements(inputs.data(), int32_t(inputs.size()), outputs.data(), int32_t(outputs.size()));
    });
    // Forced, since our states haven't changed and SetBusActive would otherwise not pass them on
    // to the plug-in.
    for (size_t i = 0; i < InputBusStates.size(); ++i) SetBusActive(true, int(i), InputBusStates[i].Active, true);
    for (size_t i = 0; i < OutputBusStates.size(); ++i) SetBusActive(false, int(i), OutputBusStates[i].Active, true);
}

void TVST3Plugin::SetBusActive(bool input, int index, bool active, bool force) {
    const TSetUp setUp(*this);
    auto& states = input ? InputBusStates : OutputBusStates;
    if (index < 0 || size_t(index) >= states.size()) return;
    // Has to be worked out before the base class takes over the new state.
    const bool isChange = bool(states[size_t(index)].Active) != active;
    TBaseAudioPlugin::SetBusActive(input, index, active, force);
    if (!Component || !(isChange || force)) return;
    CallPlugin([&] { Component->activateBus(MediaAudio, input ? DirectionInput : DirectionOutput, index, active); });
}

// ---- Set-up
void TVST3Plugin::SetupProcessing() {
    if (!Processor) return;
    const TSetUp setUp(*this);
    // setupProcessing is allowed only while the component is inactive, so a running plug-in is
    // stopped and started around it. A refusal is just traced, and processing resumes all the
    // same.
    if (Active) SetProcessingState(false);
    ProcessSetup setup = {IsOffline() ? ProcessOffline : ProcessRealtime, Sample32, Settings.BlockSize,
                          double(Settings.SampleRate)};
    if (!PluginAgrees([&] { return Processor->setupProcessing(&setup); }))
        Host().DebugText(L"setup processing failed!", false);
    if (Active) SetProcessingState(true);
    NoteLatency();
}

int TVST3Plugin::AskLatency() {
    return PlausibleLatency(AskPlugin(0u, [&] { return Processor->getLatencySamples(); }));
}

// Few plug-ins say it when the set-up gives them another one. The host hears of it with the next Idle.
void TVST3Plugin::NoteLatency() {
    if (!Loaded || !Processor) return;
    // Latency gets the new value at once, and before keeps the old one for comparison. The notice
    // is left to PendingRestart because the set-up may still be going on.
    const int before = std::exchange(Latency, AskLatency());
    if (Latency != before) PendingRestart |= RestartLatencyChanged;
}

// Switches the plug-in without touching Active, so set-up code can pause and resume it. The order
// is that of VST 3: active before processing when it starts, the reverse when it stops.
void TVST3Plugin::SetProcessingState(bool on) {
    if (!Component || !Processor) return;
    const TSetUp setUp(*this);
    if (!on) {
        CallPlugin([&] { Processor->setProcessing(false); });
        CallPlugin([&] { Component->setActive(false); });
        return;
    }
    // Has to come before setActive(true), after which arrangements can no longer be changed.
    ApplySpeakerArrangements();
    CallPlugin([&] { Component->setActive(true); });
    CallPlugin([&] { Processor->setProcessing(true); });
    // Both clocks in the process context count from here.
    StartTime = GetTickCount64();
    FramesProcessed = 0;
}

void TVST3Plugin::SetActive(bool active) {
    const TSetUp setUp(*this);
    if (active == Active) return;
    TBaseAudioPlugin::SetActive(active);
    SetProcessingState(active);
    NoteLatency();
}

// Off and on again without a new set-up, so StartTime and FramesProcessed run on.
void TVST3Plugin::Reset() {
    const TSetUp setUp(*this);
    if (!Active || !Component) return;
    CallPlugin([&] { Component->setActive(false); });
    CallPlugin([&] { Component->setActive(true); });
}

void TVST3Plugin::SetSampleRate(int rate) {
    const TSetUp setUp(*this);
    // The base class comes first, as SetupProcessing reads the rate from Settings. TSetUp is taken
    // again in there and has to bear being nested.
    TBaseAudioPlugin::SetSampleRate(rate);
    SetupProcessing();
}

void TVST3Plugin::SetBlockSize(int frames) {
    const TSetUp setUp(*this);
    TBaseAudioPlugin::SetBlockSize(frames);
    SetupProcessing();
}

void TVST3Plugin::SetProcessOptions(uint32_t flags) {
    const TSetUp setUp(*this);
    // The options can change what IsOffline says, and the plug-in learns its processing mode only
    // through a new set-up.
    TBaseAudioPlugin::SetProcessOptions(flags);
    SetupProcessing();
}

void TVST3Plugin::SetPresentationLatency(int input, int output) {
    TBaseAudioPlugin::SetPresentationLatency(input, output);
    const auto latency = QueryPlugin<IAudioPresentationLatency>(Processor.Get());
    // The interface is optional. With it, each bus of a direction is told the same number of
    // frames.
    if (!latency) return;
    const auto tell = [&](int32_t direction, size_t buses, int frames) {
        for (int32_t i = 0; i < int32_t(buses); ++i)
            CallPlugin([&] { latency->setAudioPresentationLatencySamples(direction, i, uint32_t(frames)); });
    };
    tell(DirectionInput, InputBusInfos.size(), input);
    tell(DirectionOutput, OutputBusInfos.size(), output);
}
