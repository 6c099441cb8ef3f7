#pragma once
// What the plug-in needs of its window: the knobs and buttons, and the sample editor inside it.
//
// The window keeps all of this state whether it is shown or not. What it asks of the plug-in stands in Reverb.h.
// Everything runs on the host's UI thread, except Post (any thread).
#include <cstdint>

#include "editor/SampleOrigin.h"
#include "plugin/Knobs.h"
#include "sample/EditVol.h"

enum class TPlugButton { Play, Stop, Record, Scrub, Trigger, Normalize, NoAutoScroll, KeyboardInput, NoEmbed, Logo };
constexpr int NumButtons = 10;

// What has to wait for the UI thread's own loop: what other threads have to tell, and what the host has opened at a bad
// time. Each stays pending until it has been handled.
enum class TPlugNews { Recorded, PreviewEnded, Failed, Opened };
constexpr int NumNews = 4;

// The part of the editor's view that a project remembers, in the editor's time unit (half seconds, or beats of a
// sample that has a tempo).
struct TSavedView {
    double SelStart = -1, SelEnd = -1;
    double ViewStart = 0, ViewEnd = -1;  // an end of -1 shows everything
    float EnvDisplayLevel = 0;
};

// In pixels, at 96 per inch.
constexpr int WindowWidth = 714, WindowMinHeight = 295, WindowMaxHeight = 935;  // the width is the least, too

// What an edit touches, as passed to BeginEdit: the editor's TMEUpdateFlags.
enum TEditFlags : uint16_t {
    efCurves = 0x003,
    efWaveform = 0x080,
    efFormat = 0x100,
    efView = 0x200,
    efRegions = 0x400,
    efAll = 0xFFF,
};

class IPlugWindow {
public:
    virtual ~IPlugWindow() = default;

    // Shows the panel inside the host's window, hides it for null. The panel's own window handle, null if it has none.
    virtual void* ShowIn(void* hostWindow) = 0;
    virtual void Leave() = 0;  // hides it for good; until it goes, no dialog or menu of it stays open
    virtual double DisplayScale() const = 0;
    virtual bool IsModalDialogOpen() const = 0;
    virtual void Post(TPlugNews news) = 0;  // the UI thread then calls IReverb::HandleNews

    virtual int KnobValue(TKnob knob) const = 0;
    virtual void SetKnob(TKnob knob, int value, bool notify) = 0;
    virtual bool IsDown(TPlugButton button) const = 0;
    virtual void SetDown(TPlugButton button, bool down, bool notify) = 0;  // notify: as if clicked
    virtual void SetRecording(bool recording) = 0;  // disables what must not be touched meanwhile
    virtual void UpdateInfo() = 0;                  // the texts about the sample and the latency
    // A THostCommand that concerns the editor alone. False: it is none of those.
    virtual bool EditorCommand(int command, int value) = 0;

    // ---- The sample editor
    // Before the impulse or the equaliser is replaced: what works on them ends as if cancelled, and touches neither any
    // more. Whoever brings new ones goes through here.
    virtual void EndWork() = 0;
    virtual void ShowTrials(bool value) = 0;  // changes that the user may still cancel
    virtual void SetSample(TWAVSample* sample) = 0;
    virtual void EqualizerReplaced() = 0;                        // its editor forgets the history of the old curve
    virtual TLoadedSample ReadFile(const String& fileName) = 0;  // reports a failure itself
    virtual void ReplaceSample(const TLoadedSample& loaded) = 0;
    virtual const TSampleOrigin& Origin() const = 0;  // of the impulse
    virtual void SetOrigin(TSampleOrigin origin) = 0;
    virtual TEditVol& AmpEnvelopes() = 0;
    virtual void SetHostTempo(double tempo) = 0;
    virtual double HostTempo() const = 0;
    virtual void SetHostTimeInfo(const int32_t* info) = 0;

    virtual void SaveUndoAudio(const String& name) = 0;  // with the settings
    virtual void SaveReplaced(const String& name) = 0;   // what the user has made, if anything; else the history ends
    virtual void ClearUndo() = 0;
    virtual void BeginEdit(uint16_t flags) = 0;  // calls the reverb's BeginImpulseEdit and EndImpulseEdit
    virtual void EndEdit() = 0;
    virtual void SetStatusText(const String& text) = 0;

    virtual TSavedView View() const = 0;
    virtual void SetView(const TSavedView& view) = 0;
    virtual bool GetPlayRange(int& first,
                              int& last) const = 0;  // the selection. False: there is none, the whole sample
    virtual double PlayStart() const = 0;            // -1: none
    virtual void PlayPositionMoved() = 0;            // by the user, not by playing
    virtual double StepLength() const = 0;
    virtual double SamplesToTime(double frames) const = 0;
    virtual double TimeToSamples(double time) const = 0;
};

class TEditScope {
public:
    TEditScope(IPlugWindow& window, uint16_t flags) : Window(window) { Window.BeginEdit(flags); }
    TEditScope(const TEditScope&) = delete;
    TEditScope& operator=(const TEditScope&) = delete;
    ~TEditScope() { Window.EndEdit(); }

private:
    IPlugWindow& Window;
};
