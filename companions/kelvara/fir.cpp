// The FIR filter with a delay line.
#include <algorithm>
#include <memory>
#include <new>
#include <vector>

#include "kernels.h"
#include "loops.h"

// The inputs that the taps still reach lie in front of the chunk being filtered, oldest first. Taps are filled up with
// zeros to the number that the inner loop wants.
struct FIRState_32f {
    static constexpr int chunk = 1024;
    const int tapsLen, reach;
    std::vector<Ipp32f> taps, input;

    explicit FIRState_32f(int tapsLen)
        : tapsLen(tapsLen),
          reach((tapsLen + Kernels::tapStep - 1) / Kernels::tapStep * Kernels::tapStep),
          taps(reach),
          input(reach + chunk + Kernels::inputSlack) {}
};

IppStatus ippsFIRInitAlloc_32f(IppsFIRState_32f** state, const Ipp32f* taps, int tapsLen, const Ipp32f* delayLine) {
    if (const IppStatus status = Check(tapsLen, state, taps)) return status;
    try {
        auto created = std::make_unique<FIRState_32f>(tapsLen);
        ippsFIRSetTaps_32f(taps, created.get());
        ippsFIRSetDlyLine_32f(created.get(), delayLine);
        *state = created.release();
    } catch (const std::bad_alloc&) {
        return ippStsMemAllocErr;
    }
    return ippStsNoErr;
}

IppStatus ippsFIRFree_32f(IppsFIRState_32f* state) {
    delete state;
    return state ? ippStsNoErr : ippStsNullPtrErr;
}

IppStatus ippsFIRSetTaps_32f(const Ipp32f* taps, IppsFIRState_32f* state) {
    if (!taps || !state) return ippStsNullPtrErr;
    std::copy_n(taps, state->tapsLen, state->taps.begin());
    return ippStsNoErr;
}

IppStatus ippsFIRSetDlyLine_32f(IppsFIRState_32f* state, const Ipp32f* delayLine) {
    if (!state) return ippStsNullPtrErr;
    const auto history = state->input.begin();
    std::fill_n(history, state->reach, 0.0f);
    if (delayLine) std::reverse_copy(delayLine, delayLine + state->tapsLen, history + state->reach - state->tapsLen);
    return ippStsNoErr;
}

IppStatus ippsFIR_32f(const Ipp32f* src, Ipp32f* dst, int len, IppsFIRState_32f* state) {
    if (const IppStatus status = Check(len, src, dst, state)) return status;
    Ipp32f* const history = state->input.data();
    Ipp32f* const current = history + state->reach;
    while (len > 0) {
        const int count = std::min(len, FIRState_32f::chunk);
        std::copy_n(src, count, current);
        BestKernels().filter(state->taps.data(), state->reach, current, dst, count);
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
