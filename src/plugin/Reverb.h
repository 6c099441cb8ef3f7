#pragma once
// The reverb as its window sees it: what the user edits, what his hand does, and how things stand.
//
// The window keeps the knobs and buttons and reports every move; what a move means is the reverb's business. Everything
// runs on the UI thread.
#include <initializer_list>

#include "plugin/HostLink.h"
#include "plugin/PlugWindow.h"

// Ends the comment of an impulse that was made here, perhaps with levels of its own.
constexpr wchar_t MadeHere[] = L" in Halvorin.";
constexpr wchar_t FromEqualizer[] = L"Made from the equalizer";  // begins it

// How things stand. Asked for once per animation frame.
struct TReverbStatus {
    double PreviewPosition = -1;  // in frames of the impulse; -1 without one
    double PreviewSpeed = 0;      // as heard, with its smoothing
    float PreviewLevel = 0;       // the loudest since it was last asked for
    bool PreviewMoving = false;   // played or scrubbed: the speed that is aimed at isn't 0
    bool PreviewBegun = false;    // moving, or halted behind the beginning
    bool PreviewStopped = true;   // nothing is heard of it any more
    bool Recording = false;
    bool PreparingImpulse = false;
};

// Plays the impulse itself. The play and stop buttons start and end it; this is for scrubbing.
class IPreview {
public:
    virtual void SetScrubSpeed(double speed) = 0;  // 1 is normal, below 0 backwards, 0 pauses
    virtual void ResumeSpeed() = 0;                // ends all scrubbing
    // For keys, of which several may be held: the last EndScrub resumes the speed. The scrub button shows it.
    virtual void BeginScrub(double speed) = 0;
    virtual void EndScrub() = 0;
    virtual void MovePosition(double frames, bool relative) = 0;
    virtual void SetLooping(bool on) = 0;  // from the next start or edit on, the selection is played over and over
    virtual void PlayOnce(std::unique_ptr<TWAVSample> sample) = 0;  // beside the impulse; null ends it

protected:
    ~IPreview() = default;
};

class IReverb {
public:
    virtual THostLink& GetHost() = 0;
    virtual IPreview& GetPreview() = 0;
    virtual TReverbStatus GetStatus() = 0;

    // ---- What the window's editors show and change. The impulse and its envelopes change only between Begin and End,
    // which nest; the new state sounds after the outermost End. The flags are TEditFlags.
    virtual TWAVSample& GetImpulse() = 0;
    virtual std::shared_ptr<const TWAVSample> CopyImpulse() = 0;  // shared; null within an edit
    virtual void BeginImpulseEdit() = 0;
    virtual void EndImpulseEdit(uint16_t flags) = 0;
    // What belongs to the sound beside the impulse, for the history: levels, the impulse's knobs, the equaliser. Set
    // within an edit.
    virtual std::shared_ptr<const TOwnerSettings> GetSettings() = 0;
    virtual void SetSettings(const TOwnerSettings& settings) = 0;
    // Within an edit that makes an impulse by itself: it needs these knobs, until another one takes its place.
    virtual void SetForImpulse(bool normalize, std::initializer_list<TKnobSetting> knobs) = 0;
    virtual TMMap& GetEQMap() = 0;
    virtual void EqualizerChanged() = 0;

    // ---- What the user does. The knob or button has its new value already.
    virtual void KnobMoved(TKnob knob) = 0;
    virtual void ButtonClicked(TPlugButton button) = 0;
    virtual void StopRecording() = 0;  // drops what has not been delivered yet
    virtual int GetLatency() const = 0;
    virtual void SetLatency(int frames) = 0;  // within 0 to 5 s; the window's texts follow

    virtual double GetSampleRate() const = 0;  // the host's
    virtual String GetImpulseFolder() const = 0;
    virtual void HandleNews(TPlugNews news) = 0;  // what Post announced, on the UI thread now

protected:
    ~IReverb() = default;
};

// How the reverb gets its window; whoever makes the reverb knows one.
using TMakePlugWindow = std::unique_ptr<IPlugWindow> (*)(IReverb& reverb);
