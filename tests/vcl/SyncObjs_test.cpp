#include "vcl/SyncObjs.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Event, WakesOneWaitForEachTimeItIsSet) {
    TEvent automatic, manual(true, true);
    EXPECT_FALSE(automatic.WaitFor(0));
    EXPECT_FALSE(automatic.WaitFor(20));
    automatic.SetEvent();
    EXPECT_TRUE(automatic.WaitFor());
    EXPECT_FALSE(automatic.WaitFor(0));
    EXPECT_TRUE(manual.WaitFor() && manual.WaitFor());

    // Two threads that hand work to each other: a lost signal would hang them.
    TEvent ping, pong;
    std::thread other([&] {
        for (int i = 0; i < 20000; ++i) ping.WaitFor(), pong.SetEvent();
    });
    for (int i = 0; i < 20000; ++i) ping.SetEvent(), pong.WaitFor();
    other.join();
}
