// Warps: from each destination pixel back to its source.
#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "exports.h"
#include "image_kernels.h"

namespace {

using Quad = const double (*)[2];

// What passes between WarpInto, the maps and Write counts from the image's edges: pixel 0 spans 0
// to 1 and its centre is 0.5. BilinearMap uses the same type for differences of points.
struct Point {
    double x, y;
};

// (x, y) -> ((a x + b y + c) / w, (d x + e y + f) / w) with w = g x + h y + i
struct Projection {
    double m[9];

    Point operator()(double x, double y) const {
        // Where the denominator is 0 the result is infinite or NaN rather than a trap; Write turns
        // such points away.
        const double w = 1 / (m[6] * x + m[7] * y + m[8]);
        return {(m[0] * x + m[1] * y + m[2]) * w, (m[3] * x + m[4] * y + m[5]) * w};
    }
    // Matrix product, so the right factor acts on the point before the left one does.
    Projection operator*(const Projection& o) const {  // o first
        Projection r = {};
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                for (int k = 0; k < 3; ++k) r.m[3 * i + j] += m[3 * i + k] * o.m[3 * k + j];
        return r;
    }
    // This is the adjugate, without the division by the determinant. The common factor sits in
    // both numerators and in w, so it cancels in operator().
    Projection Inverse() const {  // up to a factor, which doesn't matter
        return {{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                 m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                 m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]}};
    }
    // From the unit square, (0, 0) (1, 0) (1, 1) (0, 1), to the quadrilateral.
    static Projection ToQuad(Quad q, bool affine) {
        const double ax = q[1][0] - q[0][0], ay = q[1][1] - q[0][1];
        // Three corners fix an affine map: (1, 1) lands on q[0] + (q[1] - q[0]) + (q[2] - q[1]) =
        // q[2]. q[3] is not read.
        if (affine) {
            const double bx = q[2][0] - q[1][0], by = q[2][1] - q[1][1];
            return {{ax, bx, q[0][0], ay, by, q[0][1], 0, 0, 1}};
        }
        // How far the corners are from a parallelogram. With both at 0, g and h are 0 too and the
        // map is affine.
        const double sx = q[0][0] - q[1][0] + q[2][0] - q[3][0], sy = q[0][1] - q[1][1] + q[2][1] - q[3][1];
        const double ux = q[1][0] - q[2][0], uy = q[1][1] - q[2][1], vx = q[3][0] - q[2][0], vy = q[3][1] - q[2][1];
        const double area = ux * vy - vx * uy;
        // If corners 1, 2 and 3 lie on one line, area is 0 and these become infinite or NaN, which
        // Warp finds in the finished matrix. Otherwise they make the corners fit: (1, 0) gives
        // (q[1][0] - q[0][0] + g q[1][0] + q[0][0]) / (g + 1) = q[1][0].
        const double g = (sx * vy - vx * sy) / area, h = (ux * sy - sx * uy) / area;
        return {{ax + g * q[1][0], q[3][0] - q[0][0] + h * q[3][0], q[0][0], ay + g * q[1][1],
                 q[3][1] - q[0][1] + h * q[3][1], q[0][1], g, h, 1}};
    }
};

// From a quadrilateral to another, over the unit square, whose points are shares of their sides.
struct BilinearMap {
    Quad from, to;

    static Point Corner(Quad q, int i) { return {q[i][0], q[i][1]}; }
    static Point Minus(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
    static Point Moved(Point a, double share, Point b) { return {a.x + share * b.x, a.y + share * b.y}; }
    static double Cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }

    Point operator()(double x, double y) const {
        // The point is at q0 + s a + t b + s t c.
        const Point q0 = Corner(from, 0), q1 = Corner(from, 1), q2 = Corner(from, 2), q3 = Corner(from, 3);
        // c is q2 - q1 - q3 + q0, what is missing to a parallelogram; it is zero if from is one.
        const Point a = Minus(q1, q0), b = Minus(q3, q0), c = Minus(Minus(q2, q1), b), p = Minus({x, y}, q0);
        // Without s that is a quadratic equation for t. Inside, its left side rises with t in a quadrilateral that
        // turns one way and falls in others: that tells which of two solutions it is.
        const double two = Cross(c, b), one = Cross(a, b) + Cross(p, c), zero = Cross(p, a);
        // Root is also the slope of the left side at the solution, hence the sign taken from the
        // turning direction, the cross product of the diagonals. A negative discriminant gives
        // NaN, which goes through to Write and draws nothing.
        const double root = std::copysign(std::sqrt(one * one - 4 * two * zero), Cross(Minus(q2, q0), Minus(q3, q1)));
        // Both forms are the same solution; the one taken adds numbers of equal sign, so no digits
        // cancel. The first also copes with two = 0: in the unit square one = 1, root = 1 and zero
        // = -y, so t = 2y / 2 = y.
        const double t = one * root >= 0 ? -2 * zero / (one + root) : (root - one) / (2 * two);
        const Point side = Moved(a, t, c), way = Moved(p, -t, b);
        // Either coordinate would give s; dividing by the larger one avoids a side that is
        // vertical or horizontal, where the other is 0.
        const double s = std::fabs(side.x) > std::fabs(side.y) ? way.x / side.x : way.y / side.y;
        // Corners go round the quadrilateral, so the side opposite 0-1 runs from 3 to 2, not from
        // 2 to 3.
        const auto mix = [&](int i) {
            return (1 - t) * ((1 - s) * to[0][i] + s * to[1][i]) + t * ((1 - s) * to[3][i] + s * to[2][i]);
        };
        return {mix(0), mix(1)};
    }
};

// The columns of a row of pixel centres that lie in the quadrilateral.
void RowInQuad(Quad quad, double y, double& from, double& to) {
    // If no side crosses the row these stay as they are, from above to, and the caller sees an
    // empty span. Only the outermost crossings are kept, so a row has one span however often the
    // outline crosses it.
    from = 1e9, to = -1e9;
    for (int i = 0; i < 4; ++i) {
        const double *a = quad[i], *b = quad[(i + 1) % 4];
        // A side counts if just one of its ends is at or above y. That skips horizontal sides, so
        // the division below never has a zero divisor, and a row through a corner gets consistent
        // crossings.
        if ((a[1] <= y) == (b[1] <= y)) continue;
        const double x = a[0] + (y - a[1]) * (b[0] - a[0]) / (b[1] - a[1]);
        from = std::min(from, x);
        to = std::max(to, x);
    }
}

template <int channels>
struct Source {
    // Points at pixel (0, 0) of the whole image, not of the region; the limits below are in the
    // same coordinates. The pixels are borrowed, not copied.
    const Ipp8u* pixels;
    ptrdiff_t step;
    int left, top, right, bottom;  // right and bottom: the last pixels

    Source(const Ipp8u* pixels, IppiSize size, int step, IppiRect roi)
        : pixels(pixels),
          step(step),
          left(std::max(roi.x, 0)),
          top(std::max(roi.y, 0)),
          right(std::min(roi.x + roi.width, size.width) - 1),
          bottom(std::min(roi.y + roi.height, size.height) - 1) {}
    bool IsEmpty() const { return left > right || top > bottom; }

    // Coordinates beyond the region give its nearest edge pixel, so filters can reach past the
    // border without a test of their own. They must not be used on an empty region, where clamp
    // has no valid range.
    __m128 Pixel(int x, int y) const {
        int value = 0;
        // Copies just the pixel's own bytes: with 3 channels the fourth stays 0 and nothing behind
        // the last pixel of a row is read.
        std::memcpy(&value,
                    pixels + std::clamp(y, top, bottom) * step + ptrdiff_t(std::clamp(x, left, right)) * channels,
                    channels);
        const __m128i zero = _mm_setzero_si128(), bytes = _mm_unpacklo_epi8(_mm_cvtsi32_si128(value), zero);
        return _mm_cvtepi32_ps(_mm_unpacklo_epi16(bytes, zero));
    }
    // The conversion cuts towards zero, which is one too high for negative fractions: -0.5 becomes
    // 0, and the comparison takes off 1 to give -1. The value must fit an int; Write's range test
    // sees to that.
    static int Floor(double x) { return int(x) - (x < int(x)); }

    template <int taps>
    __m128 Sum(int x, int y, const float* wx, const float* wy) const {
        __m128 sum = _mm_setzero_ps();
        for (int j = 0; j < taps; ++j) {
            __m128 row = _mm_setzero_ps();
            for (int i = 0; i < taps; ++i) row = row + _mm_set1_ps(wx[i]) * Pixel(x + i, y + j);
            sum = sum + _mm_set1_ps(wy[j]) * row;
        }
        return sum;
    }

    // X and Y count from pixel centres.
    template <int interpolation>
    __m128 At(double x, double y) const {
        // Adding 0.5 goes back to counting from edges: an edge-based 3.7 arrives as 3.2 and gives
        // pixel 3.
        if constexpr (interpolation == IPPI_INTER_NN) return Pixel(Floor(x + 0.5), Floor(y + 0.5));
        // In the outer half of an edge pixel this is one pixel outside: edge-based 0.25 arrives as
        // -0.25, so ix = -1 and fx = 0.75. With left = 0, both neighbours then clamp to pixel 0.
        const int ix = Floor(x), iy = Floor(y);
        const float fx = float(x - ix), fy = float(y - iy);
        if constexpr (interpolation == IPPI_INTER_LINEAR) {
            const __m128 a = Pixel(ix, iy), b = Pixel(ix + 1, iy), c = Pixel(ix, iy + 1), d = Pixel(ix + 1, iy + 1);
            const __m128 u = _mm_set1_ps(fx), above = a + (b - a) * u, below = c + (d - c) * u;
            return above + (below - above) * _mm_set1_ps(fy);
        }
        float wx[6], wy[6];
        if constexpr (interpolation == IPPI_INTER_LANCZOS) {
            const auto weights = [](float t, float* w) {
                float sum = 0;
                // Tap i lies at ix - 2 + i, so its distance from the point is t + 2 - i: t for tap
                // 2, t - 1 for tap 3.
                for (int i = 0; i < 6; ++i) sum += w[i] = float(Lanczos(t + 2 - i));
                // Scaled to a sum of 1, or flat areas would change brightness with the fraction.
                for (int i = 0; i < 6; ++i) w[i] /= sum;
            };
            weights(fx, wx);
            weights(fy, wy);
            return Sum<6>(ix - 2, iy - 2, wx, wy);
        }
        // Catmull-Rom cubic; the weights add up to 1 as they are. At t = 0 they are 0, 1, 0, 0,
        // the pixel itself; at t = 0.5 they are -0.0625, 0.5625, 0.5625, -0.0625.
        const auto weights = [](float t, float* w) {
            w[0] = ((2 - t) * t - 1) * t / 2;
            w[1] = ((3 * t - 5) * t * t + 2) / 2;
            w[2] = ((4 - 3 * t) * t + 1) * t / 2;
            w[3] = (t - 1) * t * t / 2;
        };
        weights(fx, wx);
        weights(fy, wy);
        return Sum<4>(ix - 1, iy - 1, wx, wy);
    }

    // A pixel from a point that counts from the image's edges, if the source reaches there.
    template <int interpolation>
    void Write(Point point, Ipp8u* dst) const {
        // Outside the region dst keeps what it had. The test is a negated "inside" so that NaN
        // fails it as well, and it must come before any conversion to int.
        if (!(point.x >= left && point.x <= right + 1 && point.y >= top && point.y <= bottom + 1)) return;
        const __m128i rounded = _mm_cvtps_epi32(At<interpolation>(point.x - 0.5, point.y - 0.5));
        // Both packs saturate, which cubic and Lanczos need because their negative weights
        // overshoot: 270 becomes 255 and -12 becomes 0.
        const __m128i words = _mm_packs_epi32(rounded, rounded);
        const int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
        std::memcpy(dst, &pixel, channels);
    }
};

// Calls action with the interpolation as a constant; what isn't known is linear.
template <class Action>
void WithInterpolation(int interpolation, Action action) {
    // Other flags are dropped, so IPPI_SUBPIXEL_EDGE has no effect here. IPPI_INTER_SUPER alone
    // leaves 0, and two kinds together match no case; both end up linear.
    switch (interpolation & (IPPI_INTER_NN | IPPI_INTER_LINEAR | IPPI_INTER_CUBIC | IPPI_INTER_LANCZOS)) {
        case IPPI_INTER_NN:
            return action(std::integral_constant<int, IPPI_INTER_NN>());
        case IPPI_INTER_CUBIC:
            return action(std::integral_constant<int, IPPI_INTER_CUBIC>());
        case IPPI_INTER_LANCZOS:
            return action(std::integral_constant<int, IPPI_INTER_LANCZOS>());
        default:
            return action(std::integral_constant<int, IPPI_INTER_LINEAR>());
    }
}

// Back: from points of the destination to those of the source.
template <int channels, class Back>
void WarpInto(Quad corners, const Source<channels>& source, const Back& back, Ipp8u* dst, int dstStep, IppiRect dstROI,
              int interpolation) {
    // The choice is made once per image, and the loops are compiled for each kind, as Write needs
    // it as a template argument.
    WithInterpolation(interpolation, [&](auto mode) {
        for (int y = dstROI.y; y < dstROI.y + dstROI.height; ++y) {
            double from, to;
            RowInQuad(corners, y + 0.5, from, to);
            if (!(from < to)) continue;
            const auto edge = [&](double x) {
                // The first column whose centre is not left of x. For a span from 2.5 to 5.5 that
                // gives 2 and 5, so columns 2, 3 and 4: a centre on the left end is in, one on the
                // right end is out. Clamping as double comes first, since the crossings may be too
                // large for an int.
                return int(std::ceil(std::clamp(x - 0.5, double(dstROI.x), double(dstROI.x) + dstROI.width)));
            };
            // dst is pixel (0, 0) of the destination and dstROI counts from there. No destination
            // size is known, so the caller must keep dstROI within the buffer.
            Ipp8u* const row = dst + ptrdiff_t(y) * dstStep;
            for (int x = edge(from), end = edge(to); x < end; ++x)
                source.template Write<mode>(back(x + 0.5, y + 0.5), row + ptrdiff_t(x) * channels);
        }
    });
}

// The spelling of these names matters: WARP_QUAD pastes them into the names of the functions.
enum class Map { Affine, Perspective, Bilinear };

template <int channels>
IppStatus Warp(Map map, const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect roi, Quad srcQuad, Ipp8u* dst,
               int dstStep, IppiRect dstROI, Quad dstQuad, int interpolation) {
    if (!src || !dst || !srcQuad || !dstQuad) return ippStsNullPtrErr;
    const Source<channels> source(src, srcSize, srcStep, roi);
    if (source.IsEmpty()) return ippStsSizeErr;
    if (map == Map::Bilinear) {
        // BilinearMap keeps pointers to both quadrilaterals, which is enough as they outlive the
        // call.
        WarpInto(dstQuad, source, BilinearMap{dstQuad, srcQuad}, dst, dstStep, dstROI, interpolation);
        return ippStsNoErr;
    }
    const bool affine = map == Map::Affine;
    // Read from the right: destination to unit square, then unit square to source.
    const Projection back = Projection::ToQuad(srcQuad, affine) * Projection::ToQuad(dstQuad, affine).Inverse();
    for (const double value : back.m)
        if (!std::isfinite(value)) return ippStsBadArgErr;
    double corners[4][2];
    std::memcpy(corners, dstQuad, sizeof corners);
    // An affine map has its own fourth corner.
    for (int i = 0; i < 2 && affine; ++i) corners[3][i] = corners[0][i] + corners[2][i] - corners[1][i];
    WarpInto(corners, source, back, dst, dstStep, dstROI, interpolation);
    return ippStsNoErr;
}

template <int channels>
IppStatus WarpAffine(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect roi, Ipp8u* dst, int dstStep,
                     IppiRect dstROI, const double (*c)[3], int interpolation) {
    if (!src || !dst || !c) return ippStsNullPtrErr;
    // Where the corners of the region go. The coefficients count from pixel centres.
    const double left = roi.x, top = roi.y, right = left + roi.width, bottom = top + roi.height;
    const double from[4][2] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    double to[4][2];
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 2; ++k)
            to[i][k] = c[k][0] * (from[i][0] - 0.5) + c[k][1] * (from[i][1] - 0.5) + c[k][2] + 0.5;
    // With a determinant of 0 the region collapses to a line or a point, and there is no way back
    // from it.
    if (c[0][0] * c[1][1] == c[0][1] * c[1][0]) return ippStsBadArgErr;
    return Warp<channels>(Map::Affine, src, srcSize, srcStep, roi, from, dst, dstStep, dstROI, to, interpolation);
}

template <int channels>
IppStatus Remap(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect roi, const Ipp32f* xMap, int xMapStep,
                const Ipp32f* yMap, int yMapStep, Ipp8u* dst, int dstStep, IppiSize dstSize, int interpolation) {
    if (!src || !xMap || !yMap || !dst) return ippStsNullPtrErr;
    const Source<channels> source(src, srcSize, srcStep, roi);
    if (source.IsEmpty() || dstSize.width < 1 || dstSize.height < 1) return ippStsSizeErr;
    const auto row = [](const Ipp32f* map, int step, int y) {
        // Steps are in bytes, so the row is found on a byte pointer and only then read as floats.
        return reinterpret_cast<const Ipp32f*>(reinterpret_cast<const Ipp8u*>(map) + ptrdiff_t(y) * step);
    };
    WithInterpolation(interpolation, [&](auto mode) {
        for (int y = 0; y < dstSize.height; ++y)
            for (int x = 0; x < dstSize.width; ++x)
                source.template Write<mode>({row(xMap, xMapStep, y)[x] + 0.5, row(yMap, yMapStep, y)[x] + 0.5},
                                            dst + ptrdiff_t(y) * dstStep + ptrdiff_t(x) * channels);
    });
    return ippStsNoErr;
}

}  // namespace

#define WARP_QUAD(map, channels)                                                                                      \
    IppStatus ippiWarp##map##Quad_8u_C##channels##R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI, \
                                                    Quad srcQuad, Ipp8u* dst, int dstStep, IppiRect dstROI,           \
                                                    Quad dstQuad, int interpolation) {                                \
        return Warp<channels>(Map::map, src, srcSize, srcStep, srcROI, srcQuad, dst, dstStep, dstROI, dstQuad,        \
                              interpolation);                                                                         \
    }
#define WARPS(channels)                                                                                              \
    WARP_QUAD(Affine, channels)                                                                                      \
    WARP_QUAD(Perspective, channels)                                                                                 \
    WARP_QUAD(Bilinear, channels)                                                                                    \
    IppStatus ippiWarpAffine_8u_C##channels##R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI,     \
                                               Ipp8u* dst, int dstStep, IppiRect dstROI, const double(*coeffs)[3],   \
                                               int interpolation) {                                                  \
        return WarpAffine<channels>(src, srcSize, srcStep, srcROI, dst, dstStep, dstROI, coeffs, interpolation);     \
    }                                                                                                                \
    IppStatus ippiRemap_8u_C##channels##R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI,          \
                                          const Ipp32f* xMap, int xMapStep, const Ipp32f* yMap, int yMapStep,        \
                                          Ipp8u* dst, int dstStep, IppiSize dstSize, int interpolation) {            \
        return Remap<channels>(src, srcSize, srcStep, srcROI, xMap, xMapStep, yMap, yMapStep, dst, dstStep, dstSize, \
                               interpolation);                                                                       \
    }
// Five functions for each channel count.
WARPS(3)
WARPS(4)

IppStatus ippiRotateCenter_8u_C4R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI, Ipp8u* dst,
                                  int dstStep, IppiRect dstROI, double angle, double xCenter, double yCenter,
                                  int interpolation) {
    const double radians = angle * std::numbers::pi / 180, c = std::cos(radians), s = std::sin(radians);
    // The last column keeps the centre in place: c xCenter + s yCenter plus it is xCenter. With
    // rows counted downwards, a positive angle turns counterclockwise: at 90 degrees, one right of
    // the centre goes to one above it.
    const double coeffs[2][3] = {{c, s, xCenter - c * xCenter - s * yCenter},
                                 {-s, c, yCenter + s * xCenter - c * yCenter}};
    return WarpAffine<4>(src, srcSize, srcStep, srcROI, dst, dstStep, dstROI, coeffs, interpolation);
}
