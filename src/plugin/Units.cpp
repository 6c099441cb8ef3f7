#include "plugin/Units.h"

#include <windows.h>

// The host's own messages; registering them makes their numbers known to this process.
static void RegisterHostMessages() {
    RegisterWindowMessageW(L"Tavrun transport");
    RegisterWindowMessageW(L"Tavrun automation");
}

TUnitTable PluginUnits() {
    static constexpr TUnit units[] = {{RegisterHostMessages, nullptr}};
    return units;
}
