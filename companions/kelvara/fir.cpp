// The FIR filter with a delay line.
#include <algorithm>
#include <memory>
#include <new>
#include <vector>

#include "kernels.h"
#include "loops.h"
#include "multi_rate.h"

// The inputs that the taps still reach lie in front of the chunk being filtered, oldest first. Taps are filled up with
// zeros to the number that the inner loop wants.
struct FIRState_32f {
    // The longest piece filtered at once. It fixes the size of input, so ippsFIR_32f cuts longer
    // calls into pieces of this length.
    static constexpr int chunk = 1024;
    // reach is tapsLen rounded up to a multiple of Kernels::tapStep: with a step of 8, 10 taps
    // would give 16. Both stand before the vectors because members are initialised in the order of
    // their declaration, and the vectors are sized by reach.
    const int tapsLen, reach;
    std::vector<Ipp32f> taps, input;
    std::unique_ptr<MultiRateFilter<Ipp32f>> general;  // does all the work if the filter changes the rate

    explicit FIRState_32f(int tapsLen)
        : tapsLen(tapsLen),
          reach((tapsLen + Kernels::tapStep - 1) / Kernels::tapStep * Kernels::tapStep),
          taps(reach),
          input(reach + chunk + Kernels::inputSlack) {}
    // Leaves taps and input empty and reach at 0. The functions below must therefore test general
    // before they touch those members.
    FIRState_32f(int tapsLen, const Rates& rates)
        : tapsLen(tapsLen), reach(0), general(std::make_unique<MultiRateFilter<Ipp32f>>(tapsLen, rates)) {}
};
// The state for double taps is the multi-rate filter itself. Its inherited constructor takes
// tapsLen and the rates, which is how Create calls it.
struct FIRState64f_32f : MultiRateFilter<Ipp64f> {
    using MultiRateFilter::MultiRateFilter;
};

// Makes a state and, by the functions for it, fills in what it starts with.
template <class State, class Tap, class... Settings>
static IppStatus Create(State** state, IppStatus (*setTaps)(const Tap*, State*), const Tap* taps,
                        IppStatus (*setDelayLine)(State*, const Ipp32f*), const Ipp32f* delayLine, int tapsLen,
                        const Settings&... settings) {
    if (const IppStatus status = Check(tapsLen, state, taps)) return status;
    try {
        // The unique_ptr owns the state until release, so an exception on the way frees it and
        // leaves *state as it was.
        auto created = std::make_unique<State>(tapsLen, settings...);
        setTaps(taps, created.get());
        setDelayLine(created.get(), delayLine);
        *state = created.release();
    } catch (const std::exception&) {
        return ippStsMemAllocErr;
    }
    return ippStsNoErr;
}

IppStatus ippsFIRInitAlloc_32f(IppsFIRState_32f** state, const Ipp32f* taps, int tapsLen, const Ipp32f* delayLine) {
    return Create(state, ippsFIRSetTaps_32f, taps, ippsFIRSetDlyLine_32f, delayLine, tapsLen);
}
IppStatus ippsFIRMRInitAlloc_32f(IppsFIRState_32f** state, const Ipp32f* taps, int tapsLen, int upFactor, int upPhase,
                                 int downFactor, int downPhase, const Ipp32f* delayLine) {
    const Rates rates = {upFactor, upPhase, downFactor, downPhase};
    // Tested before Create, since the filter is built from these rates. Factors of 1 are not
    // singled out: they go through general as well.
    if (!rates.AreValid()) return ippStsBadArgErr;
    return Create(state, ippsFIRSetTaps_32f, taps, ippsFIRSetDlyLine_32f, delayLine, tapsLen, rates);
}

IppStatus ippsFIRFree_32f(IppsFIRState_32f* state) {
    // Deleting null does nothing, so only the status has to tell the two cases apart.
    delete state;
    return state ? ippStsNoErr : ippStsNullPtrErr;
}

IppStatus ippsFIRSetTaps_32f(const Ipp32f* taps, IppsFIRState_32f* state) {
    if (!taps || !state) return ippStsNullPtrErr;
    if (state->general) return state->general->SetTaps(taps), ippStsNoErr;
    // Replaces just the first tapsLen values. The padding up to reach keeps its zeros from the
    // constructor, so taps can be set again without clearing.
    std::copy_n(taps, state->tapsLen, state->taps.begin());
    return ippStsNoErr;
}

IppStatus ippsFIRSetDlyLine_32f(IppsFIRState_32f* state, const Ipp32f* delayLine) {
    if (!state) return ippStsNullPtrErr;
    if (state->general) return state->general->SetDelayLine(delayLine), ippStsNoErr;
    const auto history = state->input.begin();
    // delayLine has the newest value first, input the oldest first, hence the reversal. The values
    // end right before the chunk: with 3 taps and a reach of 4 the history becomes 0, d2, d1, d0.
    // Without a delayLine it stays all zeros.
    std::fill_n(history, state->reach, 0.0f);
    if (delayLine) std::reverse_copy(delayLine, delayLine + state->tapsLen, history + state->reach - state->tapsLen);
    return ippStsNoErr;
}

IppStatus ippsFIR_32f(const Ipp32f* src, Ipp32f* dst, int len, IppsFIRState_32f* state) {
    if (const IppStatus status = Check(len, src, dst, state)) return status;
    if (state->general) return state->general->Run(src, dst, len), ippStsNoErr;
    Ipp32f* const history = state->input.data();
    Ipp32f* const current = history + state->reach;
    while (len > 0) {
        const int count = std::min(len, FIRState_32f::chunk);
        // The piece is copied before any of its results are written, which lets ippsFIR_32f_I pass
        // one array as source and destination.
        std::copy_n(src, count, current);
        BestKernels().filter(state->taps.data(), state->reach, current, dst, count);
        // Moves the last reach inputs to the front for the next piece or the next call. With a
        // reach of 4 and a count of 2, a b c d e f leaves c d e f in front. The ranges overlap if
        // count is below reach, which a forward copy to a lower address allows.
        std::copy_n(history + count, state->reach, history);
        src += count;
        dst += count;
        len -= count;
    }
    return ippStsNoErr;
}
IppStatus ippsFIR_32f_I(Ipp32f* srcDst, int len, IppsFIRState_32f* state) {
    return ippsFIR_32f(srcDst, srcDst, len, state);
}

// ---- Taps in double precision
IppStatus ippsFIRInitAlloc64f_32f(IppsFIRState64f_32f** state, const Ipp64f* taps, int tapsLen,
                                  const Ipp32f* delayLine) {
    // Factors of 1 and phases of 0 keep the rate, so double taps need no second kind of state.
    return ippsFIRMRInitAlloc64f_32f(state, taps, tapsLen, 1, 0, 1, 0, delayLine);
}
IppStatus ippsFIRMRInitAlloc64f_32f(IppsFIRState64f_32f** state, const Ipp64f* taps, int tapsLen, int upFactor,
                                    int upPhase, int downFactor, int downPhase, const Ipp32f* delayLine) {
    const Rates rates = {upFactor, upPhase, downFactor, downPhase};
    if (!rates.AreValid()) return ippStsBadArgErr;
    return Create(state, ippsFIRSetTaps64f_32f, taps, ippsFIRSetDlyLine64f_32f, delayLine, tapsLen, rates);
}
IppStatus ippsFIRFree64f_32f(IppsFIRState64f_32f* state) {
    delete state;
    return state ? ippStsNoErr : ippStsNullPtrErr;
}
IppStatus ippsFIRSetTaps64f_32f(const Ipp64f* taps, IppsFIRState64f_32f* state) {
    if (!taps || !state) return ippStsNullPtrErr;
    state->SetTaps(taps);
    return ippStsNoErr;
}
IppStatus ippsFIRSetDlyLine64f_32f(IppsFIRState64f_32f* state, const Ipp32f* delayLine) {
    if (!state) return ippStsNullPtrErr;
    state->SetDelayLine(delayLine);
    return ippStsNoErr;
}
IppStatus ippsFIR64f_32f(const Ipp32f* src, Ipp32f* dst, int len, IppsFIRState64f_32f* state) {
    if (const IppStatus status = Check(len, src, dst, state)) return status;
    state->Run(src, dst, len);
    return ippStsNoErr;
}
IppStatus ippsFIR64f_32f_I(Ipp32f* srcDst, int len, IppsFIRState64f_32f* state) {
    return ippsFIR64f_32f(srcDst, srcDst, len, state);
}
