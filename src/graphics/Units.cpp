#include "graphics/Units.h"

#include "graphics/AggRenderer.h"
#include "graphics/DIBmp.h"

TUnitTable GraphicsUnits() {
    static constexpr TUnit units[] = {{BindAggRenderer, UnbindAggRenderer}, {nullptr, FlushScratchDIBPool}};
    return units;
}
