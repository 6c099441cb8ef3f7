#include "graphics/QuickAnimTimers.h"

#include <algorithm>

#include "core/VistaUtil.h"
#include "vcl/SysUtils.h"

static int RoundDown(double x) {
    return Round(x - 0.49999999999999994);
}

int FrameIntervalOfCompositor(int frames, unsigned numerator, unsigned denominator) {
    const int count = frames + 1;
    if (!numerator) return 0;
    const int interval = RoundDown(count * 1000.0 * denominator / numerator);
    if (interval <= 0) return 0;
    int64_t slowed = interval;  // fast displays are served every second or fourth frame
    while (slowed < 8 * int64_t(count)) slowed *= 2;
    return slowed > 20 * int64_t(count) ? 0 : int(slowed);
}

int FrameIntervalOfDisplay(int frames, unsigned frequency) {
    if (frequency < 50) return 0;
    double slowed = frequency;
    while (slowed >= 120) slowed /= 2;
    return RoundDown(1000 / slowed * (frames + 1));
}

int GetAnimFrameInterval(int frames) {
    frames = std::max(frames, 0);
    DWM_TIMING_INFO timing = {};
    timing.cbSize = sizeof timing;
    if (IsCompositionEnabled() && SUCCEEDED(GetCompositionTimingInfo(nullptr, timing)))
        if (const int interval =
                FrameIntervalOfCompositor(frames, timing.rateRefresh.uiNumerator, timing.rateRefresh.uiDenominator))
            return interval;
    DEVMODEW mode = {};
    mode.dmSize = sizeof mode;
    if (EnumDisplaySettingsW(nullptr, ENUM_CURRENT_SETTINGS, &mode))
        if (const int interval = FrameIntervalOfDisplay(frames, mode.dmDisplayFrequency)) return -interval;
    return -RoundDown((frames + 1) * 16.666666666666668);
}
