/*
 * Loads a VST 3 module, starts it and gets its factories, and undoes all of that on release.
 * CreateVST3Instance turns the name into a file, loads it and lets Open do the rest; when Open
 * fails, Release takes back whatever had been done. StartedModules is shared by all instances, so
 * that those with the same library start it and shut it down once. Calls into the module go
 * through CallModule, so a result must have a usable value before the call.
 */
#include "glintory/VST3Module.h"

#include <map>
#include <string>

#include "core/GuardedCall.h"
#include "hosting/vst3/api/Controller.h"
#include "hosting/vst3/api/Factory.h"

// A fault in the module's code ends the call. It must need no destructors.
template <class TCall>
static bool CallModule(TCall call) {
    // The lambda without captures serves as a plain function pointer, and the call itself travels
    // as its data.
    return GuardedCall([](void* data) { (*static_cast<TCall*>(data))(); }, &call) == 0;
}

template <class TFunction>
static TFunction* FindFunction(HMODULE library, const char* name) {
    return reinterpret_cast<TFunction*>(reinterpret_cast<void*>(GetProcAddress(library, name)));
}

// "Name.vst3" may be a folder with the module in a folder for each kind of processor.
static std::wstring ModuleFileOf(const wchar_t* name) {
    wchar_t path[32768];
    // The full path matters for OpenLibrary: LOAD_WITH_ALTERED_SEARCH_PATH needs an absolute one.
    std::wstring file(path, GetFullPathNameW(name, 32768, path, nullptr));
    const DWORD attributes = GetFileAttributesW(file.c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES || !(attributes & FILE_ATTRIBUTE_DIRECTORY)) return file;
    while (file.ends_with(L'\\') || file.ends_with(L'/')) file.pop_back();
    // C:\VST3\Name.vst3 becomes C:\VST3\Name.vst3\Contents\x86_64-win\Name.vst3. Slashes at the
    // end had to go first, or the last part would be empty.
    return file + L"\\Contents\\x86_64-win\\" + file.substr(file.find_last_of(L"\\/") + 1);
}

static HMODULE OpenLibrary(const std::wstring& file) {
    // Keeps Windows from showing a message box when the load fails. The mode belongs to the whole
    // process, so it is put back at once.
    const UINT mode = SetErrorMode(SEM_FAILCRITICALERRORS | SEM_NOOPENFILEERRORBOX);
    const HMODULE library = LoadLibraryExW(file.c_str(), nullptr, LOAD_WITH_ALTERED_SEARCH_PATH);
    SetErrorMode(mode);
    return library;
}

// Several plug-ins may come from one module: it is started for the first and shut down behind the last.
static std::map<HMODULE, int> StartedModules;

namespace {
class TVST3Module final : public IVST3Module {
public:
    explicit TVST3Module(HMODULE library) : Library(library) {}

    bool Open() {
        using TSwitch = bool();
        using TGetFactory = vst3::IPluginFactory*();
        // InitDll is optional, and is left out when another instance has already started this
        // library.
        auto* const init = StartedModules.contains(Library) ? nullptr : FindFunction<TSwitch>(Library, "InitDll");
        auto* const getFactory = FindFunction<TGetFactory>(Library, "GetPluginFactory");
        if (!getFactory) return false;
        bool isReady = true;
        if (!CallModule([&] {
                if (init) isReady = init();
            }) ||
            !isReady)
            return false;
        // Set before the factory is asked for, so that Release lowers the count even when there is
        // no factory.
        IsInitialized = true;
        ++StartedModules[Library];
        CallModule([&] { Factory = getFactory(); });
        // Goes into Factory2 only when the query has returned normally.
        void* second = nullptr;
        if (Factory && CallModule([&] {
                if (Factory->queryInterface(vst3::IPluginFactory2::Iid, &second) != vst3::ResultOk) second = nullptr;
            }))
            Factory2 = static_cast<vst3::IPluginFactory2*>(second);
        return Factory != nullptr;
    }

    // The order matters: the factories' code lies in the library, so they are released before
    // ExitDll, and the library is freed last.
    void Release() override {
        if (Factory2) CallModule([&] { Factory2->release(); });
        if (Factory) CallModule([&] { Factory->release(); });
        // IsInitialized is tested first because the subscript would add an entry for a module that
        // never started, and Open would then skip its InitDll. With two instances the count goes
        // from 2 to 1 to 0, and only the second release calls ExitDll.
        if (IsInitialized && --StartedModules[Library] == 0) {
            StartedModules.erase(Library);
            if (auto* const exit = FindFunction<bool()>(Library, "ExitDll")) CallModule([&] { exit(); });
        }
        FreeLibrary(Library);
        delete this;
    }

    vst3::IPlugView* CreateView(vst3::IEditController* controller) override {
        vst3::IPlugView* view = nullptr;
        if (controller) CallModule([&] { view = controller->createView("editor"); });
        return view;
    }

private:
    const HMODULE Library;
    bool IsInitialized = false;
};
}  // namespace

IVST3Module* CreateVST3Instance(const wchar_t* fileName) {
    const HMODULE library = fileName && *fileName ? OpenLibrary(ModuleFileOf(fileName)) : nullptr;
    if (!library) return nullptr;
    auto* const module = new TVST3Module(library);
    if (module->Open()) return module;
    module->Release();
    return nullptr;
}
