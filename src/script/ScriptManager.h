#pragma once
// One attempt to compile and run one script: owns the compiler and the program, finds the script's units and DLLs, and
// frees what the script leaves behind. Escape ends a script that runs. UI thread only.
//
// In this order: UnitPaths and DllPaths filled, Prepare, registrations, Compile, Program.SetAddress for the host's
// variables, Run, ReleaseScriptObjects. Another attempt needs another manager.
#include "core/AbcString.h"
#include "script/Script.h"

// What a script may say about itself at its top: script "Fade out" language basic;
struct TScriptHeader {
    String Name;       // up to 255 characters
    int Language = 0;  // 0: Pascal, 1: JavaScript, 2: Basic
};

class TScriptManager {
public:
    TScriptManager();
    TScriptManager(const TScriptManager&) = delete;
    ~TScriptManager();

    void Prepare();
    void AddName(const AnsiString& name, int id);  // the first id of a name stays
    int FindName(const AnsiString& name) const;    // 0 when it is unknown
    bool Compile(const String& source);            // the errors are in Compiler
    bool Run(const String& fileName);              // the error is in LastError

    // Called by the objects that scripts create.
    void TrackObject(TObject* object);
    void UntrackObject(TObject* object);
    // Frees the objects that the script has left, and the DLLs. True when there were such objects.
    bool ReleaseScriptObjects();

    // The header is replaced by as many line breaks as it had.
    static void ParseHeader(String& source, TScriptHeader& header);

    TScriptCompiler Compiler;
    TScriptProgram Program;
    String LastError;      // empty after a run without one
    String CurrentScript;  // while Run runs
    bool ScriptResult = false;
    std::vector<String> UnitPaths, DllPaths;  // folders, each ending with a backslash

private:
    bool UsedUnit(const std::string& unitName, std::string& source, script::Language& language);
    void* LoadProc(const std::string& procName, const std::string& dllName);

    TAbcStringlist ObjectList{true, true}, NameList{true, true};
    struct TDll {
        String Name;  // as the script has it
        void* Module;
    };
    std::vector<TDll> DllList;
    bool Cleaning = false;
};

// The first file in the folder or below it that has this name, whatever its case, and one of the extensions.
bool SearchFileRecursive(const String& folder, const String& fileName, const std::vector<String>& extensions,
                         String& found);
