/*
 * Answers the system's file dialog while it is open, on behalf of the TFavOpenDialog that owns it.
 * The constructor builds the favourites menu, and each folder change records the new folder and
 * rebuilds it, because the last entry depends on that folder. Choosing an entry goes to a folder
 * or changes the owner's list. Selection and type changes are copied to the owner before its own
 * events run. On OK a saving dialog works out the final name, asks about an existing file if told
 * to, and leaves the name in SettledName.
 */
#include "ui/forms/FileDialogEvents.h"

#include "core/AllTools.h"
#include "vcl/Forms.h"

constexpr DWORD FavoritesMenu = 1900, FirstItem = 1901;

// ---- Shell items

TComRef<IShellItem> FolderItem(const String& folder) {
    TComRef<IShellItem> item;
    String path = folder;
    AddTrailingBackslash(path);  // "C:" alone would be the current folder of that drive
    if (!path.empty()) SHCreateItemFromParsingName(path.c_str(), nullptr, __uuidof(IShellItem), item.Put());
    return item;
}

String PathOf(IShellItem* item) {
    wchar_t* path = nullptr;
    if (!item || FAILED(item->GetDisplayName(SIGDN_FILESYSPATH, &path)) || !path) return {};
    // The shell allocates the text, so it is copied first and then given back with CoTaskMemFree.
    const String result = path;
    CoTaskMemFree(path);
    return result;
}

std::vector<String> ResultsOf(IFileDialog& dialog) {
    std::vector<String> files;
    const auto add = [&files](IShellItem* item) {
        const String path = PathOf(item);
        if (!path.empty()) files.push_back(path);
    };
    TComRef<IFileOpenDialog> open;
    TComRef<IShellItemArray> items;
    // An open dialog can return several files. A save dialog has no IFileOpenDialog, so it falls
    // through to the single GetResult below.
    if (SUCCEEDED(dialog.QueryInterface(__uuidof(IFileOpenDialog), open.Put())) &&
        SUCCEEDED(open->GetResults(items.PutTyped()))) {
        DWORD count = 0;
        items->GetCount(&count);
        for (DWORD i = 0; i < count; i++) {
            TComRef<IShellItem> item;
            if (SUCCEEDED(items->GetItemAt(i, item.PutTyped()))) add(item.Get());
        }
        return files;
    }
    TComRef<IShellItem> item;
    if (SUCCEEDED(dialog.GetResult(item.PutTyped()))) add(item.Get());
    return files;
}

// ---- The object

TFileDialogEvents::TFileDialogEvents(TFavOpenDialog& owner, IFileDialog& dialog) : Owner(&owner), Dialog(dialog) {
    BuildMenu();
}

HRESULT TFileDialogEvents::QueryInterface(REFIID id, void** object) {
    // Both bases derive from IUnknown, so a request for that must give the same pointer each time:
    // the one by way of IFileDialogEvents.
    if (id == __uuidof(IFileDialogControlEvents))
        *object = static_cast<IFileDialogControlEvents*>(this);
    else if (id == __uuidof(IFileDialogEvents) || id == __uuidof(IUnknown))
        *object = static_cast<IFileDialogEvents*>(this);
    else
        return *object = nullptr, E_NOINTERFACE;
    AddRef();
    return S_OK;
}

ULONG TFileDialogEvents::Release() {
    // The count starts at 1 for the creator, who must also release once.
    const ULONG left = --References;
    if (!left) delete this;
    return left;
}

template <class Work>
HRESULT TFileDialogEvents::Run(Work work) {
    // Work reads Owner without a test of its own, because a missing owner has already ended the
    // call here. An exception is shown and becomes S_FALSE, which in OnFileOk keeps the dialog
    // open.
    const TCallScope scope;
    if (!Owner) return S_OK;
    try {
        return work();
    } catch (...) {
        Application->HandleException(Owner);
        return S_FALSE;
    }
}

// ---- Favourites

void TFileDialogEvents::BuildMenu() {
    TComRef<IFileDialogCustomize> menu;
    if (FAILED(Dialog.QueryInterface(__uuidof(IFileDialogCustomize), menu.Put()))) return;
    for (DWORD item = FirstItem; item < MenuEnd; item++) menu->RemoveControlItem(FavoritesMenu, item);
    if (!MenuEnd) menu->AddMenu(FavoritesMenu, L"Favorites");
    MenuEnd = FirstItem;
    const TStringList& folders = Owner->Favorites();
    for (int i = 0; i < folders.Count(); i++)
        menu->AddControlItem(FavoritesMenu, MenuEnd++, Owner->FavoriteText(folders[i]).c_str());
    if (folders.Count()) {
        menu->AddControlItem(FavoritesMenu, MenuEnd, L"________________________");
        // Visible but without CDCS_ENABLED, so the line can't be chosen.
        menu->SetControlItemState(FavoritesMenu, MenuEnd++, CDCS_VISIBLE);
    }
    menu->AddControlItem(FavoritesMenu, MenuEnd++,
                         Owner->IndexOfFavorite(CurrentFolder) < 0 ? L"Add this folder to favorites"
                                                                   : L"Remove this folder from favorites");
}

void TFileDialogEvents::SelectMenuItem(DWORD item) {
    const TStringList& folders = Owner->Favorites();
    if (item + 1 == MenuEnd) {
        if (CurrentFolder.empty()) return;
        const int index = Owner->IndexOfFavorite(CurrentFolder);
        if (index < 0)
            Owner->AddFavorite(CurrentFolder, false);
        else
            Owner->FFavorites.Delete(index);
        // The command's text has to change between add and remove, and the folders' numbers have
        // moved.
        BuildMenu();
    } else if (item >= FirstItem && item - FirstItem < DWORD(folders.Count())) {
        if (const auto folder = FolderItem(folders[int(item - FirstItem)])) Dialog.SetFolder(folder.Get());
    }
}

HRESULT TFileDialogEvents::OnItemSelected(IFileDialogCustomize*, DWORD control, DWORD item) {
    if (control != FavoritesMenu) return E_NOTIMPL;
    return Run([&] {
        SelectMenuItem(item);
        return S_OK;
    });
}

// ---- Folder, selection and type

HRESULT TFileDialogEvents::OnFolderChange(IFileDialog* dialog) {
    return Run([&] {
        TComRef<IShellItem> folder;
        dialog->GetFolder(folder.PutTyped());
        CurrentFolder = PathOf(folder.Get());
        BuildMenu();
        if (Owner->OnFolderChange) Owner->OnFolderChange(Owner);
        return S_OK;
    });
}

HRESULT TFileDialogEvents::OnSelectionChange(IFileDialog* dialog) {
    return Run([&] {
        TComRef<IShellItem> item;
        if (SUCCEEDED(dialog->GetCurrentSelection(item.PutTyped()))) {
            const String path = PathOf(item.Get());
            // A selection without a path in the file system leaves the previous FileName.
            if (!path.empty()) Owner->FileName = path;
        }
        if (Owner->OnSelectionChange) Owner->OnSelectionChange(Owner);
        return S_OK;
    });
}

HRESULT TFileDialogEvents::OnTypeChange(IFileDialog* dialog) {
    // Owner is tested here as well, since IsSaving is asked before Run can check it.
    if (!Owner || !Owner->IsSaving()) return E_INVALIDARG;
    return Run([&] {
        UINT index = 0;
        if (SUCCEEDED(dialog->GetFileTypeIndex(&index))) Owner->FilterIndex = int(index);
        const String extension = Owner->GetFilter(Owner->FilterIndex);
        wchar_t* text = nullptr;
        // A type with several patterns gives no extension, and the typed name then stays as it is.
        if (!extension.empty() && SUCCEEDED(dialog->GetFileName(&text)) && text) {
            const String name = text;
            CoTaskMemFree(text);
            dialog->SetFileName(Owner->FixExtension(name, false, true).c_str());
            // The system wants the extension without its dot: "wav" for ".wav".
            dialog->SetDefaultExtension(extension.c_str() + 1);
        }
        if (Owner->OnTypeChange) Owner->OnTypeChange(Owner);
        return S_OK;
    });
}

// ---- The choice

// The file as the user typed it: the system puts the extension of the type behind any other one.
static String TypedFile(IFileDialog& dialog, const String& file) {
    wchar_t* text = nullptr;
    if (FAILED(dialog.GetFileName(&text)) || !text) return file;
    const String typed = ExtractFileName(text);
    CoTaskMemFree(text);
    // With "song.mp3" typed and "C:\a\song.mp3.wav" returned, this gives "C:\a\song.mp3". If the
    // result doesn't start with the typed name, it is taken unchanged.
    return !typed.empty() && ExtractFileName(file).starts_with(typed) ? ExtractFilePath(file) + typed : file;
}

// The name that the file will really have may differ from the one typed: this is the one that mustn't exist yet.
HRESULT TFileDialogEvents::OnFileOk(IFileDialog* dialog) {
    return Run([&] {
        if (!Owner->IsSaving()) return S_OK;
        const std::vector<String> names = ResultsOf(*dialog);
        // S_FALSE refuses the OK and leaves the dialog open.
        if (names.empty()) return S_FALSE;
        // Kept from before FinalName, so that a No can put it back. Owner is tested again after
        // the question because it may go away while the message box is open.
        const int type = Owner->FilterIndex;
        const String name = Owner->FinalName(TypedFile(*dialog, names[0]));
        if (Owner->Options.Has(ofOverwritePrompt) && FileExists(name)) {
            const String question = ExtractFileName(name) + L" already exists.\nDo you want to replace it?";
            const String caption = Owner->Title.empty() ? String(L"Save as") : Owner->Title;
            if (Application->MessageBox(question, caption, MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) != IDYES) {
                if (Owner) Owner->FilterIndex = type;  // which the dialog still shows
                return S_FALSE;
            }
        }
        // Reached only when nothing stands against the name, so a refused choice never gets into
        // SettledName.
        SettledName = name;
        return S_OK;
    });
}
