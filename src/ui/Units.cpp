#include "ui/Units.h"

#include "graphics/QuickDispMetrics.h"
#include "ui/AnimClock.h"
#include "ui/EndlessDrag.h"
#include "ui/InterfaceSettings.h"
#include "ui/QuickMenuProp.h"
#include "ui/RepeatTimer.h"
#include "ui/VectorForms.h"

TUnitTable UiUnits() {
    static constexpr TUnit units[] = {
        {StartInterfaceSettings, nullptr},   {InitDisplayMetrics, DoneDisplayMetrics},  // reads what the former keeps
        {StartAnimClock, ReleaseAnimClock},  {nullptr, StopQuickTimers},
        {StartQuickMenus, StopQuickMenus},   {nullptr, StopRepeatTimerUnit},
        {nullptr, [] { EndEndlessDrag(); }},
    };
    return units;
}
