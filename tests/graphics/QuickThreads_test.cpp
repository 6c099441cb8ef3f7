/*
 * Runs two sets of jobs at the same time and counts how often each job is done. A painter acquires
 * a bank along with its jobs, then sizes its counters, which must happen before the first run. The
 * counters need no lock, because each job writes only to its own.
 */
#include "graphics/QuickThreads.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

// Every run adds 1 to each share, so a job that is lost or runs twice shows.
class Painter {
public:
    explicit Painter(int count) {
        Bank = AcquireThreadBank(1, Jobs, count, 5, TThreadJobMethod::Bind<&Painter::Paint>(this));
        Shares.resize(Jobs ? size_t(Jobs->Count) : 0);
    }
    void Run(int times) {
        for (int i = 0; i < times; i++) RunThreadBankJobs(Bank, Jobs);
    }
    TThreadJobs Jobs;
    TThreadBank Bank;
    std::vector<int> Shares;

private:
    // Job numbers start at 5, the value given to AcquireThreadBank.
    void Paint(TThreadJob& job) { Shares[size_t(job.Index - 5)]++; }
};

TEST(QuickThreads, EveryShareIsPaintedOnceEvenWithTwoPaintersAtWork) {
    Painter many(100);
    ASSERT_NE(many.Bank, nullptr);
    std::thread other([] {
        Painter few(-1);
        EXPECT_EQ(few.Jobs->Count, few.Bank->ThreadCount());
        few.Run(2000);
        EXPECT_EQ(few.Shares, std::vector<int>(few.Shares.size(), 2000));
    });
    many.Run(2000);
    other.join();
    EXPECT_EQ(many.Shares, std::vector<int>(100, 2000));
    // Fewer jobs can run without acquiring again; those from index 3 on stay untouched.
    many.Jobs->Count = 3;  // a smaller picture
    many.Run(1);
    EXPECT_EQ(many.Shares[2], 2001);
    EXPECT_EQ(many.Shares[3], 2000);
    ReleaseThreadBank(many.Bank, many.Jobs);
    EXPECT_EQ(many.Jobs, nullptr);
}
