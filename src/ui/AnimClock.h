#pragma once
// Every animation of the user interface runs on one clock. To animate, register a method, which is then called once
// per frame; let it advance by AnimClockFramePeriod or AnimDecayPerFrame, and remove itself when it has arrived. When
// registering fails there is no clock: jump to the final state at once.
//
// Whoever registers calls AnimClockUnregisterObject(this) in the destructor. Methods may register and remove callbacks,
// also themselves, while they run. UI thread only.
#include "glintory/AnimClock.h"

extern ISharedAnimClock* AnimClock;  // null until first needed
extern int AnimFramePeriod;          // in milliseconds
extern int UISmoothingFactor;        // 128 unless the user changed it; 0 or less: no smoothing
extern float AnimSmoothCoef;         // the share of the way that a smoothed value moves per frame

void AcquireAnimClock();
void ReleaseAnimClock();

// CallNow draws the first frame at once when the callback is new. Don't touch what the callback may have freed.
bool AnimClockRegister(const TAnimTickMethod& callback, bool callNow);
bool AnimClockUnregister(const TAnimTickMethod& callback);
bool AnimClockUnregisterObject(void* object);  // the pointer that the callbacks were bound to

void SetAnimFramePeriod(int period);  // the host tells it. 0 or less keeps the old one
void SetUISmoothingFactor(int factor);

int AnimClockElapsedFrames();  // since the previous tick
int AnimClockFramePeriod();
double AnimDecayPerFrame(int time);  // the factor by which a level falls to 1 % in so many milliseconds; 0 jumps there
void AnimClockWake();                // the next frame comes at once

void StartAnimClock();  // takes the frame period from the display
