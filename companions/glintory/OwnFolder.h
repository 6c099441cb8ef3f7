#pragma once
// Where Glintory_x64.dll lies, and what it needs beside it.
#include <windows.h>

#include <string>

inline std::wstring FolderOfThisLibrary() {  // with its final "\"; empty when unknown
    HMODULE self;
    std::wstring file(32768, L'\0');
    if (!GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                            reinterpret_cast<LPCWSTR>(&FolderOfThisLibrary), &self))
        return {};
    file.resize(GetModuleFileNameW(self, file.data(), DWORD(file.size())));
    return file.substr(0, file.rfind(L'\\') + 1);
}
