// The library's one door: the host calls it for every instance that it wants.
#include <cstdint>

#include "core/Units.h"
#include "dsp/Units.h"
#include "sample/Units.h"

extern "C" __declspec(dllexport) void* CreatePlugInstance(void* /*host*/, int64_t /*tag*/) {
    const TUnitsUser units({CoreUnits(), DspUnits(), SampleUnits()});
    return nullptr;  // no instance: the host reports that it can't load the plug-in
}
