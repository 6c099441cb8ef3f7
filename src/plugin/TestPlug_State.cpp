// Saving into and restoring from the host's project.
#include <algorithm>
#include <cmath>

#include "core/FileTools.h"
#include "core/WinTools.h"
#include "dsp/SoundProcs.h"
#include "formats/SmpLoader.h"
#include "formats/WAVFiles.h"
#include "plugin/TestPlug.h"

// An empty impulse, too: a reference to no file, or to one without frames, would leave the impulse that is there when
// the project is opened.
bool TTestPlug::NeedsEmbedding() const {
    const TSampleOrigin& origin = Window->Origin();
    return !origin.StandsIn() && (Impulse.IsEmpty() || !origin.IsInFile());
}

TPlugState TTestPlug::CollectState() {
    TPlugState state;
    std::copy(std::begin(Params), std::end(Params), state.Params.begin());
    const TSampleOrigin& origin = Window->Origin();
    state.ByReference = origin.StandsIn() || (Flags.NoEmbed && !NeedsEmbedding());
    state.FileName = origin.StandsIn() ? origin.MissingFile : Link.ConvertText(pmFileToStore, Impulse.FileName);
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

// Of the impulse after a project has been opened. Loaded: the project's; else the old one stays.
static TSampleOrigin OriginAfter(const TPlugState& state, bool isLoaded, const TFileMark& file,
                                 const TSampleOrigin& old) {
    if (isLoaded) return {.Modified = !state.ByReference, .File = file};
    const bool isOwn = old.Modified && old.IsOwn;
    // What the user has made is worth more than the name of a file that nobody finds.
    if (isOwn || !state.ByReference || state.FileName.empty())
        return {.Modified = old.Modified, .IsOwn = isOwn, .File = old.File};
    return {.File = old.File, .MissingFile = state.FileName};
}

void TTestPlug::ApplyState(TPlugState& state) {
    const bool hasImpulse = state.ByReference ? !state.FileName.empty() : !state.Impulse.empty();
    const String fileName =
        state.ByReference && hasImpulse ? Link.ConvertText(pmFileToOpen, state.FileName) : state.FileName;
    const TFileMark file = state.ByReference ? TFileMark(fileName) : TFileMark();
    String failure;
    std::unique_ptr<TWAVSample> loaded = hasImpulse ? LoadStoredImpulse(state, fileName, Impulse, failure) : nullptr;

    // From here on nothing but the lack of a few bytes of memory can fail.
    Window->EndWork();
    FinishImpulse();
    StopPreview();
    try {
        Window->SaveReplaced(L"set state");
    } catch (const Exception&) {  // there is no room for it
        Window->ClearUndo();
    }
    {
        const TFlagScope loading(Loading);
        const TEditScope edit(*Window, efAll);
        std::copy(state.Params.begin(), state.Params.end(), Params);
        Window->SetOrigin(OriginAfter(state, loaded != nullptr, file, Window->Origin()));
        if (loaded) Impulse.Assign(std::move(*loaded), spReplacement);
        Window->SetSample(&Impulse);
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
    Window->EqualizerReplaced();
    Link.Call(pmKeyboardInput, 0, Flags.KeyboardInput);
    {
        BeginLevels();
        const TFlagScope settingUp(SettingUp);
        ApplyAllParams();
    }
    ImpulseKnobChanged();
    SetLatency(state.LatencyFrames);
    FinishImpulse();
    if (state.IsCutShort)
        failure += (failure.empty() ? L"" : L"\r\r") +
                   String(L"Some settings of this project are of an unknown kind and were left out.");
    if (!failure.empty()) ShowError(failure);
}

// The project gets what the user has accepted. What sounds stays as it is.
class TTestPlug::TTrialsHidden {
public:
    explicit TTrialsHidden(TTestPlug& plug) : Plug(plug) { Show(false); }
    TTrialsHidden(const TTrialsHidden&) = delete;
    TTrialsHidden& operator=(const TTrialsHidden&) = delete;
    ~TTrialsHidden() {
        try {
            Show(true);
        } catch (const std::exception&) {  // no memory: the dialog's next change shows it again
        }
    }

private:
    void Show(bool value) {
        const TFlagScope loading(Plug.Loading);
        Plug.Window->ShowTrials(value);
    }
    TTestPlug& Plug;
};

void TTestPlug::PersistState(IStream* stream, int32_t save) {
    const TCallScope scope;
    try {
        TIStreamToStream wrapper(stream);
        if (save) {
            const TTrialsHidden hidden(*this);
            WritePlugState(wrapper, CollectState());
        } else {
            TPlugState state = ReadPlugState(wrapper);
            ApplyState(state);
        }
    } catch (const Exception& error) {
        ShowError((save ? L"The settings couldn't be saved. " : L"The settings couldn't be restored. ") +
                  error.Message());
    }
}
