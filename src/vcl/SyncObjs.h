#pragma once
// Locks, events and threads.
#include <atomic>

#include "vcl/Classes.h"

// A lock that its owning thread may take again. Works with std::lock_guard and std::unique_lock.
class TCriticalSection {
public:
    TCriticalSection();
    TCriticalSection(const TCriticalSection&) = delete;
    TCriticalSection& operator=(const TCriticalSection&) = delete;
    ~TCriticalSection();
    void Enter();
    bool TryEnter();
    void Leave();

    void lock() { Enter(); }
    bool try_lock() { return TryEnter(); }
    void unlock() { Leave(); }

private:
    alignas(8) unsigned char Section[40];
};

// Costs a system call only when a thread really waits, so the audio thread may set it.
class TEvent {
public:
    explicit TEvent(bool manualReset = false, bool initialState = false);
    TEvent(const TEvent&) = delete;
    TEvent& operator=(const TEvent&) = delete;
    void SetEvent();
    bool WaitFor(uint32_t milliseconds = 0xFFFFFFFF);  // False when the time ran out

private:
    void *Lock = nullptr, *Waiting = nullptr;  // Windows' slim lock and condition variable
    const bool ManualReset;
    bool IsSet;
};

// A thread object: derive, write Execute, call Start. Whoever deletes the object first calls Stop (which asks Execute
// to end and waits for it): a destructor comes too late, the derived part is already gone then.
class TThread : public TObject {
public:
    ~TThread() override;
    void Start();  // raises EOSError when the system gives no thread
    void Terminate() { FTerminated = true; }
    void WaitFor();
    void Stop();

    bool Terminated() const { return FTerminated; }
    void* Handle() const { return FHandle; }

protected:
    virtual void Execute() = 0;      // an exception that leaves it ends the thread quietly
    virtual void TerminatedSet() {}  // wakes Execute up after Terminate, called by Stop
    int Priority = 0;                // a THREAD_PRIORITY_ value, applied by Start

private:
    static unsigned __stdcall Run(void* self);
    std::atomic<bool> FTerminated = false;
    void* FHandle = nullptr;
};
