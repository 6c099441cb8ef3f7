#pragma once
// Samples, pictures and curves between the editor and files.
//
// A file takes the place of what the editor shows only once all of it was read, and that of an old file only once all
// of it was written: a failure changes nothing, and the user is told.
#include "editor/MEnvEditor.h"
#include "formats/LoadResult.h"
#include "ui/DropSourceEx.h"

class TFavOpenDialog;
class TForm;

class TEditorFiles {
public:
    explicit TEditorFiles(TMEnvEditor& editor);

    // ---- Loading: a sample, or a curve when the editor shows none. False: nothing has changed.
    bool LoadFile(const String& fileName);
    void LoadSampleMenuClick(TObject* sender);
    bool LoadSample(const String& fileName, TLoadResult& result);
    // The same in two steps.
    TLoadedSample ReadSample(const String& fileName, TLoadResult& result) const;
    void ReplaceSample(const TLoadedSample& loaded);
    void FileMenuClick(TObject* sender);  // opens the menu: lists the recent files
    void RecentFileClick(TObject* sender);
    void EnvelopeReloaded();  // inside an edit that has replaced curve or sample: shows the new one

    // ---- Saving. The filter index is the kind of file, unless the name's extension says another.
    void SaveSampleAs(int filterIndex);
    bool SaveSampleFile(TWAVSample& sample, const String& fileName);  // the editor's sample, or one made from it
    void ExportSampleWAV(int mode);                                   // wm24Bit
    void ExportRegions(int kind);                                     // 1: for samplers
    void SaveSampleMenuClick(TObject* sender);
    void SaveSample24BitWavMenuClick(TObject* sender);
    void SaveRegions0MenuClick(TObject* sender);
    void SaveDisplayMenuClick(TObject* sender);

    // ---- Curves: state files, and a clipboard that all editors share
    void StateFileDialog(bool save);
    void OpenMenuClick(TObject* sender);
    void SaveMenuClick(TObject* sender);
    void CopyMenuClick(TObject* sender);
    void PasteMenuClick(TObject* sender);
    bool CanPasteState() const;
    void ReplaceCurve(const TCustomMEnvelope& curve);  // by one of the same kind; without an undo step
    // While the dialog is open, the editor shows the chosen file's curve.
    void ShowPreview(bool value);  // hides it for a while
    void EndPreview();             // the dialog brings nothing back any more

    // ---- Dragging the selected audio to other programs. The file is written when it is dropped.
    void DragSampleOut(const String& folder, const String& defaultName);
    String ExportFileName(const String& defaultName) const;  // without folder and extension
    bool IsDraggingOut() const { return DragWAV->IsDragging(); }

private:
    void RememberFolder(const String& fileName);
    void BuildRecentFilesMenu();

    bool AskSaveName(TFavOpenDialog& dialog, const wchar_t* extension, bool unique);
    bool SaveSampleOfKind(int kind, const String& fileName);
    bool SaveMP3(const String& fileName);
    bool SaveCompressedWAV(const String& fileName);
    bool BeginSaving(const std::function<bool()>& askForOptions);
    int WriteRegions(const String& prefix, int kind, String& reason);
    void SaveDisplay(const String& fileName);
    void PaintForExport(TDIB& picture);

    bool LoadCurve(const String& fileName);
    std::unique_ptr<TCustomMEnvelope> ReadStateFile(const String& fileName);
    void SaveState(TFavOpenDialog& dialog);
    void OpenState(TFavOpenDialog& dialog);
    void PreviewStateFile(TObject* sender);

    void DragWAVDrop(TObject*, TDragType, bool& continueDrop);
    std::unique_ptr<TDIB> PaintThumbnail();

    TMEnvEditor& Editor;
    const TOwned<TDropFileSource> DragWAV;
    String DragFileName;  // of the drag under way
    // While the user looks through state files: the curve that he had, and the one that is shown.
    std::unique_ptr<TCustomMEnvelope> OwnCurve, PreviewedCurve;
    TSampleOrigin OwnOrigin;
};

// Runs what writes a file. False: it has failed, and the user knows why.
bool TryWriting(const String& failure, const std::function<void()>& write);

// ---- For all file dialogs of the editor

void OfferSampleFiles(TFavOpenDialog& dialog);  // those that can be loaded

// Runs the dialog with favourite folders, which are kept under that name. False also when the editor has gone.
constexpr const wchar_t *AudioFavorites = L"Favorite audio dirs", *Favorites = L"Favorite dirs";
bool RunFavoriteDialog(TMEnvEditor& editor, TFavOpenDialog& dialog, const wchar_t* favorites);
