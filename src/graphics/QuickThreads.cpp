/*
 * Gets worker threads from a shared library and runs jobs on them. AcquireThreadBank loads the
 * library if needed and builds a job list, which RunThreadBankJobs starts and waits for. The
 * library's handle is the one state kept here between calls.
 */
#include "graphics/QuickThreads.h"

#include <atomic>
#include <new>

#include "core/SharedLibrary.h"

static std::atomic<HMODULE> library;

static decltype(&AcquireSharedThreadBank) FindBank() {
    if (!library) library = LoadSharedLibrary(L"Glintory.dll", true);
    decltype(&AcquireSharedThreadBank) acquire;
    BindFunction(library, acquire, "AcquireSharedThreadBank");
    return acquire;
}

// The library stays loaded: joining threads leaves handles behind that only its next use finds again.
void StopQuickThreads() {
    library = nullptr;
}

// List and jobs share one raw block and no destructor runs, so they may own nothing but the event.
void TThreadJobsDeleter::operator()(TThreadJobList* jobs) const {
    if (jobs->Done) CloseHandle(jobs->Done);
    ::operator delete(jobs);
}

TThreadBank AcquireThreadBank(int mode, TThreadJobs& jobs, int count, int firstIndex,
                              const TThreadJobMethod& callback) {
    const auto acquire = FindBank();
    TThreadBank bank(acquire ? acquire(mode) : nullptr);
    if (!bank) return nullptr;
    if (count < 1) count = bank->ThreadCount();
    void* memory = ::operator new(sizeof(TThreadJobList) + size_t(count) * sizeof(TThreadJob));
    // An auto-reset event needs no ResetEvent between runs.
    jobs.reset(new (memory) TThreadJobList{
        .Count = count, .Kind = 2, .Callback = callback, .Done = CreateEventW(nullptr, FALSE, FALSE, nullptr)});
    for (int i = 0; i < count; i++) new (jobs->Jobs() + i) TThreadJob{.Index = firstIndex + i, .List = jobs.get()};
    // Without the event both are given up: the caller gets null, and jobs is empty.
    if (!jobs->Done) ReleaseThreadBank(bank, jobs);
    return bank;
}

void RunThreadBankJobs(const TThreadBank& bank, const TThreadJobs& jobs) {
    bank->StartJobs(jobs.get());
    bank->WaitJobs(jobs.get());
}

void ReleaseThreadBank(TThreadBank& bank, TThreadJobs& jobs) {
    jobs.reset();
    bank.reset();
}
