#include "controls/Units.h"

#include "controls/SysBtn.h"

TUnitTable ControlUnits() {
    static constexpr TUnit units[] = {
        {[] { MakeSysButton = MakeCaptionButton; }, nullptr},
    };
    return units;
}
