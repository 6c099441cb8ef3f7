#include "vcl/Classes.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>

#include "vcl/SyncObjs.h"

TEST(Streams, ShortReadsAndWritesRaise) {
    TMemoryStream stream;
    stream.WriteValue(int32_t(5));
    stream.SetPosition(2);
    EXPECT_THROW(stream.ReadValue<int32_t>(), EStreamError);
    stream.SetPosition(10);
    stream.WriteValue(uint8_t(1));
    EXPECT_EQ(stream.GetSize(), 11);
    EXPECT_EQ(stream.Memory()[7], 0);
}

static String ReadText(const String& name) {
    TMemoryStream stream;
    stream.LoadFromFile(name);
    return Utf8ToString({reinterpret_cast<char*>(stream.Memory()), size_t(stream.GetSize())});
}

TEST(Streams, AFileIsReplacedOnlyWhenTheNewOneIsComplete) {
    const String name = L"safe_stream.txt";
    {
        TSafeFileStream file(name);
        file.WriteBuffer("old", 3);
        file.Commit();
    }
    {
        TSafeFileStream file(name);
        file.WriteBuffer("half", 4);
    }
    EXPECT_EQ(ReadText(name), L"old");
    {
        TSafeFileStream file(name);
        file.WriteBuffer("new", 3);
        TFileStream reader(name, fmOpenRead);  // someone has it open: it can't be replaced now
        EXPECT_THROW(file.Commit(), EStreamError);
    }
    EXPECT_EQ(ReadText(name), L"old");
    SetFileAttributesW(name.c_str(), FILE_ATTRIBUTE_READONLY);
    EXPECT_THROW(TMemoryStream().SaveToFile(name), EStreamError);
    SetFileAttributesW(name.c_str(), FILE_ATTRIBUTE_NORMAL);
    EXPECT_EQ(ReadText(name), L"old");
    for (const bool isNew : {false, true}) {  // a scanner looks into the old file, then into the new one
        TFileReplacement file(name);
        std::ofstream(std::filesystem::path(file.Temporary())) << (isNew ? "newer" : "new");
        const String& scanned = isNew ? file.Temporary() : name;
        const std::jthread scanner([reader = std::make_unique<TFileStream>(scanned, fmOpenRead)]() mutable {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            reader.reset();
        });
        file.Commit();
    }
    EXPECT_EQ(ReadText(name), L"newer");
    std::filesystem::remove(name);
    EXPECT_THROW(TFileStream(name, fmOpenRead), EStreamError);
}

TEST(Methods, AreEqualWhenObjectAndCodeAre) {
    struct Counter {
        int Value = 0;
        void Add(int n) { Value += n; }
        void Subtract(int n) { Value -= n; }
    } a, b;
    using TStep = TMethod<void(int)>;
    const TStep add = TStep::Bind<&Counter::Add>(&a);
    add(3);
    EXPECT_EQ(a.Value, 3);
    EXPECT_TRUE(add == TStep::Bind<&Counter::Add>(&a));
    EXPECT_FALSE(add == TStep::Bind<&Counter::Add>(&b));
    EXPECT_FALSE(add == TStep::Bind<&Counter::Subtract>(&a));
    EXPECT_FALSE(TStep());
    struct DerivedCounter : Counter {
    } derived;
    EXPECT_TRUE(TStep::Bind<&Counter::Add>(&derived) == TStep::Bind<&Counter::Add>(static_cast<Counter*>(&derived)));
}

TEST(Threads, StopWakesAndJoins) {
    struct TWaiter : TThread {
        TEvent Wake;
        int Rounds = 0;
        void Execute() override {
            do {
                Wake.WaitFor();
                ++Rounds;
            } while (!Terminated());
        }
        void TerminatedSet() override { Wake.SetEvent(); }
    } waiter;
    waiter.Start();
    waiter.Stop();
    EXPECT_EQ(waiter.Rounds, 1);
}
