#include "plugin/Units.h"

#include "plugin/ZP_VeskPlug.h"
#include "vcl/Application.h"

// The host's own messages; registering them makes their numbers known to this process.
static void StartPlugin() {
    RegisterWindowMessageW(L"Tavrun transport");
    RegisterWindowMessageW(L"Tavrun automation");
    Application->OnIdle = TIdleEvent::Bind<&TPlugHelper::Idle>(&PlugHelper());
    Application->OnGetMainFormHandle = TGetHandleEvent::Bind<&TPlugHelper::GetMainWindow>(&PlugHelper());
}

static void StopPlugin() {
    Application->OnIdle = {};
}

TUnitTable PluginUnits() {
    static constexpr TUnit units[] = {{StartPlugin, StopPlugin}};
    return units;
}
