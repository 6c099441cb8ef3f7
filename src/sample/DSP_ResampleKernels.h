#pragma once
// The arithmetic of interpolation: one output frame is a weighted sum of the source frames around its position.
//
// A kernel of half length K weighs the K frames up to the position and the K frames after it. K = 1 is linear, K = 3 a
// six-point polynomial, anything longer a windowed sinc. Everything here is reentrant, never allocates and uses
// no x87 code, so it doesn't depend on that unit's rounding.
#include <cstdint>

constexpr int MaxKernelLength = 512;

struct TResampleKernel {
    int HalfLength = 0;
    float Cutoff = 1;  // as a part of the source's Nyquist frequency
    int Channels = 1;
};

// Writes Count frames as floats. Each position is a frame index with its fraction, counted from Frames, and at least
// K - 1; the frames up to K + 1 past the last position are readable.
using TInterpolate = void (*)(const TResampleKernel& kernel, const void* frames, const double* positions, int count,
                              float* dest);
TInterpolate GetInterpolator(int halfLength, int channels, bool isFloat);

// A short kernel for signals that fill only half of their band. Each weight is a parabola of the fraction within each
// of 64 steps, which is as precise as the numbers are.
struct TShortKernel {
    static constexpr int HalfLength = 12;
    static constexpr int Length = 2 * HalfLength;
    static constexpr int Steps = 64;
    float Weights[Steps + 1][3][Length];  // constant, linear and quadratic terms; a fraction may round up to 1
};
// Reads one block of values for each channel. Positions count from its start and step on by Step; Dest is interleaved.
using TInterpolateShort = void (*)(const TShortKernel& kernel, const float* const* values, int channels,
                                   double position, double step, int count, float* dest);
TInterpolateShort GetShortInterpolator();

// The longer kernels in one instruction set.
struct TSincRoutines {
    TInterpolate Sinc[2][2];  // by channels - 1 and whether the frames are floats
    TInterpolateShort Short;
};
TSincRoutines SincRoutinesAVX2();
