// Sound, and what travels with it: parameter values, notes and the place in the song.
#include <cmath>
#include <mutex>

#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

constexpr int TimeInfoKind = 15;  // the host's number for this format

// ---- Blocks
void TVST3Plugin::Process(const float* const* inputs, float* const* outputs, int frames) {
    // Offline, a block waits its turn. In real time it only tries: if another thread holds
    // Processing, the sound thread must not wait for it, so that block goes out as silence.
    const std::unique_lock lock =
        IsOffline() ? std::unique_lock(Processing) : std::unique_lock(Processing, std::try_to_lock);
    if (lock.owns_lock() && ProcessBlock(inputs, outputs, frames)) return;
    for (int i = 0; i < OutputChannels && frames > 0; ++i) std::fill_n(outputs[i], frames, 0.0f);
}

// Returns false if the outputs aren't fit to play, and Process then fills them with zeros. The
// refusals come before the swaps, so notes and parameter changes that wait are kept for a later
// block.
bool TVST3Plugin::ProcessBlock(const float* const* inputs, float* const* outputs, int frames) {
    // While HasNewBuses is set, the buffers already follow the new buses but the host may still
    // pass the old channels. FillBusBuffers would then point past their end.
    if (!Active || !Component || !Processor || ProcessFault || HasNewBuses) return false;
    if (frames <= 0 || frames > Settings.BlockSize) return false;
    FillBusBuffers(inputs, outputs);
    {
        // The list handed back is empty, as a block clears InputEvents when it is done. The
        // section covers just the swap, so AddEvent isn't held up while the plug-in works.
        const std::lock_guard lock(EventSection);
        InputEvents->Swap(*ComingEvents);
    }
    ProcessContext context{};
    FillContext(context);
    SwapParameterChanges();
    // For outputs, the read list is the one the plug-in fills. After the swap it still holds what
    // was written two blocks ago, and the block before has forwarded that.
    OutputChanges.ReadList().Clear();
    OutputEvents->Clear();
    ProcessData data = {IsOffline() ? ProcessOffline : ProcessRealtime,
                        Sample32,
                        frames,
                        int32_t(InputBuffers.size()),
                        int32_t(OutputBuffers.size()),
                        InputBuffers.data(),
                        OutputBuffers.data(),
                        &InputChanges.ReadList(),
                        &OutputChanges.ReadList(),
                        InputEvents.get(),
                        OutputEvents.get(),
                        &context};
    // Lets RestartComponent see that a request comes from within process(), which matters when the
    // UI thread runs a block itself through DeliverChanges.
    ProcessingThread = GetCurrentThreadId();
    ProcessFault = CallPlugin([&] { Processor->process(&data); });
    ProcessingThread = 0;
    InputChanges.ReadList().Clear();
    InputEvents->Clear();
    ForwardOutputParameterChanges();
    FramesProcessed += frames;
    return !ProcessFault;
}

// The next block carries them. When none comes, nobody hears a short one of silence.
void TVST3Plugin::DeliverChanges() {
    constexpr uint64_t patience = 100;  // ms
    constexpr int frames = 16;
    const auto isWaiting = [&] {
        const std::lock_guard lock(InputChanges.Section);
        return InputChanges.WriteList().getParameterCount() > 0;
    };
    if (!Processor || ProcessFault) return;
    const int64_t played = FramesProcessed;
    for (const uint64_t start = GetTickCount64(); Active && isWaiting() && GetTickCount64() - start < patience;)
        Sleep(1);
    // If FramesProcessed has moved, the host does send blocks and the next one takes what still
    // waits. Only without them is a block of our own needed.
    if (isWaiting() && FramesProcessed == played) {
        const TSetUp setUp(*this);
        int channels = 0;
        // Input channels come first, outputs last: with 2 and 4 channels there are 6 buffers of 16
        // frames, and the outputs begin at buffers + 6 - 4.
        for (const auto* buses : {&InputBusInfos, &OutputBusInfos})
            for (const TPluginBusInfo& bus : *buses) channels += bus.Channels;
        std::vector<float> silence(size_t(channels) * frames);
        std::vector<float*> buffers;
        for (int i = 0; i < channels; ++i) buffers.push_back(&silence[size_t(i) * frames]);
        const bool wasActive = Active;
        if (!wasActive) SetActive(true);
        ProcessBlock(buffers.data(), buffers.data() + channels - OutputChannels, std::min(frames, Settings.BlockSize));
        if (!wasActive) SetActive(false);
    }
    // The controller catches up too, so that a state read after this has the same values in both
    // parts.
    ApplyPendingParameters();
}

// SetComponentState calls this first, since changes queued before a state is loaded would
// otherwise be played over it.
void TVST3Plugin::ForgetChanges() {
    for (TChangePair* const pair : {&InputChanges, &OutputChanges}) {
        const std::lock_guard lock(pair->Section);
        pair->WriteList().Clear();
    }
    Parameters.TakePending();
}

// The host passes one flat row of channels, and a bus gets a pointer to its first one: buses of 2
// and 1 channels start at 0 and 2. An inactive bus still takes up its channels, else those behind
// it would shift.
void TVST3Plugin::FillBusBuffers(const float* const* inputs, float* const* outputs) {
    const auto fill = [](std::vector<AudioBusBuffers>& buffers, const std::vector<TPluginBusInfo>& buses,
                         const std::vector<TPluginBusState>& states, float** channels) {
        for (size_t i = 0; i < buffers.size(); ++i) {
            const int count = buses[i].Channels;
            // One bit per channel marks it as silent: 2 channels give (1 << 2) - 1 = 3. A shift by
            // 64 is undefined, so 64 channels get all ones directly.
            const uint64_t all = count < 64 ? (uint64_t(1) << count) - 1 : ~uint64_t(0);
            buffers[i] = {count, states[i].Active ? 0 : all, channels};
            channels += count;
        }
    };
    // The interface has no const: plug-ins leave their inputs alone by contract.
    fill(InputBuffers, InputBusInfos, InputBusStates, const_cast<float**>(inputs));
    fill(OutputBuffers, OutputBusInfos, OutputBusStates, const_cast<float**>(outputs));
}

void TVST3Plugin::FillContext(ProcessContext& context) {
    TPluginTimeInfo time;
    Host().GetTimeInfo(TimeInfoKind, time);
    SongPosition = time.Position;
    context.State = ContextSystemTimeValid | ContextQuarterNotesValid | ContextTempoValid | ContextBarPositionValid |
                    ContextCycleValid | ContextTimeSignatureValid | ContextClockValid | ContextContinuousTimeValid |
                    (time.Flags & ptPlaying ? ContextPlaying : 0) |
                    (time.Flags & ptCycleActive ? ContextCycleActive : 0);
    context.SampleRate = Settings.SampleRate;
    context.ProjectTime = time.Position;
    // Milliseconds since processing was switched on, turned into nanoseconds: 5 ms give 5000000.
    context.SystemTime = int64_t(GetTickCount64() - StartTime) * 1000000;
    context.ContinuousTime = FramesProcessed;
    context.QuarterNotes = time.QuarterNotes;
    context.CycleStart = time.CycleStart;
    context.CycleEnd = time.CycleEnd;
    context.Tempo = Settings.Tempo;
    // In quarter notes: 16 steps at a division of 4 make a bar of 4. At quarter note 9.5 the bar
    // began at trunc(9.5 / 4) * 4 = 8. A division of 0 leaves the bar position at 0.
    const float barLength = Settings.StepDivision > 0 ? float(Settings.StepsPerBar) / float(Settings.StepDivision) : 0;
    if (barLength > 0) context.BarPosition = std::trunc(float(time.QuarterNotes / barLength)) * double(barLength);
    context.TimeSignatureNumerator = CeilInt(barLength);
    context.TimeSignatureDenominator = Settings.StepDivision;
    // With a period of 1000 frames, position 2300 is 300 behind a clock and 700 before the next.
    // The cap of 1e9 keeps the result within int32_t.
    if (time.Position && time.ClockPeriod > 0)
        context.FramesToNextClock =
            int32_t(std::min(time.ClockPeriod - std::fmod(double(time.Position), time.ClockPeriod), 1e9));
}

// ---- Parameters
void TVST3Plugin::SwapParameterChanges() {
    for (TChangePair* const pair : {&InputChanges, &OutputChanges}) {
        const std::lock_guard lock(pair->Section);
        std::swap(pair->Read, pair->Write);
    }
}

// Callers give the id or the index, and the other is looked up. The processor gets the value with
// its next block, the controller when ApplyPendingParameters runs, so the processing thread can
// call this without entering the controller. toProcessor is false for what the processor itself
// reported, or it would get its own change back.
void TVST3Plugin::QueueParameterChange(ParamID id, int index, int offset, double value, bool toProcessor) {
    if (index < 0) index = Parameters.IndexOf(id);
    if (id == NoParamId) id = Parameters.IdOf(index);
    if (toProcessor && Processor && id != NoParamId) {
        const std::lock_guard lock(InputChanges.Section);
        if (TVST3ParamValueQueue* const queue = InputChanges.WriteList().addParameterData(&id, nullptr))
            queue->addPoint(std::max(offset, 0), value, nullptr);
    }
    if (Controller) Parameters.SetPending(index, value);
}

void TVST3Plugin::ApplyPendingParameters() {
    if (!Controller) return;
    for (const auto& [id, value] : Parameters.TakePending())
        CallPlugin([&] { Controller->setParamNormalized(id, value); });
}

// What the processor changed in the block before this one.
void TVST3Plugin::ForwardOutputParameterChanges() {
    const std::lock_guard lock(OutputChanges.Section);
    TVST3ParameterChanges& changes = OutputChanges.WriteList();
    for (int i = 0; i < changes.getParameterCount(); ++i) {
        TVST3ParamValueQueue& queue = *changes.getParameterData(i);
        int32_t offset;
        double value;
        // Just the last point counts, the value that the block ended with. Passing false also
        // means that the input section isn't taken while the output section is held.
        if (queue.getPoint(queue.getPointCount() - 1, &offset, &value) == ResultOk)
            QueueParameterChange(queue.getParameterId(), -1, offset, value, false);
    }
}

void TVST3Plugin::SetParamValue(int index, float value, bool notify) {
    QueueParameterChange(NoParamId, index, 0, value, true);
    TBaseAudioPlugin::SetParamValue(index, value, notify);
}

// Controller and processor can be separate objects, so an edit made in the one is queued here for
// the other, even if the host doesn't want to hear of it.
void TVST3Plugin::ParamEditedByPlugin(ParamID id, double value) {
    const int index = Parameters.IndexOf(id);
    if (index >= 0 && WantsParamAutomation()) ParamChangedByPlugin(index, float(value));
    QueueParameterChange(id, index, 0, value, true);
}

// ---- Notes and controllers
void TVST3Plugin::ProcessMidiMessage(int bus, uint32_t message, int offset) {
    constexpr int noId = -1;  // such notes are told apart by their pitch
    // 0x643C90 is a note-on for channel 0 with pitch 0x3C = 60 and velocity 0x64 = 100. Kinds
    // without a case below are dropped.
    const int channel = message & 0xF, data1 = message >> 8 & 0x7F, data2 = message >> 16 & 0x7F;
    switch (message & 0xF0) {
        case 0x80:
            return NoteOff(bus, noId, float(data1), data2, channel, false, offset);
        case 0x90:
            if (data2 == 0) return NoteOff(bus, noId, float(data1), 0, channel, false, offset);
            return NoteOn(bus, noId, float(data1), data2, channel, 0, false, offset);
        case 0xB0:
            return QueueController(bus, channel, data1, data2 / 127.0, offset);
        case 0xE0:
            // Two halves of 7 bits, the low one first: 0 and 64 give 8192 / 16384 = 0.5, the
            // centre.
            return QueueController(bus, channel, ControllerPitchBend, (data1 + data2 * 128) / 16384.0, offset);
    }
}

void TVST3Plugin::QueueController(int bus, int channel, int controller, double value, int offset) {
    ParamID id = NoParamId;
    if (MidiMapping && PluginAgrees([&] {
            return MidiMapping->getMidiControllerAssignment(bus, int16_t(channel), int16_t(controller), &id);
        }))
        QueueParameterChange(id, -1, offset, value, true);
}

void TVST3Plugin::PitchBend(int bus, int channel, int cents, int offset) {
    // A PitchBendRange of 2 makes 200 cents: a bend of 100 gives 300 / 400 = 0.75, no bend 0.5.
    // Wider bends stop at the ends.
    const double range = PitchBendRange * 100.0;
    QueueController(bus, channel, ControllerPitchBend, std::clamp((range + cents) / (range * 2), 0.0, 1.0), offset);
}

void TVST3Plugin::AddEvent(Event event, int bus, bool live, int offset) {
    constexpr double ticksPerQuarterNote = 960;
    if (!Processor || !Active || ProcessFault) return;  // they would only pile up
    event.BusIndex = bus;
    event.SampleOffset = std::max(offset, 0);
    event.QuarterNotes = double(Host().SamplesToTicks(true, SongPosition + offset)) / ticksPerQuarterNote;
    event.Flags = live ? EventIsLive : 0;
    const std::lock_guard lock(EventSection);
    ComingEvents->addEvent(&event);
}

void TVST3Plugin::NoteOn(int bus, int noteId, float pitch, int velocity, int channel, int length, bool live,
                         int offset) {
    // A pitch between two keys is split: 60.25 becomes key 60 and 25 cents.
    const int note = Round(pitch);
    Event event{};
    event.Type = EventNoteOn;
    event.NoteOn = {int16_t(channel),
                    int16_t(std::clamp(note, 0, 127)),
                    (pitch - float(note)) * 100,
                    float(velocity) / 128,
                    std::max(length, 0),
                    noteId};
    AddEvent(event, bus, live, offset);
}

void TVST3Plugin::NoteOff(int bus, int noteId, float pitch, int velocity, int channel, bool live, int offset) {
    Event event{};
    event.Type = EventNoteOff;
    // Rounded and limited as in NoteOn, because a note without an id is found again by its channel
    // and pitch.
    event.NoteOff = {int16_t(channel), int16_t(std::clamp(Round(pitch), 0, 127)), float(velocity) / 128, noteId, 0};
    AddEvent(event, bus, live, offset);
}
