#pragma once
// The undo history of an editor: the latest steps, each stored before a change.
//
// Undo at the newest state goes back one step, and again: forth. RestoreUndo goes anywhere. A new step drops those that
// have been undone, but selecting never costs a change of anything else: the last few selections are kept beside the
// others. Commands that change the sample run in Edit, which puts back what a failure left half done, and keeps of the
// audio only what the change replaced.
#include <functional>
#include <vector>

#include "editor/MEnvEditor.h"
#include "editor/UndoItem.h"

class TUndoHistory {
public:
    explicit TUndoHistory(TMEnvEditor& editor);

    // Before every change; flags as in TUndoFlags. Raises when the step can't be kept: then the change must not happen.
    // With ufAudio all of it is stored; Edit is quicker.
    void SaveUndo(const String& name, int flags);
    void SaveUndoAudio(const String& name, int flags = 0) { SaveUndo(name, flags | ufAudio | ufView); }
    void SaveEnvUndo(const String& name, int flags = 0) { SaveUndo(name, flags | ufCurve); }
    // Stores a step, then runs the change in an edit and below the wait cursor. When it raises, everything is as it was
    // before, and the exception goes on to whoever tells the user. Settings that the owner has made for the present
    // sound end with it: where the change sets another origin, or with ufNewSound leaves next to nothing of the sound.
    using TChange = std::function<void()>;
    void Edit(const String& name, int undoFlags, TMEUpdate editFlags, const TChange& change);
    void EditAudio(const String& name, int undoFlags, TMEUpdate editFlags, const TChange& change) {
        Edit(name, undoFlags | ufAudio | ufView, editFlags, change);
    }
    // Before the owner brings another sample, with settings of its own. The history goes, unless it or the editor has
    // something that exists nowhere else: then a step back leads to what is there now.
    void SaveReplaced(const String& name);

    void Undo();
    void RestoreUndo(int index);  // that many steps back from the newest state
    void ClearUndo();
    void SetUndoDepth(int depth);

    int UndoCount() const { return int(Steps.size()); }
    int UndoPos() const { return FUndoPos; }                          // how many steps have been undone
    TUndoItem* UndoItemAt(int index) const;                           // counted from the newest; null beyond them
    void GetUndoRedoNames(String& undoText, String& backText) const;  // of the menu items; empty: there is none
    String UndoLevelText() const;
    void RenderUndoState(int index, TWAVSample& target);  // the sample as it was; the editor stays as it is

    int64_t MostBytes = int64_t(4) << 30;  // of audio, in files and memory; the oldest steps go first

    String TempFolder;    // of the audio files, with its final "\"
    String LastUndoName;  // what the last undo did, for the status line

    // ---- Menus and buttons
    void UndoMenuClick(TObject* sender);
    void UndoBtnClick(TObject* sender);
    void UndoBtnMouseUp(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);
    void UndoBackMenuClick(TObject* sender);
    void UndoHistMenuClick(TObject* sender);  // opens one of the history menus: fills it
    void UndoHistItemClick(TObject* sender);
    void UndoMixEnvelopeClick(TObject* sender);
    void UndoMixSpectralClick(TObject* sender);
    void NoAudioUndoMenuClick(TObject* sender);  // also of CFEditingMenu

private:
    bool IsUnwanted() const;  // a step of the sample's audio
    void SaveStep(const String& name, int flags, bool open);
    void Store(const String& name, int flags, bool open);
    void StoreView(const String& name);
    void KeepBounds();
    void TellFullDisk() const;
    void TakeBack(const TUndoItem* step);

    TMEnvEditor& Editor;
    std::vector<std::unique_ptr<TUndoItem>> Steps;   // the newest last
    std::vector<std::unique_ptr<TUndoItem>> Undone;  // what the running edit replaces: it may fail
    size_t Depth = 0;
    int FUndoPos = 0;
};
