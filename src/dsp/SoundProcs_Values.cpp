#include "dsp/SoundProcs_Values.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "core/DSP_IPP.h"

double NoteToFreq(double note) {
    return 440 * std::exp2((note - 57) / 12);
}

void TValueMapping::Setup(double min, double max, double curve, int flags) {
    const double bend = curve * curve * curve;
    Min = min;
    Max = max;
    Offset = flags & OffsetMode;
    Linear = bend <= 0x1p-20;
    Knee = Amount = LogAmount = 0;
    if (Linear) return;
    if (!Offset) Knee = bend * std::numbers::ln2 / std::log(2 * max / min) + (1 - bend) * min / max;
    Amount = bend * max / min;
    LogAmount = std::log1p(Amount);
}

double TValueMapping::ToValue(double position) const {
    if (Linear) return Offset ? Min + position * (Max - Min) : position * Max;
    if (!Offset && position < Knee) return position * Min / Knee;
    return Min + std::expm1((position - Knee) * LogAmount / (1 - Knee)) * (Max - Min) / Amount;
}

double TValueMapping::FromValue(double value) const {
    if (Linear) return Offset ? (value - Min) / (Max - Min) : value / Max;
    if (!Offset && value < Min) return value * Knee / Min;
    const double bent = std::max(0.0, (value - Min) * Amount / (Max - Min));
    return Knee + std::log1p(bent) / LogAmount * (1 - Knee);
}

void TValueMapping::FromValueBlock(float* buffer, int count, double inScale, double outScale) const {
    if (Linear) {
        for (int i = 0; i < count; i++) buffer[i] = float(FromValue(buffer[i] * inScale) * outScale);
        return;
    }
    const float min = float(Min / inScale), amount = float(Amount / (Max - Min) * inScale);
    const float belowKnee = float(Knee / Min * inScale * outScale);
    const float knee = float(Knee * outScale), bentScale = float((1 - Knee) / LogAmount * outScale);
    float logs[256];
    while (count > 0) {
        const int n = std::min(count, int(std::size(logs)));
        for (int i = 0; i < n; i++) logs[i] = std::max(0.0f, (buffer[i] - min) * amount) + 1;
        ippsLn_32f_A21(logs, logs, n);
        for (int i = 0; i < n; i++)
            buffer[i] = !Offset && buffer[i] < min ? buffer[i] * belowKnee : knee + logs[i] * bentScale;
        buffer += n;
        count -= n;
    }
}

float FillExpCurve(float* buffer, int count, float a, float b) {
    for (int i = 0; i < count; i++) {
        buffer[i] = 1 - a;
        a *= b;
    }
    return a;
}

void BumpCurve(const float* src, float* dst, int count) {
    for (int i = 0; i < count; i++) {
        const float root = src[i] * (src[i] - 2);
        dst[i] = root * root;
    }
}

void PhaseToTriangle(const float* src, float* dst, int count, float rate, float amp) {
    for (int i = 0; i < count; i++) {
        const float phase = src[i] * rate;
        dst[i] = std::fabs(2 * (phase - std::trunc(phase)) - 1) * amp;
    }
}
