// Anti-aliased lines.
#include "graphics/ShapeRows.h"

namespace {
// Thin lines count in 4096ths of a pixel. A line runs along its major axis, x or y, and covers two or three pixels of
// the minor axis in each step.
constexpr int64_t one = 4096, fraction = one - 1;

// Walks along the major axis and shares each step's coverage among neighbouring pixels of the
// minor axis. For steep lines the caller swaps x and y, and Plot swaps them back. The two x given
// to Draw must differ, since it divides by their distance.
class TThinLine {
public:
    TThinLine(TDIB& dib, TPixel color, bool steep, int weight) : Dib(dib), Color(color), Steep(steep), Weight(weight) {}

    void Draw(int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
        const int64_t slope = (y2 - y1) * one / (x2 - x1);
        // The end pixel is left out in either direction. From 0 to 10 the line covers 0 to 9; from
        // 10 to 0 the swapped ends move on by one pixel, so it covers 1 to 10.
        if (x2 < x1) {
            std::swap(x1, x2);
            std::swap(y1, y2);
            x1 += one, y1 += slope, x2 += one, y2 += slope;
        }
        const TRect& clip = Dib.GetClipRect();
        // Only the major axis is clipped here, to keep the loop short; BlendPixelProc clips the
        // minor one.
        const int64_t left = Steep ? clip.Top : clip.Left, right = Steep ? clip.Bottom : clip.Right;
        const int64_t first = x1 >> 12, last = x2 >> 12;
        if (first >= right || last < left) return;

        // Coverage follows the fractions of the ends: from 0.25 to 10.5, pixel 0 gets 3072 of 4096
        // and pixel 10 gets 2048. A line within a single pixel gets its length and is finished
        // with this step.
        if (last < right) Step(last, y2 - slope, first == last ? (x2 - x1) & fraction : x2 & fraction);
        const int64_t end = std::min(last, right);
        int64_t x = first;
        // A line that starts before the clip jumps straight to its edge, with y moved along by the
        // slope.
        if (x1 < left * one) {
            y1 += (left * one - x1) * slope / one;
            x = left;
        } else if (first != end) {
            const int64_t covered = one - (x1 & fraction);
            Step(first, y1, covered);
            y1 += covered * slope / one;
            ++x;
        }
        for (; x < end; ++x, y1 += slope) Step(x, y1, one);
    }

private:
    void Step(int64_t x, int64_t y, int64_t covered) {
        const int64_t row = y >> 12, low = y & fraction;
        if (Weight == 0) {
            // A quarter of a pixel down, low is 1024: the upper pixel gets three quarters and the
            // lower one the rest, which together make exactly the coverage.
            const int64_t below = low * covered / one;
            Plot(x, row, covered - below);
            Plot(x, row + 1, below);
        } else {
            // For a level line Weight is 2731. With low at 2048 the three pixels get 1366, 4096
            // and 1365. No share turns negative as long as Weight is at most 2731.
            const int64_t below = Weight * low / one, half = Weight / 2;
            Plot(x, row, (one - half - below) * covered / one);
            Plot(x, row + 1, (one - std::abs(half - below)) * covered / one);
            Plot(x, row + 2, (one - Weight * 3 / 2 + below) * covered / one);
        }
    }
    void Plot(int64_t x, int64_t y, int64_t weight) {
        // Dividing by 16 turns 4096 into the full alpha of 256; anything below 16 would come out
        // as 0.
        if (weight >= 16) Dib.BlendPixelProc(int(Steep ? y : x), int(Steep ? x : y), Color, int(weight / 16));
    }

    TDIB& Dib;
    const TPixel Color;
    const bool Steep;
    const int Weight;  // of the wide line's edges, by its angle; 0 for the thin line
};
}  // namespace

void TDIB::DrawLineAA(float x1, float y1, float x2, float y2, int mode, TPixel color) {
    // The negated comparison also turns away NaN. The limit leaves ample room for the 64-bit
    // products in Draw.
    for (const float v : {x1, y1, x2, y2})
        if (!(std::abs(v) < 1e6f)) return;
    const auto fixed = [](float v) { return Round64(double(v) * one); };
    int64_t fx1 = fixed(x1), fy1 = fixed(y1), fx2 = fixed(x2), fy2 = fixed(y2);
    const bool steep = std::abs(fy2 - fy1) >= std::abs(fx2 - fx1);
    if (steep) {
        std::swap(fx1, fy1);
        std::swap(fx2, fy2);
    }
    // After the swap this is the longer extent, so only a line without length in fixed point ends
    // here.
    if (fx1 == fx2) return;
    int weight = 0;
    if (mode == 2) {
        const double dx = double(fx2 - fx1), dy = double(fy2 - fy1);
        // The more the line slants, the smaller the weight, and the more of the three pixels is
        // covered: 2731 for a level line, 1931 at 45 degrees.
        weight = Round(std::abs(dx) / std::sqrt(dx * dx + dy * dy) * one * 2 / 3);
        // Half a pixel back puts the middle one of the three pixels on the line.
        fy1 -= one / 2;
        fy2 -= one / 2;
    }
    TThinLine(*this, color, steep, weight).Draw(fx1, fy1, fx2, fy2);
}

void TDIB::DrawLineF(float x1, float y1, float x2, float y2, float halfWidth, TPixel color, uint32_t trims,
                     float alpha) {
    if (!(halfWidth > 0 && alpha > 0)) return;
    float dx = x2 - x1, dy = y2 - y1;
    const float length = std::sqrt(dx * dx + dy * dy);
    if (length > 0) {
        const auto trim = [&](uint32_t part) {
            // Each end is cut by up to halfWidth, in 255ths, but by no more than half the length,
            // so the ends can meet but not cross. With halfWidth 4, a full trim takes 0.4 of a
            // length of 10 and 0.5 of a length of 6.
            return std::min(length / 2, halfWidth * float(part & 255) / 255) / length;
        };
        const float start = trim(trims >> 8), end = trim(trims >> 24);
        x1 += dx * start, y1 += dy * start;
        x2 -= dx * end, y2 -= dy * end;
        dx = x2 - x1, dy = y2 - y1;
    }
    TRect box;
    const float width = std::abs(dx) / 2, height = std::abs(dy) / 2;
    if (!ShapeBox(*this, (x1 + x2) / 2, (y1 + y2) / 2, width + halfWidth, height + halfWidth, box)) return;

    const TInk ink(*this, color, alpha);
    // A line without length gets a scale of 0; each pixel is then measured from its one point,
    // which gives a disc.
    const float square = dx * dx + dy * dy, scale = square > 0 ? 1 / square : 0;
    // The line cuts each row in a stretch of the same length, which lies further along in each row.
    const float step = dy != 0 ? dx / dy : 0;
    const float reach = dy != 0 ? halfWidth * std::sqrt(1 + step * step) + 1 : 0;
    for (int y = box.Top; y < box.Bottom; ++y) {
        int left = box.Left, right = box.Right;
        const float py = float(y) - y1;
        if (reach > 0) {
            const float middle = x1 + py * step;
            left = std::max(left, RoundCoordinate(middle - reach));
            right = std::min(right, RoundCoordinate(middle + reach) + 1);
        }
        PaintRow(*this, y, left, right, ink, [&](TFloats4 columns) {
            const TFloats4 px = columns - x1;
            // Clamping to the ends of the line makes the distance there that to the end point, so
            // the ends are round.
            const TFloats4 along = Min(Max((px * dx + py * dy) * scale, 0), 1);
            const TFloats4 awayX = px - along * dx, awayY = py - along * dy;
            // Coverage fades over the outermost pixel: with a halfWidth of 3, a distance of 2.4
            // gives 0.6, and 3 gives nothing.
            return Min(halfWidth - Sqrt(awayX * awayX + awayY * awayY), 1);
        });
    }
}

// Both ends move by the same shift, so the length, the slope and the trims stay as they are in
// each run.
void TDIB::DrawLineFSubpixel(float x1, float y1, float x2, float y2, float halfWidth, TPixel color, uint32_t trims,
                             float alpha) {
    PaintSubpixels(*this,
                   [&](float shift) { DrawLineF(x1 + shift, y1, x2 + shift, y2, halfWidth, color, trims, alpha); });
}
