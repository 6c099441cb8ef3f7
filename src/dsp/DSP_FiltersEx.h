#pragma once
// Second-order filters in double precision.

enum class TBiquadType { LowPass = 1, BandPass, Notch, HighPass, AllPass, LowShelf, Peaking, HighShelf };

// The caller zeroes it before the first block and keeps it between blocks; it may redesign the filter meanwhile.
struct TBiquadState {
    double X1 = 0, X2 = 0;  // the last two inputs, newest first
    double Y1 = 0, Y2 = 0;  // the last two outputs
};

struct TBiquad {
    TBiquadType Type = TBiquadType::LowPass;
    double B0 = 1, B1 = 0, B2 = 0, A1 = 0, A2 = 0;  // a0 is divided out

    // The design of the published Audio EQ Cookbook. A = 10^(gain in dB / 40), Alpha its bandwidth term,
    // TwoSqrtA = 2 * sqrt(A) and CosW0 = cos(2 pi * frequency / rate).
    void Setup(double a, double alpha, double twoSqrtA, double cosW0);
    void Process(TBiquadState& state, const float* src, float* dst, int count) const;  // mono
};
