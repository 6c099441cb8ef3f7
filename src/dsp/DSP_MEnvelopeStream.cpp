// The stream record, little-endian: kind, version, point count, points, settings, and what the class adds. It has no
// length of its own, so reading takes exactly the bytes that were written.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/WinTools.h"
#include "dsp/DSP_MEnvelopeCurves.h"

// 0 and 1 hold single times and values (but double times in volume maps); 0 has no shapes.
constexpr int CurrentVersion = 3;

struct TCustomMEnvelope::TRecord {
    TMEnvPoints Points;
    uint8_t SettingsFlags;
    int Enabled, AttackEnd, LoopStart, LoopEnd;
};

namespace {

// Takes values off the front of a block of bytes that is known to hold them.
struct TReader {
    const uint8_t* Next;

    template <class T>
    T Take() {
        T value;
        std::memcpy(&value, Next, sizeof value);
        Next += sizeof value;
        return value;
    }
};

// Reads as a default what no curve can hold, so that nothing odd gets into the audio.
class TPointFormat {
public:
    TPointFormat(int version, const TCustomMEnvelope& envelope)
        : DoubleTime(version >= 2 || envelope.KindId == ekVolumeMap),
          DoubleValue(version >= 2),
          HasShape(version >= 1),
          DefaultValue(float(envelope.DefaultValue())),
          MinValue(float(envelope.MinValue)),
          MaxValue(float(envelope.MaxValue)) {}

    size_t Size() const { return (DoubleTime ? 8 : 4) + (DoubleValue ? 8 : 4) + 4 + (HasShape ? 4 : 0); }

    TMEnvPoint Take(TReader& reader) const {
        TMEnvPoint point;
        const double delta = DoubleTime ? reader.Take<double>() : reader.Take<float>();
        point.Delta = std::isfinite(delta) ? std::clamp(delta, 0.0, TCustomMEnvelope::NoFixedLength) : 0;
        point.Value = DoubleValue ? float(reader.Take<double>()) : reader.Take<float>();
        point.Value = std::isfinite(point.Value) ? std::clamp(point.Value, MinValue, MaxValue) : DefaultValue;
        const float tension = reader.Take<float>();
        point.Tension = std::isfinite(tension) ? std::clamp(tension, -1.0f, 1.0f) : 0;
        if (HasShape) {
            point.Shape = reader.Take<uint8_t>();
            point.StepMark = reader.Take<uint8_t>();
            point.Reserved = reader.Take<uint8_t>();
            reader.Take<int8_t>();  // the sign follows from the tension
            if (point.Shape > esDoubleCurve3) {
                point.Shape = esSingleCurve;
                point.Tension = 0;
            }
        }
        return point;
    }

private:
    bool DoubleTime, DoubleValue, HasShape;
    float DefaultValue, MinValue, MaxValue;
};

// Memory grows only with bytes that are really there, whatever the count says.
TMEnvPoints ReadPoints(TStream& stream, const TPointFormat& format, int count) {
    constexpr int pointsAtATime = 4096;
    TMEnvPoints points;
    std::vector<uint8_t> bytes;
    while (count > 0) {
        const int part = std::min(count, pointsAtATime);
        bytes.resize(part * format.Size());
        stream.ReadBuffer(bytes.data(), bytes.size());
        TReader reader{bytes.data()};
        for (int i = 0; i < part; ++i) points.push_back(format.Take(reader));
        count -= part;
    }
    return points;
}

}  // namespace

int TCustomMEnvelope::ExtraSize(int) const {
    return 0;
}
void TCustomMEnvelope::WriteExtra(TStream&) const {}
void TCustomMEnvelope::TakeExtra(std::span<const uint8_t>) {}

namespace {

// Appends what a bent segment is up to a fraction of it: straight pieces, behind the whole steps of one that has steps.
// A jump becomes a piece of next to no length.
class TSegmentTracer {
public:
    TSegmentTracer(TMEnvPoints& points, const TMEnvPoint& segment)
        : Points(points), Segment(segment), StartValue(points.back().Value) {}

    void TraceTo(double to) {
        TakeWholeSteps(to);
        if (Pen >= to) return;
        // Waves and stairs are looked at often enough to miss none of their steps.
        const double from = Pen;
        const int parts = int((to - from) * 4 * (std::max(CurveStepCount(Segment), 0) + 1)) + 1;
        for (int i = 1; i <= parts; ++i) Trace(from + (to - from) * i / parts);
    }

private:
    double At(double x) const { return SegmentCurve(Segment, x); }
    float Level(double rise) const { return float(StartValue + rise * (Segment.Value - StartValue)); }

    // They are a segment of the same shape with fewer steps. Pieces would be too many: a thousand waves need 100000.
    void TakeWholeSteps(double to) {
        TMEnvPoint part = Segment;
        int count = int(to * CurveStepCount(Segment)) + 1;
        do {
            if (--count < 1) return;
            SetCurveStepCount(part, count);
        } while (part.CoefA > to * Segment.CoefA);
        Pen = part.CoefA / Segment.CoefA;
        part.Delta = Pen * Segment.Delta;
        part.Value = Level(part.CoefB > 0 ? Segment.CoefB / part.CoefB : 1);  // stairs rise with each step
        Points.push_back(part);
        TMEnvPoint jump;
        jump.Value = Level(At(Pen));
        if (jump.Value != part.Value) Points.push_back(jump);
    }

    void Trace(double to) {
        constexpr double shortest = 1.0 / (1 << 24), tolerance = 1.0 / 4096;
        const double from = Pen, first = At(from), rise = At(to) - first;
        const auto isNear = [&](double part) {
            return std::abs(At(from + (to - from) * part) - first - rise * part) < tolerance;
        };
        if (to - from > shortest && !(isNear(0.25) && isNear(0.5) && isNear(0.75))) {
            Trace((from + to) / 2);
            return Trace(to);
        }
        TMEnvPoint point;
        point.Delta = (to - from) * Segment.Delta;
        point.Value = Level(At(to));
        if (IsFlat && point.Value == Points.back().Value)
            Points.back().Delta += point.Delta;
        else
            Points.push_back(point);
        IsFlat = rise == 0;
        Pen = to;
    }

    TMEnvPoints& Points;
    const TMEnvPoint& Segment;
    const double StartValue;
    double Pen = 0;
    bool IsFlat = false;  // the last piece
};

// Ends the curve at a time inside it. The segment that is cut keeps its shape.
void CutPoints(TMEnvPoints& points, double length) {
    size_t last = 0;
    double start = 0;  // of the segment that ends at Last
    while (last + 1 < points.size() && start + points[last].Delta < length) start += points[last++].Delta;
    const TMEnvPoint cut = points[last];
    // Smooth segments lean on their neighbours, also on one that goes.
    const bool leansOnNext = cut.Shape == esSmooth && last + 1 < points.size() && points[last + 1].Shape == esSmooth;
    points.resize(last + 1);
    const double fraction = std::min((length - start) / cut.Delta, 1.0);
    if (last == 0 || (fraction == 1 && !leansOnNext)) {
        points[last].Delta = length - start;
        return;
    }
    const double startValue = points[last - 1].Value;
    if (cut.Sign == 2 || cut.Shape == esSingleCurve || cut.Shape == esHold) {
        // A part of an exponential is one again, with less tension.
        points[last].Delta = length - start;
        points[last].Value = float(startValue + SegmentCurve(cut, fraction) * (cut.Value - startValue));
        if (cut.Shape == esSingleCurve) points[last].Tension *= float(fraction);
        return;
    }
    // A smooth segment that is traced takes those before it along.
    size_t first = last;
    while (cut.Shape == esSmooth && first > 1 && points[first - 1].Shape == esSmooth) --first;
    const TMEnvPoints traced(points.begin() + ptrdiff_t(first), points.end());
    points.resize(first);
    for (const TMEnvPoint& segment : traced)
        TSegmentTracer(points, segment).TraceTo(&segment == &traced.back() ? fraction : 1);
}

}  // namespace

// What is seen of the curve: nothing beyond the fixed length, and the last value up to there.
void TCustomMEnvelope::PointsToWrite(TMEnvPoints& points) const {
    const double length = TotalLength();
    if (FixedLength == NoFixedLength || points.empty() || IsSameLength(length, FixedLength)) return;
    if (length > FixedLength) return CutPoints(points, FixedLength);
    TMEnvPoint end;
    end.Value = points.back().Value;
    end.Delta = FixedLength - length;
    points.push_back(end);
}

void TCustomMEnvelope::WriteRecord(TStream& stream, const TMEnvPoints& points) const {
    // Collected first: the stream may be the host's, where every call counts.
    TMemoryStream record;
    record.WriteValue(KindId);
    record.WriteValue(CurrentVersion);
    record.WriteValue(int(points.size()));
    for (const TMEnvPoint& point : points) {
        record.WriteValue(point.Delta);
        record.WriteValue(double(point.Value));
        record.WriteValue(point.Tension);
        record.WriteValue(point.Shape);
        record.WriteValue(point.StepMark);
        record.WriteValue(point.Reserved);
        record.WriteValue(point.Sign);
    }
    record.WriteValue(int32_t(SettingsFlags));
    record.WriteValue(Enabled);
    for (int marker : {AttackEnd, LoopStart, LoopEnd}) record.WriteValue(marker < int(points.size()) ? marker : -1);
    WriteExtra(record);
    stream.WriteBuffer(record.Memory(), size_t(record.GetSize()));
}

bool TCustomMEnvelope::ReadRecord(TStream& stream) {
    if (stream.ReadValue<int32_t>() != KindId) return false;
    const int version = stream.ReadValue<int32_t>();
    if (version < 0 || version > CurrentVersion) return false;
    const int count = stream.ReadValue<int32_t>();
    if (count < 0) throw EStreamError(L"The envelope is damaged");

    TRecord record;
    record.Points = ReadPoints(stream, TPointFormat(version, *this), count);
    uint8_t settings[20];
    stream.ReadBuffer(settings, sizeof settings);
    TReader reader{settings};
    record.SettingsFlags = uint8_t(reader.Take<int32_t>());
    record.Enabled = reader.Take<int32_t>();
    for (int* marker : {&record.AttackEnd, &record.LoopStart, &record.LoopEnd}) {
        *marker = reader.Take<int32_t>();
        if (*marker < 0 || *marker >= count) *marker = -1;
    }
    std::vector<uint8_t> extra(ExtraSize(version));
    if (!extra.empty()) stream.ReadBuffer(extra.data(), extra.size());

    TakeRecord(std::move(record), extra);
    PointsRead();
    return true;
}

void TCustomMEnvelope::TakeRecord(TRecord record, std::span<const uint8_t> extra) {
    Points = std::move(record.Points);
    SettingsFlags = record.SettingsFlags;
    Enabled = record.Enabled;
    AttackEnd = record.AttackEnd;
    LoopStart = record.LoopStart;
    LoopEnd = record.LoopEnd;
    if (!(Flags & efStepMarks))
        for (TMEnvPoint& point : Points) point.StepMark = 0;
    if (!(Flags & efLoops)) ClearMarkers();
    if (!(Flags & efAttackEnd)) AttackEnd = -1;
    if (Points.empty()) AddPoint(0, float(DefaultValue()), 0);
    TakeExtra(extra);
}

bool TCustomMEnvelope::StreamData(TStream& stream, bool saving) {
    if (!saving) return ReadRecord(stream);
    TMEnvPoints points = Points;
    PointsToWrite(points);
    WriteRecord(stream, points);
    return true;
}

bool TCustomMEnvelope::StreamIStream(IStream* source, bool saving) {
    TIStreamToStream stream(source);
    return StreamData(stream, saving);
}

bool TCustomMEnvelope::StreamFile(const String& fileName, bool saving) try {
    if (!saving) {
        TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
        return StreamData(file, false);
    }
    TSafeFileStream file(fileName);
    StreamData(file, true);
    file.Commit();
    return true;
} catch (const std::exception&) {
    return false;
}

void TCustomMEnvelope::Assign(const TCustomMEnvelope& source) {
    if (this == &source || source.KindId != KindId) return;
    TMemoryStream extra;
    source.WriteExtra(extra);
    TakeRecord(
        {source.Points, source.SettingsFlags, source.Enabled, source.AttackEnd, source.LoopStart, source.LoopEnd},
        extra.Contents());
    if (FixedLength != source.FixedLength && FixedLength != NoFixedLength && source.FixedLength != NoFixedLength)
        ScaleTimes(FixedLength / source.FixedLength);
    Prepare();
}
