/*
 * Turns a start colour, a difference and a curve into a table of 16-bit colour entries. The ramp
 * is worked out once as floats in a local buffer, bent in place and only then applied to the four
 * channels, so they share one curve.
 */
#include "graphics/GradientRamp.h"

#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs_Values.h"

void ShapeCurve(float* values, int count, float amount) {
    for (int i = 0; i < count; ++i) values[i] += (values[i] * values[i] * values[i] - values[i]) * amount;
}

void RampToWords(const float* ramp, TRampEntry* out, int count, const TColorFloats& base, const TColorFloats& delta) {
    for (int i = 0; i < count; ++i)
        for (size_t c = 0; c < 4; ++c)
            out[i][c] = int16_t(Round(std::clamp(base[c] + ramp[i] * delta[c], -32768.f, 32767.f)));
}

void BuildGradientRamp(TRampEntry* out, int count, const TColorFloats& base, const TColorFloats& delta, float curve,
                       int flags) {
    float ramp[257];
    count = std::min(count, int(std::size(ramp)));
    if (count <= 0) return;
    const float step = count > 1 ? 1 / float(count - 1) : 0;
    if (curve != 0 && flags & rampExponential) {
        FillExpCurve(ramp, count, 1, std::exp(4 * curve * step));
        const float last = ramp[count - 1];
        for (int i = 0; i < count; ++i) ramp[i] = last != 0 ? ramp[i] / last : 0;
    } else {
        // For a negative curve the ramp runs backwards, is shaped and then flipped: with -1 the
        // middle goes from 0.5 to 0.125 and ends as 0.875, while +1 leaves it at 0.125.
        const bool fromEnd = curve < 0;
        for (int i = 0; i < count; ++i) ramp[i] = fromEnd ? 1 - float(i) * step : float(i) * step;
        ShapeCurve(ramp, count, std::fabs(curve));
        for (int i = 0; fromEnd && i < count; ++i) ramp[i] = 1 - ramp[i];
    }
    if (flags & rampBump) BumpCurve(ramp, ramp, count);
    RampToWords(ramp, out, count, base, delta);
}
