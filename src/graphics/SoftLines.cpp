/*
 * Turns a curve's range in each column into soft-ended vertical lines. TWaveSpan keeps the range
 * and edges of the column before, so that the next one reaches over to it; DrawSoftVLine fades
 * between the old and the new edges and fills the rows in the middle. Columns must therefore come
 * in order, the first with wsRestart.
 */
#include "graphics/SoftLines.h"

#include <algorithm>
#include <cmath>

#include "graphics/ShapeRows.h"

void TWaveSpan::Update(float max, float min, float margin, int flags) {
    if (min > max) std::swap(min, max);
    const float oldLo = Lo, oldHi = Hi;
    const bool alone = flags & (wsRestart | wsNoReach);
    // After a column of 10 to 12, one of 15 to 18 gives 10 to 18 at no margin, which closes the
    // gap.
    Lo = (alone ? min : std::min(min, LastMin)) - margin;
    Hi = (alone ? max : std::max(max, LastMax)) + margin;
    PrevLo = flags & wsRestart ? Lo : oldLo;
    PrevHi = flags & wsRestart ? Hi : oldHi;
    // Kept without margin or reach, else the spans would grow from column to column.
    LastMin = min;
    LastMax = max;
}

float TWaveSpan::UpdateEx(float max, float min, int style, int flags) {
    Update(max, min, 0, flags);
    // Styles come as bytes, too: 255 is -1.
    float margin = float(std::clamp(int(int8_t(style)), -1, 3)) * 0.125f - 0.125f;
    // A span 0.1 high shrinks by at most 0.05 on each side, so its edges meet but don't cross.
    if (margin < 0) margin = std::max(margin, std::min((Lo - Hi) / 2, 0.f));
    Lo -= margin;
    Hi += margin;
    // Update copied the edges before the margin was known.
    if (flags & wsRestart) {
        PrevLo = Lo;
        PrevHi = Hi;
    }
    return margin;
}

void DrawSoftVLine(TDIB& dib, int x, float top1, float top2, float bottom1, float bottom2, TPixel color, int curve,
                   int alpha) {
    const TRect& clip = dib.GetClipRect();
    if (x < clip.Left || x >= clip.Right || clip.Top >= clip.Bottom || alpha <= 0) return;
    for (float* y : {&top1, &top2, &bottom1, &bottom2}) *y = std::clamp(*y, -1e6f, 1e6f);  // curves may run far out
    if (top1 > top2) std::swap(top1, top2);
    if (bottom1 < bottom2) std::swap(bottom1, bottom2);
    if (!(top1 <= top2 && bottom2 <= bottom1)) return;  // one isn't a number
    const auto row = [&](float y) { return int(std::clamp(y, float(clip.Top), float(clip.Bottom))); };
    // A line from 10.25 to 12.5 has begin 10, fullBegin 11, fullEnd 13 and end 14. Before the
    // curve, row 10 gets 192 of 256 and row 13 gets 128; rows 11 and 12 are full.
    const int begin = row(std::floor(top1)), end = row(std::ceil(bottom1) + 1);
    const int fullBegin = std::min(row(std::ceil(top2)), end), fullEnd = row(std::floor(bottom2) + 1);

    const auto& curveTable = SoftAlphaCurves[size_t(curve & 3)];
    const float fadeIn = 256 / (top2 - top1 + 1), fadeOut = 1 / (bottom1 - bottom2 + 1);
    const auto soft = [&](int from, int to) {
        alignas(16) int alphas[64];
        for (; from < to; from += 64) {
            const int count = std::min(to - from, 64);
            TFloats4 rows = float(from) + _mm_setr_ps(0, 1, 2, 3);
            for (int i = 0; i < count; i += 4, rows += 4.f) {
                const TFloats4 in = Min((rows - top1 + 1.f) * fadeIn, 256),
                               out = Min((bottom1 - rows + 1.f) * fadeOut, 1);
                _mm_store_si128(reinterpret_cast<__m128i*>(alphas + i), _mm_cvtps_epi32(Max(in, 0) * Max(out, 0)));
                for (int k = i; k < i + 4; ++k) alphas[k] = curveTable[size_t(alphas[k])] * alpha >> 8;
            }
            dib.BlendColumn(x, from, alphas, count, color);
        }
    };
    // On a thin line the fades overlap and no middle is left; the product of both sets the alpha.
    if (fullBegin >= fullEnd) return soft(begin, end);
    soft(begin, fullBegin);
    if (alpha >= 256) {
        dib.FillRect({x, fullBegin, x + 1, fullEnd}, color, alpha);
    } else {
        int alphas[64];
        std::fill_n(alphas, 64, alpha);
        for (int y = fullBegin; y < fullEnd; y += 64) dib.BlendColumn(x, y, alphas, std::min(fullEnd - y, 64), color);
    }
    soft(fullEnd, end);
}
