/*
 * Designs and runs second-order audio filters. Setup turns a filter type and the cookbook's
 * intermediate terms into five coefficients, and Process applies them to a block. The caller's
 * state carries the last two inputs and outputs over, so a signal may be cut into blocks anywhere.
 */
#include "dsp/DSP_FiltersEx.h"

#include <cmath>

#include "dsp/SoundProcs.h"

void TBiquad::Setup(double a, double alpha, double twoSqrtA, double cosW0) {
    const double beta = twoSqrtA * alpha, up = a + 1, down = a - 1;
    double b0, b1, b2, a0 = 1 + alpha, a1 = -2 * cosW0, a2 = 1 - alpha;
    switch (Type) {
        case TBiquadType::LowPass:
            b0 = b2 = (1 - cosW0) / 2, b1 = 1 - cosW0;
            break;
        case TBiquadType::BandPass:
            b0 = alpha, b1 = 0, b2 = -alpha;
            break;
        case TBiquadType::Notch:
            b0 = b2 = 1, b1 = a1;
            break;
        case TBiquadType::HighPass:
            b0 = b2 = (1 + cosW0) / 2, b1 = -(1 + cosW0);
            break;
        case TBiquadType::AllPass:
            // The numerator is the denominator mirrored, so the gain is 1 at all frequencies and
            // just the phase changes.
            b0 = a2, b1 = a1, b2 = a0;
            break;
        case TBiquadType::LowShelf:
            b0 = a * (up - down * cosW0 + beta), b1 = 2 * a * (down - up * cosW0), b2 = b0 - 2 * a * beta;
            a0 = up + down * cosW0 + beta, a1 = -2 * (down + up * cosW0), a2 = a0 - 2 * beta;
            break;
        case TBiquadType::Peaking:
            // With a = 1 (0 dB) numerator and denominator agree and the signal passes unchanged.
            b0 = 1 + alpha * a, b1 = a1, b2 = 1 - alpha * a;
            a0 = 1 + alpha / a, a2 = 1 - alpha / a;
            break;
        case TBiquadType::HighShelf:
            b0 = a * (up + down * cosW0 + beta), b1 = -2 * a * (down + up * cosW0), b2 = b0 - 2 * a * beta;
            a0 = up - down * cosW0 + beta, a1 = 2 * (down - up * cosW0), a2 = a0 - 2 * beta;
            break;
        default:
            // An unknown type keeps the previous coefficients.
            return;
    }
    B0 = b0 / a0, B1 = b1 / a0, B2 = b2 / a0, A1 = a1 / a0, A2 = a2 / a0;
}

void TBiquad::Process(TBiquadState& state, const float* src, float* dst, int count) const {
    auto [x1, x2, y1, y2] = state;
    for (int i = 0; i < count; i++) {
        // Read before dst[i] is written, so src and dst may be the same block.
        const double x = src[i];
        const double y = B0 * x + B1 * x1 + B2 * x2 - A1 * y1 - A2 * y2;
        x2 = x1, x1 = x, y2 = y1, y1 = y;
        dst[i] = float(y);
    }
    double values[] = {x1, x2, y1, y2};
    FlushDenormals64(values, 4);
    state = {values[0], values[1], values[2], values[3]};
}
