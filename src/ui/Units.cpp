#include "ui/Units.h"

#include "ui/AnimClock.h"
#include "ui/EndlessDrag.h"
#include "ui/InterfaceSettings.h"
#include "ui/RepeatTimer.h"

TUnitTable UiUnits() {
    static constexpr TUnit units[] = {
        {StartInterfaceSettings, nullptr}, {StartAnimClock, ReleaseAnimClock},  {nullptr, StopQuickTimers},
        {nullptr, StopRepeatTimerUnit},    {nullptr, [] { EndEndlessDrag(); }},
    };
    return units;
}
