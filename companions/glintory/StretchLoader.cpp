#include "glintory/StretchLoader.h"

#include "glintory/OwnFolder.h"

// Every resample source keeps its own small buffers, so there is no common cache to set up.
class TStretchLibrary final : public IStretchLibrary {
    void Unused1() override {}
    void Unused2() override {}
    void Unused3() override {}
    void SetCacheSize(int32_t) override {}
    void Unused5() override {}
    void OpenCache() override {}
};

bool LoadSharedElastiqueDll(HINSTANCE__*& module, IStretchLibrary*& library) {
    static const HMODULE loaded = LoadLibraryW((FolderOfThisLibrary() + L"Stretching_x64.dll").c_str());
    static TStretchLibrary settings;
    if (!loaded) return false;
    module = loaded;
    library = &settings;
    return true;
}
