#pragma once
// Keeps a plug-in's module from stopping the process with message boxes and from changing its error mode.
//
// A hook rewrites the place where one module keeps the address of a function that it imports; other modules still reach
// the real one. Take hooks away before the module is unloaded.
#include <vector>

#include "vcl/SysUtils.h"
#include "vcl/Windows.h"

class TApiHook {
public:
    // Module: whose calls are caught; null is the program itself.
    TApiHook(const char* dllName, const char* functionName, HMODULE module);
    TApiHook(const TApiHook&) = delete;
    TApiHook& operator=(const TApiHook&) = delete;
    ~TApiHook() { Unhook(); }

    bool Hook(void* replacement);  // False when the module doesn't import the function
    void Unhook();

private:
    bool Write(void* address);

    void* const RealFunction;
    void** ImportSlot = nullptr;
    bool Hooked = false;
};

// SetErrorMode and, if wanted, the message boxes of one module do nothing while this lives.
class TDllHooks {
public:
    TDllHooks(HMODULE module, bool hookMessageBoxes);

private:
    std::vector<std::unique_ptr<TApiHook>> Hooks;
};

// No system dialogs for faults of this process. With the handler, code that reads or writes address 0 ends the process
// quietly: only for a process that exists for plug-ins alone.
void SetHookErrorMode(bool installNullAccessHandler);
