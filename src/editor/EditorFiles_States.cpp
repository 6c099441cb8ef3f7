// Curves: their state files and their clipboard.
#include "core/FileTools.h"
#include "core/WinTools.h"
#include "editor/EditorFiles.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "ui/forms/FavOpenDialog.h"

namespace {

const String stateExt = L".znv";

// The stream of a curve begins with its kind.
int KindOf(std::span<const uint8_t> state) {
    int kind = 0;
    if (state.size() >= sizeof kind) std::memcpy(&kind, state.data(), sizeof kind);
    return kind;
}

}  // namespace

void TEditorFiles::ReplaceCurve(const TCustomMEnvelope& curve) {
    const TEditorEdit edit(Editor, MEUpdate_Curve, false);
    Editor.Envelope->Assign(curve);
    EnvelopeReloaded();
}

// Null, and the user knows why, unless it is a curve that can take the place of the present one.
std::unique_ptr<TCustomMEnvelope> TEditorFiles::ReadStateFile(const String& fileName) {
    if (!Editor.Envelope || !SameText(ExtractFileExt(fileName), stateExt)) return nullptr;
    std::unique_ptr<TCustomMEnvelope> curve = Editor.Envelope->Clone();
    if (curve->StreamFile(fileName, false)) return curve;
    bool isOtherKind = false;
    try {
        const int kind = TFileStream(fileName, fmOpenRead | fmShareDenyNone).ReadValue<int>();
        isOtherKind = kind != curve->KindId && kind >= ekEnvelope && kind <= ekEQMap;
    } catch (const Exception&) {
    }
    Editor.SetStatusText(isOtherKind ? L"This state belongs to another kind of curve."
                                     : L"Error while loading the file.");
    return nullptr;
}

bool TEditorFiles::LoadCurve(const String& fileName) {
    const std::unique_ptr<TCustomMEnvelope> curve = ReadStateFile(fileName);
    if (!curve) return false;
    Editor.EndWork();
    Editor.Undo->SaveEnvUndo(L"load state");
    ReplaceCurve(*curve);
    return true;
}

// ---- The dialogs

void TEditorFiles::OpenMenuClick(TObject*) {
    StateFileDialog(false);
}
void TEditorFiles::SaveMenuClick(TObject*) {
    StateFileDialog(true);
}

void TEditorFiles::StateFileDialog(bool save) {
    if (!Editor.Envelope) return;
    const TOwned<TFavOpenDialog> dialog(save ? Create<TFavSaveDialog>(nullptr) : Create<TFavOpenDialog>(nullptr));
    dialog->DefaultExt = stateExt;
    dialog->Filter = L"Envelope state file (*.znv)|*.znv";
    dialog->InitialDir = Editor.GetDataFolder();
    if (save)
        SaveState(*dialog);
    else
        OpenState(*dialog);
}

void TEditorFiles::SaveState(TFavOpenDialog& dialog) {
    dialog.Options = {ofOverwritePrompt, ofNoReadOnlyReturn};
    if (!RunFavoriteDialog(Editor, dialog, Favorites) || !Editor.Envelope) return;
    RememberFolder(dialog.FileName);
    const auto write = [&] {
        TMemoryStream state;
        Editor.Envelope->StreamData(state, true);
        state.SaveToFile(dialog.FileName);
    };
    if (TryWriting(L"Failed saving.", write)) Editor.SetStatusText(L"Saved.");
}

// While the user goes through the files, the editor shows each of them.
void TEditorFiles::OpenState(TFavOpenDialog& dialog) {
    OwnCurve = Editor.Envelope->Clone();
    OwnOrigin = Editor.Origin();
    dialog.Options = {ofFileMustExist};
    dialog.OnSelectionChange = Bind<&TEditorFiles::PreviewStateFile>(this);
    const TWeakRef<TMEnvEditor> editor(&Editor);
    const bool accepted = RunFavoriteDialog(Editor, dialog, Favorites);
    if (!editor || !OwnCurve) return;  // the owner has changed it meanwhile
    const std::unique_ptr<TCustomMEnvelope> curve = accepted ? ReadStateFile(dialog.FileName) : nullptr;
    EndPreview();
    if (accepted) RememberFolder(dialog.FileName);
    if (!curve) return;
    Editor.Undo->SaveEnvUndo(L"load state");
    ReplaceCurve(*curve);
}

void TEditorFiles::ShowPreview(bool value) {
    if (!OwnCurve || !PreviewedCurve) return;
    ReplaceCurve(value ? *PreviewedCurve : *OwnCurve);
    if (!value) Editor.SetOrigin(OwnOrigin);
}

void TEditorFiles::EndPreview() {
    PreviewedCurve.reset();
    const std::unique_ptr<TCustomMEnvelope> curve = std::move(OwnCurve);
    if (!curve) return;
    ReplaceCurve(*curve);
    Editor.SetOrigin(OwnOrigin);
}

void TEditorFiles::PreviewStateFile(TObject* sender) {
    const String& fileName = static_cast<TFavOpenDialog*>(sender)->FileName;
    if (!FileExistsQuiet(fileName)) return;
    if (!OwnCurve) return;
    if (std::unique_ptr<TCustomMEnvelope> curve = ReadStateFile(fileName)) {
        PreviewedCurve = std::move(curve);
        ReplaceCurve(*PreviewedCurve);
    }
}

// ---- The clipboard

void TEditorFiles::CopyMenuClick(TObject*) {
    if (!Editor.Envelope) return;
    TMemoryStream& clipboard = StateClipboard();
    clipboard.Clear();
    Editor.Envelope->StreamData(clipboard, true);
}

bool TEditorFiles::CanPasteState() const {
    return Editor.Envelope && KindOf(StateClipboard().Contents()) == Editor.Envelope->KindId;
}

void TEditorFiles::PasteMenuClick(TObject*) {
    if (!CanPasteState()) return;
    const std::unique_ptr<TCustomMEnvelope> curve = Editor.Envelope->Clone();
    StateClipboard().SetPosition(0);
    if (!curve->StreamData(StateClipboard(), false)) return;
    Editor.Undo->SaveEnvUndo(L"paste state");
    ReplaceCurve(*curve);
}
