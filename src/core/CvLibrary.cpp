#include "core/CvLibrary.h"

#include <windows.h>

#include <mutex>

#include "core/AllTools.h"
#include "vcl/Registry.h"

// For the folders, and for the search path of the process while a library is loaded.
static std::mutex lock;
static String ProgramFolder, EngineFolder, SharedDllFolder;

static String ReadPathSetting(HKEY root, const String& name, uint32_t view) {
    TRegistry registry(root, KEY_READ | view);
    return registry.OpenKey(L"Software\\Corvane\\Shared\\Paths", false) ? registry.ReadString(name).value_or(String())
                                                                        : String();
}

// The user's own setting goes before the machine's.
static String ReadPathSetting(const String& name, uint32_t machineView) {
    const String value = ReadPathSetting(HKEY_CURRENT_USER, name, 0);
    return value.empty() ? ReadPathSetting(HKEY_LOCAL_MACHINE, name, machineView) : value;
}

String GetEngineLibraryPath() {
    const String file = ReadPathSetting(L"Tavrun engine", 0);
    return file.empty() ? file : ExtractFilePath(file) + L"TvEngine_x64.dll";
}

String GetEngineFolder() {
    return ExtractFilePath(GetEngineLibraryPath());
}

constexpr uint32_t InstallerView = KEY_WOW64_32KEY;  // a 32-bit installer wrote the machine's setting

String GetSharedDllFolder() {
    String folder = ReadPathSetting(L"Shared DLLs", InstallerView);
    AddTrailingBackslash(folder);
    return folder;
}

String GetMachineSharedDllFolder() {
    String folder = ReadPathSetting(HKEY_LOCAL_MACHINE, L"Shared DLLs", InstallerView);
    AddTrailingBackslash(folder);
    return folder;
}

static void FindFolders() {
    if (!SharedDllFolder.empty()) return;
    wchar_t program[520];
    const DWORD length = GetModuleFileNameW(nullptr, program, 520);
    ProgramFolder = length < 520 ? ExtractFilePath({program, length}) : String();
    EngineFolder = GetEngineFolder();
    SharedDllFolder = GetSharedDllFolder();
    if (SharedDllFolder.empty()) SharedDllFolder = EngineFolder;
}

void InitLibraryFolders() {
    const std::lock_guard guard(lock);
    FindFolders();
}

void ClearLibraryFolders() {
    const std::lock_guard guard(lock);
    ProgramFolder = EngineFolder = SharedDllFolder = {};
}

static String FindLibrary(const String& name, bool x64) {
    String file = ExtractFileExt(name).empty() ? name + L".dll" : name;
    if (x64) {
        if (!EndsWithText(name, L"_x64.dll")) file = ChangeFileExt(file, L"_x64.dll");
        file = ExtractFileName(file);
    }
    for (const String* folder : {&SharedDllFolder, &EngineFolder, &ProgramFolder})
        if (FileExists(*folder + file)) return *folder + file;
    return file;
}

String ResolveSharedDllPath(const String& name, bool x64) {
    const std::lock_guard guard(lock);
    return FindLibrary(name, x64);
}

HMODULE LoadSharedLibrary(const String& name, bool x64) {
    const std::lock_guard guard(lock);
    FindFolders();
    const String path = FindLibrary(name, x64);
    const String folder = ExtractFilePath(path);
    SetDllDirectoryW((folder.empty() ? SharedDllFolder : folder).c_str());  // for the libraries that this one needs
    DWORD oldMode = 0;
    SetThreadErrorMode(SEM_NOOPENFILEERRORBOX, &oldMode);
    const HMODULE module = LoadLibraryW(path.c_str());
    SetThreadErrorMode(oldMode, nullptr);
    return module;
}
