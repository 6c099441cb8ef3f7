/*
 * Compiles the loops of kernels_code.h for eight floats; V and MultiplyComplex must precede it.
 */
#include <immintrin.h>

using V = __m256;

static inline V MultiplyComplex(V a, V b) {
    return _mm256_fmaddsub_ps(_mm256_moveldup_ps(a), b, _mm256_movehdup_ps(a) * _mm256_permute_ps(b, 0xB1));
}

#include "kernels_code.h"

constinit const Kernels kernelsAvx2 = kernels;
