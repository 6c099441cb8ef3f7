#pragma once
// Note frequencies, the value scale of controls and frequency axes, and a few curve generators.

double NoteToFreq(double note);  // note 57 is 440 Hz

// Maps a position 0..1 to a value and back. The default range is 0..Max: linear up to Min, exponential from there, so
// that a frequency axis still reaches 0. In offset mode it is Min..Max without a linear part.
class TValueMapping {
public:
    static constexpr int OffsetMode = 1;

    // Curve 0 is a straight line, 1 the full bend. The default mode with a Curve above 0 needs Min above 0.
    void Setup(double min, double max, double curve, int flags = 0);
    double ToValue(double position) const;
    double FromValue(double value) const;
    // Turns each value v of the buffer into FromValue(v * inScale) * outScale, in single precision.
    void FromValueBlock(float* buffer, int count, double inScale, double outScale) const;

    double Min = 0, Max = 1;  // to read

private:
    bool Offset = false;
    bool Linear = true;
    double Knee = 0;       // the position where the linear part ends
    double Amount = 0;     // how far the exponential part bends
    double LogAmount = 0;  // ln(Amount + 1)
};

// buffer[i] = 1 - a * b^i; returns a * b^count, the A with which the curve goes on.
float FillExpCurve(float* buffer, int count, float a, float b);
// x^2 * (x - 2)^2: 0 at 0 and 2, 1 at 1.
void BumpCurve(const float* src, float* dst, int count);
// A triangle wave: amp at whole cycles, 0 half way between them.
void PhaseToTriangle(const float* src, float* dst, int count, float rate, float amp);
