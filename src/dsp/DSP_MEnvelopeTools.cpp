// The heavier tools: leaving out points, smoothing, and following a signal's level.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/AllTools.h"
#include "dsp/DSP_MEnvelopeCurves.h"
#include "dsp/DSP_Smoothing.h"

// ---- Decimation

namespace {

// Tells whether one straight line can stand for all points between an anchor and a later point. A point allows lines
// within its tolerance, which is a range of slopes as seen from the anchor; the ranges of the points passed so far
// narrow each other down. They are kept, so that each point is looked at once per anchor.
class TChordTest {
public:
    TChordTest(const TMEnvPoints& points, double tolerance, double spanWeight)
        : Times(points.size()),
          Values(points.size()),
          Slopes(points.size()),
          Tolerance(tolerance),
          SpanWeight(spanWeight) {
        double time = 0;
        for (size_t i = 0; i < points.size(); ++i) {
            Times[i] = time += points[i].Delta;
            Values[i] = points[i].Value;
        }
        SetAnchor(0);
    }

    double Time(int index) const { return Times[index]; }

    void SetAnchor(int index) {
        Anchor = Reached = index;
        Slopes[index] = {-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    }

    // Whether the line from the anchor to the point after Last fits the points up to Last.
    bool Fits(int last) {
        const double length = Times[last + 1] - Times[Anchor];
        if (length <= 0) return true;
        while (Reached < last && !Slopes[Reached].IsEmpty()) Include(Reached + 1);
        const double slope = (Values[last + 1] - Values[Anchor]) / length;
        return Reached >= last && slope > Slopes[last].Low && slope < Slopes[last].High;
    }

private:
    struct TRange {
        double Low, High;
        bool IsEmpty() const { return !(Low < High); }
    };

    void Include(int index) {
        TRange range = Slopes[Reached];
        // With a weight, errors count the more the longer the segments beside the point are.
        double allowed = Tolerance;
        if (SpanWeight > 0) {
            const double span = (Times[index + 1] - Times[index - 1]) * SpanWeight;
            if (span > 1) allowed /= span;
        }
        const double time = Times[index] - Times[Anchor], rise = Values[index] - Values[Anchor];
        if (time > 0) {
            range.Low = std::max(range.Low, (rise - allowed) / time);
            range.High = std::min(range.High, (rise + allowed) / time);
        } else if (std::abs(rise) >= allowed) {
            range.High = range.Low;
        }
        Reached = index;
        Slopes[index] = range;
    }

    std::vector<double> Times;
    std::vector<float> Values;
    std::vector<TRange> Slopes;  // as narrowed down by the points from the anchor to this one
    double Tolerance, SpanWeight;
    int Anchor, Reached;
};

}  // namespace

void TCustomMEnvelope::DecimatePass(double tolerance, double spanWeight, double fromTime, double toTime) {
    const int last = Count() - 1;
    TChordTest test(Points, tolerance, spanWeight);

    // For each point the last one of the stretch of removable points that it begins or lies in.
    const auto removable = [&](int i) {
        const bool straightBefore = Points[i].HasStraightShape() || Points[i].Value == Points[i - 1].Value;
        return test.Time(i) >= fromTime && test.Time(i) <= toTime && !IsPointLocked(i) && straightBefore &&
               Points[i + 1].HasStraightShape();
    };
    std::vector<int> stretchEnd(Points.size(), -1);
    for (int i = last - 1; i > 0; --i)
        if (removable(i)) stretchEnd[i] = std::max(stretchEnd[i + 1], i);

    const int big = std::max(Round(std::sqrt(double(Count()))), 16), small = Round(std::sqrt(double(big)));
    for (int i = 1; i < last;) {
        int removed = 0;
        for (int size : {big, small, 1})
            if (i + size - 1 <= stretchEnd[i] && test.Fits(i + size - 1)) {
                removed = size;
                break;
            }
        if (removed == 0) test.SetAnchor(i++);
        for (; removed > 0; --removed) Points[i++].Shape = esRemoved;
    }
    DropMarkedPoints();
}

void TCustomMEnvelope::Decimate(float tolerance, double fromTime, double toTime) {
    if (Count() < 2) return;
    constexpr double exact = 1.0 / 1048576, spanWeight = 200;
    RemoveRedundantPoints();
    if (fromTime < 0) {
        fromTime = 0;
        toTime = NoFixedLength;
    }
    ReportProgressText(this, L"Decimating envelope points...", 0, 1);
    DecimatePass(exact, 0, fromTime, toTime);
    if (tolerance > exact) {
        ReportProgress(this, 1, 1);
        DecimatePass(tolerance, spanWeight, fromTime, toTime);
    }
    RemoveMarkedPoints();
}

// ---- Smoothing

static void Follow(std::vector<float>& values, double attack, double release) {
    TAttackRelease follower;
    SetupAttackRelease(follower, attack, release);
    follower.Value = values.front();
    SmoothARBlockMono(follower, values.data(), int(values.size()));
}

// The mean of the values around each one, weighted by the impulse; the result is longer by the impulse less one.
static std::vector<float> Convolve(const std::vector<float>& values, std::span<const float> impulse) {
    const std::vector<float> flat(impulse.size(), 1.0f);
    double sum = std::accumulate(impulse.begin(), impulse.end(), 0.0);
    if (sum == 0) {
        impulse = flat;
        sum = double(flat.size());
    }
    std::vector<float> result(values.size() + impulse.size() - 1);
    for (size_t i = 0; i < impulse.size(); ++i) {
        const __m128 gain = _mm_set1_ps(float(impulse[i] / sum));
        float* out = result.data() + i;
        size_t k = 0;
        for (; k + 4 <= values.size(); k += 4)
            _mm_storeu_ps(out + k, _mm_add_ps(_mm_loadu_ps(out + k), _mm_mul_ps(_mm_loadu_ps(&values[k]), gain)));
        for (; k < values.size(); ++k) out[k] += values[k] * _mm_cvtss_f32(gain);
    }
    return result;
}

void TCustomMEnvelope::SmoothEnvelope(bool useImpulse, double attack, double attackShare, double release,
                                      double releaseShare, double shift, std::span<const float> impulse,
                                      float tolerance) {
    if (Count() < 2 || (useImpulse && impulse.empty())) return;
    RemoveRedundantPoints();

    // One value per millisecond.
    const double length = TotalLength();
    const int64_t count = Round64(length / (UnitsPerSecond * 0.001)) + 1;
    if (count <= 1) return;
    const double step = length / double(count - 1);
    std::vector<float> values(count);
    TMEnvPlayState state;
    StartScan(state);
    values[0] = float(state.Value);
    AdvanceScan(state, step, std::span(values).subspan(1));
    for (float& value : values) value += float(Offset);

    // Room for the filters to settle and for the shift.
    if (!impulse.empty()) attack = release = double(impulse.size());
    const int delay = Round(shift);
    int before = std::max(Round(attack), std::abs(delay));
    const int after = std::max(Round(release), std::abs(delay));
    values.insert(values.end(), after, FixedLength == NoFixedLength ? 0 : values.back());
    values.insert(values.begin(), before, values.front());

    if (useImpulse) {
        values = Convolve(values, impulse);
        before += int(impulse.size() / 2);
    } else {
        Follow(values, attack * attackShare, release * releaseShare);
        std::reverse(values.begin(), values.end());
        Follow(values, release * (1 - releaseShare), attack * (1 - attackShare));
        std::reverse(values.begin(), values.end());
    }

    TMEnvPoints old;
    old.reserve(values.size());
    old.swap(Points);
    const int markers[] = {AttackEnd, LoopStart, LoopEnd};
    ClearMarkers();
    for (size_t i = before - delay; i < values.size(); ++i) AddPoint(Points.empty() ? 0 : step, values[i], 0);
    Prepare();
    TrimToLength();

    // Marks and markers stay at their times. SplitAt keeps those right that are set already.
    double time = 0;
    for (int i = 0; i < int(old.size()); ++i) {
        time += old[i].Delta;
        if (old[i].StepMark) {
            const int index = SplitAt(time);
            Points[index].StepMark = old[i].StepMark;
        }
        int* const current[] = {&AttackEnd, &LoopStart, &LoopEnd};
        for (int k = 0; k < 3; ++k)
            if (markers[k] == i) {
                const int index = SplitAt(time);
                *current[k] = index;
            }
    }
    Prepare();
    Decimate(tolerance);
}

// ---- Levels

void TCustomMEnvelope::FromSampleEnvelope(std::span<const float> mono, double sampleRate, double tempo, double attackMs,
                                          double releaseMs, int options) {
    if (mono.empty()) return;
    mono = mono.first(std::min(mono.size(), size_t(MostLevelFrames)));
    Clear();
    ClearPoints();
    ReportProgressText(this, L"Computing envelope...", 0, 0);

    double frameTime = 2 / sampleRate;
    if (tempo > 0) {
        SettingsFlags |= esfTempoTime | esfGlobal;
        frameTime = tempo / (sampleRate * 60);
    }
    const double releaseFrames = releaseMs * sampleRate * 0.001;
    TAttackRelease followers[3];
    for (TAttackRelease& follower : followers)
        SetupAttackRelease(follower, attackMs * sampleRate * 0.001 * InvSqrt3, releaseFrames * InvSqrt3);

    float largest = 0;
    const auto add = [&](double level) {
        for (TAttackRelease& follower : followers) {
            if (Points.empty()) follower.Value = level;
            level = SmoothAttackRelease(follower, level);
        }
        AddPoint(Points.empty() ? 0 : frameTime, float(level), 0);
        largest = std::max(largest, float(level));
    };
    const int tail = tempo <= 0 && FixedLength == NoFixedLength ? Round(releaseFrames) + 1 : 0;
    Points.reserve(mono.size() + tail);
    for (float x : mono) add(options & loBipolar ? (x + 1) * 0.5 : std::abs(x));
    for (int i = 0; i < tail; ++i) add(0);

    if (largest > 0 && (!(options & loKeepBelowFull) || largest > 1))
        for (TMEnvPoint& point : Points) point.Value /= largest;
    Decimate(1.0f / 512);
    if (options & loSmooth)
        for (TMEnvPoint& point : Points) point.Shape = esSmooth;
    FitToLength();
    if (SettingsFlags & esfTempoTime)
        SetLoop(0, Count() - 1);
    else
        SetLoop(-1, -1);
    Prepare();
}
