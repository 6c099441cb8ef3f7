/*
 * Registers the VST 3 format; the unit's second function empties the whole registry.
 */
#include "hosting/Units.h"

#include "hosting/vst3/VST3Format.h"

TUnitTable HostingUnits() {
    static constexpr TUnit units[] = {
        {[] { PluginFormats.Add(std::make_unique<TPluginFormatVST3>()); }, [] { PluginFormats.Clear(); }},
    };
    return units;
}
