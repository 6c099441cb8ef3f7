// Runs only on processors that have AVX-512.
#include <immintrin.h>

#include "engine/DSP_Convolver_Spectrum.h"

using V = __m512;

#include "engine/DSP_Convolver_Kernel.h"

const TSpectrumKernel SpectrumKernelAVX512 = {W, Forward, MultiplyAdd, Inverse};
