/*
 * Turns a colour or a gradient into rows of premultiplied pixels. The setters choose the kind and,
 * for gradients, store the transform from pixels back to gradient space; the colour table is
 * filled separately through GetTable. Prepare then converts that table and works out whether the
 * paint is opaque or visible, so it has to run after the changes and before Fetch. Fetch only
 * reads this state and finds a table position for each pixel centre.
 */
#include "vector_paint.h"

#include <algorithm>

namespace drawing {

// Channels 0 to 255 in the order red, green, blue; all of them may have a fraction in 128ths.
static uint32_t Premultiplied(int r, int g, int b, int a) {
    // Both factors are in 128ths, so the divisor is 255 * 128 * 128, and half of it is added to
    // round. The largest product, 32640 * 32640, still fits into an int. With inputs in range no
    // colour comes out larger than its alpha.
    const auto scaled = [a](int c) { return uint32_t((c * a + 255 * 64 * 128) / (255 * 128 * 128)); };
    return scaled(b) | scaled(g) << 8 | scaled(r) << 16 | uint32_t(a + 64) / 128 << 24;
}

// Red is in the lowest byte here, whereas the stored pixel has blue there.
void Paint::SetColor(uint32_t c) {
    const auto channel = [c](int shift) { return int(c >> shift & 255) * 128; };
    kind = Kind::Color;
    color = Premultiplied(channel(0), channel(8), channel(16), channel(24));
}

AggGradientEntry* Paint::GetTable() {
    // Set on each call, since the caller writes through the pointer afterwards. Writing through an
    // old pointer after Prepare goes unnoticed until GetTable is called again.
    tableChanged = true;
    return table;
}

// Where a gradient has no extent, everything lies beyond its end.
static Transform Inverse(const Transform& t) {
    const double d = t.Determinant();
    // Sends every pixel to (2, 0), past the end at 1, so the last colour is used. The negated test
    // also catches determinants that aren't numbers.
    if (!(std::fabs(d) > 1e-12 && std::fabs(d) < 1e24)) return {0, 0, 0, 0, 2, 0};
    const Transform linear = {t.yy / d, -t.xy / d, -t.yx / d, t.xx / d, 0, 0};
    const Point shift = linear({-t.dx, -t.dy});
    return {linear.xx, linear.xy, linear.yx, linear.yy, shift.x, shift.y};
}

void Paint::SetLinear(Point from, Point to, const Transform& toPixels) {
    kind = Kind::Linear;
    const Point along = to - from;
    // The inner transform takes (0, 0) to from and (1, 0) to to, with a y axis of the same length
    // at a right angle; its inverse gives the position as x. From (10, 0) to (30, 0) without
    // further transform, x = 20 gives 0.5.
    toGradient = Inverse(Transform{along.x, -along.y, along.y, along.x, from.x, from.y}.Then(toPixels));
}

void Paint::SetRadial(Point centre, Point radii, Point focusPoint, const Transform& toPixels) {
    kind = Kind::Radial;
    radii = {std::fabs(radii.x), std::fabs(radii.y)};
    toGradient = Inverse(Transform{radii.x, 0, 0, radii.y, centre.x, centre.y}.Then(toPixels));
    focus = {(focusPoint.x - centre.x) / radii.x, (focusPoint.y - centre.y) / radii.y};
    const double distance = Length(focus);
    constexpr double most = 0.99;  // inside of the circle, or some points would have no colour
    // A radius of zero makes the focus infinite or not a number; it then falls back to the centre.
    if (!(distance < 1e9))
        focus = {};
    else if (distance > most)
        focus = focus * (most / distance);
}

void Paint::Prepare() {
    if (kind == Kind::Nothing) return;
    if (kind == Kind::Color) {
        opaque = color >> 24 == 255;
        anyAlpha = color >> 24 != 0;
        return;
    }
    if (tableChanged) {
        for (int i = 0; i < 256; ++i) {
            int c[4];
            // Premultiplied relies on this range; larger values would run into neighbouring
            // channels.
            for (int k = 0; k < 4; ++k) c[k] = std::clamp<int>(table[i].Channels[k], 0, 255 * 128);
            colors[i] = Premultiplied(c[0], c[1], c[2], c[3]);
        }
        tableChanged = false;
    }
    // The alpha bits survive the "and" only if each entry has 255, and the "or" is zero only if
    // each has none.
    uint32_t all = 0xFF000000, any = 0;
    for (const uint32_t c : colors) {
        all &= c;
        any |= c;
    }
    opaque = all >> 24 == 255;
    anyAlpha = any >> 24 != 0;
}

void Paint::Fetch(int x, int y, int count, uint32_t* pixels) const {
    if (kind == Kind::Linear)
        FetchLinear(x, y, count, pixels);
    else if (kind == Kind::Radial)
        FetchRadial(x, y, count, pixels);
    else
        std::fill_n(pixels, count, color);
}

// Looks up the colours of four positions, 0 to 1; also beyond, and where there is no number.
static inline void Look(const uint32_t* colors, __m128 t, uint32_t* pixels, int count) {
    const __m128 last = _mm_set1_ps(255);
    // The order of the operands matters: _mm_max_ps returns its second one when the first isn't a
    // number, so such positions get the first colour.
    t = _mm_min_ps(_mm_max_ps(_mm_mul_ps(t, last), _mm_setzero_ps()), last);
    alignas(16) int index[4];
    _mm_store_si128(reinterpret_cast<__m128i*>(index), _mm_cvtps_epi32(t));
    if (count >= 4) {
        for (int i = 0; i < 4; ++i) pixels[i] = colors[index[i]];
    } else {
        for (int i = 0; i < count; ++i) pixels[i] = colors[index[i]];
    }
}

// Four neighbouring positions. Callers work out the start of each group anew in double, so float
// errors don't add up along a row.
static inline __m128 Steps(double start, double step) {
    const __m128 steps = _mm_mul_ps(_mm_setr_ps(0, 1, 2, 3), _mm_set1_ps(float(step)));
    return _mm_add_ps(_mm_set1_ps(float(start)), steps);
}

void Paint::FetchLinear(int x, int y, int count, uint32_t* pixels) const {
    const double start = toGradient({x + 0.5, y + 0.5}).x, step = toGradient.xx;
    // Less than a quarter of a table entry over the whole row, as with a gradient that runs
    // straight down.
    if (std::fabs(step) * count < 1.0 / 1024) {  // the same all along the row
        const float middle = std::fmax(std::fmin(float(start + step * count / 2), 1.0f), 0.0f);
        std::fill_n(pixels, count, colors[_mm_cvtss_si32(_mm_set_ss(middle * 255))]);
        return;
    }
    for (int i = 0; i < count; i += 4) Look(colors, Steps(start + step * i, step), pixels + i, count - i);
}

void Paint::FetchRadial(int x, int y, int count, uint32_t* pixels) const {
    const Point start = toGradient({x + 0.5, y + 0.5}) - focus;
    const double stepX = toGradient.xx, stepY = toGradient.yx;
    if (focus.x == 0 && focus.y == 0) {
        for (int i = 0; i < count; i += 4) {
            const __m128 u = Steps(start.x + stepX * i, stepX), v = Steps(start.y + stepY * i, stepY);
            Look(colors, _mm_sqrt_ps(_mm_add_ps(_mm_mul_ps(u, u), _mm_mul_ps(v, v))), pixels + i, count - i);
        }
        return;
    }
    // How far along the way from the focus through this point to the circle.
    const double room = 1 - Dot(focus, focus);
    const __m128 fx = _mm_set1_ps(float(focus.x)), fy = _mm_set1_ps(float(focus.y));
    const __m128 k = _mm_set1_ps(float(room)), inverse = _mm_set1_ps(float(1 / room));
    for (int i = 0; i < count; i += 4) {
        const __m128 u = Steps(start.x + stepX * i, stepX), v = Steps(start.y + stepY * i, stepY);
        const __m128 along = _mm_add_ps(_mm_mul_ps(u, fx), _mm_mul_ps(v, fy));
        const __m128 squared = _mm_add_ps(_mm_mul_ps(u, u), _mm_mul_ps(v, v));
        const __m128 root = _mm_sqrt_ps(_mm_add_ps(_mm_mul_ps(along, along), _mm_mul_ps(squared, k)));
        Look(colors, _mm_mul_ps(_mm_add_ps(along, root), inverse), pixels + i, count - i);
    }
}

}  // namespace drawing
