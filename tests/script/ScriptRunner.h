#pragma once
// Runs scripts on a small sample editor of the tests.
#include <gtest/gtest.h>

#include <algorithm>

#include "script/machine/Machine.h"
#include "script/Script.h"

using script::Language;

inline std::string Printed;
inline void Print(script::Call& call) {
    Printed += call.machine.TextOf(call.args[0]) + "\n";
}

struct Tone {
    std::vector<float> Frames = std::vector<float>(100, 0.5f);
    int GetLength() { return int(Frames.size()); }
    void SetLength(int length) { Frames.resize(size_t(std::clamp(length, 0, 100000))); }
    float GetSampleAt(int i, int) { return i >= 0 && i < GetLength() ? Frames[size_t(i)] : 0; }
    void SetSampleAt(int i, int, float value) {
        if (i >= 0 && i < GetLength()) Frames[size_t(i)] = value;
    }
    bool GetSelection(int& from, int& to) {
        from = 10;
        to = 20;
        return true;
    }
    void Fail() { throw std::runtime_error("the disk is full"); }
};

struct ScriptRunner : testing::Test {
    TScriptCompiler Compiler;
    TScriptProgram Program;
    Tone Editor;
    Tone* EditorAddress = &Editor;
    std::string Units[3];
    int Polls = 50;

    bool Compile(Language language, const std::string& source) {
        using namespace script;
        Compiler.Reset();
        const int tone = Compiler.RegisterClassType(0, "TSample");
        Compiler.RegisterHeader(tone, "constructor Create;", Native<&Construct<Tone>>());
        Compiler.RegisterHeader(tone, "procedure Free;", Native<&Destroy<Tone>>());
        Compiler.RegisterHeader(tone, "function GetSampleAt(Position, Channel: integer): single;",
                                Native<&Tone::GetSampleAt>());
        Compiler.RegisterHeader(tone, "procedure SetSampleAt(Position, Channel: integer; Value: single = 1);",
                                Native<&Tone::SetSampleAt>());
        Compiler.RegisterHeader(tone, "function GetSelection(var x1, x2: integer): boolean;",
                                Native<&Tone::GetSelection>());
        Compiler.RegisterHeader(tone, "procedure Fail;", Native<&Tone::Fail>());
        Compiler.RegisterProperty(tone, "Length: integer", Native<&Tone::GetLength>(), Native<&Tone::SetLength>());
        Compiler.RegisterHeader(0, "procedure Print(Value: variant);", Direct<&::Print>());
        Compiler.RegisterHeader(0, "procedure ShowMessage(const s: AnsiString);",
                                Native<[](std::string_view s) { Printed.append("[").append(s).append("]\n"); }>());
        Compiler.RegisterVariable(0, "Editor", tone, &EditorAddress);
        Compiler.OnUsedUnit = [this](const std::string& name, std::string& text, Language& unit) {
            const size_t i = size_t(name.back() - '1');
            if (i >= 3 || Units[i].empty()) return false;
            text = Units[i];
            unit = Language(i);
            return true;
        };
        Program.OnPoll = [this] {
            if (--Polls < 0) throw Error("stopped");
        };
        Compiler.AddModule("1", language);
        Compiler.AddCode("1", source);
        return Compiler.Compile(Program);
    }
    // What the script prints, or its first error as "line: message".
    std::string Run(Language language, const std::string& source) {
        Printed.clear();
        if (!Compile(language, source))
            return std::to_string(Compiler.GetErrorLineNumber(0) + 1) + ": " + Compiler.GetErrorMessage(0);
        try {
            Program.Run();
        } catch (const script::Error& error) {
            return Printed + std::to_string(error.line) + ": " + error.what();
        }
        return Printed;
    }
};
