#include "vcl/NestedLoop.h"

#include <utility>

#include "vcl/Application.h"

static TNestedLoop* innermost = nullptr;

TNestedLoop::TNestedLoop(std::function<void()> cancel)
    : Caller(TCallScope::Caller()), Outer(innermost), Cancel(std::move(cancel)) {
    innermost = this;
}

TNestedLoop::~TNestedLoop() {
    innermost = Outer;
}

bool TNestedLoop::IsOf(const TComponent& window) const {
    const TComponent* component = Caller;
    while (component && component != &window) component = component->Owner();
    return component || !Caller;
}

void EndNestedLoops(const TComponent& window) {
    const TNestedLoop* last = nullptr;
    for (const TNestedLoop* loop = innermost; loop; loop = loop->Outer)
        if (loop->IsOf(window)) last = loop;
    if (!last) return;
    for (TNestedLoop* loop = innermost;; loop = loop->Outer) {
        if (const auto cancel = std::exchange(loop->Cancel, nullptr)) cancel();
        if (loop == last) return;
    }
}

// ---- Keeping the library loaded

TNestedLoop::TModuleUser::TModuleUser() {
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

TNestedLoop::TModuleUser::~TModuleUser() {
    if (!Module) return;
    if (Application) {  // the instances that still live keep it, too
        FreeLibrary(HMODULE(Module));
        return;
    }
    const HWND window = CreateWindowExW(0, L"STATIC", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    const HANDLE thread = window ? CreateThread(nullptr, 0, LeaveModule, window, 0, nullptr) : nullptr;
    if (thread) CloseHandle(thread);  // without one the library stays
}
