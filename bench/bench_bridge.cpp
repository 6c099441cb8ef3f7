// A question to another process and its answer, beside the least that Windows needs for that: two processes that wake
// each other with a pair of events.
#include <cstdio>

#include "core/Units.h"
#include "hosting/Bridge.h"
#include "hosting/BridgeLoader.h"
#include "Measuring.h"

// One program plays both sides: main starts it again, first as the peer for the events and then as
// the peer for the bridge, and RunPeer takes the part that its first argument names. The time of a
// pair of events is measured first, because each result of the bridge is also printed as a
// multiple of it.
constexpr int rounds = 5, count = 5000;

struct TEcho : IBridgeUser {
    void BridgeMessage(TBridgeShare, TBridgeMessage& message) override { ++message.Value1; }
};

// Whoever comes second opens the event that already has this name, which is how both processes
// share it. It resets itself, so one SetEvent releases one wait.
static THandle Event(const String& name) {
    return THandle(CreateEventW(nullptr, false, false, name.c_str()));
}

static void Report(const char* name, double seconds) {
    std::printf("%-36s %7.1f us\n", name, seconds / count * 1e6);
}

static int RunPeer(const String& kind, const String& name, HANDLE host) {
    if (kind == L"events") {
        const THandle there = Event(name + L"there"), back = Event(name + L"back");
        // The host comes second: when its process ends, the wait returns WAIT_OBJECT_0 + 1 and the
        // loop stops, so no peer stays behind.
        const HANDLE events[] = {there.get(), host};
        while (WaitForMultipleObjects(2, events, false, INFINITE) == WAIT_OBJECT_0) SetEvent(back.get());
        return 0;
    }
    TEcho echo;
    TBridge bridge(echo, name);
    bridge.WatchPeer(host);
    if (bridge.Open()) WaitForSingleObject(bridge.DisconnectedEvent(), INFINITE);
    TerminateProcess(GetCurrentProcess(), 0);
    return 0;
}

int main() {
    const TUnitsUser units({CoreUnits()});
    if (ParamCount() == 3)
        return RunPeer(ParamStr(1), ParamStr(2), OpenProcess(SYNCHRONIZE, false, DWORD(StrToIntDef(ParamStr(3), 0))));
    // The space separates the arguments and is cut off for the name: process 1234 gives " 1234"
    // and "bench1234".
    const String host = L" " + IntToStr(GetCurrentProcessId());
    const String name = L"bench" + host.substr(1);
    const THandle there = Event(name + L"there"), back = Event(name + L"back");
    const THandle eventPeer = StartBridgeProgram(ParamStr(0), L"events " + name + host);
    // The first wait may include the start of the peer, but that falls into one round of five, and
    // only the best counts.
    const double events = BestSeconds(rounds, [&] {
        for (int i = 0; i < count; ++i) {
            SetEvent(there.get());
            WaitForSingleObject(back.get(), INFINITE);
        }
    });
    Report("pair of events", events);

    TEcho user;
    TBridge bridge(user);
    if (!bridge.Open()) return 1;
    const THandle peer = StartBridgeProgram(ParamStr(0), L"bridge " + bridge.Name() + host);
    if (!bridge.WaitForConnection(10000)) return 1;
    const auto measure = [&](const char* what, auto send) {
        const double seconds = BestSeconds(rounds, [&] {
            for (int i = 0; i < count; ++i) {
                TBridgeMessage message;
                message.Code = 0x5000;
                message.Kind = bkReply;
                // A message that fails might return early and make the time look better than it
                // is.
                if (!send(message)) std::abort();
            }
        });
        Report(what, seconds);
        std::printf("%-36s %7.2f\n", "  against the events", seconds / events);
    };
    measure("block of sound", [&](TBridgeMessage& message) { return bridge.SendBlock(message); });
    measure("question and answer", [&](TBridgeMessage& message) { return bridge.Send(message); });
    return 0;
}
