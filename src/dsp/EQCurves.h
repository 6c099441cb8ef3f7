#pragma once
// Equaliser curves: value maps over a frequency axis.
#include <span>

class TCustomMEnvelope;
class TValueMapping;

// What a point of such a curve does: 0 at 0, exactly 1 at 0.5, 4 at 1.
double EQGain(double value);
// Reads the curve at 0, Step, 2 * Step ... on the axis, in one pass.
void ReadEQCurve(const TCustomMEnvelope& curve, const TValueMapping& axis, double step, std::span<float> values);
