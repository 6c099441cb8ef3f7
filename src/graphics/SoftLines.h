#pragma once
// Curves drawn column by column: waveforms, spectra, envelopes.
//
// Each column of a curve is one vertical line with soft ends. Row y is full where the line covers y, counted from pixel
// centres; towards an end its alpha falls between two rows. TWaveSpan follows a curve from column to column and says
// where these rows are, so that neighbouring columns join into an even line:
//
//     TWaveSpan span;
//     for (int x = 0; x < width; ++x) {
//         span.UpdateEx(low(x), high(x), 0, x == 0 ? wsRestart : 0);
//         DrawSoftVLine(bitmap, x, span, color);
//     }
#include "graphics/DIB.h"

enum TWaveSpanFlags {
    wsRestart = 1,  // the first column
    wsNoReach = 2,  // don't reach over the range of the previous column
};

struct TWaveSpan {
    float PrevLo = 0, Lo = 0, PrevHi = 0, Hi = 0;  // rows: the upper edge before and now, the lower edge before and now
    float LastMin = 0, LastMax = 0;

    // The next column covers the rows Max to Min, in any order, and Margin more on both sides.
    void Update(float max, float min, float margin, int flags);
    // Margin by style, from -1 (a quarter of a pixel thinner) to 3 (as much thicker). Returns the margin used.
    float UpdateEx(float max, float min, int style, int flags);
};

// From between Top1 and Top2, where it fades in, to between Bottom1 and Bottom2. Curve: a row of SoftAlphaCurves.
void DrawSoftVLine(TDIB& dib, int x, float top1, float top2, float bottom1, float bottom2, TPixel color, int curve = 0,
                   int alpha = 256);
inline void DrawSoftVLine(TDIB& dib, int x, const TWaveSpan& span, TPixel color, int curve = 0, int alpha = 256) {
    DrawSoftVLine(dib, x, span.PrevLo, span.Lo, span.PrevHi, span.Hi, color, curve, alpha);
}
