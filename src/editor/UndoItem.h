#pragma once
// One step of the undo history: what the editor was like on the other side of a change.
//
// Swap exchanges what a step holds with the editor's present state, so that each step serves both directions. Of the
// audio it holds what the change replaced (UndoAudio.h), of everything else all that its flags name. Making a step and
// Swap either succeed or raise and leave everything as it was.
//
// A step may stay open during a change: it then holds a copy of the whole sample, the owner's if there is one. Close
// keeps the difference.
#include <memory>

#include "editor/SampleOrigin.h"
#include "editor/UndoAudio.h"
#include "sample/EditVol.h"

class TMEnvEditor;

// What a step holds, and how SaveUndo behaves.
enum TUndoFlags {
    ufEnvelope = 0x0001,    // the edited envelope; over a sample this becomes ufLanes
    ufAudio = 0x0002,       // the sample as a whole, and ufLanes
    ufProperties = 0x0004,  // of the sample: texts, regions, loop, tempo, tuning
    ufView = 0x0008,        // selection and zoom. Steps of these alone are only kept for another selection
    ufLanes = 0x0010,       // the curves drawn over a sample
    ufSettings = 0x0020,    // the owner's settings: where the change brings others
    ufNewSound = 0x0040,    // with ufAudio: the change may bring another sound, which ends what was set for the old one
    ufSelection = 0x0080,   // without the zoom
    ufKeepPlaying = 0x1000,
    ufKeepLanes = 0x2000,        // with ufAudio: drawn lanes aren't mixed into the sample first
    ufKeepScratchLane = 0x4000,  // with ufAudio
    ufReset = 0x8000,            // the history began here: nothing to undo
};
constexpr int ufCurve = ufEnvelope | ufView | ufKeepLanes | ufKeepScratchLane;  // for edits of a curve
constexpr int ufTimeBase = ufProperties | ufView | ufLanes;                     // for changes of tempo

class TUndoItem {
public:
    // Holds the present state.
    TUndoItem(TMEnvEditor& editor, const String& name, int flags, const String& tempFolder, bool open);
    TUndoItem(const TUndoItem&) = delete;
    TUndoItem& operator=(const TUndoItem&) = delete;

    void HoldSettings();                      // as with ufSettings: the change is about to bring others
    void Close();                             // can't fail
    void Swap();                              // inside an edit
    void TakeBack();                          // the same, but the present state is lost
    void RenderTo(TWAVSample& target) const;  // makes it the sample that this step holds

    bool HoldsSelection() const;                    // the present one
    bool IsHeardIn(const TWAVSample& sound) const;  // while it is open: the sample from before the change
    int64_t AudioSize() const { return Held.Audio ? Held.Audio->Size() : 0; }
    bool HoldsWhole() const { return Held.Audio && Held.Audio->IsWhole(); }  // it fits any sample
    bool HoldsSettings() const { return Held.Settings != nullptr; }
    const TSampleOrigin& Origin() const { return Held.Origin; }  // of the sample it holds
    bool MetFullDisk() const { return Held.Audio && Held.Audio->MetFullDisk(); }

    const String Name;
    int Flags;
    const String Time;  // of day, when it was stored
    bool Redo = false;  // it holds what was after the change

private:
    struct TState {
        std::unique_ptr<TCustomMEnvelope> Envelope;
        std::unique_ptr<TEditVol> Lanes;
        std::unique_ptr<TWAVSample> Sample;  // without frames
        std::unique_ptr<TUndoAudio> Audio;
        std::shared_ptr<const TOwnerSettings> Settings;
        TSampleOrigin Origin;
        double SelStart = -1, SelEnd = -1;
        double TimeStart = 0, TimeEnd = 0, LevelStart = 0, LevelEnd = 0;
        int AmpMapIndex = -1;
    };
    TState PresentState() const;
    void Restore(TState* present);
    void Show(const TState& state);
    String AudioFile(bool redo) const { return FileBase + (redo ? L"_R.wav" : L"_U.wav"); }

    TMEnvEditor& Editor;
    const String FileBase;  // of the audio files
    TState Held;
    std::shared_ptr<const TWAVSample> Before;  // while it is open: the whole sample
};
