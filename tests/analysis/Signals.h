#pragma once
// Synthetic material for the tests of the detectors and stretchers.
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <vector>

#include "sample/WAV.h"

constexpr double Rate = 44100;

// Adds Value(t) to the left channel from a moment on, t in seconds since then.
inline void AddSound(TWAVSample& sample, double start, double seconds, const std::function<double(double)>& value) {
    const int first = int(std::lrint(start * Rate));
    for (int i = 0; i < seconds * Rate && first + i < sample.Length; ++i)
        *sample.FloatPtr(first + i) += float(value(i / Rate));
}

inline double Sine(double frequency, double t) {
    return std::sin(2 * std::numbers::pi * frequency * t);
}

// ---- Drums
constexpr double Groove[] = {0, 0.010, -0.002, 0.012, 0.004, 0.008, 0.002, 0.011};  // how late a person plays each beat
inline void AddKick(TWAVSample& sample, double start) {
    AddSound(sample, start, 0.45, [](double t) {
        return 0.9 * std::exp(-14 * t) * std::sin(2 * std::numbers::pi * (55 * t + 2 * (1 - std::exp(-50 * t))));
    });
}
inline void AddSnare(TWAVSample& sample, double start) {
    std::mt19937 random(1);
    AddSound(sample, start, 0.2, [&](double t) {
        return std::exp(-22 * t) *
               (0.5 * Sine(200, t) + 0.3 * Sine(330, t) + std::uniform_real_distribution(-0.1, 0.1)(random));
    });
}
inline void AddHat(TWAVSample& sample, double start) {
    std::mt19937 random(2);
    double last = 0;
    AddSound(sample, start, 0.05, [&](double t) {
        const double noise = std::uniform_real_distribution(-0.3, 0.3)(random);
        return std::exp(-80 * t) * (noise - std::exchange(last, noise));
    });
}
inline void AddClicks(TWAVSample& sample, double bpm) {
    for (double t = 0.1; t < sample.Length / Rate - 0.05; t += 60 / bpm)
        AddSound(sample, t, 0.02, [](double s) { return 0.7 * std::exp(-300 * s) * Sine(2000, s + 0.0001); });
}
