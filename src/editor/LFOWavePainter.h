#pragma once
// Draws the oscillation of an LFO inside the curve of its amount, from left to right.
#include "dsp/DSP_MEnvelopeKinds.h"
#include "graphics/SoftLines.h"

class TLFOWavePainter {
public:
    // Its first column is Start; the oscillation begins at Origin, and takes Increment more phase for each half pixel.
    TLFOWavePainter(TDIB& dib, const TMLFO& lfo, int origin, int start, int centerRow, uint32_t increment,
                    TPixel colour);

    void PaintTo(int column, double curveRow);

private:
    TDIB& Dib;
    const TTensionShape& Shape;
    const int CenterRow;
    const uint32_t Increment;
    const TPixel Colour;
    uint32_t Phase, LastPhase;
    int64_t HalfColumn;  // the next step, in half pixels
    TWaveSpan Span;
    bool IsFirst = true;
};
