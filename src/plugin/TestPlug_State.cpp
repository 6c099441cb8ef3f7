// Saving into and restoring from the host's project.
#include <algorithm>
#include <cmath>

#include "core/FileTools.h"
#include "core/WinTools.h"
#include "dsp/SoundProcs.h"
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

// The impulse of a block, loaded beside the one in use. Null, and the user is to hear why: it isn't to be had.
static std::unique_ptr<TWAVSample> LoadStoredImpulse(const TPlugState& state, const String& fileName,
                                                     const TWAVSample& old, String& failure) {
    TLoadResult result;
    if (state.ByReference) {
        std::unique_ptr<TWAVSample> sample = LoadReplacement(old, fileName, &result);
        if (!sample) failure = LoadFailure(result, L"The impulse file \"" + fileName + L"\" can't be loaded.");
        return sample;
    }
    auto sample = std::make_unique<TWAVSample>();
    sample->Assign(old, spViewFlags);
    result = RunLoader(*sample, [&] {
        const TLoadResult parsed = TParseWAV(*sample).ParseMemory(state.Impulse);
        // Older versions saved values that no loader takes.
        if (sample->Format == sfFloat32)
            SilenceBeyond(sample->FloatPtr(), int64_t(sample->Length) * sample->Channels, INFINITY);
        return parsed;
    });
    if (result != lrOk && result != lrNoFrames) {  // it may be empty
        failure = LoadFailure(result, L"The impulse in this project is damaged. All else was restored.");
        return nullptr;
    }
    sample->FileName = fileName;
    return sample;
}

void TTestPlug::ApplyState(TPlugState& state) {
    const bool hasImpulse = state.ByReference ? !state.FileName.empty() : !state.Impulse.empty();
    const String fileName =
        state.ByReference && hasImpulse ? Link.ConvertText(pmFileToOpen, state.FileName) : state.FileName;
    String failure;
    std::unique_ptr<TWAVSample> loaded = hasImpulse ? LoadStoredImpulse(state, fileName, Impulse, failure) : nullptr;

    // From here on nothing but the lack of a few bytes of memory can fail.
    StopRecording();
    FinishImpulse();
    StartPreview(false, false, true);
    {
        const TFlagScope loading(Loading);
        const bool wasModified = Window->IsModified();
        const TEditScope edit(*Window, efAll);
        std::copy(state.Params.begin(), state.Params.end(), Params);
        if (loaded) Impulse.Assign(std::move(*loaded), spReplacement);
        Window->SetSample(&Impulse);
        Window->SetModified(!state.ByReference && (loaded || wasModified));
        MissingFile = state.ByReference && !loaded ? state.FileName : String();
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
    if (!failure.empty()) ShowError(failure);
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
