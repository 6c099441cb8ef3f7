/*
 * Answers the messages that come over the bridge by calling the one plug-in that it owns, and
 * publishes the results in shared memory. BridgeMessage picks the locking: audio blocks and most
 * requests take turns through PluginLock, while editor calls and parameter changes run beside
 * them. Requests go to Answer, blocks to ProcessBlock, which finds audio and events in the shared
 * block and writes back what the plug-in sends. Anything that may change names, counts or programs
 * ends in PublishInfo. Views of shared memory are kept short and closed before the plug-in is
 * asked for something that may lead back here.
 */
#include "PluginServer.h"

#include "core/AllTools.h"
#include "core/SysTools.h"

// ---- Questions

// Whoever is waited for may be waiting for one of this thread's windows.
template <class TCondition>
static void WaitFor(const TCondition& condition) {
    while (!condition()) {
        // Sleeps until another thread sends a message, but at most 1 ms, since the condition can
        // change without one.
        MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_SENDMESSAGE);
        MSG message;
        // Looking is enough to have sent messages handled; posted ones stay in the queue. Without
        // this, a thread that holds the lock and sends to a window of ours would wait for us while
        // we wait for it.
        PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE | PM_QS_SENDMESSAGE);
    }
}

TPluginServer::TTurn::TTurn(TCriticalSection& lock) : Lock(lock) {
    // Tries again and again instead of blocking, so that WaitFor can handle sent messages in
    // between.
    WaitFor([&] { return Lock.TryEnter(); });
}

// These codes reach the plug-in without PluginLock. Add one only if the plug-in's functions behind
// it may run beside Process; all that isn't listed waits its turn.
static bool MayRunBesideBlocks(int code) {
    switch (code) {
        case prEditorOpen:
        case prEditorClose:
        case prEditorToggle:
        case prEditorIdle:
        case prSetParam:
        case prMouseWheel:
            return true;
        default:
            return false;
    }
}

void TPluginServer::BridgeMessage(TBridgeShare share, TBridgeMessage& message) {
    const TOutsideCall state;
    if (share == bsProcess) {
        const std::lock_guard lock(PluginLock);
        ProcessBlock();
    } else if (MayRunBesideBlocks(message.Code)) {
        Answer(message);
    } else {
        const TTurn turn(PluginLock);
        Answer(message);
    }
}

void TPluginServer::Answer(TBridgeMessage& message) {
    const int64_t value1 = message.Value1, value2 = message.Value2;
    if (message.Code == prOpen) {
        message.Value1 = Open();
        return;
    }
    if (!Plugin) {
        // Saving answers -1, because 0 would read as a state of no bytes.
        message.Value1 = message.Code == prSaveState ? -1 : 0;
        return;
    }
    switch (message.Code) {
        case prClose:
            ClosePlugin();
            break;
        case prEditorOpen:
            OpenEditor(reinterpret_cast<HWND>(value1), value2 == 2);
            break;
        case prEditorClose:
            CloseEditor();
            break;
        case prEditorToggle:
            if (Frame) ShowWindow(Frame, IsWindowVisible(Frame) ? SW_HIDE : SW_SHOW);
            break;
        case prEditorIdle:
            Plugin->IdleEditors(true);
            break;
        case prSaveState:
            message.Value1 = SaveState();
            break;
        case prLoadState:
            message.Value1 = LoadState(value2);
            // Programs, names and values may all differ now. This runs after a failed load as
            // well.
            PublishInfo();
            break;
        case prSetActive: {
            TProcessInfo info;
            std::memcpy(&info, message.Data, sizeof info);
            // The settings go in before activation, so that the plug-in starts with the right rate
            // and block size. When it is switched off they are ignored.
            if (value1) ApplyInfo(info);
            Plugin->SetActive(value1 != 0);
            PublishLatency();
            break;
        }
        case prSetMode:
            Plugin->SetMode(int(value1));
            break;
        case prUpdateInfo:
            Plugin->UpdateInfo();
            PublishInfo();
            break;
        case prReset:
            Plugin->Reset();
            break;
        case prSetProgram:
            Plugin->SetProgram(int(value1));
            PublishInfo();
            break;
        case prProgramName: {
            String name = message.GetText();
            Plugin->GetProgramNameIndexed(int(value1), name, true);
            PublishInfo();
            break;
        }
        case prSetParam:
            Plugin->SetParamValue(int(value1), FloatFromMessage(value2), message.Value3 & 1);
            // Reads the value back, so the shared entry shows what the plug-in made of it, with
            // the matching text.
            PublishParam(int(value1));
            break;
        case prMouseWheel:
            message.Value1 = Plugin->MouseWheel(int(value1));
            break;
        case prCustomCall:
            message.Value1 = CustomCall(uint32_t(value1), value2);
            break;
    }
}

bool TPluginServer::Open() {
    TPluginCreateInfo info;
    TPluginSettings settings;
    {
        // All is copied out within this scope, so the view is closed before the plug-in's
        // constructor runs.
        const TBridgeData::TView view(FBridge.Data(bsState));
        const TLoadBlock& block = *view.At<TLoadBlock>(0);
        info.Format = block.Format;
        SetFixedText(info.Name, GetFixedText(block.Name));
        SetFixedText(info.FileName, GetFixedText(block.FileName));
        info.ClassID = block.ClassID;
        info.Flags = block.Flags;
        info.Extra = block.Extra;
        settings = block.Settings;
    }
    Plugin = std::make_unique<TModulePlugin>(this, &info, settings);
    if (!Plugin->Loaded) Plugin.reset();
    if (!Plugin) return false;
    PublishInfo();
    // Assigned last: PublishReportedValue touches the tables only when IsOpen is set, and by now
    // they are filled. The assignment is also the answer.
    return IsOpen = true;
}

void TPluginServer::ClosePlugin() {
    CloseEditor();
    // The order matters: first no new report may begin, then those under way must end, and only
    // then can the plug-in go.
    IsOpen = false;
    WaitFor([this] { return Reporting == 0; });
    Plugin.reset();
}

int64_t TPluginServer::SaveState() {
    TMemoryStream stream;
    try {
        Plugin->SaveRestoreState(stream, true);
    } catch (const Exception& error) {
        DebugText(error.Message(), true);
        return -1;
    }
    const auto state = stream.Contents();
    // Growing comes before the view is taken, as the view must cover the new size.
    if (!FBridge.Grow(bsState, state.size())) return -1;
    const TBridgeData::TView view(FBridge.Data(bsState));
    std::ranges::copy(state, view.At<uint8_t>(0));
    return int64_t(state.size());
}

bool TPluginServer::LoadState(int64_t size) {
    TMemoryStream stream;
    {
        const TBridgeData::TView view(FBridge.Data(bsState));
        // A size of 0 or less, or one that doesn't fit into the block, fails here before the
        // plug-in is asked.
        const uint8_t* state = size > 0 ? view.At<uint8_t>(0, size_t(size)) : nullptr;
        if (!state) return false;
        stream.WriteBuffer(state, size_t(size));
        // SaveRestoreState reads what remains from the current position, which is the end after
        // writing.
        stream.SetPosition(0);
    }
    try {
        Plugin->SaveRestoreState(stream, false);
    } catch (const Exception& error) {
        DebugText(error.Message(), true);
        return false;
    }
    return true;
}

// The plug-in works on a copy: nobody may look at shared memory while it asks something itself.
int64_t TPluginServer::CustomCall(uint32_t code, int64_t count) {
    std::vector<uint32_t> data;
    // Only these two codes carry values; any other call gets a count of 0.
    if (code == ccRead || code == ccWrite) {
        const TBridgeData::TView view(FBridge.Data(bsCustom));
        const uint32_t* values = count >= 0 ? view.At<uint32_t>(0, size_t(count)) : nullptr;
        if (!values) return 0;
        data.assign(values, values + count);
    }
    const int64_t answer = Plugin->Call(code, int(data.size()), data.data());
    // Only reading copies the values back, as many as came in, through a new view.
    if (code == ccRead) {
        const TBridgeData::TView view(FBridge.Data(bsCustom));
        if (uint32_t* values = view.At<uint32_t>(0, data.size())) std::ranges::copy(data, values);
    }
    return answer;
}

// ---- Sound
void TPluginServer::ApplyInfo(const TProcessInfo& info) {
    const TPluginSettings& settings = info.Settings;
    // Setting a rate or block size makes the plug-in set itself up anew, so only real changes are
    // passed on. The reset comes last and meets the new settings.
    if (settings.SampleRate != Plugin->Settings.SampleRate) Plugin->SetSampleRate(settings.SampleRate);
    if (settings.BlockSize != Plugin->Settings.BlockSize) Plugin->SetBlockSize(settings.BlockSize);
    if (settings.Tempo != Plugin->Settings.Tempo) Plugin->SetTempo(settings.Tempo);
    if (info.Options != Plugin->ProcessOptions) Plugin->SetProcessOptions(info.Options);
    if (info.Flags & piReset) Plugin->Reset();
}

void TPluginServer::SendEvent(const TBridgeEvent& event) {
    const bool live = event.Flags & 1;
    switch (event.Kind) {
        case TBridgeEventKind::Midi:
            return Plugin->ProcessMidiMessage(event.Bus, uint32_t(event.Message), event.Offset);
        case TBridgeEventKind::NoteOn:
            return Plugin->NoteOn(event.Bus, event.Message, event.Value, event.Velocity, event.Channel, event.Length,
                                  live, event.Offset);
        case TBridgeEventKind::NoteOff:
            return Plugin->NoteOff(event.Bus, event.Message, event.Value, event.Velocity, event.Channel, live,
                                   event.Offset);
        case TBridgeEventKind::PitchBend:  // the range comes in an event of its own
            // A message other than 0 is the range in semitones; with 0, the value is the bend in
            // cents. So 12 sets the range to an octave, and 0 with a value of 50 bends by half a
            // semitone.
            if (event.Message) return Plugin->SetPitchBendRange(event.Message);
            return Plugin->PitchBend(event.Bus, event.Channel, Round(float(event.Value)), event.Offset);
        default:
            return;
    }
}

void TPluginServer::ProcessBlock() {
    if (!Plugin) return;
    BlockThread = GetCurrentThreadId();
    const TBridgeData::TView view(FBridge.Data(bsBlock));
    TProcessBlock& block = *view.At<TProcessBlock>(0);
    const int frames = block.Frames, priority = block.Info.ThreadPriority;
    if (frames <= 0) return;
    if (priority != GetThreadPriority(GetCurrentThread())) SetThreadPriority(GetCurrentThread(), priority);
    // Emptied before the first call into the plug-in, so that only events of this block go back
    // below.
    Events.clear();
    ApplyInfo(block.Info);
    Time = block.Time;
    const size_t eventsAt = size_t(std::max(block.EventsOffset, 0));
    // Whole events between the offset and the end of the view: if 100 bytes are left and an event
    // takes 32, there is room for 3. An offset at or past the end leaves none.
    const size_t room = eventsAt < view.Size() ? (view.Size() - eventsAt) / sizeof(TBridgeEvent) : 0;
    const auto events = view.At<TBridgeEvent>(eventsAt, room);
    const size_t eventCount = std::min(size_t(std::max(block.EventCount, 0)), room);
    // A copy, because the same place takes the plug-in's own events at the end.
    Received.assign(events, events + eventCount);
    block.EventCount = 0;  // none goes back unless the plug-in has some
    for (const TBridgeEvent& event : Received) SendEvent(event);

    size_t offset = sizeof(TProcessBlock);
    bool complete = true;
    const auto findChannels = [&](const std::vector<TPluginBusInfo>& buses, auto& channels) {
        // A bus takes up its channels times the padded length either way; BusLayout only decides
        // how its channels lie within. With 100 frames padded to 128, the second channel of a
        // stereo bus starts at 100 or at 128, and the next bus at 256.
        const size_t padded = size_t(PaddedFrames(frames)), step = block.BusLayout ? size_t(frames) : padded;
        channels.clear();
        for (const TPluginBusInfo& bus : buses) {
            float* const audio = view.At<float>(offset, size_t(bus.Channels) * padded);
            complete &= audio != nullptr;
            for (int i = 0; i < bus.Channels; ++i) channels.push_back(audio + size_t(i) * step);
            offset += size_t(bus.Channels) * padded * sizeof(float);
        }
    };
    // The offset runs on from call to call, so the outputs lie right behind the inputs and the two
    // lines can't be swapped.
    findChannels(Plugin->InputBusInfos, Inputs);
    findChannels(Plugin->OutputBusInfos, Outputs);
    // A bus that doesn't fit into the view leaves the whole block unprocessed; the event count is
    // already 0.
    if (!complete) return;
    Plugin->Process(Inputs.data(), Outputs.data(), frames);

    // Events beyond the room in the block are dropped.
    const size_t returned = std::min(Events.size(), room);
    std::copy_n(Events.begin(), returned, events);
    block.EventCount = int32_t(returned);
}

// ---- The plug-in block
void TPluginServer::PublishInfo() {
    // The place in this array is the kind under which counts and buses are stored, so both loops
    // below depend on this order.
    const std::vector<TPluginBusInfo>* const buses[] = {&Plugin->InputBusInfos, &Plugin->OutputBusInfos,
                                                        &Plugin->EventInputInfos, &Plugin->EventOutputInfos};
    size_t busCount = 0;
    for (const auto* list : buses) busCount += list->size();
    // If the block can't grow, the earlier contents stay as they are.
    if (!FBridge.Grow(bsPlugin, TPluginTables::SizeOf(Plugin->ParamCount, Plugin->ProgramCount, int(busCount)))) return;
    {
        const TBridgeData::TView view(FBridge.Data(bsPlugin));
        TPluginBlock& block = *view.At<TPluginBlock>(0);
        SetFixedText(block.Name, Plugin->Name);
        SetFixedText(block.Vendor, Plugin->Vendor);
        SetFixedText(block.ProductText, Plugin->ProductText);
        SetFixedText(block.InfoText, Plugin->InfoText);
        SetFixedText(block.Version, Plugin->GetVersionText());
        SetFixedText(block.CategoryText, Plugin->GetCategoryText());
        block.ClassID = Plugin->Info.ClassID;
        block.Category = Plugin->GetCategory();
        block.Flags = Plugin->Capabilities;
        block.Latency = Plugin->Latency;
        block.Capabilities = (Plugin->HasEditor ? cbHasEditor : 0) | (Plugin->IsInstrument ? cbIsInstrument : 0) |
                             (Plugin->WantsKeys ? cbWantsKeys : 0);
        block.CurrentProgram = Plugin->GetCurrentProgram();
        block.ParamCount = Plugin->ParamCount;
        block.ProgramCount = Plugin->ProgramCount;
        for (int kind = 0; kind < 4; ++kind) block.BusCounts[kind] = int32_t(buses[kind]->size());
        // The tables get nothing but the view, so the counts above must be written before they are
        // made.
        const TPluginTables tables(view);
        for (int i = 0; i < tables.ProgramCount(); ++i)
            SetFixedText(tables.Program(i)->Name, Plugin->GetProgramName(i));
        for (int kind = 0; kind < 4; ++kind)
            for (int i = 0; i < tables.BusCount(kind); ++i) *tables.Bus(kind, i) = (*buses[kind])[size_t(i)];
    }
    // PublishParam opens a view of its own, so this waits until the one above is closed.
    for (int i = 0; i < Plugin->ParamCount; ++i) PublishParam(i);
}

void TPluginServer::PublishParam(int index) {
    // The plug-in fills a local entry first; shared memory is opened only for the final copy, and
    // an index outside the table writes nothing.
    TParamEntry entry;
    SetFixedText(entry.Name, Plugin->GetParamName(index));
    SetFixedText(entry.Label, Plugin->GetParamLabel(index));
    SetFixedText(entry.Display, Plugin->GetParamDisplay(index));
    entry.Value = Plugin->GetParamValue(index);
    const TBridgeData::TView view(FBridge.Data(bsPlugin));
    if (TParamEntry* target = TPluginTables(view).Param(index)) *target = entry;
}

// Its texts don't change by that, and short ones of values need no memory: a block may be waiting.
bool TPluginServer::PublishReportedValue(int index) {
    // Counted before IsOpen is read, the reverse of ClosePlugin: either this sees that the plug-in
    // is closing, or ClosePlugin sees the count and waits. Swapped, the plug-in could go while it
    // is asked here.
    ++Reporting;
    const bool isOpen = IsOpen;
    if (isOpen) {
        const float value = Plugin->GetParamValue(index);
        const String display = Plugin->GetParamDisplay(index);
        const TBridgeData::TView view(FBridge.Data(bsPlugin));
        if (TParamEntry* target = TPluginTables(view).Param(index)) {
            SetFixedText(target->Display, display);
            target->Value = value;
        }
    }
    --Reporting;
    // False tells the caller that nothing was published because the plug-in isn't open.
    return isOpen;
}

// Writes the one field, without the cost of asking for all names and parameters again.
void TPluginServer::PublishLatency() {
    const TBridgeData::TView view(FBridge.Data(bsPlugin));
    view.At<TPluginBlock>(0)->Latency = Plugin->Latency;
}
