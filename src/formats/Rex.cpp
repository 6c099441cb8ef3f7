#include "formats/Rex.h"

#include <vector>

#include "core/SharedLibrary.h"

static TSharedLibrary library;
static TREXFunctions functions;
static decltype(Close)* closeLibrary;

const TREXFunctions& REX() {
    return functions;
}

static int LoadModule(HMODULE& module) {
    const String path = ResolveSharedDllPath(L"REX Shared Library_x64.dll", true);
    DWORD oldMode = 0;
    SetThreadErrorMode(SEM_FAILCRITICALERRORS, &oldMode);
    module = LoadLibraryW(path.c_str());
    const DWORD error = GetLastError();
    SetThreadErrorMode(oldMode, nullptr);
    if (module) return REXOk;
    switch (error) {
        case ERROR_TOO_MANY_OPEN_FILES:
        case ERROR_NOT_ENOUGH_MEMORY:
        case ERROR_OUTOFMEMORY:
            return rlNoMemory;
        case ERROR_MOD_NOT_FOUND:
            return rlNotFound;
        default:
            return rlNotLoaded;
    }
}

static int CheckVersion(HMODULE module) {
    constexpr int Oldest = 1001001;  // 1.1.1
    wchar_t path[MAX_PATH * 2];
    const DWORD length = GetModuleFileNameW(module, path, MAX_PATH * 2);
    if (length == 0 || length == MAX_PATH * 2) return rlNotLoaded;
    std::vector<uint8_t> data(GetFileVersionInfoSizeW(path, nullptr));
    void* info = nullptr;
    UINT size = 0;
    if (data.empty() || !GetFileVersionInfoW(path, 0, DWORD(data.size()), data.data()) ||
        !VerQueryValueW(data.data(), L"\\", &info, &size) || size < sizeof(VS_FIXEDFILEINFO))
        return rlTooOld;
    const auto* version = static_cast<const VS_FIXEDFILEINFO*>(info);
    const int major = HIWORD(version->dwFileVersionMS), minor = LOWORD(version->dwFileVersionMS);
    if (major >= 2) return rlTooNew;
    const bool recent = major * 1000000 + minor * 1000 + HIWORD(version->dwFileVersionLS) >= Oldest;
    return recent ? int(REXOk) : int(rlTooOld);
}

static int BindFunctions(HMODULE module) {
    bool found =
        BindFunction(module, functions.Create, "REXCreate") && BindFunction(module, functions.Delete, "REXDelete") &&
        BindFunction(module, functions.GetInfo, "REXGetInfo") &&
        BindFunction(module, functions.GetCreatorInfo, "REXGetCreatorInfo") &&
        BindFunction(module, functions.GetSliceInfo, "REXGetSliceInfo") &&
        BindFunction(module, functions.RenderSlice, "REXRenderSlice") && BindFunction(module, closeLibrary, "Close");
    // Not called, but a library without them isn't the right one.
    for (const char* name : {"Open", "REXGetInfoFromBuffer", "REXSetOutputSampleRate", "REXStartPreview",
                             "REXStopPreview", "REXRenderPreviewBatch", "REXSetPreviewTempo"})
        found = found && GetProcAddress(module, name);
    return found ? int(REXOk) : int(rlNotLoaded);
}

int REXLoadLibrary() {
    int result = REXOk;
    library.LoadFrom(
        [&] {
            HMODULE module = nullptr;
            result = LoadModule(module);
            return module;
        },
        [&](HMODULE module) {
            result = CheckVersion(module);
            if (result == REXOk) result = BindFunctions(module);
            return result == REXOk;
        });
    return result;
}

void REXUnloadLibrary() {
    if (library) closeLibrary();
    library.Free();
}
