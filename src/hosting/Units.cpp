#include "hosting/Units.h"

#include "hosting/PluginFormats.h"

TUnitTable HostingUnits() {
    static constexpr TUnit units[] = {
        {nullptr, [] { PluginFormats.Clear(); }},
    };
    return units;
}
