// The process at the other end of the bridge in the tests: "bridge_peer NAME PROCESSID".
#include "Codes.h"

#include <algorithm>
#include <numeric>

#include "core/Units.h"
#include "hosting/Bridge.h"

class TPeer : public IBridgeUser {
public:
    TBridge Bridge;
    explicit TPeer(const String& name) : Bridge(*this, name) {}

private:
    void BridgeMessage(TBridgeShare, TBridgeMessage& message) override {
        switch (message.Code) {
            case peEcho: {
                ++message.Value1;
                String text = message.GetText();
                std::reverse(text.begin(), text.end());
                message.SetText(text);
                break;
            }
            case peNested:
                ++message.Value2;
                if (--message.Value1 >= 0) Bridge.Send(message);
                Sleep(DWORD(message.Value3));
                break;
            case peGrow: {
                message.Value3 = Bridge.Grow(bsPlugin, size_t(message.Value1));
                const TBridgeData::TView view(Bridge.Data(bsPlugin));
                std::fill_n(view.At<uint8_t>(0), view.Size(), uint8_t(message.Value2));
                break;
            }
            case peSum: {
                const TBridgeData::TView view(Bridge.Data(TBridgeShare(message.Value1)));
                const uint8_t* bytes = view.At<uint8_t>(0);
                message.Value2 = std::accumulate(bytes, bytes + view.Size(), int64_t(0));
                break;
            }
            case peShrink: {
                TBridgeMessage resize;
                resize.Code = bcResize;
                resize.Kind = bkReply;
                resize.Value1 = message.Value1;
                resize.Value2 = 1;
                Bridge.Send(resize);
                break;
            }
            case peHang:
                Sleep(INFINITE);
                break;
            case peEnd:
                TerminateProcess(GetCurrentProcess(), 0);
                break;
            case peThrow:
                throw Exception(L"as asked");
            case peScribble:
                Scribble();
                break;
        }
    }

    // Opens the pipes' memory by its name, as a plug-in that writes at random would find it.
    void Scribble() {
        for (const wchar_t* end : {L"reader", L"writer"}) {
            TSharedMemory memory;
            if (memory.Open(Bridge.Name() + L"_0_" + end + L"_memory", 16 + 16 * (2048 + 24)))
                std::generate(memory.Bytes().begin(), memory.Bytes().end(), [] { return uint8_t(rand()); });
        }
    }
};

int main() {
    const TUnitsUser units({CoreUnits()});
    SetErrorMode(SEM_FAILCRITICALERRORS | SEM_NOGPFAULTERRORBOX);
    TPeer peer(ParamStr(1));
    peer.Bridge.WatchPeer(OpenProcess(SYNCHRONIZE, false, DWORD(StrToIntDef(ParamStr(2), 0))));
    if (!peer.Bridge.Open()) return 1;
    const HANDLE end = peer.Bridge.DisconnectedEvent();
    while (MsgWaitForMultipleObjects(1, &end, false, INFINITE, QS_ALLINPUT) != WAIT_OBJECT_0)
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) DispatchMessageW(&message);
    return 0;
}
