#include "hosting/DllHooks.h"

#include <string_view>

// ---- One hook

// Where the module keeps the address that it imported for the function, or null.
static void** FindImportSlot(HMODULE module, std::string_view dllName, const void* function) {
    const auto base = reinterpret_cast<uint8_t*>(module);
    const auto headers =
        reinterpret_cast<const IMAGE_NT_HEADERS64*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const IMAGE_DATA_DIRECTORY& imports = headers->OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_IMPORT];
    if (!imports.VirtualAddress || !function) return nullptr;
    for (auto entry = reinterpret_cast<const IMAGE_IMPORT_DESCRIPTOR*>(base + imports.VirtualAddress); entry->Name;
         ++entry) {
        if (_stricmp(reinterpret_cast<const char*>(base + entry->Name), dllName.data()) != 0) continue;
        for (auto slot = reinterpret_cast<void**>(base + entry->FirstThunk); *slot; ++slot)
            if (*slot == function) return slot;
    }
    return nullptr;
}

TApiHook::TApiHook(const char* dllName, const char* functionName, HMODULE module)
    : RealFunction(reinterpret_cast<void*>(GetProcAddress(GetModuleHandleA(dllName), functionName))),
      ImportSlot(FindImportSlot(module ? module : GetModuleHandleW(nullptr), dllName, RealFunction)) {}

bool TApiHook::Write(void* address) {
    DWORD protection;
    if (!ImportSlot || !VirtualProtect(ImportSlot, sizeof *ImportSlot, PAGE_EXECUTE_READWRITE, &protection))
        return false;
    *ImportSlot = address;
    VirtualProtect(ImportSlot, sizeof *ImportSlot, protection, &protection);
    return true;
}

bool TApiHook::Hook(void* replacement) {
    if (Write(replacement)) Hooked = true;
    return Hooked;
}

void TApiHook::Unhook() {
    if (Hooked) Write(RealFunction);
    Hooked = false;
}

// ---- All hooks of a module
static UINT WINAPI IgnoredErrorMode(UINT) {
    return 0;
}
static int WINAPI IgnoredMessageBox(HWND, const void*, const void*, UINT) {
    return 0;
}
static int WINAPI IgnoredMessageBoxEx(HWND, const void*, const void*, UINT, WORD) {
    return 0;
}

TDllHooks::TDllHooks(HMODULE module, bool hookMessageBoxes) {
    const auto add = [&](const char* dllName, const char* functionName, void* replacement) {
        auto hook = std::make_unique<TApiHook>(dllName, functionName, module);
        if (hook->Hook(replacement)) Hooks.push_back(std::move(hook));
    };
    add("kernel32.dll", "SetErrorMode", reinterpret_cast<void*>(IgnoredErrorMode));
    if (!hookMessageBoxes) return;
    for (const char* name : {"MessageBoxA", "MessageBoxW"})
        add("user32.dll", name, reinterpret_cast<void*>(IgnoredMessageBox));
    for (const char* name : {"MessageBoxExA", "MessageBoxExW"})
        add("user32.dll", name, reinterpret_cast<void*>(IgnoredMessageBoxEx));
}

// ---- The process
static LONG WINAPI NullAccessHandler(EXCEPTION_POINTERS* exception) {
    const EXCEPTION_RECORD& record = *exception->ExceptionRecord;
    if (record.ExceptionCode == EXCEPTION_ACCESS_VIOLATION && record.ExceptionInformation[1] == 0)
        TerminateProcess(GetCurrentProcess(), 0);
    return EXCEPTION_CONTINUE_SEARCH;
}

void SetHookErrorMode(bool installNullAccessHandler) {
    SetErrorMode(GetErrorMode() | SEM_FAILCRITICALERRORS | SEM_NOGPFAULTERRORBOX | SEM_NOOPENFILEERRORBOX);
    if (installNullAccessHandler) AddVectoredExceptionHandler(1, NullAccessHandler);
}
