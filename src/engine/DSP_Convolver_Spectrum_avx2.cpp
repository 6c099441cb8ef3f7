// Runs only on processors that have AVX2 and FMA.
#include <immintrin.h>

#include "engine/DSP_Convolver_Spectrum.h"

using V = __m256;

#include "engine/DSP_Convolver_Kernel.h"

const TSpectrumKernel SpectrumKernelAVX2 = {W, Forward, MultiplyAdd, Inverse};
