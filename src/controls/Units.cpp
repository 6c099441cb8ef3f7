/*
 * Lists this folder's start and stop functions in pairs, with null where a pair lacks one.
 */
#include "controls/Units.h"

#include "controls/buttons/SysBtn.h"
#include "controls/text/NameEdit.h"
#include "controls/text/QuickMemo.h"

TUnitTable ControlUnits() {
    static constexpr TUnit units[] = {
        {[] { MakeSysButton = MakeCaptionButton; }, nullptr},
        {nullptr, StopQuickMemos},
        {StartNameEdit, StopNameEdit},
    };
    return units;
}
