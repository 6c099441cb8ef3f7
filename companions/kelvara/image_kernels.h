/*
 * Weighs a source pixel by its distance, to either side alike: Cubic falls to 0 at 2 pixels,
 * Lanczos at 3.
 */
#pragma once
// Interpolation kernels, over distances in source pixels.
#include <cmath>
#include <numbers>

inline double Cubic(double x) {
    x = std::fabs(x);
    return x < 1 ? (1.5 * x - 2.5) * x * x + 1 : x < 2 ? ((-0.5 * x + 2.5) * x - 4) * x + 2 : 0;
}
inline double Lanczos(double x) {
    x = std::fabs(x) * std::numbers::pi;
    return x < 1e-9 ? 1 : x < 3 * std::numbers::pi ? 3 * std::sin(x) * std::sin(x / 3) / (x * x) : 0;
}
