#pragma once
// The script compiler and the program that it makes: Pascal, JavaScript and Basic on one machine, each script and each
// of its units in a language of its own. All texts are UTF-8.
//
// The way of a script: Lexer and the parser of its language make a tree of it (Syntax.h), Generator makes that into
// code (Code.h), and Machine runs it on the values of Values.h. What scripts call stands in Library_* for Pascal and
// Basic, and in Standard_* for JavaScript. Includes run one way: machine below compiler, below the languages, below
// this.
//
//     TScriptCompiler compiler;
//     const int sample = compiler.RegisterClassType(0, "TSample");
//     compiler.RegisterHeader(sample, "constructor Create;", script::Native<&script::Construct<TSample>>());
//     compiler.RegisterHeader(sample, "procedure Free;", script::Native<&script::Destroy<TSample>>());
//     compiler.RegisterHeader(sample, "function GetSampleAt(Position, Channel: integer): single;",
//                             script::Native<&TSample::GetSampleAt>());
//     compiler.RegisterProperty(sample, "Length: integer", script::Native<&TSample::GetLength>());
//     compiler.AddModule("1", script::Language::Pascal);
//     compiler.AddCode("1", source);
//     if (compiler.Compile(program)) program.Run();
//
// An object must always be handed over as the class that it was registered for, and not as one of its bases.
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "script/compiler/Syntax.h"
#include "script/machine/Host.h"

namespace script {
struct Program;
struct HostVariable;
class Registry;
void RegisterLibrary(Registry& names);  // what every script knows
}  // namespace script

// What RegisterVariable takes as a type, besides what RegisterClassType returned, and what lies at such an address.
constexpr int stBoolean = 2, stText = 5, stInteger = 7, stDouble = 8;  // bool, std::string, int, double; T* for classes

class TScriptProgram {
public:
    TScriptProgram();
    ~TScriptProgram();
    TScriptProgram(const TScriptProgram&) = delete;

    // Id: what RegisterVariable returned. The script gets the variable's value when it starts; what it assigns is there
    // when it has ended.
    void SetAddress(int id, void* address);
    void Run();  // when the script fails: tells OnUnhandledException, or without one raises script::Error
    // To be called for every object that the host frees while a script may still know it.
    void Forget(void* object);

    // Finds a routine of a DLL; null when there is none.
    std::function<void*(const std::string& procName, const std::string& dllName)> OnLoadProc;
    std::function<void(const std::string& message, const std::string& module, int line)> OnUnhandledException;
    std::function<void()> OnPoll;  // often called while the script runs; may raise to stop it

private:
    friend class TScriptCompiler;
    struct State;
    std::unique_ptr<State> S;
};

class TScriptCompiler {
public:
    TScriptCompiler();
    ~TScriptCompiler();
    TScriptCompiler(const TScriptCompiler&) = delete;

    void Reset();  // forgets everything that was registered or added

    // Level: 0, or the class that the name belongs to. A later name replaces an equal one.
    int RegisterVariable(int level, const std::string& name, int type, void* address = nullptr);
    void RegisterConstant(int level, const std::string& name, int64_t value);
    void RegisterText(const std::string& name, const std::string& value);  // the same for texts
    int RegisterClassType(int level, const std::string& name);
    // Raises when the declaration doesn't fit the routine.
    void RegisterHeader(int level, const std::string& header, const script::NativeRoutine& routine);
    void RegisterProperty(int level, const std::string& declaration, const script::NativeRoutine& get,
                          const script::NativeRoutine& set = {});

    void AddModule(const std::string& name, script::Language language);
    void AddCode(const std::string& moduleName, const std::string& text);
    bool Compile(TScriptProgram& program);

    int ErrorCount() const { return int(Errors.size()); }
    const std::string& GetErrorMessage(int i) const;
    int GetErrorLineNumber(int i) const;  // counts from 0
    std::string GetErrorLine(int i) const;
    const std::string& GetErrorModule(int i) const;

    // Supplies the source of a unit, and its language.
    std::function<bool(const std::string& unitName, std::string& source, script::Language& language)> OnUsedUnit;

private:
    struct TSource {
        std::string Name, Text;
        script::Language Language;
    };
    void CompileModule(const TSource& source, std::vector<std::string>& open);
    void CompileStandard(std::string_view source);
    const script::Type* TypeOf(int type) const;

    bool HasPascal = false;  // the part of the library that only Pascal needs
    std::shared_ptr<script::Program> Program;
    std::vector<TSource> Modules, Read;  // Read: all that was compiled, with the units
    std::vector<script::Message> Errors;
    std::vector<script::HostVariable> Variables;
};
