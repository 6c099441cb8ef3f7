/*
 * Supplies the vector of four floats and the byte store that image_loops_code.h builds on, then
 * exports its table as imageLoopsSse2.
 */
#include <emmintrin.h>

#include <cstdint>

using V = __m128;

static inline void StoreBytes(uint8_t* to, V a, V b, V c, V d) {
    const __m128i low = _mm_packs_epi32(_mm_cvtps_epi32(a), _mm_cvtps_epi32(b));
    const __m128i high = _mm_packs_epi32(_mm_cvtps_epi32(c), _mm_cvtps_epi32(d));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to), _mm_packus_epi16(low, high));
}

#include "image_loops_code.h"

constinit const ImageLoops imageLoopsSse2 = loops;
