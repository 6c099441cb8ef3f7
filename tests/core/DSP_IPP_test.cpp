// The signal library against plain double-precision arithmetic.
#include "core/DSP_IPP.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <memory>
#include <numbers>
#include <optional>
#include <random>
#include <vector>

#include "core/SysTools.h"
#include "support/SharedFolder.h"

namespace {

// One set of names for both precisions.
struct Single {
    using T = float;
    using Spec = IppsFFTSpec_R_32f;
    // The rounding error allowed per stage; the tests multiply it by the number of stages and, for
    // spectra, by the growth of the values.
    static constexpr double error = 4e-7;
    // A function, not a constant, so that the address is fetched when a test calls it, after SetUp
    // has bound the library.
    static auto GetSize() { return ippsFFTGetSize_R_32f; }
    static auto Init() { return ippsFFTInit_R_32f; }
    static auto ToPack() { return ippsFFTFwd_RToPack_32f; }
    // Works in place, as FromPack does; the other transforms read one buffer and write another.
    // The tests have to prepare their data accordingly.
    static auto ToCCS() { return ippsFFTFwd_RToCCS_32f_I; }
    static auto ToPerm() { return ippsFFTFwd_RToPerm_32f; }
    static auto FromPack() { return ippsFFTInv_PackToR_32f_I; }
    static auto FromCCS() { return ippsFFTInv_CCSToR_32f; }
    static auto FromPerm() { return ippsFFTInv_PermToR_32f; }
};
// Must offer the same names as Single, since the typed tests reach the library only through them.
struct Double {
    using T = double;
    using Spec = IppsFFTSpec_R_64f;
    static constexpr double error = 4e-15;  // the plain sum is off by some of it
    static auto GetSize() { return ippsFFTGetSize_R_64f; }
    static auto Init() { return ippsFFTInit_R_64f; }
    static auto ToPack() { return ippsFFTFwd_RToPack_64f; }
    static auto ToCCS() { return ippsFFTFwd_RToCCS_64f_I; }
    static auto ToPerm() { return ippsFFTFwd_RToPerm_64f; }
    static auto FromPack() { return ippsFFTInv_PackToR_64f_I; }
    static auto FromCCS() { return ippsFFTInv_CCSToR_64f; }
    static auto FromPerm() { return ippsFFTInv_PermToR_64f; }
};

// The same, as a processor without AVX2 runs it.
template <class Precision>
struct Baseline : Precision {};

// Tells the fixture whether to exchange the library folder; the tests themselves run unchanged for
// both kinds.
template <class P>
constexpr bool isBaseline = false;
template <class P>
constexpr bool isBaseline<Baseline<P>> = true;

// Holds the buffers of one transform. SetUp binds the library, then a test calls Make for each
// order and flag before it uses spec or Work().
template <class P>
class Fft : public testing::Test {
protected:
    using T = typename P::T;

    void SetUp() override {
        // The folder has to be in place before the binding, which decides where the functions come
        // from.
        if (isBaseline<P>) folder.emplace(SharedFolder::Beside(L"baseline"));
        ASSERT_TRUE(BindIppFunctions());
    }

    // Prepares a transform in two steps: the library first tells the three sizes, then builds its
    // tables in the memory supplied. Calling it again replaces the former transform, whose spec
    // pointer is then no longer valid.
    void Make(int order, int flag) {
        int specSize = 0, initSize = 0, workSize = 0;
        ASSERT_EQ(P::GetSize()(order, flag, ippAlgHintNone, &specSize, &initSize, &workSize), ippStsNoErr);
        // Odd addresses: callers cut their buffers as they like.
        memory.assign(specSize + 4, 0);
        init.assign(initSize + 4, 0);
        work.assign(workSize + 4, 0);
        // Sets spec to an address within memory, so that vector must not be resized or replaced
        // while spec is in use.
        ASSERT_EQ(P::Init()(&spec, order, flag, ippAlgHintNone, memory.data() + 4, init.data() + 4), ippStsNoErr);
    }
    Ipp8u* Work() { return work.data() + 4; }

    // Not owned: the storage belongs to memory below and goes with it.
    typename P::Spec* spec = nullptr;
    std::vector<Ipp8u> memory, init, work;
    std::optional<SharedFolder> folder;
};
using Precisions = testing::Types<Single, Double, Baseline<Single>, Baseline<Double>>;
TYPED_TEST_SUITE(Fft, Precisions);

// Repeatable noise from -1 to 1, seeded with its own length, so the same count gives the same
// values in each run.
std::vector<double> Noise(int count) {
    std::minstd_rand random(count);
    std::uniform_real_distribution<double> value(-1, 1);
    std::vector<double> result(count);
    // Rounded to float even for double tests, so that both precisions transform exactly the same
    // signal and the reference matches both.
    for (double& x : result) x = float(value(random));
    return result;
}

// One bin by its definition.
std::complex<double> Bin(const std::vector<double>& x, size_t k) {
    std::complex<double> sum;
    // The remainder keeps the angle below one turn, where it loses no digits: with 8 values, i = 3
    // and k = 3 give 9 % 8 = 1, an eighth of a turn. With large transforms i * k would otherwise
    // become an angle of many thousand turns.
    for (size_t i = 0; i < x.size(); ++i)
        sum += x[i] * std::polar(1.0, -2 * std::numbers::pi * double(i * k % x.size()) / double(x.size()));
    return sum;
}

}  // namespace

TYPED_TEST(Fft, EveryOrderAndLayoutAgreesWithTheDefinitionAndComesBack) {
    using P = TypeParam;
    using T = typename P::T;
    for (int order = 1; order <= 18; ++order) {
        SCOPED_TRACE(order);
        const size_t n = size_t(1) << order;
        // Noise gives bins that grow with the root of n, and their error grows alike. For order 10
        // in single precision this allows 4e-7 * 32 * 12, about 1.5e-4, in the spectrum and 9.6e-6
        // in the restored signal.
        const double tolerance = P::error * std::sqrt(double(n)) * (order + 2), back = P::error * (order + 2) * 2;
        // The forward transform stays a plain sum, as in Bin, and the inverse alone divides, so
        // the signal returns at its old level.
        this->Make(order, IPP_FFT_DIV_INV_BY_N);
        const std::vector<double> signal = Noise(int(n));
        const std::vector<T> x(signal.begin(), signal.end());
        // One value more than needed everywhere, to see that it stays.
        std::vector<T> pack(n + 1, 77), perm(n + 1, 77), ccs(x), out(n + 1, 77);
        // This transform works in place: the buffer starts with the n signal values, gets two more
        // for the additional complex bin and a last one as the guard.
        ccs.resize(n + 3, 77);
        ASSERT_EQ(P::ToPack()(x.data(), pack.data(), this->spec, this->Work()), ippStsNoErr);
        ASSERT_EQ(P::ToPerm()(x.data(), perm.data(), this->spec, this->Work()), ippStsNoErr);
        ASSERT_EQ(P::ToCCS()(ccs.data(), this->spec, this->Work()), ippStsNoErr);
        EXPECT_EQ(pack[n], 77);
        EXPECT_EQ(perm[n], 77);
        EXPECT_EQ(ccs[n + 2], 77);

        // All bins of small transforms, some of large ones.
        const size_t step = std::max<size_t>(1, n / 256 - 1);
        for (size_t k = 0; k <= n / 2; k += step) {
            const std::complex<double> bin = Bin(signal, k);
            ASSERT_NEAR(ccs[2 * k], bin.real(), tolerance) << k;
            ASSERT_NEAR(ccs[2 * k + 1], bin.imag(), tolerance) << k;
        }
        // A real signal has no imaginary part at zero and at half the sampling rate. The library
        // stores exact zeros there, so no tolerance is needed.
        EXPECT_EQ(ccs[1], 0);
        EXPECT_EQ(ccs[n + 1], 0);
        // The three layouts hold the same bins. CCS keeps both zeros and needs n + 2 values; Pack
        // drops them and ends with the real value of the middle bin; Perm moves that value to
        // index 1. For n = 8, ccs[8] is found at pack[7] and perm[1].
        EXPECT_EQ(pack[0], ccs[0]);
        EXPECT_EQ(pack[n - 1], ccs[n]);
        EXPECT_EQ(perm[0], ccs[0]);
        EXPECT_EQ(perm[1], ccs[n]);
        // The bins between lie one place earlier in Pack and at the same place in Perm. With n = 2
        // there are none, and the loop doesn't run.
        for (size_t i = 2; i < n; ++i) {
            ASSERT_EQ(pack[i - 1], ccs[i]) << i;
            ASSERT_EQ(perm[i], ccs[i]) << i;
        }

        // Also checks the guard value behind the n results. A failed ASSERT_NEAR leaves only this
        // lambda, and the test goes on with the next layout.
        const auto expectSignal = [&](const std::vector<T>& y) {
            for (size_t i = 0; i < n; ++i) ASSERT_NEAR(y[i], signal[i], back) << i;
            EXPECT_EQ(y[n], 77);
        };
        ASSERT_EQ(P::FromCCS()(ccs.data(), out.data(), this->spec, this->Work()), ippStsNoErr);
        expectSignal(out);
        ASSERT_EQ(P::FromPerm()(perm.data(), out.data(), this->spec, this->Work()), ippStsNoErr);
        expectSignal(out);
        // Comes last because it overwrites the spectrum that the comparisons above need. It gets
        // no work buffer, which the library must accept as well.
        ASSERT_EQ(P::FromPack()(pack.data(), this->spec, nullptr), ippStsNoErr);
        expectSignal(pack);
    }
}

TYPED_TEST(Fft, DividesWhereTheFlagSays) {
    using P = TypeParam;
    using T = typename P::T;
    for (const int order : {3, 8, 9}) {
        const T n = T(1 << order);
        // The factors each flag puts on the two directions; except for the last case, their
        // product is 1 / n.
        const struct {
            int flag;
            T forward, inverse;
        } cases[] = {{IPP_FFT_DIV_FWD_BY_N, 1 / n, 1},
                     {IPP_FFT_DIV_INV_BY_N, 1, 1 / n},
                     {IPP_FFT_DIV_BY_SQRTN, 1 / std::sqrt(n), 1 / std::sqrt(n)},
                     {IPP_FFT_NODIV_BY_ANY, 1, 1}};
        for (const auto& c : cases) {
            this->Make(order, c.flag);
            std::vector<T> x(size_t(n), 1), spectrum(x);
            P::ToPack()(x.data(), spectrum.data(), this->spec, this->Work());
            // A signal of ones adds up to n in bin 0. With order 3 and division by the root, 8 /
            // 2.83 gives about 2.83.
            EXPECT_NEAR(spectrum[0], n * c.forward, n * P::error) << c.flag;
            std::fill(x.begin(), x.end(), T(0));
            // A spectrum with nothing but bin 0 is a constant signal, so each output value shows
            // the inverse factor directly.
            x[0] = 1;
            P::FromPack()(x.data(), this->spec, this->Work());
            for (const T value : x) EXPECT_NEAR(value, c.inverse, P::error) << c.flag;
        }
    }
}

TYPED_TEST(Fft, RefusesWhatItCannotTransform) {
    int size = 0;
    // The flag is a valid one here, so the order alone can cause the refusal.
    for (const int order : {0, 25, -1})
        EXPECT_EQ(TypeParam::GetSize()(order, 8, ippAlgHintNone, &size, &size, &size), ippStsFftOrderErr);
    // Now the order is valid and the flags aren't, which tells the two error codes apart.
    for (const int flag : {0, 3, 16})
        EXPECT_EQ(TypeParam::GetSize()(10, flag, ippAlgHintNone, &size, &size, &size), ippStsFftFlagErr);
}

// ---- What has vector code of its own, at lengths that leave rests
class VectorCode : public testing::TestWithParam<const wchar_t*> {
protected:
    // Built with the fixture and so in place before SetUp binds the library.
    const SharedFolder folder{SharedFolder::Beside(GetParam())};
    void SetUp() override { ASSERT_TRUE(BindIppFunctions()); }
};
// Runs each test once per folder and names the runs Best and Baseline instead of 0 and 1.
INSTANTIATE_TEST_SUITE_P(, VectorCode, testing::Values(L".", L"baseline"),
                         [](const auto& info) { return info.index ? "Baseline" : "Best"; });

TEST_P(VectorCode, MultipliesComplexValues) {
    using C = std::complex<float>;
    // The four parts are cut 50 values apart. With lengths up to 45 they don't overlap, and the
    // last one ends before 195.
    const std::vector<double> noise = Noise(300);
    for (const int len : {1, 3, 4, 13, 45}) {
        // One value more than len serves as a guard. The sums start at 1, not 0, so a routine that
        // overwrites instead of adding is noticed.
        std::vector<C> a(len), b(len), product(len + 1, 77), sum(len + 1, 1);
        for (int i = 0; i < len; ++i) {
            a[i] = C(float(noise[i]), float(noise[i + 50]));
            b[i] = C(float(noise[i + 100]), float(noise[i + 150]));
        }
        // The standard lets an array of std::complex be read as pairs of real and imaginary part,
        // which is the layout of Ipp32fc.
        const auto fc = [](std::vector<C>& values) { return reinterpret_cast<Ipp32fc*>(values.data()); };
        EXPECT_EQ(ippsMul_32fc(fc(a), fc(b), fc(product), len), ippStsNoErr);
        EXPECT_EQ(ippsAddProduct_32fc(fc(a), fc(b), fc(sum), len), ippStsNoErr);
        for (int i = 0; i < len; ++i) {
            EXPECT_LT(std::abs(product[i] - a[i] * b[i]), 3e-7);
            EXPECT_LT(std::abs(sum[i] - (1.0f + a[i] * b[i])), 3e-7);
        }
        EXPECT_EQ(product[len], C(77));
        EXPECT_EQ(sum[len], C(1));

        // The same values as a packed spectrum, between a first and a last real value
        const auto pack = [&](const std::vector<C>& bins, float first, float last) {
            // Makes 2 * len + 2 values: the two real ones at the ends have no imaginary partner
            // and must not be multiplied as complex numbers.
            std::vector<float> packed = {first};
            for (const C& bin : bins) packed.insert(packed.end(), {bin.real(), bin.imag()});
            packed.push_back(last);
            return packed;
        };
        std::vector<float> x = pack(a, 2, 3), y = pack(b, 4, 5);
        EXPECT_EQ(ippsMulPack_32f_I(x.data(), y.data(), int(y.size())), ippStsNoErr);
        // Removes the guard, so that the packed form holds just the len products.
        product.pop_back();
        // The real ends multiply on their own, 2 * 4 = 8 and 3 * 5 = 15. The bins must equal those
        // of ippsMul_32fc to the last bit, as no tolerance is given.
        EXPECT_EQ(y, pack(product, 8, 15));
    }
}

TEST_P(VectorCode, FiltersAcrossCallsAndChangesOfTaps) {
    const std::vector<double> signal = Noise(6000);
    const std::vector<float> x(signal.begin(), signal.end());
    // Lengths below, at and above 16, and one of 301 that reaches back over several of the short
    // blocks below.
    for (const int tapsLen : {1, 15, 16, 128, 301}) {
        SCOPED_TRACE(tapsLen);
        const std::vector<double> noise = Noise(2 * tapsLen);
        const std::vector<float> taps(noise.begin(), noise.end());  // two sets
        IppsFIRState_32f* state = nullptr;
        // No delay line is passed, so the filter starts as if silence had come before.
        ASSERT_EQ(ippsFIRInitAlloc_32f(&state, taps.data(), tapsLen, nullptr), ippStsNoErr);
        int done = 0;
        // Blocks both shorter and longer than the filter. The delay line must carry the signal
        // over every border between them.
        for (const int count : {1, 64, 7, 100, 2500, 3, 64, 129}) {
            // The first four blocks make 1 + 64 + 7 + 100 = 172 samples, so the second set of taps
            // takes over with the block of 2500.
            const float* current = taps.data() + (done >= 172 ? tapsLen : 0);
            // Set before each block, even when nothing changed: this must not disturb the samples
            // in the delay line.
            ASSERT_EQ(ippsFIRSetTaps_32f(current, state), ippStsNoErr);
            // Filtered in place. The additional sample at the end isn't part of the block and must
            // come out untouched.
            std::vector<float> y(x.begin() + done, x.begin() + done + count + 1);
            ASSERT_EQ(ippsFIR_32f_I(y.data(), count, state), ippStsNoErr);
            EXPECT_EQ(y[count], x[done + count]);
            for (int n = 0; n < count; ++n) {
                double expected = 0;
                // The plain convolution, over the whole signal and not just the block. It stops at
                // the first sample, since silence precedes it: at position 3 no more than four
                // taps count. After the change the new taps also apply to old samples.
                for (int k = 0; k < tapsLen && k <= done + n; ++k) expected += double(current[k]) * x[done + n - k];
                ASSERT_NEAR(y[n], expected, 3e-5) << done + n;
            }
            done += count;
        }
        // Silence in the delay line: the first result has only the first tap.
        ippsFIRSetDlyLine_32f(state, nullptr);
        float y = 0;
        ippsFIR_32f(x.data(), &y, 1, state);
        // The second set of taps is still active, so its first value stands at index tapsLen.
        EXPECT_FLOAT_EQ(y, x[0] * taps[tapsLen]);
        ippsFIRFree_32f(state);
    }
}

TEST(ElementaryFunctions, AgreeWithTheCLibrary) {
    ASSERT_TRUE(BindIppFunctions());
    constexpr int count = 1001;
    std::vector<double> x(count), y(count);
    std::vector<float> xf(count), yf(count);
    // Covers -18.55 to 18.55, with zero in the middle at i = 500.
    for (int i = 0; i < count; ++i) xf[i] = float(x[i] = (i - 500) * 0.0371);
    const auto expectNear = [&](auto reference) {
        for (int i = 0; i < count; ++i) {
            // The single-precision result is judged at the rounded argument it really got;
            // otherwise the rounding of x would count as an error of the function.
            const double expected = reference(x[i]), single = reference(double(xf[i]));
            // Absolute up to 1 and relative above, since exp reaches about 1e8 at the upper end
            // while sines pass through zero.
            ASSERT_NEAR(y[i], expected, 2e-15 * std::max(1.0, std::fabs(expected))) << x[i];
            ASSERT_NEAR(yf[i], single, 1e-7 * std::max(1.0, std::fabs(single))) << x[i];
        }
    };
    // The resampler has the x87 unit round down; that must not matter.
    SetFPURoundDown();
    ippsSin_64f_A50(x.data(), y.data(), count);
    ippsSin_32f_A21(xf.data(), yf.data(), count);
    // Set back before the comparison, so that the reference values are computed with normal
    // rounding.
    SetFPURoundNearest();
    expectNear([](double v) { return std::sin(v); });
    ippsCos_64f_A50(x.data(), y.data(), count);
    ippsCos_32f_A21(xf.data(), yf.data(), count);
    expectNear([](double v) { return std::cos(v); });
    ippsExp_64f_A50(x.data(), y.data(), count);
    ippsExp_32f_A21(xf.data(), yf.data(), count);
    expectNear([](double v) { return std::exp(v); });
    // Logarithms need positive arguments: the signs go, and the zero in the middle becomes 0.001.
    for (int i = 0; i < count; ++i) xf[i] = float(x[i] = std::fabs(x[i]) + 1e-3);
    ippsLn_64f_A50(x.data(), y.data(), count);
    ippsLn_32f_A21(xf.data(), yf.data(), count);
    expectNear([](double v) { return std::log(v); });

    // All around the circle, and where one or both parts are nothing
    for (const double re : {-2.0, -0.3, 0.0, 0.3, 2.0})
        for (const double im : {-2.0, -0.3, -0.0, 0.0, 0.3, 2.0}) {
            // The sign of a zero matters: for re = -2, an imaginary part of 0.0 gives pi and -0.0
            // gives -pi. With both parts zero the phase is a zero too.
            const Ipp64fc z = {re, im};
            double phase;
            ippsPhase_64fc(&z, &phase, 1);
            EXPECT_NEAR(phase, std::atan2(im, re), 1e-15) << re << " " << im;
            const Ipp32fc single = {float(re), float(im)};
            float singlePhase;
            ippsPhase_32fc(&single, &singlePhase, 1);
            EXPECT_NEAR(singlePhase, std::atan2(im, re), 5e-7) << re << " " << im;
        }
    for (const float exponent : {0.5f, -3.0f, 0.0f, 7.25f}) {
        // With exponent 7.25 the smallest base gives about 5.6e-37, still a normal float, so the
        // relative comparison holds.
        float bases[] = {1e-5f, 0.3f, 1, 2.5f, 1000}, powers[5];
        ippsPowx_32f_A21(bases, exponent, powers, 5);
        for (int i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(powers[i], float(std::pow(double(bases[i]), exponent)));
    }
    // At the borders of the logarithm the results are special values, not errors: minus infinity
    // for 0, NaN below it.
    float edges[] = {0, -1, INFINITY};
    ippsLn_32f_I(edges, 3);
    EXPECT_EQ(edges[0], -INFINITY);
    EXPECT_TRUE(std::isnan(edges[1]));
    EXPECT_EQ(edges[2], INFINITY);
}

TEST(Conversions, RoundAndSaturate) {
    ASSERT_TRUE(BindIppFunctions());
    Ipp32s slope[101];
    // Starts beyond the lower limit and ends beyond the upper one: values up to i = 14 stick at
    // -2147483648, those from i = 86 at 2147483647.
    ippsVectorSlope_32s(slope, 101, -3e9f, 6e7f);
    for (int i = 0; i < 101; ++i)
        EXPECT_EQ(slope[i], Ipp32s(std::clamp(-3e9 + 6e7 * i, -2147483648.0, 2147483647.0))) << i;
    // Halves show the rounding mode, large values the saturation. The last value lies just below a
    // half: adding 0.5 in float would already give 1, so a conversion that adds and cuts would
    // fail.
    const float x[] = {0.5f, 1.5f, -2.5f, 32767.6f, 1e9f, -1e9f, 0.49999997f};
    const struct {
        IppRoundMode mode;
        Ipp16s expected[7];
    } cases[] = {{ippRndNear, {0, 2, -2, 32767, 32767, -32768, 0}},
                 {ippRndZero, {0, 1, -2, 32767, 32767, -32768, 0}},
                 {ippRndFinancial, {1, 2, -3, 32767, 32767, -32768, 0}}};
    for (const auto& c : cases) {
        Ipp16s y[7];
        ippsConvert_32f16s_Sfs(x, y, 7, c.mode, 0);
        for (int i = 0; i < 7; ++i) EXPECT_EQ(y[i], c.expected[i]) << c.mode << " " << x[i];
    }
    // Long arrays go another way to the same values.
    std::vector<float> floats(1003);
    // Runs from about -10 to 10 million, beyond the 24-bit range. Divided by 256 for scale 8 it
    // still passes the 16-bit limits of about 32768 at both ends.
    for (int i = 0; i < 1003; ++i) floats[size_t(i)] = float((i - 500) * 20011.25);
    // No particular result is demanded for NaN, just the same one on both ways.
    floats[77] = NAN;
    std::vector<Ipp16s> shorts(1003);
    std::vector<Ipp8u> packed(3 * 1003);
    for (const int scale : {0, 8}) {
        ippsConvert_32f16s_Sfs(floats.data(), shorts.data(), 1003, ippRndNear, scale);
        ippsConvert_32f24s_Sfs(floats.data(), packed.data(), 1003, scale);
        // Converts each value once more on its own and compares it with its place in the long run;
        // 24-bit samples take three bytes each.
        for (size_t i = 0; i < 1003; ++i) {
            Ipp16s one;
            Ipp8u three[3];
            ippsConvert_32f16s_Sfs(&floats[i], &one, 1, ippRndNear, scale);
            ippsConvert_32f24s_Sfs(&floats[i], three, 1, scale);
            ASSERT_EQ(shorts[i], one) << floats[i];
            ASSERT_TRUE(std::equal(three, three + 3, &packed[3 * i])) << floats[i];
        }
    }
    // 24-bit samples there and back; scale 8 divides by 256
    const Ipp32s values[] = {0, 1, -1, 8388607, -8388608, 8388608, -1234567};
    Ipp8u bytes[21];
    Ipp32s back[7];
    ippsConvert_32s24s_Sfs(values, bytes, 7, 0);
    ippsConvert_24s32s(bytes, back, 7);
    // 8388608 is one too large for 24 bits and comes back as 8388607. The negative values must get
    // their sign back when widened.
    for (int i = 0; i < 7; ++i) EXPECT_EQ(back[i], std::min(values[i], 8388607));
    // The lowest 32-bit value divided by 256 is exactly the lowest 24-bit one, so it fits without
    // saturation.
    const Ipp32s large = INT32_MIN;
    ippsConvert_32s24s_Sfs(&large, bytes, 1, 8);
    ippsConvert_24s32s(bytes, back, 1);
    EXPECT_EQ(back[0], -8388608);
}
