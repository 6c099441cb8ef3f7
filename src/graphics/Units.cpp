/*
 * Pairs the start and stop routines of the graphics parts in a static table, which outlives the
 * call; nullptr marks a part without a start routine.
 */
#include "graphics/Units.h"

#include "graphics/AggRenderer.h"
#include "graphics/DIBmp.h"
#include "graphics/FontLibrary.h"
#include "graphics/QuickFont_Util.h"
#include "graphics/QuickThreads.h"
#include "graphics/TouchTools.h"

TUnitTable GraphicsUnits() {
    static constexpr TUnit units[] = {
        {BindAggRenderer, UnbindAggRenderer},      {nullptr, FlushScratchDIBPool}, {nullptr, StopQuickThreads},
        {LoadInstalledFonts, ClearInstalledFonts}, {InitQuickFont, DoneQuickFont}, {StartTouchTools, StopTouchTools},
    };
    return units;
}
