// Starts what hosted plug-ins need.
#include "controls/Units.h"
#include "graphics/Units.h"
#include "hosting/BridgedPlugin.h"
#include "hosting/Units.h"
#include "support/StartedUnits.h"
#include "ui/Units.h"

[[maybe_unused]] static testing::Environment* const units =
    testing::AddGlobalTestEnvironment(new TStartedUnits({GraphicsUnits, UiUnits, ControlUnits, HostingUnits}));
[[maybe_unused]] static const uint32_t patience = TBridgedPlugin::StartLimit = 60000;  // the machine may be busy
