#pragma once
// Timers with exact periods. OnTimer runs on the thread of a window, as messages do, but the period comes from a system
// timer of its own: it neither waits for an idle queue nor gets rounded to the system's 16 ms.
//
// TQuickTimer is the one to use. TQuickTimerParasite has no system timer: it rides on the ticks of the shared animation
// clock and brings them to a window of any thread.
#include <atomic>

#include "vcl/Components.h"

constexpr unsigned WM_QUICKTICK = 0x8FFC;  // WParam: which timer; LParam: how many ticks were merged into this one

class TQuickBaseTimer : public TComponent {
public:
    TNotifyEvent OnTimer;
    int Interval() const { return FInterval; }
    int TickCount() const { return FTickCount; }  // during OnTimer: how many earlier ticks it stands for; else 0

protected:
    // Any thread: posts a tick to the window. While one is on its way or OnTimer runs, it only counts.
    void PostMerged(struct HWND__* window, uintptr_t id);
    void RunTick(int merged);  // OnTimer may free the timer
    void ForgetTicks();

    int FInterval = 100;

private:
    std::atomic<int> MergedCount = 0;
    std::atomic<bool> Pending = false;
    int FTickCount = 0;
};

enum TQuickTimerMode { QT_Normal, QT_Video };  // QT_Video: each tick is aimed at a refresh of the display, and merged

class TQuickTimer : public TQuickBaseTimer {
public:
    bool Enabled() const { return TimerHandle; }
    void SetEnabled(bool value);         // stays off when the system has no timer left
    void SetInterval(int milliseconds);  // of a running timer: begins a new period

    // Without it every period posts a message, even while the thread is busy; with it a new one comes only after
    // OnTimer has returned, and TickCount tells how many it replaces. Takes effect when the timer starts, like Mode.
    bool NoOverflow = false;
    TQuickTimerMode Mode = QT_Normal;

    // How fine the system's own timing should be, in milliseconds; -1: as it is.
    int Resolution() const { return FResolution; }
    void SetResolution(int value);

    void Shutdown() override;

private:
    bool Start();
    void Stop();
    static void __stdcall PostTick(void* timer, unsigned char);
    static void __stdcall PostMergedTick(void* timer, unsigned char);
    static void __stdcall PostVideoTick(void* timer, unsigned char);
    static int64_t __stdcall TimerWindowProc(struct HWND__* window, unsigned message, uint64_t w, int64_t l);
    friend struct TTimerWindow;

    std::atomic<void*> TimerHandle = nullptr;
    uintptr_t Id = 0;  // a new one at each start, so that a late tick of the time before finds nobody
    int FResolution = -1, ActiveResolution = -1;
};

class TQuickTimerParasite : public TQuickBaseTimer {
public:
    struct HWND__* TargetWindow = nullptr;  // gets the ticks; set before Attach. Its thread calls HandleMessage

    void Attach(class ISharedAnimClock& clock);
    void Detach(class ISharedAnimClock& clock);  // no tick is posted any more
    // For each message of the thread's loop, before it is dispatched. True when it was this timer's tick.
    bool HandleMessage(const struct tagMSG& message);

private:
    void ParasiteTick();  // on the clock's thread
};

void StopQuickTimers();  // when the library goes, after the last timer
