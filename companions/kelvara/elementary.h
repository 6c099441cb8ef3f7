#pragma once
// Elementary functions in double precision, without a branch, so that a loop over an array becomes vector code. They
// run in the SSE unit: results don't depend on how the x87 unit rounds, as those of the C library do here.
// All but one are good to about 1e-15 of the result; the series are the plain Taylor series, over ranges where they are
// short.
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

// x + roundToInteger is x rounded to the nearest integer, ties to even, in the lowest bits of the sum.
constexpr double roundToInteger = 6755399441055744.0;  // 1.5 * 2^52

inline double Nearest(double x) {
    return std::fabs(x) < 4503599627370496.0 ? x + roundToInteger - roundToInteger : x;
}

inline double Ln(double x) {
    // x = 2^exponent * m with m between sqrt(1/2) and sqrt(2); ln m = 2 atanh((m - 1) / (m + 1))
    constexpr int64_t rootOfHalf = std::bit_cast<int64_t>(std::numbers::sqrt2 / 2), one = int64_t(1023) << 52;
    const uint64_t moved = uint64_t(std::bit_cast<int64_t>(x) - rootOfHalf + one);
    const double m = std::bit_cast<double>((moved & ((uint64_t(1) << 52) - 1)) + uint64_t(rootOfHalf));
    const double exponent = std::bit_cast<double>((moved >> 52) | 0x4330000000000000) - (4503599627370496.0 + 1023);
    const double s = (m - 1) / (m + 1), s2 = s * s;
    double sum = 1.0 / 21;
    for (int k = 19; k > 0; k -= 2) sum = sum * s2 + 1.0 / k;
    const double result = exponent * std::numbers::ln2 + 2 * s * sum;
    return x > 0 ? (x < infinity ? result : infinity) : x == 0 ? -infinity : notANumber;
}

inline double Exp(double x) {
    // x = n ln 2 + r
    const double clamped = x > 709.79 ? 709.79 : x < -708.4 ? -708.4 : x;
    const double shifted = clamped * std::numbers::log2e + roundToInteger, n = shifted - roundToInteger;
    const double r = clamped - n * 0x1.62e42feep-1 - n * 0x1.a39ef35793c76p-33;
    double sum = 1;
    for (int k = 13; k > 0; --k) sum = 1 + sum * r * (1.0 / k);
    // In two steps: 2^n alone would leave the range at its upper end.
    const double half = std::bit_cast<double>((std::bit_cast<uint64_t>(shifted - 1) + 1023) << 52);
    const double result = sum * half * 2;
    return x < -708.4 ? 0 : x > 709.79 ? infinity : x == x ? result : x;
}

// Exp(x) - 1, and the hyperbolic tangent by that. Near 0 they are good to 1e-10 of the result.
inline double Expm1(double x) {
    return std::fabs(x) < 1e-5 ? x + x * x / 2 : Exp(x) - 1;
}
inline double Tanh(double x) {
    const double doubled = std::fabs(x) > 20 ? 40 : 2 * std::fabs(x), e = Expm1(doubled);
    return std::copysign(e / (e + 2), x);
}

// The sine of x + quarters * pi / 2, for angles up to about a million.
inline double SinOfSmall(double x, int quarters) {
    const double shifted = x * (2 / std::numbers::pi) + roundToInteger, n = shifted - roundToInteger;
    // pi / 2 in three parts, the first two short enough for exact products
    const double r = x - n * 0x1.921fb54400000p+0 - n * 0x1.0b4611a600000p-34 - n * 0x1.3198a2e037073p-69;
    const double r2 = r * r;
    double sine = 1, cosine = 1;
    for (int k = 16; k > 0; k -= 2) sine = 1 - sine * r2 * (1.0 / (k * (k + 1)));
    for (int k = 16; k > 0; k -= 2) cosine = 1 - cosine * r2 * (1.0 / (k * (k - 1)));
    const uint64_t quarter = std::bit_cast<uint64_t>(shifted) + uint64_t(quarters);
    const double result = quarter & 1 ? cosine : sine * r;
    return std::bit_cast<double>(std::bit_cast<uint64_t>(result) ^ (quarter & 2) << 62);
}

inline double Atan2(double y, double x) {
    const double ay = std::fabs(y), ax = std::fabs(x), low = ay < ax ? ay : ax, high = ay < ax ? ax : ay;
    const double ratio = high == 0 ? 0 : low == high ? 1 : low / high;
    // A small angle from the nearest of the angles 0, 1/2 and pi/4, whose tangents are known
    constexpr double tanHalf = 0.54630248984379051;
    const double known = ratio < 0.255 ? 0 : ratio < 0.75 ? tanHalf : 1;
    const double angle = ratio < 0.255 ? 0 : ratio < 0.75 ? 0.5 : std::numbers::pi / 4;
    const double t = (ratio - known) / (1 + ratio * known), t2 = t * t;
    double sum = -1.0 / 27;
    for (int k = 25; k > 0; k -= 2) sum = sum * t2 + (k % 4 == 1 ? 1.0 : -1.0) / k;
    double result = angle + t * sum;
    result = ay > ax ? std::numbers::pi / 2 - result : result;
    result = std::bit_cast<int64_t>(x) < 0 ? std::numbers::pi - result : result;
    return x == x && y == y ? std::copysign(result, y) : notANumber;
}

// The same in single precision, which is several times as fast.
inline float Atan2(float y, float x) {
    const float ay = std::fabs(y), ax = std::fabs(x), low = ay < ax ? ay : ax, high = ay < ax ? ax : ay;
    const float ratio = high == 0 ? 0 : low == high ? 1 : low / high;
    constexpr float tanHalf = 0.54630248984379051F, quarter = float(std::numbers::pi / 4);
    const float known = ratio < 0.255F ? 0 : ratio < 0.75F ? tanHalf : 1;
    const float angle = ratio < 0.255F ? 0 : ratio < 0.75F ? 0.5F : quarter;
    const float t = (ratio - known) / (1 + ratio * known), t2 = t * t;
    float sum = -1.0F / 11;
    for (int k = 9; k > 0; k -= 2) sum = sum * t2 + (k % 4 == 1 ? 1.0F : -1.0F) / float(k);
    float result = angle + t * sum;
    result = ay > ax ? 2 * quarter - result : result;
    result = std::bit_cast<int32_t>(x) < 0 ? 4 * quarter - result : result;
    return x == x && y == y ? std::copysign(result, y) : float(notANumber);
}
