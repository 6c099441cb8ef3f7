// The worker threads that all of the maker's plug-ins in a process share for painting.
#pragma once
#include <cstddef>
#include <cstdint>

#include "vcl/Classes.h"

struct TThreadJobList;

struct TThreadJob {
    uint64_t Reserved0 = 0;
    int64_t Index;         // counts from the first index that the list was made with
    TThreadJobList* List;  // the list's count tells how many share the work
    uint64_t Reserved1 = 0;
};
static_assert(sizeof(TThreadJob) == 32);

using TThreadJobMethod = TMethod<void(TThreadJob&)>;

// The jobs follow directly behind the list, in the same block of memory.
struct TThreadJobList {
    int32_t Count;  // may be lowered between runs
    int32_t Kind;   // always 2
    TThreadJobMethod Callback;
    void* Done;  // an event that resets itself, for the bank's use
    int32_t Reserved = 0;
    int32_t BankState[7] = {};  // for the bank's use, 0 at first

    TThreadJob* Jobs() { return reinterpret_cast<TThreadJob*>(this + 1); }
};
static_assert(sizeof(TThreadJobList) == 64 && offsetof(TThreadJobList, Callback) == 8 &&
              offsetof(TThreadJobList, Done) == 24 && offsetof(TThreadJobList, BankState) == 36);

// The order of the operations never changes.
class ISharedThreadBank {
public:
    virtual void Release() = 0;  // of one reference; the last one ends the threads
    virtual int32_t ThreadCount() = 0;
    virtual void StartJobs(TThreadJobList* list) = 0;
    virtual void WaitJobs(TThreadJobList* list) = 0;  // returns when all jobs have run

protected:
    ~ISharedThreadBank() = default;
};

// The one bank, with a reference added; null when there are no threads to be had. Mode is always 1.
extern "C" ISharedThreadBank* AcquireSharedThreadBank(int32_t mode);
