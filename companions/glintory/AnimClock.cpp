#include "glintory/AnimClock.h"

#include <windows.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <system_error>
#include <thread>

#include "glintory/AnimCallbacks.h"

namespace {
constexpr UINT TickMessage = WM_APP + 1;
constexpr DWORD HighResolution = 2;  // a timer flag that older systems refuse

// A tick that lasts longer has probably opened a menu with a message loop of its own, in which animations go on.
constexpr ULONGLONG NestedLoopTime = 100;

class TAnimClock final : public ISharedAnimClock {
public:
    bool Start();
    void AddReference() { References++; }

    int32_t ElapsedFrames() override { return Elapsed; }
    int32_t FramePeriod() override { return Period; }
    int32_t TickInterval() override { return Period; }
    void SetFramePeriod(int32_t period) override {
        if (period > 0) Period = period;
    }
    void Release() override;
    void Wake() override {
        TickAtOnce = true;
        SetEvent(Changed);
    }
    int32_t Register(const TAnimTickMethod& callback) override;
    bool Unregister(const TAnimTickMethod& callback) override;
    bool UnregisterObject(void* object) override;
    void AddThreadListener(const TAnimTickMethod& callback) override;
    void RemoveThreadListeners(void* object) override;

private:
    ~TAnimClock();
    static LRESULT CALLBACK WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void Tick();
    void UpdateActive();

    void RunThread();
    void WaitUntilDue(std::chrono::nanoseconds time);
    void CallListeners();
    void PostTick();

    std::atomic<int> References = 1;
    std::atomic<int32_t> Period = 16;

    // Of the user-interface thread.
    HWND Window = nullptr;
    DWORD WindowThread = 0;
    TAnimCallbacks Ticks;
    int32_t Elapsed = 1;

    // Of both. One message at a time is on its way.
    enum class TDelivery { Free, Posted, Running };
    std::atomic<TDelivery> Delivery = TDelivery::Free;
    std::atomic<ULONGLONG> RunningSince = 0;
    std::atomic<int32_t> Frames = 0;  // since the last tick
    std::atomic<bool> HasTicks = false, HasListeners = false, TickAtOnce = false, Stopping = false;

    std::recursive_mutex ListenerLock;  // held while listeners run
    std::vector<TAnimTickMethod> Listeners;

    HANDLE Changed = nullptr, Timer = nullptr;
    std::thread Thread;
};

std::mutex SharedLock;
TAnimClock* Shared = nullptr;
}  // namespace

ISharedAnimClock* AcquireSharedAnimTimer() {
    std::unique_lock guard(SharedLock);
    if (Shared) {
        Shared->AddReference();
        return Shared;
    }
    auto* const clock = new TAnimClock;
    if (clock->Start()) return Shared = clock;
    guard.unlock();  // releasing takes it, too
    clock->Release();
    return nullptr;
}

// ---- The user-interface thread

bool TAnimClock::Start() {
    // A window of one of the system's classes: no class of our own can be left behind when this library goes.
    Window = CreateWindowExW(0, L"STATIC", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    Changed = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    Timer = CreateWaitableTimerExW(nullptr, nullptr, HighResolution, TIMER_ALL_ACCESS);
    if (!Timer) Timer = CreateWaitableTimerW(nullptr, FALSE, nullptr);
    if (!Window || !Changed || !Timer) return false;
    WindowThread = GetCurrentThreadId();
    SetWindowLongPtrW(Window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    SetWindowLongPtrW(Window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(&WindowProc));
    try {
        Thread = std::thread([this] { RunThread(); });
    } catch (const std::system_error&) {
        return false;
    }
    return true;
}

void TAnimClock::Release() {
    {
        const std::lock_guard guard(SharedLock);
        if (--References) return;
        if (Shared == this) Shared = nullptr;
    }
    delete this;
}

TAnimClock::~TAnimClock() {
    if (Thread.joinable()) {
        Stopping = true;
        SetEvent(Changed);
        Thread.join();
    }
    if (WindowThread == GetCurrentThreadId() || !WindowThread) {
        if (Window) DestroyWindow(Window);
    } else {  // only its own thread may destroy a window; it does so without our code
        SetWindowLongPtrW(Window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(&DefWindowProcW));
        PostMessageW(Window, WM_CLOSE, 0, 0);
    }
    if (Timer) CloseHandle(Timer);
    if (Changed) CloseHandle(Changed);
}

LRESULT CALLBACK TAnimClock::WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != TickMessage) return DefWindowProcW(window, message, wParam, lParam);
    reinterpret_cast<TAnimClock*>(GetWindowLongPtrW(window, GWLP_USERDATA))->Tick();
    return 0;
}

void TAnimClock::Tick() {
    References++;  // a callback may give the last reference back
    RunningSince = GetTickCount64();
    Delivery = TDelivery::Running;
    Elapsed = std::max(1, Frames.exchange(0));
    Ticks.Run([](const TAnimTickMethod& callback) {
        try {
            callback();
        } catch (...) {  // must not reach the host's message loop
        }
    });
    auto running = TDelivery::Running;
    Delivery.compare_exchange_strong(running, TDelivery::Free);
    Release();
}

void TAnimClock::UpdateActive() {
    const bool active = !Ticks.IsEmpty();
    if (HasTicks.exchange(active) != active && active) SetEvent(Changed);
}

int32_t TAnimClock::Register(const TAnimTickMethod& callback) {
    if (!callback) return arFailed;
    const int32_t result = Ticks.Add(callback);
    UpdateActive();
    return result;
}

bool TAnimClock::Unregister(const TAnimTickMethod& callback) {
    const bool found = Ticks.Remove([&](const auto& other) { return other == callback; });
    UpdateActive();
    return found;
}

bool TAnimClock::UnregisterObject(void* object) {
    const bool found = Ticks.Remove([=](const auto& other) { return other.Object() == object; });
    UpdateActive();
    return found;
}

void TAnimClock::AddThreadListener(const TAnimTickMethod& callback) {
    const std::lock_guard guard(ListenerLock);
    Listeners.push_back(callback);
    HasListeners = true;
    SetEvent(Changed);
}

void TAnimClock::RemoveThreadListeners(void* object) {
    const std::lock_guard guard(ListenerLock);
    std::erase_if(Listeners, [=](const auto& listener) { return listener.Object() == object; });
    HasListeners = !Listeners.empty();
}

// ---- The clock's own thread

void TAnimClock::RunThread() {
    using namespace std::chrono;
    SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_ABOVE_NORMAL);  // it does next to nothing, but on time
    auto due = steady_clock::now() + milliseconds(Period);
    while (!Stopping) {
        if (!HasTicks && !HasListeners) {
            WaitForSingleObject(Changed, INFINITE);
            due = steady_clock::now() + milliseconds(Period);
            continue;
        }
        const auto now = steady_clock::now();
        if (TickAtOnce.exchange(false)) due = now;
        if (now < due) {
            WaitUntilDue(due - now);
            continue;
        }
        const auto frames = 1 + (now - due) / milliseconds(Period);  // more than 1 after a stall of this thread
        due += frames * milliseconds(Period);
        Frames += int32_t(frames);
        CallListeners();
        if (HasTicks) PostTick();
    }
}

// Returns early when something changes.
void TAnimClock::WaitUntilDue(std::chrono::nanoseconds time) {
    LARGE_INTEGER due;
    due.QuadPart = -std::max<int64_t>(time.count() / 100, 1);  // negative: from now
    const HANDLE events[] = {Changed, Timer};
    if (SetWaitableTimer(Timer, &due, 0, nullptr, nullptr, FALSE))
        WaitForMultipleObjects(2, events, FALSE, INFINITE);
    else
        WaitForSingleObject(Changed, DWORD(time.count() / 1000000 + 1));
}

void TAnimClock::CallListeners() {
    const std::lock_guard guard(ListenerLock);
    for (const TAnimTickMethod& listener : Listeners) listener();
}

void TAnimClock::PostTick() {
    TDelivery state = Delivery;
    if (state == TDelivery::Posted) return;
    if (state == TDelivery::Running && GetTickCount64() - RunningSince < NestedLoopTime) return;
    if (!Delivery.compare_exchange_strong(state, TDelivery::Posted)) return;
    if (!PostMessageW(Window, TickMessage, 0, 0)) Delivery = TDelivery::Free;
}
