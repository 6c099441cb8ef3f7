/*
 * Checks independent helpers for formatting, exact integer scaling, splitting texts, angles,
 * progress reports and a growing buffer. Most expected values sit on an edge, such as a rounding
 * tie, an overflow or an empty rest. The progress test alone changes state that outlives its
 * calls, a record kept per thread, and resets it at the end.
 */
#include "core/AllTools.h"

#include <gtest/gtest.h>

#include <thread>

TEST(AllTools, TimesArePadded) {
    const struct {
        double Seconds;
        // Milliseconds are cut, not rounded: 59.9996 stays at 59:999 instead of becoming a full
        // minute.
        const wchar_t* Text;
    } cases[] = {{59.9996, L"59:999"}, {60, L"1:00:000"}, {-1.5, L"-1:500"}, {3600, L"60:00:000"}, {0, L"0:000"}};
    for (const auto& c : cases) EXPECT_EQ(FormatTimeText(c.Seconds), c.Text);
    EXPECT_EQ(PadInt(-5, 3, L'0'), L"-005");
    EXPECT_EQ(PadInt(12345, 3, L'0'), L"12345");
}

TEST(AllTools, NumbersAreRoundedToTheirDecimals) {
    // 0.125 is exact in binary, so this is a true tie, and it goes to the even digit.
    EXPECT_EQ(RoundToText(0.125, 2), L"0.12");
    EXPECT_EQ(RoundToText(1.5, 0), L"1.5");
    EXPECT_EQ(RoundToText(1e18, 3), L"1E18");
    // The product with 3 doesn't fit 64 bits, so the intermediate value has to be wider than the
    // result.
    EXPECT_EQ(MulDiv64(INT64_MAX, 3, 4), 6917529027641081855);
    // -3.5 is cut towards zero, while the rounding variant below turns 2.5 into 3.
    EXPECT_EQ(MulDiv64(-7, 1, 2), -3);
    EXPECT_EQ(MulDivRound64(5, 1, 2), 3);
}

TEST(AllTools, TextsComeApart) {
    String text = L"a,b,c";
    EXPECT_EQ(SplitToken(text), L"a");
    EXPECT_EQ(text, L"b,c");
    text = L"abc";
    EXPECT_EQ(SplitToken(text), L"abc");
    EXPECT_EQ(text, L"");
    EXPECT_EQ(CutComment(L"C#5 # note"), L"C#5");
    EXPECT_EQ(IndexOfText(L"F#", NoteNames), 6);
    EXPECT_EQ(IndexOfText(L"f#", NoteNames), -1);
}

TEST(AllTools, AnglesRunFromTheTop) {
    const float pi = 3.14159265f;
    // The positive x axis gives a full turn, not zero.
    EXPECT_FLOAT_EQ(PointAngle(1, 0), 2 * pi);
    EXPECT_FLOAT_EQ(PointAngle(0, 1), 1.5f * pi);
    EXPECT_FLOAT_EQ(PointAngle(-1, 0), pi);
    EXPECT_FLOAT_EQ(PointAngle(0, -1), 0.5f * pi);
}

TEST(Progress, ReachesOnlyTheThreadThatListens) {
    struct TListener {
        int Position = 0;
        void Progress(TObject*, int position, int) { Position = position; }
    } listener;
    ThreadProgress().Hook = decltype(TThreadProgress::Hook)::Bind<&TListener::Progress>(&listener);
    ReportProgressText(nullptr, L"Filtering...", 5, 10);
    std::thread([] {
        ReportProgressText(nullptr, L"Elsewhere", 7, 10);
        EXPECT_EQ(ThreadProgress().Caption, L"");
    }).join();
    EXPECT_EQ(listener.Position, 5);
    EXPECT_EQ(ThreadProgress().Caption, L"Filtering...");
    // The hook points to a local listener, so it has to go before the listener does.
    ThreadProgress() = {};
}

TEST(GrowBuffer, ReusesItsMemoryUntilMoreIsNeeded) {
    TGrowBuffer buffer;
    void* block = buffer.Reserve(100);
    // 512 bytes are added to a request that needs a new block: 100 gives 612 and 613 gives 1125.
    // With SIZE_MAX this sum would wrap round.
    EXPECT_EQ(buffer.Size(), 612u);
    EXPECT_EQ(buffer.Reserve(600), block);
    buffer.Reserve(613);
    EXPECT_EQ(buffer.Size(), 1125u);
    EXPECT_THROW(buffer.Reserve(SIZE_MAX), EOutOfMemory);
}
