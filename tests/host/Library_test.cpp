// The built DLL as a host sees it.
#include <gtest/gtest.h>
#include <windows.h>

#include <sstream>

#include "core/FileTools.h"

// The names of the libraries that a DLL can't be loaded without.
static std::vector<String> ImportsOf(const wchar_t* name) {
    // The flag maps the image at its virtual addresses but runs no DllMain and loads none of its
    // imports. So the offsets in the headers can be added to the base as they are, and a library
    // that is missing here is still listed by name.
    const HMODULE module = LoadLibraryExW(name, nullptr, DONT_RESOLVE_DLL_REFERENCES);
    EXPECT_NE(module, nullptr) << StringToUtf8(name);
    const auto* base = reinterpret_cast<const uint8_t*>(module);
    const auto* headers =
        reinterpret_cast<const IMAGE_NT_HEADERS*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const auto& directory = headers->OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_IMPORT];
    std::vector<String> names;
    // The table has no count: a descriptor whose Name is zero ends it. Delay-loaded libraries
    // stand in another directory and are not listed.
    for (auto* import = reinterpret_cast<const IMAGE_IMPORT_DESCRIPTOR*>(base + directory.VirtualAddress); import->Name;
         ++import)
        names.push_back(Utf8ToString(reinterpret_cast<const char*>(base + import->Name)));
    // The names have to be copied out by now, as this unmaps the image that they are read from.
    FreeLibrary(module);
    return names;
}

TEST(Library, NeedsNothingButWindows) {
    std::wistringstream files(SHARED_FILES L"|Halvorin_x64.dll");
    for (String file; std::getline(files, file, L'|');) {
        if (!file.ends_with(L".dll")) continue;
        for (const String& name : ImportsOf(file.c_str()))
            EXPECT_TRUE(FileExists(GetSpecialFolder(0x25) + name)) << StringToUtf8(file + L" needs " + name);
    }
}
