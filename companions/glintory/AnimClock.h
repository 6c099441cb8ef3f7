// The animation clock that all of the maker's plug-ins in a process share.
//
// A thread of its own counts frames and sends the user-interface thread one message at a time, however busy that
// thread is. With nothing registered the clock sleeps.
#pragma once
#include <cstdint>

#include "vcl/Classes.h"

using TAnimTickMethod = TMethod<void()>;

enum TAnimRegistration : int32_t { arFailed = 0, arAdded = 1, arWasThere = 2 };

// The order of the operations never changes. Everything is called on the user-interface thread.
class ISharedAnimClock {
public:
    virtual int32_t ElapsedFrames() = 0;              // since the previous tick, at least 1
    virtual int32_t FramePeriod() = 0;                // in milliseconds
    virtual int32_t TickInterval() = 0;               // of the clock's own thread, in milliseconds
    virtual void SetFramePeriod(int32_t period) = 0;  // 0 or less changes nothing
    virtual void Release() = 0;                       // of one reference
    virtual void Wake() = 0;                          // the next tick comes at once
    // Callbacks run once per frame on the user-interface thread. They may register and remove any callback.
    virtual int32_t Register(const TAnimTickMethod& callback) = 0;  // TAnimRegistration
    virtual bool Unregister(const TAnimTickMethod& callback) = 0;
    virtual bool UnregisterObject(void* object) = 0;
    // Listeners run on the clock's thread, at every tick. None of the object's runs any more after the removal.
    virtual void AddThreadListener(const TAnimTickMethod& callback) = 0;
    virtual void RemoveThreadListeners(void* object) = 0;

protected:
    ~ISharedAnimClock() = default;
};

// The one clock, with a reference added; null when the system gives no thread, timer or window for it. The first call
// decides which thread is the user-interface thread.
extern "C" ISharedAnimClock* AcquireSharedAnimTimer();
