#include "ui/AnimClock.h"

#include <cmath>
#include <cstdlib>

#include "core/SharedLibrary.h"
#include "glintory/AnimCallbacks.h"
#include "graphics/QuickAnimTimers.h"
#include "vcl/Application.h"
#include "vcl/HostReport.h"

ISharedAnimClock* AnimClock = nullptr;
int AnimFramePeriod = 16;
int UISmoothingFactor = 128;
float AnimSmoothCoef = 1;

static HMODULE ClockLibrary = nullptr;

void AcquireAnimClock() {
    if (AnimClock) return;
    if (!ClockLibrary) ClockLibrary = LoadSharedLibrary(L"Glintory.dll", true);
    decltype(&AcquireSharedAnimTimer) acquire;
    if (BindFunction(ClockLibrary, acquire, "AcquireSharedAnimTimer")) AnimClock = acquire();
    if (!AnimClock) AnimClock = AcquireSharedAnimTimer();  // the one that is linked in
}

// The clock gets a single callback, which runs ours: components that they free keep their memory until then.
static TAnimCallbacks Callbacks;

static struct TTicker {
    void Tick() {
        if (IsReporting()) return;
        const TCallScope scope;
        Callbacks.Run([](const TAnimTickMethod& callback) {
            try {
                callback();
            } catch (...) {
                AnimClockUnregister(callback);  // else it would fail again at every frame
                Application->HandleException(nullptr);
            }
        });
    }
    TAnimTickMethod Callback() { return TAnimTickMethod::Bind<&TTicker::Tick>(this); }
} Ticker;

bool AnimClockRegister(const TAnimTickMethod& callback, bool callNow) {
    const TAnimTickMethod tick = callback;  // may lie in an object that the tick frees
    AcquireAnimClock();
    if (!AnimClock || !tick || !AnimClock->Register(Ticker.Callback())) return false;
    if (Callbacks.Add(tick) == arAdded && callNow) tick();
    return true;
}

template <class Condition>
static bool RemoveCallbacks(Condition condition) {
    const bool found = Callbacks.Remove(condition);
    if (AnimClock && Callbacks.IsEmpty()) AnimClock->Unregister(Ticker.Callback());
    return found;
}

bool AnimClockUnregister(const TAnimTickMethod& callback) {
    return RemoveCallbacks([&](const TAnimTickMethod& other) { return other == callback; });
}

bool AnimClockUnregisterObject(void* object) {
    return RemoveCallbacks([=](const TAnimTickMethod& other) { return other.Object() == object; });
}

void ReleaseAnimClock() {
    Callbacks.Remove([](const TAnimTickMethod&) { return true; });
    if (AnimClock) AnimClock->Release();
    AnimClock = nullptr;
    if (ClockLibrary) FreeLibrary(ClockLibrary);
    ClockLibrary = nullptr;
}

// A step is covered to within 1 % after 1.07 milliseconds per unit of the factor.
static void UpdateSmoothCoef() {
    AnimSmoothCoef =
        UISmoothingFactor > 0 ? float(1 - std::pow(0.01, AnimFramePeriod / (UISmoothingFactor * 1.07421875))) : 1;
}

void SetAnimFramePeriod(int period) {
    if (period > 0) AnimFramePeriod = period;
    if (AnimClock) AnimClock->SetFramePeriod(AnimFramePeriod);
    UpdateSmoothCoef();
}

void SetUISmoothingFactor(int factor) {
    UISmoothingFactor = factor;
    SetAnimFramePeriod(AnimFramePeriod);
}

int AnimClockElapsedFrames() {
    return AnimClock ? AnimClock->ElapsedFrames() : 1;
}

int AnimClockFramePeriod() {
    return AnimClock ? AnimClock->FramePeriod() : AnimFramePeriod;
}

double AnimDecayPerFrame(int time) {
    return time > 0 ? std::pow(0.01, double(AnimClockFramePeriod()) / time) : 0;
}

void AnimClockWake() {
    if (AnimClock) AnimClock->Wake();
}

void StartAnimClock() {
    SetAnimFramePeriod(std::abs(GetAnimFrameInterval(0)));
}
