// The audio side of a bridged plug-in: one message there and back for each block.
#include "core/AllTools.h"
#include "hosting/BridgedPlugin.h"

// ---- Events
void TBridgeEventQueue::Add(const TBridgeEvent& event) {
    const std::lock_guard lock(Lock);
    if (Events.size() < Limit) Events.push_back(event);
}

int TBridgeEventQueue::Count() {
    const std::lock_guard lock(Lock);
    return int(Events.size());
}

int TBridgeEventQueue::TakeAll(std::span<TBridgeEvent> target) {
    const std::lock_guard lock(Lock);
    const size_t count = std::min(target.size(), Events.size());
    std::copy_n(Events.begin(), count, target.begin());
    Events.erase(Events.begin(), Events.begin() + ptrdiff_t(count));
    return int(count);
}

void TBridgedPlugin::ProcessMidiMessage(int bus, uint32_t message, int offset) {
    Events.Add({.Bus = bus, .Offset = offset, .Message = int32_t(message)});
}

void TBridgedPlugin::NoteOn(int bus, int noteId, float pitch, int velocity, int channel, int length, bool live,
                            int offset) {
    Events.Add(
        {TBridgeEventKind::NoteOn, bus, offset, noteId, pitch, uint8_t(velocity), uint8_t(channel), length, live, {}});
}

void TBridgedPlugin::NoteOff(int bus, int noteId, float pitch, int velocity, int channel, bool live, int offset) {
    Events.Add(
        {TBridgeEventKind::NoteOff, bus, offset, noteId, pitch, uint8_t(velocity), uint8_t(channel), 0, live, {}});
}

void TBridgedPlugin::PitchBend(int bus, int channel, int cents, int offset) {
    Events.Add({.Kind = TBridgeEventKind::PitchBend,
                .Bus = bus,
                .Offset = offset,
                .Value = float(cents),
                .Channel = uint8_t(channel)});
}

void TBridgedPlugin::SetPitchBendRange(int semitones) {
    Events.Add({.Kind = TBridgeEventKind::PitchBend, .Message = semitones > 0 ? semitones : 2});
}

// ---- Blocks
void TBridgedPlugin::FillProcessInfo(TProcessInfo& info) {
    info = {};
    info.Settings = Settings;
    std::ranges::copy(PresentationLatency, info.PresentationLatency);
    const auto setBits = [](uint32_t(&mask)[8], size_t count) {
        for (size_t i = 0; i < std::min<size_t>(count, 256); ++i) mask[i / 32] |= 1u << i % 32;
    };
    {
        const std::lock_guard lock(LayoutLock);
        setBits(info.InputBuses, InputBusInfos.size());
        setBits(info.OutputBuses, OutputBusInfos.size());
    }
    info.Options = ProcessOptions;
    info.State = ProcessState;
    info.Flags = (ProcessFlag ? piProcessFlag : 0) | (PendingReset.exchange(false) ? piReset : 0);
    info.ThreadPriority = GetThreadPriority(GetCurrentThread());
}

void TBridgedPlugin::SetActive(bool active) {
    TBaseAudioPlugin::SetActive(active);
    TBridgeMessage message;
    message.Code = prSetActive;
    message.Kind = bkReply;
    message.Value1 = active;
    TProcessInfo info;
    if (active) FillProcessInfo(info);
    std::memcpy(message.Data, &info, sizeof info);
    if (FBridge->Send(message)) Latency = ReadLatency();  // the rate may be another one
}

void TBridgedPlugin::Process(const float* const* inputs, float* const* outputs, int frames) {
    ProcessBlock(inputs, outputs, frames, false);
}

void TBridgedPlugin::ProcessBuses(const float* const* inputs, float* const* outputs, int frames) {
    ProcessBlock(inputs, outputs, frames, true);
}

void TBridgedPlugin::ProcessBlock(const float* const* inputs, float* const* outputs, int frames, bool buses) {
    if (frames <= 0) return;
    {
        // How many channels lie in each buffer.
        const std::lock_guard lock(LayoutLock);
        const auto read = [buses](std::vector<int>& widths, const std::vector<TPluginBusInfo>& infos) {
            widths.clear();
            for (const TPluginBusInfo& info : infos)
                buses ? widths.push_back(info.Channels) : void(widths.resize(widths.size() + size_t(info.Channels), 1));
        };
        read(InputWidths, InputBusInfos);
        read(OutputWidths, OutputBusInfos);
    }
    if (Loaded) {  // else it may be loading just now
        if (SendBlock(inputs, outputs, frames, buses)) return;
        Loaded = false;
    }
    for (size_t i = 0; outputs && i < OutputWidths.size(); ++i)
        if (outputs[i]) ZeroMem(outputs[i], size_t(frames) * size_t(OutputWidths[i]) * sizeof(float));
}

bool TBridgedPlugin::SendBlock(const float* const* inputs, float* const* outputs, int frames, bool buses) {
    constexpr int answers = 64;  // events that the plug-in may always send back
    const auto sum = [](const std::vector<int>& widths) {
        int total = 0;
        for (int width : widths) total += width;
        return total;
    };
    const int inputCount = sum(InputWidths), channels = inputCount + sum(OutputWidths), padded = PaddedFrames(frames);
    const int eventCount = Events.Count();
    if (!FBridge->Grow(bsBlock, ProcessBlockSize(frames, channels, eventCount + answers))) return false;
    {
        const TBridgeData::TView view(FBridge->Data(bsBlock));
        TProcessBlock* block = view.At<TProcessBlock>(0);
        float* audio = view.At<float>(sizeof(TProcessBlock), size_t(channels) * size_t(padded));
        TBridgeEvent* events = view.At<TBridgeEvent>(EventsOffset(frames, channels), size_t(eventCount));
        if (!block || !audio || !events) return false;
        FillProcessInfo(block->Info);
        TPluginTimeInfo time;
        Host().GetTimeInfo(-1, time);
        block->Time = time;
        block->BusLayout = buses;
        block->Frames = frames;
        block->EventsOffset = int32_t(EventsOffset(frames, channels));
        block->EventCount = Events.TakeAll({events, size_t(eventCount)});
        for (size_t i = 0; i < InputWidths.size(); audio += padded * InputWidths[i++])
            if (inputs && inputs[i]) std::copy_n(inputs[i], frames * InputWidths[i], audio);
        ZeroMem(audio, size_t(channels - inputCount) * size_t(padded) * sizeof(float));
    }
    TBridgeMessage message;
    message.Code = prProcess;
    if (!FBridge->SendBlock(message)) return false;

    {
        const TBridgeData::TView view(FBridge->Data(bsBlock));
        const TProcessBlock* block = view.At<TProcessBlock>(0);
        const float* audio = view.At<float>(sizeof(TProcessBlock), size_t(channels) * size_t(padded));
        if (!block || !audio) return false;
        audio += inputCount * padded;
        for (size_t i = 0; i < OutputWidths.size(); audio += padded * OutputWidths[i++])
            if (outputs && outputs[i]) std::copy_n(audio, frames * OutputWidths[i], outputs[i]);
        const size_t count = size_t(std::clamp<int>(block->EventCount, 0, eventCount + answers));
        const TBridgeEvent* events = view.At<TBridgeEvent>(EventsOffset(frames, channels), count);
        if (!events) return false;
        ReturnedEvents.assign(events, events + count);
    }
    DispatchEvents(ReturnedEvents);
    return true;
}

void TBridgedPlugin::DispatchEvents(std::span<const TBridgeEvent> events) {
    for (const TBridgeEvent& event : events) {
        const auto sendNote = [&](uint32_t status) {
            Host().MidiOut(status | (event.Channel & 15u) |
                               uint32_t(std::clamp(Round(float(event.Value)), 0, 127)) << 8 |
                               (event.Velocity & 127u) << 16,
                           false);
        };
        switch (event.Kind) {
            case TBridgeEventKind::Midi:
                Host().MidiOut(uint32_t(event.Message), event.Flags & 1);
                break;
            case TBridgeEventKind::NoteOn:
                sendNote(0x90);
                break;
            case TBridgeEventKind::NoteOff:
                sendNote(0x80);
                break;
            case TBridgeEventKind::Param:
                if (event.Message >= 0 && event.Message < ParamCount) ParamChangedByPlugin(event.Message, event.Value);
                break;
            default:
                break;
        }
    }
}
