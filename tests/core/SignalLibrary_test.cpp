// What the signal library offers to other products: every function that Halvorin itself doesn't bind, against plain
// double-precision arithmetic.
#include <gtest/gtest.h>
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <random>
#include <vector>

#include "kelvara/kelvara.h"

namespace {

// The functions by their names, straight from the library.
void* Find(const char* name) {
    // Loaded once, on the first call, and held until the process ends, so that the pointers taken
    // from it stay valid. The first call comes from the initialisers of the constants below,
    // before main runs.
    static const HMODULE library = LoadLibraryW(L"Kelvara_x64.dll");
    void* const function = reinterpret_cast<void*>(GetProcAddress(library, name));
    EXPECT_TRUE(function) << name;
    return function;
}
// Turns each entry of functions.inc into a constant function pointer that has the name of the
// export, so the tests can call the library as if it were linked normally. The name is also the
// string that Find looks up, so it must match the export exactly. Entries that no test uses are
// allowed by maybe_unused.
#define KELVARA(result, name, ...) \
    [[maybe_unused]] result (*const name)(__VA_ARGS__) = reinterpret_cast<result (*)(__VA_ARGS__)>(Find(#name));
#include "kelvara/functions.inc"
#undef KELVARA

constexpr double pi = std::numbers::pi;
constexpr int count = 64;

// Draws in double and rounds to T afterwards. The same seed gives the same values again, so two
// operands that should differ need different seeds.
template <class T>
std::vector<T> Noise(int length, double low, double high, int seed = 1) {
    std::mt19937 random{unsigned(seed)};
    std::uniform_real_distribution<double> value(low, high);
    std::vector<T> result(static_cast<size_t>(length));
    for (T& x : result) x = T(value(random));
    return result;
}

// The error as a part of the last bit. Denormal references count from the smallest normal number.
template <class T>
double Error(T value, long double reference) {
    // An exact hit has to leave here, because equal infinities would give NaN in the subtraction
    // below. A NaN result, on the other hand, passes through as NaN and fails the callers'
    // EXPECT_LE. One unit is epsilon times the reference: for a float near 1.5 that is 1.5 *
    // 2^-23, between one and two steps of the last bit.
    if (value == T(reference)) return 0;
    const long double size = std::max<long double>(std::fabs(reference), std::numeric_limits<T>::min());
    return double(std::fabs(value - reference) / (size * std::numeric_limits<T>::epsilon()));
}

// One row of a function table: the library function, the formula it is measured against, and the
// range its arguments are drawn from. The reference is a plain function pointer, so its lambda
// can't capture anything.
template <class T>
struct Function {
    const char* name;
    IppStatus (*run)(const T*, T*, int);
    long double (*reference)(long double);
    double low, high;
};
// Joins name and suffix, so F(ippsLn_32f_A, 11, ...) takes the function ippsLn_32f_A11 and the
// same text as its label. The reference is an expression in x, which becomes the body of the
// lambda; a comma in it outside parentheses would be read as the next macro argument.
#define F(function, suffix, reference, low, high)                                                              \
    {                                                                                                          \
#function #suffix, function##suffix, [](long double x) -> long double { return reference; }, low, high \
    }

// Runs each row twice, into a separate buffer and over its own input, then checks the replies to a
// null source and to a length of zero.
template <class T, size_t n>
void Check(const Function<T> (&functions)[n]) {
    for (const auto& f : functions) {
        const std::vector<T> x = Noise<T>(count, f.low, f.high);
        std::vector<T> y(x.size()), inPlace = x;
        EXPECT_EQ(f.run(x.data(), y.data(), count), ippStsNoErr);
        f.run(inPlace.data(), inPlace.data(), count);
        // The limit of one unit is the same for each suffix, so the variants with small numbers
        // are held to as much accuracy as those with the largest.
        for (size_t i = 0; i < x.size(); ++i) EXPECT_LE(Error(y[i], f.reference(x[i])), 1) << f.name << " " << x[i];
        // Both runs must agree exactly, not just within the tolerance: writing over the input may
        // not change what is calculated.
        EXPECT_EQ(y, inPlace) << f.name;
        EXPECT_EQ(f.run(nullptr, y.data(), count), ippStsNullPtrErr);
        EXPECT_EQ(f.run(x.data(), y.data(), 0), ippStsSizeErr);
    }
}

}  // namespace

TEST(SignalLibrary, FunctionsAreGoodToTheLastBit) {
// One row for each of the three float variants, as a bare list of initialisers for the table.
#define ALL(function, reference, low, high) \
    F(function, 11, reference, low, high), F(function, 21, reference, low, high), F(function, 24, reference, low, high)
    // The ranges keep results representable: exp(80) is about 5.5e34 and exp(-80) about 1.8e-35,
    // both normal floats. expm1 and tanh get extra rows close to zero, where a detour over exp(x)
    // - 1 would cancel: near 1 a float is rounded by up to 6e-8, which at x = 1e-5 is already 0.6%
    // of the result.
    Check<float>({ALL(ippsLn_32f_A, std::log(x), 0, 9), ALL(ippsLog10_32f_A, std::log10(x), 0, 9),
                  ALL(ippsExp_32f_A, std::exp(x), -80, 80), ALL(ippsExpm1_32f_A, std::expm1(x), -9, 9),
                  F(ippsExpm1_32f_A, 24, std::expm1(x), -2e-5, 2e-5), ALL(ippsTanh_32f_A, std::tanh(x), -30, 30),
                  F(ippsTanh_32f_A, 24, std::tanh(x), -1e-5, 1e-5), ALL(ippsCbrt_32f_A, std::cbrt(x), -9, 9),
                  ALL(ippsAtan_32f_A, std::atan(x), -9, 9), ALL(ippsSqrt_32f_A, std::sqrt(x), 0, 9),
                  ALL(ippsSin_32f_A, std::sin(x), -9, 9), ALL(ippsCos_32f_A, std::cos(x), -9, 9),
                  F(ippsInv_32f_A, 21, 1 / x, -9, 9), F(ippsInv_32f_A, 24, 1 / x, -9, 9)});
    // For doubles the exponent may go to 700, as exp(700) is about 1e304 and still below the
    // overflow near 709.8.
    Check<double>({F(ippsLn_64f_A, 53, std::log(x), 0, 9), F(ippsLog10_64f_A, 53, std::log10(x), 0, 9),
                   F(ippsExp_64f_A, 53, std::exp(x), -700, 700), F(ippsAtan_64f_A, 53, std::atan(x), -9, 9),
                   F(ippsSqrt_64f_A, 50, std::sqrt(x), 0, 9), F(ippsSqrt_64f_A, 53, std::sqrt(x), 0, 9),
                   F(ippsSin_64f_A, 53, std::sin(x), -3, 3), F(ippsCos_64f_A, 53, std::cos(x), -1.5, 1.5)});

    // Angles of many turns, and such as lie very close to a multiple of pi / 2
    const struct {
        // The references are for the stored double, not for the number it stands near. The double
        // pi misses the real one by 1.22e-16, and that is its sine, not 0. Likewise 355 is 113 *
        // pi + 3.01e-5. In the last row the cosine is some 4.7e-19, so reducing the angle with too
        // few digits of pi would leave nothing correct in it.
        double x, sine, cosine;
    } angles[] = {{1e10, -0.4875060250875107, 0.873119622676856},
                  {1e22, -0.8522008497671888, 0.5232147853951389},
                  {pi, 1.2246467991473532e-16, -1},
                  {-355, 3.014435335948845e-05, -0.9999999995456590},
                  {std::ldexp(6381956970095103, 797), 1, -4.6871659242546276e-19}};
    for (const auto& a : angles)
        for (const auto function : {ippsSinCos_64f_A26, ippsSinCos_64f_A50, ippsSinCos_64f_A53}) {
            double sine, cosine;
            EXPECT_EQ(function(&a.x, &sine, &cosine, 1), ippStsNoErr);
            EXPECT_LE(Error(sine, a.sine), 1) << a.x;
            EXPECT_LE(Error(cosine, a.cosine), 1) << a.x;
        }
    // 2.5 is exact in float as well as in double, so the double sine belongs to the same angle,
    // and rounding it gives the float that is expected exactly.
    const float angle = 2.5f;
    for (const auto function : {ippsSinCos_32f_A11, ippsSinCos_32f_A21, ippsSinCos_32f_A24}) {
        float sine, cosine;
        function(&angle, &sine, &cosine, 1);
        EXPECT_EQ(sine, float(std::sin(2.5)));
        EXPECT_EQ(cosine, float(std::cos(2.5)));
    }
    for (const auto function : {ippsSin_64f_A26, ippsCos_64f_A26, ippsLog10_64f_A50}) {
        double y, x = 0.75;
        function(&x, &y, 1);
        // The pointer itself tells which reference belongs to it, which spares a table for three
        // functions.
        const double expected = function == ippsSin_64f_A26   ? std::sin(x)
                                : function == ippsCos_64f_A26 ? std::cos(x)
                                                              : std::log10(x);
        EXPECT_NEAR(y, expected, 1e-15);
    }
}

TEST(SignalLibrary, FunctionsOfTwoValues) {
    // The second seed matters: with the same one, b would equal a and each quotient would be 1.
    const std::vector<float> a = Noise<float>(count, -5, 5), b = Noise<float>(count, -5, 5, 2);
    std::vector<float> positive = a, y(count);
    // A negative base with a fractional exponent has no real power, so the Pow rows take absolute
    // values as their first operand. The exponents in b keep both signs.
    for (float& x : positive) x = std::fabs(x);
    const struct {
        const char* name;
        IppStatus (*run)(const float*, const float*, float*, int);
        // A reference to one of the vectors above, not a copy; they have to outlive the table.
        const std::vector<float>& first;
        double (*reference)(double, double);
        // How many of the 24 bits must be right. The loop allows 2^(24 - bits) units: 24 bits
        // allow 1, and the 21 bits of the first Atan2 row allow 2^3 = 8.
        double bits;
    } cases[] = {
        {"Div 11", ippsDiv_32f_A11, a, [](double x, double z) { return x / z; }, 24},
        {"Div 21", ippsDiv_32f_A21, a, [](double x, double z) { return x / z; }, 24},
        {"Pow 11", ippsPow_32f_A11, positive, [](double x, double z) { return std::pow(x, z); }, 24},
        {"Pow 21", ippsPow_32f_A21, positive, [](double x, double z) { return std::pow(x, z); }, 24},
        {"Pow 24", ippsPow_32f_A24, positive, [](double x, double z) { return std::pow(x, z); }, 24},
        {"Atan2 11", ippsAtan2_32f_A11, a, [](double x, double z) { return std::atan2(x, z); }, 21},
        {"Atan2 24", ippsAtan2_32f_A24, a, [](double x, double z) { return std::atan2(x, z); }, 24},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.run(c.first.data(), b.data(), y.data(), count), ippStsNoErr);
        for (size_t i = 0; i < y.size(); ++i)
            EXPECT_LE(Error(y[i], c.reference(c.first[i], b[i])), std::exp2(24 - c.bits)) << c.name << " " << i;
    }
    // Powx takes one exponent for the whole vector. -1.5 is exact in float, so the reference uses
    // the same exponent.
    for (const auto powx : {ippsPowx_32f_A11, ippsPowx_32f_A24}) {
        powx(positive.data(), -1.5f, y.data(), count);
        for (size_t i = 0; i < y.size(); ++i) EXPECT_LE(Error(y[i], std::pow((long double)(positive[i]), -1.5L)), 1);
    }
    // Cubes with one special case each: 0.3 must be rounded correctly, 7 gives exactly 343, 1e-200
    // underflows to 0, and -2 keeps its sign as the exponent is a whole number.
    const double x[] = {0.3, 7, 1e-200, -2}, expected[] = {double(std::pow((long double)(0.3), 3.0L)), 343, 0, -8};
    double power[4], angle;
    ippsPowx_64f_A53(x, 3, power, 4);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(power[i], expected[i]);
    // The pair (7, -2) lies in the second quadrant, so a swapped order of arguments or a plain
    // atan(y / x) would give another angle.
    ippsAtan2_64f_A53(&x[1], &x[3], &angle, 1);
    EXPECT_LE(Error(angle, std::atan2(7.0L, -2.0L)), 1);

    const double value = 0.3;
    float single = 1;
    // The three calls form a chain through single: it receives the logarithm of 0.3 rounded to
    // float, is the argument of the exponential, and is then overwritten by its own arctangent.
    // The references therefore start from the rounded float, not from the exact logarithm.
    ippsLn_64f32f(&value, &single, 1);
    EXPECT_EQ(single, float(std::log(0.3)));
    ippsExp_32f64f(&single, &angle, 1);
    EXPECT_NEAR(angle, std::exp(double(single)), 1e-15);
    ippsArctan_32f_I(&single, 1);
    EXPECT_EQ(single, float(std::atan(double(float(std::log(0.3))))));
}

TEST(SignalLibrary, IntegersThresholdsAndExtremes) {
    using Values = std::vector<int>;
    // Limits such as -3 and 4 are themselves among the values, which shows that a value equal to
    // the limit stays as it is. LTValGTVal with -3, 7, 4, 8 changes just the ends: -9 becomes 7
    // and 9 becomes 8.
    const Values x = {-9, -3, 0, 4, 9};
    const struct {
        // Gets a fresh copy of x. The in-place functions work on that copy, while the two that
        // take x.data() read the original and overwrite the copy.
        std::function<void(int*)> run;
        // For the bit operations these are the two's complement results read as signed: -9 ends in
        // the bits 0111, so -9 & 6 is 6, -9 | 2 stays -9, and -9 ^ 1 is -10. For -3, ending in
        // 1101, they give 4, -1 and -4.
        Values expected;
    } cases[] = {
        {[](int* y) { ippsThreshold_LT_32s_I(y, 5, -3); }, {-3, -3, 0, 4, 9}},
        {[](int* y) { ippsThreshold_GT_32s_I(y, 5, 4); }, {-9, -3, 0, 4, 4}},
        {[&](int* y) { ippsThreshold_LT_32s(x.data(), y, 5, 1); }, {1, 1, 1, 4, 9}},
        {[&](int* y) { ippsThreshold_GT_32s(x.data(), y, 5, 1); }, {-9, -3, 0, 1, 1}},
        {[](int* y) { ippsThreshold_LTValGTVal_32s_I(y, 5, -3, 7, 4, 8); }, {7, -3, 0, 4, 8}},
        {[](int* y) { ippsAndC_32u_I(6, reinterpret_cast<Ipp32u*>(y), 5); }, {6, 4, 0, 4, 0}},
        {[](int* y) { ippsOrC_32u_I(2, reinterpret_cast<Ipp32u*>(y), 5); }, {-9, -1, 2, 6, 11}},
        {[](int* y) { ippsXorC_32u_I(1, reinterpret_cast<Ipp32u*>(y), 5); }, {-10, -4, 1, 5, 8}},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        Values y = x;
        cases[i].run(y.data());
        EXPECT_EQ(y, cases[i].expected) << i;
    }

    using Floats = std::vector<float>;
    // The Abs functions compare magnitudes and keep the sign. LTAbs with 2 lifts -1 to -2 and 1 to
    // 2, and zero counts as positive and becomes 2. The Val functions put in a value of their own
    // instead: LTVal with 0 and 9 turns -3 and -1 into 9.
    const Floats f = {-3, -1, 0, 1, 3};
    const struct {
        std::function<IppStatus(float*)> run;
        Floats expected;
    } floats[] = {
        {[](float* y) { return ippsThreshold_LTAbs_32f_I(y, 5, 2); }, {-3, -2, 2, 2, 3}},
        {[](float* y) { return ippsThreshold_GTAbs_32f_I(y, 5, 2); }, {-2, -1, 0, 1, 2}},
        {[&](float* y) { return ippsThreshold_LTVal_32f(f.data(), y, 5, 0, 9); }, {9, 9, 0, 1, 3}},
        {[&](float* y) { return ippsThreshold_GTVal_32f(f.data(), y, 5, 0, 9); }, {-3, -1, 0, 9, 9}},
    };
    for (const auto& c : floats) {
        Floats y = f;
        EXPECT_EQ(c.run(y.data()), ippStsNoErr);
        EXPECT_EQ(y, c.expected);
    }
    Floats y = f;
    // No magnitude can be below zero, and a negative limit is refused as a bad argument.
    EXPECT_EQ(ippsThreshold_LTAbs_32f_I(y.data(), 5, -1), ippStsBadArgErr);
    double d[] = {-1, 2};
    ippsThreshold_LTVal_64f_I(d, 2, 0, 5);
    EXPECT_EQ(d[0], 5);
    EXPECT_EQ(d[1], 2);

    // The same three shorts are read signed and unsigned. Signed, the smallest magnitude is 200,
    // from -200. Unsigned, they are 32768, 300 and 65536 - 200 = 65336, which gives the minimum
    // 300 and the maximum 65336 expected below.
    const Ipp16s shorts[] = {-32768, 300, -200}, lowest = -32768;
    // Two of the values exceed 2^31. Compared as signed numbers they would be negative, and 7
    // would come out as the maximum instead of the minimum.
    const Ipp32u large[] = {3000000000, 7, 4000000000};
    Ipp16s least;
    Ipp16u low16, high16;
    Ipp32u low32, high32;
    ippsMinAbs_16s(shorts, 3, &least);
    EXPECT_EQ(least, 200);
    ippsMinAbs_16s(&lowest, 1, &least);
    EXPECT_EQ(least, 32767) << "saturates";
    ippsMinMax_16u(reinterpret_cast<const Ipp16u*>(shorts), 3, &low16, &high16);
    ippsMinMax_32u(large, 3, &low32, &high32);
    EXPECT_EQ(low16, 300);
    EXPECT_EQ(high16, 65336);
    EXPECT_EQ(low32, 7u);
    EXPECT_EQ(high32, 4000000000);
}

// ---- Complex values
template <class T, class C>
struct ComplexFunctions {
    // The functions for one precision, with T the real type and C the complex one. Those named
    // from read a half spectrum stored as reals and write the whole one elsewhere; those named
    // InPlace find the reals at the start of the complex buffer and expand them there.
    IppStatus (*flip)(const C*, C*, int);
    IppStatus (*fromCcs)(const T*, C*, int);
    IppStatus (*fromPack)(const T*, C*, int);
    IppStatus (*fromPerm)(const T*, C*, int);
    IppStatus (*ccsInPlace)(C*, int);
    IppStatus (*packInPlace)(C*, int);
    IppStatus (*permInPlace)(C*, int);
};

// Builds the whole spectrum of a real signal, derives the three stored forms of its half from it,
// and expects the library to restore the whole from each of them.
template <class T, class C>
static void CheckSpectra(const ComplexFunctions<T, C>& functions) {
    // Reads the complex values as a flat row of reals, because the vectors can then be compared
    // and printed without operators for C.
    const auto parts = [](const std::vector<C>& values) {
        const T* begin = reinterpret_cast<const T*>(values.data());
        return std::vector<T>(begin, begin + 2 * values.size());
    };
    // Even and odd lengths differ: an even one has a purely real value in the middle, an odd one
    // doesn't. Lengths 1 and 2 have no mirrored pairs at all.
    for (const int length : {1, 2, 3, 8, 9}) {
        const size_t n = size_t(length);
        // A spectrum as a real signal has it
        const std::vector<T> values = Noise<T>(2 * length, -1, 1);
        std::vector<C> whole(n);
        for (size_t k = 0; k <= n / 2; ++k) {
            // The values at 0 and at n / 2 are their own mirror images, so their imaginary part
            // has to be zero. The others are written together with their conjugates: for n = 8, k
            // = 1 to 3 also fill 7 to 5, and for n = 9, k = 1 to 4 fill 8 to 5.
            const bool real = k == 0 || 2 * k == n;
            whole[k] = {values[2 * k], real ? 0 : values[2 * k + 1]};
            if (!real) whole[n - k] = {whole[k].re, -whole[k].im};
        }
        // Ccs keeps the zero imaginary parts and pack leaves them out. For n = 8, ccs has ten
        // reals, re0 0 re1 im1 to re4 0, and pack has eight, re0 re1 im1 to re4. For n = 9, pack
        // has nine, ending in im4.
        std::vector<T> ccs, pack, perm;
        for (size_t k = 0; k <= n / 2; ++k) {
            ccs.insert(ccs.end(), {whole[k].re, whole[k].im});
            pack.push_back(whole[k].re);
            if (k > 0 && 2 * k < n) pack.push_back(whole[k].im);
        }
        perm = pack;
        // Perm differs from pack just for even lengths, where the real value of the middle moves
        // from the end to second place: for n = 8, re0 re4 re1 im1 and so on.
        if (n % 2 == 0) std::rotate(perm.begin() + 1, perm.end() - 1, perm.end());
        const struct {
            const std::vector<T>& half;
            IppStatus (*run)(const T*, C*, int);
            IppStatus (*inPlace)(C*, int);
        } layouts[] = {{ccs, functions.fromCcs, functions.ccsInPlace},
                       {pack, functions.fromPack, functions.packInPlace},
                       {perm, functions.fromPerm, functions.permInPlace}};
        for (const auto& layout : layouts) {
            // The buffer for the in-place run has one element to spare, which must go again before
            // the comparison with the n values of whole.
            std::vector<C> result(n), same(n + 1);
            EXPECT_EQ(layout.run(layout.half.data(), result.data(), length), ippStsNoErr);
            EXPECT_EQ(parts(result), parts(whole)) << n;
            std::copy(layout.half.begin(), layout.half.end(), reinterpret_cast<T*>(same.data()));
            layout.inPlace(same.data(), length);
            same.pop_back();
            EXPECT_EQ(parts(same), parts(whole)) << n;
        }
        std::vector<C> flipped(n), expected(n), same = whole;
        // A plain reversal with conjugation, in which the value at 0 moves to the end too: for
        // three values the result is the conjugates of 2, 1, 0.
        for (size_t k = 0; k < n; ++k) expected[n - 1 - k] = {whole[k].re, -whole[k].im};
        functions.flip(whole.data(), flipped.data(), length);
        functions.flip(same.data(), same.data(), length);
        EXPECT_EQ(parts(flipped), parts(expected));
        EXPECT_EQ(parts(same), parts(expected));
    }
}

TEST(SignalLibrary, HalfSpectraBecomeWhole) {
    // The order must follow the members of ComplexFunctions. Functions with the same signature
    // could be swapped here without a complaint from the compiler.
    CheckSpectra<float, Ipp32fc>({ippsConjFlip_32fc, ippsConjCcs_32fc, ippsConjPack_32fc, ippsConjPerm_32fc,
                                  ippsConjCcs_32fc_I, ippsConjPack_32fc_I, ippsConjPerm_32fc_I});
    CheckSpectra<double, Ipp64fc>({ippsConjFlip_64fc, ippsConjCcs_64fc, ippsConjPack_64fc, ippsConjPerm_64fc,
                                   ippsConjCcs_64fc_I, ippsConjPack_64fc_I, ippsConjPerm_64fc_I});
}

TEST(SignalLibrary, ComplexArithmetic) {
    const Ipp64fc a[] = {{1, 2}, {3, -4}}, b = {5, 6};
    Ipp64fc y[2] = {{10, 20}, {30, 40}};
    double part[2];
    const auto expect = [&](std::complex<double> first, std::complex<double> second) {
        EXPECT_EQ(std::complex(y[0].re, y[0].im), first);
        EXPECT_EQ(std::complex(y[1].re, y[1].im), second);
    };
    // y is carried through the next calls, so their order matters: the sum adds to the starting
    // values, the product with b replaces it, and the multiplication by i works on that product.
    ippsAdd_64fc_I(a, y, 2);
    expect({11, 22}, {33, 36});
    ippsMulC_64fc(a, b, y, 2);
    // (1 + 2i)(5 + 6i) is 5 - 12 + (6 + 10)i, and (3 - 4i)(5 + 6i) is 15 + 24 + (18 - 20)i.
    // Multiplying by i then turns re and im into -im and re.
    expect({-7, 16}, {39, -2});
    ippsMulC_64fc_I({0, 1}, y, 2);
    expect({-16, -7}, {2, 39});
    ippsSet_64fc(b, y, 2);
    expect({5, 6}, {5, 6});
    ippsReal_64fc(a, part, 2);
    EXPECT_EQ(part[1], 3);
    ippsImag_64fc(a, part, 2);
    EXPECT_EQ(part[1], -4);
    const Ipp32fc c = {1, 2};
    Ipp32fc sum;
    ippsAddC_32fc(&c, {3, 5}, &sum, 1);
    EXPECT_EQ(std::complex(sum.re, sum.im), std::complex(4.f, 7.f));

    Ipp32fc tone[50];
    float phase = 1;
    // The call leaves in phase where the tone has got to, so the second part continues at sample
    // 20 without a jump. The loop below checks both parts against one unbroken wave.
    ippsTone_Direct_32fc(tone, 20, 2, 0.7f, &phase, ippAlgHintNone);
    ippsTone_Direct_32fc(tone + 20, 30, 2, 0.7f, &phase, ippAlgHintNone);
    for (int i = 0; i < 50; ++i) {
        // The frequency is the float 0.7f, about 1.2e-8 off 0.7. Using 0.7 in the reference would
        // shift it by up to 7e-6 at sample 49, most of the tolerance.
        EXPECT_NEAR(tone[i].re, 2 * std::cos(2 * pi * double(0.7f) * i + 1), 1e-5);
        EXPECT_NEAR(tone[i].im, 2 * std::sin(2 * pi * double(0.7f) * i + 1), 1e-5);
    }
}

// ---- Filters
TEST(SignalLibrary, FiltersThatChangeTheRate) {
    const std::vector<float> x = Noise<float>(12000, -1, 1);
    const struct {
        // Each input value is followed by up - 1 zeros, the result is filtered with the taps, and
        // one in down values is kept. The phases say where the input value sits among its zeros
        // and which of the down values is kept.
        int taps, up, upPhase, down, downPhase;
    } cases[] = {{1, 1, 0, 1, 0},  {31, 1, 0, 1, 0}, {9, 3, 1, 2, 1},
                 {40, 2, 1, 5, 3}, {2, 4, 3, 1, 0},  {7, 1, 0, 2000, 5}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.up * 10000 + c.down);
        const std::vector<double> taps = Noise<double>(c.taps, -1, 1);
        const std::vector<float> singleTaps(taps.begin(), taps.end());
        // The number of earlier input values the taps can reach, rounded up: 9 taps at up = 3 need
        // 3, and 2 taps at up = 4 need 1.
        const int delay = (c.taps + c.up - 1) / c.up;
        const std::vector<float> past = Noise<float>(delay, -1, 1, 3);  // newest first
        IppsFIRState_32f* single;
        IppsFIRState64f_32f* state;
        ASSERT_EQ(ippsFIRMRInitAlloc_32f(&single, singleTaps.data(), c.taps, c.up, c.upPhase, c.down, c.downPhase,
                                         past.data()),
                  ippStsNoErr);
        ASSERT_EQ(
            ippsFIRMRInitAlloc64f_32f(&state, taps.data(), c.taps, c.up, c.upPhase, c.down, c.downPhase, past.data()),
            ippStsNoErr);
        int done = 0;
        // Lengths count rounds, each of which takes down values and gives up values. Three calls
        // in a row show that the state carries the history over; without it the first outputs of
        // the later calls would be wrong.
        for (int length : {1, 3, 700}) {
            // Keeps within the input: with down = 2000 the 12000 values last for 6 rounds, so
            // after 1 and 3 the last call gets 2 instead of 700.
            length = std::min(length, int(x.size()) / c.down - done);
            const float* from = x.data() + size_t(done) * size_t(c.down);
            // z is source and destination at once, so each round needs room for the larger of the
            // two counts, whereas y takes just the output.
            std::vector<float> y(size_t(length) * size_t(c.up)), z(size_t(length) * size_t(std::max(c.up, c.down)));
            ippsFIR64f_32f(from, y.data(), length, state);
            std::copy_n(from, length * c.down, z.begin());
            ippsFIR_32f_I(z.data(), length, single);
            for (size_t i = 0; i < y.size(); ++i) {
                // By the definition: filled up with zeros, filtered, thinned out
                const int place = (done * c.up + int(i)) * c.down + c.downPhase;
                double expected = 0;
                for (int k = 0; k < c.taps; ++k) {
                    // With up 3, upPhase 1, down 2 and downPhase 1, the first output has place 1.
                    // Tap 0 then gives at = 0, which is x[0]; taps 1 and 2 fall on zeros; tap 3
                    // gives at = -3, index -1, which is past[0], the newest earlier value. The
                    // division is exact wherever its index is used, so rounding of negative
                    // numbers plays no part.
                    const int at = place - k - c.upPhase, index = at / c.up;
                    if (at % c.up == 0)
                        expected += taps[size_t(k)] * (at < 0 ? past[size_t(-index - 1)] : x[size_t(index)]);
                }
                // The filter with double taps gets half the tolerance of the one whose taps were
                // rounded to float.
                ASSERT_NEAR(y[i], expected, 1e-6) << i;
                ASSERT_NEAR(z[i], expected, 2e-6) << i;
            }
            done += length;
        }
        ippsFIRFree_32f(single);
        ippsFIRFree64f_32f(state);
    }
}

TEST(SignalLibrary, FiltersOfSecondOrder) {
    // Six numbers for each of the two sections: three weights for the input, then the divisor,
    // then two weights for the fed-back output. The first section has the divisor 2, so leaving
    // out the division would show.
    const double taps[] = {0.2, 0.3, 0.1, 2, -1.2, 0.5, 1, -0.4, 0.3, 1, 0.3, 0.2};
    int size = 0;
    ippsIIRGetStateSize64f_BiQuad_32f(2, &size);
    // The state is built in memory that the caller provides, which is why nothing is freed here.
    // The extra byte lets it start at an odd offset, so the initialisation has to cope with any
    // alignment.
    std::vector<Ipp8u> memory(size_t(size) + 1);
    IppsIIRState64f_32f* state;
    ASSERT_EQ(ippsIIRInit64f_BiQuad_32f(&state, taps, 2, nullptr, memory.data() + 1), ippStsNoErr);
    const std::vector<float> x = Noise<float>(100, -1, 1);
    std::vector<float> y = x;
    // Filtered in two pieces, with the state bridging the gap at 30. Without given delays it
    // starts from zeros, as the reference does.
    ippsIIR64f_32f_I(y.data(), 30, state);
    ippsIIR64f_32f_I(y.data() + 30, 70, state);
    std::vector<double> expected(x.begin(), x.end());
    for (const double* t : {taps, taps + 6}) {
        // The second section takes the output of the first as its input. The copy is needed
        // because expected is overwritten as the loop goes and must serve as feedback with its new
        // values, while the input terms still need the old ones.
        const std::vector<double> in = expected;
        const auto at = [](const std::vector<double>& v, size_t i, size_t back) { return i < back ? 0 : v[i - back]; };
        for (size_t i = 0; i < in.size(); ++i)
            expected[i] = (t[0] * in[i] + t[1] * at(in, i, 1) + t[2] * at(in, i, 2) - t[4] * at(expected, i, 1) -
                           t[5] * at(expected, i, 2)) /
                          t[3];
    }
    for (size_t i = 0; i < y.size(); ++i) EXPECT_NEAR(y[i], expected[i], 1e-6) << i;
}

TEST(SignalLibrary, MedianConvolutionAndCorrelation) {
    const std::vector<float> x = Noise<float>(40, -1, 1), b = Noise<float>(7, -1, 1, 2);
    for (const int mask : {1, 4, 5, 99}) {
        std::vector<float> y = x;
        EXPECT_EQ(ippsFilterMedian_32f_I(y.data(), 40, mask), ippStsNoErr);
        // An even mask counts as the next smaller odd one: 4 gives half = 1 and thus three values,
        // like a mask of 3. The mask 99 gives 49 and reaches past both ends of the 40 values,
        // where the first or last value is repeated.
        const int half = (mask - 1) / 2;
        for (int i = 0; i < 40; ++i) {
            std::vector<float> around;
            for (int k = i - half; k <= i + half; ++k) around.push_back(x[size_t(std::clamp(k, 0, 39))]);
            std::sort(around.begin(), around.end());
            EXPECT_EQ(y[size_t(i)], around[size_t(half)]);
        }
    }
    // Zero outside the vector, so the sums below can run over plain indices without bounds of
    // their own.
    const auto at = [](const std::vector<float>& v, int i) { return i < 0 || i >= int(v.size()) ? 0. : v[size_t(i)]; };
    // The convolution of 40 and 7 values has 40 + 7 - 1 = 46. The autocorrelation is asked for 50
    // lags, and from 40 on, where nothing overlaps any more, it has to be zero.
    std::vector<float> y(46), correlation(60), own(50);
    ippsConv_32f(x.data(), 40, b.data(), 7, y.data());
    ippsCrossCorr_32f(b.data(), 7, x.data(), 40, correlation.data(), 60, -10);
    ippsAutoCorr_NormA_32f(x.data(), 40, own.data(), 50);
    const std::vector<double> xd(x.begin(), x.end()), bd(b.begin(), b.end());
    std::vector<double> yd(46);
    // The operands are swapped compared with the float call; the result has to be the same.
    ippsConv_64f(bd.data(), 7, xd.data(), 40, yd.data());
    for (int n = 0; n < 60; ++n) {
        double convolved = 0, correlated = 0, withItself = 0;
        for (int i = 0; i < 40; ++i) {
            // The correlation starts at lag -10, so entry n belongs to lag n - 10. The
            // autocorrelation is divided by the full length 40 at each lag, not by the number of
            // values that overlap.
            convolved += at(x, i) * at(b, n - i);
            correlated += at(b, i) * at(x, i + n - 10);
            withItself += at(x, i) * at(x, i + n) / 40;
        }
        if (n < 46) {
            EXPECT_NEAR(y[size_t(n)], convolved, 1e-6);
            EXPECT_NEAR(yd[size_t(n)], convolved, 1e-14);
        }
        if (n < 50) {
            EXPECT_NEAR(own[size_t(n)], withItself, 1e-7);
        }
        EXPECT_NEAR(correlation[size_t(n)], correlated, 1e-6);
    }
}

TEST(SignalLibrary, DesignedFiltersPassWhatTheyShould) {
    // The magnitude of the frequency response, with the frequency as a fraction of the sampling
    // rate, so that 0.5 is the highest one.
    const auto gain = [](const std::vector<double>& taps, double frequency) {
        std::complex<double> sum;
        for (size_t i = 0; i < taps.size(); ++i) sum += taps[i] * std::polar(1.0, -2 * pi * frequency * double(i));
        return std::abs(sum);
    };
    for (const int length : {101, 100})
        for (const IppWinType window : {ippWinBlackman, ippWinHamming, ippWinHann, ippWinBartlett, ippWinRect}) {
            std::vector<double> low(static_cast<size_t>(length)), high = low, pass = low, stop = low;
            EXPECT_EQ(ippsFIRGenLowpass_64f(0.2, low.data(), length, window, ippTrue), ippStsNoErr);
            EXPECT_EQ(ippsFIRGenHighpass_64f(0.2, high.data(), length, window, ippTrue), ippStsNoErr);
            EXPECT_EQ(ippsFIRGenBandpass_64f(0.1, 0.3, pass.data(), length, window, ippTrue), ippStsNoErr);
            EXPECT_EQ(ippsFIRGenBandstop_64f(0.1, 0.3, stop.data(), length, window, ippTrue), ippStsNoErr);
            // With the last argument ippTrue the taps are scaled so that the gain is 1 at one
            // point of the passband, which explains the tight tolerance here.
            EXPECT_NEAR(gain(low, 0), 1, 1e-12);
            // A symmetric filter of even length has no gain at 0.5, so the even high-pass is
            // measured at 0.35, halfway between its cut-off and 0.5.
            EXPECT_NEAR(gain(high, length % 2 ? 0.5 : 0.35), 1, 1e-12);
            EXPECT_NEAR(gain(pass, 0.2), 1, 1e-12);
            EXPECT_NEAR(gain(stop, 0), 1, 1e-12);
            // Bartlett damps less than the others at these frequencies and gets twice the room. At
            // 0.4 the band-stop isn't at its scaled point, so its gain may stray from 1 by the
            // ripple in either direction.
            const double ripple = window == ippWinBartlett ? 0.06 : 0.03;
            EXPECT_LT(gain(low, 0.4), ripple);
            EXPECT_LT(gain(high, 0.05), ripple);
            EXPECT_LT(gain(pass, 0.4), ripple);
            EXPECT_LT(gain(stop, 0.2), ripple);
            EXPECT_NEAR(gain(stop, 0.4), 1, 2 * ripple);
        }
    double taps[5];
    // The cut-off must lie below 0.5. The second call has a valid one and fails because of its
    // length, 4.
    EXPECT_EQ(ippsFIRGenLowpass_64f(0.5, taps, 5, ippWinHann, ippTrue), ippStsBadArgErr);
    EXPECT_EQ(ippsFIRGenLowpass_64f(0.2, taps, 4, ippWinHann, ippTrue), ippStsSizeErr);
}

// ---- Images
namespace {

// A test image with interleaved channels. Seed 0 fills it with 77, which marks bytes a function
// should leave alone; other seeds give noise that is the same in each run.
struct Image {
    int width, height, channels;
    std::vector<Ipp8u> bytes;

    // Rows have three bytes that belong to nobody.
    Image(int width, int height, int channels, int seed = 0)
        : width(width), height(height), channels(channels), bytes(size_t(Step()) * size_t(height), 77) {
        std::minstd_rand random{unsigned(seed)};
        for (Ipp8u& byte : bytes)
            if (seed) byte = Ipp8u(random() >> 8);
    }
    int Step() const { return width * channels + 3; }
    IppiSize Size() const { return {width, height}; }
    IppiRect Rect() const { return {0, 0, width, height}; }
    Ipp8u* At(int x, int y) { return &bytes[size_t(y * Step() + x * channels)]; }
    const Ipp8u* At(int x, int y) const { return &bytes[size_t(y * Step() + x * channels)]; }

    // Every byte as it should be.
    void Expect(const std::function<double(int x, int y, int c)>& expected, const char* name, double off = 0) const {
        // The expected value is clamped to 0..255 here, so the formulas of the tests can ignore
        // saturation. With off = 0 it has to match exactly. The first wrong byte ends this check,
        // but not the test that called it.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                for (int c = 0; c < channels; ++c)
                    ASSERT_NEAR(At(x, y)[c], std::clamp(expected(x, y, c), 0., 255.), off)
                        << name << " " << x << " " << y << " " << c;
    }
};
// Common arguments
#define FROM(image) image.bytes.data(), image.Step()
// FROM stands for two arguments and REGION for four, in the order the library takes them. In
// REGION the size comes before the step, and the rectangle covers the whole image.
#define REGION(image) image.bytes.data(), image.Size(), image.Step(), image.Rect()

}  // namespace

TEST(SignalLibrary, ImagesAreCopiedAndMirrored) {
    const Image a3(5, 4, 3, 1), a4(5, 4, 4, 2), a1(5, 4, 1, 3);
    const Ipp8u value[] = {1, 2, 3, 4};
    // Holds the image by reference, so the sources above must live as long as the table of cases.
    const auto copied = [](const Image& a) { return [&a](int x, int y, int c) { return double(a.At(x, y)[c]); }; };
    const struct {
        const char* name;
        int channels;
        std::function<void(Image&)> run;
        // Results start out filled with 77, so a case expects 77 wherever its function has to keep
        // its hands off, such as the fourth channel in C3AC4.
        std::function<double(int, int, int)> expected;
    } cases[] = {
        {"Set3", 3, [&](Image& d) { ippiSet_8u_C3R(value, FROM(d), d.Size()); }, [](int, int, int c) { return c + 1; }},
        {"Set4", 4, [&](Image& d) { ippiSet_8u_C4R(value, FROM(d), d.Size()); }, [](int, int, int c) { return c + 1; }},
        {"C3", 3, [&](Image& d) { ippiCopy_8u_C3R(FROM(a3), FROM(d), d.Size()); }, copied(a3)},
        {"C4", 4, [&](Image& d) { ippiCopy_8u_C4R(FROM(a4), FROM(d), d.Size()); }, copied(a4)},
        {"Managed", 1, [&](Image& d) { ippiCopyManaged_8u_C1R(FROM(a1), FROM(d), d.Size(), 1); }, copied(a1)},
        {"AC4C3", 3, [&](Image& d) { ippiCopy_8u_AC4C3R(FROM(a4), FROM(d), d.Size()); }, copied(a4)},
        {"C3AC4", 4, [&](Image& d) { ippiCopy_8u_C3AC4R(FROM(a3), FROM(d), d.Size()); },
         [&](int x, int y, int c) { return c == 3 ? 77 : a3.At(x, y)[c]; }},
        {"C1C4", 4, [&](Image& d) { ippiCopy_8u_C1C4R(FROM(a1), d.bytes.data() + 3, d.Step(), d.Size()); },
         [&](int x, int y, int c) { return c == 3 ? *a1.At(x, y) : 77; }},
        {"P3C3", 3,
         [&](Image& d) {
             // The second plane starts one row lower than the others, which lets a single image
             // serve as three different planes. That leaves three full rows, so the region is 5 by
             // 3 and the fourth row of the result stays at 77.
             const Ipp8u* const planes[] = {a1.At(0, 0), a1.At(0, 1), a1.At(0, 0)};
             ippiCopy_8u_P3C3R(planes, a1.Step(), FROM(d), {5, 3});
         },
         [&](int x, int y, int c) { return y == 3 ? 77 : *a1.At(x, y + c % 2); }},
        {"Upside down", 4, [&](Image& d) { ippiMirror_8u_C4R(FROM(a4), FROM(d), d.Size(), ippAxsHorizontal); },
         [&](int x, int y, int c) { return a4.At(x, 3 - y)[c]; }},
        {"Left to right", 3,
         [&](Image& d) {
             // The in-place function needs its input in the result. Mirroring at the vertical axis
             // swaps columns, x from 4 - x; at the horizontal axis it swaps rows.
             d = a3;
             ippiMirror_8u_C3IR(FROM(d), d.Size(), ippAxsVertical);
         },
         [&](int x, int y, int c) { return a3.At(4 - x, y)[c]; }},
        {"Both", 4,
         [&](Image& d) {
             d = a4;
             ippiMirror_8u_C4IR(FROM(d), d.Size(), ippAxsBoth);
         },
         [&](int x, int y, int c) { return a4.At(4 - x, 3 - y)[c]; }},
        {"Border3", 3,
         [&](Image& d) {
             // The 2 by 2 piece from (1, 1) lands one row down and two columns in, on columns 2
             // and 3 and rows 1 and 2. Column 2 thus comes from source column 1, and the rest gets
             // the constant colour.
             ippiCopyConstBorder_8u_C3R(a3.At(1, 1), a3.Step(), {2, 2}, FROM(d), d.Size(), 1, 2, value);
         },
         [&](int x, int y, int c) { return x / 2 == 1 && (y == 1 || y == 2) ? a3.At(x - 1, y)[c] : c + 1; }},
        {"Border4", 4,
         [&](Image& d) {
             // The border repeats the edge of the 2 by 2 piece, not the pixels that surround it in
             // a4, hence the clamping to 1..2.
             ippiCopyReplicateBorder_8u_C4R(a4.At(1, 1), a4.Step(), {2, 2}, FROM(d), d.Size(), 1, 2);
         },
         [&](int x, int y, int c) { return a4.At(std::clamp(x - 1, 1, 2), std::clamp(y, 1, 2))[c]; }},
    };
    for (const auto& c : cases) {
        Image result(5, 4, c.channels);
        c.run(result);
        result.Expect(c.expected, c.name);
    }
    Image small(2, 2, 3);
    // The destination of 2 by 2 can't hold the source of 5 by 4.
    EXPECT_EQ(ippiCopyReplicateBorder_8u_C3R(FROM(a3), a3.Size(), FROM(small), small.Size(), 0, 0), ippStsSizeErr);
}

TEST(SignalLibrary, ImagesAreCalculated) {
    const Image a3(9, 7, 3, 1), a4(9, 7, 4, 2), b4(9, 7, 4, 3), a1(9, 7, 1, 4);
    const Ipp8u v[] = {200, 3, 90, 7};
    const float coeffs[] = {0.5f, 0.25f, 0.125f};
    // Copies the source into the result first and then runs the function over it, so such a case
    // has no bytes left at 77.
    const auto inPlace = [](const Image& a, auto run) { return [&a, run](Image& d) { run(d = a); }; };
    // Rounds halves to the even neighbour: std::remainder takes 2.5 as 2 + 0.5 and 3.5 as 4 - 0.5,
    // which gives 2 and 4.
    const auto even = [](double x) { return x - std::remainder(x, 1); };
    using Expected = std::function<double(int, int, int)>;
    const struct {
        const char* name;
        int channels;
        // The last number of the Sfs functions is a power of two to divide by: 1 halves, 7 divides
        // by 128, and -1 doubles. For example 200 + 3 with 1 is 101.5, rounded to the even 102.
        std::function<void(Image&)> run;
        Expected expected;
    } cases[] = {
        {"Add3", 3, [&](Image& d) { ippiAddC_8u_C3RSfs(FROM(a3), v, FROM(d), d.Size(), 1); },
         [&](int x, int y, int c) { return even((a3.At(x, y)[c] + v[c]) / 2.); }},
        {"AddA4", 4, [&](Image& d) { ippiAddC_8u_AC4RSfs(FROM(a4), v, FROM(d), d.Size(), 0); },
         [&](int x, int y, int c) { return c == 3 ? 77 : a4.At(x, y)[c] + v[c]; }},
        {"Add4I", 4, inPlace(a4, [&](Image& d) { ippiAddC_8u_C4IRSfs(v, FROM(d), d.Size(), -1); }),
         [&](int x, int y, int c) { return 2 * (a4.At(x, y)[c] + v[c]); }},
        {"Sub3I", 3, inPlace(a3, [&](Image& d) { ippiSubC_8u_C3IRSfs(v, FROM(d), d.Size(), 0); }),
         [&](int x, int y, int c) { return a3.At(x, y)[c] - v[c]; }},
        {"Sub4I", 4, inPlace(a4, [&](Image& d) { ippiSubC_8u_C4IRSfs(v, FROM(d), d.Size(), 0); }),
         [&](int x, int y, int c) { return a4.At(x, y)[c] - v[c]; }},
        {"Mul1", 1, [&](Image& d) { ippiMulC_8u_C1RSfs(FROM(a1), 100, FROM(d), d.Size(), 7); },
         [&](int x, int y, int) { return even(*a1.At(x, y) * 100 / 128.); }},
        {"MulA4", 4, [&](Image& d) { ippiMulC_8u_AC4RSfs(FROM(a4), v, FROM(d), d.Size(), 7); },
         [&](int x, int y, int c) { return c == 3 ? 77 : even(a4.At(x, y)[c] * v[c] / 128.); }},
        {"Mul3I", 3, inPlace(a3, [&](Image& d) { ippiMulC_8u_C3IRSfs(v, FROM(d), d.Size(), 7); }),
         [&](int x, int y, int c) { return even(a3.At(x, y)[c] * v[c] / 128.); }},
        {"Gray", 1, [&](Image& d) { ippiRGBToGray_8u_AC4C1R(FROM(a4), FROM(d), d.Size()); },
         [&](int x, int y, int) {
             // The first channel has the weight 0.299, so the colours are taken in the order red,
             // green, blue.
             const Ipp8u* p = a4.At(x, y);
             return std::round(0.299 * p[0] + 0.587 * p[1] + 0.114 * p[2]);
         }},
        {"Own gray", 1, [&](Image& d) { ippiColorToGray_8u_C3C1R(FROM(a3), FROM(d), d.Size(), coeffs); },
         [&](int x, int y, int) {
             // The coefficients are powers of two, so exact halves do occur: {1, 0, 0} gives 0.5,
             // which becomes 0 and not 1.
             const Ipp8u* p = a3.At(x, y);
             return even(p[0] / 2. + p[1] / 4. + p[2] / 8.);
         }},
        {"Premul", 4, inPlace(a4, [&](Image& d) { ippiAlphaPremul_8u_AC4IR(FROM(d), d.Size()); }),
         [&](int x, int y, int c) {
             // 200 with alpha 128 gives 100.39, so 100. As 255 is odd, the quotient is never
             // exactly halfway, and the way of rounding halves makes no difference. Alpha itself
             // stays.
             const Ipp8u* p = a4.At(x, y);
             return c == 3 ? p[3] : std::round(p[c] * p[3] / 255.);
         }},
    };
    for (const auto& c : cases) {
        Image result(9, 7, c.channels);
        c.run(result);
        result.Expect(c.expected, c.name);
    }

    // How two images are laid over each other: colours a, b and their alphas p, q
    double (*const rules[])(double, double, double, double) = {
        [](double a, double b, double p, double q) { return p * a + (1 - p) * q * b; },
        [](double a, double, double p, double q) { return p * a * q; },
        [](double a, double, double p, double q) { return p * a * (1 - q); },
        [](double a, double b, double p, double q) { return p * a * q + (1 - p) * q * b; },
        [](double a, double b, double p, double q) { return p * a * (1 - q) + (1 - p) * q * b; },
        [](double a, double b, double p, double q) { return p * a + q * b; },
    };
    // The types 6 to 11 repeat the rules of 0 to 5 for premultiplied colours, so the table has to
    // keep the order of the IppiAlphaType values.
    for (int type = 0; type < 12; ++type) {
        SCOPED_TRACE(type);
        // What is premultiplied already counts as if its alpha had been divided out.
        const auto rule = [&](double a, double b, double p, double q) {
            // With a / p for a, a term p * a becomes a again: the first rule turns into a + (1 -
            // p) * b.
            return type < 6 ? rules[type](a, b, p, q) : rules[type - 6](a / p, b / q, p, q);
        };
        Image byPixel(9, 7, 4), constant(9, 7, 4), colours(9, 7, 4);
        ippiAlphaComp_8u_AC4R(FROM(a4), FROM(b4), FROM(byPixel), a4.Size(), IppiAlphaType(type));
        ippiAlphaCompC_8u_C4R(FROM(a4), 100, FROM(b4), 180, FROM(constant), a4.Size(), IppiAlphaType(type));
        ippiAlphaCompC_8u_AC4R(FROM(a4), 100, FROM(b4), 180, FROM(colours), a4.Size(), IppiAlphaType(type));
        const auto composed = [&](int x, int y, int c) {
            const Ipp8u *a = a4.At(x, y), *b = b4.At(x, y);
            // An alpha of 0 would divide by zero in the premultiplied rules. With the tiny value
            // instead, p * (a / p) still gives a.
            const double p = std::max(a[3] / 255., 1e-9), q = std::max(b[3] / 255., 1e-9);
            // The resulting alpha follows from the same rule with both colours at 1: the first one
            // gives p + (1 - p) * q. The tolerance of 0.501 below is half a step for rounding plus
            // a little for arithmetic.
            return c == 3 ? 255 * rules[type % 6](1, 1, p, q) : rule(a[c], b[c], p, q);
        };
        byPixel.Expect(composed, "by pixel", 0.501);
        // The given alphas 100 and 180 replace those of the pixels. The C4 function therefore
        // treats the fourth channel like a colour, while the AC4 function leaves it untouched.
        const auto byConstants = [&](int x, int y, int c) {
            return rule(a4.At(x, y)[c], b4.At(x, y)[c], 100 / 255., 180 / 255.);
        };
        constant.Expect(byConstants, "constant", 0.501);
        colours.Expect([&](int x, int y, int c) { return c == 3 ? 77 : byConstants(x, y, c); }, "colours", 0.501);
    }
}

TEST(SignalLibrary, ImagesAreFiltered) {
    const int ints[] = {1, -2, 3, 4, 5, -6};  // three wide, two high
    const float floats[] = {0.1f, -0.2f, 0.3f, 0.4f, 0.5f, -0.1f};
    // The region starts at (2, 1) in an image of 9 by 7. With this anchor the mask covers two
    // columns to the left and one row below, so it reads columns 0 to 7 and rows 1 to 6 and stays
    // inside.
    const IppiSize mask = {3, 2}, inner = {6, 5};
    const IppiPoint anchor = {2, 0};
    const auto sum = [&](const Image& a, int x, int y, int c, auto weight) {  // around a pixel of the inner region
        double total = 0;
        for (int j = 0; j < 2; ++j)
            for (int i = 0; i < 3; ++i) total += weight(5 - 3 * j - i) * a.At(x + 2 - 2 + i, y + 1 + j)[c];
        return total;
    };
    for (const int channels : {1, 3, 4}) {
        const Image a(9, 7, channels, 5);
        // same takes the box filter in place for each channel count and is compared with the true
        // mean at the end of the loop.
        Image d(6, 5, channels), same = a;
        if (channels == 1) {
            ippiFilterBox_8u_C1IR(same.At(2, 1), same.Step(), inner, mask, anchor);
            int size = 0;
            EXPECT_EQ(ippiFilterRoundGetBufSize32f_8u_C1R(mask, 6, &size), ippStsNoErr);
            std::vector<Ipp8u> buffer(static_cast<size_t>(size));
            ippiFilter_Round32f_8u_C1R(a.At(2, 1), a.Step(), FROM(d), inner, floats, mask, anchor, buffer.data());
            d.Expect([&](int x, int y, int c) { return sum(a, x, y, c, [&](int i) { return floats[i]; }); }, "kernel",
                     0.501);
        } else if (channels == 3) {
            ippiFilterBox_8u_C3IR(same.At(2, 1), same.Step(), inner, mask, anchor);
            ippiFilterBox_8u_C3R(a.At(2, 1), a.Step(), FROM(d), inner, mask, anchor);
            // The box filter into a separate image must match the one in place; the check of the
            // mean below then covers both.
            d.Expect([&](int x, int y, int c) { return *(same.At(x + 2, y + 1) + c); }, "in place");
        } else {
            ippiFilterBox_8u_C4IR(same.At(2, 1), same.Step(), inner, mask, anchor);
            ippiFilter_8u_C4R(a.At(2, 1), a.Step(), FROM(d), inner, ints, mask, anchor, 7);
            // The sum is divided by 7 and cut off towards zero, not rounded. Negative sums end up
            // as 0 through the clamping in Expect.
            d.Expect(
                [&](int x, int y, int c) { return std::trunc(sum(a, x, y, c, [&](int i) { return ints[i]; }) / 7); },
                "kernel");
            Image even(9, 7, 4), smooth(5, 3, 4);
            const Ipp8u gray[] = {9, 99, 199, 255};
            ippiSet_8u_C4R(gray, FROM(even), even.Size());
            *even.At(4, 3) = 209;
            const struct {
                IppiMaskSize mask;
                // The light pixel is 200 above its surroundings of 9. In the 3 by 3 mask it keeps
                // a quarter, 9 + 50 = 59, gives an eighth to its neighbour, 9 + 25 = 34, and
                // doesn't reach the pixel two away. The 5 by 5 mask does reach it.
                Ipp8u expected[3];  // at the light pixel, beside it, two pixels away
            } masks[] = {{ippMskSize3x3, {59, 34, 9}}, {ippMskSize5x5, {53, 27, 13}}};
            for (const auto& m : masks) {
                // Filtering starts at (2, 2), so the light pixel at (4, 3) appears at (2, 1) in
                // the smaller result. The other channels are flat and have to keep their values.
                ippiFilterGauss_8u_C4R(even.At(2, 2), even.Step(), FROM(smooth), smooth.Size(), m.mask);
                for (int i = 0; i < 3; ++i) EXPECT_EQ(smooth.At(2 - i, 1)[0], m.expected[i]);
                EXPECT_EQ(smooth.At(2, 1)[1], 99);
            }
        }
        // The mean
        for (int y = 0; y < 5; ++y)
            for (int x = 0; x < 6; ++x)
                for (int c = 0; c < channels; ++c)
                    ASSERT_NEAR(same.At(x + 2, y + 1)[c], sum(a, x, y, c, [](int) { return 1; }) / 6, 0.501);
    }
}

TEST(SignalLibrary, ImagesAreMovedAndWarped) {
    const Image a(8, 8, 4, 6), b(8, 8, 3, 7);
    // where gives the source position for a position in the result. Positions that fall outside
    // the source expect 77, as the functions must leave such pixels alone.
    const auto moved = [](const Image& image, auto where) {
        return [&image, where](int x, int y, int c) {
            const auto [fromX, fromY] = where(x, y);
            return fromX < 0 || fromX > 7 || fromY < 0 || fromY > 7 ? 77. : image.At(fromX, fromY)[c];
        };
    };
    for (const int mode : {IPPI_INTER_NN, IPPI_INTER_LINEAR, IPPI_INTER_CUBIC, IPPI_INTER_LANCZOS}) {
        SCOPED_TRACE(mode);
        Image d(8, 8, 4), e(8, 8, 3);
        // Whole pixels arrive unchanged: mirrored and moved, a quarter turn to the left, from a map
        const double flip[2][3] = {{-1, 0, 7}, {0, 1, 2}};
        // The matrix leads from source to result, x to 7 - x and y to y + 2, while the expectation
        // goes the other way, to y - 2. Rows 0 and 1 have no source and keep their 77.
        ippiWarpAffine_8u_C4R(REGION(a), FROM(d), d.Rect(), flip, mode);
        d.Expect(moved(a, [](int x, int y) { return std::pair(7 - x, y - 2); }), "affine");
        ippiWarpAffine_8u_C3R(REGION(b), FROM(e), e.Rect(), flip, mode);
        e.Expect(moved(b, [](int x, int y) { return std::pair(7 - x, y - 2); }), "affine");
        // The centre 3.5 lies between the middle pixels, so the turn maps the 8 by 8 image onto
        // itself. It overwrites each pixel, and d needn't be reset after the affine call.
        ippiRotateCenter_8u_C4R(REGION(a), FROM(d), d.Rect(), 90, 3.5, 3.5, mode);
        d.Expect(moved(a, [](int x, int y) { return std::pair(7 - y, x); }), "rotated");
        std::vector<float> xs, ys;
        // The x coordinates stay within 0..7, but the y coordinates run up to 10, so some pixels
        // point outside the source. That is why e is made anew: they have to show 77. The map step
        // of 32 bytes is eight floats.
        for (int i = 0; i < 64; ++i) xs.push_back(float(i * 5 % 8)), ys.push_back(float(i * 3 % 11));
        e = Image(8, 8, 3);
        ippiRemap_8u_C3R(REGION(b), xs.data(), 32, ys.data(), 32, FROM(e), e.Size(), mode);
        e.Expect(moved(b, [](int x, int y) { return std::pair((y * 8 + x) * 5 % 8, (y * 8 + x) * 3 % 11); }), "map");
    }

    // All quadrilateral maps agree where it is a parallelogram; the bilinear one keeps shares in others, too.
    const double square[4][2] = {{0, 0}, {8, 0}, {8, 8}, {0, 8}}, slanted[4][2] = {{1, 1}, {7, 2}, {6, 7}, {0, 6}};
    Image affine(8, 8, 3), perspective = affine, bilinear = affine;
    ippiWarpAffineQuad_8u_C3R(REGION(b), square, FROM(affine), b.Rect(), slanted, IPPI_INTER_LINEAR);
    ippiWarpPerspectiveQuad_8u_C3R(REGION(b), square, FROM(perspective), b.Rect(), slanted, IPPI_INTER_LINEAR);
    ippiWarpBilinearQuad_8u_C3R(REGION(b), square, FROM(bilinear), b.Rect(), slanted, IPPI_INTER_LINEAR);
    // Compares the whole buffers, so the maps must also agree on which pixels at the slanted edges
    // they leave alone.
    EXPECT_EQ(affine.bytes, perspective.bytes);
    EXPECT_EQ(affine.bytes, bilinear.bytes);

    // The source's values are the shares, so that the result tells where it came from.
    Image ramp(100, 100, 4), warped(100, 100, 4);
    // Twice the coordinate fits a byte, as 2 * 99 = 198, and makes a share s of the width read as
    // 200 * s.
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) ramp.At(x, y)[0] = Ipp8u(2 * x), ramp.At(x, y)[1] = Ipp8u(2 * y);
    const double whole[4][2] = {{0, 0}, {100, 0}, {100, 100}, {0, 100}};
    // The second quadrilateral has the same corners in reverse order, so the image arrives
    // mirrored and its edges run the other way round.
    const double quads[][4][2] = {{{10, 5}, {90, 30}, {70, 95}, {20, 60}}, {{20, 60}, {70, 95}, {90, 30}, {10, 5}}};
    for (const auto& q : quads) {
        ippiWarpBilinearQuad_8u_C4R(REGION(ramp), whole, FROM(warped), warped.Rect(), q, IPPI_INTER_LINEAR);
        for (const double s : {0.1, 0.5, 0.8})
            for (const double t : {0.2, 0.5, 0.9}) {
                const auto at = [&](int i) {
                    // The point at the share s along the upper and lower edges and t between them.
                    // With s = t = 0.5 in the first one it is the mean of the corners, (47.5,
                    // 47.5), cut off to (47, 47), and the pixel there should read about 100 in
                    // both channels.
                    return int((1 - t) * ((1 - s) * q[0][i] + s * q[1][i]) + t * ((1 - s) * q[3][i] + s * q[2][i]));
                };
                const Ipp8u* pixel = warped.At(at(0), at(1));
                EXPECT_NEAR(pixel[0], 200 * s, 5);
                EXPECT_NEAR(pixel[1], 200 * t, 5);
            }
    }

    // Half of the region, twice as large; with a centre that pixel's corner stays.
    Image d(8, 8, 4), centred(8, 8, 4);
    // The 4 by 4 region at (4, 2), doubled, fills the 8 by 8 result exactly, so pixel x comes from
    // 4 + x / 2.
    const IppiRect half = {4, 2, 4, 4};
    ippiResize_8u_C4R(a.bytes.data(), a.Size(), a.Step(), half, FROM(d), d.Size(), 2, 2, IPPI_INTER_NN);
    d.Expect([&](int x, int y, int c) { return a.At(4 + x / 2, 2 + y / 2)[c]; }, "resized");
    ippiResizeCenter_8u_C4R(a.bytes.data(), a.Size(), a.Step(), a.Rect(), FROM(centred), d.Size(), 2, 2, 4, 4,
                            IPPI_INTER_NN);
    // Doubled around 4, position x comes from 4 + (x - 4) / 2 = 2 + x / 2, and thus pixel 4 from
    // itself.
    centred.Expect([&](int x, int y, int c) { return a.At(2 + x / 2, 2 + y / 2)[c]; }, "centred");
    int size = 0, exact = 0;
    // This query knows the size of the result but not that of the source, so its answer has to
    // suffice even for a source of 32768 by 32768.
    EXPECT_EQ(ippiResizeSqrPixelGetBufSize({8, 8}, 4, IPPI_INTER_CUBIC, &size), ippStsNoErr);
    ippiResizeGetBufSize({0, 0, 32768, 32768}, {0, 0, 8, 8}, 4, IPPI_INTER_CUBIC, &exact);
    EXPECT_GE(size, exact);
}

TEST(SignalLibrary, TellsItsVersion) {
    const IppLibraryVersion* version = ippGetLibVersion();
    EXPECT_STREQ(version->Name, "Kelvara");
    int threads = 0;
    // Zero threads are refused. Four may be accepted with a warning, which is a positive status,
    // but the count reported afterwards must still be 1.
    EXPECT_EQ(ippSetNumThreads(0), ippStsSizeErr);
    EXPECT_GE(ippSetNumThreads(4), ippStsNoErr);
    EXPECT_EQ(ippGetNumThreads(&threads), ippStsNoErr);
    EXPECT_EQ(threads, 1);
}
