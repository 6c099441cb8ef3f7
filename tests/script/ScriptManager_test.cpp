#include "script/ScriptManager.h"

#include <gtest/gtest.h>

#include "core/FileTools.h"
#include "core/GuardedCall.h"

namespace {

struct ScriptManager : testing::Test {
    const String Folder = GetTempFolder() + NewGUIDString() + L"\\";
    TScriptManager Manager;

    void SetUp() override { ForceFolders(Folder + L"Sub.dir\\Deep"); }
    static void Write(const String& name, const std::string& text) {
        TFileStream(name, fmCreate).WriteBuffer(text.data(), text.size());
    }
};

}  // namespace

TEST_F(ScriptManager, TheHeaderNamesTheLanguageAndKeepsTheLines) {
    const struct {
        const wchar_t *source, *name;
        int language;
        const wchar_t* rest;
    } cases[] = {
        {L"script \"Fade out\"\n language basic;\nPrint 1", L"Fade out", 2, L"\n\nPrint 1"},
        {L" SCRIPT x Language JavaScript; a", L"x", 1, L" a"},
        {L"script x language cobol; a", L"x", 0, L" a"},
        {L"scriptCount := 1; a", L"", 0, L"scriptCount := 1; a"},
        {L"begin end.", L"", 0, L"begin end."},
        {L"script = 1; a", L"", 0, L"script = 1; a"},
        {L"script \"No end\" language javascript\nvar a = 1;\nb", L"No end", 1, L"\nvar a = 1;\nb"},
    };
    for (const auto& one : cases) {
        String source = one.source;
        TScriptHeader header;
        TScriptManager::ParseHeader(source, header);
        EXPECT_EQ(header.Name, one.name);
        EXPECT_EQ(header.Language, one.language);
        EXPECT_EQ(source, one.rest);
    }
}

TEST_F(ScriptManager, UnitsAreFoundInFoldersBelowWhateverTheirCase) {
    Write(Folder + L"Sub.dir\\Deep\\HELPER.bas",
          "Function Twice(x As Integer) As Integer\nTwice = x * 2\nEnd Function");
    Write(Folder + L"Sub.dir\\a.b.pas", "");
    String found;
    EXPECT_TRUE(SearchFileRecursive(Folder, L"A.b.pas", {}, found));
    EXPECT_EQ(found, Folder + L"Sub.dir\\a.b.pas");
    EXPECT_FALSE(SearchFileRecursive(Folder, L"a", {L".pas"}, found));

    Manager.UnitPaths = {Folder};
    Manager.Prepare();
    ASSERT_TRUE(Manager.Compile(L"uses Helper; begin ScriptResult := Twice(2) = 5; end."));
    EXPECT_TRUE(Manager.Run(L"x"));
    EXPECT_FALSE(Manager.ScriptResult);
}

TEST_F(ScriptManager, RoutinesOfDLLsWorkAndTheirCrashesAreErrors) {
    const String program = ExtractFilePath(ParamStr(0));
    Manager.DllPaths = {program};
    Manager.Prepare();
    const String declarations =
        L"function Sum(a: integer; b: single; c: double; d: byte; e: integer; f: double): double; external "
        L"'outside.dll';\n"
        L"procedure Double(var n: integer; var values: array of single; count: integer); external 'outside.dll' name "
        L"'Twice';\n"
        L"function Greeting(name: PChar): PChar; external 'outside.dll';\n"
        L"procedure Crash; external 'outside.dll';\n"
        L"procedure Missing; external 'outside.dll';\n"
        L"var n: integer; v: array of single;\n";
    ASSERT_TRUE(
        Manager.Compile(declarations +
                        L"begin n := -4; SetLength(v, 2); v[1] := 1.5; Double(n, v, 2);\n"
                        L"ScriptResult := (Sum(-1, 0.5, 0.25, 3, -10, 100) = 92.75) and (n = -8) and (v[1] = 3)\n"
                        L"and (Greeting('you') = 'hello you'); end."))
        << Manager.Compiler.GetErrorMessage(0);
    EXPECT_TRUE(Manager.Run(L"x")) << StringToUtf8(Manager.LastError);
    EXPECT_TRUE(Manager.ScriptResult);

    for (const String name : {L"Crash", L"Missing"}) {
        TScriptManager again;
        again.DllPaths = Manager.DllPaths;
        again.Prepare();
        ASSERT_TRUE(again.Compile(declarations + L"begin " + name + L"; end."));
        EXPECT_FALSE(again.Run(L"x"));
        EXPECT_NE(again.LastError.find(L"at line 7"), String::npos) << StringToUtf8(again.LastError);
    }
}

TEST_F(ScriptManager, FaultsEndAGuardedCallAndNotTheProcess) {
    for (int i = 0; i < 100; i++) {
        int done = 0;
        EXPECT_EQ(GuardedCall([](void* p) { *static_cast<int*>(p) = 1; }, &done), 0u);
        EXPECT_EQ(done, 1);
        EXPECT_EQ(GuardedCall([](void* p) { *static_cast<volatile int*>(p) = 1; }, reinterpret_cast<void*>(16)),
                  0xC0000005u);
    }
}

TEST_F(ScriptManager, WhatAScriptLeavesIsFreed) {
    static int alive = 0;
    struct Thing : TObject {
        Thing() { alive++; }
        ~Thing() override { alive--; }
    };
    Thing* const gone = new Thing;
    Manager.TrackObject(gone);
    Manager.TrackObject(new Thing);
    Manager.UntrackObject(gone);
    delete gone;
    EXPECT_EQ(alive, 1);
    EXPECT_TRUE(Manager.ReleaseScriptObjects());
    EXPECT_EQ(alive, 0);
    EXPECT_FALSE(Manager.ReleaseScriptObjects());
}
