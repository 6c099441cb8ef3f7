#pragma once
// The editor's dialogs as the editor sees them. They live in a folder above (tools/), which fills EditorToolTable; a
// menu command whose tool has no row there is greyed. How to write one: tools/ToolForms.h.
#include <span>

#include "editor/MEnvEditor.h"
#include "vcl/Forms.h"

enum class TToolId {
    Properties,
    Amp,
    Stretch,
    PasteStretch,
    DrumStretch,
    PasteDrum,
    ClawMachine,
    Reverb,
    Blur,
    Equalize,
    Denoise,
    AcquireNoise,
    LoopTuner,
    ScaleLevels,
    Decimate,
    EnvFilter,
    SmoothUp,
    CreateSequence,
};

// What must be there, or the command does nothing.
enum class TToolNeeds { Sample, Frames, Envelope, ClipboardAudio };

struct TEditorTool {
    TToolId Id;
    TToolNeeds Needs;
    bool StopsPlayback;
    void (*Run)(TMEnvEditor& editor);  // shows the dialog and does what the user accepted
    bool (*IsInstalled)() = nullptr;   // of a tool that needs more than this library: its menu command hides without
};
extern std::span<const TEditorTool> EditorToolTable;                          // before editors are made
extern void (*RunEditorScript)(TMEnvEditor& editor, const String& fileName);  // the same for scripts
// Lets the user fit a dropped loop into the selection. Without it, drops always concern the whole sample.
extern void (*FitIntoSelection)(TMEnvEditor& editor, std::unique_ptr<TWAVSample> loop);

class TEditorTools {
public:
    explicit TEditorTools(TMEnvEditor& editor) : Editor(editor) {}

    static const TEditorTool* Find(TToolId id);
    static bool IsInstalled(TToolId id);
    void Run(TToolId id);
    template <TToolId Id>
    void MenuClick(TObject*) {
        Run(Id);
    }

    // ---- Scripts
    void BuildScriptsMenu();  // of the files in the data folder's "Scripts"
    void RunScript(const String& fileName);
    void RunLastScript();
    void EditScriptMenuClick(TObject*);  // opens the last script in a text editor

    // ---- What dialogs let the user hear: the selection's beginning, played through the owner
    struct TSurroundings {
        double BeforeMs = 0, BehindMs = 0;
    };
    // With as much of what lies around it. Range is where the selection itself is.
    std::unique_ptr<TWAVSample> MakePreviewSample(double seconds, TSurroundings around, TFrameRange& range) const;
    void PlayPreviewSample(std::unique_ptr<TWAVSample> sample);  // null stops

    // ---- Open dialogs. Hosts close windows and load projects whenever they like.
    void AddDialog(TForm& dialog) { Dialogs.emplace_back(&dialog); }
    bool HasDialog(const TForm& dialog) const;  // False: it must not touch the editor any more
    void ReleaseDialogs() { Dialogs.clear(); }  // see TMEnvEditor::EndWork
    // Live tools show a change that the user may still cancel. While a project is saved it is hidden.
    void ShowTrials(bool value);

private:
    void ScriptItemClick(TObject* sender);

    TMEnvEditor& Editor;
    TStringList ScriptFiles;
    std::vector<TWeakRef<TForm>> Dialogs;
};

// Opens a file in the system's text editor. Raises when there is none.
void OpenTextFile(const String& fileName);
