#pragma once
// One step of the undo history: what the editor was like on the other side of a change.
//
// Swap exchanges what a step holds with the editor's present state, so that each step serves both directions. Audio
// lies in a file of the temporary folder, everything else in memory. Where the file can't be written, the audio stays
// in memory too. Making a step and Swap either succeed or raise and leave everything as it was.
#include <memory>

#include "sample/EditVol.h"

class TMEnvEditor;

// What a step holds, and how SaveUndo behaves.
enum TUndoFlags {
    ufEnvelope = 0x0001,    // the edited envelope; over a sample this becomes ufLanes
    ufAudio = 0x0002,       // the sample as a whole, and ufLanes
    ufProperties = 0x0004,  // of the sample: texts, regions, loop, tempo, tuning
    ufView = 0x0008,        // selection and zoom. Alone, it isn't stored again for the same selection
    ufLanes = 0x0010,       // the curves drawn over a sample
    ufKeepPlaying = 0x1000,
    ufKeepLanes = 0x2000,        // with ufAudio: drawn lanes aren't mixed into the sample first
    ufKeepScratchLane = 0x4000,  // with ufAudio
    ufReset = 0x8000,            // the history began here: nothing to undo
};

// The frames of a sample in a file, which goes with the object.
class TUndoAudio {
public:
    // Null when the file can't hold all of them.
    static std::unique_ptr<TUndoAudio> Write(TWAVSample& sample, const String& fileName);
    explicit TUndoAudio(const String& fileName) : FileName(fileName) {}
    TUndoAudio(const TUndoAudio&) = delete;
    TUndoAudio& operator=(const TUndoAudio&) = delete;
    ~TUndoAudio();

    void Read(TWAVSample& sample) const;  // its frames and format; raises when any are missing

private:
    const String FileName;
    int64_t DataStart = 0;
    int Channels = 0, Format = 0, Length = 0;
};

class TUndoItem {
public:
    TUndoItem(TMEnvEditor& editor, const String& name, int flags, const String& tempFolder);  // holds the present state
    TUndoItem(const TUndoItem&) = delete;
    TUndoItem& operator=(const TUndoItem&) = delete;

    void Swap();                              // inside an edit
    void RenderTo(TWAVSample& target) const;  // makes it the sample that this step holds
    bool HasSelection(double start, double end) const { return Held.SelStart == start && Held.SelEnd == end; }

    const String Name;
    const int Flags;
    const String Time;  // of day, when it was stored
    bool Redo = false;  // it holds what was after the change

private:
    struct TState {
        std::unique_ptr<TCustomMEnvelope> Envelope;
        std::unique_ptr<TEditVol> Lanes;
        std::unique_ptr<TWAVSample> Sample;  // without frames if they are in the file
        std::unique_ptr<TUndoAudio> Audio;
        double SelStart = -1, SelEnd = -1;
        double TimeStart = 0, TimeEnd = 0, LevelStart = 0, LevelEnd = 0;
        int AmpMapIndex = -1;
    };
    TState PresentState(bool redo) const;
    void Show(const TState& state);

    TMEnvEditor& Editor;
    const String FileBase;  // of the audio files
    TState Held;
};
