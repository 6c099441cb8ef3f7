// Transcendental functions, rounding, generators and windows.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "elementary.h"
#include "loops.h"
#include "precise.h"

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
// Computed in double precision all are good to the last bit of a float: one serves for every number of correct bits.
#define SAME(name, other, T)                        \
    IppStatus name(const T* src, T* dst, int len) { \
        return other(src, dst, len);                \
    }
// Defines the A21 function from the expression and lets A11 and A24 forward to it, so the three
// give identical results.
#define SINGLE(function, expression)                     \
    UNARY(function##_32f_A21, Ipp32f, expression)        \
    SAME(function##_32f_A11, function##_32f_A21, Ipp32f) \
    SAME(function##_32f_A24, function##_32f_A21, Ipp32f)
// Log10 is the natural logarithm times log10(e). The cube root is Exp(Ln(|x|) / 3) with the sign
// of x put back, as a logarithm takes no negative values: for -8, Ln(8) / 3 is 0.693, Exp makes 2
// of it and copysign -2.
SINGLE(ippsLn, Ln(x))
SINGLE(ippsLog10, Ln(x) * std::numbers::log10e)
SINGLE(ippsExp, Exp(x))
SINGLE(ippsExpm1, Expm1(x))
SINGLE(ippsTanh, Tanh(x))
SINGLE(ippsCbrt, std::copysign(Exp(Ln(std::fabs(x)) / 3), double(x)))
SINGLE(ippsAtan, Atan2(double(x), 1.0))
SINGLE(ippsSqrt, std::sqrt(x))
UNARY(ippsInv_32f_A24, Ipp32f, 1 / x)
SAME(ippsInv_32f_A21, ippsInv_32f_A24, Ipp32f)
UNARY(ippsLn_64f_A50, Ipp64f, Ln(x))
UNARY(ippsLog10_64f_A50, Ipp64f, Ln(x) * std::numbers::log10e)
UNARY(ippsExp_64f_A50, Ipp64f, Exp(x))
SAME(ippsSqrt_64f_A50, ippsSqrt_64f, Ipp64f)
SAME(ippsSqrt_64f_A53, ippsSqrt_64f, Ipp64f)

#define PRECISE(name, expression)                             \
    IppStatus name(const Ipp64f* src, Ipp64f* dst, int len) { \
        const ExtendedPrecision precision;                    \
        return ForEach(                                       \
            len,                                              \
            [=](int i) {                                      \
                const long double x = src[i];                 \
                dst[i] = double(expression);                  \
            },                                                \
            src, dst);                                        \
    }
PRECISE(ippsLn_64f_A53, std::log(x))
PRECISE(ippsLog10_64f_A53, std::log10(x))
PRECISE(ippsExp_64f_A53, std::exp(x))
PRECISE(ippsAtan_64f_A53, std::atan(x))
PRECISE(ippsSin_64f_A53, PreciseSine(double(x), 0))
PRECISE(ippsCos_64f_A53, PreciseSine(double(x), 1))

IppStatus ippsLn_64f32f(const Ipp64f* src, Ipp32f* dst, int len) {
    // Written out because the macros above use one type for both source and result.
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32f(Ln(src[i])); }, src, dst);
}
IppStatus ippsExp_32f64f(const Ipp32f* src, Ipp64f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Exp(src[i]); }, src, dst);
}
IppStatus ippsArctan_32f_I(Ipp32f* srcDst, int len) {
    return ippsAtan_32f_A21(srcDst, srcDst, len);
}

// trunc drops the fraction towards zero. std::round takes halves away from zero, so 2.5 gives 3
// and -2.5 gives -3, whatever the current rounding mode is.
UNARY(ippsTrunc_32f, Ipp32f, std::trunc(x))
UNARY(ippsTrunc_64f, Ipp64f, std::trunc(x))
UNARY(ippsRound_32f, Ipp32f, std::round(x))
UNARY(ippsRound_64f, Ipp64f, std::round(x))

// quarters: 0 for the sine, 1 for the cosine.
template <class T>
static IppStatus Sine(const T* src, T* dst, int len, int quarters) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    bool small = true;
    // Looks at the whole array before anything is written, since dst may be src. A NaN fails the
    // comparison too and so counts as not small. The &= keeps the loop free of branches.
    for (int i = 0; i < len; ++i) small &= std::fabs(src[i]) < T(1e6);
    // One loop serves the whole array: a single value of 1e6 or more sends its neighbours through
    // PreciseSine as well.
    for (int i = 0; small && i < len; ++i) dst[i] = T(SinOfSmall(src[i], quarters));
    if (small) return ippStsNoErr;
    // Declared ahead of the loop, so that it lives until the last value is done.
    const ExtendedPrecision precision;
    for (int i = 0; i < len; ++i) dst[i] = T(PreciseSine(src[i], quarters));
    return ippStsNoErr;
}
IppStatus ippsSin_32f_A21(const Ipp32f* src, Ipp32f* dst, int len) {
    return Sine(src, dst, len, 0);
}
IppStatus ippsCos_32f_A21(const Ipp32f* src, Ipp32f* dst, int len) {
    // The cosine is the sine a quarter turn further on, so both share one template and differ in
    // this argument.
    return Sine(src, dst, len, 1);
}
IppStatus ippsSin_64f_A50(const Ipp64f* src, Ipp64f* dst, int len) {
    return Sine(src, dst, len, 0);
}
IppStatus ippsCos_64f_A50(const Ipp64f* src, Ipp64f* dst, int len) {
    return Sine(src, dst, len, 1);
}
SAME(ippsSin_32f_A11, ippsSin_32f_A21, Ipp32f)
SAME(ippsSin_32f_A24, ippsSin_32f_A21, Ipp32f)
SAME(ippsCos_32f_A11, ippsCos_32f_A21, Ipp32f)
SAME(ippsCos_32f_A24, ippsCos_32f_A21, Ipp32f)
SAME(ippsSin_64f_A26, ippsSin_64f_A50, Ipp64f)
SAME(ippsCos_64f_A26, ippsCos_64f_A50, Ipp64f)

#define SINE_AND_COSINE(suffix, T)                                                  \
    IppStatus ippsSinCos_##suffix(const T* src, T* sine, T* cosine, int len) {      \
        const ExtendedPrecision precision;                                          \
        return ForEach(                                                             \
            len,                                                                    \
            [=](int i) {                                                            \
                const double x = src[i]; /* the source may be one of the results */ \
                sine[i] = T(PreciseSine(x, 0));                                     \
                cosine[i] = T(PreciseSine(x, 1));                                   \
            },                                                                      \
            src, sine, cosine);                                                     \
    }
SINE_AND_COSINE(32f_A11, Ipp32f)
SINE_AND_COSINE(32f_A21, Ipp32f)
SINE_AND_COSINE(32f_A24, Ipp32f)
SINE_AND_COSINE(64f_A26, Ipp64f)
SINE_AND_COSINE(64f_A50, Ipp64f)
SINE_AND_COSINE(64f_A53, Ipp64f)

IppStatus ippsLn_32f_I(Ipp32f* srcDst, int len) {
    return ippsLn_32f_A21(srcDst, srcDst, len);
}
IppStatus ippsExp_32f_I(Ipp32f* srcDst, int len) {
    return ippsExp_32f_A21(srcDst, srcDst, len);
}
IppStatus ippsPowx_32f_A21(const Ipp32f* src, Ipp32f exponent, Ipp32f* dst, int len) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    // The fast way below needs a logarithm, so it takes only a finite exponent and finite values
    // above 0. Zeros, negative values, infinities and NaNs send the whole array to std::pow, which
    // has rules for them: -2 to the power 3 is -8, though -2 has no real logarithm.
    bool plain = std::fabs(exponent) < infinity;
    for (int i = 0; i < len; ++i) plain &= src[i] > 0 && src[i] < infinity;
    if (!plain)
        return ForEach(
            len, [=](int i) { dst[i] = std::pow(src[i], exponent); }, src, dst);
    // In pieces, so that both loops become vector code, in place too.
    double logs[256];
    // Computes Exp(exponent * Ln(x)): for 4 to the power 0.5 that is Exp(0.5 * 1.386), or 2. A
    // length of 600 is done as 256, 256 and 88. The logs stay double because an error in them is
    // multiplied by the exponent and then shows up as a relative error of the result.
    for (int done = 0; done < len; done += 256) {
        const int count = std::min(256, len - done);
        for (int i = 0; i < count; ++i) logs[i] = double(exponent) * Ln(src[done + i]);
        for (int i = 0; i < count; ++i) dst[done + i] = Ipp32f(Exp(logs[i]));
    }
    return ippStsNoErr;
}
IppStatus ippsPowx_32f_A11(const Ipp32f* src, Ipp32f exponent, Ipp32f* dst, int len) {
    return ippsPowx_32f_A21(src, exponent, dst, len);
}
IppStatus ippsPowx_32f_A24(const Ipp32f* src, Ipp32f exponent, Ipp32f* dst, int len) {
    return ippsPowx_32f_A21(src, exponent, dst, len);
}
IppStatus ippsPowx_64f_A53(const Ipp64f* src, Ipp64f exponent, Ipp64f* dst, int len) {
    // Both arguments are cast to long double to select that overload of std::pow. The result is
    // rounded to double just once, at the end.
    const ExtendedPrecision precision;
    return ForEach(
        len, [=](int i) { dst[i] = double(std::pow((long double)(src[i]), (long double)(exponent))); }, src, dst);
}
IppStatus ippsPow_32f_A24(const Ipp32f* src, const Ipp32f* exponents, Ipp32f* dst, int len) {
    // Here each value has its own exponent, and std::pow in double handles the special cases one
    // by one. A11 and A21 forward to this function.
    const ExtendedPrecision precision;
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32f(std::pow(double(src[i]), double(exponents[i]))); }, src, exponents, dst);
}
IppStatus ippsPow_32f_A11(const Ipp32f* src, const Ipp32f* exponents, Ipp32f* dst, int len) {
    return ippsPow_32f_A24(src, exponents, dst, len);
}
IppStatus ippsPow_32f_A21(const Ipp32f* src, const Ipp32f* exponents, Ipp32f* dst, int len) {
    return ippsPow_32f_A24(src, exponents, dst, len);
}

IppStatus ippsAtan2_32f_A21(const Ipp32f* y, const Ipp32f* x, Ipp32f* dst, int len) {
    // The floats go to Atan2 as they are, whereas ippsAtan2_32f_A24 widens them to double first
    // and rounds the result. Note the order of the arguments: y comes before x.
    return ForEach(
        len, [=](int i) { dst[i] = Atan2(y[i], x[i]); }, y, x, dst);
}
IppStatus ippsAtan2_32f_A11(const Ipp32f* y, const Ipp32f* x, Ipp32f* dst, int len) {
    return ippsAtan2_32f_A21(y, x, dst, len);
}
IppStatus ippsAtan2_32f_A24(const Ipp32f* y, const Ipp32f* x, Ipp32f* dst, int len) {
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32f(Atan2(double(y[i]), double(x[i]))); }, y, x, dst);
}
IppStatus ippsAtan2_64f_A53(const Ipp64f* y, const Ipp64f* x, Ipp64f* dst, int len) {
    const ExtendedPrecision precision;
    return ForEach(
        len, [=](int i) { dst[i] = double(std::atan2((long double)(y[i]), (long double)(x[i]))); }, y, x, dst);
}

// ---- Generators
IppStatus ippsVectorSlope_32s(Ipp32s* dst, int len, Ipp32f offset, Ipp32f slope) {
    constexpr double low = std::numeric_limits<Ipp32s>::min(), high = std::numeric_limits<Ipp32s>::max();
    return ForEach(
        len,
        [=](int i) {
            // Each value is computed from i and not from the one before, so rounding errors don't
            // add up along the array.
            const double value = double(offset) + double(slope) * i;
            // Limits the value before the conversion, as converting a double beyond the range of
            // Ipp32s is undefined. With offset 0 and slope 1e9, element 3 would be 3e9 and becomes
            // 2147483647. A NaN fails the comparison and gives low, so the comparison must stay
            // outside std::min.
            dst[i] = Ipp32s(Nearest(value >= low ? std::min(value, high) : low));
        },
        dst);
}
IppStatus ippsVectorSlope_32f(Ipp32f* dst, int len, Ipp32f offset, Ipp32f slope) {
    // Worked out in double, since a float can't hold every index above 16777216.
    return ForEach(
        len, [=](int i) { dst[i] = Ipp32f(double(offset) + double(slope) * i); }, dst);
}
IppStatus ippsVectorSlope_64f(Ipp64f* dst, int len, Ipp64f offset, Ipp64f slope) {
    // Without a wider type in between, offset + slope * i is rounded in double itself.
    return ForEach(
        len, [=](int i) { dst[i] = offset + slope * i; }, dst);
}

// The overloads let Tone serve real and complex output: a real value gets the cosine alone, a
// complex one the cosine and the sine.
static void Store(Ipp32f* dst, double magnitude, double angle) {
    *dst = Ipp32f(magnitude * std::cos(angle));
}
static void Store(Ipp64f* dst, double magnitude, double angle) {
    *dst = magnitude * std::cos(angle);
}
static void Store(Ipp32fc* dst, double magnitude, double angle) {
    *dst = {Ipp32f(magnitude * std::cos(angle)), Ipp32f(magnitude * std::sin(angle))};
}

// frequency is in turns per sample, *phase in radians. The phase is read as the angle of the first
// sample and replaced by the angle that follows the last, so consecutive calls join without a
// jump.
template <class Value, class T>
static IppStatus Tone(Value* dst, int len, T magnitude, T frequency, T* phase) {
    if (const IppStatus status = Check(len, dst, phase)) return status;
    constexpr double turn = 2 * std::numbers::pi;
    // A real tone must stay below half a turn per sample, a complex one below a full turn. Value
    // equals T just for the real ones.
    constexpr T highest = std::is_same_v<Value, T> ? T(0.5) : T(1);
    // Written as a negated list of what must hold, so that a NaN in any of the three is refused
    // too.
    if (!(magnitude > 0 && frequency >= 0 && frequency < highest && *phase >= 0 && *phase < T(turn)))
        return ippStsBadArgErr;
    for (int i = 0; i < len; ++i) Store(&dst[i], magnitude, turn * frequency * i + double(*phase));
    // Counts in turns and keeps the fraction: from phase 0, a frequency of 0.25 over 6 samples
    // makes 1.5 turns, so the next phase is half a turn, or pi.
    const double next = double(*phase) / turn + double(frequency) * len;
    *phase = T((next - std::floor(next)) * turn);
    // Rounding to T can lift a phase just short of a turn to T(turn), which the test above would
    // refuse in the next call. It means the same angle as 0.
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
IppStatus ippsTone_Direct_32fc(Ipp32fc* dst, int len, float magnitude, float frequency, float* phase,
                               IppHintAlgorithm) {
    return Tone(dst, len, magnitude, frequency, phase);
}

// The next of a fixed sequence of numbers, 0 to below 1 (a linear congruence, scrambled so that all bits are good).
static double NextRandom(unsigned& seed) {
    // Steps the caller's seed, relying on unsigned arithmetic that wraps. The same seed therefore
    // repeats the same numbers, and a later call carries on where this one stopped.
    seed = seed * 747796405u + 2891336453u;
    // The top four bits of the seed choose a shift of 4 to 19, which mixes the good high bits into
    // the weak low ones.
    unsigned word = ((seed >> ((seed >> 28) + 4)) ^ seed) * 277803737u;
    word ^= word >> 22;
    // Divides by 2 to the power 32. The largest word, 4294967295, still gives less than 1 as a
    // double.
    return word * (1 / 4294967296.0);
}

template <class T>
static IppStatus RandUniform(T* dst, int len, T low, T high, unsigned* seed) {
    if (const IppStatus status = Check(len, dst, seed)) return status;
    // The difference is taken in double, so that wide float limits can't overflow. The random
    // number stays below 1, but rounding to float can still produce high itself.
    for (int i = 0; i < len; ++i) dst[i] = T(low + (double(high) - low) * NextRandom(*seed));
    return ippStsNoErr;
}
// The Box-Muller method: a random radius and a random angle give one normally distributed value.
// It takes two random numbers per element, so the seed moves on by 2 * len steps.
template <class T>
static IppStatus RandGauss(T* dst, int len, T mean, T deviation, unsigned* seed) {
    if (const IppStatus status = Check(len, dst, seed)) return status;
    for (int i = 0; i < len; ++i) {
        // 1 - NextRandom lies above 0 and up to 1, so the logarithm stays finite. Its smallest
        // value, 2 to the power -32, limits the radius to about 6.66 deviations. Being a statement
        // of its own, it also fixes which of the two numbers is drawn first.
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
    // Each term is the one before times (x / 2 / k) squared: for x = 2 they are 1, 1, 0.25, 0.0278
    // and so on, adding up to about 2.2796. It stops once a term is too small to change a double
    // sum. An infinite or NaN sum ends it too, as the comparison then fails.
    for (int k = 1; term > sum * 1e-17; ++k) {
        term *= (x / 2 / k) * (x / 2 / k);
        sum += term;
    }
    return sum;
}
template <class T>
static IppStatus Kaiser(T* srcDst, int len, double alpha) {
    // half is the middle index, and scale makes the weight there 1. For a len of 5, half is 2:
    // index 2 gets BesselI0(2 * alpha) * scale, or 1, and the ends get BesselI0(0) * scale, or
    // just scale. With an even len the middle falls between two samples, so none reaches 1.
    const double half = (len - 1) / 2.0, scale = 1 / BesselI0(alpha * half);
    return ForEach(
        len,
        [=](int i) {
            // At the first and last index both squares are equal, so the root is taken of 0 and
            // not of a negative number.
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
