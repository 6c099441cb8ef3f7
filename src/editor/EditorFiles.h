#pragma once
// Samples, pictures and curves between the editor and files.
//
// A file takes the place of what the editor shows only once all of it was read, and an old file that of a new one only
// once all of that was written: a failure changes nothing, and the user is told.
#include "editor/MEnvEditor.h"
#include "ui/DropSourceEx.h"

class TFavOpenDialog;

// The types that the load dialog offers; the last one, which is chosen at first, covers them all.
extern const wchar_t* const SampleFileFilter;
constexpr int SupportedSoundFiles = 8;

class TEditorFiles {
public:
    explicit TEditorFiles(TMEnvEditor& editor);
    ~TEditorFiles();

    // ---- Loading: a sample, or a curve when the editor shows none. False: nothing has changed.
    bool LoadFile(const String& fileName);
    void LoadSampleMenuClick(TObject* sender);
    void FileMenuClick(TObject* sender);  // opens the menu: lists the recent files
    void RecentFileClick(TObject* sender);

    // ---- Saving. The filter index is the kind of file, unless the name's extension says another.
    void SaveSampleAs(int filterIndex);
    bool SaveSampleFile(TWAVSample& sample, const String& fileName);  // which is the editor's sample, or made from it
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
    bool LoadStateFile(const String& fileName);  // of the same kind of curve only; without an undo step
    void EnvelopeReloaded();                     // inside an edit that has replaced curve or sample: shows the new one

    // ---- Dragging the selected audio to other programs. The file is written when it is dropped.
    void DragSampleOut(const String& folder, const String& defaultName);
    String ExportFileName(const String& defaultName) const;  // without folder and extension
    bool IsDraggingOut() const { return DragWAV->IsDragging(); }

private:
    bool RunDialog(TFavOpenDialog& dialog, const wchar_t* favorites);  // with the favourite folders of that name
    void RememberFolder(const String& fileName);

    TMEnvEditor& Editor;
    const TOwned<TDropFileSource> DragWAV;
    String DragFileName;  // of the drag under way
};
