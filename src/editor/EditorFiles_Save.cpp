// Saving and exporting.
#include <cmath>
#include <utility>

#include "controls/text/QuickLabels.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/StoredText.h"
#include "core/WinTools.h"
#include "editor/EditorFiles.h"
#include "editor/EditorParts.h"
#include "editor/ExportOptions.h"
#include "formats/CompressedWAV.h"
#include "formats/SmpLoader.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/SmpSaver_MP3.h"
#include "formats/WAVFiles.h"
#include "graphics/DIB.h"
#include "ui/forms/FavOpenDialog.h"
#include "vcl/Application.h"

namespace {

const wchar_t* const waveFilter = L"Microsoft wave file (*.wav)|*.wav";
const wchar_t* const saveFilter =
    L"Microsoft wave file (*.wav)|*.wav|Microsoft compressed wave file (*.wav)|*.wav|WavPack audio file (*.wv)|*.wv|"
    L"MPEG 3 audio file (*.mp3)|*.mp3|Ogg Vorbis audio file (*.ogg)|*.ogg|FLAC audio file (*.flac)|*.flac";
enum TFileKind { fkWAV = 1, fkCompressedWAV, fkWavPack, fkMP3, fkOgg, fkFLAC };  // the types of saveFilter

int FileKindOf(const String& fileName, int filterIndex) {
    static constexpr struct {
        const wchar_t* Extension;
        TFileKind Kind;
    } kinds[] = {{L".flac", fkFLAC}, {L".ogg", fkOgg}, {L".mp3", fkMP3}, {L".wv", fkWavPack}};
    const String extension = ExtractFileExt(fileName);
    for (const auto& kind : kinds)
        if (SameText(extension, kind.Extension)) return kind.Kind;
    return SameText(extension, L".wav") ? std::min<int>(filterIndex, fkCompressedWAV) : filterIndex;
}

void CheckWritten(int result, const String& fileName) {
    if (result) throw Exception(fileName + L" can't be written.");
}

void CheckLibrary(bool isThere) {
    if (!isThere) throw Exception(MissingLibrary);
}

void NameProgress(const String& fileName) {
    ThreadProgress().Caption = L"Saving: " + ExtractFileNameNoExt(fileName);
}

}  // namespace

bool TryWriting(const String& failure, const std::function<void()>& write) {
    String reason;
    try {
        const TWaitCursor wait;
        write();
        return true;
    } catch (const Exception& e) {
        reason = e.Message();
    } catch (const std::bad_alloc&) {
        reason = L"There is not enough memory.";
    }
    HintMessageBox(failure + L"|" + reason, MB_ICONERROR);
    return false;
}

// A dialog that proposes the sample's own name with another extension, and remembers the folder.
bool TEditorFiles::AskSaveName(TFavOpenDialog& dialog, const wchar_t* extension, bool unique) {
    dialog.DefaultExt = extension;
    dialog.InitialDir = Editor.GetDataFolder();
    const String& current = Editor.Sample->FileName;
    if (!current.empty()) {
        dialog.FileName = ChangeFileExt(current, extension);
        if (unique) dialog.FileName = MakeUniqueFileName(dialog.FileName);
    } else if (unique) {
        dialog.FileName = String(L"untitled") + extension;
    }
    const bool isPicture = String(extension) == L".png";
    if (!RunFavoriteDialog(Editor, dialog, isPicture ? Favorites : AudioFavorites) || !Editor.Sample) return false;
    RememberFolder(dialog.FileName);
    return true;
}

// ---- Save sample as

void TEditorFiles::SaveSampleMenuClick(TObject*) {
    SaveSampleAs(fkWAV);
}

void TEditorFiles::SaveSampleAs(int filterIndex) {
    if (!Editor.Sample) return;
    Editor.EndWork();  // a recording gets its end
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    const TOwned<TFavSaveDialog> dialog(Create<TFavSaveDialog>(nullptr));
    dialog->Filter = saveFilter;
    dialog->FilterIndex = filterIndex;
    dialog->Options = {ofOverwritePrompt, ofNoReadOnlyReturn};
    if (!AskSaveName(*dialog, L".wav", true)) return;
    const String& fileName = dialog->FileName;
    NameProgress(fileName);
    if (SaveSampleOfKind(FileKindOf(fileName, dialog->FilterIndex), fileName))
        ReportProgressText(&Editor, fileName + L" saved.", 0, 0);
}

bool TEditorFiles::SaveSampleOfKind(int kind, const String& fileName) {
    const auto withOptions = [&](TMEOggOptionsForm::TMode mode, auto write) {
        const TOwned<TMEOggOptionsForm> form(Create<TMEOggOptionsForm>(Application));
        form->Setup(Editor, mode);
        return BeginSaving([&] { return form->ShowModal() == mrOk; }) &&
               TryWriting(L"Failed saving.", [&] { write(*Editor.Sample, *form); });
    };
    switch (kind) {
        case fkCompressedWAV:
            return SaveCompressedWAV(fileName);
        case fkWavPack:
            return withOptions(TMEOggOptionsForm::WavPack, [&](TWAVSample& sample, const TMEOggOptionsForm& form) {
                SaveWavPackFile(sample, fileName, int(std::lround(form.GetQuality())));
            });
        case fkMP3:
            return SaveMP3(fileName);
        case fkOgg:
            return withOptions(TMEOggOptionsForm::OggVorbis, [&](TWAVSample& sample, const TMEOggOptionsForm& form) {
                CheckLibrary(BindPellwickLibrary());
                CheckWritten(SaveOggFile(sample, fileName, form.GetQuality()), fileName);
            });
        case fkFLAC:
            return withOptions(TMEOggOptionsForm::FLAC, [&](TWAVSample& sample, const TMEOggOptionsForm& form) {
                CheckLibrary(BindPellwickLibrary());
                CheckWritten(SaveFLACFile(sample, fileName, form.GetBitDepth(), form.GetQuality()), fileName);
            });
        default:
            Editor.Commands->MixdownBeforeSave();
            return SaveSampleFile(*Editor.Sample, fileName);
    }
}

// Who cancels the options keeps his curves as curves. Also false when the editor has lost its sample meanwhile.
bool TEditorFiles::BeginSaving(const std::function<bool()>& askForOptions) {
    const TWeakRef<TMEnvEditor> editor(&Editor);
    if (!askForOptions() || !editor || !Editor.Sample) return false;
    Editor.Commands->MixdownBeforeSave();
    return true;
}

bool TEditorFiles::SaveMP3(const String& fileName) {
    const TOwned<TMEMP3OptionsForm> form(Create<TMEMP3OptionsForm>(Application));
    form->Setup(Editor);
    return BeginSaving([&] { return form->ShowModal() == mrOk; }) && TryWriting(L"Failed saving.", [&] {
               CheckLibrary(BindLAMELibrary());
               CheckWritten(SaveMP3File(*Editor.Sample, fileName, form->GetBitrate(), nullptr), fileName);
           });
}

bool TEditorFiles::SaveCompressedWAV(const String& fileName) {
    TCompressedWAVSample coded(*Editor.Sample, false);
    if (!BeginSaving([&] { return coded.ChooseFormat(true); })) return false;
    const TWaitCursor wait;
    coded.Assign(*Editor.Sample, spAll);
    if (coded.Length != Editor.Sample->Length) throw EOutOfMemory();
    if (coded.Compress()) return SaveSampleFile(coded, fileName);
    HintMessageBox(L"Failed encoding.", 0);
    return false;
}

// Under another name the sample no longer goes by a title that was its old file's name; any other is the user's. A
// compressed copy sounds different: the sample counts as modified until it has a file that holds all of it.
bool TEditorFiles::SaveSampleFile(TWAVSample& sample, const String& fileName) {
    const String oldName = ExtractFileNameNoExt(Editor.Sample->FileName);
    const bool isRenamed = !SameText(ExtractFileNameNoExt(fileName), oldName);
    const String title = isRenamed && SameText(Editor.Sample->Title, oldName) ? String() : Editor.Sample->Title;
    const auto write = [&] {
        const String oldTitle = std::exchange(sample.Title, title);
        try {
            SaveWAVFile(sample, fileName);
        } catch (...) {  // before the user hears of it: the sample may be another one afterwards
            sample.Title = oldTitle;
            throw;
        }
    };
    if (!TryWriting(L"Failed saving.", write)) return false;
    {
        const TEditorEdit edit(Editor, MEUpdate_Selection, false);  // the owner shows the name
        Editor.Sample->FileName = fileName;
        Editor.Sample->Title = title;
        const bool isCopy = &sample != Editor.Sample;
        TSampleOrigin origin = Editor.Origin();
        origin.Modified = isCopy;
        origin.IsOwn &= isCopy;
        origin.File = isCopy ? TFileMark() : TFileMark(fileName);
        origin.MissingFile.clear();
        Editor.SetOrigin(std::move(origin));
    }
    Editor.SetStatusText(L"Saved.");
    return true;
}

// ---- 24 bits

void TEditorFiles::SaveSample24BitWavMenuClick(TObject*) {
    ExportSampleWAV(wm24Bit);
}

void TEditorFiles::ExportSampleWAV(int mode) {
    if (!Editor.Sample) return;
    Editor.EndWork();
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    const TOwned<TFavSaveDialog> dialog(Create<TFavSaveDialog>(nullptr));
    dialog->Filter = waveFilter;
    dialog->Options = {ofOverwritePrompt, ofNoReadOnlyReturn};
    if (!AskSaveName(*dialog, L".wav", true)) return;
    Editor.Commands->MixdownBeforeSave();
    const String& fileName = dialog->FileName;
    NameProgress(fileName);
    if (!TryWriting(L"Failed exporting.", [&] { SaveWAVFile(*Editor.Sample, fileName, mode); })) return;
    Editor.SetStatusText(L"Exported.");
    ReportProgressText(&Editor, fileName + L" saved.", 0, 0);
}

// ---- Regions

void TEditorFiles::SaveRegions0MenuClick(TObject* sender) {
    ExportRegions(int(static_cast<TMenuItem*>(sender)->Tag));
}

void TEditorFiles::ExportRegions(int kind) {
    if (!Editor.Sample) return;
    Editor.EndWork();
    const TOwned<TFavSaveDialog> dialog(Create<TFavSaveDialog>(nullptr));
    dialog->Filter = waveFilter;
    dialog->Options = {ofNoReadOnlyReturn};
    if (!AskSaveName(*dialog, L".wav", false)) return;
    Editor.Commands->MixdownBeforeSave();

    String reason;
    const int failed = WriteRegions(ChangeFileExt(dialog->FileName, L"") + L" - ", kind, reason);
    if (!failed) return Editor.SetStatusText(L"Saved.");
    const String count = IntToStr(failed) + L" of " + IntToStr(Editor.Sample->RegionCount());
    Editor.SetStatusText(L"Failed saving " + count + L" regions.");
    HintMessageBox(L"Failed saving.|" + count + L" regions couldn't be saved. " + reason, MB_ICONERROR);
}

// Returns how many couldn't be written. Samplers get one note for each, and nothing that they would loop.
int TEditorFiles::WriteRegions(const String& prefix, int kind, String& reason) {
    const TWaitCursor wait;
    TWAVSample& sample = *Editor.Sample;
    const int flags = kind ? wwNoLoop | wwNoRegions : 0, rootNote = sample.RootNote, count = sample.RegionCount();
    int failed = 0;
    for (int i = 0; i < count; i++) {
        const String name = SanitizeFileName(TextToString(sample.GetRegionName(i)));  // from a file: it may be a path
        const String fileName = MakeUniqueFileName(prefix + name + L".wav");
        NameProgress(fileName);
        ReportProgress(&Editor, i, count - 1);
        try {
            if (kind) sample.RootNote = sample.GetRegionNote(i);
            SaveWAVRange(sample, fileName, sample.GetRegion(i)->SampleStart, sample.GetRegionEnd(i), flags, wmStored);
        } catch (const Exception& e) {
            if (!failed++) reason = e.Message();
        }
        sample.RootNote = rootNote;
    }
    return failed;
}

// ---- The view

void TEditorFiles::SaveDisplayMenuClick(TObject*) {
    if (!Editor.Sample) return;
    const TOwned<TFavSaveDialog> dialog(Create<TFavSaveDialog>(nullptr));
    dialog->Filter = L"Portable Network Graphics (*.png)|*.png";
    dialog->Options = {ofOverwritePrompt, ofNoReadOnlyReturn};
    if (!AskSaveName(*dialog, L".png", false)) return;
    if (TryWriting(L"Failed saving.", [&] { SaveDisplay(dialog->FileName); })) Editor.SetStatusText(L"Saved.");
}

void TEditorFiles::SaveDisplay(const String& fileName) {
    const float scale = Editor.Metrics().ScaleFactor;
    const int width = Editor.EnvVisual->Width(), height = Editor.EnvVisual->Height(), footer = int(18 * scale);
    TDIB picture(width, height + footer, 32);
    picture.FillRect(picture.GetBoundsRect(), TPixel(0xFF000000));
    PaintForExport(picture);

    TQuickFont font;
    font.SetName(L"P_Large");
    TRect line = {int(3 * scale), height, width, height + footer};
    constexpr int textFlags = QFT_VCenter | QFT_MiddleEllipsis | QFT_ShowAmpersand;
    picture.DrawText(font, Editor.Sample->GetDescription(0), line, textFlags, TPixel(0xFFE0E0E0), 272);
    picture.SaveToPNGFile(fileName);
}

// Spectrograms finer than they are on the screen.
void TEditorFiles::PaintForExport(TDIB& picture) {
    constexpr int exportResolution = 0x10000;
    struct TViewResolution {
        TMEnvEditor& Editor;
        ~TViewResolution() { Editor.View->ApplySpectrumSettings(0); }
    } const restore{Editor};
    Editor.View->ApplySpectrumSettings(exportResolution);
    PaintControlToDIB(Editor.EnvVisual, picture, 0, 0);
}
