#pragma once
// Segments bent by one tension number, and the LFO's wave shape made of two such segments.
#include <cstdint>

// A curve from (0, 0) to (1, 1): straight at tension 0, a fast start above 0, a slow start below 0.
struct TTensionCurve {
    float Tension = 0;
    double Inverse = 0;  // 1 / |Tension|
    double LogBase = 0;  // ln(|Tension| + 1)

    float Value(float x) const;
};
void SetupTension(TTensionCurve& curve, float tension);
void SetupBend(TTensionCurve& curve, double amount);  // the same for a control: -1..1 is from one extreme to the other

// One cycle of a falling and a rising segment with an optional flat part. A phase is a fraction of a cycle in units of
// 2^-32, so that it wraps around by itself.
struct TTensionShape {
    float DownSlope, UpSlope;
    TTensionCurve Curve;
    uint32_t UpStart;  // the rising segment runs from here to End
    uint32_t DownEnd;  // the falling one from 0 to here
    uint32_t End;      // what lies behind is the flat top
    bool WholeRange;   // the curve bends -1..1 as one piece instead of each half about 0
};
// Skew moves the lowest point; a positive pulse width (up to 1) holds the top, a negative one the bottom.
void SetupTensionShape(TTensionShape& shape, float tension, float skew, float pulseWidth, bool wholeRange);
float TensionShapeValue(const TTensionShape& shape, uint32_t phase);  // -1..1

// The phase where the rising segment crosses 0.
uint32_t TensionShapeMidPhase(const TTensionShape& shape);
