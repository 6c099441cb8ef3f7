#include "controls/Units.h"
#include "editor/Units.h"
#include "graphics/Units.h"
#include "hosting/BridgedPlugin.h"
#include "support/StartedUnits.h"
#include "tools/Units.h"
#include "ui/Units.h"

[[maybe_unused]] static testing::Environment* const units = testing::AddGlobalTestEnvironment(
    new TStartedUnits({GraphicsUnits, UiUnits, ControlUnits, EditorUnits, ToolUnits}));
[[maybe_unused]] static const uint32_t patience = TBridgedPlugin::StartLimit = 60000;  // the machine may be busy
