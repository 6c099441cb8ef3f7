#include "ui/QuickTimers.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "ui/RepeatTimer.h"
#include "vcl/Application.h"

namespace {

void RunFor(int milliseconds) {
    for (const DWORD start = GetTickCount(); int(GetTickCount() - start) < milliseconds; Sleep(1))
        Application->ProcessMessages();
}

// Counts ticks, and the earlier ones that they stand for.
class TCounter {
public:
    int Ticks = 0, Merged = 0;
    int SleepFor = 0;
    TQuickTimer* FreeInTick = nullptr;

    void Tick(TObject* sender) {
        ++Ticks;
        Merged += static_cast<TQuickBaseTimer*>(sender)->TickCount();
        if (SleepFor) Sleep(DWORD(SleepFor));
        if (FreeInTick) FreeInTick->Free();
        FreeInTick = nullptr;
    }
};

TOwned<TQuickTimer> MakeTimer(TCounter& counter, int interval) {
    TOwned<TQuickTimer> timer(Create<TQuickTimer>(nullptr));
    timer->OnTimer = Bind<&TCounter::Tick>(&counter);
    timer->SetInterval(interval);
    return timer;
}

}  // namespace

TEST(QuickTimers, SlowHandlersGetOneTickThatTellsWhatItStandsFor) {
    TCounter counter;
    counter.SleepFor = 65;
    const auto timer = MakeTimer(counter, 20);
    timer->NoOverflow = true;
    timer->SetEnabled(true);
    RunFor(700);
    timer->SetEnabled(false);
    EXPECT_GE(counter.Ticks, 2);
    EXPECT_LE(counter.Ticks, 11);              // never queued up behind each other
    EXPECT_GE(counter.Merged, counter.Ticks);  // and none forgotten
    const int ticks = counter.Ticks;
    RunFor(60);
    EXPECT_EQ(counter.Ticks, ticks);
}

TEST(QuickTimers, StoppingOneLeavesTheOthersTicks) {
    TCounter stopped, running;
    const auto a = MakeTimer(stopped, 10), b = MakeTimer(running, 10);
    a->SetEnabled(true);
    b->SetEnabled(true);
    Sleep(500);  // both have ticks waiting
    a->SetEnabled(false);
    a->SetEnabled(true);  // what waits is from before
    a->SetEnabled(false);
    Application->ProcessMessages();
    EXPECT_EQ(stopped.Ticks, 0);
    EXPECT_GE(running.Ticks, 2);
}

TEST(QuickTimers, AHandlerMayFreeItsTimer) {
    TCounter counter;
    auto timer = MakeTimer(counter, 5);
    timer->NoOverflow = true;
    counter.FreeInTick = timer.release();
    counter.FreeInTick->SetEnabled(true);
    EXPECT_TRUE(PumpUntil([&] { return counter.Ticks > 0; }));
    RunFor(60);
    EXPECT_EQ(counter.Ticks, 1);
}

TEST(QuickTimers, WhatAHandlerThrowsIsShownAndTheTimerGoesOn) {
    struct THandler {
        int Ticks = 0, Shown = 0;
        void Tick(TObject*) {
            ++Ticks;
            throw Exception(L"no such sample");
        }
        void Show(TObject*, const String&) { ++Shown; }
    } handler;
    Application->OnException = Bind<&THandler::Show>(&handler);
    {
        const TOwned<TQuickTimer> timer(Create<TQuickTimer>(nullptr));
        timer->NoOverflow = true;
        timer->SetInterval(5);
        timer->OnTimer = Bind<&THandler::Tick>(&handler);
        timer->SetEnabled(true);
        EXPECT_TRUE(PumpUntil([&] { return handler.Ticks > 1; }));
    }
    Application->OnException = {};
    EXPECT_EQ(handler.Shown, handler.Ticks);
}

// A tick that is handled while its sender still notes it down must not stop the timer for good.
TEST(QuickTimers, FastTicksNeverStall) {
    TCounter counters[8];
    std::vector<TOwned<TQuickTimer>> timers;
    for (TCounter& counter : counters) {
        timers.push_back(MakeTimer(counter, 1));
        timers.back()->NoOverflow = true;
        timers.back()->SetEnabled(true);
    }
    for (const TCounter& counter : counters)
        for (int ticks = 0; ticks < 500; ticks = counter.Ticks) {
            const DWORD start = GetTickCount();
            while (counter.Ticks <= ticks && GetTickCount() - start < 10000) Application->ProcessMessages();
            ASSERT_GT(counter.Ticks, ticks);
        }
}

TEST(RepeatTimer, BelongsToTheLastOneThatStartedIt) {
    TCounter first, second;
    StartRepeatTimer(10, Bind<&TCounter::Tick>(&first));
    StartRepeatTimer(10, Bind<&TCounter::Tick>(&second));
    EXPECT_TRUE(PumpUntil([&] { return second.Ticks > 2; }));
    EXPECT_EQ(first.Ticks, 0);
    EXPECT_FALSE(StopRepeatTimerOf(&first));
    EXPECT_FALSE(StopRepeatTimerFor(Bind<&TCounter::Tick>(&first)));
    EXPECT_TRUE(StopRepeatTimerOf(&second));
    EXPECT_FALSE(StopRepeatTimerOf(&second));
    StopRepeatTimerUnit();
}
