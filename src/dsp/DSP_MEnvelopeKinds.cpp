/*
 * Fills in what sets a note's envelope, an oscillator and a mapping apart from the points and
 * walks they inherit. Each Prepare runs the inherited one first and then derives its own data from
 * points and settings: section factors, wave shape and phase increments, or a value table. The
 * first two begin a play by filling a TMEnvPlayState in StartPlay, which Advance then carries on;
 * the mapping uses the scan walk and its table. What WriteExtra stores, TakeExtra has to read in
 * the same order, with the size that ExtraSize names.
 */
#include "dsp/DSP_MEnvelopeKinds.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// ---- TMEnvelope

void TMEnvelope::Clear() {
    TCustomMEnvelope::Clear();
    std::ranges::copy(std::initializer_list<int>{128, 128, 0, 128}, Parameters);
}

void TMEnvelope::Prepare() {
    TCustomMEnvelope::Prepare();
    UpdateFactors();
}

void TMEnvelope::UpdateFactors() {
    for (int i = 0; i < 4; ++i) Factors[i] = float(Parameters[i]) / 128;
    SustainLevel = LoopEnd >= 0 ? Factors[2] : 0;
}

void TMEnvelope::StartPlay(TMEnvPlayState& state) const {
    TCustomMEnvelope::StartPlay(state);
    std::ranges::copy(Factors, state.Factors);
    state.SustainMod = SustainLevel;
    // At 0 the segments scaled by Factors[1] take no time, and a loop of them would never end; so
    // it holds.
    if (Factors[1] <= 0) state.LoopHolds = true;
    if (state.State == 9) return;
    // Without an attack State is already 3 and the modulation applies at once; otherwise Advance
    // sets it at AttackEnd. Value is then read again, because the inherited StartPlay worked with
    // a Mod of 0.
    if (state.State > 1) state.Mod = state.SustainMod;
    state.Value = PointValue(0, state.Mod);
}

int TMEnvelope::ExtraSize(int) const {
    return sizeof Parameters;
}
void TMEnvelope::WriteExtra(TStream& stream) const {
    stream.WriteValue(Parameters);
}
void TMEnvelope::TakeExtra(std::span<const uint8_t> bytes) {
    if (Flags & efAttackEnd) std::memcpy(Parameters, bytes.data(), sizeof Parameters);
}

// ---- TMLFO

constexpr double SpeedRange = 10001, PhaseIncUnit = 4294967296.0 / 625;  // speeds are exponential
constexpr double MostPhaseInc = 805306368;

TMLFO::TMLFO() {
    KindId = ekLFO;
    Offset = 0.5;
    Flags = 63 & ~efAttackEnd;
}

void TMLFO::Clear() {
    TCustomMEnvelope::Clear();
    // Less the Offset of 0.5 this is an amount of 0, so a cleared oscillator puts out nothing.
    Points[0].Value = 0.5f;
    StartPhase = 0;
}

std::unique_ptr<TCustomMEnvelope> TMLFO::Clone() {
    auto copy = TCustomMEnvelope::Clone();
    auto& lfo = static_cast<TMLFO&>(*copy);
    lfo.PhaseIncPerUnit = PhaseIncPerUnit;
    lfo.PhaseInc = PhaseInc;
    lfo.Phase = Phase;
    return copy;
}

void TMLFO::Prepare() {
    TCustomMEnvelope::Prepare();
    const double amount = std::abs(LFOTension) / 128.0;
    // Runs from 0 at tension 0 to about 1e18 at 128, slowly at first: at 64 it is near 1,700.
    const double tension = std::pow(1e18, (std::pow(21.0, amount) - 1) * 0.05) - 1;
    SetupTensionShape(WaveShape, float(LFOTension < 0 ? -tension : tension), float(Skew) / 256, float(PulseWidth) / 128,
                      SettingsFlags & esfWholeRange);
    PhaseIncPerUnit = SpeedToPhaseInc(TimeScale);
    // PhaseIncPerUnit keeps the unfrozen rate, which Seek goes by.
    PhaseInc = SettingsFlags & esfFrozen ? 0 : PhaseIncPerUnit;
}

int TMLFO::SpeedToPhaseInc(double scale) const {
    // At scale 1, speed 0 stands still, while 65536 would give 16 cycles per time unit and is cut
    // to MostPhaseInc.
    return Round(std::min((std::pow(SpeedRange, Speed / 65536.0) - 1) * PhaseIncUnit * scale, MostPhaseInc));
}
double TMLFO::PhaseIncToSpeed(double increment) {
    return std::log(increment / PhaseIncUnit + 1) / std::log(SpeedRange) * 65536;
}
double TMLFO::SpeedToPeriod(double speed) {
    // Leaves out the limit and the rounding of SpeedToPhaseInc; speed 0 gives an infinite period.
    return 4294967296.0 / (std::pow(SpeedRange, speed / 65536) - 1) / PhaseIncUnit;
}
double TMLFO::PeriodToSpeed(double period) {
    return PhaseIncToSpeed(4294967296.0 / period);
}

// Through 64 bits, so that whole cycles fall away.
static uint32_t ToPhase(double phase) {
    // The cast keeps the low 32 bits: 1.25 cycles become 0.25, and -0.25 becomes 0.75.
    return uint32_t(Round64(phase));
}

void TMLFO::SetStartPhase(double fraction) {
    StartPhase = ToPhase(fraction * 4294967296.0);
}

void TMLFO::StartPlay(TMEnvPlayState& state) const {
    std::ranges::copy(std::initializer_list<float>{1, 1, 0, 1}, state.Factors);
    state.SustainMod = 0;
    TCustomMEnvelope::StartPlay(state);
    // Global plays take over the object's running phase; the others begin at a phase that depends
    // on the settings alone.
    state.Phase = SettingsFlags & esfGlobal ? Phase : TensionShapeMidPhase(WaveShape) + StartPhase;
}

void TMLFO::Advance(TMEnvPlayState& state, double step) const {
    const auto isDelayed = [&] { return state.Index == 0 && state.State != 9 && state.Frac < 1 && state.Rate > 0; };
    // Only the time behind the first point's delay moves the phase: with Frac 0.9, Rate 1 and a
    // step of 0.3 that is 0.2. It must be worked out before the inherited Advance changes Frac and
    // Rate.
    const double running = isDelayed() ? std::max(0.0, step + (state.Frac - 1) / state.Rate) : step;
    TCustomMEnvelope::Advance(state, step);
    if (isDelayed()) return;
    state.Phase += ToPhase(running * PhaseInc);
    state.LFOValue = state.Value * TensionShapeValue(WaveShape, state.Phase);
}

void TMLFO::Seek(TMEnvPlayState& state, double time) {
    TCustomMEnvelope::Seek(state, time);
    UpdatePhase();
    // The object's Phase moves too, for global plays to start from; a frozen oscillator is also
    // placed where it would have run to.
    Phase += ToPhase(time * PhaseIncPerUnit);
    state.Phase = Phase;
}

// The start phase came with version 3.
int TMLFO::ExtraSize(int version) const {
    return version < 3 ? 16 : 20;
}
void TMLFO::WriteExtra(TStream& stream) const {
    for (int value : {Speed, LFOTension, Skew, PulseWidth}) stream.WriteValue(value);
    stream.WriteValue(StartPhase);
}
void TMLFO::TakeExtra(std::span<const uint8_t> bytes) {
    // The zeros stand for a start phase that older data lacks; bytes must not be longer than these
    // five values.
    int values[5] = {};
    std::memcpy(values, bytes.data(), bytes.size());
    Speed = std::clamp(values[0], 0, 65536);
    LFOTension = std::clamp(values[1], -128, 128);
    Skew = std::clamp(values[2], -128, 128);
    PulseWidth = std::clamp(values[3], -128, 128);
    StartPhase = uint32_t(values[4]);
}

// ---- TMMap

TMMap::TMMap() {
    KindId = ekMap;
    Flags = 32;
    FixedLength = 1;
    UnitsPerSecond = 1;
}

void TMMap::Clear() {
    SettingsFlags = 0;
    Enabled = -1;
    SetConstant(float(DefaultValue()));
    if (!DefaultPoints.empty()) Points = DefaultPoints;
}

void TMMap::SetConstant(float value) {
    ClearMarkers();
    ClearPoints();
    AddPoint(0, value, 0);
    AddPoint(FixedLength, value, 0);
}

std::unique_ptr<TCustomMEnvelope> TMMap::Clone() {
    auto copy = TCustomMEnvelope::Clone();
    auto& map = static_cast<TMMap&>(*copy);
    map.StoredDefault = StoredDefault;
    map.DefaultPoints = DefaultPoints;
    map.TableSize = TableSize;
    // The table depends on TableSize, which has only just been copied.
    map.BuildTable();
    return copy;
}

void TMMap::SetOffset(double value) {
    TCustomMEnvelope::SetOffset(value);
    StoredDefault = 1 - Offset;
}

bool TMMap::IsConstant(float& value) const {
    if (Points.empty()) return false;
    value = Points[0].Value;
    return std::ranges::all_of(Points, [&](const TMEnvPoint& point) { return point.Value == value; });
}

bool TMMap::IsLinear() const {
    return Count() == 2 && Points[1].HasStraightShape();
}

bool TMMap::IsDefault() const {
    if (!DefaultPoints.empty())
        return std::ranges::equal(Points, DefaultPoints, [](auto& a, auto& b) { return a.Equals(b); });
    float value;
    return IsConstant(value) && value == float(DefaultValue());
}

void TMMap::StoreDefault() {
    // Emptied first, so that IsDefault compares with the flat line, which needs no stored points.
    DefaultPoints.clear();
    if (!IsDefault()) DefaultPoints = Points;
}

void TMMap::Seek(TMEnvPlayState& state, double time) {
    StartPlay(state);
    AdvanceScan(state, time);
}

void TMMap::RenderSingles(float* values, int count, double step) const {
    float value;
    if (IsConstant(value))
        std::fill_n(values, std::max(count, 0), float(value - Offset));
    else
        TCustomMEnvelope::RenderSingles(values, count, step);
}

void TMMap::RenderDoubles(double* values, int count, double step) const {
    float value;
    if (IsConstant(value))
        std::fill_n(values, std::max(count, 0), value - Offset);
    else
        TCustomMEnvelope::RenderDoubles(values, count, step);
}

void TMMap::Prepare() {
    TCustomMEnvelope::Prepare();
    BuildTable();
}

void TMMap::BuildTable() {
    Table.clear();
    LeadCount = LastIndex = 0;
    if (TableSize < 0) return;
    float value;
    if (IsConstant(value)) {
        Table = {float(value - Offset)};
    } else if (IsLinear()) {
        Table = {float(PointValue(0, 0)), float(PointValue(1, 0))};
        TableScale = float(1 / FixedLength);
    } else if (TableSize > 0) {
        Table.resize(TableSize);
        // A step of 0 spreads the values over FixedLength, both ends included.
        TCustomMEnvelope::RenderSingles(Table.data(), TableSize, 0);
        TableScale = float((TableSize - 1) / FixedLength);
        // Equal values at the start become one, and so do those at the end.
        const auto isNot = [](float other) { return [other](float x) { return x != other; }; };
        // For a walk of 0, 0, 0.5, 1, 1 LeadCount becomes 1 and the table 0, 0.5, 1: value 2 of
        // the walk is Table[1], and what would lie behind LastIndex is the last entry.
        const auto lead = std::find_if(Table.begin(), Table.end(), isNot(Table.front()));
        if (lead != Table.end()) {
            LeadCount = int(lead - Table.begin()) - 1;
            Table.erase(Table.begin() + 1, lead);
        }
        const auto tail = std::find_if(Table.rbegin(), Table.rend(), isNot(Table.back()));
        Table.erase(tail == Table.rend() ? Table.begin() + 1 : tail.base() + 1, Table.end());
        Table.shrink_to_fit();
    }
    LastIndex = std::max(int(Table.size()) - 1, 0);
}
