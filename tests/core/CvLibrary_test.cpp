/*
 * Checks how shared libraries are located through folders named in the registry, and how settings
 * are stored there as text. The library tests work on the current user's real keys: the fixture
 * saves the old values, empties them, lets a test write its own and restores them afterwards. The
 * folders are remembered in the process, so each change to the keys takes effect only through
 * ClearLibraryFolders and InitLibraryFolders. External commands write and read some values, which
 * shows that other programs agree on the format.
 */
#include "core/CvLibrary.h"

#include <gtest/gtest.h>
#include <windows.h>

#include "core/FileTools.h"
#include "core/QuickRegistry.h"

// Runs a command of the system without a window and waits for its end.
static DWORD RunCommand(String line) {
    STARTUPINFOW start = {};
    start.cb = sizeof start;
    PROCESS_INFORMATION process;
    // CreateProcessW may write into the command line, which is why the text is taken by value and
    // passed as a mutable buffer.
    if (!CreateProcessW(nullptr, line.data(), nullptr, nullptr, FALSE, CREATE_NO_WINDOW, nullptr, nullptr, &start,
                        &process))
        return DWORD(-1);
    WaitForSingleObject(process.hProcess, INFINITE);
    DWORD code;
    // Has to follow the wait, since a running process would report STILL_ACTIVE instead of its
    // result.
    GetExitCodeProcess(process.hProcess, &code);
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return code;
}

static const String Paths = L"Software\\Corvane\\Shared\\Paths";

struct SharedLibraries : testing::Test {
    // What is installed here must not decide the outcome, and is put back at the end.
    const String Folder = GetTempFolder() + NewGUIDString();
    // Read while the fixture is constructed, before SetUp removes the values.
    const String OldShared = TQuickRegIniFile().ReadString(Paths, L"Shared DLLs", {});
    const String OldEngine = TQuickRegIniFile().ReadString(Paths, L"Tavrun engine", {});

    // Returns void because ASSERT_EQ needs that; a failure leaves this function but not the
    // calling test. The value must not end in a backslash, which would escape the closing quote.
    static void Write(const String& root, const String& name, const String& value, const String& view = L"") {
        ASSERT_EQ(RunCommand(L"reg.exe add " + root + L"\\" + Paths + L" /f /v \"" + name + L"\" /d \"" + value +
                             L"\"" + view),
                  0u);
    }
    static void Restore(const String& name, const String& value) {
        // An empty text stands for a value that wasn't there, so it is deleted rather than written
        // back empty.
        if (value.empty())
            RegDeleteKeyValueW(HKEY_CURRENT_USER, Paths.c_str(), name.c_str());
        else
            TQuickRegIniFile().WriteString(Paths, name, value);
    }
    void SetUp() override {
        ForceFolders(Folder + L"\\Engine");
        Restore(L"Shared DLLs", {});
        Restore(L"Tavrun engine", {});
        ClearLibraryFolders();
    }
    void TearDown() override {
        Restore(L"Shared DLLs", OldShared);
        Restore(L"Tavrun engine", OldEngine);
        // The registry is already restored here, so the new search picks up the real folders and
        // later tests don't inherit the temporary one.
        ClearLibraryFolders();
        InitLibraryFolders();
        for (const wchar_t* file : {L"\\Testlib_x64.dll", L"\\Engine\\Otherlib_x64.dll"})
            DeleteFileW((Folder + file).c_str());
        // RemoveDirectoryW takes only empty folders: first the files, then the inner folder, then
        // the outer one.
        RemoveDirectoryW((Folder + L"\\Engine").c_str());
        RemoveDirectoryW(Folder.c_str());
    }
};

TEST_F(SharedLibraries, AreFoundWhereTheRegistrySays) {
    Write(L"HKCU", L"Shared DLLs", Folder);
    Write(L"HKCU", L"Tavrun engine", Folder + L"\\Engine\\Any.dll");
    // The temporary stream closes at the end of the statement and leaves an empty, unlocked file.
    TFileStream(Folder + L"\\Testlib_x64.dll", fmCreate);
    TFileStream(Folder + L"\\Engine\\Otherlib_x64.dll", fmCreate);
    InitLibraryFolders();
    // Only the folder of the registered engine file counts. Any.dll itself is never created.
    EXPECT_EQ(GetEngineLibraryPath(), Folder + L"\\Engine\\TvEngine_x64.dll");
    // Extension, suffix and a foreign folder are all normalised away before the search.
    for (const wchar_t* name : {L"Testlib", L"Testlib.dll", L"Testlib_x64.dll", L"C:\\other\\Testlib.dll"})
        EXPECT_EQ(ResolveSharedDllPath(name, true), Folder + L"\\Testlib_x64.dll");
    EXPECT_EQ(ResolveSharedDllPath(L"Otherlib.dll", true), Folder + L"\\Engine\\Otherlib_x64.dll");
    // A library that isn't found comes back as a bare file name with the suffix, without a folder.
    EXPECT_EQ(ResolveSharedDllPath(L"Nothing", true), L"Nothing_x64.dll");
    EXPECT_EQ(LoadSharedLibrary(L"Nothing", true), nullptr);
    EXPECT_EQ(LoadSharedLibrary(L"Testlib", true), nullptr);  // an empty file: no dialog, no crash
}

TEST_F(SharedLibraries, AreBesideTheEngineWithoutAFolderOfTheirOwn) {
    Write(L"HKCU", L"Tavrun engine", Folder + L"\\Engine\\Any.dll");
    TFileStream(Folder + L"\\Engine\\Otherlib_x64.dll", fmCreate);
    InitLibraryFolders();
    EXPECT_EQ(GetSharedDllFolder(), L"");
    EXPECT_EQ(ResolveSharedDllPath(L"Otherlib", true), Folder + L"\\Engine\\Otherlib_x64.dll");
}

TEST(Settings, AreTextsThatOtherProgramsRead) {
    const String path = L"Software\\Corvane\\Halvorin test";
    TQuickRegIniFile settings(path);
    settings.WriteInteger(L"Environment", L"Zoom", 250);
    settings.WriteBool(L"Environment", L"Snap", true);
    EXPECT_EQ(settings.ReadInteger(L"Environment", L"Zoom", 1), 250);
    EXPECT_TRUE(TQuickRegIniFile().ReadBool(path + L"\\Environment", L"Snap", false));
    // The exit code is that of find, the last command in the pipe. A numeric registry value would
    // print as 0xfa and not match.
    EXPECT_EQ(RunCommand(L"cmd.exe /c reg.exe query \"HKCU\\" + path + L"\\Environment\" /v Zoom | find \"250\""), 0u);
    EXPECT_EQ(settings.ReadInteger(L"Environment", L"Missing", 7), 7);
    // An empty text that is stored differs from a missing value: it is returned as it is, not
    // replaced by the default.
    settings.WriteString(L"Environment", L"Folder", {});
    EXPECT_EQ(settings.ReadString(L"Environment", L"Folder", L"C:\\"), L"") << "a text that the user emptied";

    const DWORD number = 5;
    RegSetKeyValueW(HKEY_CURRENT_USER, path.c_str(), L"Number", REG_DWORD, &number, sizeof number);
    EXPECT_EQ(settings.ReadInteger({}, L"Number", 7), 7);  // of another type
    EXPECT_EQ(RegDeleteTreeW(HKEY_CURRENT_USER, path.c_str()), ERROR_SUCCESS);
}
