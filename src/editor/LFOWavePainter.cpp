/*
 * Draws a wave in steps of half a pixel, scaled by the distance between a centre row and a curve.
 * The constructor works out the phase at the first column; PaintTo then moves on from wherever the
 * last call stopped. Calls must therefore come with rising columns, each giving the curve's row
 * for the stretch up to its column.
 */
#include "editor/LFOWavePainter.h"

#include <algorithm>
#include <cmath>
#include <utility>

TLFOWavePainter::TLFOWavePainter(TDIB& dib, const TMLFO& lfo, int origin, int start, int centerRow, uint32_t increment,
                                 TPixel colour)
    : Dib(dib), Shape(lfo.WaveShape), CenterRow(centerRow), Increment(increment), Colour(colour) {
    start = std::max(origin, start);
    // Two steps a pixel: a start 5 columns after the origin adds 10 * increment. Unsigned overflow
    // simply wraps the phase into the next cycle.
    Phase = TensionShapeMidPhase(Shape) + lfo.StartPhase + uint32_t(2 * (int64_t(start) - origin)) * increment;
    LastPhase = Phase - 1;
    HalfColumn = 2 * int64_t(start);
}

// The extremes of the wave between two phases. Its turning points count, however short a cycle is.
static std::pair<float, float> ValuesBetween(const TTensionShape& shape, uint32_t from, uint32_t to) {
    const uint32_t turn = shape.UpStart;
    const auto value = [&](uint32_t phase) { return TensionShapeValue(shape, phase); };
    if (from == to) return {value(to), value(to)};
    // With the turn at 100, going from 90 to 120 yields the values at 100 and 120, so the peak
    // isn't lost between steps.
    if (from < to) return {value(from < turn && turn <= to ? turn : to), value(to)};
    if (to >= turn) return {value(0), value(turn)};
    return {value(from < turn ? turn : 0), value(0)};
}

void TLFOWavePainter::PaintTo(int column, double curveRow) {
    double amount = CenterRow - curveRow;
    // Two rows less, but never past the centre: 10 becomes 8, -5 becomes -3, and 1 becomes 0.
    amount -= std::copysign(std::min(std::fabs(amount), 2.0), amount);  // stays inside the curve
    for (; 2 * int64_t(column) > HalfColumn; HalfColumn++) {
        const auto [a, b] = ValuesBetween(Shape, LastPhase, Phase);
        LastPhase = std::exchange(Phase, Phase + Increment);
        Span.UpdateEx(float(CenterRow - a * amount), float(CenterRow - b * amount), 0, std::exchange(IsFirst, false));
        const int x = int(HalfColumn >> 1);
        // An odd step lies across two columns and gives each half the strength: step 7 draws
        // columns 3 and 4 at 100, step 6 column 3 at 200.
        if (HalfColumn & 1) {
            DrawSoftVLine(Dib, x, Span, Colour, 0, 100);
            DrawSoftVLine(Dib, x + 1, Span, Colour, 0, 100);
        } else {
            DrawSoftVLine(Dib, x, Span, Colour, 0, 200);
        }
    }
}
