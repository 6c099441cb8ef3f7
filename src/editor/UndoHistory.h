#pragma once
// The undo history of an editor: a ring of steps, each stored before a change.
//
// Undo at the newest state goes back one step, and again: forth. RestoreUndo goes anywhere. A new step drops those that
// have been undone. Whoever changes audio does it in a TUndoableEdit, which puts back what a failure left half done.
#include <vector>

#include "editor/UndoItem.h"
#include "vcl/Controls.h"

class TMenuItem;

class TUndoHistory {
public:
    explicit TUndoHistory(TMEnvEditor& editor);
    ~TUndoHistory();

    // Before every change; flags as in TUndoFlags. Raises when the step can't be kept: then the change must not happen.
    void SaveUndo(const String& name, int flags);
    void SaveUndoAudio(const String& name, int flags = 0) { SaveUndo(name, flags | ufAudio | ufView); }
    void SaveEnvUndo(const String& name, int flags = 0) {
        SaveUndo(name, flags | ufEnvelope | ufView | ufKeepLanes | ufKeepScratchLane);
    }

    void Undo();
    void RestoreUndo(int index);  // that many steps back from the newest state
    void ClearUndo();
    void SetUndoDepth(int depth);
    void TakeBack(const TUndoItem* step);  // undoes the newest step if it is this one, and forgets it

    int UndoCount() const { return FUndoCount; }
    int UndoPos() const { return FUndoPos; }  // how many steps have been undone
    TUndoItem* UndoItemAt(int index) const;   // counted from the newest; null beyond the history
    void GetUndoRedoNames(String& undoText, String& backText) const;  // of the menu items; empty: hidden
    String UndoLevelText() const;
    void RenderUndoState(int index, TWAVSample& target);  // the sample as it was; the editor stays as it is

    String TempFolder;    // of the audio files, with its final "\"
    String LastUndoName;  // what the last undo did, for the status line

    // ---- Menus and buttons
    void UndoMenuClick(TObject* sender);
    void UndoBtnClick(TObject* sender);
    void UndoBtnMouseUp(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);
    void UndoBackMenuClick(TObject* sender);
    void UndoHistMenuClick(TObject* sender);  // opens one of the three history menus: fills it
    void UndoHistItemClick(TObject* sender);
    void UndoMixEnvelopeClick(TObject* sender);
    void UndoMixSpectralClick(TObject* sender);
    void NoAudioUndoMenuClick(TObject* sender);  // also of CFEditingMenu

private:
    TMEnvEditor& Editor;
    std::vector<std::unique_ptr<TUndoItem>> UndoRing;
    int UndoIndex = 0;  // in the ring: the newest step
    int FUndoCount = 0, FUndoPos = 0;
};
