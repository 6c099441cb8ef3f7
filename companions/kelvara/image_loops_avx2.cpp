#include <immintrin.h>

#include <cstdint>

using V = __m256;

static inline void StoreBytes(uint8_t* to, V a, V b, V c, V d) {
    const __m256i low = _mm256_packs_epi32(_mm256_cvtps_epi32(a), _mm256_cvtps_epi32(b));
    const __m256i high = _mm256_packs_epi32(_mm256_cvtps_epi32(c), _mm256_cvtps_epi32(d));
    // Packing works on halves: put the groups of four bytes back in order.
    const __m256i order = _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7);
    const __m256i bytes = _mm256_permutevar8x32_epi32(_mm256_packus_epi16(low, high), order);
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), bytes);
}

#include "image_loops_code.h"

constinit const ImageLoops imageLoopsAvx2 = loops;
