/*
 * Supplies the interpolation functions and picks one by kernel length, channel count and sample
 * type. Lengths up to 3 use the templates here, which work from the fraction alone and ignore the
 * kernel's cutoff, so they do no low-pass filtering. Longer kernels come from a table of sinc
 * routines, chosen at run time by what the processor can do. Results are floats, with 16-bit input
 * scaled by 1/32768.
 */
#include "sample/DSP_ResampleKernels.h"

#include <type_traits>

#include "sample/DSP_ResampleSinc.h"

template <class Value>
static constexpr float Scale = std::is_same_v<Value, float> ? 1 : 1.0f / 32768;

template <int Channels, class Value>
static void InterpolateLinear(const TResampleKernel&, const void* source, const double* positions, int count,
                              float* dest) {
    for (int i = 0; i < count; ++i) {
        // Truncation rounds down only because positions are at least 0: 2.25 mixes frames 2 and 3
        // with f = 0.25.
        const int frame = int(positions[i]);
        const float f = float(positions[i] - frame);
        const Value* x = static_cast<const Value*>(source) + int64_t(frame) * Channels;
        for (int c = 0; c < Channels; ++c) {
            const float a = float(x[c]), b = float(x[c + Channels]);
            dest[i * Channels + c] = (a + f * (b - a)) * Scale<Value>;
        }
    }
}

// A polynomial of fifth order through six frames. Its coefficients are even or odd about the middle between the two
// inner frames, so the weights come in pairs.
template <int Channels, class Value>
static void InterpolateSixPoint(const TResampleKernel&, const void* source, const double* positions, int count,
                                float* dest) {
    for (int i = 0; i < count; ++i) {
        const int frame = int(positions[i]);
        // z runs from -0.5 to 0.5 around the middle of the inner frames. At a whole position z =
        // -0.5 and v = 0.25, which makes even3 and odd3 both 0.5 and the other terms 0, so the
        // source frame comes through unchanged.
        const float z = float(positions[i] - frame) - 0.5f, v = z * z;
        const float even1 = (1.0f / 48 * v - 5.0f / 96) * v + 3.0f / 256;
        const float even2 = (-1.0f / 16 * v + 13.0f / 32) * v - 25.0f / 256;
        const float even3 = (1.0f / 24 * v - 17.0f / 48) * v + 75.0f / 128;
        const float odd1 = ((-1.0f / 24 * v + 5.0f / 48) * v - 3.0f / 128) * z;
        const float odd2 = ((5.0f / 24 * v - 11.0f / 16) * v + 61.0f / 384) * z;
        const float odd3 = ((-5.0f / 12 * v + 37.0f / 24) * v - 87.0f / 64) * z;
        const Value* x = static_cast<const Value*>(source) + (int64_t(frame) - 2) * Channels;
        for (int c = 0; c < Channels; ++c, ++x) {
            const float outer = (even1 + odd1) * float(x[0]) + (even1 - odd1) * float(x[5 * Channels]);
            const float middle = (even2 + odd2) * float(x[Channels]) + (even2 - odd2) * float(x[4 * Channels]);
            const float inner = (even3 + odd3) * float(x[2 * Channels]) + (even3 - odd3) * float(x[3 * Channels]);
            dest[i * Channels + c] = (outer + middle + inner) * Scale<Value>;
        }
    }
}

static TSincRoutines BestRoutines() {
    // FMA is asked for separately because the AVX2 form of MulAdd uses it.
    return __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma") ? SincRoutinesAVX2() : SincRoutines;
}

TInterpolateShort GetShortInterpolator() {
    return BestRoutines().Short;
}

TInterpolate GetInterpolator(int halfLength, int channels, bool isFloat) {
    static constexpr TInterpolate linear[2][2] = {{InterpolateLinear<1, int16_t>, InterpolateLinear<1, float>},
                                                  {InterpolateLinear<2, int16_t>, InterpolateLinear<2, float>}};
    static constexpr TInterpolate sixPoint[2][2] = {{InterpolateSixPoint<1, int16_t>, InterpolateSixPoint<1, float>},
                                                    {InterpolateSixPoint<2, int16_t>, InterpolateSixPoint<2, float>}};
    if (halfLength <= 1) return linear[channels - 1][isFloat];
    // A half length of 2 also gets the six-point function, which reads from two frames before to
    // three frames after the position's frame.
    if (halfLength <= 3) return sixPoint[channels - 1][isFloat];
    return BestRoutines().Sinc[channels - 1][isFloat];
}
