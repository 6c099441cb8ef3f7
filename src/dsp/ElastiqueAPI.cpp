/*
 * Loads the stretching library on demand through another DLL and wraps its objects in owning
 * pointers. Each access goes through LoadElastiqueLibrary first, which fills the one static
 * Library under a lock; the create functions use the bound pointers only after it has returned a
 * module.
 */
#include "dsp/ElastiqueAPI.h"

#include <mutex>

#include "core/SharedLibrary.h"
#include "glintory/StretchLoader.h"

namespace {
struct TLibrary {
    HMODULE Module = nullptr;
    IStretchLibrary* Settings = nullptr;
    decltype(&ElPro_CreateInstance) CreatePro = nullptr, CreateProDirect = nullptr;
    decltype(&ElProV3_CreateInstance) CreateProV3 = nullptr, CreateProV3Direct = nullptr;
    decltype(&ElResampleSource_CreateInstance) CreateResampleSource = nullptr;

    bool BindAll() {
        // The chain stops at the first name that can't be bound, so later pointers may be unset
        // after a failure.
        const auto bind = [this](auto& function, const char* name) { return BindFunction(Module, function, name); };
        return bind(CreatePro, "ElPro_CreateInstance") && bind(CreateProDirect, "ElProDirect_CreateInstance") &&
               bind(CreateProV3, "ElProV3_CreateInstance") && bind(CreateProV3Direct, "ElProV3Direct_CreateInstance") &&
               bind(CreateResampleSource, "ElResampleSource_CreateInstance");
    }
};
}  // namespace

static TLibrary Library;

HMODULE LoadElastiqueLibrary() {
    static std::mutex lock;
    // Held during the whole load: of several first callers one binds and the others wait. Once
    // Module stays set nothing writes Library again, so callers may read the pointers after the
    // lock is released.
    const std::lock_guard guard(lock);
    if (Library.Module) return Library.Module;
    static HMODULE shared = nullptr;
    if (!shared) shared = LoadSharedLibrary(L"Glintory.dll", true);
    if (!shared) return nullptr;
    decltype(&LoadSharedElastiqueDll) load;
    // An incomplete library is dropped by clearing Module, so no caller reaches a half-bound
    // table. The next call tries again, but with the DLL already kept in shared.
    if (BindFunction(shared, load, "LoadSharedElastiqueDll") && load(Library.Module, Library.Settings) &&
        !Library.BindAll())
        Library.Module = nullptr;
    return Library.Module;
}

void* FindElastiqueAddress(const char* name) {
    const HMODULE module = LoadElastiqueLibrary();
    return module ? reinterpret_cast<void*>(GetProcAddress(module, name)) : nullptr;
}

TElastiquePtr<IProStretcher> CreateElastiquePro(int blockSize, int channels, float sampleRate, int mode) {
    if (!LoadElastiqueLibrary()) return {};
    // A null from the library becomes an empty pointer, for which unique_ptr never calls Release.
    return TElastiquePtr<IProStretcher>(Library.CreatePro(blockSize, channels, sampleRate, mode));
}

TElastiquePtr<IV3Stretcher> CreateElastiqueProV3(int blockSize, int channels, float sampleRate, int mode, float e) {
    if (!LoadElastiqueLibrary()) return {};
    return TElastiquePtr<IV3Stretcher>(Library.CreateProV3(blockSize, channels, sampleRate, mode, e));
}

TElastiquePtr<IResampleSource> CreateElastiqueResampleSource(TElastiqueResampleSourceInputProvider& provider,
                                                             int channels, float sourceRate, float targetRate, int p5,
                                                             float p6, int p7, int p8) {
    if (!LoadElastiqueLibrary()) return {};
    Library.Settings->OpenCache();
    Library.Settings->SetCacheSize(1 << 24);
    return TElastiquePtr<IResampleSource>(
        Library.CreateResampleSource(&provider, channels, sourceRate, targetRate, p5, p6, p7, p8));
}
