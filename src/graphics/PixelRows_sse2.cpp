#include <emmintrin.h>

#include <cstdint>
#include <cstring>

using V = __m128i;
#define OP(name) _mm_##name
#define _mm_SET1_64 _mm_set1_epi64x

static inline V LoadPart(const void* from, int count) {  // 1 to 3 pixels
    const auto* pixels = static_cast<const uint8_t*>(from);
    int first = 0;
    if (count == 1) return std::memcpy(&first, pixels, 4), _mm_cvtsi32_si128(first);
    const V two = _mm_loadl_epi64(static_cast<const V*>(from));
    if (count == 2) return two;
    std::memcpy(&first, pixels + 8, 4);
    return _mm_unpacklo_epi64(two, _mm_cvtsi32_si128(first));
}
static inline void StorePart(void* to, V v, int count) {
    auto* pixels = static_cast<uint8_t*>(to);
    int one = _mm_cvtsi128_si32(v);
    if (count == 1) return void(std::memcpy(pixels, &one, 4));
    _mm_storel_epi64(static_cast<V*>(to), v);
    if (count == 2) return;
    one = _mm_cvtsi128_si32(_mm_srli_si128(v, 8));
    std::memcpy(pixels + 8, &one, 4);
}
static inline V RoundFloats(V floats) {
    return _mm_cvtps_epi32(_mm_castsi128_ps(floats));
}

#include "graphics/PixelRows_code.h"

constinit const TPixelRows PixelRowsSSE2 = rows;
