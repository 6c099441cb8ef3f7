// Runs one plug-in for a host in another process:
//     cvbridge -wrapper -address "NAME" -processid ID [-dpiaware]
// It ends with the connection or with that process, whatever the plug-in does.
#include "core/Units.h"
#include "hosting/Units.h"
#include "PluginServer.h"

constexpr uint32_t ConnectLimit = 10000, EndLimit = 2000, IdleInterval = 50;  // ms

static String Argument(const wchar_t* name) {
    for (int i = 1; i < ParamCount(); ++i)
        if (ParamStr(i) == name) return ParamStr(i + 1);
    return {};
}

static bool HasSwitch(const wchar_t* name) {
    for (int i = 1; i <= ParamCount(); ++i)
        if (ParamStr(i) == name) return true;
    return false;
}

// The connection is gone. A plug-in that hangs can't keep the process.
static void CALLBACK EndSoon(void*, BOOLEAN) {
    Sleep(EndLimit);
    TerminateProcess(GetCurrentProcess(), 1);
}

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    if (HasSwitch(L"-dpiaware")) SetProcessDPIAware();
    SetHookErrorMode(true);
    const String address = Argument(L"-address");
    const HANDLE host = OpenProcess(SYNCHRONIZE, false, DWORD(StrToIntDef(Argument(L"-processid"), 0)));
    if (!HasSwitch(L"-wrapper") || address.empty() || !host) return 2;

    const TUnitsUser units{CoreUnits(), HostingUnits()};
    TPluginServer server(address);
    TBridge& bridge = server.Bridge();
    const HANDLE end = bridge.DisconnectedEvent();
    HANDLE wait;
    RegisterWaitForSingleObject(&wait, end, EndSoon, nullptr, INFINITE, WT_EXECUTEONLYONCE | WT_EXECUTELONGFUNCTION);
    bridge.WatchPeer(host);
    if (bridge.Open() && bridge.WaitForConnection(ConnectLimit))
        while (MsgWaitForMultipleObjects(1, &end, false, server.HasOpenEditor() ? IdleInterval : INFINITE,
                                         QS_ALLINPUT) != WAIT_OBJECT_0) {
            for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) {
                TranslateMessage(&message);
                DispatchMessageW(&message);
            }
            server.Idle();
        }
    // The plug-in was closed before, or there is nobody left to whom its end matters.
    TerminateProcess(GetCurrentProcess(), 0);
    return 0;
}
