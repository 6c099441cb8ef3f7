// Starts what painted controls need: fonts, the vector renderer, the animation clock.
#include "controls/Units.h"
#include "graphics/Units.h"
#include "support/StartedUnits.h"
#include "ui/Units.h"

[[maybe_unused]] static testing::Environment* const units =
    testing::AddGlobalTestEnvironment(new TStartedUnits({GraphicsUnits, UiUnits, ControlUnits}));
