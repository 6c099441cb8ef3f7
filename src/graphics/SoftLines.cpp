#include "graphics/SoftLines.h"

#include <algorithm>

void TWaveSpan::Update(float max, float min, float margin, int flags) {
    if (min > max) std::swap(min, max);
    const float oldLo = Lo, oldHi = Hi;
    const bool alone = flags & (wsRestart | wsNoReach);
    Lo = (alone ? min : std::min(min, LastMin)) - margin;
    Hi = (alone ? max : std::max(max, LastMax)) + margin;
    PrevLo = flags & wsRestart ? Lo : oldLo;
    PrevHi = flags & wsRestart ? Hi : oldHi;
    LastMin = min;
    LastMax = max;
}

float TWaveSpan::UpdateEx(float max, float min, int style, int flags) {
    Update(max, min, 0, flags);
    // Styles come as bytes, too: 255 is -1.
    float margin = float(std::clamp(int(int8_t(style)), -1, 3)) * 0.125f - 0.125f;
    if (margin < 0) margin = std::max(margin, std::min((Lo - Hi) / 2, 0.f));
    Lo -= margin;
    Hi += margin;
    if (flags & wsRestart) {
        PrevLo = Lo;
        PrevHi = Hi;
    }
    return margin;
}
