// Dithered colours: gradients without visible steps, and fine patterns of a few colours.
#include <algorithm>
#include <cmath>

#include "graphics/DIB.h"
#include "graphics/PixelRows.h"

// Fills rows from a pattern of four pixels that repeats along the row. A gradient takes one colour
// for each row and dithers it into such a pattern; the corner patterns pick their pixels from the
// given colours. A dithered pattern already holds the colour times alpha, so below 256 the old
// pixels are scaled by the rest before it is added. Patterns are aligned to the shared dither
// origin, not to the clipped area.
void TDIB::DrawPatternRow(const TRect& clipped, int y, const TPattern& pattern, int alpha) {
    uint8_t* const row = At(clipped.Left, y);
    const int width = clipped.Width();
    switch (FPixelMode) {
        case TPixelMode::Normal:
            if (alpha >= 256) return FillPatternRow32(pattern, row, width);
            ScaleRow32(row, row, width, uint16_t(256 - alpha));
            return AddPatternRow32(row, row, width, pattern);
        case TPixelMode::Add:
            return AddPatternRow32(row, row, width, pattern);
        case TPixelMode::Subtract:
            return SubPatternRow32(row, row, width, pattern);
        case TPixelMode::Channel:
            return;
    }
}

// What each channel of the four pixels from (x, y) on gets before it is rounded down.
TPattern TDIB::Dither(const TColorFloats& color, int x, int y, int alpha) const {
    constexpr float columns[] = {0.25f, 0, 0.75f, 0.5f};
    TPattern pattern;
    for (int j = 0; j < 4; ++j) {
        uint32_t value = 0;
        for (int k = 0; k < 4; ++k) {
            // Adding k takes each channel of a pixel from another row of the thresholds, so that
            // they don't all step up in the same pixel.
            const int r = (k + y - FDitherY) & 3;
            // The offsets rise in sixteenths from just above -0.5, each once in a block of 4 by 4
            // pixels. A channel of 100.3 becomes 101 in 4 of the 16 pixels and 100 in the others.
            const float offset = float(r) * 0.0625f - (0.5f - 0x1p-25f) + columns[(j + x + 2 * r - FDitherX) & 3];
            // The clamp keeps a channel from spilling into the bits of its neighbours.
            const float scaled = color[size_t(k)] * (float(alpha) / 256) + offset;
            value |= uint32_t(Round(std::clamp(scaled, 0.f, 255.f))) << (8 * k);
        }
        pattern[size_t(j)] = TPixel(value);
    }
    return pattern;
}

void TDIB::FillDitheredRect(TRect rect, const TColorFloats& color, int alpha) {
    if (FBitCount != 32 || alpha <= 0 || !ClipRect(rect) || !BeginWrite()) return;
    alpha = std::min(alpha, 256);
    DrawPatternRow(rect, rect.Top, Dither(color, rect.Left, rect.Top, alpha), alpha);
}

void TDIB::GradientFillRect(const TRect& rect, TPixel top, TPixel bottom, int alpha, int flags) {
    TRect clipped = rect;
    if (!ClipRect(clipped)) return;
    // The corner of the unclipped rectangle is the origin, so the pattern stays put when the clip
    // changes. Flag 4 keeps the origin already set.
    if (!(flags & 4)) SetDitherOrigin(rect.Left, rect.Top);
    const float height = float(rect.Height());
    for (int y = clipped.Top; y < clipped.Bottom; ++y) {
        const float row = float(y - rect.Top);
        // With a height of 4, flag 1 gives 0.2, 0.4, 0.6 and 0.8, so neither end colour appears
        // pure; without it the rows get 0, 1/3, 2/3 and 1. The maximum avoids a division by zero
        // for a single row.
        float t = flags & 1 ? (row + 1) / (height + 1) : row / std::max(height - 1, 1.f);
        if (flags & 2) t *= t;
        TColorFloats color = ColorToFloats(bottom);
        SubFloats4(color, ColorToFloats(top));
        MulFloats4(color, t);
        AddFloats4(color, ColorToFloats(top));
        FillDitheredRect({clipped.Left, y, clipped.Right, y + 1}, color, alpha);
    }
    if (!(flags & 4)) ResetDitherOrigin();
}

void TDIB::FillCornerGradient(TRect rect, TPixel a, TPixel b, TPixel c, int kind) {
    if (FBitCount != 32 || !ClipRect(rect) || !BeginWrite()) return;
    static constexpr char cells[3][4][5] = {
        {"BCAC", "CBCB", "ACBC", "CBCB"},
        {"ACAA", "CBCA", "ACAA", "AAAA"},
        {"AAAA", "ABCA", "ACCA", "AAAA"},
    };
    const auto cell = [&](int x, int y) {
        // The masks below also wrap negative distances from the origin.
        const int diagonal = x + FDitherY - FDitherX - y;
        if (kind == 1) return "ACBC"[diagonal & 3];
        if (kind < 2 || kind > 4) return "AB"[diagonal & 1];
        const int row = kind == 4 ? y - FDitherY : FDitherY - y;
        return cells[kind - 2][row & 3][(x - FDitherX) & 3];
    };
    for (int y = rect.Top; y < rect.Bottom; ++y) {
        TPattern pattern;
        for (int j = 0; j < 4; ++j) {
            const char letter = cell(rect.Left + j, y);
            pattern[size_t(j)] = letter == 'A' ? a : letter == 'B' ? b : c;
        }
        DrawPatternRow(rect, y, pattern, 256);
    }
}
