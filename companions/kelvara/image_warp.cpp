// Quadrilaterals onto others, from each destination pixel back to its source.
#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "exports.h"

namespace {

using Quad = const double (*)[2];

// (x, y) -> ((a x + b y + c) / w, (d x + e y + f) / w) with w = g x + h y + i
struct Projection {
    double m[9];

    Projection operator*(const Projection& o) const {  // o first
        Projection r = {};
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                for (int k = 0; k < 3; ++k) r.m[3 * i + j] += m[3 * i + k] * o.m[3 * k + j];
        return r;
    }
    Projection Inverse() const {  // up to a factor, which doesn't matter
        return {{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                 m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                 m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]}};
    }
    // From the unit square, (0, 0) (1, 0) (1, 1) (0, 1), to the quadrilateral.
    static Projection ToQuad(Quad q, bool affine) {
        const double ax = q[1][0] - q[0][0], ay = q[1][1] - q[0][1];
        if (affine) {
            const double bx = q[2][0] - q[1][0], by = q[2][1] - q[1][1];
            return {{ax, bx, q[0][0], ay, by, q[0][1], 0, 0, 1}};
        }
        const double sx = q[0][0] - q[1][0] + q[2][0] - q[3][0], sy = q[0][1] - q[1][1] + q[2][1] - q[3][1];
        const double ux = q[1][0] - q[2][0], uy = q[1][1] - q[2][1], vx = q[3][0] - q[2][0], vy = q[3][1] - q[2][1];
        const double area = ux * vy - vx * uy;
        const double g = (sx * vy - vx * sy) / area, h = (ux * sy - sx * uy) / area;
        return {{ax + g * q[1][0], q[3][0] - q[0][0] + h * q[3][0], q[0][0], ay + g * q[1][1],
                 q[3][1] - q[0][1] + h * q[3][1], q[0][1], g, h, 1}};
    }
};

// The columns of a row of pixel centres that lie in the quadrilateral.
void RowInQuad(Quad quad, double y, double& from, double& to) {
    from = 1e9, to = -1e9;
    for (int i = 0; i < 4; ++i) {
        const double *a = quad[i], *b = quad[(i + 1) % 4];
        if ((a[1] <= y) == (b[1] <= y)) continue;
        const double x = a[0] + (y - a[1]) * (b[0] - a[0]) / (b[1] - a[1]);
        from = std::min(from, x);
        to = std::max(to, x);
    }
}

struct Source {
    const Ipp8u* pixels;
    ptrdiff_t step;
    int left, top, right, bottom;  // right and bottom: the last pixels

    __m128 Pixel(int x, int y) const {
        int value;
        std::memcpy(&value, pixels + std::clamp(y, top, bottom) * step + ptrdiff_t(std::clamp(x, left, right)) * 4, 4);
        const __m128i zero = _mm_setzero_si128(), bytes = _mm_unpacklo_epi8(_mm_cvtsi32_si128(value), zero);
        return _mm_cvtepi32_ps(_mm_unpacklo_epi16(bytes, zero));
    }
    static int Floor(double x) { return int(x) - (x < int(x)); }

    // X and Y count from pixel centres.
    template <int interpolation>
    __m128 At(double x, double y) const {
        if constexpr (interpolation == IPPI_INTER_NN) return Pixel(Floor(x + 0.5), Floor(y + 0.5));
        const int ix = Floor(x), iy = Floor(y);
        const float fx = float(x - ix), fy = float(y - iy);
        if constexpr (interpolation == IPPI_INTER_LINEAR) {
            const __m128 a = Pixel(ix, iy), b = Pixel(ix + 1, iy), c = Pixel(ix, iy + 1), d = Pixel(ix + 1, iy + 1);
            const __m128 u = _mm_set1_ps(fx), above = a + (b - a) * u, below = c + (d - c) * u;
            return above + (below - above) * _mm_set1_ps(fy);
        }
        const auto weights = [](float t, float* w) {
            w[0] = ((2 - t) * t - 1) * t / 2;
            w[1] = ((3 * t - 5) * t * t + 2) / 2;
            w[2] = ((4 - 3 * t) * t + 1) * t / 2;
            w[3] = (t - 1) * t * t / 2;
        };
        float wx[4], wy[4];
        weights(fx, wx);
        weights(fy, wy);
        __m128 sum = _mm_setzero_ps();
        for (int j = 0; j < 4; ++j) {
            __m128 row = _mm_setzero_ps();
            for (int i = 0; i < 4; ++i) row = row + _mm_set1_ps(wx[i]) * Pixel(ix - 1 + i, iy - 1 + j);
            sum = sum + _mm_set1_ps(wy[j]) * row;
        }
        return sum;
    }
};

template <int interpolation>
void WarpRow(const Source& source, const Projection& back, double y, int from, int to, Ipp8u* row) {
    const double* m = back.m;
    for (int i = from; i < to; ++i) {
        const double x = i + 0.5, w = 1 / (m[6] * x + m[7] * y + m[8]);
        const double u = (m[0] * x + m[1] * y + m[2]) * w, v = (m[3] * x + m[4] * y + m[5]) * w;
        if (!(u >= source.left && u <= source.right + 1 && v >= source.top && v <= source.bottom + 1)) continue;
        const __m128i rounded = _mm_cvtps_epi32(source.At<interpolation>(u - 0.5, v - 0.5));
        const __m128i words = _mm_packs_epi32(rounded, rounded);
        const int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
        std::memcpy(row + ptrdiff_t(i) * 4, &pixel, 4);
    }
}

IppStatus Warp(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect roi, Quad srcQuad, Ipp8u* dst, int dstStep,
               IppiRect dstROI, Quad dstQuad, int interpolation, bool affine) {
    if (!src || !dst || !srcQuad || !dstQuad) return ippStsNullPtrErr;
    const int right = std::min(roi.x + roi.width, srcSize.width), bottom = std::min(roi.y + roi.height, srcSize.height);
    const Source source = {src, srcStep, std::max(roi.x, 0), std::max(roi.y, 0), right - 1, bottom - 1};
    if (source.left > source.right || source.top > source.bottom) return ippStsSizeErr;
    const Projection back = Projection::ToQuad(srcQuad, affine) * Projection::ToQuad(dstQuad, affine).Inverse();
    for (const double value : back.m)
        if (!std::isfinite(value)) return ippStsBadArgErr;
    // An affine map has its own fourth corner.
    double corners[4][2];
    std::memcpy(corners, dstQuad, sizeof corners);
    for (int i = 0; i < 2 && affine; ++i) corners[3][i] = corners[0][i] + corners[2][i] - corners[1][i];

    const int mode = interpolation & (IPPI_INTER_NN | IPPI_INTER_LINEAR | IPPI_INTER_CUBIC);
    const auto warp = mode == IPPI_INTER_NN      ? WarpRow<IPPI_INTER_NN>
                      : mode == IPPI_INTER_CUBIC ? WarpRow<IPPI_INTER_CUBIC>
                                                 : WarpRow<IPPI_INTER_LINEAR>;
    for (int y = dstROI.y; y < dstROI.y + dstROI.height; ++y) {
        double from, to;
        RowInQuad(corners, y + 0.5, from, to);
        const auto edge = [&](double x) {
            return int(std::ceil(std::clamp(x - 0.5, double(dstROI.x), double(dstROI.x) + dstROI.width)));
        };
        if (from < to) warp(source, back, y + 0.5, edge(from), edge(to), dst + ptrdiff_t(y) * dstStep);
    }
    return ippStsNoErr;
}

}  // namespace

IppStatus ippiWarpAffineQuad_8u_C4R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI, Quad srcQuad,
                                    Ipp8u* dst, int dstStep, IppiRect dstROI, Quad dstQuad, int interpolation) {
    return Warp(src, srcSize, srcStep, srcROI, srcQuad, dst, dstStep, dstROI, dstQuad, interpolation, true);
}
IppStatus ippiWarpPerspectiveQuad_8u_C4R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI, Quad srcQuad,
                                         Ipp8u* dst, int dstStep, IppiRect dstROI, Quad dstQuad, int interpolation) {
    return Warp(src, srcSize, srcStep, srcROI, srcQuad, dst, dstStep, dstROI, dstQuad, interpolation, false);
}
