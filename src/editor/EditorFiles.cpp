// Loading, and what all file dialogs of the editor share.
#include "editor/EditorFiles.h"

#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/WinTools.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "formats/SmpLoader.h"
#include "ui/forms/FavOpenDialog.h"
#include "vcl/Application.h"

TEditorFiles::TEditorFiles(TMEnvEditor& editor) : Editor(editor), DragWAV(Create<TDropFileSource>(nullptr)) {
    DragWAV->DragTypes = {dtCopy, dtMove};  // many programs take nothing but copies
    DragWAV->OnDrop = Bind<&TEditorFiles::DragWAVDrop>(this);
}

// ---- Dialogs

bool RunFavoriteDialog(TMEnvEditor& editor, TFavOpenDialog& dialog, const wchar_t* favorites) {
    const TWeakRef<TMEnvEditor> self(&editor);
    const String key = editor.SettingsPath.empty() ? String() : editor.SettingsPath + L"\\" + favorites;
    if (!key.empty()) dialog.FavFromRegistry(HKEY_CURRENT_USER, key);
    const bool accepted = dialog.Execute();
    try {
        if (!key.empty()) dialog.FavToRegistry(HKEY_CURRENT_USER, key);
    } catch (const Exception&) {  // the file matters more than its folder's place in a menu
    }
    return accepted && self;
}

void TEditorFiles::RememberFolder(const String& fileName) {
    Editor.GetDataFolder() = ExtractFilePath(fileName);
}

// ---- Loading

void OfferSampleFiles(TFavOpenDialog& dialog) {
    dialog.Options = {ofFileMustExist};
    dialog.DefaultExt = L".wav";
    dialog.Filter = SampleFileFilter();
    dialog.FilterIndex = int(SampleFormats().size()) + 1;  // all of them
}

void TEditorFiles::LoadSampleMenuClick(TObject*) {
    const TOwned<TFavOpenDialog> dialog(Create<TFavOpenDialog>(nullptr));
    OfferSampleFiles(*dialog);
    dialog->InitialDir = Editor.GetDataFolder();
    if (Editor.Sample) dialog->FileName = Editor.Sample->FileName;
    if (!RunFavoriteDialog(Editor, *dialog, AudioFavorites)) return;
    LoadFile(dialog->FileName);
    RememberFolder(dialog->FileName);
}

bool TEditorFiles::LoadFile(const String& fileName) {
    TLoadResult result;
    return Editor.Sample ? LoadSample(fileName, result) : LoadCurve(fileName);
}

bool TEditorFiles::LoadSample(const String& fileName, TLoadResult& result) {
    const TWaitCursor wait;
    const TLoadedSample loaded = ReadSample(fileName, result);
    if (loaded.Sample) ReplaceSample(loaded);
    return loaded.Sample != nullptr;
}

TLoadedSample TEditorFiles::ReadSample(const String& fileName, TLoadResult& result) const {
    const TWaitCursor wait;
    const TFileMark file(fileName);
    TLoadedSample loaded{LoadReplacement(*Editor.Sample, fileName, &result), file};
    if (!loaded.Sample) Editor.SetStatusText(LoadFailure(result));
    return loaded;
}

void TEditorFiles::ReplaceSample(const TLoadedSample& loaded) {
    const TWaitCursor wait;
    const String fileName = loaded.Sample->FileName;
    Editor.EndWork();
    constexpr int undoFlags = ufLanes | ufKeepLanes | ufKeepScratchLane, allLanes = 15;
    Editor.Undo->EditAudio(L"load " + ExtractFileNameNoExt(fileName), undoFlags, MEUpdate_All, [&] {
        Editor.AmpMaps.ResetMaps(Editor.View->TotalTime, allLanes);
        Editor.Sample->Assign(std::move(*loaded.Sample), spReplacement);
        EnvelopeReloaded();
        Editor.SetOrigin({.File = loaded.File});
    });
    Editor.NotifyHost(TMEHostEvent::SampleTempo);
    AddRecentFile(fileName);
}

void TEditorFiles::EnvelopeReloaded() {
    if (Editor.Sample)
        Editor.AttachSample(Editor.Sample);  // and the chosen lane
    else
        Editor.AttachEnvelope(Editor.Envelope);
}

// ---- Recent files

void TEditorFiles::FileMenuClick(TObject*) {
    const TEditorMenus& menus = *Editor.Menus;
    menus.SaveRegionsMenu->SetEnabled(Editor.Sample && Editor.Sample->RegionCount() > 0);
    BuildRecentFilesMenu();
}

// The owner of the editor may have put items of his own behind them: only those made here go.
void TEditorFiles::BuildRecentFilesMenu() {
    TQuickMenuItem& menu = *Editor.Menus->FileMenu;
    TQuickMenuItem& heading = *Editor.Menus->LastFilesMenu;
    for (int i = menu.Count() - 1; i >= 0; i--)
        if (menu.Items(i)->OnClick == Bind<&TEditorFiles::RecentFileClick>(this)) menu.Items(i)->Free();
    heading.SetVisible(false);
    int place = menu.IndexOf(&heading);
    const std::vector<String>& files = RecentFiles();
    for (size_t i = 0; i < files.size(); i++) {
        if (files[i].empty()) continue;
        heading.SetVisible(true);
        auto* const item = Create<TQuickMenuItem>(&Editor);
        item->Flags += qmfNormalCaption;  // a file's name may begin with "-"
        item->SetCaption(ExtractFileName(files[i]));
        item->Tag = intptr_t(i);
        item->OnClick = Bind<&TEditorFiles::RecentFileClick>(this);
        menu.Insert(++place, item);
    }
}

void TEditorFiles::RecentFileClick(TObject* sender) {
    const std::vector<String>& files = RecentFiles();
    const auto index = size_t(static_cast<TMenuItem*>(sender)->Tag);
    if (index < files.size()) LoadFile(String(files[index]));  // a copy: loading reorders them
}
