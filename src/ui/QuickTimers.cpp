/*
 * Calls OnTimer periodically on the thread of a window, though the periods are measured elsewhere.
 * A system timer thread posts WM_QUICKTICK with the timer's id to one hidden window, whose
 * procedure looks the id up among the running timers and calls RunTick. Merging timers share two
 * atomics between both threads: Pending holds back further messages, and MergedCount counts the
 * ticks held back. The list of running timers has no lock, so starting and stopping belong on the
 * window's thread. The parasite posts to a window of its owner instead, and that thread's message
 * loop hands the tick over.
 */
#include "ui/QuickTimers.h"

#include <windows.h>

#include <mmsystem.h>

#include <algorithm>

#include "core/SysTools.h"
#include "core/VistaUtil.h"
#include "glintory/AnimClock.h"
#include "graphics/QuickAnimTimers.h"
#include "vcl/Application.h"
#include "vcl/HostReport.h"

// ---- Merging: what all timers do

void TQuickBaseTimer::PostMerged(HWND window, uintptr_t id) {
    // Pending goes up before the message does: the window's thread may have handled it by the time PostMessage returns.
    if (Pending.exchange(true)) {
        ++MergedCount;
        return;
    }
    const int merged = MergedCount.exchange(0);
    if (PostMessageW(window, WM_QUICKTICK, id, merged)) return;
    // The message didn't get through, so this tick counts as merged too: with 3 taken out above, 4
    // go back. Pending goes down again, or no later tick would try to post.
    MergedCount += merged + 1;
    Pending = false;
}

void TQuickBaseTimer::RunTick(int merged) {
    struct TRunning {
        // Runs on every way out of RunTick, also when OnTimer throws. The weak reference is empty
        // if OnTimer has freed the timer. Pending falls only here, which keeps a slow handler from
        // finding a queue of ticks behind it.
        ~TRunning() {
            if (!Timer) return;
            Timer->FTickCount = 0;
            Timer->Pending = false;
        }
        TWeakRef<TQuickBaseTimer> Timer;
    } running{this};
    FTickCount = merged;
    if (OnTimer && !IsReporting()) OnTimer(this);
}

// A message from before a restart carries an old id and no longer reaches RunTick, which would
// lower Pending. Left up, Pending would keep the new run from posting anything.
void TQuickBaseTimer::ForgetTicks() {
    MergedCount = 0;
    Pending = false;
}

// ---- The window that brings the ticks to its thread

struct TTimerWindow {
    HWND Handle = nullptr;
    ATOM Class = 0;
    std::vector<TQuickTimer*> Running;  // a tick for a timer that isn't here came too late
    uintptr_t LastId = 0;

    // Creates the window at the first start. It belongs to the thread that makes this call, and
    // that is where OnTimer will run.
    bool Ensure() {
        if (Handle) return true;
        const HINSTANCE module = ModuleInstance();
        WNDCLASSW info = {};
        info.lpfnWndProc = reinterpret_cast<WNDPROC>(TQuickTimer::TimerWindowProc);
        info.hInstance = module;
        info.lpszClassName = L"TTimerWindow";
        UnregisterClassW(info.lpszClassName, module);  // one that an earlier life of the library left behind
        Class = RegisterClassW(&info);
        if (Class)
            Handle = CreateWindowExW(0, info.lpszClassName, L"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, module, nullptr);
        return Handle;
    }
    void Close() {
        // The window goes first, since a class can't be unregistered while a window of it exists.
        if (Handle) DestroyWindow(Handle);
        if (Class) UnregisterClassW(L"TTimerWindow", ModuleInstance());
        *this = {};
    }
};
static TTimerWindow timerWindow;

int64_t TQuickTimer::TimerWindowProc(HWND window, unsigned message, uint64_t w, int64_t l) {
    if (message != WM_QUICKTICK) return DefWindowProcW(window, message, w, l);
    const TCallScope scope;
    for (TQuickTimer* timer : timerWindow.Running)
        if (timer->Id == w) {
            // An exception must not leave a window procedure, as the system's code lies between it
            // and the message loop.
            try {
                timer->RunTick(int(l));
            } catch (...) {
                Application->HandleException(nullptr);
            }
            // The loop can't go on after a tick: OnTimer may have started, stopped or freed timers
            // and so changed the list under it.
            break;
        }
    return 0;
}

void StopQuickTimers() {
    timerWindow.Close();
}

// ---- TQuickTimer

void TQuickTimer::SetEnabled(bool value) {
    if (value == Enabled()) return;
    if (value)
        Start();
    else
        Stop();
}

void TQuickTimer::SetInterval(int milliseconds) {
    if (milliseconds == FInterval) return;
    const bool wasEnabled = Enabled();
    Stop();
    FInterval = milliseconds;
    if (wasEnabled) Start();
}

void TQuickTimer::SetResolution(int value) {
    if (value == FResolution) return;
    FResolution = value;
    // Each timeBeginPeriod needs a timeEndPeriod with the same value, so ActiveResolution keeps
    // what was really set and FResolution what was asked for. If 0 is asked for and the device
    // allows 1 to 16, they are 1 and 0.
    if (ActiveResolution >= 0) timeEndPeriod(UINT(ActiveResolution));
    ActiveResolution = -1;
    if (value < 0) return;
    TIMECAPS caps;
    if (timeGetDevCaps(&caps, sizeof caps) == TIMERR_NOERROR)
        value = std::clamp(value, int(caps.wPeriodMin), int(caps.wPeriodMax));
    if (timeBeginPeriod(UINT(value)) == TIMERR_NOERROR) ActiveResolution = value;
}

void TQuickTimer::Shutdown() {
    Stop();
    SetResolution(-1);
    TQuickBaseTimer::Shutdown();
}

bool TQuickTimer::Start() {
    if (!timerWindow.Ensure()) return false;
    // The counters and the id must be ready before the system timer exists, because its first tick
    // may come on the other thread before CreateTimerQueueTimer returns.
    ForgetTicks();
    Id = ++timerWindow.LastId;
    auto routine = NoOverflow ? PostMergedTick : PostTick;
    if (Mode == QT_Video && CounterFrequency && GetAnimFrameInterval(0) > 0) routine = PostVideoTick;
    // A period of 0 would make the system timer fire only once.
    const DWORD period = DWORD(std::max(FInterval, 1));
    HANDLE handle = nullptr;
    if (!CreateTimerQueueTimer(&handle, nullptr, routine, this, period, period, WT_EXECUTEINTIMERTHREAD)) return false;
    TimerHandle = handle;
    timerWindow.Running.push_back(this);
    return true;
}

void TQuickTimer::Stop() {
    if (!TimerHandle) return;
    DeleteTimerQueueTimer(nullptr, TimerHandle, INVALID_HANDLE_VALUE);  // waits for a tick that is being posted
    // Cleared only after the wait above, so a tick that is just being posted can still use the
    // handle. For the same reason nothing can raise Pending again after ForgetTicks.
    TimerHandle = nullptr;
    std::erase(timerWindow.Running, this);
    ForgetTicks();
}

// ---- On the system's timer thread. The handle may still be unset at the first tick.

void TQuickTimer::PostTick(void* timer, unsigned char) {
    PostMessageW(timerWindow.Handle, WM_QUICKTICK, static_cast<TQuickTimer*>(timer)->Id, 0);
}

void TQuickTimer::PostMergedTick(void* timer, unsigned char) {
    auto* const self = static_cast<TQuickTimer*>(timer);
    self->PostMerged(timerWindow.Handle, self->Id);
}

// Milliseconds from now to the refresh of the display that is nearest to one interval ahead.
static int TimeToRefresh(int interval) {
    DWM_TIMING_INFO timing = {};
    timing.cbSize = sizeof timing;
    LARGE_INTEGER now;
    if (FAILED(GetCompositionTimingInfo(nullptr, timing)) || !QueryPerformanceCounter(&now)) return interval;
    const int64_t refresh = int64_t(timing.qpcRefreshPeriod);
    if (refresh <= 0) return interval;
    const int64_t ahead = interval * CounterFrequency / 1000;
    int64_t time = int64_t(timing.qpcVBlank) - now.QuadPart;
    // Steps from the last known refresh to the one nearest the target. In milliseconds: with an
    // interval of 40, a refresh every 16 and the last one 5 ago, (40 + 8 + 5) / 16 gives 3 steps,
    // so -5 becomes 43 and the delay 45.
    time += refresh * ((ahead + refresh / 2 - time) / refresh);
    // Two milliseconds late is safer than early, before the picture has been taken over.
    const int64_t delay = time < 0 ? 1 : time * 1000 / CounterFrequency + 2;
    // Odd timing data can't stretch a tick beyond one and a half intervals.
    return int(std::min<int64_t>(delay, std::max(interval * 3 / 2, 1)));
}

void TQuickTimer::PostVideoTick(void* timer, unsigned char) {
    PostMergedTick(timer, 0);
    auto* const self = static_cast<TQuickTimer*>(timer);
    const auto delay = DWORD(TimeToRefresh(self->FInterval));
    // Delay and period get the same value, so the timer goes on even if a later change fails.
    // While the handle is unset, the period from Start stays in force.
    if (self->TimerHandle) ChangeTimerQueueTimer(nullptr, self->TimerHandle, delay, delay);
}

// ---- TQuickTimerParasite

void TQuickTimerParasite::Attach(ISharedAnimClock& clock) {
    FInterval = clock.TickInterval();
    clock.AddThreadListener(Bind<&TQuickTimerParasite::ParasiteTick>(this));
}

void TQuickTimerParasite::Detach(ISharedAnimClock& clock) {
    clock.RemoveThreadListeners(this);
    ForgetTicks();
}

void TQuickTimerParasite::ParasiteTick() {
    // There is no id from a start here, so the object's own address tells HandleMessage whose tick
    // it is.
    PostMerged(TargetWindow, reinterpret_cast<uintptr_t>(this));
}

bool TQuickTimerParasite::HandleMessage(const MSG& message) {
    if (message.message != WM_QUICKTICK || message.wParam != reinterpret_cast<uintptr_t>(this)) return false;
    RunTick(int(message.lParam));
    return true;
}
