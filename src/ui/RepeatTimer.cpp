/*
 * Shares a single merging timer among all its users: a start replaces interval and callback, so
 * the last caller owns it. The conditional stops first compare the callback, so that nobody stops
 * a timer that has since passed to another.
 */
#include "ui/RepeatTimer.h"

static TOwned<TQuickTimer> timer;

void StartRepeatTimer(int interval, const TNotifyEvent& callback) {
    if (!timer) {
        timer.reset(Create<TQuickTimer>(nullptr));
        timer->NoOverflow = true;
    }
    timer->SetInterval(interval);
    timer->OnTimer = callback;
    timer->SetEnabled(true);
}

void SetRepeatInterval(int interval) {
    if (timer) timer->SetInterval(interval);
}

void StopRepeatTimer() {
    if (timer) timer->SetEnabled(false);
}

static bool StopIf(bool isIt) {
    // isIt is only true if the callers found a timer, so there is no null here.
    if (isIt) timer->SetEnabled(false);
    return isIt;
}

bool StopRepeatTimerFor(const TNotifyEvent& callback) {
    return StopIf(timer && timer->Enabled() && timer->OnTimer == callback);
}

bool StopRepeatTimerOf(const void* control) {
    return StopIf(timer && timer->Enabled() && timer->OnTimer.Object() == control);
}

void StopRepeatTimerUnit() {
    timer.reset();
}
