#pragma once
// A user at mouse and keyboard while a menu, a dialog or a drag handles messages itself, be it one of Windows. Input
// functions (RealInput.h) only send meanwhile.
//
//     const TUser user({[] { TypeText(L"kick"); }, [] { TypeKey(VK_RETURN); }});
//     dialog->Execute();
//
// Timers come when no other message waits. So what has opened is ready by then, however busy the machine is, and each
// step finds what the one before has led to.
#include <gtest/gtest.h>
#include <windows.h>

#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "support/RealInput.h"

// Acts once a condition holds. One at a time; the action may make the next one.
class TOnce {
public:
    TOnce(std::function<bool()> condition, std::function<void()> action)
        : Condition(std::move(condition)), Action(std::move(action)) {
        Waiting = this;
        Timer = SetTimer(nullptr, 0, 40, Fire);
    }
    TOnce(const TOnce&) = delete;
    TOnce& operator=(const TOnce&) = delete;
    ~TOnce() {
        if (Waiting != this) return;
        KillTimer(nullptr, Timer);
        Waiting = nullptr;
    }

private:
    static void CALLBACK Fire(HWND, UINT, UINT_PTR timer, DWORD) {
        TOnce* const self = Waiting;
        if (!self || self->Timer != timer) return;
        self->Held = self->Condition() ? self->Held + 1 : 0;
        if (self->Held < 3) return;
        KillTimer(nullptr, timer);
        Waiting = nullptr;
        const auto action = std::move(self->Action);  // it may end this object
        const bool pumps = std::exchange(PumpAfterInput, false);
        action();
        PumpAfterInput = pumps;
    }
    static inline TOnce* Waiting = nullptr;
    std::function<bool()> Condition;
    std::function<void()> Action;
    UINT_PTR Timer;
    int Held = 0;
};

class TUser {
public:
    using TSteps = std::vector<std::function<void()>>;
    explicit TUser(
        TSteps steps, std::function<bool()> begins = [] { return true; })
        : Steps(std::move(steps)), Begins(std::move(begins)) {
        Next.emplace(Begins, [this] { Act(); });
    }
    TUser(const TUser&) = delete;
    ~TUser() { EXPECT_EQ(Done, Steps.size()) << "nothing was open any more for the next step"; }

private:
    void Act() {
        const auto step = Steps[Done++];
        if (Done < Steps.size()) Next.emplace([] { return true; }, [this] { Act(); });
        step();
    }
    const TSteps Steps;
    const std::function<bool()> Begins;
    size_t Done = 0;
    std::optional<TOnce> Next;
};

// Steps of a drag out of this window. Wine tells a drag nothing of the mouse once another window has come to the front,
// as its desktop does on a busy machine.
inline TUser::TSteps InFront(HWND window, TUser::TSteps steps) {
    for (auto& step : steps)
        step = [window, act = std::move(step)] {
            SetForegroundWindow(window);
            act();
        };
    return steps;
}
