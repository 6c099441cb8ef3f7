#include "vcl/ModuleUser.h"

#include "vcl/Application.h"

TModuleUser::TModuleUser() {
    HMODULE module = nullptr;
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS, reinterpret_cast<LPCWSTR>(&ModuleInstance), &module);
    Module = module;
}

// A window of the system's own answers only when the UI thread handles messages. No call of ours was on its stack
// before that, so they are those of the host's loop.
static DWORD WINAPI LeaveModule(void* window) {
    while (IsInCallScope()) Sleep(10);
    SendMessageW(HWND(window), WM_NULL, 0, 0);
    PostMessageW(HWND(window), WM_CLOSE, 0, 0);
    FreeLibraryAndExitThread(ModuleInstance(), 0);
}

TModuleUser::~TModuleUser() {
    if (!Module) return;
    if (Application) {  // the instances that still live keep it, too
        FreeLibrary(HMODULE(Module));
        return;
    }
    const HWND window = CreateWindowExW(0, L"STATIC", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    const HANDLE thread = window ? CreateThread(nullptr, 0, LeaveModule, window, 0, nullptr) : nullptr;
    if (thread) CloseHandle(thread);  // without one the library stays
}
