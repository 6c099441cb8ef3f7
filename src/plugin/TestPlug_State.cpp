// Saving into and restoring from the host's project.
#include <algorithm>

#include "core/FileTools.h"
#include "core/WinTools.h"
#include "formats/SmpLoader.h"
#include "formats/WAVFiles.h"
#include "plugin/TestPlug.h"

bool TTestPlug::NeedsEmbedding() const {
    if (!MissingFile.empty()) return false;
    if (Window->IsModified() && !(Impulse.IsEmpty() && Impulse.FileName.empty())) return true;
    return !Impulse.FileName.empty() && !FileExistsQuiet(Impulse.FileName);
}

TPlugState TTestPlug::CollectState() {
    TPlugState state;
    std::copy(std::begin(Params), std::end(Params), state.Params.begin());
    state.ByReference = !MissingFile.empty() || (Flags.NoEmbed && !NeedsEmbedding());
    state.FileName = !MissingFile.empty() ? MissingFile : Link.ConvertText(pmFileToStore, Impulse.FileName);
    const auto bytesOf = [](const TMemoryStream& stream) {
        return std::vector<uint8_t>(stream.Contents().begin(), stream.Contents().end());
    };
    if (!state.ByReference) {
        TMemoryStream image;
        SaveWAVToStream(Impulse, image, 0, Impulse.Length - 1, 0, wmStored);
        state.Impulse = bytesOf(image);
    }
    state.View = Window->View();
    for (int i = 0; i < 4; ++i) {
        TMemoryStream curve;
        TMMap& map = i < 3 ? Window->AmpEnvelopes().Map(i) : EQMap;
        map.StreamData(curve, true);
        state.Curves[size_t(i)] = bytesOf(curve);
    }
    state.Flags = Flags;
    state.LatencyFrames = LatencyFrames;
    for (size_t i = 0; i < state.Knobs.size(); ++i) state.Knobs[i] = Window->KnobValue(StoredKnob(i));
    return state;
}

// The impulse of a block, loaded beside the one in use. Null: its file isn't to be had.
static std::unique_ptr<TWAVSample> LoadStoredImpulse(const TPlugState& state, const String& fileName,
                                                     const TWAVSample& old) {
    if (state.ByReference) return LoadReplacement(old, fileName);
    auto sample = std::make_unique<TWAVSample>();
    sample->Assign(old, spViewFlags);
    const TLoadResult result = LoadWAVFromMemory(*sample, state.Impulse);
    if (result != lrOk && result != lrNoFrames) throw Exception(L"The stored impulse is damaged.");  // it may be empty
    sample->FileName = fileName;
    return sample;
}

void TTestPlug::ApplyState(TPlugState& state) {
    const bool hasImpulse = state.ByReference ? !state.FileName.empty() : !state.Impulse.empty();
    const String fileName =
        state.ByReference && hasImpulse ? Link.ConvertText(pmFileToOpen, state.FileName) : state.FileName;
    std::unique_ptr<TWAVSample> loaded = hasImpulse ? LoadStoredImpulse(state, fileName, Impulse) : nullptr;

    // From here on nothing but the lack of a few bytes of memory can fail.
    StopRecording();
    FinishImpulse();
    StartPreview(false, false, true);
    {
        const TFlagScope loading(Loading);
        const TEditScope edit(*Window, efAll);
        std::copy(state.Params.begin(), state.Params.end(), Params);
        if (loaded) Impulse.Assign(std::move(*loaded), spReplacement);
        Window->SetSample(&Impulse);
        Window->SetModified(loaded && !state.ByReference);
        MissingFile = hasImpulse && !loaded ? state.FileName : String();
        for (int i = 0; i < 4; ++i) {
            const std::vector<uint8_t>& bytes = state.Curves[size_t(i)];
            if (bytes.empty()) continue;
            TMemoryStream curve(bytes);
            TMMap& map = i < 3 ? Window->AmpEnvelopes().Map(i) : EQMap;
            map.StreamData(curve, false);
        }
        Flags = state.Flags;
        ShowFlags();
        for (size_t i = 0; i < state.Knobs.size(); ++i) Window->SetKnob(StoredKnob(i), state.Knobs[i], false);
        Window->SetView(state.View);
    }
    Window->ClearUndo();
    Link.Call(pmKeyboardInput, 0, Flags.KeyboardInput);
    {
        const TFlagScope waits(LevelWaits);
        ApplyAllParams();
    }
    ImpulseKnobChanged();
    SetLatency(state.LatencyFrames);
    if (!MissingFile.empty()) ShowError(L"The impulse file \"" + fileName + L"\" can't be loaded.");
    if (state.IsCutShort) ShowError(L"Some settings of this project are of an unknown kind and were left out.");
}

void TTestPlug::PersistState(IStream* stream, int32_t save) {
    try {
        TIStreamToStream wrapper(stream);
        if (save) {
            WritePlugState(wrapper, CollectState());
        } else {
            TPlugState state = ReadPlugState(wrapper);
            ApplyState(state);
            FinishImpulse();
        }
    } catch (const Exception& error) {
        ShowError((save ? L"The settings couldn't be saved. " : L"The settings couldn't be restored. ") +
                  error.Message());
    }
}
