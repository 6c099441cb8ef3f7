#pragma once
// The arithmetic of interpolation: one output frame is a weighted sum of the source frames around its position.
//
// A kernel of half length K weighs the K frames up to the position and the K frames after it. K = 1 is linear, K = 3 a
// six-point polynomial, anything longer a windowed sinc. Everything here is reentrant, never allocates and uses
// no x87 code, so it doesn't depend on that unit's rounding.
#include <array>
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

// The sinc in one instruction set, by channels - 1 and whether the frames are floats.
using TSincInterpolators = std::array<std::array<TInterpolate, 2>, 2>;
TSincInterpolators SincInterpolatorsAVX2();
