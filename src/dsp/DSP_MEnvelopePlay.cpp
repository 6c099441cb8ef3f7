// The two walks through a curve, and reading many values at once.
#include <algorithm>
#include <cmath>

#include "dsp/DSP_MEnvelopeCurves.h"

// Enters a segment with Left time units to go.
static void EnterSegment(TMEnvPlayState& state, double left, double duration, double timeScale = 1) {
    // Frac runs from 0 to 1 at Rate per time unit: with 0.5 left over in a segment of 2, Rate is
    // 0.5 and Frac starts at 0.25. A segment of no time gets a Frac of at least 1, so it is over
    // at once and TimeLeftOver gives back the same left.
    if (duration > ShortestSegment) {
        state.Rate = timeScale / duration;
        state.Frac = left * state.Rate;
    } else {
        state.Rate = 1;
        state.Frac = left + 1;
    }
}

static bool SegmentIsOver(const TMEnvPlayState& state) {
    return state.Frac >= 1 || state.Frac < 0;
}

static double TimeLeftOver(const TMEnvPlayState& state, double step) {
    // A state standing still has used up nothing, so the whole step remains.
    return state.Rate != 0 ? (state.Frac - 1) / state.Rate : step;
}

static void StayHere(TMEnvPlayState& state) {
    // With both at 0 no step can end the segment any more, until Release sets Frac to 1.
    state.Frac = state.Rate = 0;
}

// ---- The scan walk

void TCustomMEnvelope::FirstSegment(TMEnvPlayState& state) const {
    state.SegDelta = state.LFOValue = 0;
    state.SegStart = state.Value = Points.empty() ? 0 : PointValue(0, state.Mod);
    if (Points.empty()) {
        state.State = 9;
        StayHere(state);
        return;
    }
    EnterSegment(state, 0, Points[0].Delta, TimeScale);
}

// The scan walk reads the bare curve in point order, without loops, factors or modulation.
void TCustomMEnvelope::StartScan(TMEnvPlayState& state) const {
    state.Index = 0;
    state.Mod = 0;
    state.State = 1;
    FirstSegment(state);
}

void TCustomMEnvelope::NextScanSegment(TMEnvPlayState& state, double step) const {
    // Has to be taken before EnterSegment replaces Frac and Rate.
    const double left = TimeLeftOver(state, step);
    state.SegStart = PointValue(state.Index, 0);
    if (state.Index >= Count() - 1) {
        state.State = 9;
        state.SegDelta = 0;
        StayHere(state);
        return;
    }
    ++state.Index;
    state.SegDelta = PointValue(state.Index, 0) - state.SegStart;
    EnterSegment(state, left, Points[state.Index].Delta);
}

void TCustomMEnvelope::AdvanceScan(TMEnvPlayState& state, double step) const {
    // A long step may pass several segments, each handing on what is left of the time.
    state.Frac += step * state.Rate;
    while (SegmentIsOver(state)) NextScanSegment(state, step);
    state.Value = state.SegStart;
    if (state.SegDelta != 0) state.Value += SegmentCurve(Points[state.Index], state.Frac) * state.SegDelta;
}

template <class T>
void TCustomMEnvelope::ScanInto(TMEnvPlayState& state, double step, std::span<T> values) const {
    T* value = values.data();
    T* const end = value + values.size();
    while (value < end) {
        AdvanceScan(state, step);
        *value++ = T(state.Value);
        // The rest of the segment with the shape chosen once.
        const double start = state.SegStart, rise = state.SegDelta, increment = step * state.Rate;
        double frac = state.Frac;
        const auto rest = [&](auto curve) {
            for (; value < end; ++value) {
                // The step that would leave the segment isn't taken here: frac stays at the last
                // place inside, and AdvanceScan takes that step again and enters the next segment.
                const double next = frac + increment;
                if (!(next >= 0 && next < 1)) break;
                frac = next;
                *value = T(start + curve(frac) * rise);
            }
        };
        if (rise != 0)
            VisitCurve(Points[state.Index], rest);
        else
            rest([](double) { return 0.0; });
        state.Frac = frac;
    }
    if (!values.empty()) state.Value = values.back();
}

void TCustomMEnvelope::AdvanceScan(TMEnvPlayState& state, double step, std::span<float> values) const {
    ScanInto(state, step, values);
}
void TCustomMEnvelope::AdvanceScan(TMEnvPlayState& state, double step, std::span<double> values) const {
    ScanInto(state, step, values);
}

double TCustomMEnvelope::ValueAt(double time) const {
    TMEnvPlayState state;
    StartScan(state);
    AdvanceScan(state, time);
    return state.Value;
}

template <class T>
void TCustomMEnvelope::Render(T* values, int count, double step) const {
    if (count <= 0) return;
    // Five values over a length of 1 get a step of 0.25, so the last one falls on the end.
    if (step <= 0) step = count > 1 ? FixedLength / (count - 1) : 0;
    TMEnvPlayState state;
    StartScan(state);
    values[0] = T(state.Value);
    ScanInto(state, step, std::span(values + 1, count - 1));
}

void TCustomMEnvelope::RenderSingles(float* values, int count, double step) const {
    Render(values, count, step);
}
void TCustomMEnvelope::RenderDoubles(double* values, int count, double step) const {
    Render(values, count, step);
}

void TCustomMEnvelope::RenderScaled(float* values, int count, double start, double length) const {
    if (count <= 0) return;
    const double step = FixedLength / length;
    const int lead = int(std::clamp(start, 0.0, double(count)));
    TMEnvPlayState state;
    StartScan(state);
    std::fill_n(values, lead, float(state.Value));
    if (lead == count) return;
    // A start of 2.25 gives two values before the curve, and the third is read 0.75 steps into it;
    // a negative start begins further inside.
    AdvanceScan(state, (lead + 1 - start) * step);
    values[lead] = float(state.Value);
    ScanInto(state, step, std::span(values + lead + 1, count - lead - 1));
}

// ---- The play walk

void TCustomMEnvelope::StartPlay(TMEnvPlayState& state) const {
    if (!Enabled) {
        state.State = state.Section = 9;
        state.SegStart = state.SegDelta = state.Value = 0;
        StayHere(state);
        return;
    }
    state.Index = 0;
    state.Mod = 0;
    state.State = state.Section = AttackEnd < 0 ? 3 : 1;
    FirstSegment(state);
    // While StepCount isn't positive, PassStepMark leaves the counter and Hold alone.
    state.StepCounter = state.TargetStep = state.StepCount = -1;
    state.HoldValue = 0;
    state.Hold = false;
    state.LoopHolds = EmptyLoop;
}

void TCustomMEnvelope::Advance(TMEnvPlayState& state, double step) const {
    const int last = Count() - 1;
    double leftAtLoop = std::numeric_limits<double>::infinity();
    state.Frac += step * state.Rate;
    while (SegmentIsOver(state)) {
        double left = TimeLeftOver(state, step);
        bool stop = false;
        state.SegStart = PointValue(state.Index, state.Mod);
        if (PassStepMark(state)) {
            // Release shifts the modulation by Value, which has to be the mark's own by then. It
            // leaves State at 6, so the loop test below no longer applies and the walk moves on
            // towards the last point.
            state.Value = state.SegStart;
            Release(state);
        }

        if (state.State < 6 && PlayLoopEnd >= 0 && state.Index >= PlayLoopEnd) {
            if (LoopStart >= 0) {
                state.Section = 4;
                // The loop's end has the value of its start, so the next segment is already the
                // one behind LoopStart.
                state.Index = std::min(LoopStart + 1, last);
                // A pass that takes no time would go on for ever: it holds. Whole passes of a long step are skipped;
                // with step marks as many at a time as bring the counter back.
                stop = state.LoopHolds || LoopStart >= last || !(left >= 0 && left < leftAtLoop);
                // On the first arrival leftAtLoop is infinite and fmod changes nothing. On the
                // next, 10 and 7 left make a pass of 3, and the 7 shrink to 1.
                const double pass = leftAtLoop - left;
                if (!stop) left = std::fmod(left, HasStepPoints ? pass * std::max(state.StepCount, 1) : pass);
                leftAtLoop = left;
            } else {
                stop = true;  // the sustain point
            }
        } else {
            if (AttackEnd >= 0 && state.Index >= AttackEnd && state.Section < 3) {
                // The larger of the two keeps the state of a release that came during the attack.
                state.State = std::max(state.State, 3);
                state.Section = 3;
                state.Mod = state.SustainMod;
            }
            if (state.Index < last) {
                ++state.Index;
            } else {
                state.State = 9;
                stop = true;
            }
        }

        // Segments go on in time while the output is held, so later marks are still reached and
        // can end the hold.
        if (state.Hold) {
            state.SegStart = state.HoldValue;
            state.SegDelta = 0;
        } else {
            state.SegDelta = PointValue(state.Index, state.Mod) - state.SegStart;
        }
        if (stop) {
            StayHere(state);
        } else {
            // Gives 0 before State 3, 1 from there on, and 3 after a release if there is a
            // LoopEnd; 2, the sustain level, never comes out.
            const int section = (state.State >= 3) + (state.State >= 6 && LoopEnd >= 0 ? 2 : 0);
            EnterSegment(state, left, Points[state.Index].Delta * state.Factors[section], TimeScale);
        }
    }
    state.Value = state.SegStart;
    if (state.SegDelta != 0) state.Value += SegmentCurve(Points[state.Index], state.Frac) * state.SegDelta;
}

// True when the mark at the state's point is the one that a release has waited for.
bool TCustomMEnvelope::PassStepMark(TMEnvPlayState& state) const {
    const int mark = Points[state.Index].StepMark;
    if (!HasStepPoints || state.State > 5 || !mark) return false;
    if (state.State == 5) {
        state.StepCounter = -1;
        return true;
    }
    if (state.StepCount > 0) {
        // A mark of 1 steps back, 2 stays and 3 steps ahead: with a StepCount of 4, mark 3 takes
        // counter 3 to 0 and mark 1 takes 0 to 3. Adding StepCount keeps the sum from going
        // negative.
        state.StepCounter = (std::max(state.StepCounter, 0) + mark - 2 + state.StepCount) % state.StepCount;
        state.Hold = state.StepCounter != state.TargetStep;
        state.HoldValue = state.SegStart;
    }
    return false;
}

bool TCustomMEnvelope::HasStepMarkAhead(const TMEnvPlayState& state) const {
    int index = state.Index;
    // The limit ends the search in a loop that has no marks.
    for (int tried = 0; tried <= Count(); ++tried) {
        if (Points[index].StepMark) return true;
        if (LoopStart >= 0 && index == PlayLoopEnd)
            index = LoopStart;
        else if (index >= Count() - 1)
            return false;
        if (++index >= Count()) return false;
    }
    return false;
}

void TCustomMEnvelope::Release(TMEnvPlayState& state) const {
    if (state.State == 6 || state.State == 9) return;
    // A stepped play that isn't held goes on to its next mark: State 5 leaves the release itself
    // to PassStepMark.
    if (state.StepCounter >= 0 && !state.Hold && state.StepCount >= 2 && HasStepMarkAhead(state)) {
        state.State = 5;
        return;
    }
    state.State = 6;
    if (LoopEnd >= 0) {
        // Shifts the modulation so that the release starts from the value that sounds now.
        state.Index = std::min(LoopEnd, Count() - 1);
        const TMEnvPoint& point = Points[state.Index];
        state.Mod += state.Value - (point.Value + point.Weight * state.Mod - Offset);
        // The next Advance takes LoopEnd as just reached and gives its whole step to the release.
        state.Frac = 1;
        state.Hold = false;
        state.Section = 6;
    }
    // A resting state would never move on by itself; this ends its segment at the next Advance.
    if (state.Rate == 0) state.Frac = 1;
}

void TCustomMEnvelope::Seek(TMEnvPlayState& state, double time) {
    StartPlay(state);
    if (time >= 0) {
        Advance(state, WrapLoopTime(time * TimeScale) / TimeScale);
    } else if (state.State != 9) {
        // Before time 0 the first segment is replaced by a wait: at -2 Rate is 0.5, and Frac
        // reaches 1 after 2 time units.
        state.Rate = -1 / time;
        state.Frac = 0;
    }
}

double TCustomMEnvelope::WrapLoopTime(double time) const {
    if (LoopStart < 0) return time;
    const double start = PointTime(std::min(LoopStart, Count() - 1)), length = PointTime(PlayLoopEnd) - start;
    // With a loop from 1 to 3, time 8 becomes 2. A loop of no length cannot be divided by and
    // leaves the time alone.
    return length > 0 && time > start ? start + std::fmod(time - start, length) : time;
}

double TCustomMEnvelope::SetTimeScale(double scale, double tempoScale) {
    const double old = TimeScale;
    TimeScale = SettingsFlags & esfTempoTime ? tempoScale : scale;
    // Rates already in a play state keep the old scale until their next segment is entered.
    TimeScaleRatio = TimeScale / old;
    return TimeScaleRatio;
}
