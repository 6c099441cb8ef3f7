#pragma once
// Spreads painting over the processor's cores, on the worker threads that all plug-ins in the process share.
//
//     TThreadJobs Jobs;
//     TThreadBank Bank = AcquireThreadBank(1, Jobs, -1, 0, TThreadJobMethod::Bind<&TPainter::PaintSlice>(this));
//     if (Bank) RunThreadBankJobs(Bank, Jobs); else PaintAll();
//
// A job finds its share of the work from job.Index and job.List->Count. Jobs run side by side while the caller waits:
// they read what the caller owns and write disjoint parts of it. Keep bank and jobs for many runs.
#include <memory>

#include "glintory/ThreadBank.h"

struct TThreadJobsDeleter {
    void operator()(TThreadJobList* jobs) const;
};
struct TThreadBankDeleter {
    void operator()(ISharedThreadBank* bank) const { bank->Release(); }
};
using TThreadJobs = std::unique_ptr<TThreadJobList, TThreadJobsDeleter>;
using TThreadBank = std::unique_ptr<ISharedThreadBank, TThreadBankDeleter>;

// Null when the library is missing: then jobs stay as they were and the caller paints on its own thread. A count below
// 1 makes one job per thread. Mode is 1.
TThreadBank AcquireThreadBank(int mode, TThreadJobs& jobs, int count, int firstIndex, const TThreadJobMethod& callback);
void RunThreadBankJobs(const TThreadBank& bank, const TThreadJobs& jobs);  // returns when every job has run
void ReleaseThreadBank(TThreadBank& bank, TThreadJobs& jobs);              // what their destructors do, earlier

void StopQuickThreads();  // when the library goes, after the last bank
