// The plug-in's state: in the host's project, and as a snapshot in memory.
#include "hosting/vst3/ChunkStream.h"
#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

// Stands ahead of the chunks. RestoreStateFrom turns down any higher number, so a state saved
// under a raised version can't be read by builds that still have the lower one.
constexpr int32_t StateVersion = 1;
// These numbers are stored in projects: changing one would make older states lose that part.
enum TStateChunk : int32_t { OptionsChunk = 1, ControllerChunk = 2, ComponentChunk = 3 };
constexpr int KeptOption = 2, StoredOption = 5;

// One message for all that goes wrong in one go; the trace gets everything.
void TVST3Plugin::ShowStateError(const wchar_t* action, const wchar_t* result, uint32_t fault, bool& wasTold) {
    const String text =
        L"There was an error " + String(action) + L" the state of the VST3 plugin \"" + Name + L"\".\r\nThe " + result;
    // Whoever restores several parts passes the same wasTold to each, so two failures give one
    // message but two entries in the trace.
    if (!wasTold) Host().ShowMessage(L"Error|" + text, MB_ICONWARNING);
    wasTold = true;
    Log(text, 0);
    if (fault) Log(L"  Exception message: " + PluginFaultText(fault), 0);
}

// A fault is reported, a plain refusal isn't. Both give false, and the caller then drops whatever
// was written to the stream.
template <class TPart>
bool TVST3Plugin::GetPartState(TPart& part, TVST3BStream& state) {
    TResult result = ResultFalse;
    const uint32_t fault = CallPlugin([&] { result = part.getState(&state); });
    bool wasTold = false;
    if (fault) ShowStateError(L"getting", L"state wasn't saved.", fault, wasTold);
    return !fault && result == ResultOk;
}

// The controller follows the component.
bool TVST3Plugin::SetComponentState(TVST3BStream& state, bool& wasTold) {
    // Changes queued for the former state would otherwise be applied on top of this one.
    ForgetChanges();
    state.Rewind();
    uint32_t fault = CallPlugin([&] { Component->setState(&state); });
    if (!fault && Controller && !SingleComponent) {
        // setState has moved the position, and the controller has to read the same data from the
        // start.
        state.Rewind();
        fault = CallPlugin([&] { Controller->setComponentState(&state); });
    }
    if (fault) ShowStateError(L"setting", L"component state wasn't restored.", fault, wasTold);
    return !fault;
}

bool TVST3Plugin::SetControllerState(TVST3BStream& state, bool& wasTold) {
    state.Rewind();
    const uint32_t fault = CallPlugin([&] { Controller->setState(&state); });
    if (fault) ShowStateError(L"setting", L"controller state wasn't restored.", fault, wasTold);
    return !fault;
}

// ---- In a project
void TVST3Plugin::SaveRestoreState(TStream& stream, bool save) {
    if (!Component) return;
    if (save)
        SaveState(stream);
    else
        RestoreStateFrom(stream);
}

void TVST3Plugin::SaveState(TStream& stream) {
    // Values that still wait in the queues would be missing from the saved state.
    DeliverChanges();
    TChunkStream chunks(stream);
    stream.WriteValue(StateVersion);
    const uint8_t options[64] = {uint8_t(GetOption(KeptOption))};
    chunks.WriteChunk(OptionsChunk, sizeof options, options);
    const auto save = [&](TStateChunk id, auto& part) {
        const auto state = NewHostObject<TVST3BStream>();
        // A part that fails is left out and the other one is still saved.
        if (GetPartState(part, *state)) chunks.WriteChunk(id, state->Data.GetSize(), state->Data.Memory());
    };
    save(ComponentChunk, *Component.Get());
    if (Controller) save(ControllerChunk, *Controller.Get());
}

// Nothing that is incomplete reaches the plug-in.
void TVST3Plugin::RestoreStateFrom(TStream& stream) {
    int32_t version = 0;
    // A stream that is too short or too new leaves the plug-in as it was.
    if (stream.Read(&version, sizeof version) != sizeof version || version > StateVersion) return;
    TChunkStream chunks(stream);
    TChunkInfo info;
    uint8_t options[64];
    bool hasOptions = false, isDamaged = false, wasTold = false;
    THostRef<TVST3BStream> component, controller;
    // The parts are only gathered here and set after the loop. Chunks with an unknown id are
    // skipped.
    while (!isDamaged && stream.Remaining() > 0) {
        isDamaged = !chunks.ReadChunkHeader(info);
        if (isDamaged) break;
        if (info.Chunk.Id == OptionsChunk) {
            chunks.ReadChunkData(sizeof options, options, info, true);
            hasOptions = true;
        } else if (info.Chunk.Id == ComponentChunk || info.Chunk.Id == ControllerChunk) {
            auto state = NewHostObject<TVST3BStream>();
            state->Data.SetSize(info.Chunk.Size);
            chunks.ReadChunkData(info.Chunk.Size, state->Data.Memory(), info, false);
            (info.Chunk.Id == ComponentChunk ? component : controller) = std::move(state);
        }
        chunks.SkipChunk(info);
    }
    if (isDamaged)
        ShowStateError(L"setting",
                       component ? L"controller state wasn't restored." : L"component state wasn't restored.", 0,
                       wasTold);
    if (hasOptions) SetOption(KeptOption, options[0] & 1);
    // The order matters: the component's state also sets up the controller, whose own state then
    // goes on top. Parts read before the damage are still used.
    if (component) SetComponentState(*component, wasTold);
    if (controller && Controller) SetControllerState(*controller, wasTold);
}

// ---- In memory
void TVST3Plugin::StoreState() {
    if (!Component) return;
    DeliverChanges();
    const auto store = [&](THostRef<TVST3BStream>& snapshot, auto& part) {
        snapshot = NewHostObject<TVST3BStream>();
        // No snapshot is better than half of one, as RestoreState uses whatever is there.
        if (!GetPartState(part, *snapshot)) snapshot.reset();
        return bool(snapshot);
    };
    bool isStored = store(StoredComponent, *Component.Get());
    if (isStored && Controller)
        isStored = store(StoredController, *Controller.Get());
    else
        StoredController.reset();
    SetOption(StoredOption, isStored);
}

void TVST3Plugin::RestoreState() {
    if (!Component) return;
    bool wasTold = false;
    // The snapshots stay and can be restored again, since setting a state rewinds it first.
    if (StoredComponent) SetComponentState(*StoredComponent, wasTold);
    // A controller may succeed without writing anything, and such an empty state isn't passed on.
    if (StoredController && StoredController->Data.GetSize() && Controller)
        SetControllerState(*StoredController, wasTold);
}
