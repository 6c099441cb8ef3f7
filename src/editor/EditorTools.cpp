#include "editor/EditorTools.h"

#include <shellapi.h>

#include <algorithm>

#include "core/FileTools.h"
#include "editor/BaseModalForm.h"
#include "editor/EditorFolders.h"
#include "editor/EditorMenus.h"
#include "formats/WAVFiles.h"
#include "sample/WAV.h"

std::span<const TEditorTool> EditorToolTable;
void (*RunEditorScript)(TMEnvEditor&, const String&) = nullptr;
void (*FitIntoSelection)(TMEnvEditor&, std::unique_ptr<TWAVSample>) = nullptr;

const TEditorTool* TEditorTools::Find(TToolId id) {
    const auto row = std::ranges::find(EditorToolTable, id, &TEditorTool::Id);
    return row == EditorToolTable.end() ? nullptr : &*row;
}

bool TEditorTools::IsInstalled(TToolId id) {
    const TEditorTool* const tool = Find(id);
    return tool && (!tool->IsInstalled || tool->IsInstalled());
}

static bool IsThere(const TMEnvEditor& editor, TToolNeeds needs) {
    switch (needs) {
        case TToolNeeds::Sample:
            return editor.Sample;
        case TToolNeeds::Frames:
            return editor.Sample && !editor.Sample->IsEmpty();
        case TToolNeeds::Envelope:
            return editor.Envelope;
        case TToolNeeds::ClipboardAudio:
            return editor.Sample && ClipboardHasAudio();
    }
    return false;
}

void TEditorTools::Run(TToolId id) {
    const TEditorTool* const tool = Find(id);
    if (!tool || !IsThere(Editor, tool->Needs)) return;
    if (tool->StopsPlayback) Editor.NotifyHost(TMEHostEvent::StopPlayback);
    tool->Run(Editor);
}

// ---- Previews

std::unique_ptr<TWAVSample> TEditorTools::MakePreviewSample(double seconds, TSurroundings around,
                                                            TFrameRange& range) const {
    TWAVSample& source = *Editor.Sample;
    auto preview = std::make_unique<TWAVSample>();
    preview->Assign(source, spRate | spTempo | spTuning | spFlags);
    preview->SetFormat(source.Channels, source.Format);
    int first, last;
    Editor.GetSelectionFrames(first, last);
    const double wanted = std::max(source.MsToFrames(seconds * 1000), 1.0);
    if (wanted < double(last) - first + 1) last = first + Round(wanted) - 1;
    const int before = Round(std::min(source.MsToFrames(around.BeforeMs), double(first)));
    const int behind = Round(std::min(source.MsToFrames(around.BehindMs), std::max(source.Length - 1.0 - last, 0.0)));
    range = {before, before + last - first};
    first -= before;
    last += behind;
    int to = 0, toLast = last - first;
    preview->PasteFrom(source, first, to, toLast, TPasteMode::Insert, true);
    if (preview->IsEmpty() && !source.IsEmpty()) throw EOutOfMemory();
    if (Editor.AmpMaps.HasMaps()) Editor.AmpMaps.ApplyToSample(*preview, first, source.Length);
    preview->SweepFade(0, preview->Length - 1, true, 1);
    return preview;
}

void TEditorTools::PlayPreviewSample(std::unique_ptr<TWAVSample> sample) {
    if (sample && !sample->IsEmpty()) {
        const int last = sample->Length - 1, fade = sample->Length / 10;
        sample->Fade(std::max(last - fade, 0), last, 1, 0, fsRaisedCosine, 0);
    }
    TWAVSample* const given = sample.release();
    if (!Editor.NotifyHost(TMEHostEvent::PreviewSample, 0, intptr_t(given))) delete given;
}

// ---- Open dialogs

bool TEditorTools::HasDialog(const TForm& dialog) const {
    return std::ranges::any_of(Dialogs, [&](const auto& open) { return open == &dialog; });
}

void TEditorTools::ShowTrials(bool value) {
    for (const auto& dialog : Dialogs)
        if (auto* const tool = dynamic_cast<TMEBaseModalForm*>(dialog.Get())) tool->ShowTrial(value);
}

// ---- Scripts

void TEditorTools::BuildScriptsMenu() {
    TQuickMenuItem* const menu = Editor.Menus->ScriptsMenu;
    if (!menu || !RunEditorScript) return;
    const String extension = L".QXSCRIPT";
    ScriptFiles.Clear();
    FindFiles(EditorFolder(DataFolder) + L"Scripts\\", {&extension, 1}, ScriptFiles, ffRelativeNames);
    for (int i = 0; i < ScriptFiles.Count(); i++) {
        TQuickMenuItem* const item = AddQuickMenuItem(menu, menu->Count(), ChangeFileExt(ScriptFiles[i], L""), {});
        item->OnClick = Bind<&TEditorTools::ScriptItemClick>(this);
        item->Flags += qmfNormalCaption;
        item->Tag = i;
    }
}

void TEditorTools::ScriptItemClick(TObject* sender) {
    const auto index = int(static_cast<TQuickMenuItem*>(sender)->Tag);
    RunScript(EditorFolder(DataFolder) + L"Scripts\\" + ScriptFiles[index]);
}

void TEditorTools::RunScript(const String& fileName) {
    if (fileName.empty() || !RunEditorScript) return;
    const String file = fileName;  // may be the one that changes
    Editor.LastScript = file;      // the editor may be gone when the script ends
    RunEditorScript(Editor, file);
}

void TEditorTools::RunLastScript() {
    RunScript(Editor.LastScript);
}

void TEditorTools::EditScriptMenuClick(TObject*) {
    if (!Editor.LastScript.empty()) OpenTextFile(Editor.LastScript);
}

// The program is named by its full path: otherwise one of that name in the current folder, which is the host's, would
// be run.
void OpenTextFile(const String& fileName) {
    if (!FileExists(fileName)) throw Exception(fileName + L" isn't there.");
    wchar_t windows[MAX_PATH] = {};
    GetSystemWindowsDirectoryW(windows, MAX_PATH);
    const String folder = String(windows) + L"\\", parameters = L"\"" + fileName + L"\"";
    for (const wchar_t* const program : {L"write.exe", L"notepad.exe", L"system32\\notepad.exe"}) {
        const String path = folder + program;
        if (FileExists(path) &&
            intptr_t(ShellExecuteW(nullptr, nullptr, path.c_str(), parameters.c_str(), nullptr, SW_SHOWNORMAL)) > 32)
            return;
    }
    throw Exception(L"No text editor could be started for " + fileName + L".");
}
