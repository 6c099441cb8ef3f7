#include "graphics/SoftLines.h"

#include <algorithm>
#include <cmath>

void TWaveSpan::Update(float max, float min, float margin, int flags) {
    if (min > max) std::swap(min, max);
    const float oldLo = Lo, oldHi = Hi;
    const bool alone = flags & (wsRestart | wsNoReach);
    Lo = (alone ? min : std::min(min, LastMin)) - margin;
    Hi = (alone ? max : std::max(max, LastMax)) + margin;
    PrevLo = flags & wsRestart ? Lo : oldLo;
    PrevHi = flags & wsRestart ? Hi : oldHi;
    LastMin = min;
    LastMax = max;
}

float TWaveSpan::UpdateEx(float max, float min, int style, int flags) {
    Update(max, min, 0, flags);
    // Styles come as bytes, too: 255 is -1.
    float margin = float(std::clamp(int(int8_t(style)), -1, 3)) * 0.125f - 0.125f;
    if (margin < 0) margin = std::max(margin, std::min((Lo - Hi) / 2, 0.f));
    Lo -= margin;
    Hi += margin;
    if (flags & wsRestart) {
        PrevLo = Lo;
        PrevHi = Hi;
    }
    return margin;
}

void DrawSoftVLine(TDIB& dib, int x, float top1, float top2, float bottom1, float bottom2, TPixel color, int curve,
                   int alpha) {
    const TRect& clip = dib.GetClipRect();
    if (x < clip.Left || x >= clip.Right || clip.Top >= clip.Bottom) return;
    for (float* y : {&top1, &top2, &bottom1, &bottom2}) *y = std::clamp(*y, -1e6f, 1e6f);  // curves may run far out
    if (top1 > top2) std::swap(top1, top2);
    if (bottom1 < bottom2) std::swap(bottom1, bottom2);
    if (!(top1 <= top2 && bottom2 <= bottom1)) return;  // one isn't a number
    const auto row = [&](float y) { return int(std::clamp(y, float(clip.Top), float(clip.Bottom))); };
    const int begin = row(std::floor(top1)), end = row(std::ceil(bottom1) + 1);
    const int fullBegin = std::min(row(std::ceil(top2)), end), fullEnd = row(std::floor(bottom2) + 1);

    const auto& curveTable = SoftAlphaCurves[size_t(curve & 3)];
    const float fadeIn = 256 / (top2 - top1 + 1), fadeOut = 1 / (bottom1 - bottom2 + 1);
    const auto soft = [&](int from, int to) {
        int alphas[64];
        for (; from < to; from += 64) {
            const int count = std::min(to - from, 64);
            for (int i = 0; i < count; ++i) {
                const float y = float(from + i);
                const float in = std::min((y - top1 + 1) * fadeIn, 256.f),
                            out = std::min((bottom1 - y + 1) * fadeOut, 1.f);
                alphas[i] = curveTable[size_t(Round(std::max(in, 0.f) * std::max(out, 0.f)))] * alpha >> 8;
            }
            dib.BlendColumn(x, from, alphas, count, color);
        }
    };
    if (fullBegin >= fullEnd) return soft(begin, end);
    soft(begin, fullBegin);
    dib.FillRect({x, fullBegin, x + 1, fullEnd}, color, alpha);
    soft(fullEnd, end);
}
