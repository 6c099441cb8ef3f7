// Filters of second order, the median, convolution and correlation, and the design of FIR filters.
#include <algorithm>
#include <cmath>
#include <compare>
#include <cstdint>
#include <new>
#include <numbers>
#include <vector>

#include "loops.h"

// ---- Filters of second order
struct alignas(8) IIRState64f_32f {
    // One filter of the chain, its coefficients already divided by a0.
    struct BiQuad {
        double b0, b1, b2, a1, a2;
        double d0, d1;  // the delay line, behind the first sum
    };
    int count;

    // The filters lie directly behind the header, whose size is padded to 8 so that their doubles
    // are aligned.
    BiQuad* Filters() { return reinterpret_cast<BiQuad*>(this + 1); }
};

IppStatus ippsIIRGetStateSize64f_BiQuad_32f(int count, int* size) {
    if (const IppStatus status = Check(count, size)) return status;
    // Summed in 64 bits, so that a large count is refused and doesn't wrap. Two filters take 8 + 8
    // + 2 * 56 = 128 bytes; the first 8 allow for memory that isn't aligned.
    const int64_t bytes =
        alignof(IIRState64f_32f) + sizeof(IIRState64f_32f) + int64_t(count) * int64_t(sizeof(IIRState64f_32f::BiQuad));
    if (bytes > INT32_MAX) return ippStsSizeErr;
    *size = int(bytes);
    return ippStsNoErr;
}

// Each filter takes six taps, in the order b0, b1, b2, a0, a1, a2, and two values of the delay
// line, which may be null for a start from silence.
IppStatus ippsIIRInit64f_BiQuad_32f(IppsIIRState64f_32f** state, const Ipp64f* taps, int count, const Ipp64f* delayLine,
                                    Ipp8u* memory) {
    if (const IppStatus status = Check(count, state, taps, memory)) return status;
    // All divisors are checked before anything is written, so a refused call leaves the memory as
    // it was.
    for (int i = 0; i < count; ++i)
        if (taps[6 * i + 3] == 0) return ippStsBadArgErr;
    constexpr uintptr_t alignment = alignof(IIRState64f_32f);
    const uintptr_t aligned = (reinterpret_cast<uintptr_t>(memory) + alignment - 1) / alignment * alignment;
    auto* const made = new (reinterpret_cast<void*>(aligned)) IIRState64f_32f{count};
    for (int i = 0; i < count; ++i, taps += 6) {
        const double a0 = taps[3];
        made->Filters()[i] = {taps[0] / a0,
                              taps[1] / a0,
                              taps[2] / a0,
                              taps[4] / a0,
                              taps[5] / a0,
                              delayLine ? delayLine[2 * i] : 0,
                              delayLine ? delayLine[2 * i + 1] : 0};
    }
    *state = made;
    return ippStsNoErr;
}

// The filters form a chain: the output of one is the input of the next, in double precision until
// the sample is stored. The delays stay in the state, so a signal can be passed in several pieces,
// but each signal needs its own state.
IppStatus ippsIIR64f_32f_I(Ipp32f* srcDst, int len, IppsIIRState64f_32f* state) {
    if (const IppStatus status = Check(len, srcDst, state)) return status;
    for (int i = 0; i < len; ++i) {
        double x = srcDst[i];
        for (int k = 0; k < state->count; ++k) {
            IIRState64f_32f::BiQuad& f = state->Filters()[k];
            const double y = f.b0 * x + f.d0;
            // Uses d1 from the previous sample, so it must come before d1 is replaced. With b0 =
            // 1, a1 = -0.5 and the rest 0, an input of 1, 0, 0 gives 1, 0.5, 0.25.
            f.d0 = f.b1 * x - f.a1 * y + f.d1;
            f.d1 = f.b2 * x - f.a2 * y;
            x = y;
        }
        srcDst[i] = Ipp32f(x);
    }
    return ippStsNoErr;
}

// ---- Median
IppStatus ippsFilterMedian_32f_I(Ipp32f* srcDst, int len, int maskSize) {
    if (const IppStatus status = Check(std::min(len, maskSize), srcDst)) return status;
    // An even size acts as the odd one below it: 4 gives half = 1, a window of three.
    const int half = (maskSize - 1) / 2;
    // An order that has a place for what isn't a number, too
    const auto less = [](float a, float b) { return std::strong_order(a, b) < 0; };
    try {
        // A copy, since later windows still need samples that the loop has overwritten.
        const std::vector<Ipp32f> src(srcDst, srcDst + len);
        // Beyond the ends the outermost sample repeats: 5, 1, 9 with size 3 gives the windows 5 5
        // 1, 5 1 9 and 1 9 9, so the result is 5, 5, 9.
        const auto at = [&](int64_t i) { return src[size_t(std::clamp<int64_t>(i, 0, len - 1))]; };
        std::vector<Ipp32f> sorted;
        for (int64_t i = -half; i <= half; ++i) sorted.push_back(at(i));
        std::sort(sorted.begin(), sorted.end(), less);
        for (int i = 0; i < len; ++i) {
            srcDst[i] = sorted[size_t(half)];
            // The window stays sorted: the oldest sample goes and the next comes in at its place.
            // The search surely finds the oldest, as it was inserted under the same order.
            // Insertion reuses the room just freed, so no allocation can fail once srcDst is being
            // written.
            sorted.erase(std::lower_bound(sorted.begin(), sorted.end(), at(int64_t(i) - half), less));
            const Ipp32f next = at(int64_t(i) + half + 1);
            sorted.insert(std::lower_bound(sorted.begin(), sorted.end(), next, less), next);
        }
    } catch (const std::exception&) {
        return ippStsMemAllocErr;
    }
    return ippStsNoErr;
}

// ---- Convolution and correlation
// The sum of a[i] * b[i + lag] over all that both have.
template <class T>
static double Correlate(const T* a, int aLen, const T* b, int bLen, int64_t lag) {
    // The limits keep both i and i + lag inside their arrays. With four samples each, lag 1 runs i
    // from 0 to 2, lag -2 from 2 to 3, and lag 5 gives an empty sum, 0.
    const int64_t begin = std::max<int64_t>(0, -lag), end = std::min<int64_t>(aLen, bLen - lag);
    double sum = 0;
    for (int64_t i = begin; i < end; ++i) sum += double(a[i]) * b[i + lag];
    return sum;
}

// Writes aLen + bLen - 1 values. The destination must not overlap the sources, which are read
// again after the first results are stored.
template <class T>
static IppStatus Convolve(const T* a, int aLen, const T* b, int bLen, T* dst) {
    if (const IppStatus status = Check(std::min(aLen, bLen), a, b, dst)) return status;
    for (int64_t n = 0; n < int64_t(aLen) + bLen - 1; ++n) {
        // Keeps n - i inside b. For lengths 3 and 2, n = 3 leaves the one product a[2] * b[1].
        const int64_t begin = std::max<int64_t>(0, n - bLen + 1), end = std::min<int64_t>(aLen - 1, n);
        double sum = 0;
        for (int64_t i = begin; i <= end; ++i) sum += double(a[i]) * b[n - i];
        dst[n] = T(sum);
    }
    return ippStsNoErr;
}
IppStatus ippsConv_32f(const Ipp32f* src1, int len1, const Ipp32f* src2, int len2, Ipp32f* dst) {
    return Convolve(src1, len1, src2, len2, dst);
}
IppStatus ippsConv_64f(const Ipp64f* src1, int len1, const Ipp64f* src2, int len2, Ipp64f* dst) {
    return Convolve(src1, len1, src2, len2, dst);
}
// dst[n] belongs to lag n + lowLag, so lowLag -2 with five results covers lags -2 to 2.
IppStatus ippsCrossCorr_32f(const Ipp32f* src1, int len1, const Ipp32f* src2, int len2, Ipp32f* dst, int dstLen,
                            int lowLag) {
    if (const IppStatus status = Check(std::min({len1, len2, dstLen}), src1, src2, dst)) return status;
    for (int n = 0; n < dstLen; ++n) dst[n] = Ipp32f(Correlate(src1, len1, src2, len2, int64_t(n) + lowLag));
    return ippStsNoErr;
}
// Divides by srcLen at every lag, however few products there are: four ones give 1, 0.75, 0.5,
// 0.25, and then 0.
IppStatus ippsAutoCorr_NormA_32f(const Ipp32f* src, int srcLen, Ipp32f* dst, int dstLen) {
    if (const IppStatus status = Check(std::min(srcLen, dstLen), src, dst)) return status;
    for (int n = 0; n < dstLen; ++n) dst[n] = Ipp32f(Correlate(src, srcLen, src, srcLen, n) / srcLen);
    return ippStsNoErr;
}

// ---- Design of FIR filters
static double Window(IppWinType type, double x) {  // x: 0 to 1
    const double angle = 2 * std::numbers::pi * x;
    switch (type) {
        case ippWinBartlett:
            return 1 - std::fabs(2 * x - 1);
        case ippWinBlackman:
            return 0.42 - 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
        case ippWinHamming:
            return 0.54 - 0.46 * std::cos(angle);
        case ippWinHann:
            return 0.5 - 0.5 * std::cos(angle);
        case ippWinRect:
            return 1;
    }
    return 0;
}

// What lies between two frequencies passes or, with stop, all else. Unity: where the gain is to be 1.
static IppStatus Design(double low, double high, bool stop, double unity, Ipp64f* taps, int tapsLen, IppWinType window,
                        IppBool normalize) {
    if (!taps) return ippStsNullPtrErr;
    if (tapsLen < 5) return ippStsSizeErr;
    // Frequencies are fractions of the sampling rate, hence the limit of 0.5. The negated form
    // also refuses not-a-number, for which every comparison is false.
    if (!(low >= 0 && low < high && high <= 0.5) || window < ippWinBartlett || window > ippWinRect)
        return ippStsBadArgErr;
    // The ideal response to what passes below a frequency
    const auto below = [](double frequency, double time) {
        const double angle = 2 * std::numbers::pi * time;
        // At time 0 the quotient would be 0 / 0; its limit is 2 * frequency.
        return time == 0 ? 2 * frequency : std::sin(frequency * angle) / (angle / 2);
    };
    double gain = 0;
    for (int i = 0; i < tapsLen; ++i) {
        // Time is counted from the middle, -2 to 2 for five taps, which makes the taps symmetric.
        // For an even number it falls on halves and is never 0.
        const double time = i - (tapsLen - 1) / 2.0, band = below(high, time) - below(low, time);
        // Up to 0.5 everything passes, so taking the band away from that leaves the rest.
        taps[i] = (stop ? below(0.5, time) - band : band) * Window(window, double(i) / (tapsLen - 1));
        // For symmetric taps this cosine sum is the whole response at the frequency unity.
        gain += taps[i] * std::cos(2 * std::numbers::pi * unity * time);
    }
    for (int i = 0; normalize && i < tapsLen; ++i) taps[i] /= gain;
    return ippStsNoErr;
}

// Leaves out 0 and 0.5, which Design does accept, as the lowpass and highpass use them for the
// outer edge of their band.
static bool IsCutoff(double frequency) {
    return frequency > 0 && frequency < 0.5;
}
IppStatus ippsFIRGenLowpass_64f(Ipp64f frequency, Ipp64f* taps, int tapsLen, IppWinType window, IppBool normalize) {
    if (!IsCutoff(frequency)) return ippStsBadArgErr;
    return Design(0, frequency, false, 0, taps, tapsLen, window, normalize);
}
IppStatus ippsFIRGenHighpass_64f(Ipp64f frequency, Ipp64f* taps, int tapsLen, IppWinType window, IppBool normalize) {
    if (!IsCutoff(frequency)) return ippStsBadArgErr;
    // An even number of taps can't let half the sampling rate through.
    const double unity = tapsLen % 2 ? 0.5 : (frequency + 0.5) / 2;
    return Design(frequency, 0.5, false, unity, taps, tapsLen, window, normalize);
}
IppStatus ippsFIRGenBandpass_64f(Ipp64f low, Ipp64f high, Ipp64f* taps, int tapsLen, IppWinType window,
                                 IppBool normalize) {
    if (!IsCutoff(low) || !IsCutoff(high)) return ippStsBadArgErr;
    return Design(low, high, false, (low + high) / 2, taps, tapsLen, window, normalize);
}
// Unity is at 0, which lies below the stopped band and so passes.
IppStatus ippsFIRGenBandstop_64f(Ipp64f low, Ipp64f high, Ipp64f* taps, int tapsLen, IppWinType window,
                                 IppBool normalize) {
    if (!IsCutoff(low) || !IsCutoff(high)) return ippStsBadArgErr;
    return Design(low, high, true, 0, taps, tapsLen, window, normalize);
}
