#include "ui/AnimClock.h"

#include <gtest/gtest.h>

#include <windows.h>
#include "graphics/QuickThreads.h"

#include <atomic>
#include <cmath>
#include <functional>

#include "core/SharedLibrary.h"

static void RunMessages(
    DWORD milliseconds, const std::function<bool()>& done = [] { return false; }) {
    const ULONGLONG end = GetTickCount64() + milliseconds;
    MSG message;
    while (GetTickCount64() < end && !done()) {
        while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessageW(&message);
        MsgWaitForMultipleObjects(0, nullptr, FALSE, 5, QS_ALLINPUT);
    }
}

class Animation {
public:
    ~Animation() { AnimClockUnregisterObject(this); }
    TAnimTickMethod Callback() { return TAnimTickMethod::Bind<&Animation::Tick>(this); }
    void Tick() {
        Ticks++;
        Frames += AnimClockElapsedFrames();
        if (OnTick) OnTick();
    }
    std::function<void()> OnTick;
    std::atomic<int> Ticks = 0;
    int Frames = 0;
};

TEST(AnimClock, AnimationsKeepTheirSpeedWhenTheWindowIsSlow) {
    SetAnimFramePeriod(10);
    Animation slow;
    slow.OnTick = [] { Sleep(35); };
    ASSERT_TRUE(AnimClockRegister(slow.Callback(), false));
    EXPECT_TRUE(AnimClockRegister(slow.Callback(), true));  // it was there: not called at once
    EXPECT_EQ(slow.Ticks, 0);
    RunMessages(60000, [&] { return slow.Ticks >= 10; });
    EXPECT_EQ(slow.Ticks, 10);
    EXPECT_GE(slow.Frames, slow.Ticks * 2);
    EXPECT_TRUE(AnimClockUnregister(slow.Callback()));
    EXPECT_FALSE(AnimClockUnregister(slow.Callback()));
    const int ticks = slow.Ticks;
    RunMessages(50);
    EXPECT_EQ(slow.Ticks, ticks);
}

TEST(AnimClock, CallbacksMayChangeTheListAndRunMessageLoops) {
    SetAnimFramePeriod(5);
    auto doomed = std::make_unique<Animation>();
    Animation first, late;
    first.OnTick = [&] {
        doomed.reset();  // a control that is freed during the tick, before its own turn
        AnimClockUnregister(first.Callback());
        AnimClockRegister(late.Callback(), false);
        RunMessages(60000, [&] { return late.Ticks > 2; });  // a menu that opens
    };
    AnimClockRegister(first.Callback(), false);
    AnimClockRegister(doomed->Callback(), false);
    RunMessages(60000, [&] { return late.Ticks > 4; });
    EXPECT_EQ(first.Ticks, 1);
    EXPECT_GT(late.Ticks, 4);
}

TEST(AnimClock, SurvivesAMillionRegistrations) {
    SetAnimFramePeriod(1);
    Animation steady, restless;
    AnimClockRegister(steady.Callback(), false);
    for (int i = 0; i < 1000000; i++) {
        AnimClockRegister(restless.Callback(), false);
        if (i % 1000 == 0) RunMessages(0), RunMessages(1);
        AnimClockUnregister(restless.Callback());
    }
    EXPECT_GT(steady.Ticks, 10);
}

TEST(AnimClock, ListenersRunOnTheClocksThreadAndStopWhenRemoved) {
    AcquireAnimClock();
    ASSERT_NE(AnimClock, nullptr);
    struct Listener {
        void Tick() { Thread = GetCurrentThreadId(), Ticks++; }
        std::atomic<DWORD> Thread = 0;
        std::atomic<int> Ticks = 0;
    } listener;
    AnimClock->AddThreadListener(TAnimTickMethod::Bind<&Listener::Tick>(&listener));
    for (int i = 0; i < 6000 && listener.Ticks < 2; i++) Sleep(10);
    AnimClock->RemoveThreadListeners(&listener);
    const int ticks = listener.Ticks;
    EXPECT_GE(ticks, 2);
    EXPECT_NE(listener.Thread, GetCurrentThreadId());
    Sleep(30);
    EXPECT_EQ(listener.Ticks, ticks);
}

TEST(AnimClock, ANewUserKeepsTheHostsPeriod) {
    ReleaseAnimClock();
    const HMODULE library = LoadSharedLibrary(L"Glintory.dll", true);
    decltype(&AcquireSharedAnimTimer) acquire;
    ASSERT_TRUE(BindFunction(library, acquire, "AcquireSharedAnimTimer"));
    ISharedAnimClock* const other = acquire();  // another plug-in's, which the host has told
    other->SetFramePeriod(33);
    AcquireAnimClock();
    EXPECT_EQ(AnimClock->FramePeriod(), 33);
    other->Release();
    FreeLibrary(library);
}

TEST(AnimClock, NothingOfItIsLeftWhenItsLibraryGoes) {
    ReleaseAnimClock();
    StopQuickThreads();
    while (const HMODULE kept = GetModuleHandleW(L"Glintory_x64.dll")) FreeLibrary(kept);  // it never goes by itself
    const String path = ResolveSharedDllPath(L"Glintory.dll", true);
    Animation animation;
    for (int i = 0; i < 100; i++) {
        const HMODULE library = LoadLibraryW(path.c_str());
        ASSERT_NE(library, nullptr);
        decltype(&AcquireSharedAnimTimer) acquire;
        ASSERT_TRUE(BindFunction(library, acquire, "AcquireSharedAnimTimer"));
        ISharedAnimClock* const clock = acquire();
        ASSERT_NE(clock, nullptr);
        clock->SetFramePeriod(1);
        clock->Register(animation.Callback());
        clock->Wake();
        Sleep(2);
        clock->Release();
        FreeLibrary(library);
        ASSERT_EQ(GetModuleHandleW(L"Glintory_x64.dll"), nullptr);
        RunMessages(1);
    }
}

TEST(AnimClock, ASystemThatGivesNoWindowDoesNotStopTheHost) {
    ReleaseAnimClock();
    const HHOOK refusal = SetWindowsHookExW(
        WH_CBT, [](int code, WPARAM, LPARAM) -> LRESULT { return code == HCBT_CREATEWND; }, nullptr,
        GetCurrentThreadId());
    EXPECT_EQ(AcquireSharedAnimTimer(), nullptr);
    UnhookWindowsHookEx(refusal);
    ISharedAnimClock* const clock = AcquireSharedAnimTimer();
    ASSERT_NE(clock, nullptr);
    clock->Release();
}

TEST(AnimClock, SmoothingFollowsPeriodAndFactor) {
    SetUISmoothingFactor(128);
    SetAnimFramePeriod(16);
    EXPECT_NEAR(AnimSmoothCoef, 1 - std::pow(0.01, 16 / 137.5), 1e-6);
    SetAnimFramePeriod(0);  // nonsense from the host
    SetAnimFramePeriod(-5);
    EXPECT_EQ(AnimFramePeriod, 16);
    SetUISmoothingFactor(0);
    EXPECT_EQ(AnimSmoothCoef, 1);
    SetUISmoothingFactor(128);
    EXPECT_NEAR(std::pow(AnimDecayPerFrame(160), 160.0 / AnimClockFramePeriod()), 0.01, 1e-9);
    EXPECT_EQ(AnimDecayPerFrame(0), 0);
    ReleaseAnimClock();
}
