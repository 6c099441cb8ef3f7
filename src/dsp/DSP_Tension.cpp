/*
 * Turns a tension into an exponential curve through (0, 0) and (1, 1), and builds an LFO cycle
 * from it. The setup functions do the logarithms and divisions once. TensionShapeValue then finds
 * the segment of a phase, makes a straight ramp from the stored slope and bends it.
 */
#include "dsp/DSP_Tension.h"

#include <algorithm>
#include <cmath>

#include "vcl/SysUtils.h"

void SetupTension(TTensionCurve& curve, float tension) {
    curve.Tension = tension;
    // Inverse and LogBase stay as they were here; Value tests for 0 before it would read them.
    if (tension == 0) return;
    const double size = std::fabs(double(tension));
    curve.Inverse = 1 / size;
    curve.LogBase = std::log1p(size);
}

void SetupBend(TTensionCurve& curve, double amount) {
    // The control is exponential: 0 gives tension 0, 0.5 about 30.6 and 1 gives 1000, with the
    // sign of Amount.
    SetupTension(curve, float(std::copysign(std::pow(1001, std::abs(amount)) - 1, amount)));
}

// log1p and expm1: with tiny tensions 1 + t is 1 in single precision, which would flatten the curve.
float TTensionCurve::Value(float x) const {
    if (Tension == 0) return x;
    // The mirror image of the negative case: at x = 0.5 a tension of 3 gives 2/3, one of -3 gives
    // 1/3.
    if (Tension > 0) return float(1 - std::expm1((1 - double(x)) * LogBase) * Inverse);
    return float(std::expm1(double(x) * LogBase) * Inverse);
}

// Also takes what isn't a number: that becomes the lower bound.
static double Limit(double x, double low, double high) {
    // The order of the operands matters: comparisons with a NaN fail, so min hands on x and max
    // then keeps low.
    return std::max(low, std::min(x, high));
}

void SetupTensionShape(TTensionShape& shape, float tension, float skew, float pulseWidth, bool wholeRange) {
    constexpr double cycle = 4294967296.0;
    SetupTension(shape.Curve, tension);
    shape.WholeRange = wholeRange;
    const double width = Limit(pulseWidth, -1, 1);
    // Phase 0 still counts as falling and gets 1 from the zero slope; later phases lie behind End.
    // Going on would divide by an empty segment.
    if (width == 1) {  // nothing but the flat top
        shape.UpStart = shape.End = 0;
        shape.DownEnd = 1;
        shape.DownSlope = shape.UpSlope = 0;
        return;
    }
    const double end = width <= 0 ? cycle - 1 : double(Round64((1 - width) * cycle - 1));
    const double lowest = Limit(((1 - width) / 2 - skew * (1 - std::fabs(width))) * cycle, 1, end - 1);
    const double upStart = double(Round64(lowest));
    // Width -0.5 without skew puts the lowest point at 3/4 of the cycle and this at 1/4, so the
    // bottom is held for half a cycle.
    const double downEnd = width >= 0 ? upStart : Limit(double(Round64(lowest + width * cycle)), 1, upStart);
    shape.End = uint32_t(end);
    shape.UpStart = uint32_t(upStart);
    shape.DownEnd = uint32_t(downEnd);
    shape.DownSlope = float(2 / downEnd);
    shape.UpSlope = float(2 / (end - upStart));
}

float TensionShapeValue(const TTensionShape& shape, uint32_t phase) {
    if (phase > shape.End) return 1;
    float value;
    if (phase < shape.DownEnd)
        value = 1 - float(phase) * shape.DownSlope;
    else if (phase < shape.UpStart)
        return -1;
    else
        value = float(phase - shape.UpStart) * shape.UpSlope - 1;
    value = std::clamp(value, -1.0f, 1.0f);
    if (shape.WholeRange) return 2 * shape.Curve.Value((value + 1) * 0.5f) - 1;
    return std::copysign(shape.Curve.Value(std::fabs(value)), value);
}

uint32_t TensionShapeMidPhase(const TTensionShape& shape) {
    return shape.UpStart + (shape.End - shape.UpStart) / 2 + 1;
}
