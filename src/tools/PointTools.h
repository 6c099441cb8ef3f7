#pragma once
// What the live tools do to all points of a curve at once.
#include "dsp/DSP_MEnvelopeKinds.h"

struct TLevelScaling {
    double Center = 0;   // the level that a multiplier leaves where it is
    double Factor = 1;   // of the distance from it; negative: turns the curve over
    double Offset = 0;   // added to every level
    double Tension = 0;  // -1..1 bends the distances
};
void ScaleLevels(TCustomMEnvelope& curve, const TLevelScaling& scaling);

// How far a decimated curve may be off; an amount of 0..1 covers everything from nothing to all.
float DecimationTolerance(double amount);

// Smoothing turns the curve into one value per millisecond and drops those that it can do without.
struct TSmoothing {
    double Attack = 0.5, Release = 0.5;            // 0..1: up to a second
    double AttackSlope = 0.5, ReleaseSlope = 0.5;  // 0..1: how much of each lies after the edge
    double Offset = 0;                             // in milliseconds; negative: earlier
    double Decimation = 0.5;
};
void SmoothCurve(TCustomMEnvelope& curve, const TSmoothing& smoothing);

struct TCurveFilter {
    double Width = 0.5;  // 0..1 of the impulse: up to a second
    double Offset = 0;   // -1..1: by up to half the impulse
    double Decimation = 0.5;
};
void FilterCurve(TCustomMEnvelope& curve, const TMMap& impulse, const TCurveFilter& filter);
