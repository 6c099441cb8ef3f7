/*
 * Keeps the steps in a list, of which FUndoPos at the newest end have been undone. A step swaps
 * its content with that of the editor, so the same object serves to undo and to redo. SaveStep
 * stores a step ahead of a change. Edit leaves one with audio open around the change and then
 * closes it, so that only the difference remains, or takes it back after an exception. While it is
 * open, Undone holds the steps it displaced. KeepBounds finally trims the history by number and
 * size.
 */
#include "editor/UndoHistory.h"

#include <algorithm>
#include <functional>

#include "core/FileTools.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"

constexpr int64_t LargeSample = 16 * 1024 * 1024;  // bytes, for users who don't want undo files of any size
constexpr int DefaultDepth = 20;
constexpr size_t MostSelections = 5;  // beside the other steps

TUndoHistory::TUndoHistory(TMEnvEditor& editor) : TempFolder(GetTempFolder() + L"Corvane\\"), Editor(editor) {
    SetUndoDepth(DefaultDepth);
}

void TUndoHistory::SetUndoDepth(int depth) {
    // Anything below 0 counts as 0, which leaves the history empty: ClearUndo then adds no reset
    // step.
    Depth = size_t(std::max(depth, 0));
    ClearUndo();
}

void TUndoHistory::ClearUndo() {
    Steps.clear();
    Undone.clear();
    FUndoPos = 0;
    // RestoreUndo doesn't go past the oldest step, so the first change can be undone only with
    // this one below it.
    if (Depth > 0) Store(L"Last reset", ufReset, false);
}

// ---- Storing

void TUndoHistory::Store(const String& name, int flags, bool open) {
    if (!Steps.empty()) Steps.back()->Close();
    auto step = std::make_unique<TUndoItem>(Editor, name, flags, TempFolder, open);
    // The step is built and room reserved before the list changes. So push_back needs no new
    // memory, and neither does TakeBack when it returns the steps of Undone.
    Steps.reserve(Steps.size() + 1);
    const auto undone = Steps.end() - FUndoPos;
    Undone.assign(std::move_iterator(undone), std::move_iterator(Steps.end()));
    Steps.erase(undone, Steps.end());
    FUndoPos = 0;
    Steps.push_back(std::move(step));
    if (!open) KeepBounds();
}

static bool IsOnlyView(const std::unique_ptr<TUndoItem>& step) {
    return step->Flags == ufView;
}

// Selecting is cheap to repeat: it doesn't drop what could be done again.
void TUndoHistory::StoreView(const String& name) {
    if (Depth == 0 || std::any_of(Steps.end() - FUndoPos, Steps.end(), std::not_fn(IsOnlyView))) return;
    const TUndoItem* const newest = UndoItemAt(FUndoPos);
    // Another step with the same selection would make an undo that changes nothing.
    if (newest && newest->Flags == ufView && newest->HoldsSelection()) return;
    Store(name, ufView, false);
}

void TUndoHistory::KeepBounds() {
    Undone.clear();
    // Changes and selections are counted apart, so that selecting doesn't use up the depth.
    // Removing one selection is enough, as Store adds one step at a time.
    const auto count = [this](auto kind) { return size_t(std::ranges::count_if(Steps, kind)); };
    while (count(std::not_fn(IsOnlyView)) > Depth) Steps.erase(Steps.begin());
    // The first step can't be undone: none that can may take its place for a selection.
    if (count(IsOnlyView) > MostSelections) Steps.erase(std::find_if(Steps.begin() + 1, Steps.end(), IsOnlyView));
    int64_t size = 0;
    for (const auto& step : Steps) size += step->AudioSize();
    // Steps of 3, 2 and 1 GB make 6, above the 4 that MostBytes starts with: the first goes and 3
    // remain. Two steps stay whatever their size, so the latest change can still be undone.
    while (size > MostBytes && Steps.size() > 2) {  // the first one can't be undone
        size -= Steps.front()->AudioSize();
        Steps.erase(Steps.begin());
    }
}

bool TUndoHistory::IsUnwanted() const {
    return Editor.NoAudioUndo && Editor.Sample && Editor.Sample->DataSize() > LargeSample;
}

void TUndoHistory::SaveUndo(const String& name, int flags) {
    SaveStep(name, flags, false);
    if (flags & ufAudio) TellFullDisk();
}

void TUndoHistory::SaveStep(const String& name, int flags, bool open) {
    if (!(flags & ufKeepPlaying)) Editor.NotifyHost(TMEHostEvent::StopPlayback);
    // Only the view alone goes this way. Beside other flags, ufView is stored as part of a change.
    if (flags == ufView) return StoreView(name);
    if (!(flags & ufAudio)) return Store(name, flags, false);

    const TWaitCursor wait;
    const TStatusText status(Editor, L"Saving undo...");
    const bool isUnwanted = IsUnwanted();
    try {
        // The whole history goes, because its older steps wouldn't fit the sample after a change
        // that isn't recorded. An open step is stored all the same: Edit needs it in case the
        // change fails.
        if (isUnwanted && !open)
            ClearUndo();
        else
            Store(name, flags | ufLanes, open);
    } catch (const std::exception&) {
        // An unwanted step that can't be stored doesn't stop the change. For a wanted one the
        // exception goes on, and the change isn't made.
        if (!isUnwanted) throw;
        ClearUndo();
    }
    const TUndoItem* const step = UndoItemAt(0);
    try {
        // From here on the editor is altered, so a failure has to take back the step just stored.
        if (!(flags & ufKeepLanes)) Editor.Commands->MixdownAmpEnvelopes(false);
        if (!(flags & ufKeepScratchLane)) {
            const TEditorEdit edit(Editor, MEUpdate_Points, false);
            Editor.KeepOrigin();  // that lane isn't heard
            Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, 8);
        }
    } catch (...) {
        TakeBack(step);
        throw;
    }
}

void TUndoHistory::Edit(const String& name, int undoFlags, TMEUpdate editFlags, const TChange& change) {
    // Asked before the change, which may alter the size that the answer depends on.
    const bool isUnwanted = undoFlags & ufAudio && IsUnwanted();  // then it only guards the change
    // Keeps the settings alive through the change, which may set another origin.
    const std::shared_ptr<const TOwnerSettings> former = Editor.Origin().Replaced;
    SaveStep(name, undoFlags, true);
    TUndoItem* const step = UndoItemAt(0);
    const TWaitCursor wait;
    const TEditorEdit edit(Editor, editFlags);
    try {
        change();
        if (undoFlags & ufAudio && Editor.Sample) Editor.Sample->LimitToNumbers();  // no host could play others
        if (former && step == UndoItemAt(0)) {
            // This has to come before Close, which gives away the copy that IsHeardIn compares
            // with. Without that copy the answer is yes.
            if (undoFlags & ufNewSound && !step->IsHeardIn(*Editor.Sample))
                Editor.SetOrigin({.Modified = true, .IsOwn = true});
            if (!Editor.Origin().Replaced) {
                // The step takes the present settings before the former ones return. The other way
                // round, undoing would bring back the wrong ones.
                step->HoldSettings();
                Editor.OnSetSettings(&Editor, *former);
            }
        }
    } catch (...) {
        TakeBack(step);
        throw;
    }
    if (isUnwanted) return ClearUndo();
    if (step != UndoItemAt(0)) return;  // the change has cleared the history
    Steps.back()->Close();
    KeepBounds();
    TellFullDisk();
}

void TUndoHistory::SaveReplaced(const String& name) {
    const TSampleOrigin& present = Editor.Origin();
    const auto isOnlyHere = [](const auto& step) { return step->Origin().IsOnlyHere(); };
    const bool isNeeded = Editor.Sample && !Editor.Sample->IsEmpty() && present.IsOnlyHere();
    // The search leaves out the undone steps, as they are dropped just below.
    if (!isNeeded && std::none_of(Steps.begin(), Steps.end() - FUndoPos, isOnlyHere)) return ClearUndo();
    // Selections belong to the old sample; what has been undone fits no other.
    Steps.erase(Steps.end() - FUndoPos, Steps.end());
    FUndoPos = 0;
    while (Steps.size() > 1 && IsOnlyView(Steps.back())) Steps.pop_back();
    // Whoever steps through presets gets one step for all that he leaves untouched, and loses none for them.
    const bool isUntouched = !present.IsOwn && !present.File.HasChanged();
    if (isUntouched && !Steps.empty() && Steps.back()->HoldsWhole() && Steps.back()->HoldsSettings()) return;
    // This step isn't left open, so all frames are stored: the sample to come needn't have any in
    // common with them.
    SaveUndoAudio(name, ufSettings | ufKeepLanes | ufKeepScratchLane);
}

void TUndoHistory::TellFullDisk() const {
    if (!Steps.empty() && Steps.back()->MetFullDisk())
        Editor.ShowWarning(L"The disk is full. This change is kept in memory to be undone.");
}

// Undoes the newest step, if it is this one, and forgets it: what had been undone before can be done again. When that
// fails too, the step remains for the user to try.
void TUndoHistory::TakeBack(const TUndoItem* step) {
    // The change may have cleared the history, so that the step is gone or another one stands in
    // its place. Only the pointer is compared, after the checks for null and reset.
    if (!step || step->Flags & ufReset || step != UndoItemAt(0) || FUndoPos > 0) return;
    try {
        const TEditorEdit edit(Editor, MEUpdate_All);
        Steps.back()->TakeBack();
        Steps.pop_back();
        // Undone has kept its order, so its size is the number of undone steps again. Of 5 steps
        // with 2 undone, storing left 3 + 1. Now the list goes to 3, then to 5, and FUndoPos to 2.
        FUndoPos = int(Undone.size());
        std::ranges::move(Undone, std::back_inserter(Steps));
        Undone.clear();
    } catch (const std::exception&) {
    }
}

// ---- Restoring

TUndoItem* TUndoHistory::UndoItemAt(int index) const {
    return index >= 0 && index < UndoCount() ? Steps[Steps.size() - 1 - size_t(index)].get() : nullptr;
}

void TUndoHistory::Undo() {
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    // From 0 this goes to 1, and from 1 to 0. From 3 it redoes one step, to 2.
    RestoreUndo(FUndoPos > 0 ? FUndoPos - 1 : 1);
}

static void ShowProgress(const String& name, int done, int count) {
    ReportProgressText(nullptr, L"Restoring " + name + L"...", done, count - 1);
}

void TUndoHistory::RestoreUndo(int index) {
    LastUndoName = L"Nothing to undo";
    const int target = std::clamp(index, 0, std::max(UndoCount() - 1, 0)), count = std::abs(target - FUndoPos);
    if (count > 0) {
        const TWaitCursor wait;
        const TEditorEdit edit(Editor, MEUpdate_All);
        Editor.KeepOrigin();  // unless a step holds another
        const TRedrawLock lock(&Editor);
        for (int done = 0; done < count; done++) {
            const bool isBack = target > FUndoPos;
            // Going back takes the newest step still in effect, going forth the one undone last.
            // From position 1 to 3 these are items 1 and 2, from 3 to 1 items 2 and 1.
            TUndoItem& step = *UndoItemAt(isBack ? FUndoPos : FUndoPos - 1);
            ShowProgress(step.Name, done, count);
            step.Swap();
            // Moves with each swap, so that after a failure halfway the position still fits the
            // steps already swapped.
            FUndoPos += isBack ? 1 : -1;
            // Swap has just turned Redo around: when it is set, the step has been undone.
            LastUndoName = (step.Redo ? L"Undone " : L"Redone ") + step.Name;
        }
        LastUndoName = L"^^Level " + UndoLevelText() + L"^" + LastUndoName;
    }
    Editor.SetStatusText(LastUndoName);
}

void TUndoHistory::RenderUndoState(int index, TWAVSample& target) {
    if (!Editor.Sample) return;
    target.Assign(*Editor.Sample, spAll);
    // A copy of another length counts as lack of memory, since the steps below wouldn't fit it.
    if (target.Length != Editor.Sample->Length) throw EOutOfMemory();
    const int to = std::clamp(index, 0, std::max(UndoCount() - 1, 0)), count = std::abs(to - FUndoPos);
    for (int done = 0; done < count; done++) {
        // FUndoPos stays put here, so Done does the counting that RestoreUndo leaves to FUndoPos.
        const TUndoItem& step = *UndoItemAt(to > FUndoPos ? FUndoPos + done : FUndoPos - 1 - done);
        ShowProgress(step.Name, done, count);
        step.RenderTo(target);
    }
}

// ---- Texts

void TUndoHistory::GetUndoRedoNames(String& undoText, String& backText) const {
    const auto text = [&](int index) {
        const TUndoItem* const step = UndoItemAt(index);
        return !step || step->Flags & ufReset ? String() : (step->Redo ? L"Redo " : L"Undo ") + step->Name;
    };
    // Names the step that Undo would take. At position 2 of 5, the first text is that of item 1,
    // to be redone, and the second that of item 2, to be undone next.
    undoText = text(std::max(FUndoPos - 1, 0));
    backText = FUndoPos > 0 && FUndoPos < UndoCount() - 1 ? text(FUndoPos) : String();
}

String TUndoHistory::UndoLevelText() const {
    return IntToStr(FUndoPos + 1) + L"/" + IntToStr(UndoCount());
}
