/*
 * Stands in for a plug-in that runs in another process. LoadPluginNow starts that process, passes
 * the load block in bsState, and copies identity, shell entries and tables once it has opened.
 * From then on most getters read bsPlugin through FromBlock without asking, actions go out through
 * Ask, and the other side's own calls arrive in BridgeMessage. A view locks its share against
 * resizing, so none is held here during Ask or Grow. StateLock and CustomLock keep one exchange at
 * a time in bsState and bsCustom.
 */
#include "hosting/BridgedPlugin.h"

#include "core/AllTools.h"
#include "core/x32x64.h"
#include "hosting/BridgedEditor.h"
#include "hosting/BridgeLoader.h"
#include "hosting/PluginFormats.h"

constexpr uint32_t CloseLimit = 5000, EndLimit = 1000;  // ms

TBridgeMode ChooseBridgeMode(const TPluginCreateInfo& info) {
    // These two formats get the 32-bit program whatever the file is. Other formats need pfoFiles,
    // and the kind of the executable decides.
    if (info.Format == 1 || info.Format == 5) return TBridgeMode::Bits32;
    const TPluginFormat* format = PluginFormats.FindFormat(info.Format);
    if (!format || !(format->Flags & pfoFiles)) return TBridgeMode::None;
    switch (ClassifyExecutableFile(GetFixedText(info.FileName))) {
        case TExecutableKind::PE64Library:
            return TBridgeMode::Bits64;
        case TExecutableKind::PE32Library:
            return TBridgeMode::Bits32;
        default:
            return TBridgeMode::None;
    }
}

// ---- Creation
TBridgedPlugin::TBridgedPlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings,
                               TDisconnected onDisconnected, bool dontLoad)
    : TBaseAudioPlugin(host, info, settings), OnDisconnected(std::move(onDisconnected)), FBridge(new TBridge(*this)) {
    BridgeMode = ChooseBridgeMode(Info);
    // With dontLoad the object stays unloaded until someone calls LoadPluginNow.
    if (!dontLoad) LoadPluginNow();
}

TBridgedPlugin::~TBridgedPlugin() {
    Log(L"TBridgedPlugin.Destroy", 1);
    // The editors go first, since closing one still asks over the bridge.
    FreeEditors();
    // Closing gets up to 5 seconds for its answer. After the bridge is gone the process has
    // another second to end; if it doesn't, that is logged and the destructor goes on.
    FBridge->AnswerLimit = CloseLimit;
    Ask(prClose);
    FBridge.reset();
    if (BridgeProcess && WaitForSingleObject(BridgeProcess.get(), EndLimit) == WAIT_TIMEOUT)
        Log(L"Bridge process destruction timed out", 0);
}

void TBridgedPlugin::LoadPluginNow() {
    const String program = GetBridgeProgram(BridgeMode);
    // Failures here and below are only logged. The caller recognizes them by Loaded, which stays
    // false.
    if (program.empty() || !FBridge->Open()) return Log(L"There is no bridge to the plug-in's process", 0);
    Busy = true;
    BridgeProcess = StartBridgeProgram(program, MakeBridgeCommandLine(FBridge->Name(), Info.Flags & pfDpiAware));
    if (BridgeProcess) {
        FBridge->WatchPeer(BridgeProcess.get());
        if (FBridge->WaitForConnection(StartLimit))
            InitBridgedPlugin();
        else
            Log(L"The plug-in's process doesn't answer", 0);
    } else {
        Log(L"The plug-in's process can't be started: " + EOSError(GetLastError()).Message(), 0);
    }
    Busy = false;
}

void TBridgedPlugin::InitBridgedPlugin() {
    {
        // The block is cleared and the host's flags are entered before prOpen, so that the other
        // side finds them while it loads. The scope releases the view before Ask.
        const TBridgeData::TView view(FBridge->Data(bsPlugin));
        *view.At<TPluginBlock>(0) = {};
        view.At<TPluginBlock>(0)->HostFlags = Host().GetHostOption(0);
    }
    // The order matters: the load block has to be complete before prOpen, and the reads below need
    // what the other side writes while opening. Loaded comes last, because it lets BridgeMessage
    // pass on the plug-in's notifications.
    if (!WriteLoadBlock() || Ask(prOpen).Value1 != 1) return Log(L"The plug-in's process can't open it", 0);
    ReadIdentity();
    ReadShellEntries();
    ReadTables();
    if (HasEditor) AddEditor(std::make_unique<TBridgedEditor>(*this));
    Loaded = true;
}

bool TBridgedPlugin::WriteLoadBlock() {
    const int shellCount = Info.ShellInfos ? Info.ShellInfos->Count() : 0;
    // Room for at least one entry, even without a list: 1456 + 552 = 2008 bytes. Three entries
    // need 1456 + 3 * 552 = 3112. Grow has to come before the view, which would keep the block
    // from being resized.
    if (!FBridge->Grow(bsState, sizeof(TLoadBlock) + size_t(std::max(shellCount, 1)) * sizeof(TShellEntry)))
        return false;
    const TBridgeData::TView view(FBridge->Data(bsState));
    TLoadBlock& block = *view.At<TLoadBlock>(0);
    block = {};
    block.Format = Info.Format;
    SetFixedText(block.Name, GetFixedText(Info.Name));
    SetFixedText(block.FileName, GetFixedText(Info.FileName));
    block.ClassID = Info.ClassID;
    block.Flags = Info.Flags;
    block.Extra = Info.Extra;
    block.Settings = Settings;
    SetFixedText(block.HostVendor, L"Corvane");
    SetFixedText(block.HostProduct, L"Zumbly Wrapper");
    block.PPI = Host().GetDisplayMetrics().PPI;
    block.TruePPI = Host().GetDisplayMetrics().TruePPI;
    block.ShellCount = shellCount;
    for (int i = 0; i < shellCount; ++i) {
        const TShellPluginInfo& info = *(*Info.ShellInfos)[i];
        TShellEntry& entry = view.At<TShellEntry>(sizeof(TLoadBlock))[i];
        entry = {info.Id, info.Kind, {}, info.ClassID, info.ValueA, info.ValueB};
        SetFixedText(entry.Name, info.Name);
    }
    return true;
}

void TBridgedPlugin::ReadShellEntries() {
    const TBridgeData::TView view(FBridge->Data(bsState));
    ShellInfos.Clear();
    const TLoadBlock* const block = view.At<TLoadBlock>(0);
    // This count comes from the other process. A count that is too large ends at the first entry
    // outside the view, and a negative one reads nothing.
    const int count = block ? block->ShellCount : 0;
    for (int i = 0; i < count; ++i) {
        const auto entry = view.At<TShellEntry>(sizeof(TLoadBlock) + size_t(i) * sizeof(TShellEntry));
        if (!entry) break;
        ShellInfos.AddOrUpdate(GetFixedText(entry->Name), entry->Id, entry->Kind, entry->ClassID, entry->ValueA,
                               entry->ValueB);
    }
}

// ---- What the other process keeps in the plug-in block
namespace {
// Both members refer to the view that FromBlock holds, so a TLook must not outlive the call it is
// passed to.
struct TLook {
    const TPluginBlock& Block;
    const TPluginTables Tables;
};
}  // namespace

template <class TRead>
auto TBridgedPlugin::FromBlock(const TRead& read) {
    // The view lasts as long as read runs. What read returns should therefore be a copy, not an
    // address in the block, and read must not ask the other side anything.
    const TBridgeData::TView view(FBridge->Data(bsPlugin));
    const TPluginBlock* block = view.At<TPluginBlock>(0);
    // Without a block the result is a default value of the type that read returns: 0, an empty
    // string, or nothing for void.
    return block ? read(TLook{*block, TPluginTables(view)}) : decltype(read(std::declval<TLook>()))();
}

void TBridgedPlugin::ReadIdentity() {
    FromBlock([this](const TLook& look) {
        const TPluginBlock& block = look.Block;
        Name = GetFixedText(block.Name);
        Vendor = GetFixedText(block.Vendor);
        ProductText = GetFixedText(block.ProductText);
        InfoText = GetFixedText(block.InfoText);
        Info.ClassID = block.ClassID;
        Capabilities = block.Flags | 0x840000;
        HasEditor = block.Capabilities & cbHasEditor;
        IsInstrument = block.Capabilities & cbIsInstrument;
        // Whatever isn't marked as an instrument counts as an effect; there is no third case.
        IsEffect = !IsInstrument;
        WantsKeys = block.Capabilities & cbWantsKeys;
    });
}

void TBridgedPlugin::ReadTables() {
    // Collected here first, so that LayoutLock is held only for the swaps. The lock is declared
    // later and so released earlier: the old lists are freed after it.
    std::vector<TPluginBusInfo> buses[4];
    FromBlock([&](const TLook& look) {
        ParamCount = look.Tables.ParamCount();
        ProgramCount = look.Tables.ProgramCount();
        // The size of the list is the next index to ask for. Bus gives null behind the last one,
        // which ends the loop for this kind.
        for (int kind = 0; kind < 4; ++kind)
            while (const TPluginBusInfo* const bus = look.Tables.Bus(kind, int(buses[kind].size()))) {
                buses[kind].push_back(*bus);
                int& channels = buses[kind].back().Channels;
                // The other process wrote this number. A count of -3 becomes 0, and anything above
                // MaxChannels is cut to it.
                channels = std::clamp(channels, 0, MaxChannels);
            }
    });
    Latency = ReadLatency();
    // Taken before the swap, because ResetBusStates gets the earlier numbers of buses.
    const int oldInputs = int(InputBusInfos.size()), oldOutputs = int(OutputBusInfos.size());
    const std::lock_guard lock(LayoutLock);
    InputBusInfos.swap(buses[0]);
    OutputBusInfos.swap(buses[1]);
    EventInputInfos.swap(buses[2]);
    EventOutputInfos.swap(buses[3]);
    ResetBusStates(oldInputs, oldOutputs);
}

int TBridgedPlugin::ReadLatency() {
    return FromBlock([](const TLook& look) { return PlausibleLatency(look.Block.Latency); });
}

void TBridgedPlugin::UpdateInfo() {
    // Ask returns after the answer, so ReadTables sees what the other side has brought up to date.
    Ask(prUpdateInfo, 15);
    ReadTables();
}

void TBridgedPlugin::UpdateParamInfo(bool request) {
    // Without a request this only counts again what the block holds now.
    if (request) Ask(prUpdateInfo, 1);
    ParamCount = FromBlock([](const TLook& look) { return look.Tables.ParamCount(); });
}

String TBridgedPlugin::GetVersionText() {
    return FromBlock([](const TLook& look) { return GetFixedText(look.Block.Version); });
}

String TBridgedPlugin::GetCategoryText() {
    return FromBlock([](const TLook& look) { return GetFixedText(look.Block.CategoryText); });
}

int TBridgedPlugin::GetCategory() {
    return FromBlock([](const TLook& look) { return int(look.Block.Category); });
}

String TBridgedPlugin::GetExtraName(int index) {
    // Valid from 0 to 131. The index goes straight into an array in the shared block, where
    // TPluginTables doesn't check it.
    if (index < 0 || size_t(index) >= std::size(TPluginBlock().ExtraNames)) return {};
    return FromBlock([=](const TLook& look) { return GetFixedText(look.Block.ExtraNames[index]); });
}

bool TBridgedPlugin::IsSamePluginInfo(const TPluginCreateInfo& info) {
    if (info.Format != Info.Format) return false;
    // Formats with ids of their own are compared by file, regardless of case. For the others, a
    // folded id of 1 or 7 also needs the same class, and any other id matches by format alone.
    if (HasFormatOwnIds(info.Format))
        return LowerFileName(GetFixedText(info.FileName)) == LowerFileName(GetFixedText(Info.FileName));
    const int base = FoldFormatId(info.Format);
    return (base != 1 && base != 7) || info.ClassID == Info.ClassID;
}

// ---- Parameters and programs
String TBridgedPlugin::GetParamName(int index) {
    return FromBlock([=](const TLook& look) {
        const TParamEntry* param = look.Tables.Param(index);
        return param ? GetFixedText(param->Name) : String();
    });
}

String TBridgedPlugin::GetParamDisplay(int index) {
    return FromBlock([=](const TLook& look) {
        const TParamEntry* param = look.Tables.Param(index);
        return param ? GetFixedText(param->Display) : String();
    });
}

String TBridgedPlugin::GetParamLabel(int index) {
    return FromBlock([=](const TLook& look) {
        const TParamEntry* param = look.Tables.Param(index);
        return param ? GetFixedText(param->Label) : String();
    });
}

float TBridgedPlugin::GetParamValue(int index) {
    return FromBlock([=](const TLook& look) {
        const TParamEntry* param = look.Tables.Param(index);
        return param ? param->Value : 0.0f;
    });
}

// What the plug-in changes by itself meanwhile reaches the host afterwards, each parameter once.
void TBridgedPlugin::SetParamValue(int index, float value, bool notify) {
    {
        // Raised before the question, so that TellParamChanged collects what arrives meanwhile.
        // The lock is released before Ask, as TellParamChanged needs it while this call waits.
        const std::lock_guard lock(ParamLock);
        ++SetParamNesting;
    }
    Ask(prSetParam, index, FloatToMessage(value), notify);
    std::vector<int> changed;
    {
        const std::lock_guard lock(ParamLock);
        // Only the outermost call takes the list. With two calls under way, the first to finish
        // lowers the count from 2 to 1 and leaves the list to the other.
        if (--SetParamNesting == 0) changed.swap(ChangedParams);
    }
    // Outside the lock, since the host may set parameters in response. The value is read from the
    // block now, so a parameter that changed several times is reported with its current value.
    for (int param : changed) ParamChangedByPlugin(param, GetParamValue(param));
}

void TBridgedPlugin::TellParamChanged(int index, float value) {
    // The index comes from the other process; one outside the known parameters is dropped.
    if (index < 0 || index >= ParamCount) return;
    {
        const std::lock_guard lock(ParamLock);
        if (SetParamNesting > 0) {
            // Only the index is kept. If parameter 5 is reported three times during one call, it
            // is entered once, and SetParamValue reads its value later.
            if (std::ranges::find(ChangedParams, index) == ChangedParams.end()) ChangedParams.push_back(index);
            return;
        }
    }
    ParamChangedByPlugin(index, value);
}

int TBridgedPlugin::GetCurrentProgram() {
    return FromBlock([](const TLook& look) { return int(look.Block.CurrentProgram); });
}

String TBridgedPlugin::GetProgramName(int index) {
    return FromBlock([=](const TLook& look) {
        const TProgramEntry* program = look.Tables.Program(index);
        return program ? GetFixedText(program->Name) : String();
    });
}

void TBridgedPlugin::SetProgram(int index) {
    Ask(prSetProgram, index);
    IdleEditors(true);
}

void TBridgedPlugin::GetProgramNameIndexed(int index, String& name, bool notify) {
    TBridgeMessage message;
    message.Code = prProgramName;
    message.Kind = bkReply | bkWindow;
    message.Value1 = index;
    message.SetText(name);
    FBridge->Send(message);
    TBaseAudioPlugin::GetProgramNameIndexed(index, name, notify);
}

// ---- Questions
TBridgeMessage TBridgedPlugin::Ask(TPluginRequest code, int64_t value1, int64_t value2, int64_t value3) {
    TBridgeMessage message;
    message.Code = code;
    // An idle call doesn't wait for an answer, so a slow plug-in can't hold up the host with it.
    // The questions with bkReply alone don't go to the thread that owns the windows; all others
    // do, and a new request falls under default.
    switch (code) {  // who answers
        case prEditorIdle:
            message.Kind = bkWindow;
            break;
        case prSetActive:
        case prSetMode:
        case prUpdateInfo:
        case prReset:
        case prSetParam:
            message.Kind = bkReply;
            break;
        default:
            message.Kind = bkReply | bkWindow;
    }
    message.Value1 = value1;
    message.Value2 = value2;
    message.Value3 = value3;
    // A failed question returns an empty message, with Code and Value1 both 0. Callers that expect
    // 1 see it as a failure, but where 0 is a proper answer they have to look at Code.
    return FBridge->Send(message) ? message : TBridgeMessage();
}

int64_t TBridgedPlugin::SendCustomCall(int64_t code, int count, void* data) {
    const bool writes = code == ccWrite, reads = code == ccRead;
    // The count is in 32-bit values, so 3 means 12 bytes; a negative count means none.
    const size_t size = size_t(std::max(count, 0)) * 4;
    // Held to the end, because all calls use the same bsCustom: a second one would overwrite the
    // data before it is read back.
    const std::lock_guard lock(CustomLock);
    if (writes || reads) {
        if (!FBridge->Grow(bsCustom, size)) return 0;
        // Opened after Grow and closed before Ask, both of which may need the share without views.
        const TBridgeData::TView view(FBridge->Data(bsCustom));
        uint8_t* bytes = view.At<uint8_t>(0, size);
        if (!bytes) return 0;
        // MoveMem takes the source first: here from the caller to the share, below the other way.
        if (writes) MoveMem(data, bytes, size);
    }
    const int64_t answer = Ask(prCustomCall, code, count).Value1;
    if (reads) {
        const TBridgeData::TView view(FBridge->Data(bsCustom));
        const uint8_t* bytes = view.At<uint8_t>(0, size);
        // If the connection was lost, the share may still hold old bytes, so the caller's data
        // stays untouched.
        if (!bytes || !FBridge->IsConnected()) return 0;
        MoveMem(bytes, data, size);
    }
    return answer;
}

// ---- State
bool TBridgedPlugin::SaveStateTo(TStream& stream, TStateKind kind) {
    std::vector<uint8_t> state;
    bool complete = false;
    {
        // Covers the question and the copying, since bsState has room for one state and
        // LoadStateFrom writes there too.
        const std::lock_guard lock(StateLock);
        const TBridgeMessage answer = Ask(prSaveState, kind);
        // Opened only after the answer, because the other side may have made bsState larger to fit
        // the state.
        const TBridgeData::TView view(FBridge->Data(bsState));
        // A negative size means that saving failed. A size beyond the share gives null, which
        // counts as a failure too.
        const uint8_t* bytes = answer.Value1 >= 0 ? view.At<uint8_t>(0, size_t(answer.Value1)) : nullptr;
        // An empty message from a failed question has the size 0 and would pass for an empty
        // state; its Code tells them apart.
        complete = bytes && answer.Code == bcReply;
        if (complete) state.assign(bytes, bytes + answer.Value1);
    }
    // Writing and the message box wait until the lock and the view are released, as both can take
    // long.
    if (complete)
        stream.WriteBuffer(state.data(), state.size());
    else
        Host().ShowMessage(
            L"Error|There was an error getting the state of the plugin \"" + Name + L"\".\r\nThe state wasn't saved.",
            MB_ICONWARNING);
    return complete;
}

bool TBridgedPlugin::LoadStateFrom(TStream& stream, TStateKind kind) {
    const int64_t size = stream.Remaining();
    // An empty stream is refused without a message; the failures below show one.
    if (size <= 0) return false;
    std::vector<uint8_t> state;
    // A larger state leaves the vector empty and so ends at the message below, without an attempt
    // to allocate it.
    if (size <= INT32_MAX) {
        state.resize(size_t(size));
        stream.ReadBuffer(state.data(), state.size());
    }
    const std::lock_guard lock(StateLock);
    if (!state.empty() && FBridge->Grow(bsState, state.size())) {
        {
            // This scope ends before Ask, so that the other side can resize bsState while it
            // loads.
            const TBridgeData::TView view(FBridge->Data(bsState));
            std::ranges::copy(state, view.At<uint8_t>(0));
        }
        if (Ask(prLoadState, kind, size).Value1 == 1) {
            // A state can bring other buses, programs or latency with it, so the copies here are
            // renewed.
            ReadTables();
            return true;
        }
    }
    Host().ShowMessage(
        L"Error|There was an error setting the state of the plugin \"" + Name + L"\".\r\nThe state wasn't restored.",
        MB_ICONWARNING);
    return false;
}

void TBridgedPlugin::SaveRestoreState(TStream& stream, bool save) {
    if (save)
        SaveStateTo(stream, skProject);
    else
        LoadStateFrom(stream, skProject);
}

void TBridgedPlugin::StoreState() {
    Snapshot.Clear();
    // If saving fails, HasSnapshot becomes false and RestoreState does nothing, instead of loading
    // half a state.
    HasSnapshot = SaveStateTo(Snapshot, skProject);
}

void TBridgedPlugin::RestoreState() {
    if (!HasSnapshot) return;
    // Saving leaves the position at the end. Going back to the start also lets the same snapshot
    // be restored repeatedly.
    Snapshot.SetPosition(0);
    LoadStateFrom(Snapshot, skProject);
}

// ---- What the other process tells
void TBridgedPlugin::BridgeMessage(TBridgeShare, TBridgeMessage& message) {
    // Answers go back in the same message, so the values are copied before Value1 is overwritten.
    const int64_t value1 = message.Value1, value2 = message.Value2;
    switch (message.Code) {  // these don't need a loaded plug-in
        case pcShowMessage:
            message.Value1 = Host().ShowMessage(message.GetText(), int(value1));
            return;
        case pcSamplesToTicks:
        case pcTicksToSamples:
            message.Value1 = Host().SamplesToTicks(message.Code == pcSamplesToTicks, value1);
            return;
        case pcDebugText:
            Host().DebugText(message.GetText(), value1 != 0);
            return;
        case pcEditorSize:
            // The size isn't read here; BridgePosted does that when the posted value arrives.
            FBridge->Post(pcEditorSize, 0);
            return;
    }
    // Until Loaded is set, InitBridgedPlugin is still reading the tables itself, and after a
    // disconnection there is nothing to report on. Such messages are dropped.
    if (!Loaded) return;
    switch (message.Code) {
        case pcGetMenuItem: {
            TPluginMenuItem item;
            if (Host().GetMenuItem(int(value1), int(value2), item)) message.Value1 = item.Flags;
            message.SetText(item.Text);
            break;
        }
        case pcMenuItemChosen:
            Host().MenuItemChosen(int(value1), int(value2), 0);
            break;
        case pcChanged:
            PluginChanged(uint32_t(value1), int(value2));
            break;
        case pcParamChanged:
            TellParamChanged(int(value1), FloatFromMessage(value2));
            break;
        case pcCall1:
        case pcCall2:
        case pcCall3:
        case pcCall4:
            Host().BridgeCall(message.Code, value1, value2);
            break;
    }
}

// One message can carry several flags, and each is handled in turn. With 0x16, for programs,
// parameters and latency, the host gets one NotifyParamsChanged with 2, as programs take
// precedence over parameters, and then the new latency.
void TBridgedPlugin::PluginChanged(uint32_t what, int code) {
    if (what & ciEditorSize && HasEditor) FBridge->Post(pcEditorSize, code & 1);
    if (what & ciBuses) NotifyIOChanged();
    if (what & ciParamValues) NotifyParamsChanged(4, true);
    if (what & (ciPrograms | ciParams)) NotifyParamsChanged(what & ciPrograms ? 2 : 1, true);
    if (what & ciLatency) {
        // Stored before the notification, so that a host that asks at once gets the new value.
        Latency = ReadLatency();
        NotifyLatencyChanged();
    }
}

void TBridgedPlugin::BridgePosted(int, int64_t value) {
    // The new size has to be read before Notify, since the host may lay out its window in
    // response.
    if (EditorCount() > 0) Editors(0)->UpdateSize();
    Host().Notify(int(value));
}

void TBridgedPlugin::BridgeDisconnected(TDisconnectReason) {
    // Cleared first, so that the handler finds the plug-in unloaded and later notifications stop
    // at the test in BridgeMessage.
    Loaded = Busy = false;
    if (OnDisconnected) OnDisconnected(*this);
}
