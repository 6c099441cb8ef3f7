/*
 * Computes a raised-cosine window, dividing by size rather than size - 1: size 4 gives 0, 0.5, 1,
 * 0.5.
 */
#include "stretching/RealFFT.h"

#include <cmath>
#include <numbers>

std::vector<float> MakeHann(int size) {
    std::vector<float> window(size);
    for (int i = 0; i < size; ++i) window[i] = float(0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / size));
    return window;
}
