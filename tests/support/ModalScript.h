#pragma once
// Uses a menu or dialog while its own loop runs: the steps come one after another, each once the loop has handled what
// the one before sent. Input functions (RealInput.h) only send meanwhile.
//
//     const TModalScript script({[] { TypeKey(VK_DOWN); }, [] { TypeKey(VK_RETURN); }}, CloseQuickPopupMenu);
//     menu->Popup(100, 100);
#include <deque>
#include <functional>

#include "support/RealInput.h"
#include "vcl/Application.h"

class TModalScript {
public:
    using TStep = std::function<void()>;

    // Close ends the loop after the last step; it tells whether there was still something to close.
    TModalScript(std::deque<TStep> steps, bool (*close)()) : Steps(std::move(steps)), Close(close) {
        PumpAfterInput = false;
        Application->OnIdle = Bind<&TModalScript::Idle>(this);
    }
    TModalScript(const TModalScript&) = delete;
    TModalScript& operator=(const TModalScript&) = delete;
    ~TModalScript() {
        Application->OnIdle = {};
        PumpAfterInput = true;
    }
    bool IsDone() const { return Steps.empty(); }
    // For a menu that opens by itself, after input: handles messages until the steps have been done in it.
    void Finish() const {
        while (!IsDone()) Application->HandleMessage();
        Application->ProcessMessages();
    }
    bool StayedOpen() const { return HadToClose; }

private:
    void Idle(TObject*, bool& done) {
        done = false;
        Sleep(2);
        if (int(GetTickCount() - Last) < 50) return;
        if (Steps.empty()) {
            HadToClose |= Close();
        } else {
            const TStep step = std::move(Steps.front());
            Steps.pop_front();
            step();
        }
        Last = GetTickCount();
    }
    std::deque<TStep> Steps;
    bool (*const Close)();
    DWORD Last = GetTickCount();
    bool HadToClose = false;
};
