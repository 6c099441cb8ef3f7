#include "hosting/MessagePipes.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/FileTools.h"

static std::span<uint8_t> BytesOf(int& value) {
    return {reinterpret_cast<uint8_t*>(&value), sizeof value};
}

TEST(MessagePipes, ARingHoldsOneMessageLessThanItHasSlots) {
    const String name = NewGUIDString();
    TMultiMessageWriter writer;
    TMultiMessageReader reader;
    ASSERT_TRUE(writer.Open(name, sizeof(int), 16));
    int written = 0, read = -1;
    for (; written < 15; ++written) ASSERT_EQ(writer.Write(BytesOf(written), 0), sizeof(int));
    EXPECT_EQ(writer.Write(BytesOf(written), 20), 0u);
    // A side that comes later finds what is there.
    ASSERT_TRUE(reader.Open(name, sizeof(int), 16));
    for (int round = 0; round < 100; ++round) {
        ASSERT_EQ(reader.Read(BytesOf(read), 0), sizeof(int));
        EXPECT_EQ(read, round);
        ASSERT_EQ(writer.Write(BytesOf(written), 0), sizeof(int));
        ++written;
    }
    TMultiMessageReader larger;
    EXPECT_FALSE(larger.Open(name, 100000, 16));
}

TEST(MessagePipes, SeveralWritersAndReadersLoseNothing) {
    const String name = NewGUIDString();
    TMultiMessageWriter writer;
    TMultiMessageReader reader;
    ASSERT_TRUE(writer.Open(name, sizeof(int), 4) && reader.Open(name, sizeof(int), 4));
    constexpr int count = 3000;
    std::atomic<int64_t> sum = 0;
    std::atomic<int> received = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 3; ++t) {
        threads.emplace_back([&] {
            for (int i = 1; i <= count; ++i) writer.Write(BytesOf(i));
        });
        threads.emplace_back([&] {
            for (int value; reader.Read(BytesOf(value));) {
                sum += value;
                if (++received == 3 * count) reader.Cancel();
            }
        });
    }
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(received, 3 * count);
    EXPECT_EQ(sum, 3 * int64_t(count) * (count + 1) / 2);
    int value;
    EXPECT_EQ(reader.Read(BytesOf(value)), 0u);  // cancelled is cancelled
}

// After a message that ran out of time the next one must not take the late answer for its own.
TEST(MessagePipes, ALateAnswerDoesNotCountForTheNextMessage) {
    const String name = NewGUIDString();
    TSingleMessageWriter writer;
    TSingleMessageReader reader;
    ASSERT_TRUE(writer.Open(name, sizeof(int)) && reader.Open(name, sizeof(int)));
    int value = 1, read = 0;
    EXPECT_EQ(writer.Write(BytesOf(value), 20), 0u);  // nobody reads: taken back
    EXPECT_EQ(reader.Read(BytesOf(read), 20), 0u);

    std::atomic<bool> isRead = false, isLate = false;
    std::thread slow([&] {
        reader.Read(BytesOf(read));
        for (isRead = true; !isLate;) Sleep(1);
        reader.Acknowledge();
    });
    for (value = 2; !isRead;) EXPECT_EQ(writer.Write(BytesOf(value), 50), 0u);
    isLate = true;
    slow.join();
    EXPECT_EQ(read, 2);
    value = 3;
    EXPECT_EQ(writer.Write(BytesOf(value), 50),
              0u);  // the late answer is there, but this message has none
    value = 4;
    std::thread quick([&] {
        reader.Read(BytesOf(read));
        reader.Acknowledge();
    });
    EXPECT_EQ(writer.Write(BytesOf(value), 60000), sizeof(int));
    quick.join();
    EXPECT_EQ(read, 4);
}
