// Laying one bitmap over another.
#include <algorithm>

#include "graphics/DIB.h"

// The sign of alpha chooses the method: above 0 the source goes through the premultiplied blends,
// below 0 through LerpRow32 with the magnitude as its weight. 256 is full, so -100 gives 100 and
// -300 gives 256.
void TDIB::BlendTo(TDIB& dest, int x, int y, TRect source, int alpha) const {
    if (alpha == 0 || FBitCount != 32 || dest.FBitCount != 32) return;
    // The addresses are taken only after BeginWrite, since writing to a shared store means moving
    // to a copy first.
    if (!ClipCopyRect(dest, x, y, source) || !dest.BeginWrite()) return;
    const uint8_t* from = At(source.Left, source.Top);
    uint8_t* to = dest.At(x, y);
    if (alpha >= 256)
        BlendPremulRow32(from, to, source.Width(), source.Height(), FPitch, dest.FPitch);
    else if (alpha > 0)
        BlendPremulRow32Alpha(from, to, source.Width(), source.Height(), FPitch, dest.FPitch, alpha);
    else
        LerpRow32(from, to, source.Width(), source.Height(), FPitch, dest.FPitch, alpha < -256 ? 256 : -alpha);
}

void TDIB::AlphaBlendToDC(HDC dc, int x, int y, TRect source, int alpha) {
    const TRect bounds = DrawingBounds();
    // AlphaBlend fails when the source rectangle leaves the bitmap, so it is cut here. Clipping on
    // the target is left to its DC.
    const int left = std::max(source.Left, bounds.Left), top = std::max(source.Top, bounds.Top);
    const int width = std::min(source.Right, bounds.Right) - left,
              height = std::min(source.Bottom, bounds.Bottom) - top;
    if (alpha == 0 || width <= 0 || height <= 0) return;
    // The absolute value is taken in 64 bits because that of the lowest int does not fit into an
    // int. 256 becomes 255, the most a byte holds.
    const BYTE constant = BYTE(std::min(std::abs(int64_t(alpha)), int64_t(255)));
    const BYTE perPixel = FBitCount == 32 && alpha > 0 ? AC_SRC_ALPHA : 0;
    // What was cut off at the left and top moves the target along. Adding the origin turns drawing
    // coordinates into those of the bitmap: with an origin of 10, left -10 is column 0.
    AlphaBlend(dc, x + left - source.Left, y + top - source.Top, width, height, GetDC(), left + FOriginX,
               top + FOriginY, width, height, {AC_SRC_OVER, 0, constant, perPixel});
}

// ---- Composition by one alpha for each of two sources
namespace {

struct TShares {
    float First, Second;
};

// a, b: the alphas, 0 to 1. Straight pixels are multiplied by their own alpha, premultiplied ones have that behind
// them.
TShares SharesOf(TAlphaOp op, float a, float b, bool straight) {
    // For Over with alphas 0.5 and 1, straight pixels get the shares 0.5 and 0.5, premultiplied
    // ones 1 and 0.5.
    const float first = straight ? a : 1, second = straight ? b : 1;
    switch (op) {
        case TAlphaOp::Over:
            return {first, (1 - a) * second};
        case TAlphaOp::In:
            return {first * b, 0};
        case TAlphaOp::Out:
            return {first * (1 - b), 0};
        case TAlphaOp::Atop:
            return {first * b, (1 - a) * second};
        case TAlphaOp::Xor:
            return {first * (1 - b), (1 - a) * second};
        case TAlphaOp::Plus:
            return {first, second};
    }
    return {};
}

void ComposeRow(const uint8_t* first, const uint8_t* second, uint8_t* dst, int width, int bytesPerPixel,
                TShares shares) {
    // Shares become fixed-point numbers with 65536 as one, and 32768 rounds. Plus can go past the
    // top: 200 and 100 at full shares make 300, which is cut to 255.
    const int a = Round(shares.First * 65536), b = Round(shares.Second * 65536);
    if (bytesPerPixel == 4) return MixRow32(first, second, dst, width, a, b);
    for (int i = 0; i < width * bytesPerPixel; ++i)
        dst[i] = uint8_t(std::min((first[i] * a + second[i] * b + 32768) >> 16, 255));
}

}  // namespace

void TDIB::AlphaCopyTo(TDIB& dest, int x, int y, TRect source, int alpha) const {
    if (alpha <= 0 || dest.FBitCount < 24 || !ClipCopyRect(dest, x, y, source)) return;
    alpha = std::min(alpha, 255);
    // With equal depths the one alpha counts for whole pixels, and dest is both the second source
    // and the target.
    if (FBitCount == dest.FBitCount) {
        const float share = float(alpha) / 255;
        if (!dest.BeginWrite()) return;
        for (int row = 0; row < source.Height(); ++row)
            ComposeRow(At(source.Left, source.Top + row), dest.At(x, y + row), dest.At(x, y + row), source.Width(),
                       FBytesPerPixel, {share, 1 - share});
        return;
    }
    // Different depths meet in 32 bits, where a source that has alpha uses it.
    const int width = source.Width(), height = source.Height();
    TDIB below(width, height, 32), above(width, height, 32);
    dest.CopyTo(below, 0, 0, {x, y, x + width, y + height});
    CopyTo(above, 0, 0, source);
    // Brings 0 to 255 onto BlendTo's scale, where 256 is full: 127 stays 127, 128 becomes 129 and
    // 255 becomes 256.
    above.BlendTo(below, 0, 0, above.GetBoundsRect(), alpha + alpha / 128);
    below.CopyTo(dest, x, y, below.GetBoundsRect());
}

void TDIB::AlphaComposeTo(const TDIB& second, int x2, int y2, TDIB& dest, int x, int y, TRect source, TAlphaOp op,
                          int alpha1, int alpha2) const {
    if (FBitCount < 24 || FBitCount != dest.FBitCount || FBitCount != second.FBitCount) return;
    // What all three have: the second source is cut against the destination first.
    TRect other = {x2, y2, x2 + source.Width(), y2 + source.Height()};
    // These distances are kept because each cut below may move x and y; both sources are found
    // again from them.
    const int shiftX = x - source.Left, shiftY = y - source.Top, secondX = x - x2, secondY = y - y2;
    if (!second.ClipCopyRect(dest, x, y, other)) return;
    // If x was 10 with source.Left 0 and the clip starts at 15, x is now 15 and the source starts
    // at 5.
    source = {x - shiftX, y - shiftY, x - shiftX + other.Width(), y - shiftY + other.Height()};
    if (!ClipCopyRect(dest, x, y, source) || !dest.BeginWrite()) return;
    // Only the low eight bits of each alpha count, so 255 is full and 256 would be 0.
    const TShares shares = SharesOf(op, float(alpha1 & 255) / 255, float(alpha2 & 255) / 255, FStraightAlpha);
    for (int row = 0; row < source.Height(); ++row)
        ComposeRow(At(source.Left, source.Top + row), second.At(x - secondX, y - secondY + row), dest.At(x, y + row),
                   source.Width(), FBytesPerPixel, shares);
}

// dest stands in for the second source with full alpha, so Over leaves it a share of 1 - alpha /
// 255.
void TDIB::AlphaComposeOnto(TDIB& dest, int x, int y, TRect source, TAlphaOp op, int alpha) const {
    AlphaComposeTo(dest, x, y, dest, x, y, source, op, alpha, 255);
}
