// The built DLL as a host sees it.
#include <gtest/gtest.h>
#include <windows.h>

#include "core/FileTools.h"

// The names of the libraries that a DLL can't be loaded without.
static std::vector<String> ImportsOf(const wchar_t* name) {
    const HMODULE module = LoadLibraryExW(name, nullptr, DONT_RESOLVE_DLL_REFERENCES);
    EXPECT_NE(module, nullptr) << StringToUtf8(name);
    const auto* base = reinterpret_cast<const uint8_t*>(module);
    const auto* headers =
        reinterpret_cast<const IMAGE_NT_HEADERS*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const auto& directory = headers->OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_IMPORT];
    std::vector<String> names;
    for (auto* import = reinterpret_cast<const IMAGE_IMPORT_DESCRIPTOR*>(base + directory.VirtualAddress); import->Name;
         ++import)
        names.push_back(Utf8ToString(reinterpret_cast<const char*>(base + import->Name)));
    FreeLibrary(module);
    return names;
}

TEST(Library, NeedsNothingButWindows) {
    for (const wchar_t* dll : {L"Halvorin_x64.dll", L"Kelvara_x64.dll", L"Pellwick_x64.dll", L"LAMEEnc_x64.dll",
                               L"WavpackDLL_x64.dll", L"REX Shared Library_x64.dll"})
        for (const String& name : ImportsOf(dll))
            EXPECT_TRUE(FileExists(GetSpecialFolder(0x25) + name)) << StringToUtf8(dll + (L" needs " + name));
}
