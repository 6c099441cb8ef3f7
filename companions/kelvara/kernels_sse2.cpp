/*
 * Defines a four-float vector and its complex product for kernels_code.h, then exports the
 * resulting kernels as kernelsSse2.
 */
#include <emmintrin.h>

using V = __m128;

static inline V MultiplyComplex(V a, V b) {
    const V re = _mm_shuffle_ps(a, a, 0xA0), im = _mm_shuffle_ps(a, a, 0xF5), swapped = _mm_shuffle_ps(b, b, 0xB1);
    return re * b + _mm_xor_ps(im * swapped, _mm_setr_ps(-0.0f, 0, -0.0f, 0));
}

#include "kernels_code.h"

constinit const Kernels kernelsSse2 = kernels;
