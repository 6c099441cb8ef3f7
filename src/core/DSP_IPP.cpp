#include "core/DSP_IPP.h"

#include <windows.h>

#include <atomic>
#include <cstring>
#include <mutex>
#include <string>
#include <type_traits>

#include "core/CvLibrary.h"
#include "core/SysTools.h"

// What a name points to while it isn't bound.
template <class Function, const char* Name>
struct Unbound;
template <class Result, class... Arguments, const char* Name>
struct Unbound<Result (*)(Arguments...), Name> {
    static Result Call(Arguments...) {
        // An audio thread may call this for every block: once is enough.
        static std::atomic_flag reported;
        if (!reported.test_and_set()) OutputDebugStringA((std::string("IPP function not bound: ") + Name).c_str());
        if constexpr (std::is_pointer_v<Result>)
            return nullptr;
        else if constexpr (!std::is_void_v<Result>)
            return ippStsErr;
    }
};

#define KELVARA(result, name, ...)           \
    static constexpr char name##_[] = #name; \
    result (*name)(__VA_ARGS__) = Unbound<result (*)(__VA_ARGS__), name##_>::Call;
#define KELVARA_MORE(...)
#include "kelvara/functions.inc"
#undef KELVARA

namespace {

struct Entry {
    void* function;  // the pointer that carries the name
    void* unbound;
    const char* name;

    void Set(void* target) const { std::memcpy(function, &target, sizeof target); }
};

#define KELVARA(result, name, ...) \
    {&name, reinterpret_cast<void*>(Unbound<result (*)(__VA_ARGS__), name##_>::Call), name##_},
#define KELVARA_MORE(...)
const Entry entries[] = {
#include "kelvara/functions.inc"
};
#undef KELVARA

std::mutex bindLock;
std::atomic<bool> complete;
std::atomic<HMODULE> libraryHandle;  // set once all names are bound, so whoever sees it can call them

bool BindIppEntry(HMODULE library, const Entry& entry) {
    FARPROC target = GetProcAddress(library, entry.name);
    if (!target) target = GetProcAddress(library, (std::string("legacy90") + entry.name).c_str());
    if (target) {
        entry.Set(reinterpret_cast<void*>(target));
        return true;
    }
    OutputDebugStringW((L"IPP function not found: " + AnsiToString(entry.name)).c_str());
    return false;
}

}  // namespace

bool BindIppFunctions() {
    if (libraryHandle) return complete;
    const std::lock_guard lock(bindLock);
    if (libraryHandle) return complete;
    const HMODULE library = LoadSharedLibrary(L"Kelvara.dll", true);
    if (!library) return false;
    complete = true;
    for (const Entry& entry : entries) complete = BindIppEntry(library, entry) && complete;
    ippSetFlushToZero(1, nullptr);
    ippSetDenormAreZeros(1);
    // Loading a library may leave the processor in another state.
    ResetFPUState();
    ResetSSEState();
    libraryHandle = library;
    return complete;
}

HINSTANCE__* GetIppLibraryHandle() {
    return libraryHandle;
}

void UnloadIppLibrary() {
    const std::lock_guard lock(bindLock);
    const HMODULE library = libraryHandle.exchange(nullptr);
    if (!library) return;
    for (const Entry& entry : entries) entry.Set(entry.unbound);
    FreeLibrary(library);
}
