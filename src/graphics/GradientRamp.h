#pragma once
// Tables of colours that run from one to another: what the vector renderer paints gradients with.
#include <array>

#include "graphics/ColorFloats.h"

using TRampEntry = std::array<int16_t, 4>;  // one value per channel, in the order of the colours given

enum TRampFlags { rampBump = 1, rampExponential = 2 };

// Fills up to 257 entries, from Base to Base + Delta. Curve 0 is a straight line; above 0 it starts slowly, below 0 it
// ends slowly, and with rampExponential it follows 1 - r^x. Bump: v^2 (v - 2)^2 of that.
void BuildGradientRamp(TRampEntry* out, int count, const TColorFloats& base, const TColorFloats& delta, float curve,
                       int flags);

void ShapeCurve(float* values, int count, float amount);  // v + (v^3 - v) * amount
// Base + ramp * delta, rounded and limited to 16 bits.
void RampToWords(const float* ramp, TRampEntry* out, int count, const TColorFloats& base, const TColorFloats& delta);
