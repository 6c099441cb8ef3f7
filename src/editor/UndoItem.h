#pragma once
// One step of the undo history: what the editor was like on the other side of a change.
//
// Swap exchanges what a step holds with the editor's present state, so that each step serves both directions. Audio
// lies in a file of the temporary folder, everything else in memory. Where the file can't be written, the audio stays
// in memory too. Capture and Swap either succeed or raise and leave both the step and the editor as they were.
#include <array>
#include <memory>

#include "sample/WAV.h"

class TMEnvEditor;

// What a step holds, and how SaveUndo behaves.
enum TUndoFlags {
    ufEnvelope = 0x0001,    // the edited envelope; over a sample this becomes ufLanes
    ufAudio = 0x0002,       // the sample's frames, and all that ufProperties and ufLanes say
    ufProperties = 0x0004,  // of the sample: texts, regions, loop, tempo, tuning
    ufView = 0x0008,        // selection and zoom. Alone, it isn't stored again for the same selection
    ufLanes = 0x0010,       // the curves drawn over a sample
    ufKeepPlaying = 0x1000,
    ufKeepLanes = 0x2000,        // with ufAudio: drawn lanes aren't mixed into the sample first
    ufKeepScratchLane = 0x4000,  // with ufAudio
    ufReset = 0x8000,            // the history began here: nothing to undo
};

class TUndoItem {
public:
    TUndoItem(TMEnvEditor& editor, const String& name, int flags);  // empty
    TUndoItem(const TUndoItem&) = delete;
    TUndoItem& operator=(const TUndoItem&) = delete;
    ~TUndoItem();  // deletes its files

    void Capture(const String& tempFolder);
    void Swap();
    void RenderTo(TWAVSample& target) const;  // makes it the sample that this step holds

    const String Name;
    const int Flags;
    const String Time;  // of day, when it was stored
    bool Redo = false;  // it holds what was after the change
    double SelStart = -1, SelEnd = -1;

private:
    using TState = std::unique_ptr<TMemoryStream>;
    using TLaneStates = std::array<TState, 4>;
    struct TView {
        double SelStart, SelEnd, TimeStart, TimeEnd, LevelStart, LevelEnd;
        int AmpMapIndex;
    };

    String AudioFile(bool redo) const;
    bool WriteAudio(TWAVSample& sample, const String& fileName) const;  // False: it isn't there as a whole
    std::unique_ptr<TWAVSample> KeepSample(const String& fileName) const;
    std::unique_ptr<TWAVSample> StoredSample() const;
    TLaneStates SaveLanes() const;
    void LoadLanes(const TLaneStates& lanes);
    TView CurrentView() const;
    void ShowView(const TView& view);

    TMEnvEditor& Editor;
    String FileBase;                         // of the audio files
    std::unique_ptr<TWAVSample> SampleCopy;  // the properties; and the frames, unless they are in the file
    TState EnvelopeState;
    TLaneStates AmpMapStates;
    TView View{-1, -1, 0, 0, 0, 0, -1};
};
