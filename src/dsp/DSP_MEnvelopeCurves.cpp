/*
 * Turns the shape and tension of a point into the coefficients that bend its segment, and
 * evaluates the bend. In the step shapes the size of the tension encodes a number of steps, which
 * can be read and set here. PrepareCurve has to run after a change of shape or tension, as the
 * coefficients are not updated by themselves; SetCurveStepCount does so itself.
 */
#include "dsp/DSP_MEnvelopeCurves.h"

#include <algorithm>

bool TMEnvPoint::HasStraightShape() const {
    switch (Shape) {
        case esSingleCurve:
        case esDoubleCurve:
        case esSingleCurve2:
        case esDoubleCurve2:
        case esHalfSine:
        case esSingleCurve3:
        case esDoubleCurve3:
            return std::abs(Tension) < SmallestTension;
        // For the step shapes tension 0 means the most steps, not a straight line.
        default:
            return false;
    }
}

double SegmentCurve(const TMEnvPoint& point, double x) {
    return VisitCurve(point, [x](auto curve) { return curve(x); });
}

int CurveStepCount(const TMEnvPoint& point) {
    // Relies on the enum order from esStairs to esWave.
    if (point.Shape < esStairs || point.Shape > esWave) return -1;
    // Tension 0 gives 1000 steps, 0.5 gives 16 and 1 gives 0. Stairs get one more unless the
    // tension is negative.
    const double steps = std::pow(1000001.0, 1 - 0.6 * std::abs(point.Tension)) - 1;
    return Round(steps * 0.001) + (point.Shape == esStairs && point.Tension >= 0);
}

void SetCurveStepCount(TMEnvPoint& point, int count) {
    const bool isNegative = point.Tension < 0;
    count -= point.Shape == esStairs && !isNegative;
    // Solves CurveStepCount for the tension: 16 gives about 0.499. For 0 the formula yields 1.67,
    // so it is capped at 1, which still counts as 0 steps.
    const double amount = std::min((1 - std::log(count * 1000.0 + 1) / std::log(1000001.0)) / 0.6, 1.0);
    point.Tension = float(isNegative ? -amount : amount);
    PrepareCurve(point);
}

void PrepareCurve(TMEnvPoint& point) {
    const double tension = point.Tension, amount = std::abs(tension);
    const double direction = tension >= 0 ? 1 : -1;
    point.Sign = int8_t((tension > 0) - (tension < 0));
    point.CoefA = point.CoefB = point.CoefC = 0;
    if (point.HasStraightShape() || point.Shape > esDoubleCurve3) {
        point.Sign = 2;
        return;
    }

    const int steps = CurveStepCount(point);
    switch (point.Shape) {
        case esSingleCurve:
        case esDoubleCurve:
            // 1 / B is taken from the rounded C, so that the curve ends at 1.
            point.CoefC = float(amount * std::log(1000001.0));
            // Tensions near 0 have already left as straight; a CoefC of 0 would divide by zero
            // here.
            point.CoefB = float(1 / std::expm1(double(point.CoefC)));
            point.CoefA = float(direction / point.CoefB);
            break;
        case esStairs:
            point.CoefA = float(steps + 1);
            // This is 1 / steps for tension from 0 up, where steps is at least 1 thanks to the
            // extra stair, and 1 / (steps + 2) below 0.
            point.CoefB = float(1 / (steps + 1 - direction));
            point.CoefC = float(0.5 * direction);
            break;
        case esSmoothStairs:
            point.CoefA = float(steps + 1);
            point.CoefB = 1 / point.CoefA;
            break;
        case esPulse:
            point.CoefA = float(2 * (steps + 1));
            point.CoefC = float(0.5 * direction);
            break;
        case esWave:
            point.CoefA = float(steps + 0.5);
            if (steps == 0 && tension > 0) point.Sign = 2;
            break;
        case esSingleCurve2:
        case esDoubleCurve2:
            point.CoefA = point.Tension;
            break;
        case esHalfSine:
            point.CoefA = float(amount);
            break;
        case esSingleCurve3:
        case esDoubleCurve3: {
            // Runs from just under 1 down to 0.1 at full tension, where CoefB is 0.001.
            const double rest = 1 - std::max(0.9 * amount, 1.0 / 65536);
            point.CoefB = float(rest * rest * rest);
            break;
        }
        default:
            break;
    }
}
