#include "hosting/Bridge.h"

#include <gtest/gtest.h>
#include <psapi.h>

#include <numeric>
#include <thread>

#include "peer/Codes.h"

namespace {

THandle StartProgram(const String& name, const String& arguments) {
    String path = ExtractFilePath(ParamStr(0)) + name;
    String line = L"\"" + path + L"\" " + arguments;
    STARTUPINFOW startup{};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION process{};
    if (!CreateProcessW(path.c_str(), line.data(), nullptr, nullptr, false, 0, nullptr, nullptr, &startup, &process))
        return {};
    CloseHandle(process.hThread);
    return THandle(process.hProcess);
}

TBridgeMessage Question(int code, int64_t value1 = 0, int64_t value2 = 0, uint32_t kind = bkReply) {
    TBridgeMessage message;
    message.Code = code;
    message.Kind = kind;
    message.Value1 = value1;
    message.Value2 = value2;
    return message;
}

// A bridge with its peer at the other end.
struct TConnection : IBridgeUser {
    explicit TConnection() {
        if (!Bridge.Open()) return;
        Peer = StartProgram(L"bridge_peer.exe", Bridge.Name() + L" " + IntToStr(GetCurrentProcessId()));
        Bridge.WatchPeer(Peer.get());
        Bridge.WaitForConnection(60000);
    }
    void BridgeMessage(TBridgeShare, TBridgeMessage& message) override {
        ++Handled;
        if (message.Code != peNested) return;
        Sleep(AnswerTime);
        ++message.Value2;
        if (--message.Value1 >= 0) Bridge.Send(message);
    }
    void BridgeDisconnected(TDisconnectReason) override { ++Disconnections; }
    void BridgeLog(const String& text, int) override { LastLog = StringToUtf8(text); }

    THandle Peer;
    TBridge Bridge{*this};
    std::atomic<int> Handled = 0;
    int Disconnections = 0;
    DWORD AnswerTime = 0;
    std::string LastLog;
};

void HandlePostedMessages() {
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) DispatchMessageW(&message);
}

int CountHandles() {
    DWORD count = 0;
    GetProcessHandleCount(GetCurrentProcess(), &count);
    return int(count);
}

}  // namespace

TEST(Bridge, TellsNothingToAnyoneBeforeItIsConnected) {
    struct : IBridgeUser {
        void BridgeMessage(TBridgeShare, TBridgeMessage&) override {}
    } user;
    TBridge bridge(user);
    ASSERT_TRUE(bridge.Open());
    TBridgeMessage message = Question(peEcho);
    EXPECT_FALSE(bridge.Send(message));
    EXPECT_FALSE(bridge.SendBlock(message));
    EXPECT_FALSE(bridge.Grow(bsState, 100000));
    EXPECT_FALSE(bridge.WaitForConnection(50));
}

TEST(Bridge, AnswersBelongToTheirQuestions) {
    TConnection connection;
    ASSERT_TRUE(connection.Bridge.IsConnected());
    std::vector<std::thread> threads;
    std::atomic<int> wrong = 0;
    constexpr int threadCount = 4, messageCount = 2500;
    for (int t = 0; t < threadCount; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < messageCount; ++i) {
                // Every tenth one calls back and forth; some go to the window's thread of the other side.
                const bool nested = i % 10 == 0;
                TBridgeMessage message = Question(nested ? peNested : peEcho, nested ? 4 : i * threadCount + t, 0,
                                                  bkReply | (i % 3 == 0 ? bkWindow : 0));
                message.SetText(L"abc");
                if (!connection.Bridge.Send(message))
                    ++wrong;
                else if (nested ? message.Value2 != 5 : message.Value1 != i * threadCount + t + 1)
                    ++wrong;
                else if (!nested && message.GetText() != L"cba")
                    ++wrong;
            }
        });
    // Meanwhile shares grow from both sides, and this thread handles what is meant for it.
    for (int i = 1; i <= 100; ++i) {
        HandlePostedMessages();
        EXPECT_TRUE(connection.Bridge.Grow(bsState, 65536 + size_t(i) * 1000));
        TBridgeMessage message = Question(peGrow, 65536 + i * 1000, 7);
        EXPECT_TRUE(connection.Bridge.Send(message) && message.Value3);
    }
    for (bool running = true; running;) {
        HandlePostedMessages();
        running = false;
        for (auto& thread : threads)
            running |= WaitForSingleObject(reinterpret_cast<HANDLE>(pthread_gethandle(thread.native_handle())), 1) ==
                       WAIT_TIMEOUT;
    }
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0);
}

TEST(Bridge, SharesKeepTheirContentsWhenTheyGrow) {
    TConnection connection;
    {
        const TBridgeData::TView view(connection.Bridge.Data(bsState));
        std::fill_n(view.At<uint8_t>(0), view.Size(), uint8_t(1));
        EXPECT_EQ(view.At<uint8_t>(65536), nullptr);
        EXPECT_EQ(view.At<int32_t>(65533), nullptr);
        EXPECT_EQ(view.At<int32_t>(4, SIZE_MAX), nullptr);
    }
    ASSERT_TRUE(connection.Bridge.Grow(bsState, 70000));
    TBridgeMessage message = Question(peSum, bsState);
    ASSERT_TRUE(connection.Bridge.Send(message));
    EXPECT_EQ(message.Value2, 65536);
    // Sizes that make no sense are refused, and the share goes on working.
    EXPECT_FALSE(connection.Bridge.Grow(bsState, size_t(1) << 40));
    EXPECT_TRUE(connection.Bridge.Send(message));
    EXPECT_EQ(connection.Bridge.Data(bsState).Size(), 70000u);
    // The other side can't take away what was there.
    message = Question(peShrink, bsState);
    EXPECT_TRUE(connection.Bridge.Send(message));
    EXPECT_EQ(connection.Bridge.Data(bsState).Size(), 70000u);
}

// Whatever the other process does, nobody waits for it any longer, nothing keeps running, and nothing is left behind.
TEST(Bridge, EveryWaitEndsWhenThePeerEnds) {
    int handles = 0;
    for (int round = 0; round < 12; ++round) {
        if (round == 5) handles = CountHandles();
        TConnection connection;
        ASSERT_TRUE(connection.Bridge.IsConnected()) << connection.LastLog;
        std::atomic<uint64_t> lastReturn = 0;
        std::vector<std::thread> threads;
        for (int t = 0; t < 3; ++t)
            threads.emplace_back([&, t] {
                for (bool sent = true; sent;) {
                    TBridgeMessage message = Question(t ? peEcho : peNested, 3);
                    sent = t == 2 ? connection.Bridge.SendBlock(message) : connection.Bridge.Send(message);
                }
                lastReturn = GetTickCount64();
            });
        Sleep(DWORD(round * 7 % 50));
        const uint64_t end = GetTickCount64();
        TerminateProcess(connection.Peer.get(), 0);
        for (auto& thread : threads) thread.join();
        EXPECT_LT(lastReturn - end, 5000u);
        // The news comes as a window message, maybe a moment later.
        for (int i = 0; i < 200 && !connection.Disconnections; ++i, Sleep(5)) HandlePostedMessages();
        EXPECT_EQ(connection.Disconnections, 1);
    }
    EXPECT_LE(CountHandles(), handles + 2);
}

TEST(Bridge, APeerThatHangsOrFailsIsGivenUp) {
    for (const int code : {peHang, peEnd, peThrow, peScribble}) {
        TConnection connection;
        connection.Bridge.AnswerLimit = connection.Bridge.BlockLimit = 500;
        ASSERT_TRUE(connection.Bridge.IsConnected()) << connection.LastLog;
        TBridgeMessage message = Question(code);
        const uint64_t start = GetTickCount64();
        bool sent = connection.Bridge.Send(message);
        for (int i = 0; i < 100 && sent; ++i) {
            message = Question(peEcho);
            sent = connection.Bridge.Send(message);
        }
        EXPECT_LT(GetTickCount64() - start, 5000u) << code;
        EXPECT_FALSE(connection.Bridge.IsConnected()) << code;
        TerminateProcess(connection.Peer.get(), 0);
    }
}

// The user reads a message that the plug-in shows.
TEST(Bridge, APeerThatWaitsForUsDoesNotHang) {
    TConnection connection;
    connection.Bridge.AnswerLimit = 1500;
    connection.AnswerTime = 2400;
    TBridgeMessage message = Question(peNested, 1);
    message.Value3 = 900;  // ms that the plug-in goes on, past the end of the second limit
    EXPECT_TRUE(connection.Bridge.Send(message));
    EXPECT_EQ(message.Value2, 2);  // it did ask us
    EXPECT_TRUE(connection.Bridge.IsConnected());
}

TEST(Bridge, UsesNoProcessorTimeAfterTheEnd) {
    TConnection connection;
    TerminateProcess(connection.Peer.get(), 0);
    WaitForSingleObject(connection.Bridge.DisconnectedEvent(), INFINITE);
    const auto cpuTime = [] {
        FILETIME created, ended, kernel, user;
        GetProcessTimes(GetCurrentProcess(), &created, &ended, &kernel, &user);
        return kernel.dwLowDateTime + user.dwLowDateTime;
    };
    const DWORD before = cpuTime();
    Sleep(500);
    EXPECT_LT(cpuTime() - before, 1000000u);  // of 5000000
}
