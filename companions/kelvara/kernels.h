#pragma once
// The inner loops that are worth wider vectors, in one build for each instruction set.
#include "kelvara/kelvara.h"
#include "processor.h"

struct Kernels {
    // Products of complex values; add: on top of what is in dst.
    void (*multiply)(const Ipp32fc* a, const Ipp32fc* b, Ipp32fc* dst, int len);
    void (*multiplyAdd)(const Ipp32fc* a, const Ipp32fc* b, Ipp32fc* dst, int len);

    // dst[n] = sum of taps[k] * input[n - k]. tapCount is a multiple of tapStep, and input has as many values before
    // it; behind its last value there are inputSlack readable ones.
    void (*filter)(const Ipp32f* taps, int tapCount, const Ipp32f* input, Ipp32f* dst, int len);
    static constexpr int tapStep = 16, inputSlack = 8;
};
extern const Kernels kernelsSse2, kernelsAvx2;

inline const Kernels& BestKernels() {
    return HasAvx2() ? kernelsAvx2 : kernelsSse2;
}
