// Editing points, markers and whole curves.
#include <algorithm>
#include <cmath>

#include "dsp/DSP_MEnvelopeCurves.h"

// ---- Points

bool TCustomMEnvelope::IsPointLocked(int index) const {
    return Points[index].StepMark || index == AttackEnd || index == LoopStart || index == LoopEnd;
}

void TCustomMEnvelope::AddPoint(double delta, float value, float tension) {
    TMEnvPoint point;
    point.Delta = delta;
    point.Value = value;
    point.Tension = tension;
    Points.push_back(point);
}

void TCustomMEnvelope::AddPointAtTime(double time, float value, float tension) {
    AddPoint(std::max(time - TotalLength(), 0.0), value, tension);
}

// A curve that has points is searched from the second one on, so nothing lands in front of the
// first; among points at the same time the new one comes last.
int TCustomMEnvelope::InsertPoint(double time, float value, float tension, bool prepare) {
    time = std::clamp(time, 0.0, FixedLength);
    int index = 0;
    double previousTime = 0;
    if (!Points.empty()) {
        previousTime = Points[0].Delta;
        for (index = 1; index < Count() && previousTime + Points[index].Delta <= time; ++index)
            previousTime += Points[index].Delta;
    }

    TMEnvPoint point;
    point.Delta = std::max(time - previousTime, 0.0);
    point.Value = value;
    point.Tension = tension;
    // The following point gives up what the new one takes, and all later points stay in time: with
    // deltas 0 and 4, time 1 leaves 1 and 3.
    if (index < Count()) Points[index].Delta = std::max(Points[index].Delta - point.Delta, 0.0);
    Points.insert(Points.begin() + index, point);
    ShiftMarkers(index, 1);
    if (prepare) Prepare();
    return index;
}

int TCustomMEnvelope::FindPointAtTime(double time) const {
    double pointTime = 0;
    for (int i = 0; i < Count(); ++i) {
        pointTime += Points[i].Delta;
        if (std::abs(pointTime - time) < SmallDelta) return i;
    }
    return -1;
}

int TCustomMEnvelope::SplitAt(double time) {
    time = std::clamp(time, 0.0, FixedLength);
    const int index = FindPointAtTime(time);
    // ValueAt has Offset taken off, while points store their value with it, so it is added back.
    return index >= 0 ? index : InsertPoint(time, float(ValueAt(time) + Offset), 0);
}

// Does in one pass what SplitAt does for a single time. The scan reads the old points, untouched
// until the end, while the new list grows beside them. The times must ascend, since neither can go
// back.
void TCustomMEnvelope::SplitAtAll(std::span<const double> times) {
    TMEnvPoints split;
    split.reserve(Points.size() + times.size());
    const int oldMarkers[] = {AttackEnd, LoopStart, LoopEnd};
    int markers[] = {-1, -1, -1};
    TMEnvPlayState scan;
    StartScan(scan);
    double written = 0, scanned = 0, pointTime = 0;
    size_t next = 0;
    const auto add = [&](TMEnvPoint point, double time) {
        // Deltas are worked out anew from absolute times, so a point behind an inserted one gets
        // just the remainder.
        point.Delta = time - written;
        written = time;
        split.push_back(point);
    };
    const auto splitUpTo = [&](double end) {
        for (; next < times.size() && times[next] < end; ++next) {
            const double time = std::clamp(times[next], 0.0, FixedLength);
            if (!split.empty() && time - written < SmallDelta) continue;
            AdvanceScan(scan, time - scanned);
            scanned = time;
            TMEnvPoint point;
            point.Value = float(scan.Value + Offset);
            add(point, time);
        }
    };
    for (int i = 0; i < Count(); ++i) {
        pointTime += Points[i].Delta;
        // A time within SmallDelta of this point is left for the next call, which finds the point
        // written and skips the time.
        splitUpTo(pointTime - SmallDelta);
        for (int marker = 0; marker < 3; ++marker)
            if (oldMarkers[marker] == i) markers[marker] = int(split.size());
        add(Points[i], pointTime);
    }
    splitUpTo(std::numeric_limits<double>::infinity());
    Points = std::move(split);
    AttackEnd = markers[0];
    LoopStart = markers[1];
    LoopEnd = markers[2];
    Prepare();
}

// Without keepFollowing the next point balances the change and later ones stay in time; with it
// they keep their deltas and move along.
void TCustomMEnvelope::SetPoint(int index, double delta, float value, bool keepFollowing) {
    const int last = Count() - 1;
    TMEnvPoint& point = Points[index];
    if (CanMovePoint(index)) {
        delta = std::max(delta, 0.0);
        // The point that gives or takes the time, if any: the next one, or the end of a curve whose end stays.
        const int absorber = !keepFollowing ? index + 1 : CanMovePoint(last) ? last + 1 : last;
        if (absorber <= last) {
            // The sum of the two deltas stays the same: of 3 and 2, a wish for 6 gets 5 and leaves
            // 0.
            const double available = point.Delta + Points[absorber].Delta;
            delta = std::min(delta, available);
            Points[absorber].Delta = available - delta;
        }
        point.Delta = delta;
    }
    point.Value = value;
    // At the loop's end playback jumps to the segment behind LoopStart without reading the start
    // point again, so both points have to share one value.
    const int loopEnd = LoopEndIndex();
    if (loopEnd >= 0 && (index == loopEnd || index == LoopStart))
        Points[loopEnd].Value = Points[LoopStart].Value = value;
    Prepare();
}

void TCustomMEnvelope::DeletePoint(int index) {
    if (!CanDeletePoint(index)) return;
    if (index + 1 < Count()) Points[index + 1].Delta += Points[index].Delta;
    Points.erase(Points.begin() + index);
    ShiftMarkers(index, -1);
    Prepare();
}

// Leaves out points of flat stretches, but those at the ends of a stretch and around locked ones.
void TCustomMEnvelope::MarkRedundantPoints() {
    // Marks only, by a shape, so that indices and markers hold until DropMarkedPoints runs. The
    // first and the last point are never marked.
    for (int i = 1; i < Count() - 1; ++i) {
        TMEnvPoint& point = Points[i];
        const TMEnvPoint& next = Points[i + 1];
        if (IsPointLocked(i - 1) || IsPointLocked(i) || IsPointLocked(i + 1)) continue;
        if (point.Value != Points[i - 1].Value) continue;
        // Of 0.5, 0.5, 0.5 the middle one is dropped. Of 0.5, 0.5, 0.8 it goes only if both
        // segments hold, as a single held segment then gives the same curve.
        if (next.Value == point.Value || (point.Shape == esHold && next.Shape == esHold)) point.Shape = esRemoved;
    }
}

void TCustomMEnvelope::RemoveRedundantPoints() {
    MarkRedundantPoints();
    RemoveMarkedPoints();
}

void TCustomMEnvelope::RemoveMarkedPoints() {
    DropMarkedPoints();
    // With a change of 0 no marker moves; the call just lets a loop without an end of its own take
    // the new last point.
    ShiftMarkers(Count() - 1, 0);
    Prepare();
}

void TCustomMEnvelope::DropMarkedPoints() {
    const int attackEnd = AttackEnd, loopStart = LoopStart, loopEnd = LoopEnd;
    // Cleared first, so that a marker on a dropped point stays at -1.
    ClearMarkers();
    int kept = 0;
    double skipped = 0;
    for (int i = 0; i < Count(); ++i) {
        if (Points[i].Shape == esRemoved) {
            skipped += Points[i].Delta;
            continue;
        }
        if (i == attackEnd) AttackEnd = kept;
        if (i == loopStart) LoopStart = kept;
        if (i == loopEnd) LoopEnd = kept;
        Points[kept] = Points[i];
        // Deltas 1, 2 and 3 with the second dropped become 1 and 5. Time skipped behind the last
        // kept point is lost.
        Points[kept].Delta += skipped;
        skipped = 0;
        ++kept;
    }
    Points.resize(kept);
}

// ---- Markers

void TCustomMEnvelope::ShiftMarkers(int index, int change) {
    if (change != 0)
        for (int* marker : {&AttackEnd, &LoopStart, &LoopEnd}) {
            // Deleting point 2 clears a marker at 2 and moves one at 5 to 4; inserting there moves
            // 2 to 3.
            if (change < 0 && *marker == index)
                *marker = -1;
            else if (*marker >= index)
                *marker += change;
        }
    // A loop that runs to the last point follows a new last point.
    if (LoopStart >= 0 && LoopEnd < 0 && index >= Count() - 1) SetLoop(LoopStart, -1);
}

void TCustomMEnvelope::SetLoop(int start, int finish) {
    if (!(Flags & efLoops)) return;
    LoopEnd = finish;
    LoopStart = finish >= 0 && start >= finish ? -1 : start;
    const int end = LoopEndIndex();
    // Giving the end point its own values again makes SetPoint copy its value to the loop's start,
    // and prepare.
    if (end >= 0)
        SetPoint(end, Points[end].Delta, Points[end].Value, false);
    else
        Prepare();
}

void TCustomMEnvelope::LoopWhole() {
    if (!(Flags & efLoops) || Points.empty() || (LoopStart == 0 && LoopEndIndex() == Count() - 1)) return;
    const float first = Points.front().Value;
    if (Points.back().Value != first) {
        // SetLoop would write the last value over the first; an extra point at no distance, with
        // the first value, keeps the curve as it is.
        AddPoint(0, first, 0);
        Points.back().Shape = esHold;
    }
    SetLoop(0, Count() - 1);
}

// ---- The whole curve

void TCustomMEnvelope::ScaleTimes(double factor) {
    if (factor == 1) return;
    for (TMEnvPoint& point : Points) point.Delta *= factor;
}

void TCustomMEnvelope::DeltasToTimes() {
    double time = 0;
    // Deltas 1, 2, 3 become times 1, 3, 6. Until TimesToDeltas has run, nothing may read Delta as
    // a distance.
    for (TMEnvPoint& point : Points) point.Delta = time += point.Delta;
}

double TCustomMEnvelope::TimesToDeltas() {
    double previous = 0;
    for (TMEnvPoint& point : Points) {
        const double time = point.Delta;
        point.Delta = time - previous;
        previous = time;
    }
    return previous;
}

void TCustomMEnvelope::TrimToLength() {
    if (FixedLength == NoFixedLength) return;
    // SplitAt finds or makes the point at the limit, so a shorter curve is lengthened here just as
    // a longer one is cut.
    Points.resize(SplitAt(FixedLength) + 1);
    for (int* marker : {&AttackEnd, &LoopStart, &LoopEnd})
        if (*marker >= Count()) *marker = -1;
    RemoveRedundantPoints();
}

void TCustomMEnvelope::FitToLength() {
    if (FixedLength != NoFixedLength) {
        if (Points.empty()) AddPoint(0, float(DefaultValue()), 0);
        if (Points[0].Delta > 0) {
            TMEnvPoint start;
            start.Value = Points[0].Value;
            Points.insert(Points.begin(), start);
            ShiftMarkers(0, 1);
        }
        const double length = TotalLength();
        // Points that all lie at time 0 cannot be stretched; an added end point supplies the
        // length.
        if (length <= ShortestSegment)
            AddPoint(FixedLength, Points.back().Value, 0);
        else if (!IsSameLength(length, FixedLength))
            ScaleTimes(FixedLength / length);
    }
    Prepare();
}

void TCustomMEnvelope::InvertValues() {
    for (TMEnvPoint& point : Points) point.Value = 1 - point.Value;
    Prepare();
}

void TCustomMEnvelope::NormalizeValues(float lo, float hi) {
    float smallest = 100, largest = -100;
    for (const TMEnvPoint& point : Points) {
        smallest = std::min(smallest, point.Value);
        largest = std::max(largest, point.Value);
    }
    // A flat curve has no range to divide by and keeps its values. From 0.2..0.6 to 0..1, 0.3
    // becomes 0.25.
    if (smallest != largest)
        for (TMEnvPoint& point : Points) point.Value = lo + (point.Value - smallest) * (hi - lo) / (largest - smallest);
    Prepare();
}

void TCustomMEnvelope::SoftenSteps() {
    constexpr double shortest = 0.04;
    for (int i = 1; i < Count(); ++i) {
        TMEnvPoint &previous = Points[i - 1], &point = Points[i];
        const bool ramp = point.Shape <= esDoubleCurve || (point.Shape >= esSingleCurve2 && point.Shape != esSmooth);
        // The ramp grows backwards, so its start has to be free to move and must not be a loop
        // marker, whose time sets the length of a pass.
        if (point.Delta >= shortest || !ramp || !CanMovePoint(i - 1) || i - 1 == LoopStart || i - 1 == LoopEnd)
            continue;
        // The bigger the step, the nearer to the shortest length: a jump of 0.5 with delta 0 gets
        // 0.02, if the previous segment has that much.
        const double longer =
            std::min((shortest - point.Delta) * std::abs(point.Value - previous.Value), previous.Delta);
        point.Delta += longer;
        previous.Delta -= longer;
    }
    Prepare();
}
