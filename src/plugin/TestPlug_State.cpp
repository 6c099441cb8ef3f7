// Saving into and restoring from the host's project.
#include <algorithm>

#include "core/FileTools.h"
#include "core/WinTools.h"
#include "dsp/SoundProcs.h"
#include "formats/SmpLoader.h"
#include "formats/WAVFiles.h"
#include "plugin/TestPlug.h"

TPlugState TTestPlug::CollectSettings() {
    TPlugState state;
    std::copy(std::begin(Params), std::end(Params), state.Params.begin());
    state.View = Window->View();
    for (int i = 0; i < 4; ++i) state.Curves[size_t(i)] = CurveRecord(i < 3 ? Window->AmpEnvelopes().Map(i) : EQMap);
    state.Flags = Flags;
    state.LatencyFrames = LatencyFrames;
    for (size_t i = 0; i < state.Knobs.size(); ++i) state.Knobs[i] = Window->KnobValue(StoredKnob(i));
    return state;
}

// An empty one is embedded: a reference to no file, or to one without frames, would leave the impulse that is there
// when the project is opened. So is one from a temporary file, as dragged out of a ZIP folder: that is soon gone.
bool TTestPlug::IsReferred(const TPlugFlags& flags, const TWAVSample& impulse, const TSampleOrigin& origin) {
    return flags.NoEmbed && !impulse.IsEmpty() && origin.IsInLastingFile();
}

void TTestPlug::PutImpulse(TPlugState& state, TWAVSample& impulse, const TSampleOrigin& origin) {
    const bool standsIn = origin.StandsIn();
    state.ByReference = standsIn || IsReferred(state.Flags, impulse, origin);
    state.FileName = standsIn ? origin.MissingFile : Link.ConvertText(pmFileToStore, impulse.FileName);
    state.Impulse.clear();
    if (state.ByReference) return;
    TMemoryStream image;
    image.Reserve(size_t(impulse.DataSize()) + (1 << 20));  // while it grows, there would be two of it
    SaveWAVToStream(impulse, image, 0, impulse.Length - 1, 0, wmStored);
    state.Impulse = image.TakeContents();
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
        // Older versions saved values that no loader takes, and one flipped bit makes any other absurdly loud. Impulses
        // that were never scaled, such as sweeps that somebody has deconvolved, reach some millions.
        constexpr float loudest = 1e9f;
        if (sample->Format == sfFloat32)
            SilenceBeyond(sample->FloatPtr(), int64_t(sample->Length) * sample->Channels, loudest);
        return parsed;
    });
    if (result != lrOk && result != lrNoFrames) {  // it may be empty
        const String fault = result == lrNoMemory ? L"can't be loaded" : L"is damaged";
        failure = LoadFailure(result, L"The impulse in this project " + fault + L". All else was restored.");
        return nullptr;
    }
    sample->FileName = fileName;
    return sample;
}

// Of the impulse after a project has been opened: the project's, or the old one where that can't be had.
TSampleOrigin TTestPlug::OriginAfter(const TOpened& project, const TWAVSample& old, const TSampleOrigin& origin) {
    const TPlugState& state = project.State;
    if (project.Impulse.Sample) return {.Modified = !state.ByReference, .File = project.Impulse.File};
    return origin.InPlaceOf(state.ByReference ? state.FileName : String(), old.IsEmpty());
}

TTestPlug::TOpened TTestPlug::ReadState(TStream& stream) {
    TOpened project{ReadPlugState(stream), {}};
    const TPlugState& state = project.State;
    const bool hasImpulse = state.ByReference ? !state.FileName.empty() : !state.Impulse.empty();
    const String fileName =
        state.ByReference && hasImpulse ? Link.ConvertText(pmFileToOpen, state.FileName) : state.FileName;
    if (state.ByReference) project.Impulse.File = TFileMark(fileName);
    if (hasImpulse) project.Impulse.Sample = LoadStoredImpulse(state, fileName, Impulse, project.Failure);
    if (state.IsCutShort)
        project.Failure += (project.Failure.empty() ? L"" : L"\r\r") +
                           String(L"Some settings of this project are of an unknown kind and were left out.");
    return project;
}

void TTestPlug::ApplyState(const TOpened& project) {
    const TPlugState& state = project.State;
    const std::unique_ptr<TWAVSample>& loaded = project.Impulse.Sample;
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
        TSampleOrigin origin = OriginAfter(project, Impulse, Window->Origin());
        if (loaded) origin.Replaced = ReplacedBy(state, *loaded);
        Window->SetOrigin(std::move(origin));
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
    {
        const std::lock_guard lock(HandoverLock);
        std::copy(state.Params.begin(), state.Params.end(), Params);
        std::ranges::fill(AutomatedTurn, 0);
        if (Waiting.get() == &project) Waiting.reset();  // from here on the host gets what is there
    }
    {
        BeginLevels();
        const TFlagScope settingUp(SettingUp);
        ApplyAllParams();
    }
    ImpulseKnobChanged();
    SetLatency(state.LatencyFrames);
    Link.Call(pmKeyboardInput, 0, Flags.KeyboardInput);
    FinishImpulse();
    if (!project.Failure.empty()) ShowError(project.Failure);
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

TPlugState TTestPlug::CollectState() {
    const TTrialsHidden hidden(*this);
    return WithImpulse(CollectSettings(), Impulse, Window->Origin());
}

void TTestPlug::PersistState(IStream* stream, int32_t save) {
    const TCallScope scope;
    try {
        TIStreamToStream wrapper(stream);
        save ? WritePlugState(wrapper, StateForHost()) : OpenProject(wrapper);
    } catch (const Exception& error) {
        ShowError((save ? L"The settings couldn't be saved. " : L"The settings couldn't be restored. ") +
                  error.Message());
    }
}
