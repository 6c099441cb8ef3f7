#include "ui/Units.h"

#include "graphics/QuickDispMetrics.h"
#include "ui/AnimClock.h"
#include "ui/EndlessDrag.h"
#include "ui/forms/VectorForms.h"
#include "ui/InterfaceSettings.h"
#include "ui/LayeredAnims.h"
#include "ui/menus/QuickMenuProp.h"
#include "ui/RepeatTimer.h"

// Forms that nobody closed need all that is listed before this.
static void FreeForms() {
    const TCallScope scope;
    const std::vector<TWeakRef<TForm>> forms(Screen->Forms().begin(), Screen->Forms().end());
    for (const auto& form : forms)
        if (form) form->Free();
}

TUnitTable UiUnits() {
    static constexpr TUnit units[] = {
        {StartInterfaceSettings, nullptr},  {InitDisplayMetrics, DoneDisplayMetrics},  // reads what the former keeps
        {StartAnimClock, ReleaseAnimClock}, {nullptr, StopQuickTimers},
        {nullptr, StopLayeredAnims},        {StartQuickMenus, StopQuickMenus},
        {nullptr, StopRepeatTimerUnit},     {nullptr, [] { EndEndlessDrag(); }},
        {nullptr, StopRightClickHook},      {nullptr, FreeForms},
    };
    return units;
}
