#include "controls/Units.h"

#include "controls/NameEdit.h"
#include "controls/QuickMemo.h"
#include "controls/SysBtn.h"

TUnitTable ControlUnits() {
    static constexpr TUnit units[] = {
        {[] { MakeSysButton = MakeCaptionButton; }, nullptr},
        {nullptr, StopQuickMemos},
        {StartNameEdit, StopNameEdit},
    };
    return units;
}
