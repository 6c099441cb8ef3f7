// The history in menus: the steps to choose from, and the buttons.
#include "controls/buttons/QuickBtn.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"

void TUndoHistory::UndoMenuClick(TObject*) {
    Undo();
}
void TUndoHistory::UndoBtnClick(TObject*) {
    Undo();
}

void TUndoHistory::UndoBackMenuClick(TObject* sender) {
    const auto* const item = dynamic_cast<TMenuItem*>(sender);
    // GetUndoRedoNames gives an empty text where there is no separate step back. The item then
    // does the same as Undo; in other cases it goes one step further back.
    if (item && item->Caption().empty()) return Undo();
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    RestoreUndo(FUndoPos + 1);
}

void TUndoHistory::UndoBtnMouseUp(TObject*, TMouseButton button, TShiftState, int, int) {
    POINT mouse;
    TMenuItem* const history = Editor.Menus->UndoHistMenu;
    if (button != mbRight || !history || !GetCursorPos(&mouse)) return;
    RunQuickPopupMenu(Editor.Menus->WAVOptionsMenu, mouse.x, mouse.y, Editor.UndoBtn, history);
}

void TUndoHistory::UndoHistMenuClick(TObject* sender) {
    auto& menu = *static_cast<TMenuItem*>(sender);
    const TEditorMenus& menus = *Editor.Menus;
    TNotifyEvent onClick = Bind<&TUndoHistory::UndoHistItemClick>(this);
    if (&menu == menus.UndoHistEMixMenu) onClick = Bind<&TUndoHistory::UndoMixEnvelopeClick>(this);
    if (&menu == menus.UndoHistSMixMenu) onClick = Bind<&TUndoHistory::UndoMixSpectralClick>(this);

    menu.Clear();
    if (&menu == menus.UndoHistMenu) AddQuickMenuItem(&menu, 0, L"-Undo history", {});
    // Counts down, so the oldest step comes first and the newest last.
    for (int i = UndoCount() - 1; i >= 0; i--) {
        const TUndoItem& step = *UndoItemAt(i);
        if (step.Flags == 0) continue;
        String caption = step.Name;
        // Only a to z are raised, by the distance between the cases: "fade" becomes "Fade", and
        // other beginnings stay.
        if (!caption.empty() && caption[0] >= L'a' && caption[0] <= L'z') caption[0] -= L'a' - L'A';
        TQuickMenuItem* const item = AddQuickMenuItem(&menu, menu.Count(), caption, onClick);
        item->Flags = item->Flags + qmfNormalCaption;  // names of regions may hold anything
        // The number of steps to undo, not the place in the menu, so skipped steps don't matter.
        // Of three steps the oldest gets 2: choosing it undoes the two newer ones and leaves that
        // step itself in effect.
        item->Tag = i;
        item->Hint = L"|^^" + step.Time + L"^" + caption;
        // Marks the state the editor is in. With nothing undone, that is the newest step.
        item->Default = i == FUndoPos;
    }
}

void TUndoHistory::UndoHistItemClick(TObject* sender) {
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    RestoreUndo(int(static_cast<TMenuItem*>(sender)->Tag));
}

void TUndoHistory::UndoMixEnvelopeClick(TObject* sender) {
    if (!Editor.Sample) return;
    TWAVSample old;
    // Rendered before EditAudio, which stores a step and drops the undone ones: the index would
    // then mean another state.
    RenderUndoState(int(static_cast<TMenuItem*>(sender)->Tag), old);
    EditAudio(L"Undo mix (envelope)", ufNewSound | ufLanes | ufKeepScratchLane, MEUpdate_All, [&] {
        // This works on the present sample, so it stands inside the change: if it or the paste
        // raises, Edit puts the sample back.
        Editor.Sample->MatchFormat(old, 7);
        int first = 0, last;
        Editor.Commands->PasteMixEnvelope(old, first, last);
        Editor.View->Refresh();
    });
}

void TUndoHistory::UndoMixSpectralClick(TObject* sender) {
    if (!Editor.Sample || !OpenSpectralMixTool) return;
    const std::unique_ptr<TSpectralMixTool> tool = OpenSpectralMixTool(Editor);
    // Without a tool it ends here, before anything is rendered or stored.
    if (!tool) return;
    TWAVSample old;
    RenderUndoState(int(static_cast<TMenuItem*>(sender)->Tag), old);
    old.DeleteRegions(AllRegionKinds);
    // Returns before EditAudio, so that no step is stored for a mix with nothing.
    if (old.IsEmpty()) return;
    EditAudio(L"Undo mix (spectral)", ufNewSound | ufLanes | ufKeepScratchLane, MEUpdate_All, [&] {
        Editor.Sample->MatchFormat(old, 7);
        int first, last;
        Editor.GetSelectionFrames(first, last);
        // The range is fitted to the old sample below, which may move its start. The paste still
        // has to begin where the present selection does.
        const int place = first;
        old.ClampRange(first, last);
        old.Crop(first, last);
        first = place;
        Editor.Commands->PasteMixSpectral(*tool, old, first, last);
        Editor.View->Refresh();
    });
}

void TUndoHistory::NoAudioUndoMenuClick(TObject*) {
    // Steps already stored remain. The choice counts from the next step with audio, when
    // IsUnwanted is asked.
    Editor.NoAudioUndo = Editor.Menus->NoAudioUndoMenu->Checked();
    Editor.SetCrossfadeEditing(Editor.Menus->CFEditingMenu->Checked());
}
