/*
 * Tests pointer lists that delete with or without keeping the order, a grow list that parks
 * released items for reuse, a list that hands out its own buffers, and a lock-free queue between
 * one producer and one consumer. The list tests that remove items run with both values of
 * keepOrder, because the flag decides which items move. The queue works in pairs of calls:
 * GetFreeItem gives an item to fill in, and Publish makes it visible to TakeNext.
 */
#include "core/QuickLists.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/QuickLFLists.h"

TEST(QuickLists, DeletingKeepsTheOrderOnlyWhereAsked) {
    int a, b, c;
    for (const bool keepOrder : {true, false}) {
        TQuickList<int> list(keepOrder);
        EXPECT_EQ(list.IndexOf(&a), -1);
        for (int* item : {&a, &b, &c}) list.Add(item);
        list.Delete(0);
        // Deleting a from {a, b, c} leaves {b, c} in order; otherwise the last item fills the gap,
        // giving {c, b}.
        EXPECT_EQ(list[0], keepOrder ? &b : &c);
        EXPECT_EQ(list[1], keepOrder ? &c : &b);
        EXPECT_EQ(list.IndexOf(&a), -1);
        list.Delete(1);
        EXPECT_EQ(list.Count(), 1);
    }
}

TEST(QuickLists, CapacityGrowsBySixteenThenByAQuarter) {
    TQuickList<int> list(false);
    std::vector<int> capacities;
    while (list.Count() < 100) {
        list.Add(nullptr);
        if (capacities.empty() || capacities.back() != list.Capacity()) capacities.push_back(list.Capacity());
    }
    // Past 64 the step is a quarter: 64 + 16 = 80, then 80 + 20 = 100.
    EXPECT_EQ(capacities, (std::vector{16, 32, 48, 64, 80, 100}));
}

TEST(QuickLists, ReleasedItemsAreParkedBehindTheLiveOnes) {
    int items[4];
    for (const bool keepOrder : {true, false}) {
        TQuickGrowList<int> list(keepOrder);
        for (int& item : items) list.Add(&item);
        list.ReleaseItem(1);
        EXPECT_EQ(list.LiveCount(), 3);
        EXPECT_EQ(list.Count(), 4);
        EXPECT_EQ(list[1], keepOrder ? &items[2] : &items[3]);
        EXPECT_EQ(list[3], &items[1]);
        EXPECT_EQ(list.ReuseItem(), &items[1]);
        EXPECT_EQ(list.ReuseItem(), nullptr);
        EXPECT_EQ(list.LiveCount(), 4);
    }
}

TEST(QuickLists, BuffersComeBackInsteadOfBeingFreed) {
    for (const bool keepOrder : {true, false}) {
        TBufList list(24, keepOrder);
        void* first = list.Add();
        void* second = list.Add();
        *static_cast<int*>(first) = 7;
        list.Delete(0);
        EXPECT_EQ(list[0], second);
        // The deleted buffer was kept behind the live ones, so Insert returns it with its 7 still
        // inside.
        EXPECT_EQ(list.Insert(0), first);
        EXPECT_EQ(*static_cast<int*>(first), 7);
        EXPECT_EQ(list[1], second);
        list.SetCount(0);
        list.SetCount(2);
        EXPECT_EQ(list[0], first);
        EXPECT_EQ(list[1], second);
    }
}

struct TNumber : TLFFIFOItem {
    int Value;
};

TEST(LockFreeQueue, GrowsOnlyWhenFull) {
    TLFFIFO<TNumber> queue(64);
    EXPECT_EQ(queue.TakeNext(), nullptr);
    for (int i = 0; i < 64; ++i) {
        EXPECT_EQ(queue.Capacity(), 63);
        // The 64th item finds 63 places, so this call is what raises the capacity to 64.
        queue.GetFreeItem()->Value = i;
        queue.Publish();
    }
    EXPECT_EQ(queue.Capacity(), 64);
    queue.MaxCapacity = 64;
    EXPECT_EQ(queue.GetFreeItem(), nullptr);
    for (int i = 0; i < 64; ++i) EXPECT_EQ(queue.TakeNext()->Value, i);
    EXPECT_EQ(queue.TakeNext(), nullptr);
    queue.Clear();
    queue.Clear();
}

TEST(LockFreeQueue, KeepsTheOrderBetweenTwoThreadsWhileItGrows) {
    constexpr int count = 300000;
    TLFFIFO<TNumber> queue(1);
    std::thread producer([&] {
        for (int i = 0; i < count; ++i) {
            queue.GetFreeItem()->Value = i;
            queue.Publish();
        }
    });
    int expected = 0, wrong = 0;
    while (expected < count) {
        // Null means that nothing is published yet; expected advances only with an item taken.
        if (const TNumber* item = queue.TakeNext())
            wrong += item->Value != expected++;
        else
            std::this_thread::yield();
    }
    producer.join();
    EXPECT_EQ(wrong, 0);
}
