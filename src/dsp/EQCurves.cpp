/*
 * Turns curve values into gains and samples an envelope at evenly spaced points of a mapped axis.
 */
#include "dsp/EQCurves.h"

#include <cmath>

#include "dsp/DSP_MEnvelope.h"
#include "dsp/SoundProcs_Values.h"

double EQGain(double value) {
    // Exactly 1 is answered directly, so that rounding in pow can't disturb the neutral gain.
    const double gain = 2 * value;
    return gain == 1 ? 1 : (std::pow(3, gain) - 1) / 2;
}

void ReadEQCurve(const TCustomMEnvelope& curve, const TValueMapping& axis, double step, std::span<float> values) {
    TMEnvPlayState state;
    curve.StartScan(state);
    double position = 0;
    for (size_t i = 0; i < values.size(); ++i) {
        // The scan moves by distances, so each mapped point is turned into its difference from the
        // one before.
        const double next = axis.FromValue(double(i) * step);
        curve.AdvanceScan(state, next - position);
        position = next;
        values[i] = float(state.Value);
    }
}
