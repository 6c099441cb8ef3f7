#pragma once
// The body of image_loops_sse2.cpp and image_loops_avx2.cpp: plain loops that the compiler turns into their vectors.
#include <emmintrin.h>

#include <cstddef>
#include <cstring>

#include "image_loops.h"

namespace {

template <int count>
inline void AddRowsOf(const Ipp8u* rows, ptrdiff_t step, const float* weights, float* sum, int len) {
    for (int i = 0; i < len; ++i) {
        float total = 0;
        for (int k = 0; k < count; ++k) total += weights[k] * float(rows[k * step + i]);
        sum[i] = total;
    }
}

void AddRows(const Ipp8u* rows, ptrdiff_t step, const float* weights, int count, float* sum, int len) {
    switch (count) {
        case 1:
            return AddRowsOf<1>(rows, step, weights, sum, len);
        case 2:
            return AddRowsOf<2>(rows, step, weights, sum, len);
        case 4:
            return AddRowsOf<4>(rows, step, weights, sum, len);
    }
    AddRowsOf<1>(rows, step, weights, sum, len);
    for (int k = 1; k < count; ++k) {
        const float weight = weights[k];
        const Ipp8u* row = rows + k * step;
        for (int i = 0; i < len; ++i) sum[i] += weight * float(row[i]);
    }
}

template <int channels>
inline void MixColumnsOf(const float* sum, const ImageSpan* spans, const float* weights, Ipp8u* dst, int len) {
    for (int i = 0; i < len; ++i, dst += channels) {
        const float *from = sum + ptrdiff_t(spans[i].first) * channels, *weight = weights + spans[i].weight;
        __m128 total = _mm_setzero_ps();
        for (int k = 0; k < spans[i].count; ++k)
            total = total + _mm_set1_ps(weight[k]) * _mm_loadu_ps(from + k * channels);
        const __m128i rounded = _mm_cvtps_epi32(total), words = _mm_packs_epi32(rounded, rounded);
        const int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
        std::memcpy(dst, &pixel, channels);
    }
}

void MixColumns(const float* sum, int channels, const ImageSpan* spans, const float* weights, Ipp8u* dst, int len) {
    if (channels == 4)
        MixColumnsOf<4>(sum, spans, weights, dst, len);
    else if (channels == 3)
        MixColumnsOf<3>(sum, spans, weights, dst, len);
    else
        MixColumnsOf<1>(sum, spans, weights, dst, len);
}

void MoveSums(const Ipp32u* added, const Ipp32u* removed, Ipp32u* sum, int area, Ipp8u* dst, int len) {
    const float scale = 1 / float(area);
    const int half = area / 2;
    for (int i = 0; i < len; ++i) {
        sum[i] += added[i] - removed[i];
        // The quarter keeps whole results from falling below themselves.
        dst[i] = Ipp8u(int((float(int(sum[i]) + half) + 0.25f) * scale));
    }
}

constexpr ImageLoops loops = {AddRows, MixColumns, MoveSums};

}  // namespace
