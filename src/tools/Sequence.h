#pragma once
// A rhythmic sequence of notes as a curve, made of a pattern of 32 steps.
#include <array>

#include "dsp/DSP_MEnvelopeKinds.h"

enum TStepState { ssOff, ssOn, ssHold, ssStick };  // held to the step's end; tied to the next step

enum TPatternRow { prState, prBreak, prAttack, prDecay, prSustain, prRelease, prCount };
struct TPatternRowInfo {
    const wchar_t* Name;
    int Default, Max;
};
constexpr int FullStep = 65536, MiddleStep = FullStep / 2;  // of the four rows of levels and slopes
constexpr std::array<TPatternRowInfo, prCount> PatternRows = {{
    {L"Off / on / hold / stick", ssOff, ssStick},
    {L"Arpeggiator increment", 4, 5},  // what the curve's step marks tell an arpeggiator; 0: nothing
    {L"Attack level", FullStep, FullStep},
    {L"Decay slope", MiddleStep, FullStep},
    {L"Sustain level", MiddleStep, FullStep},
    {L"Release slope", MiddleStep, FullStep},
}};

struct TSequencePattern {
    static constexpr int StepCount = 32, FirstSteps = 8;  // that are on at first

    constexpr TSequencePattern() {
        for (int row = 0; row < prCount; ++row) ResetRow(row);
    }
    constexpr void ResetRow(int row) {
        for (int step = 0; step < StepCount; ++step) Rows[size_t(row)][size_t(step)] = DefaultOf(row, step);
    }
    static constexpr int DefaultOf(int row, int step) {
        return row == prState && step < FirstSteps ? ssOn : PatternRows[size_t(row)].Default;
    }
    int UsedSteps() const;       // up to the last one that isn't off
    void RandomizeRow(int row);  // of the states: only of steps that are on
    void HumanizeRow(int row);   // by up to a twentieth

    std::array<std::array<int, StepCount>, prCount> Rows{};
};

// The times of a note are parts of its step.
struct TSequenceTiming {
    bool PingPong = false;  // back again, too
    double StepBeats = 0.5;
    double Swing = 0;  // 0..1 makes every second step shorter
    double Attack = 0, Decay = 0.5, Sustain = 0.8, Gate = 0.55;
};
void CreateSequence(TCustomMEnvelope& curve, const TSequencePattern& pattern, const TSequenceTiming& timing);
