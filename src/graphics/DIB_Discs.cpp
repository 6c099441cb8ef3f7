// Discs, rings and soft spots.
#include "graphics/ShapeRows.h"

void TDIB::FillCircle(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha) {
    TRect box;
    if (!(radius > 0 && alpha > 0) || !ShapeBox(*this, cx, cy, radius, radius, box)) return;
    // With an inner radius above 0 and up to 1 it is neither a disc nor hollow: the hole is
    // ignored, but the row may be calculated whole.
    const bool disc = innerRadius == 0;
    const bool hollow = innerRadius > 1;  // smaller holes aren't seen
    const float hole = std::max(innerRadius - 1, 1 / 1024.f);
    const TInk ink(*this, color, alpha);
    // Near the edge the difference of the squares is twice the radius times the distance from it.
    const float outerScale = 0.5f / radius, innerScale = 0.5f / hole;
    const auto coverage = [&](float dy, TFloats4 columns) {
        const TFloats4 dx = columns - cx;
        const TFloats4 square = dx * dx + dy * dy;
        // Saves the square root. With a radius of 10, a pixel at 9.5 gets (100 - 90.25) * 0.05,
        // about 0.49 instead of 0.5.
        const TFloats4 outer = Min((radius * radius - square) * outerScale, 1);
        return hollow ? Max(outer, 0) * Max(Min((square - hole * hole) * innerScale, 1), 0) : outer;
    };

    // Where most of the box is evenly covered, only the edges are calculated.
    const bool edgesOnly = disc || innerRadius * 1.25f > radius;
    // Closer to the centre than this, a disc is taken as fully covered and a ring as not covered.
    const float inside = disc ? radius - 1 : hole;
    const int middle = std::clamp(RoundCoordinate(cx), FClipRect.Left, FClipRect.Right);
    for (int y = box.Top; y < box.Bottom; ++y) {
        const float dy = float(y) - cy;
        const auto row = [&](TFloats4 columns) { return coverage(dy, columns); };
        if (!edgesOnly) {
            PaintRow(*this, y, box.Left, box.Right, ink, row);
            continue;
        }
        // The factor is for discs with a radius below 1. There inside is negative, but its square
        // isn't, and would yield an even part that doesn't exist.
        const float inner = std::sqrt(std::max(inside * inside - dy * dy, 0.f)) * (inside > 0) - 0.5f;
        // Left never exceeds middle and right is never below it, so the two edges can't overlap,
        // which would blend pixels twice. In a row without an even part both equal middle.
        const int left = std::min(middle, RoundCoordinate(cx - inner) + 1);
        const int right = std::max(middle, RoundCoordinate(cx + inner));
        PaintRow(*this, y, box.Left, std::min(left, box.Right), ink, row);
        PaintRow(*this, y, std::max(right, box.Left), box.Right, ink, row);
        // The even part of a ring is its hole, so only a disc fills it.
        if (disc) FillRect({left, y, right, y + 1}, color, Round(std::min(alpha, 1.f) * 256));
    }
}

void TDIB::FillCircleSubpixel(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha) {
    // Only cx takes the shift, so the repeated circles differ sideways and not in height.
    PaintSubpixels(*this, [&](float shift) { FillCircle(cx + shift, cy, innerRadius, radius, color, alpha); });
}

namespace {
// From 0 to 1 as its argument does; the larger Glow, the more of it lies near 0.
class TGlowCurve {
public:
    // Two to the power of Steepness is 1 + Glow, which makes the curve reach exactly 1 at 1. Glow
    // must be above -1 for the logarithm. With Glow 3, 0.5 becomes (2 - 1) / 3. With Glow 0 the
    // formula would divide by zero, and its limit is the straight line.
    explicit TGlowCurve(float glow) : Glow(glow), Steepness(std::log2(1 + glow)) {}
    TFloats4 operator()(TFloats4 v) const { return Glow == 0 ? Min(v, 1) : Min((Exp2(v * Steepness) - 1.f) / Glow, 1); }

private:
    const float Glow, Steepness;
};
}  // namespace

void TDIB::GlowCircle(float cx, float cy, float coreRadius, float radius, TPixel color, float alpha, float glow) {
    TRect box;
    const float width = radius - coreRadius;
    if (!(width > 0 && radius > 0 && glow > -1) || !ShapeBox(*this, cx, cy, radius, radius, box)) return;
    const TInk ink(*this, color, alpha);
    const TGlowCurve curve(glow);
    for (int y = box.Top; y < box.Bottom; ++y) {
        const float dy = float(y) - cy;
        PaintRow(*this, y, box.Left, box.Right, ink, [&](TFloats4 columns) {
            const TFloats4 dx = columns - cx;
            const TFloats4 outside = Sqrt(dx * dx + dy * dy) - coreRadius;
            // Strongest at the core's rim and gone at the outer radius. The core itself stays
            // unpainted but for a soft pixel: with a core of 10, a pixel at 9.5 gets 0.5.
            return curve(1 - outside / width) * Max(Min(outside + 1, 1), 0);
        });
    }
}

void TDIB::NoiseCircle(float cx, float cy, float radius, float aspect, TPixel color, float alpha, float glow) {
    TRect box;
    if (!(radius > 0 && aspect > 0 && glow > -1) || !ShapeBox(*this, cx, cy, radius, radius * aspect, box)) return;
    const TInk ink(*this, color, alpha);
    const TGlowCurve curve(glow);
    for (int y = box.Top; y < box.Bottom; ++y) {
        // Heights are scaled to those of a circle, so that one radius serves for the ellipse.
        const float dy = (float(y) - cy) / aspect;
        const auto coverage = [&](TFloats4 columns) {
            const TFloats4 dx = columns - cx;
            return curve(1 - Sqrt(dx * dx + dy * dy) / radius);
        };
        if (FNoise <= 0) {
            PaintRow(*this, y, box.Left, box.Right, ink, coverage);
            continue;
        }
        // The noise belongs to the place, so that a spot looks the same whenever it is repainted.
        PaintRow(*this, y, box.Left, box.Right, ink, [&](TFloats4 columns) {
            alignas(16) uint32_t x[4];
            alignas(16) float noise[4];
            _mm_store_si128(reinterpret_cast<__m128i*>(x), _mm_cvtps_epi32(columns));
            for (int i = 0; i < 4; ++i) {
                // The products are meant to wrap, which unsigned numbers do by rule. Without a
                // stored state, equal places give equal noise in whatever order they are painted.
                uint32_t hash = (x[i] * 0x9E3779B1u) ^ (uint32_t(y) * 0x85EBCA77u);
                hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
                // The hash read as signed gives -1 to 1, scaled by FNoise: 8 allows 1/32 up or
                // down.
                noise[i] = float(int32_t(hash ^ hash >> 13)) * (float(FNoise) / 256 / 2147483648.f);
            }
            const TFloats4 plain = coverage(columns);
            // Noise is added only where the spot has some coverage, otherwise specks would appear
            // in the corners of the box.
            return _mm_and_ps(plain + _mm_load_ps(noise), _mm_cmpgt_ps(plain, _mm_setzero_ps()));
        });
    }
}

void TDIB::FillArc(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha, bool steep) {
    TRect box;
    const float width = radius - innerRadius;
    if (!(width > 0 && radius > 0) || !ShapeBox(*this, cx, cy, radius, radius, box)) return;
    const TInk ink(*this, color, alpha);
    for (int y = box.Top; y < box.Bottom; ++y) {
        const float dy = float(y) - cy;
        PaintRow(*this, y, box.Left, box.Right, ink, [&](TFloats4 columns) {
            const TFloats4 dx = columns - cx;
            const TFloats4 distance = Sqrt(dx * dx + dy * dy);
            // Grows from nothing at the inner radius to full at the outer one, with the last pixel
            // softened. Steep holds it back: halfway there is 0.0625 instead of 0.5.
            TFloats4 t = Max((distance - innerRadius) / width, 0);
            if (steep) t = t * t * t * t;
            return t * Min(radius - distance, 1);
        });
    }
}
