#pragma once
// Outside libraries that a unit loads at the first use and keeps until the system goes.
#include <windows.h>

#include "core/CvLibrary.h"
#include "core/SysTools.h"

class TSharedLibrary {
public:
    explicit operator bool() const { return Handle != nullptr; }
    void Take(HMODULE handle) { Handle = handle; }
    void Free() {
        if (Handle) FreeLibrary(Handle);
        Handle = nullptr;
    }
    // False, and a null pointer, when the library has no such function.
    template <class Function>
    bool Bind(Function*& entry, const char* name) const {
        entry = reinterpret_cast<Function*>(reinterpret_cast<void*>(GetProcAddress(Handle, name)));
        return entry != nullptr;
    }

    HMODULE Handle = nullptr;
};

// Lives around calls into such a library, which may expect the usual floating-point state and leave any other.
class TOutsideCall {
public:
    TOutsideCall() { Reset(); }
    TOutsideCall(const TOutsideCall&) = delete;
    TOutsideCall& operator=(const TOutsideCall&) = delete;
    ~TOutsideCall() { Reset(); }

private:
    static void Reset() {
        ResetFPUState();
        ResetSSEState();
    }
};
