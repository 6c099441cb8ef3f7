#pragma once
// Files that are dropped on the editor, and the curves that can be made from audio and MIDI files.
//
// Over a sample, audio replaces it, or with Shift is appended. Over a curve, state files replace it, and audio gives
// its loudness; a score gives its notes to a curve without a fixed length. Only the first of several files counts.
#include "editor/MEnvEditor.h"
#include "ui/DropTarget.h"

class TMidiTrack;

class TEditorDrops {
public:
    explicit TEditorDrops(TMEnvEditor& editor);

    TDropFileTarget DropFileTarget;  // the frame registers its window with it

    // Each replaces the curve. False: the file can't be used, and nothing has changed.
    bool ImportMIDIScore(const String& fileName);
    bool ImportAudioEnvelope(const String& fileName);
    void AnalyzeMenuClick(TObject* sender);

    // The audio of a file for the selection: the dialog opens once the program that it came from is free again.
    bool FitFile(const String& fileName);
    void FitDropped();

    int DropRegion = NoRegion;  // what a drop would replace, as the user sees it

private:
    enum class TKind { Refused, State, Score, Audio };
    TKind Classify(const String& fileName) const;
    bool IsBusy() const;
    void DropFileTargetEnter(TObject*);
    void DropFileTargetLeave(TObject*);
    void DropFileTargetGetDropEffect(TShiftState shift, TPoint point, DWORD& effect);
    void DropFileTargetDrop(TShiftState shift, TPoint point, DWORD& effect);
    void ShowWhatWouldHappen(TShiftState shift, TPoint point);
    void AimAt(int region);
    int RegionAt(TShiftState shift, TPoint point) const;
    bool DropAudio(TShiftState shift, const String& fileName, DWORD& effect);
    bool AppendFile(const String& fileName);

    TMEnvEditor& Editor;
    double SelStart = -1, SelEnd = -1;    // the user's selection, while DropRegion is selected
    std::unique_ptr<TWAVSample> Dropped;  // waits for FitDropped
    bool IsHinting = false;               // the status line says what would happen
    String Refusal;                       // or why nothing would
};

// Notes of the first channel as steps of pitch, or as peaks. Division is that of the MIDI file.
void CurveFromScore(TCustomMEnvelope& curve, const TMidiTrack& track, int division, bool asPitch);
