#pragma once
// Breakpoint curves, the base of note envelopes, LFOs and value maps (DSP_MEnvelopeKinds.h).
//
// A curve is a list of points joined by segments; each point says how the segment that ends at it is bent. Times are in
// time units (beats, or seconds at UnitsPerSecond 1), values nominally 0..1. Up to three markers name points: the end
// of the attack, and the start and end of a loop; a loop end without a start is a sustain point.
//
// A curve is read by walking it with a TMEnvPlayState that the caller owns. The scan walk runs once through all points;
// the play walk honours markers, loops and the release of the note. Walks allocate nothing, and several may read one
// curve at a time as long as nobody edits it: there are no locks here.
//
// Make one with CreateEnvelope<TMMap>(), or call Create once after construction. After changing points or markers
// directly, call Prepare.
#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <vector>

#include "vcl/Classes.h"

struct IStream;

enum TMEnvShape : uint8_t {
    esSingleCurve,
    esDoubleCurve,
    esHold,
    esStairs,
    esSmoothStairs,
    esPulse,
    esWave,
    esSingleCurve2,
    esDoubleCurve2,
    esHalfSine,
    esSmooth,
    esSingleCurve3,
    esDoubleCurve3,
    esRemoved = 255,  // RemoveMarkedPoints drops the point
};

struct TMEnvPoint {
    double Delta = 0;  // time since the previous point
    float Value = 0;
    float Tension = 0;  // -1..1
    uint8_t Shape = esSingleCurve;
    uint8_t StepMark = 0;  // 1..3: the arpeggiator moves back, stays or moves on here
    uint8_t Reserved = 0;

    // Set by Prepare.
    int8_t Sign = 2;  // of the tension; 2 is a straight segment
    float CoefA = 0, CoefB = 0, CoefC = 0;
    float Weight = 0;  // 0..1, how far the sustain level moves this point

    void Clear() { *this = {}; }
    bool Equals(const TMEnvPoint& other) const;
    bool HasStraightShape() const;  // one that is a straight line at this tension
};
using TMEnvPoints = std::vector<TMEnvPoint>;

// The kinds of curves, as stream records name them. A volume map is one of those that are drawn over a sample.
enum TMEnvKind { ekEnvelope = 1, ekLFO = 2, ekMap = 3, ekVolumeMap = 6, ekEQMap = 7 };

// Where the segment that ends at Point has got to at X = 0..1, as a fraction of its rise.
double SegmentCurve(const TMEnvPoint& point, double x);

struct TMEnvPlayState {
    int State = 9;    // 1 attack, 3 after it, 5 waits for a step mark to release, 6 release, 9 finished
    int Index = 0;    // the point at the end of the current segment
    int Section = 9;  // 1, 3, 4 in the loop, 6, 9
    double Frac = 0;  // position inside the segment, 0..1
    double Rate = 0;  // change of Frac per time unit
    double SegStart = 0, SegDelta = 0;
    double Mod = 0;  // moves the points by their weights
    double Value = 0;
    double LFOValue = 0;
    double SustainMod = 0;
    bool LoopHolds = false, Hold = false;
    int StepCounter = -1, TargetStep = -1, StepCount = -1;  // an arpeggiator sets the last two
    double HoldValue = 0;
    uint32_t Phase = 0;
    float Factors[4] = {1, 1, 1, 1};  // durations of attack, decay and (3) release
};

class TCustomMEnvelope : public TObject {
public:
    static constexpr double NoFixedLength = 2147483647.0;

    enum TFlags : uint8_t { efLoops = 4, efAttackEnd = 8, efStepMarks = 16, efFullRelease = 128 };
    enum TSettingsFlags : uint8_t { esfTempoTime = 1, esfGlobal = 2, esfWholeRange = 4, esfFrozen = 8 };

    virtual void Create();  // completes a new object: the default curve, prepared
    virtual std::unique_ptr<TCustomMEnvelope> Clone();
    virtual void Clear();    // the default curve, without Prepare
    virtual void Prepare();  // computes what the walks need, after every change
    virtual double DefaultValue() const { return 1 - Offset; }

    // -- Values
    virtual void SetOffset(double value);
    void SetBipolar(bool bipolar) { SetOffset(bipolar ? 0.5 : 0); }
    bool IsBipolar() const { return Offset == 0.5; }
    int Count() const { return int(Points.size()); }
    double PointTime(int index) const;
    double TotalLength() const { return PointTime(Count() - 1); }
    double PointValue(int index, double mod) const;
    int StepCount(int index) const;  // -1 for shapes without steps
    String TensionText(int index) const;
    int LoopEndIndex() const;  // -1 without a loop

    // -- Streams: a record without a length of its own.
    // False when the record is of another kind or from a newer version: then nothing changes. Damaged data raises, and
    // the old curve stays.
    bool StreamData(TStream& stream, bool saving);
    bool StreamIStream(IStream* source, bool saving);
    bool StreamFile(const String& fileName, bool saving);  // never raises; False when it didn't work
    // Takes over an exact copy. Only between different fixed lengths the points are stretched.
    virtual void Assign(const TCustomMEnvelope& source);

    // -- The scan walk
    virtual void StartScan(TMEnvPlayState& state) const;
    void AdvanceScan(TMEnvPlayState& state, double step) const;
    // The values after each of as many steps as there is room: the quick way to read many.
    void AdvanceScan(TMEnvPlayState& state, double step, std::span<float> values) const;
    void AdvanceScan(TMEnvPlayState& state, double step, std::span<double> values) const;
    double ValueAt(double time) const;
    // Values from time 0 on; a step of 0 spreads the fixed length over them.
    virtual void RenderSingles(float* values, int count, double step) const;
    virtual void RenderDoubles(double* values, int count, double step) const;
    // The fixed length stretched over Length values, the first of which lies at the fractional index Start.
    void RenderScaled(float* values, int count, double start, double length) const;

    // -- The play walk
    virtual void StartPlay(TMEnvPlayState& state) const;
    virtual void Advance(TMEnvPlayState& state, double step) const;
    virtual void Seek(TMEnvPlayState& state, double time);  // a negative time delays the start
    void Release(TMEnvPlayState& state) const;
    double WrapLoopTime(double time) const;
    virtual double SetTimeScale(double scale, double tempoScale);  // returns new / old

    // -- Points
    virtual bool CanMovePoint(int index) const { return index > 0 && index < Count(); }
    virtual bool CanDeletePoint(int index) const { return index > 0 && index < Count(); }
    bool IsPointLocked(int index) const;                           // has a marker or a step mark
    void AddPoint(double delta, float value, float tension);       // without Prepare
    void AddPointAtTime(double time, float value, float tension);  // without Prepare
    // The others keep their times. Without Prepare many points are inserted quickly: call it at the end.
    int InsertPoint(double time, float value, float tension, bool prepare = true);
    int FindPointAtTime(double time) const;          // -1 when none
    int SplitAt(double time);                        // the point there, a new one if need be
    void SplitAtAll(std::span<const double> times);  // in ascending order
    void SetPoint(int index, double delta, float value,
                  bool keepFollowing);  // KeepFollowing moves the later ones along
    void DeletePoint(int index);
    void ClearPoints() { Points.clear(); }  // without Prepare
    void RemoveRedundantPoints();
    void RemoveMarkedPoints();

    // -- Markers
    void ClearMarkers() { AttackEnd = LoopStart = LoopEnd = -1; }
    void ShiftMarkers(int index, int change);  // a point was inserted (+1) or deleted (-1) at Index
    void SetLoop(int start, int finish);
    void LoopWhole();

    // -- The whole curve
    void ScaleTimes(double factor);  // without Prepare
    void DeltasToTimes();            // Delta holds absolute times until TimesToDeltas
    double TimesToDeltas();          // returns the last time
    void TrimToLength();
    void FitToLength();
    void InvertValues();
    void NormalizeValues(float lo, float hi);
    void SoftenSteps();  // lengthens very short ramps

    // Removes the points that the curve can do without, inside a time range or (FromTime below 0) everywhere.
    void Decimate(float tolerance, double fromTime = -1, double toTime = -1);
    // Smooths with a follower each way, or by convolution with an impulse. Times are in milliseconds of the curve; the
    // shares say how much of each time belongs to the forward follower. A positive shift delays the curve.
    void SmoothEnvelope(bool useImpulse, double attack, double attackShare, double release, double releaseShare,
                        double shift, std::span<const float> impulse, float tolerance);
    // Follows the level of a mono signal. Tempo is in beats per minute, 0 when unknown.
    static constexpr int MostLevelFrames = 4194304;  // what follows is left out
    enum TLevelOptions { loKeepBelowFull = 1, loBipolar = 2, loSmooth = 4 };
    void FromSampleEnvelope(std::span<const float> mono, double sampleRate, double tempo, double attackMs,
                            double releaseMs, int options);

    double TimeScale = 1, TimeScaleRatio = 1;
    double Offset = 0;  // taken off every value
    uint8_t Flags = 63;
    bool ClampValues = true;  // modulated values stay within MinValue..MaxValue
    TMEnvPoints Points;

    uint8_t SettingsFlags = 0;
    int Enabled = -1;  // 0: playing gives 0
    int AttackEnd = -1, LoopStart = -1, LoopEnd = -1;

    int KindId = 0;                      // a TMEnvKind
    double FixedLength = NoFixedLength;  // setting it leaves the points at their times, also those beyond it
    double MinValue = 0, MaxValue = 1;
    double UnitsPerSecond = 2;

protected:
    virtual std::unique_ptr<TCustomMEnvelope> NewInstance() const = 0;

    // For classes that keep their points in other units than their files. What is written is a copy; it spans the fixed
    // length, as the record has none. PointsRead runs when a record is complete and all of it has been taken over.
    virtual void PointsToWrite(TMEnvPoints& points) const;
    virtual void PointsRead() { FitToLength(); }

    // What a class adds to the stream record. TakeExtra gets the bytes when the record is complete.
    virtual int ExtraSize(int version) const;
    virtual void WriteExtra(TStream& stream) const;
    virtual void TakeExtra(std::span<const uint8_t> bytes);

private:
    struct TRecord;
    void WriteRecord(TStream& stream, const TMEnvPoints& points) const;
    bool ReadRecord(TStream& stream);
    void TakeRecord(TRecord record, std::span<const uint8_t> extra);
    void MarkRedundantPoints();
    void DropMarkedPoints();
    void DecimatePass(double tolerance, double spanWeight, double fromTime, double toTime);

    int SplineNeighbour(int index, int distance) const;
    void PrepareSpline(int index);
    void PrepareWeights();
    void FirstSegment(TMEnvPlayState& state) const;
    void NextScanSegment(TMEnvPlayState& state, double step) const;
    template <class T>
    void ScanInto(TMEnvPlayState& state, double step, std::span<T> values) const;
    template <class T>
    void Render(T* values, int count, double step) const;
    bool PassStepMark(TMEnvPlayState& state) const;
    bool HasStepMarkAhead(const TMEnvPlayState& state) const;

    int PlayLoopEnd = -1;  // where the play walk turns back or waits
    bool EmptyLoop = false;
    bool HasStepPoints = false;
};

template <class T>
std::unique_ptr<T> CreateEnvelope() {
    auto envelope = std::make_unique<T>();
    envelope->Create();
    return envelope;
}
