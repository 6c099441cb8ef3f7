// Starts what the editor needs.
#include "controls/Units.h"
#include "editor/Units.h"
#include "graphics/Units.h"
#include "support/StartedUnits.h"
#include "ui/Units.h"

[[maybe_unused]] static testing::Environment* const units =
    testing::AddGlobalTestEnvironment(new TStartedUnits({GraphicsUnits, UiUnits, ControlUnits, EditorUnits}));
