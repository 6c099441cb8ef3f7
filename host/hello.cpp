// Loads the built DLL and says what it finds around it. "./run" calls it until there is something to hear.
#include <windows.h>

#include <cstdio>

#include "core/CvLibrary.h"

int main() {
    const HMODULE plugin = LoadLibraryW(L"Halvorin_x64.dll");
    if (!plugin || !GetProcAddress(plugin, "CreatePlugInstance")) {
        std::puts("Halvorin_x64.dll can't be loaded");
        return 1;
    }
    std::puts("Halvorin_x64.dll is loaded and offers its plug-in");
    InitLibraryFolders();
    for (const wchar_t* name : {L"Kelvara", L"Pellwick", L"LAMEEnc", L"WavpackDLL_x64.dll", L"REX Shared Library"}) {
        const HMODULE library = LoadSharedLibrary(name, true);
        std::printf("%-28s %s\n", StringToUtf8(ResolveSharedDllPath(name, true)).c_str(),
                    library ? "works" : "missing");
        if (library) FreeLibrary(library);
    }
    FreeLibrary(plugin);
}
