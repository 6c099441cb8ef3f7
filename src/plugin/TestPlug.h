#pragma once
// The convolution reverb as the host holds it.
//
// RenderEffect runs on the host's audio thread (TestPlug_Render.cpp) and the preparation of the impulse on a thread of
// its own (TestPlug_Impulse.cpp); everything else belongs to the host's UI thread. The other sources: recording an
// impulse, playing it by itself, the settings that belong to its sound, what a project keeps, and what the host opens
// and saves in the midst of our work.
//
// Locks, in the only order in which they are nested: the host's processing lock, the engine's own. The audio thread
// waits for both, so what takes long is made before and only exchanged inside. The edited sample and its envelopes need
// none: sound is made from a snapshot.
//
// What the user changes is heard as soon as it is prepared. What the host changes is in the engine when its call
// returns: it may render at once, and faster than real time.
#include <atomic>
#include <memory>
#include <mutex>

#include "engine/DSP_Convolver.h"
#include "plugin/ImpulseBuilder.h"
#include "plugin/InputRecorder.h"
#include "plugin/PlugState.h"
#include "plugin/PreviewPlayer.h"
#include "plugin/Reverb.h"
#include "plugin/ZP_VeskPlug.h"

class TFlagScope {  // sets a flag for a while
public:
    explicit TFlagScope(bool& flag) : Flag(flag) { Flag = true; }
    TFlagScope(const TFlagScope&) = delete;
    TFlagScope& operator=(const TFlagScope&) = delete;
    ~TFlagScope() { Flag = false; }

private:
    bool& Flag;
};

class TTestPlug final : public TVeskZumblyPlug, private IReverb, private IPreview {
public:
    TTestPlug(int64_t tag, TZumblyPlugHost* host, TMakePlugWindow makeWindow);

    // ---- The host's operations
    void ReleasePlug() override;
    intptr_t HandleHostMessage(int32_t id, intptr_t index, intptr_t value) override;
    void PersistState(IStream* stream, int32_t save) override;
    void QueryName(int32_t section, int32_t index, int32_t value, char* name) override;
    intptr_t ReceiveEvent(int32_t id, int32_t value) override;
    int32_t HandleParam(int32_t index, int32_t value, int32_t recFlags) override;
    void RenderEffect(const float* source, float* dest, int32_t length) override;

private:
    // ---- What the window sees
    THostLink& GetHost() override { return Link; }
    IPreview& GetPreview() override { return *this; }
    TReverbStatus GetStatus() override;
    TWAVSample& GetImpulse() override { return Impulse; }
    std::shared_ptr<const TWAVSample> CopyImpulse() override { return EditDepth > 0 ? nullptr : TakeSnapshot(); }
    void BeginImpulseEdit() override;
    void EndImpulseEdit(uint16_t flags) override;
    std::shared_ptr<const TOwnerSettings> GetSettings() override;
    void SetSettings(const TOwnerSettings& settings) override;
    void SetForImpulse(bool normalize, std::initializer_list<TKnobSetting> knobs) override;
    TMMap& GetEQMap() override { return EQMap; }
    void EqualizerChanged() override;
    void KnobMoved(TKnob knob) override;
    void ButtonClicked(TPlugButton button) override;
    void StopRecording() override;
    int GetLatency() const override { return LatencyFrames; }
    void SetLatency(int frames) override;
    double GetSampleRate() const override { return AudioRenderer.SampleRate; }
    String GetImpulseFolder() const override { return ImpulseFolder; }
    void HandleNews(TPlugNews news) override;

    void SetScrubSpeed(double speed) override;
    void ResumeSpeed() override;
    void BeginScrub(double speed) override;
    void EndScrub() override;
    void MovePosition(double frames, bool relative) override;
    void SetLooping(bool on) override { Looping = on; }
    void PlayOnce(std::unique_ptr<TWAVSample> sample) override;

    ~TTestPlug();
    intptr_t HandleMessage(int32_t id, intptr_t index, intptr_t value);
    intptr_t HandleCommand(int command, int value);
    void ShowError(const String& text) { Link.ShowWarning(L"Error", text); }
    void ShowErrorLater(const String& text);  // any thread, in the midst of anything
    void ShowFlags();
    void ImpulseKnobChanged();
    void SetSampleRate(int rate);
    void TellLatency();
    void ApplyAllParams();

    struct TOpened {  // by the host, and read already: a project, or a file alone
        TPlugState State;
        TLoadedSample Impulse;
        bool IsFile = false;
        String Failure{};  // for the user to hear
    };
    TPlugState CollectSettings();  // all but the impulse
    // Whether the project refers to the impulse's file instead of holding it.
    static bool IsReferred(const TPlugFlags& flags, const TWAVSample& impulse, const TSampleOrigin& origin);
    void PutImpulse(TPlugState& state, TWAVSample& impulse, const TSampleOrigin& origin);
    TPlugState CollectState();  // outside edits
    TOpened ReadState(TStream& stream);
    static TSampleOrigin OriginAfter(const TOpened& project, const TWAVSample& old, const TSampleOrigin& origin);
    void ApplyState(const TOpened& project);
    class TTrialsHidden;

    // ---- What the host opens and saves at any moment (TestPlug_Meanwhile.cpp)
    struct TBeforeEdit {
        TPlugState Settings;
        TWAVSample Impulse;  // without frames
        std::shared_ptr<const TWAVSample> Sound;
        TSampleOrigin Origin;
    };
    const TSampleOrigin& OriginForHost() const { return BeforeEdit ? BeforeEdit->Origin : Window->Origin(); }
    TPlugState StateForHost();
    TPlugState WithImpulse(TPlugState state, TWAVSample& impulse, TSampleOrigin origin);
    String ReferencedFile();
    void OpenProject(TStream& stream);
    void OpenFile(const String& fileName);
    void SetWaiting(std::shared_ptr<TOpened> opened, uint32_t turn);
    void ApplyWaiting();
    bool HandleWaitingParam(int32_t index, int32_t& value, int32_t flags);  // False: no project waits

    int32_t TurnParam(int32_t index, int32_t value, int32_t flags);
    int SettingValue(size_t setting) const;
    bool IsAutomatedSince(size_t setting, uint32_t turn) const;
    void PutSettings(TPlugState& state, const TOwnerSettings& settings) const;
    std::shared_ptr<const TOwnerSettings> ReplacedBy(const TPlugState& state, const TWAVSample& impulse);
    void EndSettings();  // another impulse takes the place of one that had some of its own
    void BeginLevels();
    void LevelsChanged();
    void SendLevel();
    void TakeLevels();

    void RequestImpulseUpdate();
    std::shared_ptr<const TWAVSample> TakeSnapshot();
    std::unique_ptr<const TImpulseSettings> CollectImpulseSettings();
    void RebuildImpulse(const TImpulseSettings& settings);
    void FinishImpulse();  // returns when the engine has what the settings ask for
    void RenderWet(const float* source, float* dest, int length, bool silent);
    void FadeWet(const float* source, float* dest, int length, bool silent);  // until the engine is silent
    void LeaveOutEngine();
    void RenderDry(const float* source, float* dest, int length, bool silent);
    void Rest();  // nothing is heard: the levels of the next sound count at once
    void SetRecording(bool on);
    void FlushRecording();  // takes over what the audio thread has collected
    void ProcessRecordedImpulse();
    void ShowRecorded();
    std::unique_ptr<TPreviewSource> MakePreviewSource();
    void SetPlaying(bool on);  // off: pauses
    void UpdatePreview();
    void StopPreview();
    void DeliverRecording(const TInputRecorder::TBuffer& recorded);

    std::unique_ptr<IPlugWindow> Window;
    String ImpulseFolder;
    TWAVSample Impulse;  // what the user edits
    TMMap EQMap;

    // ---- Parameters
    int Params[NumParams] = {};
    std::atomic<float> WetGain = 0;
    struct {
        float Dry = 1;
        TStereoMatrix Input, Wet;
    } Levels;                                            // of the knobs; changed inside the host's lock
    float DryTarget = 1, DryCurrent = 1, DryStep = 0;    // the audio thread's; small changes take as long as large ones
    bool DryRests = true;                                // until sound comes in, which begins at the target
    TStereoRamp InputMatrix, WetMatrix;                  // the same
    std::atomic<uint32_t> LevelTurn = 0, HeardTurn = 0;  // of the knobs, and of the impulse that is heard
    bool SettingUp = false;                              // knobs move by themselves
    std::atomic<uint32_t> SettingsTurn = 0, AutomatedTurn[NumParams] = {};  // when the host has moved a parameter
    int PreDelayFrames = 0;
    float SelfConvAmount = 0, ImpulseStretch = 1, EQMix = 1;
    TPlugFlags Flags;
    int LatencyFrames = 0;
    double LatencyMs = 0;      // the same: it lasts as long at another rate
    bool IsRateKnown = false;  // until the host tells it, what a project keeps in frames belongs to the rate to come
    std::string ReferenceReplyText;  // stays alive for the host

    // ---- Sound
    TConvolver Engine;
    std::atomic<int> BypassLength = 0;
    int BypassCountdown = 0, KnownBypassLength = 0;  // the audio thread's
    bool Resting = true;                             // the engine is left out
    std::vector<float> Work;                         // one block of stereo frames
    std::atomic<bool> TriggerImpulse = false;

    // ---- Impulse preparation: 0 idle, 1 building, 2 building and wanted once more
    class TUpdateImpulseThread;
    std::atomic<int> UpdateRequests = 0;
    std::atomic<bool> Releasing = false;
    std::unique_ptr<TThread> UpdateThread;
    TKnownImpulse KnownImpulse;                  // that thread's
    std::shared_ptr<const TWAVSample> Snapshot;  // of the impulse's audio, until that changes
    int EditDepth = 0;
    std::unique_ptr<const TBeforeEdit> BeforeEdit;
    std::shared_ptr<TOpened> Waiting;  // until it is in place; its parameters are any thread's, below HandoverLock
    // The host's openings, in the order in which they begin; and the latest that has been read to its end.
    uint32_t OpenTurn = 0, LatestOpened = 0;
    uint16_t EditedParts = 0;
    bool ImpulseWanted = false;  // within an edit: by knobs that it moves
    std::mutex HandoverLock;     // for the two below, the level of the engine and what waits; never held for long
    std::unique_ptr<const TImpulseSettings> NewSettings;
    String LaterError;

    // ---- Recording
    static constexpr int RecordLimitMs = 20000;
    std::atomic<bool> Recording = false;
    bool Loading = false;
    TInputRecorder Recorder;
    TInputRecorder::TBuffer SpareBuffer;
    bool WindowRecording = false;  // what the window shows
    int InsertPos = -1;
    bool RecordingFlushed = false;

    // ---- Preview
    TCutOff CutOff;  // of both kinds of preview
    TPreviewPlayer Preview{CutOff};
    bool Playing = false, Looping = false, Scrubbing = false;
    int ScrubMode = 0, ScrubRequests = 0;
    TResampler OneShotResampler;
    std::unique_ptr<TWAVSample> OneShotSample;
    std::atomic<bool> OneShotEnded = false;
};
