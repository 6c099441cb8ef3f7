#pragma once
// One timer for all controls that repeat an action while a button is held, or that tell a change a little later.
// Starting it for one control takes it away from another. UI thread only.
#include "ui/QuickTimers.h"

void StartRepeatTimer(int interval, const TNotifyEvent& callback);
void SetRepeatInterval(int interval);  // of the running timer, also from within its callback
void StopRepeatTimer();
bool StopRepeatTimerFor(const TNotifyEvent& callback);  // only when it runs exactly this; True when it did
bool StopRepeatTimerOf(const void* control);            // only when its callback belongs to this object; every
                                                        // control that starts the timer calls this when it goes
void StopRepeatTimerUnit();
