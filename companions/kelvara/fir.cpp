// The FIR filter with a delay line.
#include <emmintrin.h>

#include <algorithm>
#include <memory>
#include <new>
#include <vector>

#include "fir_loop.h"
#include "loops.h"

static void FilterChunkSSE2(const Ipp32f* input, const Ipp32f* taps, int tapsLen, Ipp32f* out, int len) {
    FilterChunk<__m128>(input, taps, tapsLen, out, len);
}

// The inputs that the taps still reach lie in front of the chunk being filtered, oldest first.
struct FIRState_32f {
    static constexpr int chunk = 1024;
    std::vector<Ipp32f> taps;
    std::vector<Ipp32f> input;
    FirLoop* filter =
        __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma") ? FilterChunkAVX2 : FilterChunkSSE2;

    explicit FIRState_32f(int tapsLen) : taps(tapsLen), input(tapsLen + chunk) {}
    Ipp32f* Current() { return input.data() + taps.size(); }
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
    std::copy_n(taps, state->taps.size(), state->taps.begin());
    return ippStsNoErr;
}

IppStatus ippsFIRSetDlyLine_32f(IppsFIRState_32f* state, const Ipp32f* delayLine) {
    if (!state) return ippStsNullPtrErr;
    const auto history = state->input.begin();
    if (delayLine)
        std::reverse_copy(delayLine, delayLine + state->taps.size(), history);
    else
        std::fill_n(history, state->taps.size(), 0.0f);
    return ippStsNoErr;
}

IppStatus ippsFIR_32f(const Ipp32f* src, Ipp32f* dst, int len, IppsFIRState_32f* state) {
    if (const IppStatus status = Check(len, src, dst, state)) return status;
    const int taps = int(state->taps.size());
    while (len > 0) {
        const int count = std::min(len, FIRState_32f::chunk);
        Ipp32f* const input = state->Current();
        std::copy_n(src, count, input);
        state->filter(input, state->taps.data(), taps, dst, count);
        std::copy_n(input + count - taps, taps, state->input.data());
        src += count;
        dst += count;
        len -= count;
    }
    return ippStsNoErr;
}
IppStatus ippsFIR_32f_I(Ipp32f* srcDst, int len, IppsFIRState_32f* state) {
    return ippsFIR_32f(srcDst, srcDst, len, state);
}
