#include "ui/forms/FavOpenDialog.h"

#include <shellapi.h>

#include <algorithm>

#include "core/AllTools.h"
#include "ui/forms/FileDialogEvents.h"
#include "vcl/Forms.h"
#include "vcl/Registry.h"

// ---- Favourite folders

static String WithoutBackslash(String folder) {
    RemoveTrailingBackslash(folder);
    return folder;
}

int TFavOpenDialog::IndexOfFavorite(const String& folder) const {
    return FFavorites.IndexOf(WithoutBackslash(folder));
}

void TFavOpenDialog::AddFavorite(const String& folder, bool atFront) {
    if (folder.empty() || MaxCount <= 0) return;
    const int old = IndexOfFavorite(folder);
    if (old >= 0) FFavorites.Delete(old);
    while (FFavorites.Count() >= MaxCount) FFavorites.Delete(FFavorites.Count() - 1);
    FFavorites.Insert(atFront ? 0 : FFavorites.Count(), WithoutBackslash(folder));
}

void TFavOpenDialog::TakeFavorites(const TStringList& folders) {
    std::vector<String> first;  // copied: they may be our own
    for (int i = 0; i < folders.Count() && i < MaxCount; i++) first.push_back(folders[i]);
    FFavorites.Clear();
    for (const String& folder : first) AddFavorite(folder, false);
}

void TFavOpenDialog::ShareFavorites() {
    if (FAssociated) FAssociated->TakeFavorites(FFavorites);
}

void TFavOpenDialog::SetFavorites(const TStringList& folders) {
    TakeFavorites(folders);
    ShareFavorites();
}

void TFavOpenDialog::SetAssociated(TFavOpenDialog* dialog) {
    if (dialog != this) FAssociated = dialog;
}

void TFavOpenDialog::FavFromRegistry(HKEY root, const String& key) {
    TRegistry registry(root, KEY_READ);
    const auto stored = registry.OpenKey(key, false) ? registry.ReadInteger(L"Count") : std::nullopt;
    if (stored) {
        const int count = std::min(*stored, registry.ValueCount());  // a damaged number mustn't take for ever
        FFavorites.Clear();
        for (int i = 0; i < count; i++) FFavorites.Add(registry.ReadString(IntToStr(i)).value_or(String()));
    }
    ShareFavorites();
}

void TFavOpenDialog::FavToRegistry(HKEY root, const String& key) {
    TRegistry registry(root, KEY_READ | KEY_WRITE);
    if (!registry.OpenKey(key, true)) throw ERegistryException(L"Failed to create key " + key);
    registry.WriteInteger(L"Count", FFavorites.Count());
    for (int i = 0; i < FFavorites.Count(); i++) registry.WriteString(IntToStr(i), FFavorites[i]);
}

// The name that the shell shows for a folder. Drives always have that one.
String TFavOpenDialog::FavoriteText(const String& folder) const {
    const String path = folder + L"\\";
    SHFILEINFOW info{};
    const bool wantsName = !ShowFullPath || path.size() < 4;
    if (wantsName && SHGetFileInfoW(path.c_str(), 0, &info, sizeof info, SHGFI_DISPLAYNAME) && info.szDisplayName[0])
        return info.szDisplayName;
    return path;
}

// ---- Extensions

static String LowerExt(const String& name) {
    return LowerCase(ExtractFileExt(name));
}

// Calls use(name, mask) for each type until it returns false.
template <class Use>
static void ForTypes(std::wstring_view filter, Use use) {
    const auto next = [&filter] {
        const size_t bar = std::min(filter.find(L'|'), filter.size());
        const std::wstring_view part = filter.substr(0, bar);
        filter.remove_prefix(std::min(bar + 1, filter.size()));
        return String(part);
    };
    for (String name = next(); !name.empty(); name = next())
        if (!use(name, next())) return;
}

String TFavOpenDialog::GetFilter(int index) const {
    String extension;
    ForTypes(Filter, [&](const String&, const String& mask) {
        if (--index > 0) return true;
        if (index == 0 && mask.find(L';') == String::npos) extension = ExtractFileExt(mask);
        return false;
    });
    return extension == L".*" ? String() : extension;
}

String TFavOpenDialog::GetCurrentExt() const {
    const String extension = FilterIndex >= 0 ? GetFilter(FilterIndex) : String();
    return extension.empty() ? DefaultExt : extension;
}

// Several types may have the same one: the chosen type stays then.
void TFavOpenDialog::SelectFilterForExt(const String& extension) {
    if (SameText(GetFilter(FilterIndex), extension)) return;
    for (int i = 1; !GetFilter(i).empty(); i++)
        if (SameText(GetFilter(i), extension)) {
            FilterIndex = i;
            return;
        }
}

String TFavOpenDialog::FixExtension(const String& name, bool appendMode, bool replaceKnown) {
    const String extension = LowerExt(name);
    String current = GetCurrentExt();
    if (SameText(extension, current)) return name;
    if (appendMode) return extension.empty() ? name + current : name;
    String result = name;
    for (int i = 1; !GetFilter(i).empty(); i++) {
        if (!SameText(GetFilter(i), extension)) continue;
        if (replaceKnown)
            result.resize(result.size() - extension.size());
        else
            current.clear();
        break;
    }
    if (!current.empty() && !result.empty()) result += (current[0] == L'.' ? L"" : L".") + current;
    SelectFilterForExt(ExtractFileExt(result));
    return result;
}

String TFavOpenDialog::FinalName(const String& name) {
    if (IsSaving()) return FixExtension(name, false, false);
    return FileExists(name) ? name : FixExtension(name, true, false);
}

// ---- The dialog

static DWORD SystemOptions(TOpenOptions options, bool isSaving) {
    static constexpr struct {
        TOpenOption Option;
        DWORD Flag;
    } table[] = {
        {ofReadOnly, FOS_NOREADONLYRETURN},
        {ofNoChangeDir, FOS_NOCHANGEDIR},
        {ofNoValidate, FOS_NOVALIDATE},
        {ofAllowMultiSelect, FOS_ALLOWMULTISELECT},
        {ofExtensionDifferent, FOS_STRICTFILETYPES},
        {ofPathMustExist, FOS_PATHMUSTEXIST},
        {ofFileMustExist, FOS_FILEMUSTEXIST},
        {ofCreatePrompt, FOS_CREATEPROMPT},
        {ofShareAware, FOS_SHAREAWARE},
        {ofNoReadOnlyReturn, FOS_NOREADONLYRETURN},
        {ofNoTestFileCreate, FOS_NOTESTFILECREATE},
        {ofNoDereferenceLinks, FOS_NODEREFERENCELINKS},
        {ofDontAddToRecent, FOS_DONTADDTORECENT},
        {ofForceShowHidden, FOS_FORCESHOWHIDDEN},
    };
    // Whether a file may be saved over is asked when its final name is known.
    DWORD flags = FOS_DEFAULTNOMINIMODE | FOS_FORCEFILESYSTEM;
    for (const auto& entry : table)
        if (options.Has(entry.Option)) flags |= entry.Flag;
    return isSaving ? flags & ~DWORD(FOS_ALLOWMULTISELECT) : flags;
}

void TFavOpenDialog::Prepare(IFileDialog& dialog) {
    std::vector<std::pair<String, String>> types;
    ForTypes(Filter, [&](const String& name, const String& mask) {
        types.emplace_back(name, mask);
        return true;
    });
    std::vector<COMDLG_FILTERSPEC> specs;
    for (const auto& [name, mask] : types) specs.push_back({name.c_str(), mask.c_str()});
    if (!specs.empty()) {
        dialog.SetFileTypes(UINT(specs.size()), specs.data());
        dialog.SetFileTypeIndex(UINT(std::max(FilterIndex, 1)));
    }
    dialog.SetOptions(SystemOptions(Options, IsSaving()));
    if (!Title.empty()) dialog.SetTitle(Title.c_str());
    const String extension = DefaultExt.substr(!DefaultExt.empty() && DefaultExt[0] == L'.');
    if (!extension.empty()) dialog.SetDefaultExtension(extension.c_str());
    const String folder = ExtractFilePath(FileName);
    if (const auto item = FolderItem(DirectoryExists(folder) ? folder : InitialDir)) dialog.SetFolder(item.Get());
    dialog.SetFileName(ExtractFileName(FileName).c_str());
}

// Ends the dialog as if the user had cancelled it, and first a message of its own, such as "File does not exist".
// TSystemDialogScope would also answer what the host asks meanwhile. The dialog's window stays until Show returns: if
// the host closes its main window before, it mustn't go with that.
static void Cancel(IFileDialog& dialog) {
    TComRef<IOleWindow> self;
    HWND window = nullptr;
    if (SUCCEEDED(dialog.QueryInterface(__uuidof(IOleWindow), self.Put()))) self->GetWindow(&window);
    if (!window) return;  // it isn't open yet
    const auto endMessage = [](HWND message, LPARAM owner) -> BOOL {
        if (GetWindow(message, GW_OWNER) == HWND(owner)) EndDialog(message, IDCANCEL);
        return TRUE;
    };
    EnumThreadWindows(GetCurrentThreadId(), endMessage, LPARAM(window));
    dialog.Close(HRESULT_FROM_WIN32(ERROR_CANCELLED));
    EndDialog(window, IDCANCEL);  // outside of the dialog's own calls, Close may do nothing
    SetWindowLongPtrW(window, GWLP_HWNDPARENT, 0);
}

bool TFavOpenDialog::Execute() {
    if (Running) return false;
    const TCallScope scope;
    const TComUser com;
    const TWeakRef self(this);
    if (!IsSaving() && SetInitDirFrom1st && FFavorites.Count()) InitialDir = FFavorites[0];

    TComRef<IFileDialog> dialog;
    const HRESULT created = CoCreateInstance(IsSaving() ? __uuidof(FileSaveDialog) : __uuidof(FileOpenDialog), nullptr,
                                             CLSCTX_INPROC_SERVER, __uuidof(IFileDialog), dialog.Put());
    if (FAILED(created)) throw EOSError(DWORD(created));
    Prepare(*dialog.Get());
    if (FAssociated) TakeFavorites(FAssociated->FFavorites);

    HRESULT shown;
    TComRef<TFileDialogEvents> events;
    events.Take(new TFileDialogEvents(*this, *dialog.Get()));
    {
        DWORD cookie = 0;
        const HRESULT advised = dialog->Advise(events.Get(), &cookie);
        if (FAILED(advised)) throw EOSError(DWORD(advised));
        Running = dialog.Get();
        const HWND owner = Application->DialogOwner();
        // Which the dialog itself disables
        TModalScope modal(owner, [&dialog] { Cancel(*dialog.Get()); });
        shown = dialog->Show(owner);
        if (self) Running = nullptr;
        dialog->Unadvise(cookie);
        modal.Finish();
    }
    if (!self) return false;
    ShareFavorites();
    if (shown != S_OK) return false;

    Files = ResultsOf(*dialog.Get());
    if (IsSaving())
        Files = {events->SettledName};
    else if (Files.size() == 1)
        Files[0] = FinalName(Files[0]);
    if (Files.empty() || Files[0].empty()) return false;
    FileName = Files[0];
    return true;
}
