#include "graphics/Units.h"

#include "graphics/DIBmp.h"

TUnitTable GraphicsUnits() {
    static constexpr TUnit units[] = {{nullptr, FlushScratchDIBPool}};
    return units;
}
