/*
 * Supplies the 32-byte vector type and the AVX2 helpers that PixelRows_code.h is built on, then
 * publishes its table.
 */
#include <immintrin.h>

using V = __m256i;
#define OP(name) _mm256_##name
#define _mm256_SET1_64 _mm256_set1_epi64x

// Lane i is all ones while i < count: 3 selects lanes 0 to 2, and masked loads and stores leave
// memory beyond them untouched.
static inline V FirstPixels(int count) {
    return _mm256_cmpgt_epi32(_mm256_set1_epi32(count), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
}
static inline V LoadPart(const void* from, int count) {
    return _mm256_maskload_epi32(static_cast<const int*>(from), FirstPixels(count));
}
static inline void StorePart(void* to, V v, int count) {
    _mm256_maskstore_epi32(static_cast<int*>(to), FirstPixels(count), v);
}
static inline V RoundFloats(V floats) {
    return _mm256_cvtps_epi32(_mm256_castsi256_ps(floats));
}

#include "graphics/PixelRows_code.h"

constinit const TPixelRows PixelRowsAVX2 = rows;
