// Transcendental functions, rounding, generators and windows.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "elementary.h"
#include "loops.h"

// One function of one value, as an array function.
#define UNARY(name, T, expression)                  \
    IppStatus name(const T* src, T* dst, int len) { \
        return ForEach(                             \
            len,                                    \
            [=](int i) {                            \
                const T x = src[i];                 \
                dst[i] = expression;                \
            },                                      \
            src, dst);                              \
    }
UNARY(ippsLn_32f_A21, Ipp32f, Ln(x))
UNARY(ippsLn_64f_A50, Ipp64f, Ln(x))
UNARY(ippsLog10_32f_A21, Ipp32f, Ln(x) * std::numbers::log10e)
UNARY(ippsExp_32f_A21, Ipp32f, Exp(x))
UNARY(ippsExp_64f_A50, Ipp64f, Exp(x))
UNARY(ippsTrunc_32f, Ipp32f, std::trunc(x))
UNARY(ippsTrunc_64f, Ipp64f, std::trunc(x))
UNARY(ippsRound_32f, Ipp32f, std::round(x))
UNARY(ippsRound_64f, Ipp64f, std::round(x))

// quarters: 0 for the sine, 1 for the cosine.
template <class T>
static IppStatus Sine(const T* src, T* dst, int len, int quarters) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    bool small = true;
    for (int i = 0; i < len; ++i) small &= std::fabs(src[i]) < T(1e6);
    for (int i = 0; small && i < len; ++i) dst[i] = T(SinOfSmall(src[i], quarters));
    for (int i = 0; !small && i < len; ++i) dst[i] = quarters ? std::cos(src[i]) : std::sin(src[i]);
    return ippStsNoErr;
}
IppStatus ippsSin_32f_A21(const Ipp32f* src, Ipp32f* dst, int len) {
    return Sine(src, dst, len, 0);
}
IppStatus ippsCos_32f_A21(const Ipp32f* src, Ipp32f* dst, int len) {
    return Sine(src, dst, len, 1);
}
IppStatus ippsSin_64f_A50(const Ipp64f* src, Ipp64f* dst, int len) {
    return Sine(src, dst, len, 0);
}
IppStatus ippsCos_64f_A50(const Ipp64f* src, Ipp64f* dst, int len) {
    return Sine(src, dst, len, 1);
}

IppStatus ippsLn_32f_I(Ipp32f* srcDst, int len) {
    return ippsLn_32f_A21(srcDst, srcDst, len);
}
IppStatus ippsExp_32f_I(Ipp32f* srcDst, int len) {
    return ippsExp_32f_A21(srcDst, srcDst, len);
}
IppStatus ippsPowx_32f_A21(const Ipp32f* src, Ipp32f exponent, Ipp32f* dst, int len) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    bool plain = std::fabs(exponent) < infinity;
    for (int i = 0; i < len; ++i) plain &= src[i] > 0 && src[i] < infinity;
    if (!plain)
        return ForEach(
            len, [=](int i) { dst[i] = std::pow(src[i], exponent); }, src, dst);
    // In pieces, so that both loops become vector code, in place too.
    double logs[256];
    for (int done = 0; done < len; done += 256) {
        const int count = std::min(256, len - done);
        for (int i = 0; i < count; ++i) logs[i] = double(exponent) * Ln(src[done + i]);
        for (int i = 0; i < count; ++i) dst[done + i] = Ipp32f(Exp(logs[i]));
    }
    return ippStsNoErr;
}
IppStatus ippsAtan2_32f_A21(const Ipp32f* y, const Ipp32f* x, Ipp32f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Atan2(y[i], x[i]); }, y, x, dst);
}

// ---- Generators
IppStatus ippsVectorSlope_32s(Ipp32s* dst, int len, Ipp32f offset, Ipp32f slope) {
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32s(Nearest(double(offset) + double(slope) * i)); }, dst);
}
IppStatus ippsVectorSlope_32f(Ipp32f* dst, int len, Ipp32f offset, Ipp32f slope) {
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32f(double(offset) + double(slope) * i); }, dst);
}
IppStatus ippsVectorSlope_64f(Ipp64f* dst, int len, Ipp64f offset, Ipp64f slope) {
    return ForEach(
        len, [=](int i) { dst[i] = offset + slope * i; }, dst);
}

template <class T>
static IppStatus Tone(T* dst, int len, T magnitude, T frequency, T* phase) {
    if (const IppStatus status = Check(len, dst, phase)) return status;
    constexpr double turn = 2 * std::numbers::pi;
    if (!(magnitude > 0 && frequency >= 0 && frequency < T(0.5) && *phase >= 0 && *phase < T(turn)))
        return ippStsBadArgErr;
    for (int i = 0; i < len; ++i) dst[i] = T(magnitude * std::cos(turn * frequency * i + double(*phase)));
    const double next = double(*phase) / turn + double(frequency) * len;
    *phase = T((next - std::floor(next)) * turn);
    if (*phase >= T(turn)) *phase = 0;
    return ippStsNoErr;
}
IppStatus ippsTone_Direct_32f(Ipp32f* dst, int len, float magnitude, float frequency, float* phase, IppHintAlgorithm) {
    return Tone(dst, len, magnitude, frequency, phase);
}
IppStatus ippsTone_Direct_64f(Ipp64f* dst, int len, double magnitude, double frequency, double* phase,
                              IppHintAlgorithm) {
    return Tone(dst, len, magnitude, frequency, phase);
}

// The next of a fixed sequence of numbers, 0 to below 1 (a linear congruence, scrambled so that all bits are good).
static double NextRandom(unsigned& seed) {
    seed = seed * 747796405u + 2891336453u;
    unsigned word = ((seed >> ((seed >> 28) + 4)) ^ seed) * 277803737u;
    word ^= word >> 22;
    return word * (1 / 4294967296.0);
}

template <class T>
static IppStatus RandUniform(T* dst, int len, T low, T high, unsigned* seed) {
    if (const IppStatus status = Check(len, dst, seed)) return status;
    for (int i = 0; i < len; ++i) dst[i] = T(low + (double(high) - low) * NextRandom(*seed));
    return ippStsNoErr;
}
template <class T>
static IppStatus RandGauss(T* dst, int len, T mean, T deviation, unsigned* seed) {
    if (const IppStatus status = Check(len, dst, seed)) return status;
    for (int i = 0; i < len; ++i) {
        const double radius = std::sqrt(-2 * std::log(1 - NextRandom(*seed)));
        dst[i] = T(mean + deviation * radius * std::cos(2 * std::numbers::pi * NextRandom(*seed)));
    }
    return ippStsNoErr;
}
IppStatus ippsRandUniform_Direct_32f(Ipp32f* dst, int len, Ipp32f low, Ipp32f high, unsigned* seed) {
    return RandUniform(dst, len, low, high, seed);
}
IppStatus ippsRandUniform_Direct_64f(Ipp64f* dst, int len, Ipp64f low, Ipp64f high, unsigned* seed) {
    return RandUniform(dst, len, low, high, seed);
}
IppStatus ippsRandGauss_Direct_32f(Ipp32f* dst, int len, Ipp32f mean, Ipp32f deviation, unsigned* seed) {
    return RandGauss(dst, len, mean, deviation, seed);
}
IppStatus ippsRandGauss_Direct_64f(Ipp64f* dst, int len, Ipp64f mean, Ipp64f deviation, unsigned* seed) {
    return RandGauss(dst, len, mean, deviation, seed);
}

// ---- Kaiser window
// The modified Bessel function of order 0, by its power series: all terms are positive, so nothing cancels.
static double BesselI0(double x) {
    double sum = 1, term = 1;
    for (int k = 1; term > sum * 1e-17; ++k) {
        term *= (x / 2 / k) * (x / 2 / k);
        sum += term;
    }
    return sum;
}
template <class T>
static IppStatus Kaiser(T* srcDst, int len, double alpha) {
    const double half = (len - 1) / 2.0, scale = 1 / BesselI0(alpha * half);
    return ForEach(
        len,
        [=](int i) {
            srcDst[i] = T(srcDst[i] * scale * BesselI0(alpha * std::sqrt(half * half - (i - half) * (i - half))));
        },
        srcDst);
}
IppStatus ippsWinKaiser_32f_I(Ipp32f* srcDst, int len, float alpha) {
    return Kaiser(srcDst, len, alpha);
}
IppStatus ippsWinKaiser_64f_I(Ipp64f* srcDst, int len, double alpha) {
    return Kaiser(srcDst, len, alpha);
}
