#pragma once
// Control values that move smoothly instead of jumping: parameters, animations, analysis curves.
//
// A smoother is designed once (TSmootherParams) and then fed one value per step (TSmootherState); one design may serve
// many states. Every time is the number of steps after which 1 % of a jump is left.

// The coefficient of a one-pole low-pass: y = x + (y - x) * coefficient.
double SmoothCoef(double steps);

enum class TSmoothMode {
    Off = -1,      // the output is the input
    OnePole = 0,   // the base of the state is its output
    Weighted = 1,  // three poles in parallel: no overshoot, a soft start
    ThreeStages = 2,
    TwoStages = 3,
    Stages = 4,  // for SetupSmoother only: Factor says how many stages, up to 3, also fractions
};

struct TSmootherParams {
    double C0 = 0, C1 = 0, C2 = 0;  // the poles
    double Weight = 0;              // of the parallel form
    TSmoothMode Mode = TSmoothMode::Off;
};

struct TSmootherState {
    double S0 = 0, S1 = 0, S2 = 0;
    double Base = 0;
};

// Factor is the ratio of neighbouring poles for Weighted (0..1; the closer to 1, the softer the start) and the number
// of stages for Stages. Steps of 0 or less switch smoothing off.
void SetupSmoother(TSmootherParams& params, TSmoothMode mode, double steps, double factor = 0.999);
void ResetSmoother(TSmootherState& state, double value);
double SmoothValue(const TSmootherParams& params, TSmootherState& state, double x);

// Follows a value with different times upwards and downwards. A time of 0 or less follows at once.
struct TAttackRelease {
    double Attack = 0, Release = 0;
    double Value = 0;
};
void SetupAttackRelease(TAttackRelease& follower, double attack, double release);
double SmoothAttackRelease(TAttackRelease& follower, double x);
void SmoothARBlockMono(TAttackRelease& follower, float* buffer, int count);  // in place
