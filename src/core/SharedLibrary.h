#pragma once
// A library that a unit loads at its first use and keeps until the system goes, with the functions found in it.
#include <windows.h>

#include <atomic>
#include <mutex>

#include "core/CvLibrary.h"

// Sets a function pointer. False, and a null pointer, when the library isn't there or has no such function.
template <class Function>
bool BindFunction(HMODULE library, Function*& entry, const char* name) {
    entry = library ? reinterpret_cast<Function*>(reinterpret_cast<void*>(GetProcAddress(library, name))) : nullptr;
    return entry != nullptr;
}

// Any thread may ask for it: whoever sees it loaded finds its functions complete.
class TSharedLibrary {
public:
    explicit operator bool() const { return Handle != nullptr; }
    HMODULE Module() const { return Handle; }
    // BindAll(library) finds the functions; False gives the library back. The next call tries again.
    template <class TBindAll>
    bool Load(const wchar_t* name, const TBindAll& bindAll) {
        return LoadFrom([name] { return LoadSharedLibrary(name, true); }, bindAll);
    }
    template <class TOpen, class TBindAll>
    bool LoadFrom(const TOpen& open, const TBindAll& bindAll) {
        if (Handle) return true;
        const std::lock_guard lock(Loading);
        if (Handle) return true;
        const HMODULE library = open();
        if (!library) return false;
        if (bindAll(library))
            Handle = library;
        else
            FreeLibrary(library);
        return Handle != nullptr;
    }
    void Free() {
        if (const HMODULE library = Handle.exchange(nullptr)) FreeLibrary(library);
    }

    void Keep() { Handle = nullptr; }  // it stays loaded for as long as the process lives

private:
    std::atomic<HMODULE> Handle = nullptr;
    std::mutex Loading;
};
