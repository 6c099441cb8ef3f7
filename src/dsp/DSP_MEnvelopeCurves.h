#pragma once
// The formulas of the segment shapes, for the sources of DSP_MEnvelope.
#include <emmintrin.h>

#include <bit>
#include <cmath>

#include "dsp/DSP_MEnvelope.h"

constexpr double SmallDelta = 1.0 / 16777216;  // times and rises below this count as none
// Shorter segments take no time at all: the limit keeps rates, and what is multiplied with them, finite.
constexpr double ShortestSegment = 1e-30;
constexpr float SmallestTension =
    1e-9f;  // below it the curves are straight lines, and their formulas nothing but noise

// Sums of many times differ in their last digits.
inline bool IsSameLength(double a, double b) {
    return std::abs(a - b) <= 1e-9 * std::abs(b);
}

// Sets the point's sign and coefficients for every shape but esSmooth, which depends on its neighbours.
void PrepareCurve(TMEnvPoint& point);
int CurveStepCount(const TMEnvPoint& point);
void SetCurveStepCount(TMEnvPoint& point, int count);  // by the tension, whose sign stays; prepares the point

namespace MEnvelopeCurves {

inline double RoundEven(double x) {
    return _mm_cvtsd_si32(_mm_set_sd(x));
}

// e^x for 0 <= x < 20 within 1e-13: several times the speed of the library's, whatever state the x87 unit is in.
inline double Exp(double x) {
    const int power = _mm_cvtsd_si32(_mm_set_sd(x * 1.4426950408889634));
    const double r = x - power * 0.6931471805599453;
    const double s = r * r;
    const double even = 1 + s * (1.0 / 2 + s * (1.0 / 24 + s * (1.0 / 720 + s * (1.0 / 40320 + s * (1.0 / 3628800)))));
    const double odd = 1 + s * (1.0 / 6 + s * (1.0 / 120 + s * (1.0 / 5040 + s * (1.0 / 362880))));
    return (even + r * odd) * std::bit_cast<double>(uint64_t(1023 + power) << 52);
}

// The curve F twice at half size, the second time turned around.
template <class Curve>
auto Doubled(Curve f) {
    return [f](double x) { return x < 0.5 ? f(2 * x) * 0.5 : 1 - f(2 * (1 - x)) * 0.5; };
}

}  // namespace MEnvelopeCurves

// Calls Visit with the curve of the point's segment, a function of 0..1: the shape is chosen once, however many values
// are then taken from it.
template <class Visitor>
auto VisitCurve(const TMEnvPoint& point, Visitor visit) {
    using namespace MEnvelopeCurves;
    const double a = point.CoefA, b = point.CoefB, c = point.CoefC;
    if (point.Sign == 2) return visit([](double x) { return x; });

    // Slow starts; a positive tension turns them around.
    const auto bend = [&](auto slow, bool doubled) {
        const auto fast = [slow](double x) { return 1 - slow(1 - x); };
        if (point.Sign > 0) return doubled ? visit(Doubled(fast)) : visit(fast);
        return doubled ? visit(Doubled(slow)) : visit(slow);
    };

    switch (point.Shape) {
        case esSingleCurve:
        case esDoubleCurve:
            return bend([b, c](double x) { return (Exp(c * x) - 1) * b; }, point.Shape == esDoubleCurve);
        case esHold:
            return visit([](double) { return 0.0; });
        case esStairs:
            return visit([a, b, c](double x) { return RoundEven(a * x - c) * b; });
        case esSmoothStairs: {
            const bool negative = point.Sign < 0;
            return visit([a, b, negative](double x) {
                const double e = a * x - 0.5, step = RoundEven(e - 0.5);
                const double v = 2 * (e - step) - 1, rest = 1 - std::abs(v);
                const double f = negative ? std::copysign(1 - rest * rest * rest, v) : v * v * v;
                return (step + f * 0.5 + 1) * b;
            });
        }
        case esPulse:
            return visit([a, c](double x) { return double(int(RoundEven(a * x - c)) & 1); });
        case esWave:
            if (point.Sign < 0)
                return visit([a](double x) { return (std::sin((a * x + 0.75) * 6.283185307179586) + 1) * 0.5; });
            return visit([a](double x) {
                const double w = a * x - 0.5;
                return std::abs(2 * (w - RoundEven(w - 0.5)) - 1);
            });
        case esSingleCurve2:
        case esDoubleCurve2: {
            const double amount = std::abs(a);
            return bend(
                [amount](double x) {
                    const double cube = x * x * x;
                    return x + (cube * cube - x) * amount;
                },
                point.Shape == esDoubleCurve2);
        }
        case esHalfSine: {
            constexpr float halfPi = 1.5707964f;
            if (point.Sign > 0) return visit([a](double x) { return x - (x - std::sin(x * halfPi)) * a; });
            return visit([a](double x) { return x - (x - (1 - std::cos(x * halfPi))) * a; });
        }
        case esSmooth:
            return visit([a, b, c](double x) {
                const double square = x * x, rest = x - 1;
                return x + (square * (3 - 2 * x) + square * rest * a + x * rest * rest * b - x) * c;
            });
        case esSingleCurve3:
        case esDoubleCurve3:
            return bend([b](double x) { return b * x / (1 - x + b * x); }, point.Shape == esDoubleCurve3);
        default:
            return visit([](double x) { return x; });
    }
}
