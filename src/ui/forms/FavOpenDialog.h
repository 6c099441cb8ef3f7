#pragma once
// The system's file dialogs with a menu of favourite folders in them.
//
//     const TOwned<TFavSaveDialog> dialog(Create<TFavSaveDialog>(nullptr));
//     dialog->Filter = L"WAV files|*.wav|AIFF files|*.aif";
//     dialog->DefaultExt = L".wav";
//     dialog->FavFromRegistry(HKEY_CURRENT_USER, settingsPath + L"\\Favorite dirs");
//     if (dialog->Execute()) Save(dialog->FileName);
//     dialog->FavToRegistry(HKEY_CURRENT_USER, settingsPath + L"\\Favorite dirs");
//
// FileName always ends up with an extension that fits the chosen type. With ofOverwritePrompt no existing file is saved
// over unasked.
#include "vcl/StringList.h"
#include "vcl/WinControls.h"

enum TOpenOption {
    ofReadOnly,
    ofOverwritePrompt,
    ofNoChangeDir,
    ofNoValidate,
    ofAllowMultiSelect,
    ofExtensionDifferent,  // only files of the listed types
    ofPathMustExist,
    ofFileMustExist,
    ofCreatePrompt,
    ofShareAware,
    ofNoReadOnlyReturn,
    ofNoTestFileCreate,
    ofNoDereferenceLinks,
    ofDontAddToRecent,
    ofForceShowHidden,
};
using TOpenOptions = TSet<TOpenOption>;

class TFavOpenDialog : public TComponent {
public:
    // ---- What the dialog shows
    String Title;
    String Filter;        // "WAV files|*.wav|All audio files|*.wav;*.aif"
    int FilterIndex = 1;  // the first type is 1
    String DefaultExt;    // with its dot
    String InitialDir;
    TOpenOptions Options;

    bool Execute();  // true: the user chose a file
    String FileName;
    std::vector<String> Files;  // all that were chosen, with ofAllowMultiSelect

    TNotifyEvent OnSelectionChange, OnFolderChange, OnTypeChange;

    // ---- Favourite folders
    const TStringList& Favorites() const { return FFavorites; }
    void SetFavorites(const TStringList& folders);  // at most MaxCount
    int MaxCount = 16;
    bool ShowFullPath = false;       // instead of the names that the shell gives folders
    bool SetInitDirFrom1st = false;  // opening begins in the first one
    TFavOpenDialog* Associated() const { return FAssociated; }
    void SetAssociated(TFavOpenDialog* dialog);  // shares its folders with this one
    void FavFromRegistry(HKEY root, const String& key);
    void FavToRegistry(HKEY root, const String& key);
    void AddFavorite(const String& folder, bool atFront);

    // ---- Extensions
    String GetFilter(int index) const;  // ".wav" of the type "*.wav"; nothing when it has several
    // The name with the extension of the chosen type, unless it has a known one. AppendMode: only where there is none.
    // ReplaceKnown: instead of a known one.
    String FixExtension(const String& name, bool appendMode, bool replaceKnown);

protected:
    virtual bool IsSaving() const { return false; }

private:
    friend class TFileDialogEvents;
    void Prepare(struct IFileDialog& dialog);
    String GetCurrentExt() const;
    void SelectFilterForExt(const String& extension);
    String FinalName(const String& name);
    void TakeFavorites(const TStringList& folders);
    int IndexOfFavorite(const String& folder) const;
    String FavoriteText(const String& folder) const;
    void ShareFavorites();

    TStringList FFavorites;
    TWeakRef<TFavOpenDialog> FAssociated;
    struct IFileDialog* Running = nullptr;
};

class TFavSaveDialog : public TFavOpenDialog {
protected:
    bool IsSaving() const override { return true; }
};
