#include "glintory/ThreadBank.h"

#include <windows.h>

#include <algorithm>
#include <mutex>
#include <system_error>
#include <thread>

namespace {
// A list's own memory holds how far it is: BankState[0] jobs were taken, BankState[1] have ended.
enum { Taken, Ended };

class TThreadBank final : public ISharedThreadBank {
public:
    TThreadBank();
    void AddReference() { References++; }
    void Release() override;
    int32_t ThreadCount() override { return int32_t(Threads.size()) + 1; }  // with the one that waits
    void StartJobs(TThreadJobList* list) override;
    void WaitJobs(TThreadJobList* list) override;

private:
    ~TThreadBank();
    void RunThread();
    TThreadJob* Take(TThreadJobList* list);
    void Run(TThreadJob& job);

    int References = 1;
    SRWLOCK Lock = SRWLOCK_INIT;
    CONDITION_VARIABLE Started = CONDITION_VARIABLE_INIT;
    std::vector<TThreadJobList*> Lists;  // those with jobs that nobody has taken
    bool Stopping = false;
    std::vector<std::thread> Threads;
};

class TLockGuard {
public:
    explicit TLockGuard(SRWLOCK& lock) : Lock(lock) { AcquireSRWLockExclusive(&Lock); }
    TLockGuard(const TLockGuard&) = delete;
    TLockGuard& operator=(const TLockGuard&) = delete;
    ~TLockGuard() { ReleaseSRWLockExclusive(&Lock); }

private:
    SRWLOCK& Lock;
};

std::mutex SharedLock;
TThreadBank* Shared = nullptr;
}  // namespace

ISharedThreadBank* AcquireSharedThreadBank(int32_t) {
    const std::lock_guard guard(SharedLock);
    if (Shared)
        Shared->AddReference();
    else
        Shared = new TThreadBank;
    return Shared;
}

TThreadBank::TThreadBank() {
    const unsigned cores = std::clamp(std::thread::hardware_concurrency(), 1U, 64U);
    try {
        while (Threads.size() + 1 < cores) Threads.emplace_back([this] { RunThread(); });
    } catch (const std::system_error&) {  // fewer will do
    }
}

TThreadBank::~TThreadBank() {
    {
        const TLockGuard guard(Lock);
        Stopping = true;
    }
    WakeAllConditionVariable(&Started);
    for (std::thread& thread : Threads) thread.join();
}

void TThreadBank::Release() {
    {
        const std::lock_guard guard(SharedLock);
        if (--References) return;
        Shared = nullptr;
    }
    delete this;
}

void TThreadBank::StartJobs(TThreadJobList* list) {
    const TLockGuard guard(Lock);
    list->BankState[Taken] = list->BankState[Ended] = 0;
    if (list->Count < 1) {
        SetEvent(list->Done);
        return;
    }
    Lists.push_back(list);
    if (list->Count > 2)
        WakeAllConditionVariable(&Started);
    else if (list->Count == 2)
        WakeConditionVariable(&Started);
}

// The caller works too instead of sleeping.
void TThreadBank::WaitJobs(TThreadJobList* list) {
    const auto take = [&] {
        const TLockGuard guard(Lock);
        return Take(list);
    };
    while (TThreadJob* const job = take()) Run(*job);
    WaitForSingleObject(list->Done, INFINITE);
}

// Under the lock. Null when all jobs of the list are taken.
TThreadJob* TThreadBank::Take(TThreadJobList* list) {
    if (list->BankState[Taken] >= list->Count) return nullptr;
    TThreadJob* const job = list->Jobs() + list->BankState[Taken]++;
    if (list->BankState[Taken] == list->Count) std::erase(Lists, list);
    return job;
}

void TThreadBank::Run(TThreadJob& job) {
    TThreadJobList* const list = job.List;
    try {
        list->Callback(job);
    } catch (...) {  // a part of a picture is missing then, but the host lives
    }
    const TLockGuard guard(Lock);
    if (++list->BankState[Ended] == list->Count) SetEvent(list->Done);  // the list may be gone after this
}

void TThreadBank::RunThread() {
    while (true) {
        TThreadJob* job;
        {
            const TLockGuard guard(Lock);
            while (!Stopping && Lists.empty()) SleepConditionVariableSRW(&Started, &Lock, INFINITE, 0);
            if (Stopping) return;
            job = Take(Lists.front());
        }
        Run(*job);
    }
}
