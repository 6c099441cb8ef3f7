#pragma once
// Turns as many vectors as each has numbers: number j of vector i and number i of vector j change places.
// Like DSP_Convolver_Kernel.h, which uses it, this is compiled once for each instruction set.
#include <immintrin.h>

namespace {

inline void Transpose(__m128 (&x)[4]) {
    _MM_TRANSPOSE4_PS(x[0], x[1], x[2], x[3]);
}
#ifdef __AVX2__
inline void Transpose(__m256 (&x)[8]) {
    __m256 pair[8], four[8];
#pragma GCC unroll 4
    for (int i = 0; i < 8; i += 2) {
        pair[i] = _mm256_unpacklo_ps(x[i], x[i + 1]);
        pair[i + 1] = _mm256_unpackhi_ps(x[i], x[i + 1]);
    }
#pragma GCC unroll 2
    for (int i = 0; i < 8; i += 4) {
        four[i] = _mm256_shuffle_ps(pair[i], pair[i + 2], 0x44);
        four[i + 1] = _mm256_shuffle_ps(pair[i], pair[i + 2], 0xEE);
        four[i + 2] = _mm256_shuffle_ps(pair[i + 1], pair[i + 3], 0x44);
        four[i + 3] = _mm256_shuffle_ps(pair[i + 1], pair[i + 3], 0xEE);
    }
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        x[i] = _mm256_permute2f128_ps(four[i], four[i + 4], 0x20);
        x[i + 4] = _mm256_permute2f128_ps(four[i], four[i + 4], 0x31);
    }
}
#endif
#ifdef __AVX512F__
inline void Transpose(__m512 (&x)[16]) {
    __m512 pair[16], four[16];
#pragma GCC unroll 16
    for (int i = 0; i < 16; i += 2) {
        pair[i] = _mm512_unpacklo_ps(x[i], x[i + 1]);
        pair[i + 1] = _mm512_unpackhi_ps(x[i], x[i + 1]);
    }
    // Number 4*i + j now holds column j of every group of four columns, for the rows from 4*i.
#pragma GCC unroll 4
    for (int i = 0; i < 16; i += 4) {
        four[i] = _mm512_shuffle_ps(pair[i], pair[i + 2], 0x44);
        four[i + 1] = _mm512_shuffle_ps(pair[i], pair[i + 2], 0xEE);
        four[i + 2] = _mm512_shuffle_ps(pair[i + 1], pair[i + 3], 0x44);
        four[i + 3] = _mm512_shuffle_ps(pair[i + 1], pair[i + 3], 0xEE);
    }
#pragma GCC unroll 4
    for (int j = 0; j < 4; ++j) {
        const __m512 a = _mm512_shuffle_f32x4(four[j], four[j + 4], 0x88);
        const __m512 b = _mm512_shuffle_f32x4(four[j], four[j + 4], 0xDD);
        const __m512 c = _mm512_shuffle_f32x4(four[j + 8], four[j + 12], 0x88);
        const __m512 d = _mm512_shuffle_f32x4(four[j + 8], four[j + 12], 0xDD);
        x[j] = _mm512_shuffle_f32x4(a, c, 0x88);
        x[j + 8] = _mm512_shuffle_f32x4(a, c, 0xDD);
        x[j + 4] = _mm512_shuffle_f32x4(b, d, 0x88);
        x[j + 12] = _mm512_shuffle_f32x4(b, d, 0xDD);
    }
}
#endif

}  // namespace
