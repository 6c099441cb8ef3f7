#pragma once
// The three kinds of curves: a note's envelope, an oscillator, a mapping.
#include "dsp/DSP_MEnvelope.h"
#include "dsp/DSP_Tension.h"

// A note's envelope. Four parameters stretch its sections and move its sustain level; 128 stands for 1.
class TMEnvelope : public TCustomMEnvelope {
public:
    TMEnvelope() { KindId = ekEnvelope; }
    void Clear() override;
    void Prepare() override;
    void StartPlay(TMEnvPlayState& state) const override;
    void UpdateFactors();

    int Parameters[4] = {128, 128, 0, 128};  // attack time, decay time, sustain level, release time
    float Factors[4] = {1, 1, 0, 1};
    float SustainLevel = 0;  // 0 without a sustain point

protected:
    std::unique_ptr<TCustomMEnvelope> NewInstance() const override { return std::make_unique<TMEnvelope>(); }
    int ExtraSize(int version) const override;
    void WriteExtra(TStream& stream) const override;
    void TakeExtra(std::span<const uint8_t> bytes) override;
};

// An oscillator. The curve is its amount over time; the first point's delta holds it back.
class TMLFO : public TCustomMEnvelope {
public:
    TMLFO();
    std::unique_ptr<TCustomMEnvelope> Clone() override;
    void Clear() override;
    void Prepare() override;
    bool CanMovePoint(int index) const override { return index >= 0 && index < Count(); }
    void StartPlay(TMEnvPlayState& state) const override;
    void Advance(TMEnvPlayState& state, double step) const override;
    void Seek(TMEnvPlayState& state, double time) override;

    int SpeedToPhaseInc(double scale) const;          // phase per time unit, at most 3/16 of a cycle
    static double PhaseIncToSpeed(double increment);  // at scale 1
    static double SpeedToPeriod(double speed);        // time units per cycle
    static double PeriodToSpeed(double period);
    double GetStartPhase() const { return StartPhase / 4294967296.0; }
    void SetStartPhase(double fraction);
    void UpdatePhase() { Phase = TensionShapeMidPhase(WaveShape) + StartPhase; }

    double PhaseIncPerUnit = 0;
    double PhaseInc = 0;  // 0 when frozen
    uint32_t Phase = 0;   // 2^32 is one cycle
    TTensionShape WaveShape = {};
    int Speed = 0;  // 0..65535
    int LFOTension = 0, Skew = 0, PulseWidth = 0;
    uint32_t StartPhase = 0;

protected:
    std::unique_ptr<TCustomMEnvelope> NewInstance() const override { return std::make_unique<TMLFO>(); }
    int ExtraSize(int version) const override;
    void WriteExtra(TStream& stream) const override;
    void TakeExtra(std::span<const uint8_t> bytes) override;
};

// A mapping curve over a fixed length, whose ends stay where they are. It knows its default curve, and keeps a table of
// its values when TableSize says so.
class TMMap : public TCustomMEnvelope {
public:
    TMMap();
    std::unique_ptr<TCustomMEnvelope> Clone() override;
    void Clear() override;
    void Prepare() override;
    void SetOffset(double value) override;
    double DefaultValue() const override { return StoredDefault; }
    bool CanMovePoint(int index) const override { return index > 0 && index < Count() - 1; }
    bool CanDeletePoint(int index) const override { return index > 0 && index < Count() - 1; }
    void Seek(TMEnvPlayState& state, double time) override;
    void RenderSingles(float* values, int count, double step) const override;
    void RenderDoubles(double* values, int count, double step) const override;

    void SetConstant(float value);  // without Prepare
    bool IsConstant(float& value) const;
    bool IsLinear() const;
    virtual bool IsDefault() const;
    void StoreDefault();  // makes the present curve the one that Clear restores

    // Value S of the table's walk over the fixed length is Table[0] up to LeadCount, Table[S - LeadCount] after it, and
    // the last entry behind the end. Empty for a curve that is neither constant nor straight unless TableSize is set.
    std::vector<float> Table;
    int LeadCount = 0, LastIndex = 0;
    float TableScale = 0;  // walk values per time unit
    int TableSize = 0;     // values of the walk; -1 for no table at all

    double StoredDefault = 1;
    TMEnvPoints DefaultPoints;  // empty: a flat line at the default value

protected:
    std::unique_ptr<TCustomMEnvelope> NewInstance() const override { return std::make_unique<TMMap>(); }

private:
    void BuildTable();
};
