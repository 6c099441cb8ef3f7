#pragma once
// Analysis and smoothing windows.

enum class TWindowKind {
    BlackmanHarris,
    BlackmanNuttall,
    Hann,
    Hamming,
    Triangle,
    Gaussian,  // Param: standard deviation as a part of half the window
    Kaiser,    // Param: beta
    Tukey,     // Param: the flat part, 0..1
    FlatTop,
    Blackman,  // Param: alpha
};

// Fills the buffer with a window of Count >= 2 points and returns its sum. An unknown kind leaves the buffer alone.
double MakeWindow(float* buffer, int count, TWindowKind kind, double param = 0);
