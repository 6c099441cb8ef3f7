// The shapes of round controls: shading that turns around a centre, and sectors.
#include "graphics/ShapeRows.h"

constexpr float pi = 3.14159265f;

// Keeps dx / dy finite, and 0 / 0 from arising at the centre. The row through the centre thereby
// counts as lying below it.
static float NotZero(float dy) {
    return dy == 0 ? 1 / 65536.f : dy;
}

// Paints the mask's coverage outside the sector between the two angles. They are in radians, from
// 0 at the right counterclockwise: pi / 2 is up. The mask must have 8 bits, and x, y is where its
// corner goes.
void TDIB::FillShapeFromMask(const TDIB& mask, int x, int y, float cx, float cy, float angleFrom, float angleTo,
                             TPixel color, float alpha) {
    if (mask.GetBitCount() != 8) return;
    TRect source = mask.GetBoundsRect();
    if (!mask.ClipCopyRect(*this, x, y, source)) return;
    const TInk ink(*this, color, alpha);
    const float middle = (angleFrom + angleTo) / 2, half = (angleTo - angleFrom) / 2;
    for (int row = 0; row < source.Height(); ++row) {
        const uint8_t* values = mask.ReadRow(source.Top + row) + source.Left;
        const float dy = NotZero(float(y + row) - cy);
        const float turn = middle - (dy < 0 ? pi / 2 : pi * 3 / 2);
        PaintRow(*this, y + row, x, x + source.Width(), ink, [&](TFloats4 columns) {
            const TFloats4 dx = columns - cx;
            // From the middle of the sector, either way round.
            const TFloats4 turned = turn - Atan(dx / dy);
            // Subtracts the nearest whole number of turns, so that the sector may cross the zero
            // angle. A turned of 5 becomes -1.283, and the distance from the middle 1.283.
            const TFloats4 angle = Abs(turned - Floor(turned / (2 * pi) + 0.5f) * (2 * pi));
            const TFloats4 distance = Sqrt(dx * dx + dy * dy);
            // The sector itself is left out. A full one leaves nothing, not even a seam; an empty one hides nothing.
            const TFloats4 outside = _mm_max_ps((angle - half) * distance + 0.5f, 1 - 2 * half * distance);
            // Angles times the distance are lengths in pixels, which makes the edges one pixel
            // soft at whatever radius.
            const TFloats4 coverage = Max(Min(_mm_min_ps(outside, 2 * (pi - half) * distance), 1), 0);
            alignas(16) int first[4];
            _mm_store_si128(reinterpret_cast<__m128i*>(first), _mm_cvtps_epi32(columns));
            const int at = first[0] - x, last = source.Width() - 1;
            // The columns come in fours and the last group may reach past the mask. With a width
            // of 6, a group from 4 reads 4, 5, 5, 5.
            const auto value = [&](int i) { return float(values[std::min(at + i, last)]); };
            return coverage * _mm_setr_ps(value(0), value(1), value(2), value(3)) / 255.f;
        });
    }
}

void TDIB::DrawShape(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha, float frequency,
                     int flags, float angleOffset, float ringRate, float ringDepth, float contrast) {
    TRect box;
    // Written so that a radius that is NaN is refused too.
    if (!(radius > 0) || !ShapeBox(*this, cx, cy, radius, radius, box)) return;
    const bool ring = innerRadius > 0;
    const float hole = std::max(innerRadius - 1, 1 / 1024.f);
    const TInk ink(*this, color, alpha);
    // 1 at whole phases, 0 halfway between them; a phase of 0.25 gives 0.5.
    const auto triangle = [](TFloats4 phase) { return Abs(2 * (phase - Floor(phase)) - 1.f); };

    for (int y = box.Top; y < box.Bottom; ++y) {
        const float dy = float(y) - cy, slope = NotZero(dy);
        // Atan covers half a turn, and this joins the halves above and below the centre. The
        // remaining jump, at the right, is a full turn, so it can't be seen if frequency is a
        // whole number.
        const float start = angleOffset + (slope > 0 ? pi * 3 : pi * 2);
        const auto coverage = [&](TFloats4 columns) {
            const TFloats4 dx = columns - cx;
            const TFloats4 distance = Sqrt(dx * dx + dy * dy);
            TFloats4 shade;
            if (flags & 0x20) {
                // 0 straight above and below the centre, near 1 at its sides, and 0.5 on the
                // diagonals, where the tangent is 1.
                const TFloats4 tangent = dx / slope;
                shade = Atan(tangent * tangent) * (2 / pi);
            } else {
                shade = triangle((Atan(dx / slope) + start) * (frequency / (2 * pi)));
                if (!(flags & 1)) shade *= shade;
            }
            // A negative contrast cuts off the dark end and stretches the rest, so that 1 stays 1:
            // at -0.5, 0.75 becomes 0.5. At -1 the divisor would be zero.
            if (contrast <= -1)
                shade = _mm_setzero_ps();
            else if (contrast < 0)
                shade = Max(shade + contrast, 0) / (contrast + 1);
            if (flags & 2) shade *= shade;
            if (flags & 4) shade = shade * shade * (shade - 2.f) * (shade - 2.f);
            if (contrast > 0) shade += contrast;
            if (flags & 8) {
                // Full at the rim and fading to nothing at the centre; halfway the factor is 0.75.
                const TFloats4 inwards = 1 - distance / radius;
                shade *= 1 - inwards * inwards;
            }
            if (flags & 0x10) shade *= 1 - ringDepth * triangle(distance * (ringRate / 2));
            TFloats4 edge = Min(radius - distance, 1);
            if (ring) edge = Max(edge, 0) * Max(Min(distance - innerRadius + 1.f, 1), 0);
            return Max(edge, 0) * shade;
        };
        if (!ring) {
            PaintRow(*this, y, box.Left, box.Right, ink, coverage);
            continue;
        }
        // Half the width of the hole in this row, less half a pixel for rounding. In rows that
        // miss the hole it is negative, and the two pieces meet at middle without painting a
        // column twice.
        const float inner = std::sqrt(std::max(hole * hole - dy * dy, 0.f)) - 0.5f;
        const int middle = std::clamp(RoundCoordinate(cx), box.Left, box.Right);
        PaintRow(*this, y, box.Left, std::min(RoundCoordinate(cx - inner) + 1, middle), ink, coverage);
        PaintRow(*this, y, std::max(RoundCoordinate(cx + inner), middle), box.Right, ink, coverage);
    }
}
