#include "tools/Sequence.h"

#include <algorithm>
#include <cmath>
#include <random>

// ---- The pattern

int TSequencePattern::UsedSteps() const {
    const auto& states = Rows[prState];
    const auto last = std::find_if(states.rbegin(), states.rend(), [](int state) { return state != ssOff; });
    return int(states.rend() - last);
}

static int RandomUpTo(int most) {
    static std::minstd_rand random{std::random_device()()};
    return std::uniform_int_distribution(0, most)(random);
}

template <size_t Count>
static int AnyOf(const int (&values)[Count]) {
    return values[RandomUpTo(Count - 1)];
}

void TSequencePattern::RandomizeRow(int row) {
    for (int& value : Rows[size_t(row)]) {
        if (row == prState)
            value = value == ssOff ? ssOff : AnyOf({ssOn, ssOn, ssOn, ssOn, ssOn, ssHold, ssHold, ssHold, ssStick});
        else if (row == prBreak)
            value = AnyOf({2, 2, 2, 2, 4, 4, 4, 4, 3});
        else if (row == prAttack)  // rather loud than soft
            value = FullStep - Round((std::pow(1001, RandomUpTo(FullStep) / double(FullStep)) - 1) * 52.4288);
        else
            value = RandomUpTo(FullStep - 1);
    }
}

void TSequencePattern::HumanizeRow(int row) {
    constexpr int most = FullStep / 20;
    for (int& value : Rows[size_t(row)]) value = std::clamp(value + RandomUpTo(2 * most + 1) - most, 0, FullStep);
}

// ---- The curve

static float SlopeTension(int slope) {
    const double bend = 1 - double(slope) / MiddleStep;
    return float(std::copysign((std::pow(21, std::abs(bend)) - 1) * 0.05, bend));
}

// Marks the note that begins at the curve's last point.
static void MarkNote(TCustomMEnvelope& curve, int increment) {
    constexpr uint8_t marks[] = {0, 1, 1, 2, 3, 3};
    curve.Points.back().StepMark = marks[increment];
    if (increment != 1 && increment != 5) return;  // two marks at a time: two places further
    curve.AddPoint(0, 0, 0);
    curve.Points.back().StepMark = marks[increment];
}

void CreateSequence(TCustomMEnvelope& curve, const TSequencePattern& pattern, const TSequenceTiming& timing) {
    curve.Clear();
    const int used = pattern.UsedSteps();
    if (used == 0) return curve.Prepare();
    curve.ClearPoints();
    curve.SettingsFlags |= TCustomMEnvelope::esfTempoTime | TCustomMEnvelope::esfGlobal;

    const int count = timing.PingPong ? 2 * used : used;
    const double swing = timing.StepBeats * timing.Swing * 0.75;
    double start = 0;
    bool isTied = false;
    for (int i = 0; i <= count; ++i) {
        const auto step = size_t(std::clamp(i < used ? i : 2 * used - i - 1, 0, TSequencePattern::StepCount - 1));
        const auto value = [&](TPatternRow row) { return pattern.Rows[row][step]; };
        const double length = timing.StepBeats + (i % 2 ? -swing : swing);
        const int state = value(prState);
        const double level = state == ssOff ? 0 : double(value(prAttack)) / FullStep;

        double attack = 0;
        if (i == count || !isTied) {
            curve.AddPointAtTime(start, 0, 0);
            if (curve.Flags & TCustomMEnvelope::efStepMarks) MarkNote(curve, value(prBreak));
            if (i == count) break;
            attack = length * timing.Attack * level;
            curve.AddPointAtTime(start + attack, float(level), 0);
        }
        isTied = state == ssStick;
        if (!isTied) {
            const double decayed = attack + (length - attack) * timing.Decay, rest = length - decayed;
            curve.AddPointAtTime(start + decayed,
                                 float(std::min(1.0, level * timing.Sustain * value(prSustain) / MiddleStep)),
                                 SlopeTension(value(prDecay)));
            curve.AddPointAtTime(start + decayed + (state == ssHold ? rest : rest * timing.Gate), 0,
                                 SlopeTension(value(prRelease)));
        }
        start += length;
    }
    curve.SetLoop(0, curve.Count() - 1);
    curve.RemoveRedundantPoints();
    curve.FitToLength();
    curve.Prepare();
}
