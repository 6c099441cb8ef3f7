/*
 * Creates, copies and prepares breakpoint curves and answers questions about their points. Prepare
 * derives from points and markers what the walks need: the bend of each segment, the weights of
 * the sustain level and the state of the loop. It works in a fixed order, as splines and weights
 * read the deltas and the splines also read PlayLoopEnd. An edit of points or markers leaves these
 * results stale until Prepare runs again.
 */
#include "dsp/DSP_MEnvelope.h"

#include <algorithm>
#include <cmath>

#include "dsp/DSP_MEnvelopeCurves.h"

// Compares what a user can edit. The fields set by Prepare are left out, so a point equals its
// unprepared copy.
bool TMEnvPoint::Equals(const TMEnvPoint& other) const {
    return Delta == other.Delta && Value == other.Value && Tension == other.Tension && Shape == other.Shape &&
           StepMark == other.StepMark && Reserved == other.Reserved;
}

void TCustomMEnvelope::Create() {
    Clear();
    Prepare();
}

void TCustomMEnvelope::Clear() {
    SettingsFlags = 0;
    Enabled = -1;
    ClearMarkers();
    Points.clear();
    AddPoint(0, float(DefaultValue()), 0);
}

std::unique_ptr<TCustomMEnvelope> TCustomMEnvelope::Clone() {
    auto copy = NewInstance();
    copy->Create();
    copy->TimeScale = TimeScale;
    copy->SetOffset(Offset);
    copy->Flags = Flags;
    copy->ClampValues = ClampValues;
    copy->KindId = KindId;
    // Set before Assign, which would stretch the points if the two fixed lengths differed.
    copy->FixedLength = FixedLength;
    copy->UnitsPerSecond = UnitsPerSecond;
    copy->Assign(*this);
    return copy;
}

void TCustomMEnvelope::SetOffset(double value) {
    Offset = value;
    Prepare();
}

// Adds up the deltas, so the cost grows with the index. Index -1 gives 0, which makes the length
// of an empty curve 0.
double TCustomMEnvelope::PointTime(int index) const {
    double time = 0;
    for (int i = 0; i <= index; ++i) time += Points[i].Delta;
    return time;
}

double TCustomMEnvelope::PointValue(int index, double mod) const {
    const TMEnvPoint& point = Points[index];
    double value = point.Value;
    if (mod != 0) {
        value += point.Weight * mod;
        // The limits apply to the stored value, before Offset comes off, and just when there is
        // modulation. Value 0.8, weight 0.5 and mod 0.6 make 1.1, clamped to 1; an offset of 0.5
        // then leaves 0.5.
        if (ClampValues) value = std::clamp(value, MinValue, MaxValue);
    }
    return value - Offset;
}

int TCustomMEnvelope::StepCount(int index) const {
    return CurveStepCount(Points[index]);
}

String TCustomMEnvelope::TensionText(int index) const {
    const String tension = FloatToStrF(std::abs(double(Points[index].Tension)) * 100, 2) + L"%";
    const int steps = StepCount(index) + 1;
    // Shapes without steps report -1, which the added 1 turns into 0.
    if (steps == 0) return tension;
    return IntToStr(steps) + (steps > 1 ? L" steps / " : L" step / ") + tension;
}

int TCustomMEnvelope::LoopEndIndex() const {
    if (LoopStart < 0) return -1;
    const int last = Count() - 1;
    return LoopEnd < 0 ? last : std::min(LoopEnd, last);
}

// ---- Preparation

void TCustomMEnvelope::Prepare() {
    const int last = Count() - 1;
    // Without a loop start this is the sustain point, or -1 if there is no loop end either.
    PlayLoopEnd = LoopStart < 0 ? std::min(LoopEnd, last) : LoopEndIndex();
    EmptyLoop = HasStepPoints = false;
    // Must come first: the times summed up below may not run backwards.
    for (TMEnvPoint& point : Points) point.Delta = std::max(point.Delta, 0.0);

    for (int i = 0; i <= last; ++i) {
        if (i > 0 && Points[i].Shape == esSmooth)
            PrepareSpline(i);
        else
            PrepareCurve(Points[i]);
        if (i <= LoopEnd && Points[i].StepMark) HasStepPoints = true;
    }
    PrepareWeights();

    if (LoopStart >= 0) {
        // A loop that takes no time, because its deltas are 0 or it starts and ends at the same
        // point. Its step marks don't count then.
        EmptyLoop = true;
        for (int i = LoopStart + 1; i <= PlayLoopEnd; ++i) EmptyLoop &= Points[i].Delta <= 0;
        if (EmptyLoop) HasStepPoints = false;
    }
}

// The sustain level doesn't move the end of the attack. Its influence fades out towards it, in again up to the loop,
// and out towards the end of the release.
void TCustomMEnvelope::PrepareWeights() {
    // Example: points at times 0, 1, 2, 3, 4, 6 and 8, AttackEnd 2, LoopStart and LoopEnd 4. The
    // weights are 1, 0.5, 0, 0.5, 1, 0.5 and 0; with efFullRelease the last two are 1.
    const int last = Count() - 1;
    const int attackEnd = std::clamp(AttackEnd, 0, std::max(last, 0));
    const int sustainEnd = LoopEnd < 0 ? last : std::min(LoopEnd, last);
    const int sustainStart = LoopStart < 0 ? sustainEnd : std::min(LoopStart, last);
    // An empty curve has no point 0 to read. The other calls pass -1 then and get 0.
    const double attackTime = last < 0 ? 0 : PointTime(attackEnd);
    const double decay = PointTime(sustainStart) - attackTime, total = TotalLength();
    const double release = total - PointTime(sustainEnd);
    // The lower bound avoids a division by zero when a section has no length.
    const auto share = [](double part, double whole) { return float(part / std::max(whole, 1.0 / 65536)); };

    double time = 0;
    for (int i = 0; i <= last; ++i) {
        TMEnvPoint& point = Points[i];
        time += point.Delta;
        if (i < attackEnd)
            point.Weight = share(attackTime - time, attackTime);
        else if (i == attackEnd)
            point.Weight = 0;
        else if (i <= sustainEnd)
            point.Weight = i <= sustainStart ? share(time - attackTime, decay) : 1;
        else
            point.Weight = Flags & efFullRelease ? 1 : share(total - time, release);
    }
}

// The point Distance away, around the loop for a segment inside one; -1 outside the list.
int TCustomMEnvelope::SplineNeighbour(int index, int distance) const {
    const int length = PlayLoopEnd - LoopStart;
    int neighbour = index + distance;
    // The point at LoopStart ends the segment before the loop, so the loop's own segments begin
    // one later. A single segment isn't wrapped, as it would become its own neighbour.
    if (LoopStart >= 0 && length >= 2 && index > LoopStart && index <= PlayLoopEnd) {
        // With LoopStart 1 and PlayLoopEnd 4, length is 3: the point after 4 is 2, and the one
        // before 2 gives offset -1, which becomes 2 and leads to 4. The correction is needed
        // because % keeps the sign.
        const int offset = (neighbour - LoopStart - 1) % length;
        neighbour = LoopStart + 1 + (offset < 0 ? offset + length : offset);
    }
    return neighbour < Count() ? std::max(neighbour, -1) : -1;
}

// Tangents that depend on how the neighbouring smooth segments rise, and are flat where the direction changes: the
// curve never overshoots.
void TCustomMEnvelope::PrepareSpline(int index) {
    TMEnvPoint& point = Points[index];
    const auto valueOr = [&](int i, double fallback) { return i < 0 ? fallback : double(Points[i].Value); };
    const int previous = SplineNeighbour(index, -1), next = SplineNeighbour(index, 1);
    const double v1 = point.Value, v0 = valueOr(previous, v1), rise = v1 - v0;
    point.Sign = 2;
    point.CoefA = point.CoefB = point.CoefC = 0;
    // An almost level segment stays straight (Sign 2); the slopes below divide by rise.
    if (std::abs(rise) < SmallDelta) return;

    const double length = std::max(point.Delta, SmallDelta);
    double previousRatio = 1, previousValue = v0;
    if (previous >= 0 && Points[previous].Shape == esSmooth) {
        previousRatio = std::max(Points[previous].Delta / length, SmallDelta);
        previousValue = valueOr(SplineNeighbour(index, -2), v0);
    }
    double nextRatio = 1, nextValue = v1;
    if (next >= 0 && Points[next].Shape == esSmooth) {
        nextRatio = std::max(Points[next].Delta / length, SmallDelta);
        nextValue = Points[next].Value;
    }

    // The slope of the next segment in units of this one's. If the next isn't smooth, nextValue is
    // v1, the slope 0 and the end flat. Values 0, 1, 2 at equal lengths give slope 1 and CoefA 6 /
    // 6 = 1; however steep the next segment, CoefA stays below 3.
    const double nextSlope = ((nextValue - v0) / rise - 1) / nextRatio;
    if (nextSlope > 0)
        point.CoefA = float(nextSlope * (3 * nextRatio + 3) / ((2 * nextRatio + 1) * nextSlope + nextRatio + 2));
    // The same for the start of the segment. A previous segment that runs the other way gives a
    // negative slope, and CoefB stays 0.
    const double previousSlope = (v0 - previousValue) / rise / previousRatio;
    if (previousSlope > 0)
        point.CoefB = float(previousSlope * (3 * previousRatio + 3) /
                            (previousRatio + 2 + (2 * previousRatio + 1) * previousSlope));
    point.CoefC = 1 - std::abs(point.Tension);
    point.Sign = int8_t((point.Tension > 0) - (point.Tension < 0));
}
