// Runs a script file and prints what it says: run_script FILE. Units and DLLs are looked for beside the file.
#include <cstdio>

#include "script/machine/Machine.h"
#include "tools/scripts/ScriptTool.h"

static void Print(script::Call& call) {
    puts(call.machine.TextOf(call.args[0]).c_str());
}

// "Write" and "WriteLn", as programs for a console have them.
template <bool Line>
static void Write(script::Call& call) {
    for (const script::Slot value : script::As<script::Items>(script::ObjectOf(call.args[0]))->slots)
        fputs(call.machine.TextOf(value).c_str(), stdout);
    if (Line) puts("");
}

static void SetUp(TScriptManager& manager, const String& file) {
    manager.UnitPaths = manager.DllPaths = {ExtractFilePath(file)};
    manager.Compiler.RegisterHeader(0, "procedure Print(Value: variant);", script::Direct<&Print>());
    manager.Compiler.RegisterHeader(0, "procedure Write(rest: variant);", script::Direct<&Write<false>>());
    manager.Compiler.RegisterHeader(0, "procedure WriteLn(rest: variant);", script::Direct<&Write<true>>());
}

// Why a script doesn't compile. The editor's names are known here, so a script for the editor shows its real mistakes,
// and one without any learns where it belongs.
static void Explain(const String& file, const String& source) {
    TScriptManager manager;
    SetUp(manager, file);
    if (scripting::CompileEditorScript(manager, source))
        fputs("This script works on the sample in the editor: choose it there, under \"Run script\"\n", stderr);
    for (int i = 0; i < manager.Compiler.ErrorCount(); i++)
        fprintf(stderr, "%s at line %d: %s\n", manager.Compiler.GetErrorMessage(i).c_str(),
                manager.Compiler.GetErrorLineNumber(i) + 1, manager.Compiler.GetErrorLine(i).c_str());
}

static int RunFile(const String& file) {
    TStringList lines;
    lines.LoadFromFile(file);
    TScriptManager manager;
    SetUp(manager, file);
    manager.Prepare();
    if (!manager.Compile(lines.GetText())) {
        Explain(file, lines.GetText());
        return 1;
    }
    if (manager.Run(file)) return 0;
    fprintf(stderr, "%s\n", StringToUtf8(manager.LastError).c_str());
    return 1;
}

int main() {
    if (ParamCount() != 1) {
        fprintf(stderr, "run_script FILE\n");
        return 2;
    }
    try {
        return RunFile(ExpandFileName(ParamStr(1)));
    } catch (const Exception& error) {
        fprintf(stderr, "%s\n", StringToUtf8(error.Message()).c_str());
        return 1;
    }
}
