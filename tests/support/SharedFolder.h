#pragma once
// Makes one folder the place of the shared libraries, for this process alone and until the end of the scope. The signal
// library is not bound when it begins, and the usual one is bound again when it ends.
#include <gtest/gtest.h>
#include <windows.h>

#include "core/CvLibrary.h"
#include "core/DSP_IPP.h"

class SharedFolder {
public:
    explicit SharedFolder(const String& folder) {
        EXPECT_EQ(RegCreateKeyW(HKEY_CURRENT_USER, root, &key), ERROR_SUCCESS);
        EXPECT_EQ(RegSetKeyValueW(key, L"Software\\Corvane\\Shared\\Paths", L"Shared DLLs", REG_SZ, folder.c_str(),
                                  DWORD((folder.size() + 1) * sizeof(wchar_t))),
                  ERROR_SUCCESS);
        EXPECT_EQ(RegOverridePredefKey(HKEY_CURRENT_USER, key), ERROR_SUCCESS);
        UnloadIppLibrary();
        ClearLibraryFolders();
    }
    SharedFolder(const SharedFolder&) = delete;
    SharedFolder& operator=(const SharedFolder&) = delete;
    ~SharedFolder() {
        RegOverridePredefKey(HKEY_CURRENT_USER, nullptr);
        RegCloseKey(key);
        RegDeleteTreeW(HKEY_CURRENT_USER, root);
        UnloadIppLibrary();
        ClearLibraryFolders();
        EXPECT_TRUE(BindIppFunctions());
    }

    // A folder beside the test program.
    static String Beside(const wchar_t* name) {
        wchar_t program[MAX_PATH];
        GetModuleFileNameW(nullptr, program, MAX_PATH);
        return ExtractFilePath(program) + name;
    }

private:
    static constexpr const wchar_t* root = L"Software\\HalvorinTest";
    HKEY key = nullptr;
};
