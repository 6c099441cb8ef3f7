#include "tools/EQMap.h"

#include <algorithm>
#include <cmath>

constexpr double LowestNote = 12;  // C1: below it the axis is even

TMEQMap::TMEQMap() {
    KindId = ekEQMap;
    Flags = 0;
    FixedLength = NoFixedLength;
}

std::unique_ptr<TCustomMEnvelope> TMEQMap::NewInstance() const {
    auto map = std::make_unique<TMEQMap>();
    map->SampleRate = SampleRate;
    map->Mapping = Mapping;
    return map;
}

// The points' Deltas are times since the one before.
template <class Convert>
void TMEQMap::ConvertTimes(TMEnvPoints& points, Convert&& convert) {
    double time = 0, before = 0;
    for (TMEnvPoint& point : points) {
        time += point.Delta;
        const double converted = std::max(before, convert(time));
        point.Delta = converted - before;
        before = converted;
    }
}

void TMEQMap::ToFrequencies() {
    if (SampleRate <= 0 || FixedLength == NoFixedLength) return;
    ConvertTimes(Points, [this](double position) { return FrequencyAt(position); });
    FixedLength = NoFixedLength;
    Prepare();
}

void TMEQMap::ToPositions(bool trim) {
    if (SampleRate <= 0 || FixedLength != NoFixedLength) return;
    ConvertTimes(Points, [this](double frequency) { return PositionOf(frequency); });
    FixedLength = 1;
    if (trim)
        Trim();
    else
        Prepare();
}

// The curve begins and ends with the axis.
void TMEQMap::Trim() {
    constexpr double rounding = 1e-9;
    const double length = TotalLength();
    if (length > 1 + rounding) {
        Points.resize(size_t(SplitAt(1)) + 1);
    } else if (length < 1 - rounding) {
        AddPoint(1 - length, Points.back().Value, 0);
    }
    FitToLength();
}

void TMEQMap::ShowOnAxis(double sampleRate, double bend) {
    ToFrequencies();
    SampleRate = sampleRate;
    if (sampleRate > 0) Mapping.Setup(NoteToFreq(LowestNote), sampleRate / 2, bend);
    ToPositions(true);
}

void TMEQMap::Detach() {
    ToFrequencies();
    SampleRate = 0;
}

// ---- Copies and files

void TMEQMap::Assign(const TCustomMEnvelope& source) {
    const auto* const other = dynamic_cast<const TMEQMap*>(&source);
    if (!other || other == this) return;
    const double length = FixedLength;
    FixedLength = other->FixedLength;  // no stretching
    TMMap::Assign(source);
    const auto isSame = [](const TValueMapping& a, const TValueMapping& b) {
        return a.Max == b.Max && a.ToValue(0.5) == b.ToValue(0.5);
    };
    if (FixedLength == length && (length == NoFixedLength || isSame(Mapping, other->Mapping))) return;
    if (FixedLength != NoFixedLength)
        ConvertTimes(Points, [other](double position) { return other->FrequencyAt(position); });
    FixedLength = NoFixedLength;
    if (length != NoFixedLength) ToPositions(true);
    Prepare();
}

void TMEQMap::PointsToWrite(TMEnvPoints& points) const {
    if (SampleRate > 0 && FixedLength != NoFixedLength)
        ConvertTimes(points, [this](double position) { return FrequencyAt(position); });
}

void TMEQMap::PointsRead() {
    if (FixedLength != NoFixedLength) {
        FixedLength = NoFixedLength;
        ToPositions(true);
    }
    Prepare();
}
