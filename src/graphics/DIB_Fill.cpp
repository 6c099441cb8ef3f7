// Rectangles of one colour, and changes to all pixels of a rectangle.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "graphics/DIB.h"
#include "graphics/PixelRows.h"

// Cuts the rectangle to the clip and calls draw(first pixel, width) for each of its rows.
template <class Draw>
void TDIB::ForRows(TRect rect, Draw draw) {
    // Bitmaps below 24 bits are left alone, and with them the operations that are built on this.
    if (FBytesPerPixel < 3 || !ClipRect(rect) || !BeginWrite()) return;
    for (int y = rect.Top; y < rect.Bottom; ++y) draw(At(rect.Left, y), rect.Width());
}

static TPattern Plain(TPixel color) {
    return {color, color, color, color};
}
static TPixel Gray(int value) {
    return TPixel(value, value, value, value);
}
template <class F>
static TPixel EachChannel(F f) {
    // The function gets the position of the byte, from 0 for blue to 3 for alpha, as Byte counts.
    // The constructor takes red first, hence the order.
    return TPixel(f(2), f(1), f(0), f(3));
}

void TDIB::AddToRect(const TRect& rect, TPixel color) {
    // In the order of the bytes in memory. The multiplier of 256 below keeps the old value whole,
    // so the tint only adds.
    const TLanes add = {uint16_t(color.Blue()), uint16_t(color.Green()), uint16_t(color.Red()), 0};
    ForRows(rect, [&](uint8_t* row, int width) {
        if (FBytesPerPixel == 4)
            AddPatternRow32(row, row, width, Plain(color));
        else
            TintRow24(row, row, width, add, {256, 256, 256, 256});
    });
}

void TDIB::SubtractFromRect(const TRect& rect, TPixel color) {
    ForRows(rect, [&](uint8_t* row, int width) {
        if (FBytesPerPixel == 4) return SubPatternRow32(row, row, width, Plain(color));
        for (int i = 0; i < 3 * width; ++i) row[i] = uint8_t(std::max(row[i] - color.Byte(i % 3), 0));
    });
}

void TDIB::FillRect(TRect rect, TPixel color, int alpha) {
    if (alpha <= 0) return;
    // Here alpha scales the colour and may exceed 256: a byte of 100 at 384 adds 150. Blending
    // below can't use more than 256, as the old pixel's share would turn negative.
    if (FPixelMode == TPixelMode::Add || FPixelMode == TPixelMode::Subtract) {
        if (alpha != 256)
            color =
                EachChannel([&](int k) { return int(std::min(int64_t(color.Byte(k)) * alpha >> 8, int64_t(255))); });
        return FPixelMode == TPixelMode::Add ? AddToRect(rect, color) : SubtractFromRect(rect, color);
    }
    alpha = std::min(alpha, 256);
    // Nothing of the old pixels remains, so they are overwritten, alpha included.
    if (FBytesPerPixel == 4 && alpha == 256 && FPixelMode == TPixelMode::Normal) {
        if (!ClipRect(rect) || !BeginWrite()) return;
        if (rect.Width() == 1) return FillStrided32(At(rect.Left, rect.Top), color.Value, rect.Height(), FPitch);
        return FillRows32(At(rect.Left, rect.Top), color.Value, rect.Width(), rect.Height(), FPitch);
    }
    // 0 and 256 leave a channel as it is, which is how those that ChangingChannels excludes are
    // kept. For the others, 200 over 100 at alpha 64 gives (200 * 64 + 100 * 192) >> 8 = 125. The
    // largest sum term, 255 * 256, still fits 16 bits.
    TLanes add = {}, mul = {256, 256, 256, 256};
    for (int k = 0; k < 4; ++k)
        if (ChangingChannels().Byte(k)) {
            // 24 bits truncate the two products one by one, 32 bits their sum.
            add[size_t(k)] = uint16_t(FBytesPerPixel == 3 ? color.Byte(k) * alpha >> 8 : color.Byte(k) * alpha);
            mul[size_t(k)] = uint16_t(256 - alpha);
        }
    ForRows(rect,
            [&](uint8_t* row, int width) { (FBytesPerPixel == 4 ? TintRow32 : TintRow24)(row, row, width, add, mul); });
}

// ---- Frames
void TDIB::FrameRect(const TRect& r, TPixel color, int alpha, int thickness) {
    // The four strips don't overlap, even if the frame is thicker than half the rectangle;
    // translucent corners would otherwise be blended twice. With a height of 5 and a thickness of
    // 4, the top strip takes rows 0 to 4 and the bottom one the last row.
    const int top = std::min(r.Top + thickness, r.Bottom), bottom = std::max(r.Bottom - thickness, top);
    const int left = std::min(r.Left + thickness, r.Right), right = std::max(r.Right - thickness, left);
    FillRect({r.Left, r.Top, r.Right, top}, color, alpha);
    FillRect({r.Left, bottom, r.Right, r.Bottom}, color, alpha);
    FillRect({r.Left, top, left, bottom}, color, alpha);
    FillRect({right, top, r.Right, bottom}, color, alpha);
}

void TDIB::FillFramedRect(const TRect& r, TPixel frame, TPixel fill, int alpha, int thickness) {
    FrameRect(r, frame, alpha, thickness);
    FillRect({r.Left + thickness, r.Top + thickness, r.Right - thickness, r.Bottom - thickness}, fill, alpha);
}

void TDIB::Fill3DFrame(const TRect& r, TPixel topLeft, TPixel bottomRight, int alpha) {
    FillRect({r.Left, r.Top, r.Right - 1, r.Top + 1}, topLeft, alpha);
    FillRect({r.Left, r.Top + 1, r.Left + 1, r.Bottom - 1}, topLeft, alpha);
    // The top right and bottom left corners belong to this colour; the strips above stop short of
    // them.
    FillRect({r.Left, r.Bottom - 1, r.Right, r.Bottom}, bottomRight, alpha);
    FillRect({r.Right - 1, r.Top, r.Right, r.Bottom - 1}, bottomRight, alpha);
}

void TDIB::FillOutsideRect(const TRect& rect, TPixel color, int alpha) {
    const TRect clip = FClipRect;
    TRect hole = rect;
    // A rectangle wholly outside the clip, or empty, leaves no hole.
    if (!ClipRect(hole)) return FillRect(clip, color, alpha);
    // The bands above and below take the full width and the sides just the rows between, so no
    // pixel is blended twice.
    FillRect({clip.Left, clip.Top, clip.Right, hole.Top}, color, alpha);
    FillRect({clip.Left, hole.Bottom, clip.Right, clip.Bottom}, color, alpha);
    FillRect({clip.Left, hole.Top, hole.Left, hole.Bottom}, color, alpha);
    FillRect({hole.Right, hole.Top, clip.Right, hole.Bottom}, color, alpha);
}

// ---- Fractional edges
static constexpr auto MakeSoftAlphaCurves() {
    std::array<std::array<int, 257>, 4> curves = {};
    // Curve 0 is linear. The smaller the exponent, the stronger a faint edge: with 0.5, a coverage
    // of 64 becomes 128.
    constexpr double exponents[] = {1, 5 / 6.0, 2 / 3.0, 0.5};
    for (size_t t = 0; t < 4; ++t)
        for (size_t j = 0; j <= 256; ++j) curves[t][j] = int(256 * std::pow(double(j) / 256, exponents[t]) + 0.5);
    return curves;
}
// The table is computed at compile time, so initialisers of other static objects can already use
// it.
constinit const std::array<std::array<int, 257>, 4> SoftAlphaCurves = MakeSoftAlphaCurves();

namespace {

// One axis of a rectangle in 256ths: the first and last pixel that it touches and how much of them.
struct TSoftSpan {
    int First, Last, FirstCover, LastCover;
    bool Empty;

    TSoftSpan(float from, float to) {
        // From 1.25 to 3.5 gives 320 and 896: first pixel 1 with a cover of 191, last pixel 3 with
        // 128.
        const int a = Fixed(from), b = Fixed(to);
        Empty = b <= a;
        First = a >> 8;
        Last = b >> 8;
        FirstCover = 255 - (a & 255);
        LastCover = b & 255;
        if (Last > First) return;
        // Both ends lie in one pixel, which gets the length between them: from 1.25 to 1.75 that
        // is (191 + 192) & 255 = 127. The last cover of 0 keeps it from being painted again.
        FirstCover = (FirstCover + LastCover) & 255;
        LastCover = 0;
    }
    // NaN becomes 0, and the limits keep the result within int. Rounding down is needed for
    // negative positions: -0.5 is -128 and thus in pixel -1.
    static int Fixed(float v) { return v == v ? int(std::floor(std::clamp(v * 256.0, -1e9, 1e9))) : 0; }
};

}  // namespace

void TDIB::FillRectF(const TRectF& rect, TPixel color, int alpha, int curve) {
    const TSoftSpan x(rect.Left, rect.Right), y(rect.Top, rect.Bottom);
    if (x.Empty || y.Empty || alpha <= 0) return;
    const auto& table = SoftAlphaCurves[size_t(curve & 3)];
    // In 64 bits, as alpha isn't limited to 256 here.
    const auto cover = [&](int coverage) { return int(int64_t(table[size_t(coverage)]) * alpha / 256); };
    FillRect({x.First + 1, y.First + 1, x.Last, y.Last}, color, alpha);
    // The corners get the product of both covers: 191 and 191 make 142. The inner area and the
    // edges leave them out.
    for (const auto& [column, columnCover] : {std::pair(x.First, x.FirstCover), std::pair(x.Last, x.LastCover)}) {
        FillRect({column, y.First + 1, column + 1, y.Last}, color, cover(columnCover));
        BlendPixelProc(column, y.First, color, cover(columnCover * y.FirstCover / 256));
        BlendPixelProc(column, y.Last, color, cover(columnCover * y.LastCover / 256));
    }
    FillRect({x.First + 1, y.First, x.Last, y.First + 1}, color, cover(y.FirstCover));
    FillRect({x.First + 1, y.Last, x.Last, y.Last + 1}, color, cover(y.LastCover));
}

// ---- Changes to what is there
void TDIB::MakeOpaque(TRect rect) {
    // The colour bytes add zero, so just alpha changes. This needs AddPatternRow32 to stop at 255
    // instead of wrapping.
    if (FBitCount == 32) AddToRect(rect, TPixel(0xFF000000));
}

void TDIB::MultiplyRect(TRect rect, float factor) {
    // The factor in 256ths, within what uint16_t holds: 1.5 is 384, and a byte of 100 becomes 150.
    const int f = int(std::clamp(std::nearbyint(factor * 256), 0.f, 65535.f));
    ForRows(rect, [&](uint8_t* row, int width) {
        if (FBytesPerPixel == 4) return ScaleRow32(row, row, width, uint16_t(f));
        for (int i = 0; i < 3 * width; ++i) row[i] = uint8_t(std::min((row[i] * f + 128) >> 8, 255));
    });
}

void DIBScaleRect32(TDIB& dib, const TRect& rect, int factor) {
    if (dib.GetBitCount() == 32) dib.MultiplyRect(rect, float(factor) / 256);
}

void TDIB::AddBrightness(TRect rect, int delta) {
    // Limited from below first, because the smallest int has no positive counterpart. Gray fills
    // the fourth byte as well, so the pattern for 32 bits has the same amount in alpha.
    const TPixel gray = Gray(std::min(std::abs(std::max(delta, -255)), 255));
    delta > 0 ? AddToRect(rect, gray) : SubtractFromRect(rect, gray);
}

void TDIB::AdjustColor(TRect rect, TPixel a, TPixel b) {
    // Shifts the colours by a - b. Channels can't hold negative numbers, so the rises and the
    // falls are applied apart; a channel is in at most one of them, and their order doesn't
    // matter.
    const TPixel more = EachChannel([&](int k) { return std::max(a.Byte(k) - b.Byte(k), 0); });
    const TPixel less = EachChannel([&](int k) { return std::max(b.Byte(k) - a.Byte(k), 0); });
    if (more != TPixel()) AddToRect(rect, more);
    if (less != TPixel()) SubtractFromRect(rect, less);
}

void TDIB::Premultiply(TRect rect) {
    if (FBitCount != 32) return;
    ForRows(rect, [](uint8_t* p, int width) {
        for (; width > 0; --width, p += 4)
            for (int k = 0; k < 3; ++k) {
                // For 200 at alpha 128 the product is 25728 and the result (25728 + 100) >> 8 =
                // 100.
                const int product = p[k] * p[3] + 128;
                p[k] = uint8_t((product + (product >> 8)) >> 8);  // / 255, to the nearest
            }
    });
}

void TDIB::Unpremultiply(TRect rect) {
    if (FBitCount != 32) return;
    // Alpha 0 has no colour to recover and 255 needs no change. The division truncates, so 200 at
    // alpha 128, stored as 100, returns as 199. The limit catches colours greater than their
    // alpha.
    ForRows(rect, [](uint8_t* p, int width) {
        for (; width > 0; --width, p += 4)
            for (int k = 0; k < 3 && p[3] > 0 && p[3] < 255; ++k) p[k] = uint8_t(std::min(p[k] * 255 / p[3], 255));
    });
}
