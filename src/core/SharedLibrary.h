#pragma once
// A library that a unit loads at its first use and keeps until the system goes, with the functions found in it.
#include <windows.h>

#include "core/CvLibrary.h"

// Sets a function pointer. False, and a null pointer, when the library isn't there or has no such function.
template <class Function>
bool BindFunction(HMODULE library, Function*& entry, const char* name) {
    entry = library ? reinterpret_cast<Function*>(reinterpret_cast<void*>(GetProcAddress(library, name))) : nullptr;
    return entry != nullptr;
}

class TSharedLibrary {
public:
    explicit operator bool() const { return Handle != nullptr; }
    void Take(HMODULE handle) { Handle = handle; }
    void Free() {
        if (Handle) FreeLibrary(Handle);
        Handle = nullptr;
    }
    template <class Function>
    bool Bind(Function*& entry, const char* name) const {
        return BindFunction(Handle, entry, name);
    }

    HMODULE Handle = nullptr;
};
