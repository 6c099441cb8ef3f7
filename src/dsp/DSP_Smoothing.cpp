#include "dsp/DSP_Smoothing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/SoundProcs.h"

double SmoothCoef(double steps) {
    static constexpr double LnOnePercent = -4.605170185988091368;
    return std::exp(LnOnePercent / steps);
}

static double CoefOrNone(double steps) {
    return steps > 0 ? SmoothCoef(steps) : 0;
}

// Three one-poles c, c * factor and c * factor^2, weighted so that their impulse response is the second difference of
// an exponential in its decay rate. With the logarithms a, b, c of the poles in equal distances d the weights become
// 1 : -2 : 1 times -abc / 2d^2, which stays exact for factors near 1 where the poles nearly coincide.
static void SetupWeighted(TSmootherParams& params, double steps, double factor) {
    params.C0 = 1 - 4.8 / std::max(steps, 10.0);
    if (!(factor > 0)) {
        params.Mode = TSmoothMode::OnePole;
        return;
    }
    factor = std::min(factor, 0.999999);
    params.C1 = params.C0 * factor;
    params.C2 = params.C1 * factor;
    const double distance = std::log(factor), first = std::log(params.C0);
    params.Weight = -first * (first + distance) * (first + 2 * distance) / (2 * distance * distance);
}

// Each stage is as much shorter as it takes for all of them together to need Steps; the last one may be a fraction.
static void SetupStages(TSmootherParams& params, double steps, double stages) {
    params.Mode = TSmoothMode::ThreeStages;
    const int count = int(std::ceil(std::clamp(stages, 0.0, 1e6)));
    const double each = count > 0 ? steps / std::sqrt(stages) : 0;
    double* poles[] = {&params.C0, &params.C1, &params.C2};
    for (int i = 0; i < 3; i++)
        *poles[i] = i >= count ? 0 : CoefOrNone(i == count - 1 ? each * (1 - (count - stages)) : each);
}

void SetupSmoother(TSmootherParams& params, TSmoothMode mode, double steps, double factor) {
    params = {};
    if (!(steps > 0)) return;
    params.Mode = mode;
    switch (mode) {
        case TSmoothMode::Off:
            break;
        case TSmoothMode::OnePole:
            params.C0 = SmoothCoef(std::max(steps, 1.0));
            break;
        case TSmoothMode::Weighted:
            SetupWeighted(params, steps, factor);
            break;
        case TSmoothMode::ThreeStages:
            params.C0 = params.C1 = params.C2 = SmoothCoef(std::max(steps * std::numbers::inv_sqrt3, 1.0));
            break;
        case TSmoothMode::TwoStages:
            params.C0 = params.C1 = SmoothCoef(std::max(steps / std::numbers::sqrt2, 1.0));
            break;
        case TSmoothMode::Stages:
            SetupStages(params, steps, factor);
            break;
    }
}

void ResetSmoother(TSmootherState& state, double value) {
    state = {0, 0, 0, value};
}

double SmoothValue(const TSmootherParams& params, TSmootherState& state, double x) {
    const double distance = x - state.Base;
    switch (params.Mode) {
        case TSmoothMode::OnePole:
            return state.Base = x - distance * params.C0;
        case TSmoothMode::Weighted:
            state.S0 = params.C0 * state.S0 + distance;
            state.S1 = params.C1 * state.S1 + distance;
            state.S2 = params.C2 * state.S2 + distance;
            return state.Base + params.Weight * (state.S0 - 2 * state.S1 + state.S2);
        case TSmoothMode::TwoStages:
        case TSmoothMode::ThreeStages:
            state.S0 = distance + params.C0 * (state.S0 - distance);
            state.S1 = state.S0 + params.C1 * (state.S1 - state.S0);
            if (params.Mode == TSmoothMode::TwoStages) return state.Base + state.S1;
            state.S2 = state.S1 + params.C2 * (state.S2 - state.S1);
            return state.Base + state.S2;
        default:
            return x;
    }
}

void SetupAttackRelease(TAttackRelease& follower, double attack, double release) {
    follower.Attack = attack > 0 ? SmoothCoef(std::max(attack, 1.0)) : 0;
    follower.Release = release > 0 ? SmoothCoef(std::max(release, 1.0)) : 0;
}

double SmoothAttackRelease(TAttackRelease& follower, double x) {
    const double pole = x > follower.Value ? follower.Attack : follower.Release;
    return follower.Value = x + (follower.Value - x) * pole;
}

void SmoothARBlockMono(TAttackRelease& follower, float* buffer, int count) {
    for (int i = 0; i < count; i++) buffer[i] = float(SmoothAttackRelease(follower, buffer[i]));
    if (std::fabs(follower.Value) < DenormalThreshold) follower.Value = 0;
}
