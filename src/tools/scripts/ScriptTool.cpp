#include "tools/scripts/ScriptTool.h"

#include <mmsystem.h>

#include <cstring>
#include <tuple>

#include "core/AllTools.h"
#include "core/SysTools.h"
#include "core/WinTools.h"
#include "editor/EditorFolders.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/EditorTools.h"
#include "tools/scripts/ScriptSample.h"

namespace scripting {

TMEnvEditor* CurrentEditorFrame = nullptr;
TScriptManager* CurrentScriptManager = nullptr;
TEditor* CurrentScriptEditor = nullptr;

namespace {

// From the menu's click to the exchange of the samples.
struct TRun {
    explicit TRun(TMEnvEditor& editor) : Editor(&editor), Witness(Create<TForm>(nullptr)) {
        editor.Tools->AddDialog(*Witness);
        CurrentEditorFrame = &editor;
        Current = this;
    }
    TRun(const TRun&) = delete;
    ~TRun() {
        CurrentEditorFrame = nullptr;
        Current = nullptr;
    }
    bool HasEditor() const { return Editor && Editor->Tools->HasDialog(*Witness); }

    static TRun* Current;

private:
    const TWeakRef<TMEnvEditor> Editor;
    const TOwned<TForm> Witness;  // never shown: the editor releases its dialogs when it goes or gets another sample
};
TRun* TRun::Current = nullptr;

// ---- Messages

bool ShowScriptMessage(const TScriptManager* manager, const String& fileName, TScriptDialog::TMode mode,
                       const String& text) {
    const TOwned<TScriptDialog> dialog(Create<TScriptDialog>(Application));
    dialog->Setup(*CurrentEditorFrame);
    dialog->SetMode(mode);
    dialog->ScriptFile = fileName;
    String shown = text;
    if (mode == TScriptDialog::smCompileError) {
        shown = L"There was an error compiling the script.";
        const TScriptCompiler& compiler = manager->Compiler;
        for (int i = 0; i < compiler.ErrorCount(); i++)
            shown += L"\r\n" + Utf8ToString(compiler.GetErrorMessage(i)) + L" at line " +
                     IntToStr(compiler.GetErrorLineNumber(i) + 1) + L": " + Utf8ToString(compiler.GetErrorLine(i));
    } else if (mode == TScriptDialog::smRunError && text.empty()) {
        shown = L"Error while running:\r\n" + manager->LastError;
    }
    dialog->SetDescription(shown);
    return dialog->Execute();
}

void ShowMessage(std::string_view text) {
    ShowScriptMessage(nullptr, {}, TScriptDialog::smMessage, Utf8ToString(text));
}

// ---- One attempt

// True: the user wants to try again.
bool Attempt(TMEnvEditor& editor, TWAVSample& sample, const String& fileName) {
    TStringList file;
    file.LoadFromFile(fileName);
    const String folder = ExtractFilePath(fileName);
    TScriptManager manager;
    manager.UnitPaths = {folder, EditorFolder(DataFolder) + L"Scripts\\"};
    manager.DllPaths = {folder};
    if (!CompileEditorScript(manager, file.GetText()))
        return ShowScriptMessage(&manager, fileName, TScriptDialog::smCompileError, {});

    TEditor scriptEditor(editor, sample);
    struct Current {
        Current(TScriptManager& manager, TEditor& editor) {
            CurrentScriptManager = &manager;
            CurrentScriptEditor = &editor;
        }
        ~Current() {
            CurrentScriptManager = nullptr;
            CurrentScriptEditor = nullptr;
        }
    } const current(manager, scriptEditor);
    TEditor* editorObject = &scriptEditor;
    TSample* sampleObject = scriptEditor.GetSample();
    std::string path = StringToUtf8(folder);
    manager.Program.SetAddress(manager.FindName("Editor"), &editorObject);
    manager.Program.SetAddress(manager.FindName("EditorSample"), &sampleObject);
    manager.Program.SetAddress(manager.FindName("ScriptPath"), &path);

    bool again = false;
    const bool succeeded = manager.Run(fileName);
    CheckEditor();
    if (!succeeded) again = ShowScriptMessage(&manager, fileName, TScriptDialog::smRunError, {});
    if (manager.ReleaseScriptObjects())
        again = ShowScriptMessage(&manager, fileName, TScriptDialog::smRunError,
                                  L"Some objects weren't destroyed by the script.\r\n"
                                  L"Make sure to call Free for every object that's created.");
    return again;
}

// What scripts work on: a copy that sounds like the editor's sample with the curves over it.
std::unique_ptr<TWAVSample> CopyForScript(TMEnvEditor& frame) {
    const TWaitCursor wait;
    auto copy = std::make_unique<TWAVSample>(*frame.Sample, true);
    if (!copy->EnsureInMemory() || copy->Length != frame.Sample->Length) throw EOutOfMemory();
    if (frame.AmpMaps.HasMaps()) frame.AmpMaps.ApplyToSample(*copy);
    copy->ConvertFormat(copy->Channels, sfFloat32);
    return copy;
}

bool IsSame(const TWAVSample& a, const TWAVSample& b) {
    const auto facts = [](const TWAVSample& s) {
        return std::tie(s.Channels, s.Format, s.Length, s.SampleRate, s.Tempo, s.RootNote, s.Title, s.Comment, s.Loop,
                        s.Regions);
    };
    return facts(a) == facts(b) && (a.IsEmpty() || !std::memcmp(a.FramePtr(0), b.FramePtr(0), size_t(a.DataSize())));
}

}  // namespace

void CheckEditor() {
    if (TRun::Current && TRun::Current->HasEditor()) return;
    script::Error error("The editor has been closed");
    error.stops = true;
    throw error;
}

bool CompileEditorScript(TScriptManager& manager, const String& source) {
    using script::Native;
    const TOutsideCall state;
    manager.Prepare();
    TScriptCompiler& compiler = manager.Compiler;
    const auto routine = [&](const char* name, const char* header, const script::NativeRoutine& native) {
        compiler.RegisterHeader(0, header, native);
        manager.AddName(name, 0);
    };
    routine("inc", "procedure inc_(var Value, Increment: integer);",
            Native<[](int64_t& value, int64_t& by) { value += by; }>());
    routine("dec", "procedure dec_(var Value, Decrement: integer);",
            Native<[](int64_t& value, int64_t& by) { value -= by; }>());
    routine("timeGetTime", "function timeGetTime: integer;", Native<[] { return int32_t(::timeGetTime()); }>());
    compiler.RegisterText("CRLF", "\r\n");
    RegisterSampleClasses(manager);
    RegisterDialogClasses(manager);
    routine("ShowMessage", "procedure ShowMessage(const s: AnsiString);", Native<&ShowMessage>());
    routine("ProgressMsg", "procedure ProgressMsg(const Msg: AnsiString; Pos, Total: integer);",
            Native<[](std::string_view text, int position, int total) {
                ReportProgressText(nullptr, Utf8ToString(text), position, total);
            }>());
    const auto variable = [&](const char* name, int type) {
        manager.AddName(name, compiler.RegisterVariable(0, name, type));
    };
    variable("EditorSample", manager.FindName("TSample"));
    variable("Editor", manager.FindName("TEditor"));
    variable("ScriptPath", stText);
    return manager.Compile(source);
}

void RunEditorScript(TMEnvEditor& frame, const String& fileName) {
    if (!frame.Sample) return;
    if (CurrentEditorFrame) throw Exception(L"Another script is still running");
    const TRun run(frame);

    const std::unique_ptr<TWAVSample> copy = CopyForScript(frame);
    TWAVSample& work = *copy;
    const auto takeOver = [&] {
        if (!run.HasEditor()) return;
        frame.SetStatusText({});
        if (IsSame(work, *CopyForScript(frame))) return;  // the user has cancelled it
        work.UpdateRegions();
        work.Changed(false);
        const String step = L"script: " + LowerFirstLetter(ExtractFileNameNoExt(fileName));
        frame.Undo->EditAudio(step, ufNewSound, MEUpdate_All, [&] {
            frame.Sample->Assign(std::move(work), spAllButData | spTakeData);
            frame.View->Refresh();
        });
    };
    try {
        while (Attempt(frame, work, fileName)) {
        }
    } catch (const script::Error&) {  // the editor has gone
    } catch (...) {
        takeOver();
        throw;
    }
    takeOver();
}

}  // namespace scripting
