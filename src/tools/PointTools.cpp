#include "tools/PointTools.h"

#include <algorithm>
#include <cmath>

constexpr double LongestSmoothing = 1000;  // milliseconds

void ScaleLevels(TCustomMEnvelope& curve, const TLevelScaling& s) {
    TTensionCurve bend;
    SetupBend(bend, s.Tension);
    const double largest = std::max(s.Center, 1 - s.Center);
    for (TMEnvPoint& point : curve.Points) {
        double distance = point.Value - s.Center;
        if (bend.Tension != 0)
            distance = std::copysign(bend.Value(float(std::abs(distance) / largest)) * largest, distance);
        point.Value = float(std::clamp(s.Center + s.Offset + distance * s.Factor, 0.0, 1.0));
    }
    curve.Prepare();
}

float DecimationTolerance(double amount) {
    return float((std::pow(10001, amount * 1.25) - 1) / 80000);
}

void SmoothCurve(TCustomMEnvelope& curve, const TSmoothing& s) {
    curve.SmoothEnvelope(false, s.Attack * s.Attack * LongestSmoothing, s.AttackSlope,
                         s.Release * s.Release * LongestSmoothing, s.ReleaseSlope, s.Offset, {},
                         DecimationTolerance(s.Decimation));
}

void FilterCurve(TCustomMEnvelope& curve, const TMMap& impulse, const TCurveFilter& f) {
    const double span = std::max(f.Width * f.Width * LongestSmoothing, 3.0);
    const int length = int(std::ceil(span)) | 1;  // odd, so that there is a middle
    std::vector<float> values(size_t(length), 0.0f);
    impulse.RenderScaled(values.data(), length, (length - span + 1) / 2, span);
    curve.SmoothEnvelope(true, 0, 0, 0, 0, f.Offset * length / 2, values, DecimationTolerance(f.Decimation));
}
