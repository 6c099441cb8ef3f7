#include "glintory/StretchLoader.h"

#include <windows.h>

#include <string>

// Every resample source keeps its own small buffers, so there is no common cache to set up.
class TStretchLibrary final : public IStretchLibrary {
    void Unused1() override {}
    void Unused2() override {}
    void Unused3() override {}
    void SetCacheSize(int32_t) override {}
    void Unused5() override {}
    void OpenCache() override {}
};

static std::wstring FolderOfThisLibrary() {
    HMODULE self;
    wchar_t path[32768];
    if (!GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                            reinterpret_cast<LPCWSTR>(&LoadSharedElastiqueDll), &self))
        return {};
    const std::wstring file(path, GetModuleFileNameW(self, path, 32768));
    return file.substr(0, file.rfind(L'\\') + 1);
}

bool LoadSharedElastiqueDll(HINSTANCE__*& module, IStretchLibrary*& library) {
    static const HMODULE loaded = LoadLibraryW((FolderOfThisLibrary() + L"Stretching_x64.dll").c_str());
    static TStretchLibrary settings;
    if (!loaded) return false;
    module = loaded;
    library = &settings;
    return true;
}
